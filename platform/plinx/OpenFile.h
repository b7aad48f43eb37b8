#pragma once
// Opens the files that processes share.
//
// What users rely on:
//  - Others may have made the root or folders below it before us, and laid links there that lead to anybody's files. None
//    is followed there.
//  - O_CREAT is for who writes. What isn't as it should be, or belongs to neither root nor our own user, gives way: a folder
//    that holds something gets another name.
//  - Nobody else may change what is made, and everybody may read it as far as `mode` says, whatever the umask.
//  - A root that was named to us is its owner's choice. It stays as it is, and so do owners and rights below it.
//  - It works while all descriptors are used up, for who gives his back soon.

#include "vek/Types.h"

#include <sys/types.h>

namespace Mem {

// -1 with errno. O_CREAT makes the folders, too; with O_EXCL the file is a new one, whatever had its name.
int openFile( Vek::String const & path, int flags, mode_t mode = 0644 );
int openFolder( Vek::String const & path, int flags );

int openToRead( char const * path, int flags ); // as it is there

void closeFile( int file ); // leaves errno alone

} // namespace Mem
