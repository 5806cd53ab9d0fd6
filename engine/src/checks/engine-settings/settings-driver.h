// Settings driver: operates the settings dialog as a player would, over a menu or a match, and reads what it shows.
#pragma once

#include <SDL3/SDL.h>

#include "app/core/runtime/runtime.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/preferences/preference-host.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/settings/apply-settings.h"
#include "app/screens/settings/dialog-actions.h"
#include "app/screens/settings/settings-state.h"
#include "base/scoped-value.h"
#include "checks/front-end/screen-driver.h"
#include "checks/synthetic-clicks.h"
#include "ui/engine-settings/drawing/dialog-layout.h"

namespace zq::app {

namespace settings = ui::engine_settings;

inline constexpr KeyStroke settings_shortcut{SDLK_COMMA, SDL_KMOD_CTRL};
inline constexpr MapPoint pointer_rest{4, 240};  // on a menu: beside button and dialog
inline constexpr MapSize checked_window_sizes[] = {{640, 480}, {1280, 720}, {1920, 1080}, {2560, 1080}};

struct NamedPage {
  settings::Page page;
  const char* name;  // in messages and the names of pictures
};
inline constexpr NamedPage pages_everywhere[] = {{settings::Page::mods, "mods"},
                                                 {settings::Page::controls, "controls"},
                                                 {settings::Page::common_tweaks, "tweaks"},
                                                 {settings::Page::language, "language"},
                                                 {settings::Page::graphics, "graphics"},
                                                 {settings::Page::audio, "audio"},
                                                 {settings::Page::gameplay, "gameplay"},
                                                 {settings::Page::developer, "developer"}};

std::string choice_in_words(std::string_view text);  // "ON" as "On"; others stay

// Only the second copy of the switch for groups, among the flags of the game's own, may be behind.
bool same_settings(settings::EngineSettings a, settings::EngineSettings b);

class SettingsDriver : public ScreenDriver {
 public:
  using Part = settings::LayoutPart;

  explicit SettingsDriver(Runtime& program) : ScreenDriver(program, "engine settings check") {}

  void require(bool fulfilled, const std::string& text) const { ScreenDriver::require(fulfilled, text + where); }
  void require_same(u64 differing, const std::string& what) const {
    ScreenDriver::require(!differing, joined(what, where, ": ", differing, " pixels differ"));
  }

  // --- The settings ---
  const settings::EngineSettings& live() const { return engine_settings(runtime); }
  settings::EngineSettings defaults() const {
    return default_settings(settings_inputs(runtime.settings.get(), runtime.options));
  }
  template <class Value>
  void set(Value settings::EngineSettings::*member, std::type_identity_t<Value> value) {  // without the dialog
    settings::EngineSettings next = live();
    next.*member = value;
    apply_engine_settings(runtime, next);
  }
  void forget_preferences();
  platform::preferences::Map saved() const;  // as the file has them
  platform::preferences::Map saved_engine_keys() const;
  std::optional<u32> saved_switch_alt() const;
  bool waits_for_display() const;
  bool enough_memory() const;
  settings::Lock acceleration_lock_of_machine() const;  // where the command line says nothing of it

  // --- Pictures over a match ---
  void match_checkpoint(i32 number) const;    // at other aspects, when the run is asked for them
  void keep_dialog(const std::string& name);  // composed, when the run is asked for snapshots

  // --- The dialog ---
  bool is_open() const { return engine_settings_dialog(runtime); }
  settings::Dialog& dialog() const;
  std::vector<Part> parts() const { return dialog_layout(dialog(), nullptr); }
  bool shows(std::string_view text) const;
  bool shows_beginning(std::string_view text) const;
  std::optional<Part> find(i32 control, std::string_view text = {}) const;
  std::optional<Part> last_labelled(std::string_view text) const;
  std::optional<Part> hack_switch(std::string_view hack, std::string_view half) const;
  i32 row(settings::Setting setting) const;  // its control on the open page
  i32 scroll() const;
  i32 scroll_limit() const;

  // --- Hands; none lets a frame go by ---
  void resize_window(MapSize size);
  void rest_pointer() { send_check_pointer(runtime, SDL_EVENT_MOUSE_MOTION, pointer_rest); }
  void hold(const KeyStroke& stroke);
  void let_go(const KeyStroke& stroke);
  void tap(const KeyStroke& stroke);
  void turn_wheel(MapPoint at, f32 notches, bool flipped = false);
  void open_by_shortcut(const std::string& what = {});
  void open_page(settings::Page page, const std::string& otherwise = "a click on a section's entry did not show it");
  void click_part(const std::optional<Part>& part, const std::string& what);
  void click_control(i32 control, std::string_view text, const std::string& what);  // a row is looked for
  void choose(settings::Setting setting, std::string_view text);
  void focus(settings::Setting setting);
  // From the top of the page downward, until `found` says so. False at its end.
  bool page_down_until(const std::function<bool()>& found, const std::string& otherwise);
  bool reveal(std::string_view text);
  void change_draft(const std::function<void(settings::EngineSettings&)>& change);  // takes effect at once

  std::string where;          // ends each verdict
  std::string keys{"a key"};  // in the verdict on one that ends the run

 private:
  void require_running() const { ScreenDriver::require(running, keys + " ended the run"); }
};

// The main menu with its clock held, and its sparks in the same places in each picture.
class StillMenu {
 public:
  explicit StillMenu(SettingsDriver& driver);
  Surface frame() const;  // without the pointer
  Surface presented() const;
  // When the run is asked for pictures. `checkpoint` names those at other aspects.
  void keep(std::string_view name, std::string_view checkpoint) const;

 private:
  Runtime& runtime_;
  base::ScopedValue<std::optional<u32>> clock_;
  ui::frontend_renderer::MenuSparks sparks_;
};

// Meanwhile the extensions say that others take part in the match, or that it is a replay.
class SharedSession {
 public:
  explicit SharedSession(Runtime& runtime, bool replay = false);

 private:
  base::ScopedValue<Extension> extension_;
};

// Gives the open page more rows than can be seen, however few it has of its own.
class TallSection {
 public:
  explicit TallSection(SettingsDriver& driver);
  TallSection(const TallSection&) = delete;
  ~TallSection();

 private:
  Runtime& runtime_;
};

}  // namespace zq::app
