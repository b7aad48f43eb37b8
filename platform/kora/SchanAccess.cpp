/*
 * Builds the commands that read and write a FAP's registers, tracks which FAPs can take them, and
 * writes a shadow of the registers to the chips. CoprocessorReadinessSm fills
 * KoraCmdletRequiredStatus, and SchanAccelShadowSm writes only to FAPs found there. A changed
 * register goes from ShadowConfig through handleReg() into the command ring. Its answer arrives in
 * handleCmdsCompleted(), which clears the register's mark in ShadowStatus or leaves it to the
 * timer for another try.
 */
#include "kora/SchanAccess.h"

#include "vek/Trace.h"

#include <algorithm>

namespace Hardware::Kora {

using SchanAccel::CmdRingConfig;
using SchanAccel::CmdRingStatus;
using SchanAccel::CoprocessorStatus;
using SchanAccelShadow::RegId;

namespace {

RegId regId( FapId fap, SchanInfo const & info, AsicUtils::ChipAsicBase const & image ) {
   RegId reg{ .fapId = fap, .isTable = image.isTable() };
   bool const success =
      image.getSchanAddress( info.instance, info.index, info.arrayIndex, reg.address, reg.accessType, reg.dstBlock );
   VEK_ASSERT( success, "no command reaches ", info );
   return reg;
}

std::vector<U32> readCommand( FapRevision revision, RegId const & reg ) {
   U32 const opcode = reg.isTable ? SchanAccel::readMemory : SchanAccel::readRegister;
   U32 const format = schanHeaderVersion( revision.chipType() );
   return { SchanAccel::commandHeader( format, opcode, reg.dstBlock, reg.accessType ), reg.address };
}

std::vector<U32> writeCommand( FapRevision revision, RegId const & reg, std::vector<U32> const & data ) {
   VEK_ASSERT( data.size() <= SchanAccel::maxDataWords );
   U32 const opcode = reg.isTable ? SchanAccel::writeMemory : SchanAccel::writeRegister;
   U32 const format = schanHeaderVersion( revision.chipType() );
   // Header, address, data, in this order; the header also carries the number of data words.
   std::vector<U32> words{ SchanAccel::commandHeader(
                              format, opcode, reg.dstBlock, reg.accessType, static_cast<U32>( data.size() ) ),
      reg.address };
   words.insert( words.end(), data.begin(), data.end() );
   return words;
}

} // namespace

U32 SchanFapCmd::request( U32 * words ) const {
   std::copy( words_.begin(), words_.end(), words );
   return static_cast<U32>( words_.size() );
}

SchanFapReadCmd::SchanFapReadCmd( FapId fap, FapRevision const & revision, SchanInfo const & info,
   std::shared_ptr<AsicUtils::ChipAsicBase> const & image )
   : SchanFapCmd( fap, readCommand( revision, regId( fap, info, *image ) ) ),
     asicUtilsObj_( image ) {}

void SchanFapReadCmd::responseIs( U32 const * words, bool success ) {
   // The answer's first word isn't copied, as the register's data begins behind it. The image is
   // filled before success is set, and a failure leaves its old contents.
   if( success )
      std::copy_n( words + 1, asicUtilsObj_->size(), asicUtilsObj_->data() );
   successIs( success );
}

Vek::Ptr<SchanFapWriteCmd> SchanFapWriteCmd::SchanFapWriteCmdIs( FapId fap, FapRevision const & revision,
   SchanInfo const & info, std::shared_ptr<AsicUtils::ChipAsicBase> const & image ) {
   std::vector<U32> const data( image->data(), image->data() + image->size() );
   return Vek::make<SchanFapWriteCmd>( fap, writeCommand( revision, regId( fap, info, *image ), data ) );
}

FapId KoraCmdletRequiredStatus::fapIdForFapName( Vek::String const & fapName ) const {
   for( auto const & [ fap, info ] : fapInfo() )
      if( info.fapName == fapName )
         return fap;
   return FapId::null();
}

CoprocessorReadinessSm::CoprocessorReadinessSm( Vek::Ptr<CoprocessorStatus const> const & status,
   Vek::Ptr<CoprocessorAssociatedInfo const> const & info, Vek::Ptr<CoprocessorStatus> const & ready,
   Vek::Ptr<KoraCmdletRequiredStatus> const & required )
   : ready_( ready ),
     required_( required ),
     status_( status, this, { { CoprocessorStatus::coprocessorAttr, &CoprocessorReadinessSm::handleChange } } ),
     info_( info, this, { { CoprocessorAssociatedInfo::fapInfoAttr, &CoprocessorReadinessSm::handleChange } } ) {
   handleChange();
}

// Works everything out anew from both sources, so it doesn't matter which of them changed or came
// first.
void CoprocessorReadinessSm::handleChange() {
   auto const ready = Vek::make<CoprocessorStatus>();
   for( auto const & [ cop, served ] : status_->coprocessor() ) {
      SchanAccel::Fapmask known;
      for( FapId const fap : served )
         if( info_ && info_->fapInfoHas( fap ) )
            known.set( fap );
      ready->coprocessorIs( cop, known );
   }
   // A FAP with a new genId is deleted, not merely overwritten by the loop below, because
   // handleFapInfo() drops its registers only on finding it gone. The condition's order matters:
   // ready holds only FAPs that info_ knows, so info_ isn't asked for others.
   for( auto const & [ fap, info ] : required_->fapInfo() ) // one that has been reset leaves and comes again
      if( !ready->serves( fap ) || info.genId != info_->fapInfo( fap ).genId )
         required_->fapInfoDel( fap );
   for( auto const & [ cop, faps ] : ready->coprocessor() )
      for( FapId const fap : faps )
         required_->fapInfoIs( info_->fapInfo( fap ) );
   SchanAccel::coprocessorsCopied( *ready, *ready_ );
}

namespace SchanAccelShadow {

namespace {

class EndOfDownload : public SchanAccel::SchanCmds { // an empty batch behind those of a full download
 public:
   explicit EndOfDownload( U32 version ) : version( version ) {}

