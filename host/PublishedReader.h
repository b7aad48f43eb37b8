/*
 * Turns counts and their snapshots from the last clear into rows by name. One template gives a key
 * its own row, named by a function that can also refuse the key; the other folds the classes of an
 * interface into one wide row. Both drop rows of zeros only at the end, when a row has everything
 * that belongs to it.
 */
#pragma once
// What features publish by one object or another.

#include "host/Shown.h"

#include <arpa/inet.h>

inline std::string nameOf( Catalogue::Address const & its ) {
   char text[ INET6_ADDRSTRLEN ];
   return inet_ntop( its.family == 1 ? AF_INET : AF_INET6, its.bytes.data(), text, sizeof text );
}

inline std::string nameOf( Catalogue::Policy const & its ) { return nameOf( its.endpoint ); }

inline std::string nameOf( Catalogue::Labels const & its ) { // outermost label
   return its.size ? "label " + std::to_string( its.label[ 0 ] ) : "no route";
}

template<class Key, class Counts>
class PublishedReader {
 public:
   using Name = std::string ( * )( Key const & ); // empty: isn't shown

   // The name's type is kept out of deduction, so Key comes from the table alone and then settles
   // which nameOf the default means.
   PublishedReader( std::string const & root, Catalogue::EntryPair<Key, Counts> const & its,
      std::type_identity_t<Name> name = &nameOf )
      : counters_( root, its ),
        name_( name ) {}

   Shown read() { // what has counted something
      Shown objects;
      counters_.for_each( [ & ]( Key const & key, auto const & now, auto const & then ) {
         if( std::string const name = name_( key ); !name.empty() )
            objects[ name ] = sinceClear( now.counts, then.counts );
      } );
      leaveOutZeros( objects );
      return objects;
   }

 private:
   Catalogue::PairReader<Key, Catalogue::Entry<Key, Counts>> counters_;
   Name const name_;
};

template<class Counts>
class ClassReader { // what interfaces count by traffic class or queue
 public:
   using Place = std::size_t ( * )( std::size_t number ); // of a class, among those that are shown

   ClassReader( std::string const & root, Catalogue::EntryPair<Catalogue::IntfClass, Counts> const & its,
      std::size_t classes, Place place )
      : counters_( root, its ),
        classes_( classes ),
        place_( place ) {}

   Shown read() {
      Shown intfs;
      counters_.for_each( [ & ]( Catalogue::IntfClass const & key, auto const & now, auto const & then ) {
         Numbers const counted = sinceClear( now.counts, then.counts );
         Numbers & its = intfs[ std::string( key.intf.view() ) ];
         its.resize( classes_ * counted.size() );
         // With two counts a class, place 3 starts at 3 * 2 = 6 and fills columns 6 and 7. Places
         // must stay below classes_, since add() widens a row that is too short.
         add( its, place_( key.number ) * counted.size(), counted );
      } );
      leaveOutZeros( intfs );
      return intfs;
   }

 private:
   Catalogue::PairReader<Catalogue::IntfClass, Catalogue::Entry<Catalogue::IntfClass, Counts>> counters_;
   std::size_t const classes_;
   Place const place_;
};
