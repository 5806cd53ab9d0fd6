/*
 * Writes small mod packages, hands them to the running game and works the prompts that come back
 * with made-up keys and clicks. pack() makes a zip under `files`, offer() posts its path and steps
 * the game until a prompt stands, shown() and the tests built on it read that prompt, and press()
 * or answer() replies. The waits count rounds of tell_mod_installs() and not time. What doesn't
 * hold throws through require() and so ends the check.
 */
#include "checks/mods/install-driver.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <fstream>
#include <stdexcept>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/output/captures/ppm.h"
#include "app/files/mod-packages/installed-mod.h"
#include "app/files/mods/install-queue.h"
#include "app/screens/settings/dialog-actions.h"
#include "assets/zip/zip.h"
#include "checks/front-end/screen-driver.h"
#include "checks/synthetic-clicks.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;
using mod_install::Answer;
using mod_install::ModPrompt;

// Bounds both waits, so that an install or a deletion that never ends stops the check with a
// message instead of hanging it.
constexpr int most_rounds = 400;  // of the game's own steps
// answer() centres the prompt in a frame of this size, so its clicks are in these units even where
// the check has resized the window.
constexpr i32 frame_width = 640, frame_height = 480;

}  // namespace

// Throws rather than returns, so that a caller may go on to use what it has just tested, as
// answer() does with the prompt's pointer.
void InstallDriver::require(bool holds, const std::string& otherwise) {
  if (!holds) throw std::runtime_error("mod install check: " + otherwise);
}

// `more` follows the last line as it is, so it has to be whole top-level YAML lines. The version
// stands in quotes because a plain 1.0 is a number in YAML.
std::string InstallDriver::profile(std::string_view id, std::string_view name, std::string_view version, int revision,
                                   std::string_view more) {
  std::string text = "zqmod: 1\nid: ";
  text.append(id).append("\nname: ").append(name).append("\nversion: \"").append(version);
  text +=
      "\"\ndescription: A made-up mod the install check installs.\nrequires: {base: bm-3.1c, catalogue: 1}\n"
      "author: {name: unknown}\npackaging: {revision: " +
      std::to_string(revision) + ", date: 2026-10-04, packager: Zaqmire}\n";
  return text.append(more);
}

fs::path InstallDriver::pack(const std::string& name, const Entries& entries) const {
  std::vector<formats::zip::NewEntry> list;
  for (const auto& [entry, text] : entries) {
    // Hands over a pointer and a length into the text of `entries`, which outlives the list.
    list.push_back({entry, {reinterpret_cast<const u8*>(text.data()), text.size()}});
  }
  std::vector<u8> archive;
  formats::zip::ZipError error;
  require(write_archive(list, archive, error), "a package could not be made");
  fs::create_directories(files);
  std::ofstream file{files / name, std::ios::binary};
  file.write(reinterpret_cast<const char*>(archive.data()), static_cast<std::streamsize>(archive.size()));
  // Closed before the test, so that a failure to write out the last buffered bytes counts too.
  file.close();
  require(!file.fail(), "a package could not be written");
  return files / name;
}

// Version 1.0 and revision 2 make example-mod-1.0-r2.zqmod. The profile lies at the top of the
// archive, with no folder around it.
fs::path InstallDriver::pack_example(const std::string& version, int revision) const {
  const std::string number = std::to_string(revision);
  return pack("example-mod-" + version + "-r" + number + ".zqmod",
              {{"zqmod.yaml", profile("example-mod", "Example Mod", version, revision)},
               {"units/", ""},
               {"units/readme.txt", "revision " + number}});
}

// Points into the state that the game's own steps change, so ask again after a key, a click or a
// wait. The install state must have been made before.
const ModPrompt* InstallDriver::shown() const {
  const auto& prompt = runtime.mod_install.get()->shown;
  return prompt ? &*prompt : nullptr;
}

bool InstallDriver::titled(std::string_view title) const { return shown() && shown()->prompt.title == title; }

