// Check run: the one record of a game-files check, and the device that it plays.
#pragma once

#include <chrono>
#include <mutex>
#include <set>

#include "app/core/options/options.h"
#include "app/files/game-files/screen/screen.h"

namespace zq::app::game_files_check {

using Clock = std::chrono::steady_clock;

struct RouteStep {
  std::string name;  // of what it waits for
  std::function<bool(GameFilesScreen&)> ready;
  std::function<void(GameFilesScreen&)> act;
  std::function<ui::game_files::Control(GameFilesScreen&)> target{};  // is scrolled into view before it acts
};
using Route = std::vector<RouteStep>;

// What the device was asked, also by the copy's thread.
struct DeviceLog {
  std::vector<std::pair<std::string, bool>> backed_up;
  u32 keep_running_starts = 0, keep_running_ends = 0, releases = 0;
  std::function<void()> expiry;
  u64 bytes_copied = 0;
  std::optional<Clock::time_point> throttle_start;
};

struct CheckRun {
  Options options;
  std::string route_name;
  std::filesystem::path current_folder, documents_folder, game_folder_path, source_folder_path;

  std::mutex lock;  // of `device`
  DeviceLog device;
  DeviceLog device_now();
  PickKind picker_kind = PickKind::game_folder;
  std::function<void(PickerAnswer)> picker_answer;  // while a picker is open

  Route steps;
  std::size_t position = 0;
  Clock::time_point step_started;
  u32 passes = 0;  // since then
  bool finished() const { return position >= steps.size(); }
  std::string failure;  // the first

  u32 pictures = 0;
  std::set<ui::game_files::Step> steps_seen;
  u32 most_skipped = 0;  // files that were copied already
  u16 chosen_part_row = 0;
  bool screen_opened = false;
  std::size_t held_sources = 0;
};

CheckRun& check_run();
void install_device();
void answer_picker();
void fail(const std::string& text);

}  // namespace zq::app::game_files_check
