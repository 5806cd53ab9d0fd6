// The questions and lists that open over the game-files screen, and the banners of its steps.
#include "base/enum-rows.h"
#include "ui/game-files/action-list.h"

namespace zq::ui::game_files {
namespace {

// Null when the index lies past the parts, as with index 3 and three parts, or with no parts at
// all. Callers must be ready for that.
const PartRow* sheet_row(const Model& model) {
  return model.sheet_row < model.parts.size() ? &model.parts[model.sheet_row] : nullptr;
}

// The table holds untranslated texts, and only the chosen one is translated. A new reason needs a
// row at its place in the table, or it ends up with the general "left out".
std::string left_out_reason(LeftOutReason reason) {
  constexpr base::EnumRow<LeftOutReason, const char*> texts[] = {
      {LeftOutReason::program, "Windows program or shortcut"},
      {LeftOutReason::document, "icon, manual or help file"},
      {LeftOutReason::uninstaller, "uninstaller"},
      {LeftOutReason::system_file, "system file"},
      {LeftOutReason::link, "symbolic link, never followed"},
      {LeftOutReason::unusable_name, "a name the game cannot use"},
      {LeftOutReason::same_but_case, "differs only in capital letters"},
      {LeftOutReason::other, "left out"}};
  static_assert(base::rows_in_order(texts));
  return tr(base::said_or(texts, reason, "left out"));
}

// The size in the first paragraph comes from `left_out_bytes`, not from adding up the rows, so
// whoever fills the model has to keep the two in agreement. An empty list keeps that paragraph and
// gains a second one saying that nothing is left out.
void write_left_out(const Model& model, SheetContent& sheet) {
  sheet.title = tr("Left out");
  sheet.paragraphs = {
      fill("{kinds} ({size})", {{"kinds", tr("Windows programs, shortcuts, icons, manuals and help files")},
                                {"size", size_text(model.left_out_bytes)}})};
  for (const LeftOutRow& row : model.left_out) {
    sheet.rows.push_back({row.name, left_out_reason(row.reason), size_text(row.bytes)});
  }
  if (model.left_out.empty()) sheet.paragraphs.push_back(tr("Nothing in this folder is left out."));
  sheet.warnings = model.left_out_notes;
}

// Without a valid row the sheet still explains itself, only without the mod's name and its list of
// problems. This sheet only informs; its one button is added by `sheet_content`.
void write_refused_mod(const Model& model, SheetContent& sheet) {
  sheet.title = tr("This mod cannot be used");
  if (const PartRow* row = sheet_row(model)) {
    if (!row->name.empty()) sheet.paragraphs.push_back(row->name);
    sheet.details = row->problems;
  }
  sheet.paragraphs.push_back(tr("Its mod profile cannot be used:"));
  sheet.notes = {
      tr("It is still copied, so it can be fixed in your file manager; the Mods page plays only mods that work.")};
}

// Two kinds of removal share this sheet. The demo's unpacked data is no longer used, so it has its
// own request and the text speaks of no later start; other parts are only marked for removal at
// the next start. A missing row is treated as an ordinary part and named "this part".
void write_removal(const Model& model, SheetContent& sheet, ActionList& buttons) {
  const PartRow* row = sheet_row(model);
  const bool demo = row && row->kind == PartKind::demo_data;
  if (demo) {
    sheet.title = tr("Remove the demo's data?");
    sheet.paragraphs = {
        fill("The demo's unpacked data ({size}) is no longer used.", {{"size", size_text(row->bytes)}})};
  } else {
    // Music and movies get the mild text because the game plays without them. Every other kind,
    // and a missing row, gets the warning about saved and shared games, so a new kind of part is
    // warned about unless it is added here.
    const bool only_heard_or_seen = row && (row->kind == PartKind::music || row->kind == PartKind::movies);
    sheet.title = fill("Remove {name} ({size})?", {{"name", row ? part_name(*row, false) : tr("this part")},
                                                   {"size", row ? part_size(*row) : ""}});
    sheet.paragraphs = {
        tr(only_heard_or_seen ? "The game plays without it."
                              : "Saved games that use its units cannot be loaded without it, and shared "
                                "games need the same files on every machine."),
        tr("It is removed at the next start of Zaqmire.")};
  }
  // The request has to match the text chosen above: one promises removal at the next start, the
  // other does not.
  buttons.add("REMOVE", demo ? Request::remove_demo_data : Request::remove_part_later, danger, Glyph::bin);
  buttons.add("KEEP", Request::none, secondary);
}

// Offers only what the device can do, and the first way offered is the primary button. Choosing
// archives is therefore primary only where folders cannot be picked. The demo's installer needs
// one of the two pickers as well; with neither, only CANCEL remains.
void write_add_files(const Model& model, SheetContent& sheet, ActionList& buttons) {
  sheet.title = tr("Add files");
  sheet.paragraphs = {
      tr("Expansions, extra maps and mods are added beside what is there; nothing already there is replaced.")};
  if (model.can_pick_folders) buttons.add("CHOOSE A FOLDER", Request::pick_add_folder, primary, Glyph::folder);
  if (model.can_pick_archives) {
    buttons.add("CHOOSE ARCHIVES", Request::pick_archives, model.can_pick_folders ? secondary : primary, Glyph::file);
  }
  if (model.offer_demo && (model.can_pick_folders || model.can_pick_archives)) {
    buttons.add("CHOOSE THE DEMO'S INSTALLER", Request::pick_installer, secondary, Glyph::disk);
  }
  buttons.add("CANCEL", Request::none, secondary);
}

// Builds the message in layers: how much was added and from where, then which names were already
// there and kept, then when the new files are used. Whole sentences are chosen for one and for
// several, instead of joining word endings, so that each can be translated as it stands.
std::string added_text(const Model& model) {
  const std::string count = std::to_string(model.added_count);
  const bool one = model.added_count == 1;
  const std::string added = model.added_from.empty()
                                ? fill(one ? "1 file was added" : "{n} files were added", {{"n", count}})
                                : fill(one ? "1 file was added from {source}" : "{n} files were added from {source}",
                                       {{"n", count}, {"source", model.added_from}});
  constexpr std::size_t most_names = 3;
  // A copy, because the list is shortened below while the model must stay as it is. Five kept
  // names become the first three and "2 more"; four become three and "1 more"; three are all
  // named.
  std::vector<std::string> kept{model.kept_names};
  if (kept.size() > most_names) {
    // Has to be worked out before the resize, after which the size would no longer tell how many
    // names were dropped.
    const std::string more = fill("{n} more", {{"n", std::to_string(kept.size() - most_names)}});
    kept.resize(most_names);
    kept.push_back(more);
  }
  // Each of the three forms ends with its own full stop, so the closing sentence can follow
  // directly.
  std::string sentence = fill("{added}.", {{"added", added}});
  if (kept.size() == 1) {
    sentence = fill("{added}; {name} is there already and was kept.", {{"added", added}, {"name", kept[0]}});
  } else if (!kept.empty()) {
    sentence = fill("{added}; {names} are there already and were kept.", {{"added", added}, {"names", join_and(kept)}});
  }
  return fill("{added} The new files are used from the next start of Zaqmire.", {{"added", sentence}});
}

// With `Banner::none` the text stays empty, which `add_step_banner` takes as nothing to draw.
// Cases that set neither glyph nor colour keep the defaults of `BannerContent`.
void write_banner(const Model& model, BannerContent& banner, ActionList buttons) {
  switch (model.banner) {
    case Banner::none:
      return;
    case Banner::copy_stopped:
      banner.glyph = Glyph::clock;
      banner.colour = colour::amber;
      // A total of 0 selects the sentence without "of {total}", so the player never reads that
      // copying stopped at some size of nothing. The total is handed over in both cases, but only
      // the first sentence has a place for it.
      banner.text =
          fill(model.stopped_total_bytes
                   ? "Copying from {location} stopped at {done} of {total}. Choose the same folder to continue; "
                     "what was copied is kept."
                   : "Copying from {location} stopped at {done}. Choose the same folder to continue; what was "
                     "copied is kept.",
               {{"location", model.location.empty() ? tr("the folder you chose") : model.location},
                {"done", size_text(model.stopped_bytes)},
                {"total", size_text(model.stopped_total_bytes)}});
      buttons.add("CHOOSE FOLDER", {ControlKind::choose_folder, 1}, Request::pick_folder, secondary);
      return buttons.add("DISCARD", {ControlKind::banner_discard}, Request::discard_copy, danger);
    case Banner::cannot_play:
      banner.glyph = Glyph::warning;
      banner.colour = colour::amber;
      // The detail is added after a colon only if there is one; otherwise the sentence would end
      // in a bare colon.
      banner.text =
          fill(model.problem_detail.empty() ? "The Brunmark folder on this {device} cannot be played."
                                            : "The Brunmark folder on this {device} cannot be played: {problem}",
               {{"device", platform_word(model, PlatformWord::device)}, {"problem", model.problem_detail}});
      return buttons.add("CHECK AGAIN", {ControlKind::banner_check_again}, Request::check_copied, secondary);
    case Banner::nothing_added:
      banner.text = tr("Copying stopped. Nothing was added.");
      return;
    case Banner::went_on:
      banner.text = tr("Copying went on while Zaqmire was away");
      return;
    case Banner::started_again:
      banner.text = tr("Copying paused while Zaqmire was away and has started again");
      return;
    case Banner::files_added:
      banner.text = added_text(model);
      return;
    case Banner::changes_wait:
      banner.glyph = Glyph::clock;
      banner.colour = colour::amber;
      banner.text = tr("The changes are used from the next start of Zaqmire.");
      if (!model.waiting_removals.empty()) {
        // The finished sentence is put into the longer one as `{changes}`, so the text about the
        // next start is written only once.
        banner.text = fill("{changes} Waiting to be removed: {names}.",
                           {{"changes", banner.text}, {"names", join_and(model.waiting_removals)}});
      }
  }
}

}  // namespace

// Fills in what the open sheet asks or tells. Buttons with `Request::none` are the way out: they
// ask nothing of the program, so a running copy goes on and files stay. `Sheet::none` gives an
// empty content.
SheetContent sheet_content(const Model& model) {
  SheetContent sheet;
  ActionList buttons{ControlKind::sheet_action, sheet.actions};
  const std::string device = platform_word(model, PlatformWord::device);
  switch (model.sheet) {
    case Sheet::none:
      break;
    case Sheet::stop_copying:
      sheet.title = tr("Stop copying?");
      sheet.paragraphs = {
          fill("{done} of {total} is copied. Keep it, and choosing the same folder later continues from here.",
               {{"done", size_text(model.done_bytes, true)}, {"total", size_text(model.total_bytes, true)}})};
      buttons.add("KEEP WHAT WAS COPIED", Request::stop_keep, primary);
      buttons.add("DISCARD WHAT WAS COPIED", Request::stop_discard, danger);
      buttons.add("KEEP COPYING", Request::none, secondary);
      break;
    // The confirmation before a copy that replaces files: its primary button is what requests
    // `start_copy`. The size shown is that of the files being replaced, not of the new ones.
    case Sheet::replace_files:
      sheet.title = tr("Replace the game files?");
      sheet.paragraphs = {
          fill("This replaces the game files on this {device} ({size}) with the folder you chose. The "
               "current folder is kept as Brunmark (old) until you remove it. Saved games and settings "
               "stay.",
               {{"device", device}, {"size", size_text(model.replaced_bytes)}})};
      buttons.add("REPLACE GAME FILES", Request::start_copy, primary);
      buttons.add("CANCEL", Request::none, secondary);
      break;
    case Sheet::left_out:
      write_left_out(model, sheet);
      buttons.add("OK", Request::none, primary);
      break;
    case Sheet::refused_mod:
      write_refused_mod(model, sheet);
      buttons.add("OK", Request::none, primary);
      break;
    // Unlike the game's parts, this folder is not in use by the game, so its removal is requested
    // at once and not for the next start.
    case Sheet::remove_old_folder:
      sheet.title = tr("Remove the old folder?");
      sheet.paragraphs = {
          fill("Brunmark (old) is the folder that was there before ({size}). The game does not use it; "
               "removing it frees the space.",
               {{"size", size_text(model.old_folder_bytes)}})};
      buttons.add("REMOVE", Request::remove_old_folder_now, danger, Glyph::bin);
      buttons.add("KEEP", Request::none, secondary);
      break;
    case Sheet::remove_part:
      write_removal(model, sheet, buttons);
      break;
    case Sheet::remove_all:
      sheet.title = tr("Remove all game files?");
      sheet.paragraphs = {
          fill("Remove every game file from this {device} ({size})? Saved games and settings stay. The "
               "game cannot start until you add the files again.",
               {{"device", device}, {"size", size_text(model.installed_bytes)}})};
      buttons.add("REMOVE ALL", Request::remove_all_later, danger, Glyph::bin);
      buttons.add("KEEP", Request::none, secondary);
      break;
    case Sheet::add_files:
      write_add_files(model, sheet, buttons);
      break;
    // The only OK that carries a request: it leaves the screen, while those of the purely
    // informing sheets ask for nothing.
    case Sheet::from_next_start:
      sheet.title = tr("From the next start");
      sheet.paragraphs = {tr("The changes are used from the next start of Zaqmire.")};
      buttons.add("OK", Request::leave, primary);
  }
  return sheet;
}

// While managing, a waiting replacement goes before whatever `model.banner` holds. If files were
// added and a replacement waits too, only the replacement is shown, with the button that cancels
// it. `banner_belongs` makes the same exception, so the two must be changed together.
BannerContent banner_content(const Model& model) {
  BannerContent banner;
  // No common control kind is set, unlike for sheets, so every banner button names its own control
  // when it is added.
  ActionList buttons{ControlKind::none, banner.actions};
  if (model.step == Step::manage && model.replacement_waiting) {
    banner.glyph = Glyph::clock;
    banner.colour = colour::amber;
    banner.text =
        tr("The new game files are used from the next start of Zaqmire. Adding or removing files waits until then.");
    buttons.add("CANCEL THE REPLACEMENT", {ControlKind::cancel_replacement}, Request::cancel_waiting, secondary);
  } else {
    write_banner(model, banner, buttons);
  }
  return banner;
}

// True if anything takes effect only at the next start. The two banners count by themselves
// because their texts announce just that; waiting removals count whichever banner is shown. The
// step plays no part.
bool change_waits(const Model& model) {
  return model.replacement_waiting || !model.waiting_removals.empty() || model.banner == Banner::files_added ||
         model.banner == Banner::changes_wait;
}

}  // namespace zq::ui::game_files
