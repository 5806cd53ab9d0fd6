// Displays, windows, keyboard, mouse, message boxes.
#include <SDL2/SDL_config.h>

#include <algorithm>
#include <map>
#include <mutex>
#include <optional>
#include <utility>
#include <vector>

#include "layer.h"
// After the layer, which has to see SDL 2 first.
#include <SDL3/SDL_vulkan.h>

namespace sdl2x11 {
// The head of SDL 2's window information, as far as the X11 window's number.
struct WindowInformation {
  // Must be filled in before the call: SDL 2 looks at it to see which layout the caller knows. The
  // order of the fields has to stay that of SDL 2's own record.
  sdl2::SDL_version version;
  int subsystem;
  void* display;
  unsigned long window;
  // Room for what SDL 2 writes after the window's number, so that it stays inside this record.
  unsigned char rest[128];
};
}  // namespace sdl2x11
// Declared by hand with the record above, since SDL.h does not bring in this call. C linkage makes
// it SDL 2's own function; 0 means failure.
extern "C" int SDL_GetWindowWMInfo(sdl2::SDL_Window* window, sdl2x11::WindowInformation* information);

namespace {

constexpr SDL_WindowFlags shared_flags = 0x67FB;  // bits that mean the same in both versions
// The subsystem number that x11_window expects in SDL 2's answer.
constexpr int x11 = 2;

// What SDL 2 does not keep for a window.
struct Extra {
  int windowed_w = 0, windowed_h = 0;  // the size to come back to from full screen
  // Remembered only to be read back.
  float least_aspect = 0, most_aspect = 0;
  // has_mode tells whether mode counts; without it full screen means the desktop's size.
  bool has_mode = false, grabs_mouse = false;
  bool opened_full = false;  // and had no place of its own yet
  SDL_DisplayMode mode{};
  // Made by SDL_GetWindowProperties at the first request and destroyed with the window.
  SDL_PropertiesID properties = 0;
};
// One record for each window. Asking with [] makes an empty one where there is none, so setters
// need no check. The map is never freed and can be used until the program ends.
std::map<SDL_Window*, Extra>& extras() {
  static auto* all = new std::map<SDL_Window*, Extra>;
  return *all;
}

// A window is SDL 2's own object under our type, so both directions are only a cast and nothing
// has to be freed.
sdl2::SDL_Window* old(SDL_Window* window) { return reinterpret_cast<sdl2::SDL_Window*>(window); }
SDL_Window* ours(sdl2::SDL_Window* window) { return reinterpret_cast<SDL_Window*>(window); }
// Our display numbers start at 1 and SDL 2's at 0. The invalid display 0 becomes -1, which SDL 2
// refuses.
int index_of(SDL_DisplayID display) { return int(display) - 1; }

SDL_DisplayMode convert(SDL_DisplayID display, const sdl2::SDL_DisplayMode& from) {
  SDL_DisplayMode mode{};
  mode.displayID = display;
  mode.format = SDL_PixelFormat(from.format);
  mode.w = from.w;
  mode.h = from.h;
  mode.pixel_density = 1.0f;
  mode.refresh_rate = float(from.refresh_rate);
  mode.refresh_rate_numerator = from.refresh_rate;
  // SDL 2 has whole hertz, so 60 becomes 60/1. An unknown rate of 0 becomes 0/0 rather than a real
  // fraction.
  mode.refresh_rate_denominator = from.refresh_rate ? 1 : 0;
  return mode;
}

// On the dummy driver's screen no other program can have the keyboard or the mouse.
bool without_rivals() {
  // Null as long as no video driver is running; that counts as no.
  const char* driver = sdl2::SDL_GetCurrentVideoDriver();
  return driver && !std::strcmp(driver, "dummy");
}

// Gives the native window on X11 and nothing with other drivers, so callers can leave out their
// X11 part with a plain if.
std::optional<sdl2x11::WindowInformation> x11_window(SDL_Window* window) {
  const char* driver = sdl2::SDL_GetCurrentVideoDriver();
  if (!driver || std::strcmp(driver, "x11") != 0) return {};
  sdl2x11::WindowInformation information{};
  // Without a version SDL 2 would not fill in the rest.
  information.version = {SDL_MAJOR_VERSION, SDL_MINOR_VERSION, SDL_PATCHLEVEL};
  if (!SDL_GetWindowWMInfo(old(window), &information) || information.subsystem != x11) return {};
  return information;
}

// The caller gets a pointer, so each display's answer has a place of its own.
const SDL_DisplayMode* keep(int kind, SDL_DisplayID display, const sdl2::SDL_DisplayMode& mode) {
  // A map does not move its entries, so pointers given out stay valid. A later question of the
  // same kind for the same display overwrites the entry. Kind 0 is the desktop's mode and 1 the
  // current one, so they don't overwrite each other.
  static std::map<std::pair<int, SDL_DisplayID>, SDL_DisplayMode> modes;
  return &(modes[{kind, display}] = convert(display, mode));
}

}  // namespace

