/*
 * Tells whether some coprocessor reaches a chip, for the reported and the usable collections
 * alike, and holds the process's one port. Changes in the platform's log are copied into the
 * status that the rings watch.
 */
#include "schan/Coprocessor.h"

namespace SchanAccel {

namespace {

// Not owned; null until the host calls copPortIs().
CopPort * thePort = nullptr;

template<class Masks>
bool anyHas( Masks const & masks, FapId fap ) {
   for( auto const & [ cop, mask ] : masks )
      if( mask.has( fap ) )
         return true;
   return false;
}

} // namespace

std::ostream & operator<<( std::ostream & out, Fapmask const & mask ) {
   char const * separator = "[";
   for( FapId const fap : mask ) {
      out << separator << fap;
      separator = ", ";
   }
   // The opening bracket is the first separator, so for an empty mask nothing is printed yet and
   // both brackets are due here.
   return out << ( mask.empty() ? "[]" : "]" );
}

bool CoprocessorStatus::serves( FapId fap ) const { return anyHas( coprocessor(), fap ); }

bool ValidCop::serves( FapId fap ) const { return anyHas( fapmask(), fap ); }

Vek::Ptr<ValidCop> validCopFactory() { return Vek::make<ValidCop>(); }

CoprocessorStatusAttrLogAdapterSm::CoprocessorStatusAttrLogAdapterSm(
   Vek::Ptr<CoprocessorStatusAttrLog const> const & log, Vek::Ptr<CoprocessorStatus> const & status )
   : status_( status ),
     log_( log, this,
        { { CoprocessorStatusAttrLog::coprocessorAttr, &CoprocessorStatusAttrLogAdapterSm::handleCoprocessor,
           true } } ) {}

void CoprocessorStatusAttrLogAdapterSm::handleCoprocessor() { coprocessorsCopied( *log_, *status_ ); }

void CopPort::copPortIs( CopPort * port ) { thePort = port; }

CopPort * CopPort::copPort() { return thePort; }

} // namespace SchanAccel
