// The touch controls speak German wherever a finger may ask for help.
#include <gmock/gmock.h>

#include "support/catalogue.h"
#include "ui/touch/hud-texts.h"

using namespace zq;
using namespace zq::ui::touch_hud;

TEST(TouchInGerman, HelpsInWordsOfItsOwn) {
  const data::languages::InterfaceText german = test::program_catalogue();
  std::vector<std::string> missing;
  // Only the words after the first colon are looked up: of "NAME: what it does" just "what it
  // does" needs a translation. Texts that lack one are gathered, so a failure lists them all at
  // once.
  const auto ask = [&](std::string_view text) {
    const std::size_t colon = text.find(": ");
    const std::string_view words = colon == text.npos ? text : text.substr(colon + 2);
    if (!words.empty() && !german.find(words, "de")) missing.emplace_back(words);
  };
  // Counts up to the last enumerator by name. A control added behind group_wedge isn't asked for
  // until this bound is moved.
  for (u8 control = 0; control <= static_cast<u8>(Control::group_wedge); ++control)
    ask(control_help(Control{control}, 0));
  for (u8 item = 0; item <= static_cast<u8>(RadialItem::type); ++item) ask(control_help(Control::radial_wedge, item));
  for (const Sheet sheet : {Sheet::select, Sheet::speed, Sheet::phone_menu})
    for (i32 item = 0; item < menu_item_count(sheet); ++item) ask(menu_item_label(sheet, static_cast<u8>(item)));
  for (const char* gadget : {"FIREORD", "MOVEORD", "ONOFF", "CLOAK", "ORDERS", "BUILD", "PREV", "NEXT", "MOVE"})
    ask(gadget_help(gadget));
  EXPECT_THAT(missing, testing::IsEmpty());
}

// On a phone the English one fills the place that a building's name leaves.
TEST(TouchHints, OfAPlacementAreNowhereLongerThanInEnglish) {
  const data::languages::InterfaceText catalogue = test::program_catalogue();
  // The sum counts, as both stand on one line: 27 and 8 make 35. size() counts bytes, so an
  // accented letter in UTF-8 weighs more than one.
  const std::string how = "DOUBLE TAP OR HOLD TO BUILD", queue = "QUEUE ON";
  for (const char* language : {"de", "fr", "es", "it"})
    EXPECT_LE((*catalogue.find(how, language) + *catalogue.find(queue, language)).size(), (how + queue).size())
        << language;
}
