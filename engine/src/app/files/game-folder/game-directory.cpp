/*
 * Decides which folder the game runs from; folders are inspected and the player is asked through
 * the host's callbacks. A named folder is settled at once. Otherwise Resolution tries the default
 * folder, the stored one and the candidates in that order, and keeps the refusals of the first two
 * for later messages. What is left goes to a screen, described in GameFilesNeeded, or to the
 * folder dialog. An empty result means that a screen is needed or that the player has been told;
 * runs that can't go on end in an exception.
 */
#include "app/files/game-folder/game-directory.h"

#include <stdexcept>

#include "app/core/text/text-paths.h"
#include "app/files/game-folder/mods/profile-report.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;
using platform::game_installs::Candidate;
using Refused = std::optional<RefusedFolder>;

std::string choose_advice() {
  return std::string{"Choose the Brunmark folder that holds brunma1.hpi"} +
         (known(demo_1997()) ? ", or the folder that holds the installer of the Brunmark demo (1997)." : ".");
}

GameDirectory resolved(const fs::path& folder, GameInstall install, GameDirectorySource source) {
  GameDirectory directory;
  directory.folder = folder;
  directory.source = source;
  directory.archives = std::move(install.archives);
  directory.data_folder = install.data_folder.empty() ? folder : install.data_folder;
  directory.demo = std::move(install.demo);
  directory.search_folders = std::move(install.search_folders);
  // Has to follow the data folder's own fallback: an install with neither ends up searching just
  // `folder`.
  if (directory.search_folders.empty()) directory.search_folders = {directory.data_folder};
  directory.profile = std::move(install.profile);
  directory.profile_warnings = std::move(install.profile_warnings);
  return directory;
}

GameDirectory named_directory(const GameDirectoryRequest& request, const GameDirectoryHost& host) {
  // When archives were named, the folder is taken as it stands: no inspection, so `archives` and
  // `profile` stay empty.
  if (request.archives_named) {
    GameDirectory directory;
    directory.folder = directory.data_folder = request.game_dir;
    return directory;
  }
  GameInstall install = host.inspect(request.game_dir);
  const std::string name = path_to_utf8(request.game_dir);
  if (install.path_problem.empty() && !install.exists) {
    throw std::runtime_error("game directory does not exist: " + name + " (name it with --game-dir PATH)");
  }
  // Whoever names a folder may play one that lacks files.
  if (!install.path_problem.empty() || !install.profile_errors.empty() || install.archives.empty()) {
    throw std::runtime_error("the folder --game-dir names cannot be played: " + name + " (" +
                             describe_install_problem(install) + ")");
  }
  return resolved(request.game_dir, std::move(install), GameDirectorySource::command_line);
}

// The decision for runs whose folder wasn't named. Each step either settles it or leaves what it has learned.
struct Resolution {
  const GameDirectoryRequest& request;
  const GameDirectoryHost& host;
  GameFilesNeeded* needed;

  fs::path stored{};
  Refused refused_default{}, refused_stored{};
  bool default_present = false;  // the refused default folder exists
  std::vector<Candidate> playable{};
  std::optional<GameDirectory> found{};  // the first of them

  // Covers the null case too: ask_for_chooser writes through `needed` without a check, so it may
  // be called just where this holds.
  bool chooser_possible() const { return needed && request.chooser_offered; }

  // The folder when it can be played; else why not.
  std::optional<GameDirectory> try_folder(const fs::path& folder, GameDirectorySource source, Refused& refused,
                                          bool* present = nullptr) {
    GameInstall install = host.inspect(folder);
    if (usable(install)) return resolved(folder, std::move(install), source);
    // A folder with a path problem counts as present even if `exists` is false, so that its
    // refusal reaches the screen.
    if (present) *present = install.exists || !install.path_problem.empty();
    refused = RefusedFolder{folder, describe_install_problem(install)};
    return {};
  }
  std::optional<GameDirectory> try_default(const fs::path& folder) {
    return try_folder(folder, GameDirectorySource::default_folder, refused_default, &default_present);
  }
  std::optional<GameDirectory> try_stored() { return try_folder(stored, GameDirectorySource::stored, refused_stored); }

