// What can go wrong while the game's files are brought in, and what to do about it.
#include "ui/game-files/action-list.h"

namespace zq::ui::game_files {
namespace {

// Turns the model's problem into a title, one or two paragraphs, a picture, a colour and the
// buttons that lead out of it. problem_content runs two separate switches over the same value:
// Words::write chooses the words and add_actions the buttons. They must be kept in step, because
// several texts tell the user to tap a button by its name. Details the model may lack, such as a
// reason, a file or a location, are replaced by general words, so no sentence is left with a hole.
// This helper returns the model's text unchanged and translates only the replacement.
std::string or_else(const std::string& text, std::string_view otherwise) { return text.empty() ? tr(otherwise) : text; }

// Two forms of a sentence: with the reason, and without.
std::string with_detail(const Model& model, std::string_view with, std::string_view without, std::string file = {}) {
  // The same detail is offered under three names because the sentences call it {why}, {error} or
  // {problem}. An empty detail selects the sentence without it, which avoids endings such as
  // "could not read a file: .".
  return fill(model.problem_detail.empty() ? without : with, {{"why", model.problem_detail},
                                                              {"error", model.problem_detail},
                                                              {"problem", model.problem_detail},
                                                              {"file", std::move(file)},
                                                              {"cloud", platform_word(model, PlatformWord::cloud)}});
}

// Collects the content while write runs. It holds the model by reference, so it must not outlive
// it; problem_content keeps it as a local only.
struct Words {
  const Model& model;
  ProblemContent content{};

  // Leaves the colour alone: it stays amber unless the case sets it before calling say.
  void say(std::string title, Glyph glyph, std::string first, std::string second = {}) {
    content.title = std::move(title);
    content.glyph = glyph;
    // Assigning the list replaces earlier paragraphs, and an empty second text is not added, so no
    // blank paragraph takes up space in the column.
    content.paragraphs = {std::move(first)};
    if (!second.empty()) content.paragraphs.push_back(std::move(second));
  }

