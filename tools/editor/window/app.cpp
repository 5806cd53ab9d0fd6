/*
 * Starts and ends the editor window and passes its events on. Setup connects the controls and the
 * preview to handlers, then either loads preferences and starts autosaving or, with a work
 * directory, stays inside that folder. Notices from controls mark the draft as changed, switch
 * what is shown or run a command. Failures go to a dialog or, with a work directory, into a field.
 */
#include "editor/window/app.h"

#include <algorithm>
#include <stdexcept>

#include "platform/processes/process.h"
#include "platform/storage/application-folders.h"

namespace kry::editor {
namespace {

constexpr int autosave_ms = 30'000;

}  // namespace

// The flags are raised before the joins so that the threads can stop early. A std::thread
// destroyed while joinable would end the program. The recovery copy is finished after both threads
// are done.
App::~App() {
  cancel = true;
  picture_outdated = true;
  for (std::thread* thread : {&worker, &picture_builder}) {
    if (thread->joinable()) thread->join();
  }
  finish_recovery_copy();
}

void App::initialize() {
  create_controls();
  if (std::string error; !preview.create(window, id::preview, error)) throw std::runtime_error(error);
  preview.events([this](const forms::PointerEvent& event) { return pointed(event); }, [this] { paint(); });
  window.on_command = [this](int control, forms::Notice notice) { notified(control, notice); };
  window.on_size = [this](int width, int height) { lay_out(width, height); };
  window.on_close = [this] { return may_replace(id::close_window); };
  window.on_error = [this](const std::string& text) { failure(text); };
  lay_out(window.setup().w, window.setup().h);

  const auto program = zq::platform::program_file();
  if (!program) throw std::runtime_error("Cannot locate the editor executable");
  program_folder = program->parent_path();
  const auto folder = work_directory ? *work_directory : zq::platform::preferences::data_directory();
  preferences_path = folder / "editor.prefs";
  reset_view();
  refresh();
  // With a work directory, setup ends here: no preferences are read, no autosave timer runs and no
  // recovery is offered.
  if (work_directory) {
    game_data = folder / "Content";
    recovery_path = folder / "Recovery" / "current.krymap";
    return;
  }
  load_preferences();
  take_recovery_folder(folder / "Editor Recovery");
  window.every(autosave_ms, [this] { return autosave(), true; });
  // Recovery is offered as the continuation of the first preview build, not straight away.
  run({.label = "Building terrain preview", .continuation = [this] { offer_recovery(); }});
}

void App::notified(int control, forms::Notice notice) {
  // Notices that arrive while the controls are being refreshed are not taken for edits by the
  // user.
  if (refreshing) return;
  if (control == id::main_tabs || control == id::side_tabs) return show_tabs();
  if (notice == forms::Notice::changed && draft_control(control)) {
    draft_changed = true;
    // Once set, the flag stays set; edits to the source or the briefing alone do not raise it.
    header_changed |= control != id::source_edit && control != id::briefing_edit;
  } else if (control == id::schema_list && !busy) {
    switch_schema();
  } else if (control == id::objective_list && !busy) {
    show_condition();
  } else {
    command(control);
  }
}

bool App::draft_control(int control) const {
  constexpr std::size_t mission_page = 1;
  return control == id::source_edit || control == id::briefing_edit || std::ranges::count(pages[mission_page], control);
}

void App::switch_schema() {
  const int chosen = selection(id::schema_list);
  // The draft is committed while the old schema is still current. If that fails, the list goes
  // back to the old schema.
  if (!commit()) return window.select(id::schema_list, controller.schema);
  controller.schema = chosen;
  show_texts();
  follow_document("Switching schema");
}

void App::report(std::string_view text) { window.set_text(id::status, text); }

void App::report_complete(const std::string& label) {
  report(label + " complete" + (preview.software_device() ? "; Direct3D software preview" : ""));
}

void App::failure(std::string_view text) {
  if (work_directory) {
    // Keeps the text instead of opening a dialog; a later failure replaces it.
    check_failure = text;
  } else {
    forms::message_box(&window, "The operation could not be completed", std::string{text}, forms::Ask::ok, true);
  }
}

}  // namespace kry::editor
