/*
 * Turns rates of energy and metal into short texts: energy in whole numbers, with thousands cut to
 * a K, metal with one decimal.
 */
#include "ui/hud/resource-rates.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

namespace zq::ui::hud {
namespace {

constexpr i64 most_shown = 99'999;  // beyond it thousands are shown

std::string rounded(const char* format, f64 value) {
  char text[16];
  std::snprintf(text, sizeof text, format, value);
  return text;
}

}  // namespace

std::string energy_rate_text(f32 value, bool produced) {
  // Written as a negation so that NaN fails too; what passes fits into 64 bits.
  if (!(std::abs(value) < 1e15f)) return "0";
  const i64 whole = static_cast<i64>(value);
  // 99,999 is still written out, while a produced 123,456 becomes "123K".
  if (produced ? whole > most_shown : whole < -most_shown) return std::to_string(whole / 1000) + "K";
  return std::to_string(produced ? whole : std::abs(whole));
}

std::string metal_rate_text(f32 value) { return rounded("%.1f", value); }

std::string unit_rate_text(f32 value, bool metal, bool made) {
  // Negative rates become 0, so the sign in the format isn't followed by a second one.
  value = std::max(value, 0.0f);
  if (metal) return rounded(made ? "+%.1f" : "-%.1f", value);
  return rounded(made ? "+%.0f" : "-%.0f", value);
}

}  // namespace zq::ui::hud