  void write() {
    const std::string device = platform_word(model, PlatformWord::device);
    // Prepared once for the cases that name the folder, so that an unknown location still reads as
    // a sentence.
    const std::string folder = or_else(model.location, "the folder you chose");
    switch (model.problem) {
      case Problem::not_a_game:
        // Here the model's detail replaces the whole first paragraph rather than being set into
        // it; the advice on which folder to choose follows in either case.
        return say(tr("This folder does not hold a Brunmark installation"), Glyph::folder,
                   or_else(model.problem_detail,
                           "It holds no Brunmark archives (.hpi, .ufo, .vmx or rev31.gp3 files) and no installer of "
                           "the Brunmark demo (1997)."),
                   tr("Choose the folder that holds brunma1.hpi."));
      case Problem::cannot_play:
        // Set before say, which does not touch it. Red marks the cases where the files cannot be
        // played or the copy could not start.
        content.colour = colour::red;
        return say(tr("These files cannot be played"), Glyph::cross,
                   with_detail(model, "{problem} The folder may be missing brunma1.hpi.",
                               "The folder may be missing brunma1.hpi."));
      case Problem::not_demo_installer:
        return say(tr("This is not the demo's installer"), Glyph::file,
                   fill("{file} is not the release of the Brunmark demo (1997) that Zaqmire recognises. Installers of "
                        "the full game are Windows programs, which Zaqmire never runs: install the game on a computer, "
                        "then copy its folder.",
                        {{"file", or_else(model.problem_file, "This file")}}));
      case Problem::short_space:
        // The same sentence that the warning on the ready-to-copy step starts with, so both places
        // agree about the shortage.
        return say(fill("Not enough space on this {device}", {{"device", device}}), Glyph::warning,
                   space_warning(model));
      case Problem::disk_full:
        // "Continue" in this text is the label of the button that add_actions gives this problem;
        // the two must change together.
        return say(fill("This {device} ran out of space", {{"device", device}}), Glyph::warning,
                   fill("The copy stopped after {size}. What was copied is kept: free some space, then tap Continue.",
                        {{"size", size_text(model.stopped_bytes)}}));
      case Problem::source_unreadable:
        // Both the reason and the file may be missing. The reason chooses between the two
        // sentences, while the file falls back to "a file" within either.
        return say(tr("The copy stopped"), Glyph::disk,
                   with_detail(model,
                               "Zaqmire could not read {file}: {why}. Connect it again and tap Continue. What was "
                               "copied is kept.",
                               "Zaqmire could not read {file}. Connect it again and tap Continue. What was copied is "
                               "kept.",
                               or_else(model.problem_file, "a file")));
      case Problem::download_failed:
        return say(
            tr("The copy stopped"), Glyph::warning,
            with_detail(model,
                        "{file} is in {cloud} and could not be downloaded: {why}. Connect to the internet and tap "
                        "Continue.",
                        "{file} is in {cloud} and could not be downloaded. Connect to the internet and tap "
                        "Continue.",
                        or_else(model.problem_file, "a file")));
      case Problem::access_withdrawn:
        // Uses the prepared folder text, so this reads "may no longer read the folder you chose"
        // when the location is empty.
        return say(tr("The folder can no longer be read"), Glyph::folder,
                   fill("Zaqmire may no longer read {location}. Choose the folder again to go on; what was copied is "
                        "kept.",
                        {{"location", folder}}));
      case Problem::source_changed:
        return say(
            tr("The folder has changed"), Glyph::again,
            fill("Some files in {location} changed since the copy began. Files that match are kept; the rest are "
                 "copied again.",
                 {{"location", folder}}));
      case Problem::too_large:
        return say(tr("Is this the right folder?"), Glyph::warning,
                   fill("This folder holds {size}, far more than a Brunmark installation (about 1.1 GB with "
                        "everything).",
                        {{"size", size_text(model.source_bytes)}}));
      case Problem::no_game_folder_yet:
        // The steps for copying come from the platform's own words and are set between two fixed
        // sentences, so they have to be complete sentences themselves.
        return say(
            tr("No game folder yet"), Glyph::folder,
            fill("There is no Brunmark folder on this {device} yet. {steps} Name it Brunmark. Wait until the copy "
                 "has finished, then tap Check again.",
                 {{"device", device}, {"steps", platform_word(model, PlatformWord::copy_steps)}}));
      case Problem::found_misnamed:
        // Green, as something usable was found and the text is an offer rather than a failure.
        content.colour = colour::green;
        // For this problem, problem_file holds the folder that was found. Without it the chosen
        // location is named, and without that the general words in `folder`.
        return say(tr("Found your files"), Glyph::folder,
                   fill("Found your files in {folder}. Use that folder?",
                        {{"folder", model.problem_file.empty() ? folder : model.problem_file}}));
      case Problem::found_loose:
        content.colour = colour::green;
        return say(tr("Found game archives"), Glyph::file,
                   tr("Archives are loose in Zaqmire's folder. Gather them into Brunmark?"));
      case Problem::picker_failed:
        return say(tr("The file picker did not open"), Glyph::warning,
                   with_detail(model, "The system's file picker could not be opened: {error}.",
                               "The system's file picker could not be opened."));
      case Problem::staging_unwritable:
        content.colour = colour::red;
        return say(tr("The copy could not start"), Glyph::warning,
                   with_detail(model, "Zaqmire could not write its own folder: {error}.",
                               "Zaqmire could not write its own folder."));
    }
  }
};

// Buttons are added in the order they are to appear. A problem without a case here would be shown
// with no button at all.
void add_actions(ActionList list, Problem problem) {
  // Shared by the cases that simply let the user return. It refers to the local list, so it must
  // not be kept beyond this call.
  const auto back = [&list] { list.add("BACK", {ControlKind::go_back}, Request::back, secondary); };
  switch (problem) {
    case Problem::not_a_game:
      list.add("CHOOSE ANOTHER FOLDER", {ControlKind::choose_folder}, Request::pick_folder, primary);
      return back();
    case Problem::cannot_play:
      list.add("ADD THE MISSING FILES", Request::pick_folder, primary);
      list.add("CHOOSE ANOTHER FOLDER", {ControlKind::choose_folder}, Request::pick_folder, secondary);
      return list.add("DISCARD", Request::discard_copy, danger);
    case Problem::not_demo_installer:
      list.add("CHOOSE ANOTHER FILE", {ControlKind::choose_installer}, Request::pick_installer, primary);
      return back();
    case Problem::short_space:
      list.add("CHECK AGAIN", Request::recheck_space, primary);
      return list.add("CHANGE WHAT IS COPIED", Request::show_plan, secondary);
    // These three interruptions keep what was copied, so they share the choice between going on
    // and discarding it.
    case Problem::disk_full:
    case Problem::source_unreadable:
    case Problem::download_failed:
      list.add("CONTINUE", Request::continue_copy, primary);
      return list.add("DISCARD", Request::discard_copy, danger);
    case Problem::access_withdrawn:
      list.add("CHOOSE THE FOLDER AGAIN", {ControlKind::choose_folder}, Request::pick_folder, primary);
      return list.add("DISCARD", Request::discard_copy, danger);
    case Problem::source_changed:
      // Going on keeps the files that still match, as the text says; the second button asks for a
      // fresh start instead.
      list.add("CONTINUE", Request::continue_copy, primary);
      return list.add("START AGAIN", Request::restart_copy, secondary);
    case Problem::too_large:
      // The doubtful choice comes first but is only secondary; the primary style is on choosing
      // another folder.
      list.add("COPY ANYWAY", Request::show_plan, secondary);
      return list.add("CHOOSE ANOTHER FOLDER", {ControlKind::choose_folder}, Request::pick_folder, primary);
    case Problem::no_game_folder_yet:
      list.add("CHECK AGAIN", Request::check_copied, primary);
      return back();
    case Problem::found_misnamed:
      list.add("USE IT", Request::adopt_copied, primary);
      return back();
    case Problem::found_loose:
      list.add("GATHER THEM", Request::adopt_copied, primary);
      return back();
    case Problem::picker_failed:
    case Problem::staging_unwritable:
      // Both failures concern something that could not be opened or written, so the main button
      // asks for the same attempt again.
      list.add("TRY AGAIN", Request::retry, primary);
      return back();
  }
}

}  // namespace

ProblemContent problem_content(const Model& model) {
  Words words{model};
  words.write();
  // The list is given the vector inside words.content, so this has to happen before that content
  // is moved out below.
  add_actions({ControlKind::problem_action, words.content.actions}, model.problem);
  // A member of a local is not moved by a plain return, so without std::move the strings and
  // actions would be copied.
  return std::move(words.content);
}

}  // namespace zq::ui::game_files
