/*
 * Answers lookups that the collections of Status don't offer by key, and settles names and FAPs
 * whose revision isn't known. The searches walk a collection and return the first match, or a null
 * id. For counters, a FAP's major is settled first and its family follows from that. The lists of
 * majors stay in one map for the whole process.
 */
#include "kora/Status.h"

#include <algorithm>

namespace Hardware::Kora {

FapId Status::fapIdForFapName( Vek::String const & fapName ) const {
   for( auto const & [ fapId, name ] : this->fapName() )
      if( name == fapName )
         return fapId;
   return FapId::null();
}

FapId firstFapId( Vek::Ptr<Status const> const & status, Fru::SlotId const & slotId ) {
   for( auto const & [ name, slot ] : status->slotInfo() )
      if( slot.slotId == slotId )
         return slot.firstFapId;
   return FapId::null();
}

std::vector<FapId> fapsOfSlot( Status const & status, SlotInfo const & slot ) {
   std::vector<FapId> faps;
   // Ids run on from the first: with firstFapId 8, numChips 6 and room for 4 this gives 8 to 11.
   // Without a first id there are none, whatever numChips says.
   if( !slot.firstFapId.isNull() )
      for( U32 chip = 0; chip < std::min( slot.numChips, status.maxFapsPerSlot() ); ++chip )
         faps.push_back( slot.firstFapId + chip );
   return faps;
}

bool isSubIntf( Vek::Ptr<Status const> const & status, SystemPhyPortId port ) {
   return Nelto::SubIntfId::isSubIntfId( status->intfId( port ) );
}

FapRevMajor fapRevMajorFromFapIdForCounters( Vek::Ptr<Status const> const & status, FapId fapId ) {
   FapRevMajor const its = status->fapRevision( fapId ).majorRev;
   auto const supported = status->supportedFapRevMajor();
   // An unknown major is replaced by the first supported one; with none supported it stays
   // unknown.
   return its != majorUnknown_ || supported.empty() ? its : supported.begin()->first;
}

FapType fapTypeFromFapIdForCounters( Vek::Ptr<Status const> const & status, FapId fapId ) {
   return fapRevToFapType( FapRevision{ fapRevMajorFromFapIdForCounters( status, fapId ) } );
}

Vek::Ptr<FapRevMajorList const> supportedFapRevMajors( Vek::Ptr<Status const> const & status, FapType fapType ) {
   std::set<FapRevMajor> majors;
   if( status )
      for( auto const & [ major, type ] : status->supportedFapRevMajor() )
         if( fapType == fapTypeUnknown_ || fapType == type )
            majors.insert( major );

   // Callers compare lists by identity, so equal lists are one object.
   static std::map<std::set<FapRevMajor>, Vek::Ptr<FapRevMajorList>> lists;
   // The set is sorted and free of duplicates, so equal majors find the same entry. A new entry is
   // null and gets filled once.
   Vek::Ptr<FapRevMajorList> & list = lists[ majors ];
   if( !list ) {
      list = Vek::make<FapRevMajorList>();
      for( FapRevMajor const major : majors )
         list->fapRevMajorIs( major );
   }
   return list;
}

Vek::String fapNameToLinecardName( Vek::String const & fapName ) {
   if( fapName.empty() )
      return "";
   auto const slash = fapName.find( '/' );
   if( slash == fapName.npos )
      return "FixedSystem";
   Vek::String const slot = fapName.substr( 0, slash );
   // "Fap3/0" gives the slot "Fap3", whose last non-digit is at 2, so the part from 3 on is "3".
   return "Linecard" + slot.substr( slot.find_last_not_of( "0123456789" ) + 1 );
}

Vek::String intfIdToLinecardName( Status const & status, Nelto::IntfId const & intfId ) {
   // The system is asked first, as "Ethernet49/1" would else become "Linecard49".
   return status.fixedSystem() ? "FixedSystem" : fapNameToLinecardName( intfId.stringValue() );
}

Vek::Ptr<SystemLimits> SystemLimits::instance() { return singleton<SystemLimits>( "Hardware::Kora::SystemLimits" ); }

} // namespace Hardware::Kora
