/*
 * Turns the text of stored preferences into engine settings and back. A table of keys gives each
 * entry a name, a reader and a writer: reading lets the table overwrite the defaults, and writing
 * compares the texts that two states of the settings produce. Choices go through tables of words,
 * and flags and numbers through one strict parser. The mod folders, the language, the developer
 * overrides and the final bounds of the unit limit depend on several keys or on the inputs, so
 * they are handled beside the table, after the defaults are in place.
 */
#include "ui/engine-settings/settings-keys.h"

#include <algorithm>

#include "base/ascii.h"
#include "base/enum-rows.h"
#include "data/languages.h"
#include "ui/engine-settings/plain-values.h"

namespace zq::ui::engine_settings {
namespace {

// --- The words of choices ---

template <class Choice>
constexpr std::nullptr_t words_of{};
// The words in these tables are what the preferences file holds. A changed word makes files with
// the old one unreadable for that key, which then falls back to its default.
template <>
constexpr base::EnumRow<HardwareAcceleration, std::string_view> words_of<HardwareAcceleration>[] = {
    {HardwareAcceleration::off, "off"}, {HardwareAcceleration::basic, "basic"}, {HardwareAcceleration::full, "full"}};
template <>
constexpr base::EnumRow<MenuScaling, std::string_view> words_of<MenuScaling>[] = {
    {MenuScaling::sharp, "sharp"}, {MenuScaling::whole_steps, "whole-steps"}, {MenuScaling::unfiltered, "unfiltered"}};
template <>
constexpr base::EnumRow<TouchDrag, std::string_view> words_of<TouchDrag>[] = {
    {TouchDrag::automatic, "automatic"}, {TouchDrag::box, "box"}, {TouchDrag::scroll, "scroll"}};
template <>
constexpr base::EnumRow<TouchLatches, std::string_view> words_of<TouchLatches>[] = {
    {TouchLatches::stay_on, "stay-on"}, {TouchLatches::one_action, "one-action"}};
template <>
constexpr base::EnumRow<ControlSize, std::string_view> words_of<ControlSize>[] = {
    {ControlSize::standard, "standard"}, {ControlSize::large, "large"}, {ControlSize::larger, "larger"}};
template <>
constexpr base::EnumRow<PadScheme, std::string_view> words_of<PadScheme>[] = {{PadScheme::trackpads, "trackpads"},
                                                                              {PadScheme::sticks, "sticks"}};
template <>
constexpr base::EnumRow<RightTrackpad, std::string_view> words_of<RightTrackpad>[] = {
    {RightTrackpad::relative, "relative"}, {RightTrackpad::absolute, "absolute"}};
template <>
constexpr base::EnumRow<PointerAcceleration, std::string_view> words_of<PointerAcceleration>[] = {
    {PointerAcceleration::off, "off"}, {PointerAcceleration::low, "low"}, {PointerAcceleration::high, "high"}};
template <>
constexpr base::EnumRow<RightStick, std::string_view> words_of<RightStick>[] = {
    {RightStick::zoom, "zoom"}, {RightStick::pointer, "pointer"}, {RightStick::nothing, "nothing"}};
template <>
constexpr base::EnumRow<GyroPointer, std::string_view> words_of<GyroPointer>[] = {
    {GyroPointer::off, "off"},
    {GyroPointer::right_pad, "right-pad"},
    {GyroPointer::right_stick, "right-stick"},
    {GyroPointer::always, "always"}};
template <>
constexpr base::EnumRow<PadHaptics, std::string_view> words_of<PadHaptics>[] = {
    {PadHaptics::off, "off"}, {PadHaptics::light, "light"}, {PadHaptics::strong, "strong"}};
template <>
constexpr base::EnumRow<ButtonPrompts, std::string_view> words_of<ButtonPrompts>[] = {
    {ButtonPrompts::automatic, "automatic"}, {ButtonPrompts::steam_deck, "steam-deck"},
    {ButtonPrompts::xbox, "xbox"},           {ButtonPrompts::playstation, "playstation"},
    {ButtonPrompts::nintendo, "nintendo"},   {ButtonPrompts::off, "off"}};

template <class Choice>
std::string_view word_of(Choice value) {
  // Checked while compiling, so a table whose rows fail it can't reach a running game.
  static_assert(base::rows_in_order(words_of<Choice>));
  return base::said_of(words_of<Choice>, value);
}
template <class Choice>
std::optional<Choice> choice_of(std::string_view word) {
  return base::value_of(words_of<Choice>, word);
}

// Takes only a text that is digits to its end after an optional sign: "60" and "+60" give 60,
// while "60fps", "-" and an empty text give nothing. Blanks aren't trimmed here, so " 60" gives
// nothing either.
std::optional<i32> stored_number(std::string_view text) {
  const LeadingNumber number = leading_number(text);
  if (!number.digits || !number.whole_text) return {};
  return number.value;
}

// --- The keys ---

struct Key {
  std::string_view name;
  // Must leave the setting alone when the text can't be read, as that is how a default survives a
  // bad entry.
  void (*read)(EngineSettings& settings, std::string_view text);
  // Writing compares these texts instead of the values, so two values with the same text count as
  // unchanged.
  std::string (*text)(const EngineSettings& settings);
};

// The member is a template argument, so the lambdas need no captures and convert to the plain
// function pointers of a key. That lets the whole table be a constant.
template <auto member>
constexpr Key flag(std::string_view name) {
  return {name,
          [](EngineSettings& settings, std::string_view text) {
            // A number above zero is on: "2" reads as on and would be written back as "1", while
            // "-1" reads as off.
            if (const auto number = stored_number(text)) settings.*member = *number > 0;
          },
          [](const EngineSettings& settings) { return std::string{settings.*member ? "1" : "0"}; }};
}

// Rounded to a multiple of `step` once it is within the limits.
template <auto member, i32 least, i32 most, i32 step = 1>
constexpr Key number(std::string_view name) {
  return {name,
          [](EngineSettings& settings, std::string_view text) {
            using Value = std::remove_cvref_t<decltype(settings.*member)>;
            // With a step of 50 and limits of 250 and 700, 374 becomes 350, 375 becomes 400 and
            // 9000 becomes 700. Clamping comes first, so the result stays within the limits only
            // if these are multiples of the step themselves. It also keeps the cast to a narrower
            // type from wrapping.
            if (const auto number = stored_number(text))
              settings.*member = static_cast<Value>((std::clamp(*number, least, most) + step / 2) / step * step);
          },
          [](const EngineSettings& settings) { return std::to_string(settings.*member); }};
}

template <auto member>
constexpr Key choice(std::string_view name) {
  using Choice = std::remove_cvref_t<decltype(EngineSettings{}.*member)>;
  return {name,
          [](EngineSettings& settings, std::string_view text) {
            // The comparison is with whole words of the table, and an unknown word changes
            // nothing.
            if (const auto value = choice_of<Choice>(text)) settings.*member = *value;
          },
          [](const EngineSettings& settings) { return std::string{word_of(settings.*member)}; }};
}

// Rounds down to a level that exists. The levels have to be listed from low to high, because each
// one that the number reaches replaces the one before.
void read_anti_aliasing(EngineSettings& settings, std::string_view text) {
  const auto number = stored_number(text);
  if (!number) return;
  // Set only once the number is readable: a number below the lowest level then means off, while
  // unreadable text keeps the default.
  settings.anti_aliasing = AntiAliasing::off;
  for (const AntiAliasing level : {AntiAliasing::x2, AntiAliasing::x4, AntiAliasing::x8, AntiAliasing::x16})
    if (*number >= static_cast<i32>(level)) settings.anti_aliasing = level;
}

// Earlier releases wrote a number.
void read_hardware_acceleration(EngineSettings& settings, std::string_view text) {
  if (const auto value = hardware_acceleration_from_text(text)) {
    settings.hardware_acceleration = *value;
  } else if (const auto number = stored_number(text)) {
    // A number can only tell on from off, so "1" and "2" both give full, and basic is reached by
    // its word alone.
    settings.hardware_acceleration = *number > 0 ? HardwareAcceleration::full : HardwareAcceleration::off;
  }
}

using S = EngineSettings;
// The language is read apart, as it needs to know whose preferences these are, and the unit limit the data's limits.
constexpr Key keys[] = {
    number<&S::path_search_nodes, standard_path_search_nodes, standard_path_search_nodes * highest_path_search_factor>(
        "zaqmire.path-search-nodes"),
    flag<&S::wheel_zoom>("zaqmire.wheel-zoom"),
    flag<&S::escape_opens_menu>("zaqmire.escape-opens-menu"),
    number<&S::unit_limit, 0, UINT16_MAX>("zaqmire.unit-limit"),
    number<&S::max_fps, lowest_max_fps, highest_max_fps>("zaqmire.max-fps"),
    {"zaqmire.anti-aliasing", read_anti_aliasing, [](const S& s) { return std::to_string(int(s.anti_aliasing)); }},
    flag<&S::frame_stats>(frame_stats_key),
    {"zaqmire.screen-size",
     [](S& s, std::string_view text) { s.screen_size = screen_size_from_text(text).value_or(s.screen_size); },
     [](const S& s) { return screen_size_text(s.screen_size); }},
    {"zaqmire.hardware-acceleration", read_hardware_acceleration,
     [](const S& s) { return std::string{word_of(s.hardware_acceleration)}; }},
    flag<&S::vertical_sync>("zaqmire.vertical-sync"),
    choice<&S::menu_scaling>("zaqmire.menu-scaling"),
    flag<&S::native_density>("zaqmire.native-density"),
    flag<&S::modern_fonts>("zaqmire.modern-fonts"),
    flag<&S::text_outline>("zaqmire.text-outline"),
    flag<&S::text_shadow>("zaqmire.text-shadow"),
    flag<&S::text_background>("zaqmire.text-background"),
    number<&S::text_size, 50, 300>("zaqmire.text-size"),
    {"zaqmire.language", [](S&, std::string_view) {}, [](const S& s) { return s.language; }},
    flag<&S::developer_mode>("zaqmire.developer-mode"),
    choice<&S::touch_drag>("zaqmire.touch-drag"),
    number<&S::touch_hold_delay, lowest_touch_hold_ms, highest_touch_hold_ms, 50>("zaqmire.touch-hold-delay"),
    choice<&S::touch_latches>("zaqmire.touch-latches"),
    flag<&S::touch_haptics>("zaqmire.touch-haptics"),
    flag<&S::touch_left_handed>("zaqmire.touch-left-handed"),
    flag<&S::game_files_backed_up>("zaqmire.game-files-backed-up"),
    choice<&S::touch_control_size>("zaqmire.touch-control-size"),
    choice<&S::pad_scheme>("zaqmire.pad-scheme"),
    choice<&S::pad_right_trackpad>("zaqmire.pad-right-trackpad"),
    number<&S::pad_pointer_speed, 50, 300, 10>("zaqmire.pad-pointer-speed"),
    choice<&S::pad_acceleration>("zaqmire.pad-acceleration"),
    choice<&S::pad_right_stick>("zaqmire.pad-right-stick"),
    choice<&S::pad_gyro>("zaqmire.pad-gyro"),
    number<&S::pad_gyro_speed, 50, 400, 10>("zaqmire.pad-gyro-speed"),
    choice<&S::pad_haptics>("zaqmire.pad-haptics"),
    choice<&S::pad_prompts>("zaqmire.pad-prompts"),
    flag<&S::pad_glide>("zaqmire.pad-glide"),
    flag<&S::pad_magnetism>("zaqmire.pad-magnetism"),
    flag<&S::pad_left_handed>("zaqmire.pad-left-handed"),
};

// The empty size is an entry like the others, so "desktop" is found by the same search as
// "640x480". A size that isn't listed here can be neither read from the file nor committed.
constexpr std::array<ScreenSize, 15> sizes{{{0, 0},
                                            {640, 480},
                                            {800, 600},
                                            {1024, 768},
                                            {1280, 1024},
                                            {1600, 1200},
                                            {1920, 1080},
                                            {1920, 1200},
                                            {2560, 1440},
                                            {2560, 1600},
                                            {3440, 1440},
                                            {3840, 2160},
                                            {5120, 1440},
                                            {5120, 2880},
                                            {7680, 4320}}};

// Null only for a missing key; an entry with an empty text is still found. The pointer leads into
// the map and is no longer valid once that entry is erased.
const std::string* find(const PreferenceMap& preferences, std::string_view key) {
  const auto found = preferences.find(std::string{key});
  return found == preferences.end() ? nullptr : &found->second;
}

// An empty value is kept as a missing key, so the next reading finds nothing and uses the default.
void set_or_erase(PreferenceMap& preferences, std::string_view key, const std::string& value) {
  if (value.empty()) {
    preferences.erase(std::string{key});
  } else {
    preferences[std::string{key}] = value;
  }
}

}  // namespace

EngineSettings read_settings(const PreferenceMap& preferences, const Inputs& inputs, bool switch_alt) {
  constexpr i32 most_units = 1500;
  // Everything has a valid value from here on, and the readers overwrite only what they can read.
  EngineSettings settings = default_settings(inputs);
  settings.select_groups_without_alt = switch_alt;
  for (const Key& key : keys)
    if (const std::string* text = find(preferences, key.name)) key.read(settings, *text);
  // The key itself allows 0 to 65535, and the data's limits come in here, for the default as well.
  // The upper bound is at least 1500 even where the data names less: with limits of 20 and 500, a
  // stored 1200 stays, 3000 becomes 1500 and 5 becomes 20.
  settings.unit_limit = static_cast<u16>(
      std::clamp<i32>(settings.unit_limit, inputs.units.min, std::max<i32>(inputs.units.max, most_units)));
  // Comes after the keys, so that a stored "0" can't switch off what the machine always needs.
  settings.native_density |= inputs.native_density_always;
  // The reader of this key in the table does nothing, so the language is settled here, including
  // the fallback for a missing entry.
  settings.language = stored_language(preferences, inputs.user_preferences);

  settings.picked_mod_directory = remembered_picked_folder(preferences);
  if (const std::string* folder = find(preferences, mod_directory_key)) {
    settings.mod_directory = *folder;
    const auto& offered = inputs.offered_mods;
    // A chosen folder outside the offered list counts as picked even if the key for picked folders
    // is missing. An empty folder means no mod and is left out.
    if (!folder->empty() && std::find(offered.begin(), offered.end(), *folder) == offered.end())
      settings.picked_mod_directory = *folder;
  }
  // Without an id there is no entry to look under, and the overrides keep their default.
  if (!inputs.overrides_id.empty()) {
    if (const std::string* text = find(preferences, overrides_key(inputs.overrides_id)))
      settings.hack_overrides = data::mod_profile::read_overrides(*text);
  }
  return settings;
}

// Changes single entries of the map and leaves all others as they are. The game's own options, the
// mod's options and the choice about groups without Alt have no key here, so changes to them
// aren't stored by this call.
void write_settings(PreferenceMap& preferences, const EngineSettings& before, const EngineSettings& after,
                    const EngineSettings& defaults, bool drop_defaults, std::string_view overrides_id) {
  // The first condition holds even when the folder didn't change, since an old entry that equals
  // the default has to go too. The defaults of default_settings have an empty folder, for which
  // the key is erased.
  if ((drop_defaults && after.mod_directory == defaults.mod_directory) || after.mod_directory != before.mod_directory)
    set_or_erase(preferences, mod_directory_key, after.mod_directory);
  if (after.picked_mod_directory != before.picked_mod_directory)
    set_or_erase(preferences, picked_mod_directory_key, after.picked_mod_directory);
  // Has to follow both writes above, because it compares the two stored folders. If A was picked
  // and B is now chosen, the entry for A is removed.
  if (remembered_picked_folder(preferences).empty()) preferences.erase(std::string{picked_mod_directory_key});

  for (const Key& key : keys) {
    const std::string text = key.text(after);
    // Tested before the comparison with `before`, so an unchanged value that equals its default is
    // dropped as well. If the default is 60 frames and the player goes from 90 back to 60, the key
    // disappears; without `drop_defaults` it would become "60".
    if (drop_defaults && text == key.text(defaults)) {
      preferences.erase(std::string{key.name});
    } else if (text != key.text(before)) {
      // A key that was missing stays missing while its setting is unchanged, so it goes on
      // following the default.
      preferences[std::string{key.name}] = text;
    }
  }
  if (!overrides_id.empty() && after.hack_overrides != before.hack_overrides) {
    const auto& overrides = after.hack_overrides;
    // Removing the last override erases the entry instead of storing a text for an empty list.
    set_or_erase(preferences, overrides_key(overrides_id),
                 overrides.empty() ? std::string{} : data::mod_profile::overrides_text(overrides));
  }
}

std::string stored_language(const PreferenceMap& preferences, bool user_preferences) {
  if (const std::string* stored = find(preferences, "zaqmire.language")) {
    const std::string_view tag = trimmed(*stored);
    if (base::same_letters(tag, system_language)) return std::string{system_language};
    const data::languages::Language* language = data::languages::find_by_tag(tag);
    // Returns the tag as the language table spells it, not as it was stored. A language that can't
    // be drawn is treated like an unknown one.
    if (language && drawable(*language)) return std::string{language->tag};
  }
  // Reached for a missing, unknown or undrawable tag alike. Only a player's own preferences follow
  // the system; otherwise the result is English on every machine.
  return std::string{user_preferences ? system_language : data::languages::english().tag};
}

std::string remembered_picked_folder(const PreferenceMap& preferences) {
  const std::string* picked = find(preferences, picked_mod_directory_key);
  const std::string* chosen = find(preferences, mod_directory_key);
  // Changing the chosen folder alone is enough to make the picked one lapse, as the two texts then
  // differ.
  return picked && chosen && *picked == *chosen ? *picked : std::string{};
}

std::string overrides_key(std::string_view id) { return "zaqmire.hack-overrides." + std::string{id}; }

std::optional<ScreenSize> commit_screen_size(PreferenceMap& preferences, ScreenSize before, ScreenSize after) {
  // The test for an empty size is needed beside the search, because the list's first entry is the
  // empty size and would be found. So a change to the desktop's size returns nothing and leaves
  // the stored entry alone.
  if (before == after || !after || std::find(sizes.begin(), sizes.end(), after) == sizes.end()) return {};
  preferences["zaqmire.screen-size"] = screen_size_text(after);
  return after;
}

std::span<const ScreenSize> screen_sizes() { return sizes; }

std::string screen_size_text(ScreenSize size) {
  return size ? std::to_string(size.width) + "x" + std::to_string(size.height) : "desktop";
}

// Only the exact spelling counts: "1920x1080" is read, "1920 x 1080" and "1000x700" aren't.
// "desktop" gives a result that holds the empty size, so callers must test the optional and not
// the size within.
std::optional<ScreenSize> screen_size_from_text(std::string_view text) {
  for (const ScreenSize size : sizes)
    if (text == screen_size_text(size)) return size;
  return {};
}

std::string_view hardware_acceleration_text(HardwareAcceleration value) { return word_of(value); }
std::optional<HardwareAcceleration> hardware_acceleration_from_text(std::string_view text) {
  return choice_of<HardwareAcceleration>(text);
}

}  // namespace zq::ui::engine_settings
