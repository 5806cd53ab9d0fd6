// World: bodies, their shapes and the ground.
#include "sim/models/rigid-dynamics-world.h"

#include "base/unwritten.h"

namespace zq::sim::rigid_dynamics {

// Passes the calls that add, remove and look up bodies to unwritten by name, while the moves, the
// destructor and the constructor without arguments are defaulted. Those defaults stand below the
// include of rigid-dynamics-world.h, where World::Impl is a complete type; a standard owning
// pointer such as unique_ptr could not delete it otherwise.
World::World(const WorldConfig&) { unwritten("World::World"); }
World::World(World&&) noexcept = default;
World& World::operator=(World&&) noexcept = default;
World::~World() = default;
u32 World::add_body(const BodyProfile&, const BodyState&, Motion) { unwritten("World::add_body"); }
u32 World::add_heightfield(const Heightfield&) { unwritten("World::add_heightfield"); }
bool World::remove_body(u32) { unwritten("World::remove_body"); }
bool World::contains_body(u32) const { unwritten("World::contains_body"); }
auto World::body_motion(u32) const -> std::optional<Motion> { unwritten("World::body_motion"); }
auto World::body_profile(u32) const -> std::optional<BodyProfile> { unwritten("World::body_profile"); }
auto World::body_state(u32) const -> BodyState { unwritten("World::body_state"); }
auto World::config() const -> const WorldConfig& { unwritten("World::config"); }
const std::string& World::last_error() const { unwritten("World::last_error"); }
World::World() = default;

}  // namespace zq::sim::rigid_dynamics
