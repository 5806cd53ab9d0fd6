/*
 * Runs the language dialog on top of the game-files sheet, with its own event loop. Events become
 * dialog actions, and a changed action puts the draft's language to use at once, as a preview. The
 * end of the loop decides which language stays: the draft's after OK, the initial one otherwise.
 * Painting darkens a copy of the sheet that was there at the start, draws the dialog into a
 * separate surface and lays that over it. Text hooks are swapped for as long as the dialog object
 * lives.
 */
#include "app/files/game-files/screen/language-dialog.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "app/core/text/modern-fonts.h"
#include "app/core/text/text-paths.h"
#include "app/files/game-files/screen/screen.h"
#include "app/files/game-files/sheet-painter.h"
#include "app/files/game-files/sheet-pointer.h"
#include "app/screens/settings/dialog-actions.h"
#include "ui/engine-settings/dialog/dialog-input.h"
#include "ui/engine-settings/drawing/draw-dialog.h"
#include "ui/engine-settings/settings-keys.h"

namespace zq::app {
namespace {

using namespace ui::engine_settings;
using touch_paint::Canvas;

// Taken off the window's width and height once, so it is the space of both sides together: at
// least 16 points on each while the dialog fits.
constexpr f32 margin_points = 32;

// Outline fonts write everything while it lives.
class TextHooksInstall {
 public:
  // The earlier hooks are saved before the new ones are set, so that the destructor can put them
  // back.
  TextHooksInstall() : before_(present::game_text_hooks()) {
    present::GameTextHooks hooks;
    hooks.settings = [](void*) { return present::GameTextSettings{{true, false, false, false, 100}, true, false}; };
    hooks.text_mask = [](void*, std::string_view text, present::TextFace face, i32 scale, i32 percent) {
      // Text is made at four fifths of the asked percentage: 100 becomes 80.
      const i32 size = present::face_pixel_size(face_base_size(face), scale, percent * 80 / 100);
      return modern_text_mask(text, face, size, true);
    };
    present::set_game_text_hooks(hooks);
  }
  ~TextHooksInstall() { present::set_game_text_hooks(before_); }
  // A copy would restore the old hooks a second time, perhaps while the first object still needs
  // its own.
  TextHooksInstall(const TextHooksInstall&) = delete;
  TextHooksInstall& operator=(const TextHooksInstall&) = delete;

 private:
  present::GameTextHooks before_;
};

// As large as whole pixels allow, in the middle of the window.
ui::frontend_renderer::Placement place_dialog(const ui::game_files::Viewport& viewport) {
  const i32 margin = static_cast<i32>(std::ceil(margin_points * viewport.scale));
  // The division rounds down, and the tighter direction decides. The zoom never falls below 1, so
  // in a window smaller than the dialog the position turns negative and the edges are cut evenly.
  const i32 zoom =
      std::max(std::min((viewport.width - margin) / dialog_width, (viewport.height - margin) / dialog_height), 1);
  return {(viewport.width - dialog_width * zoom) / 2, (viewport.height - dialog_height * zoom) / 2, zoom, {}};
}

void darken(Canvas& canvas) {
  // Mixes 97/256 of the pixel with 159/256 of the colour (5, 6, 4): 159 * 5 = 795, 159 * 6 = 954
  // and 159 * 4 = 636. A white pixel's red becomes (24735 + 795) / 256 = 99. Alpha stays as it is.
  constexpr i32 shade[] = {795, 954, 636};
  for (std::size_t i = 0; i < canvas.pixels.size(); i += 4) {
    for (std::size_t channel = 0; channel < 3; ++channel) {
      u8& value = canvas.pixels[i + channel];
      value = static_cast<u8>((97 * value + shade[channel]) / 256);
    }
  }
}

class LanguageDialog {
 public:
  explicit LanguageDialog(const GameFilesLanguageRequest& request)
      : request_(request),
        window_(request.window),
        behind_(window_.canvas),
        preferences_(load_preferences(request.preferences_file)) {
    Inputs inputs;
    inputs.user_preferences = !request.preferences_file;
    // Unreadable preferences are shown as if there were none; `preferences_` stays empty, so that
    // save can tell the difference.
    const EngineSettings settings = read_settings(preferences_.value_or(PreferenceMap{}), inputs, false);
    open_language_text_dialog(dialog_, {.settings = settings,
                                        .defaults = default_settings(inputs),
                                        .locks = {},
                                        .version = game_files_version_text(),
                                        .acceleration = {},
                                        .mods = {},
                                        .hack_states = {},
                                        .system_language = &request.language.system(),
                                        .offered = {}});
  }

  bool run() {
    const DialogAction end = wait_for_end();
    if (end == DialogAction::ok) save();
    // Needed after a cancel too, because wait_for_end may have put a draft's language to use.
    request_.language.use((end == DialogAction::ok ? dialog_.draft : dialog_.initial).language);
    return end == DialogAction::ok;
  }

 private:
  DialogAction wait_for_end() {
    for (bool dirty = true;;) {
      if (window_.refresh_viewport() || dirty) paint();
      dirty = false;
      // Asked once per round, before the wait, so a request with a tick waits at most 16 ms for an
      // event and one without up to 250 ms. A false tick ends the dialog like a cancel.
      if (request_.tick && !request_.tick()) return DialogAction::cancel;
      SDL_Event event;
      // Takes all the waiting events before the next paint, so a burst of pointer moves costs one
      // picture.
      for (bool more = SDL_WaitEventTimeout(&event, request_.tick ? 16 : 250); more; more = SDL_PollEvent(&event)) {
        const DialogAction action = take(event);
        if (action == DialogAction::ok || action == DialogAction::cancel) return action;
        if (action == DialogAction::changed) request_.language.use(dialog_.draft.language);
        dirty |= action != DialogAction::none;
      }
    }
  }

