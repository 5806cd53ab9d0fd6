/*
 * Runs the options pages as front-end screens. On entry the loaded layout, joined with the tabs
 * where the page lacks them, fills a panel of controls, and the controls' state is copied back
 * into the gadgets that are drawn. Clicks and slider moves go from gadget to control and then to
 * the panel's handlers; a click's answer decides between showing the panel again, loading another
 * page and leaving. Panel, context and the snapshot of the preferences are shared by the pages
 * through `runtime.options_screens` until leaving resets it. Gadgets and controls are matched by
 * index, so the panel has to be filled after the layout is final.
 */
#include "app/screens/frontend/options-screens.h"

#include <algorithm>

#include "app/core/painting/sprite-files.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/output/window/display-gamma.h"
#include "app/screens/frontend/frontend-hosts.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/preferences/preference-host.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/frontend/widgets/menu-widget-host.h"
#include "app/screens/frontend/widgets/scroll-bindings.h"
#include "app/screens/settings/profile-layers.h"
#include "app/screens/settings/settings-state.h"
#include "app/sound/music-host.h"
#include "app/sound/point-sounds.h"
#include "app/sound/sounds.h"
#include "base/ascii.h"
#include "data/data-layout.h"
#include "ui/engine-settings/settings-keys.h"
#include "ui/frontend/options-panels.h"
#include "ui/gadgets/layout-input.h"
#include "ui/screens/screen-registry.h"

namespace zq::app {
namespace {

using ui::engine_settings::ScreenSize;
using ui::frontend::Control;
using ui::frontend::ControlType;
using ui::frontend::OptionsAnswer;
using ui::frontend::OptionsPanel;
using ui::frontend::Panel;

class Host final : public ui::frontend::OptionsHost {
 public:
  explicit Host(Runtime& runtime) : runtime_(runtime) {}

  void play_sound(std::string_view name) override { play_interface_sound(runtime_, name); }
  void play_wave(std::string_view file) override { play_wave_file(runtime_, file); }
  void apply() override {
    apply_saved_gamma(runtime_);
    apply_saved_volumes(runtime_);
  }
  void sound_off() override { sounds(runtime_).player.stop_all(); }
  // Only the present flags go in. What comes out is spread over two places: volume, flags and unit
  // chat belong to the preferences, while 3D sound is kept by the session as a plain yes or no.
  void restore_sound_defaults() override {
    auto& preferences = frontend_session(runtime_).preferences;
    audio::game_audio::SoundOptions options{.flags = preferences.sound_flags};
    audio::game_audio::restore_sound_options(options);
    preferences.fx_volume = static_cast<i32>(options.effects_volume);
    preferences.sound_flags = options.flags;
    preferences.unit_chat = options.unit_chat;
    frontend_session(runtime_).placed_sounds = options.sound_3d != 0;
  }
  std::vector<present::world_renderer::DisplayMode> list_display_modes() override {
    std::vector<present::world_renderer::DisplayMode> modes;
    for (const ScreenSize size : ui::engine_settings::screen_sizes())
      if (size) modes.push_back({size.width, size.height, 8});
    return modes;
  }

 private:
  Runtime& runtime_;
};

}  // namespace

// Members are initialised in the order of their declaration, so `host` has to stay above
// `context`, which is built from it.
struct OptionsScreens {
  explicit OptionsScreens(Runtime& runtime)
      : host(runtime),
        context{frontend_session(runtime).preferences, frontend_session(runtime).state, frontend_hosts(runtime), host} {
    // Taken once for the whole visit and not for each page, so that keep_changes compares with the
    // preferences as they were before the first page changed them.
    context.entry_snapshot = capture_options_entry(context.preferences);
  }

