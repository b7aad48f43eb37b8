/*
 * Resolves a port's counters into a flat list of register reads and turns the answers of each poll
 * into counts. populateCounter() fills descCounter_ with the registers and counter_ with the bit
 * ranges in them. The two run in step: each register owns the next entries of counter_, as many as
 * its own number of counters says. readsAskedIs() gives each register a place for its answer, then
 * readResponses() walks both lists once and leaves the results in val_, lost_ and unknown_.
 */
#include "intf/LocalIntfCounterDir.h"

#include "intf/IntfTrace.h"

namespace KoraCounters {

using namespace Hardware::Kora;

namespace {

constexpr U32 runts = 0x6c;

// To that command, and without an error.
bool isAnswer( U32 format, U32 command, U32 header ) {
   // The opcode is in the top 6 bits, and an answer carries the command's opcode plus 1: opcode 7
   // is answered by 8, which is 0x20000000 in place. The right side has no bits below 26, so an
   // error bit there makes the comparison fail.
   constexpr U32 opcode = ~0u << 26;
   return ( header & ( opcode | SchanAccel::errorMask( format ) ) ) == ( command & opcode ) + ( 1u << 26 );
}

Vek::String nameOf( U32 counterEnum ) {
   for( auto const & [ name, counter ] : regNameToEnumMap )
      if( counter == counterEnum )
         return name;
   return "";
}

void traceCounter( U32 descEnum, U32 counterEnum ) {
   VEK_TRACE( intfTrace, 8, "CounterInterfaceSm::populateLocalDescCounter, name: ", nameOf( counterEnum ),
      ", descEnum: ", descEnum, ", counterEnum: ", counterEnum, ", clearOnReadEnable: ", true );
}

} // namespace

// For registers that valueIn() can't load as one 64-bit word. The first word of an answer is its
// header, so the data begin at response + 1.
U64 LocalCounter::wideValueIn( LocalDescCounter const & reg ) const {
   U64 value;
   extractBits( reg.response + 1, 4 * reg.words, lowestBit, highestBit, &value, sizeof value );
   return value;
}

// ---- Set-up ----

void LocalIntfCounterDir::counterDelAll() {
   readsAsked_ = false; // the answers' places go
   descCounter_.clear();
   counter_.clear();
   val_.fill( 0 );
}

void LocalIntfCounterDir::populateCounter( FapIntfCounterRegInfo const & fapRegInfo, bool isNew ) {
   counterDelAll();
   // Comes before any register is added, since selectorOf() and populateInDiscardCounter() go by
   // serdes_.
   serdes_ = fapPerSerdesInfoFactory( placement.majorRev(), placement.serdesId );

   VEK_TRACE( intfTrace, 8, "CounterInterfaceSm::populatePortCounter intfId( ", intfId, " )" );
   for( auto const & [ descEnum, desc ] : placement.nifIsQsgmii ? fapRegInfo.gportCounterDesc()
         : placement.isBlackhawk()                              ? fapRegInfo.cdmibCounterDesc()
                                                                : fapRegInfo.portCounterDesc() ) {
      VEK_TRACE( intfTrace, 8, "CounterInterfaceSm::populateLocalDescCounter name: ", desc->name(),
         ", descEnum: ", descEnum );
      std::vector<Field> fields;
      for( auto const & [ counterEnum, field ] : desc->counterField() )
         fields.push_back( { counterEnum, { field.fieldEnum } } );
      // A QSGMII port's counters don't clear when read and are counted by difference; the drop and
      // queue registers below are taken as clearing on every port.
      addRegister( descEnum, desc->asicReg(), desc->row(), placement.clearOnReadEnabled(), fields );
   }
   populateInDiscardCounter( fapRegInfo );

   VEK_TRACE( intfTrace, 8, "CounterInterfaceSm::populateEgqDcmCounter intfId( ", intfId, " ) fapRevision( ",
      placement.fapRevision, " )" );
   for( auto const & [ descEnum, queue ] : fapRegInfo.egqDcmCounterReg() )
      if( queue->row() < placement.numQPairs ) {
         traceCounter( descEnum, queue->counterEnum() );
         addRegister(
            descEnum, queue->asicReg(), queue->row(), true, { { queue->counterEnum(), queue->fieldEnum() } } );
      }

   // Comes last, since addRegister() leaves begun false. Without isNew, the first answer of each
   // register is only a baseline and counts nothing.
   for( LocalDescCounter & reg : descCounter_ )
      reg.begun = isNew;
}

// Which registers count the packets that came in and were dropped, is different in each family.
void LocalIntfCounterDir::populateInDiscardCounter( FapIntfCounterRegInfo const & fapRegInfo ) {
   VEK_TRACE( intfTrace, 8, "CounterInterfaceSm::populateInDiscardCounter intfId( ", intfId, " ) fapRevision( ",
      placement.fapRevision, " )" );
   // The comparisons go from older families to newer ones, so their order matters. A port above
   // majorQumranAx_ that isn't Blackhawk gets no drop register, and its drops read as 0 from val_.
   if( placement.majorRev() <= majorAradPlus_ ) {
      addInDiscard( fapRegInfo, nbiNumThrownBurstsRxPort_, serdes_.thrownBurstsRegIndex );
      if( !serdes_.burstHrf.isNull() )
         addInDiscard( fapRegInfo, nbiNumThrownBurstsRxHrf_, static_cast<U8>( serdes_.burstHrf ) );
   } else if( placement.majorRev() <= majorQumranAx_ ) {
      for( U32 const counterEnum : { nbiIndiscardPort_, nbiIndiscardPriorityPort_ } )
         addInDiscard( fapRegInfo, counterEnum, serdes_.nifRegInfoIndex );
   } else if( placement.isBlackhawk() )
      addInDiscard( fapRegInfo, cduIndiscardPort_, serdes_.nifRegInfoIndex );
}

void LocalIntfCounterDir::addInDiscard( FapIntfCounterRegInfo const & fapRegInfo, U32 counterEnum, U8 instance ) {
   auto const & group = fapRegInfo.nifInfo( counterEnum );
   VEK_ASSERT( group, "no registers for counter ", counterEnum );
   auto const & regInfo = group->nifRegInfo( instance );
   VEK_ASSERT( regInfo, "no register ", instance, " for counter ", counterEnum );
   traceCounter( group->descEnum(), counterEnum );
   addRegister( group->descEnum(), regInfo->asicReg(), 0, true, { { counterEnum, regInfo->fieldEnum() } } );
}

void LocalIntfCounterDir::addRegister(
   U32 descEnum, RegisterPtr const & asicReg, U32 row, bool clearOnRead, std::vector<Field> const & fields ) {
   // A description without a register or fields is left out, and val() stays 0 for its counters.
   if( !asicReg || fields.empty() )
      return;
   for( auto const & [ counterEnum, fieldEnums ] : fields ) {
      VEK_TRACE( intfTrace, 8, "CounterInterfaceSm::populateLocalCounter name: ", nameOf( counterEnum ),
         ", counterEnum: ", counterEnum, ", clearOnRead: ", clearOnRead );
      // counterEnum indexes val_, and the limit on counter_.size() keeps readResponses() within
      // its array told, which has counterEnums places.
      VEK_ASSERT( counterEnum < counterEnums && counter_.size() < counterEnums && !fieldEnums.empty() );
      U32 const lowestBit = asicReg->fieldOffset( fieldEnums.front() );
      U32 end = lowestBit;
      // The fields of one counter are given lowest first and must touch: offset 0 with width 32,
      // then offset 32 with width 16, makes end 48, so bits 0 to 47 are one counter.
      for( U32 const field : fieldEnums ) {
         U32 const bitOffset = asicReg->fieldOffset( field );
         VEK_ASSERT( bitOffset == end, "The fieldEnums are not contiguous: previous highestBit ", end - 1, " offset ",
            bitOffset );
         end += asicReg->fieldWidth( field );
      }
      counter_.push_back( { U16( counterEnum ), clearOnRead, U16( lowestBit ), U16( end - 1 ) } );
   }

   SchanInfo const at = selectorOf( fields.front().counterEnum, row );
   U32 address = 0;
   U8 accessType = 0;
   U8 block = 0;
   asicReg->getSchanAddress( at.instance, at.index, at.arrayIndex, address, accessType, block );
   U32 const opcode = asicReg->isTable() ? SchanAccel::readMemory : SchanAccel::readRegister;
   descCounter_.push_back(
      { .schanCmd = { SchanAccel::commandHeader( placement.hver(), opcode, block, accessType ), address },
         .descEnum = static_cast<U16>( descEnum ),
         .words = static_cast<U8>( asicReg->size() ),
         .counters = static_cast<U8>( fields.size() ) } );
}

// Which of the registers of one kind is the port's.
SchanInfo LocalIntfCounterDir::selectorOf( U32 counterEnum, U32 row ) const {
   // The ids are unsigned, so one below its base would wrap to a huge index. With base 24, id 27
   // gives 3.
   auto const above = []( U32 id, U32 base ) {
      VEK_ASSERT( id >= base, "port ", id, " below its block, which begins at ", base );
      return id - base;
   };
   U32 const nifPortId = static_cast<U32>( placement.nifPortId );
   switch( counterEnum ) {
   case cduIndiscardPort_:
   case nbiIndiscardPriorityPort_:
      return { serdes_.nbiBlockInstance, 0, above( serdes_.serdesId, serdes_.nbiBlockBaseSerdesId ) };
   case nbiIndiscardPort_:
      return { serdes_.nbiBlockInstance, 0, above( nifPortId, serdes_.nbiBlockBaseNifPortId ) };
   case nbiNumThrownBurstsRxHrf_:
      return { serdes_.nbiBlockInstance, 0, 0 };
   case nbiNumThrownBurstsRxPort_:
      return { serdes_.nbiBlockInstance, 0, serdes_.thrownBurstsPortIndex };
   }
   // Whatever the switch didn't take and is numbered below this bound is treated as a queue, so
   // another kind of counter down there needs a case of its own above.
   if( counterEnum < egqDcm_ + queuesPerPort ) {
      VEK_ASSERT( row < queuesPerPort );
      return { placement.localCoreId, placement.outTmPort + row, 0 };
   }
   return { nifPortId / serdes_.portsPerMibInstance, serdes_.mibIndexBase + row, 0 };
}

// ---- Polls ----

LocalIntfCounterDir::Told LocalIntfCounterDir::readResponses() {
   readsAsked_ = false;
   lost_.reset();
   unknown_.reset();
   std::size_t losts = 0, firsts = 0; // registers
   Flitlogger::Handle const trace = intfFlitlog;
   U32 const format = placement.hver();
   Flitlogger::Numbered told[ counterEnums ]; // what isn't 0
   std::size_t tolds = 0;
   LocalCounter * counter = counter_.data();
   for( LocalDescCounter & reg : descCounter_ ) {
      std::span const its( counter, reg.counters );
      // prevCounterVal and begun stay as they were, so a later answer still counts from the right
      // point. The counter pointer must move past this register's entries all the same, or the
      // registers after it would be matched with the wrong counters.
      if( !reg.response || !isAnswer( format, reg.schanCmd[ 0 ], *reg.response ) ) [[unlikely]] {
         traceError( reg );
         ++losts;
         unknownAre( its );
         for( LocalCounter const & lost : its )
            lost_.set( lost.counterEnum );
         counter += reg.counters;
         continue;
      }
      for( LocalCounter const * const end = counter + reg.counters; counter != end; ++counter ) {
         U64 const value = counter->valueIn( reg );
         if( value && trace )
            told[ tolds++ ] = { counter->counterEnum, value };
         // Written also when the value is 0, to replace the count of the poll before. The trace
         // has the raw value, val_ the increase: a counter that doesn't clear and goes from 100 to
         // 130 traces 130 and counts 30.
         val_[ counter->counterEnum ] = counter->counterReadValIs( value );
      }
      // The answer has already gone through counterReadValIs(), which kept the baseline; only the
      // count is dropped. The runts are traced before unknownAre() sets them to 0.
      if( !reg.begun ) [[unlikely]] {
         reg.begun = true;
         ++firsts;
         for( LocalCounter const & first : its )
            if( first.counterEnum == runts && val( runts ) )
               FLIT( trace, " runt avoided in scrub: ", val( runts ), intfId );
         unknownAre( its );
      }
   }
   if( tolds )
      FLIT( trace, traceName_, Flitlogger::Each{ " ] value:", { told, tolds } } );
   // Registers neither lost nor read for the first time have counted. Of 10, 1 lost and 2 first
   // leave 7, which gives counts; 2 lost and 8 first give firstReads; 10 lost give nothing, as
   // does a port without registers.
   return losts + firsts != descCounter_.size() ? counts : firsts ? firstReads : nothing;
}

// The 0 keeps a stale count out of sums over val(), and the bit in unknown_ tells it from a real
// 0.
void LocalIntfCounterDir::unknownAre( std::span<LocalCounter const> its ) {
   for( LocalCounter const & counter : its ) {
      val_[ counter.counterEnum ] = 0;
      unknown_.set( counter.counterEnum );
   }
}

// Goes by number from pfcPauseFrames_ to pfcPauseOffFrames_ + 7, so the pause counters have to
// stay numbered in one run.
bool LocalIntfCounterDir::pausesKnown() const {
   bool known = true;
   if( unknown_.any() )
      for( U32 counterEnum = pfcPauseFrames_; counterEnum != pfcPauseOffFrames_ + 8; ++counterEnum )
         known &= isKnown( counterEnum );
   return known;
}

// Also true for a port without registers, as all_of is for an empty list.
bool LocalIntfCounterDir::begun() const { return std::ranges::all_of( descCounter_, &LocalDescCounter::begun ); }

IntfCounterConfigState LocalIntfCounterDir::scrubReadState() const {
   return begun()   ? intfCounterConfigCompleted_
      : readsAsked_ ? intfCounterConfigInProgress_
                    : intfCounterConfigRequested_;
}

void LocalIntfCounterDir::traceError( LocalDescCounter const & reg ) const {
   if( !reg.response )
      FLIT( intfFlitlog, "CounterInterfaceSm::doProcessResults[ intfId:", intfId, ", desc:", reg.descEnum,
         " ]: cmdRing error - null resp" );
   else
      FLIT( intfFlitlog, "CounterInterfaceSm::doProcessResults[ intfId:", intfId, ", desc:", reg.descEnum,
         " ]: cmdRing error - invalid response err:", SchanAccel::isError( placement.hver(), *reg.response ),
         " opcode:", SchanAccel::opcodeOf( *reg.response ),
         " ackOpcode:", SchanAccel::opcodeOf( reg.schanCmd[ 0 ] ) + 1 );
}

// told() moves on by one poll with each call, so a second call in the same poll would shift the
// counts. With 10 drops in the poll before and nothing left over, 3 wrongly counted ones give 7;
// 12 of them give 0 and leave 2 to be taken off later.
U64 LocalIntfCounterDir::doLookupInDiscardForIntf() {
   VEK_TRACE( intfTrace, 8, "CounterInterfaceSm::doLookupInDiscardForIntf intfId: ", intfId );
   constexpr U32 countedAsDiscards[] = { 111, 112 };
   U64 const wrongly =
      serdes_.pfcLlfcWorkaroundRequired ? val( countedAsDiscards[ 0 ] ) + val( countedAsDiscards[ 1 ] ) : 0;
   return inDiscards_.told( val( cduIndiscardPort_ ) + val( nbiIndiscardPort_ ) + val( nbiIndiscardPriorityPort_ )
         + val( nbiNumThrownBurstsRxHrf_ ) + val( nbiNumThrownBurstsRxPort_ ), // 0 where the port has none
      wrongly );
}

} // namespace KoraCounters
