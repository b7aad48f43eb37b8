/*
 * Copies what others tell of cards, chips, ports and queues into the door's own status, tmMapping
 * and chips. Cards and chips go straight through handleSlot and settleChip, which fill gaps from
 * the settled copy or hold the news back. Ports and queues go through one MapOf per attribute,
 * whose keys wait while mapsChange_ is set. handleMapValid sets that flag, and handleMapVersion
 * clears it and lets the waiting keys through, called by a new number or by the timer. The
 * constructor needs its order: limits first, then cards and chips, then the maps.
 */
#include "agent/SettledStatus.h"

#include "kora/Presence.h"
#include "vek/KeyWatch.h"
#include "vek/Trace.h"

#include <unordered_set>

namespace KoraCounters {

using namespace Hardware::Kora;

namespace {

Vek::Trace trace( "SettledStatus" ); // who is there, and who waits: cards and chips at level 0, ports and queues at 1

constexpr Vek::Seconds numberDelay = 1; // that of valid maps is told by then, if it is another one

// Declared for decltype alone, which gets the key type of an attribute from it, so it needs no
// body.
template<class Key>
Key keyOf( Vek::Attr<Key> );

// Narrowed to the type of the told core counts, because std::min in settleChip takes two values of
// one type.
U16 coresOf( FapRevision const & revision ) {
   return static_cast<U16>( numCoresForFapRevMajor( revision.majorRev ) );
}

// A card may be told before its family and its chips are.
bool isWhole( SlotInfo const & slot ) {
   // Only an initialized card can be incomplete: with numChips 0 it waits, while one in another
   // state passes without a family or chips.
   return slot.slotState != slotStateInitialized_ || ( slot.fapType && slot.numChips );
}

} // namespace

// ---- Collections that follow what is told, key by key ----

class SettledStatus::Map {
 public:
   // Needed because maps_ deletes the MapOf objects through this base.
   virtual ~Map() = default;
   virtual void settle() = 0; // what has waited comes through
};

// Follows one keyed attribute. Its names the entity and the key type and knows how to list, look
// up and copy, so the waiting is written once for ports and queues alike.
template<class Its>
class SettledStatus::MapOf : public Map {
 public:
   using Entity = typename Its::Entity;
   using Key = typename Its::Key;

   // What is there already is copied at once, even though mapsChange_ is still set during
   // construction. Later changes come through handleKey.
   MapOf( SettledStatus & door, Vek::Ptr<Entity const> const & told, Vek::Ptr<Entity> const & settled )
      : door_( door ),
        settled_( *settled ),
        told_( told, Its::attribute(), Its::all, Its::has, this, &MapOf::handleKey ) {
      for( auto const & [ key, value ] : Its::all( *told ) )
         Its::copy( *told, settled_, key );
   }

   void settle() override {
      // The set is emptied before the loop, so a key that comes in during the copying is kept for
      // the next time and doesn't disturb the iteration.
      for( Key const & key : std::exchange( waiting_, {} ) ) {
         VEK_TRACE( trace, 1, Its::name(), " of ", key, " is settled" );
         // Copies the value of now, not that of the time when the key was told: a key that changed
         // three times is copied once, and one that has gone meanwhile is deleted.
         Its::copy( *told_.get(), settled_, key );
      }
   }

 private:
   // With valid maps a key is copied at once. While they change, a key that the settled copy has
   // already waits for settle(), its deletion included, and a new one is copied now and once more
   // then.
   void handleKey( Key const & key ) {
      if( !door_.mapsChange_ ) {
         Its::copy( *told_.get(), settled_, key );
         return;
      }
      waiting_.insert( key );
      bool const isNew = !Its::has( settled_, key );
      VEK_TRACE( trace, 1, Its::name(), " of ", key, isNew ? " is new" : " waits for valid maps" );
      if( !isNew )
         return;
      // The flag is down around the copy and then put back as it was, not simply raised: a new key
      // must not make a map look valid that was not.
      bool const isValid = door_.tmMapping->tmMapValid();
      door_.tmMapping->tmMapValidIs( false );
      Its::copy( *told_.get(), settled_, key );
      door_.tmMapping->tmMapValidIs( isValid );
   }

