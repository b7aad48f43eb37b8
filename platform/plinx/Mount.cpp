#include "plinx/Mount.h"

namespace VekPlinx {
std::vector<Collection *> * Collection::beingMade = nullptr;
}

namespace VekSharedMem {

namespace {
constexpr Vek::Seconds changesPeriod = 0.05;
} // namespace

void EntityManager::doMount( Vek::String const & path, Vek::Type const & type, MountInfo const & info ) {
   // Unmounted tables that nobody holds any more.
   std::erase_if(
      tables_, []( auto const & table ) { return !table.second->mounted && table.second->entity->heldOnce(); } );

   auto const [ it, added ] = tables_.try_emplace( path );
   Table & table = added ? *( it->second = std::make_shared<Table>() ) : *it->second;
   if( added ) {
      VekPlinx::Collection::beingMade = &table.collections;
      table.entity = type.make( path.substr( path.rfind( '/' ) + 1 ) );
      VekPlinx::Collection::beingMade = nullptr;
      for( auto const & [ name, entries ] : info.entries() )
         VEK_ASSERT( name.empty() || std::ranges::count( table.collections, name, &VekPlinx::Collection::name ), path,
            " has no ", name );
   }
   bool const attached = !added && table.mounted;
   bool const wasNotified = attached && table.type == VekPlinx::notified;
   table.mounted = true;
   bool const writes = info.type() == VekPlinx::writer;
   bool const becomesWritable = writes && table.type != VekPlinx::writer;
   table.type = attached ? std::min( table.type, info.type() ) : info.type();
   if( table.type == VekPlinx::notified )
      changes_.timeMinIs( 0 );
   for( VekPlinx::Collection * const collection : table.collections ) {
      Vek::String const file = path + '/' + collection->name();
      if( becomesWritable || ( !attached && writes ) )
         collection->writerIs( file, info.entries( collection->name() ) );
      else if( !attached )
         collection->readerIs( file );
      if( table.type == VekPlinx::notified && !wasNotified )
         collection->followChanges();
   }
}

void EntityManager::doUnmount( Vek::String const & path ) {
   auto const it = tables_.find( path );
   if( it == tables_.end() )
      return;
   it->second->mounted = false;
   if( it->second->entity->heldOnce() )
      tables_.erase( it );
}

void EntityManager::holdersEnded() {
   std::erase_if( tables_, []( auto const & table ) { return table.second->entity->heldOnce(); } );
}

Vek::Ptr<Vek::Entity> EntityManager::getEntity( Vek::String const & path ) const {
   auto const it = tables_.find( path );
   return it != tables_.end() && it->second->mounted ? it->second->entity : nullptr;
}

void EntityManager::handleTimer() {
   std::vector<std::shared_ptr<Table const>> followed; // who hears of changes may mount and unmount tables
   followed.reserve( tables_.size() );
   for( auto const & [ path, table ] : tables_ )
      if( table->follows() )
         followed.push_back( table );
   if( !followed.empty() )
      changes_.timeMinIs( Vek::System::currentTime() + changesPeriod );
   for( auto const & table : followed )
      if( table->follows() )
         for( VekPlinx::Collection * const collection : table->collections )
            collection->tellChanges();
}

Vek::Ptr<EntityManager> getEntityManager( Vek::Ptr<Keldo::EntityManager const> const & entities ) {
   return entities->companion<EntityManager>();
}

} // namespace VekSharedMem
