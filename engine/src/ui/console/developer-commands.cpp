// Commands for those who make the game or a mod: they need the passphrase, or stand in a script.
#include <algorithm>

#include "base/ascii.h"
#include "base/measures.h"
#include "data/legacy-defs.h"
#include "data/mission-types.h"
#include "ui/console/commands.h"
#include "view/world-view.h"

namespace zq::ui::console {
namespace {

// --- Players ---

void toggle_computer_control(TokenLine& line) {
  // A number that names nobody who takes part gives null, and the command then does nothing.
  Player* player = live_player(world(), number(line, 1, world().local_player));
  if (!player) return;
  player->controller = player->controller == controller::human ? controller::computer : controller::human;
  // The setup record holds the controller a second time as its state, so the two must change
  // together. Not every player has such a record, hence the test.
  if (PlayerSetupInfo* setup = setup_of(*player)) setup->state = player->controller;
}

void take_control(TokenLine& line) {
  const Player* player = live_player(world(), number(line, 1));
  // Both numbers change together, so the player who is acted for and the player who is viewed stay
  // the same one.
  if (player) world().local_player = world().viewing_player = number_of(*player);
}

// Without a number every unit goes, with one only the units of that player. The cast to unsigned
// turns a negative number into a huge one, so a single comparison refuses -1 as well as a number
// past the last player. The scenario is switched off in each of these cases, even when the number
// was refused.
void kill_command(TokenLine& line) {
  if (line.count < 2) {
    ask(&ConsoleHost::kill_every_unit);
  } else if (const auto player = static_cast<u32>(number(line, 1)); player < player_count) {
    ask(&ConsoleHost::destroy_units_of_player, static_cast<u8>(player));
  }
  ask(&ConsoleHost::scenario_off);
}

// The flags end the match even where its own tests are switched off.
void force_win(TokenLine&) {
  // Picks an opponent from the first two players only: local player 1 destroys player 0, and
  // whoever else is local destroys player 1.
  ask(&ConsoleHost::destroy_units_of_player, static_cast<u8>(world().local_player == 1 ? 0 : 1));
  view().match_flags |= match_over | match_won | won_by_word;
}

void force_loss(TokenLine&) {
  // A local player who has no slot among the players is replaced by player 0, so the host gets a
  // valid number.
  ask(&ConsoleHost::destroy_units_of_player, world().local_player < player_count ? world().local_player : u8{0});
  u16& flags = view().match_flags;
  // An earlier win is taken out before the loss is set, or the match would count as won and lost
  // at once: flags of 0x10 become 0x44.
  flags = static_cast<u16>((flags & ~match_won) | match_over | lost_by_word);
}

// --- Units ---

void assign_mission(TokenLine& line) {
  const u8 kind = data::mission_types::index_for_name(text(line, 1));
  if (kind != 0) ask(&ConsoleHost::issue_mission, kind, number(line, 1), number(line, 2));
}

void reload_unit_type(TokenLine& line) {
  const u16 type = ask(&ConsoleHost::find_unit_type, text(line, 1));
  // Type 0 means that no type has this name; it must not reach the two requests below.
  if (type == 0) return;
  // The units go first, so that none of them is left alive on a definition that is being replaced.
  ask(&ConsoleHost::kill_type_units, type);
  ask(&ConsoleHost::reload_type, type);
}

void set_search_limits(TokenLine& line) {
  // The two limits are independent: a node count that isn't positive leaves the old one, and the
  // weight below is still looked at.
  if (const i32 nodes = number(line, 1); nodes > 0) ask(&ConsoleHost::set_search_credit, nodes);
  const f64 weight = token_line_get_double(line, 2, 0);
  // The count is tested so that a line without a weight keeps the old one instead of setting 0.
  // The upper bound keeps the product below 2^31, which is what an i32 can hold.
  if (line.count == 3 && weight >= 0 && weight < 32768) {
    // The weight is passed on as fixed point with 16 bits of fraction: 1.5 becomes 98304.
    ask(&ConsoleHost::set_search_weight, static_cast<i32>(weight * 65536));
  }
}

// --- The map, mostly where the pointer is ---

i32 cursor_column() { return plot_of(view().pointer_position.x); }
// Rows of the map run along z; y is height and plays no part here.
i32 cursor_row() { return plot_of(view().pointer_position.z); }

// Moves the stored position by whole plots, and negative numbers go back. The commands that work
// at the pointer read this same position, so a script can move first and then burn, place or spawn
// there.
void move_cursor(TokenLine& line) {
  view().pointer_position.x += number(line, 1) * fixed_plot;
  view().pointer_position.z += number(line, 2) * fixed_plot;
}

void burn_all_features(TokenLine&) { ask(&ConsoleHost::burn_features); }
void burn_cursor_feature(TokenLine&) { ask(&ConsoleHost::burn_feature, cursor_column(), cursor_row()); }
void place_feature(TokenLine& line) { ask(&ConsoleHost::put_feature, text(line, 1), cursor_column(), cursor_row()); }
void set_sea_level(TokenLine& line) { world().sea_level = static_cast<u8>(number(line, 1)); }

// Cuts a strip off the far sides of the map by making the scrolled area smaller; the map itself
// keeps its size. The new size is always worked out from the whole map, so repeated use doesn't
// add up.
void set_map_edge(TokenLine& line) {
  // At least 16 stays in view: with a whole of 2048, an edge of 32 leaves 2016 and an edge of 5000
  // is cut to 2032 and leaves 16. The inner max keeps the upper bound of the clamp from falling
  // below 0 on a tiny map, since a clamp with crossed bounds is undefined.
  const auto playable = [](i32 whole, i32 edge) { return whole - std::clamp(edge, 0, std::max(whole - 16, 0)); };
  world().scroll_width = playable(world().map_width, number(line, 1, 32));
  world().scroll_height = playable(world().map_height, number(line, 2, 128));
}

// --- Files ---

void set_output_directory(TokenLine& line) {
  std::string_view folder = text(line, 1);
  if (folder.empty()) return;
  // One separator at the end is dropped, so "films\" and "films" are stored alike.
  if (folder.ends_with('\\') || folder.ends_with('/')) folder.remove_suffix(1);
  ask(&ConsoleHost::set_output_directory, folder);
  save_options();
}

void set_capture_rate(TokenLine& line) {
  // Zero or less is ignored, and the saved options stay as they were.
  if (number(line, 1) <= 0) return;
  ask(&ConsoleHost::set_capture_rate, number(line, 1));
  save_options();
}

void save_game(TokenLine& line) {
  if (text(line, 1).empty()) return;  // no list of saved games would show it
  // The folder has to be there before the match is written into it.
  ask(&ConsoleHost::create_folder, "savegame");
  ask(&ConsoleHost::save_match, "savegame\\" + std::string{text(line, 1)} + ".sav");
}

void print_ai_weights(TokenLine& line) {
  const Player* player = live_player(world(), number(line, 1));
  // Needs exactly a player and one more word, which goes to the host as it stands.
  if (player && line.count == 3) ask(&ConsoleHost::write_computer_report, number_of(*player), text(line, 2));
}

void include_script(TokenLine& line) { console_run_debug_script(here(), text(line, 0), line); }
void touch_memory_dump(TokenLine&) { ask(&ConsoleHost::create_empty_file, "memdump.txt"); }
void reload_ai_profiles(TokenLine&) { ask(&ConsoleHost::reload_profiles); }

// --- The program ---

void debug_break(TokenLine& line) {
  // The passphrase alone isn't enough, and a script gets no exception: the debug keys must be on
  // too.
  const bool armed = (world().game_options & passphrase_given) && (view().match_flags & debug_keys_on);
  const auto test = static_cast<u32>(number(line, 1));
  // `divide_fault` bounds the tests that may be asked for. As the number is unsigned here, a
  // negative one is too large and is refused.
  if (armed && test <= static_cast<u32>(CrashTest::divide_fault)) {
    ask(&ConsoleHost::crash_test, static_cast<CrashTest>(test));
  }
}

void ignore_command(TokenLine&) {}  // old scripts have them, and they must not be taken for names of units

// Each entry asks for the developer right, so a line from the chat reaches these only while
// `console_chat_mask` includes that group.
constexpr CommandRegistration developers[] = {
    {"AI", toggle_computer_control, developer_group},
    {"Control", take_control, developer_group},
    {"Kill", kill_command, developer_group},
    {"IWin", force_win, developer_group},
    {"ILose", force_loss, developer_group},
    {"Film", set_output_directory, developer_group},
    {"FilmSpeed", set_capture_rate, developer_group},
    {"Assert", ignore_command, developer_group},
    {"DPrint", ignore_command, developer_group},
    {"Mem", ignore_command, developer_group},
    {"ZBuffer", ignore_command, developer_group},
    {"Assign", assign_mission, developer_group},
    {"BurnAll", burn_all_features, developer_group},
    {"BurnOne", burn_cursor_feature, developer_group},
    {"DebugBreak", debug_break, developer_group},
    {"Edge", set_map_edge, developer_group},
    {"Include", include_script, developer_group},
    {"MemDump", touch_memory_dump, developer_group},
    {"Move", move_cursor, developer_group},
    {"PrintWeights", print_ai_weights, developer_group},
    {"Reload", reload_unit_type, developer_group},
    {"ReloadAIProfiles", reload_ai_profiles, developer_group},
    {"Save", save_game, developer_group},
    {"SeaLevel", set_sea_level, developer_group},
    {"Search", set_search_limits, developer_group},
    {"SelBoxes", flip_option<selection_boxes>, developer_group},
    {"TreeDeath", flip_option<features_take_damage>, developer_group},
    {"Feature", place_feature, developer_group},
};

// --- What scripts tell computer players ---

void ai_plan(TokenLine& line) {
  // The order matters: `difficulty_kinds` holds indexes into this list.
  static constexpr std::string_view names[] = {"easy", "medium", "hard"};
  const auto difficulty = static_cast<u32>(world().ai_difficulty);
  // The rules may rename difficulties: with kinds of 0, 2, 2 a match of difficulty 1 answers to
  // "hard". A difficulty outside the table stands for itself.
  const u32 kind = difficulty < here().difficulty_kinds.size() ? here().difficulty_kinds[difficulty] : difficulty;
  bool applies = base::same_letters(text(line, 1), "any");
  // One fitting word is enough, so "plan medium hard" covers both. The bound on `kind` guards
  // `names`; a difficulty beyond it can be reached only by "any", which counts only as the first
  // word.
  for (i32 word = 1; word < line.count && kind < std::size(names); ++word) {
    applies = applies || base::same_letters(text(line, word), names[kind]);
  }
  // Holds until the next "plan" line, so one such line governs all the "weight" and "limit" lines
  // that come after it.
  here().ai_plan_match = applies;
}

void ai_weight(TokenLine& line) {
  // The order of lines in a script matters: a weight ahead of the fitting "plan" line is dropped
  // without a word.
  if (!here().ai_plan_match) return;
  for (const Player& player : std::span{world().players, player_count}) {
    if (player.controller == controller::none || (player.controller == controller::remote && player.active)) continue;
    ask(&ConsoleHost::apply_weight, number_of(player), text(line, 1),
        static_cast<f32>(token_line_get_double(line, 2, 0)));
  }
}

void ai_limit(TokenLine& line) {
  if (!here().ai_plan_match) return;
  for (const Player& player : std::span{world().players, player_count}) {
    // Limits go only to computer players who are active; for others the line does nothing.
    if (!player.active || player.controller != controller::computer) continue;
    ask(&ConsoleHost::apply_limit, number_of(player), text(line, 1), number(line, 2));
  }
}

// These stand in a group of their own, so that a player can't type them in the chat.
constexpr CommandRegistration script_commands[] = {
    {"plan", ai_plan, script_group}, {"weight", ai_weight, script_group}, {"limit", ai_limit, script_group}};

}  // namespace

// The span points at a constant table that lives as long as the program, so it may be kept.
std::span<const CommandRegistration> developer_commands() { return developers; }
std::span<const CommandRegistration> computer_script_commands() { return script_commands; }

// One unit of each type that fits, in rows from the pointer on. A word that fits none may name a script.
void console_spawn_by_pattern(TokenLine& line) {
  constexpr i32 gap = 32 * whole, row = 160 * whole;
  // A copy, so the pointer stays where it is while the rows grow.
  FixedVec3 place = view().pointer_position;
  bool first = true;
  // Starts at 1, as type 0 stands for no type.
  for (u32 type = 1; type < world().unit_def_count; ++type) {
    const UnitDef& def = world().unit_defs[type];
    if (!console_name_matches(def.unit_name, text(line, 0))) continue;
    // Half of a unit's width is added before it and half after it, so large and small types stand
    // side by side without overlap: after a type 2 plots wide, one of 4 plots comes 1 + 2 plots
    // and the gap further on. The first unit skips its half and stands right at the pointer.
    if (!first) place.x += def.footprint_x * fixed_plot / 2;
    first = false;
    ask(&ConsoleHost::spawn_unit, static_cast<u8>(number(line, 1)), static_cast<u16>(type), place);
    place.x += def.footprint_x * fixed_plot / 2 + gap;
    // Past the right edge a new row begins, 160 from the left side of the map and not below the
    // pointer.
    if (place.x / whole < world().map_width) continue;
    place.x = row;
    place.z += row;
  }
  // Still true only when no type fitted, so a script that shares its name with a unit type is not
  // reached this way.
  if (first) console_run_debug_script(here(), text(line, 0), line);
}

}  // namespace zq::ui::console
