// Unknown values: what is said of a value that its table has no row for.
#include <gtest/gtest.h>

#include "control/adapter/queries.h"
#include "sim/match-runtime/digests/trace.h"
#include "sim/rules/effects/particles.h"
#include "sim/rules/scenario/scenario.h"
#include "ui/engine-settings/dialog/dialog-geometry.h"
#include "ui/engine-settings/locks.h"
#include "ui/engine-settings/settings-keys.h"
#include "ui/pad/pad-controls.h"
#include "ui/touch/hud-texts.h"

namespace zq {
namespace {

using namespace ui::engine_settings;
using app::local_control::local_control_outcome_name;
using sim::effect_particles::Fx, sim::effect_particles::fx_name;
using sim::scenario::DefinitionError, sim::scenario::definition_error_text;
using sim::trace::Section, sim::trace::section_name, sim::trace::UnitField, sim::trace::unit_field_name;
using ui::pad_controls::button_name, ui::pad_controls::PadButton, ui::pad_controls::GlyphStyle;

// Gives the number that follows an enumerator: if the last one is 7, the result is 8, a value
// without a name. It must be given the true last enumerator, or the result is simply the next
// known value.
template <class Value>
Value after(Value last) {
  return static_cast<Value>(static_cast<u32>(last) + 1);
}

// Asks each lookup for the last value it knows and for one it doesn't, and compares the second
// answer with the fallback expected of that table. A value added at the end of an enumeration
// makes its row fail until the row names the new last value.
TEST(UnknownValues, HaveAnAnswerOfTheirOwn) {
  using HudControl = ui::touch_hud::Control;
  constexpr auto last_error = DefinitionError::rules_version;
  constexpr auto last_button = PadButton::right_stick_touch;
  constexpr auto last_style = GlyphStyle::nintendo;
  constexpr auto last_control = HudControl::group_wedge;
  // The views own no text, so the lookups must return text that outlives the call. Outcome names
  // are tried at both ends, with 5 and -1, and button names with one bad argument at a time.
  // PlayerFolder::none stands in its row directly because it is a named value that has no text.
  const struct {
    std::string_view last, unknown, answer;
  } cases[] = {{local_control_outcome_name(4), local_control_outcome_name(5), "unavailable"},
               {local_control_outcome_name(0), local_control_outcome_name(-1), "unavailable"},
               {section_name(Section::random), section_name(after(Section::random)), "unknown"},
               {unit_field_name(UnitField::w2_stockpile), unit_field_name(after(UnitField::w2_stockpile)), "unknown"},
               {definition_error_text(last_error), definition_error_text(after(last_error)),
                "unknown scenario definition error"},
               {fx_name(Fx::shadow), fx_name(after(Fx::shadow)), ""},
               {lock_text(Lock::always_on_here), lock_text(after(Lock::always_on_here)), ""},
               {page_name(Page::snap_and_chat), page_name(after(Page::snap_and_chat)), ""},
               {folder_button_text(PlayerFolder::mods), folder_button_text(PlayerFolder::none), ""},
               {hardware_acceleration_text(HardwareAcceleration::full),
                hardware_acceleration_text(after(HardwareAcceleration::full)), ""},
               {button_name(last_button, last_style), button_name(after(last_button), last_style), ""},
               {button_name(last_button, last_style), button_name(last_button, after(last_style)), ""},
               {ui::touch_hud::control_help(last_control, 0), ui::touch_hud::control_help(after(last_control), 0), ""}};
  for (const auto& c : cases) {
    // The message gives the last known name, which tells the failing row apart from others with
    // the same fallback.
    EXPECT_EQ(c.unknown, c.answer) << "after " << c.last;
    // Without this check, a lookup that gave its fallback for known values too would pass.
    EXPECT_NE(c.last, c.answer);
  }
  // The folder without a text must have no area either, even when the surrounding rectangle has
  // room for a button.
  EXPECT_TRUE(folder_button({0, 0, 180, 17}, PlayerFolder::none).empty());
}

}  // namespace
}  // namespace zq