// The words must stand within one paragraph, in the same case; a phrase that runs over two is not
// found.
bool InstallDriver::says(std::string_view words) const {
  const ModPrompt* prompt = shown();
  return prompt && std::ranges::any_of(prompt->prompt.paragraphs, [words](const auto& paragraph) {
           return paragraph.text.find(words) != std::string::npos;
         });
}

void InstallDriver::wait_for_prompt(const std::string& what) {
  using Stage = ModInstallState::Stage;
  const ModInstallState& state = *runtime.mod_install.get();
  // A prompt that is already up ends the wait with no step taken, so answer the one before first.
  const auto waits = [&] { return state.shown && (state.stage == Stage::asking || state.stage == Stage::telling); };
  for (int i = 0; i < most_rounds && !waits(); ++i) tell_mod_installs(runtime);
  require(waits(), "no prompt showed: " + what);
}

void InstallDriver::offer(const fs::path& package, const std::string& what) {
  mod_install::post_mod_file(package);
  wait_for_prompt(what);
}

void InstallDriver::close_prompt(const std::string& what) {
  wait_for_prompt(what);
  press(SDLK_RETURN);
}

void InstallDriver::press(u32 key) {
  // A key press is both events, down and then up, and the run must go on after each.
  for (const bool down : {true, false}) {
    require(goes_on_after(runtime, check_key_event(runtime, key, down)), "a key on a prompt ended the run");
  }
}

void InstallDriver::answer(Answer answer) {
  const ModPrompt* prompt = shown();
  require(prompt, "no prompt to answer");
  const auto button = std::ranges::find(prompt->answers, answer);
  require(button != prompt->answers.end(), "the prompt has no such button");
  const auto* fonts = engine_settings_fonts(runtime);
  const auto parts = prompt_layout(prompt->prompt, fonts);
  // A button's place among the answers is also its control number in the layout, which is how the
  // two are matched.
  const auto part =
      std::ranges::find(parts, button - prompt->answers.begin(), &ui::engine_settings::LayoutPart::control);
  require(part != parts.end(), "the prompt's button is not laid out");
  const auto rect = part->rect;
  const i32 height = place_prompt(prompt->prompt, fonts).height;
  // The part's rectangle counts from the prompt's corner, so the corner is added, then half the
  // button. With a prompt 200 high and a button at y 150, 20 high, the click is at (480 - 200) / 2
  // + 150 + 10 = 300.
  click_check_point(runtime, {(frame_width - ui::engine_settings::notice_width) / 2 + rect.x + rect.width / 2,
                              (frame_height - height) / 2 + rect.y + rect.height / 2});
}

void InstallDriver::take_snapshot(std::string_view name) {
  if (runtime.options.snapshot.empty()) return;
  // Parks the pointer near the left edge, so that the picture doesn't depend on where the last
  // click left it.
  send_check_pointer(runtime, SDL_EVENT_MOUSE_MOTION, {4, 240});
  write_ppm(step_snapshot(runtime.options.snapshot, name), presented_frame(runtime));
}

void InstallDriver::wait_for_deletions() {
  const auto& discarder = runtime.mod_install.get()->discarder;
  for (int i = 0; i < most_rounds && discarder.busy(); ++i) tell_mod_installs(runtime);
  require(!discarder.busy(), "the folders a change dropped were not deleted");
}

bool InstallDriver::asks_first_for(Answer answer) const {
  const ModPrompt* prompt = shown();
  // at() throws if the focus lies outside the answers.
  return prompt && prompt->answers.at(static_cast<std::size_t>(prompt->prompt.focused)) == answer;
}

bool InstallDriver::nothing_left() const {
  std::error_code error;
  // A Mods folder that can't be opened gives the end iterator and so counts as nothing left. The
  // lock file may stay.
  return std::none_of(fs::directory_iterator{mods, error}, fs::directory_iterator{}, [](const auto& entry) {
    const std::string name = entry.path().filename().string();
    return name.starts_with(".zqmod-") && name != ".zqmod-lock";
  });
}

int InstallDriver::revision(const fs::path& mod) const {
  const auto installed = mod_install::read_installed_mod(mod);
  return installed.readable() ? static_cast<int>(installed.mod.revision) : 0;
}

}  // namespace zq::app
