/*
 * Turns members of a request into checked numbers, and values of the match into nodes for an
 * answer. The readers return nothing on bad input and leave the refusal to their caller, except
 * `read_page`, which refuses with the caller's own complaint.
 */
#include "control/adapter/encodings.h"

#include "present/text/game-text.h"

namespace zq::app::local_control {

std::optional<i64> integer_within(const Node& params, std::string_view key, i64 least, i64 most,
                                  std::optional<i64> usual) {
  // The usual value stands in only for a missing member. One that is present but wrong yields
  // nothing.
  const Node* member = find(params, key);
  const std::optional<i64> value = member ? integer_value(member) : usual;
  return value && *value >= least && *value <= most ? value : std::nullopt;
}

std::optional<u16> loaded_type(const World& world, const Node& params) {
  // Type 0 is never accepted. With 5 definitions, 1 to 4 pass; with none or one, nothing does.
  const auto type = integer_within(params, "type_id", 1, i64{world.unit_def_count} - 1);
  return type ? std::optional{static_cast<u16>(*type)} : std::nullopt;
}

Node cell(i64 x, i64 z) { return object({{"x", integer(x)}, {"z", integer(z)}}); }

Node position(const FixedVec3& point) {
  // Coordinates have 16 fraction bits: 98304 becomes 1.5. The raw integers go along for exact use.
  return object({{"x", number(point.x / 65536.0)},
                 {"y", number(point.y / 65536.0)},
                 {"z", number(point.z / 65536.0)},
                 {"x_fixed", integer(point.x)},
                 {"y_fixed", integer(point.y)},
                 {"z_fixed", integer(point.z)}});
}

Node game_text(const AdapterState& adapter, std::string_view text) {
  return string(present::decode_game_text(text, adapter.texts_utf8));
}

Page read_page(const Node& params, std::string_view complaint) {
  const auto offset = integer_within(params, "offset", 0, max_exact_integer, 0);
  const auto limit = integer_within(params, "limit", 1, max_page_entries, max_page_entries);
  require_params(offset && limit, complaint);
  return {*offset, *limit};
}

void put_pagination(Node& answer, const Page& page, i64 total) {
  put(answer, "offset", integer(page.offset));
  put(answer, "next_offset", page.next_offset(total));
  put(answer, "truncated", boolean(page.cuts(total)));
  put(answer, "total", integer(total));
}

}  // namespace zq::app::local_control
