// The settings in German, as the program's own catalogue has them.
#include <gmock/gmock.h>

#include <cctype>
#include <set>

#include "settings-dialog.h"
#include "support/catalogue.h"
#include "ui/engine-settings/dialog/mods-page.h"

namespace zq::ui::engine_settings {
namespace {

// Names and keys are the same, and so are numbers with their signs.
const std::set<std::string_view> same = {"Alt",
                                         "Tab",
                                         "English",
                                         "Ctrl",
                                         "Shift",
                                         "Steam Deck",
                                         "Xbox",
                                         "PlayStation",
                                         "Nintendo",
                                         "System default (English)",
                                         "After restoring this device from a backup,"};

// Every text met on the pages goes through one lambda, and what has no German lands in a set, so a
// text that stands on several pages is named once. A set also lets the matcher at the end print
// all missing texts in one failure.
TEST(SettingsInGerman, LeaveNothingInEnglish) {
  const data::languages::InterfaceText german = test::program_catalogue();
  std::set<std::string> missing;
  const auto ask = [&](std::string_view text) {
    const auto letter = [](unsigned char c) { return std::isalpha(c) != 0; };
    // Texts with fewer than two letters, such as "60" or "4x", need no German. Empty texts leave
    // here too, so text[0] below is read only when there is one.
    if (std::ranges::count_if(text, letter) < 2) return;
    // A text that starts with a digit is also looked up from its first letter on: "60 fps" passes
    // when "fps" is known, even if the whole is not.
    const std::string_view words{
        std::isdigit(static_cast<unsigned char>(text[0])) ? std::ranges::find_if(text, letter) : text.begin(),
        text.end()};
    if (!same.contains(words) && !german.find(text, "de") && !german.find(words, "de")) missing.emplace(text);
  };
  for (u8 number = 0; number < page_count; ++number) {
    const Page page{number};
    ask(page_name(page)), ask(page_heading(page));
    const SettingsDialog dialog{page, {}, {}, {}, {true, true, true}};
    // What mods may change is told in their makers' own words.
    for (const LayoutPart& part : dialog_layout(dialog, nullptr))
      if (page != Page::developer) ask(part.text);
    for (const Setting setting : page_settings(page)) {
      const SettingRow& row = setting_row(setting);
      ask(row.label);
      for (const std::string_view hint : row.hints) ask(hint);
      for (const Level& level : strip_of(setting).levels) {
        ask(level.caption);
        for (const std::string_view hint : level.hints) ask(hint);
      }
      // The language setting is kept out of this loop, so the entries of its list are not asked
      // for.
      for (i32 i = 0; setting != Setting::language && i < choice_count(setting); ++i)
        ask(choice_text(setting, i, nullptr));
      if (row.control == Control::button) ask(button_text(setting));
      if (row.control != Control::slider) continue;
      EngineSettings settings;
      // The same settings object moves from stop to stop, and the number of stops is asked again
      // each time, with the value just set.
      for (i32 stop = 0; stop < stops_of(settings, setting, {}); ++stop) {
        set_stop(settings, setting, stop, {});
        ask(value_text(settings, setting));
      }
    }
  }
  EXPECT_THAT(missing, testing::IsEmpty());
}

TEST(SettingsInGerman, LeaveAModsOwnWords) {
  const data::languages::InterfaceText german = test::program_catalogue();
  // This sets state that outlives the test and hands over the address of a local catalogue. The
  // last call puts English back before that local is gone; the checks between are EXPECT, which do
  // not leave the test early.
  data::languages::set_interface_language(&german, *data::languages::find_by_tag("de"));
  // The first text has to come through unchanged, the other two in German.
  const struct {
    const char *text, *shown;
  } cases[] = {
      {"Standard", "Standard"}, {"N/A", "k. A."}, {"The zqmod.yaml cannot be read", "Die zqmod.yaml ist nicht lesbar"}};
  for (const auto& c : cases) {
    Dialog dialog;
    // Names, folders and details are lists side by side, each with one entry here, so row 0 finds
    // its part in all three.
    dialog.mods.names = dialog.mods.folders = {"a"};
    dialog.mods.details.resize(1);
    dialog.mods.details[0].version = dialog.mods.details[0].description = c.text;
    const ModRowText row = mod_row_text(dialog, 0);
    EXPECT_EQ(row.version, c.shown);
    EXPECT_EQ(row.description, c.shown);
  }
  data::languages::set_interface_language(nullptr, data::languages::english());
}

}  // namespace
}  // namespace zq::ui::engine_settings
