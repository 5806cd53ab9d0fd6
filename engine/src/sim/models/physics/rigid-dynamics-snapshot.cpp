// Snapshots: a world of bodies to bytes and back.
#include <stdexcept>
#include <string_view>

#include "sim/models/physics/rigid-dynamics-world.h"

namespace zq::sim::rigid_dynamics {

namespace {

// Names the solver and whatever its bits depend on: worlds of another descriptor are strangers.
constexpr std::string_view descriptor = "jolt:npm-1.1.2;adapter=3;wasm=1;float32;fma=0;jobs=1";

constexpr std::array<u8, 8> tag{'Z', 'Q', 'R', 'I', 'G', 'I', 'D', 3};
// Layout in order: tag, eight header words, configuration, creation history, contacts, solver
// state, checksum. The 72 bytes are the tag plus eight words, the 80 are the ten words of
// configuration_block, and a contact is the four values of its pair plus a ground flag. Changing
// what is written means changing these sizes too.
constexpr std::size_t word_size = 8, configuration_size = 80, contact_size = 5 * word_size;
constexpr std::size_t header_size = 72, history_place = header_size + configuration_size;
constexpr std::size_t smallest = history_place + word_size, largest = 268435456;
constexpr u8 all_parts = 15;

constexpr const char* bad_envelope = "Invalid rigid-body snapshot envelope";
constexpr const char* bad_checksum = "Rigid-body snapshot checksum mismatch";
constexpr const char* bad_length = "Invalid rigid-body snapshot length";

// Stored in the header by save_state and compared on reading, so any edit to the descriptor makes
// earlier snapshots unreadable.
u64 backend_hash() {
  return fold_bytes(hash_basis, {reinterpret_cast<const u8*>(descriptor.data()), descriptor.size()});
}

// Reads a span front to back as 64-bit words. Failure sticks: after a short read the rest is
// dropped and later words come back as 0, so a caller can read a run of fields and ask failed()
// once at the end. Values read before that check must not be relied on.
class WordReader {
 public:
  explicit WordReader(std::span<const u8> bytes) : rest_(bytes) {}

  u64 word() {
    if (rest_.size() < word_size) {
      failed_ = true;
      rest_ = {};
      return 0;
    }
    u64 value = 0;
    // Lowest byte first whatever the machine, so bytes 1, 2 and six zeros read as 513.
    for (std::size_t i = 0; i < word_size; ++i) value |= u64{rest_[i]} << (8 * i);
    rest_ = rest_.subspan(word_size);
    return value;
  }
  i64 scalar() { return static_cast<i64>(word()); }
  u32 word32() { return static_cast<u32>(up_to(0xFFFFFFFF)); }
  bool boolean() { return up_to(1) != 0; }
  template <std::size_t size>
  void scalars(std::array<i64, size>& values) {
    for (i64& value : values) value = scalar();
  }

  std::span<const u8> take(std::size_t size) {
    // Asking for too much marks failure and hands back what is left, so the length of the result
    // has to be checked or failed() asked.
    failed_ = failed_ || size > rest_.size();
    const auto taken = rest_.first(std::min(size, rest_.size()));
    rest_ = rest_.subspan(taken.size());
    return taken;
  }

  std::size_t left() const { return rest_.size(); }
  bool failed() const { return failed_; }

 private:
  u64 up_to(u64 most) {
    const u64 value = word();
    // An oversized value is still returned, and word32 then cuts it to 32 bits; the failure flag
    // is the sole sign that it was wrong.
    failed_ = failed_ || value > most;
    return value;
  }

  std::span<const u8> rest_;
  bool failed_ = false;
};

const char* envelope_fault(std::span<const u8> state) {
  // The size test comes first because the tag comparison, and the cuts made here and by the
  // callers, need at least the smallest size. Null means the envelope holds.
  if (state.size() < smallest || state.size() > largest || !std::equal(tag.begin(), tag.end(), state.begin())) {
    return bad_envelope;
  }
  const auto body = state.first(state.size() - word_size);
  return WordReader(state.last(word_size)).word() == fold_bytes(hash_basis, body) ? nullptr : bad_checksum;
}

struct Header {
  u64 configuration, backend, tick, bodies, joints, contacts, state_size, history_size;

