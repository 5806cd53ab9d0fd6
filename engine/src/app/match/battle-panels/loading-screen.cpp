/*
 * Shows how far loading has come and keeps the window responsive meanwhile. LoadingScreenScope
 * opens the screen and later restores the former one; in between, set_load_progress stores
 * percentages, informs extensions, takes window events and redraws when it is time.
 * draw_loading_screen uses the high resolution presentation if there is one, otherwise the indexed
 * picture built here. Both read the same LoadingScreen in the runtime, and events are handled only
 * inside the progress calls, so long gaps between these leave the window unanswered.
 */
#include "app/match/battle-panels/loading-screen.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <cstdio>
#include <stdexcept>
#include <utility>

#include "app/controls/game-code-services.h"
#include "app/core/clocks/loading-phase.h"
#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/output/frontend-frame.h"
#include "app/drawing/output/render.h"
#include "app/drawing/output/window/present-error.h"
#include "app/drawing/output/window/renderer-faults.h"
#include "app/drawing/output/window/session-display.h"
#include "app/match/hud/active-palette.h"
#include "app/screens/frontend/frontend-services.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/pictures/presentation-screens.h"
#include "app/screens/text/game-text.h"
#include "assets/store/asset-store.h"
#include "formats/pictures/pcx.h"
#include "present/rectangles.h"
#include "present/sprites/gaf-sprites.h"
#include "present/sprites/sprite-drawing.h"
#include "present/text/bitmap-text.h"
#include "ui/frontend-renderer/screen-resources.h"
#include "ui/frontend-renderer/text/gadget-text.h"

