/*
 * Sends keys to the single player menu and compares the mark at the focused control, pixel by
 * pixel, with one worked out here. The steps run in one fixed sequence on the live menu, so each
 * starts from the focus and screen the last one left. In the game's own picture the mark is six
 * lit rings, which differing_focus builds from the unfocused picture. In the pack's picture, when
 * there is one, it is a thin outline inside the button.
 */
#include "checks/front-end/keyboard-check.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <cstdio>

#include "app/core/runtime/runtime.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/pictures/screen-composition.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/frontend/screen-packages.h"
#include "app/screens/frontend/widgets/focus.h"
#include "assets/store/asset-store.h"
#include "base/scoped-value.h"
#include "checks/frames/pixels.h"
#include "checks/front-end/menu-captures.h"
#include "ui/dialogs/dialog-input.h"
#include "ui/frontend-renderer/picture-drawing.h"
#include "ui/presentation/presentation-style.h"

namespace zq::app {
namespace {

using ui::display_layout::Rect;
using ui::frontend_dialogs::dialog_count;

// Each number picks a row of 256 entries in the light table, so the table must reach at least to
// the end of row 31, which is 8192 bytes.
constexpr std::array<std::size_t, 6> ring_levels{31, 28, 24, 19, 13, 6};  // from the inside
constexpr u8 outline_colour[] = {252, 240, 210};

class KeyboardCheck : ScreenDriver {
 public:
  explicit KeyboardCheck(Runtime& program) : ScreenDriver(program, "frontend keyboard check") {}

  void run();

 private:
  // A press shows itself either by leaving the screen or by opening a dialog, so both have to be
  // ruled out.
  bool menu_untouched() const { return runtime.state.screen == Screen::single_player && !dialog_count(); }
  std::string focused_name() const {
    return view_.resources.layout.at(static_cast<std::size_t>(frontend_focus(runtime))).common.name;
  }

  // Takes a picture with no control focused. The focus comes back when the function returns, after
  // the picture is made, and also when the capture throws.
  template <class Capture>
  Surface unfocused(Capture capture) const {
    const base::ScopedValue focus{view_.focus_index, FrontendView::none};
    return capture();
  }

  void check_focus_ring(const std::string& label, const std::string& name);
  void check_focus_outline(const std::string& label, const std::string& name);
  void check_activation(const std::string& key, const ui::frontend_state::State& before);

