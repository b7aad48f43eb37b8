#pragma once
// Files that processes share as memory. All lie under one folder, Plinx::root(), so that every process of the system finds
// them.
//
// A file keeps its contents until it is removed, whoever dies. It never shrinks, so a mapping stays good.
//
// Large files take room only where they hold something. When there is none left, what is written to such a place stays
// with the process: it reads it back, nobody else sees it, and operators are told. New files that need all their room at
// once may be private memory until then. For both, the process's loop looks once a second whether there is room by now.

#include "plinx/Reader.h"
#include "vek/Types.h"

namespace Mem {

Vek::String const & root();
bool isRootNamed();                        // by who has started the process
void rootIs( Vek::String const & folder ); // for tests, before anything is opened; for processes begun later, too

// Opens or makes a file and its folders and maps it for writing, with at least `size` bytes; new ones are 0.
Plinx::Mapping mapFile( Vek::String const & path, U64 size );

// The same, longer than its former mapping, from which it takes what waits for room.
Plinx::Mapping mapLonger( Plinx::Mapping const & former, Vek::String const & path, U64 size );

// The same with a new file of that name, which has all its room from the start. Who has the former one open keeps it.
Plinx::Mapping mapNewFile( Vek::String const & path, U64 size );

// Gives the file `path` + ".new", complete by now, the name and the readers of the one that has the path.
void replace( Vek::String const & path );

// Makes such a file of private memory and does the same, once there is room.
void replaceLater( Vek::String const & path, Plinx::Mapping const & mapping );

// Gives a part of an open file its room, and leaves what it holds. 0, or what is wrong.
int allocate( int file, U64 begin, U64 size );

bool isPrivate( Plinx::Mapping const & mapping ); // it has no file, or none yet

// From the first file that is mapped here, or from now on, this process outlives files that are cut off while it reads
// them. Those that were opened before don't count.
void guard();

// Zeroes writable shared memory and gives its pages back.
void zero( std::byte * data, U64 size );

// One small file of plain data.
class Shared {
 public:
   static constexpr int SHARED_DEFAULT_FLAGS = 0;

   Shared( Vek::String const & directory, Vek::String const & file, bool readOnly, int flags, bool, bool );

   void * attach( U64 size, int mode, Vek::String const & ); // null on failure
   void detach();
   void removeFile();

   using Ranges = std::vector<std::pair<U64, U64>>; // each from a first byte to its end

   // The parts of them that have ever been written. It takes little longer for many than for one.
   Ranges written( Ranges const & within ) const;

   Ranges written( U64 begin, U64 end ) const { return written( { { begin, end } } ); }

 private:
   Vek::String path_;
   Plinx::Mapping mapping_;
};

} // namespace Mem

namespace VekSharedMem {

// The folder of that name for plain shared files, made if absent.
Vek::String RootPath( Vek::String const & name, bool );

} // namespace VekSharedMem
