/*
 * Finds room for the drawer's title and page dots among controls whose places are already fixed.
 * The controls above the cells are grouped into rows, and the widest free gap in a row takes the
 * text or the dots. The title is placed first and then counts as an obstacle itself, so the dots
 * keep clear of it. What finds no gap above goes to a line below the cells, if there is one.
 */
#include "app/controls/touch/layer/drawer-heading.h"

#include <algorithm>
#include <compare>
#include <optional>
#include <vector>

namespace zq::app::touch_paint {
namespace {

// In points.
constexpr f32 margin = 8, usual_band = 44, least_title_gap = 56, title_inset = 6, least_line = 16, highest_line = 28;

// A stretch along one axis, used for both x and y. Stretches that merely touch do not overlap, and
// sorting goes by start, then by end.
struct Extent {
  f32 from = 0, to = 0;
  f32 length() const { return to - from; }
  f32 middle() const { return (from + to) / 2; }
  bool overlaps(const Extent& other) const { return from < other.to && other.from < to; }
  auto operator<=>(const Extent&) const = default;
};
Extent across(const Area& area) { return {area.x, area.x + area.width}; }
Extent down(const Area& area) { return {area.y, area.y + area.height}; }

// What lies above the cells.
struct Header {
  Extent span;  // that may be written in
  std::vector<Extent> rows;
  std::vector<Area> obstacles;

  // Sweeps from left to right over the obstacles that cross the row. With a span of 8 to 292 and
  // obstacles at 8 to 48 and 200 to 292, the answer is 48 to 200. Of equal gaps the leftmost wins,
  // and a full row gives one of length 0.
  Extent widest_gap(const Extent& row) const {
    // The empty stretch at the end of the span makes the loop measure the space behind the last
    // obstacle too.
    std::vector<Extent> taken{{span.to, span.to}};
    for (const Area& obstacle : obstacles) {
      if (down(obstacle).overlaps(row)) taken.push_back(across(obstacle));
    }
    std::ranges::sort(taken);
    Extent widest;
    f32 free_from = span.from;
    for (const Extent& next : taken) {
      if (const Extent gap{free_from, std::min(next.from, span.to)}; gap.length() > widest.length()) widest = gap;
      // An obstacle may end before an earlier one does, so the free edge must not step back.
      free_from = std::max(free_from, next.to);
    }
    return widest;
  }
};

Header header_of(const PaintContext& c, const Area& sheet) {
  const Area cells = c.area(c.frame.drawer_area);
  // The band ends where the cells start. Without cells below the sheet's top edge it gets the
  // usual height.
  const Extent band{sheet.y, cells.height > 0 && cells.y > sheet.y ? cells.y : sheet.y + c.pt(usual_band)};
  Header header{{sheet.x + c.pt(margin), across(sheet).to - c.pt(margin)}, {}, {}};
  for (const ControlRect& control : c.frame.all()) {
    const Area area = c.area(control.rect);
    const bool within = area.x >= sheet.x && across(area).to <= across(sheet).to && area.y >= sheet.y &&
                        down(area).to <= down(sheet).to;
    // Controls that stick out of the sheet or start below the band don't bear on the heading.
    if (!within || area.y >= band.to) continue;
    header.obstacles.push_back(area);
    const Extent own = down(area);
    // A control that overlaps a known row in height joins it and stretches it, so buttons of
    // unequal height share one row.
    const auto row = std::ranges::find_if(header.rows, [&](const Extent& known) { return known.overlaps(own); });
    if (row == header.rows.end()) {
      header.rows.push_back(own);
    } else {
      *row = {std::min(row->from, own.from), std::max(row->to, own.to)};
    }
  }
  // A sheet without controls up here still needs a row to write in, so the whole band serves as
  // one.
  if (header.rows.empty()) header.rows.push_back(band);
  std::ranges::sort(header.rows);
  return header;
}

// The middle of a line of text below the cells, where one has room.
std::optional<f32> line_below_cells(const PaintContext& c, const Area& sheet) {
  // With cells the search starts at the sheet's top and goes down to the lowest cell's edge;
  // without them the drawer's area sets the bottom.
  f32 lowest = c.frame.drawer_cells.count ? sheet.y : down(c.area(c.frame.drawer_area)).to;
  for (const Rect& cell : c.frame.drawer_cells.all()) lowest = std::max(lowest, down(c.area(cell)).to);
  const f32 room = down(sheet).to - lowest;
  if (lowest <= sheet.y || room < c.pt(least_line)) return {};
  // The line is at most 28 points high and hugs the cells: 20 points of room put its middle 10
  // below them, and 40 points put it 14 below.
  return lowest + std::min(room, c.pt(highest_line)) / 2;
}

// False when no row has room.
bool paint_title_in_header(const PaintContext& c, Header& header, const std::string& title) {
  for (const Extent& row : header.rows) {
    const Extent gap = header.widest_gap(row);
    if (gap.length() < c.pt(least_title_gap)) continue;
    const f32 inset = c.pt(title_inset);
    const f32 width = c.text_from(title, 11.5f, {gap.from + inset, row.middle()}, gap.length() - inset, label_colour);
    // The title's stretch becomes an obstacle, margin included, so that the search for the dots
    // passes it by.
    header.obstacles.push_back({gap.from, row.from, width + inset + c.pt(margin), row.length()});
    return true;
  }
  return false;
}

void paint_page_dots(const PaintContext& c, f32 left, f32 y) {
  for (u8 page = 0; page < c.hud.build_pages; ++page) {
    // Dots are 9 points apart, and the first is moved in by its radius so that the row begins
    // exactly at the left edge given.
    const Spot dot{left + c.pt(2.5f) + c.pt(9) * page, y};
    page == c.hud.drawer_page ? c.painter.fill_circle(dot, c.pt(2.5f), label_colour)
                              : c.painter.outline_circle(dot, c.pt(1.9f), c.pt(1.2f), muted_colour);
  }
}

}  // namespace

void paint_drawer_heading(const PaintContext& c) {
  const Area sheet = c.area(c.frame.sheet);
  Header header = header_of(c, sheet);
  const std::optional<f32> line = line_below_cells(c, sheet);
  const std::string title = c.words(c.hud.drawer_title.empty() ? "BUILD" : c.hud.drawer_title);
  // The title must be tried in the header before the dots look for a gap. With room in neither
  // place it is left out.
  const bool title_below = !paint_title_in_header(c, header, title) && line;
  if (title_below) c.text_from(title, 9.5f, {header.span.from, *line}, 0.6f * sheet.width, muted_colour);

  if (c.hud.build_pages < 2) return;
  // Three pages take 23 points: two steps of 9 and one dot 5 wide.
  const f32 width = c.pt(9) * c.hud.build_pages - c.pt(4);
  // The lowest row is tried first, which puts the dots close to the cells.
  for (auto row = header.rows.rbegin(); row != header.rows.rend(); ++row) {
    const Extent gap = header.widest_gap(*row);
    if (gap.length() >= width + c.pt(4)) return paint_page_dots(c, gap.middle() - width / 2, row->middle());
  }
  // A title on this line starts at the left and takes at most 0.6 of the sheet's width, so the
  // dots move to the right end. Alone they are centred.
  if (line) paint_page_dots(c, title_below ? header.span.to - width : centre_of(sheet).x - width / 2, *line);
}

}  // namespace zq::app::touch_paint
