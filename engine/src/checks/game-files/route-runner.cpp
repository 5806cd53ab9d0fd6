/*
 * Plays a route against the real screen, one pass at a time, and takes its pictures. Each call of
 * route_pass() first watches the screen, then either answers an open picker or tries the current
 * step, and asks the screen to quit once a failure is recorded. A step waits until it is ready,
 * has its target scrolled into view, acts, and hands over to the next. The routes build their
 * steps from the helpers at the end, such as quiet(), tap(), click() and snap(). Progress lives in
 * the CheckRun, so nothing here blocks between passes.
 */
#include "checks/game-files/route-runner.h"

#include <algorithm>

#include "app/files/game-files/picture-file.h"
#include "app/files/game-files/sheet-painter.h"
#include "app/files/game-files/sheet-pointer.h"
#include "base/enum-rows.h"
#include "ui/game-files/screen-input.h"

namespace zq::app::game_files_check {
namespace {

using ui::game_files::Item;
using ui::game_files::Model;
using ui::game_files::Sheet;

// Counts for each step anew, not for the whole route. Waiting to be ready and scrolling the target
// into view share it.
constexpr auto step_time_limit = std::chrono::seconds{180};

// The slugs go into picture names as well as failure messages, so they hold no spaces. The
// assertion after each table stops the build when its rows are out of order.
constexpr base::EnumRow<Step, const char*> step_slugs[] = {{Step::first_run, "first-run"},
                                                           {Step::looking, "looking"},
                                                           {Step::nested_offer, "nested-offer"},
                                                           {Step::already_there, "already-there"},
                                                           {Step::ready_to_copy, "ready-to-copy"},
                                                           {Step::copying, "copying"},
                                                           {Step::checking, "checking"},
                                                           {Step::ready_to_play, "ready-to-play"},
                                                           {Step::problem, "problem"},
                                                           {Step::manage, "manage"}};
static_assert(base::rows_in_order(step_slugs));
constexpr base::EnumRow<Problem, const char*> problem_slugs[] = {{Problem::not_a_game, "not-a-game"},
                                                                 {Problem::cannot_play, "cannot-play"},
                                                                 {Problem::not_demo_installer, "not-demo-installer"},
                                                                 {Problem::short_space, "short-space"},
                                                                 {Problem::disk_full, "disk-full"},
                                                                 {Problem::source_unreadable, "source-unreadable"},
                                                                 {Problem::download_failed, "download-failed"},
                                                                 {Problem::access_withdrawn, "access-withdrawn"},
                                                                 {Problem::source_changed, "source-changed"},
                                                                 {Problem::too_large, "too-large"},
                                                                 {Problem::no_game_folder_yet, "no-game-folder-yet"},
                                                                 {Problem::found_misnamed, "found-misnamed"},
                                                                 {Problem::found_loose, "found-loose"},
                                                                 {Problem::picker_failed, "picker-failed"},
                                                                 {Problem::staging_unwritable, "staging-unwritable"}};
static_assert(base::rows_in_order(problem_slugs));
// The empty text for none is not used in names: snap() leaves the part out when no sheet is open.
constexpr base::EnumRow<Sheet, const char*> sheet_slugs[] = {{Sheet::none, ""},
                                                             {Sheet::stop_copying, "stop"},
                                                             {Sheet::replace_files, "replace-confirm"},
                                                             {Sheet::left_out, "left-out-list"},
                                                             {Sheet::refused_mod, "mod-errors"},
                                                             {Sheet::remove_old_folder, "remove-old-confirm"},
                                                             {Sheet::remove_part, "remove-part-confirm"},
                                                             {Sheet::remove_all, "remove-all-confirm"},
                                                             {Sheet::add_files, "add-files"},
                                                             {Sheet::from_next_start, "scheduled-note"}};
static_assert(base::rows_in_order(sheet_slugs));

std::string problem_slug(Problem problem) { return base::said_of(problem_slugs, problem); }

// Adds the problem only on the problem step: short_space gives "problem-short-space" with "-"
// between, while copying stays "copying".
std::string shown_slug(const Model& model, const char* between) {
  return step_slug(model.step) + (model.step == Step::problem ? between + problem_slug(model.problem) : "");
}

// A picture that cannot be written fails the whole check, since the pictures are part of its
// result.
void write_picture(const std::string& name, const touch_paint::Canvas& canvas) {
  std::string error;
  if (!write_game_files_png(check_run().current_folder / name, canvas, error)) {
    fail("the picture " + name + " was not written: " + error);
  }
}

void fail_without(const GameFilesScreen& screen, const std::string& label) {
  fail("the screen shows no " + label + " on " + step_slug(screen.model().step));
}

ui::game_files::Point middle_of(const Item& item) {
  return {item.rect.x + item.rect.width / 2, item.rect.y + item.rect.height / 2};
}

// False while it has to be scrolled to.
bool bring_into_view(const GameFilesScreen& screen, Control control) {
  const Item* item = screen.item(control);
  // A control that is missing or has no visible area counts as in view. The step then acts, and
  // tap() or click() reports the missing control by its label instead of the step running into its
  // time limit.
  if (!item || item->clip.width <= 0 || item->clip.height <= 0) return true;
  // The lower bound keeps the divisions below from dividing by zero.
  const f32 scale = std::max(screen.viewport().scale, 0.01f);
  const auto middle = middle_of(*item);
  // How far the control's middle lies below the middle of its clip, in points. With a middle at
  // 900, a clip from 100 with height 600 and a scale of 2, that is (900 - 100 - 300) / 2 = 250.
  const f32 offset = static_cast<f32>(middle.y - item->clip.y - item->clip.height / 2) / scale;
  // Asks what a finger at that spot would hit, so a control covered by something else still counts
  // as out of view. At offset 0 scrolling has nothing more to give, so the step goes on.
  if (hit_test(screen.layout(), middle, static_cast<i32>(finger_reach_points * scale)) == control || offset == 0) {
    return true;
  }
  SDL_Event event{};
  event.wheel.type = SDL_EVENT_MOUSE_WHEEL;
  // A wheel turned down is negative, hence the sign: the 250 points above become -250 /
  // wheel_notch_points notches. The event is only queued, so the caller must look again on a later
  // pass.
  event.wheel.y = -offset / wheel_notch_points;
  SDL_PushEvent(&event);
  return false;
}

void watch_screen(GameFilesScreen& screen) {
  CheckRun& run = check_run();
  const Step step = screen.model().step;
  run.screen_opened = true;
  run.held_sources = screen.held_sources();
  // Kept as a maximum, so the judge at the end does not depend on the run still holding its count
  // then.
  run.most_skipped = std::max(run.most_skipped, screen.run().kept_files);
  const bool busy =
      (step == Step::looking || step == Step::copying || step == Step::checking) && screen.model().sheet == Sheet::none;
  // A busy screen that slept until the next event would not show the progress of its work. A
  // stopped run is exempt, as it has nothing to wait for.
  if (busy && screen.run().phase != game_files::RunPhase::stopped && screen.waits_for_events_only()) {
    fail("the screen shows " + step_slug(step) + " but would wait for an event alone, with nothing left to poll");
  }
  // The insertion comes first, so the step is marked as seen even when no picture follows. A busy
  // step first seen under a sheet or the language list gets no automatic picture later.
  if (run.steps_seen.insert(step).second && busy && !screen.language_open()) snap(screen);
}

// Carries out at most one step per pass, so the screen can react before the next step looks at it.
void try_step(GameFilesScreen& screen, const RouteStep& step) {
  CheckRun& run = check_run();
  ++run.passes;
  if (!step.ready(screen)) {
    if (Clock::now() - run.step_started <= step_time_limit) return;
    return fail("timed out waiting for " + step.name + " (the screen shows " + shown_slug(screen.model(), " ") + ")");
  }
  // The target is looked up anew on each pass, because its place changes as the screen scrolls.
  if (step.target && !bring_into_view(screen, step.target(screen))) {
    if (Clock::now() - run.step_started > step_time_limit) fail("a control stayed out of view at " + step.name);
    return;
  }
  // The position moves on even if the act fails; route_pass() sees the failure and ends the run.
  // Passes and clock are reset afterwards, so the act can still read how many passes its step
  // took.
  step.act(screen);
  ++run.position;
  run.step_started = Clock::now();
  run.passes = 0;
}

}  // namespace

// The first step's clock starts here and not at the first pass, so the time until the screen opens
// counts towards its limit.
void start_route(Route steps) {
  CheckRun& run = check_run();
  run.steps = std::move(steps);
  run.position = run.passes = 0;
  run.step_started = Clock::now();
}

void route_pass(GameFilesScreen& screen) {
  CheckRun& run = check_run();
  watch_screen(screen);
  // Ends the pass after the answer, so the next step sees the screen only once it has had a pass
  // to take the answer in.
  if (run.failure.empty() && run.picker_answer) return answer_picker();
  if (run.failure.empty() && !run.finished()) try_step(screen, run.steps[run.position]);
  // Tested again rather than in an else, so that a step failing in this very pass quits at once. A
  // finished route without failure leaves the screen open.
  if (!run.failure.empty()) screen.request_quit();
}

std::string step_slug(Step step) { return base::said_of(step_slugs, step); }

// The step alone is not enough for a route to act on: a sheet or the language list may lie over
// it.
bool quiet(const GameFilesScreen& screen, Step step) {
  return screen.model().step == step && screen.model().sheet == Sheet::none && !screen.language_open();
}

// With no expected problem, every problem fails, because an empty optional equals no value. With
// short_space expected, only other problems do.
void watch_problems(const GameFilesScreen& screen, std::optional<Problem> expected) {
  const Model& model = screen.model();
  if (model.step != Step::problem || model.problem == expected) return;
  fail("the screen shows the problem " + problem_slug(model.problem) +
       (model.problem_detail.empty() ? "" : ": " + model.problem_detail));
}

void tap(GameFilesScreen& screen, Control control, const std::string& label) {
  if (!screen.tap(control)) fail_without(screen, label);
}

// Goes through the event queue like a real mouse, where tap() calls the screen directly. The
// effect therefore shows only after the queue has been read.
void click(GameFilesScreen& screen, Control control, const std::string& label) {
  const Item* item = screen.item(control);
  if (!item) return fail_without(screen, label);
  const f32 scale = std::max(screen.viewport().scale, 0.01f);
  SDL_Event event{};
  event.button.which = 1;
  event.button.button = SDL_BUTTON_LEFT;
  event.button.clicks = 1;
  // Layout pixels become window coordinates: a middle at x 600 with a scale of 2 is clicked at
  // 300.
  event.button.x = static_cast<f32>(middle_of(*item).x) / scale;
  event.button.y = static_cast<f32>(middle_of(*item).y) / scale;
  // The press must be queued before the release to make one click.
  for (const bool down : {true, false}) {
    event.button.type = down ? SDL_EVENT_MOUSE_BUTTON_DOWN : SDL_EVENT_MOUSE_BUTTON_UP;
    event.button.down = down;
    SDL_PushEvent(&event);
  }
}

void snap(const GameFilesScreen& screen, const std::string& label) {
  constexpr std::pair<const char*, ui::game_files::Viewport> devices[] = {{"tablet", {2388, 1668, 2}},
                                                                          {"phone", {1704, 786, 2, 118, 0, 118, 42}}};
  CheckRun& run = check_run();
  const Model& model = screen.model();
  ++run.pictures;
  // The third picture of the folder route, taken while copying, becomes
  // "game-files-folder-03-copying-window.png". The zero keeps names in order up to 99 pictures.
  std::string name = "game-files-" + run.route_name + (run.pictures < 10 ? "-0" : "-") + std::to_string(run.pictures) +
                     "-" + shown_slug(model, "-") + "-";
  if (model.sheet != Sheet::none) name.append(base::said_of(sheet_slugs, model.sheet)).append("-");
  if (!label.empty()) name += label + "-";
  write_picture(name + "window.png", screen.canvas());
  // The device pictures are laid out from the model, the sheet and a fixed viewport alone, so with
  // the language list open only the window's own picture is kept.
  if (screen.language_open()) return;
  // Lays the same model out afresh for each size, so every run shows both devices whatever the
  // window measures.
  for (const auto& [device, viewport] : devices) {
    touch_paint::Canvas canvas = touch_paint::make_canvas(viewport.width, viewport.height);
    paint_game_files(canvas, lay_out(model, viewport, game_files_measure(screen.fonts())).sheet, screen.fonts());
    write_picture(name + device + ".png", canvas);
  }
}

}  // namespace zq::app::game_files_check
