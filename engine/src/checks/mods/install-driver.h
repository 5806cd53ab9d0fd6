// Install driver: makes mod packages, and answers the running game's questions about them as a player would.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "app/screens/mods/running-installs.h"

namespace zq::app {

class Runtime;

struct InstallDriver {
  Runtime& runtime;
  std::filesystem::path mods, files;  // the player's Mods folder; where the packages are made

  static void require(bool holds, const std::string& otherwise);

  static std::string profile(std::string_view id, std::string_view name, std::string_view version, int revision,
                             std::string_view more = {});
  using Entries = std::vector<std::pair<std::string, std::string>>;
  std::filesystem::path pack(const std::string& name, const Entries& entries) const;
  std::filesystem::path pack_example(const std::string& version, int revision) const;

  void wait_for_prompt(const std::string& what);                              // until the game asks or tells something
  void offer(const std::filesystem::path& package, const std::string& what);  // and waits for it
  void close_prompt(const std::string& what);                                 // as soon as it is there
  void answer(mod_install::Answer answer);                                    // with the pointer
  void press(u32 key);
  void wait_for_deletions();
  void take_snapshot(std::string_view name);  // beside the one that the run is asked for, if it is

  const mod_install::ModPrompt* shown() const;
  bool titled(std::string_view title) const;
  bool says(std::string_view words) const;
  bool asks_first_for(mod_install::Answer answer) const;  // Enter alone gives it
  bool nothing_left() const;                              // folders of an unfinished change
  int revision(const std::filesystem::path& mod) const;   // 0 when there is none
};

}  // namespace zq::app