  Host host;
  ui::frontend::OptionsContext context;
  Panel panel;
};

namespace {

// The pages depend on getting the same object with each call during a visit. A reference from here
// is dead once leave_options has run.
OptionsScreens& options_screens(Runtime& runtime) { return runtime.options_screens.make(runtime); }

OptionsPanel page_of(Screen screen) {
  switch (screen) {
    case Screen::sound:
      return OptionsPanel::sound;
    case Screen::visuals:
      return OptionsPanel::visuals;
    case Screen::speeds:
      return OptionsPanel::speeds;
    case Screen::music:
      return OptionsPanel::music;
    default:
      return OptionsPanel::tabs;
  }
}

// Pages that have no tabs of their own stand on the screen that has them.
void add_tabs(Runtime& runtime) {
  // A reference into the view: assigning to its layout below changes what the front end draws,
  // while its palette and the sprites it has stay.
  auto& resources = frontend_view(runtime).resources;
  const auto named = [&resources](std::string_view name) {
    return std::any_of(resources.layout.begin(), resources.layout.end(),
                       [name](const auto& gadget) { return gadget.common.name == name; });
  };
  // The screen of the tabs needs nothing added, and a page with a PREV gadget counts as one that
  // has its own.
  if (runtime.state.screen == Screen::options || named("PREV")) return;
  // Anew, since binding has moved the page's sliders between their arrows.
  const std::string page_file{options_panel_file(page_of(runtime.state.screen))};
  resources.layout = ui::frontend_renderer::load_screen(runtime.assets, {.layout = data::defs::gui_path(page_file),
                                                                         .background = "",
                                                                         .palette = "palettes/guipal.pal",
                                                                         .sprites = "",
                                                                         .shared_sprites = ""})
                         .layout;
  auto tabs = ui::frontend_renderer::load_screen(
      runtime.assets, {.layout = data::defs::gui_path(std::string{options_panel_file(OptionsPanel::tabs)}),
                       .background = "",
                       .palette = "palettes/guipal.pal",
                       .sprites = "anims/commongui.gaf",
                       .shared_sprites = "anims/commongui.gaf"});
  // Gadget 0 of a layout is its root, and the others are placed relative to it. Moving them by the
  // distance between both roots keeps them where they were: with the page's root at 200 and the
  // tabs' at 50, a gadget at 10 becomes 160, and 50 + 160 is again 200 + 10.
  const auto& page = resources.layout.front().common;
  const auto& root = tabs.layout.front().common;
  for (std::size_t i = 1; i < resources.layout.size(); ++i) {
    auto gadget = resources.layout[i];
    gadget.common.xpos = static_cast<i16>(gadget.common.xpos + page.xpos - root.xpos);
    gadget.common.ypos = static_cast<i16>(gadget.common.ypos + page.ypos - root.ypos);
    tabs.layout.push_back(std::move(gadget));
  }
  // The page's root wasn't copied, hence the 1 less. Twelve gadgets of the tabs and a page of nine
  // make 20, and 20 - 8 = 12 is the first of the page's. It has to be worked out before the next
  // line replaces the page's layout and empties the tabs'.
  const std::size_t first_own = tabs.layout.size() - (resources.layout.size() - 1);
  resources.layout = std::move(tabs.layout);
  // The page's art has the name of its layout file up to the first dot. It must be there before
  // the buttons are fitted, and fitting starts at the page's first gadget to leave the tabs'
  // buttons alone.
  append_gaf_file(runtime, resources.sprites, "anims/" + page_file.substr(0, page_file.find('.')) + ".GAF");
  fit_buttons_to_frames(resources, first_own);
  // Last, since binding works on the finished layout and may move sliders in it.
  bind_frontend_scrolls(runtime, options_panel_file(OptionsPanel::tabs), "anims/commongui.gaf");
}

// Copies one control's state into the gadget at the same index. The type of the gadget's fields
// decides what is taken; a gadget of another kind gets only its `active`.
void show_control(Runtime& runtime, ui::gui_layout::Gadget& gadget, const Control& control) {
  gadget.common.active = control.active;
  if (auto* button = std::get_if<ui::gui_layout::ButtonFields>(&gadget.fields)) {
    button->grayedout = control.grayed != 0;
    button->status = control.status;
    // The stage isn't a field of the gadget but is set by its name, and only for buttons that have
    // stages.
    if (control.stages) set_button_stage(runtime, gadget.common.name, control.stage);
  } else if (auto* bar = std::get_if<ui::gui_layout::ScrollBarFields>(&gadget.fields)) {
    bar->knobpos = control.slider.position;
    bar->thick = control.slider.maximum;
    bar->grayed = control.grayed != 0;
  } else if (auto* label = std::get_if<ui::gui_layout::LabelFields>(&gadget.fields)) {
    label->text = control_text(control);
  }
}

void show_panel(Runtime& runtime, Panel& panel) {
  // Index 0 is the root and has no state to show. The shorter of both lists ends the loop, and an
  // empty one leaves nothing to do.
  auto& layout = frontend_view(runtime).resources.layout;
  for (std::size_t i = 1; i < std::min(layout.size(), panel.controls.size()); ++i)
    show_control(runtime, layout[i], panel.controls[i]);
  // The gadgets now agree with the controls.
  panel.dirty = 0;
}

// A size that the engine's settings know becomes theirs.
void keep_changes(Runtime& runtime) {
  // The snapshot lives in the options screens, so this has to run before leave_options resets
  // them.
  const auto& entry = options_screens(runtime).context.entry_snapshot;
  const auto& preferences = frontend_session(runtime).preferences;
  const auto size = [](u32 width, u32 height) { return ScreenSize{static_cast<u16>(width), static_cast<u16>(height)}; };
  PreferenceStore& store = runtime.preferences.make();
  // The sizes at entry and now are both handed over. Without a size in return the engine's
  // settings stay as they are, and the other preferences are saved all the same.
  if (const auto chosen = commit_screen_size(store.values, size(entry.display_width, entry.display_height),
                                             size(preferences.display_width, preferences.display_height))) {
    engine_settings_state(runtime).settings.screen_size = *chosen;
    store.changed = true;
  }
  frontend_hosts(runtime).save_preferences();
}

// Both ways of leaving end here; the one that keeps changes has called keep_changes before. The
// reset destroys panel and context, so callers must return without touching them, and the next
// visit starts with a new snapshot.
void leave_options(Runtime& runtime) {
  runtime.options_screens.reset();
  flush_preferences(runtime);
  load(runtime, Screen::single_player);
}

// A page that can't be loaded leads back to the tabs with the reason as status text. The second
// load isn't guarded: if it throws as well, the exception goes on to the caller.
void open_page(Runtime& runtime, Screen page) {
  try {
    load(runtime, page);
  } catch (const std::exception& error) {
    const std::string text = std::string{"options panel unavailable: "} + error.what();
    load(runtime, Screen::options);
    runtime.state.status_text = text;
  }
}

void follow_answer(Runtime& runtime, OptionsAnswer answer) {
  switch (answer) {
    case OptionsAnswer::stay:
      return show_panel(runtime, options_screens(runtime).panel);
    case OptionsAnswer::open_speeds:
      return open_page(runtime, Screen::speeds);
    case OptionsAnswer::open_visuals:
      return open_page(runtime, Screen::visuals);
    case OptionsAnswer::open_music:
      return open_page(runtime, Screen::music);
    case OptionsAnswer::open_sound:
      return open_page(runtime, Screen::sound);
    case OptionsAnswer::reopen:
      return load(runtime, runtime.state.screen);
    case OptionsAnswer::leave_keeping:
      keep_changes(runtime);
      return leave_options(runtime);
    case OptionsAnswer::leave_discarding:
      return leave_options(runtime);
  }
}

// Handles a released button. Gadgets without a control and controls of other types are ignored.
void click(Runtime& runtime, std::size_t gadget) {
  OptionsScreens& screens = options_screens(runtime);
  Panel& panel = screens.panel;
  if (gadget >= panel.controls.size() || panel.controls[gadget].type != ControlType::button) return;
  const auto& layout = frontend_view(runtime).resources.layout;
  panel.selected = static_cast<u32>(gadget);
  // The stage moves on before any handler runs, so that handlers read the one the player has just
  // chosen.
  panel.controls[gadget].stage =
      static_cast<u8>(ui::gui_input::released_button_stage(layout[gadget], panel.controls[gadget].stage));
  const OptionsPanel page = page_of(runtime.state.screen);
  // The music page is asked first; a click that it takes doesn't reach the general handler.
  if (page == OptionsPanel::music && music_panel_clicked(runtime, panel)) return show_panel(runtime, panel);
  // The answer may have reset the options screens, so `screens` and `panel` must not be used after
  // this.
  follow_answer(runtime, options_click(page, panel, screens.context));
}

}  // namespace

// The order matters: the tabs change the layout's indexes, the panel takes them over, the page
// then sets its controls, and only the finished state is copied to the gadgets.
void enter_options_screen(const ScreenContext& context, void*) {
  Runtime& runtime = *context.runtime;
  OptionsScreens& screens = options_screens(runtime);
  add_tabs(runtime);
  panel_load_layout(screens.panel, frontend_view(runtime).resources.layout);
  const auto& modes = ui_rules(runtime).display_modes;
  // The higher limit needs both the rule as a whole and its own flag; with either of them off, 480
  // applies.
  screens.context.minimum_mode_height = modes.on && modes.min_height_768 ? 768 : 480;
  const OptionsPanel page = page_of(context.screen);
  options_enter(page, screens.panel, screens.context);
  if (page == OptionsPanel::music) music_panel_entered(runtime, screens.panel);
  show_panel(runtime, screens.panel);
}

// The gadget already has the knob's new position. It goes to the control first, because the
// callback gets just panel and context and has to find it there; the whole panel is shown
// afterwards, as the callback may change other controls.
void options_bar_moved(Runtime& runtime, std::size_t gadget) {
  OptionsScreens& screens = options_screens(runtime);
  const auto& layout = frontend_view(runtime).resources.layout;
  if (gadget >= std::min(layout.size(), screens.panel.controls.size())) return;
  const auto* bar = std::get_if<ui::gui_layout::ScrollBarFields>(&layout[gadget].fields);
  Control& control = screens.panel.controls[gadget];
  if (!bar || !control.on_change) return;
  control.slider.position = bar->knobpos;
  control.on_change(screens.panel, screens.context);
  show_panel(runtime, screens.panel);
}

void activate_options_gadget(Runtime& runtime) {
  // Taken and cleared before the click is handled, since that may load another screen. The test
  // leaves out both `none`, which is -1, and the root at 0.
  const i32 pressed = std::exchange(frontend_view(runtime).selected_gadget, FrontendView::none);
  if (pressed > 0) click(runtime, static_cast<std::size_t>(pressed));
}

// Escape acts as a click on the gadget that the root names, or else on PREV. If the layout has no
// such gadget, the options are left with their changes kept.
void escape_options_screen(Runtime& runtime) {
  const auto& layout = frontend_view(runtime).resources.layout;
  const auto* root = layout.empty() ? nullptr : std::get_if<ui::gui_layout::PanelFields>(&layout.front().fields);
  const std::string_view name = root && !root->escdefault.empty() ? std::string_view{root->escdefault} : "PREV";
  for (std::size_t i = 1; i < layout.size(); ++i)
    if (base::same_letters(layout[i].common.name, name)) return click(runtime, i);
  keep_changes(runtime);
  leave_options(runtime);
}

}  // namespace zq::app