namespace zq::app {

// Outlives a single showing: begin_loading_screen resets the bars, while colours, pictures and
// fonts stay once they have been read.
struct LoadingScreen {
  bool shown = false;
  GameColours colours;
  std::array<u8, 1024> text_palette{};  // the same, with black for what isn't written
  bool art_read = false;
  present::SurfaceBuffer background;
  present::GafSprites sprites, font;
  std::array<u8, loading_bar_count> progress{}, flash{};  // a full bar flashes for a while
  u64 last_drawn = 0;                                     // milliseconds
};

namespace {

namespace renderer = ui::frontend_renderer;

// The order must be that of LoadingBar, whose values index the progress and flash arrays, while
// the same positions pick label and height here.
constexpr struct {
  const char* label;
  i32 y;
} bars[] = {{"Textures", 135},  {"Terrain", 177}, {"Units", 218},
            {"Animation", 262}, {"3D Data", 304}, {"Explosions", 347}};
constexpr i32 label_x = 90, bar_x = 205, bar_width = 350, bar_height = 20;
// A flash is counted in pictures drawn, not in time: 30 falls by 2 with each, so it lasts for 15.
constexpr u8 full = 100, flash_ticks = 30, flash_step = 2, full_colour = 10, growing_colour = 12;
constexpr u64 frame_ms = 30;  // loading isn't to wait for its own picture

// A picture that is missing leaves its place empty.
void load_background(const AssetStore& assets, LoadingScreen& screen) {
  constexpr const char* file = "bitmaps/loadgame2bg.pcx";
  const auto bytes = assets.try_read(file);
  // A missing file is decoded as an empty span, so it ends in the same report as a broken one.
  const auto picture = decode_pcx(bytes ? std::span<const u8>{bytes->bytes} : std::span<const u8>{});
  if (!picture || picture.value->indices.empty()) {
    std::fprintf(stderr, "loadgame2bg unavailable: %s\n", bytes ? picture.error.message : "asset not found");
    return;
  }
  screen.background = present::create_surface(picture.value->width, picture.value->height);
  std::ranges::copy(picture.value->indices, screen.background.storage.begin());
}

void ensure_loading_screen(Runtime& runtime, LoadingScreen& screen) {
  // The flag is set before anything is read, so a file that is missing or broken isn't tried again
  // with each picture.
  if (std::exchange(screen.art_read, true)) return;
  screen.colours = load_game_colours(runtime.assets);
  screen.text_palette = screen.colours.palette;
  // Each colour takes four bytes, hence the index times 4; only its three colour bytes turn black.
  std::fill_n(&screen.text_palette[static_cast<u8>(present::text_transparent()) * std::size_t{4}], 3, u8{0});
  load_background(runtime.assets, screen);
  using Load = present::GafStatus (*)(std::vector<u8>&&, present::GafSprites&, present::SharedHeaders);
  // A missing file gets a failing status without a call to the loader, so both kinds of failure
  // are reported below and loading goes on without the art.
  const auto read = [&](std::string_view name, Load load, present::GafSprites& sprites) {
    const std::string path{name};
    auto file = runtime.assets.try_read(path);
    const auto status = file ? load(std::move(file->bytes), sprites, present::SharedHeaders::refused)
                             : present::GafStatus::truncated_header;
    if (status == present::GafStatus::ok) return;
    std::fprintf(stderr, "%s unavailable: %s\n", path.c_str(), file ? gaf_status_text(status) : "asset not found");
  };
  read(renderer::default_gui_font, renderer::load_gui_font, screen.font);
  read("anims/commongui.gaf", present::relocate_gaf, screen.sprites);
}

// Its pictures have the colours of the game, not those of the menus.
void enter_loading_display(const LoadingScreen& screen) {
  present::DisplayContext* display = present::display_context();
  if (!display) return;
  const Palette palette = present::palette_from_bytes(screen.colours.palette);
  present::apply_palette_entries(*display, palette.data(), 0, static_cast<i32>(palette.size()), display->palette);
}

// The bar shines through the holes of its sprite.
void draw_bar(const LoadingScreen& screen, std::size_t index) {
  // The filled part grows with the percentage: 50 gives 205 + 50 * 350 / 100 = 380, and 100 gives
  // 555.
  const i32 y = bars[index].y, right = bar_x + screen.progress[index] * bar_width / full;
  renderer::draw_gadget_text(nullptr, {&screen.font, translate_ui(bars[index].label)}, label_x, y, renderer::any_width,
                             screen.flash[index]);
  // The constants are places in the game's interface colours, which hold the palette index to fill
  // with.
  const u8 colour = screen.colours.interface[screen.progress[index] == full ? full_colour : growing_colour];
  present::fill_clipped_rect(nullptr, {bar_x, y, right, y + bar_height}, colour);
  // The sprite must come after the fill to lie over it. Without the sprite the plain bar remains.
  const Sprite* bar = present::gaf_frame(present::find_gaf_sequence(screen.sprites, "LIGHTBAR"), 0);
  if (bar) present::draw_sprite(nullptr, bar, bar_x + bar->origin_x, y + bar->origin_y);
}

// False without a display.
bool let_extensions_draw(Runtime& runtime, LoadingScreen& screen, Surface& display) {
  if (!present::lock_display_surface(display)) return false;
  call_hook_or_report(runtime.extension, &Extension::draw_loading, hook_error_report(runtime), runtime, display,
                      &screen.font);
  return true;
}

// The art must be read before the palette is entered, as the colours come with it. Extensions draw
// last, over the background and bars.
void draw_own_screen(Runtime& runtime, LoadingScreen& screen) {
  ensure_loading_screen(runtime, screen);
  enter_loading_display(screen);
  present::clear_surface(nullptr, 0);
  // The background has no pixels if its file couldn't be used; the bars then stand on colour 0.
  if (screen.background.surface.pixels) present::blit_surface(nullptr, &screen.background.surface, 0, 0);
  for (std::size_t i = 0; i < loading_bar_count; ++i) draw_bar(screen, i);
  Surface display;
  let_extensions_draw(runtime, screen, display);
  show_display_frame(runtime);
}

// What extensions draw lies over the picture.
const renderer::Surface& with_extensions(Runtime& runtime, LoadingScreen& screen,
                                         renderer::PresentationLoading& picture) {
  const renderer::Surface& plain = picture.frame().logical();
  // Without a hook there is nothing to lay over the picture, and the indexed art needn't be read.
  if (!runtime.extension.draw_loading) return plain;
  ensure_loading_screen(runtime, screen);
  // The whole surface starts in the see-through colour, so that only what the hook draws covers
  // the picture.
  const u8 transparent = static_cast<u8>(present::text_transparent());
  present::clear_surface(nullptr, transparent);
  Surface display;
  if (!let_extensions_draw(runtime, screen, display)) return plain;
  return picture.overlay(display, present::palette_from_bytes(screen.colours.palette), transparent);
}

void draw_high_resolution(Runtime& runtime, LoadingScreen& screen, renderer::PresentationLoading& picture) {
  // The decoded labels are kept here until the picture is drawn, since the progress entries may
  // only refer to them.
  std::array<std::string, loading_bar_count> labels;
  std::array<renderer::LoadingProgress, loading_bar_count> progress;
  for (std::size_t i = 0; i < loading_bar_count; ++i) {
    labels[i] = present::decode_game_text(translate_ui(bars[i].label), game_text_settings(runtime).utf8);
    progress[i] = {labels[i], screen.progress[i], screen.flash[i] != 0};
  }
  picture.draw(presentation_output_size(runtime), progress);
  const auto& small = with_extensions(runtime, screen, picture);
  // Without a renderer the finished frame is left in the front end's view instead of being
  // presented.
  if (!runtime.sdl.renderer) {
    frontend_view(runtime).frame = picture.frame().compose(small);
    return;
  }
  try {
    present_front_end(runtime, &picture.frame().compose(small));
  } catch (const PresentError& error) {
    // A failure to present is noted and doesn't end the loading; draw_loading_screen deals with a
    // failed renderer afterwards.
    note_present_error(runtime, error.what(), false);
  }
}

// The window stays alive, and can be closed.
void take_events(Runtime& runtime) {
  SDL_Event event;
  while (SDL_PollEvent(&event)) {
    if (event.type == SDL_EVENT_QUIT || event.type == SDL_EVENT_WINDOW_CLOSE_REQUESTED) {
      // The flag stays set for the rest of the program, while the exception leaves the loading
      // code and, on its way, lets LoadingScreenScope restore the former screen.
      runtime.state.quit_requested = true;
      throw std::runtime_error("loading cancelled");
    }
    note_window_activation(runtime.cursors.get(), runtime.state, runtime.sdl.window, event);
    // A full screen event is looked for only if the event wasn't one for the renderer.
    if (!take_render_event(runtime, event)) take_full_screen_event(runtime, event);
  }
}

}  // namespace

// The former screen is noted in the initializer list, before begin_loading_screen replaces it.
// Progress is cleared even if nothing will be shown, because extensions are still told of it.
LoadingScreenScope::LoadingScreenScope(Runtime& runtime) : runtime_(runtime), before_(runtime.state.screen) {
  runtime.loading.make().progress = {};
  if (runtime.sdl.renderer || runtime.options.headless_check) begin_loading_screen(runtime);
}

LoadingScreenScope::~LoadingScreenScope() {
  LoadingScreen* screen = runtime_.loading.get();
  // If the screen was never opened, there is neither a screen nor an output mode to restore.
  if (!screen || !screen->shown) return;
  screen->shown = false;
  runtime_.state.screen = before_;
  apply_output_mode(runtime_);
}

// Draws at once, so a picture is there before the first progress arrives.
void begin_loading_screen(Runtime& runtime, const std::array<u8, loading_bar_count>& progress) {
  LoadingScreen& screen = runtime.loading.make();
  screen.shown = true;
  screen.progress = progress;
  screen.flash = {};
  runtime.state.screen = Screen::loading;
  apply_output_mode(runtime);
  draw_loading_screen(runtime);
}

void set_load_progress(Runtime& runtime, LoadingBar bar, u32 percent) {
  LoadingScreen* screen = runtime.loading.get();
  if (!screen) return;
  u8& progress = screen->progress[static_cast<std::size_t>(bar)];
  // The limit has to be applied before narrowing: 300 becomes 100, whereas a bare cast to u8 would
  // make it 44.
  const u8 now = static_cast<u8>(std::min<u32>(percent, full));
  // Only the step up to 100 starts a flash; reporting 100 again doesn't renew it.
  if (now == full && progress != full) screen->flash[static_cast<std::size_t>(bar)] = flash_ticks;
  progress = now;
  // Extensions are told before the test for a visible screen, so they follow the loading without
  // one too.
  call_hook_or_report(runtime.extension, &Extension::load_progress, hook_error_report(runtime), runtime,
                      screen->progress.data(), u64{loading_bar_count});
  if (!screen->shown) return;
  // The last picture stays until the first frame of the match, which may be long in the making.
  const bool done = std::ranges::all_of(screen->progress, [](u8 bar) { return bar == full; });
  if (!runtime.sdl.renderer) {  // no events come, and nobody sees a picture that another follows
    if (done) draw_loading_screen(runtime);
    return;
  }
  // Events are taken at every call, even if the picture isn't due, so that closing the window
  // takes effect soon.
  take_events(runtime);
  // With a picture finished at 1000 ms, a call at 1020 draws nothing and one at 1030 does. Once
  // all bars are full the wait is dropped.
  if (done || SDL_GetTicks() - screen->last_drawn >= frame_ms) draw_loading_screen(runtime);
}

// Empty until the art has been read. The span refers to the screen's own array and is valid only
// as long as the screen.
std::span<const u8> loading_palette(const LoadingScreen* screen) {
  return screen && screen->art_read ? std::span<const u8>{screen->text_palette} : std::span<const u8>{};
}

void draw_loading_screen(Runtime& runtime) {
  LoadingScreen* screen = runtime.loading.get();
  if (!screen || !screen->shown) return;
  const LoadingPhase phase{"presentation.loading.draw"};
  PresentationScreens* presentations = runtime.presentations.get();
  if (presentations && presentations->loading) {
    draw_high_resolution(runtime, *screen, *presentations->loading);
  } else {
    draw_own_screen(runtime, *screen);
  }
  rebuild_failed_renderer(runtime);  // no other frame comes until the match is loaded
  for (u8& flash : screen->flash) flash = static_cast<u8>(std::max(flash - flash_step, 0));
  // Noted after drawing, so the time a picture takes doesn't count towards the 30 ms left for
  // loading.
  screen->last_drawn = SDL_GetTicks();
}

}  // namespace zq::app
