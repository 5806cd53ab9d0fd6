// What the editor's buttons do.
#include <fstream>
#include <stdexcept>
#include <utility>

#include "editor/playtest.h"
#include "editor/window/app.h"
#include "platform/processes/detached-program.h"

namespace kry::editor {
namespace {

namespace fs = std::filesystem;
using forms::Answer;
using forms::Ask;
using native::Controller;

// Turns a pressed button into work on the map. App::command turns clicks away while a job runs,
// brings the typed draft into the document with commit, and hands the control to one of the
// functions here. Quick ones change the window's controller directly and refresh; long ones give
// App::run a lambda that works on a copy, which replaces the controller after success. What would
// put another map in place of this one asks may_replace first, and that may start a save and
// repeat the command afterwards.
const forms::Filter all_files{"All files", "*.*"};

void new_map(App& app) {
  // Read here, on the window's thread, since the job must not touch the controls; the lambda takes
  // both numbers by value because this function has returned by the time it runs.
  const int width = app.integer("width"), height = app.integer("height");
  app.run({.label = "Creating map",
           .work = [=](Controller& copy, auto&) { copy.adopt(Document::create(width, height), "New map"); },
           .reset_camera = true});
}

void open_project(App& app) {
  const auto folder = app.select_folder("Choose a .krymap project folder", forms::open_folder);
  if (!folder) return;
  // The schema goes back to 0 because the old index belonged to the map that is being replaced.
  app.run({.label = "Opening project",
           .work = [=](Controller& copy, auto&) { copy.document = Document::open(*folder), copy.schema = 0; },
           .reset_camera = true});
}

void import_terrain(App& app) {
  const auto tnt = forms::open_file(&app.window, "Choose a TNT map", {{"Terrain map", "*.tnt"}, all_files});
  if (!tnt) return;
  // For valley.tnt this looks for valley.ota, then valley.OTA, which is another file where names
  // are case-sensitive, and asks the user when neither exists. Closing that dialog leaves ota
  // empty and ends the import.
  forms::ChosenPath ota = fs::path{*tnt}.replace_extension(".ota");
  if (!fs::exists(*ota)) ota->replace_extension(".OTA");
  if (!fs::exists(*ota)) {
    ota = forms::open_file(&app.window, "Choose the matching OTA mission", {{"Mission", "*.ota"}, all_files});
  }
  if (!ota) return;
  app.run({.label = "Importing editable map",
           .work = [=](Controller& copy, auto&) { copy.adopt(Document::import_map(*tnt, *ota), "Import map"); },
           .reset_camera = true});
}

void choose_game_data(App& app) {
  const auto folder = forms::open_folder(&app.window, "Choose imported or installed game data");
  if (!folder) return;
  // The folder is remembered in the continuation, so one that fails to load or is cancelled
  // changes neither game_data nor the preferences.
  app.run({.label = "Loading game content",
           .work = [=](Controller& copy, auto& cancel) { copy.catalog = native::load_catalog(*folder, &cancel); },
           .continuation = [&app, folder] { app.game_data = *folder, app.save_preferences(); }});
}

// An empty path means that the user must choose: "Save as" passes one on purpose, and a document
// without a path of its own gets here with one too. A second empty path means that the choice was
// called off.
void save(App& app, fs::path path) {
  if (path.empty()) path = app.destination("Choose the project's parent folder");
  if (path.empty()) return;
  // Runs on the worker's thread. The recovery copy goes after save has returned, so a save that
  // throws leaves it in place; it also stays when the project saved is that copy itself. The
  // result is applied, so what save changes in the copy's document reaches the window.
  const auto work = [path, &app](Controller& copy, auto&) {
    copy.document.save(path, true);
    if (copy.document.path != app.recovery_path) app.forget_recovery();
  };
  app.run({.label = "Saving project", .work = work, .with_preview = false, .cancellable = false});
}

void export_package(App& app) {
  const fs::path path = app.destination("Choose the exported package's parent folder");
  if (path.empty()) return;
  app.run({.label = "Exporting playable package",
           .work = [=](Controller& copy, auto&) { copy.document.export_package(path); },
           .with_preview = false,
           .cancellable = false});
}

void launch(App& app, const fs::path& package) {
  const auto arguments = native::playtest_arguments(app.game_data, package, app.controller.document.map_id);
  if (int error = 0;
      !zq::platform::start_detached(app.game_executable, arguments, app.game_executable.parent_path(), error)) {
    throw std::runtime_error("Cannot launch the selected game executable");
  }
  app.report("Playtest launched with a separate exported copy");
}

void playtest(App& app) {
  if (!app.controller.catalog) throw std::runtime_error("Choose game data on the Content tab before playtesting");
  // The error code keeps the test from throwing: an empty or vanished path simply counts as no
  // file, and the user is asked.
  if (std::error_code ignored; !fs::is_regular_file(app.game_executable, ignored)) {
    const auto chosen = forms::open_file(&app.window, "Choose the game executable", {all_files});
    if (!chosen) return;
    app.game_executable = *chosen;
    app.save_preferences();
  }
  const fs::path package = app.recovery_path.parent_path() / "Playtest.krymap";
  // Validation comes first: if it throws, nothing is exported and the continuation that launches
  // the game does not run.
  const auto work = [package](Controller& copy, auto&) {
    refuse_errors(copy.validate());
    native::playtest_copy(copy.document, copy.schema).export_package(package);
  };
  app.run({.label = "Preparing playtest",
           .work = work,
           .with_preview = false,
           .cancellable = false,
           .continuation = [&app, package] { launch(app, package); }});
}

void step_history(App& app, bool back) {
  if (std::exchange(app.stroking, false)) app.controller.end_stroke();  // what came after would be no step
  back ? app.controller.document.undo() : app.controller.document.redo();
  // Controls follow at once; the picture is built on its own thread and comes later.
  app.refresh();
  app.follow_document("Updating preview");
}

void validate(App& app) {
  // Shared by both lambdas: the worker fills the list, and show reads it on the window's thread
  // after complete has joined the worker, so no lock is needed. The copy is dropped, as validation
  // has nothing to bring back.
  const auto issues = std::make_shared<std::vector<Issue>>();
  const auto show = [&app, issues] {
    std::string text = issues->empty() ? "No structural issues found." : "";
    for (const Issue& issue : *issues)
      text += (issue.severity == Issue::error ? "Error: " : "Check: ") + issue.message + '\n';
    forms::message_box(&app.window, "Project validation", text);
  };
  app.run({.label = "Validating project",
           .work = [issues](Controller& copy, auto&) { *issues = copy.validate(); },
           .with_preview = false,
           .apply_result = false,
           .continuation = show});
}

void import_installed(App& app, bool tiles_only) {
  if (!app.controller.catalog) throw std::runtime_error("Choose game data first");
  const auto& files = app.controller.catalog->map_files;
  // A negative selection would become a huge index here and fail the same check as one past the
  // end.
  const std::size_t index = app.selection(id::installed_map_list);
  if (index >= files.size()) throw std::runtime_error("Select an installed map");
  // Taken out in the same step, so a name kept from before a save serves one import and the next
  // one goes by the list again.
  const std::string name = std::exchange(app.pending_installed_map, std::nullopt).value_or(files[index]);
  // Adding tiles keeps the present map, so it needs no question about unsaved changes.
  if (!tiles_only && !app.may_replace(id::import_installed)) {
    if (app.busy) {  // after a save that fails the list counts again
      // may_replace has just started a save and left a continuation that repeats this command.
      // Wrapping it puts the chosen name back first: the refresh after the save may reset the
      // list, and the repeat would then import whatever stands selected there.
      app.job.continuation = [&app, name, repeat = std::move(app.job.continuation)] {
        app.pending_installed_map = name;
        repeat();
      };
    }
    return;
  }
  app.run({.label = "Importing installed content",
           .work = [=](Controller& copy, auto&) { copy.import_installed(name, tiles_only); },
           .reset_camera = !tiles_only});
}

void load_palette(App& app) {
  const auto path = forms::open_file(&app.window, "Choose the game palette", {{"Palette", "*.pal"}});
  if (!path) return;
  native::Palette palette;
  std::ifstream file{*path, std::ios::binary};
  // A size that cannot be read comes back as the largest number, so it fails this comparison as
  // well.
  if (std::error_code ignored; !file || fs::file_size(*path, ignored) != palette.size()) {
    throw std::runtime_error("The palette must contain exactly 1024 bytes");
  }
  if (!file.read(reinterpret_cast<char*>(palette.data()), palette.size()))
    throw std::runtime_error("Cannot read the palette");
  // Nothing is replaced until the whole file has been read. A catalog with a palette wins over the
  // fallback when pictures are built, so both get the new one. A picture being built has its own
  // copy and is not disturbed.
  app.fallback_palette = palette;
  if (const auto& catalog = app.controller.catalog) catalog->palette = palette, catalog->has_palette = true;
  app.follow_document("Rebuilding palette preview");
}

void change_condition(App& app, std::optional<std::string> value) {
  // The list was filled from objective_templates in the same order, so its selection is an index
  // into them. An empty value removes the condition.
  app.controller.condition(objective_templates().at(app.selection(id::objective_list)).first, std::move(value));
  app.refresh();
}

void replace_document(App& app, int control) {
  if (!app.may_replace(control)) return;
  control == id::new_map ? new_map(app) : control == id::open ? open_project(app) : import_terrain(app);
}

void work_on_document(App& app, int control) {
  switch (control) {
    case id::save:
      return save(app, app.controller.document.path);
    case id::save_as:
      return save(app, {});
    case id::export_package:
      return export_package(app);
    case id::playtest:
      return playtest(app);
    case id::undo:
    case id::redo:
      return step_history(app, control == id::undo);
    case id::validate:
      return validate(app);
    case id::apply_edits:
      // The edits themselves were applied by commit before this switch was reached; what is left
      // is to show them.
      app.refresh();
      return app.follow_document("Building terrain preview");
    case id::choose_game_data:
      return choose_game_data(app);
    case id::import_installed:
    case id::add_tiles:
      return import_installed(app, control == id::add_tiles);
    case id::load_palette:
      return load_palette(app);
    case id::reset_camera:
      return app.reset_view();
    case id::set_condition:
      return change_condition(app, app.read_condition());
    case id::remove_condition:
      return change_condition(app, std::nullopt);
  }
}

}  // namespace

void App::command(int control) {
  // Sets a flag that the worker looks at, so the job ends at its next check and not at once. Jobs
  // that write projects or packages are not cancellable and run on.
  if (control == id::cancel_work && busy && job.cancellable) cancel = true;
  if (control == id::cancel_work || busy) return;
  try {
    // These go round commit, because may_replace counts a changed draft as unsaved work. A draft
    // that cannot be applied can thus still be discarded with No.
    if (control == id::new_map || control == id::open || control == id::import_tnt)
      return replace_document(*this, control);
    if (!commit()) return;
    work_on_document(*this, control);
  } catch (const std::exception& error) {
    failure(error.what());
  }
}

// True when the document holds what the controls show. On failure the user has been told and the
// controls keep the typed text, so the caller just stops.
bool App::commit() {
  if (!draft_changed) return true;
  try {
    const Draft draft = read_draft();
    controller.apply_text(draft.source, draft.briefing, draft.settings, draft.with_settings);
  } catch (const std::exception& error) {
    failure(error.what());
    return false;
  }
  show_texts();
  return true;
}

// True means go ahead now. False means not now, though after Yes the action may still follow by
// itself once the save is complete.
bool App::may_replace(int next) {
  if (busy) {
    if (job.cancellable) cancel = true, report("Cancellation requested; waiting for the current read to return");
    return false;
  }
  const auto all_saved = [this] { return !controller.document.dirty() && !draft_changed; };
  if (all_saved()) return true;
  if (work_directory) return failure("Hidden editor check would require an unsaved-changes prompt"), false;
  const Answer answer =
      forms::message_box(&window, "Unsaved map changes",
                         "Save changes to this map? Yes saves; No discards; Cancel keeps editing.", Ask::yes_no_cancel);
  if (answer == Answer::cancel) return false;
  if (answer == Answer::no) return forget_recovery(), true;
  command(id::save);
  // Not busy here means that no save began, say because the draft was refused or no folder was
  // chosen. Completion is posted to this same thread, so the continuation is in place before it
  // can run. It checks again for unsaved changes, since the user may have typed during the save.
  if (busy) {
    job.continuation = [this, next, all_saved] {
      if (all_saved()) next == id::close_window ? window.hide() : command(next);
    };
  }
  return false;
}

std::optional<fs::path> App::select_folder(const std::string& title, decltype(forms::open_folder) choose) {
  // With a work directory the paths come from the script in order, and running out of them is an
  // error.
  if (!work_directory) return choose(&window, title);
  if (scripted_paths.empty()) throw std::runtime_error("Hidden editor check requested an unexpected picker");
  fs::path path = std::move(scripted_paths.front());
  scripted_paths.pop_front();
  return path;
}

fs::path App::destination(const std::string& title) {
  const auto parent = select_folder(title, forms::save_folder);
  if (!parent) return {};
  // An ID of "untitled" gives untitled.krymap in the chosen folder. Asking for the link's own
  // status makes a link that leads nowhere count as existing, so it is not replaced without a
  // question.
  const fs::path target = *parent / (controller.document.map_id + ".krymap");
  if (!fs::exists(fs::symlink_status(target))) return target;
  if (work_directory) throw std::runtime_error("Hidden editor check would replace an existing package");
  const Answer answer = forms::message_box(
      &window, "Replace project", "Replace this existing map project with the current edited copy?", Ask::yes_no);
  return answer == Answer::yes ? target : fs::path{};
}

}  // namespace kry::editor
