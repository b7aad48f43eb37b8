#pragma once
// Reads and writes of a FAP's registers through the command ring, which FAPs can take them, and the shadow of what
// was written, from which a chip's contents can be restored.

#include "hardware/Registers.h"
#include "kora/Ids.h"
#include "schan/Schan.h"
#include "vek/Entity.h"
#include "vek/Value.h"

#include <memory>
#include <set>
#include <vector>

namespace Hardware::Kora {

struct SchanInfo { // which of the registers of one kind; port ids keep their sign
   U32 instance = 0;
   U32 index = 0;
   U32 arrayIndex = 0;

   VEK_VALUE( SchanInfo, instance, index, arrayIndex );
};

class SchanFapCmd : public SchanAccel::SchanCmd {
 public:
   SchanFapCmd( FapId fap, std::vector<U32> words ) : fap_( fap ), words_( std::move( words ) ) {}

   VEK_ATTR( bool, success ); // valid once the command has come back

   SchanAccel::FapId fapId() const override { return fap_; }

   U32 request( U32 * words ) const override;

   void responseIs( U32 const *, bool success ) override { successIs( success ); }

 private:
   FapId const fap_;
   std::vector<U32> const words_;
};

class SchanFapReadCmd : public SchanFapCmd { // fills the image
 public:
   SchanFapReadCmd( FapId fap, FapRevision const & revision, SchanInfo const & info,
      std::shared_ptr<AsicUtils::ChipAsicBase> const & image );

   VEK_ATTR( std::shared_ptr<AsicUtils::ChipAsicBase>, asicUtilsObj );

   void responseIs( U32 const * words, bool success ) override;
};

class SchanFapWriteCmd : public SchanFapCmd {
 public:
   using SchanFapCmd::SchanFapCmd;

   // Takes the image's words as they are now.
   static Vek::Ptr<SchanFapWriteCmd> SchanFapWriteCmdIs( FapId fap, FapRevision const & revision,
      SchanInfo const & info, std::shared_ptr<AsicUtils::ChipAsicBase> const & image );
};

class BypassHardware : public Vek::Entity {
 public:
   VEK_ATTR( bool, enabled ); // writes reach the shadow only
};

inline Vek::Ptr<BypassHardware> bypassHardwareFactory() { return Vek::make<BypassHardware>(); }

struct FapInfo {
   Vek::String fapName;
   FapId fapId;
   FapRevision fapRevision;
   U16 numCores = 0;
   U64 genId = 0; // the same number: the FAP still runs as it was programmed

   VEK_VALUE( FapInfo, fapName, fapId, fapRevision, numCores, genId );
};

class CoprocessorAssociatedInfo : public Vek::Entity { // all FAPs that the platform knows
 public:
   using Entity::Entity;

   VEK_KEYED( FapId, FapInfo, fapId, fapInfo );
};

class KoraCmdletRequiredStatus : public Vek::Entity { // those that can take commands
 public:
   VEK_KEYED( FapId, FapInfo, fapId, fapInfo );

   FapId fapIdForFapName( Vek::String const & fapName ) const; // null when unknown
};

// Lets a FAP take commands once the platform knows it and a coprocessor serves it.
class CoprocessorReadinessSm : public Vek::Entity {
 public:
   CoprocessorReadinessSm( Vek::Ptr<SchanAccel::CoprocessorStatus const> const & status,
      Vek::Ptr<CoprocessorAssociatedInfo const> const & info, Vek::Ptr<SchanAccel::CoprocessorStatus> const & ready,
      Vek::Ptr<KoraCmdletRequiredStatus> const & required );

 private:
   void handleChange();

   Vek::Ptr<SchanAccel::CoprocessorStatus> const ready_;
   Vek::Ptr<KoraCmdletRequiredStatus> const required_;
   Vek::Watch<SchanAccel::CoprocessorStatus const> const status_;
   Vek::Watch<CoprocessorAssociatedInfo const> const info_;
};

namespace SchanAccelShadow {

struct RegId {
   static constexpr U32 wholeBlock = 0xffffffff;

   FapId fapId;
   U8 accessType = 0;
   U8 dstBlock = 0;
   U32 address = wholeBlock;
   bool isTable = false;

   VEK_VALUE( RegId, fapId, accessType, dstBlock, address, isTable );
};

class ShadowConfig : public Vek::Entity { // what the chips' registers are to hold; setting one writes it
 public:
   VEK_COLL( RegId, std::vector<U32>, reg );
};

class ShadowStatus : public Vek::Entity {
 public:
   VEK_ATTR( U32, fullDownloadCompletedVersion );
   VEK_COLL(
      RegId, U64, unwrittenReg ); // the chip hasn't confirmed its contents yet; with the number of the last write
};

// Raising a version asks for all registers, or for those of the blocks that are listed at that moment.
class DownloadRequest : public Vek::Entity {
 public:
   VEK_ATTR( U32, fullDownloadVersion );
   VEK_ATTR( U32, blockDownloadVersion );
   VEK_SET( RegId, regBlockId );
};

inline Vek::Ptr<DownloadRequest> downloadRequestFactory() { return Vek::make<DownloadRequest>(); }

// Writes the shadow to the chips: each register as it changes, and again on request. What a chip refuses, or doesn't
// answer, is written again each second. A FAP that leaves takes its registers along.
class SchanAccelShadowSm : public Vek::Entity {
 public:
   static constexpr Vek::Seconds retryPeriod = 1;

   SchanAccelShadowSm( Vek::Ptr<ShadowConfig> const & config, Vek::Ptr<ShadowStatus> const & status, U64,
      Vek::Ptr<SchanAccel::CmdRingConfig> const & ringConfig, Vek::Ptr<SchanAccel::CmdRingStatus> const & ringStatus,
      Vek::Ptr<KoraCmdletRequiredStatus> const & required, Vek::Ptr<DownloadRequest> const & request,
      Vek::Ptr<BypassHardware> const & bypass );

 private:
   void handleReg( RegId const & reg );
   void handleFullDownload();
   void handleBlockDownload();
   void handleFapInfo( FapId fap );
   void handleCmdsCompleted();
   void handleTimer();
   void enqueue( Vek::Ptr<SchanAccel::SchanCmds> const & batch );

   Vek::Ptr<ShadowStatus> const status_;
   Vek::Ptr<SchanAccel::CmdRingConfig> const ringConfig_;
   Vek::Ptr<BypassHardware> const bypass_;
   U64 writes_ = 0;
   std::set<RegId> failed_;
   Vek::Timer timer_;
   Vek::Watch<ShadowConfig> const config_;
   Vek::Watch<SchanAccel::CmdRingStatus> const ringStatus_;
   Vek::Watch<KoraCmdletRequiredStatus> const required_;
   Vek::Watch<DownloadRequest> const request_;
};

} // namespace SchanAccelShadow
} // namespace Hardware::Kora
