// Terrain: heights of the ground, and how a unit stands on them.
#include <algorithm>
#include <tuple>

#include "base/game-math.h"
#include "base/look-up.h"
#include "base/measures.h"
#include "data/legacy-defs.h"
#include "formats/objects3d.h"
#include "formats/tnt.h"
#include "sim/orders/routes/unit-movement.h"

namespace zq::sim::unit_movement {

namespace {

// Two is the least because a height is worked out between a cell and its next neighbour in both
// directions.
constexpr u32 smallest_side = 2, largest_side = 4096;
constexpr u32 no_height = 0xFFFFFFFF;
constexpr u32 rocking_ticks = 60;  // for which a hovering unit goes on rocking after its last move

// The division drops the fraction toward `from`: five sixteenths of the way from 10 to 20 is 13,
// and from 20 to 10 it is 17.
i32 between(i32 from, i32 to, i32 sixteenths) { return from + (to - from) * sixteenths / 16; }

std::optional<i32> ground_height(const formats::tnt::Map* map, i32 x, i32 z) {
  if (!map || x < 0 || z < 0) return std::nullopt;
  const u32 column = static_cast<u32>(x) >> plot_bits, row = static_cast<u32>(z) >> plot_bits;
  // The last column and row have no neighbour to blend with, so places on them count as outside.
  // The reads below rely on the size test of terrain_grid_valid.
  if (column + 1 >= map->width || row + 1 >= map->height) return std::nullopt;
  const auto* const upper = &map->attributes[std::size_t{row} * map->width + column];
  const auto* const lower = upper + map->width;
  // Whole units within a plot of 16: at 35.5 units the part is 3.
  const i32 part_x = x >> 16 & 15, part_z = z >> 16 & 15;
  return between(between(upper[0].height, upper[1].height, part_x), between(lower[0].height, lower[1].height, part_x),
                 part_z);
}

// How far a hovering unit rocks: less the faster it is and the longer it has stood. None for one that cannot move.
std::optional<i32> rocking(const GroundPose& pose, const Movement& movement, u32 now) {
  const i32 half = pose.max_speed / 2;
  if (half == 0) return std::nullopt;
  // At a standstill this is 2, from a quarter of the greatest speed 1, and from half of it 0. Rest
  // then wears it down: an amplitude of 2 is 1 after 30 ticks and 0 after 60.
  const i32 amplitude = 2 - static_cast<i32>(i64{std::min(half, movement.speed)} * 65536 / half >> 15);
  // The unsigned difference stays right when the tick counter wraps between the last move and now.
  const u32 rested = std::min(now - movement.last_move_tick, rocking_ticks);
  return amplitude - static_cast<i32>(rested * static_cast<u32>(amplitude) / rocking_ticks);
}

}  // namespace

bool terrain_grid_valid(const formats::tnt::Map& map) {
  const auto sound = [](u32 side) { return side >= smallest_side && side <= largest_side; };
  return sound(map.width) && sound(map.height) && map.attributes.size() == std::size_t{map.width} * map.height &&
         map.sea_level < 256;
}

Terrain::Terrain(const formats::tnt::Map* given) : map(given && terrain_grid_valid(*given) ? given : nullptr) {}

u32 Terrain::sea_level() const { return map ? map->sea_level : 0; }

u32 Terrain::height(i32 x, i32 z) const {
  const auto height = ground_height(map, x, z);
  return height ? static_cast<u32>(*height) : no_height;
}

// Off the grid the ground counts as 0, so the sea level comes back, whereas Terrain::height
// answers all ones there.
u32 surface_height(const Terrain& terrain, i32 x, i32 z) {
  return std::max(static_cast<u32>(ground_height(terrain.map, x, z).value_or(0)), terrain.sea_level());
}

GroundQuad ground_quad(const formats::objects3d::Model& model) {
  if (model.objects.empty()) return std::nullopt;
  const auto& root = model.objects.front();
  const auto* const plate = base::find_at(root.primitives, static_cast<std::size_t>(root.selection_primitive));
  std::array<QuadCorner, 4> quad;
  if (!plate || plate->vertices.size() < quad.size()) return std::nullopt;
  // The order of the corners matters: fit_ground takes the first two as the front and the last two
  // as the back, and measures the width from 0 to 1 and the length from 0 to 3.
  for (std::size_t i = 0; i < quad.size(); ++i) {
    const auto* const corner = base::find_at(root.vertices, plate->vertices[i]);
    if (!corner) return std::nullopt;
    quad[i] = {-corner->x, -corner->z};
  }
  return quad;
}

u32 scaled_bob_tick(u32 reading, u32 per_mille) { return reading * per_mille / 1000; }

bool fit_ground(const Terrain& terrain, const GroundQuad& quad, GroundPose& pose, const Movement& movement,
                const GroundClock& clock) {
  if (!quad) return false;
  const bool live = (pose.state_flags & unit_state::in_play) && !(pose.state_flags & unit_state::dying);
  const bool hovers = (pose.type_flags & unit_flag_can_hover) && live;
  // A unit that does not hover gets an amplitude of 0, not an empty one, so only a hovering unit
  // that cannot move fails here.
  const std::optional<i32> amplitude = hovers ? rocking(pose, movement, clock.now) : 0;
  if (!amplitude) return false;

  std::array<i32, 4> heights;
  for (u32 i = 0; i < 4; ++i) {
    QuadCorner corner = (*quad)[i];
    if (pose.heading != 0) {
      std::tie(corner.x, corner.z) =
          base::game_math::rotate_pair_whole(corner.x, corner.z, static_cast<i16>(pose.heading));
    }
    const auto height = ground_height(terrain.map, pose.x + corner.x, pose.z - corner.z);
    if (!height) return false;
    heights[i] = *height;
    if (!hovers) continue;
    // The corners are a quarter turn apart, so they rise and sink one after another. A corner's
    // clock goes full circle in 32 counts, 2048 being a thirty-second of the turn.
    const auto angle = static_cast<u16>(i * 16384 + pose.bob_phase + clock.corners[i] * 2048);
    heights[i] = std::max(*height, static_cast<i32>(terrain.sea_level())) + cosine_scaled(angle, *amplitude);
  }

  const i32 front = (heights[0] + heights[1]) / 2, back = (heights[2] + heights[3]) / 2;
  const i32 length = std::abs((*quad)[0].z - (*quad)[3].z) >> 16, width = std::abs((*quad)[0].x - (*quad)[1].x) >> 16;
  // Corner heights of 14, 10, 6 and 6 give a front of 12, a back of 6 and a y of 9, with the old
  // fraction kept. The pitch comes from -6, negative for uphill as speed_limit expects; the roll
  // comes from the front pair alone.
  pose.y = static_cast<i32>(static_cast<u32>((front + back) / 2) << 16 | (static_cast<u32>(pose.y) & 0xFFFF));
  pose.pitch = static_cast<i16>(base::game_math::direction(back - front, length));
  pose.roll = static_cast<i16>(base::game_math::direction(heights[0] - heights[1], width));
  return true;
}

}  // namespace zq::sim::unit_movement
