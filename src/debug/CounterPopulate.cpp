/*
 * Turns the static register lists into one descriptor directory per supported revision whose major
 * revision is listed as possible. The constructor first makes the empty directories, then checks
 * each list and lets every Revision pick its rows from it. Each Revision carries its own running
 * slot number from list to list, so the order of lists, rows and fields fixes the slots.
 */
#include "debug/CounterPopulate.h"

#include "descriptors/DebugDescriptors.h"
#include "vek/Trace.h"

namespace KoraCounters {

using Hardware::Kora::BlockNameToAddr;
using Hardware::Kora::FapRevision;
using Uxo::Counters::CounterDescriptorDir;
using Uxo::Counters::CounterFetchType;
using Uxo::Counters::CounterType;

namespace {

Vek::Trace trace( "CounterPopulate" );

// Only revisions named here can get a directory, and a row's tag that stands for none of them
// fails the check.
constexpr FapRevision supportedRevisions[] = { FapRevision::fapRevAradA0(), FapRevision::fapRevAradB0(),
   FapRevision::fapRevAradB1(), FapRevision::fapRevAradPlusA0(), FapRevision::fapRevJerichoA0(),
   FapRevision::fapRevJerichoA1(), FapRevision::fapRevJerichoB0(), FapRevision::fapRevJerichoPlusA0(),
   FapRevision::fapRevJerichoPlusA1(), FapRevision::fapRevJerichoPlus81A0(), FapRevision::fapRevJerichoPlus81A1(),
   FapRevision::fapRevJerichoPlus82A0(), FapRevision::fapRevJerichoPlus82A1(), FapRevision::fapRevJerichoPlus84A0(),
   FapRevision::fapRevJerichoPlus84A1(), FapRevision::fapRevQumranAxA0(), FapRevision::fapRevQumranAxB0(),
   FapRevision::fapRevJericho2B0(), FapRevision::fapRevJericho2B1(), FapRevision::fapRevJericho2cA0(),
   FapRevision::fapRevJericho2cA1(), FapRevision::fapRevJericho2cPlusA0(), FapRevision::fapRevQumran2aA0(),
   FapRevision::fapRevQumran2aB0(), FapRevision::fapRevQumran2aB1() };

// A tag without a stepping stands for all steppings.
bool standsFor( FapRevision const & tag, FapRevision const & revision ) {
   return tag == revision || tag == revision.fapRevMajorOnly();
}

bool appliesTo( DescriptorStruct const & row, FapRevision const & revision ) {
   return std::any_of( row.fapRevs.begin(), row.fapRevs.end(),
      [ & ]( FapRevision const & tag ) { return standsFor( tag, revision ); } );
}

void check( DescriptorStruct const & row ) {
   VEK_ASSERT( row.name.find( '.' ) == Vek::String::npos, row.name );
   for( FapRevision const & tag : row.fapRevs )
      VEK_ASSERT( std::any_of( std::begin( supportedRevisions ), std::end( supportedRevisions ),
                     [ & ]( FapRevision const & revision ) { return standsFor( tag, revision ); } ),
         row.name, " has an unknown revision: ", tag );
}

// Fills the directory of one revision over several calls of load; nextIndex_ must live as long as
// that, since the slots run on from one list to the next.
class Revision { // that may be present
 public:
   Revision( FapRevision const & revision, FapDescriptorDir & dir, Vek::Ptr<BlockNameToAddr> const & blocks )
      : revision_( revision ),
        name_( stringValue( revision.majorRev ).substr( 5 ) ),
        blocks_( blocks ) {
      // A revision without a stepping is named by its major part alone.
      if( revision.minorRev )
         name_ += stringValue( revision.minorRev ).substr( 5 );
      auto const descriptor = dir.descIs( revision );
      descDir_ = descriptor->descDirIs( name_ + "Dir" );
      for( auto const & [ block, addr ] : blocks->addr() )
         descriptor->blockNameToAddrIs( block, addr );
   }

