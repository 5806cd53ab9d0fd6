/*
 * Turns the chooser's model into placed items, hit boxes and a focus order for one window. lay_out
 * picks a set of sizes, and either start_list or browser fills three blocks, the head, the list
 * and the foot, each measured from its own top. Only when their heights are known does
 * place_column say where they go, and put moves them there. One BlockWriter serves all three
 * blocks and gathers the usable targets, so the order in which blocks are filled is also the order
 * in which the keys step through the controls.
 */
#include "ui/folder-chooser/chooser-layout.h"

#include <algorithm>
#include <cmath>

#include "data/languages.h"
#include "ui/folder-chooser/chooser-blocks.h"

namespace zq::ui::folder_chooser {
namespace {

using game_files::Viewport;

// The values follow the order of the fields in Metrics, so a field added there needs its value at
// the same place in both sets. The 0 after the header sizes means that the column has no greatest
// width.
constexpr Metrics compact_metrics{{48, 14, 22, 12.5f, 10, 11},
                                  0,
                                  20,
                                  10,
                                  6,
                                  19,
                                  12,
                                  3,
                                  8,
                                  11,
                                  8,
                                  4,
                                  14,
                                  11,
                                  10,
                                  4,
                                  22,
                                  13,
                                  10.5f,
                                  8,
                                  {11, 12, 124},
                                  8};
constexpr Metrics tablet_metrics{
    {56, 24, 26, 15, 12, 12}, 820, 24, 24, 18, 24, 14, 8, 16, 13.5f, 14, 8, 18, 12.5f, 14, 8, 26, 15, 12.5f, 12,
    {12.5f, 16, 150},         12};
// In points, compared with the smaller side of the window: 1600 by 1100 pixels at a scale of 2 is
// 550 points on that side and gets the compact sizes.
constexpr f32 small_window = 600;

std::string_view tr(std::string_view text) { return data::languages::interface_text(text); }

// Changes only a first letter from a to z; a text that starts with anything else, such as a
// multi-byte UTF-8 letter, stays as it is.
std::string capitalised(std::string text) {
  if (!text.empty() && text[0] >= 'a' && text[0] <= 'z') text[0] = static_cast<char>(text[0] - 'a' + 'A');
  return text;
}

// The last name in a path; the whole of a root.
std::string_view folder_title(std::string_view folder) {
  constexpr std::string_view separators = "/\\";
  // Works on a copy without the separators at the end, while `folder` keeps the full text for
  // roots. "/home/games/" gives "games"; "/" and "C:\" come back whole.
  std::string_view text = folder;
  while (text.size() > 1 && separators.find(text.back()) != text.npos) text.remove_suffix(1);
  const auto before = text.find_last_of(separators);
  if (before == text.npos || before + 1 == text.size()) return folder;
  const std::string_view name = text.substr(before + 1);
  // A bare drive such as the "C:" in "/C:" says too little as a title, so the whole path is shown.
  return name.size() == 2 && name[1] == ':' ? folder : name;
}

// What stands above the list, the list, and what stands below it.
struct Column {
  Block head, list, foot;
};

void add_notice(BlockWriter& writer, Block& head, const Model& model) {
  if (!model.notice.empty()) writer.add_banner(head, model.notice, Glyph::warning, colour::amber);
}

std::vector<Row> install_rows(const Model& model) {
  std::vector<Row> rows;
  for (const InstallRow& install : model.installs) {
    Row row;
    row.glyph = install.usable ? Glyph::check : Glyph::cross;
    row.glyph_colour = install.usable ? colour::green : colour::red;
    row.title = capitalised(install.source);
    row.title_colour = install.usable ? colour::light : colour::muted;
    // The lines are views into the model's strings, so the model must outlive the rows.
    row.lines = {{install.path, colour::muted, 1}, {install.detail, row.glyph_colour, 2}};
    // One row is made for each install, so the number of rows so far is also the index in
    // model.installs.
    row.target = {TargetKind::install, static_cast<u16>(rows.size())};
    // An install that can't be played keeps its row, which tells why, but can't be chosen.
    row.enabled = install.usable;
    rows.push_back(std::move(row));
  }
  return rows;
}

std::vector<Row> search_rows(const Model& model) {
  // Takes the untranslated texts and translates both, so callers must not pass them through tr
  // first.
  const auto row = [](Glyph glyph, Colour glyph_colour, std::string_view title, std::string_view detail,
                      TargetKind target) {
    Row made;
    made.glyph = glyph;
    made.glyph_colour = glyph_colour;
    made.title = tr(title);
    made.lines = {{tr(detail), colour::muted, 2}};
    made.target = {target, 0};
    return made;
  };
  // Browsing is offered in every case; the other two rows depend on the model.
  std::vector<Row> rows{row(Glyph::folder, colour::green, "Browse…",
                            "Look through this computer's folders, drives and SD cards.", TargetKind::browse)};
  if (model.offer_demo) {
    rows.push_back(row(Glyph::file, colour::green, "The Brunmark demo (1997)",
                       "Choose the folder its installer is in, usually Downloads.", TargetKind::demo));
  }
  if (model.offer_system_dialog) {
    rows.push_back(row(Glyph::folder, colour::muted, "Use the desktop's folder dialog",
                       "Choose the folder in the system's own window.", TargetKind::system_dialog));
  }
  return rows;
}

Column start_list(BlockWriter& writer, const Model& model) {
  Column column;
  // Later cases replace earlier ones: with one install and a demo on offer, the text about the
  // found install is the one that stays.
  std::string_view subtitle = "Choose the folder that holds brunma1.hpi.";
  if (model.offer_demo) {
    subtitle =
        "Choose the folder that holds brunma1.hpi, or the folder that holds the installer of the Brunmark demo (1997).";
  }
  if (model.installs.size() == 1) subtitle = "Brunmark was found on this computer. Play it, or choose another folder.";
  if (model.installs.size() > 1) {
    subtitle = "Brunmark is on this computer in more than one place. Choose the one to play.";
  }
  const std::string_view subtitles[] = {tr(subtitle)};
  writer.add_title(column.head, tr("Choose your Brunmark folder"), subtitles);
  add_notice(writer, column.head, model);

  if (!model.installs.empty()) {
    writer.add_rows(column.list, install_rows(model));
    column.list.height += writer.pixels(writer.metrics.section_gap);
    // add_text returns the height it used, while the rows add to the block's height themselves.
    // The heading starts at the height reached so far, and the search rows then follow below it.
    column.list.height +=
        add_text(writer.text, column.list.items, {writer.left, column.list.height}, writer.width,
                 tr("Or find the folder yourself:"), {writer.metrics.heading_size, true, colour::muted}, 0) +
        writer.pixels(writer.metrics.line_gap);
  }
  writer.add_rows(column.list, search_rows(model));
  const Button quit[] = {{{tr("QUIT")}, {TargetKind::quit, 0}}};
  writer.add_buttons(column.foot, {}, quit);
  return column;
}

std::vector<Row> entry_rows(const Model& model) {
  std::vector<Row> rows;
  for (const FolderEntry& entry : model.entries) {
    Row row;
    row.glyph = entry.holds_game ? Glyph::check : Glyph::folder;
    row.glyph_colour = entry.holds_game ? colour::green : colour::muted;
    row.title = entry.name;
    row.title_bold = entry.holds_game;
    if (entry.holds_game) row.tag = tr("Brunmark");
    // The index is the place in model.entries, so no entry may be skipped here without counting
    // it.
    row.target = {TargetKind::entry, static_cast<u16>(rows.size())};
    rows.push_back(std::move(row));
  }
  return rows;
}

Column browser(BlockWriter& writer, const Model& model) {
  Column column;
  const std::string_view subtitles[] = {model.folder, model.hint};
  writer.add_title(column.head, folder_title(model.folder), subtitles);
  add_notice(writer, column.head, model);
  std::vector<Button> places;
  for (const std::string& place : model.places) {
    // The size is read before the button is added, which gives the first place index 0.
    places.push_back({{place}, {TargetKind::place, static_cast<u16>(places.size())}});
  }
  // Added after all places, so that it doesn't shift their indices. In a folder without a parent
  // the button remains, but disabled.
  places.push_back({{.label = tr("PARENT FOLDER"), .enabled = model.has_parent}, {TargetKind::parent, 0}});
  writer.add_buttons(column.head, places, {});
  column.head.height += writer.pixels(writer.metrics.section_gap);
  // Without a verdict there is no banner. A playable folder gets the translated words in front of
  // its verdict; otherwise the verdict stands alone.
  if (!model.folder_verdict.empty()) {
    std::string playable{tr("This folder can be played: ")};
    if (!playable.ends_with(' ')) playable += ' ';  // catalogues don't keep it
    playable += model.folder_verdict;
    writer.add_banner(column.head, model.folder_playable ? playable : model.folder_verdict,
                      model.folder_playable ? Glyph::check : Glyph::info,
                      model.folder_playable ? colour::green : colour::muted);
  }

  writer.add_rows(column.list, entry_rows(model));
  if (model.entries.empty()) {
    // The height is set rather than added to, since this text is all that an empty list shows and
    // it starts at the block's top.
    column.list.height = add_text(writer.text, column.list.items, {writer.left, 0}, writer.width,
                                  tr("No folders here."), {writer.metrics.body_size, false, colour::muted}, 0);
  }
  // This control is also what makes Key::back work, as press_key looks for its hit box.
  const Button back[] = {{{tr("BACK")}, {TargetKind::back, 0}}};
  const Button play[] = {{{tr("PLAY THIS FOLDER"), ItemRole::primary_button, Glyph::play, model.folder_playable},
                          {TargetKind::play_folder, 0}}};
  writer.add_buttons(column.foot, back, play);
  return column;
}

// Moves a block down from its own top to its place in the window. The clip goes into each hit box
// too, where an empty one tells the input code that the control doesn't scroll.
void put(Layout& layout, Block& block, i32 down, const Rect& clip) {
  place_items(block.items, layout.sheet.items, down, clip);
  for (HitBox& box : block.hit_boxes) {
    box.rect.y += down;
    box.clip = clip;
    layout.hit_boxes.push_back(box);
  }
}

}  // namespace

Layout lay_out(const Model& model, const UiState& state, const Viewport& viewport,
               const game_files::TextMeasure& measure) {
  Layout layout;
  layout.sheet.scale = viewport.scale > 0 ? viewport.scale : 1;
  const i32 width = viewport.width - viewport.inset_left - viewport.inset_right;
  const i32 height = viewport.height - viewport.inset_top - viewport.inset_bottom;
  // With no room inside the insets the layout has a scale but no controls, and the input functions
  // then find nothing to hit or focus.
  if (width <= 0 || height <= 0) return layout;
  const f32 smaller_side = static_cast<f32>(std::min(viewport.width, viewport.height)) / layout.sheet.scale;
  const Metrics& metrics = smaller_side < small_window ? compact_metrics : tablet_metrics;
  BlockWriter writer{metrics, {measure, layout.sheet.scale, true}, state};

  const Rect inner{viewport.inset_left, viewport.inset_top, width, height};
  add_header(writer.text, layout.sheet.items, metrics.header, inner,
             inner.x + width - writer.pixels(metrics.header.pad), model.version_text, "GAME FOLDER");
  i32 margin = writer.pixels(metrics.side_margin);
  // Centres a column of limited width: 1200 pixels at a scale of 1 with the tablet sizes give
  // margins of (1200 - 820) / 2 = 190.
  if (metrics.max_column_width > 0) margin = std::max(margin, (width - writer.pixels(metrics.max_column_width)) / 2);
  // Leaves the column at least half the width: 60 pixels with a margin of 20 get 15 on each side
  // and a column of 30.
  margin = std::min(margin, width / 4);
  writer.left = viewport.inset_left + margin;
  writer.width = width - 2 * margin;

  Column column = model.browsing ? browser(writer, model) : start_list(writer, model);
  const i32 top = viewport.inset_top + writer.pixels(metrics.header.height) + writer.pixels(metrics.top_gap);
  // Can be negative in a very low window, which is why place_column is given at least 1.
  const i32 room = viewport.inset_top + height - top - writer.pixels(metrics.bottom_margin);
  const auto places = place_column(writer.text, {column.head.height, column.list.height, column.foot.height},
                                   {inner.x, top, width, std::max(room, 1)}, writer.pixels(metrics.section_gap),
                                   writer.pixels(static_cast<f32>(state.scroll)));
  // Head, list and foot are added in this order, which becomes the painting order of the hit
  // boxes.
  put(layout, column.head, places.head, places.other_clip);
  put(layout, column.list, places.body, places.body_clip);
  put(layout, column.foot, places.foot, places.other_clip);
  layout.sheet.scroll_view = places.scroll_view;
  // Rounded up so that the end of the list can be reached: an overflow of 101 pixels at a scale of
  // 2 needs 51 points.
  layout.sheet.max_scroll = static_cast<i32>(std::ceil(static_cast<f32>(places.overflow) / layout.sheet.scale));
  // Moved out last, since the blocks fill this list while they are written.
  layout.focus_order = std::move(writer.targets);
  return layout;
}

}  // namespace zq::ui::folder_chooser
