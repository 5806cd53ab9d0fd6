// The workbench's window. One that is never shown serves the captures.
#pragma once

#include <chrono>
#include <future>

#include "preview/windows-preview.h"
#include "workbench/controller.h"
#include "workbench/game-link.h"

namespace kry::workbench {

namespace forms = zq::platform::forms;

inline constexpr const char* program_title = "Unit Workbench";

namespace id {
// Numbers run on from 100 to 138, and window.cpp counts on two runs staying unbroken: ground to
// hidden_parts, and health to death. The four labels take 300 to 303, clear of the rest.
enum : int {
  content_path = 100,
  visuals_path,
  choose_content,
  choose_visuals,
  load,
  filter,
  unit_list,
  detail,
  team,
  view,
  ground,
  shadows,
  sky_lighting,
  hidden_parts,
  situation,
  run_situation,
  pause,
  one_tick,
  reset,
  health,
  heading,
  pitch,
  death,
  run_tests,
  link,
  unlink,
  show_in_game,
  follow,
  inspection,
  test_results,
  status,
  preview,
  choose_game,
  launch_game,
  compare,
  clear_comparison,
  smoke,
  save_snapshot,
  capture_sequence,
  first_label = 300,
};
}  // namespace id

// What answers false says why in `error`.
class WindowsWorkbench {
 public:
  forms::Form& window() { return window_; }
  // Detail, team or smoke changed through this reference show in the controls only after
  // refresh().
  Controller& controller() { return controller_; }
  GameLink& link() { return link_; }
  void game_path(std::filesystem::path path) { game_ = std::move(path); }

  // window.cpp
  bool create(bool visible, std::string& error);
  bool open(const std::filesystem::path& content, const std::filesystem::path& visuals, std::string& error);
  bool select(std::string_view key, std::string& error);
  // Also puts the situation list back to its first row and replaces the test report with a prompt.
  void refresh();
  void report(std::string_view text);

  // captures.cpp. Neither replaces anything; the sequence leaves the workbench as its last frame shows it.
  bool snapshot(const std::filesystem::path& file, unsigned width, unsigned height, std::string& error);
  bool capture_sequence(const std::filesystem::path& folder, unsigned width, unsigned height, std::string& error);

  // commands.cpp; a visible window calls it 60 times a second.
  void timer();

 private:
  using Clock = std::chrono::steady_clock;

  void add_controls();
  void layout(int width, int height);
  bool pointed(const forms::PointerEvent& event);
  void paint();
  // Only asks for a repaint; paint() does the work when the preview calls back.
  void draw() { window_.repaint(id::preview); }
  void filter_units();
  std::size_t selection(int list) const;
  int number(int field, int least, int most) const;

  void command(int control, forms::Notice notice);
  void view_command(int control);
  void script_command(int control);
  void game_command(int control);
  void catalog_command(int control);
  void capture_command(int control);
  void set_playing(bool playing);
  void play_for(std::chrono::duration<double> elapsed);
  void start_tests();
  void collect_tests();
  void poll_link();

  // The smallest size, 1100 by 720, lies above the 900 by 600 at which layout() stops shrinking.
  forms::Form window_{{.title = program_title, .w = 1380, .h = 900, .min_w = 1100, .min_h = 720}};
  Controller controller_;
  // Declared after `window_`, in which it is created, so it is destroyed before it.
  render::WindowsPreview preview_;
  // The unit key behind each row of the list, by row number; filter_units() replaces both.
  std::vector<std::string> visible_keys_;
  GameLink link_;
  std::filesystem::path game_;

  std::future<std::vector<TestResult>> tests_;
  std::uint64_t refresh_generation_ = 0, tests_generation_ = 0;  // results for what is no longer shown are dropped

  // `ready_` is set once the controls and callbacks exist, and keeps create() from adding them
  // twice.
  bool ready_ = false, playing_ = true;
  // The last pointer event of a drag, from which the next move is measured; empty when no drag is
  // on.
  std::optional<forms::PointerEvent> drag_;
  std::optional<Clock::time_point> last_timer_;
  Clock::time_point last_link_poll_;
  std::chrono::duration<double> tick_budget_{};
};

}  // namespace kry::workbench