  // The order of steps is the order of preference: default folder, stored folder, a single found
  // install, then the player. With `choose` set the first three are skipped. Later steps rely on
  // what earlier ones left in `refused_default`, `refused_stored` and `playable`.
  std::optional<GameDirectory> run() {
    stored = path_from_utf8(request.stored.value_or(""));
    if (request.choose) {
      refuse_impossible_choice();
    } else {
      if (!request.default_folder.empty()) {
        if (auto directory = try_default(request.default_folder)) return directory;
      }
      // Comes before the unattended test, so where the files screen is offered even an unattended
      // run ends there and not in an exception.
      if (needed && request.files_screen_offered) return stored_or_files_screen();
    }
    if (request.unattended) return stored_or_refusal();
    if (!request.choose && !stored.empty()) {
      if (auto directory = try_stored()) return directory;
    }
    search_installs();
    // A lone install is taken without a question, unless a stored folder was refused: then the
    // player decides and isn't moved silently to another copy.
    if (!request.choose && playable.size() == 1 && !refused_stored) return std::move(found);
    if (chooser_wanted()) return ask_for_chooser("");
    if (!host.pick) return without_dialog();
    return ask_player();
  }

  void refuse_impossible_choice() const {
    if (request.unattended) {
      throw std::runtime_error(
          "--choose-game-dir opens a dialog, which CI and the dummy or offscreen video driver never show");
    }
    if (!host.pick) {
      throw std::runtime_error(
          "--choose-game-dir opens the folder dialog, which this build does not offer; name the folder with "
          "--game-dir PATH");
    }
  }

  std::optional<GameDirectory> stored_or_files_screen() {
    if (!stored.empty()) {
      if (auto directory = try_stored()) return directory;
    }
    needed->needed = true;
    if (default_present) needed->default_folder = refused_default;
    return {};
  }

  std::optional<GameDirectory> stored_or_refusal() {
    if (!stored.empty()) {
      if (auto directory = try_stored()) return directory;
      // `refused_stored` is set here, because try_folder fills it whenever it returns nothing.
      throw std::runtime_error("the Brunmark folder chosen earlier can no longer be used: " + path_to_utf8(stored) +
                               " (" + refused_stored->problem + "); name one with --game-dir PATH");
    }
    if (refused_default) {
      throw std::runtime_error("the default Brunmark folder cannot be played: " +
                               path_to_utf8(refused_default->folder) + " (" + refused_default->problem +
                               "), none was chosen earlier and nobody can answer the folder dialog in this run; name "
                               "one with --game-dir PATH");
    }
    throw std::runtime_error(
        "no Brunmark folder is known and nobody can answer the folder dialog in this run; name it with --game-dir "
        "PATH");
  }

  void search_installs() {
    // With `choose` set the found installs serve the chooser alone, so without one the folders
    // needn't be inspected.
    if (request.choose && !chooser_possible()) return;
    for (const Candidate& candidate : request.candidates) {
      GameInstall install = host.inspect(candidate.folder);
      if (!usable(install)) continue;
      if (playable.empty()) {
        found = resolved(candidate.folder, std::move(install), GameDirectorySource::found);
        found->found = candidate;
      }
      playable.push_back(candidate);
    }
  }

  bool chooser_wanted() const {
    // Two playable installs, or one beside a refused stored folder, leave a choice to make. With
    // none, and a dialog that can be seen, the folder dialog does the job. One install with
    // `choose` set also goes to the dialog, as the stored folder isn't tried then and
    // `refused_stored` stays empty.
    return chooser_possible() &&
           (request.steam_game_mode || !host.pick || playable.size() > 1 || (playable.size() == 1 && refused_stored));
  }

  std::optional<GameDirectory> ask_for_chooser(std::string dialog_failure) {
    needed->needed = needed->chooser = true;
    needed->candidates = std::move(playable);
    if (default_present) needed->default_folder = refused_default;
    needed->earlier_folder = refused_stored;
    // Has to come before the next line, which moves the text away. After a failure the dialog
    // isn't offered again.
    needed->dialog_offered = host.pick && !request.steam_game_mode && dialog_failure.empty();
    needed->dialog_failure = std::move(dialog_failure);
    return {};
  }

  std::string advice() const {
    return request.command_line_hint.empty()
               ? "Name your Brunmark folder on the command line:\n\nzaqmire --game-dir PATH"
               : request.command_line_hint;
  }

  std::string no_folder_text(const char* head) const {
    std::string text = head;
    if (refused_default) {
      text += "\n\nIt looks for it first in:\n\n" + path_to_utf8(refused_default->folder) + "\n\n" +
              refused_default->problem;
    }
    if (refused_stored) {
      text += "\n\nThe Brunmark folder chosen earlier can no longer be used:\n\n" +
              path_to_utf8(refused_stored->folder) + "\n\n" + refused_stored->problem;
    }
    return text + "\n\n" + advice();
  }

  std::optional<GameDirectory> without_dialog() {
    if (host.ask && !request.retry_text.empty()) return ask_until_usable();
    host.tell(Notice::warning, no_folder_text("Zaqmire needs your Brunmark installation."));
    return {};
  }

