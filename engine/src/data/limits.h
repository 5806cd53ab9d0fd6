// Limits: how much of everything a match may hold. A mod may raise them.
#pragma once

#include "base/numbers.h"

namespace zq::data::limits {

struct UnitsPerPlayer {
  u16 standard = 250;
  u16 min = 20;
  u16 max = 500;
  u16 limits_screen_fallback = 101;
  bool operator==(const UnitsPerPlayer&) const = default;
};

struct UnitTypes {
  u32 bitset_bits = 512;
  bool partial_widening = false;
  bool operator==(const UnitTypes&) const = default;
};

struct Effects {
  u32 queue = 400;     // emitters of one layer
  u32 reserve = 1000;  // live emitters of all layers
  bool operator==(const Effects&) const = default;
};

struct BuildListEntries {
  u32 copy = 30;    // entries of a build list that computer players look at
  u8 overflow = 0;  // what becomes of the others: 0 cut, 1 kept
  bool operator==(const BuildListEntries&) const = default;
};

struct ModelComposite {
  i32 width = 600;
  i32 height = 600;
  bool clamp_oversize = false;
  bool operator==(const ModelComposite&) const = default;
};

struct Limits {
  UnitsPerPlayer units_per_player;
  UnitTypes unit_types;
  u32 category_mask_types = 512;
  Effects effects;
  i32 path_search_nodes = 1333;  // looked at in one search
  BuildListEntries build_list_entries;
  ModelComposite model_composite;
  bool operator==(const Limits&) const = default;
};

}  // namespace zq::data::limits
