/*
 * Turns settings into positions of sliders, strips, choice lists and switches, and writes a moved
 * control back into the settings. Tables give the ranges and captions; member_of finds the field,
 * and number_in and put_number read and write it as a whole number whatever its type. Slider stops
 * count from 0, and stops_of, stop_of and set_stop share the range from scale_now, so they need
 * the same ceilings to agree. step moves a control by one place through these same getters and
 * setters. Apart from the settings passed in, the one thing kept between calls is the list of
 * offered languages.
 */
#include "ui/engine-settings/dialog/controls.h"

#include <SDL3/SDL.h>

#include <algorithm>

#include "data/languages.h"
#include "ui/engine-settings/dialog/hints.h"
#include "ui/engine-settings/settings-keys.h"

namespace zq::ui::engine_settings {
namespace {

using data::languages::Language;

// --- Sliders ---

struct Key {
  // The SDL key code is what the settings store; the name is what the slider shows.
  i32 code;
  std::string_view name;
};
// The place in this list is the slider's stop, so reordering moves the stops but leaves stored
// keys valid. A stored key that is not listed shows as the first entry, Alt.
constexpr Key option_keys[] = {
    {SDLK_LALT, "Alt"}, {SDLK_LCTRL, "Ctrl"}, {SDLK_LSHIFT, "Shift"}, {SDLK_TAB, "Tab"},
    {SDLK_B, "B"},      {SDLK_C, "C"},        {SDLK_E, "E"},          {SDLK_F, "F"},
    {SDLK_G, "G"},      {SDLK_Q, "Q"},        {SDLK_R, "R"},          {SDLK_V, "V"},
    {SDLK_X, "X"},      {SDLK_Z, "Z"},        {SDLK_SLASH, "/"},      {SDLK_BACKSLASH, "\\"}};

constexpr std::string_view sound_modes[] = {"Off", "Stereo", "Spatial"};
constexpr std::string_view amounts[] = {"Off", "Some", "All"};
// The scale of this setting starts at 1, so "Sequential" stands for 1 and "Situation" for 4.
constexpr std::string_view playbacks[] = {"Sequential", "Random", "Selected", "Situation"};
constexpr std::string_view categories[] = {"Quiet", "Battle", "Victory", "Defeat"};
constexpr std::string_view buttons[] = {"Left click", "Right click"};
constexpr std::string_view patrol_words[] = {"Reclaim only", "Both", "Assist only"};
constexpr std::string_view guard_words[] = {"Stay", "Normal", "Scatter"};
constexpr std::string_view backgrounds[] = {"None", "Text", "Solid"};

// Values from `least` to `most` in steps; screen sizes and keys count by their place in a list.
struct Scale {
  // The step must not be 0, as the stops are found by dividing by it. `most` need not lie on a
  // step: the last stop is then the highest step below it.
  i32 least = 0, most = 1, step = 1;
  std::span<const std::string_view> words = {};  // by value, from `least` on
  std::string_view unit = {};                    // a word in the interface's language
  std::string_view sign = {};                    // as it is
};

// The full range, before the ceilings or the mod narrow it; code that moves a slider goes through
// scale_now instead.
Scale scale_of(Setting setting) {
  using enum Setting;
  switch (setting) {
    // Each step adds the standard number once more, so stop 0 is 1x and stop 2 is 3x.
    case pathfinding_cycles:
      return {standard_path_search_nodes, standard_path_search_nodes * highest_path_search_factor,
              standard_path_search_nodes};
    case unit_limit:
      return {50, standard_unit_limit_ceiling, 50, {}, "per player"};
    case max_frame_rate:
      return {lowest_max_fps, highest_max_fps, 5, {}, "fps"};
    case screen_size:
      // Counts places in the list of sizes, not pixels; set_stop turns the place back into a size.
      return {0, static_cast<i32>(screen_sizes().size()) - 1};
    case text_size:
    case pointer_speed:
      return {50, 300, 10, {}, {}, "%"};
    case gyro_speed:
      return {50, 400, 10, {}, {}, "%"};
    case hold_delay:
      return {lowest_touch_hold_ms, highest_touch_hold_ms, 50, {}, "ms"};
    case snap_override_key:
    case autoclick_key:
    case rotate_build_key:
      return {0, static_cast<i32>(std::size(option_keys)) - 1};
    case patrol_hold_position:
    case patrol_maneuver:
    case patrol_roam:
      return {0, 2, 1, patrol_words};
    case guard_hold_position:
    case guard_maneuver:
    case guard_roam:
      return {0, 2, 1, guard_words};
    case mex_snap_radius:
    case wreck_snap_radius:
      return {0, 9, 1, {}, "cells"};
    case resource_bar_background:
      return {0, 2, 1, backgrounds};
    case sound_mode:
      return {0, 2, 1, sound_modes};
    case effects_volume:
    case music_volume:
      return {0, 64};
    case unit_speech_frequency:
    case unit_response_text:
      return {0, 2, 1, amounts};
    case music_playback:
      return {1, 4, 1, playbacks};
    case music_track:
      return {1, 99};
    case track_category:
      return {0, 3, 1, categories};
    case game_speed:
      return {1, 21};
    case map_scroll_speed:
      return {1, 65};
    case message_lines:
      return {0, 30};
    case message_duration:
      return {0, 40, 1, {}, {}, " s"};
    case brightness:
      return {0, 20};
    case order_mouse_button:
      return {0, 1, 1, buttons};
    default:
      return {};
  }
}

// Any setting other than the first radius gets the wreck limit, so ask is_snap_radius before
// relying on the answer.
i32 snap_limit(const EngineSettings& settings, Setting setting) {
  const ModOptions& options = settings.mod_options;
  return setting == Setting::mex_snap_radius ? options.mex_snap_limit : options.wreck_snap_limit;
}
bool is_snap_radius(Setting setting) {
  return setting == Setting::mex_snap_radius || setting == Setting::wreck_snap_radius;
}
// Relies on the key settings standing side by side in the enum. A setting inserted between them
// would be read and written as a key code.
bool is_key(Setting setting) { return setting >= Setting::snap_override_key && setting <= Setting::rotate_build_key; }

// The scale as far as it can be used now.
Scale scale_now(const EngineSettings& settings, Setting setting, const Ceilings& ceilings) {
  Scale scale = scale_of(setting);
  // A ceiling below 50 would turn the range upside down; with the larger of the two, the slider
  // keeps a single stop at 50.
  if (setting == Setting::unit_limit) scale.most = std::max<i32>(ceilings.unit_limit, scale.least);
  // A mod limit of 4 gives 0 to 4, and one above 9 leaves 9. A limit of 0 still gives 0 to 1, so
  // the slider keeps two stops; set_stop then sees to it that 0 is stored.
  if (is_snap_radius(setting)) scale.most = std::clamp(snap_limit(settings, setting), 1, scale.most);
  return scale;
}

// Something not found counts as place 0, which a caller cannot tell from a match with the first
// entry.
template <class Entries, class Found>
i32 place_in(const Entries& entries, Found found) {
  const auto entry = std::find_if(std::begin(entries), std::end(entries), found);
  return entry == std::end(entries) ? 0 : static_cast<i32>(entry - std::begin(entries));
}

// A Member holds a pointer to one of several field types. Enums and switches convert to a number;
// a field that cannot, such as a text, reads as 0.
i32 number_in(const Member& member) {
  return std::visit(
      [](auto pointer) -> i32 {
        if constexpr (requires { static_cast<i32>(*pointer); }) {
          return static_cast<i32>(*pointer);
        } else {
          return 0;
        }
      },
      member);
}
// The counterpart of number_in: a field that takes no number is left as it is. The cast to the
// field's own type checks no range, so callers clamp or take the value from a table first.
void put_number(const Member& member, i32 value) {
  std::visit(
      [value](auto pointer) {
        if constexpr (requires { static_cast<i32>(*pointer); }) {
          *pointer = static_cast<std::remove_cvref_t<decltype(*pointer)>>(value);
        }
      },
      member);
}

// Members are looked up in records that may change; these callers only read.
Member read_only(const EngineSettings& settings, Setting setting) {
  // Writing through the result would change settings the caller was promised stay constant.
  return member_of(const_cast<EngineSettings&>(settings), setting);
}

// The number the slider works with: for screen sizes and keys the place in their list, otherwise
// the stored value, not yet held to the scale.
i32 scale_value(const EngineSettings& settings, Setting setting) {
  if (setting == Setting::screen_size)
    return place_in(screen_sizes(), [&](ScreenSize size) { return size == settings.screen_size; });
  const i32 value = number_in(read_only(settings, setting));
  return is_key(setting) ? place_in(option_keys, [value](const Key& key) { return key.code == value; }) : value;
}

// --- Strips ---

constexpr Level anti_aliasing_levels[] = {{AntiAliasing::off, "Off"},
                                          {AntiAliasing::x2, "2x"},
                                          {AntiAliasing::x4, "4x"},
                                          {AntiAliasing::x8, "8x"},
                                          {AntiAliasing::x16, "16x"}};
// A level pairs the stored value with its caption. Its place in the list is its place on the
// strip, so levels can be reordered without changing what is stored.
constexpr Level acceleration_levels[] = {
    {HardwareAcceleration::off, "Off"}, {HardwareAcceleration::basic, "Basic"}, {HardwareAcceleration::full, "Full"}};
constexpr Level touch_drag_levels[] = {
    {TouchDrag::automatic, "Automatic", {"Automatic: a selection box on a tablet,", "scrolling on a phone."}},
    {TouchDrag::box, "Box", {"A drag draws a selection box;", "two fingers scroll the map."}},
    {TouchDrag::scroll, "Scroll", {"A drag scrolls the map;", "hold, then drag, for a selection box."}}};
constexpr Level latch_levels[] = {
    {TouchLatches::stay_on, "Stay on", {"A tapped QUEUE, ADD or x5 stays on", "until it is tapped again."}},
    {TouchLatches::one_action,
     "One action",
     {"A tapped QUEUE, ADD or x5 turns off", "after the next order or selection."}}};
constexpr Level control_size_levels[] = {
    {ControlSize::standard, "Standard"}, {ControlSize::large, "Large"}, {ControlSize::larger, "Larger"}};
constexpr Level scheme_levels[] = {
    {PadScheme::trackpads,
     "Trackpads",
     {"The right trackpad points and the left one moves", "the map; a pad without trackpads plays Sticks."}},
    {PadScheme::sticks, "Sticks", {"The right stick moves the pointer and the left", "stick the map."}}};
constexpr Level trackpad_levels[] = {
    {RightTrackpad::relative, "Relative", {"The pointer moves as the thumb slides."}},
    {RightTrackpad::absolute, "Absolute", {"Each point of the pad is a point of the view."}}};
constexpr Level pointer_acceleration_levels[] = {
    {PointerAcceleration::off, "Off"}, {PointerAcceleration::low, "Low"}, {PointerAcceleration::high, "High"}};
constexpr Level right_stick_levels[] = {
    {RightStick::zoom,
     "Zoom",
     {"Up and down zoom about the pointer; a flick left", "or right turns the build page while building."}},
    {RightStick::pointer, "Pointer", {"The right stick moves the pointer, as in the", "Sticks scheme."}},
    {RightStick::nothing, "Nothing", {"The right stick does nothing."}}};
constexpr Level haptics_levels[] = {
    {PadHaptics::off, "Off"}, {PadHaptics::light, "Light"}, {PadHaptics::strong, "Strong"}};
constexpr Level menu_scaling_levels[] = {
    {MenuScaling::sharp, "Sharp", {"The menus fill the window, every pixel", "as wide as the next."}},
    {MenuScaling::whole_steps,
     "Whole steps",
     {"The largest whole-number scale that fits:", "smaller menus, every pixel square."}},
    {MenuScaling::unfiltered,
     "Unfiltered",
     {"The menus fill the window, unfiltered,", "as the game always drew them."}}};

// Searches by stored value, since a level's place need not equal its number. An unknown value, or
// an empty list, gives 0.
std::size_t level_of(std::span<const Level> levels, i32 value) {
  const auto found = std::ranges::find(levels, value, &Level::value);
  return found == levels.end() ? 0 : static_cast<std::size_t>(found - levels.begin());
}

// --- Choices ---

constexpr Level gyro_choices[] = {{GyroPointer::off, "Off"},
                                  {GyroPointer::right_pad, "While the right pad is touched"},
                                  {GyroPointer::right_stick, "While the right stick is touched"},
                                  {GyroPointer::always, "Always"}};
constexpr Level prompt_choices[] = {
    {ButtonPrompts::automatic, "Automatic"}, {ButtonPrompts::steam_deck, "Steam Deck"},
    {ButtonPrompts::xbox, "Xbox"},           {ButtonPrompts::playstation, "PlayStation"},
    {ButtonPrompts::nintendo, "Nintendo"},   {ButtonPrompts::off, "Off"}};

// The language is missing here because its list is made at run time; functions on choices treat it
// apart. Settings without choices get an empty list.
std::span<const Level> choices_of(Setting setting) {
  if (setting == Setting::gyro_pointer) return gyro_choices;
  if (setting == Setting::button_prompts) return prompt_choices;
  return {};
}

}  // namespace

i32 stops_of(const EngineSettings& settings, Setting setting, const Ceilings& ceilings) {
  const Scale scale = scale_now(settings, setting, ceilings);
  // A last part of a step gets no stop. With a ceiling of 1040 units, 990 / 50 is 19, which makes
  // 20 stops, the last at 1000.
  return (scale.most - scale.least) / scale.step + 1;
}

// Rounds to the nearest stop, upwards from the middle. On the text size scale, from 50 in steps of
// 10, 124 gives (74 + 5) / 10 = 7, the stop of 120, and 125 gives 8, the stop of 130.
i32 stop_of(const EngineSettings& settings, Setting setting, const Ceilings& ceilings) {
  const Scale scale = scale_now(settings, setting, ceilings);
  // A stored value outside the present range shows at the nearer end; the setting itself stays
  // unchanged.
  const i32 value = std::clamp(scale_value(settings, setting), scale.least, scale.most);
  // Rounding can pass the end when the range is no whole number of steps: 1040 units under a
  // ceiling of 1040 give (990 + 25) / 50 = 20, while the last stop is 19.
  return std::min((value - scale.least + scale.step / 2) / scale.step, (scale.most - scale.least) / scale.step);
}

// The way back from stop_of: stop 7 of the text size stores 50 + 7 * 10 = 120. A value that lay
// between stops is lost once a stop is set.
void set_stop(EngineSettings& settings, Setting setting, i32 stop, const Ceilings& ceilings) {
  const Scale scale = scale_now(settings, setting, ceilings);
  // step passes -1 or one stop too many at the ends; this keeps the slider there and the list
  // lookups below within bounds.
  stop = std::clamp(stop, 0, (scale.most - scale.least) / scale.step);
  const i32 value = scale.least + stop * scale.step;
  if (setting == Setting::screen_size) {
    settings.screen_size = screen_sizes()[static_cast<std::size_t>(value)];
  } else if (is_key(setting)) {
    // Stores the key's code rather than its place, the form scale_value searches for.
    put_number(member_of(settings, setting), option_keys[value].code);
  } else {
    // Where the mod allows no snapping, the slider moves and nothing comes of it.
    const bool forbidden = is_snap_radius(setting) && snap_limit(settings, setting) <= 0;
    put_number(member_of(settings, setting), forbidden ? 0 : value);
  }
}

// Describes the stored value, not the stop the slider rests on, so a text size of 124 reads "124%"
// although its slider stands at 120.
std::string value_text(const EngineSettings& settings, Setting setting) {
  const i32 value = scale_value(settings, setting);
  const std::string number = std::to_string(value);
  switch (setting) {
    case Setting::pathfinding_cycles:
      return std::to_string(path_search_multiplier(settings.path_search_nodes)) + "x";
    case Setting::screen_size: {
      const ScreenSize size = settings.screen_size;
      // A size that tests as false stands for the desktop's own and has no numbers to show.
      return size ? std::to_string(size.width) + " x " + std::to_string(size.height) : translated("Desktop");
    }
    case Setting::snap_override_key:
    case Setting::autoclick_key:
    case Setting::rotate_build_key:
      // For keys, `value` is already the place in option_keys, and an unlisted key gives 0, so the
      // lookup stays in range.
      return std::string{option_keys[value].name};
    case Setting::effects_volume:
    case Setting::music_volume:
      // The volume runs to 64 and the percentage is cut, not rounded: 40 shows as 62%.
      return std::to_string(value * 100 / 64) + "%";
    default:
      break;
  }
  if (setting_row(setting).control != Control::slider) return {};
  // The full scale will do, because ceilings and mod limits change just the upper end, which is
  // not used below.
  const Scale scale = scale_of(setting);
  if (!scale.words.empty()) {
    const i32 last = static_cast<i32>(scale.words.size()) - 1;
    // Words count from the scale's lowest value: playback 2 is place 2 - 1 = 1, "Random". A stored
    // value outside the list takes the nearest word instead of reading past the end.
    return translated(scale.words[static_cast<std::size_t>(std::clamp(value - scale.least, 0, last))]);
  }
  // A unit is translated and set off by a space; a sign is added untranslated as it stands, so "
  // s" brings its own space.
  return scale.unit.empty() ? number + std::string{scale.sign} : number + " " + translated(scale.unit);
}

// A setting without a strip gets no levels, which strip_level answers with 0 and set_strip_level
// ignores.
Strip strip_of(Setting setting) {
  switch (setting) {
    case Setting::anti_aliasing:
      return {anti_aliasing_levels, 23};
    case Setting::hardware_acceleration:
      return {acceleration_levels, 34};
    case Setting::touch_drag:
      return {touch_drag_levels, 59};
    case Setting::touch_latches:
      return {latch_levels, 64};
    case Setting::control_size:
      return {control_size_levels, 53};
    case Setting::pad_scheme:
      return {scheme_levels, 60};
    case Setting::right_trackpad:
      return {trackpad_levels, 51};
    case Setting::pointer_acceleration:
      return {pointer_acceleration_levels, 34};
    case Setting::right_stick:
      return {right_stick_levels, 46};
    case Setting::pad_haptics:
      return {haptics_levels, 41};
    case Setting::menu_scaling:
      return {menu_scaling_levels, 71};
    default:
      return {};
  }
}

std::size_t strip_level(const EngineSettings& settings, Setting setting) {
  return level_of(strip_of(setting).levels, number_in(read_only(settings, setting)));
}

void set_strip_level(EngineSettings& settings, Setting setting, std::size_t level) {
  const std::span<const Level> levels = strip_of(setting).levels;
  // A level past the end becomes the last one, which step relies on when moving forward. The test
  // for an empty list comes first because size() - 1 would wrap round to a huge number.
  if (!levels.empty()) put_number(member_of(settings, setting), levels[std::min(level, levels.size() - 1)].value);
}

// Built at the first call and kept, so places in the list stay the same while the program runs. It
// holds pointers to the known languages, which therefore have to outlast it.
std::span<const Language* const> offered_languages() {
  static const std::vector<const Language*> offered = [] {
    std::vector<const Language*> languages;
    for (const Language& language : data::languages::known_languages())
      if (drawable(language)) languages.push_back(&language);
    return languages;
  }();
  return offered;
}

i32 choice_count(Setting setting) {
  // The extra choice is the system default at place 0, which moves each language up by one.
  const std::size_t count = setting == Setting::language ? offered_languages().size() + 1 : choices_of(setting).size();
  return static_cast<i32>(count);
}

i32 choice_index(const EngineSettings& settings, Setting setting) {
  if (setting == Setting::language) {
    const auto languages = offered_languages();
    const auto found = std::find_if(languages.begin(), languages.end(),
                                    [&](const Language* language) { return language->tag == settings.language; });
    // A stored tag that is not on offer, like that of the system default, shows as choice 0.
    return found == languages.end() ? 0 : static_cast<i32>(found - languages.begin()) + 1;
  }
  return static_cast<i32>(level_of(choices_of(setting), number_in(read_only(settings, setting))));
}

// Moving past either end stays at that end; choices do not wrap round.
void set_choice(EngineSettings& settings, Setting setting, i32 index) {
  const i32 count = choice_count(setting);
  // Without choices the upper bound below would be -1, under the lower one, which std::clamp does
  // not allow.
  if (!count) return;
  index = std::clamp(index, 0, count - 1);
  if (setting == Setting::language) {
    // Choice 1 is the first offered language, hence the 1 taken off; choice 0 stores the system
    // default instead of a particular language.
    settings.language = index ? offered_languages()[static_cast<std::size_t>(index) - 1]->tag : system_language;
  } else {
    put_number(member_of(settings, setting), choices_of(setting)[static_cast<std::size_t>(index)].value);
  }
}

// Captions are translated, but languages appear under their own native names. For the default, the
// system's language follows in brackets, or English when `system` is null.
std::string choice_text(Setting setting, i32 index, const Language* system) {
  if (index < 0 || index >= choice_count(setting)) return {};
  if (setting != Setting::language) return translated(choices_of(setting)[static_cast<std::size_t>(index)].caption);
  if (index) return std::string{offered_languages()[static_cast<std::size_t>(index) - 1]->native_name};
  return translated("System default") + " (" +
         std::string{(system ? *system : data::languages::english()).native_name} + ")";
}

i32 choice_field_width(Setting setting) { return setting == Setting::gyro_pointer ? 248 : 200; }

bool switch_on(const EngineSettings& settings, Setting setting) {
  const Member member = read_only(settings, setting);
  // Asking for the address gives null when the member is no switch, where asking for the value
  // would throw. It is a pointer to the stored pointer, hence the two stars.
  const auto* flag = std::get_if<bool*>(&member);
  return flag && **flag;
}

// A setting that is no switch is left alone, matching switch_on, which reads it as off.
void set_switch(EngineSettings& settings, Setting setting, bool on) {
  const Member member = member_of(settings, setting);
  if (const auto* flag = std::get_if<bool*>(&member)) **flag = on;
}

// Captions come back untranslated. A setting not named here gets the last one, so a new button
// with another caption needs its own case.
std::string_view button_text(Setting setting) {
  switch (setting) {
    case Setting::test_effects_volume:
      return "TEST";
    case Setting::previous_track:
      return "PREVIOUS";
    case Setting::play_track:
      return "PLAY";
    case Setting::stop_music:
      return "STOP";
    case Setting::next_track:
      return "NEXT";
    default:
      return "MANAGE…";
  }
}

// One step from the keyboard or a similar input would be lost at either end, since the setters
// clamp. A slider between stops is rounded first: a text size of 124 goes forward from the stop of
// 120 to 130.
void step(EngineSettings& settings, Setting setting, bool forward, const Ceilings& ceilings) {
  const i32 change = forward ? 1 : -1;
  switch (setting_row(setting).control) {
    case Control::choice:
      return set_choice(settings, setting, choice_index(settings, setting) + change);
    case Control::slider:
      return set_stop(settings, setting, stop_of(settings, setting, ceilings) + change, ceilings);
    case Control::strip: {
      // Worked out with a sign so that a step back from level 0 gives -1, which is raised to 0. As
      // a std::size_t it would wrap round and select the last level.
      const i32 level = static_cast<i32>(strip_level(settings, setting)) + change;
      return set_strip_level(settings, setting, static_cast<std::size_t>(std::max(level, 0)));
    }
    case Control::toggle:
      // The direction sets the switch instead of flipping it: forward turns it on, back turns it
      // off, and repeating either changes nothing.
      return set_switch(settings, setting, forward);
    default:
      return;
  }
}

}  // namespace zq::ui::engine_settings