namespace layer {

// Unlike without_rivals this also includes the offscreen driver. Before video is started the
// answer is false.
bool windowless() {
  const char* driver = sdl2::SDL_GetCurrentVideoDriver();
  return driver && (!std::strcmp(driver, "dummy") || !std::strcmp(driver, "offscreen"));
}

void forget_windows() { extras().clear(); }

}  // namespace layer

int SDL_GetNumVideoDrivers() { return sdl2::SDL_GetNumVideoDrivers(); }
const char* SDL_GetVideoDriver(int index) { return sdl2::SDL_GetVideoDriver(index); }
const char* SDL_GetCurrentVideoDriver() { return sdl2::SDL_GetCurrentVideoDriver(); }

SDL_DisplayID* SDL_GetDisplays(int* count) {
  // SDL 2 reports an error as a negative number, which becomes an empty list.
  const int n = std::max(0, sdl2::SDL_GetNumVideoDisplays());
  if (count) *count = n;
  // One entry more than needed, and all zero, so the list ends with 0: two displays give 1, 2, 0.
  // The caller frees it.
  auto* list = static_cast<SDL_DisplayID*>(sdl2::SDL_calloc(std::size_t(n) + 1, sizeof(SDL_DisplayID)));
  for (int i = 0; list && i < n; ++i) list[i] = SDL_DisplayID(i + 1);
  return list;
}
// Index 0 is taken as the main display, which is our number 1; without displays the answer is the
// invalid 0.
SDL_DisplayID SDL_GetPrimaryDisplay() { return sdl2::SDL_GetNumVideoDisplays() > 0 ? 1 : 0; }
const char* SDL_GetDisplayName(SDL_DisplayID display) { return sdl2::SDL_GetDisplayName(index_of(display)); }
bool SDL_GetDisplayBounds(SDL_DisplayID display, SDL_Rect* bounds) {
  return layer::ok(sdl2::SDL_GetDisplayBounds(index_of(display), reinterpret_cast<sdl2::SDL_Rect*>(bounds)));
}
bool SDL_GetDisplayUsableBounds(SDL_DisplayID display, SDL_Rect* bounds) {
  return layer::ok(sdl2::SDL_GetDisplayUsableBounds(index_of(display), reinterpret_cast<sdl2::SDL_Rect*>(bounds)));
}
float SDL_GetDisplayContentScale(SDL_DisplayID display) {
  // A display that exists has scale 1, and an unknown number gives 0 as the sign of failure.
  return index_of(display) >= 0 && index_of(display) < sdl2::SDL_GetNumVideoDisplays() ? 1.0f : 0.0f;
}
const SDL_DisplayMode* SDL_GetDesktopDisplayMode(SDL_DisplayID display) {
  sdl2::SDL_DisplayMode mode;
  // The pointer belongs to keep's table, so the caller must not free it.
  return sdl2::SDL_GetDesktopDisplayMode(index_of(display), &mode) == 0 ? keep(0, display, mode) : nullptr;
}
const SDL_DisplayMode* SDL_GetCurrentDisplayMode(SDL_DisplayID display) {
  sdl2::SDL_DisplayMode mode;
  return sdl2::SDL_GetCurrentDisplayMode(index_of(display), &mode) == 0 ? keep(1, display, mode) : nullptr;
}
SDL_DisplayMode** SDL_GetFullscreenDisplayModes(SDL_DisplayID display, int* count) {
  const int n = std::max(0, sdl2::SDL_GetNumDisplayModes(index_of(display)));
  if (count) *count = 0;
  // One block holds n + 1 pointers and, behind them, the n records they point to. The caller can
  // therefore free everything with one call.
  auto** list = static_cast<SDL_DisplayMode**>(
      sdl2::SDL_malloc(std::size_t(n + 1) * sizeof(SDL_DisplayMode*) + std::size_t(n) * sizeof(SDL_DisplayMode)));
  if (!list) return nullptr;
  auto* records = reinterpret_cast<SDL_DisplayMode*>(list + n + 1);
  int found = 0;
  for (int i = 0; i < n; ++i) {
    sdl2::SDL_DisplayMode mode;
    // Modes that can't be read are skipped without a gap: if one of three fails, two entries
    // follow each other and the null comes third.
    if (sdl2::SDL_GetDisplayMode(index_of(display), i, &mode) != 0) continue;
    records[found] = convert(display, mode);
    list[found] = &records[found];
    ++found;
  }
  // found is at most n, so there is always room for the closing null.
  list[found] = nullptr;
  if (count) *count = found;
  return list;
}
bool SDL_GetClosestFullscreenDisplayMode(SDL_DisplayID display, int w, int h, float refresh_rate, bool,
                                         SDL_DisplayMode* closest) {
  sdl2::SDL_DisplayMode wanted{}, found{};
  wanted.w = w;
  wanted.h = h;
  // SDL 2 compares whole hertz, so 59.94 asks for 59. The unnamed flag has no influence on the
  // choice.
  wanted.refresh_rate = int(refresh_rate);
  // On failure the caller's record is left untouched.
  if (!sdl2::SDL_GetClosestDisplayMode(index_of(display), &wanted, &found))
    return layer::failed("Couldn't find any matching video modes");
  *closest = convert(display, found);
  return true;
}

