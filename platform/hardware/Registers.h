#pragma once
// The registers and memories of the chips that software reads or writes by name: where they lie and where their
// fields are. All chip types place a field alike.
//
// A description answers for a register's address and shape. An image also holds a register's words, as read or to be
// written: T( chipType, &word, 4, false, channel ) works on the caller's word, T::WithStorage( chipType ) on its own.
// Its fields read as f() and are set by fIs( value ), which cuts excess bits and leaves the other fields alone.

#include "hardware/Revision.h"
#include "vek/Entity.h"

#include <memory>

namespace AsicUtils {

class ChipAsicBase {
 public:
   virtual ~ChipAsicBase() = default;

   virtual bool isTable() const { return false; } // a memory rather than a register

   virtual U32 size() const { return 1; } // data words, at most 32

   virtual U16 fieldOffset( U32 /*field*/ ) const { return 0; } // lowest bit within the data words

   virtual U16 fieldWidth( U32 /*field*/ ) const { return static_cast<U16>( 32 * size() ); }

   // Where a S-channel command finds it; false when none does.
   virtual bool getSchanAddress(
      U32 instance, U32 index, U32 arrayIndex, U32 & address, U8 & accessType, U8 & block ) const = 0;

   virtual U32 tableVariantCount( Hardware::ChipType, U32 ) const { return 1; }

   virtual U32 * data() { return nullptr; } // an image's words; null for a pure description
};

} // namespace AsicUtils

namespace Hardware {

// The counters and settings of interfaces: a number names the kind, an instance the port or core.
class InterfaceRegister : public AsicUtils::ChipAsicBase {
 public:
   explicit InterfaceRegister( U32 number, U32 words = 2, bool table = false )
      : number_( number ),
        words_( words ),
        table_( table ) {}

   bool isTable() const override { return table_; }

   U32 size() const override { return words_; }

   bool getSchanAddress(
      U32 instance, U32 index, U32 arrayIndex, U32 & address, U8 & accessType, U8 & block ) const override {
      address = number_ << 20 | instance << 12 | ( index + arrayIndex );
      accessType = 0;
      block = 63;
      return true;
   }

 private:
   U32 const number_;
   U32 const words_;
   bool const table_;
};

// An image of one word. Number 0: a register that is reached over PCI only.
template<class T, U32 number = 0>
class RegisterImage : public AsicUtils::ChipAsicBase {
 public:
   RegisterImage( ChipType, U32 * storage, U32 /*bytes*/, bool, U8 /*channel*/ ) : word_( storage ) {}

   class WithStorage;

   U32 * data() override { return word_; }

   bool getSchanAddress(
      U32 instance, U32 index, U32 arrayIndex, U32 & address, U8 & accessType, U8 & block ) const override {
      return number
         && InterfaceRegister( number ).getSchanAddress( instance, index, arrayIndex, address, accessType, block );
   }

 protected:
   U32 bits( U32 lowest, U32 width ) const { return *word_ >> lowest & mask( width ); }

   void bitsIs( U32 lowest, U32 width, U32 value ) {
      *word_ = ( *word_ & ~( mask( width ) << lowest ) ) | ( value & mask( width ) ) << lowest;
   }

 private:
   static constexpr U32 mask( U32 width ) { return ( 1u << width ) - 1; }

   U32 * const word_;
};

template<class T, U32 number>
class RegisterImage<T, number>::WithStorage : public T {
 public:
   explicit WithStorage( ChipType type ) : T( type, &storage_, sizeof( storage_ ), false, 0 ) {}

   WithStorage( WithStorage const & ) = delete;

