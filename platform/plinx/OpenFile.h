#pragma once
// Opens the files that processes share.
//
// What users rely on:
//  - Others may have made folders below the root before us, and laid links there that lead to anybody's files. None is
//    followed there: one in the place of a file or folder gives way to that.
//  - It works while all descriptors are used up, for who gives his back soon.

#include "vek/Types.h"

#include <sys/types.h>

namespace Mem {

// -1 with errno. O_CREAT makes the folders, too.
int openFile( Vek::String const & path, int flags, mode_t mode = 0644 );

void closeFile( int file ); // leaves errno alone

} // namespace Mem
