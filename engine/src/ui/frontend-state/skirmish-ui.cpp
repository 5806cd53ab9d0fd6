/*
 * Runs the skirmish screen: shows the settings in its gadgets and turns clicks and a typed code
 * into changes of those settings. setup loads the menu, makes sure of a map and calls populate,
 * which adds the players' rows. handle_event then tries a click as start, as a way back, as a
 * press on a row and last as a rule button. A gadget's name carries the row in its final digit and
 * the field in the rest. UiState keeps the number of gadgets without rows, so that a new player
 * count can drop the old rows and populate again.
 */
#include "ui/frontend-state/skirmish-ui.h"

#include <algorithm>
#include <stdexcept>

#include "present/text/game-text.h"
#include "ui/frontend-state/skirmish-slots.h"

namespace zq::ui::frontend_state::skirmish_ui {
namespace {

constexpr i32 least_resources = 200, most_resources = 10'000, resource_step = 500;

struct Tooltip {
  const char* gadget;
  const char* text;
};

Tooltip commander_death_tooltip(const Preferences& p) {
  return {"CommanderDeath", p.skirmish_rules.commander_death ? "Game ends when commander is destroyed."
                                                             : "Game continues after Commander is destroyed."};
}
Tooltip start_location_tooltip(const Preferences& p) {
  return {"StartLocation", p.skirmish_location ? "Commanders are placed at pre-determined locations."
                                               : "Commanders are randomly placed on the battle field."};
}
Tooltip mapping_tooltip(const Preferences& p) {
  return {"Mapping", p.skirmish_rules.mapping ? "Terrain is blacked out until explored." : "Terrain is visible."};
}
Tooltip line_of_sight_tooltip(const Preferences& p) {
  const initialization::Rules& rules = p.skirmish_rules;
  return {"LineOfSight", !rules.line_of_sight  ? "All mapped terrain is visible."
                         : rules.los_type == 1 ? "Terrain elevations affect a unit's view."
                                               : "Terrain elevations do not affect a unit's view."};
}

void set_tooltip(const Tooltip& tooltip, Host& host) {
  host.set_tooltip(tooltip.gadget, host.translate_ui(tooltip.text));
}

// A rule that is on shows stage 0, one that is off stage 1. Line of sight has three stages: 0 off,
// 1 with elevations, 2 without. A click sets no stage in this code, but step_line_of_sight walks
// through the same order.
void show_rules(const Preferences& p, Host& host) {
  const initialization::Rules& rules = p.skirmish_rules;
  host.set_button_stage("StartLocation", p.skirmish_location ? 0 : 1);
  set_tooltip(start_location_tooltip(p), host);
  host.set_button_stage("CommanderDeath", rules.commander_death ? 0 : 1);
  set_tooltip(commander_death_tooltip(p), host);
  host.set_button_stage("Mapping", rules.mapping ? 0 : 1);
  set_tooltip(mapping_tooltip(p), host);
  host.set_button_stage("LineOfSight", !rules.line_of_sight ? 0 : rules.los_type == 1 ? 1 : 2);
  set_tooltip(line_of_sight_tooltip(p), host);
}

void show_difficulty(Preferences& p, Host& host) {
  constexpr const char* labels[] = {"Easy", "Medium", "Hard"};
  // The screen works on the shared difficulty, so it is first loaded with the skirmish one. A
  // value outside 0 to 2 shows nothing, and press_rule_button won't change it either.
  p.difficulty = p.skirmish_difficulty;
  if (p.difficulty < 0 || p.difficulty > 2) return;
  host.set_button_stage("Difficulty", p.difficulty);
  // The name table gives the index of a label, capped at 2 to stay within the three labels.
  host.select_difficulty_label(labels[std::min<u8>(host.difficulty_names().names[p.difficulty], 2)], 1);
}

// The tooltip's text is picked from the current rule, so callers have to change the rule before
// they build it.
void change_rule(const Tooltip& tooltip, Host& host) {
  set_tooltip(tooltip, host);
  host.refresh_help_text();
}

// From off to elevations to no elevations and back to off. Going off also puts los_type back to 1;
// the braces follow the field order of Rules and carry over the first two.
void step_line_of_sight(initialization::Rules& rules) {
  if (!rules.line_of_sight) {
    rules = {rules.commander_death, rules.mapping, 1, 1};
  } else if (rules.los_type == 1) {
    rules.los_type = 0;
  } else {
    rules = {rules.commander_death, rules.mapping, 0, 1};
  }
}

void step_resource(i32& value, bool up) {
  if (up) {
    // Up from 200 goes to 500, not 700, so that later steps stay on multiples of 500 until 10000.
    // Down, 1000 gives 500, but 500 isn't above 700 and so drops to 200.
    value = value == least_resources ? resource_step : std::min(value + resource_step, most_resources);
  } else {
    value = value > least_resources + resource_step ? value - resource_step : least_resources;
  }
}

// Holds references for the length of one handle_event call. Even a const Click lets the handlers
// change the settings, and the structured bindings that unpack it depend on the order of its
// members.
struct Click {
  Preferences& preferences;
  SkirmishSettings& settings;
  UiState& ui;
  const Event& event;
  Host& host;