  FrontendView& view_ = frontend_view(runtime);
  const std::vector<u8> light_ = runtime.assets.read(ui::frontend_renderer::default_light_table).bytes;
  // The base class is complete by the time this member is built, so it can already be handed out
  // as the driver.
  const MenuCaptures captures_{*this};
};

// Tests the focus itself first and then how it is drawn, so a wrong control is reported as such
// and not as wrong pixels.
void KeyboardCheck::check_focus_ring(const std::string& label, const std::string& name) {
  const i32 index = captures_.control_index(name);
  require(frontend_has_keyboard(runtime) && frontend_focus(runtime) == index,
          joined(label, " does not give ", name, " the focus"));
  const Surface plain = unfocused([this] { return captures_.source(); }), ringed = captures_.source();
  require(same_shape(ringed, plain), label + " changes the source frame dimensions");
  u64 ring = 0;
  // Record 0 gives the clip: rings that would reach beyond its rectangle are not expected there.
  const u64 wrong = differing_focus(ringed, plain, captures_.source_rect(index), captures_.source_rect(0),
                                    captures_.palette, light_, ring);
  // At least one ring pixel must have been looked at, or a control wholly outside the clip would
  // pass with nothing compared.
  require(ring && !wrong, joined(label, " rings ", name, " wrongly at ", wrong, " pixels"));
  if (captures_.has_modern) check_focus_outline(label, name);
  // The captures drew with borrowed settings, so the live surface is composed again before the
  // next key.
  rebuild_surface(runtime);
}

void KeyboardCheck::check_focus_outline(const std::string& label, const std::string& name) {
  // The third picture shows that the focus mark comes back unchanged after the unfocused one, so
  // the comparison has left nothing behind.
  const Surface focused = captures_.modern(), plain = unfocused([this] { return captures_.modern(); }),
                again = captures_.modern();
  require(same_shape(focused, plain) && same_shape(focused, again), label + " changes the modern frame dimensions");
  require(focused.pixels == again.pixels, label + " does not restore the modern focused frame");
  const auto card = captures_.modern_rect(captures_.control_index(name), focused);
  // The outline lies one pixel further in than the presentation unit, which counts as at least 2.
  // With a unit of 1 the inset is 3, and a card 100 wide has an outline 94 wide.
  const i32 inset = std::max(ui::frontend_renderer::presentation_unit({focused.width, focused.height}), 2) + 1;
  const Rect outline{card.x + inset, card.y + inset, card.width - 2 * inset, card.height - 2 * inset};
  // The width of at least 2 also keeps the loop below going: at 1 its step between the two sides
  // would be 0.
  require(card.x >= 0 && card.y >= 0 && outline.width >= 2 && outline.height >= 2 &&
              card.x + card.width <= static_cast<i32>(focused.width) &&
              card.y + card.height <= static_cast<i32>(focused.height),
          label + " has no complete native focus outline");
  u64 wrong = 0, changed = 0;
  for (i32 y = 0; y < outline.height; ++y) {
    const bool edge = y == 0 || y == outline.height - 1;
    // Top and bottom rows are walked pixel by pixel. The rows between jump from the left side
    // straight to the right one, so the inside is not looked at.
    for (i32 x = 0; x < outline.width; x += edge ? 1 : outline.width - 1) {
      const u8* shown = pixel_at(focused, outline.x + x, outline.y + y);
      wrong += !std::equal(outline_colour, outline_colour + 3, shown);
      changed += !std::equal(shown, shown + 3, pixel_at(plain, outline.x + x, outline.y + y));
    }
  }
  // Some outline pixel must differ from the unfocused picture, or a card that already had this
  // colour there would pass without a mark.
  require(changed && !wrong, joined(label, " draws ", name, "'s native focus outline wrongly at ", wrong, " pixels"));
  // Differences in the whole picture less those inside the card. If 400 pixels differ and 390 of
  // them are in the card, 10 are strays.
  const u64 outside =
      differing_pixels(focused, plain) - differing_pixels(focused, plain, {card.x, card.y, card.width, card.height});
  require(!outside, joined(label, " changes pixels outside ", name, " at ", outside, " pixels"));
}

// Requires that the key did something, then undoes it: a notice is closed by its OK, the session
// state is put back, and the menu is loaded anew for the next step.
void KeyboardCheck::check_activation(const std::string& key, const ui::frontend_state::State& before) {
  require(!menu_untouched(), key + " did not press NewCamp");
  if (dialog_count())
    require(ui::frontend_dialogs::dialog_click(screen_context(runtime), "OK"), "NewCamp's notice has no OK");
  // The state goes back before the load, so that the menu is not loaded on top of what the press
  // had changed.
  frontend_session(runtime).state = before;
  load(runtime, Screen::single_player);
  require(menu_untouched(), "Single Player did not come back after " + key);
}

void KeyboardCheck::run() {
  check_focus_ring("Single Player", "NewCamp");
  check_quick_key(captures_, "NewCamp", 'N');
  check_quick_key(captures_, "Skirmish", 'S');

  const i32 first = captures_.control_index("NewCamp");
  key_down({SDLK_TAB});
  require(frontend_focus(runtime) > 0 && frontend_focus(runtime) != first, "Tab did not move the focus");
  check_focus_ring("Tab", focused_name());
  key_down({SDLK_TAB, SDL_KMOD_LSHIFT});
  check_focus_ring("Shift+Tab", "NewCamp");

  // Copied before the first real press, because both activations are undone with it.
  const ui::frontend_state::State before = frontend_session(runtime).state;
  // With nothing focused, the first Return may only choose a control. It must not press one as
  // well.
  view_.focus_index = FrontendView::none;
  key_down({SDLK_RETURN});
  require(menu_untouched() && frontend_focus(runtime) > 0, "Return with no record focused did not focus one");
  check_focus_ring("Return", focused_name());
  // The focus goes to NewCamp so that the repeated key has a button it could wrongly press.
  view_.focus_index = first;
  key_down({SDLK_RETURN, SDL_KMOD_NONE, true});
  require(menu_untouched(), "a held Return's repeat pressed NewCamp");
  key_down({SDLK_RETURN});
  check_activation("Return", before);
  check_focus_ring("Single Player again", "NewCamp");
  key_down({SDLK_SPACE});
  check_activation("Space", before);

  std::puts("frontend keyboard source visuals check: exact focus rings and quick-key underlines");
  if (captures_.has_modern)
    std::puts("frontend keyboard modern visuals check: exact native focus outlines and quick-key badges");
  tell(
      "Single Player focus follows Tab and Shift+Tab, Return gives focus without activation, held Return repeats "
      "nothing, and Return and Space press NewCamp");
}

}  // namespace

// Paints the expected rings on a copy of the unfocused picture and counts where the focused one
// differs. Pixels outside the rings are compared too, so a stray change anywhere counts.
// `ring_pixels` is set afresh and tells how many pixels the rings covered.
u64 differing_focus(const Surface& focused, const Surface& unfocused, const Rect& control, const Rect& clip,
                    const std::array<u8, 1024>& palette, std::span<const u8> light, u64& ring_pixels) {
  Surface expected = unfocused;
  ring_pixels = 0;
  for (i32 y = std::max(clip.y, 0); y < std::min(clip.y + clip.height, static_cast<i32>(expected.height)); ++y) {
    for (i32 x = std::max(clip.x, 0); x < std::min(clip.x + clip.width, static_cast<i32>(expected.width)); ++x) {
      // Which ring it would be on, seen from the sides and seen from above and below. A corner is lit for both.
      const i32 across = std::max(control.x - 1 - x, x - control.x - control.width),
                down = std::max(control.y - 1 - y, y - control.y - control.height);
      const auto ring = static_cast<std::size_t>(std::max(across, down));
      // Inside the control the negative distance has become a huge unsigned number, so this one
      // test skips the inside as well as all beyond the sixth ring.
      if (ring >= ring_levels.size()) continue;
      ++ring_pixels;
      u8* pixel = pixel_at(expected, x, y);
      u8 index = ui::frontend_renderer::nearest_index(palette, pixel);
      // On a diagonal both distances are equal and the pixel goes through the light table twice,
      // the second time from the index the first gave.
      for (i32 edges = across == down ? 2 : 1; edges > 0; --edges) index = light[ring_levels[ring] * 256 + index];
      std::copy_n(&palette[index * std::size_t{4}], 3, pixel);
    }
  }
  return differing_pixels(focused, expected);
}

void check_frontend_keyboard(Runtime& runtime) { KeyboardCheck{runtime}.run(); }

}  // namespace zq::app
