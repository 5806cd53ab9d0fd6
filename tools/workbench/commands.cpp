// What the workbench's controls do, and what happens as time passes.
#include <algorithm>

#include "control/discovery.h"
#include "platform/forms/dialogs.h"
#include "platform/processes/detached-program.h"
#include "workbench/window.h"

namespace kry::workbench {
namespace {

using namespace std::chrono_literals;

// Held in floating-point seconds, so that a tick that is no whole number of clock units is not
// rounded.
constexpr std::chrono::duration<double> tick_time{1.0 / ticks_a_second};
constexpr auto most_catching_up = 250ms, link_interval = 500ms;

// Answers a text for the status line whether or not the start worked. The game runs in its own
// folder and is detached from the workbench.
std::string launch(const std::filesystem::path& game) {
  if (game.empty()) return "Choose a game executable in the Game menu first.";
  int error = 0;
  return zq::platform::start_detached(game, {"--workbench"}, game.parent_path(), error)
             ? "Game launched with local Workbench control. Use Link game when it is ready."
             : "Cannot launch game: " + std::to_string(error);
}

// On a second workbench, so that the inspected unit stays as it is.
std::string capture_in_background(const Controller& shown, const std::filesystem::path& parent) {
  // Microseconds since the epoch keep folder names apart, as `capture_sequence` refuses a folder
  // that exists.
  const auto now = std::chrono::system_clock::now().time_since_epoch();
  const std::string name = "workbench-capture-" + std::to_string(now / 1us);
  WindowsWorkbench hidden;
  std::string error;
  if (!hidden.create(false, error)) return error;
  // The fork has the same unit, settings and camera but a freshly started script, so nothing the
  // sequence does reaches `shown`.
  hidden.controller() = std::move(*shown.fork());
  hidden.refresh();
  return hidden.capture_sequence(parent / name, 800, 500, error)
             ? "Capture sequence saved in a new workbench-capture folder; the inspected unit is unchanged."
             : error;
}

}  // namespace

// Offers each control to all five groups in turn; a group ignores ids it does not list. Notices
// that come before `ready_` is set are dropped.
void WindowsWorkbench::command(int control, forms::Notice notice) {
  if (!ready_ || notice == forms::Notice::activated) return;
  catalog_command(control);
  view_command(control);
  script_command(control);
  game_command(control);
  capture_command(control);
}

void WindowsWorkbench::catalog_command(int control) {
  std::string error;
  switch (control) {
    case id::choose_content:
      if (const auto folder = forms::open_folder(&window_, "Choose the game's content folder")) {
        window_.set_text(id::content_path, folder->string());
      }
      return;
    case id::choose_visuals:
      if (const auto folder = forms::open_folder(&window_, "Choose matching replacement visuals")) {
        window_.set_text(id::visuals_path, folder->string());
      }
      return;
    case id::load:
      return report(open(window_.text(id::content_path), window_.text(id::visuals_path), error)
                        ? "Catalog loaded. Select a unit to inspect."
                        : error);
    case id::filter:
      return filter_units();
    case id::unit_list:
      // Drops an index outside the filtered list: with three keys visible only 0 to 2 pass, and
      // with none visible nothing does.
      if (selection(id::unit_list) >= visible_keys_.size()) return;
      if (!select(visible_keys_[selection(id::unit_list)], error)) return report(error);
      playing_ = true;
      return;
    case id::compare:
      if (const auto folder = forms::open_folder(&window_, "Choose another visuals pack for the same original units")) {
        // Uses the content path of the main catalog with the other visuals, so that both sides
        // show the same original units.
        if (!controller_.compare(window_.text(id::content_path), *folder, error)) return report(error);
        refresh();
        report("Comparison pack loaded. Matching original unit keys remain unchanged.");
      }
      return;
    case id::clear_comparison:
      controller_.clear_comparison();
      return refresh();
  }
}

void WindowsWorkbench::view_command(int control) {
  switch (control) {
    case id::detail:
      controller_.detail = selection(control);
      break;
    case id::team:
      controller_.team = selection(control);
      break;
    case id::view:
      controller_.view(selection(control));
      break;
    case id::smoke:
      // Goes through a method rather than a plain assignment, because side by side needs a wider
      // camera.
      controller_.smoke_view(static_cast<SmokeView>(selection(control)));
      break;
    // Whichever box changed, all four are read again, so they share one branch.
    case id::ground:
    case id::shadows:
    case id::sky_lighting:
    case id::hidden_parts:
      controller_.ground = window_.at(id::ground).checked;
      controller_.shadows = window_.at(id::shadows).checked;
      controller_.sky_lighting = window_.at(id::sky_lighting).checked;
      controller_.hidden_parts = window_.at(id::hidden_parts).checked;
      break;
    // Leaves without drawing, since ids of the other groups pass through here too.
    default:
      return;
  }
  draw();
}

void WindowsWorkbench::script_command(int control) {
  switch (control) {
    // All three numbers are read for any situation; the controller uses the death percentage only
    // for the `killed` function and the heading only for the others.
    case id::run_situation:
      report(controller_.play(selection(id::situation), number(id::heading, -360, 360), number(id::pitch, -90, 90),
                              number(id::death, 0, 100)));
      playing_ = true;
      return;
    case id::health:
      return controller_.health(number(id::health, 0, 100));
    case id::pause:
      return set_playing(!playing_);
    case id::one_tick:
      // Playback stops first, so the timer adds no ticks to the single one asked for.
      playing_ = false;
      controller_.tick();
      return draw();
    case id::reset:
      controller_.reset();
      return refresh();
    case id::run_tests:
      return start_tests();
  }
}

void WindowsWorkbench::game_command(int control) {
  std::string error;
  switch (control) {
    case id::link:
      return report(link_.connect(game_, error, control::default_control_directory()) ? link_.instance_label : error);
    case id::unlink:
      link_.disconnect();
      return report("Game link closed. The game remains running.");
    case id::show_in_game:
      // Does nothing without a selected unit, and speaks up only on failure.
      if (controller_.model && !link_.show_type(controller_.model->key, error)) report(error);
      return;
    case id::choose_game:
      if (const auto program = forms::open_file(&window_, "Choose the game executable", {{"All files", "*.*"}})) {
        game_ = *program;
        report("Game executable selected. Launch explicitly or link an existing --workbench instance.");
      }
      return;
    case id::launch_game:
      return report(launch(game_));
  }
}

void WindowsWorkbench::capture_command(int control) {
  if (control == id::save_snapshot) {
    auto file =
        forms::save_file(&window_, "Save snapshot to a new PNG file", {"PNG image", "*.png"}, "unit-snapshot.png");
    if (!file) return;
    // Only a name without an extension is completed: `unit` becomes `unit.png`, while `unit.old`
    // stays. `snapshot` then looks for an existing file under the completed name, which the dialog
    // did not see.
    if (!file->has_extension()) *file += ".png";
    std::string error;
    report(snapshot(*file, 1280, 800, error) ? "PNG snapshot saved using the shared renderer." : error);
  } else if (control == id::capture_sequence) {
    const auto parent = forms::save_folder(&window_, "Choose a parent folder for a new capture sequence");
    // A cancelled dialog gives no parent, and nothing is captured.
    if (parent) report(capture_in_background(controller_, *parent));
  }
}

// Changes the flag and the button's caption together; the caption names what the next click will
// do.
void WindowsWorkbench::set_playing(bool playing) {
  playing_ = playing;
  window_.set_text(id::pause, playing ? "Pause" : "Play");
}

void WindowsWorkbench::timer() {
  const auto now = Clock::now();
  // The first call has no earlier time and so counts as zero elapsed. Later gaps are capped: a
  // stall of two seconds plays only 250 ms, instead of a long burst of ticks.
  play_for(std::min<Clock::duration>(now - last_timer_.value_or(now), most_catching_up));
  last_timer_ = now;
  collect_tests();
  if (link_.connected() && now - last_link_poll_ >= link_interval) {
    // Set before polling, so that a failing poll also waits out the interval.
    last_link_poll_ = now;
    poll_link();
  }
}

// Turns uneven timer gaps into whole ticks. With 2.5 tick times in the budget it draws and ticks
// twice, and the remaining half waits for the next call.
void WindowsWorkbench::play_for(std::chrono::duration<double> elapsed) {
  for (tick_budget_ += elapsed; playing_ && controller_.unit && tick_budget_ >= tick_time; tick_budget_ -= tick_time) {
    draw();
    // A tick that answers false ends playback, and the loop's own condition then stops it.
    if (controller_.tick()) continue;
    set_playing(false);
  }
  // Time spent paused or without a unit must not be saved up, or it would be played in a rush on
  // resuming.
  if (!playing_ || !controller_.unit) tick_budget_ = {};
}

void WindowsWorkbench::start_tests() {
  if (!controller_.model) return;
  // The future stays valid until `collect_tests` takes its result, so one run is under way at a
  // time.
  if (tests_.valid()) return report("Runtime tests are already running.");
  // Remembered so that `collect_tests` can tell whether the window was refreshed during the run.
  tests_generation_ = refresh_generation_;
  // The thread gets its own shared pointers and a copy of the catalog. They keep the models and
  // the effects archive alive if another catalog is opened before the tests end.
  tests_ = std::async(std::launch::async, [model = controller_.model, compared = controller_.comparison_model,
                                           catalog = controller_.catalog] {
    return runtime_tests(model, compared.get(), catalog ? catalog->effects() : nullptr);
  });
  window_.set_text(id::test_results, "Running shared runtime tests...");
}

void WindowsWorkbench::collect_tests() {
  // Waits for zero seconds, so the timer only looks and is not held up by running tests.
  if (!tests_.valid() || tests_.wait_for(0s) != std::future_status::ready) return;
  std::string text;
  try {
    // `get` rethrows what the tests threw and also empties the future, which lets the next run
    // start.
    for (const TestResult& result : tests_.get()) {
      text += status_word(result.status) + (' ' + result.name) + '\n' + result.detail + '\n' + result.why + "\n\n";
    }
  } catch (const std::exception& failure) {
    return report(failure.what());
  }
  // Results that belong to an earlier state of the window are dropped without a word.
  if (tests_generation_ != refresh_generation_) return;
  window_.set_text(id::test_results, text);
  report("Shared runtime tests completed; inspect every PASS, WARN and FAIL result.");
}

void WindowsWorkbench::poll_link() {
  std::string error;
  if (window_.at(id::follow).checked) {
    // Follows the game's selection only when it has changed, so a unit picked here by hand stays
    // until then.
    if (const auto key = link_.selection_change(error)) select(*key, error);
  }
  // The link is asked again whether it is connected, as the query above may have changed that. An
  // error is shown only when there is no sample to report.
  if (const auto sample = link_.connected() ? link_.frames(error) : std::nullopt) {
    report("Linked game: " + std::to_string(sample->count) + " frames/s, " + std::to_string(sample->mean_ms) +
           " ms mean, " + std::to_string(sample->units_drawn) + " units drawn");
  } else if (!error.empty()) {
    report(error);
  }
}

}  // namespace kry::workbench