 private:
   U32 storage_ = 0;
};

#define REGISTER_FIELD( name, lowest, width )                                                                        \
   U32 name() const { return this->bits( lowest, width ); }                                                          \
   void name##Is( U32 value ) { this->bitsIs( lowest, width, value ); }                                              \
   static_assert( lowest + width <= 32 )

// The DMA channel of a counter FIFO.

struct CmicFifoRdDmaCfg : RegisterImage<CmicFifoRdDmaCfg> {
   using RegisterImage::RegisterImage;
   REGISTER_FIELD( enable, 0, 1 );
   REGISTER_FIELD( abort, 1, 1 );
   REGISTER_FIELD( nackFatal, 2, 1 );
   REGISTER_FIELD( endianess, 3, 1 );
   REGISTER_FIELD( hostNumEntriesSel, 4, 4 ); // the ring has 64 << n records
   REGISTER_FIELD( beatCount, 8, 8 );         // words of a record
   REGISTER_FIELD( timeoutCount, 16, 16 );
};

struct CmicFifoRdDmaCfg1 : RegisterImage<CmicFifoRdDmaCfg1> {
   using RegisterImage::RegisterImage;
   REGISTER_FIELD( timeoutCountMsbBits, 0, 16 );
};

struct CmicFifoRdDmaStat : RegisterImage<CmicFifoRdDmaStat> {
   using RegisterImage::RegisterImage;
   REGISTER_FIELD( active, 0, 1 );
   REGISTER_FIELD( error, 1, 1 );
   REGISTER_FIELD( aborted, 2, 1 );
   REGISTER_FIELD( hostmemOverflow, 3, 1 ); // this and the following stay until cleared
   REGISTER_FIELD( hostmemTimeout, 4, 1 );
   REGISTER_FIELD( sbusackTimeout, 5, 1 );
};

struct CmicFifoRdDmaStatClr : RegisterImage<CmicFifoRdDmaStatClr> { // a written 1 clears the bit of the status
   using RegisterImage::RegisterImage;
   REGISTER_FIELD( hostmemOverflow, 3, 1 );
   REGISTER_FIELD( hostmemTimeout, 4, 1 );
   REGISTER_FIELD( ecc2BitCheckFail, 6, 1 );
};

// How a port counts.

struct MibCounterMode : RegisterImage<MibCounterMode, 0xa0> {
   using RegisterImage::RegisterImage;
   REGISTER_FIELD( saturateEnable, 0, 1 );
   REGISTER_FIELD( clearOnReadEnable, 1, 1 );
};

struct MibCounterCtrl : RegisterImage<MibCounterCtrl, 0xa1> {
   using RegisterImage::RegisterImage;
   REGISTER_FIELD( enable, 0, 1 );
   REGISTER_FIELD( cntmaxsize, 1, 16 );
};

struct XgxsCounterMode : RegisterImage<XgxsCounterMode, 0xa2> {
   using RegisterImage::RegisterImage;
   REGISTER_FIELD( cntMode, 0, 1 ); // 0: a read clears the counters
};

struct CntMaxSize : RegisterImage<CntMaxSize, 0xa3> {
   using RegisterImage::RegisterImage;
   REGISTER_FIELD( cntmaxsize, 0, 16 );
};

#undef REGISTER_FIELD

// The head of a counter FIFO, which its DMA channel reads record by record. The selector is the FIFO's number.
struct CrpsPrefetchHead {
   static U16 width( ChipType type, U8 selector ); // words of a record

   // First the access type, then the block.
   static bool getSchanAddress(
      ChipType type, U8 selector, U32 & address, U8 & first, U8 & second, U16 array, U32 index, U16 subIndex );
};

// A memory that steers counting, with a block for each core.
template<U8 access, U32 words>
class CoreTable : public AsicUtils::ChipAsicBase {
 public:
   static std::shared_ptr<ChipAsicBase> makeAsicUtilsObjFunc( ChipType, U8 /*variant*/ ) {
      return std::make_shared<CoreTable>();
   }

   bool isTable() const override { return true; }

   U32 size() const override { return words; }

   bool getSchanAddress(
      U32 core, U32 index, U32 arrayIndex, U32 & address, U8 & accessType, U8 & block ) const override {
      address = index + arrayIndex;
      accessType = access;
      block = static_cast<U8>( 59 + core ); // commands of the oldest family have room for 63
      return true;
   }

   U32 * data() override { return entry_; }

