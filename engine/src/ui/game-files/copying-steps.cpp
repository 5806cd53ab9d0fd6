// The steps from the list of what is copied to the check of the copy.
#include "ui/game-files/step-columns.h"
#include "ui/game-files/texts.h"

namespace zq::ui::game_files {
namespace {

// Builds the columns for the steps ready to copy, copying and checking. Each column function
// starts with an empty Column and appends to its head, body or foot from top to bottom. A block's
// height is the running pen position, so a line drawn directly must be followed by the height it
// took, and the order of calls is the order on screen. The model behind the writer is only read,
// and buttons merely carry a ControlKind. Inside a card the callback draws through its own writer
// but still appends to the outer column's block. Both constants go through writer.pixels before
// use.
constexpr f32 copy_line_gap = 4, least_text = 24;

std::string from_folder(const Model& model) { return fill("From {location}", {{"location", chosen_folder(model)}}); }

// Empty when cloud_bytes is zero; ready_to_copy_column tests for that to leave the sentence out.
std::string cloud_text(const Model& model) {
  if (!model.cloud_bytes) return {};
  return fill("{size} is in {cloud} only and is downloaded while copying.",
              {{"size", size_text(model.cloud_bytes)}, {"cloud", platform_word(model, PlatformWord::cloud)}});
}

// Whether the files were checked, how much is copied, and how much room there is.
void add_summary(const ScreenWriter& writer, Block& block) {
  const Model& model = writer.model;
  const f32 size = writer.sizes.summary;
  const TextStyle plain{size, false, colour::muted}, copies_style{size, true, colour::light};
  // The icon is a square with the side of the font size, so that it can share one middle with the
  // text.
  const i32 gap = writer.pixels(writer.sizes.inline_gap), icon = writer.text.font_size(size);
  const i32 line = writer.text.line_height(icon, false);
  std::string check, copies;
  if (model.checked_can_start) {
    check = tr("Checked: the game can start from these files.");
  } else if (model.checked_once_copied) {
    check = tr("Checked fully once copied.");
  }
  // An installer with zero source_bytes leaves this text empty, while a folder gets it even at
  // zero. "At least" marks source_bytes as a lower bound.
  if (!model.source_is_installer || model.source_bytes) {
    copies = fill(model.source_bytes_at_least ? "Copies at least {size}." : "Copies {size}.",
                  {{"size", size_text(model.source_bytes, true)}});
  }
  const std::string free = free_text(model);
  const i32 check_room = model.checked_can_start ? icon + gap : 0;
  const i32 check_width = check_room + writer.width_of(check, plain);
  const i32 copies_width = writer.width_of(copies, copies_style), free_width = writer.width_of(free, plain);
  // All three texts share a line only if they fit with a gap after the first and the second:
  // widths of 300, 120 and 150 with a gap of 10 need 590 pixels.
  const bool one_line = writer.width >= check_width + copies_width + free_width + 2 * gap;

  i32 middle = block.height + line / 2;
  if (model.checked_can_start) {
    add_icon(block.items, {writer.left, middle - icon / 2, icon, icon}, Glyph::check, colour::green);
  }
  add_line(writer.text, block.items, {writer.left + check_room, middle}, writer.width - check_room, check,
           {size, false, model.checked_can_start ? colour::green : colour::muted});
  // Without room for one line, the check keeps the first line and the other two texts move to a
  // second. If there is no check text, nothing was drawn above them and no line is spent.
  if (!one_line && !check.empty()) {
    block.height += line + writer.pixels(copy_line_gap);
    middle = block.height + line / 2;
  }
  i32 x = writer.left;
  // On one line, the copied size and the free space are pushed to the right edge, and the gap
  // between them counts only if both have text. With the right edge at 600, widths of 120 and 150
  // and a gap of 10, x is 320.
  if (one_line) x = writer.right() - copies_width - free_width - (copies_width && free_width ? gap : 0);
  const i32 used = add_line(writer.text, block.items, {x, middle}, writer.right() - x, copies, copies_style);
  // x moves only by what was really drawn, so an empty size leaves no stray gap before the free
  // space.
  if (used > 0) x += used + gap;
  // With 24 points or less remaining, the free space is left out rather than squeezed in.
  if (writer.right() - x > writer.pixels(least_text)) {
    add_line(writer.text, block.items, {x, middle}, writer.right() - x, free, plain);
  }
  block.height += line;
}

void add_space_warning(const ScreenWriter& writer, Block& block) {
  const Model& model = writer.model;
  BannerContent banner;
  banner.glyph = Glyph::warning;
  banner.colour = colour::amber;
  banner.text = space_warning(model);
  // The whole warning becomes the first part of a longer sentence, with the parts named by
  // part_kind_name as in their rows. With no fit_parts the warning stands alone and promises no
  // remedy.
  if (!model.fit_parts.empty()) {
    std::vector<std::string> names;
    for (const PartKind kind : model.fit_parts) names.push_back(part_kind_name(kind));
    banner.text = fill("{warning} Turning off {parts} would make them fit.",
                       {{"warning", banner.text}, {"parts", join_or(names)}});
  }
  writer.add_banner(block, banner);
}

std::string current_file_text(const Model& model) {
  // The cloud wording needs both a download and a file name. Otherwise the bare name is returned,
  // which may be empty; copying_column then adds no height for it.
  if (!model.downloading || model.current_file.empty()) return model.current_file;
  return fill("Downloading {file} from {cloud}…",
              {{"file", model.current_file}, {"cloud", platform_word(model, PlatformWord::cloud)}});
}

}  // namespace

Column ready_to_copy_column(const ScreenWriter& writer) {
  const Model& model = writer.model;
  const Metrics& sizes = writer.sizes;
  const std::string source = from_folder(model), cloud = cloud_text(model);
  Column column;
  writer.add_title(
      column.head, tr("Ready to copy"),
      writer.compact && !cloud.empty() ? fill("{source} · {cloud}", {{"source", source}, {"cloud", cloud}}) : source);
  writer.add_rows_panel(column.body);

  Block& foot = column.foot;
  add_summary(writer, foot);
  // A compact screen already shows this sentence in the subtitle, so it appears in just one of the
  // two places.
  if (!writer.compact && !cloud.empty()) {
    foot.height += writer.pixels(copy_line_gap);
    writer.add_words(foot, cloud, {sizes.summary, false, colour::muted});
  }
  const i32 half_gap = writer.pixels(sizes.block_gap / 2);
  if (model.short_of_space) {
    foot.height += half_gap;
    add_space_warning(writer, foot);
  }
  foot.height += half_gap;
  const Action other[] = {model.source_is_installer ? action("CHOOSE ANOTHER FILE", ControlKind::choose_installer)
                                                    : action("CHOOSE ANOTHER FOLDER", ControlKind::choose_folder)};
  std::vector<Action> go_on;
  // When space is short, the copy button stays visible but disabled, and this button beside it
  // lets the user test again after freeing space.
  if (model.short_of_space) go_on.push_back(action("CHECK AGAIN", ControlKind::check_space));
  go_on.push_back(action(model.replaces_game_files ? "REPLACE GAME FILES" : "COPY", ControlKind::copy,
                         ItemRole::primary_button, Glyph::none, !model.short_of_space));
  writer.add_buttons(foot, other, go_on);
  return column;
}

Column copying_column(const ScreenWriter& writer) {
  const Model& model = writer.model;
  const Metrics& sizes = writer.sizes;
  const TextStyle note{sizes.note, false, colour::muted};
  Column column;
  Block& head = column.head;
  writer.add_title(head, tr("Copying"), from_folder(model));
  writer.add_step_banner(head);
  writer.add_card(head, sizes.status_pad, [&](const ScreenWriter& inner) {
    const std::string progress = fill("{done} of {total}", {{"done", size_text(model.done_bytes, true)},
                                                            {"total", size_text(model.total_bytes, true)}});
    const LineEnd rest =
        add_status(inner, head, progress, action("STOP", ControlKind::stop_copy, ItemRole::danger_button, Glyph::stop));
    // add_status sets next equal to end when it drew no progress text, so the difference is zero
    // and the remaining time is skipped too.
    if (rest.end - rest.next > inner.pixels(least_text)) {
      add_line(inner.text, head.items, {rest.next, rest.middle}, rest.end - rest.next,
               time_left_text(model.seconds_left), note);
    }
    // add_bar returns the track's rectangle by value; narrowing this copy gives the fill the
    // track's left edge, top and height.
    Rect done = add_bar(inner, head, ItemRole::progress_track);
    // A zero total would divide by zero, so the track then stays empty. On a track 400 pixels
    // wide, 300 of 1200 bytes give 0.25 and a fill of 100 pixels; a done_bytes above the total is
    // held at the full width.
    if (model.total_bytes) {
      const f64 fraction = static_cast<f64>(model.done_bytes) / static_cast<f64>(model.total_bytes);
      done.width = static_cast<i32>(std::lround(std::min(fraction, 1.0) * done.width));
      add_box(head.items, ItemRole::progress_fill, done, colour::green);
    }
    const std::string file = current_file_text(model);
    const i32 line = inner.text.line_height(inner.text.font_size(note.size), false);
    if (add_line(inner.text, head.items, {inner.left, head.height + line / 2}, inner.width, file, note) > 0) {
      head.height += line;
    }
  });
  head.height += writer.pixels(sizes.block_gap);
  writer.add_rows_panel(column.body);
  writer.add_words(
      column.foot,
      tr("Keep Zaqmire open until the copy ends. If you leave it, the copy goes on for a short while, then "
         "pauses and continues when you come back."),
      note);
  return column;
}

Column checking_column(const ScreenWriter& writer) {
  const Model& model = writer.model;
  Column column;
  writer.add_title(column.head, tr("Checking"), {});
  writer.add_step_banner(column.head);
  writer.add_card(column.body, writer.sizes.status_pad, [&](const ScreenWriter& inner) {
    inner.add_words(column.body,
                    model.source_is_installer
                        ? fill("Unpacking the demo's game data ({size})…", {{"size", demo_size()}})
                        : tr("Checking the copied files with the game's own check…"),
                    {writer.sizes.status, false, colour::light});
    // At least 2 pixels, so that the bar stays visible at small scales. It is drawn here because
    // add_bar would also leave a gap below it, inside the card.
    const i32 bar = std::max(inner.pixels(writer.sizes.bar), 2);
    column.body.height += inner.pixels(12);
    add_box(column.body.items, ItemRole::progress_busy, {inner.left, column.body.height, inner.width, bar},
            colour::green);
    column.body.height += bar;
  });
  return column;
}

}  // namespace zq::ui::game_files
