// Online JSON: the small, exact documents that rooms and the relay speak. Failures are `std::runtime_error`.
#pragma once

#include "formats/documents/script-document.h"

namespace kry::network::json {

using zq::formats::zqscript::Node;

inline constexpr std::size_t max_string_bytes = 87384;  // 65,536 bytes in base64

// Makes `node` a mapping. A member that is there keeps its place.
void set(Node& node, std::string_view key, Node value);
Node object(std::initializer_list<std::pair<std::string_view, Node>> members);
Node list(std::vector<Node> items);
Node string(std::string_view text);
Node number(zq::u64 value);  // below 10^18
Node boolean(bool value);

Node parse(std::string_view text, std::size_t max_bytes);
std::string write(const Node& document);

// Only a whole number that is not negative; a missing member that is `optional` counts as 0.
bool integer(const Node& node, std::string_view key, zq::u64& out, bool optional = false);
std::string_view text(const Node& node, std::string_view key);  // empty unless it is a string
bool is_true(const Node& node, std::string_view key);
std::span<const Node> items(const Node& node, std::string_view key);  // empty unless it is a list

}  // namespace kry::network::json

namespace kry::network {

inline constexpr zq::u32 max_participant_id = 65535;

// The member as an integer from 1 to `max_participant_id`, else 0.
zq::u32 participant_id_of(const json::Node& node, std::string_view key);
// Of a room's state: its participants are well formed, and its host is one of them.
bool valid_room_members(const json::Node& room);

}  // namespace kry::network
