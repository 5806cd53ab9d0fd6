// Mod packages in the running game: it asks, unpacks them while it goes on, and tells what came of it.
#pragma once

#include <filesystem>
#include <memory>
#include <optional>

#include "app/files/mod-packages/discarder.h"
#include "app/files/mod-packages/install-texts.h"
#include "app/files/mod-packages/unpacking.h"

struct SDL_Window;

namespace zq::app {

class Runtime;
struct ScreenRegistry;

struct ModInstallState {
  enum class Stage : u8 { idle, asking, unpacking, telling };
  Stage stage = Stage::idle;
  std::optional<mod_install::ModPrompt> shown;
  i32 held_key = 0;

  // The package at hand.
  std::filesystem::path file;
  std::filesystem::path opened_copy;  // that the device made of it, else empty
  std::optional<mod_install::Package> package;
  mod_install::Incoming incoming;
  mod_install::InstallPlan plan;

  // The change that it brings.
  std::string folder;
  mod_install::Change change = mod_install::Change::install;
  mod_install::InstalledMod installed;
  std::unique_ptr<mod_install::Unpacking> unpacking;  // uses the package
  bool placing = false;                               // all is unpacked

  std::filesystem::path shown_folder;  // for the prompt's buttons
  mod_install::Discarder discarder;
  u32 frames_waited = 0;
  u64 next_handoff_poll = 0;  // SDL's milliseconds
  bool for_nobody = false;    // also in runs that nobody watches
};

void register_mod_install_overlay(ScreenRegistry& registry);
bool mod_install_shown(const ModInstallState*);
void tell_mod_installs(Runtime&);         // once a frame
void take_handed_mod_files(SDL_Window*);  // those that another start of the program has left for this one

// Brings back the version that a mod's folder keeps.
enum class RollBack : u8 {
  done,
  refused,             // the player has been told
  when_the_run_ended,  // the mod is being played: the run is to end
};
RollBack roll_back_mod(Runtime&, const std::filesystem::path& folder);

}  // namespace zq::app