// ---- Windows

SDL_Window* SDL_CreateWindow(const char* title, int w, int h, SDL_WindowFlags flags) {
  // The full screen bit is taken out and replaced below, because here it means the desktop's size
  // and not a change of the display's mode.
  Uint32 bits = Uint32(flags & shared_flags & ~SDL_WINDOW_FULLSCREEN);
  if (flags & SDL_WINDOW_FULLSCREEN) bits |= sdl2::SDL_WINDOW_FULLSCREEN_DESKTOP;
  // Without a window manager nobody enlarges it later, though SDL 2 believes so.
  sdl2::SDL_DisplayMode screen{};
  // The wanted size holds unless the window opens in full screen; then the desktop's size replaces
  // it.
  screen.w = w;
  screen.h = h;
  if (flags & SDL_WINDOW_FULLSCREEN) sdl2::SDL_GetDesktopDisplayMode(0, &screen);
  SDL_Window* window = ours(sdl2::SDL_CreateWindow(title, int(SDL_WINDOWPOS_UNDEFINED), int(SDL_WINDOWPOS_UNDEFINED),
                                                   screen.w, screen.h, bits));
  if (window)
    extras()[window] = {.windowed_w = w, .windowed_h = h, .opened_full = (flags & SDL_WINDOW_FULLSCREEN) != 0};
  return window;
}
void SDL_DestroyWindow(SDL_Window* window) {
  if (!window) return;
  // Uses find, because [] would make a record just to remove it.
  const auto extra = extras().find(window);
  if (extra != extras().end()) {
    if (extra->second.properties) SDL_DestroyProperties(extra->second.properties);
    extras().erase(extra);
  }
  // The renderer has to go before its window, which it still uses while it is taken down.
  if (SDL_Renderer* renderer = SDL_GetRenderer(window)) SDL_DestroyRenderer(renderer);
  sdl2::SDL_DestroyWindow(old(window));
}
SDL_WindowID SDL_GetWindowID(SDL_Window* window) { return sdl2::SDL_GetWindowID(old(window)); }
SDL_Window* SDL_GetWindowFromID(SDL_WindowID id) { return ours(sdl2::SDL_GetWindowFromID(id)); }

SDL_PropertiesID SDL_GetWindowProperties(SDL_Window* window) {
  // The reference stays valid during the calls below, because a map doesn't move its entries.
  Extra& extra = extras()[window];
  if (!extra.properties) extra.properties = SDL_CreateProperties();
  // The native window changes when a renderer is made, so its number is asked for each time.
  if (const auto native = x11_window(window))
    SDL_SetNumberProperty(extra.properties, SDL_PROP_WINDOW_X11_WINDOW_NUMBER, Sint64(native->window));
  return extra.properties;
}