  DialogAction take(SDL_Event& event) {
    if (event.type == SDL_EVENT_QUIT || event.type == SDL_EVENT_WINDOW_CLOSE_REQUESTED) {
      // Put back so that whoever reads the queue next sees the wish to quit. The cancel leaves
      // this loop at once, or it would take the same event again.
      SDL_PushEvent(&event);
      return DialogAction::cancel;
    }
    if (event.type == SDL_EVENT_KEY_DOWN) {
      if (event.key.key == SDLK_PERIOD && (event.key.mod & SDL_KMOD_GUI)) return dialog_key(dialog_, DialogKey::back);
      const auto key = engine_settings_dialog_key(static_cast<i32>(event.key.key), event.key.mod);
      return key ? dialog_key(dialog_, *key) : DialogAction::none;
    }
    if (const auto input = pointer_.take(event, window_.viewport())) return take_pointer(*input);
    return window_.take_window_event(event.type) ? DialogAction::redraw : DialogAction::none;
  }

  DialogAction take_pointer(const PointerInput& input) {
    const auto place = place_dialog(window_.viewport());
    const f32 zoom = static_cast<f32>(place.scale);
    // Rounding down matters left of and above the dialog: with the dialog at 100 and a zoom of 2,
    // a pointer at 99 gives -0.5 and so -1, outside. A plain cast would give 0, the first column.
    const i32 x = static_cast<i32>(std::floor((input.x - static_cast<f32>(place.x)) / zoom));
    const i32 y = static_cast<i32>(std::floor((input.y - static_cast<f32>(place.y)) / zoom));
    // The finger's reach in the dialog's own pixels, never less than one however large the zoom.
    const i32 reach = std::max(static_cast<i32>(std::lround(finger_reach_points * window_.viewport().scale / zoom)), 1);
    switch (input.kind) {
      case PointerInput::Kind::down:
        return input.by_finger ? dialog_finger_down(dialog_, x, y, reach) : dialog_pointer_down(dialog_, x, y);
      case PointerInput::Kind::move:
        return dialog_pointer_move(dialog_, x, y);
      case PointerInput::Kind::up:
        return dialog_pointer_up(dialog_, x, y);
      case PointerInput::Kind::cancelled:
        // Lets go at a point outside the dialog, not where the pointer last was.
        return dialog_pointer_up(dialog_, -dialog_width, -dialog_height);
      case PointerInput::Kind::wheel:
        return dialog_wheel(dialog_, x, y, input.notches);
    }
    return DialogAction::none;
  }

  void paint() {
    const ui::game_files::Viewport& viewport = window_.viewport();
    // The saved picture has the size the window had at the start. After a resize it can't be used,
    // and plain background takes its place until the old size returns.
    const bool fits = behind_.width == viewport.width && behind_.height == viewport.height;
    window_.canvas = fits ? behind_ : touch_paint::make_canvas(viewport.width, viewport.height);
    touch_paint::Painter painter{window_.canvas};
    if (!fits) painter.fill_rect({0, 0, viewport.width, viewport.height}, sheet_background);
    darken(window_.canvas);

    const auto place = place_dialog(viewport);
    const i32 width = dialog_width * place.scale, height = dialog_height * place.scale;
    ui::frontend_renderer::Surface surface{static_cast<u32>(width), static_cast<u32>(height), {}};
    for (i32 i = 0; i < width * height; ++i) {
      surface.pixels.insert(surface.pixels.end(), {sheet_background.r, sheet_background.g, sheet_background.b});
    }
    // The surface holds nothing but the dialog, so it is drawn at 0, 0 with the window's zoom; the
    // offset comes in when the picture is placed.
    draw_dialog(surface, {0, 0, place.scale, {}}, dialog_, {}, {});
    std::vector<u32> picture;
    for (auto pixel = surface.pixels.begin(); pixel != surface.pixels.end(); pixel += 3) {
      // Red goes into the lowest byte and full alpha into the highest: pure red becomes
      // 0xFF0000FF.
      picture.push_back(0xFF00'0000u | u32{pixel[2]} << 16 | u32{pixel[1]} << 8 | pixel[0]);
    }
    painter.draw_picture(picture, width, height, place.x, place.y);
    request_.present();
  }

  void save() {
    // Declared outside the try so that the message below can name the file. A failure is only
    // printed: run still returns true and the chosen language stays in use.
    std::filesystem::path file;
    try {
      file = preference_file(request_.preferences_file);
      // Writing now would replace a file whose contents could not be read with one that lacks
      // them.
      if (!preferences_) throw std::runtime_error("what they hold would be lost");
      write_settings(*preferences_, dialog_.initial, dialog_.draft, dialog_.defaults, dialog_.defaults_restored, {});
      platform::preferences::save(file, *preferences_);
    } catch (const std::exception& error) {
      std::fprintf(stderr, "zaqmire: the preferences %s were not written: %s\n", path_to_utf8(file).c_str(),
                   error.what());
    }
  }

  const GameFilesLanguageRequest& request_;
  SheetWindow& window_;
  // Copied before the first paint and never changed, so each paint darkens the original once
  // instead of darkening its own result again. It is built from `window_`, which must therefore
  // stay declared before it.
  const Canvas behind_;
  std::optional<PreferenceMap> preferences_;  // none when they can't be read
  Dialog dialog_;
  SheetPointer pointer_;
  // Set up before the constructor's body runs, so the dialog is already opened with these hooks.
  TextHooksInstall text_hooks_;
};

}  // namespace

bool run_game_files_language_dialog(const GameFilesLanguageRequest& request) { return LanguageDialog{request}.run(); }

}  // namespace zq::app
