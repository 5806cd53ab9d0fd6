// Controls of the game-files screen.
#pragma once

#include "base/numbers.h"

namespace zq::ui::game_files {

enum class ControlKind : u8 {
  none,
  language,
  choose_folder,
  copied_it,
  choose_installer,
  banner_check_again,
  banner_discard,
  cancel_looking,
  use_nested,
  check_it,
  toggle_part,
  mod_details,
  left_out_details,
  copy,
  check_space,
  stop_copy,
  play,
  remove_old_folder,
  problem_action,
  go_back,
  sheet_action,
  check_again,
  add_files,
  remove_part,
  replace_files,
  remove_all,
  cancel_replacement,
  done_manage
};
struct Control {
  ControlKind kind = ControlKind::none;
  u16 index = 0;  // of a row, a folder or an action

  bool operator==(const Control&) const = default;
  explicit operator bool() const { return kind != ControlKind::none; }
};

}  // namespace zq::ui::game_files
