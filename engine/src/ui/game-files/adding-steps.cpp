// The steps in which the player shows where the game's files are.
#include "ui/game-files/step-columns.h"
#include "ui/game-files/texts.h"

namespace zq::ui::game_files {
namespace {

// Sizes in this file are in the writer's units and have to pass through `writer.pixels` before
// they are added to positions.
constexpr f32 widest_text = 900, row_inset = 10, row_text_gap = 12, line_gap = 2, card_line_gap = 10;
constexpr f32 least_row_height = 52, nested_row_height = 52, nested_row_gap = 6;
constexpr f32 footer_gap = 20, least_footer_text = 60;

// One way of adding the files.
struct Option {
  Glyph glyph;
  // Cards have room for `long_text`; rows show `short_text` on a single line.
  std::string title, long_text, short_text;
  Action action;
};

// The order of the options here is their order on the screen. The list is empty when the player
// can neither pick folders nor copy by hand, and the caller has to allow for that.
std::vector<Option> options_of(const Model& model) {
  std::vector<Option> options;
  const auto word = [&model](PlatformWord name) { return platform_word(model, name); };
  if (model.can_pick_folders) {
    options.push_back(
        {Glyph::folder, tr("Choose the game folder"),
         fill("Pick the folder that holds brunma1.hpi: {places}. It is checked, then copied in.",
              {{"places", word(PlatformWord::picker_reach)}}),
         fill("The folder that holds brunma1.hpi: {places}.", {{"places", word(PlatformWord::picker_reach_short)}}),
         action("CHOOSE FOLDER", ControlKind::choose_folder, ItemRole::primary_button)});
  }
  // This one is the primary button just when the folder option isn't there, so the two never
  // compete for that role.
  if (model.can_copy_by_hand) {
    options.push_back({Glyph::device, tr("Copy it yourself"),
                       fill("{steps} Name it Brunmark.", {{"steps", word(PlatformWord::copy_steps)}}),
                       fill("{steps}, named Brunmark.", {{"steps", word(PlatformWord::copy_into)}}),
                       action("I HAVE COPIED IT", ControlKind::copied_it,
                              options.empty() ? ItemRole::primary_button : ItemRole::secondary_button)});
  }
  // The installer has to be picked too, so this option needs the picker and always stands behind
  // the folder option.
  if (model.can_pick_folders && model.offer_demo) {
    options.push_back({Glyph::disk, tr("Play the 1997 demo"),
                       fill("Choose the installer of the Brunmark demo (1997). The game recognises it, never runs it, "
                            "and unpacks its {size} of game data.",
                            {{"size", demo_size()}}),
                       fill("The demo's installer: recognised, never run, {size} unpacked.", {{"size", demo_size()}}),
                       action("CHOOSE INSTALLER", ControlKind::choose_installer)});
  }
  return options;
}

// Stacks one row per option. `block.height` is both the place where the next row begins and the
// result, so it may already hold something when this is called.
void add_option_rows(const ScreenWriter& writer, Block& block, std::span<const Option> options) {
  const Metrics& sizes = writer.sizes;
  const i32 height = writer.pixels(std::max(sizes.option_height, least_row_height));
  const i32 inset = writer.pixels(row_inset), icon = writer.pixels(sizes.option_icon);
  const i32 control = writer.pixels(control_height), between = writer.pixels(line_gap);
  i32 button = 0;
  // Every row gets the width of the widest button, so that buttons and texts line up. It is held
  // to half the width, which keeps long labels from taking the whole row.
  for (const Option& option : options) button = std::max(button, writer.width_of(option.action, sizes.button));
  button = std::min(button, writer.width / 2);
  const i32 button_left = writer.right() - inset - button;
  const i32 text_left = writer.left + inset + icon + writer.pixels(row_text_gap);
  // What is left for the text between icon and button. With the right edge at 600, inset 10,
  // button 150, icon 40 and a button gap of 8, the button begins at 440 and the text at 62, which
  // leaves 370.
  const i32 room = button_left - writer.pixels(sizes.button_gap) - text_left;
  const TextStyle title{sizes.option_title, true, colour::light}, words{sizes.option_text, false, colour::muted};
  const i32 title_height = writer.text.line_height(writer.text.font_size(title.size), true);
  const i32 words_height = writer.text.line_height(writer.text.font_size(words.size), false);

  for (const Option& option : options) {
    // The gap goes before each row but the first, so the block doesn't end with an empty strip.
    if (&option != options.data()) block.height += writer.pixels(sizes.option_gap);
    const i32 top = block.height, middle = top + height / 2;
    add_box(block.items, ItemRole::panel, {writer.left, top, writer.width, height}, colour::line);
    add_icon(block.items, {writer.left + inset, middle - icon / 2, icon, icon}, option.glyph, colour::green, true);
    // Centres the two lines as a pair. In a row of 52 with lines of 20 and 16 and a gap of 2, the
    // pair is 38 high and begins 7 below the top. add_line is given the middle of a line, hence
    // the halves below.
    const i32 text_top = middle - (title_height + between + words_height) / 2;
    add_line(writer.text, block.items, {text_left, text_top + title_height / 2}, room, option.title, title);
    add_line(writer.text, block.items, {text_left, text_top + title_height + between + words_height / 2}, room,
             option.short_text, words);
    writer.add_button(block, {button_left, middle - control / 2, button, control}, option.action, sizes.button.text);
    block.height += height;
  }
}

// Works in two passes, because all cards are as high as the tallest and that is known only once
// each has been written. The first pass lays every card out in a block of its own, from height 0;
// the second draws the panels and moves the contents to their place.
void add_option_cards(const ScreenWriter& writer, Block& block, std::span<const Option> options, i32 card_width) {
  const Metrics& sizes = writer.sizes;
  const i32 pad = writer.pixels(sizes.card_pad), icon = writer.pixels(sizes.card_icon);
  const i32 control = writer.pixels(control_height), gap = writer.pixels(card_line_gap);
  const i32 step = card_width + writer.pixels(sizes.card_gap), top = block.height;
  std::vector<Block> cards;
  i32 height = writer.pixels(sizes.card_height);
  for (const Option& option : options) {
    // `cards.size()` is the index of this card as long as it is read before the emplace_back
    // below. The writer already has the card's final horizontal place, so the second pass moves
    // the contents down and not sideways.
    const ScreenWriter inner = writer.inside(step * static_cast<i32>(cards.size()) + pad, card_width - 2 * pad);
    Block& card = cards.emplace_back();
    add_icon(card.items, {inner.left, pad, icon, icon}, option.glyph, colour::green, true);
    card.height = pad + icon + gap;
    inner.add_words(card, option.title, {sizes.card_title, true, colour::light}, 0, ItemRole::title);
    card.height += gap;
    inner.add_words(card, option.long_text, {sizes.card_text, false, colour::muted});
    // The button isn't in the card's block yet, so its height, the gap above it and the pad below
    // are added here. With a least height of 200, contents of 170, gap 10, control 40 and pad 12
    // make all the cards 232 high.
    height = std::max(height, card.height + gap + control + pad);
  }
  i32 left = writer.left;
  for (std::size_t i = 0; i < cards.size(); ++i, left += step) {
    add_box(block.items, ItemRole::panel, {left, top, card_width, height}, colour::line);
    place_items(cards[i].items, block.items, top, {});
    // Placed from the bottom edge, so the buttons stand in one line however long the texts above
    // them are.
    writer.add_button(block, {left + pad, top + height - pad - control, card_width - 2 * pad, control},
                      options[i].action, sizes.button.text);
  }
  block.height += height;
}

// Puts two texts on one line: the free space first, then a hint in what remains of the width.
void add_footer(const ScreenWriter& writer, Block& footer) {
  const Metrics& sizes = writer.sizes;
  const TextStyle style{sizes.footer_text, false, colour::muted};
  const i32 line = writer.text.line_height(writer.text.font_size(style.size), false);
  const i32 pad = writer.pixels(sizes.footer_pad), middle = pad + line / 2;
  i32 x = writer.left;
  const i32 used = add_line(writer.text, footer.items, {x, middle}, writer.width, free_text(writer.model), style);
  // The gap is added only behind a text that took up room; otherwise the hint begins at the left
  // edge.
  if (used > 0) x += used + writer.pixels(footer_gap);
  // With too little room left the hint is left out altogether and not squeezed in. The height of
  // the footer is the same either way.
  if (writer.right() - x > writer.pixels(least_footer_text)) {
    add_line(writer.text, footer.items, {x, middle}, writer.right() - x,
             tr(writer.compact ? "ZQ settings › Game files manages them later."
                               : "ZQ settings › Game files adds an expansion or removes the files later."),
             style);
  }
  footer.height = line + 2 * pad;
}

}  // namespace

// Builds the first screen from top to bottom: each part is added below the last, since every call
// goes on from the height that its block has reached. The compact form has shorter texts, never
// uses cards and leaves out the closing note.
Column first_run_column(const ScreenWriter& writer) {
  const Model& model = writer.model;
  const Metrics& sizes = writer.sizes;
  const std::string device = platform_word(model, PlatformWord::device);
  // Long paragraphs are held to this narrower writer, because very wide lines are hard to read.
  // Title, banner and options use the full width.
  const ScreenWriter readable = writer.inside(0, std::min(writer.width, writer.pixels(widest_text)));
  Column column;
  writer.add_words(column.head, tr("Add your Brunmark files"), {sizes.title, true, colour::light}, 0, ItemRole::title);
  column.head.height += writer.pixels(sizes.title_gap);
  const TextStyle intro{sizes.intro, false, colour::muted};
  if (writer.compact) {
    writer.add_words(
        column.head,
        fill("Copied onto this {device} once from your own copy. Nothing is downloaded.", {{"device", device}}), intro);
  } else {
    readable.add_words(column.head,
                       fill("Zaqmire plays the game from your own copy, as it does on a computer. It comes with no "
                            "game data and downloads nothing: the files are copied onto this {device} once and stay "
                            "here.",
                            {{"device", device}}),
                       intro);
  }
  column.head.height += writer.pixels(sizes.block_gap);
  writer.add_step_banner(column.head);

  // The test for an empty list also guards the division by `count` below.
  if (const std::vector<Option> options = options_of(model); !options.empty()) {
    const i32 count = static_cast<i32>(options.size());
    // Three cards in a width of 1000 with gaps of 20 get (1000 - 40) / 3 = 320 each. If that is
    // less than the cards need, the options become rows.
    const i32 card = (writer.width - (count - 1) * writer.pixels(sizes.card_gap)) / count;
    if (!writer.compact && card >= writer.pixels(sizes.card_width)) {
      add_option_cards(writer, column.body, options, card);
    } else {
      add_option_rows(writer, column.body, options);
    }
  }
  // The note explains which folder to pick, so it is shown only where one can be picked.
  if (!writer.compact && model.can_pick_folders) {
    column.body.height += writer.pixels(sizes.block_gap);
    readable.add_words(column.body,
                       tr("You need the folder of an installed copy of Brunmark, the one that holds brunma1.hpi: "
                          "about 1.1 GB with both expansions and the music. Installers of the full game are Windows "
                          "programs and cannot be used here; install the game on a computer and bring its folder."),
                       {sizes.note, false, colour::muted});
  }
  add_footer(writer, column.footer);
  return column;
}

// Shows the search while it runs. It reads the counts from the model and keeps none itself, so it
// has to be built again for the numbers to move.
Column looking_column(const ScreenWriter& writer) {
  const Model& model = writer.model;
  const Metrics& sizes = writer.sizes;
  Column column;
  writer.add_title(column.head, tr(model.source_is_installer ? "Looking at the file" : "Looking at the folder"),
                   model.location);
  std::string status = fill("Looking at {location}…", {{"location", chosen_folder(model)}});
  // Until something has been counted, the line names the place. After that it gives the numbers:
  // one file takes the singular text, which has no {n}, and any other count the plural.
  if (model.scanned_files || model.scanned_bytes) {
    status = fill(model.scanned_files == 1 ? "1 file, {size} so far" : "{n} files, {size} so far",
                  {{"n", std::to_string(model.scanned_files)}, {"size", size_text(model.scanned_bytes)}});
  }
  // The card's contents go into the same `column.body`, through a writer for the inside of the
  // card. Their order in the function is their order from top to bottom.
  writer.add_card(column.body, sizes.status_pad, [&](const ScreenWriter& inner) {
    add_status(inner, column.body, status, action("CANCEL", ControlKind::cancel_looking));
    add_bar(inner, column.body, ItemRole::progress_busy);
    inner.add_words(column.body, tr("Reading names and sizes only: nothing is copied or downloaded yet."),
                    {sizes.note, false, colour::muted});
  });
  return column;
}

// Offers the folders inside the chosen one, a row for each, with a button to choose another folder
// in the foot.
Column nested_offer_column(const ScreenWriter& writer) {
  const Model& model = writer.model;
  const Metrics& sizes = writer.sizes;
  Column column;
  writer.add_title(
      column.head, tr("A game folder inside"),
      fill("You chose: {location}", {{"location", model.location.empty() ? tr("a folder") : model.location}}));
  // Moves the sentence up by half a block gap, so that it stands closer to the title.
  column.head.height -= writer.pixels(sizes.block_gap / 2);
  writer.add_words(column.head,
                   model.nested_folders.size() == 1
                       ? fill("This folder holds no game archives, but {folder} does.",
                              {{"folder", nested_name(model.nested_folders[0])}})
                       : tr("This folder holds no game archives, but folders inside it do. Choose one."),
                   {sizes.status, false, colour::light});
  column.head.height += writer.pixels(sizes.block_gap);

  const i32 height = writer.pixels(nested_row_height), inset = writer.pixels(row_inset);
  const i32 icon = writer.pixels(sizes.part_icon), control = writer.pixels(control_height);
  // One action serves all the rows. Its control index goes up by one per folder, in the order of
  // `nested_folders`, which tells the buttons apart; the list must therefore keep its order while
  // the screen is in use. Only the first row has the primary role.
  Action use = action("USE THAT FOLDER", ControlKind::use_nested, ItemRole::primary_button);
  // The label is the same in each row, so its width is measured once.
  const i32 button = std::min(writer.width_of(use, sizes.button), writer.width / 2);
  for (const std::string& folder : model.nested_folders) {
    const i32 top = column.body.height, middle = top + height / 2;
    std::vector<Item>& items = column.body.items;
    add_box(items, ItemRole::panel, {writer.left, top, writer.width, height}, colour::line);
    add_icon(items, {writer.left + inset, middle - icon / 2, icon, icon}, Glyph::folder, colour::muted);
    const i32 button_left = writer.right() - inset - button;
    const i32 text_left = writer.left + inset + icon + writer.pixels(sizes.inline_gap);
    add_line(writer.text, items, {text_left, middle}, button_left - writer.pixels(sizes.button_gap) - text_left,
             nested_name(folder), {sizes.part_name, true, colour::light});
    writer.add_button(column.body, {button_left, middle - control / 2, button, control}, use, sizes.button.text);
    column.body.height += height + writer.pixels(nested_row_gap);
    ++use.control.index;
    use.role = ItemRole::secondary_button;
  }
  // Takes back the gap behind the last row: three folders give 3 * 52 + 2 * 6 = 168 units. Without
  // the test an empty list would leave a negative height.
  if (!model.nested_folders.empty()) column.body.height -= writer.pixels(nested_row_gap);
  const Action other[] = {action("CHOOSE ANOTHER FOLDER", ControlKind::choose_folder)};
  writer.add_buttons(column.foot, other, {});
  return column;
}

// Here the buttons are the body itself, and the foot and the footer stay empty. Checking is the
// primary choice, since the folder is already in its place.
Column already_there_column(const ScreenWriter& writer) {
  Column column;
  writer.add_title(column.head, tr("This is already the game folder."), writer.model.location);
  const Action choices[] = {action("CHECK IT", ControlKind::check_it, ItemRole::primary_button),
                            action("CHOOSE ANOTHER FOLDER", ControlKind::choose_folder)};
  writer.add_buttons(column.body, choices, {});
  return column;
}

}  // namespace zq::ui::game_files
