/*
 * Works the developer page the way its controls do, without drawing it: a dialog is opened with
 * its rows unfolded, a row is looked up among the placed ones and handed to developer::step(), and
 * the draft's overrides are compared. Rows are copies of a moment, so they must be looked up again
 * after each change. Hacks are known by their index in standard_hacks() throughout, but the
 * overrides name them. The later tests check the filter for active hacks, the scales of the
 * sliders and the texts in plain letters.
 */
#include <gmock/gmock.h>

#include "settings-dialog.h"
#include "ui/engine-settings/developer/developer-edits.h"
#include "ui/engine-settings/developer/parameter-scales.h"

namespace zq::ui::engine_settings {
namespace {

using namespace data::mod_profile;
using testing::ElementsAre;
using testing::HasSubstr;

// With the hack unfolded.
SettingsDialog dialog_with(std::size_t hack) {
  SettingsDialog dialog{Page::developer};
  // Without developer mode the rows are locked and show every change as off, so nothing could be
  // edited.
  dialog.draft.developer_mode = true;
  // Rows inside a folded area or hack aren't placed, and row_of_hack() finds only what is placed.
  std::fill(dialog.developer.open_areas.begin(), dialog.developer.open_areas.end(), u8{1});
  dialog.developer.open_hacks[hack] = 1;
  return dialog;
}

// Places the rows anew on every call and takes the first that fits, which for a slider is the one
// highest up in the hack. If there is none, the test is marked as failed but runs on with an empty
// row.
DeveloperRow row_of_hack(const Dialog& dialog, std::size_t hack, DeveloperRowKind kind, i32 item = whole_parameter) {
  for (const DeveloperRow& row : place_developer_rows(dialog).rows)
    if (row.hack == hack && row.kind == kind && row.item == item) return row;
  ADD_FAILURE() << "no such row";
  return {};
}

// One whose first parameter has a slider.
std::size_t hack_with_slider() {
  const auto hacks = standard_hacks();
  for (std::size_t i = 0; i < hacks.size(); ++i) {
    const auto parameters = registry::parameters_of(*hacks[i]);
    // The emptiness is checked before the first parameter is read, as a hack may have none.
    if (hacks[i]->implemented && !parameters.empty() && parameters[0].spec.type == registry::SpecType::integer)
      return i;
  }
  ADD_FAILURE();
  return 0;
}

TEST(DeveloperPage, KeepsOnlyChangesThatAreSome) {
  const std::size_t hack = hack_with_slider();
  SettingsDialog dialog = dialog_with(hack);
  const auto& overrides = dialog.draft.hack_overrides;
  const auto switch_to = [&](bool on) {
    return developer::step(dialog, row_of_hack(dialog, hack, DeveloperRowKind::hack), on);
  };
  // It is off already, so there is nothing to keep: the page is only redrawn and no override is
  // written.
  EXPECT_EQ(switch_to(false), DialogAction::redraw);
  EXPECT_TRUE(overrides.empty());
  EXPECT_EQ(switch_to(true), DialogAction::changed);
  ASSERT_EQ(overrides.size(), 1u);
  EXPECT_TRUE(overrides[0].on && overrides[0].parameters.empty());

  const DeveloperRow slider = row_of_hack(dialog, hack, DeveloperRowKind::slider);
  ASSERT_EQ(slider.kind, DeveloperRowKind::slider);
  // A slider at its first stop can only go up, and any other can go down, so the step always has
  // somewhere to go.
  const bool up = slider.stop == 0;
  EXPECT_EQ(developer::step(dialog, slider, up), DialogAction::changed);
  EXPECT_EQ(overrides[0].parameters.size(), 1u);
  // The row is fetched again because its stop has changed. The opposite step brings back the
  // profile's value, and an override equal to that must vanish and not be stored.
  EXPECT_EQ(developer::step(dialog, row_of_hack(dialog, hack, DeveloperRowKind::slider), !up), DialogAction::changed);
  EXPECT_TRUE(overrides[0].parameters.empty()) << "it is what it was";

  EXPECT_EQ(switch_to(false), DialogAction::changed);
  // Switched off again, the hack is as the profile has it, so its whole entry goes.
  EXPECT_TRUE(overrides.empty());
}

TEST(DeveloperPage, ShowsChangesOnlyWhileDeveloperModeIsOn) {
  const std::size_t hack = hack_with_slider();
  SettingsDialog dialog = dialog_with(hack);
  dialog.draft.hack_overrides = {{std::string{standard_hacks()[hack]->name}, true, {}}};
  EXPECT_TRUE(row_of_hack(dialog, hack, DeveloperRowKind::hack).on);
  EXPECT_THAT(active_only_text(dialog), HasSubstr("(1/"));
  // Leaving developer mode keeps the overrides in the draft and merely stops them from counting.
  // That is why restoring does nothing now and clears them once the mode is back.
  dialog.draft.developer_mode = false;
  EXPECT_FALSE(row_of_hack(dialog, hack, DeveloperRowKind::hack).on);
  EXPECT_TRUE(row_of_hack(dialog, hack, DeveloperRowKind::hack).locked);
  EXPECT_EQ(developer::restore_profile_values(dialog), DialogAction::redraw);
  dialog.draft.developer_mode = true;
  EXPECT_EQ(developer::restore_profile_values(dialog), DialogAction::changed);
  EXPECT_TRUE(dialog.draft.hack_overrides.empty());
}

TEST(DeveloperPage, HidesWhatIsOff) {
  const std::size_t hack = hack_with_slider();
  SettingsDialog dialog = dialog_with(hack);
  dialog.draft.hack_overrides = {{std::string{standard_hacks()[hack]->name}, true, {}}};
  // All areas are unfolded, yet only the one hack that is on may remain, together with the header
  // of its area. Headers of areas left without a hack must go too.
  developer::set_active_only(dialog, true);
  std::size_t hacks = 0, areas = 0;
  for (const DeveloperRow& row : place_developer_rows(dialog).rows) {
    hacks += row.kind == DeveloperRowKind::hack;
    areas += row.kind == DeveloperRowKind::area_header;
  }
  EXPECT_EQ(hacks, 1u);
  EXPECT_EQ(areas, 1u);
}

// Every slider of every rule: its stops hold the value that it shows, and each end can be taken.
TEST(DeveloperPage, EveryParameterHasAScaleThatHoldsItsValue) {
  SettingsDialog dialog{Page::developer};
  dialog.draft.developer_mode = true;
  // Turns on everything that is implemented, so that each of its parameters has a value to be
  // shown. The others stay off and are passed over below.
  for (const auto* entry : standard_hacks())
    if (entry->implemented) dialog.draft.hack_overrides.push_back({std::string{entry->name}, true, {}});
  const std::vector<HackState> states = shown_hacks(dialog);
  for (std::size_t hack = 0; hack < states.size(); ++hack) {
    const auto parameters = registry::parameters_of(*standard_hacks()[hack]);
    for (std::size_t i = 0; states[hack].on && i < parameters.size(); ++i) {
      const ParameterScale scale = scale_of(dialog, states, hack, i, whole_parameter);
      const Value& value = states[hack].values[i];
      // From the value to its nearest stop and back must give the same value. Otherwise the slider
      // would show one number while another is in force.
      EXPECT_TRUE(values_equal(scale.value_at(scale.nearest(value)), value))
          << standard_hacks()[hack]->name << " " << parameters[i].name << " " << canonical_text(value);
      // Both ends of the scale must pass the parameter's own check, where a result that counts as
      // false means no complaint. With a single stop both are 0.
      for (const i32 stop : {0, scale.stops() - 1}) {
        Value checked;
        EXPECT_FALSE(check_value(parameters[i].spec, scale.value_at(stop), "", checked))
            << standard_hacks()[hack]->name << " " << parameters[i].name << " " << stop;
      }
    }
  }
}

TEST(DeveloperPage, WritesPlainLetters) {
  EXPECT_EQ(ascii_text("5 \u00B1 2\u00B0"), "5 +/- 2 degrees");
  // The first byte of a longer UTF-8 letter with the rest cut off gives one question mark, and
  // nothing is read past the end.
  EXPECT_EQ(ascii_text("\xE2"), "?");
  EXPECT_EQ(list_value_text(make_string(""), "s"), "\"\"");
  // 60 characters without a space: 29 and a slash, 19 and a slash, then 10. The line breaks behind
  // the first slash, after 30. Going on to the second would make 50, which is too long for one
  // line.
  const std::string word = std::string(29, 'a') + "/" + std::string(19, 'b') + "/" + std::string(10, 'c');
  EXPECT_THAT(summary_lines(word), ElementsAre(word.substr(0, 30), word.substr(30)));
}

}  // namespace
}  // namespace zq::ui::engine_settings
