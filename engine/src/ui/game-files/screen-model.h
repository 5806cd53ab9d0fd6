// Game-files screen: everything that it shows while the player brings the game's files in, or manages them later.
//
// The program fills the model; presses and keys change only what belongs to the screen itself: the open sheet, the
// scrolling, and which parts are to be copied.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <vector>

#include "ui/game-files/control.h"

namespace zq::ui::game_files {

enum class Step : u8 {
  first_run,  // how are the files to be added?
  looking,
  nested_offer,   // the game lies in a folder of the chosen one
  already_there,  // the chosen folder is the game folder
  ready_to_copy,
  copying,
  checking,
  ready_to_play,
  problem,
  manage
};

enum class Problem : u8 {
  not_a_game,
  cannot_play,
  not_demo_installer,
  short_space,
  disk_full,
  source_unreadable,
  download_failed,
  access_withdrawn,
  source_changed,
  too_large,
  no_game_folder_yet,
  found_misnamed,
  found_loose,
  picker_failed,
  staging_unwritable
};

enum class PartKind : u8 {
  game_archives,
  update,
  velmoran,
  sordane,
  extra,
  music,
  movies,
  mod,
  left_out,
  demo_installer,
  demo_data
};
inline constexpr std::size_t part_kinds = 11;
using PartsPresent = std::array<bool, part_kinds>;

enum class PartState : u8 { none, present, missing, refused, left_out, done, waiting, planned, damaged };

struct PartRow {
  PartKind kind = PartKind::game_archives;
  std::string name{};  // of a mod
  std::string detail{};
  u64 bytes = 0;
  bool bytes_exact = true;  // else there are more
  u32 count = 0;            // files or tracks
  PartState state = PartState::present;
  bool optional = false, included = true, removable = false;
  std::vector<std::string> problems{};  // of a mod's profile
};

enum class LeftOutReason : u8 {
  program,
  document,
  uninstaller,
  system_file,
  link,
  unusable_name,
  same_but_case,
  other
};
struct LeftOutRow {
  std::string name;
  u64 bytes = 0;
  LeftOutReason reason = LeftOutReason::other;
};

enum class Sheet : u8 {
  none,
  stop_copying,
  replace_files,
  left_out,
  refused_mod,
  remove_old_folder,
  remove_part,
  remove_all,
  add_files,
  from_next_start
};
enum class Banner : u8 {
  none,
  copy_stopped,
  cannot_play,
  nothing_added,
  went_on,
  started_again,
  files_added,
  changes_wait
};

// What the device is called, and how things are done on it. Empty ones have a usual text.
enum class PlatformWord : u8 {
  device,
  copy_steps,
  copy_into,
  picker_reach,
  picker_reach_short,
  free_space_hint,
  files_location,
  cloud
};

// What the program is to do. `handled`: only to show the screen anew.
enum class Request : u8 {
  none,
  handled,
  pick_folder,
  pick_installer,
  pick_add_folder,
  pick_archives,
  check_copied,
  cancel_scan,
  use_nested,
  accept_folder,
  recheck_space,
  start_copy,
  show_plan,
  stop_keep,
  stop_discard,
  continue_copy,
  restart_copy,
  discard_copy,
  adopt_copied,
  go_home,
  remove_old_folder_now,
  back,
  open_language,
  check_installed,
  remove_part_later,
  remove_all_later,
  pick_replacement,
  cancel_waiting,
  remove_demo_data,
  retry,
  leave
};
struct Outcome {
  Request request = Request::none;
  u16 index = 0;

  bool operator==(const Outcome&) const = default;
  explicit operator bool() const { return request != Request::none; }
};

struct Model {
  Step step = Step::first_run;
  Sheet sheet = Sheet::none;
  u16 sheet_row = 0;  // the part that it concerns
  i32 scroll = 0;     // points
  Banner banner = Banner::none;
  Problem problem = Problem::not_a_game;
  std::string version_text;
  bool embedded = false;  // opened from the running game

  bool can_pick_folders = false, can_pick_archives = false, can_copy_by_hand = false, offer_demo = false;
  std::array<std::string, 8> platform_words;

  // The source.
  std::string location;
  std::vector<std::string> nested_folders;
  bool source_is_installer = false;
  u64 source_bytes = 0, cloud_bytes = 0;
  bool source_bytes_at_least = false;
  u32 scanned_files = 0;
  u64 scanned_bytes = 0;
  bool checked_can_start = false, checked_once_copied = false;

  // What went wrong.
  std::string problem_detail, problem_file;
  u64 stopped_bytes = 0, stopped_total_bytes = 0;

  // The parts, and the room for them.
  std::vector<PartRow> parts;
  std::vector<LeftOutRow> left_out;
  u64 left_out_bytes = 0;
  std::vector<std::string> left_out_notes;
  u64 need_bytes = 0;
  std::optional<u64> free_bytes;
  bool replaces_game_files = false, short_of_space = false;
  u64 replaced_bytes = 0;
  std::vector<PartKind> fit_parts;  // without them there is room

  // The copy.
  u64 done_bytes = 0, total_bytes = 0;
  std::string current_file;
  bool downloading = false;
  std::optional<u32> seconds_left;

  // What is installed.
  std::string ready_summary;
  PartsPresent parts_present{};
  u64 used_bytes = 0, installed_bytes = 0, old_folder_bytes = 0;
  std::vector<std::string> unreadable_archives;
  bool backed_up = false;
  bool replacement_waiting = false;  // for the next start
  std::vector<std::string> waiting_removals;
  u32 added_count = 0;
  std::string added_from;
  std::vector<std::string> kept_names;
};

}  // namespace zq::ui::game_files
