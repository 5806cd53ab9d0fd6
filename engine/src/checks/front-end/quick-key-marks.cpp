// How a button shows its quick key, pixel for pixel.
#include <algorithm>

#include "app/screens/frontend/pictures/frontend-view.h"
#include "base/scoped-value.h"
#include "checks/frames/pixels.h"
#include "checks/front-end/menu-captures.h"
#include "formats/pictures/palette.h"
#include "ui/presentation/presentation-style.h"

namespace zq::app {
namespace {

constexpr i32 badge_margin = 7, badge_height = 12;  // of the game's own pixels
// A button narrower than this counts as having no badge, so asking for one there is reported as a
// fault.
constexpr i32 narrowest_with_badge = 95;

// The caption is in the middle of the button, and the line on the last row of its text.
void require_underline(const MenuCaptures& captures, const std::string& name, std::string_view caption,
                       std::size_t letter) {
  const ScreenDriver& driver = captures.driver;
  const auto& screen = frontend_view(driver.runtime).resources;
  const auto width_of = [&](std::string_view text) {
    return static_cast<i32>(formats::fnt::measure_text(screen.font, text));
  };
  const auto place = captures.source_rect(captures.control_index(name));
  const i32 line = formats::fnt::line_height(screen.font);
  // Rounding follows integer division. A button at x 100 and 120 wide, with a caption 40 wide, has
  // the first letter's line start at 100 + 79 / 2 + 0 + 1 = 140.
  const i32 left = place.x + (place.width - width_of(caption) - 1) / 2 + width_of(caption.substr(0, letter)) + 1;
  // The end is not included: a letter 8 wide from 140 covers 140 to 147. For the row, a button at
  // y 50 and 24 high with text 12 high gives 50 + 12 + 11 / 2 - 1 = 66.
  const i32 end = left + width_of(caption.substr(letter, 1)), row = place.y + line + (place.height - line - 1) / 2 - 1;
  // Palette entries take four bytes, of which the first three are compared with the picture.
  const u8* colour = &captures.palette[remap_palette(screen.palette, captures.palette)[2] * std::size_t{4}];
  const Surface picture = captures.source();
  driver.require(
      left >= 0 && row >= 0 && end <= static_cast<i32>(picture.width) && row < static_cast<i32>(picture.height),
      name + "'s source underline leaves the frame");
  // A letter of no width would leave the loop nothing to test, so it counts as not underlined from
  // the start.
  bool underlined = end > left;
  for (i32 x = left; x < end; ++x) underlined &= std::equal(colour, colour + 3, pixel_at(picture, x, row));
  driver.require(underlined, joined(name, " does not underline its quick key ", caption[letter]));
}

// The key is shown on a cap at the right end of the button.
void require_badge(const MenuCaptures& captures, const std::string& name, char letter) {
  const ScreenDriver& driver = captures.driver;
  // A reference into the live layout, so a change to it shows in the next picture.
  auto& quick_key = driver.button(name).quickkey;
  // Takes the picture with another key in the button for that one capture; key 0 stands for none.
  const auto with_key = [&](char key) {
    const base::ScopedValue borrowed{quick_key, static_cast<std::remove_reference_t<decltype(quick_key)>>(key)};
    return captures.modern();
  };
  // The first and third pictures must be equal, which shows that taking the key away and giving it
  // back left no trace.
  const Surface marked = captures.modern(), bare = with_key(0), again = captures.modern();
  driver.require(same_shape(marked, bare) && same_shape(marked, again),
                 name + "'s badge changes the native frame dimensions");
  driver.require(marked.pixels == again.pixels, name + "'s quick key does not restore its native frame");
  const auto& common = driver.gadget(name).common;
  driver.require(common.active && common.width >= narrowest_with_badge,
                 name + " has no visible native quick-key badge");

  namespace renderer = ui::frontend_renderer;
  const auto size = [&](i32 own) { return renderer::presentation_pixel_size(own, {marked.width, marked.height}); };
  const auto card = captures.modern_rect(captures.control_index(name), marked);
  const auto fonts = platform::text_font::FontStack::open(platform::text_font::bundled_font_directory());
  driver.require(fonts != nullptr, "the modern quick-key fonts are unavailable");
  // The expected picture is the one without a key plus one cap drawn by the renderer's own
  // function, so what is proved is its place, size and letter.
  Surface expected = bare;
  // The cap ends a margin short of the card's right side and is centred on its height. If sizes
  // are not scaled, a card 24 high leaves 18, so the cap keeps its full 12; a card 16 high cuts it
  // to 10.
  renderer::draw_presentation_keycap(
      expected, *fonts, static_cast<u8>(letter), card.x + card.width - size(badge_margin), card.y + card.height / 2,
      std::min(card.height - size(6), size(badge_height)), driver.button(name).grayedout, card);
  // If the cap drew nothing, a menu without a badge would pass the comparison below.
  driver.require(expected.pixels != bare.pixels, name + "'s expected badge has no glyph coverage");
  const Area badge = changed_area(bare, expected, whole_area(bare));
  // Changes outside the badge would fail the exact comparison too; counting them first tells a
  // stray change from a badly drawn badge.
  const u64 outside =
      differing_pixels(marked, bare) - differing_pixels(marked, bare, {badge.x, badge.y, badge.width, badge.height});
  driver.require(!outside, joined(name, "'s quick key changes pixels outside its badge at ", outside, " pixels"));
  driver.require(marked.pixels == expected.pixels,
                 joined(name, " does not draw its exact native quick-key badge ", letter));
}

}  // namespace

// Tests the field before the pictures, so a missing key is not reported as a missing line. The
// badge is looked at only when a pack shows the menu.
void check_quick_key(const MenuCaptures& captures, const std::string& name, char letter) {
  const ScreenDriver& driver = captures.driver;
  const auto index = static_cast<std::size_t>(captures.control_index(name));
  const auto* button =
      std::get_if<ui::gui_layout::ButtonFields>(&frontend_view(driver.runtime).resources.layout[index].fields);
  driver.require(button && button->quickkey == letter, joined(name, " does not have the quick key ", letter));
  const std::string caption = button->text;
  // Takes the first exact match, and case counts: in "No News" the N at 0 is the one that must be
  // underlined.
  const std::size_t at = caption.find(letter);
  driver.require(at != caption.npos, name + "'s caption lacks its quick key");
  require_underline(captures, name, caption, at);
  if (captures.has_modern) require_badge(captures, name, letter);
}

}  // namespace zq::app