  bool pressed(Button button) const { return host.button_result(event.menu, button); }
  void sound() const { host.play_ui_sound("Skirmish", 0); }
};

// True when the press was on one of the players' rows.
bool press_slot_widget(const Click& click, const std::string& widget, std::string_view field) {
  const auto& [preferences, settings, ui, event, host] = click;
  const i32 slot = ui.selected_slot;
  if (field == "Side") {
    click.sound();
    advance_side(settings, slot, ui.side_count);
    host.set_side_stage(widget, slot_at(settings, slot).side);
  } else if (field == "Player") {
    click.sound();
    cycle_player(settings, slot, host);
  } else if (field == "Allies") {
    click.sound();
    cycle_alliance(settings, slot, host);
  } else if (field == "Color") {
    click.sound();
    host.capture_input();
    cycle_color(settings, slot, host.event_button(event.menu) == 2, host);
  } else if (field == "Energy" || field == "Metal") {
    host.capture_input();
    click.sound();
    game_entry::SkirmishSlot& player = slot_at(settings, slot);
    i32& value = field == "Energy" ? player.energy : player.metal;
    step_resource(value, host.event_button(event.menu) != 2);
    host.set_text(event.menu, widget, std::to_string(value), 10);
  } else {
    return false;
  }
  return true;
}

void press_rule_button(const Click& click) {
  auto& [preferences, settings, ui, event, host] = click;
  initialization::Rules& rules = preferences.skirmish_rules;
  if (click.pressed(Button::commander_death)) {
    click.sound();
    rules.commander_death = !rules.commander_death;
    change_rule(commander_death_tooltip(preferences), host);
  } else if (click.pressed(Button::start_location)) {
    click.sound();
    preferences.skirmish_location = !preferences.skirmish_location;
    change_rule(start_location_tooltip(preferences), host);
  } else if (click.pressed(Button::mapping)) {
    click.sound();
    rules.mapping = !rules.mapping;
    change_rule(mapping_tooltip(preferences), host);
  } else if (click.pressed(Button::line_of_sight)) {
    click.sound();
    step_line_of_sight(rules);
    change_rule(line_of_sight_tooltip(preferences), host);
  } else if (click.pressed(Button::select_map)) {
    click.sound();
    host.select_cursor_animation(cursor::hourglass);
    host.open_map_selection();
  } else if (click.pressed(Button::difficulty)) {
    host.play_ui_sound("SKirmish", 0);
    i32& difficulty = preferences.difficulty;
    // Both values move together, or show_difficulty would bring the old one back the next time.
    // Hard, 2, wraps to 0.
    if (difficulty >= 0 && difficulty <= 2) preferences.skirmish_difficulty = difficulty = (difficulty + 1) % 3;
  }
}

// A map that was damaged since it was chosen is as good as gone.
bool can_select(const std::string& map, Host& host) {
  try {
    return host.select_map(map);
  } catch (const std::runtime_error&) {
    return false;
  }
}

}  // namespace

void setup(State&, SkirmishSettings& settings, Preferences& preferences, UiState& ui, Host& host) {
  host.clear_backbuffer();
  host.install_event_callback(host.load_menu("SKIRMISH.GUI"));
  host.load_background("Skirmsetup4x");
  show_difficulty(preferences, host);
  host.invalidate_menu();
  if (!can_select(settings.map_name, host)) {
    host.select_map_index(0);
    const std::string name = host.selected_map_name();
    // Leaves room for a closing zero in 256 bytes, so 255 characters is the longest name. The
    // check comes before the settings take the name.
    if (name.size() >= 256 || name.find('\0') != std::string::npos) {
      throw std::runtime_error("selected map name exceeds the game's string field");
    }
    settings.map_name = name;
  }
  populate(settings, preferences, ui, host);
  // Comes after populate, because a typed code relies on the base_widget_count that populate
  // records.
  host.install_input_callback();
  host.set_input_enabled(true);
  host.add_menu_flags(64);
  host.select_cursor_animation(cursor::normal);
}

void populate(SkirmishSettings& settings, const Preferences& preferences, UiState& ui, Host& host) {
  // Has to be read before the rows are added, as handle_player_count_code cuts the menu back to
  // this count.
  ui.base_widget_count = static_cast<u16>(host.widget_count());
  create_slot_widgets(settings, host);
  // With nobody playing, the match becomes a human against a computer. This has to happen before
  // show_slot, which disables the fields of open rows.
  if (all_slots_disabled(settings)) {
    settings.slots[0].controller = game_entry::controller::human;
    settings.slots[1].controller = game_entry::controller::computer;
  }
  const u16 icons = host.team_icon_frame_count().value_or(0);
  for (u16 frame = 0; frame < icons; ++frame) host.zero_team_icon_frame_origin(frame);
  i32 index = 0;
  for (const game_entry::SkirmishSlot& slot : slots_in_use(settings)) show_slot(slot, index++, host);
  update_alliance_images(settings, host);
  show_rules(preferences, host);
  host.set_text(host.frontend_menu(), "MapName", present::file_name_text(settings.map_name), 0);
  host.invalidate_menu();
}

bool handle_event(State& state, SkirmishSettings& settings, Preferences& preferences, UiState& ui, const Event& event,
                  Host& host) {
  if (event.code == main_menu::menu_left) return false;
  const std::string widget = host.selected_widget_name(event).substr(0, 16);
  if (widget.empty()) throw std::runtime_error("empty skirmish selected widget name");
  const char last = widget.back();
  // "Metal3" selects slot 3; a name without a final digit selects slot 0.
  ui.selected_slot = last >= '0' && last <= '9' ? last - '0' : 0;

  const Click click{preferences, settings, ui, event, host};
  if (click.pressed(Button::start)) {
    return game_entry::start_selected_skirmish(state, settings, event.menu, host);
  }
  if (click.pressed(Button::previous_menu)) {
    host.play_ui_sound("Previous", 0);
    host.select_cursor_animation(cursor::hourglass);
    state.pending_signal = signal::back;
    return false;
  }
  // The last character is dropped unseen: "Metal3" gives "Metal", while "Mapping" gives "Mappin",
  // which fits no field and so goes on to the rule buttons.
  if (!press_slot_widget(click, widget, std::string_view{widget}.substr(0, widget.size() - 1))) {
    press_rule_button(click);
  }
  host.clear_event_selection(event.menu);
  return false;
}

void handle_player_count_code(State& state, SkirmishSettings& settings, Preferences& preferences, UiState& ui,
                              std::span<u8, 15> history, Host& host, initialization::PreferencesHost& store) {
  // The marker must stand right before the numeral, so "+VIII" never counts as III. Typed letter
  // by letter it sets 5, 6, 7 and then 8 players, because V, VI and VII leave the history in place
  // for a longer code.
  constexpr struct {
    std::string_view numeral;
    u32 players;
    bool complete;  // no longer code begins with it
  } codes[] = {{"III", 3, true},  {"IV", 4, true},   {"V", 5, false}, {"VI", 6, false},
               {"VII", 7, false}, {"VIII", 8, true}, {"IX", 9, true}, {"X", 10, true}};
  const std::string_view typed{reinterpret_cast<const char*>(history.data()), history.size()};
  for (const auto& code : codes) {
    if (!typed.ends_with(player_count_marker + std::string{code.numeral})) continue;
    if (code.complete) std::ranges::fill(history, u8{0});
    // Saves under the old count, before slot_count changes and the load refills the settings.
    initialization::save_preferences(state, settings, preferences, store);
    settings.slot_count = code.players;
    initialization::write_skirmish_player_count(settings, store);
    initialization::load_preferences(state, settings, preferences, store, initialization::base_display_mode_setting);
    settle_slots(settings, ui.side_count);
    // Drops the old rows first. Otherwise populate would count them as part of the bare screen and
    // add the new ones on top.
    host.set_widget_count(static_cast<i16>(ui.base_widget_count));
    populate(settings, preferences, ui, host);
    host.play_ui_sound(player_count_sound, 0);
    host.invalidate_menu();
    return;
  }
}

}  // namespace zq::ui::frontend_state::skirmish_ui
