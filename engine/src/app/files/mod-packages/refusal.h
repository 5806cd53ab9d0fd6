// Why a mod package isn't installed.
#pragma once

#include <string>
#include <system_error>
#include <vector>

#include "base/numbers.h"

namespace zq::app::mod_install {

enum class Refusal : u8 {
  none,
  unreadable,
  not_zip,
  damaged,
  no_profile,
  profile_too_large,
  profile_errors,
  unsafe_name,
  case_clash,
  link,
  encrypted,
  unsupported_method,
  too_large,
  too_compressed,
  too_many_folders,
  no_space,
  path_too_long,
  device_id,
  no_folder_name,
  not_put_in_place,
  folder_changed,
  folder_busy,
  disk_full,
  no_rights  // to write into the Mods folder
};
Refusal refusal_to_write(std::error_code error);

struct Problem {
  Refusal kind = Refusal::none;
  std::string name{};                // of the file, folder or mod that it is about
  std::string detail{};              // for the log; shown only for a path that is too long
  std::vector<std::string> lines{};  // shown as they are: errors of a profile, or a path
  u64 size = 0, limit = 0;           // bytes: what it takes, and what there is

  explicit operator bool() const { return kind != Refusal::none; }
};

}  // namespace zq::app::mod_install
