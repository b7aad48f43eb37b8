/*
 * Sends random bursts through a simulated switch and keeps its own books of what people must be
 * shown for them. send() finds a counter through address(), lets the switch count there, and notes
 * the counter's owner in places_ and the frames in counted_. An object shows counted_ less before_
 * while its feature is taken, and last_ otherwise; beginWith() sets both when an object is added,
 * cleared or passes from one to the other. What is lost with chips or agents comes off these
 * ledgers and goes to lost_. Changes of the published features arrive in handleEnabled(), and
 * tablesAre() works out which are taken.
 */
#include "sim/Traffic.h"

#include "kora/CrpsFeatures.h"

namespace Sim {

using namespace Hardware::Kora;

namespace {

constexpr U32 smallestFrame = 64;
constexpr U32 largestFrame = 9216;

template<class Ledger>
Counts at( Ledger const & ledger, typename Ledger::key_type const & key ) {
   auto const it = ledger.find( key );
   return it == ledger.end() ? Counts() : it->second;
}

} // namespace

// The kinds are counted before this one joins the list: with seed 7 the first gets 7, the second
// 100010, the third 200013. So kinds must be made in the same order for a seed to repeat a run.
Traffic::Traffic( Switch & itsSwitch, U32 seed )
   : switch_( itsSwitch ),
     random_( seed + 100003 * static_cast<U32>( itsSwitch.traffic().size() ) ) { // each kind has a life of its own
   switch_.traffic().push_back( this );
}

Traffic::~Traffic() { std::erase( switch_.traffic(), this ); }

// packets must not be 0, for below() divides by it. With 1000, a draw of 9 gives 10 frames; at 64
// + 436 = 500 bytes each and 13 on top, that makes 5013 bytes, so bytes needn't be a multiple of
// frames.
Counts Traffic::burst( U32 packets ) {
   U64 const frames = 1 + below( packets );
   return { frames, frames * ( smallestFrame + below( largestFrame - smallestFrame ) ) + below( 64 ) };
}

FlexTraffic::FlexTraffic( Switch & itsSwitch, U32 seed, std::vector<char const *> columns,
   std::vector<FeatureId> features, std::vector<FeatureId> const & others )
   : Traffic( itsSwitch, seed ),
     columns_( std::move( columns ) ),
     features_( std::move( features ) ),
     others_( others ),
     enabled_( Vek::make<FeatureIdList>(), this, { { FeatureIdList::featureIdAttr, &FlexTraffic::handleEnabled } } ) {
   handleKilled();
}

// The constructor calls this, too, and gets its first status handler from it. Counts are added to
// what earlier kills have left in inHand_; columns that aren't taken are passed over, since they
// show last_ and miss nothing.
void FlexTraffic::handleKilled() { // looks anew
   for( auto const & [ fap, chip ] : switch_.chips() )
      for( auto const & [ key, counts ] : ledger( chip, switch_.inHand( *chip ) ) )
         if( isTaken( key ) )
            inHand_[ key ] += counts;
   auto const all = Vek::make<FeatureIdList>();
   for( CrpsFeature const & feature : crpsFeatures )
      all->featureIdIs( feature.id );
   statusHandler_ = Vek::make<CounterEngineStatusHandlerSm>(
      all, enabled_, switch_.entity<CounterEngineStatus>( "hardware/kora/system/counter/status" ) );
}

std::vector<Vek::String> FlexTraffic::columns() const {
   std::vector<Vek::String> names;
   // Packets before bytes, column by column: shown() and handleSeen() count on this order.
   for( Vek::String const column : columns_ )
      for( char const * const unit : { "packets", "bytes" } )
         names.push_back( column.empty() ? unit : unit + ( " " + column ) );
   return names;
}

template<class F>
void FlexTraffic::forEachKey( F const & f ) const {
   for( Vek::String const & object : objects_ )
      for( U32 column = 0; column != columns_.size(); ++column )
         f( Key( object, column ) );
}

// ---- Packets ----

void FlexTraffic::send( U32 bursts, U32 packets ) {
   if( tables_ )
      tablesAre( true ); // engines that count others count it, too, before anybody is told
   auto const chips = switch_.chips();
   while( bursts-- && !objects_.empty() && !chips.empty() ) {
      Vek::String const & object = *std::next( objects_.begin(), below( static_cast<U32>( objects_.size() ) ) );
      U32 const column = below( static_cast<U32>( columns_.size() ) );
      auto const & [ fap, chip ] = *std::next( chips.begin(), below( static_cast<U32>( chips.size() ) ) );
      U32 const core = below( numCoresForFapRevMajor( chip->revision().majorRev ) );
      // Drawn before it is known whether the core counts the object, so a burst that is passed
      // over uses up as many random numbers as one that counts.
      Counts const frames = burst( packets );
      auto const number = address( object, column, fap, core );
      if( !number )
         continue;
      auto const counted = switch_.count( feature( object, column ), fap, core, *number, frames );
      if( !counted )
         continue;
      // The last sender owns the counter: if its number has passed to another object, what the
      // chip holds there is put down to that one from now on.
      places_[ chip ][ *counted ] = { object, column };
      counted_[ { object, column } ] += frames;
      sent_ += frames;
   }
}

FlexTraffic::Ledger FlexTraffic::ledger(
   Vek::Ptr<Chip> const & chip, std::map<CountedAt, Counts> const & counts ) const {
   Ledger its;
   auto const places = places_.find( chip );
   if( places != places_.end() )
      for( auto const & [ at, counted ] : counts )
         if( auto const place = places->second.find( at ); place != places->second.end() ) {
            auto const & [ object, column ] = place->second;
            its[ place->second ] += switch_.onWire( feature( object, column ), *chip, counted );
         }
   return its;
}

FlexTraffic::Ledger FlexTraffic::untaken() const {
   Ledger all;
   for( auto const & [ fap, chip ] : switch_.chips() )
      for( auto const & [ key, counts ] : untaken( chip ) )
         all[ key ] += counts;
   return all;
}

Counts FlexTraffic::shown( Key const & key ) const {
   return isTaken( key ) ? at( counted_, key ) - at( before_, key ) : at( last_, key );
}

Shown FlexTraffic::shown() const {
   Shown all;
   if( tables_ )
      forEachKey( [ & ]( Key const & key ) {
         Counts const counts = shown( key );
         all[ key.first ].insert( all[ key.first ].end(), { counts.packets, counts.bytes } );
      } );
   return all;
}

void FlexTraffic::handleSeen( Shown const & seen ) {
   U32 const units = static_cast<U32>( columns().size() / columns_.size() ); // some show packets only
   for( auto const & [ key, inHand ] : std::exchange( inHand_, {} ) ) {
      auto const row = seen.find( key.first );
      // An object without a row counts as all zeros. If 300 packets are expected, 260 seen and 50
      // were in hand, the 40 missing are put down as lost. Had only 30 been in hand, nothing would
      // be adjusted, and the difference would stay visible.
      Numbers const numbers = row == seen.end() ? Numbers( columns().size() ) : row->second;
      Counts missing = shown( key );
      missing.packets -= numbers[ units * key.second ];
      missing.bytes = units == 1 ? 0 : missing.bytes - numbers[ units * key.second + 1 ];
      if( missing.packets > inHand.packets || missing.bytes > inHand.bytes )
         continue;
      Counts & its = ( isTaken( key ) ? counted_ : last_ )[ key ];
      its = its - missing;
      lost_ += missing;
   }
}

U64 FlexTraffic::packetsInHand() const {
   U64 packets = 0;
   for( auto const & [ key, counts ] : inHand_ )
      packets += counts.packets;
   return packets;
}

// ---- When counting begins ----

// The object shows this much now. What the chips still hold comes on top.
void FlexTraffic::beginWith( Key const & key, Counts const & shown, Ledger const & untaken ) {
   if( shown == Counts() && !runsOn() )
      inHand_.erase( key );
   // Solved from shown = counted_ - before_: with 500 counted, 0 shown and 30 unread on the chips,
   // before_ becomes 470, and the object shows 30 once these are read. Where records run on, what
   // a killed agent had in hand comes back with the next one, so it is left on top as well.
   before_[ key ] = counted_[ key ] - shown - at( untaken, key ) - ( runsOn() ? at( inHand_, key ) : Counts() );
   last_[ key ] = shown;
}

void FlexTraffic::add( Vek::String const & object ) {
   objects_.insert( object );
   configure( object, true );
   for( U32 column = 0; column != columns_.size(); ++column )
      beginWith( { object, column }, {}, untaken() );
}

void FlexTraffic::addSome() {
   for( U32 tries = 0; tries != 20 && objects_.size() < 4; ++tries )
      if( Vek::String const object = someObject(); !object.empty() && !objects_.contains( object ) )
         add( object );
}

void FlexTraffic::remove( Vek::String const & object ) {
   // Only the name goes: places_ and the ledgers stay, so if the object comes back, add() finds
   // what chips still hold of it and lets that come on top of 0.
   objects_.erase( object );
   configure( object, false );
   switch_.run( 0.1 ); // who follows a table looks at it now and then
}

void FlexTraffic::toldIs( bool told ) {
   for( Vek::String const & object : objects_ )
      configure( object, told );
}

void FlexTraffic::passTime() {
   send( below( 5 ) );
   if( !below( 4 ) )
      clear( "all" );
   switch_.run( below( 8 ) );
}

void FlexTraffic::clear( Vek::String const & what ) {
   switch_.live( [ & ] { requestClear( what ); } );
   beginAnew( what );
}

void FlexTraffic::beginAnew( Vek::String const & what ) {
   Ledger const held = untaken();
   forEachKey( [ & ]( Key const & key ) {
      if( what == "all" || what == key.first )
         beginWith( key, {}, held );
   } );
}

void FlexTraffic::countingIs( bool wanted ) {
   for( FeatureId const feature : features_ )
      countingIs( feature, wanted );
}

void FlexTraffic::countingIs( FeatureId feature, bool wanted ) {
   if( wanted ) {
      wanted_.insert( feature );
      switch_.enable( feature );
   } else {
      wanted_.erase( feature );
      switch_.disable( feature );
   }
}

bool FlexTraffic::isSettled() const {
   auto const config = switch_.entity<CounterHwConfig>( "hardware/kora/system/counter/config" );
   return std::all_of( features_.begin(), features_.end(), [ & ]( FeatureId feature ) {
      return enabled_->featureIdHas( feature )
         == ( wanted_.contains( feature ) && !config->disabledFeatureHas( feature ) );
   } );
}

Vek::String FlexTraffic::toggle() {
   if( !isSettled() ) // a feature that comes back on its way out counts nothing until it has moved to other engines
      return "";
   FeatureId const feature = features_[ below( static_cast<U32>( features_.size() ) ) ];
   countingIs( feature, !wanted_.contains( feature ) );
   return ( wanted_.contains( feature ) ? "+" : "-" ) + stringValue( feature );
}

Vek::String FlexTraffic::change() {
   Vek::String const object = someObject();
   // Of 8 draws, 3 add or remove, 2 tell anew, 2 clear and 1 toggles. An empty answer means that
   // nothing has happened.
   switch( below( 8 ) ) {
   case 0:
      return toggle();
   case 1:
      clear( "all" );
      return kind() + " clear";
   case 2:
      clear( object );
      return kind() + " clear " + object;
   case 3:
   case 4:
      if( !objects_.contains( object ) )
         return "";
      tellAnew( object );
      return kind() + " anew " + object;
   default:
      if( objects_.contains( object ) )
         remove( object );
      else
         add( object );
      return kind() + " " + object;
   }
}

// A chip that nobody can reach goes on counting what has been switched off. Its records are dropped, unless the same
// engines count something that is still on: these packets did cross the switch, each is counted once, and no record tells
// them from the others.
bool FlexTraffic::isCounted( FeatureId feature ) const {
   if( enabled_->featureIdHas( feature ) )
      return true;
   for( auto const & [ fap, chip ] : switch_.chips() )
      for( FeatureId const other : enabled_->featureId() )
         if( chip->countsAsOne( feature, other ) )
            return true;
   return false;
}

bool FlexTraffic::isAnyEnabled( std::vector<FeatureId> const & features ) const {
   return std::any_of(
      features.begin(), features.end(), [ this ]( FeatureId its ) { return enabled_->featureIdHas( its ); } );
}

void FlexTraffic::handleStart() { tablesAre( isAnyEnabled( features_ ) || isAnyEnabled( others_ ) ); }

void FlexTraffic::handleEnabled( FeatureId feature ) {
   auto const isOneOf = [ feature ]( std::vector<FeatureId> const & features ) {
      return std::find( features.begin(), features.end(), feature ) != features.end();
   };
   bool const isAboutTables = isOneOf( features_ ) || isOneOf( others_ );
   // Features of other kinds matter as well: they may share engines with this kind's, so taken_ is
   // worked out anew even when the tables stay as they are.
   tablesAre( isAboutTables ? hasTables( feature ) : tables_ );
}

// What lies unread on chips that nobody waits for, once its feature is off. Where another one has shared its engines and
// is still on, people see it in the end.
FlexTraffic::Ledger FlexTraffic::tooLate() const {
   Ledger late;
   auto const polls =
      switch_.entity<Hardware::Kora::CounterEnginePollStatus>( "hardware/kora/system/counter/pollStatus" );
   for( auto const & [ fap, chip ] : switch_.chips() ) {
      if( !polls->chipPolls( fap ).isAbsent() )
         continue;
      std::set<FeatureId> shared;
      Vek::String const name = switch_.fapName( fap );
      auto const slice = switch_.entity<Hardware::Kora::CounterEngineStatusDir>(
         "hardware/kora/crps/KoraCounters/" + Hardware::Kora::fapNameToLinecardName( name ) );
      // One enabled feature makes its whole allocation shared: with A on and B off on the same
      // source, the unread counts of B aren't late.
      if( auto const record = slice->counterEngineStatus( name ) )
         for( auto const & [ source, allocation ] : record->sourceAllocationInfo() )
            for( FeatureId const other : allocation->featureId() )
               if( enabled_->featureIdHas( other ) )
                  for( FeatureId const its : allocation->featureId() )
                     shared.insert( its );
      for( auto const & [ key, counts ] : untaken( chip ) )
         if( !shared.contains( feature( key.first, key.second ) ) )
            late[ key ] += counts;
   }
   return late;
}

void FlexTraffic::tablesAre( bool there ) {
   std::set<FeatureId> taken;
   for( FeatureId const feature : features_ )
      if( there && isCounted( feature ) )
         taken.insert( feature );
   if( taken != taken_ ) {
      // Chips that are gone must leave the books first, or their unread counts would be promised
      // on top through held.
      handleGone();
      Ledger const held = untaken();
      Ledger const late = tooLate();
      // isTaken() and shown() must still answer for the old state here, so taken_ changes only
      // after the loop. Where the last value is kept, a feature going off with 300 shown, 20 of
      // them too late, leaves 280 in last_, and one coming on continues from there.
      forEachKey( [ & ]( Key const & key ) {
         FeatureId const its = feature( key.first, key.second );
         if( taken.contains( its ) != isTaken( key ) )
            beginWith( key,
               !keepsLast( its )   ? Counts()
                  : isTaken( key ) ? shown( key ) - at( late, key )
                                   : shown( key ),
               held );
      } );
      taken_ = taken;
   }
   std::erase_if( last_, [ this ]( auto const & its ) {
      auto const & [ object, column ] = its.first;
      return !keepsLast( feature( object, column ) );
   } );
   // Without tables no last values are kept: when tables come back, columns begin at 0, plus what
   // chips still hold.
   tables_ = there;
   if( !there )
      last_.clear();
}

// ---- Accidents ----

void FlexTraffic::handleOthers() {
   for( Vek::String const & object : objects_ )
      configure( object, true );
}

void FlexTraffic::lose( Vek::String const & object ) {
   // The places go only after the counts, since untaken() finds the owner through them. With 500
   // counted and 40 unread, 460 are left, and what is read from these counters later no longer
   // goes to this object.
   for( auto & [ chip, places ] : places_ ) {
      for( auto const & [ key, counts ] : untaken( chip ) )
         if( key.first == object ) {
            counted_[ key ] = counted_[ key ] - counts;
            lost_ += counts;
         }
      std::erase_if( places, [ & ]( auto const & its ) { return its.second.first == object; } );
   }
}

void FlexTraffic::handleGone() {
   for( auto const & [ fap, chip ] : switch_.chips() )
      if( chip->goneForGood() ) {
         for( auto const & [ key, counts ] : untaken( chip ) ) {
            counted_[ key ] = counted_[ key ] - counts;
            lost_ += counts;
         }
         // tablesAre() calls handleGone() as well, so a chip may be met twice; without its places
         // it yields nothing the second time, and its counts aren't taken off again.
         places_.erase( chip );
      }
}

} // namespace Sim