   U32 const version;
};

class RegWrite : public SchanAccel::SchanCmds { // of its own, so that a failure stops no other write
 public:
   RegWrite( RegId const & reg, U64 number, Vek::Ptr<SchanFapWriteCmd> const & write )
      : reg( reg ),
        number( number ),
        write( write ) {
      cmdEnq( write );
   }

   RegId const reg;
   U64 const number;
   Vek::Ptr<SchanFapWriteCmd> const write;
};

} // namespace

SchanAccelShadowSm::SchanAccelShadowSm( Vek::Ptr<ShadowConfig> const & config, Vek::Ptr<ShadowStatus> const & status,
   U64, Vek::Ptr<CmdRingConfig> const & ringConfig, Vek::Ptr<CmdRingStatus> const & ringStatus,
   Vek::Ptr<KoraCmdletRequiredStatus> const & required, Vek::Ptr<DownloadRequest> const & request,
   Vek::Ptr<BypassHardware> const & bypass )
   : status_( status ),
     ringConfig_( ringConfig ),
     bypass_( bypass ),
     timer_( Vek::activityManager().clock(), this, &SchanAccelShadowSm::handleTimer ),
     config_( config, this, { { ShadowConfig::regAttr, &SchanAccelShadowSm::handleReg } } ),
     ringStatus_(
        ringStatus, this, { { CmdRingStatus::cmdsCompletedAttr, &SchanAccelShadowSm::handleCmdsCompleted } } ),
     required_( required, this, { { KoraCmdletRequiredStatus::fapInfoAttr, &SchanAccelShadowSm::handleFapInfo } } ),
     request_( request, this,
        { { DownloadRequest::fullDownloadVersionAttr, &SchanAccelShadowSm::handleFullDownload },
           { DownloadRequest::blockDownloadVersionAttr, &SchanAccelShadowSm::handleBlockDownload } } ) {
   timer_.timeMinIs( Vek::never );
}

void SchanAccelShadowSm::handleReg( RegId const & reg ) {
   // While the hardware is bypassed, or the FAP can't take commands, nothing is marked as
   // unwritten either: the value just stays in config_ for a later change or download.
   if( !config_->regHas( reg ) || bypass_->enabled() || !required_->fapInfoHas( reg.fapId ) )
      return;
   FapRevision const revision = required_->fapInfo( reg.fapId ).fapRevision;
   // The mark is set before the write is queued, and a newer write replaces its number. If writes
   // 7 and 8 go to one register, the answer to 7 finds 8 there and is ignored, even a failure; the
   // answer to 8 decides.
   status_->unwrittenRegIs( reg, ++writes_ );
   enqueue( Vek::make<RegWrite>(
      reg, writes_, Vek::make<SchanFapWriteCmd>( reg.fapId, writeCommand( revision, reg, config_->reg( reg ) ) ) ) );
}

void SchanAccelShadowSm::handleFullDownload() {
   for( auto const & [ reg, data ] : config_->reg() )
      handleReg( reg );
   // Its return tells that the writes queued before it were answered, not that they succeeded:
   // those that failed are still in unwrittenReg.
   enqueue( Vek::make<EndOfDownload>( request_->fullDownloadVersion() ) );
}

void SchanAccelShadowSm::handleBlockDownload() {
   for( auto const & [ reg, data ] : config_->reg() ) {
      // Listed blocks are RegIds whose address is wholeBlock, so a register at address 0x40 is
      // looked up as 0xffffffff, with its FAP, access type, block and isTable unchanged.
      RegId block = reg;
      block.address = RegId::wholeBlock;
      if( request_->regBlockIdHas( block ) )
         handleReg( reg );
   }
}

// Acts only on a FAP that has left, so one that comes back starts with an empty shadow. For a
// deleted register handleReg() does nothing, as config_ no longer has it.
void SchanAccelShadowSm::handleFapInfo( FapId fap ) {
   if( required_->fapInfoHas( fap ) )
      return;
   for( auto const & [ reg, data ] : config_->reg() )
      if( reg.fapId == fap )
         config_->regDel( reg ); // what was unwritten stays so: nobody is to believe that the chip has it
}

void SchanAccelShadowSm::handleCmdsCompleted() {
   while( ringStatus_->cmdsCompleteds() ) {
      SchanAccel::CmdsStatus completed = ringStatus_->cmdsCompletedDeq();
      while( auto const batch = completed.cmdBatchDeq() )
         if( auto const end = batch.cast<EndOfDownload>() )
            status_->fullDownloadCompletedVersionIs( end->version );
         else if( auto const its = batch.cast<RegWrite>(); its && status_->unwrittenReg( its->reg ) == its->number ) {
            // Only the answer to the register's latest write gets here. The first failure starts
            // the timer, and those that follow while it runs join the same retry.
            if( its->write->success() )
               status_->unwrittenRegDel( its->reg );
            else if( failed_.insert( its->reg ); timer_.timeMin() == Vek::never )
               timer_.timeMinIs( Vek::System::currentTime() + retryPeriod );
         }
   }
   // Passed on once the queue is empty, so that it doesn't cover answers still waiting.
   ringConfig_->dequeueVersionIs( ringStatus_->version() );
}

// Emptying failed_ first leaves later failures to a round of their own. The retry sends what
// config_ holds now, not the words that failed; a register deleted meanwhile has nothing to send,
// so its mark goes.
void SchanAccelShadowSm::handleTimer() {
   for( RegId const & reg : std::exchange( failed_, {} ) )
      if( config_->regHas( reg ) )
         handleReg( reg );
      else
         status_->unwrittenRegDel( reg );
}

void SchanAccelShadowSm::enqueue( Vek::Ptr<SchanAccel::SchanCmds> const & batch ) {
   ringConfig_->cmdBatchEnq( batch );
   ringConfig_->enqueueVersionInc( 1 );
}

} // namespace SchanAccelShadow
} // namespace Hardware::Kora