SDL_WindowFlags SDL_GetWindowFlags(SDL_Window* window) {
  // SDL 2's other bits are dropped, since they could be read as different flags of ours.
  const SDL_WindowFlags flags = sdl2::SDL_GetWindowFlags(old(window)) & shared_flags;
  // A visible window there always reports the keyboard focus, even if SDL 2 has not set it.
  return without_rivals() && (flags & SDL_WINDOW_HIDDEN) == 0 ? flags | SDL_WINDOW_INPUT_FOCUS : flags;
}
SDL_DisplayID SDL_GetDisplayForWindow(SDL_Window* window) {
  // SDL 2's error -1 becomes 0, our sign for no display.
  return SDL_DisplayID(sdl2::SDL_GetWindowDisplayIndex(old(window)) + 1);
}
float SDL_GetWindowDisplayScale(SDL_Window* window) { return SDL_GetWindowPixelDensity(window); }
float SDL_GetWindowPixelDensity(SDL_Window* window) {
  int w = 0, h = 0, pixels_w = 0, pixels_h = 0;
  SDL_GetWindowSize(window, &w, &h);
  SDL_GetWindowSizeInPixels(window, &pixels_w, &pixels_h);
  // Only the widths are compared: 1600 pixels on 800 units are 2. Without a width, as with an
  // invalid window, the answer is 1, so that callers can divide by it.
  return w > 0 ? float(pixels_w) / float(w) : 1.0f;
}
SDL_PixelFormat SDL_GetWindowPixelFormat(SDL_Window* window) {
  return SDL_PixelFormat(sdl2::SDL_GetWindowPixelFormat(old(window)));
}
bool SDL_SetWindowTitle(SDL_Window* window, const char* title) {
  sdl2::SDL_SetWindowTitle(old(window), title);
  return true;
}
const char* SDL_GetWindowTitle(SDL_Window* window) { return sdl2::SDL_GetWindowTitle(old(window)); }
bool SDL_SetWindowIcon(SDL_Window* window, SDL_Surface* icon) {
  if (!icon) return layer::failed("Parameter 'icon' is invalid");
  // The picture only borrows the icon's pixels, so freeing it below leaves them to the icon. SDL 2
  // makes its own copy when the icon is set.
  auto* picture = sdl2::SDL_CreateRGBSurfaceWithFormatFrom(
      icon->pixels, icon->w, icon->h, SDL_BYTESPERPIXEL(icon->format) * 8, icon->pitch, icon->format);
  if (!picture) return false;
  sdl2::SDL_SetWindowIcon(old(window), picture);
  sdl2::SDL_FreeSurface(picture);
  return true;
}
bool SDL_SetWindowPosition(SDL_Window* window, int x, int y) {
  sdl2::SDL_SetWindowPosition(old(window), x, y);
  return true;
}
bool SDL_GetWindowPosition(SDL_Window* window, int* x, int* y) {
  sdl2::SDL_GetWindowPosition(old(window), x, y);
  return true;
}
bool SDL_SetWindowSize(SDL_Window* window, int w, int h) {
  Extra& extra = extras()[window];
  // Remembered even in full screen, so that leaving it gives the window this size.
  extra.windowed_w = w;
  extra.windowed_h = h;
  sdl2::SDL_SetWindowSize(old(window), w, h);
  return true;
}
bool SDL_GetWindowSize(SDL_Window* window, int* w, int* h) {
  // Checked here, and the numbers are then left alone; callers that start them at 0 can tell by
  // that.
  if (!window) return layer::failed("Invalid window");
  sdl2::SDL_GetWindowSize(old(window), w, h);
  return true;
}
bool SDL_GetWindowSizeInPixels(SDL_Window* window, int* w, int* h) {
  if (!window) return layer::failed("Invalid window");
  sdl2::SDL_GetWindowSizeInPixels(old(window), w, h);
  return true;
}
bool SDL_GetWindowSafeArea(SDL_Window* window, SDL_Rect* area) {
  *area = {};
  // The whole window counts as free, from 0, 0.
  return SDL_GetWindowSize(window, &area->w, &area->h);
}
bool SDL_SetWindowAspectRatio(SDL_Window* window, float least, float most) {
  extras()[window].least_aspect = least;
  extras()[window].most_aspect = most;
  return true;
}
bool SDL_GetWindowAspectRatio(SDL_Window* window, float* least, float* most) {
  if (least) *least = extras()[window].least_aspect;
  if (most) *most = extras()[window].most_aspect;
  return true;
}
bool SDL_GetWindowBordersSize(SDL_Window* window, int* top, int* left, int* bottom, int* right) {
  return layer::ok(sdl2::SDL_GetWindowBordersSize(old(window), top, left, bottom, right));
}
// SDL 2 takes no 0, which means "no limit"; these are as good, and are read back as 0.
constexpr int no_minimum = 1, no_maximum = 16384;
bool SDL_SetWindowMinimumSize(SDL_Window* window, int w, int h) {
  // A limit of 0 or less becomes 1, which the getter turns back into 0.
  w = std::max(w, no_minimum), h = std::max(h, no_minimum);
  sdl2::SDL_SetWindowMinimumSize(old(window), w, h);
  // On X11 the native window is told directly as well, with the limits already raised to at least
  // 1.
  if (const auto native = x11_window(window)) layer::tell_least_size(native->display, native->window, w, h);
  return true;
}
bool SDL_GetWindowMinimumSize(SDL_Window* window, int* w, int* h) {
  sdl2::SDL_GetWindowMinimumSize(old(window), w, h);
  for (int* limit : {w, h})
    if (limit && *limit == no_minimum) *limit = 0;
  return true;
}
bool SDL_SetWindowMaximumSize(SDL_Window* window, int w, int h) {
  // Each side is treated alone: 800 by 0 is passed on as 800 by 16384 and read back as 800 by 0.
  sdl2::SDL_SetWindowMaximumSize(old(window), w > 0 ? w : no_maximum, h > 0 ? h : no_maximum);
  return true;
}
bool SDL_GetWindowMaximumSize(SDL_Window* window, int* w, int* h) {
  sdl2::SDL_GetWindowMaximumSize(old(window), w, h);
  for (int* limit : {w, h})
    if (limit && *limit == no_maximum) *limit = 0;
  return true;
}
bool SDL_SetWindowBordered(SDL_Window* window, bool bordered) {
  sdl2::SDL_SetWindowBordered(old(window), bordered ? sdl2::SDL_TRUE : sdl2::SDL_FALSE);
  return true;
}
bool SDL_SetWindowResizable(SDL_Window* window, bool resizable) {
  sdl2::SDL_SetWindowResizable(old(window), resizable ? sdl2::SDL_TRUE : sdl2::SDL_FALSE);
  return true;
}
// Builds a function of the same name on both sides. SDL 2's calls return nothing, so the answer is
// always true.
#define ZQ_WINDOW_CALL(name)      \
  bool name(SDL_Window* window) { \
    sdl2::name(old(window));      \
    return true;                  \
  }
