// Effect emitters: what each kind of effect starts with, and what it adds from tick to tick.
#include "sim/rules/effects/emitters.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "base/measures.h"
#include "formats/pictures/gaf.h"
#include "sim/match-runtime/legacy-records.h"

namespace zq::sim::effect_particles {

namespace {

// Opens emitters for flames, wakes, nano streams, trails and smoke, and adds particles to them. A
// spawn function rejects unusable input, gets an emitter from open_emitter, fills it, adds the
// first particles and passes it to queue_emitter. That order matters, because the emitter is a
// local that ends with the function. Later particles come through spawn_particles, which picks the
// add function by kind and sets the next due tick. The particles live in pools of the effect
// world, and an emitter holds just the first and last index of its chain and a count.
constexpr u8 white_art = 0, black_art = 1;

// A missing sequence counts as zero frames, so callers that subtract 1 for the last frame get -1.
i32 frames_of(const Sequence* sequence) { return sequence ? static_cast<i32>(sequence->frames.size()) : 0; }
const Sequence* art(const EffectWorld& effects, Fx fx) { return effects.fx[static_cast<u32>(fx)]; }
const Sequence* smoke_art(const EffectWorld& effects, u8 choice) {
  return art(effects, choice == black_art ? Fx::smoke_2 : Fx::smoke_1);
}

// The count must not be 0; callers rule that out first. Division drops the remainder, so the steps
// together can fall slightly short of the vector.
FixedVec3 parts(const FixedVec3& vector, i32 count) { return {vector.x / count, vector.y / count, vector.z / count}; }
f64 length(const FixedVec3& vector) {
  // The leading f64 makes the products floating point. As i32, 50000 * 50000 would already
  // overflow.
  return std::sqrt(f64{1} * vector.x * vector.x + f64{1} * vector.y * vector.y + f64{1} * vector.z * vector.z);
}

template <typename Pool>
auto* add_particle(Pool& pool, Emitter& emitter) {
  // Appends a particle to the end of the emitter's chain, or starts the chain if it is empty. A
  // full pool gives null and leaves the emitter unchanged.
  const u16 place = take(pool);
  // The cast gives this return the same pointer type as the last one, which the deduced return
  // type requires.
  if (place == no_particle) return static_cast<decltype(&pool.items[0])>(nullptr);
  (emitter.last == no_particle ? emitter.first : pool.next[emitter.last]) = place;
  emitter.last = place;
  ++emitter.count;
  // Places are reused, so values of an earlier particle are wiped here. add_nanos depends on this,
  // as it sets its fields one by one.
  pool.items[place] = {};
  return &pool.items[place];
}

// --- One particle of each kind ---

void add_trail(EffectWorld& effects, const Game& game, const EffectHost& host, Emitter& emitter) {
  TrailParticle* const particle = add_particle(effects.trails, emitter);
  if (!particle) return;
  // This is the index of the last frame, and the particle starts at a random frame below it: with
  // 10 and a jitter of 16384 it starts at frame 5.
  const i32 count = frames_of(art(effects, Fx::flame_stream)) - 1;
  *particle = {.sequence = art(effects, Fx::flame_stream),
               .position = emitter.from,
               .destination = emitter.to,
               .velocity = emitter.velocity,
               .frame_count = count,
               .frame = jitter(host) * count / 32768,
               .expiry_tick = game.game_tick + emitter.steps};
}

// A flame expires with its emitter, so one added later lives shorter. A trail particle instead
// gets a full life of its own steps.
void add_flame(EffectWorld& effects, Emitter& emitter) {
  FlameParticle* const particle = add_particle(effects.flames, emitter);
  if (!particle) return;
  *particle = {.sequence = art(effects, Fx::flame_stream),
               .position = emitter.from,
               .destination = emitter.to,
               .velocity = emitter.velocity,
               .frame_count = frames_of(art(effects, Fx::flame_stream)) - 1,
               .period = emitter.period,
               .expiry_tick = emitter.end_tick};
}

void add_wake(EffectWorld& effects, const Game& game, const EffectHost& host, Emitter& emitter) {
  // Shifts a coordinate by -3 to 3 whole units: a jitter of 0 gives -3 and 32767 gives 6 - 3 = 3.
  // The three draws come before the pool is asked, so a full pool uses up as many of them.
  const auto scatter = [&](i32 value) { return value + (jitter(host) * 7 / 32768 - 3) * whole; };
  const i32 x = scatter(emitter.from.x), y = scatter(emitter.from.y), z = scatter(emitter.from.z);
  WakeParticle* const particle = add_particle(effects.wakes, emitter);
  if (!particle) return;
  // Lit wakes start at the low colour and step up, unlit ones start at the high colour and step
  // down. There are six steps between 97 and 103, which matches the life of six periods.
  constexpr i32 dark = 97, light = 103;
  *particle = {.position = {x, y, z},
               .destination = emitter.to,
               .velocity = emitter.velocity,
               .low_colour = dark,
               .high_colour = light,
               .colour = emitter.lit ? dark : light,
               .colour_step = emitter.lit ? 1 : -1,
               .period = emitter.period,
               .expiry_tick = game.game_tick + 6 * emitter.period};
}

void add_nanos(EffectWorld& effects, const Game& game, const EffectHost& host, Emitter& emitter) {
  constexpr i32 first_colour = 161, last_colour = 165;
  // The product needs 64 bits: an extent of 655360 with a jitter of 16384 passes the 32-bit range
  // before the division brings it down to 327680.
  const auto pick = [&](i32 base, i32 extent) { return base + static_cast<i32>(i64{extent} * jitter(host) / 32768); };
  const auto pick_point = [&](const FixedVec3& base, const FixedVec3& extent) {
    const i32 x = pick(base.x, extent.x), y = pick(base.y, extent.y), z = pick(base.z, extent.z);
    return FixedVec3{x, y, z};
  };
  // One call adds up to five particles, one for each colour, with their own random start and
  // target.
  for (i32 colour = first_colour; colour <= last_colour; ++colour) {
    const FixedVec3 from = pick_point(emitter.from, emitter.from_extent);
    const FixedVec3 to = pick_point(emitter.to, emitter.to_extent);
    // One step for four whole units of distance, so 100 units take 25 steps. The mask keeps the
    // count within 16383. A count of 0 adds no particle, which also keeps parts from dividing by
    // zero.
    const i32 steps = static_cast<i32>(length(to - from) / whole / 4) & 0x3FFF;
    NanoParticle* const particle = steps != 0 ? add_particle(effects.nanos, emitter) : nullptr;
    // Going on to the next colour keeps the number of random draws the same when the pool is full.
    if (!particle) continue;
    particle->position = from;
    particle->destination = to;
    particle->velocity = parts(to - from, steps);
    particle->colour = colour;
    particle->expiry_tick = game.game_tick + steps;
  }
}

void add_smoke(EffectWorld& effects, const EffectHost& host, Emitter& emitter) {
  // The life in frames is random from 2 up to just below the cap: a cap of 12 and a jitter of
  // 16384 give 10 / 2 + 2 = 7. The timer starts with a full period.
  SmokeParticle* const particle = add_particle(effects.smokes, emitter);
  if (!particle) return;
  *particle = {.sequence = smoke_art(effects, emitter.art),
               .position = emitter.from,
               .frames_to_live = (emitter.frame_cap - 2) * jitter(host) / 32768 + 2,
               .period = emitter.period,
               .timer = emitter.period};
}

// --- New emitters ---

std::optional<Emitter> open_emitter(EffectWorld& effects, EmitterKind kind, const Sequence* needed_art) {
  // Nano and wake particles are drawn by colour and carry no sequence, so they need no art.
  const bool has_art = needed_art || kind == EmitterKind::nano || kind == EmitterKind::wake;
  if (!has_art || effects.particles_off || static_cast<u32>(effects.live_emitters) >= effects.limits.reserve)
    return std::nullopt;
  // The emitter counts as live from here on, so callers make their own checks first. Returning
  // after this without queueing would use up the reserve.
  ++effects.live_emitters;
  Emitter emitter;
  emitter.kind = kind;
  return emitter;
}

void spawn_wake(EffectWorld& effects, const Game& game, const EffectHost& host, const FixedVec3& from,
                const FixedVec3& to, i32 period, u32 layer, bool lit) {
  const FixedVec3 direction = to - from;
  const f64 distance = length(direction);
  // Without a distance there is no direction, and the velocity below would divide by zero.
  if (distance == 0) return;
  auto emitter = open_emitter(effects, EmitterKind::wake, nullptr);
  if (!emitter) return;
  // Scales the direction to a length of 32768 whatever the distance: parts in the ratio 3 to 4
  // give 19660 and 26214.
  const auto half = [&](i32 part) { return static_cast<i32>(part * 32768.0 / distance); };
  emitter->end_tick = game.game_tick + 1;
  emitter->next_tick = game.game_tick + 1;
  emitter->from = from;
  emitter->to = to;
  emitter->velocity = {half(direction.x), half(direction.y), half(direction.z)};
  emitter->period = std::max(period, 1);
  emitter->lit = lit;
  add_wake(effects, game, host, *emitter);
  queue_emitter(effects, layer, *emitter);
}

void spawn_nano(EffectWorld& effects, const Game& game, const EffectHost& host, const Box& from, const Box& to,
                u32 layer) {
  auto emitter = open_emitter(effects, EmitterKind::nano, nullptr);
  if (!emitter) return;
  // Only the middle of a box counts.
  const auto base = [](i32 min, i32 max) { return min + static_cast<i32>((i64{max} - min) * 4 / 11); };
  // Keeps the part of a side between 4/11 and 7/11: a side from 0 to 110 starts at 40 and extends
  // 30. The size is taken in 64 bits, as max - min can exceed 32.
  const auto extent = [](i32 min, i32 max) {
    const i64 size = i64{max} - min;
    return static_cast<i32>(size * 7 / 11 - size * 4 / 11);
  };
  const auto place = [&](const Box& box, FixedVec3& start, FixedVec3& size) {
    start = {base(box.min.x, box.max.x), base(box.min.y, box.max.y), base(box.min.z, box.max.z)};
    size = {extent(box.min.x, box.max.x), extent(box.min.y, box.max.y), extent(box.min.z, box.max.z)};
  };
  place(from, emitter->from, emitter->from_extent);
  place(to, emitter->to, emitter->to_extent);
  emitter->end_tick = emitter->next_tick = game.game_tick + 1;
  add_nanos(effects, game, host, *emitter);
  queue_emitter(effects, layer, *emitter);
}

// The defaults describe a single puff of white smoke. A frame_cap of 0 stands for the whole
// sequence.
struct SmokeShape {
  i32 frame_cap = 0, interval = 1, period = 7, duration = 0;
  u8 art = white_art;
};

void spawn_smoke(EffectWorld& effects, const Game& game, const EffectHost& host, const FixedVec3& position,
                 const SmokeShape& shape, u32 layer, EmitterKind kind = EmitterKind::smoke) {
  const Sequence* const sequence = smoke_art(effects, shape.art);
  auto emitter = open_emitter(effects, kind, sequence);
  if (!emitter) return;
  // Index of the last frame, the highest cap allowed. A cap of 3 stays 3 with ten frames but drops
  // to 2 with three.
  const i32 most = frames_of(sequence) - 1;
  emitter->frame_cap = shape.frame_cap == 0 ? most : std::min(shape.frame_cap, most);
  emitter->interval = shape.interval;
  emitter->period = shape.period;
  emitter->art = shape.art;
  emitter->from = position;
  // With a duration of 0 the end lies before the first due tick, so the puff added below is the
  // one that such an emitter is sure to bring.
  emitter->end_tick = game.game_tick + shape.duration;
  emitter->next_tick = game.game_tick + shape.interval;
  add_smoke(effects, host, *emitter);
  queue_emitter(effects, layer, *emitter);
}

}  // namespace

// Does not look at next_tick or end_tick, so the caller decides whether the emitter is due. Kinds
// that set no interval are due again on the next tick.
void spawn_particles(EffectWorld& effects, const Game& game, const EffectHost& host, Emitter& emitter) {
  i32 interval = 1;
  switch (emitter.kind) {
    case EmitterKind::trail:
      add_trail(effects, game, host, emitter);
      interval = 10;
      break;
    case EmitterKind::nano:
      add_nanos(effects, game, host, emitter);
      break;
    case EmitterKind::flame:
      add_flame(effects, emitter);
      break;
    case EmitterKind::wake:
      add_wake(effects, game, host, emitter);
      break;
    case EmitterKind::smoke:
    case EmitterKind::feature_smoke:
      add_smoke(effects, host, emitter);
      interval = emitter.interval;
      break;
  }
  emitter.next_tick = game.game_tick + interval;
}

// --- Spawning ---

void spawn_flame(EffectWorld& effects, const Game& game, const EffectHost&, const FixedVec3& from, const FixedVec3& to,
                 i32 period, i32 duration, u32 layer) {
  // The duration divides the path below, so 0 has to leave here, before an emitter is opened.
  if (duration == 0) return;
  auto emitter = open_emitter(effects, EmitterKind::flame, art(effects, Fx::flame_stream));
  if (!emitter) return;
  emitter->end_tick = game.game_tick + duration;
  emitter->next_tick = game.game_tick + 1;
  emitter->from = from;
  emitter->to = to;
  emitter->velocity = parts(to - from, duration);
  emitter->period = std::max(period, 1);
  add_flame(effects, *emitter);
  queue_emitter(effects, layer, *emitter);
}

void spawn_spark(EffectWorld& effects, const Game& game, const EffectHost& host, const FixedVec3& position, u32 layer) {
  // Gives 0, 1 or 2, so the point moves by -1 to 1 whole units on an axis and the duration is 1 to
  // 3, which spawn_flame accepts. Start and target are the same point, so the flame stands still.
  const auto draw = [&] { return jitter(host) * 3 / 32768; };
  const i32 x = draw() - 1, y = draw() - 1, z = draw() - 1, duration = draw() + 1;
  const FixedVec3 point{position.x + x * whole, position.y + y * whole, position.z + z * whole};
  spawn_flame(effects, game, host, point, point, 1, duration, layer);
}

void spawn_wake_lit(EffectWorld& effects, const Game& game, const EffectHost& host, const FixedVec3& from,
                    const FixedVec3& to, i32 period, u32 layer) {
  spawn_wake(effects, game, host, from, to, period, layer, true);
}

void spawn_wake_unlit(EffectWorld& effects, const Game& game, const EffectHost& host, const FixedVec3& from,
                      const FixedVec3& to, i32 period, u32 layer) {
  spawn_wake(effects, game, host, from, to, period, layer, false);
}

void spawn_nano_outward(EffectWorld& effects, const Game& game, const EffectHost& host, const FixedVec3& from,
                        const Box& to, u32 layer) {
  // A box with equal corners has no extent, so all particles start exactly at the point.
  spawn_nano(effects, game, host, {from, from}, to, layer);
}

void spawn_nano_inward(EffectWorld& effects, const Game& game, const EffectHost& host, const Box& from,
                       const FixedVec3& to, u32 layer) {
  spawn_nano(effects, game, host, from, {to, to}, layer);
}

void spawn_teleport_trail(EffectWorld& effects, const Game& game, const EffectHost& host, const FixedVec3& from,
                          const FixedVec3& to, i32 duration, u32 layer) {
  // One step for five whole units: 52 units give 10 steps. Less than five units gives 0, and no
  // trail is made.
  const auto steps = static_cast<i32>(length(to - from) / whole) / 5;
  if (steps == 0) return;
  auto emitter = open_emitter(effects, EmitterKind::trail, art(effects, Fx::flame_stream));
  if (!emitter) return;
  emitter->end_tick = game.game_tick + duration;
  // The same 10 ticks that spawn_particles puts between later trail particles.
  emitter->next_tick = game.game_tick + 10;
  emitter->from = from;
  emitter->to = to;
  emitter->velocity = parts(to - from, steps);
  emitter->steps = steps;
  add_trail(effects, game, host, *emitter);
  queue_emitter(effects, layer, *emitter);
}

void spawn_smoke_column(EffectWorld& effects, const Game& game, const EffectHost& host, const FixedVec3& position,
                        i32 interval, i32 duration, u32 layer) {
  spawn_smoke(effects, game, host, position, {.interval = interval, .duration = duration}, layer);
}

void spawn_white_smoke(EffectWorld& effects, const Game& game, const EffectHost& host, const FixedVec3& position,
                       u32 layer) {
  spawn_smoke(effects, game, host, position, {}, layer);
}

void spawn_black_smoke(EffectWorld& effects, const Game& game, const EffectHost& host, const FixedVec3& position,
                       u32 layer) {
  spawn_smoke(effects, game, host, position, {.art = black_art}, layer);
}

void spawn_start_smoke(EffectWorld& effects, const Game& game, const EffectHost& host, const FixedVec3& position,
                       u32 layer) {
  // A cap of 3 keeps the puff to the first frames, and its period is 30 instead of the default 7.
  spawn_smoke(effects, game, host, position, {.frame_cap = 3, .period = 30}, layer);
}

void spawn_feature_smoke(EffectWorld& effects, const Game& game, const EffectHost& host, const FixedVec3& position,
                         u32 layer) {
  // Comes due every 5 ticks over 150 ticks. It has a kind of its own, though spawn_particles fills
  // it in the same way as other smoke.
  spawn_smoke(effects, game, host, position, {.interval = 5, .duration = 150}, layer, EmitterKind::feature_smoke);
}

}  // namespace zq::sim::effect_particles
