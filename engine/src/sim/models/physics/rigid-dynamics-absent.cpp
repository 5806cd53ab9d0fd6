// In place of the solver where its package is missing: no world can be made, and whoever asks learns why.
#include <stdexcept>

#include "sim/models/physics/rigid-dynamics.h"

namespace zq::sim::rigid_dynamics {

// Satisfies the interface of World without a solver, by failing at the point of use. Making a
// world from a configuration throws, and so does every operation on a world. Loading from saved
// bytes instead fills the caller's error text and hands back an empty world, so that path does not
// go through `absent`. Default construction, moves and destruction stay usable, because the empty
// world must still be returned, held and dropped.
struct World::Impl {};

namespace {
// Being [[noreturn]] lets the members below end in this call without returning a value, even where
// they promise a reference or a state.
[[noreturn]] void absent() { throw std::runtime_error("This program was built without rigid bodies"); }
}  // namespace

World::World() = default;
World::World(const WorldConfig&) { absent(); }
World::World(World&&) noexcept = default;
World& World::operator=(World&&) noexcept = default;
World::~World() = default;

// The bytes are not read. The returned world comes from the default constructor, which must
// therefore not throw.
World World::from_state(std::span<const u8>, std::string& error) {
  error = "This program was built without rigid bodies";
  return {};
}

// No world ever exists to call these.
u32 World::add_body(const BodyProfile&, const BodyState&, Motion) { absent(); }
u32 World::add_heightfield(const Heightfield&) { absent(); }
bool World::remove_body(u32) { absent(); }
bool World::contains_body(u32) const { absent(); }
std::optional<Motion> World::body_motion(u32) const { absent(); }
std::optional<BodyProfile> World::body_profile(u32) const { absent(); }
BodyState World::body_state(u32) const { absent(); }
const WorldConfig& World::config() const { absent(); }
const std::string& World::last_error() const { absent(); }
u32 World::add_joint(const JointProfile&) { absent(); }
bool World::set_joint_target(u32, const JointTarget&) { absent(); }
bool World::set_joint_motor(u32, u32, MotorMode) { absent(); }
bool World::remove_joint(u32) { absent(); }
JointState World::joint_state(u32) const { absent(); }
bool World::contains_joint(u32) const { absent(); }
std::optional<JointProfile> World::joint_profile(u32) const { absent(); }
bool World::apply_force(u32, const Vector&) { absent(); }
bool World::apply_force_at(u32, const Vector&, const Vector&) { absent(); }
bool World::apply_torque(u32, const Vector&) { absent(); }
bool World::apply_impulse(u32, const Vector&) { absent(); }
bool World::apply_impulse_at(u32, const Vector&, const Vector&) { absent(); }
bool World::reset_body(u32, const BodyState&) { absent(); }
bool World::move_kinematic(u32, const Vector&, const Quaternion&) { absent(); }
bool World::had_contact(u32) const { absent(); }
bool World::had_ground_contact(u32) const { absent(); }
bool World::step_tick() { absent(); }
u64 World::tick() const { absent(); }
std::vector<u8> World::save_state() const { absent(); }
bool World::restore_state(std::span<const u8>) { absent(); }
u64 World::configuration_fingerprint() const { absent(); }
u64 World::base_configuration_fingerprint() const { absent(); }
std::string World::backend_fingerprint() const { absent(); }

}  // namespace zq::sim::rigid_dynamics
