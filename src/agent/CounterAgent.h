#pragma once
// The root of the counters agent. The operating system loads the library, calls agentFactory and drives the agent
// through its life: doInit asks for its mounts, doMountsComplete turns them into attributes and makes every helper
// and state machine. From then on the agent only holds what it made; all work happens in the state machines.

#include "agent/AgentTypes.h"

namespace KoraCounters {

class Agent : public AgentBase::CAgent {
 public:
   explicit Agent( Vek::String name ) : CAgent( std::move( name ) ) {}

   ~Agent() override;

#define MOUNT( attribute, type, mode, path ) VEK_ATTR( Vek::Ptr<type>, attribute );
#define LOCAL( attribute, type, name, path ) VEK_ATTR( Vek::Ptr<type const>, attribute );
#define TABLE( attribute, type, size, its ) VEK_ATTR( Vek::Ptr<type>, attribute );
#define SHARED( attribute, type ) VEK_ATTR( Vek::Ptr<type>, attribute );
#define MADE( attribute, type ) VEK_MADE_ONE( type, attribute );
#include "agent/AgentTable.h"

   VEK_ATTR( U32, dmaSizePerCop ); // bytes of command-ring memory for one coprocessor

   void doInit() override;
   void doMountsComplete( Keldo::MountStatus status, Vek::Ptr<Keldo::EntityManager> const & entities ) override;

 private:
   static constexpr char const * cmdRingName = "CmdRing";
   static constexpr U32 cmdRingSize = 6664;
   static constexpr Vek::Seconds crpsInterruptQuietPeriod = 120;

   Vek::String mountPath( Vek::String const & path ) const; // of a row
   void fetchMounts( Vek::Ptr<Keldo::EntityManager> const & entities );
   void createCommonSmInfo( Vek::Ptr<Keldo::EntityManager> const & entities );
   void setSystemLimits( Vek::Ptr<Hardware::Kora::FruConfig const> const & fruConfig );
   void setUpWriters();
   void mountTables( Vek::Ptr<Keldo::EntityManager> const & entities );
   void populateIntfCounterRegs();
   void populateDescriptors();
   void computeDmaSize();
   void doCreateSms();
   template<class Sm, class... Inputs>
   void createFeatureSm( Inputs const &... inputs );
   void createDebugCounters();
   void createFeatureSms();
   static void doFlexCounterFeatureMounts( Vek::Ptr<Keldo::MountGroup> const & mounts );
   void resolveFeatures();
   void startFastTrace();
   void createLiteRingManager();
   void createCommandRings();

   std::shared_ptr<void> cmdRingMemory_; // unmapped after the rings have gone
};

} // namespace KoraCounters
