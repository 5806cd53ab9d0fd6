/*
 * Moves the preferences and the skirmish setup between memory and the host's store of named
 * sections and keys. `load_preferences` reads group by group and uses a default where a key is
 * missing; some helpers also write that default to the store, others don't. `save_preferences`
 * writes the groups, while the mission flag and the skirmish player count have functions of their
 * own. `Section` ties a host to a section name and converts values in both directions. The slot
 * count must be known before the slots are read, as it decides which keys are asked for.
 */
#include "ui/frontend-state/preferences.h"

#include <algorithm>
#include <stdexcept>

#include "sim/match-runtime/legacy-records.h"

namespace zq::ui::frontend_state::initialization {
namespace {

using game_entry::SkirmishSlot;

// A limit is one more than the longest text, so 256 allows 255 characters.
constexpr u32 no_limit = UINT32_MAX, map_name_limit = 256;
constexpr i32 least_resources = 200, default_resources = 1000;

template <class Flags>
void set_flag(Flags& flags, unsigned bit, bool on) {
  flags = static_cast<Flags>(on ? flags | bit : flags & ~bit);
}

// One section of the host's store.
struct Section {
  PreferencesHost& host;
  std::string_view name;

  std::optional<u32> number(std::string_view key) const { return host.read_number(name, key); }
  i32 number_or(std::string_view key, i32 missing) const {
    // Signed numbers pass through the unsigned store unchanged: -1 is 4294967295 there and comes
    // back as -1.
    return static_cast<i32>(number(key).value_or(static_cast<u32>(missing)));
  }
  // A missing value is written, so that players find it in the file.
  i32 number_or_write(std::string_view key, i32 missing) const {
    if (const auto value = number(key)) return static_cast<i32>(*value);
    write(key, static_cast<u32>(missing));
    return missing;
  }
  // The lowest bit decides: a stored 2 is off and a 3 is on.
  bool odd(std::string_view key, bool missing) const { return number(key).value_or(missing ? 1u : 0u) & 1; }
  bool odd_or_write(std::string_view key, bool missing) const { return number_or_write(key, missing) & 1; }
  std::string text(std::string_view key, u32 limit) const {
    // The host is given the limit, but its answer is checked all the same, so a longer text throws
    // instead of being cut.
    return checked(host.read_string(name, key, limit).value_or(""), limit);
  }
  void write(std::string_view key, u32 value) const { host.write_number(name, key, value); }
  // A bool is taken here too, by promotion to int, and is stored as 0 or 1.
  void write(std::string_view key, i32 value) const { write(key, static_cast<u32>(value)); }
  void write(std::string_view key, const std::string& text) const { host.write_string(name, key, text); }
};

// Pairs the end of a key with a member of `Rules`, so loading and saving go through the same table
// and can't use different keys.
struct RuleKey {
  const char* suffix;
  i32 Rules::*value;
};
constexpr RuleKey rule_keys[] = {{"CommanderDeath", &Rules::commander_death},
                                 {"Mapping", &Rules::mapping},
                                 {"LineOfSight", &Rules::line_of_sight},
                                 {"LOSType", &Rules::los_type}};

void load_rules(const Section& section, const std::string& prefix, Rules& rules) {
  // The prefix Single with Mapping gives SingleMapping; a missing rule becomes 1 and is written.
  for (const RuleKey& key : rule_keys) rules.*key.value = section.number_or_write(prefix + key.suffix, 1);
}
void save_rules(const Section& section, const std::string& prefix, const Rules& rules) {
  for (const RuleKey& key : rule_keys) section.write(prefix + key.suffix, rules.*key.value);
}

void load_display(const Section& section, Preferences& p, const DisplayModeSetting& display) {
  const i32 type = section.number_or_write("Interface Type", 0);
  // Numbers above 1 become 1 in memory; the stored number stays.
  p.interface_type = type > 1 ? 1 : type;
  p.display_width = static_cast<u32>(section.number_or_write("DisplaymodeWidth", static_cast<i32>(display.width)));
  p.display_height = static_cast<u32>(section.number_or_write("DisplaymodeHeight", static_cast<i32>(display.height)));
  if (!display.tall) return;
  // On a tall display a smaller size is raised: 640 by 480 with a display of 1920 by 1080 gives
  // 1920 by 1080. Width and height are compared separately, and the raised size isn't written
  // here.
  p.display_width = std::max(p.display_width, display.width);
  p.display_height = std::max(p.display_height, display.height);
}

void load_sound(const Section& section, Preferences& p) {
  PreferencesHost& host = section.host;
  const auto mode = section.number("Sound Mode");
  if (!mode) section.write("Sound Mode", 1u);
  // With no stored mode the host is left as it is, though 1 is written and goes into the flags.
  host.audio_mode(!mode ? AudioMode::unchanged : *mode == 2 ? AudioMode::placed : AudioMode::plain);
  p.sound_flags = static_cast<u16>((p.sound_flags & ~sound::mode_mask) | (mode.value_or(1) & sound::mode_mask));
  host.mixing_buffers(section.number("MixingBuffers").value_or(8));
  set_flag(p.sound_flags, sound::restore_volume, section.odd("RestoreVolume", false));
  // Without the flag the stored volumes are ignored and the host keeps its own.
  if (!(p.sound_flags & sound::restore_volume)) return;
  if (const auto volume = section.number("WaveOutVolume")) host.wave_volume(*volume);
  if (const auto volume = section.number("CDAudioVolume")) host.cd_volume(*volume);
}

void load_visuals(const Section& section, Preferences& p) {
  set_flag(p.visual_flags, visual::anti_aliasing, section.odd_or_write("Anti-Alias", true));
  set_flag(p.visual_flags, visual::shadows, section.odd_or_write("Shadows", true));
  set_flag(p.visual_flags, visual::feature_shadows, section.odd_or_write("FeatureShadows", true));
  set_flag(p.visual_flags, visual::vehicle_shadows, section.odd_or_write("VehicleShadows", true));
  set_flag(p.visual_flags, visual::shading, section.odd_or_write("Shading", true));
  set_flag(p.visual_flags, visual::dithered_fog, section.odd_or_write("DitheredFog", false));
  const i32 gamma = section.number_or_write("Gamma", 12);
  // The change is in memory; the store keeps its 10 until the next save.
  p.gamma = gamma == 10 ? 12 : gamma;  // 10 was once the default, and too dark
  set_flag(p.visual_flags, visual::switch_alt, section.odd_or_write("SwitchAlt", false));
}

// A stored path that differs from the usual one wins. Otherwise the host's own directory is taken,
// if it has one, and failing that the usual path.
std::string image_directory(const Section& section) {
  PreferencesHost& host = section.host;
  const std::string user = host.user_name().value_or("");
  const std::string usual = host.application_directory() + "\\" + (user.empty() ? "user_images" : user);
  const std::string own = host.own_image_output_directory();
  // Not read through `text`, which would turn a missing key into an empty path.
  const auto stored = host.read_string(section.name, "Image Output Directory", no_limit);
  if (!own.empty() && (!stored || *stored == usual)) return own;
  return stored.value_or(usual);
}

void load_names(const Section& section, Preferences& p) {
  PreferencesHost& host = section.host;
  p.password = section.text("Password", 11);
  const std::string nickname = host.nickname_override_enabled() ? host.nickname_override() : "";
  // An override is cut to 16 characters so that it passes the limit of 17; a stored name of 17 or
  // more throws instead.
  p.nickname = nickname.empty() ? section.text("Nickname", 17) : checked(nickname.substr(0, 16), 17);
  const std::string game_name = host.game_name_override();
  p.game_name = game_name.empty() ? section.text("Game Name", 17) : checked(game_name.substr(0, 16), 17);
  p.image_output_directory = checked(image_directory(section), no_limit);
}

// The defaults here stay out of the store, in contrast to those of `number_or_write`.
void load_speeds_and_voices(const Section& section, Preferences& p) {
  p.movie_output_rate = section.number_or("Movie Output Rate", 10);
  p.text_lines = section.number_or("textlines", 10);
  p.text_scroll = section.number_or("textscroll", 10);
  p.mouse_speed = section.number_or("mousespeed", 10);
  p.game_speed = static_cast<u16>(section.number_or("gamespeed", 10));
  p.unit_chat = static_cast<u8>(section.number_or("unitchat", 10));
  p.unit_chat_text = static_cast<u8>(section.number_or("unitchattext", 5));
  set_flag(p.music_flags, music_mode, section.odd("musicmode", true));
  p.cd_mode = static_cast<u8>(section.number_or("cdmode", 4));
  set_flag(p.sound_flags, sound::acknowledgements, section.odd("ackfx", true));
  set_flag(p.sound_flags, sound::build_effects, section.odd("buildfx", true));
  set_flag(p.sound_flags, sound::speech, section.odd("speechfx", true));
  p.fx_volume = section.number_or("fxvol", 27);
  p.music_volume = section.number_or("musicvol", 32);
  set_flag(p.display_flags, game_option::clock_shown, section.odd("clock", false));
}

std::string skirmish_map(const Section& section) {
  PreferencesHost& host = section.host;
  // A stored name isn't looked up in the map list; the map screen copes with one that isn't there.
  // An empty name counts as stored.
  if (const auto stored = host.read_string(section.name, "SkirmishMap", map_name_limit)) {
    return checked(*stored, map_name_limit);
  }
  // With nothing stored, the first map of list 2 is used.
  host.select_map_list(2);
  host.select_map_index(0);
  const std::string name = checked(host.selected_map_name(), map_name_limit);
  // Comes after the name is read, since the name belongs to the list that is selected.
  host.select_map_list(0);
  section.write("SkirmishMap", name);
  return name;
}

i32 load_resources(const Section& section, const std::string& key) {
  const i32 value = section.number_or(key, default_resources);
  // Too little becomes the default and not the minimum: 150 gives 1000, while 200 stays 200.
  return value < least_resources ? default_resources : value;
}

std::string slot_prefix(u32 slot) { return "Player" + std::to_string(slot); }

// `slot_count` must already fit `slots`; `load_preferences` checks that, and the loop and the fill
// rely on it.
void load_slots(const Section& section, SkirmishSettings& skirmish) {
  for (u32 i = 0; i < skirmish.slot_count; ++i) {
    SkirmishSlot& slot = skirmish.slots[i];
    const std::string prefix = slot_prefix(i);
    slot.controller = section.number_or(prefix + "Controller", 0);
    // Sides take turns: by default slot 3 gets side 1, and below it color 3.
    slot.side = section.number_or(prefix + "Side", static_cast<i32>(i % 2));
    slot.color = section.number_or(prefix + "Color", static_cast<i32>(i));
    slot.ally_group = section.number_or(prefix + "AllyGroup", game_entry::no_alliance);
    slot.metal = load_resources(section, prefix + "Metal");
    slot.energy = load_resources(section, prefix + "Energy");
  }
  std::fill(skirmish.slots.begin() + skirmish.slot_count, skirmish.slots.end(), SkirmishSlot{});  // there were more
}

void save_slots(const Section& section, const SkirmishSettings& skirmish) {
  // Checked before the loop, so a count that is too large leaves the stored slots untouched.
  if (skirmish.slot_count > skirmish.slots.size()) {
    throw std::runtime_error("skirmish slot count exceeds the slot storage");
  }
  for (u32 i = 0; i < skirmish.slot_count; ++i) {
    const SkirmishSlot& slot = skirmish.slots[i];
    const std::string prefix = slot_prefix(i);
    section.write(prefix + "Controller", slot.controller);
    section.write(prefix + "Side", slot.side);
    section.write(prefix + "Color", slot.color);
    section.write(prefix + "AllyGroup", slot.ally_group);
    section.write(prefix + "Metal", slot.metal);
    section.write(prefix + "Energy", slot.energy);
  }
}

void save_sound(const Section& section, const Preferences& p) {
  PreferencesHost& host = section.host;
  const bool restore = p.sound_flags & sound::restore_volume;
  section.write("Sound Mode", p.sound_flags & sound::mode_mask);
  section.write("RestoreVolume", restore);
  section.write("MixingBuffers", host.mixing_buffer_count());
  // Without the flag, volumes that are already stored stay there.
  if (!restore) return;
  section.write("WaveOutVolume", host.wave_out_volume());
  section.write("CDAudioVolume", host.cd_audio_volume());
}

void save_visuals(const Section& section, const Preferences& p) {
  // Written as 1 or 0 whatever the place of the bit, since loading looks at the lowest bit of the
  // number.
  const auto flag = [&](std::string_view key, u16 bit) { section.write(key, (p.visual_flags & bit) ? 1u : 0u); };
  flag("Anti-Alias", visual::anti_aliasing);
  flag("Shadows", visual::shadows);
  flag("FeatureShadows", visual::feature_shadows);
  flag("VehicleShadows", visual::vehicle_shadows);
  flag("Shading", visual::shading);
  flag("DitheredFog", visual::dithered_fog);
  section.write("Difficulty", p.difficulty);
  section.write("Gamma", p.gamma);
  flag("SwitchAlt", visual::switch_alt);
}

void save_names(const Section& section, Preferences& p) {
  // The host can ask to keep the stored password, so that the one in memory doesn't replace it.
  if (!section.host.keep_stored_password()) section.write("Password", p.password);
  section.write("Nickname", p.nickname);
  section.write("Game Name", p.game_name);
  // This and the movie rate are written after a change alone, so a directory worked out at loading
  // doesn't become a stored choice.
  if (p.image_output_directory_changed) section.write("Image Output Directory", p.image_output_directory);
  if (p.movie_output_rate_changed) section.write("Movie Output Rate", p.movie_output_rate);
  // Cleared after the writes, so the next save skips both unless they change again. This is why
  // `p` isn't const.
  p.image_output_directory_changed = p.movie_output_rate_changed = 0;
}

// Movie Output Rate is loaded with these but saved by `save_names`, where its change flag is
// handled.
void save_speeds_and_voices(const Section& section, const Preferences& p) {
  section.write("unitchat", i32{p.unit_chat});
  section.write("unitchattext", i32{p.unit_chat_text});
  section.write("textlines", p.text_lines);
  section.write("textscroll", p.text_scroll);
  section.write("mousespeed", p.mouse_speed);
  section.write("gamespeed", i32{p.game_speed});
  section.write("clock", (p.display_flags & game_option::clock_shown) ? 1u : 0u);
  section.write("musicmode", (p.music_flags & music_mode) ? 1u : 0u);
  section.write("cdmode", i32{p.cd_mode});
  section.write("ackfx", (p.sound_flags & sound::acknowledgements) ? 1u : 0u);
  section.write("buildfx", (p.sound_flags & sound::build_effects) ? 1u : 0u);
  section.write("speechfx", (p.sound_flags & sound::speech) ? 1u : 0u);
  section.write("fxvol", p.fx_volume);
  section.write("musicvol", p.music_volume);
}

// Rules and map go to the general section and slots to their own, as in loading. The player count
// isn't written here.
void save_skirmish(const SkirmishSettings& skirmish, const Preferences& p, PreferencesHost& host) {
  const Section general{host, general_section};
  save_rules(general, "Skirmish", p.skirmish_rules);
  general.write("SkirmishLocation", p.skirmish_location);
  general.write("SkirmishDifficulty", p.skirmish_difficulty);
  general.write("SkirmishMap", skirmish.map_name);
  save_slots({host, skirmish_section}, skirmish);
}

}  // namespace

std::string checked(std::string text, u32 limit) {
  // A limit of 17 allows 16 characters. A NUL is refused as well, since a C string would end there
  // and lose the rest.
  if (text.size() >= limit || text.find('\0') != std::string::npos) {
    throw std::runtime_error("preference string exceeds the game's field capacity or contains NUL");
  }
  return text;
}

void load_preferences(State& state, SkirmishSettings& skirmish, Preferences& p, PreferencesHost& host,
                      const DisplayModeSetting& display) {
  const Section general{host, general_section};
  load_display(general, p, display);
  p.side = general.number_or_write("side", 0);
  p.difficulty = general.number_or_write("Difficulty", 1);
  p.scroll_speed =
      static_cast<u8>(std::clamp(general.number_or_write("scrollspeed", 32), 1, 255));  // at 0 the map stood still
  load_rules(general, "Single", p.single_rules);
  p.screen_chat = general.number_or_write("screenchat", 1);
  set_flag(p.visual_flags, visual::damage_bars, general.odd_or_write("damagebars", false));
  load_sound(general, p);
  load_visuals(general, p);
  load_names(general, p);
  load_speeds_and_voices(general, p);

  const u32 slots = general.number("NumSkirmishPlayers").value_or(4);
  // Has to come before `load_slots`, which uses the count to index `slots`.
  if (slots > skirmish.slots.size()) throw std::runtime_error("NumSkirmishPlayers exceeds the slot storage");
  skirmish.slot_count = slots;
  load_rules(general, "Multi", p.multi_rules);
  load_rules(general, "Skirmish", p.skirmish_rules);
  p.skirmish_difficulty = general.number_or_write("SkirmishDifficulty", 1);
  p.skirmish_location = general.number_or_write("SkirmishLocation", 1);
  skirmish.map_name = skirmish_map(general);
  load_slots({host, skirmish_section}, skirmish);

  state.play_movie_at_start = general.number_or("PlayMovie", 1);
  // Both numbers must match; a missing key equals no number and makes this false.
  const bool deep = general.number("DisplaymodeDepth") == 256u && general.number("Games") == 1u;
  // Clears bits 1 to 4 and puts 7 or 6 there, which adds 14 when `deep` is true and 12 otherwise.
  // The other bits stay.
  p.display_flags = static_cast<u16>((p.display_flags & ~30) | (deep ? 7 : 6) << 1);
  set_flag(p.mission_flags, all_missions, general.odd("AllMissions", false));
}

void save_preferences(const State& state, const SkirmishSettings& skirmish, Preferences& p, PreferencesHost& host) {
  const Section general{host, general_section};
  general.write("Interface Type", p.interface_type);
  general.write("DisplaymodeWidth", p.display_width);
  general.write("DisplaymodeHeight", p.display_height);
  general.write("side", p.side);
  general.write("FixedLocations", p.skirmish_location);
  general.write("scrollspeed", i32{p.scroll_speed});
  save_rules(general, "Single", p.single_rules);
  general.write("screenchat", p.screen_chat);
  general.write("damagebars", (p.visual_flags & visual::damage_bars) ? 1u : 0u);
  save_sound(general, p);
  save_visuals(general, p);
  save_names(general, p);
  save_speeds_and_voices(general, p);
  save_rules(general, "Multi", p.multi_rules);
  save_skirmish(skirmish, p, host);
  general.write("PlayMovie", state.play_movie_at_start);
}

// Stores this one flag without writing the other settings; `save_preferences` leaves it out.
void write_all_missions(const Preferences& preferences, PreferencesHost& host) {
  host.write_number(general_section, "AllMissions", preferences.mission_flags & all_missions);
}

// `save_preferences` leaves the count out as well, so a changed number of slots needs this call,
// or the next load reads the old number.
void write_skirmish_player_count(const SkirmishSettings& skirmish, PreferencesHost& host) {
  host.write_number(general_section, "NumSkirmishPlayers", skirmish.slot_count);
}

}  // namespace zq::ui::frontend_state::initialization
