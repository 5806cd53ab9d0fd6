/*
 * Connects the model to a form. Clicks arrive in `command`, which calls the model, opens a dialog
 * or launches the game, and `update` then writes the whole state back to the controls. A timer
 * polls the model, so the worker's events reach the controls without the worker touching them. A
 * notice of the window's own covers the model's status until the next command or the next change
 * of the model.
 */
#include "importer/window.h"

#include <algorithm>

#include "importer/game-program.h"

namespace kry::importer {
namespace {

namespace forms = zq::platform::forms;
using forms::Kind;

constexpr int poll_ms = 50;

// An idle model shows an empty bar, and an unknown total a moving one, which also keeps the
// division away from 0. With 300 of 1200 done the bar stands at a quarter of `full_range`; a count
// beyond the total stays at the end.
int range_of(const State& state) {
  if (!state.busy) return 0;
  if (state.progress_total == 0) return forms::marquee;
  const double share = static_cast<double>(state.progress_done) / static_cast<double>(state.progress_total);
  return static_cast<int>(std::min(share, 1.0) * forms::full_range);
}

}  // namespace

Window::Window(std::filesystem::path destination, Services services)
    : model(std::move(destination), std::move(services)),
      form({.title = program_title, .w = 900, .h = 740, .min_w = 780, .min_h = 620}) {
  create_controls();
  // The handlers hold `this`, so the window must stay where it is. It does: its `Model` can't be
  // copied, and so the window can't be copied or moved.
  form.on_size = [this](int w, int h) { layout(w, h); };
  form.on_command = [this](int control, forms::Notice notice) {
    if (notice == forms::Notice::clicked) command(control);
  };
  form.on_close = [this] {
    // The window can't be closed during an operation, as destroying the model would block until
    // the worker returns. The user cancels first and closes once the operation has ended.
    if (model.state().busy) notice_ = "Cancel or finish the current operation before closing.", update();
    return !model.state().busy;
  };
  form.on_error = [this](const std::string& text) { notice_ = text, update(); };
  form.every(poll_ms, [this] {
    // Ticks without events leave the controls alone and keep the notice standing.
    if (model.poll()) notice_.clear(), update();
    return true;
  });
  update();
}

void Window::create_controls() {
  // Fields left out of a row take the defaults, an empty text and no style. Texts that depend on
  // the state are filled in by `update`, and the places come from `layout`.
  const struct {
    int control;
    Kind kind;
    const char* text = "";
    unsigned style = 0;
  } controls[] = {
      {id::title, Kind::label, "Bring your original game to this computer", forms::title_font},
      {id::introduction, Kind::label,
       "Choose a mounted disc, copied disc folder, installed game folder or archive.\n"
       "Review the inspection before importing. Your source files are kept unchanged."},
      {id::source_label, Kind::label, "Source"},
      {id::source, Kind::edit, "", forms::read_only},
      {id::destination_label, Kind::label, "Destination"},
      {id::destination, Kind::edit, "", forms::read_only},
      {id::source_folder, Kind::button, "Source &folder..."},
      {id::archive, Kind::button, "&Archive..."},
      {id::change, Kind::button, "&Change..."},
      {id::inspect, Kind::button, "&Inspect"},
      {id::import_files, Kind::button, "Import &Verified Files"},
      {id::cancel, Kind::button, "Ca&ncel"},
      {id::launch, Kind::button, "&Launch Game"},
      {id::verify, Kind::button, "Verify Installed &Files"},
      {id::progress, Kind::progress},
      {id::status, Kind::label},
      {id::report, Kind::text, "", forms::read_only | forms::fixed_font | forms::unwrapped},
  };
  for (const auto& one : controls) form.add(one.control, one.kind, {}, one.text, one.style);
}

// The buttons at the right keep their width and the edits take up the rest. At a width of 900 the
// source edit spans 112 to 626, its buttons 640 to 782 and 790 to 876, which leaves a margin of
// 24.
void Window::layout(int w, int h) {
  const std::pair<int, forms::Rect> places[] = {
      {id::title, {24, 20, w - 48, 38}},
      {id::introduction, {24, 67, w - 48, 46}},
      {id::source_label, {24, 128, 85, 26}},
      {id::source, {112, 124, w - 386, 29}},
      {id::source_folder, {w - 260, 123, 142, 31}},
      {id::archive, {w - 110, 123, 86, 31}},
      {id::destination_label, {24, 170, 85, 26}},
      {id::destination, {112, 166, w - 254, 29}},
      {id::change, {w - 128, 165, 104, 31}},
      {id::inspect, {24, 212, 100, 33}},
      {id::import_files, {134, 212, 190, 33}},
      {id::cancel, {334, 212, 100, 33}},
      {id::launch, {w - 172, 212, 148, 33}},
      {id::verify, {24, 258, 202, 31}},
      {id::progress, {242, 267, w - 266, 14}},
      {id::status, {24, 302, w - 48, 40}},
      {id::report, {24, 348, w - 48, h - 372}},
  };
  // Keeps sizes positive in a very small form: at a height of 300 the report would get -72 and
  // gets 1 instead.
  for (const auto& [control, at] : places) form.place(control, {at.x, at.y, std::max(at.w, 1), std::max(at.h, 1)});
}

// Derives every control from the state, so it can be called at any time and must be called after
// each change of the model or the notice.
void Window::update() {
  const State& state = model.state();
  form.set_text(id::source, state.source_path.string());
  form.set_text(id::destination, state.destination_path.string());
  for (const int chooser : {id::source_folder, id::archive, id::change}) form.enable(chooser, !state.busy);
  // The same test that `start` applies, so an enabled button matches what the model accepts.
  form.enable(id::inspect, model.allows(Operation::inspect));
  form.enable(id::import_files, model.allows(Operation::import_files));
  form.enable(id::verify, model.allows(Operation::verify_installed));
  // Goes off with the first click, while the operation is still winding down.
  form.enable(id::cancel, state.busy && !state.cancelling);
  form.enable(id::launch, !state.busy && state.launchable);
  form.set_text(id::status, notice_.empty() ? state.status : notice_);
  form.set_text(id::report, state.report_text);
  form.set_range(id::progress, range_of(state));
}

void Window::command(int control) {
  // Cleared before the action, so that an old notice can't hide the new status and `launch` can
  // still set its own.
  notice_.clear();
  switch (control) {
    case id::source_folder:
    case id::archive:
      // A new source is inspected at once. Without a chosen path, or when the model refuses it,
      // nothing is started.
      if (const auto path = choose(control == id::source_folder, false); path && model.source(*path)) model.inspect();
      break;
    case id::change:
      // Nothing is verified here; launching has to wait for an import or a verification.
      if (const auto path = choose(true, true)) model.destination(*path);
      break;
    case id::inspect:
      model.inspect();
      break;
    case id::import_files:
      model.import_files();
      break;
    case id::cancel:
      model.cancel();
      break;
    case id::verify:
      model.verify_installed();
      break;
    case id::launch:
      launch();
      break;
  }
  update();
}

// `destination` takes precedence over `folder`, which only tells the two kinds of source apart.
forms::ChosenPath Window::choose(bool folder, bool destination) {
  if (destination) return forms::save_folder(&form, "Choose a dedicated folder for managed game content");
  if (folder) return forms::open_folder(&form, "Choose a mounted disc or game folder");
  return forms::open_file(
      &form, "Choose an original game archive or installer archive",
      {{"Game archives and installer archives", "*.hpi;*.ufo;*.vmx;*.gp3;*.exe"}, {"All files", "*.*"}});
}

void Window::launch() {
  // Searched anew on each launch, so a game built while the importer is open is found.
  const auto program = windows::game_executable(windows::module_path());
  if (program.empty()) {
    // `launch_game` writes its reason for a failure into `notice_` itself, so only the other two
    // outcomes need a text here.
    notice_ = "A built HalveksBrunmark is required beside the importer or in the build's engine folder.";
  } else if (windows::launch_game(program, model.state().destination_path, notice_)) {
    notice_ = "The game launched with the selected game data.";
  }
}

}  // namespace kry::importer
