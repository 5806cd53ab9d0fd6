// What the window shows of the main menu and the dialog, in each size, against what the program has composed.
#include <cmath>

#include "app/core/options/options.h"
#include "app/drawing/output/captures/ppm.h"
#include "app/drawing/output/window/display-gamma.h"
#include "app/screens/frontend/pictures/presentation-screens.h"
#include "app/screens/settings/menu-host.h"
#include "checks/aspects/native-aspects.h"
#include "checks/engine-settings/settings-check.h"
#include "checks/engine-settings/settings-driver.h"

namespace zq::app {
namespace {

using settings::Page;

// Each pixel of the reference is looked for in the middle of its place on the window; not around the pointer.
u64 letterbox_differences(const Surface& window, const Surface& reference, SDL_FRect rect, i32 window_width) {
  // Measured on the 640x480 canvas, whatever the reference's size. On a reference 1280 wide with
  // the pointer at 320, near() scales 280 and 360 by 2 and so holds for columns 560 to 719.
  constexpr f64 around_pointer = 40;
  // The rectangle is given in window pixels. A capture of another width begins at the picture's
  // own corner, so the offsets go while rect.w and rect.h still set the scale.
  if (static_cast<i32>(window.width) != window_width) rect.x = rect.y = 0;  // the picture has no border
  // Adding a half takes the pixel's middle. With 640 columns over a length of 1440 that starts at
  // 240, column 0 is looked for at 0.5 * 2.25 + 240 = 241.125, so in column 241, and column 639 in
  // 1678.
  const auto sample = [](u32 at, f32 start, f32 length, u32 own) {
    return static_cast<std::size_t>((static_cast<f32>(at) + 0.5f) * length / static_cast<f32>(own) + start);
  };
  const auto near = [](u32 at, u32 own, f64 frame, i32 pointer) {
    return at >= std::floor((pointer - around_pointer) * own / frame) &&
           at < std::ceil((pointer + around_pointer) * own / frame);
  };
  u64 count = 0;
  for (u32 y = 0; y < reference.height; ++y) {
    for (u32 x = 0; x < reference.width; ++x) {
      // Both tests must hold, so a square around the pointer is left out and not the whole rows
      // and columns through it.
      if (near(x, reference.width, 640, pointer_rest.x) && near(y, reference.height, 480, pointer_rest.y)) continue;
      const std::size_t column = sample(x, rect.x, rect.w, reference.width),
                        row = sample(y, rect.y, rect.h, reference.height);
      const u8* pixel = &reference.pixels[(std::size_t{y} * reference.width + x) * 3];
      // A place outside the window counts as a difference. The bounds come first so that the pixel
      // is not read when they fail.
      count += column >= window.width || row >= window.height ||
               !std::equal(pixel, pixel + 3, &window.pixels[(row * window.width + column) * 3]);
    }
  }
  return count;
}

// Checks one window size. Members are initialised in the order they are declared, and several read
// earlier ones: runtime_ needs driver_, label_ needs size_, and where_ and menu_ need driver_, so
// the order must stay.
class WindowCheck {
 public:
  WindowCheck(SettingsDriver& driver, MapSize size) : driver_(driver), size_(size) {}
  void run();

 private:
  void require_filled_window();
  void compare(const std::string& what, const std::string& picture);
  void keep(const std::string& picture);
  void scroll_graphics();
  void open_developer_rows();

