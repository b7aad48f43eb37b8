/*
 * Declares, for three chip families, the block spans that the descriptor lists are built from. The
 * extern matters: a source must include this header before its constexpr definition, or the span
 * gets internal linkage and the code that joins the groups can't link to it.
 */
#pragma once
// The groups of blocks that each list is put together from, a file each.

#include "descriptors/RegisterLines.h"

namespace KoraCounters::RegisterLines {

// The order of these declarations has no effect; aradBlocks sets the order in which Arad's groups
// are joined.
extern std::span<Block const> const aradCfcToMmu;
extern std::span<Block const> const aradClpToXlp;
extern std::span<Block const> const aradIpsToIrr;
extern std::span<Block const> const aradIhpToIhb;
extern std::span<Block const> const aradCgmToOamp;

extern std::span<Block const> const jerichoCgm;
extern std::span<Block const> const jerichoCrpsToEcgm;
extern std::span<Block const> const jerichoEdbToFsrd;
extern std::span<Block const> const jerichoIdrToIpt;
extern std::span<Block const> const jerichoIqmToMmu;
extern std::span<Block const> const jerichoNbih;
extern std::span<Block const> const jerichoNbil;
extern std::span<Block const> const jerichoOampToIpsec;

extern std::span<Block const> const jericho2Cdu;
extern std::span<Block const> const jericho2CfcToCgm;
extern std::span<Block const> const jericho2Clu;
extern std::span<Block const> const jericho2ClupToEvnt;
extern std::span<Block const> const jericho2FcrToFqp;
extern std::span<Block const> const jericho2HbcToIre;
extern std::span<Block const> const jericho2ItppToOlp;
extern std::span<Block const> const jericho2PqpToTdu;

} // namespace KoraCounters::RegisterLines
