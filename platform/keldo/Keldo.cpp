/*
 * Finds and makes entities by path. A path is cut at its last slash; if its parent, looked up the
 * same way, is a Vek::Dir, that holds the entity, otherwise a flat map does, keyed by the path
 * without leading slashes. Mount groups make what they asked for through the same entityIs, on a
 * later pass of the loop.
 */
#include "keldo/Keldo.h"

#include "vek/Loop.h"
#include "vek/Trace.h"

namespace Keldo {

namespace {

Vek::Trace trace( "Keldo" );

Vek::String relative( Vek::String const & path ) {
   // For slashes alone the search gives npos; the minimum turns it into the size, so that substr
   // returns an empty text instead of throwing.
   return path.substr( std::min( path.find_first_not_of( '/' ), path.size() ) );
}

// Cuts "a/b/c" into "a/b" and "c", and "a" into an empty parent and "a". The parent must be
// initialised first and keep its slash until then, because its length tells where the name starts.
struct Place {
   explicit Place( Vek::String const & path )
      : parent( path.substr( 0, path.find_last_of( '/' ) + 1 ) ),
        name( path.substr( parent.size() ) ) {
      if( !parent.empty() )
         parent.pop_back();
   }

   Vek::String parent;
   Vek::String name;
};

} // namespace

void MountGroup::doClose( bool, Vek::String const &, F64 ) {
   Vek::activityManager().post( [ group = Vek::Ptr( this ) ] {
      if( group->status() != mountPending_ )
         return;
      for( Mount const & mount : group->mounts_ )
         group->entityManager_->entityIs( mount.path, mount.type );
      // Comes last, so that whoever reacts to the status finds the entities in place.
      group->statusIs( group->entityManager_->mountStatus() );
   } );
}

bool MountGroup::has( Vek::String const & path, bool writes ) const {
   Vek::String const its = relative( path );
   return locals_.contains( path ) || std::any_of( mounts_.begin(), mounts_.end(), [ & ]( Mount const & mount ) {
      Vek::String const top = relative( mount.path );
      // The added slash keeps a mount of "a/b" from covering "a/bc".
      bool const below = mount.mode.find( 'i' ) != mount.mode.npos && its.starts_with( top + '/' );
      return ( its == top || below ) && ( !writes || mount.mode.find( 'w' ) != mount.mode.npos );
   } );
}

Vek::Ptr<Vek::Entity> EntityManager::getEntity( Vek::String const & path ) const {
   Vek::String const its = relative( path );
   if( its.empty() )
      return nullptr;
   Place const place( its );
   // A directory's answer is final, even null: the map isn't asked after it. Therefore entityIs
   // must move entries out of the map when it makes a directory above them.
   if( auto const dir = getEntity<Vek::Dir>( place.parent ) )
      return dir->entity( place.name );
   auto const found = entities_.find( its );
   return found == entities_.end() ? nullptr : found->second;
}

Vek::Ptr<Vek::Entity> EntityManager::entityIs( Vek::String const & path, Vek::Type const & type ) {
   if( auto const present = getEntity( path ) )
      return present;
   Vek::String const its = relative( path );
   Place const place( its );
   auto const made = type.make( place.name );
   made->publishedIs( true );
   if( auto const dir = made.cast<Vek::Dir>() ) // what stood below it before moves in
      for( auto const & [ below, entity ] : Vek::Walk( entities_ ) )
         if( Place const inside( below ); inside.parent == its ) {
            dir->entityIs( inside.name, entity );
            entities_.erase( below );
         }
   if( auto const dir = getEntity<Vek::Dir>( place.parent ) )
      dir->entityIs( place.name, made );
   else
      entities_[ its ] = made;
   return made;
}

Vek::Ptr<Vek::Entity> EntityManager::another( Vek::String const & path, Vek::Type const & type ) {
   VEK_TRACE( trace, 0, "What stands at ", path, " is no ", type.name );
   return type.make( Place( path ).name );
}

} // namespace Keldo
