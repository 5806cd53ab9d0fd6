// Sprays: a mirror has no orders, so its machine tells where its builders spray, and the others repeat that.
// They are only for the eye, and travel without a receipt.
#include <algorithm>

#include "base/measures.h"
#include "netgame/match/net-parts.h"
#include "sim/match-runtime/land/effects.h"
#include "sim/match-runtime/land/scenery.h"
#include "sim/match-runtime/match.h"
#include "sim/rules/effects/particles.h"

namespace zq::netgame::match {
namespace {

namespace particles = sim::effect_particles;

using particles::nano_layer;
constexpr i32 rhythm = 2;                        // ticks: a builder sprays in every one, or in every other
constexpr i32 lasting = 2 * unit_state_spacing;  // ticks: one lost record leaves no gap
constexpr std::size_t most_sprays = 60;          // fit one record

// The two beats are separate bits. A builder seen on an odd and on an even tick gets both, and is
// repeated in every tick.
u8 beat_of(i32 tick) { return tick % rhythm ? Spray::on_odd_ticks : Spray::on_even_ticks; }

// The shift drops the fraction and rounds down: 100.75 becomes 100, and -0.25 becomes -1.
Spray::Point coarse(const FixedVec3& point) {
  return {static_cast<i16>(point.x >> 16), static_cast<i16>(point.y >> 16), static_cast<i16>(point.z >> 16)};
}
FixedVec3 fine(const Spray::Point& point) { return {point[0] * whole, point[1] * whole, point[2] * whole}; }

// An extent at the source means that the spray runs from a box to the nozzle, otherwise from the
// nozzle to a box. The point end goes into nozzle and the box end into corner, whichever way it
// flows.
Spray spray_of(const particles::Emitter& emitter) {
  const bool inward = emitter.from_extent != FixedVec3{};
  const FixedVec3& size = inward ? emitter.from_extent : emitter.to_extent;
  const auto side = [](i32 length) { return static_cast<u8>(std::clamp(length >> 16, 0, 255)); };
  return {coarse(inward ? emitter.to : emitter.from),
          coarse(inward ? emitter.from : emitter.to),
          {side(size.x), side(size.y), side(size.z)},
          inward};
}

// Only the middle three elevenths of a box are sprayed, and those are what was told.
particles::Box box_of(const Spray& spray) {
  const FixedVec3 corner = fine(spray.corner);
  // A box with a side of 110 is told as a side of 30, so an eleventh is 10. It then reaches from
  // 40 before the corner to 70 behind it, which is 110 again.
  const FixedVec3 eleventh{spray.size[0] * whole / 3, spray.size[1] * whole / 3, spray.size[2] * whole / 3};
  const auto moved = [&](i32 n) {
    return FixedVec3{corner.x + n * eleventh.x, corner.y + n * eleventh.y, corner.z + n * eleventh.z};
  };
  return {moved(-4), moved(7)};
}

void note_new_sprays(NetMatch& net) {
  particles::EffectWorld& effects = *net.match->scenery->effects;
  const i32 tick = net.match->world.game_tick;
  std::vector<Spray>& own = net.own_sprays;
  for (u32 i = 0; i < effects.layers[nano_layer].count; ++i) {
    const particles::Emitter& emitter = layer_emitter(effects, nano_layer, i);
    if (emitter.kind != particles::EmitterKind::nano || emitter.end_tick != tick + 1) continue;
    const Spray spray = spray_of(emitter);
    // The same nozzle and corner in the second tick is the same spray, and only adds its beat.
    auto known = std::ranges::find_if(
        own, [&](const Spray& other) { return other.nozzle == spray.nozzle && other.corner == spray.corner; });
    // When the list is full, new sprays are dropped, but those already in it still gain beats.
    if (known == own.end() && own.size() < most_sprays) known = own.insert(own.end(), spray);
    if (known != own.end()) known->beats |= beat_of(tick);
  }
}

}  // namespace

void send_sprays(NetMatch& net) {
  const i32 tick = net.match->world.game_tick;
  // Looks at the sending tick and the one before it, one odd and one even, which is enough to
  // learn the beat. With a spacing of 6 these are ticks 5 and 6, 11 and 12, and so on.
  if ((tick + rhythm - 1) % unit_state_spacing < rhythm) note_new_sprays(net);
  if (tick % unit_state_spacing != 0) return;
  const bool any = !net.own_sprays.empty();
  // After the last spray one empty record still goes out, to clear the list on the other machines;
  // then there is silence. The exchange must stand first, so that sprays_told is renewed in every
  // round.
  if (std::exchange(net.sprays_told, any) || any)
    broadcast(net, encode(Sprays{std::exchange(net.own_sprays, {})}), false);
}

Verdict apply(NetMatch& net, Sender sender, const Sprays& record) {
  const auto sensible = [&world = net.match->world](const Spray& spray) {
    return near_map(world, fine(spray.nozzle)) && near_map(world, fine(spray.corner));
  };
  // One spray off the map refuses the whole record, before the seat is touched.
  if (record.all.size() > most_sprays || !std::ranges::all_of(record.all, sensible))
    return {"a number is out of range"};
  // Sprays are kept by the machine that sent them, not by player. Each record replaces the one
  // before.
  NetSeat& seat = net.seats[sender.machine];
  seat.sprays = record.all;
  // Counted from the tick here, not the sender's, so the sprays run out by themselves if records
  // stop coming.
  seat.sprays_until = net.match->world.game_tick + lasting;
  return taken;
}

void net_match_repeat_sprays(NetMatch& net) {
  Match& match = *net.match;
  const i32 tick = match.world.game_tick;
  for (const NetSeat& seat : net.seats) {
    if (tick > seat.sprays_until) continue;
    for (const Spray& spray : seat.sprays) {
      if (!(spray.beats & beat_of(tick))) continue;
      if (spray.inward) {
        spawn_nano_inward(*match.scenery->effects, match.world, effect_host(match), box_of(spray), fine(spray.nozzle),
                          nano_layer);
      } else {
        spawn_nano_outward(*match.scenery->effects, match.world, effect_host(match), fine(spray.nozzle), box_of(spray),
                           nano_layer);
      }
    }
  }
}

}  // namespace zq::netgame::match