   // The door and its entities outlive this object, since maps_ is declared after the entities and
   // so is destroyed before them.
   SettledStatus & door_;
   Entity & settled_;
   std::unordered_set<Key> waiting_;
   // Declared last, so that waiting_ exists before handleKey can be called and is still there when
   // the watch goes.
   Vek::KeyWatch<Entity, Key> const told_;
};

// Makes a MapOf for attribute x. The block gives each use its own local Its and thereby its own
// MapOf type. copy() deletes a key that the source lacks, so removals pass in the same way as
// values.
#define SETTLED_MAP( Class, x, told, settled )                                                                       \
   {                                                                                                                 \
      struct Its {                                                                                                   \
         using Entity = Class;                                                                                       \
         using Key = decltype( keyOf( Class::x##Attr ) );                                                            \
         static consteval char const * name() { return #x; }                                                         \
         static consteval auto attribute() { return Class::x##Attr; }                                                \
         static auto all( Class const & its ) { return its.x(); }                                                    \
         static bool has( Class const & its, Key const & key ) { return its.x##Has( key ); }                         \
         static void copy( Class const & from, Class & to, Key const & key ) {                                       \
            if( from.x##Has( key ) )                                                                                 \
               to.x##Is( key, from.x( key ) );                                                                       \
            else                                                                                                     \
               to.x##Del( key );                                                                                     \
         }                                                                                                           \
      };                                                                                                             \
      maps_.push_back( std::make_unique<MapOf<Its>>( *this, told, settled ) );                                       \
   }

// Any piece of a chip, whichever of the three sources tells it, leads to handleChip, which works
// the whole chip out again. The two valid flags share a handler too, and so do the two numbers,
// because the maps count only together.
SettledStatus::SettledStatus( Vek::Ptr<Status const> const & told, Vek::Ptr<TmMapping const> const & toldTm,
   Vek::Ptr<Chips const> const & toldChips )
   : toldStatus_( told, this,
      { { Status::slotInfoAttr, &SettledStatus::handleSlot },
         { Status::firstSystemPhyPortIdAttr, &SettledStatus::handleSlotPorts },
         { Status::numSystemPhyPortIdsAttr, &SettledStatus::handleSlotPorts },
         { Status::fapRevisionAttr, &SettledStatus::handleChip }, { Status::fapTypeAttr, &SettledStatus::handleChip },
         { Status::fapNameAttr, &SettledStatus::handleChip }, { Status::fapNumCoresAttr, &SettledStatus::handleChip },
         { Status::fapIdToBaseSystemCoreIdAttr, &SettledStatus::handleChip },
         { Status::portMapValidAttr, &SettledStatus::handleMapValid },
         { Status::portMapVersionNumberAttr, &SettledStatus::handleMapVersion } } ),
     toldTmMapping_( toldTm, this,
        { { TmMapping::fapTmMapAttr, &SettledStatus::handleChip },
           { TmMapping::tmMapValidAttr, &SettledStatus::handleMapValid },
           { TmMapping::tmMapVersionNumberAttr, &SettledStatus::handleMapVersion } } ),
     toldChips_( toldChips, this, { { Chips::fapInfoAttr, &SettledStatus::handleChip } } ),
     timer_( Vek::activityManager().clock(), this, &SettledStatus::handleTimer ) {
   for( auto const & [ major, type ] : told->supportedFapRevMajor() )
      status->supportedFapRevMajorIs( major, type );
// These are read once and not watched. They come before the loops below, which take their bounds
// from maxFapsPerSlot and maxFapsInSystem.
#define FIXED( x ) status->x##Is( told->x() );
   FIXED( maxFaps )
   FIXED( maxFapsInSystem )
   FIXED( maxFapsPerSlot )
   FIXED( maxNumCoresPerFap )
   FIXED( intfTableSize )
   FIXED( maxPortChannels )
   FIXED( queuesPerGenericCoppPort )
   FIXED( numLocalVoqs )
   FIXED( totalVoqs )
   FIXED( numVoqsPerSubIntf )
   FIXED( fixedSystem )
   FIXED( sliceNameMode )
   FIXED( ipsecSupported )
#undef FIXED

   for( auto const & [ name, slot ] : told->slotInfo() )
      handleSlot( name );
   for( auto const & [ slotId, first ] : told->firstSystemPhyPortId() )
      handleSlotPorts( slotId );
   // Goes through the numbers up to the limit rather than through the cards, so that chips of a
   // card that handleSlot left waiting are settled too.
   for( U32 fap = 0; fap != status->maxFapsInSystem(); ++fap )
      handleChip( fap );
   // The maps come after cards and chips, and handleMapVersion after the maps: if both are valid
   // already, it finds mapsChange_ still set and takes them as new.
   SETTLED_MAP( Status, systemPhyPortId, told, status )
   SETTLED_MAP( Status, intfId, told, status )
   SETTLED_MAP( Status, portMap, told, status )
   SETTLED_MAP( Status, portMapToIntfId, told, status )
   SETTLED_MAP( Status, coreMap, told, status )
   SETTLED_MAP( Status, outTmPort, told, status )
   SETTLED_MAP( Status, numQPairs, told, status )
   SETTLED_MAP( Status, primarySerdes, told, status )
   SETTLED_MAP( Status, nifPortId, told, status )
   SETTLED_MAP( Status, qsgmiiId, told, status )
   SETTLED_MAP( TmMapping, portTmMap, toldTm, tmMapping )
   SETTLED_MAP( TmMapping, voqMap, toldTm, tmMapping )
   handleMapVersion();
}

// Defined here because Map is complete only in this file, and the unique_ptr in maps_ needs that
// to delete it.
SettledStatus::~SettledStatus() = default;

// ---- Cards ----

void SettledStatus::handleSlot( Vek::String const & name ) {
   SlotInfo const its = toldStatus_->slotInfo( name ), former = status->slotInfo( name );
   if( its.slotType != linecardSlot || !isWhole( its ) ) {
      VEK_TRACE( trace, 0, name, " stays as it was, or waits: told is ", its );
      return;
   }
   // A slot seen for the first time counts as the same card: there is no former one whose counts
   // would have to be read.
   bool const isSame = !status->slotInfoHas( name ) || its.cardGenIdTime == former.cardGenIdTime;
   // If the flag is down already it stays down, as raising it here would announce ports before
   // there has been a valid map.
   if( !isSame && status->portMapValid() ) { // whoever reads what the former card has counted does so now
      status->portMapValidIs( false );
      status->portMapValidIs( true );
   }
   // Runs to the limit and not to numChips, so that a smaller card clears the rest: with a limit
   // of 6 and a new card of 2 chips, numbers 2 to 5 of the slot are settled as well, without
   // anything of the former chips.
   for( U32 chip = 0; !its.firstFapId.isNull() && chip != status->maxFapsPerSlot(); ++chip ) {
      if( !isSame )
         status->fapNameDel( its.firstFapId + chip ); // whose last drops are read then
      settleChip( its.firstFapId + chip, isSame && !hasLeft( *toldStatus_.get(), its.firstFapId + chip ) );
   }
   if( its == former )
      return; // a card that was pulled before it was whole
   VEK_TRACE( trace, 0, name, " is settled: ", its );
   // Comes after the chips, so that whoever is woken by the card finds them settled.
   status->slotInfoIs( name, its );
   tellPortsAgain();
}

// Called for the first port as well as for the number of ports. Whichever of them isn't told
// leaves the settled one as it was.
void SettledStatus::handleSlotPorts( Fru::SlotId const & slotId ) {
   if( toldStatus_->firstSystemPhyPortIdHas( slotId ) )
      status->firstSystemPhyPortIdIs( slotId, toldStatus_->firstSystemPhyPortId( slotId ) );
   // Keeps the range of a slot below the null port. If null were 1000 and the first port 900, a
   // told number of 250 would become 100. The cap is taken from the told number, so it is worked
   // out afresh when the first port changes.
   U32 const room = SystemPhyPortId::null() - status->firstSystemPhyPortId( slotId ); // there are no more
   if( toldStatus_->numSystemPhyPortIdsHas( slotId ) )
      status->numSystemPhyPortIdsIs( slotId, std::min( toldStatus_->numSystemPhyPortIds( slotId ), room ) );
}

// ---- Chips ----

void SettledStatus::handleChip( FapId fap ) { settleChip( fap, !hasLeft( *toldStatus_.get(), fap ) ); }

// Works out the pieces of a chip in local variables first and writes them afterwards, so that
// followers don't see a mixture of rejected and accepted values. With stays false nothing former
// is used, and what isn't told is deleted.
void SettledStatus::settleChip( FapId fap, bool stays ) {
   // A card may give numbers beyond the limit, since handleSlot adds up to maxFapsPerSlot to its
   // first one.
   if( fap >= status->maxFapsInSystem() )
      return;
   auto const piece = [ stays ]<class T>( T const & told, T const & former ) { // a default one isn't told
      return stays && told == T() ? former : told;
   };
   // Kept from before the writes below, which are decided by comparison with them.
   FapRevision const formerRevision = status->fapRevision( fap );
   FapInfo const formerInfo = chips->fapInfo( fap );
   FapRevision revision = toldStatus_->fapRevision( fap );
   // Told unknown, a chip that stays keeps its revision. Told as plain Jericho after Jericho B0,
   // it remains B0, but told as Jericho B1 it becomes B1 and so leaves first, further down.
   if( revision.isFapRevUnknown() )
      revision = stays ? formerRevision : FapRevision();
   else if( stays && revision == formerRevision.fapRevMajorOnly() )
      revision = formerRevision; // whose stepping isn't told
   FapInfo info = piece( toldChips_->fapInfo( fap ), formerInfo );
   // Only two known families can contradict each other; an unknown one on either side is just a
   // gap.
   if( !revision.isFapRevUnknown() && !info.fapRevision.isFapRevUnknown()
      && fapRevToFapType( revision ) != fapRevToFapType( info.fapRevision ) ) {
      // Going back needs both a former revision and a former info. With one of them missing both
      // are cleared, and the chip isn't there until its sources agree.
      bool const isKnown = stays && !formerRevision.isFapRevUnknown() && formerInfo != FapInfo();
      VEK_TRACE( trace, 0, "chip ", fap, isKnown ? " stays as it was" : " waits", ": told as ", revision, " and as ",
         info.fapRevision );
      revision = isKnown ? formerRevision : FapRevision();
      info = isKnown ? formerInfo : FapInfo();
   }

   Vek::String name = piece( toldStatus_->fapName( fap ), status->fapName( fap ) );
   if( stays && name.empty() )
      name = info.fapName;
   FapType type = piece( toldStatus_->fapType( fap ), status->fapType( fap ) );
   // Not filled from the former count: zero is replaced below by that of the revision or, for a
   // chip that stays without one, by the maximum.
   U16 cores = toldStatus_->fapNumCores( fap );
   KoraTm::FapTmMap tmMap = piece( toldTmMapping_->fapTmMap( fap ), tmMapping->fapTmMap( fap ) );
   if( !revision.isFapRevUnknown() ) { // all else follows from it
      type = fapRevToFapType( revision );
      tmMap = { revision };
      if( !cores )
         cores = coresOf( revision );
      // An info that is still the default one stays so, because giving it a revision would make an
      // entry for a chip that chips wasn't told of.
      if( info != FapInfo() )
         info.fapRevision = revision;
   } else if( stays && !cores )
      cores = status->maxNumCoresPerFap(); // as many as any may have: what they have counted is there
   // No more cores than the revision has: 4 told for a chip of 2 become 2, while fewer are kept.
   if( !info.fapRevision.isFapRevUnknown() )
      info.numCores = std::min( info.numCores, coresOf( info.fapRevision ) );

   if( info != formerInfo || revision != formerRevision )
      VEK_TRACE( trace, 0, "chip ", fap, " is settled: ", revision, ", ", info );
   // Deleted first, so that a changed info leaves and comes again; it is written back near the end
   // unless it is the default one.
   if( info != formerInfo )
      chips->fapInfoDel( fap );
   if( revision != formerRevision ) {
      status->fapNameDel( fap ); // before it, which the chip's last drops are read by
      status->fapRevisionDel( fap );
   }
// A default value deletes the entry instead of being stored, which keeps "not there" and "not
// told" the same. The value is evaluated once, before the entry that it may read is written.
#define PIECE( entity, x, value )                                                                                    \
   if( auto const its = value; its == decltype( its )() )                                                            \
      entity->x##Del( fap );                                                                                         \
   else                                                                                                              \
      entity->x##Is( fap, its );
   // The revision comes last of these, so that whoever waits for it finds family, cores, queue map
   // and name in place.
   PIECE( status, fapType, type )
   PIECE( status, fapNumCores, cores )
   PIECE( status, fapIdToBaseSystemCoreId,
      piece( toldStatus_->fapIdToBaseSystemCoreId( fap ), status->fapIdToBaseSystemCoreId( fap ) ) )
   PIECE( tmMapping, fapTmMap, tmMap )
   PIECE( status, fapName, name )
   PIECE( status, fapRevision, revision )
#undef PIECE
   if( info != FapInfo() )
      chips->fapInfoIs( info );
   // Done at the very end, when the info of the chip is written too.
   if( revision != formerRevision )
      tellPortsAgain();
}

// ---- Ports and queues ----

void SettledStatus::handleMapValid() {
   // Valid flags alone don't settle anything; they start the wait for a number. If one map becomes
   // valid at second 10 and the other at 12, the timer is set for 13.
   if( mapsAreTold() ) {
      timer_.timeMinIs( Vek::System::currentTime() + numberDelay );
      return;
   }
   if( mapsChange_ )
      return;
   VEK_TRACE( trace, 0, "others are at work on the maps" );
   mapsChange_ = true;
   // The settled flag is up here, since mapsChange_ is cleared only where that flag is raised.
   // mapsChange_ is set first, so that keys told from now on wait.
   status->portMapValidIs( false );
   status->portMapValidIs( true );
}

// Does nothing if a number has come in the meantime. If the maps have become invalid again,
// handleMapVersion returns by its own check.
void SettledStatus::handleTimer() {
   if( mapsChange_ )
      handleMapVersion();
}

// The number, not the flag: the one of the queues is told while the ports are still invalid.
void SettledStatus::handleMapVersion() {
   if( !mapsAreTold() )
      return;
   // Cleared before anything is settled: keys are then copied directly again, and tellPortsAgain,
   // which returns while it is set, can do its work below.
   bool const isNew = std::exchange( mapsChange_, false );
   VEK_TRACE( trace, 0, isNew ? "the maps are valid again" : "the maps have another number" );
   tmMapping->tmMapValidIs( false );
   for( auto const & map : maps_ )
      map->settle();
   tmMapping->tmMapValidIs( true );
   // Raised before the number is told, because a follower may ignore a number that comes while the
   // port map is invalid.
   status->portMapValidIs( true );
   U32 const number = toldStatus_->portMapVersionNumber();
   // If the number was 7 and is 7 again, writing it would be no change, so it is first moved away
   // and back.
   if( isNew && status->portMapVersionNumber() == number )
      tellPortsAgain(); // only queues have changed, or somebody has begun anew and come to the same number
   status->portMapVersionNumberIs( number );
   tmMapping->tmMapVersionNumberIs( toldTmMapping_->tmMapVersionNumber() );
}

void SettledStatus::tellPortsAgain() {
   if( mapsChange_ )
      return; // all are told once they are valid
   // Goes from 7 to 6 and back to 7. Zero wraps to the greatest U32, which is a different number
   // as well.
   U32 const number = status->portMapVersionNumber();
   status->portMapVersionNumberIs( number - 1 ); // others tell none that it would be taken for
   status->portMapVersionNumberIs( number );
}

} // namespace KoraCounters
