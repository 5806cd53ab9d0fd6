// Weapons and kinds of unit: read from the game's files, and made ready for a match.
#pragma once

#include <string>
#include <vector>

#include "base/numbers.h"

namespace zq {
struct UnitDef;
}
namespace zq::data::campaign {
struct CampaignFile;
}

namespace zq::app {

class Runtime;

// Decides which kinds of unit a match allows, by clearing or setting `unit_flag_available`.
struct UnitMarker {
  void* context = nullptr;
  void (*mark)(void* context, UnitDef* records, u32 count) = nullptr;
  void operator()(UnitDef* records, u32 count) const {
    if (mark) mark(context, records, count);
  }
};

// In this order; the features are read between the weapons and the rest. All throw, naming the file.
void load_match_weapons(Runtime&);
void load_unit_catalogue(Runtime&, const UnitMarker& marker);
void load_unit_types(Runtime&);
void link_unit_types(Runtime&, const UnitMarker& marker);

// The names of those that a match would have. `mission` is null for a skirmish. The match that runs is left alone.
std::vector<std::string> name_unit_types(Runtime&, const data::campaign::CampaignFile* mission);

// In the match that runs, for the units that are made from now on. Answers what is wrong with the script, if anything.
std::string reload_unit_type(Runtime&, u16 type);

}  // namespace zq::app
