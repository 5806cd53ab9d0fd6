// Effect particles: emitters, their layers and pools, and what a tick does to them.
#include "sim/rules/effects/particles.h"

#include <algorithm>
#include <iterator>
#include <new>

#include "base/enum-rows.h"
#include "formats/pictures/gaf.h"
#include "sim/rules/effects/emitters.h"

namespace zq::sim::effect_particles {

namespace {

// Moves every particle of the emitter on, and frees those for which `step` answers false.
template <typename Pool, typename Step>
void advance_particles(Pool& pool, Emitter& emitter, Step step) {
  // Trails one behind `i`, because the list has links in one direction only. In 3, 8, 5, freeing 8
  // writes 5 into the link of 3.
  u16 before = no_particle;
  for (u16 i = emitter.first; i != no_particle;) {
    // Read before the step, since a freed slot goes back to the pool and its link is no longer the
    // emitter's.
    const u16 next = pool.next[i];
    if (step(pool.items[i])) {
      before = i;
    } else {
      (before == no_particle ? emitter.first : pool.next[before]) = next;
      // Freeing the tail moves `last` back. If it was also the only particle, `before` is still
      // no_particle and both ends read as empty.
      if (emitter.last == i) emitter.last = before;
      --emitter.count;
      give_back(pool, i);
    }
    i = next;
  }
}

// Returns the whole chain but leaves the emitter's own ends and count stale; release_emitter
// resets them.
template <typename Pool>
void free_particles(Pool& pool, const Emitter& emitter) {
  for (u16 i = emitter.first; i != no_particle;) {
    const u16 next = pool.next[i];
    give_back(pool, i);
    i = next;
  }
}

// Art with a single frame stands still.
i32 next_frame(i32 frame, i32 count) { return count > 0 ? (frame + 1) % count : 0; }

// The first four kinds end as soon as they are empty, so they must be queued with particles
// already in them. Smoke may run empty between spawns until its end tick has passed. Feature smoke
// never ends by itself and goes only when queue_emitter pushes it out.
bool ended(const Emitter& emitter, i32 now) {
  switch (emitter.kind) {
    case EmitterKind::trail:
    case EmitterKind::nano:
    case EmitterKind::flame:
    case EmitterKind::wake:
      return emitter.count == 0;
    case EmitterKind::smoke:
      return emitter.count == 0 && emitter.end_tick < now;
    case EmitterKind::feature_smoke:
      return false;
  }
  return true;
}

// Moves the particles of one emitter in the pool that its kind selects. Where there is an expiry
// tick it is inclusive: a particle with expiry 100 survives tick 100 and is freed on tick 101.
void advance(EffectWorld& effects, const Game& game, const EffectHost& host, Emitter& emitter) {
  const i32 now = game.game_tick;
  switch (emitter.kind) {
    case EmitterKind::trail:
      return advance_particles(effects.trails, emitter, [&](TrailParticle& particle) {
        step_trail_particle(particle);
        return particle.expiry_tick >= now;
      });
    case EmitterKind::nano:
      return advance_particles(effects.nanos, emitter, [&](NanoParticle& particle) {
        particle.position += particle.velocity;
        const i32 phase = particle.colour & 15;
        // Cycles the low four bits from 1 to 7 and keeps the rest, so 0x53 becomes 0x54 and 0x57
        // becomes 0x51.
        particle.colour = (particle.colour & ~15) | (phase >= 7 ? 1 : phase + 1);
        return particle.expiry_tick >= now;
      });
    case EmitterKind::flame:
      return advance_particles(effects.flames, emitter, [&](FlameParticle& particle) {
        particle.position += particle.velocity;
        // The period must be at least 1, since the remainder by zero is undefined. With 3, the
        // frame changes on every third tick.
        particle.counter = (particle.counter + 1) % particle.period;
        if (particle.counter == 0) particle.frame = next_frame(particle.frame, particle.frame_count);
        return particle.expiry_tick >= now;
      });
    case EmitterKind::wake:
      return advance_particles(effects.wakes, emitter, [&](WakeParticle& particle) {
        step_wake_particle(particle);
        // A wake dies where the ground reaches sea level, so it doesn't run up the shore. Without
        // the hook the ground counts as 0, and then wakes last only where the sea level is above
        // 0.
        const i32 ground = host.grid_height ? host.grid_height(host.user, particle.position) : 0;
        return particle.expiry_tick >= now && ground < static_cast<u8>(game.sea_level);
      });
    default: {
      // Smoke stores no velocity. Wind and gravity are read anew each tick, so a change of wind
      // bends smoke already in the air. Feature smoke gets four times the lift.
      const i32 lift = (emitter.kind == EmitterKind::smoke ? 4 : 16) * game.gravity;
      return advance_particles(effects.smokes, emitter, [&](SmokeParticle& particle) {
        particle.position += {8 * game.wind_x, lift, 8 * game.wind_z};
        if (--particle.timer <= 0) {
          ++particle.frame;
          // Varies the time between frames so that puffs fall out of step. With period 10 and a
          // jitter of 16384 the timer becomes 5 + 2 = 7. Smoke ends by frames shown, not by a
          // tick.
          const i32 half = particle.period / 2;
          particle.timer = half + half * jitter(host) / 32768;
        }
        return particle.frame < particle.frames_to_live;
      });
    }
  }
}

// The end tick itself may still spawn. Feature smoke ignores it and goes on for as long as it
// stays queued.
bool due(const Emitter& emitter, i32 now) {
  return emitter.next_tick <= now &&
         (emitter.kind == EmitterKind::feature_smoke || emitter.next_tick <= emitter.end_tick);
}

}  // namespace

// A failed allocation leaves a null array and a count of 0, so callers compare the count instead
// of catching an exception. `items` must be initialised first, because the count depends on it.
EmitterBlock::EmitterBlock(u32 size) : items(new (std::nothrow) Emitter[size]), count(items ? size : 0) {}
EmitterBlock::EmitterBlock(const EmitterBlock& other) : EmitterBlock(other.count) {
  // Uses this block's own count, which is 0 if its allocation failed, so nothing is written
  // through null.
  std::copy_n(other.items.get(), count, items.get());
}
// Copies first and then swaps; the old array is freed along with the temporary. If memory runs
// out, the block ends up empty.
EmitterBlock& EmitterBlock::operator=(const EmitterBlock& other) {
  if (this != &other) {
    EmitterBlock copy(other);
    items.swap(copy.items);
    count = copy.count;
  }
  return *this;
}

std::string_view fx_name(Fx fx) {
  constexpr base::EnumRow<Fx, std::string_view> names[] = {
      {Fx::smoke_1, "smoke 1"},        {Fx::smoke_2, "smoke 2"},
      {Fx::fire_1, "fire1"},           {Fx::alf_boom_1, "alfboom1"},
      {Fx::rad_logo, "radlogo"},       {Fx::rad_logo_high, "radlogohigh"},
      {Fx::nuc_logo, "nuclogo"},       {Fx::h2o_boom_2, "h2oboom2"},
      {Fx::lava_splash, "lavasplash"}, {Fx::flame_stream, "flamestream"},
      {Fx::explosion, "explosion"},    {Fx::explode_2, "explode2"},
      {Fx::explode_3, "explode3"},     {Fx::explode_4, "explode4"},
      {Fx::explode_5, "explode5"},     {Fx::nuke_1, "nuke1"},
      {Fx::shadow, "shadow"}};
  // Ties the table to the enum, so a row left out or put in the wrong place stops the build.
  static_assert(std::size(names) == fx_count && base::rows_in_order(names));
  return base::said_of(names, fx);
}

// Resets the rings without returning particles to the pools or lowering `live_emitters`, so it
// belongs where no emitters are live. The block is reallocated only when its size changes.
bool size_effect_world(EffectWorld& effects, const data::limits::Effects& limits) {
  std::fill(std::begin(effects.layers), std::end(effects.layers), LayerRing{});
  effects.limits = limits;
  // One slot more than the smaller limit. Limits of 400 and 400 give 401 per layer, or 4010
  // emitters over ten layers.
  effects.layer_capacity = std::min(limits.queue, limits.reserve) + 1;
  const u64 wanted = u64{effects.layer_capacity} * layer_count;
  if (effects.layer_capacity != 0 && effects.emitters.count != wanted) {
    effects.emitters = wanted <= 0xFFFFFFFFu ? EmitterBlock(static_cast<u32>(wanted)) : EmitterBlock();
  }
  // A capacity of 0 is the sign that the layers can't be used; queue_emitter and draw_layer both
  // test for it.
  if (effects.layer_capacity == 0 || effects.emitters.count != wanted) effects.layer_capacity = 0;
  return effects.layer_capacity != 0;
}

// Counts `i` from the oldest emitter and wraps within the layer's own slice. With capacity 401,
// layer 2, start 400 and i 3, the slot is 802 + 403 % 401 = 804. The capacity must not be 0.
Emitter& layer_emitter(EffectWorld& effects, u32 layer, u32 i) {
  const u32 capacity = effects.layer_capacity;
  return effects.emitters.items[layer * capacity + (effects.layers[layer].start + i) % capacity];
}

// Gives back the particles but leaves the slot in its ring, which the caller must adjust. Call it
// once for each emitter, as every call lowers `live_emitters`.
void release_emitter(EffectWorld& effects, Emitter& emitter) {
  switch (emitter.kind) {
    case EmitterKind::trail:
      free_particles(effects.trails, emitter);
      break;
    case EmitterKind::nano:
      free_particles(effects.nanos, emitter);
      break;
    case EmitterKind::flame:
      free_particles(effects.flames, emitter);
      break;
    case EmitterKind::wake:
      free_particles(effects.wakes, emitter);
      break;
    default:
      free_particles(effects.smokes, emitter);
  }
  emitter.first = emitter.last = no_particle;
  emitter.count = 0;
  --effects.live_emitters;
}

// Takes over the particles of the emitter passed in. The copy in the ring shares their indices, so
// the caller must not release its own.
void queue_emitter(EffectWorld& effects, u32 layer, const Emitter& emitter) {
  if (effects.layer_capacity == 0) {
    // Released through a copy, because the argument is const and releasing writes to it. Without
    // this the particles would stay claimed with no emitter to free them.
    Emitter dropped = emitter;
    return release_emitter(effects, dropped);
  }
  LayerRing& ring = effects.layers[layer];
  if (ring.count == effects.layer_capacity || ring.count > effects.limits.queue) {
    // A full layer gives up its oldest emitter, particles included, to make room for the new one.
    // Moving `start` on then turns the second oldest into number 0.
    release_emitter(effects, layer_emitter(effects, layer, 0));
    ring.start = (ring.start + 1) % effects.layer_capacity;
    --ring.count;
  }
  layer_emitter(effects, layer, ring.count++) = emitter;
}

void step_trail_particle(TrailParticle& particle) {
  particle.position += particle.velocity;
  particle.frame = next_frame(particle.frame, particle.frame_count);
}

// The colour moves once per period and wraps at both ends, as its step may be negative. In a range
// of 80 to 95, a step of 1 takes 95 to 80, and a step of -1 takes 80 to 95.
void step_wake_particle(WakeParticle& particle) {
  particle.position += particle.velocity;
  particle.counter = (particle.counter + 1) % particle.period;
  if (particle.counter != 0) return;
  particle.colour += particle.colour_step;
  if (particle.colour > particle.high_colour) {
    particle.colour = particle.low_colour;
  } else if (particle.colour < particle.low_colour) {
    particle.colour = particle.high_colour;
  }
}

// Packs each ring in place, keeping the order from oldest to newest. The end test comes before the
// move, so an emitter that loses its last particle now is released on the next tick at the
// earliest, and may still spawn in between.
void tick_particles(EffectWorld& effects, const Game& game, const EffectHost& host) {
  for (u32 layer = 0; layer < layer_count; ++layer) {
    LayerRing& ring = effects.layers[layer];
    u32 kept = 0;
    for (u32 i = 0; i < ring.count; ++i) {
      Emitter& emitter = layer_emitter(effects, layer, i);
      if (ended(emitter, game.game_tick)) {
        release_emitter(effects, emitter);
        continue;
      }
      advance(effects, game, host, emitter);
      if (due(emitter, game.game_tick)) spawn_particles(effects, game, host, emitter);
      // `kept` never passes `i`, so the copy can't overwrite an emitter that has yet to be
      // visited.
      if (kept != i) layer_emitter(effects, layer, kept) = emitter;
      ++kept;
    }
    ring.count = kept;
  }
}

// --- Drawing ---

void draw_layer(EffectWorld& effects, u32 layer, void* context, DrawCallback callback) {
  if (layer >= layer_count || !callback || effects.layer_capacity == 0) return;
  const auto each = [](const auto& pool, const Emitter& emitter, auto show) {
    for (u16 i = emitter.first; i != no_particle; i = pool.next[i]) show(pool.items[i]);
  };
  const auto sprite = [&](const auto& particle, const FixedVec3& velocity, DrawRole role, bool over_units) {
    ParticleDraw draw;
    draw.position = particle.position;
    draw.sequence = particle.sequence;
    draw.frame = particle.frame;
    draw.velocity = velocity;
    draw.role = role;
    draw.over_units = over_units;
    callback(context, draw);
  };
  const auto dot = [&](const auto& particle, DrawRole role) {
    ParticleDraw draw;
    draw.kind = ParticleDraw::dot;
    draw.position = particle.position;
    draw.colour = static_cast<u8>(particle.colour);
    draw.velocity = particle.velocity;
    draw.role = role;
    callback(context, draw);
  };
  // Goes from the oldest emitter to the newest, so within a layer the callback gets newer effects
  // later.
  for (u32 i = 0; i < effects.layers[layer].count; ++i) {
    const Emitter& emitter = layer_emitter(effects, layer, i);
    switch (emitter.kind) {
      case EmitterKind::trail:
        each(effects.trails, emitter, [&](const auto& p) { sprite(p, p.velocity, DrawRole::trail, true); });
        break;
      case EmitterKind::nano:
        each(effects.nanos, emitter, [&](const auto& p) { dot(p, DrawRole::trail); });
        break;
      case EmitterKind::flame:
        each(effects.flames, emitter, [&](const auto& p) { sprite(p, p.velocity, DrawRole::flame, true); });
        break;
      case EmitterKind::wake:
        each(effects.wakes, emitter, [&](const auto& p) { dot(p, DrawRole::wake); });
        break;
      case EmitterKind::smoke:
      case EmitterKind::feature_smoke:
        // Smoke passes a zero velocity because its drift comes from the wind and is not stored in
        // the particle.
        each(effects.smokes, emitter,
             [&](const auto& p) { sprite(p, {}, DrawRole::smoke, emitter.kind == EmitterKind::smoke); });
        break;
    }
  }
}

}  // namespace zq::sim::effect_particles
