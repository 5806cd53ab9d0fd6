// The actors of a motion pass: placed once, and observed to the bit on both sides of every frame.
#include "app/core/text/text-paths.h"
#include "app/drawing/metal/state.h"
#include "checks/motion/motion-pass.h"
#include "formats/cob.h"
#include "present/model/model-renderer.h"
#include "sim/match-runtime/digests/trace-recorder.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/units/movement.h"
#include "sim/match-runtime/units/unit-instance.h"
#include "sim/orders/routes/ground-runtime.h"
#include "sim/rules/combat/combat-state.h"

namespace zq::app {
namespace {

using namespace motion_document;
namespace json = local_control;
namespace render = kry::render;
using sim::model_runtime::Instance;

// Masked out of `state_flags` into a field of their own in the record, beside the full word, so a
// change in contact can be seen by itself.
constexpr u32 contact_flags = unit_state::overlapped | unit_state::wants_plots;

FixedVec3 place_of(const Unit& unit) { return {unit.x, unit.y, unit.z}; }

// Asks the match for a unit in exactly the slot the fixture names, since labels, orders and
// records all find the actor by it. The position is a request; where the unit really came to stand
// is looked at in `place_actor`.
void spawn(const MotionPass& pass, const Node& actor, u16 type, u16 slot) {
  sim::unit_spawn::Request request{.player = whole<u8>(actor, "owner", 0, 1), .type = type, .slot = slot};
  request.place = fixed_point(actor, "request_position_fixed");
  request.finished = boolean(actor, "finished");
  request.life_stage = whole<u32>(actor, "occupancy", 0, 3);
  request.quarter_turns = whole<u8>(actor, "facing", 0, 3);
  require(pass.match.create(request), "normal source actor spawn refused");
}

// Binds a label to a slot in one of three ways: "spawn" creates the unit, "existing" expects it to
// be there already, and "future-product" merely reserves the label. For the first two the pose is
// then compared when verifying, or written out when calibrating.
void place_actor(MotionPass& pass, const Node& actor) {
  const std::string label = text(actor, "label");
  const u16 type = pass.type_named(actor);
  // The name must be known and still resolve to the number held in the fixture. A shift in the
  // type table would otherwise put a different unit on the field under the same index.
  require(type && type == whole<u16>(actor, "type_index", 1), "original actor type identity changed");
  const u16 slot = whole<u16>(actor, "slot", 1);
  // Checked before the slot is used as an index into the match or into `pass.sides`, which has one
  // entry per slot.
  require(slot < pass.match.slots.size(), "actor slot outside native pool");
  const std::string origin = text(actor, "origin");
  require(origin == "spawn" || origin == "existing" || origin == "future-product", "unsupported native actor origin");
  if (origin == "spawn") spawn(pass, actor, type, slot);
  require(pass.slots.emplace(label, slot).second, "duplicate motion actor label");
  // The product does not exist until a factory makes it, so there is no unit to compare yet;
  // `observe_actors` decides from which tick it must be there.
  if (origin == "future-product") return;

  const Unit* unit = pass.unit_in(slot);
  require(unit && unit->type_index == type, "existing actor type missing");
  // Compared without tolerance: one fixed-point unit of difference fails the pass.
  if (pass.fixture.verifying)
    return require(fixed_point(actor, "expected_position_fixed") == place_of(*unit),
                   "calibrated starting pose changed");
  const Node placement = json::object({{"label", json::string(label)},
                                       {"slot", json::integer(slot)},
                                       {"position_fixed", unsigned_words(place_of(*unit))}});
  // The label becomes part of a file name here, which is why `admit_actors` refuses separators in
  // it.
  write_evidence(pass.folder / path_from_utf8(label + "-initial.json"), json::compact_json(placement),
                 "calibration placement evidence write failed");
}

// Puts a unit's state into integers and raw words, so that two records can be compared exactly,
// with no rounding in the text. The float goes in by its bits: a `build_remaining` of 1.0 is
// written as 1065353216. Speed and order kind come from `side`, which must have been filled for
// this tick.
Node unit_record(const Node& actor, u16 slot, const Unit& unit, const sim::trace::UnitSide& side) {
  using json::integer;
  Node weapons = json::array();
  for (const UnitWeapon& weapon : unit.weapons)
    json::append(weapons, json::object({{"reload", integer(weapon.reload_left)},
                                        {"aim_ready", integer(weapon.aim_ready)},
                                        {"flags", integer(weapon.weapon_flags)},
                                        {"target", words(std::array{weapon.target_unit, weapon.target_z})},
                                        {"aim", words(std::array{weapon.aim_heading, weapon.aim_pitch})}}));
  // Mind the keys when reading a record: "flags" holds `state_flags`, while "state_flags" holds
  // `activation` and "build_flags" holds `activation_extra`.
  return json::object({{"label", json::string(text(actor, "label"))},
                       {"slot", integer(slot)},
                       {"unit_id", integer(unit.index)},
                       {"type_index", integer(unit.type_index)},
                       {"owner_index", integer(unit.player_id)},
                       {"position_fixed", unsigned_words(place_of(unit))},
                       {"attitude_words", words(std::array<i32, 3>{unit.roll, unit.heading, unit.pitch})},
                       {"flags", integer(unit.state_flags)},
                       {"state_flags", integer(unit.activation)},
                       {"build_flags", integer(unit.activation_extra)},
                       {"attach_parent", integer(unit.carried_by.index)},
                       {"attach_piece", integer(static_cast<u8>(unit.carried_piece))},
                       {"build_remaining_float_bits", integer(std::bit_cast<u32>(unit.build_remaining))},
                       {"contact_flag_bits", integer(unit.state_flags & contact_flags)},
                       {"last_occupy_code", words(std::bit_cast<std::array<u8, 4>>(unit.sea_occupy))},
                       {"movement_speed_fixed", integer(side.speed)},
                       {"primary_order_kind", integer(side.order_kind)},
                       {"weapons", std::move(weapons)}});
}

// Ties each named script to both its index and its entry word in the loaded program, so a script
// file with the same names but another layout is noticed.
void require_entries(const Node& actor, const sim::match_runtime::ScriptInstance& script) {
  for (const Node& entry : array(actor, "required_entries")) {
    const i32 index = script.find(text(entry, "name"));
    // A negative index means the name was not found; it has to be refused here, before it is cast
    // to an unsigned position below.
    require(index >= 0 && index == whole<u16>(entry, "script_index"), "required original script identity changed");
    require(whole<u32>(entry, "entry_word") == script.program->scripts.at(static_cast<std::size_t>(index)).entry,
            "required original script entry changed");
  }
}

// Records each piece twice over: the move and turn held in the model, and the matrix the renderer
// derives from them. If the matrix differs while the words agree, the difference arose in the
// derivation and not in the piece's state.
Node piece_records(const Unit& unit, const Instance& model) {
  using json::integer;
  render::PoseScratch pose;
  // Computes the matrices of the whole model in one go, indexed like `model.pieces`. The unit's
  // rotation goes in here, its place is added per piece below.
  render::build_piece_matrices(model, zq::present::model::rotation_of(unit), {}, pose);
  Node pieces = json::array();
  for (u32 k = 0; k < model.pieces.size(); ++k) {
    const auto& piece = model.pieces[k];
    const render::Mat4 placed = render::placed_piece_matrix(pose.matrices[k], scene_point(place_of(unit)));
    json::append(pieces, json::object({{"object_index", integer(piece.object)},
                                       {"piece_index", integer(k)},
                                       {"flags", integer(piece.flags)},
                                       {"translation_fixed", signed_words({piece.move.x, piece.move.y, piece.move.z})},
                                       {"rotation_words", words(std::bit_cast<std::array<i16, 3>>(piece.turn))},
                                       {"canonical_piece_matrix_bits", matrix(placed)}}));
  }
  return pieces;
}

// Checks the actor's surface list on every observation, but hands surfaces to the recorder just
// when `announce` is set and the owning piece is visible. A hidden piece must exist in the model,
// yet nothing is expected to be drawn for it.
void expect_surfaces(const MotionPass& pass, const Node& actor, const Unit& unit, const Instance& model,
                     bool announce) {
  const auto& surfaces = array(actor, "expected_surfaces");
  require(!surfaces.empty(), "reviewed source-owner surface inventory unresolved");
  for (const Node& surface : surfaces) {
    const u32 object = whole<u16>(surface, "object_index"), index = whole<u16>(surface, "surface_index");
    // Searched by object number, because a piece's position in the list is a separate number, as
    // the records show.
    const auto piece = std::ranges::find(model.pieces, object, &sim::model_runtime::PieceState::object);
    require(piece != model.pieces.end(), "expected replacement owner is not in source model");
    if (announce && (piece->flags & sim::model_runtime::piece_visible))
      pass.recorder.expect_surface(unit.index, object, index);
  }
}

// Begins with type and owner, so that another unit which has taken over the slot is not recorded
// as this actor. The instance and its script are required before their state is read.
Node observe_actor(const MotionPass& pass, const Node& actor, u16 slot, const Unit& unit, bool announce) {
  require(whole<u16>(actor, "type_index", 1) == unit.type_index && whole<u8>(actor, "owner", 0, 1) == unit.player_id,
          "actor identity changed");
  Node record = unit_record(actor, slot, unit, pass.sides[slot]);
  const sim::match_runtime::UnitInstance* instance = pass.match.instance(slot);
  require(instance, "real source model instance missing");
  require(instance->script != nullptr, "real source COB instance missing");
  json::put(record, "classic_vm_future_words", words(instance->script->vm.future_state_words()));
  // A slot may have no ground runtime; the key is then left out of the record and not written
  // empty.
  if (const auto& ground = pass.match.movement->ground_runtimes.at(slot))
    json::put(record, "ground_navigation_future_words",
              words(future_navigation_words(ground->navigation, ground->mirrored_navigation, ground->mirrored != 0)));
  require_entries(actor, *instance->script);
  json::put(record, "pieces", piece_records(unit, instance->model));
  expect_surfaces(pass, actor, unit, instance->model, announce);
  return record;
}

}  // namespace

// Run once before the first observation or completion check: it fills the label table and gives
// `pass.sides` one entry per slot, which the others index without a test of their own.
void place_actors(MotionPass& pass) {
  for (const Node& actor : array(pass.fixture.document, "actors")) place_actor(pass, actor);
  pass.sides.assign(pass.match.slots.size(), {});
}

// Returns one record per actor now standing, in fixture order. With `announce` set it also tells
// the recorder which units and surfaces to expect; without it the recorder's expectations stay as
// they were.
Node observe_actors(MotionPass& pass, bool announce) {
  // Must come before the loop, since the records take speed and order kind from the sides, and so
  // does `arrived` later.
  fill_trace_sides(pass.match, pass.sides);
  Node observations = json::array();
  std::set<u32> standing;
  for (const Node& actor : array(pass.fixture.document, "actors")) {
    const u16 slot = pass.slot_of(actor, "label");
    if (const Unit* unit = pass.unit_in(slot)) {
      json::append(observations, observe_actor(pass, actor, slot, *unit, announce));
      standing.insert(unit->index);
    } else {
      // With `required_from_tick` at 120, an absent actor passes at tick 119 and fails at 120. At
      // 0 the actor may never be missing.
      require(pass.recorder.tick < pass.fixture.tick_of(actor, "required_from_tick"), "required actor missing");
    }
  }
  // Replaced as a whole, so units gone since the last announcement drop out.
  if (announce) pass.recorder.actor_units = std::move(standing);
  return observations;
}

}  // namespace zq::app
