// What outlasts a session: the editor's preferences, and a copy of unsaved work.
#include "content/installed-content.h"
#include "editor/window/app.h"
#include "platform/storage/preferences.h"

namespace kry::editor {

namespace fs = std::filesystem;
namespace preferences = zq::platform::preferences;

namespace {

bool is_mission(std::string_view source) {
  try {
    native::parse_mission(source);
    return true;
  } catch (const std::exception&) {
    return false;
  }
}

}  // namespace

void App::load_preferences() {
  try {
    game_data = content::default_destination();
    preferences::Map values = preferences::load(preferences_path);
    if (!values["game-data"].empty()) remembered_game_data = game_data = values["game-data"];
    game_executable = values["game-executable"];
  } catch (const std::exception& error) {
    preferences_error = error.what();
  }
  const fs::path beside = program_folder / "HalveksBrunmark";
  if (std::error_code ignored; game_executable.empty() && fs::is_regular_file(beside, ignored))
    game_executable = beside;
}

void App::save_preferences() const {
  preferences::save(preferences_path,
                    {{"game-data", game_data.string()}, {"game-executable", game_executable.string()}});
}

// Editors that are open at once have a folder each. What killed ones have left, the next to start takes up, the newest
// first.
void App::take_recovery_folder(const fs::path& first) {
  constexpr std::size_t most_editors = 20;
  std::vector<fs::path> folders{first};
  while (folders.size() < most_editors) folders.push_back(first.string() + ' ' + std::to_string(folders.size() + 1));
  std::error_code error;
  std::ranges::stable_sort(folders, std::greater{}, [&](const fs::path& folder) {
    return fs::last_write_time(folder / "current.krymap", error);  // the least where there is none
  });
  for (const fs::path& folder : folders) {
    recovery_path = folder / "current.krymap";
    fs::create_directories(folder, error);
    recovery_lock = zq::platform::FileLock::take(folder / "in-use", error);
    if (recovery_lock || error) return;
  }
}

void App::offer_recovery() {
  if (!fs::exists(recovery_path) ||
      forms::message_box(&window, "Editor recovery",
                         "Recover the last editing session? Saved projects will stay unchanged.",
                         forms::Ask::yes_no) != forms::Answer::yes) {
    return load_initial_content();
  }
  run({.label = "Recovering editing session",
       .work =
           [this](native::Controller& copy, auto&) {
             copy.adopt(Document::open(recovery_path), "Recover editing session");
             copy.document.saved_revision = UINT64_MAX;  // no step of it is saved
           },
       .reset_camera = true,
       .continuation = [this] { load_initial_content(); }});
}

void App::load_initial_content() {
  const auto work = [this](native::Controller& copy, auto& cancelled) {
    copy.catalog = native::load_initial_catalog(program_folder, game_data, remembered_game_data, &cancelled);
  };
  const auto loaded = [this] {
    if (controller.catalog) game_data = controller.catalog->root;
    if (!preferences_error.empty()) report(preferences_error);
  };
  run({.label = "Loading game content", .work = work, .quiet = true, .continuation = loaded});
}

// The user may be in the middle of a word or with a list open, so it disables nothing. Pending edits reach the copy, as
// far as they can be used, but stay pending in the window.
void App::autosave() {
  if (busy || stroking || (!controller.document.dirty() && !draft_changed)) return;
  finish_recovery_copy();
  try {
    native::Controller copy = controller;
    if (draft_changed) {
      const Draft draft = read_draft(true);
      if (is_mission(draft.source)) sound_source = draft.source;
      copy.apply_text(sound_source, draft.briefing, draft.settings, draft.with_settings, true);
    }
    const std::string label = "Saving local recovery copy";
    report(label);
    recovery_writer = std::thread{[this, label, document = std::move(copy.document)]() mutable {
      std::string error;
      try {
        document.save(recovery_path, false);
      } catch (const std::exception& failure) {
        error = failure.what();
      }
      window.post([this, label, error] {
        if (!busy && !stroking) error.empty() ? report_complete(label) : report(error);
      });
    }};
  } catch (const std::exception& error) {
    report(error.what());  // a box would open twice a minute
  }
}

void App::finish_recovery_copy() {
  if (recovery_writer.joinable()) recovery_writer.join();
}

void App::forget_recovery() {
  finish_recovery_copy();
  std::error_code ignored;
  fs::remove_all(recovery_path, ignored);
}

}  // namespace kry::editor
