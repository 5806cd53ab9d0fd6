/*
 * Builds the prompts shown while a mod is installed, updated or rolled back: text, buttons and
 * what each button answers. A PromptWriter gathers paragraphs and buttons in the order given, and
 * one of its finish functions then looks up which buttons the keys stand for, so it has to come
 * last. question_prompt picks its question from the plan that plan_install made, and refusal_text
 * turns a Problem into one sentence for the prompts that report a failure. Nothing here changes a
 * file or folder.
 */
#include "app/files/mod-packages/install-texts.h"

#include <algorithm>

#include "app/core/text/text-paths.h"
#include "ui/game-files/texts.h"

namespace zq::app::mod_install {
namespace {

namespace fs = std::filesystem;
using ui::game_files::fill;
using ui::game_files::size_text;
using ui::game_files::tr;
using ui::game_files::Values;

constexpr std::size_t most_lines = 3;

// Holds one prompt in the making. Buttons and `answers` grow together, so index i in one belongs
// to index i in the other: add them through add_button. After a finish function the writer is
// spent, as `made` has been moved out.
struct PromptWriter {
  ModPrompt made{};

  explicit PromptWriter(std::string_view title) { made.prompt.title = tr(title); }

  void say(std::string_view sentence, Values values = {}) { say_as_it_is(fill(sentence, values)); }
  // For text that is finished already, such as refusal_text's or a diagnostic: it goes past fill,
  // so braces in it aren't taken for places to fill.
  void say_as_it_is(std::string text) { made.prompt.paragraphs.push_back({std::move(text)}); }
  void show_path(const fs::path& path) {
    std::error_code error;
    // A path that can't be made absolute is shown as it was given, and the error_code keeps that
    // failure from throwing.
    const fs::path absolute = fs::absolute(path, error);
    made.prompt.paragraphs.push_back({path_to_utf8((error ? path : absolute).lexically_normal()), true});
  }
  void add_button(std::string_view label, Answer answer, bool primary = false) {
    made.prompt.buttons.push_back({tr(label), primary});
    made.answers.push_back(answer);
  }
  // The buttons that keys stand for.
  ModPrompt finish(Answer no, Answer yes, Answer focused) {
    // Gives the index of the button with that answer. An answer that was never added would give
    // the number of buttons, an index past the last, so the buttons must be there first.
    const auto button = [this](Answer answer) {
      return static_cast<i32>(std::find(made.answers.begin(), made.answers.end(), answer) - made.answers.begin());
    };
    made.prompt.cancel_button = button(no);
    made.prompt.yes_button = button(yes);
    made.prompt.focused = button(focused);
    return std::move(made);
  }
  ModPrompt finish_with_ok() {
    add_button("OK", Answer::ok, true);
    return finish(Answer::ok, Answer::ok, Answer::ok);
  }
  // OK comes last: its index is 1 after OPEN FOLDER alone, and 2 when PLAY NOW is there too. The
  // focus is on OK either way.
  ModPrompt finish_with_folder(bool can_play_now) {
    add_button("OPEN FOLDER", Answer::open_folder);
    if (can_play_now) add_button("PLAY NOW", Answer::play_now);
    return finish_with_ok();
  }

