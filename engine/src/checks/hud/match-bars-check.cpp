// Match bars check: for both sides and in windows of many shapes, the bars show the side's art up to the right edge.
#include <algorithm>
#include <cmath>

#include "app/core/painting/sprite-files.h"
#include "app/drawing/scene/match-scene.h"
#include "app/match/hud/hud-strips.h"
#include "app/match/hud/side-column/side-hud.h"
#include "app/match/view/match-entry.h"
#include "app/screens/frontend/frontend-session.h"
#include "assets/store/asset-store.h"
#include "checks/frames/pixels.h"
#include "checks/hud/hud-check.h"
#include "checks/hud/hud-checks.h"
#include "checks/skirmish-view.h"
#include "checks/synthetic-clicks.h"
#include "formats/tdf.h"

namespace zq::app {
namespace {

using formats::gaf::RenderedFrame;
using present::world_renderer::Surface;
using std::to_string;

constexpr MapSize sizes_for_bars[] = {{640, 480}, {1024, 768}, {1280, 1024}, {1280, 720}, {1920, 1080}, {2560, 1080}};
constexpr i32 side_count = 2;
// The art is compared from column 129, one to the right of the 128 columns of the side column. The
// bottom bar's 32 rows begin at 448 and so end at the picture's last row, 480.
constexpr i32 column_width = 128, first_art_column = 129, bar_rows = 32, bottom_bar_row = 448, picture_rows = 480;

struct BarArt {
  std::string name;
  RenderedFrame top, plain;
};

// Counts the columns from first_column to the right edge that are black over all the given rows.
// One pixel with a colour byte other than 0 clears its column and ends the inner loop. With `rows`
// 0 nothing can clear a column, so each one counts.
i32 black_columns(const Surface& frame, i32 first_column, i32 first_row, i32 rows) {
  i32 count = 0;
  for (i32 x = first_column; x < static_cast<i32>(frame.width); ++x) {
    bool black = true;
    for (i32 y = first_row; y < first_row + rows && black; ++y)
      black = std::ranges::count(std::span{pixel_at(frame, x, y), 3}, 0) == 3;
    count += black;
  }
  return count;
}

// Tries one side's art at one size at a time. What is wrong with the bars goes into `failures`, so
// that one run can report on all sides and sizes; what keeps the check from going on, such as
// missing art or a refused size, is thrown at once.
struct BarsCheck : HudCheck {
  using HudCheck::HudCheck;
  std::string label{};  // the side and the size that are being tried
  std::vector<std::string> failures{};

  void record(const std::string& text) { failures.push_back(label + ": " + text); }

  std::array<std::string, side_count> art_names() const {
    const std::vector<u8> file = runtime.assets.read("gamedata/SIDEDATA.TDF").bytes;
    formats::tdf::OwnedDocument sides;
    require(!file.empty() && sides.parse({reinterpret_cast<const char*>(file.data()), file.size()}),
            "gamedata/SIDEDATA.TDF does not parse");
    std::array<std::string, side_count> names;
    for (std::size_t side = 0; side < names.size(); ++side) {
      const std::string section = "SIDE" + to_string(side);
      if (const auto* block = formats::tdf::find_child(&sides.root, section.c_str()))
        names[side] = formats::tdf::find_text(block, "intgaf");
      // A missing section leaves the name empty, so it fails here just as a section without the
      // entry does.
      require(!names[side].empty(), "[" + section + "] names no intgaf");
    }
    return names;
  }

  BarArt load_art(const std::string& name) const {
    formats::gaf::Archive archive;
    append_gaf_file(runtime, archive, "anims/" + name + ".GAF");
    const auto picture = [&](const char* sequence) {
      const auto* first = formats::gaf::frame_at(gaf_sequence(archive, sequence), 0);
      // The width is tested because look_at_art() repeats PANELBOT by a remainder of its width,
      // which must not be 0.
      const bool usable = first && first->width > 0 && formats::gaf::render_normal(*first);
      require(usable, "anims/" + name + ".GAF lacks PANELTOP or PANELBOT");
      return *formats::gaf::render_normal(*first).value;
    };
    return {name, picture("PANELTOP"), picture("PANELBOT")};
  }

  void start_on_side(i32 side) const {
    leave_for_main_menu(runtime);
    exercise_click(runtime, "SINGLE");
    exercise_click(runtime, "Skirmish");
    FrontendSession& session = frontend_session(runtime);
    // The sides are set after the skirmish screen has been opened and before Start is clicked, so
    // that the match begins with them. The opponent gets the other side: 1 - 0 is 1, and 1 - 1 is
    // 0.
    session.state.player_count = 2;
    session.skirmish.slots[0].side = side;
    session.skirmish.slots[1].side = 1 - side;
    exercise_click(runtime, "Start");
    require(runtime.state.screen == Screen::match && runtime.match, "Start did not enter a match");
  }

  // The number of art columns that fill the canvas to the right of the side column, with a partly
  // shown last one counted whole. With 1088 pixels of room at scale 1.5 the quotient is 725.33,
  // which gives 726. The small subtraction keeps a quotient that rounding has put a hair above a
  // whole number from gaining a column. Without room or scale the answer is 0.
  i32 needed_columns() const {
    const auto& layout = runtime.layout;
    const i32 room = layout.canvas_width - layout.side_width;
    return layout.scale > 0 && room > 0 ? static_cast<i32>(std::ceil(room / layout.scale - 1e-9)) : 0;
  }

