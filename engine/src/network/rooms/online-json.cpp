// Online JSON: the small, exact documents that rooms and the relay speak.
#include "network/rooms/online-json.h"

#include <algorithm>
#include <set>
#include <stdexcept>

namespace kry::network::json {

using namespace zq;
using formats::zqscript::NodeKind;

namespace {

Node node_of(NodeKind kind) {
  Node node;
  node.kind = kind;
  return node;
}

const Node* member(const Node& node, std::string_view key, NodeKind kind) {
  const Node* found = find_entry(node, key);
  return found && found->kind == kind ? found : nullptr;
}

}  // namespace

// If a key is replaced, its entry stays where it was in the order, so setting `a` in {a, b} leaves
// `a` first; a new key goes to the end. A node of another kind is turned into a mapping by this
// call.
void set(Node& node, std::string_view key, Node value) {
  node.kind = NodeKind::mapping;
  value.key = key;
  // `emplace_back` runs only when the search found nothing, so exactly one entry receives the
  // value either way and a key set through here is never doubled.
  const auto old = std::ranges::find(node.items, value.key, &Node::key);
  (old == node.items.end() ? node.items.emplace_back() : *old) = std::move(value);
}

Node object(std::initializer_list<std::pair<std::string_view, Node>> members) {
  Node node = node_of(NodeKind::mapping);
  for (const auto& [key, value] : members) set(node, key, value);
  return node;
}

Node list(std::vector<Node> items) {
  Node node = node_of(NodeKind::sequence);
  node.items = std::move(items);
  return node;
}

Node string(std::string_view text) {
  Node node = node_of(NodeKind::string);
  node.text = text;
  return node;
}

// The limit keeps the cast to a signed 64-bit integer from overflowing: 999,999,999,999,999,999
// passes and 10^18 throws.
Node number(u64 value) {
  constexpr u64 exact_limit = 1'000'000'000'000'000'000;
  if (value >= exact_limit) throw std::runtime_error{"Online integer exceeds its exact protocol range"};
  Node node = node_of(NodeKind::number);
  node.number.units = static_cast<i64>(value);
  return node;
}

Node boolean(bool value) {
  Node node = node_of(NodeKind::boolean);
  node.boolean = value;
  return node;
}

// Two limits apply, the caller's for the whole text and `max_string_bytes`. Details in `error` are
// dropped, so every refusal reads the same to the caller.
Node parse(std::string_view text, std::size_t max_bytes) {
  Node document;
  formats::zqscript::ReadError error;
  if (!read_json_document({reinterpret_cast<const u8*>(text.data()), text.size()}, document, error,
                          {max_bytes, max_string_bytes}))
    throw std::runtime_error{"Invalid bounded online JSON document"};
  return document;
}

std::string write(const Node& document) { return write_document(document, formats::zqscript::DocumentForm::json); }

// `optional` excuses only absence: a member that is there but is a string, a fraction or negative
// still fails. On failure `out` keeps what it held.
bool integer(const Node& node, std::string_view key, u64& out, bool optional) {
  const Node* found = find_entry(node, key);
  if (found ? found->kind != NodeKind::number || found->number.places != 0 || found->number.units < 0 : !optional)
    return false;
  out = found ? found->number.units : 0;
  return true;
}

std::string_view text(const Node& node, std::string_view key) {
  const Node* found = member(node, key, NodeKind::string);
  return found ? found->text : std::string_view{};
}

bool is_true(const Node& node, std::string_view key) {
  const Node* found = member(node, key, NodeKind::boolean);
  return found && found->boolean;
}

// The span borrows from the list inside `node`, so it must not outlive that node or a change to
// the list. A missing member and one of another kind both look like an empty list.
std::span<const Node> items(const Node& node, std::string_view key) {
  const Node* found = member(node, key, NodeKind::sequence);
  return found ? found->items : std::span<const Node>{};
}

}  // namespace kry::network::json

namespace kry::network {
namespace {

constexpr std::size_t max_participants = 32, max_name_bytes = 512;

// The name may be empty but must be a string, and each of the four switches must be present as a
// boolean, whichever value it has.
bool valid_member(const json::Node& entry) {
  const json::Node* name = json::member(entry, "name", json::NodeKind::string);
  const char* const switches[] = {"admitted", "ready", "connected", "spectator"};
  return name && name->text.size() <= max_name_bytes && std::ranges::all_of(switches, [&](const char* key) {
           return json::member(entry, key, json::NodeKind::boolean);
         });
}

}  // namespace

// Zero stands for every failure: a missing member, a wrong kind, a literal 0 or a number that is
// too large, such as 70000. The range check comes before the cast, so nothing is cut off.
zq::u32 participant_id_of(const json::Node& node, std::string_view key) {
  zq::u64 id = 0;
  return json::integer(node, key, id) && id <= max_participant_id ? static_cast<zq::u32>(id) : 0;
}

// Zero identifiers and repeated ones are refused while the set is filled. As 0 never enters the
// set, a missing or malformed host fails the last test, and so does a room without participants.
bool valid_room_members(const json::Node& room) {
  const auto entries = json::items(room, "participants");
  if (entries.size() > max_participants) return false;
  std::set<zq::u32> ids;
  for (const json::Node& entry : entries) {
    const zq::u32 id = participant_id_of(entry, "id");
    if (id == 0 || !ids.insert(id).second || !valid_member(entry)) return false;
  }
  return ids.contains(participant_id_of(room, "host"));
}

}  // namespace kry::network
