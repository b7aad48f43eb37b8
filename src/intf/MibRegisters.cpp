/*
 * Describes the mode and control registers of a port once, and derives from that both the commands
 * that write them and those that read them back. mibRegisters() picks the register types for the
 * chip and fills images with the wanted values; mibCounterCmdsFactory() queues these as writes,
 * while MibAuditCmds reads the same places into empty images. Since both start from the same
 * description, a changed setting reaches set-up and audit together.
 */
#include "intf/MibRegisters.h"

namespace KoraCounters {

using namespace Hardware;
using Kora::SchanFapReadCmd;
using Kora::SchanFapWriteCmd;

namespace {

// Only the fields listed in these overloads take part in MibRegister::matches(); a difference
// elsewhere in a register goes unnoticed. The punctuation belongs to the names because text() just
// joins them, as in ": saturateEnable: 1, clearOnReadEnable: 0".
MibRegister::Fields fieldsOf( MibCounterMode const & mode ) {
   return { { ": saturateEnable: ", mode.saturateEnable() }, { ", clearOnReadEnable: ", mode.clearOnReadEnable() } };
}

MibRegister::Fields fieldsOf( MibCounterCtrl const & ctrl ) {
   return { { ", enable: ", ctrl.enable() }, { ", cntmaxsize: ", ctrl.cntmaxsize() } };
}

MibRegister::Fields fieldsOf( XgxsCounterMode const & mode ) { return { { ", cntMode: ", mode.cntMode() } }; }

MibRegister::Fields fieldsOf( CntMaxSize const & size ) { return { { ", cntmaxsize: ", size.cntmaxsize() } }; }

// MibRegister holds its image by base pointer, so the two lambdas remember the real type. They
// capture nothing, as they must convert to plain function pointers. The cast is unchecked:
// fields() may only be given images of this same register type, such as those that empty() makes.
template<class Image, class Fill>
MibRegister mibRegister( ChipType type, U32 instance, Fill const & fill ) {
   auto const image = std::make_shared<typename Image::WithStorage>( type );
   fill( *image );
   return { { instance, 0, 0 }, image,
      []( ChipType its ) -> MibRegister::Image { return std::make_shared<typename Image::WithStorage>( its ); },
      []( MibRegister::Image const & its ) { return fieldsOf( static_cast<Image const &>( *its ) ); } };
}

} // namespace

MibRegisters mibRegisters( PortPlacement const & placement ) {
   ChipType const type = placement.fapRevision.chipType();
   // The mode register is found through the port's serdes, the control register through its port
   // number.
   U32 const mode = fapPerSerdesInfoFactory( placement.majorRev(), placement.serdesId ).mibModeInstance;
   U32 const port = static_cast<U32>( placement.nifPortId );
   bool const clears = placement.clearOnReadEnabled();
   if( placement.isBlackhawk() )
      return { mibRegister<MibCounterMode>( type, mode, [ & ]( auto & its ) { its.clearOnReadEnableIs( clears ); } ),
         mibRegister<MibCounterCtrl>( type, port, [ & ]( auto & its ) {
            its.enableIs( 1 );
            its.cntmaxsizeIs( placement.frameSize );
         } ) };
   // These chips state the mode the other way round: cntMode is 0 when reads clear the counters
   // and 1 when they don't.
   return { mibRegister<XgxsCounterMode>( type, mode, [ & ]( auto & its ) { its.cntModeIs( !clears ); } ),
      mibRegister<CntMaxSize>( type, port, [ & ]( auto & its ) { its.cntmaxsizeIs( placement.frameSize ); } ) };
}

Vek::Ptr<MibCounterCmds> mibCounterCmdsFactory( LocalIntfCounterDir const & port ) {
   auto const cmds = Vek::make<MibCounterCmds>( port.intfId, port.genId, false );
   auto const & [ mode, ctrl ] = mibRegisters( port.placement );
   for( MibRegister const & its : { mode, ctrl } )
      cmds->cmdEnq( SchanFapWriteCmd::SchanFapWriteCmdIs(
         port.placement.fapId, port.placement.fapRevision, its.at, its.image ) );
   return cmds;
}

MibAuditCmds::MibAuditCmds( LocalIntfCounterDir const & port ) : MibCounterCmds( port.intfId, port.genId, true ) {
   auto const & [ mode, ctrl ] = mibRegisters( port.placement );
   auto const read = [ & ]( MibRegister const & its ) {
      Kora::FapRevision const & revision = port.placement.fapRevision;
      // Reads go into a new image, never into its.image, which holds the wanted values to compare
      // with.
      auto const cmd =
         Vek::make<SchanFapReadCmd>( port.placement.fapId, revision, its.at, its.empty( revision.chipType() ) );
      // The command is queued and also returned, so that the attributes set below still lead to
      // the registers' contents after the read.
      cmdEnq( cmd );
      return cmd;
   };
   counterModeReadCmdIs( read( mode ) );
   counterCtrlReadCmdIs( read( ctrl ) );
}

} // namespace KoraCounters
