// The steps when files are there, or when something went wrong on the way; and what the steps have in common.
#include "ui/game-files/step-columns.h"
#include "ui/game-files/texts.h"

namespace zq::ui::game_files {
namespace {

// Builds the columns for playing, for problems and for managing installed files, and picks the
// column for the model's current step. step_column is the entry: it switches on model.step and
// hands the same writer to one column function, which fills the head, body and foot of a new
// Column. The helpers outside the unnamed namespace, such as action, add_status and add_bar, also
// serve the copying steps. Helpers that draw take a Block and advance its height past what they
// drew, so the next call continues below.
constexpr f32 icon_gap = 16, offer_line_gap = 6, bar_gap_above = 12, bar_gap_below = 10;

// A large icon at the left, and what `write` puts beside it.
template <class Write>
void add_beside_icon(const ScreenWriter& writer, Block& block, Glyph glyph, Colour colour, const Write& write) {
  // The top is kept because `write` moves block.height on while the icon's own bottom edge is
  // still needed afterwards. `write` must append to this same block, or the text would not start
  // level with the icon.
  const i32 icon = writer.pixels(writer.sizes.big_icon), top = block.height;
  const i32 indent = icon + writer.pixels(icon_gap);
  add_icon(block.items, {writer.left, top, icon, icon}, glyph, colour, true);
  write(writer.inside(indent, writer.width - indent));
  // Short text ends above the icon's bottom edge, so the block is extended to it; longer text has
  // already passed it. With top 0, an icon of 48 and text of 30, the height becomes 48.
  block.height = std::max(block.height, top + icon);
}

// Picks the sentence by whether the free space is known, not by whether it is zero. The stand-by
// value 0 is never seen, as the callers' texts without free space have no {free} in them.
std::string sized(const Model& model, std::string_view with_free, std::string_view without, u64 bytes) {
  return fill(model.free_bytes ? with_free : without, {{"size", size_text(bytes)},
                                                       {"device", platform_word(model, PlatformWord::device)},
                                                       {"free", size_text(model.free_bytes.value_or(0))}});
}

// The title, with the buttons beside it or in a row below.
void add_manage_title(const ScreenWriter& writer, Block& head) {
  const Model& model = writer.model;
  const Metrics& sizes = writer.sizes;
  const std::string title = tr("Game files");
  const std::string subtitle =
      sized(model, "{size} on this {device} · {free} free", "{size} on this {device}", model.installed_bytes);
  const Action buttons[] = {
      action("CHECK AGAIN", ControlKind::check_again, ItemRole::secondary_button, Glyph::again),
      action("ADD FILES…", ControlKind::add_files, ItemRole::primary_button, Glyph::plus, !model.replacement_waiting)};
  const ButtonSizes own{sizes.button.text, sizes.button.pad};
  const i32 gap = writer.pixels(sizes.button_gap), control = writer.pixels(control_height);
  const i32 check = writer.width_of(buttons[0], own), add = writer.width_of(buttons[1], own);
  // The title and subtitle are stacked, so the wider one decides how much room the words need.
  const i32 words = std::max(writer.width_of(title, {sizes.title, true}), writer.width_of(subtitle, {sizes.subtitle}));
  // One of the three gaps separates the buttons; the other two keep them clear of the words.
  // Buttons of 120 and 110 with a gap of 8 make 254, so words 200 wide need a writer of at least
  // 454 pixels to stay on one row.
  const i32 beside = check + add + 3 * gap;
  if (writer.width < words + beside) {
    writer.add_title(head, title, subtitle);
    writer.add_buttons(head, buttons, {});
    head.height += writer.pixels(sizes.block_gap);
    return;
  }
  writer.inside(0, writer.width - beside).add_title(head, title, subtitle);
  // The buttons sit at a fixed y of 0, not at head.height, so this must be the first thing put
  // into the head, as it is in manage_column.
  writer.add_button(head, {writer.right() - add - gap - check, 0, check, control}, buttons[0], sizes.button.text);
  writer.add_button(head, {writer.right() - add, 0, add, control}, buttons[1], sizes.button.text);
  // The buttons do not move the height themselves, so it is raised to clear them if the title is
  // shorter.
  head.height = std::max(head.height, control + writer.pixels(sizes.block_gap));
}

}  // namespace

// The values follow the order of Action's fields. glyph_size is left at 0, which means the size of
// the text, and the index is 0 because these buttons belong to no row.
Action action(std::string_view label, ControlKind kind, ItemRole role, Glyph glyph, bool enabled) {
  return {tr(label), {kind, 0}, Request::none, role, glyph, enabled};
}

// The result is never empty, so it can be put into a sentence such as "From {location}" without a
// test.
std::string chosen_folder(const Model& model) {
  return model.location.empty() ? tr("the folder you chose") : model.location;
}

// Empty only when the free space is unknown; a known zero still gives the sentence.
std::string free_text(const Model& model) {
  if (!model.free_bytes) return {};
  return fill("{size} free on this {device}.",
              {{"size", size_text(*model.free_bytes)}, {"device", platform_word(model, PlatformWord::device)}});
}

// Draws a status text at the left and a button at the right on one row. The returned LineEnd is
// the span still free between them, which copying_column uses for the remaining time.
LineEnd add_status(const ScreenWriter& writer, Block& block, std::string_view status, const Action& button) {
  const Metrics& sizes = writer.sizes;
  const i32 control = writer.pixels(control_height);
  // A long label may take at most half the row, so the status keeps some room: in a row of 300
  // pixels, a button wanting 200 gets 150.
  const i32 width = std::min(writer.width_of(button, {sizes.button.text, sizes.button.pad}), writer.width / 2);
  LineEnd line{writer.left, writer.right() - width - writer.pixels(sizes.button_gap), block.height + control / 2};
  writer.add_button(block, {writer.right() - width, block.height, width, control}, button, sizes.button.text);
  const i32 used = add_line(writer.text, block.items, {line.next, line.middle}, line.end - line.next, status,
                            {sizes.status, true, colour::light});
  // If nothing was drawn, next is put at the end and callers see no room left. Otherwise, with
  // next at 0, end at 302, 120 pixels used and a gap of 10, next becomes 130 and 172 pixels
  // remain.
  line.next = used > 0 ? line.next + used + writer.pixels(sizes.inline_gap) : line.end;
  block.height += control;
  return line;
}

// Leaves a gap above and below the bar and returns the track itself, so that the caller can lay a
// fill over it after the height has moved on.
Rect add_bar(const ScreenWriter& writer, Block& block, ItemRole role) {
  block.height += writer.pixels(role == ItemRole::progress_busy ? bar_gap_above : bar_gap_below);
  const Rect bar{writer.left, block.height, writer.width, std::max(writer.pixels(writer.sizes.bar), 2)};
  add_box(block.items, role, bar, colour::green);
  block.height += bar.height + writer.pixels(bar_gap_below);
  return bar;
}

Column ready_to_play_column(const ScreenWriter& writer) {
  const Model& model = writer.model;
  const Metrics& sizes = writer.sizes;
  const std::string device = platform_word(model, PlatformWord::device);
  Column column;
  add_beside_icon(writer, column.head, Glyph::check, colour::green, [&](const ScreenWriter& beside) {
    beside.add_words(column.head, tr("Ready to play"), {sizes.title, true, colour::light}, 0, ItemRole::title);
    column.head.height += writer.pixels(sizes.title_gap / 2);
    // A summary supplied by the model wins; otherwise the text is made from the parts that are
    // present.
    beside.add_words(
        column.head,
        model.ready_summary.empty() ? ready_text(model.parts_present, model.source_is_installer) : model.ready_summary,
        {sizes.subtitle, false, colour::light});
  });
  column.head.height += writer.pixels(sizes.block_gap);
  writer.add_step_banner(column.head);

  Block& body = column.body;
  writer.add_card(body, sizes.status_pad, [&](const ScreenWriter& inner) {
    inner.add_words(
        body,
        sized(model, "Uses {size} on this {device} · {free} free.", "Uses {size} on this {device}.", model.used_bytes),
        {sizes.note + 1, false, colour::light});
    // Leaves only this callback, so files that are backed up get no second line; the banners and
    // buttons below are still added.
    if (model.backed_up) return;
    body.height += inner.pixels(2);
    inner.add_words(
        body, fill("These files are not in this {device}'s backups. Keep your original copy.", {{"device", device}}),
        {sizes.note, false, colour::muted});
  });
  // Puts the gap before each banner rather than after it, so that with no banners the body ends
  // right at the card.
  const auto add_banner = [&](Glyph glyph, std::string words, std::vector<Action> actions) {
    body.height += writer.pixels(sizes.block_gap / 2);
    writer.add_banner(body, {std::move(words), glyph, colour::amber, std::move(actions)});
  };
  for (const std::string& file : model.unreadable_archives) {
    add_banner(Glyph::warning,
               fill("{file} could not be opened, so the game plays without it: it may be damaged. Copy it again from "
                    "the original.",
                    {{"file", file}}),
               {});
  }
  // Zero means that there is no old folder to mention, and then the button to remove it is missing
  // too.
  if (model.old_folder_bytes) {
    add_banner(Glyph::folder,
               fill("The folder that was there before is kept as Brunmark (old), {size}.",
                    {{"size", size_text(model.old_folder_bytes)}}),
               {action("REMOVE OLD FOLDER", ControlKind::remove_old_folder, ItemRole::secondary_button, Glyph::bin)});
  }
  // When embedded, the screen hands control back instead of starting the game, so the same place
  // holds a different button.
  const Action go_on[] = {model.embedded
                              ? action("DONE", ControlKind::go_back, ItemRole::primary_button)
                              : action("PLAY THE GAME", ControlKind::play, ItemRole::primary_button, Glyph::play)};
  writer.add_buttons(column.foot, {}, go_on);
  return column;
}

Column problem_column(const ScreenWriter& writer) {
  const Metrics& sizes = writer.sizes;
  const ProblemContent content = problem_content(writer.model);
  Column column;
  add_beside_icon(writer, column.body, content.glyph, content.colour, [&](const ScreenWriter& beside) {
    beside.add_words(column.body, content.title, {sizes.problem_title, true, colour::light}, 0, ItemRole::title);
    // Only the first paragraph is light; the shade changes after it, so those that follow are
    // muted.
    Colour shade = colour::light;
    for (const std::string& paragraph : content.paragraphs) {
      column.body.height += writer.pixels(offer_line_gap);
      beside.add_words(column.body, paragraph, {sizes.problem_text, false, shade});
      shade = colour::muted;
    }
    column.body.height += writer.pixels(sizes.block_gap);
    beside.add_buttons(column.body, content.actions, {});
  });
  return column;
}

Column manage_column(const ScreenWriter& writer) {
  // While a replacement waits, adding, replacing and removing are disabled, the first of them in
  // add_manage_title by the same test. Checking again and leaving the step stay possible.
  const bool free_to_change = !writer.model.replacement_waiting;
  Column column;
  add_manage_title(writer, column.head);
  writer.add_step_banner(column.head);
  writer.add_rows_panel(column.body);
  const Action changes[] = {
      action("REPLACE THE GAME FILES…", ControlKind::replace_files, ItemRole::secondary_button, Glyph::none,
             free_to_change),
      action("REMOVE ALL GAME FILES…", ControlKind::remove_all, ItemRole::danger_button, Glyph::none, free_to_change)};
  const Action done[] = {action("DONE", ControlKind::done_manage, ItemRole::primary_button)};
  writer.add_buttons(column.foot, changes, done);
  return column;
}

Column step_column(const ScreenWriter& writer) {
  // There is no default label, so compilers that warn about unhandled enumerators can point out a
  // newly added step.
  switch (writer.model.step) {
    case Step::first_run:
      return first_run_column(writer);
    case Step::looking:
      return looking_column(writer);
    case Step::nested_offer:
      return nested_offer_column(writer);
    case Step::already_there:
      return already_there_column(writer);
    case Step::ready_to_copy:
      return ready_to_copy_column(writer);
    case Step::copying:
      return copying_column(writer);
    case Step::checking:
      return checking_column(writer);
    case Step::ready_to_play:
      return ready_to_play_column(writer);
    case Step::problem:
      return problem_column(writer);
    case Step::manage:
      return manage_column(writer);
  }
  // Reached only if step holds a value outside the cases above; the column is then empty.
  return {};
}

}  // namespace zq::ui::game_files