 private:
   U32 entry_[ words ] = {};
};

using EtppcLatencyProfileTable = CoreTable<1, 10>;
using CrpsExpansionMapMem = CoreTable<2, 1>;
using CrpsTypeMapMem = CoreTable<3, 1>;
using ErppCounterTypeTable = CoreTable<4, 1>;
using ErppOutlifProfileToCounterProfileTable = CoreTable<5, 1>;
using IppcMapStatisticObject = CoreTable<6, 1>;

// Where the registers of each DMA channel lie on the PCI side.
class CmicRegisterMap : public Vek::Entity {
 public:
   enum Offset : U32 { // within a channel's registers
      schanAddrOffset = 0x00,
      schanCommandOffset = 0x04,
      startAddrLoOffset = 0x08,
      startAddrHiOffset = 0x0c,
      writePtrLoOffset = 0x10,
      writePtrHiOffset = 0x14,
      configOffset = 0x18,
      config1Offset = 0x1c,
      auxConfigOffset = 0x20,
      statOffset = 0x24,
      statClrOffset = 0x28,
      validEntriesOffset = 0x2c,
      entriesReadOffset = 0x30,
   };

   static constexpr U32 start = 0x8000;
   static constexpr U32 cmicBytes = 0x1000;
   static constexpr U32 channelBytes = 0x40;

   // Chips of the newest family have a second word for addresses and for the configuration.
   explicit CmicRegisterMap( bool secondWords = false ) : secondWords_( secondWords ) {}

   // What a channel reads its records with.
   U32 schanAddr( U32 cmic, U32 channel ) const { return at( cmic, channel, schanAddrOffset ); }

   U32 schanCommand( U32 cmic, U32 channel ) const { return at( cmic, channel, schanCommandOffset ); }

   U32 config( U32 cmic, U32 channel ) const { return at( cmic, channel, configOffset ); }

   U32 config1( U32 cmic, U32 channel ) const { return at( cmic, channel, config1Offset ); }

   U32 auxConfig( U32 cmic, U32 channel ) const { return at( cmic, channel, auxConfigOffset ); }

   U32 stat( U32 cmic, U32 channel ) const { return at( cmic, channel, statOffset ); }

   U32 statClr( U32 cmic, U32 channel ) const { return at( cmic, channel, statClrOffset ); }

   // The ring in host memory, as the chip addresses it.
   U32 startAddrLo( U32 cmic, U32 channel ) const { return at( cmic, channel, startAddrLoOffset ); }

   U32 startAddrHi( U32 cmic, U32 channel ) const { return at( cmic, channel, startAddrHiOffset ); }

   U32 writePtrLo( U32 cmic, U32 channel ) const { return at( cmic, channel, writePtrLoOffset ); }

   U32 writePtrHi( U32 cmic, U32 channel ) const { return at( cmic, channel, writePtrHiOffset ); }

   U32 validEntries( U32 cmic, U32 channel ) const { return at( cmic, channel, validEntriesOffset ); }

   U32 entriesRead( U32 cmic, U32 channel ) const { return at( cmic, channel, entriesReadOffset ); }

   // 0: the register doesn't exist.
   U64 hasStartAddrHi() const { return secondWords_; }

   U64 hasWritePtrHi() const { return secondWords_; }

   U64 hasConfig1() const { return secondWords_; }

   U32 startAddrHiBits() const { return 0; } // joins the high word of a ring's start
   U32 entriesReadBits() const { return 0; } // joins every write of entriesRead

   U16 timeoutCount( U32 timeout ) const { return static_cast<U16>( timeout ); }

   U32 timeoutCountMsbBits( U32 timeout ) const { return timeout >> 16; }

   bool singleCmic() const { return true; } // false: CMIC 0 may hold a channel that must be stopped first

 private:
   static U32 at( U32 cmic, U32 channel, U32 offset ) {
      return start + cmic * cmicBytes + channel * channelBytes + offset;
   }

   bool const secondWords_;
};

} // namespace Hardware
