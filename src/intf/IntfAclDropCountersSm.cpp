/*
 * Reads two queues for each Ethernet port to learn how many packets were denied, and keeps the
 * sums in a shared table. On start it settles what a former agent left, then follows the port of
 * each table entry and each Ethernet interface that has a status. Later, news of an interface sets
 * its config flag and makes it followed, while news of cards or the port map makes the followers
 * update. The map's news comes as a pair: counts are taken at the old place when the map turns
 * invalid, and at the new one when its version changes.
 */
#include "intf/IntfAclDropCountersSm.h"

namespace KoraCounters {

using Hardware::Kora::PortMap;
using Hardware::Kora::Status;
using Nelto::IntfId;

namespace {

Vek::Trace trace( "IntfAclDropCountersSm" );

PortMap portMapOf( Vek::Ptr<Status const> const & status, IntfId const & intfId ) {
   return status->portMap( status->systemPhyPortId( intfId ) );
}

} // namespace

// A port without a mapping yields 0. Otherwise the result is a sum of two different fields,
// packets enqueued for the log queue and packets dropped at the drop queue, so the two can't be
// swapped or read alike. The queue index is the low six bits of the port number: port 70 reads
// index 6.
U64 IntfAclDropCountersHelper::getIntfAclDropCounters( IntfId const & intfId ) const {
   auto const & status = counterAccessor_->koraStatus();
   PortMap const port = portMapOf( status, intfId );
   if( port == PortMap() )
      return 0;
   auto const id = status->systemPhyPortId( intfId );
   auto const core = // one of both may be told late
      status->coreMapHas( id ) ? status->coreMap( id ).core : counterAccessor_->tmMapping()->portTmMap( id ).coreId;
   auto const counted = [ & ]( char const * queues ) {
      return counterAccessor_->rawIngressCounter( { port.fapId, core, queues, port.fapPortId & 0x3f } );
   };
   return counted( "CoppSystemAclLog" ).pktEnq + counted( "AclDropPerPort" ).pktDrop;
}

// Packs chip and port into one number. The chip is raised by one so that 0 stays free for
// "nowhere": chip 0, port 5 gives 0x10005, and chip 2, port 17 gives 0x30011.
U32 IntfAclDropCountersHelper::getIntfPlace( IntfId const & intfId ) const {
   PortMap const port = portMapOf( counterAccessor_->koraStatus(), intfId );
   return port == PortMap() || !counterAccessor_->tmMapping()->tmMapValid()
      ? 0
      : ( port.fapId + 1u ) << 16 | port.fapPortId;
}

IntfAclDropCountersSm::IntfAclDropCountersSm( Vek::Ptr<AllEthPhyIntfStatusDir const> const & intfStatusDir,
   Vek::Ptr<AllDropCounterDir> const & intfAclDropCountersDir,
   Vek::Ptr<IntfAclDropCountersHelper> const & platformHelper,
   Vek::Ptr<Interface::AclDropConfig> const & aclDropConfig,
   Vek::Ptr<Hardware::Kora::CounterEnginePollStatus const> const & enginePolls )
   : intfAclDropCountersDir_( intfAclDropCountersDir ),
     platformHelper_( platformHelper ),
     aclDropConfig_( aclDropConfig ),
     enginePolls_( enginePolls ),
     intfStatusDir_( intfStatusDir, this,
        { { AllEthPhyIntfStatusDir::intfStatusAttr, &IntfAclDropCountersSm::handleIntfStatus } } ),
     moved_( platformHelper->counterAccessor()->koraStatus(), platformHelper->counterAccessor()->tmMapping() ),
     koraStatus_( platformHelper->counterAccessor()->koraStatus(), this,
        { { Status::portMapValidAttr, &IntfAclDropCountersSm::handlePortMapValid },
           { Status::slotInfoAttr, &IntfAclDropCountersSm::updateAll }, // a former card's counts have gone
           { Status::portMapVersionNumberAttr, &IntfAclDropCountersSm::handlePortMap } } ) {
   VEK_TRACE( trace, 0, "IntfAclDropCountersSm::handleInitialized" );
   for( auto const & [ intfId, counted ] : aclDropConfig->intf() )
      if( counted && !intfStatusDir->intfStatus( intfId ) )
         handleIntfStatus( intfId ); // gone while no agent ran
   // Comes before any port is followed, so that the followers find entries whose totals have
   // already been carried over.
   updateFormer();
   for( auto const & its : intfAclDropCountersDir->counter() )
      follow( its.intfId );
   for( auto const & [ intfId, status ] : intfStatusDir->intfStatus() )
      handleIntfStatus( intfId );
}

// Takes the last counts while the ports are still where this agent knows them. After a failure
// nothing is touched, and the next start settles it in updateFormer().
IntfAclDropCountersSm::~IntfAclDropCountersSm() {
   if( !Vek::endsOverFailure() )
      updateAll();
}

// What an agent that died has read and not told was denied where ports were then, whoever is there now.
void IntfAclDropCountersSm::updateFormer() {
   std::map<U32, IntfId> intfs; // by place
   for( auto const & [ intfId, status ] : intfStatusDir_->intfStatus() )
      intfs.emplace( platformHelper_->getIntfPlace( intfId ), intfId );
   // All interfaces without a place share 0. Left in, it would match entries that have no place
   // with an interface that has nothing to do with them.
   intfs.erase( 0 );
   for( auto its : intfAclDropCountersDir_->counter() )
      if( auto const now = intfs.find( its.place ); now != intfs.end() && now->second != its.intfId ) {
         // Reads go by interface, so the one now at the old place is asked. If the entry's total
         // was 100 and the queues now show 130, the rise between them is added to its count and
         // 130 becomes its total. The entry is a copy until counterIs() writes it back.
         U64 const total = platformHelper_->getIntfAclDropCounters( now->second );
         its.count += Uxo::rise( std::exchange( its.total, total ), total );
         intfAclDropCountersDir_->counterIs( its );
      }
}

void IntfAclDropCountersSm::handleIntfStatus( IntfId intfId ) {
   VEK_TRACE( trace, 8, "IntfAclDropCountersSm::", "handleIntfStatus", "( intfId: ", intfId, " )" );
   if( !Nelto::EthIntfId::isEthIntfId( intfId ) ) {
      VEK_TRACE( trace, 8, "handleIntfStatus", " not ethernet, skipping intf ", intfId );
      return;
   }
   if( !intfStatusDir_->intfStatus( intfId ) ) {
      // The flag is cleared, not removed, and the table entry isn't touched. A later start skips
      // interfaces whose flag is already false.
      aclDropConfig_->intfIs( intfId, false ); // its port is followed until that goes, too
      return;
   }
   aclDropConfig_->intfIs( intfId, true );
   // An entry that exists is kept as it is; a fresh one here would throw away the count of a port
   // that comes back.
   if( !intfAclDropCountersDir_->counterHas( intfId ) ) {
      VEK_TRACE( trace, 6, " Adding Plinx entry acldrop for ", intfId );
      intfAclDropCountersDir_->counterIs( { intfId } );
   }
   moved_.add( intfId ); // others may be at work on its port
   follow( intfId );
}

void IntfAclDropCountersSm::follow( IntfId const & intfId ) {
   uxoIntfAclDropCountersSmIs( intfId, Vek::activityManager().clock(), intfAclDropCountersDir_, platformHelper_ );
}

// Ports are about to move: they count where they were up to now. Thousands may come one by one between two polls.
void IntfAclDropCountersSm::handlePortMapValid() {
   // One update per poll is enough. If the last poll was at 12.0, the first invalid map stores
   // 12.0 and updates all; the next one before another poll finds 12.0 again and does nothing. The
   // stored time changes only while the map is invalid, because && stops before the exchange
   // otherwise.
   if( Vek::Seconds const poll = enginePolls_->pollTime();
       !koraStatus_->portMapValid() && std::exchange( lastPoll_, poll ) != poll )
      updateAll();
}

// And where they are from now on.
void IntfAclDropCountersSm::handlePortMap() {
   // If no set of moved interfaces can be had, all followers are updated. In a set there may be
   // interfaces that nobody follows, hence the check for null.
   if( auto const moved = moved_.take() ) {
      for( IntfId const & intfId : *moved )
         if( auto const & its = uxoIntfAclDropCountersSm( intfId ) )
            its->update();
   } else
      updateAll();
}

void IntfAclDropCountersSm::updateAll() {
   for( auto const & [ intfId, its ] : uxoIntfAclDropCountersSm() )
      its->update();
}

} // namespace KoraCounters
