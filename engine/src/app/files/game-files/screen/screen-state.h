// The state of the game-files screen while it is open, and the steps that change it.
#pragma once

#include <mutex>

#include "app/files/game-files/screen/part-rows.h"
#include "app/files/game-files/screen/screen.h"
#include "app/files/game-files/screen/time-left.h"
#include "app/files/game-files/sheet-pointer.h"
#include "app/files/game-files/sheet-window.h"
#include "app/files/game-files/staging/copied-by-hand.h"
#include "app/files/game-folder/chooser/start-language.h"
#include "ui/game-files/screen-input.h"

namespace zq::app {

// Where the device leaves its picker's answer: from any thread, and even when the screen has gone.
class PickerMailbox {
 public:
  void put(PickerAnswer answer);
  std::optional<PickerAnswer> take();

 private:
  std::mutex lock_;
  std::optional<PickerAnswer> answer_;
};

void wake_game_files_screen();                  // from any thread
void tell_game_files(const std::string& line);  // on the error stream

struct GameFilesScreen::State {
  using Step = ui::game_files::Step;
  using Problem = ui::game_files::Problem;
  using Banner = ui::game_files::Banner;
  using Outcome = ui::game_files::Outcome;

  explicit State(const GameFilesScreenRequest& request);
  ~State();
  State(const State&) = delete;
  State& operator=(const State&) = delete;

  // Steps and what the player asks for: in screen-state.cpp.
  void set_step(Step step);
  void show_problem(Problem problem, std::string text = {}, std::string file = {});
  void go_home();
  void fill_first_run();
  void fill_manage();
  void offer_to_continue(const game_files::ImportState& state);
  void take_platform_words();
  void take_outcome(Outcome outcome);
  void act(Outcome outcome);
  void check_copied(bool adopted);
  void adopt_copied();
  void remove_part(std::size_t row);
  void remove_later(std::span<const std::string> names);
  void remove_earlier_folder();
  void remove_demo_data();
  void cancel_waiting_change();

  // From the picker to the plan: in screen-source.cpp.
  void pick_folder();
  void pick_anew(PickKind kind);
  void show_picker(PickKind kind);
  void deliver_picker_answer();
  void release_sources();
  void start_scan(game_files::ScanRequest asked);
  void use_nested(std::size_t index);
  void begin_looking();
  void give_up_source();
  void poll_scan();
  void take_scan_failure();
  void take_plan();
  void continue_with_plan(const game_files::ImportState& state);
  void fill_plan();
  void show_plan();
  void update_space();
  void read_switches();
  void show_rows(game_files::PartRows rows);

  // From the copy to the game: in screen-copy.cpp.
  game_files::ImportMode run_mode() const;
  void continue_copy(bool anew);
  bool start_run();
  void poll_run();
  void update_progress();
  void stop_copy();
  void discard_copy();
  void take_stop();
  void take_run_failure();
  void take_checked();
  void commit();
  void show_ready(const GameInstall& install);
  void manage_check();
  void take_return();

  // The loop: in screen-loop.cpp.
  void pass();
  std::optional<i32> player_wait_ms() const;
  void handle_event(const SDL_Event& event);
  void take_pointer(const PointerInput& input);
  void lay_out_now();
  void repaint();
  void present();
  void open_language();
  static bool lifecycle_watch(void* state, SDL_Event* event);

  const GameFilesScreenRequest& request;
  const game_files::ImportPaths& paths;
  const GameFilesHooks hooks;
  GameFilesScreen facade{*this};
  std::optional<StartLanguage> language;  // unless the game has one
  std::optional<GameFilesResult> result;  // the screen ends
  bool quit_asked = false, language_open = false;

  // What is shown.
  SheetWindow window;
  ui::game_files::Model model;
  std::vector<game_files::RowSource> row_sources;  // of the model's parts
  ui::game_files::ScreenLayout layout;
  bool dirty = true;       // to be painted at once
  bool animating = false;  // to be painted in a while
  u64 last_paint = 0;

  ui::game_files::Interaction interaction;
  SheetPointer pointer;
  std::optional<SheetDrag> press;

  // The source.
  PickKind pick_kind = PickKind::game_folder;
  std::shared_ptr<PickerMailbox> picker;  // while it is open
  std::vector<std::string> held_sources;
  bool replacing = false;                             // the player asked to replace the files that the game runs from
  std::optional<game_files::ImportState> held_state;  // of a copy that can be continued
  bool resume_after_pick = false;
  game_files::CopiedFiles copied_files;
  std::optional<game_files::SourceScan> scan;
  game_files::ScanSnapshot scan_view;
  std::shared_ptr<const game_files::ImportPlan> plan;
  game_files::Switches switches;

  // The copy.
  enum class Retry : u8 { picker, copy, commit, adoption, home };
  Retry retry_action = Retry::picker;
  std::optional<game_files::ImportRun> run;
  game_files::RunSnapshot run_view;
  game_files::TimeLeft time_left;
  bool stop_asked = false;
  std::filesystem::path earlier_folder;  // that the last commit set aside

  // While the player is in another program.
  bool active = true, came_back = false;
  bool copying_when_away = false, restart_on_return = false;
};

}  // namespace zq::app