  // For questions where the installed version becomes the kept one and pushes out the folder kept
  // before. An unreadable one is named without a version, since its `mod` may be empty or have
  // another id.
  void say_what_goes(const InstalledMod& kept) {
    if (kept.readable()) {
      say("The folder kept for ROLL BACK ({backup}) is removed.", {{"backup", version_label(kept.mod, true)}});
    } else {
      say("The folder kept for ROLL BACK, which holds no mod that can be read, is removed.");
    }
  }
  void say_reload(bool reloads) {
    if (reloads) say("The game reloads its data for the mod and returns to the main menu.");
  }
  // Replacing would drop a version that was kept: Enter doesn't do that.
  ModPrompt finish_replacing(bool drops_one) {
    // REPLACE goes after the buttons the caller added, and CANCEL must be among those, or its
    // index can't be found.
    add_button("REPLACE", Answer::replace, true);
    return finish(Answer::cancel, Answer::replace, drops_one ? Answer::cancel : Answer::replace);
  }
};

// Asked when the same version is installed in other packaging, so the two are told apart by
// revision. Revision 0 means unknown: an installed 0 gives "an unknown revision", an installed 2
// gives "revision 2".
ModPrompt update_question(const InstallPlan& plan, const Incoming& mod, const std::string& file, bool reloads) {
  PromptWriter writer{"UPDATE MOD"};
  const i64 revision = plan.installed.mod.revision;
  writer.say(revision ? "{title} {version}, revision {installed}, is installed. Replace it with revision {incoming} "
                        "from {file}?"
                      : "{title} {version}, an unknown revision, is installed. Replace it with revision {incoming} "
                        "from {file}?",
             {{"title", mod.title},
              {"version", mod.version},
              {"installed", std::to_string(revision)},
              {"incoming", std::to_string(mod.revision)},
              {"file", file}});
  // `older` is set only when the installed revision is known: installed 3 and incoming 2 brings
  // this sentence, installed 0 never does.
  if (plan.older)
    writer.say("Revision {incoming} is older than the one installed.", {{"incoming", std::to_string(mod.revision)}});
  writer.say(revision ? "Revision {installed} is kept, and ROLL BACK on Mods in the Zaqmire settings brings it back."
                      : "The version installed is kept, and ROLL BACK on Mods in the Zaqmire settings brings it back.",
             {{"installed", std::to_string(revision)}});
  if (plan.kept) writer.say_what_goes(*plan.kept);
  writer.say_reload(reloads);
  writer.add_button("CANCEL", Answer::cancel);
  return writer.finish_replacing(plan.kept.has_value());
}

// Asked when even the revision is the same, so the kept version stays. CANCEL is button 0 and
// REINSTALL button 1; yes stands for 1, but the focus is on 0, because reinstalling undoes changes
// made in the folder.
ModPrompt reinstall_question(const InstallPlan& plan, const Incoming& mod, const std::string& file, bool reloads) {
  PromptWriter writer{"ALREADY INSTALLED"};
  writer.say(
      "{title} {version}, revision {revision}, is already installed. Install its files again from {file}?",
      {{"title", mod.title}, {"version", mod.version}, {"revision", std::to_string(mod.revision)}, {"file", file}});
  writer.say("Files added to its folder, or changed, since it was installed are replaced or removed.");
  if (plan.kept && plan.kept->readable()) {
    writer.say("The version kept, {backup}, stays.", {{"backup", version_label(plan.kept->mod, true)}});
  } else if (plan.kept) {
    writer.say("The folder kept for ROLL BACK stays.");
  }
  writer.say_reload(reloads);
  writer.add_button("CANCEL", Answer::cancel);
  writer.add_button("REINSTALL", Answer::reinstall, true);
  return writer.finish(Answer::cancel, Answer::reinstall, Answer::cancel);
}

// Offers two ways on. The buttons end up as CANCEL 0, INSTALL ALONGSIDE 1 and REPLACE 2; the focus
// is on 2, or on 0 when replacing would remove a version that was kept. The versions differ here,
// so they are named without revisions.
ModPrompt other_version_question(const InstallPlan& plan, const Incoming& mod, const fs::path& mods_folder,
                                 bool reloads) {
  PromptWriter writer{"ANOTHER VERSION"};
  const std::string& installed = plan.installed.mod.version;
  writer.say("{title} {installed} is installed. Replace it with {incoming}, or install {incoming} alongside it?",
             {{"title", mod.title}, {"installed", installed}, {"incoming", mod.version}});
  writer.say("Replacing keeps {installed}, and ROLL BACK on Mods in the Zaqmire settings brings it back.",
             {{"installed", installed}});
  if (plan.kept) writer.say_what_goes(*plan.kept);
  writer.say_reload(reloads);
  writer.say("Alongside, {incoming} goes in a folder of its own:", {{"incoming", mod.version}});
  // plan_install gives this kind only after it found a free name, so `alongside` isn't empty.
  writer.show_path(mods_folder / path_from_utf8(plan.alongside));
  writer.add_button("CANCEL", Answer::cancel);
  writer.add_button("INSTALL ALONGSIDE", Answer::install_alongside);
  return writer.finish_replacing(plan.kept.has_value());
}

// Asked when the folder named by the mod's id holds another mod, or something that can't be read
// as one. That folder is to stay as it is, so there is no REPLACE, and the focus can be on INSTALL
// ALONGSIDE.
ModPrompt folder_in_use_question(const InstallPlan& plan, const Incoming& mod, const fs::path& mods_folder) {
  PromptWriter writer{"FOLDER IN USE"};
  writer.say("Your Mods folder already has a folder named {folder} that does not hold {title}. It is left as it is.",
             {{"folder", mod.id}, {"title", mod.title}});
  writer.say("Install {title} {version} alongside it, in a folder of its own?",
             {{"title", mod.title}, {"version", mod.version}});
  writer.show_path(mods_folder / path_from_utf8(plan.alongside));
  writer.add_button("CANCEL", Answer::cancel);
  writer.add_button("INSTALL ALONGSIDE", Answer::install_alongside, true);
  return writer.finish(Answer::cancel, Answer::install_alongside, Answer::install_alongside);
}

}  // namespace

// Sorts a failed write by what the player can do about it: free some space, change permissions or
// try again. Comparing with std::errc goes by the portable condition, so the system's own codes
// for the same failure match too.
Refusal refusal_to_write(std::error_code error) {
  if (error == std::errc::no_space_on_device) return Refusal::disk_full;
  const bool forbidden = error == std::errc::permission_denied || error == std::errc::operation_not_permitted ||
                         error == std::errc::read_only_file_system;
  return forbidden ? Refusal::no_rights : Refusal::not_put_in_place;
}

// Gives one sentence for a Problem, whose fields mean different things by kind. `limit` is the
// most a mod may take for too_large, the archive's own size for too_compressed and the free space
// for no_space. `name` is mostly a name in the archive, but an id for device_id and a folder for
// disk_full and no_rights. Whoever sets a Problem must fill the fields that its case reads.
std::string refusal_text(const Problem& problem) {
  const std::string &name = problem.name, size = size_text(problem.size), limit = size_text(problem.limit);
  switch (problem.kind) {
    case Refusal::none:
    case Refusal::unreadable:
      break;
    case Refusal::not_zip:
      return tr("It is not a zip archive.");
    case Refusal::damaged:
      return name.empty() ? tr("It is damaged.")
                          : fill("It is damaged: {name} does not unpack as recorded.", {{"name", name}});
    case Refusal::no_profile:
      return tr("It holds no zqmod.yaml at its top, or in a single folder at its top.");
    case Refusal::profile_too_large:
      // Written out, as this Problem comes without a limit; it has to agree with largest_profile
      // in package.cpp.
      return tr("Its zqmod.yaml is larger than 256 KiB.");
    case Refusal::profile_errors:
      return tr("Its zqmod.yaml has errors:");
    case Refusal::unsafe_name:
      return fill("It holds a file it cannot unpack safely: {name}.", {{"name", name}});
    case Refusal::case_clash:
      return fill("It holds two names that differ only in case: {name}.", {{"name", name}});
    case Refusal::link:
      return fill("It holds a link to another file: {name}.", {{"name", name}});
    case Refusal::encrypted:
      return fill("It holds an encrypted file: {name}.", {{"name", name}});
    case Refusal::unsupported_method:
      return fill(
          "It holds a file packed in a way it cannot unpack: {name}. Pack it again with standard (deflate) "
          "compression.",
          {{"name", name}});
    case Refusal::too_large:
      return fill("It unpacks to {size}, more than the {limit} a mod may take.", {{"size", size}, {"limit", limit}});
    case Refusal::too_compressed:
      return fill("It unpacks to {size} from {packed}, far more than a mod's files take.",
                  {{"size", size}, {"packed", limit}});
    case Refusal::too_many_folders:
      // PackageReader::refuse sets no `limit`, so the number is written out here and has to change
      // along with most_folders.
      return fill("It holds more than {limit} folders, more than a mod may take.", {{"limit", "16384"}});
    case Refusal::no_space:
      return fill("It needs {size} free, and the disk holding your Mods folder has {free}.",
                  {{"size", size}, {"free", limit}});
    case Refusal::path_too_long:
      return problem.detail;
    case Refusal::device_id:
      return fill("Its id, {id}, cannot name a folder on Windows.", {{"id", name}});
    case Refusal::no_folder_name:
      return tr("Your Mods folder has no free folder name for it.");
    case Refusal::not_put_in_place:
      return tr(
          "Its files could not be put in place. Another program, such as a file sync or a virus scanner, may be using "
          "its files; try again in a moment.");
    case Refusal::folder_changed:
      return tr(
          "Your Mods folder changed while this mod was being installed; nothing was changed. Open the file again.");
    case Refusal::folder_busy:
      return tr("Another copy of Zaqmire is changing your Mods folder. Try again once it has finished.");
    case Refusal::disk_full:
      return fill("The disk holding your Mods folder, {folder}, is full. Free some space on it, and try again.",
                  {{"folder", name}});
    case Refusal::no_rights:
      return fill("Zaqmire may not write to your Mods folder, {folder}. Change its permissions, and try again.",
                  {{"folder", name}});
  }
  return tr("It cannot be read.");
}

// Comes in place of `before`, so it takes over what the pointer was doing there; otherwise a press
// on CANCEL that spans both prompts would be lost. `before` may be null.
ModPrompt unpacking_prompt(const Incoming& mod, u64 done, u64 total, const ui::engine_settings::Prompt* before) {
  PromptWriter writer{"INSTALLING MOD"};
  writer.say("Unpacking {title} {version}...", {{"title", mod.title}, {"version", mod.version}});
  writer.say("{done} of {total}", {{"done", size_text(done)}, {"total", size_text(total)}});
  const u64 whole = ui::engine_settings::whole_progress;
  ui::engine_settings::Prompt& prompt = writer.made.prompt;
  // Multiplied before dividing, because done / total in whole numbers is 0 until the end: 1 of 4
  // gives a quarter of whole_progress. A total of 0 counts as complete, which also avoids dividing
  // by it.
  prompt.progress = static_cast<i32>(total ? done * whole / total : whole);
  if (before) {
    prompt.hovered = before->hovered;
    prompt.pressed = before->pressed;
    prompt.finger_offset_x = before->finger_offset_x;
    prompt.finger_offset_y = before->finger_offset_y;
  }
  writer.add_button("CANCEL", Answer::cancel);
  return writer.finish(Answer::cancel, Answer::cancel, Answer::cancel);
}

ModPrompt placing_prompt() {
  PromptWriter writer{"INSTALLING MOD"};
  writer.say("Putting the files in place...");
  writer.made.prompt.progress = ui::engine_settings::whole_progress;
  writer.add_button("CANCEL", Answer::cancel);
  return writer.finish(Answer::cancel, Answer::cancel, Answer::cancel);
}

ModPrompt question_prompt(const InstallPlan& plan, const Incoming& mod, const std::string& file,
                          const fs::path& mods_folder, bool reloads) {
  switch (plan.kind) {
    case InstallPlan::Kind::update:
      return update_question(plan, mod, file, reloads);
    case InstallPlan::Kind::already_installed:
      return reinstall_question(plan, mod, file, reloads);
    case InstallPlan::Kind::another_version:
      return other_version_question(plan, mod, mods_folder, reloads);
    // Meant for folder_in_use. plan_install leaves `alongside` empty for install and no_free_name,
    // so the question would have no folder to offer for them; the caller must deal with these two
    // before asking.
    default:
      return folder_in_use_question(plan, mod, mods_folder);
  }
}

ModPrompt installed_prompt(const Incoming& mod, const fs::path& folder, bool can_play_now) {
  PromptWriter writer{"MOD INSTALLED"};
  writer.say("{title} {version} is installed in your Mods folder:", {{"title", mod.title}, {"version", mod.version}});
  writer.show_path(folder);
  writer.say(can_play_now ? "Choose PLAY NOW to play it, or choose it later on Mods in the Zaqmire settings."
                          : "Choose it on Mods in the Zaqmire settings to play it.");
  return writer.finish_with_folder(can_play_now);
}

// `mod` is what is in place now and `replaced` what was there before, so after a rollback
// `replaced` is the version the player left. A change that is neither reinstall nor roll_back
// reads as an update.
ModPrompt updated_prompt(Change change, const Incoming& mod, const Incoming& replaced, const fs::path& folder,
                         const ChangeResult& result, bool can_play_now) {
  PromptWriter writer{"MOD UPDATED"};
  // Revisions are told only when the versions are equal, as both labels would read the same
  // without them: "1.0 revision 3" and "1.0 revision 2", but plain "1.1" and "1.0".
  const bool same_version = mod.version == replaced.version;
  const std::string now = version_label(mod, same_version), old = version_label(replaced, same_version);
  if (change == Change::reinstall) {
    writer.say("The files of {title} {version} were installed again.",
               {{"title", mod.title}, {"version", mod.version}});
  } else if (change == Change::roll_back) {
    writer.say(result.kept ? "{title} is back to {new}. {old} is kept, and ROLL BACK brings it back."
                           : "{title} is back to {new}.",
               {{"title", mod.title}, {"new", now}, {"old", old}});
  } else {
    writer.say(result.kept ? "{title} is now {new}. {old} is kept, and ROLL BACK on Mods in the Zaqmire settings "
                             "brings it back."
                           : "{title} is now {new}.",
               {{"title", mod.title}, {"new", now}, {"old", old}});
  }
  writer.show_path(folder);
  // `left` names the place where the old version ended up when it couldn't become the kept one;
  // the path is shown so that the player can still find it.
  if (!result.left.empty()) {
    writer.say("{old} could not be kept as the earlier version; it is in:", {{"old", old}});
    writer.show_path(result.left);
  }
  return writer.finish_with_folder(can_play_now);
}

ModPrompt refused_prompt(const std::string& name, const Problem& problem, bool nothing_changed) {
  PromptWriter writer{"MOD NOT INSTALLED"};
  writer.say("{file} cannot be installed.", {{"file", name}});
  writer.say_as_it_is(refusal_text(problem));
  const std::size_t shown = std::min(problem.lines.size(), most_lines);
  for (std::size_t i = 0; i < shown; ++i) writer.say_as_it_is(problem.lines[i]);
  // With 5 lines, 3 are shown and the note says "And 2 more"; with 3 or fewer there is no note.
  if (problem.lines.size() > shown) {
    writer.say("And {n} more; the log has them all.", {{"n", std::to_string(problem.lines.size() - shown)}});
  }
  // The text for folder_changed says already that nothing was changed. For the other kinds the
  // caller has to know whether that is so, as the Problem doesn't tell.
  if (nothing_changed && problem.kind != Refusal::folder_changed) writer.say("Nothing was changed.");
  return writer.finish_with_ok();
}

// The lines decide, not the kind: a Problem without lines, the default one included, gets the
// general sentence, and one with lines gets its refusal and all of them.
ModPrompt not_rolled_back_prompt(const std::string& title, const Problem& problem) {
  PromptWriter writer{"MOD NOT ROLLED BACK"};
  if (problem.lines.empty()) {
    writer.say("{title} could not be rolled back; nothing was changed.", {{"title", title}});
  } else {
    writer.say_as_it_is(refusal_text(problem));
    for (const std::string& line : problem.lines) writer.say_as_it_is(line);
  }
  return writer.finish_with_ok();
}

// For a rollback that is stopped by the kept version itself. `reason` is shown word for word, so
// it must be fit for the player to read.
ModPrompt kept_version_refused_prompt(const std::string& title, const std::string& version, const std::string& reason) {
  PromptWriter writer{"MOD NOT ROLLED BACK"};
  writer.say("{title} {to}, the version kept for ROLL BACK, cannot be played.", {{"title", title}, {"to", version}});
  writer.say_as_it_is(reason);
  writer.say("Nothing was changed.");
  return writer.finish_with_ok();
}

}  // namespace zq::app::mod_install