ZQ_WINDOW_CALL(SDL_ShowWindow)
ZQ_WINDOW_CALL(SDL_HideWindow)
ZQ_WINDOW_CALL(SDL_RaiseWindow)
ZQ_WINDOW_CALL(SDL_MaximizeWindow)
ZQ_WINDOW_CALL(SDL_MinimizeWindow)
ZQ_WINDOW_CALL(SDL_RestoreWindow)
#undef ZQ_WINDOW_CALL

bool SDL_SetWindowFullscreen(SDL_Window* window, bool fullscreen) {
  Extra& extra = extras()[window];
  // Asked before anything changes, since the size, the place and the event below depend on it.
  const bool was = (SDL_GetWindowFlags(window) & SDL_WINDOW_FULLSCREEN) != 0;
  // Only on the way in. If it was already full, this would store the screen's size as the one to
  // come back to.
  if (fullscreen && !was) SDL_GetWindowSize(window, &extra.windowed_w, &extra.windowed_h);
  if (fullscreen && extra.has_mode) {
    sdl2::SDL_DisplayMode mode{};
    mode.format = extra.mode.format;
    mode.w = extra.mode.w;
    mode.h = extra.mode.h;
    mode.refresh_rate = int(extra.mode.refresh_rate);
    // Has to be set before the switch, because SDL 2 takes the mode from the window when it enters
    // real full screen.
    sdl2::SDL_SetWindowDisplayMode(old(window), &mode);
  }
  // Three cases: 0 leaves full screen, a chosen mode changes the display's mode, and without one
  // the window takes the desktop's size.
  const Uint32 kind = !fullscreen      ? 0u
                      : extra.has_mode ? Uint32(sdl2::SDL_WINDOW_FULLSCREEN)
                                       : Uint32(sdl2::SDL_WINDOW_FULLSCREEN_DESKTOP);
  // After a failure neither size nor place is changed and no event is sent.
  if (sdl2::SDL_SetWindowFullscreen(old(window), kind) != 0) return false;
  if (!fullscreen && was && extra.windowed_w > 0)  // some drivers keep the screen's size
    sdl2::SDL_SetWindowSize(old(window), extra.windowed_w, extra.windowed_h);
  // exchange clears the mark, so the window is centred only the first time. Later it has a place
  // of its own, which stays.
  if (!fullscreen && std::exchange(extra.opened_full, false))
    sdl2::SDL_SetWindowPosition(old(window), SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED);
  // Asking again for the state it is already in sends nothing.
  if (fullscreen != was)
    layer::push_window_event(fullscreen ? SDL_EVENT_WINDOW_ENTER_FULLSCREEN : SDL_EVENT_WINDOW_LEAVE_FULLSCREEN,
                             SDL_GetWindowID(window));
  return true;
}
bool SDL_SetWindowFullscreenMode(SDL_Window* window, const SDL_DisplayMode* mode) {
  Extra& extra = extras()[window];
  // Only stored here; it takes effect with the next SDL_SetWindowFullscreen that turns full screen
  // on. Null goes back to the desktop's size.
  extra.has_mode = mode != nullptr;
  if (mode) extra.mode = *mode;
  return true;
}
const SDL_DisplayMode* SDL_GetWindowFullscreenMode(SDL_Window* window) {
  const Extra& extra = extras()[window];
  // Points into the window's record, so it lasts only as long as the window, and its contents
  // change with the next mode set.
  return extra.has_mode ? &extra.mode : nullptr;
}
bool SDL_SyncWindow(SDL_Window*) {
  // Gives the window system about 4 milliseconds in four steps and takes in events between them.
  // It does not check whether the window has settled, and returns true in any case.
  for (int i = 0; i < 4; ++i) {
    SDL_PumpEvents();
    SDL_DelayNS(1'000'000);
  }
  SDL_PumpEvents();
  return true;
}
// The pointer is only kept inside. SDL 2 would take it from the whole desktop, which then couldn't switch windows.
bool SDL_SetWindowMouseGrab(SDL_Window* window, bool grabbed) {
  extras()[window].grabs_mouse = grabbed;
  // The area is relative to the window, so its corner is 0, 0. Its size is the one at the time of
  // the call.
  sdl2::SDL_Rect inside{};
  sdl2::SDL_GetWindowSize(old(window), &inside.w, &inside.h);
  // A null area lets the pointer go again.
  return layer::ok(sdl2::SDL_SetWindowMouseRect(old(window), grabbed ? &inside : nullptr));
}
bool SDL_GetWindowMouseGrab(SDL_Window* window) { return extras()[window].grabs_mouse; }
bool SDL_SetWindowKeyboardGrab(SDL_Window* window, bool grabbed) {
  sdl2::SDL_SetWindowKeyboardGrab(old(window), grabbed ? sdl2::SDL_TRUE : sdl2::SDL_FALSE);
  return true;
}
SDL_Window* SDL_GetGrabbedWindow() {
  const auto grabs = std::ranges::find_if(extras(), [](const auto& window) { return window.second.grabs_mouse; });
  // Found by our own mark, since SDL 2 is never told of a grab. If several windows have it, the
  // first in the map is given.
  return grabs == extras().end() ? nullptr : grabs->first;
}

