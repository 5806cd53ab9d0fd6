/*
 * Holds the table of the program's options and answers questions about it. Each row joins a name,
 * a function that stores the option in `Options`, a test of whether it is given, and bits that
 * describe the kind of run. A storing function takes its value, if it has one, through
 * `ArgumentWalk::next_value`, which moves the walk along. The tests look only at the stored
 * members, so an option can count as given because another option or a later rule filled the same
 * member. The order of the rows matters, since `first_given` names the first match.
 */
#include "app/core/options/option-table.h"

#include <stdexcept>
#include <string>

#include "app/core/options/options.h"
#include "app/core/options/value-parsers.h"
#include "app/core/text/text-paths.h"

namespace zq::app {
namespace {

using Walk = ArgumentWalk;

// An option without a value that sets one member.
template <bool Options::*Member>
constexpr OptionRow flag(const char* name, u8 run = 0) {
  // The member is a template argument, so neither lambda captures anything and the row can stay a
  // compile-time constant. Both use the same member, so the option counts as given whenever that
  // member is true, whoever set it: --workbench sets `local_control`, and --local-control then
  // counts as given too. A member used here must start out false, or its option would seem given
  // on each run.
  return {name, [](Options& o, Walk&) { o.*Member = true; }, [](const Options& o) { return o.*Member; }, run};
}

// Takes one word from the walk each time it is called, so a row must call it once and keep the
// result. Most of the numbers read through it go into optional members, whose rows test for
// presence: "--frames 0" still counts as given. --combat is different, as its row compares the
// count with 0.
u64 count_after(Walk& walk) { return parse_count(walk.next_value()); }

using namespace run_trait;
// The usual traits of a self-check. `no_script` has it refused beside --generate-script and
// --render-script. `fixed_clock` makes the option rules treat the run as exclusive and unattended,
// and so keep it in a window unless full screen is requested. A check that must not have a fixed
// clock takes `diagnostic` instead, which makes it exclusive only; `unattended` is then added
// separately where it is wanted, as for --check-audio-routing but not for --check-movie-routes.
constexpr u8 self_check = no_script | fixed_clock;

// Where several options are refused beside a director script, the first in this order is named.
constexpr OptionRow rows[] = {
    // Game data and folders.
    {"--game-dir", [](Options& o, Walk& w) { o.game_dir = path_from_utf8(w.next_value()); },
     [](const Options& o) { return !o.game_dir.empty(); }},
    flag<&Options::choose_game_dir>("--choose-game-dir"),
    {"--remember-game-dir",
     [](Options& o, Walk& w) { o.remember_game_dir = o.game_dir = path_from_utf8(w.next_value()); },
     [](const Options& o) { return !o.remember_game_dir.empty(); }},
    {"--archive", [](Options& o, Walk& w) { o.archives.emplace_back(w.next_value()); },
     [](const Options& o) { return !o.archives.empty(); }},
    {"--data-dir", [](Options& o, Walk& w) { o.data_dir = path_from_utf8(w.next_value()); },
     [](const Options& o) { return o.data_dir.has_value(); }},
    {"--user-folder", [](Options& o, Walk& w) { o.user_folder = path_from_utf8(w.next_value()); },
     [](const Options& o) { return o.user_folder.has_value(); }},
    {"--preferences-file", [](Options& o, Walk& w) { o.preferences_file = w.next_value(); },
     [](const Options& o) { return o.preferences_file.has_value(); }},
    {"--visuals-dir", [](Options& o, Walk& w) { o.visuals_dir = path_from_utf8(w.next_value()); },
     [](const Options& o) { return !o.visuals_dir.empty(); }},
    flag<&Options::no_game_files_screen>("--no-game-files-screen"),
    // Mods.
    {"--mod", [](Options& o, Walk& w) { o.mod_file = path_from_utf8(w.next_value()); },
     [](const Options& o) { return !o.mod_file.empty(); }},
    {"--mod-dir", [](Options& o, Walk& w) { o.mod_dir = path_from_utf8(w.next_value()); },
     [](const Options& o) { return !o.mod_dir.empty(); }},
    {"--content-overlay", [](Options& o, Walk& w) { o.mod_dir = path_from_utf8(w.next_value()); },
     [](const Options& o) { return !o.mod_dir.empty(); }},
    flag<&Options::base_game>("--base-game"),
    flag<&Options::print_profile>("--print-profile"),
    flag<&Options::accept_unimplemented_hacks>("--accept-unimplemented-hacks"),
    // Start, window and input.
    flag<&Options::skip_intro>("--skip-intro"),
    flag<&Options::mute>("--mute"),
    {"--max-fps",
     [](Options& o, Walk& w) {
       // Shares its parser with --frame-rate. The arguments differ in the lowest rate, 30 here and
       // 1 there, and in the switch after it, which is true here, where the message offers 0 for
       // no limit. The message is passed in because each option states its own range.
       o.max_fps = parse_frame_rate(w.next_value(), 30, true,
                                    "--max-fps expects 0 for no limit, or frames a second from 30 through 1000");
       // The rate can't show by itself whether the option was used, since 0 is a valid choice too.
       // The separate member is set only after parsing has succeeded, because a refused value
       // throws before this line.
       o.max_fps_given = true;
     },
     [](const Options& o) { return o.max_fps_given; }},
    flag<&Options::native_density>("--native-density", shown),
    flag<&Options::touch_controls>("--touch-controls"),
    flag<&Options::reverse_wheel_zoom>("--reverse-wheel-zoom"),
    flag<&Options::debug_order_lines>("--debug-order-lines"),
    flag<&Options::trace_input>("--trace-input"),
    {"--draw-threads",
     [](Options& o, Walk& w) { o.draw_threads = parse_draw_threads(w.next_value(), "--draw-threads"); },
     [](const Options& o) { return o.draw_threads.has_value(); }},
    {"--modern-dynamics",
     [](Options&, Walk&) {
       // The row exists so that the option gets this explanation instead of being unknown to
       // `find_option`. It fails before any value would be read, and its test returns false
       // because nothing is stored.
       throw std::runtime_error("--modern-dynamics is unavailable: articulation is limited to close-up rendering");
     },
     [](const Options&) { return false; }},
    // Local control.
    flag<&Options::local_control>("--local-control", no_motion_check),
    {"--control-socket",
     [](Options& o, Walk& w) {
       // An empty path can't arrive here, because `next_value` refuses an empty word. That is what
       // lets this row, and the others that store a path or a text, use "not empty" as the sign
       // that the option was given.
       o.control_socket = path_from_utf8(w.next_value());
       // Naming a socket asks for local control as well. --local-control then counts as given,
       // together with its `no_motion_check` trait, so a socket beside --check-continuous-motion
       // is refused although this row has no trait of its own.
       o.local_control = true;
     },
     [](const Options& o) { return !o.control_socket.empty(); }},
    {"--windowless-control", [](Options& o, Walk&) { o.local_control = o.windowless_control = true; },
     [](const Options& o) { return o.windowless_control; }, unattended},
    {"--workbench", [](Options& o, Walk&) { o.local_control = o.workbench = true; },
     [](const Options& o) { return o.workbench; }},
    // Runs that are filmed or measured, or have no player.
    {"--seed", [](Options& o, Walk& w) { o.seed = parse_seed(w.next_value()); },
     [](const Options& o) { return o.seed.has_value(); }, no_script},
    {"--capture-video", [](Options& o, Walk& w) { o.capture_video = path_from_utf8(w.next_value()); },
     [](const Options& o) { return !o.capture_video.empty(); }, no_script | no_motion_check | shown},
    {"--showcase", [](Options& o, Walk& w) { o.showcase = parse_showcase(w.next_value()); },
     [](const Options& o) { return o.showcase != Showcase::none; }, no_script | unattended | no_motion_check},
    {"--showcase-seconds",
     [](Options& o, Walk& w) {
       // Read into the wide type first, so that the range is checked on the whole number.
       const u64 seconds = count_after(w);
       // Both ends are accepted, 1 and 3600; 0 is refused.
       if (seconds < 1 || seconds > 3600) throw std::runtime_error("--showcase-seconds expects 1 through 3600");
       // The range check makes the narrowing harmless, as 3600 is far below the limit of `i32`.
       // The row's test compares with 60, so "--showcase-seconds 60" counts as not given. --zoom
       // with 1, --game-files-route and --game-files-expect work alike: a value equal to the one
       // compared with leaves no trace that it was typed.
       o.showcase_seconds = static_cast<i32>(seconds);
     },
     [](const Options& o) { return o.showcase_seconds != 60; }},
    {"--benchmark", [](Options& o, Walk& w) { o.benchmark_frames = count_after(w); },
     [](const Options& o) { return o.benchmark_frames.has_value(); },
     no_script | diagnostic | unattended | no_motion_check},
    flag<&Options::headless_check>("--headless-check", fixed_clock),
    {"--frames", [](Options& o, Walk& w) { o.frames = count_after(w); },
     [](const Options& o) { return o.frames.has_value(); }, no_script | unattended},
    {"--snapshot", [](Options& o, Walk& w) { o.snapshot = w.next_value(); },
     [](const Options& o) { return !o.snapshot.empty(); }, no_script | unattended | shown},
    {"--match-ticks", [](Options& o, Walk& w) { o.match_ticks = count_after(w); },
     [](const Options& o) { return o.match_ticks.has_value(); }, no_script | no_motion_check | shown},
    {"--frame-rate",
     [](Options& o, Walk& w) {
       // Unlike --max-fps this needs no separate member, because the rate is optional and its
       // presence alone shows that the option was used. `check_values_that_belong_together` relies
       // on that presence to decide whether --frame-log, --march and the like are allowed.
       o.frame_rate =
           parse_frame_rate(w.next_value(), 1, false, "--frame-rate expects frames a second from 1 through 1000");
     },
     [](const Options& o) { return o.frame_rate.has_value(); }, no_script},
    {"--frame-log", [](Options& o, Walk& w) { o.frame_log = path_from_utf8(w.next_value()); },
     [](const Options& o) { return !o.frame_log.empty(); }},
    flag<&Options::scroll_camera>("--scroll-camera"),
    flag<&Options::march>("--march"),
    flag<&Options::follow>("--follow"),
    {"--frame-clock", [](Options& o, Walk& w) { o.frame_clock = parse_frame_clock(w.next_value()); },
     [](const Options& o) { return o.frame_clock.has_value(); }},
    // Campaigns and saved games.
    {"--campaign", [](Options& o, Walk& w) { o.campaign = w.next_value(); },
     [](const Options& o) { return !o.campaign.empty() || o.mission.has_value(); }, no_script | no_motion_check},
    {"--mission", [](Options& o, Walk& w) { o.mission = count_after(w); },
     [](const Options& o) { return o.mission.has_value(); }, shown},
    flag<&Options::past_outcome>("--past-outcome"),
    {"--restart-at", [](Options& o, Walk& w) { o.restart_at = count_after(w); },
     [](const Options& o) { return o.restart_at.has_value(); }},
    {"--load", [](Options& o, Walk& w) { o.load_file = w.next_value(); },
     [](const Options& o) { return !o.load_file.empty(); }, no_script | no_motion_check},
    {"--save-after", [](Options& o, Walk& w) { o.save_after = count_after(w); },
     [](const Options& o) { return o.save_after.has_value(); }, no_script | no_motion_check | shown},
    {"--save-file", [](Options& o, Walk& w) { o.save_file = w.next_value(); },
     [](const Options& o) { return !o.save_file.empty(); }, no_script},
    // The scene of such a run.
    {"--resolution", [](Options& o, Walk& w) { parse_resolution(w.next_value(), o); },
     [](const Options& o) { return o.resolution_given; }},
    {"--camera", [](Options& o, Walk& w) { o.camera = parse_camera(w.next_value()); },
     [](const Options& o) { return o.camera.has_value(); }, no_script},
    {"--zoom", [](Options& o, Walk& w) { o.zoom = parse_zoom(w.next_value()); },
     [](const Options& o) { return o.zoom != 1.0f; }, no_script},
    {"--combat", [](Options& o, Walk& w) { o.combat_units = count_after(w); },
     [](const Options& o) { return o.combat_units != 0; }, no_script | no_motion_check},
    flag<&Options::busy_combat>("--busy-combat", no_script),
    {"--stage", [](Options& o, Walk& w) { o.stage = w.next_value(); },
     [](const Options& o) { return !o.stage.empty(); }, no_script | no_motion_check | shown},
    flag<&Options::reclaim_check>("--reclaim-check", no_script),
    flag<&Options::give_orders>("--give-orders", no_script),
    // Traces and director scripts.
    {"--trace-digest", [](Options& o, Walk& w) { o.trace_digest = w.next_value(); },
     [](const Options& o) { return !o.trace_digest.empty(); }},
    {"--trace-units", [](Options& o, Walk& w) { o.trace_units = w.next_value(); },
     [](const Options& o) { return !o.trace_units.empty(); }},
    {"--trace-lookups", [](Options& o, Walk& w) { o.trace_lookups = path_from_utf8(w.next_value()); },
     [](const Options& o) { return !o.trace_lookups.empty(); }},
    {"--trace-resources", [](Options& o, Walk& w) { o.trace_resources = path_from_utf8(w.next_value()); },
     [](const Options& o) { return !o.trace_resources.empty(); }},
    {"--generate-script", [](Options& o, Walk& w) { o.generate_script = path_from_utf8(w.next_value()); },
     [](const Options& o) { return !o.generate_script.empty(); }, no_motion_check},
    {"--render-script", [](Options& o, Walk& w) { o.render_script = path_from_utf8(w.next_value()); },
     [](const Options& o) { return !o.render_script.empty(); }, no_motion_check},
    {"--output", [](Options& o, Walk& w) { o.output = path_from_utf8(w.next_value()); },
     [](const Options& o) { return !o.output.empty(); }},
    {"--chunks", [](Options& o, Walk& w) { o.chunks = parse_chunks(w.next_value()); },
     [](const Options& o) { return o.chunks.has_value(); }},
    {"--stills", [](Options& o, Walk& w) { o.stills = parse_stills(w.next_value()); },
     [](const Options& o) { return !o.stills.empty(); }},
    // Self-checks.
    flag<&Options::check_navigation>("--check-navigation", self_check),
    flag<&Options::check_terminal_session>("--check-terminal-session", self_check),
    flag<&Options::check_match_dialogs>("--check-match-dialogs", self_check),
    flag<&Options::check_load_save>("--check-load-save", self_check),
    flag<&Options::check_frontend_controls>("--check-frontend-controls", self_check),
    flag<&Options::check_movie_routes>("--check-movie-routes", no_script | diagnostic),
    flag<&Options::check_scroll_bars>("--check-scroll-bars", self_check),
    flag<&Options::check_options_volumes>("--check-options-volumes", self_check),
    flag<&Options::check_saved_volumes>("--check-saved-volumes", self_check),
    flag<&Options::check_briefing_narration>("--check-briefing-narration", no_script | diagnostic | unattended),
    flag<&Options::check_audio_routing>("--check-audio-routing", no_script | diagnostic | unattended),
    flag<&Options::check_match_layers>("--check-match-layers", self_check),
    flag<&Options::check_render_tiers>("--check-render-tiers", self_check),
    flag<&Options::check_match_orders>("--check-match-orders", self_check),
    flag<&Options::check_factory_orders>("--check-factory-orders", self_check),
    flag<&Options::check_unit_speech>("--check-unit-speech", self_check),
    flag<&Options::check_download_builds>("--check-download-builds", self_check),
    flag<&Options::check_stockpile_builds>("--check-stockpile-builds", self_check),
    flag<&Options::check_unit_page_memory>("--check-unit-page-memory", self_check),
    flag<&Options::check_side_column>("--check-side-column", self_check),
    flag<&Options::check_match_bars>("--check-match-bars", self_check),
    {"--check-unit-pages", [](Options& o, Walk& w) { o.check_unit_pages = w.next_value(); },
     [](const Options& o) { return !o.check_unit_pages.empty(); }, self_check},
    flag<&Options::check_kill_board>("--check-kill-board", self_check),
    flag<&Options::check_paused_save>("--check-paused-save", self_check),
    {"--check-unit-language", [](Options& o, Walk& w) { o.check_unit_language = w.next_value(); },
     [](const Options& o) { return !o.check_unit_language.empty(); }, self_check},
    flag<&Options::check_patrol_reclaim>("--check-patrol-reclaim", self_check),
    flag<&Options::check_reclaim_cursor>("--check-reclaim-cursor", self_check),
    flag<&Options::check_pointer_interfaces>("--check-pointer-interfaces", self_check),
    flag<&Options::check_touch_controls>("--check-touch-controls", self_check),
    flag<&Options::check_pad_controls>("--check-pad-controls", self_check),
    flag<&Options::check_multiplayer_menu>("--check-multiplayer-menu", no_script | diagnostic | unattended),
    flag<&Options::check_director_view>("--check-director-view", self_check),
    flag<&Options::check_ground_view>("--check-ground-view", self_check),
    flag<&Options::check_director_render>("--check-director-render", self_check),
    flag<&Options::check_interpolation>("--check-interpolation", self_check | no_motion_check),
    flag<&Options::check_unit_playout>("--check-unit-playout", self_check | no_motion_check),
    {"--check-continuous-motion",
     [](Options& o, Walk& w) { o.continuous_motion_fixture = path_from_utf8(w.next_value()); },
     [](const Options& o) { return !o.continuous_motion_fixture.empty(); }, self_check},
    flag<&Options::check_engine_settings>("--check-engine-settings", self_check),
    flag<&Options::check_user_folder>("--check-user-folder", self_check),
    flag<&Options::check_mod_switch>("--check-mod-switch", self_check),
    flag<&Options::check_mod_warning>("--check-mod-warning", self_check),
    flag<&Options::check_mod_install>("--check-mod-install", self_check),
    {"--install-mod", [](Options& o, Walk& w) { o.install_mods.push_back(mod_package_path(w.next_value())); },
     [](const Options& o) { return !o.install_mods.empty(); }, no_script},
    flag<&Options::check_renderer_ladder>("--check-renderer-ladder", self_check),
    flag<&Options::check_game_files>("--check-game-files", unattended),
    // What belongs to self-checks.
    {"--continuous-motion-output",
     [](Options& o, Walk& w) { o.continuous_motion_output = path_from_utf8(w.next_value()); },
     [](const Options& o) { return !o.continuous_motion_output.empty(); }},
    {"--continuous-motion-phase", [](Options& o, Walk& w) { o.continuous_motion_phase = w.next_value(); },
     [](const Options& o) { return !o.continuous_motion_phase.empty(); }},
    flag<&Options::force_capable>("--force-capable"),
    {"--render-fault", [](Options& o, Walk& w) { o.render_fault = parse_render_fault(w.next_value()); },
     [](const Options& o) { return o.render_fault.has_value(); }},
    {"--game-files-route", [](Options& o, Walk& w) { o.game_files_route = parse_game_files_route(w.next_value()); },
     [](const Options& o) { return o.game_files_route != GameFilesRoute::folder; }},
    {"--game-files-expect", [](Options& o, Walk& w) { o.game_files_expect = parse_game_files_expect(w.next_value()); },
     [](const Options& o) { return o.game_files_expect != GameFilesExpectation::main_menu; }},
    {"--game-files-source", [](Options& o, Walk& w) { o.game_files_source = path_from_utf8(w.next_value()); },
     [](const Options& o) { return !o.game_files_source.empty(); }},
    {"--game-files-free-bytes",
     [](Options& o, Walk& w) {
       // The parser gets the option's name next to the text because three options share it. All
       // three store into optional members, so what counts for their tests is that a number was
       // stored, not which one.
       o.game_files_free_bytes = parse_game_files_bytes(w.next_value(), "--game-files-free-bytes", false);
     },
     [](const Options& o) { return o.game_files_free_bytes.has_value(); }},
    {"--game-files-copy-rate",
     [](Options& o, Walk& w) {
       // The last argument is true here and for --game-files-stop-after, but false for
       // --game-files-free-bytes, so the three calls can't be exchanged by changing the name
       // alone.
       o.game_files_copy_rate = parse_game_files_bytes(w.next_value(), "--game-files-copy-rate", true);
     },
     [](const Options& o) { return o.game_files_copy_rate.has_value(); }},
    {"--game-files-stop-after",
     [](Options& o, Walk& w) {
       // Like the other options of this group, it has no trait. `check_game_files` in the option
       // rules looks these names up one by one and refuses them without --check-game-files, so a
       // new companion has to be added to the list there too.
       o.game_files_stop_after = parse_game_files_bytes(w.next_value(), "--game-files-stop-after", true);
     },
     [](const Options& o) { return o.game_files_stop_after.has_value(); }},
};

}  // namespace

// Gives the word after the current one and makes it the current one. With the words "zaqmire",
// "--seed", "7" and `index` 1, it moves to 2 and returns "7". If "7" were missing, `count` would
// be 2 and the call would throw. The pointer leads into the argument list and is not a copy, so it
// lasts as long as that list.
const char* ArgumentWalk::next_value() {
  // The bound is tested first, so that the word is looked at only when it exists. An empty word is
  // refused like a missing one. Nothing else about it is tested: in "--mod --mute" the second word
  // becomes the file of the first.
  if (index + 1 >= count || arguments[index + 1][0] == '\0') {
    // `option` has to name the option being read before its row's function runs, or the message
    // names the wrong one.
    throw std::runtime_error(std::string(option) + " requires a value");
  }
  // Counts up before reading, so whoever goes on from `index` passes over the value and doesn't
  // take it for an option.
  return arguments[++index];
}

// Compares whole names, with case, and returns null for an unknown one. The row belongs to the
// constant table, so the pointer stays valid and must not be freed.
const OptionRow* find_option(std::string_view name) {
  for (const OptionRow& row : rows) {
    if (name == row.name) return &row;
  }
  return nullptr;
}

// The name must be in the table, as the row is used without a test for null. The option rules pass
// fixed names, so renaming or removing a row means changing those names and their lists as well.
bool option_given(const Options& options, std::string_view name) { return find_option(name)->given(options); }

// Finds the first row, in the order of the table, that has the trait and is given. With "--frames
// 10 --seed 5" beside --generate-script it returns "--seed", because that row stands earlier,
// whatever the order typed. A `trait` made of several bits matches a row that has at least one of
// them.
const char* first_given(const Options& options, u8 trait) {
  for (const OptionRow& row : rows) {
    // A row without traits has no bits in `run` and can't match, so options that fit every kind of
    // run need no exception here.
    if ((row.run & trait) && row.given(options)) return row.name;
  }
  // Null means that no such option is given. Callers use the result as a condition, and must test
  // it before they add it to a message.
  return nullptr;
}

}  // namespace zq::app