   // Rows for other revisions use up no number, so the same register may have different slots in
   // two revisions.
   void load( std::vector<DescriptorStruct> const & list ) {
      U32 const before = nextIndex_;
      for( DescriptorStruct const & row : list )
         if( appliesTo( row, revision_ ) ) {
            if( descDir_->valid() )
               descDir_->versionNumberInc( 1 );
            add( row );
         }
      // The count is set before the version goes up, so a reader that reacts to the version finds
      // a count that covers the new slots. A list without a row for this revision changes neither.
      if( nextIndex_ != before ) {
         descDir_->descriptorCountIs( nextIndex_ );
         descDir_->versionNumberInc( 1 );
      }
      if( nextIndex_ )
         VEK_TRACE( trace, 0, name_, " debug descriptor count: ", nextIndex_ );
   }

 private:
   // The register takes its slot before its fields do: starting at 10, a register with two fields
   // gets 10, the fields get 11 and 12, and the next register 13.
   void add( DescriptorStruct const & row ) {
      auto const descriptor = descDir_->descriptorIs( nextIndex_++, row.name, row.width,
         blocks_->addr( row.blockName ), row.regAddr, CounterFetchType( row.fetchType ),
         Uxo::Counters::CounterDisplayType( row.displayType ), row.displayName );
      descriptor->counterTypeIs( CounterType( row.counterType ) );
      descriptor->vendorRegisterNameIs( row.vendorRegisterName );
      descriptor->instanceIs( row.instance );
      descriptor->isExternalIs( row.isExternal );
      descriptor->isTableIs( row.isTable );
      descriptor->isUnstatedIs( row.isUnstated );
      // A mask given in the row wins. Otherwise it follows from the width: 12 gives 0xfff. From 64
      // on it is all ones, because shifting a 64-bit value by 64 is undefined.
      descriptor->maskIs( row.mask ? row.mask : row.width >= 64 ? ~0ull : ( 1ull << row.width ) - 1 );
      for( CounterFieldDescriptorStruct const & field : row.fields ) {
         auto const fetchType = CounterFetchType( field.fetchType );
         auto const counterType = CounterType( field.counterType );
         // A field that names no fetch or counter type of its own takes the register's. The
         // register's counter type must therefore be set before this loop.
         descriptor
            ->fieldIs( nextIndex_++, field.vendorFieldName,
               fetchType == Uxo::Counters::fetchAsRegister_ ? descriptor->fetchType() : fetchType, field.fieldName,
               field.firstBit, field.lastBit )
            ->counterTypeIs(
               counterType == Uxo::Counters::typeAsRegister_ ? descriptor->counterType() : counterType );
      }
      descDir_->nameToDescriptorIs( descriptor );
      descDir_->blockToDescriptorIs( row.blockName )->descriptorIs( descriptor );
   }

   FapRevision const revision_;
   Vek::String name_;
   Vek::Ptr<BlockNameToAddr> const blocks_;
   Vek::Ptr<CounterDescriptorDir> descDir_;
   // The next free slot, which is also the number of slots given out so far.
   U32 nextIndex_ = 0;
};

} // namespace

CounterPopulateHelper::CounterPopulateHelper( Vek::Ptr<FapDescriptorDir> const & descriptorDir,
   Vek::Ptr<Hardware::Kora::FapRevMajorList const> const & fapRevMajorList ) {
   VEK_TRACE( trace, 8, "CounterPopulateHelper::handleInitialized" );
   VEK_ASSERT( fapRevMajorList );
   // Old directories go first, so that every revision is numbered from 0 again.
   descriptorDir->descDelAll();
   auto const blocks = Vek::make<Hardware::Kora::FapRevBlockNameToAddr>();
   std::vector<Revision> revisions;
   for( FapRevision const & revision : supportedRevisions )
      if( fapRevMajorList->fapRevMajorHas( revision.majorRev ) )
         revisions.emplace_back( revision, *descriptorDir, blocks->blockNameToAddr( revision ) );

   VEK_TRACE( trace, 8, "CounterPopulate::processDescriptorList" );
   // The order of these lists is part of the slot numbering: swapping two of them renumbers
   // counters, while a list added at the end leaves the existing slots alone.
   for( auto const * const list : { &aradDebugDescriptorList, &jerichoDebugDescriptorList,
           &jerichoTableDebugDescriptorList, &jericho2DebugDescriptorList, &jericho2TableDebugDescriptorList } ) {
      // Covers every row, whether or not a revision at hand uses it, so a bad row shows up on any
      // hardware and before anything of its list is loaded.
      for( DescriptorStruct const & row : *list )
         check( row );
      for( Revision & revision : revisions )
         revision.load( *list );
   }
}

} // namespace KoraCounters