// ---- Message boxes, file dialogs, clipboard

bool SDL_ShowMessageBox(const SDL_MessageBoxData* data, int* button) {
  // With these drivers nobody could see the box or press a button.
  if (layer::windowless()) return layer::failed("there is no screen for a message box");
  // SDL 2 has its own record for a button, so they are copied over. The vector must live until the
  // box is closed, because the box points into it.
  std::vector<sdl2::SDL_MessageBoxButtonData> buttons;
  for (int i = 0; i < data->numbuttons; ++i)
    buttons.push_back({data->buttons[i].flags, data->buttons[i].buttonID, data->buttons[i].text});
  // The closing null is the colour scheme, which leaves the colours to SDL 2.
  const sdl2::SDL_MessageBoxData box{data->flags,         old(data->window), data->title, data->message,
                                     int(buttons.size()), buttons.data(),    nullptr};
  return layer::ok(sdl2::SDL_ShowMessageBox(&box, button));
}
bool SDL_ShowSimpleMessageBox(SDL_MessageBoxFlags flags, const char* title, const char* message, SDL_Window* window) {
  if (layer::windowless()) return layer::failed("there is no screen for a message box");
  return layer::ok(sdl2::SDL_ShowSimpleMessageBox(flags, title, message, old(window)));
}
void SDL_ShowFileDialogWithProperties(SDL_FileDialogType, SDL_DialogFileCallback done, void* user, SDL_PropertiesID) {
  layer::failed("no file dialog is available");
  // The callback runs at once, before this function returns. The null list tells it of an error,
  // and -1 that no filter was chosen.
  done(user, nullptr, -1);
}
bool SDL_SetClipboardText(const char* text) { return layer::ok(sdl2::SDL_SetClipboardText(text)); }
char* SDL_GetClipboardText() { return sdl2::SDL_GetClipboardText(); }
bool SDL_HasClipboardText() { return sdl2::SDL_HasClipboardText(); }

