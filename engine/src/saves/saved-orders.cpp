/*
 * Lays orders and their goals out as bytes in a save bank and reads them back. An order is a blob
 * under its name; the same name with "_name" holds its kind as text, and with "g" its goal.
 * Numbers of kinds and unit types are resolved through saved names, and by counting where a name
 * was not saved. visit_goal describes each goal layout once for both directions, while the order's
 * layout stands twice, in decode_order and save_encode_order, which must change together with
 * saved_order_bytes.
 */
#include "saves/saved-orders.h"

#include <algorithm>
#include <cstdio>

#include "base/ascii.h"
#include "data/legacy-defs.h"
#include "data/mission-types.h"
#include "data/persist/bank.h"
#include "data/persist/byte-stream.h"
#include "sim/match-runtime/legacy-records.h"

namespace zq::data::persist {
namespace {

constexpr const char* order_cut_short = "a saved order is truncated";

constexpr std::string_view type_field_begin = "UTYPENAME";

// The number is padded to four places, so type 37 has two spaces before it. The writer and
// resolve_type both build the name here, as the padding is part of it. Twelve bytes hold the
// longest i32 with its sign and terminator.
std::string type_field(i32 type) {
  char number[12];
  std::snprintf(number, sizeof number, "%4d", type);
  return std::string{type_field_begin} + number;
}

// Without the name of the type: the numbers of the game leave out what was downloaded.
u16 type_by_place(const World& world, u16 saved) {
  // Counts from 1 and passes over downloadable types. If type 2 of three is downloadable, a saved
  // 2 means type 3. A saved 0 matches nothing and gives 0.
  u16 place = 0;
  for (u32 type = 1; type < world.unit_def_count; ++type) {
    if (world.unit_defs[type].unit_flags & unit_flag_downloadable) continue;
    if (++place == saved) return static_cast<u16>(type);
  }
  return 0;
}

// Once a name was saved, only the name decides. If no type bears it now, the result is 0 and not
// the old number, which may belong to another unit by now.
u16 resolve_type(const World& world, const Bank& bank, u16 saved) {
  if (!bank_has_field(bank, type_field(saved))) return type_by_place(world, saved);
  const auto name = bank_get_text(bank, type_field(saved));
  return name ? save_find_type(world, *name) : u16{0};
}

u8 resolve_kind(const Bank& bank, const std::string& order, u8 saved) {
  if (const auto name = bank_get_text(bank, order + "_name")) return mission_types::index_for_name(*name);
  // Older saved games have no names, and number only the kinds that they knew.
  for (u8 kind = 0, known = 0; kind < mission_types::mission_type_count; ++kind) {
    // A flagged kind ends the test before `known` is raised, so it is left out of the count. If
    // only kind 1 is flagged, a saved 1 becomes kind 2.
    if (!(mission_types::mission_flags(kind) & 1) && known++ == saved) return kind;
  }
  return 0;
}

// The order of the fields and their widths are the file format. Callers check the length first.
SavedOrder decode_order(std::span<const u8> bytes) {
  RuntimeBytesReader in{bytes, order_cut_short};
  SavedOrder o;
  in.read(o.unit, o.target, o.goal_kind, o.kind, o.phase, o.wait_mask, o.wake_tick, o.point[0], o.point[1], o.point[2]);
  in.read(o.parameter[0], o.parameter[1], o.sighting_cell, o.value, o.count, o.request, o.command_flags,
          o.runtime_flags, o.queue_flags, o.mission_flags, o.event_bits);
  return o;
}

// The layouts have holes that nothing uses.
template <class Codec>
void visit_goal(Codec& codec, SavedGoal& goal) {
  // goal.kind must be set before the call, as it chooses the layout and is not part of the bytes.
  switch (goal.kind) {
    case SavedGoalKind::none:
      return;
    case SavedGoalKind::circle:
      codec.skip(4);
      return codec(goal.circle.centre_x, goal.circle.centre_z, goal.circle.radius, goal.circle.radius_cells_sq);
    case SavedGoalKind::ring:
      codec.skip(4);
      return codec(goal.ring.centre_x, goal.ring.centre_z, goal.ring.inner_radius, goal.ring.radius,
                   goal.ring.inner_cells_sq, goal.ring.radius_cells_sq);
    case SavedGoalKind::outline:
      codec.skip(4);
      return codec(goal.outline.x0, goal.outline.x1, goal.outline.z0, goal.outline.z1);
    case SavedGoalKind::air_target: {
      SavedAirTargetGoal& air = goal.air_target;
      // The owner lies between two holes. Leaving one out would shift the fields behind it.
      codec.skip(8);
      codec(air.owner);
      codec.skip(16);
      return codec(air.target, air.goal_flags, air.arrival_radius, air.altitude, air.bearing, air.piece, air.words[0],
                   air.words[1], air.words[2], air.words[3]);
    }
    case SavedGoalKind::air_seek: {
      SavedAirSeekGoal& air = goal.air_seek;
      codec.skip(8);
      return codec(air.owner, air.goal_flags, air.point[0], air.point[1], air.point[2], air.velocity[0],
                   air.velocity[1], air.velocity[2], air.angles[0], air.angles[1], air.angles[2]);
    }
  }
}

struct Encoder {
  template <class... Values>
  void operator()(const Values&... values) {
    (out.add(values), ...);
  }
  // The new bytes are zero, so equal goals give equal bytes. The state hash, which mixes in
  // encoded goals, needs that.
  void skip(std::size_t count) { out.bytes.resize(out.bytes.size() + count); }
  RuntimeBytesWriter out;
};

// The counterpart of Encoder: it takes references and fills them from the bytes, so visit_goal
// must be given a goal that may be changed.
struct Decoder {
  template <class... Values>
  void operator()(Values&... values) {
    in.read(values...);
  }
  void skip(std::size_t count) { in.take(count); }
  RuntimeBytesReader in;
};

// A search marks every plot of an outline.
bool near_a_map(const SavedGoal& goal) {
  constexpr i32 furthest = 8192;  // plots
  const auto& o = goal.outline;
  // The corners may come in either order, so all four are tested against both limits. 8192 still
  // passes, 8193 doesn't.
  return std::min({o.x0, o.x1, o.z0, o.z1}) >= -furthest && std::max({o.x0, o.x1, o.z0, o.z1}) <= furthest;
}

// The kind comes from the order, since the goal's blob doesn't hold it. A missing or short blob
// gives an empty goal, never a half-read one.
SavedGoal read_goal(const Bank& bank, const std::string& order, SavedGoalKind kind) {
  const auto bytes = bank_find_blob(bank, order + "g");
  if (!bytes) return {};
  SavedGoal goal;
  goal.kind = kind;
  try {
    Decoder decoder{{*bytes, order_cut_short}};
    visit_goal(decoder, goal);
  } catch (const std::runtime_error&) {
    return {};  // the order finds its goal anew
  }
  return goal;
}

}  // namespace

// In these kinds of orders `value` holds the number of a unit type, which is why it is translated
// when read.
bool save_order_names_type(u8 kind) {
  using namespace mission_types;
  return kind == mobile_build || kind == building_build || kind == vtol_mobile_build;
}

bool save_order_field_names_type(std::string_view field) {
  return base::same_letters(field.substr(0, type_field_begin.size()), type_field_begin);
}

u16 save_find_type(const World& world, std::string_view name) {
  // Type 0 is left out, because 0 is the answer for "none".
  for (u32 type = 1; type < world.unit_def_count; ++type) {
    if (base::same_letters(world.unit_defs[type].unit_name, name)) return static_cast<u16>(type);
  }
  return 0;
}

std::vector<u8> save_encode_order(const SavedOrder& o) {
  RuntimeBytesWriter out;
  out.add(o.unit, o.target, o.goal_kind, o.kind, o.phase, o.wait_mask, o.wake_tick, o.point[0], o.point[1], o.point[2]);
  out.add(o.parameter[0], o.parameter[1], o.sighting_cell, o.value, o.count, o.request, o.command_flags,
          o.runtime_flags, o.queue_flags, o.mission_flags, o.event_bits);
  // A member is not moved by itself on return; without the move the bytes would be copied.
  return std::move(out.bytes);
}

std::vector<u8> save_encode_goal(const SavedGoal& goal) {
  Encoder encoder;
  // visit_goal takes a goal that may be changed, for the sake of the Decoder, so the encoder works
  // on a copy.
  SavedGoal copy = goal;
  visit_goal(encoder, copy);
  return std::move(encoder.out.bytes);
}

void save_write_order(const World& world, Bank& bank, const std::string& name, const SavedOrder& order,
                      const SavedGoal& goal) {
  const auto kinds = mission_types::registered_names();
  // A kind without a registered name is not saved at all, as the name is what finds it again.
  if (order.kind >= kinds.size()) return;
  bank_put_blob(bank, name, save_encode_order(order));
  bank_set_text(bank, name + "_name", kinds[order.kind]);
  const u16 type = static_cast<u16>(order.value);
  // Type 0 or one out of range gets no name. Orders for the same type share one field, and write
  // the same text into it.
  if (save_order_names_type(order.kind) && type && type < world.unit_def_count) {
    bank_set_text(bank, type_field(type), world.unit_defs[type].unit_name);
  }
  if (goal.kind != SavedGoalKind::none) bank_put_blob(bank, name + "g", save_encode_goal(goal));
}

bool save_order_is_sound(const Bank& bank, const std::string& name) {
  const auto bytes = bank_find_blob(bank, name);
  if (!bytes || bytes->size() < saved_order_bytes) return true;  // it is lost, and does no harm
  const SavedGoalKind kind = decode_order(*bytes).goal_kind;
  // Goals other than outlines pass without being read, as only an outline is searched plot by
  // plot.
  return kind != SavedGoalKind::outline || near_a_map(read_goal(bank, name, kind));
}

std::optional<std::pair<SavedOrder, SavedGoal>> save_read_order(const World& world, const Bank& bank,
                                                                const std::string& name, u16 unit) {
  const auto bytes = bank_find_blob(bank, name);
  if (!bytes || bytes->size() < saved_order_bytes) return {};
  SavedOrder order = decode_order(*bytes);
  // The kind must be resolved first: it decides whether `value` is a unit type.
  order.kind = resolve_kind(bank, name, order.kind);
  // An order of unit 0, of another unit or of kind 0 is dropped; 0 is also what resolve_kind gives
  // for a number that it can't place.
  if (!order.unit || order.unit != unit || !order.kind) return {};
  if (save_order_names_type(order.kind)) {
    const u16 type = static_cast<u16>(order.value);
    order.value = resolve_type(world, bank, type);
    // A saved 0 named no type to begin with, so such an order stays.
    if (type && !order.value) return {};  // the game no longer has what was to be built
  }
  return std::pair{order, read_goal(bank, name, order.goal_kind)};
}

}  // namespace zq::data::persist
