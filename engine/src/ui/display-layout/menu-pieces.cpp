#include "ui/display-layout/menu-pieces.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <ranges>

#include "ui/display-layout/menu-groups.h"

namespace zq::ui::display_layout {
namespace {

constexpr i32 piece_gap = 4;  // points between pieces

// A table that was parted: its names stand before each part, and all have one scale and one left edge. So they are
// arranged as wide as the widest, and get their own width and the names afterwards.
class TableParts {
 public:
  TableParts(const std::optional<Rect>& names, std::span<const Rect> groups, std::vector<Rect>& sources) {
    if (!names) return;
    i32 widest = 0;
    for (std::size_t i = 0; i < groups.size(); ++i) {
      if (groups[i].y != names->y || groups[i].x < names->x) continue;
      Rect& source = sources[i];
      const bool has_names = groups[i].x == names->x;
      if (has_names) names_ = {source.x, 0, right_of(*names) + border - source.x, 0};
      parts_.push_back({i, source, has_names});
    }
    if (parts_.size() < 2) parts_.clear();
    for (Part& part : parts_) {
      if (!part.has_names) part.own.x -= names_.width, part.own.width += names_.width;
      widest = std::max(widest, part.own.width);
    }
    for (Part& part : parts_) {
      sources[part.source] = part.own;
      sources[part.source].width = widest + side_border;
      part.arranged = sources[part.source];
    }
  }

  void put_into(std::vector<MenuPiece>& pieces) const {
    for (const Part& part : parts_) {
      const auto piece = std::ranges::find(pieces, part.arranged, &MenuPiece::source);
      if (piece == pieces.end()) continue;  // the table is shown as a whole
      auto& [source, window] = *piece;
      const auto scaled = [width = window.width, &part](i32 length) { return width * length / part.arranged.width; };
      window.width = scaled(part.own.width), source.width = part.own.width;
      if (part.has_names) continue;
      const i32 width = scaled(names_.width);
      const MenuPiece names{{names_.x, source.y, names_.width, source.height},
                            {window.x, window.y, width, window.height}};
      source.x += names_.width, source.width -= names_.width;
      window.x += width, window.width -= width;
      pieces.push_back(names);
    }
  }

 private:
  struct Part {
    std::size_t source;
    Rect own;
    bool has_names;
    Rect arranged = {};
  };
  Rect names_{};
  std::vector<Part> parts_;
};

// Buttons for which one row is too short stand in several, and in the last the two that lead back and on, the first and
// the last of them. So it looks whole, too, while one of the others isn't offered. Answers where the last row begins.
std::size_t put_in_rows(std::span<Rect> leaving, i32 width) {
  f64 needed = 0;
  for (const Rect& button : leaving) needed += f64{1.0 * button.width} * finger_row / button.height + piece_gap;
  if (leaving.size() < 3 || needed <= width) return 0;
  std::rotate(leaving.begin(), leaving.begin() + 1, leaving.end() - 1);
  return leaving.size() - 2;
}

struct Rows {
  std::vector<MenuPiece> pieces;
  std::vector<std::size_t> ends;  // of the rows, among the pieces
  i32 height = 0;
};

constexpr f64 largest = 1.6, smallest = 0.3, step = 0.02;

struct Scales {
  f64 all = largest, last_row = largest;
  std::span<const Rect> groups = {};
  i32 lowest = 0;           // points that a row of buttons alone is high, however small the pictures around it must be
  std::size_t new_row = 0;  // begins with this one

