// Parameter scales: the values at which the slider of a rule's parameter stops.
#pragma once

#include <span>
#include <vector>

#include "ui/engine-settings/dialog/dialog.h"

namespace zq::ui::engine_settings {

// What a row of the developer page edits of a parameter: itself, how many items its list has, or one of them.
inline constexpr i32 whole_parameter = -1, item_count = -2;

struct ParameterScale {
  // Whole numbers, possibly with the word "none" before them; else a list of values.
  bool whole = false;
  i64 first = 0, step = 1, count = 1;
  bool none_stop = false;
  std::vector<data::mod_profile::Value> values;

  i32 stops() const;  // at least 1
  data::mod_profile::Value value_at(i32 stop) const;
  i32 nearest(const data::mod_profile::Value& value) const;
};

// `states`: of all standard hacks, as they are shown.
ParameterScale scale_of(const Dialog& dialog, std::span<const data::mod_profile::HackState> states, std::size_t hack,
                        std::size_t parameter, i32 item);

}  // namespace zq::ui::engine_settings
