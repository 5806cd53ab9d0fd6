// Unit effects: what a unit's script shows of it: flames, wakes, smoke, and pieces that fly off.
#pragma once

#include "base/numbers.h"
#include "sim/match-runtime/legacy-records.h"

namespace zq::sim::unit_spawn {
struct Slot;
}

namespace zq::sim::unit_effects {

using unit_spawn::Slot;

enum class EventKind : u8 { flame, lit_wake, white_smoke, black_smoke, unlit_wake, debris, explosion_sprites };

struct Event {
  EventKind kind = EventKind::flame;
  UnitRef unit{};
  u32 piece = 0;
  i32 type = 0;   // effect asked for, or number of the explosion
  i32 value = 0;  // duration of a flame, period of a wake, flags of debris and explosions
  u8 debris_flags = 0;
  FixedVec3 a;  // of debris: its three spins
  FixedVec3 b;
  FixedVec3 velocity;  // of debris
  i32 lifetime = 0;    // of debris, ticks
};

// Points along a piece are relative to the unit, their z pointing the other way.
struct Host {
  virtual ~Host() = default;
  virtual bool visible(Slot& slot) = 0;
  virtual void refresh_transform(Slot& slot) = 0;
  virtual FixedVec3 piece_start(Slot& slot, u32 piece) = 0;
  virtual FixedVec3 piece_end(Slot& slot, u32 piece) = 0;
  virtual FixedVec3 piece_origin(Slot& slot, u32 piece) = 0;
  virtual FixedVec3 piece_world(Slot& slot, u32 piece) = 0;
  virtual i32 sea_level_fixed() = 0;
  virtual u32 random_bounded(u32 bound) = 0;  // the match's own source
  virtual void set_piece_visible(Slot& slot, u32 piece, bool visible) = 0;
};

struct Sink {
  virtual ~Sink() = default;
  virtual void effect(const Event& event) = 0;
};

// Kept by the match for as long as its effects are shown.
struct OfflineLifecycle {
  virtual ~OfflineLifecycle() = default;
};

class Runtime {
 public:
  Runtime(Host& host, Sink& sink) : host_(host), sink_(sink) {}

  void emit_sfx(Slot& slot, u32 piece, i32 type);
  void explode_piece(Slot& slot, u32 piece, i32 flags);

 private:
  Host& host_;
  Sink& sink_;
};

}  // namespace zq::sim::unit_effects
