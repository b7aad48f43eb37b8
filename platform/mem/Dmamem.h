#pragma once
// Memory that the chips write into. A chunk has a name and a 32-bit physical address, never 0, and outlives the
// process: whoever asks for the same name and size gets the same chunk, contents and all. Chunks never overlap.
//
// All chunks are parts of one sparse file, and a chunk's physical address is its place in that file.

#include "vek/Types.h"

// The chunk's physical address. 0 on failure, also when the name stands for a chunk of another size. The owner is
// noted in the file, for people.
U32 dmamem_alloc_func( char const * name, U32 size, char const * owner, int );

int dmamem_free( char const * name ); // 0: there is no chunk of that name now

void * dmamem_map( char const * name, int, int, int ); // the whole chunk; null on failure
void dmamem_unmap( char const * name, void * data, U32 size );

// The chips' own way in. Null for an address in no chunk. Holds until the process ends.
void * dmamem_ptr( U32 physical );