// ---- Keyboard

const char* SDL_GetKeyName(SDL_Keycode key) { return sdl2::SDL_GetKeyName(sdl2::SDL_Keycode(key)); }
SDL_Keycode SDL_GetKeyFromName(const char* name) { return SDL_Keycode(sdl2::SDL_GetKeyFromName(name)); }
const char* SDL_GetScancodeName(SDL_Scancode code) { return sdl2::SDL_GetScancodeName(sdl2::SDL_Scancode(code)); }
SDL_Scancode SDL_GetScancodeFromName(const char* name) { return SDL_Scancode(sdl2::SDL_GetScancodeFromName(name)); }
SDL_Keycode SDL_GetKeyFromScancode(SDL_Scancode code, SDL_Keymod modifiers, bool key_event) {
  // SDL 2 gives the key without modifiers, so shift and caps lock are worked out below.
  const auto key = layer::latin_key(code, SDL_Keycode(sdl2::SDL_GetKeyFromScancode(sdl2::SDL_Scancode(code))));
  // For key events the key is wanted as it is, without shift.
  if (key_event) return key;
  const bool shift = modifiers & SDL_KMOD_SHIFT, capitals = modifiers & SDL_KMOD_CAPS;
  // Shift and caps lock cancel each other out. With one of them a, 97, becomes 97 - 32 = 65, which
  // is A; with both it stays a.
  if (key >= SDLK_A && key <= SDLK_Z) return shift != capitals ? key - 32 : key;
  // Caps lock alone changes only letters.
  if (!shift) return key;
  // The two rows belong together place by place, as on an American keyboard: 2 and @ both have
  // index 2. They must keep the same length.
  static const char plain[] = "`1234567890-=[]\\;',./", shifted[] = "~!@#$%^&*()_+{}|:\"<>?";
  // Key 0 is left out because strchr would find the closing zero of the row. Keys from 128 on are
  // not in it.
  const char* at = key > 0 && key < 128 ? std::strchr(plain, int(key)) : nullptr;
  return at ? SDL_Keycode(shifted[at - plain]) : key;
}
SDL_Scancode SDL_GetScancodeFromKey(SDL_Keycode key, SDL_Keymod* modifiers) {
  // No modifiers are worked out, so the caller always gets none.
  if (modifiers) *modifiers = SDL_KMOD_NONE;
  return SDL_Scancode(sdl2::SDL_GetScancodeFromKey(sdl2::SDL_Keycode(key)));
}
const bool* SDL_GetKeyboardState(int* count) {
  // SDL 2's array has one byte for each key, 0 or 1, and is read as bool without a copy. That
  // works only while bool is one byte too.
  static_assert(sizeof(bool) == 1);
  return reinterpret_cast<const bool*>(sdl2::SDL_GetKeyboardState(count));
}
void SDL_ResetKeyboard() { sdl2::SDL_ResetKeyboard(); }
SDL_Keymod SDL_GetModState() { return SDL_Keymod(sdl2::SDL_GetModState()); }
void SDL_SetModState(SDL_Keymod modifiers) { sdl2::SDL_SetModState(sdl2::SDL_Keymod(modifiers)); }
SDL_Window* SDL_GetKeyboardFocus() { return ours(sdl2::SDL_GetKeyboardFocus()); }
bool SDL_StartTextInput(SDL_Window*) {
  // SDL 2 has one text input for the whole program, so the window makes no difference here or in
  // the two functions below.
  sdl2::SDL_StartTextInput();
  return true;
}
bool SDL_StopTextInput(SDL_Window*) {
  sdl2::SDL_StopTextInput();
  return true;
}
bool SDL_TextInputActive(SDL_Window*) { return sdl2::SDL_IsTextInputActive(); }
bool SDL_SetTextInputArea(SDL_Window*, const SDL_Rect* area, int) {
  sdl2::SDL_Rect none{};
  // Without an area SDL 2 gets an empty rectangle in place of null.
  sdl2::SDL_SetTextInputRect(area ? reinterpret_cast<const sdl2::SDL_Rect*>(area) : &none);
  return true;
}
bool SDL_HasScreenKeyboardSupport() { return sdl2::SDL_HasScreenKeyboardSupport(); }

