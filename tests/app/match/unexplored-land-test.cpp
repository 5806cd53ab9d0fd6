// Land that nobody has seen is black, and the line at the foot names nothing that lies there.
#include <cmath>
#include <numbers>

#include "app/drawing/scene/match-scene.h"
#include "app/match/hud/hud-paint.h"
#include "app/match/hud/unit-panel.h"
#include "app/match/setup/match-content.h"
#include "app/match/view/match-pictures.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/pointer/pointer.h"
#include "app/match/view/selection/selected-units.h"
#include "app/metal/metal-match.h"
#include "sim/match-runtime/land/features.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/match-inputs.h"
#include "sim/orders/units/unit-spawn.h"

using namespace zq;
using namespace zq::app;

namespace {

// Lays a grid of points over the battlefield and asks of each whether it is drawn black and
// whether the line at the foot names something there. A test first fills the land with trees or
// enemy buildings; look_over() then moves the camera, keeps the rendered picture and sorts every
// point into these counts. The same steps serve the flat and the 3D renderer, which differ in
// where the picture begins and in how dark unseen land is.
struct Count {
  i32 black = 0, black_named = 0, seen = 0, seen_named = 0;  // places
};

// Game is the fixture of one renderer. The constructor turns on mapping and line of sight, resets
// the sight buffers after that change, and clears the selection, so that the foot line depends on
// the pointer and not on a selected unit.
template <typename Game>
struct Unexplored : Game {
  using Game::runtime, Game::unit, Game::world;
  static constexpr bool metal = std::is_same_v<Game, MetalMatch>;  // where it lies in dark haze
  present::world_renderer::Surface picture;                        // as last shown

  Unexplored() {
    world().sight_rules |= sight_flag::mapping | sight_flag::line_of_sight;
    reset_sight_buffers(*runtime->match, true);
    for (Unit& unit : runtime->match->state.units) unit.state_flags &= ~unit_state::selected;
    adopt_selected_units(*runtime);
  }

  void plant_everywhere() {
    const auto* const tree =
        std::find_if(world().feature_defs, world().feature_defs + world().feature_def_count,
                     [](const FeatureDef& one) { return std::string_view{one.name} == "FXTree1"; });
    const auto plots = static_cast<u32>(world().width_cells * world().height_cells);
    // Every cell of the map gets the same tree, so any point on the land has something that could
    // be named.
    for (u32 plot = 0; plot < plots; ++plot)
      place_saved_feature(*runtime->match, plot, static_cast<u16>(tree - world().feature_defs), nullptr, nullptr);
  }

  // On the rim of what the commander sees.
  void enemies_around(const char* type) {
    constexpr i32 count = 24;
    const u16 kind = sim::unit_spawn::find_type_index(match_content(*runtime).type_names, type);
    const i32 sight = definition_of(world(), unit())->sight_distance;
    // The enemies stand 15 degrees apart on a circle as wide as the commander's sight. For i = 6
    // the angle is a quarter turn, which puts the unit straight along z at the full distance. The
    // offset is cut to whole map steps before it is scaled by 65536.
    for (i32 i = 0; i < count; ++i) {
      const f64 angle = 2 * std::numbers::pi * i / count;
      const i32 x = unit().x + trunc_i32(std::cos(angle) * sight) * 65536,
                z = unit().z + trunc_i32(std::sin(angle) * sight) * 65536;
      runtime->match->create({.player = 1, .type = kind, .place = {x, unit().y, z}, .finished = 1});
    }
  }

