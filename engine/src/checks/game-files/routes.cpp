/*
 * Builds the routes of the game-files check as data: a route is a list of steps, and a step pairs
 * a wait on the screen with an act to do once that wait holds. Small factories make the waits and
 * acts and return callables that own copies of their arguments, so a route outlives the function
 * that built it. What one step must leave for a later one, such as the row of the switch it
 * flipped, is kept in check_run(). The screen is read through its model, layout and run, and
 * driven by taps, a click, keys and SDL events.
 */
#include "checks/game-files/routes.h"

#include <algorithm>

#include "app/core/options/options.h"
#include "app/core/text/text-paths.h"
#include "app/files/game-files/sheet-pointer.h"
#include "checks/game-files/route-runner.h"

namespace zq::app::game_files_check {
namespace {

namespace fs = std::filesystem;
using namespace ui::game_files;
using Screen = GameFilesScreen;
using Kind = ControlKind;
using Wait = std::function<bool(Screen&)>;
using Act = std::function<void(Screen&)>;

// Least check_run().passes before rows_dragged and still_short may hold: what they look for can be
// true already in the pass after the act, before the screen has answered it.
constexpr u32 passes_to_settle = 4;

// --- Waits ---

Wait at(Step step, std::optional<Banner> banner = {}) {
  // Without a banner given, the step is accepted whichever banner it shows, or none.
  return [=](Screen& screen) { return quiet(screen, step) && (!banner || screen.model().banner == banner); };
}

// Looks for problems before it asks the wait, on every call, so a problem nobody expects fails the
// check at once instead of leaving a wait that never comes true.
Wait watched(Wait wait, std::optional<Problem> expected = {}) {
  return [=](Screen& screen) {
    watch_problems(screen, expected);
    return wait(screen);
  };
}

// Passes `expected` twice: the wait needs it on show, and the watch must let that one through
// while others still fail.
Wait problem(Problem expected) {
  return watched([=](Screen& screen) { return quiet(screen, Step::problem) && screen.model().problem == expected; },
                 expected);
}

// Does not ask for quiet(), which wants nothing over the step; an open sheet is judged by the
// model alone.
Wait sheet(Sheet open) {
  return [=](Screen& screen) { return screen.model().sheet == open; };
}

// A shortage can appear in two places, on the plan or as a problem of its own, and either will do.
bool showing_short_space(Screen& screen) {
  return (quiet(screen, Step::ready_to_copy) && screen.model().short_of_space) ||
         (quiet(screen, Step::problem) && screen.model().problem == Problem::short_space);
}

// --- Acts ---

template <class... Acts>
Act all(Acts... acts) {
  // The comma fold runs the acts from left to right, so a picture listed before a press shows the
  // screen that the press is about to leave.
  return [=](Screen& screen) { (acts(screen), ...); };
}

Act picture(std::string label = {}) {
  return [=](Screen& screen) { snap(screen, label); };
}
Act press(Kind kind, std::string label) {
  return [=](Screen& screen) { tap(screen, {kind}, label); };
}
Act key(SDL_Keycode code) {
  return [=](Screen& screen) { screen.press_key(code); };
}
// Tests once, when the act runs, and does not wait; the wait of the same step must already have
// brought the screen to the state tested.
Act expect(Wait holds, std::string otherwise) {
  return [=](Screen& screen) {
    if (!holds(screen)) fail(otherwise);
  };
}
void quit(Screen& screen) { screen.request_quit(); }

void push_events(std::initializer_list<SDL_EventType> types) {
  for (const SDL_EventType type : types) {
    SDL_Event event{};
    event.type = type;
    // SDL copies the event into its queue, so the local one may go out of scope. Only the type is
    // set; the rest stays zero.
    SDL_PushEvent(&event);
  }
}
// Both events of the pair are pushed, in the order SDL gives them on a phone. An act with
// in_background and then in_foreground queues four events, a short absence.
void in_background(Screen&) { push_events({SDL_EVENT_WILL_ENTER_BACKGROUND, SDL_EVENT_DID_ENTER_BACKGROUND}); }
void in_foreground(Screen&) { push_events({SDL_EVENT_WILL_ENTER_FOREGROUND, SDL_EVENT_DID_ENTER_FOREGROUND}); }

// Plays the system's part when the time granted in the background ends, by calling the expiry that
// the copy registered. With none registered there is nothing to run out, and the check fails.
void let_time_run_out(Screen&) {
  const auto expire = check_run().device_now().expiry;
  expire ? expire() : fail("the copy asked for no time away from the screen");
}

// --- Rows ---

template <class Test>
u16 first_row(const Screen& screen, const Test& test) {  // the number of rows for none
  const auto& rows = screen.model().parts;
  // With five rows and no match this gives 5, which is no valid index; callers compare the result
  // with parts.size() before they use it as one.
  return static_cast<u16>(std::ranges::find_if(rows, test) - rows.begin());
}
u16 row_of(const Screen& screen, PartKind kind) {
  return first_row(screen, [kind](const PartRow& row) { return row.kind == kind; });
}
// With `wanted` false the wait holds when the row is absent, as next_start_route needs for Music.
Wait shows_row(PartKind kind, bool wanted = true) {
  return [=](Screen& screen) { return (row_of(screen, kind) < screen.model().parts.size()) == wanted; };
}

// A COPY that is not on the screen counts as one that cannot be pressed.
bool copy_enabled(const Screen& screen) {
  const Item* copy = screen.item({Kind::copy});
  return copy && copy->enabled;
}

void test_plan(Screen& screen) {
  const Model& model = screen.model();
  if (model.left_out.empty()) fail("Ready to copy lists no file left out");
  // The test for an empty list comes first, because parts[0] may be read only when there is a row.
  // The archives must be the first row, not just somewhere in the list.
  if (model.parts.empty() || model.parts[0].kind != PartKind::game_archives ||
      model.parts[0].state != PartState::present) {
    fail("Ready to copy does not show the game archives found");
  }
}

// Drags with a scripted finger from three quarters across and down the view. With the view at y
// 100, height 400 and scale 2, the finger goes down at 400, moves by 24 six times and is lifted at
// 256.
void drag_rows_up(Screen& screen) {
  constexpr i32 moves = 6;
  const Rect& view = screen.layout().scroll_view;
  // Rows that all fit cannot be dragged. rows_dragged accepts the same case, so the route goes on
  // without a scroll.
  if (screen.layout().max_scroll < 1 || view.width <= 0 || view.height <= 0) return;
  const f32 x = static_cast<f32>(view.x + view.width * 3 / 4), stride = 12 * screen.viewport().scale;
  f32 y = static_cast<f32>(view.y + view.height * 3 / 4);
  push_scripted_finger(SDL_EVENT_FINGER_DOWN, x, y, screen.viewport());
  // y changes before each event is sent, so the first motion is already one stride away from where
  // the finger went down.
  for (i32 i = 0; i < moves; ++i) push_scripted_finger(SDL_EVENT_FINGER_MOTION, x, y -= stride, screen.viewport());
  push_scripted_finger(SDL_EVENT_FINGER_UP, x, y, screen.viewport());
}

bool rows_dragged(Screen& screen) {
  return check_run().passes >= passes_to_settle && (screen.layout().max_scroll < 1 || screen.model().scroll > 0);
}

Control chosen_switch(Screen&) { return {Kind::toggle_part, check_run().chosen_part_row}; }

// Remembers the first optional part that is switched on, for flip_switch, switch_is and
// chosen_switch, so it must run before them. Later steps use chosen_switch instead: once switched
// off, the row no longer passes this test, and a new search would find another part.
Control choose_switch(Screen& screen) {
  check_run().chosen_part_row = first_row(screen, [](const PartRow& row) { return row.optional && row.included; });
  return chosen_switch(screen);
}

void flip_switch(Screen& screen) {
  // choose_switch leaves the number of rows here when no part qualifies, and this comparison
  // catches it.
  if (check_run().chosen_part_row >= screen.model().parts.size())
    return fail("Ready to copy shows no switch to turn off");
  tap(screen, chosen_switch(screen), "a part's switch");
}

// Checks the remembered row against the rows of the moment, since the model may have changed since
// it was chosen.
Wait switch_is(bool on) {
  return [on](Screen& screen) {
    const u16 row = check_run().chosen_part_row;
    return row < screen.model().parts.size() && screen.model().parts[row].included == on;
  };
}

// --- By hand ---

std::error_code link_or_copy(const fs::path& file, const fs::path& to) {
  // One error code serves all three calls, and each sets it anew, so the caller learns only how
  // the last one went. A hard link avoids copying the data but cannot cross volumes; then the file
  // is copied. A linked file shares its contents with the source.
  std::error_code error;
  fs::create_directories(to.parent_path(), error);
  fs::create_hard_link(file, to, error);
  if (error) fs::copy_file(file, to, fs::copy_options::overwrite_existing, error);
  return error;
}

void place_files_by_hand(Screen& screen) {
  // Only `source` is a reference; the & does not reach `target`, which is a path of its own.
  const fs::path &source = check_run().source_folder_path, target = check_run().documents_folder / hand_copy_folder;
  std::error_code error, ignored;
  for (fs::recursive_directory_iterator entry{source, error}, end; !error && entry != end; entry.increment(error)) {
    // Keeps the layout below the source: for source /a/b, the entry /a/b/maps/x goes to maps/x
    // under the target.
    const fs::path to = target / entry->path().lexically_relative(source);
    if (entry->is_directory(ignored)) {
      // The error can be ignored here because link_or_copy makes the parent folder again and
      // reports when a file cannot be placed in it.
      fs::create_directories(to, ignored);
    } else if ((error = link_or_copy(entry->path(), to))) {
      // Leaves before entry.increment(error) runs, which would overwrite the error that the line
      // after the loop reports.
      break;
    }
  }
  if (error) return fail("the files could not be placed in " + path_to_utf8(target) + ": " + error.message());
  tap(screen, {Kind::problem_action}, "CHECK AGAIN");
}

// The folder was placed under hand_copy_folder, so the problem must name exactly that folder.
void test_found_name(Screen& screen) {
  const std::string& name = screen.model().problem_file;
  if (name != hand_copy_folder) fail("Found your files names " + name + ", not the folder copied");
}

// --- Steps that several routes have ---

RouteStep first_run(Act act) { return {"the Game files screen (S1)", at(Step::first_run), std::move(act)}; }
// The last step of stop_route and the first of resume_route: the same banner is seen before the
// screen is left and again at the next start.
RouteStep banner_to_continue(Act act) {
  return {"S1 with the banner to continue", at(Step::first_run, Banner::copy_stopped), all(picture(), act)};
}
RouteStep play() {
  return {"Ready to play (S5)", watched(at(Step::ready_to_play)), all(picture(), press(Kind::play, "PLAY"))};
}
Act choose_folder() { return press(Kind::choose_folder, "CHOOSE FOLDER"); }
Act copy() { return press(Kind::copy, "COPY"); }

}  // namespace

// The whole way from a first start to PLAY, with the keyboard focus, the Language dialog,
// dragging, the left-out list and a switch tried on the way. The route name is read while the
// route is built, so check_run() must hold it before this call; it decides whether Return or
// Escape closes the dialog.
Route folder_route() {
  const auto focus_shown = [](Screen& screen) { return std::ranges::any_of(screen.layout().items, &Item::focused); };
  // When all rows fit, nothing has scrolled and a second picture would show the same as the one
  // before.
  const auto picture_if_dragged = [](Screen& screen) {
    if (screen.model().scroll > 0) snap(screen, "dragged");
  };
  return {first_run(all(picture(), key(SDLK_TAB))),
          {"the focus ring after Tab", focus_shown, all(picture("focus"), press(Kind::language, "ZQ · Aa"))},
          {"the Language dialog", &Screen::language_open,
           all(picture("language"), key(check_run().route_name == "phone" ? SDLK_RETURN : SDLK_ESCAPE))},
          {"S1 again after the dialog", at(Step::first_run), choose_folder()},
          {"Ready to copy (S3)", watched(at(Step::ready_to_copy)), all(picture(), test_plan, drag_rows_up)},
          {"the rows dragged", rows_dragged, all(picture_if_dragged, press(Kind::left_out_details, "SHOW")),
           [](Screen&) { return Control{Kind::left_out_details}; }},
          {"the list of files left out", sheet(Sheet::left_out), all(picture(), key(SDLK_ESCAPE))},
          {"Ready to copy with the sheet closed", at(Step::ready_to_copy), flip_switch, choose_switch},
          {"a part switched off", switch_is(false), all(picture("switch-off"), flip_switch), chosen_switch},
          {"the part switched on again", switch_is(true),
           all(expect(copy_enabled, "COPY cannot be pressed on Ready to copy"), copy())},
          play()};
}

Route demo_route() {
  const auto shows_installer = [](Screen& screen) { return screen.model().source_is_installer; };
  return {first_run(all(picture(), press(Kind::choose_installer, "CHOOSE INSTALLER"))),
          {"Ready to copy with the demo's row", watched(at(Step::ready_to_copy)),
           all(picture(), expect(shows_installer, "Ready to copy does not show the demo's installer"), copy())},
          play()};
}

// Starts with no game folder, so the first look has to fail. The files are then placed under a
// name the game does not use, and CHECK AGAIN has to find them as misnamed.
Route copy_yourself_route() {
  return {first_run(all(picture(), press(Kind::copied_it, "I HAVE COPIED IT"))),
          {"the problem No game folder yet", problem(Problem::no_game_folder_yet), all(picture(), place_files_by_hand)},
          {"the problem Found your files", problem(Problem::found_misnamed),
           all(picture(), test_found_name, press(Kind::problem_action, "USE IT"))}};
}

Route not_game_route() {
  // BACK must be offered although the route itself leaves with Escape, so both ways out are
  // covered.
  const auto shows_back = [](Screen& screen) { return screen.item({Kind::go_back}) != nullptr; };
  return {first_run([](Screen& screen) { click(screen, {Kind::choose_folder}, "CHOOSE FOLDER"); }),
          {"the problem This folder does not hold a Brunmark installation", problem(Problem::not_a_game),
           all(picture(), expect(shows_back, "the problem shows no BACK"), key(SDLK_ESCAPE))},
          {"S1 after Escape", at(Step::first_run), all(picture(), quit)}};
}

Route short_space_route() {
  // The button to look again differs with the place of the shortage: check_space on the plan,
  // problem_action on the problem. On the plan COPY must be disabled too.
  const auto check_again = [](Screen& screen) {
    const bool on_plan = screen.model().step == Step::ready_to_copy;
    if (on_plan && copy_enabled(screen)) fail("COPY can be pressed although the space is short");
    tap(screen, {on_plan ? Kind::check_space : Kind::problem_action}, "CHECK AGAIN");
  };
  // The shortage was on show before CHECK AGAIN was tapped, so the count of passes gives the new
  // look time to change the screen.
  const auto still_short = [](Screen& screen) {
    return check_run().passes >= passes_to_settle && showing_short_space(screen);
  };
  return {first_run(choose_folder()),
          {"the shortage of space", watched(showing_short_space, Problem::short_space), all(picture(), check_again)},
          {"the shortage still shown after CHECK AGAIN", still_short, all(picture("checked-again"), quit)}};
}

// Goes away twice. The first time it returns at once, and copying must have gone on; the second
// time the granted hours end while it is away, and the copy must pause and start again on return.
// STOP with the files kept then leaves the part copy that resume_route continues.
Route stop_route() {
  const auto past_stop_point = [](Screen& screen) {
    // Without --game-files-stop-after the first copied byte is enough; with 5000000 the step waits
    // for that many.
    return quiet(screen, Step::copying) &&
           screen.run().copied_bytes >= check_run().options.game_files_stop_after.value_or(1);
  };
  const auto paused = [](Screen& screen) {
    // `expired` tells a pause for lack of time from a stop that the player asked for.
    return screen.run().phase == game_files::RunPhase::stopped && screen.run().expired;
  };
  return {
      first_run(choose_folder()),
      {"Ready to copy (S3)", watched(at(Step::ready_to_copy)), copy()},
      {"the copy past --game-files-stop-after", watched(past_stop_point), all(picture(), in_background, in_foreground)},
      {"the banner that copying went on while away", watched(at(Step::copying, Banner::went_on)),
       all(picture("went-on"), in_background, let_time_run_out)},
      {"the copy paused when the time away ran out", watched(paused), in_foreground},
      {"the copy started again with its banner", watched(at(Step::copying, Banner::started_again)),
       all(picture("resumed"), press(Kind::stop_copy, "STOP"))},
      {"the Stop copying? sheet", sheet(Sheet::stop_copying),
       all(picture(), press(Kind::sheet_action, "KEEP WHAT WAS COPIED"))},
      banner_to_continue(quit)};
}

Route resume_route() {
  // A skipped file shows that the copy used what stop_route had left instead of starting over.
  const auto skipped = [](Screen&) { return check_run().most_skipped != 0; };
  return {banner_to_continue(choose_folder()),
          {"Ready to play (S5) after the copy continued", watched(at(Step::ready_to_play)),
           all(picture(), expect(skipped, "the copy skipped no file already copied"), press(Kind::play, "PLAY"))}};
}

Route manage_route() {
  // The result may or may not offer BACK; whichever button is used, the next step expects S8.
  const auto leave_result = [](Screen& screen) {
    screen.item({Kind::go_back}) ? tap(screen, {Kind::go_back}, "BACK") : tap(screen, {Kind::play}, "PLAY");
  };
  // The row is looked up at each call, because rows may shift once the mod has been added.
  const auto music = [](Screen& screen) { return Control{Kind::remove_part, row_of(screen, PartKind::music)}; };
  const auto remove_music = [music](Screen& screen) { tap(screen, music(screen), "REMOVE (Music)"); };
  return {
      {"the management state (S8)", at(Step::manage), all(picture(), press(Kind::add_files, "ADD FILES…"))},
      {"the Add files sheet", sheet(Sheet::add_files), all(picture(), press(Kind::sheet_action, "Choose a folder"))},
      {"Ready to copy the mod", watched(at(Step::ready_to_copy)),
       all(picture(), expect(shows_row(PartKind::mod), "Ready to copy does not show the mod"), copy())},
      {"S8 with the files added", watched(at(Step::manage, Banner::files_added)),
       all(picture(), press(Kind::check_again, "CHECK AGAIN"))},
      {"the check's result", watched(at(Step::ready_to_play)), all(picture(), leave_result)},
      {"S8 after the check", at(Step::manage),
       all(expect(shows_row(PartKind::music), "the management state shows no Music row"), remove_music), music},
      {"the sheet to remove Music", sheet(Sheet::remove_part), all(picture(), press(Kind::sheet_action, "REMOVE"))},
      {"S8 with the change for the next start", watched(at(Step::manage, Banner::changes_wait)),
       all(picture(), press(Kind::done_manage, "DONE"))},
      {"the note that changes wait for the next start", sheet(Sheet::from_next_start),
       all(picture(), press(Kind::sheet_action, "OK"))}};
}

// Runs in the folder that manage_route left: the removal of Music, which waited for the next
// start, must have taken effect, and the added mod must still be there.
Route next_start_route() {
  return {{"the management state (S8) at the next start", at(Step::manage),
           all(picture(), expect(shows_row(PartKind::music, false), "Music is still shown after the next start"),
               expect(shows_row(PartKind::mod), "the mod added is not shown at the next start"),
               press(Kind::done_manage, "DONE"))}};
}

}  // namespace zq::app::game_files_check
