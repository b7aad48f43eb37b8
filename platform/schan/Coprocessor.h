#pragma once
// Which coprocessor reaches which chips, and the port through which all commands leave the process.

#include "schan/Command.h"
#include "vek/Entity.h"
#include "vek/Value.h"

#include <bitset>

namespace SchanAccel {

VEK_ID( FapId, U8, 0, 127, 128, "FapId::value < FapId::min or > FapId::null not allowed" );

class Fapmask { // a set of chips; a walk goes in ascending order
 public:
   static constexpr U32 size = 128;

   bool has( FapId fap ) const { return !fap.isNull() && faps_[ fap.value() ]; }

   void set( FapId fap ) { faps_.set( fap.value() ); }

   void clear( FapId fap ) { faps_.reset( fap.value() ); }

   bool empty() const { return faps_.none(); }

   bool operator==( Fapmask const & ) const = default;

   class Iterator {
    public:
      using difference_type = std::ptrdiff_t;
      using value_type = FapId;

      explicit Iterator( Fapmask const & mask ) : mask_( &mask ) { skip(); }

      FapId operator*() const { return fap_; }

      Iterator & operator++() {
         ++fap_;
         skip();
         return *this;
      }

      bool operator==( std::default_sentinel_t ) const { return fap_ == size; }

    private:
      void skip() {
         while( fap_ != size && !mask_->faps_[ fap_ ] )
            ++fap_;
      }

      Fapmask const * mask_;
      U32 fap_ = 0;
   };

   Iterator begin() const { return Iterator( *this ); }

   std::default_sentinel_t end() const { return {}; }

   friend std::ostream & operator<<( std::ostream & out, Fapmask const & mask );

 private:
   std::bitset<size> faps_;
};

// What each coprocessor serves. Nobody promises that a chip has only one.
class CoprocessorStatus : public Vek::Entity {
 public:
   using Entity::Entity;

   VEK_COLL( U32, Fapmask, coprocessor );

   bool serves( FapId fap ) const;
};

class CoprocessorStatusAttrLog : public Vek::Entity { // the same, as the platform reports it
 public:
   using Entity::Entity;

   VEK_COLL( U32, Fapmask, coprocessor );
};

// Makes a status serve what another collection of coprocessors does.
void coprocessorsCopied( auto const & from, CoprocessorStatus & to ) {
   for( auto const & [ cop, mask ] : to.coprocessor() )
      if( !from.coprocessorHas( cop ) )
         to.coprocessorDel( cop );
   for( auto const & [ cop, mask ] : from.coprocessor() )
      to.coprocessorIs( cop, mask );
}

// Keeps the status equal to the log.
class CoprocessorStatusAttrLogAdapterSm : public Vek::Entity {
 public:
   CoprocessorStatusAttrLogAdapterSm(
      Vek::Ptr<CoprocessorStatusAttrLog const> const & log, Vek::Ptr<CoprocessorStatus> const & status );

 private:
   void handleCoprocessor();

   Vek::Ptr<CoprocessorStatus> const status_;
   Vek::Watch<CoprocessorStatusAttrLog const> const log_;
};

// The coprocessors that commands may use. A chip is in one mask at most, at any moment: all let go of chips before any
// takes some.
class ValidCop : public Vek::Entity {
 public:
   using Entity::Entity;

   VEK_COLL( U32, Fapmask, fapmask );

   bool serves( FapId fap ) const;
};

Vek::Ptr<ValidCop> validCopFactory();

// Where the process's host plugs its chips in.
class CopPort {
 public:
   virtual ~CopPort() = default;

   // Runs one command and fills all words of the answer; false when the chip is gone.
   virtual bool execute( FapId fap, U32 const * command, U32 words, U32 * response, U32 responseWords ) = 0;

   // One for all rings. Without one, commands wait.
   static void copPortIs( CopPort * port );
   static CopPort * copPort();
};

constexpr Vek::Seconds portRetryDelay = 0.01; // between two looks for a port that isn't there yet

} // namespace SchanAccel