  void look_at(MapPoint corner) {
    set_camera(*runtime, corner);
    runtime->state.status_text.clear();  // its line has a black ground
    render_match_surface(*runtime);
    if constexpr (metal)
      picture = Game::picture();
    else
      picture = match_pictures(*runtime).battlefield;
  }
  // Takes a window position and reads the picture that look_at() kept, so that must have run
  // first. In 3D the picture starts at the window's corner, otherwise at the battlefield's, which
  // is subtracted.
  bool black(MapPoint at) {
    const MapPoint corner = metal ? MapPoint{} : battlefield_corner(runtime->layout);
    const i32 around = metal ? 1 : 0;  // there the haze drifts in between the trees
    for (i32 y = at.y - around; y <= at.y + around; ++y)
      for (i32 x = at.x - around; x <= at.x + around; ++x) {
        const auto pixel = static_cast<std::size_t>(y - corner.y) * picture.width + static_cast<u32>(x - corner.x);
        const u8* rgb = &picture.pixels[pixel * 3];
        const i32 light = rgb[0] + rgb[1] + rgb[2];
        // One bright or greenish pixel makes the place seen. On the flat map 7, 7, 9 adds up to 23
        // and is black, while 7, 7, 10 reaches 24 and is not. In 3D 40, 45, 50 is still dark, but
        // 40, 50, 45 is not, as green exceeds blue.
        if (rgb[1] > rgb[2] || light >= (metal ? 140 : 24)) return false;
      }
    return true;
  }
  bool named(MapPoint at) {
    update_pointer(*runtime, static_cast<f32>(at.x), static_cast<f32>(at.y));
    pick_cursor_unit(*runtime, false);
    std::vector<u8>& pixels = match_pictures(*runtime).hud.pixels;
    // The last eighth of the HUD picture is its foot. It is blanked before the panel is drawn, so
    // any byte that is not zero afterwards was painted for this pointer position.
    const auto line = std::span{pixels}.last(pixels.size() / 8);
    std::ranges::fill(line, u8{0});
    paint_on(*runtime, PaintLayer::source);
    draw_unit_panel(*runtime);
    return std::ranges::any_of(line, [](u8 byte) { return byte != 0; });
  }

  // Around the commander, where his sight ends, every few pixels.
  Count look_over(std::initializer_list<MapPoint> ways = {{-300, 0}, {300, 0}, {0, -300}, {0, 300}}) {
    constexpr i32 step = metal ? 15 : 9;
    Count count;
    // The middle is read once, before the camera moves, so each way is an offset from the same
    // starting view and not from the last one.
    const MapPoint corner = battlefield_corner(runtime->layout), middle = view_camera(*runtime);
    const MapSize size = battlefield_size(runtime->layout);
    for (const MapPoint way : ways) {
      look_at({middle.x + way.x, middle.y + way.y});
      // Starting at 1 leaves room above and to the left for the neighbours that black() reads in
      // 3D.
      for (i32 y = 1; y < size.height; y += step)
        for (i32 x = 1; x < size.width; x += step) {
          const MapPoint at{corner.x + x, corner.y + y};
          const bool is_black = black(at), is_named = named(at);
          ++(is_black ? count.black : count.seen);
          (is_black ? count.black_named : count.seen_named) += is_named;
        }
    }
    return count;
  }
};

using UnexploredLand = Unexplored<MatchMouse>;
using UnexploredLandIn3D = Unexplored<MetalMatch>;

}  // namespace

TEST_F(UnexploredLand, HidesTheNamesOfWhatGrowsThere) {
  plant_everywhere();
  const Count count = look_over();
  // Without a good number of black places the next check would hold for nothing.
  EXPECT_GT(count.black, 1000);
  EXPECT_EQ(count.black_named, 0);
  // A few seen places may go unnamed: of 1000, more than 900 must have a name.
  EXPECT_GT(count.seen_named, count.seen * 9 / 10);
}

// Of a building half of which lies in sight, the other half is black, too.
TEST_F(UnexploredLand, HidesTheNamesOfWhatReachesIntoIt) {
  enemies_around("ARMLAB");
  const Count count = look_over();
  EXPECT_EQ(count.black_named, 0);
  EXPECT_GT(count.seen_named, 100);
}

TEST_F(UnexploredLandIn3D, HidesTheNamesOfWhatGrowsThere) {
  plant_everywhere();
  // One direction has to do here, with fewer black places asked for in return.
  const Count count = look_over({{-300, 0}});
  EXPECT_GT(count.black, 200);
  EXPECT_EQ(count.black_named, 0);
  EXPECT_GT(count.seen_named, count.seen * 9 / 10);
}