  // Reads the words in the order save_state writes them. It does not test for short input, so
  // envelope_fault has to have passed before; the smallest size covers the whole header.
  explicit Header(std::span<const u8> state) {
    WordReader in(state.subspan(tag.size()));
    for (u64* field : {&configuration, &backend, &tick, &bodies, &joints, &contacts, &state_size, &history_size}) {
      *field = in.word();
    }
  }
};

// --- Building a world again from its history ---

using Fault = std::runtime_error;

// Used on the way to a new world, where from_state catches the exception and hands its text to the
// caller.
void require(bool condition, const char* text) {
  if (!condition) throw Fault(text);
}

void replay_body(World& world, WordReader& in) {
  BodyProfile p;
  BodyState state;
  const u64 motion = in.word();
  const i64 scale = in.scalar();
  // Checked before the casts, since narrowing first could turn a bad 64-bit value into one that
  // looks valid.
  require(motion <= 2 && within(scale, 1, 0x7FFFFFFF), "Invalid rigid-body snapshot body profile");
  p.scale = static_cast<WorldScale>(scale);
  p.mass = in.scalar();
  in.scalars(p.inertia);
  const u64 shape = in.word();
  require(shape <= 2, "Invalid rigid-body snapshot shape");
  p.shape = static_cast<u8>(shape);
  in.scalars(p.size);
  in.scalars(p.offset);
  for (i64* field : {&p.friction, &p.restitution, &p.linear_damping, &p.angular_damping, &p.max_linear_speed,
                     &p.max_angular_speed}) {
    *field = in.scalar();
  }
  p.allow_sleeping = in.boolean();
  p.collides = in.boolean();
  p.group = in.word32();
  in.scalars(state.position);
  in.scalars(state.rotation);
  // Failure is tested first, so a record that ran out of bytes partway is not added with zeros for
  // its missing fields.
  require(!in.failed() && world.add_body(p, state, static_cast<Motion>(motion)) != no_handle,
          "Invalid rigid-body snapshot body creation");
}

void replay_joint(World& world, WordReader& in) {
  JointProfile p;
  const u64 kind = in.word();
  require(kind <= 2, "Invalid rigid-body snapshot joint kind");
  p.kind = static_cast<u8>(kind);
  p.body_a = in.word32();
  p.body_b = in.word32();
  for (Vector* v : {&p.point_a, &p.point_b, &p.axis_x_a, &p.axis_y_a, &p.axis_x_b, &p.axis_y_b}) in.scalars(*v);
  for (JointAxis& axis : p.axes) {
    const u64 mode = in.word();
    // The enumerations are checked one by one as they are read, while plain numbers wait for the
    // single failure test at the end of the record.
    require(mode <= 2, "Invalid rigid-body snapshot joint motion");
    axis.mode = static_cast<u8>(mode);
    for (i64* field : {&axis.lower, &axis.upper, &axis.motor_stiffness, &axis.motor_damping, &axis.motor_limit}) {
      *field = in.scalar();
    }
    const u64 motor = in.word();
    require(motor <= 3, "Invalid rigid-body snapshot motor mode");
    axis.motor_mode = static_cast<MotorMode>(motor);
    axis.limit_stiffness = in.scalar();
    axis.limit_damping = in.scalar();
  }
  require(!in.failed() && world.add_joint(p) != no_handle, "Invalid rigid-body snapshot joint creation");
}

void replay_ground(World& world, WordReader& in) {
  Heightfield field;
  field.size = in.word32();
  in.scalars(field.origin);
  field.spacing = in.scalar();
  field.friction = in.scalar();
  // Widened before multiplying, so the square of any 32-bit size fits.
  const u64 samples = u64{field.size} * field.size;
  // Compared with the words that are left before resizing, so a damaged size cannot ask for a huge
  // allocation. A size of 3 needs 9 heights, or 72 bytes. Dividing the bytes avoids the overflow
  // that multiplying the samples could bring.
  require(!in.failed() && samples <= in.left() / word_size, "Invalid rigid-body snapshot heightfield length");
  field.heights.resize(samples);
  for (i64& height : field.heights) height = in.scalar();
  require(world.add_heightfield(field) != no_handle, "Invalid rigid-body snapshot heightfield");
}

// Performs the recorded calls again in their first order, retirements included. The order and the
// retired entries matter because restore_state afterwards compares the history and the numbers of
// bodies and joints with the snapshot's.
void replay(World& world, std::span<const u8> history) {
  for (WordReader in(history); in.left() > 0;) {
    const u64 kind = in.word();
    // A kind cut short becomes 0, which no case takes, so it ends in the default like an unknown
    // record.
    switch (in.failed() ? 0 : kind) {
      case 1:
        replay_body(world, in);
        break;
      case 2:
        replay_joint(world, in);
        break;
      case 3:
        replay_ground(world, in);
        break;
      case 4: {
        const u32 joint = in.word32();
        require(!in.failed() && world.remove_joint(joint), "Invalid rigid-body snapshot joint retirement");
        break;
      }
      case 5: {
        const u32 body = in.word32();
        require(!in.failed() && world.remove_body(body), "Invalid rigid-body snapshot body retirement");
        break;
      }
      default:
        throw Fault("Unknown rigid-body snapshot history record");
    }
  }
}

// Field order must match configuration_block. An empty reader fails on the scale, which reads as
// 0; input ending later shows up in failed(), which the caller has to ask.
WorldConfig read_configuration(WordReader& in) {
  WorldConfig config;
  const i64 scale = in.scalar();
  require(within(scale, 1, 0x7FFFFFFF), "Invalid rigid-body snapshot scale");
  config.scale = static_cast<WorldScale>(scale);
  in.scalars(config.gravity);
  for (u32* field : {&config.max_bodies, &config.max_body_pairs, &config.max_contact_constraints,
                     &config.collision_steps, &config.velocity_steps, &config.position_steps}) {
    *field = in.word32();
  }
  return config;
}

}  // namespace

// --- Numbers that tell worlds apart ---

u64 fold_bytes(u64 hash, std::span<const u8> bytes) {
  // The xor-then-multiply step of FNV-1a, wrapping at 64 bits. Since the running hash is passed
  // in, folding pieces one after another gives the same number as folding them joined.
  constexpr u64 prime = 0x100000001b3;
  for (const u8 byte : bytes) hash = (hash ^ byte) * prime;
  return hash;
}

// Always ten words, 80 bytes. restore_state compares these bytes with the snapshot's, so order and
// width are part of the format.
std::vector<u8> configuration_block(const WorldConfig& config) {
  WordWriter out;
  out.scalar(config.scale);
  out.scalars(config.gravity);
  for (const u32 value : {config.max_bodies, config.max_body_pairs, config.max_contact_constraints,
                          config.collision_steps, config.velocity_steps, config.position_steps}) {
    out.word(value);
  }
  return std::move(out.bytes);
}

void World::Impl::record(const WordWriter& entry, bool ground) {
  // History and fingerprint must move together: snapshots carry both, and restore_state refuses if
  // either differs. Because entries are folded in sequence, the same things created in another
  // order give another fingerprint.
  history.insert(history.end(), entry.bytes.begin(), entry.bytes.end());
  fingerprint = fold_bytes(fingerprint, entry.bytes);
  if (ground) base_fingerprint = fold_bytes(base_fingerprint, entry.bytes);
}

u64 World::configuration_fingerprint() const { return impl_->fingerprint; }
u64 World::base_configuration_fingerprint() const { return impl_->base_fingerprint; }
std::string World::backend_fingerprint() const { return std::string(descriptor); }

// --- The solver's own state ---

std::vector<u8> World::Impl::save_backend() {
  // The recorder collects the solver's bytes in this member during the run. Clearing it first
  // matters because the move below leaves its contents unspecified.
  written.clear();
  run(J_PhysicsSystem_SaveState_1, system, recorder);
  return std::move(written);
}

bool World::Impl::load_backend(std::span<const u8> bytes) {
  // The span is kept, not copied, so the caller's bytes must outlive the run.
  unread = bytes;
  read_failed = false;
  const bool restored = run(J_PhysicsSystem_RestoreState_1, system, recorder) & 1;
  // Leftover bytes count as failure, as does reading past the end: the solver has to consume
  // exactly what it was given. By then its state has already been changed, so the caller must put
  // it back.
  return restored && !read_failed && unread.empty();
}

// A snapshot can load without complaint and still hold NaN, infinity or a skewed rotation, which
// later steps would spread. This goes through the live bodies and joints after loading and says
// whether their numbers can be used.
bool World::Impl::sound_state() {
  const auto finite = [this](u32 address) {
    const FloatVector v = vector_at(address);
    return std::isfinite(v.x) && std::isfinite(v.y) && std::isfinite(v.z);
  };
  const auto unit = [this](u32 address) {
    const auto turn = get<FloatRotation>(address);
    return std::fabs(dot(turn, turn) - 1) <= 0.001f;  // false for what is no number
  };
  if (!finite(run(J_PhysicsSystem_GetGravity_0, system))) return false;
  for (u32 i = 0; i < bodies.size(); ++i) {
    if (!bodies[i].live) continue;
    const u32 body = body_address(i);
    if (!finite(run(J_Body_GetPosition_0, body)) || !unit(run(J_Body_GetRotation_0, body))) return false;
    // Fixed bodies are not asked for velocities, and accumulated forces are read from dynamic ones
    // alone.
    if (bodies[i].motion != Motion::fixed &&
        (!finite(run(J_Body_GetLinearVelocity_0, body)) || !finite(run(J_Body_GetAngularVelocity_0, body)))) {
      return false;
    }
    if (bodies[i].motion == Motion::dynamic &&
        (!finite(run(J_Body_GetAccumulatedForce_0, body)) || !finite(run(J_Body_GetAccumulatedTorque_0, body)))) {
      return false;
    }
  }
  return std::all_of(joints.begin(), joints.end(), [&](const JointEntry& joint) {
    // Retired joints pass at once, before their constraint address is used.
    if (!joint.live) return true;
    const u32 c = joint.constraint;
    const auto impulses = impulses_of(joint);
    if (!std::all_of(impulses.begin(), impulses.end(), [](f32 value) { return std::isfinite(value); })) return false;
    if (joint.profile.kind == six_axes) {
      return finite(run(J_SixDOFConstraint_GetTargetPositionCS_0, c)) &&
             unit(run(J_SixDOFConstraint_GetTargetOrientationCS_0, c)) &&
             finite(run(J_SixDOFConstraint_GetTargetVelocityCS_0, c)) &&
             finite(run(J_SixDOFConstraint_GetTargetAngularVelocityCS_0, c));
    }
    if (joint.profile.kind == hinge) {
      return std::isfinite(run(J_HingeConstraint_GetTargetAngle_0, c)) &&
             std::isfinite(run(J_HingeConstraint_GetTargetAngularVelocity_0, c));
    }
    // Kinds other than the two above are taken for swing-twist constraints, so a new joint kind
    // needs its own branch before this line.
    return unit(run(J_SwingTwistConstraint_GetTargetOrientationCS_0, c)) &&
           finite(run(J_SwingTwistConstraint_GetTargetAngularVelocityCS_0, c));
  });
}

// --- World ---

std::vector<u8> World::save_state() const {
  Impl& world = *impl_;
  // The solver state is taken before anything is written because the header carries its length.
  const std::vector<u8> state = world.save_backend(), configuration = configuration_block(world.config);
  WordWriter out;
  out.bytes.reserve(smallest + world.history.size() + world.contacts.size() * contact_size + state.size());
  const auto append = [&out](const auto& bytes) { out.bytes.insert(out.bytes.end(), bytes.begin(), bytes.end()); };
  append(tag);
  // Header reads these eight words back by position; keep both lists in the same order.
  for (const u64 value :
       std::initializer_list<u64>{world.fingerprint, backend_hash(), world.tick, world.bodies.size(),
                                  world.joints.size(), world.contacts.size(), state.size(), world.history.size()}) {
    out.word(value);
  }
  append(configuration);
  append(world.history);
  for (const Impl::ContactPair& pair : world.contacts) {
    for (const u32 value : pair) out.word(value);
    out.word(world.ground_contacts.contains(pair));
  }
  append(state);
  // The hash is worked out before word() appends it, so the checksum covers everything but itself.
  out.word(fold_bytes(hash_basis, out.bytes));
  return std::move(out.bytes);
}

// Puts a snapshot back into a world with the same configuration and creation history. The checks
// run before the solver is touched, so a refusal up to that point leaves the simulation as it was;
// past it, a saved copy is loaded back.
bool World::restore_state(std::span<const u8> state) {
  Impl& world = *impl_;
  if (const char* fault = envelope_fault(state)) return world.refuse(fault);
  const Header header(state);
  WordReader in(state.subspan(header_size, state.size() - word_size - header_size));
  const auto same = [](std::span<const u8> a, std::span<const u8> b) { return std::ranges::equal(a, b); };
  if (header.configuration != world.fingerprint || header.backend != backend_hash() ||
      header.history_size != world.history.size() ||
      !same(in.take(configuration_size), configuration_block(world.config))) {
    return world.refuse("Rigid-body snapshot configuration mismatch");
  }
  if (!same(in.take(world.history.size()), world.history)) {
    return world.refuse("Rigid-body snapshot creation history mismatch");
  }
  // The subtraction cannot wrap, because the history compared just above was found whole in these
  // bytes. Dividing by the contact size, rather than multiplying the claimed count, keeps a huge
  // count from overflowing.
  if (header.bodies != world.bodies.size() || header.joints != world.joints.size() ||
      header.contacts > world.config.max_contact_constraints || state.size() < header.state_size ||
      (state.size() - history_place - world.history.size()) / contact_size < header.contacts) {
    return world.refuse("Invalid rigid-body snapshot topology");
  }

  std::set<u32> live;
  for (const Impl::BodyEntry& body : world.bodies) {
    if (body.live) live.insert(body.id);
  }
  std::set<Impl::ContactPair> contacts, ground_contacts;
  for (u64 i = 0; i < header.contacts; ++i) {
    Impl::ContactPair pair{};
    for (u32& value : pair) {
      const u64 word = in.word();
      if (word > 0xFFFFFFFF) return world.refuse("Invalid rigid-body snapshot contact");
      value = static_cast<u32>(word);
    }
    const bool on_ground = in.boolean();
    // The first two values of a pair are body ids: they must differ and belong to live bodies. A
    // failed insert means the same contact was listed twice.
    if (pair[0] == pair[1] || !live.contains(pair[0]) || !live.contains(pair[1]) || !contacts.insert(pair).second) {
      return world.refuse("Invalid rigid-body snapshot contact body");
    }
    if (!on_ground) continue;
    // A ground contact needs exactly one side to be ground; equal answers mean both or neither.
    if (world.ground_bodies.contains(pair[0]) == world.ground_bodies.contains(pair[1])) {
      return world.refuse("Invalid rigid-body snapshot terrain support");
    }
    ground_contacts.insert(pair);
  }
  // What remains after the contacts must be the solver state to the byte, neither short nor
  // followed by extra data.
  if (in.failed() || header.state_size != in.left()) return world.refuse(bad_length);
  const auto backend = in.take(in.left());
  // The first byte of the solver state has to show that every part was saved.
  if (backend.empty() || backend.front() != all_parts) {
    return world.refuse("Rigid-body snapshot omits required backend state");
  }

  // Loading overwrites the solver in place, so this copy is the only way back if the new state is
  // turned down.
  const std::vector<u8> before = world.save_backend();
  bool accepted = false;
  try {
    accepted = world.load_backend(backend) && world.sound_state();
  } catch (const std::exception&) {  // damaged bytes made the solver give up
  }
  if (!accepted) {
    // If the old state will not load either, the solver is left in neither state, so this throws
    // instead of returning a refusal.
    if (!world.load_backend(before)) throw std::runtime_error("Rigid-body snapshot rollback failed");
    return world.refuse("Invalid rigid-body backend snapshot");
  }
  // The world's own records change after the solver's state is accepted, so tick and contacts
  // cannot get out of step with it on a refusal.
  world.tick = header.tick;
  world.contacts = std::move(contacts);
  world.ground_contacts = std::move(ground_contacts);
  world.last_error.clear();
  return true;
}

// Builds a world from the snapshot alone: configuration first, then the history replayed into it,
// and last restore_state, which lays the saved motion over the rebuilt bodies. On failure `error`
// gets the reason and a default-made World is returned.
auto World::from_state(std::span<const u8> state, std::string& error) -> World {
  try {
    if (const char* fault = envelope_fault(state)) throw Fault(fault);
    const Header header(state);
    require(header.backend == backend_hash(), "Rigid-body snapshot backend mismatch");
    WordReader in(state.subspan(header_size, state.size() - word_size - header_size));
    const WorldConfig config = read_configuration(in);
    require(!in.failed() && header.history_size <= in.left(), "Invalid rigid-body snapshot history length");
    World world(config);
    replay(world, in.take(header.history_size));
    // The header's configuration hash is not looked at before this call, which compares it with
    // the fingerprint the replay produced.
    if (!world.restore_state(state)) throw Fault(world.last_error());
    error.clear();
    return world;
  } catch (const std::exception& fault) {
    error = fault.what();
    return {};
  }
}

}  // namespace zq::sim::rigid_dynamics