  std::optional<GameDirectory> ask_until_usable() {
    // The text is built anew for each round from the refusals of the last one; the loop ends when
    // the player declines.
    while (host.ask(Notice::warning, no_folder_text("Zaqmire needs your Brunmark files."), request.retry_text)) {
      // A find_default that returns nothing gives an empty path and skips the default;
      // `request.default_folder` is used just when there is no such callback.
      const fs::path folder = host.find_default ? host.find_default().value_or(fs::path{}) : request.default_folder;
      // Cleared so that the next message can't repeat a refusal that no longer holds, such as that
      // of a folder which find_default has stopped naming.
      refused_default.reset();
      refused_stored.reset();
      if (!folder.empty()) {
        if (auto directory = try_default(folder)) return directory;
      }
      if (!stored.empty()) {
        if (auto directory = try_stored()) return directory;
      }
    }
    return {};
  }

  std::optional<GameDirectory> ask_player() {
    // With `choose` set neither message is shown, as nothing was tried: the dialog opens at once,
    // at the stored folder if there is one.
    fs::path start = stored;
    if (refused_stored) {
      host.tell(Notice::info, "The Brunmark folder chosen earlier can no longer be used:\n\n" + path_to_utf8(stored) +
                                  "\n\n" + refused_stored->problem + "\n\nChoose the folder again.");
    } else if (!request.choose) {
      std::string looked;
      if (refused_default) {
        start = refused_default->folder;
        looked = "\nIt looks for it first in:\n\n" + path_to_utf8(start) + "\n\n" + refused_default->problem + "\n";
      }
      host.tell(Notice::info, "Zaqmire needs your Brunmark installation.\n" + looked + "\n" + choose_advice() +
                                  "\nIt is remembered for later starts; --choose-game-dir changes it.");
    }
    return pick_folder(start);
  }

  std::optional<GameDirectory> pick_folder(fs::path start) {
    // One failure of the dialog is retried in silence, two in a row give up. Failed, an unusable
    // pick, failed therefore opens it a fourth time, while failed, failed ends the loop.
    bool failed_before = false;
    for (;;) {
      fs::path picked;
      std::string error;
      const FolderPick answer = host.pick(start, picked, error);
      if (answer == FolderPick::cancelled) {
        host.tell(Notice::info,
                  "Zaqmire cannot start without your Brunmark folder.\nStart it again to choose the folder, or name it "
                  "on the command line:\n\nzaqmire --game-dir PATH");
        return {};
      }
      if (answer == FolderPick::failed) {
        if (failed_before) return without_working_dialog(std::move(error));
        failed_before = true;
        continue;
      }
      failed_before = false;
      std::string problem;
      if (auto directory = take_picked_folder(host, picked, &problem)) return directory;
      host.tell(Notice::warning, "This folder does not hold a Brunmark installation:\n\n" + path_to_utf8(picked) +
                                     "\n\n" + problem + "\n\n" + choose_advice());
      // The next dialog opens at the refused folder. Moved last, as the message above still needs
      // the path.
      start = std::move(picked);
    }
  }

  std::optional<GameDirectory> without_working_dialog(std::string error) {
    // An empty text would tell ask_for_chooser that nothing failed, and it would offer the broken
    // dialog again. The list of installs may be empty here.
    if (chooser_possible()) return ask_for_chooser(error.empty() ? "it gave no reason" : std::move(error));
    host.tell(Notice::warning,
              "Zaqmire could not get a folder from the system's folder dialog:\n" + error + "\n\n" + advice());
    return {};
  }
};

}  // namespace

std::optional<GameDirectory> resolve_game_directory(const GameDirectoryRequest& request, const GameDirectoryHost& host,
                                                    GameFilesNeeded* needed) {
  if (needed) *needed = {};
  // A named folder gives a directory or an exception, never an empty result, and the stored and
  // found folders aren't looked at.
  if (!request.game_dir.empty()) return named_directory(request, host);
  return Resolution{request, host, needed}.run();
}

std::optional<GameDirectory> take_picked_folder(const GameDirectoryHost& host, const fs::path& folder,
                                                std::string* problem) {
  GameInstall install = host.inspect(folder);
  if (usable(install)) return resolved(folder, std::move(install), GameDirectorySource::picked);
  if (problem) *problem = describe_install_problem(install);
  return {};
}

std::string found_install_notice(const Candidate& candidate) {
  return "Playing Brunmark from " +
         std::string(platform::game_installs::source_words(candidate.source, candidate.on_sd_card)) + ":\n" +
         path_to_utf8(candidate.folder);
}

}  // namespace zq::app