  SettingsDriver& driver_;
  Runtime& runtime_ = driver_.runtime;
  const MapSize size_;
  const std::string label_ = joined(size_.width, 'x', size_.height);
  const base::ScopedValue<std::string> where_{driver_.where, " on the " + label_ + " window"};
  const StillMenu menu_{driver_};
  // Filled by require_filled_window(), which has to come before the first compare().
  SDL_FRect rect_{};
};

// Holds the window's real pixel size against the wanted one and keeps the picture's rectangle for
// the comparisons. What that rectangle must be depends on which main menu is shown.
void WindowCheck::require_filled_window() {
  int width = 0, height = 0;
  SDL_GetWindowSizeInPixels(runtime_.sdl.window, &width, &height);
  if (width != size_.width || height != size_.height) driver_.fail("the window is not " + label_);
  driver_.require(SDL_GetRenderLogicalPresentationRect(runtime_.sdl.renderer, &rect_),
                  "the main menu has no presentation rectangle");
  // The native menu stretches a 640x480 input canvas over the whole output, so its rectangle has
  // to start at 0,0 and be as large as the window.
  if (native_frontend_shown(runtime_)) {
    int own_width = 0, own_height = 0;
    SDL_RendererLogicalPresentation mode{};
    driver_.require(SDL_GetRenderLogicalPresentation(runtime_.sdl.renderer, &own_width, &own_height, &mode) &&
                        own_width == 640 && own_height == 480 && mode == SDL_LOGICAL_PRESENTATION_STRETCH,
                    "the native main menu does not map its logical input canvas across the window");
    driver_.require(!rect_.x && !rect_.y && rect_.w == static_cast<f32>(width) && rect_.h == static_cast<f32>(height),
                    "the native main menu does not fill the window's output");
  } else {
    // This menu may have a border, so the rectangle needs a least size and its offsets are free.
    driver_.require(rect_.w >= 640 && rect_.h >= 480, "the source main menu is not letterboxed at 640x480 or more");
  }
}

// Builds the expected picture, brings it to the window's colours and looks for each of its pixels
// in a capture of the window. The pointer is rested first because the comparison leaves out the
// surroundings of that one place.
void WindowCheck::compare(const std::string& what, const std::string& picture) {
  driver_.rest_pointer();
  Surface reference = menu_.frame();
  if (native_frontend_shown(runtime_)) {
    reference = *composed_frontend_picture(runtime_);
    // With equal sizes and a rectangle that fills the window, each reference pixel is sampled at
    // its own column and row, so nothing is scaled.
    if (static_cast<i32>(reference.width) != size_.width || static_cast<i32>(reference.height) != size_.height)
      driver_.fail("the native main menu's reference does not match the output size");
  }
  // The capture is compared as the window shows it, so the reference needs the same gamma; without
  // this step a gamma that changes colours would count as differences.
  apply_gamma_rgb(runtime_, reference.pixels.data(), reference.pixels.size() / 3, 3);
  const Surface window = menu_.presented();
  if (native_frontend_shown(runtime_) && !same_shape(window, reference))
    driver_.fail("the window does not show the complete native main menu frame");
  driver_.require_same(letterbox_differences(window, reference, rect_, size_.width),
                       "the window does not show " + what);
  keep(picture);
}

// Does nothing unless a snapshot path is set. The pictures are taken with the pointer in the
// canvas's last pixel, out of the way of the controls, and it is then put back to rest. For "menu"
// on a 640x480 window the name ends in menu-640x480.
void WindowCheck::keep(const std::string& picture) {
  if (runtime_.options.snapshot.empty()) return;
  send_check_pointer(runtime_, SDL_EVENT_MOUSE_MOTION, {639, 479});
  write_ppm(step_snapshot(runtime_.options.snapshot, picture + '-' + label_), menu_.presented());
  capture_native_ui_aspects(runtime_, "runtime_engine_settings_dialog_check-checkpoint-3");
  driver_.rest_pointer();
}

void WindowCheck::scroll_graphics() {
  driver_.tap({SDLK_END});
  // A page that cannot scroll would also have its position equal to its limit, at 0, so the
  // position must be above 0 too.
  driver_.require(driver_.scroll() > 0 && driver_.scroll() == driver_.scroll_limit(),
                  "End did not scroll Graphics to its end");
  compare("Graphics at its end", "menu-dialog-graphics-end");
  driver_.tap({SDLK_HOME});
}

// Opens an area and a rule hack in it, switches both Developer Mode and the hack on, and compares
// after the steps that change the page. The rows are closed at the end, but the two switches stay
// on.
void WindowCheck::open_developer_rows() {
  const std::string area = "AI", hack = "Attack Wave Size";
  // The part is looked up anew for each click, since opening a row can move those below it. A
  // missing part is reported before it would be clicked.
  const auto click = [this](const std::optional<SettingsDriver::Part>& part, const std::string& what) {
    driver_.require(part.has_value(), "Developer Mode shows no " + what);
    driver_.click_part(part, what);
  };
  const auto click_label = [&](const std::string& text) { click(driver_.last_labelled(text), text); };
  click_label(area);
  compare("Developer Mode with an area open", "menu-dialog-developer-area");
  click(driver_.find(driver_.row(settings::Setting::developer_mode), "ON"), "Enable Developer Mode's On");
  compare("Developer Mode on", "menu-dialog-developer-on");
  click_label(hack);
  click(driver_.hack_switch(hack, "ON"), "rule hack's switch");
  compare("Developer Mode with a rule hack open and on", "menu-dialog-developer-hack");
  // A second click on a label closes its row. The hack goes first, while the area that shows it is
  // still open.
  click_label(hack);
  click_label(area);
}

// The order matters: the rectangle is measured before anything is compared, the button is compared
// before it opens the dialog, and Escape closes the dialog again before the next size.
void WindowCheck::run() {
  require_filled_window();
  const auto button = settings_menu_button(runtime_);  // empty when it isn't shown
  driver_.require(button.x == 596 && button.y == 436, "the ZQ button is not in the picture's bottom-right corner");
  compare("the main menu with its ZQ button", "menu");
  // The middle of the button, in the coordinates of the 640x480 canvas.
  click_check_point(runtime_, {button.x + button.width / 2, button.y + button.height / 2});
  driver_.require(driver_.is_open(), "a click on the ZQ button did not open the dialog");
  for (const auto& [page, name] : pages_everywhere) {
    driver_.require(driver_.find(page_control(page)).has_value(), "the dialog has no entry for a section");
    driver_.open_page(page);
    compare(joined("the dialog's ", name), joined("menu-dialog-", name));
    if (page == Page::graphics) scroll_graphics();
    // The developer rows are gone through on windows 640 wide; other widths compare the page as it
    // opens.
    if (page == Page::developer && size_.width == 640) open_developer_rows();
  }
  driver_.tap({SDLK_ESCAPE});
  driver_.require(!driver_.is_open(), "Escape did not close the dialog");
  driver_.tell(joined("the ZQ button and the dialog's sections as the ", label_, " window shows them, the picture at ",
                      rect_.x, ',', rect_.y, ' ', rect_.w, 'x', rect_.h));
}

}  // namespace

void settings_check::window_sizes(SettingsDriver& driver) {
  driver.tell("the main menu as the window shows it");
  for (const MapSize size : checked_window_sizes) {
    // The resize comes before the check is constructed, which already sets up its StillMenu. The
    // check is a temporary, so it ends with its statement, before the next size.
    driver.resize_window(size);
    WindowCheck{driver, size}.run();
  }
  // Leaves a known window size and a freshly loaded main menu to what runs next, whichever size
  // came last.
  driver.resize_window({1920, 1080});
  load(driver.runtime, Screen::main_menu);
}

}  // namespace zq::app
