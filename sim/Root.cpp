#include "sim/Root.h"

#include "mem/Mem.h"
#include "vek/FilesOfTheDead.h"
#include "vek/Trace.h"

#include <cstdlib>
#include <fstream>
#include <unistd.h>

namespace Sim {

namespace fs = std::filesystem;

Root::Root() : former_( Mem::root() ) {
   Vek::String const prefix = former_ + "-sim-";
   fs::create_directories( fs::path( prefix ).parent_path() );
   Vek::removeFilesOfTheDead( prefix );
   folder_ = prefix + std::to_string( getpid() ) + "-XXXXXX";
   VEK_ASSERT( mkdtemp( folder_.data() ), folder_ );
   Mem::rootIs( folder_ );
}

Root::~Root() {
   Mem::rootIs( former_ );
   std::error_code ignored;
   fs::remove_all( folder_, ignored );
}

Root::Files Root::files() const {
   constexpr std::uintmax_t largest = 1 << 20;
   Files files;
   for( auto const & entry : fs::recursive_directory_iterator( folder_ ) )
      if( entry.is_regular_file() && entry.file_size() <= largest ) {
         Vek::String & bytes = files[ entry.path() ];
         bytes.resize( entry.file_size() );
         std::ifstream( entry.path(), std::ios::binary )
            .read( bytes.data(), static_cast<std::streamsize>( bytes.size() ) );
      }
   return files;
}

void Root::filesAre( Files const & files ) const {
   for( auto const & [ path, bytes ] : files ) { // in place: others have them mapped
      auto const mode = std::ios::binary | std::ios::out | ( fs::exists( path ) ? std::ios::in : std::ios::trunc );
      std::ofstream( path, mode ).write( bytes.data(), static_cast<std::streamsize>( bytes.size() ) );
   }
}

} // namespace Sim
