// Private: what stands behind a world of bodies. The solver runs in a memory of its own; whatever a method here
// calls `address` is a place in it.
#pragma once

#include <algorithm>
#include <set>

#include "jolt-host.h"
#include "sim/models/physics/rigid-dynamics-rotations.h"

namespace zq::sim::rigid_dynamics {

inline constexpr i64 farthest = 2147483648, fastest = 65536000000000;  // 16.16
inline constexpr f32 tick_seconds = 0.033333335f;

inline bool within(i64 value, i64 low, i64 high) { return value >= low && value <= high; }
inline bool within(const Vector& vector, i64 bound) {
  return std::all_of(vector.begin(), vector.end(), [bound](i64 part) { return within(part, -bound, bound); });
}
bool valid_state(const BodyState& state);

// Words of eight bytes, the lowest byte first.
class WordWriter {
 public:
  void word(u64 value) {
    for (u32 i = 0; i < 8; ++i) bytes.push_back(static_cast<u8>(value >> (8 * i)));
  }
  void scalar(i64 value) { word(static_cast<u64>(value)); }
  template <std::size_t size>
  void scalars(const std::array<i64, size>& values) {
    for (const i64 value : values) scalar(value);
  }

  std::vector<u8> bytes;
};

struct World::Impl final : Z_a_instance_t {
  struct BodyEntry {
    u32 id = 0;  // of the solver
    BodyProfile profile;
    Motion motion = Motion::fixed;
    bool live = false;
  };
  struct JointEntry {
    u32 constraint = 0;  // address
    JointProfile profile;
    bool live = false;
  };
  // Body 1, body 2, sub-shape 1, sub-shape 2.
  using ContactPair = std::array<u32, 4>;

  explicit Impl(const WorldConfig& config);

  // Calls a function of the module.
  template <typename Result, typename... Parameters, typename... Arguments>
  Result run(Result (*function)(Z_jolt_instance_t*, Parameters...), Arguments... arguments) {
    return function(&jolt, static_cast<Parameters>(arguments)...);
  }

  // --- Numbers on their way in and out. Each place is good until it is written again ---
  u32 vector(u32 place, const FloatVector& value);
  u32 vector(u32 place, const Vector& value) { return vector(place, to_float(value)); }
  u32 rotation(const Quaternion& value);
  u32 body_id(u32 id);
  FloatVector vector_at(u32 address) { return get<FloatVector>(address); }
  Vector fixed_at(u32 address);

  // --- Bodies ---
  const BodyEntry* live_body(u32 body) const;
  const JointEntry* live_joint(u32 joint) const;
  u32 install(u32 shape, const BodyProfile& profile, const BodyState& state, Motion motion);
  u32 body_address(u32 body);  // all ones: the fixed world
  void wake(const JointProfile& joint);
  BodyState state_of(u32 body);
  std::array<f32, 12> impulses_of(const JointEntry& joint);

  // --- What the module calls ---
  u32 call(u32 code, const u32* arguments) override;
  void store_contact(u32 body_a, u32 body_b, u32 manifold);
  void erase_contacts(u32 id);
  u32 update_errors();

  // --- History ---
  void record(const WordWriter& entry, bool ground = false);
  std::vector<u8> save_backend();
  bool load_backend(std::span<const u8> bytes);
  bool sound_state();

  bool refuse(std::string text) {
    last_error = std::move(text);
    return false;
  }

  WorldConfig config;
  std::string last_error;
  std::vector<BodyEntry> bodies;
  std::vector<JointEntry> joints;
  std::set<ContactPair> contacts, ground_contacts;
  std::set<u32> ground_bodies;
  u64 tick = 0;
  u64 fingerprint = 0, base_fingerprint = 0;
  std::vector<u8> history;

  // Addresses of what lives as long as the world.
  u32 interface = 0, system = 0, body_interface = 0, locks = 0;
  u32 recorder = 0, group_filter = 0;
  std::array<u32, 4> vectors{};
  u32 scratch_rotation = 0, scratch_id = 0, scratch_inertia = 0;

  std::vector<u8> written;
  std::span<const u8> unread;
  bool read_failed = false;
};

u64 fold_bytes(u64 hash, std::span<const u8> bytes);
inline constexpr u64 hash_basis = 0xcbf29ce484222325;
std::vector<u8> configuration_block(const WorldConfig& config);

}  // namespace zq::sim::rigid_dynamics