  void look_at_strip(const char* which, const HudStrip& strip) {
    const auto& layout = runtime.layout;
    const i32 left = layout.side_width, right = layout.canvas_width, columns = strip.source.width;
    // The strip must begin where the side column ends and reach the right edge, and its last
    // source column must still begin before that edge. With 1088 pixels of room at scale 1.5, 726
    // columns span 1089 pixels and the last begins at 1087.5, so both hold. One pixel of
    // difference is allowed for rounding the canvas width.
    if (strip.canvas.x == left && left + strip.canvas.width >= right && (columns - 1) * layout.scale + left < right &&
        columns == needed_columns() && std::abs(layout.scale * columns - strip.canvas.width) <= 1) {
      return;
    }
    record(std::string{"the "} + which + " bar covers columns " + to_string(strip.canvas.x) + " to " +
           to_string(strip.canvas.x + strip.canvas.width) + " from " + to_string(columns) + " source columns, not " +
           to_string(left) + " to " + to_string(right) + " from " + to_string(needed_columns()));
  }

  void look_for_gaps(const Surface& shown) {
    const auto& layout = runtime.layout;
    if (const i32 black = black_columns(shown, layout.side_width, 0, layout.top_bar_height))
      record(to_string(black) + " columns of the top bar are black");
    const i32 bottom = layout.canvas_height - layout.bottom_bar_height;
    if (const i32 black = black_columns(shown, layout.side_width, bottom, layout.bottom_bar_height))
      record(to_string(black) + " columns of the bottom bar are black");
  }

  // Of one column of the art, which is to stand at (x, top).
  i32 differing_pixels(const Surface& hud, i32 x, i32 top, const RenderedFrame& art, i32 column) const {
    i32 count = 0;
    for (i32 row = 0; row < std::min<i32>(art.height, bar_rows); ++row) {
      const auto place = static_cast<std::size_t>(row * art.width + column);
      // A pixel of the art is an index into a palette of four bytes for each colour, of which
      // three are compared: index 10 begins at byte 40. Pixels outside the mask are see-through
      // and may show anything.
      const u8* colour = &hud_look(runtime).palette[art.pixels[place] * std::size_t{4}];
      count += art.mask[place] && !std::equal(colour, colour + 3, pixel_at(hud, x, top + row));
    }
    return count;
  }

  // Nobody's numbers stand over the art.
  Surface bare_bars() const {
    select_alone(0);
    // Rendering for no player leaves the player's numbers off the bars, which would otherwise
    // count as differences from the art. The viewer is put back before the picture is handed out.
    const u8 viewer = std::exchange(world().viewing_player, no_player);
    render_match_surface(runtime);
    world().viewing_player = viewer;
    return match_pictures(runtime).hud;
  }

  void look_at_art(const BarArt& art) {
    const Surface hud = bare_bars();
    // The HUD picture is measured in source columns, not in canvas pixels, so its width is
    // compared with the unscaled count. A picture that is too small is recorded and left, because
    // the loop below would read past its edge.
    const i32 end = column_width + needed_columns();
    if (static_cast<i32>(hud.width) < end || hud.height < picture_rows)
      return record("the HUD is " + to_string(hud.width) + " columns wide, not the bars' " + to_string(end));
    i32 count = 0;
    for (i32 x = first_art_column; x < end; ++x) {
      const i32 along = x - first_art_column;
      // The top bar shows PANELTOP once and then repeats PANELBOT from its first column. With a
      // PANELTOP 500 columns wide, column 510 is compared with column 10 of PANELBOT. The bottom
      // bar repeats PANELBOT from the start.
      count += along < art.top.width
                   ? differing_pixels(hud, x, 0, art.top, along)
                   : differing_pixels(hud, x, 0, art.plain, (along - art.top.width) % art.plain.width);
      count += differing_pixels(hud, x, bottom_bar_row, art.plain, along % art.plain.width);
    }
    if (count > 0) {
      record(to_string(count) + " pixels of the bars differ from " + art.name +
             "'s PANELTOP and PANELBOT where the game places them");
    }
  }

  void look_at(const BarArt& art, MapSize size) {
    // record() puts the label before each failure, so it has to be set before anything is looked
    // at.
    label = art.name + " " + size_text(size);
    require(resize(size), "could not size the match to", label);
    const Surface shown = frame();
    const HudStrips strips = match_hud_strips(runtime);
    look_at_strip("top", strips[top_bar_strip]);
    look_at_strip("bottom", strips[bottom_bar_strip]);
    look_for_gaps(shown);
    // This comes last because it clears the selection and renders the match again; the composed
    // frame and the strips above were taken from the ordinary view.
    look_at_art(art);
  }
};

}  // namespace

void check_match_bars(Runtime& runtime) {
  BarsCheck check{runtime, "match bars check"};
  const auto names = check.art_names();
  for (i32 side = 0; side < side_count; ++side) {
    const BarArt art = check.load_art(names[static_cast<std::size_t>(side)]);
    check.start_on_side(side);
    // A side needs a match of its own, but the sizes are tried one after another within that
    // match.
    for (const MapSize size : sizes_for_bars) check.look_at(art, size);
  }
  leave_match(runtime);
  std::string report = to_string(check.failures.size()) + " failures";
  // The number at the head counts all failures, while the list stops at most_lines: 55 failures
  // give 40 lines.
  for (std::size_t i = 0; i < std::min(check.failures.size(), most_lines); ++i) report += "\n  " + check.failures[i];
  check.require(check.failures.empty(), report);
  check.say(to_string(side_count) + " sides on " + to_string(std::size(sizes_for_bars)) + " windows passed");
}

}  // namespace zq::app