  f64 of(std::size_t piece, bool last) const {
    if (last) return last_row;
    constexpr i32 one_row = 30;
    const i32 height = lowest ? groups[piece].height : 0;
    const bool alone = height > 0 && height <= one_row;
    return alone ? std::max(all, std::min(largest, f64{1.0 * lowest} / height)) : all;
  }
};

// Those that leave the menu have one edge.
void align_last_rows(Rows& rows, std::size_t last_row) {
  const std::span last = std::span{rows.pieces}.subspan(std::min(last_row, rows.pieces.size()));
  if (last.empty()) return;
  const i32 edge = std::ranges::min(last, {}, [](const MenuPiece& piece) { return piece.window.x; }).window.x;
  for (std::size_t i = last_row; const std::size_t end : rows.ends) {
    if (end <= last_row) continue;
    const std::span row = std::span{rows.pieces}.subspan(i, end - i);
    const i32 left = row[0].window.x, foot = foot_of(std::ranges::max_element(row, {}, [](const MenuPiece&piece) {
                                                       return foot_of(piece.window);
                                                     })->window);
    for (MenuPiece& piece : row) piece.window.x += edge - left, piece.window.y = foot - piece.window.height;
    i = end;
  }
}

Rows fill_rows(std::span<const Rect> sources, std::size_t last_row, const Scales& scales, i32 width) {
  Rows rows;
  i32 x = 0, row_height = 0;
  const auto end_row = [&] {
    if (x == 0) return;
    for (std::size_t i = rows.ends.empty() ? 0 : rows.ends.back(); i < rows.pieces.size(); ++i) {
      rows.pieces[i].window.x += (width - x + piece_gap) / 2;
    }
    rows.ends.push_back(rows.pieces.size());
    rows.height += row_height + piece_gap;
    x = row_height = 0;
  };
  for (std::size_t i = 0; i < sources.size(); ++i) {
    const Rect& source = sources[i];
    const f64 own_scale = std::min(scales.of(i, i >= last_row), f64{1.0 * width} / source.width);
    const i32 w = static_cast<i32>(source.width * own_scale), h = static_cast<i32>(source.height * own_scale);
    if (x + w > width || i == last_row || i == scales.new_row) end_row();
    rows.pieces.push_back({source, {x, rows.height, w, h}});
    x += w + piece_gap;
    row_height = std::max(row_height, h);
  }
  end_row();
  align_last_rows(rows, last_row);
  return rows;
}

Rows largest_rows(std::span<const Rect> sources, std::span<const Rect> groups, std::size_t last_row,
                  std::size_t new_row, i32 width, i32 height) {
  constexpr f64 readable = 0.8;
  Scales scales;
  Rows rows;
  i32 together = 0;  // what has a row for itself keeps it
  for (std::size_t i = new_row; new_row > last_row && i < sources.size(); ++i) together += sources[i].width;
  const f64 largest_last = together ? std::min(largest, f64{1.0 * width - piece_gap} / together) : largest;
  for (const i32 lowest : {finger_row, 0}) {
    scales = {.last_row = largest_last, .groups = groups, .lowest = lowest, .new_row = new_row};
    rows = fill_rows(sources, last_row, scales, width);
    while (rows.height > height && scales.all > (lowest ? readable : smallest)) {
      scales.all -= step, scales.last_row = std::min(scales.all, largest_last);
      rows = fill_rows(sources, last_row, scales, width);
    }
    if (rows.height <= height) break;
  }
  // Where room is left, the buttons that leave the menu become as high as a finger needs them.
  const auto last = sources.subspan(last_row);
  while (!last.empty() && std::ranges::min(last, {}, &Rect::height).height * scales.last_row < finger_button) {
    scales.last_row += step;
    Rows next = fill_rows(sources, last_row, scales, width);
    if (next.height > height || next.ends.size() > rows.ends.size()) break;
    rows = std::move(next);
  }
  return rows;
}

// On a phone held sideways, where height is short, the buttons that leave a menu stand in a column beside the rest.
std::vector<MenuPiece> arrange_sideways(std::span<const Rect> rest, std::span<const Rect> last, i32 width, i32 height) {
  i32 widest = 0;
  for (const Rect& button : last) widest = std::max(widest, button.width);
  const auto column_at = [&](f64 scale) { return last.empty() ? 0 : static_cast<i32>(widest * scale) + piece_gap; };
  f64 scale = largest;
  const auto fill = [&](std::span<const Rect> sources) {
    scale = largest;
    Rows filled = fill_rows(sources, sources.size(), {.all = scale}, width - column_at(scale));
    while (filled.height > height + piece_gap && scale > smallest)
      scale -= step, filled = fill_rows(sources, sources.size(), {.all = scale}, width - column_at(scale));
    return filled;
  };
  // Parted only where that makes it clearly larger.
  constexpr f64 clearly = 1.1;
  Rows rows;
  if (!rest.empty()) {
    Rect whole = std::accumulate(rest.begin() + 1, rest.end(), rest[0], around);
    whole.width = std::min(whole.width, menu_width - whole.x);
    // A frame may reach farther down than what stands in it.
    if (!last.empty()) whole.height += std::max(0, std::ranges::min(last, {}, &Rect::y).y - foot_of(whole)) / 2;
    const auto shown = [](const Rows& r) { return f64{1.0 * r.pieces[0].window.width} / r.pieces[0].source.width; };
    const f64 parted = shown(fill(rest));
    rows = fill({&whole, 1});
    if (shown(rows) * clearly < parted) rows = fill(rest);
  }

  const i32 share = last.empty() ? 0 : height / static_cast<i32>(last.size()) - piece_gap;
  // What the rest leaves free beside it, the buttons may need to be high enough.
  i32 used = 0, column = column_at(scale), wanted = column;
  for (std::size_t i = 0; const std::size_t end : rows.ends) {
    used = std::max(used, right_of(rows.pieces[end - 1].window) - rows.pieces[i].window.x + piece_gap);
    i = end;
  }
  for (const Rect& button : last)
    wanted = std::max(wanted, widest * std::min(finger_button, share) / button.height + piece_gap);
  const i32 wider = std::clamp(width - used - column, 0, wanted - column);
  column += wider;
  const i32 top = (height - rows.height + piece_gap) / 2;
  for (MenuPiece& piece : rows.pieces) piece.window.x -= wider / 2, piece.window.y += top;
  // All are as wide as the widest where that makes none much higher than another. Else their letters have one size.
  const i32 narrowest = last.empty() ? 0 : std::ranges::min(last, {}, &Rect::width).width;
  const bool alike = 3 * widest <= 4 * narrowest;
  f64 one_width = column - piece_gap;
  for (const Rect& button : last) one_width = std::min(one_width, f64{1.0 * button.width} * share / button.height);
  i32 foot = height;
  for (const Rect& button : std::views::reverse(last)) {
    const f64 needed = f64{1.0 * std::min(finger_row, share)} / button.height,
              own_scale = alike ? one_width / button.width
                                : std::max(scale, std::min(needed, f64{1.0 * column - piece_gap} / button.width));
    const i32 w = static_cast<i32>(button.width * own_scale), h = static_cast<i32>(button.height * own_scale);
    foot -= h + piece_gap;
    rows.pieces.push_back({button, {width - column, foot, w, h}});
  }
  return std::move(rows.pieces);
}

// The heading stands above the rest where that is still as large as `least`.
std::vector<MenuPiece> arrange_sideways_below(const Rect& heading, f64 least, std::span<const Rect> rest,
                                              std::span<const Rect> last, i32 width, i32 height) {
  constexpr i32 one_line = 34;
  const i32 room = std::max(one_line, heading.height / 2);
  auto pieces = arrange_sideways(rest, last, width, height - room);
  if (rest.empty() || pieces[0].window.width < least * pieces[0].source.width)
    return arrange_sideways(rest, last, width, height);
  for (MenuPiece& piece : pieces) piece.window.y += room;
  pieces.push_back({heading, {0, 0, heading.width * room / heading.height, room}});
  return pieces;
}

std::vector<MenuPiece> arrange(const PhoneMenu& menu, i32 width, i32 height, i32 widest_table) {
  std::vector<Rect> groups = group(menu.gadgets);
  if (groups.empty() || width <= 0 || height <= 0) return {};
  const i32 foot = foot_of(*std::ranges::max_element(groups, {}, foot_of));
  const auto at_foot = [foot](const Rect& rect) { return rect.y >= foot - last_row_room; };
  std::vector<Rect> leaving;
  std::ranges::copy_if(groups, std::back_inserter(leaving), at_foot);
  std::erase_if(groups, at_foot);
  put_in_reading_order(groups);
  put_in_reading_order(leaving);
  part_wide(groups, menu.gadgets, width, menu.names, widest_table);
  part_wide(leaving, menu.gadgets, 0);
  const std::size_t last_row = groups.size(), new_row = last_row + put_in_rows(leaving, width > height ? 0 : width);
  groups.insert(groups.end(), leaving.begin(), leaving.end());
  const bool picture = menu.heading && menu.heading->width == menu_width;
  std::optional<Rect> above = menu.heading;
  if (above && menu.remark) above->height = foot_of(*menu.remark) - above->y;
  std::vector<Rect> sources;
  for (const Rect& rect : groups)
    sources.push_back(with_surroundings(rect, groups, above,
                                        menu.captions && groups.size() > 1 && sources.size() < last_row, menu.panel));
  const TableParts table{menu.names, groups, sources};
  if (width > height) {
    const std::span all{sources};
    const auto rest = all.first(last_row), last = all.subspan(last_row);
    const f64 least = menu.remark ? 0.9 : 0.95;  // a heading with a remark says more
    auto pieces = menu.heading ? arrange_sideways_below(*menu.heading, least, rest, last, width, height)
                               : arrange_sideways(rest, last, width, height);
    if (const auto& remark = menu.remark; remark && !pieces.empty() && pieces.back().source == *menu.heading) {
      const Rect heading = pieces.back().window;
      pieces.push_back(
          {*remark, {heading.width, (heading.height - remark->height) / 2, remark->width, remark->height}});
    }
    table.put_into(pieces);
    return pieces;
  }

  const i32 least_heading = !menu.heading ? 0 : height / (picture ? 3 : 7);
  Rows rows = largest_rows(sources, groups, last_row, new_row, width, height - least_heading);
  i32 top = 0;
  if (const auto& heading = menu.heading) {
    const f64 scale = std::min(
        {f64{1.0 * width} / heading->width, f64{1.0 * std::max(1, height - rows.height)} / heading->height, 1.5});
    const i32 w = static_cast<i32>(heading->width * scale), h = static_cast<i32>(heading->height * scale);
    rows.pieces.push_back({*heading, {picture ? (width - w) / 2 : 0, 0, w, h}});
    top = h;
  }
  // What is left lies between the rows, but those of the buttons that leave the menu stay together at the foot.
  i32 gaps = 1;
  for (const std::size_t end : rows.ends) gaps += end <= last_row;
  const i32 rest = std::max(0, height - top - rows.height) / std::max(gaps, 2);
  std::size_t piece = 0;
  for (const std::size_t end : rows.ends) {
    if (piece <= last_row) top += rest;
    for (; piece < end; ++piece) rows.pieces[piece].window.y += top;
  }
  table.put_into(rows.pieces);
  return rows.pieces;
}

f64 scale_of_names(const PhoneMenu& menu, std::span<const MenuPiece> pieces) {
  for (const auto& [source, window] : pieces)
    if (around(source, *menu.names) == source) return f64{1.0 * window.width} / source.width;
  return 0;
}

}  // namespace

std::vector<MenuPiece> arrange_phone_menu(const PhoneMenu& menu, i32 width, i32 height) {
  constexpr i32 widest_sideways = 410;  // of a table, which would be low there and small
  if (width > height) return arrange(menu, width, height, widest_sideways);
  auto pieces = arrange(menu, width, height, width);
  if (!menu.names) return pieces;
  // More parts have larger letters, unless they are too high together.
  constexpr f64 clearly = 1.1;
  auto narrower = arrange(menu, width, height, width * 7 / 8);
  return scale_of_names(menu, narrower) < clearly * scale_of_names(menu, pieces) ? pieces : narrower;
}

f32 distance_to(const MenuPiece& piece, MenuPoint at) {
  const auto [x, y, w, h] = piece.window;
  const f32 right = static_cast<f32>(x + w), foot = static_cast<f32>(y + h);
  return std::hypot(at.x - std::clamp(at.x, static_cast<f32>(x), right),
                    at.y - std::clamp(at.y, static_cast<f32>(y), foot));
}

const MenuPiece* nearest_piece(std::span<const MenuPiece> pieces, MenuPoint at) {
  const auto nearest =
      std::ranges::min_element(pieces, {}, [at](const MenuPiece& piece) { return distance_to(piece, at); });
  return nearest == pieces.end() ? nullptr : &*nearest;
}

MenuPoint on_menu(const MenuPiece& piece, MenuPoint at) {
  const f32 scale = static_cast<f32>(piece.source.width) / static_cast<f32>(std::max(1, piece.window.width));
  return {static_cast<f32>(piece.source.x) + (at.x - static_cast<f32>(piece.window.x)) * scale,
          static_cast<f32>(piece.source.y) + (at.y - static_cast<f32>(piece.window.y)) * scale};
}

}  // namespace zq::ui::display_layout
