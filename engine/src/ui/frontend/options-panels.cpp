/*
 * Fills the pages of options from the preferences and writes the player's changes back.
 * `options_enter` sets the buttons and binds the sliders of a page that has just opened; from then
 * on slider handlers and `options_click` change the shared `OptionsContext`, and the host applies
 * what needs applying. A click returns an `OptionsAnswer` that tells the caller to stay, reopen,
 * change page or leave. Leaving by "CANCEL" brings back the snapshot from when the options opened,
 * so the pages can write their changes at once.
 */
#include "ui/frontend/options-panels.h"

#include <algorithm>
#include <span>
#include <string>

#include "base/ascii.h"
#include "base/enum-rows.h"

namespace zq::ui::frontend {
namespace {

namespace options = frontend_state::initialization;
using options::Preferences;

constexpr u8 chat_step = 5;  // how the game counts what units say
// Switched together by the one button "BSHADOWS".
constexpr u16 all_shadows =
    options::visual::shadows | options::visual::vehicle_shadows | options::visual::feature_shadows;

// --- Parts of a page ---

void choose_tab(Panel& panel, std::string_view name) { panel_set_group_value(panel, name, 1); }

// Skips a slider that the page lacks, so the same code serves the menu and match versions of a
// page. A preference above the maximum is shown at the end of the slider but isn't changed.
void bind_slider(Panel& panel, std::string_view name, i32 maximum, i32 value,
                 void (*changed)(Panel& panel, OptionsContext& context)) {
  Control* control = panel_control(panel, name);
  if (!control) return;
  control->slider.maximum = maximum;
  control->on_change = changed;
  slider_set_value(control->slider, std::min(value, maximum));
}

// Where the slider stands, or `otherwise` when the page has none.
i32 value_of(const Panel& panel, std::string_view name, i32 otherwise) {
  const Control* control = panel_control(panel, name);
  return control ? slider_value(control->slider) : otherwise;
}

void show(Panel& panel, std::string_view name, const std::string& text) {
  if (Control* control = panel_control(panel, name)) set_control_text(*control, text);
  panel.dirty = 1;
}

// Touches only the given bits: turning bit 2 off in 7 leaves 5.
void set_bits(u16& flags, u16 bits, bool on) { flags = static_cast<u16>(on ? flags | bits : flags & ~bits); }

// A button that the page doesn't have counts as on.
bool switched_on(const Panel& panel, std::string_view name) { return panel_stage(panel, name) != 0; }

std::string mode_text(u32 width, u32 height) { return std::to_string(width) + " X " + std::to_string(height); }
std::string line_count(i32 lines) { return lines ? std::to_string(lines) : "None"; }

// --- Sliders ---

void options_on_fx_volume_slider(Panel& panel, OptionsContext& context) {
  // Without the slider the old value is the fallback, so the preference stays as it is.
  context.preferences.fx_volume = value_of(panel, "FXVOL", context.preferences.fx_volume);
  context.host.apply();
}
void options_on_music_volume_slider(Panel& panel, OptionsContext& context) {
  context.preferences.music_volume = value_of(panel, "MUSICVOL", context.preferences.music_volume);
  context.host.apply();
}
void options_on_gamma_slider(Panel& panel, OptionsContext& context) {
  context.preferences.gamma = value_of(panel, "GAMMA", context.preferences.gamma);
  context.host.apply();
}
void options_on_video_mode_slider(Panel& panel, OptionsContext& context) {
  const auto index = static_cast<std::size_t>(value_of(panel, "VIDSLDR", 0));
  // The list is empty in a match, and an index beyond it is ignored. The cast turns a negative
  // value into a huge one, which is refused here too.
  if (index >= context.modes.size()) return;
  context.preferences.display_width = static_cast<u32>(context.modes[index].width);
  context.preferences.display_height = static_cast<u32>(context.modes[index].height);
  show(panel, "VIDVAL", mode_text(context.preferences.display_width, context.preferences.display_height));
}
void options_on_game_speed_slider(Panel& panel, OptionsContext& context) {
  // A locked speed leaves the preference alone, wherever the slider stands.
  if (context.game_speed_locked) return;
  // Speed 0 is never stored; the lowest is 1. In a match the host gets the new speed at once,
  // while in the menus only the preference changes.
  const i32 speed = std::max(value_of(panel, "GAME", context.preferences.game_speed), 1);
  context.preferences.game_speed = static_cast<u16>(speed);
  if (context.in_match) context.host.set_game_speed(speed);
}
void options_on_scroll_speed_slider(Panel& panel, OptionsContext& context) {
  context.preferences.scroll_speed =
      static_cast<u8>(std::max(value_of(panel, "SCREEN", context.preferences.scroll_speed), 1));
}
void options_on_max_lines_slider(Panel& panel, OptionsContext& context) {
  // Zero is allowed here, unlike for the speeds, and the label shows it as "None".
  context.preferences.text_lines = std::max(value_of(panel, "MAXLINES", context.preferences.text_lines), 0);
  show(panel, "MAXLINESTEXT", line_count(context.preferences.text_lines));
}
void options_on_text_scroll_slider(Panel& panel, OptionsContext& context) {
  context.preferences.text_scroll = value_of(panel, "TXTSCROL", context.preferences.text_scroll);
  show(panel, "TEXTSCROLLTEXT", std::to_string(context.preferences.text_scroll) + " secs");
}

// --- Pages ---

void options_update_sound_state(Panel& panel, const Preferences& preferences) {
  const u8 mode = preferences.sound_flags & options::sound::mode_mask;
  panel_set_stage(panel, "MODE", mode);
  panel_set_active(panel, "VOLTEXT", mode != 0);
  for (const char* name : {"FXVOL", "TEST", "SPEECH"}) panel_set_disabled(panel, name, mode == 0);
}

void options_enter_sound(Panel& panel, OptionsContext& context) {
  const Preferences& preferences = context.preferences;
  choose_tab(panel, "SOUND");
  bind_slider(panel, "FXVOL", 64, preferences.fx_volume, options_on_fx_volume_slider);
  // The button has one stage for each step of five: a `unit_chat` of 10 shows stage 2. With the
  // speech bit off it shows stage 0, whatever the number says.
  const bool speech = (preferences.sound_flags & options::sound::speech) != 0;
  panel_set_stage(panel, "SPEECH", speech ? preferences.unit_chat / chat_step : 0);
  options_update_sound_state(panel, preferences);
}

void options_hide_controls_with_prefix(Panel& panel, std::string_view prefix) {
  // `last` is the index of the last control in use, so the count is one more.
  for (const Control& control : std::span{panel.controls}.first(static_cast<std::size_t>(panel.last) + 1)) {
    if (control_name(control).starts_with(prefix)) panel_set_active(panel, control_name(control), false);
  }
}

void enter_visuals(Panel& panel, OptionsContext& context) {
  const Preferences& preferences = context.preferences;
  choose_tab(panel, "VISUALS");
  const auto flag = [&](u16 bit) { return static_cast<u8>((preferences.visual_flags & bit) != 0); };
  panel_set_stage(panel, "ANTI", flag(options::visual::anti_aliasing));
  // One bit stands for all three kinds of shadow, because a click on this button sets or clears
  // them together.
  panel_set_stage(panel, "BSHADOWS", flag(options::visual::feature_shadows));
  panel_set_stage(panel, "SHADING", flag(options::visual::shading));
  bind_slider(panel, "GAMMA", 20, preferences.gamma, options_on_gamma_slider);

  if (context.in_match) {  // which keeps the screen that it has
    // Emptied so that the video slider's handler finds no mode to choose, even if a list was left
    // from the menus.
    context.modes.clear();
    for (const char* prefix : {"MAP", "VID"}) options_hide_controls_with_prefix(panel, prefix);
    return;
  }
  auto& modes = context.modes = context.host.list_display_modes();
  // The sort returns how many modes to keep, and the list is cut to that number.
  modes.resize(static_cast<std::size_t>(present::world_renderer::sort_display_modes(
      modes.data(), static_cast<i32>(modes.size()), context.minimum_mode_height)));
  const auto now = std::find_if(modes.begin(), modes.end(), [&preferences](const auto& mode) {
    return static_cast<u32>(mode.width) == preferences.display_width &&
           static_cast<u32>(mode.height) == preferences.display_height;
  });
  const bool listed = now != modes.end();
  // Four modes give positions 0 to 3, and an empty list gives 0 instead of -1. If the present size
  // isn't in the list, the slider stands at 0 without a label, and the preferences keep their size
  // until the player moves it.
  bind_slider(panel, "VIDSLDR", std::max(static_cast<i32>(modes.size()) - 1, 0),
              listed ? static_cast<i32>(now - modes.begin()) : 0, options_on_video_mode_slider);
  if (listed) show(panel, "VIDVAL", mode_text(preferences.display_width, preferences.display_height));
}

void options_enter_speeds(Panel& panel, OptionsContext& context) {
  const Preferences& preferences = context.preferences;
  choose_tab(panel, "SPEEDS");
  bind_slider(panel, "GAME", 21, preferences.game_speed, options_on_game_speed_slider);
  bind_slider(panel, "SCREEN", 65, preferences.scroll_speed, options_on_scroll_speed_slider);
  bind_slider(panel, "MAXLINES", 30, preferences.text_lines, options_on_max_lines_slider);
  bind_slider(panel, "TXTSCROL", 40, preferences.text_scroll, options_on_text_scroll_slider);
  panel_set_stage(panel, "UNITCHAT", preferences.unit_chat_text / chat_step);
  panel_set_stage(panel, "LEFTCLICK", static_cast<u8>(preferences.interface_type));
  // The handlers write these labels only when a slider moves, so the first texts are set here.
  show(panel, "MAXLINESTEXT", line_count(preferences.text_lines));
  show(panel, "TEXTSCROLLTEXT", std::to_string(preferences.text_scroll) + " secs");
}

void options_enter_music(Panel& panel, OptionsContext& context) {
  const Preferences& preferences = context.preferences;
  choose_tab(panel, "MUSIC");
  bind_slider(panel, "MUSICVOL", 64, preferences.music_volume, options_on_music_volume_slider);
  options_update_cd_controls(panel, preferences);
}

// --- Clicks ---

OptionsAnswer options_on_tab_click(Panel& panel, OptionsContext& context) {
  static constexpr struct {
    std::string_view name, sound;
    OptionsAnswer answer;
  } tabs[] = {
      {"PREV", "Options", OptionsAnswer::leave_keeping},   {"CANCEL", "Previous", OptionsAnswer::leave_discarding},
      {"MUSIC", "Options", OptionsAnswer::open_music},     {"SPEEDS", "Options", OptionsAnswer::open_speeds},
      {"VISUALS", "Options", OptionsAnswer::open_visuals}, {"SOUND", "Options", OptionsAnswer::open_sound}};
  for (const auto& tab : tabs) {
    if (!panel_selected_is(panel, tab.name)) continue;
    context.host.play_sound(tab.sound);
    if (tab.answer == OptionsAnswer::leave_discarding) {
      restore_all_options(context.state, context.preferences, context.entry_snapshot, context.store);
      context.host.apply();
    }
    return tab.answer;
  }
  return OptionsAnswer::stay;
}

// "UNDO" goes back to what the page had when the options opened, "RESTORE" to what the game comes with.
bool take_back(OptionsPanel page, const Panel& panel, OptionsContext& context) {
  const bool undo = panel_selected_is(panel, "UNDO");
  // False lets the click go on to the page's own handler; the tabs and music pages have nothing to
  // take back and end up there as well.
  if (!undo && !panel_selected_is(panel, "RESTORE")) return false;
  Preferences& preferences = context.preferences;
  switch (page) {
    case OptionsPanel::sound:
      undo ? restore_sound_options(preferences, context.entry_snapshot, context.store)
           : context.host.restore_sound_defaults();
      break;
    case OptionsPanel::visuals:
    case OptionsPanel::video_mode:
      undo ? restore_visual_options(context.state, preferences, context.entry_snapshot)
           : reset_visual_options(context.state, preferences);
      break;
    case OptionsPanel::speeds:
      undo ? restore_speed_options(preferences, context.entry_snapshot) : reset_speed_options(preferences);
      break;
    default:
      return false;
  }
  context.host.apply();
  context.host.play_sound("Options");
  // The caller then reopens the page, because its buttons and sliders still show the values from
  // before.
  return true;
}

OptionsAnswer options_on_sound_click(Panel& panel, OptionsContext& context) {
  Preferences& preferences = context.preferences;
  if (panel_selected_is(panel, "MODE")) {
    const u16 mode = static_cast<u16>(panel_stage(panel, "MODE")) & options::sound::mode_mask;
    // The old mode is cleared first; otherwise its bits would mix with the new ones.
    set_bits(preferences.sound_flags, options::sound::mode_mask, false);
    set_bits(preferences.sound_flags, mode, true);
    // Mode 0 goes to `sound_off` instead of `apply`. The store gets the placed mode for 2 alone,
    // so 0 and 1 both count as plain.
    mode ? context.host.apply() : context.host.sound_off();
    context.store.audio_mode(mode == 2 ? options::AudioMode::placed : options::AudioMode::plain);
    options_update_sound_state(panel, preferences);
  } else if (panel_selected_is(panel, "SPEECH")) {
    const i32 stage = panel_stage(panel, "SPEECH");
    set_bits(preferences.sound_flags, options::sound::speech, stage != 0);
    // The reverse of what `options_enter_sound` shows: stage 2 stores 10. Stage 0 stores 0 and
    // also clears the speech bit.
    preferences.unit_chat = static_cast<u8>(stage * chat_step);
  } else if (panel_selected_is(panel, "TEST")) {
    context.host.play_wave("sounds\\explode.wav");
    // Returns before the click sound, so that the test wave isn't joined by it.
    return OptionsAnswer::stay;
  } else {
    return options_on_tab_click(panel, context);
  }
  context.host.play_sound("Options");
  return OptionsAnswer::stay;
}

// Only the bits in the preferences change here; unlike the sound sliders, these buttons don't call
// `apply`.
OptionsAnswer options_on_visuals_click(Panel& panel, OptionsContext& context) {
  u16& flags = context.preferences.visual_flags;
  if (panel_selected_is(panel, "BSHADOWS")) {
    set_bits(flags, all_shadows, switched_on(panel, "BSHADOWS"));
  } else if (panel_selected_is(panel, "SHADING")) {
    set_bits(flags, options::visual::shading, switched_on(panel, "SHADING"));
  } else if (panel_selected_is(panel, "ANTI")) {
    set_bits(flags, options::visual::anti_aliasing, switched_on(panel, "ANTI"));
  } else if (!panel_selected_is(panel, "OK") || !base::same_letters(control_name(panel.controls[0]), "SELVMODE.GUI")) {
    // "OK" counts as handled only on the panel whose first control is named "SELVMODE.GUI"; on
    // another page it goes to the shared buttons, which don't know it, and the answer is to stay.
    return options_on_tab_click(panel, context);
  }
  context.host.play_sound("Options");
  return OptionsAnswer::stay;
}

OptionsAnswer options_on_speeds_click(Panel& panel, OptionsContext& context) {
  Preferences& preferences = context.preferences;
  if (panel_selected_is(panel, "UNITCHAT")) {
    preferences.unit_chat_text = static_cast<u8>(panel_stage(panel, "UNITCHAT") * chat_step);
  } else if (panel_selected_is(panel, "LEFTCLICK")) {
    preferences.interface_type = panel_stage(panel, "LEFTCLICK");
  } else {
    return options_on_tab_click(panel, context);
  }
  context.host.play_sound("Options");
  return OptionsAnswer::stay;
}

// The panel files of a page, in the menus and in a match, and the background that goes with it.
struct PageFiles {
  OptionsPanel page;
  std::string_view in_menus, in_match, background;
};
constexpr PageFiles pages[] = {
    {OptionsPanel::tabs, "startopt.gui", "prefs.gui", "options4x"},
    {OptionsPanel::sound, "sounds.gui", "soundsrt.gui", "optsound4x"},
    {OptionsPanel::visuals, "visuals.gui", "visualrt.gui", "optvisual4x"},
    {OptionsPanel::video_mode, "selvmode.gui", "selvmode.gui", "optvisual4x"},
    {OptionsPanel::speeds, "speeds.gui", "speedsrt.gui", "optinterface4x"},
    {OptionsPanel::music, "music.gui", "musicrt.gui", "optmusic4x"},
};
// The lookups below use the page's number as an index, so a row out of order would open the wrong
// file; this stops the build instead.
static_assert(base::rows_in_order(pages, &PageFiles::page));

}  // namespace

std::string_view options_panel_file(OptionsPanel page, bool in_match) {
  const PageFiles& files = pages[static_cast<std::size_t>(page)];
  return in_match ? files.in_match : files.in_menus;
}

std::string_view options_panel_background(OptionsPanel page) {
  return pages[static_cast<std::size_t>(page)].background;
}

// Shows which music controls can be used. With music off, the volume is disabled and the disc
// buttons are grayed.
void options_update_cd_controls(Panel& panel, const Preferences& preferences) {
  const bool on = (preferences.music_flags & options::music_mode) != 0;
  constexpr u8 by_situation = 4;
  panel_set_stage(panel, "NOTRAK", on);
  // Modes count from 1 and stages from 0: mode 4 shows stage 3, and modes 0 and 1 both show stage
  // 0.
  panel_set_stage(panel, "TRACKMODE", static_cast<u8>(std::max(preferences.cd_mode - 1, 0)));
  panel_set_disabled(panel, "MUSICVOL", !on);
  for (const char* name : {"CDPREV", "CDSTOP", "CDPLAY", "CDNEXT", "TRACKMODE"}) panel_set_grayed(panel, name, !on);
  // The track type matters in one mode only, so it stays gray in the others even while music is
  // on.
  panel_set_grayed(panel, "TRACKTYPE", !on || preferences.cd_mode != by_situation);
}

// To be called for each panel that opens, since the sliders of a new panel have no handlers yet.
// The tabs alone need nothing beyond the graying of "MUSIC".
void options_enter(OptionsPanel page, Panel& panel, OptionsContext& context) {
  if (context.music_grayed) panel_set_grayed(panel, "MUSIC", true);
  switch (page) {
    case OptionsPanel::tabs:
      return;
    case OptionsPanel::sound:
      return options_enter_sound(panel, context);
    case OptionsPanel::visuals:
    case OptionsPanel::video_mode:
      return enter_visuals(panel, context);
    case OptionsPanel::speeds:
      return options_enter_speeds(panel, context);
    case OptionsPanel::music:
      return options_enter_music(panel, context);
  }
}

OptionsAnswer options_click(OptionsPanel page, Panel& panel, OptionsContext& context) {
  // Without a selection nothing is touched, and the panel isn't marked for drawing.
  if (panel.selected == Panel::nothing) return OptionsAnswer::stay;
  panel.dirty = 1;
  // Tried before the page's handler, because "UNDO" and "RESTORE" are shared by several pages and
  // would be unknown to it.
  if (take_back(page, panel, context)) {
    panel_clear_selection(panel);
    return OptionsAnswer::reopen;
  }
  OptionsAnswer answer = OptionsAnswer::stay;
  switch (page) {
    case OptionsPanel::sound:
      answer = options_on_sound_click(panel, context);
      break;
    case OptionsPanel::visuals:
    case OptionsPanel::video_mode:
      answer = options_on_visuals_click(panel, context);
      break;
    case OptionsPanel::speeds:
      answer = options_on_speeds_click(panel, context);
      break;
    default:
      answer = options_on_tab_click(panel, context);
      break;
  }
  // Cleared only now, since the handlers find the button by the selection. If it stayed, the next
  // call would handle the same click again.
  panel_clear_selection(panel);
  return answer;
}

}  // namespace zq::ui::frontend
