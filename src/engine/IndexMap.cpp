/*
 * Keeps a 12-byte shared file attached while the object lives, named by chip and FIFO, such as
 * indexMap-fap03-fifo01.
 */
#include "engine/IndexMap.h"

#include "vek/Trace.h"

#include <cstddef>

namespace KoraCounters {

namespace {
// Eight bytes of genIdTime and four of readIndex; sizeof would add padding where F64 is aligned to
// 8.
constexpr U64 fileSize = 12;
static_assert( offsetof( IndexMapRecord, readIndex ) + sizeof( U32 ) == fileSize );
} // namespace

IndexMap::IndexMap( Hardware::Kora::FapId fap, U16 fifo )
   : file_( VekSharedMem::RootPath( "KoraQueueCounters", false ),
      "indexMap-" + Vek::format( "fap%02d-fifo%02d", fap, fifo ), false, Mem::Shared::SHARED_DEFAULT_FLAGS, false,
      false ),
     record_( static_cast<IndexMapRecord *>( file_.attach( fileSize, 0, "" ) ) ) {
   VEK_ASSERT( record_, "no index map for FAP ", fap, ", FIFO ", fifo );
}

IndexMap::~IndexMap() {
   file_.removeFile();
   file_.detach();
}

} // namespace KoraCounters
