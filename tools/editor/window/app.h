// App: the editor's window with all that it shows. Long work runs on one thread, on a copy of the controller.
#pragma once

#include <atomic>
#include <deque>
#include <map>
#include <thread>

#include "editor/controller.h"
#include "editor/terrain-preview.h"
#include "platform/forms/dialogs.h"
#include "platform/storage/file-lock.h"
#include "preview/windows-preview.h"

namespace kry::editor {

namespace forms = zq::platform::forms;

inline constexpr const char* program_title = "Map and Mission Editor";

namespace id {
enum : int {
  new_map = 100,
  open,
  import_tnt,
  save,
  save_as,
  export_package,
  playtest,
  undo,
  redo,
  validate,
  apply_edits,
  cancel_work,
  choose_game_data,
  import_installed,
  add_tiles,
  load_palette,
  reset_camera,
  set_condition,
  remove_condition,

  main_tabs = 200,
  side_tabs,
  schema_list,
  tool_list,
  objective_list,
  installed_map_list,
  mirror_x,
  mirror_z,

  source_edit = 300,
  briefing_edit,
  preview = 400,
  status = 500,
  first_field = 1000,
  first_label = 2000,
};
inline constexpr int close_window = -1;  // in place of a command
}  // namespace id

struct Job {
  std::string label;
  std::function<void(native::Controller& copy, const std::atomic<bool>& cancel)> work = {};
  bool with_preview = true, cancellable = true;
  bool apply_result = true;                 // the copy becomes the window's controller
  bool reset_camera = false;                // it brings another map
  bool quiet = false;                       // a failure opens no box
  std::function<void()> continuation = {};  // on the window's thread, after success
};

// The texts and fields as the user has left them, in the document's own encoding.
struct Draft {
  std::string source, briefing;
  native::Settings settings;
  bool with_settings = false;
};

struct App {
  forms::Form window{{.title = program_title, .w = 1320, .h = 900, .min_w = 1100, .min_h = 820}};
  std::map<std::string, int> fields;
  std::array<std::vector<int>, 4> pages;  // Brush, Mission, Objectives, Content
  render::WindowsPreview preview;

  native::Controller controller{Document::create(128, 128)};
  native::Preview terrain_preview;
  render::Camera camera;
  native::Palette fallback_palette = native::grayscale_palette();

  std::filesystem::path game_data, game_executable, program_folder, preferences_path, recovery_path;
  std::optional<std::filesystem::path> remembered_game_data;
  std::string preferences_error;  // told when the first jobs no longer need the status line

  bool refreshing = false;  // what the controls tell meanwhile is not the user's doing
  bool draft_changed = false, header_changed = false;

  bool stroking = false, orbiting = false, panning = false;
  forms::PointerEvent last_pointer;
  std::optional<std::pair<int, int>> stroke_cell;  // where the stroke has come to; none beside the map
  std::optional<render::Vec3> pan_anchor;
  std::vector<forms::PointerEvent> waiting_events;  // of strokes begun during a job

  bool busy = false;
  Job job;
  std::thread worker;
  std::atomic<bool> cancel = false;
  std::optional<native::Controller> result;
  std::optional<native::Preview> preview_result;
  std::string job_error;
  std::optional<std::string> pending_installed_map;  // chosen before a save reset the list

  std::thread picture_builder;
  std::atomic<bool> picture_outdated = false;  // a job has brought a newer one
  bool picture_due = false;                    // the document has changed since
  std::string picture_label;                   // what it is built for
  std::optional<native::Preview> built_picture;
  std::string picture_error;

  // The copy of unsaved work is written beside all else, and nobody waits for it but who removes it.
  std::thread recovery_writer;
  std::unique_ptr<zq::platform::FileLock> recovery_lock;  // of its folder
  std::string sound_source;  // the last mission source that could be read, while a newer one is half written

  // The self-test's: with a work directory no dialog opens.
  std::optional<std::filesystem::path> work_directory;
  std::deque<std::filesystem::path> scripted_paths;
  std::string check_failure;

  // app.cpp
  ~App();
  void initialize();
  void notified(int control, forms::Notice notice);
  bool draft_control(int control) const;
  void switch_schema();
  void report(std::string_view text);
  void report_complete(const std::string& label);
  void failure(std::string_view text);

  // layout.cpp
  void create_controls();
  void lay_out(int width, int height);
  void show_tabs();

  // refresh.cpp
  void refresh();
  void show_texts();  // after every change of the document, or the next draft would undo it
  void show_condition();
  void enable_controls();
  void write(const std::string& key, std::string_view text);
  std::string read(const std::string& key) const;
  int integer(const std::string& key) const;
  int selection(int list) const;
  Draft read_draft(bool leave_out_unusable = false) const;
  std::string read_condition() const;

  // pointer.cpp
  void reset_view();
  void paint();
  bool pointed(const forms::PointerEvent& event);
  void stroke(int x, int y);

  // jobs.cpp
  void run(Job next);
  void work();
  void complete();

  // picture-building.cpp
  void follow_document(const std::string& label);
  void build_picture();
  void show_built_picture();
  bool settled() const { return !busy && !picture_builder.joinable(); }

  // commands.cpp
  void command(int control);
  bool commit();
  bool may_replace(int next);
  std::optional<std::filesystem::path> select_folder(const std::string& title, decltype(forms::open_folder) choose);
  std::filesystem::path destination(const std::string& title);  // empty when none was chosen

  // recovery.cpp
  void load_preferences();
  void save_preferences() const;
  void take_recovery_folder(const std::filesystem::path& first);
  void offer_recovery();
  void load_initial_content();
  void autosave();
  void finish_recovery_copy();
  void forget_recovery();
};

}  // namespace kry::editor