// ---- Mouse and touch

SDL_MouseButtonFlags SDL_GetMouseState(float* x, float* y) {
  // SDL 2 has whole numbers only, so they are fetched into locals and then converted; either
  // pointer may be null.
  int at_x = 0, at_y = 0;
  const Uint32 buttons = sdl2::SDL_GetMouseState(&at_x, &at_y);
  if (x) *x = float(at_x);
  if (y) *y = float(at_y);
  return buttons;
}
SDL_MouseButtonFlags SDL_GetGlobalMouseState(float* x, float* y) {
  int at_x = 0, at_y = 0;
  // Here the place is counted on the desktop and not in the focused window.
  const Uint32 buttons = sdl2::SDL_GetGlobalMouseState(&at_x, &at_y);
  if (x) *x = float(at_x);
  if (y) *y = float(at_y);
  return buttons;
}
SDL_Window* SDL_GetMouseFocus() { return ours(sdl2::SDL_GetMouseFocus()); }
// SDL 2 leaves a pointer that is kept inside where it is.
void SDL_WarpMouseInWindow(SDL_Window* window, float x, float y) {
  const bool kept = SDL_GetWindowMouseGrab(window);
  // Lifted for the moment, or the pointer would not move.
  if (kept) sdl2::SDL_SetWindowMouseRect(old(window), nullptr);
  sdl2::SDL_WarpMouseInWindow(old(window), int(x), int(y));
  // Goes through our own function, which measures the window afresh and gives SDL 2 the area
  // again.
  if (kept) SDL_SetWindowMouseGrab(window, true);
}
bool SDL_SetWindowRelativeMouseMode(SDL_Window*, bool enabled) {
  // The mode holds for the whole program in SDL 2, whichever window is named.
  return layer::ok(sdl2::SDL_SetRelativeMouseMode(enabled ? sdl2::SDL_TRUE : sdl2::SDL_FALSE));
}
bool SDL_GetWindowRelativeMouseMode(SDL_Window*) { return sdl2::SDL_GetRelativeMouseMode(); }
bool SDL_CaptureMouse(bool enabled) {
  return layer::ok(sdl2::SDL_CaptureMouse(enabled ? sdl2::SDL_TRUE : sdl2::SDL_FALSE));
}
bool SDL_ShowCursor() { return sdl2::SDL_ShowCursor(1) >= 0; }
bool SDL_HideCursor() { return sdl2::SDL_ShowCursor(0) >= 0; }
// -1 only asks and changes nothing.
bool SDL_CursorVisible() { return sdl2::SDL_ShowCursor(-1) == 1; }

SDL_TouchDeviceType SDL_GetTouchDeviceType(SDL_TouchID touch) {
  const int n = sdl2::SDL_GetNumTouchDevices();
  // The number is looked up first, so that one that is not connected gives the invalid type.
  for (int i = 0; i < n; ++i)
    if (SDL_TouchID(sdl2::SDL_GetTouchDevice(i)) == touch)
      return SDL_TouchDeviceType(sdl2::SDL_GetTouchDeviceType(sdl2::SDL_TouchID(touch)));
  return SDL_TOUCH_DEVICE_INVALID;
}
SDL_TouchID* SDL_GetTouchDevices(int* count) {
  const int n = sdl2::SDL_GetNumTouchDevices();
  if (count) *count = n;
  // Like the list of displays, it ends with a 0 and is the caller's to free.
  auto* list = static_cast<SDL_TouchID*>(sdl2::SDL_calloc(std::size_t(n) + 1, sizeof(SDL_TouchID)));
  for (int i = 0; list && i < n; ++i) list[i] = SDL_TouchID(sdl2::SDL_GetTouchDevice(i));
  return list;
}

// ---- OpenGL and Vulkan, only to ask

SDL_GLContext SDL_GL_GetCurrentContext() { return static_cast<SDL_GLContext>(sdl2::SDL_GL_GetCurrentContext()); }
SDL_FunctionPointer SDL_GL_GetProcAddress(const char* name) {
  return reinterpret_cast<SDL_FunctionPointer>(sdl2::SDL_GL_GetProcAddress(name));
}
// Always null, which tells the caller that there is no Vulkan to be had here.
SDL_FunctionPointer SDL_Vulkan_GetVkGetInstanceProcAddr() { return nullptr; }
