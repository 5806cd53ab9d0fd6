// Encodings: how places, names and pages of a match stand in requests and answers.
#pragma once

#include "control/adapter/adapter-state.h"

namespace zq::app::local_control {

// Nothing unless the member is an exact integer within the bounds, or is missing and has a `usual` value.
std::optional<i64> integer_within(const Node& params, std::string_view key, i64 least, i64 most,
                                  std::optional<i64> usual = std::nullopt);
std::optional<u16> loaded_type(const World& world, const Node& params);  // its "type_id"

Node cell(i64 x, i64 z);
Node position(const FixedVec3& point);
Node game_text(const AdapterState& adapter, std::string_view text);  // as UTF-8

struct Page {
  i64 offset = 0, limit = max_page_entries;

  bool holds(i64 index) const { return index >= offset && index - offset < limit; }
  bool cuts(i64 total) const { return offset + limit < total; }
  Node next_offset(i64 total) const { return cuts(total) ? integer(offset + limit) : null(); }
};
Page read_page(const Node& params, std::string_view complaint);
void put_pagination(Node& answer, const Page& page, i64 total);

}  // namespace zq::app::local_control
