/*
 * Reads fields out of the parsed fixture and turns anything absent, of the wrong kind or out of
 * range into an exception that names the field where the name is known. Lookups run from present()
 * through need() to the typed readers, so a null field is refused just as a missing one is.
 * Nothing here keeps state; the references handed out by need() and array() point into the
 * caller's node and live no longer than it does.
 */
#include "checks/motion/motion-document.h"

#include <cmath>
#include <fstream>
#include <stdexcept>

namespace zq::app::motion_document {
namespace {

using formats::zqscript::NodeKind;

[[noreturn]] void refuse(std::string_view what, std::string_view name = {}) {
  throw std::runtime_error(std::string{what}.append(name));
}

}  // namespace

const Node* present(const Node& node, std::string_view name) {
  const Node* member = local_control::find(node, name);
  return member && member->kind != NodeKind::null ? member : nullptr;
}

const Node& need(const Node& node, std::string_view name) {
  const Node* member = present(node, name);
  if (!member) refuse("unresolved motion fixture field: ", name);
  return *member;
}

// Both limits are inclusive.
i64 integer(const Node& node, std::string_view name, i64 minimum, i64 maximum) {
  const auto value = local_control::integer_value(&need(node, name));
  if (!value || *value < minimum || *value > maximum) refuse("invalid motion integer: ", name);
  return *value;
}

bool boolean(const Node& node, std::string_view name) {
  const auto value = local_control::bool_value(&need(node, name));
  if (!value) refuse("invalid motion boolean: ", name);
  return *value;
}

std::string text(const Node& node, std::string_view name) {
  const auto value = local_control::string_value(&need(node, name));
  if (!value || value->empty()) refuse("invalid motion text: ", name);
  return std::string{*value};
}

const std::vector<Node>& array(const Node& node, std::string_view name) {
  const Node& member = need(node, name);
  if (member.kind != NodeKind::sequence) refuse("invalid motion sequence: ", name);
  return member.items;
}

double number(const Node& node) {
  if (node.kind != NodeKind::number) refuse("invalid motion number");
  // The value is a whole count of decimal units: units 125 with places 2 gives 125 / 100 = 1.25.
  const double value = static_cast<double>(node.number.units) / std::pow(10.0, node.number.places);
  if (!std::isfinite(value)) refuse("nonfinite motion number");
  return value;
}

double number(const Node& node, std::string_view name) { return number(need(node, name)); }

FixedVec3 fixed_point(const Node& node, std::string_view name) {
  const std::vector<Node>& words = array(node, name);
  if (words.size() != 3) refuse("motion point needs three fixed words");
  const auto word = [&](std::size_t axis) {
    const auto value = local_control::integer_value(&words[axis]);
    // The words are taken as they stand, with no scaling, and checked before the cast, which would
    // otherwise wrap a large value silently.
    if (!value || !std::in_range<i32>(*value)) refuse("motion point outside signed fixed range");
    return static_cast<i32>(*value);
  };
  return {word(0), word(1), word(2)};
}

std::vector<u8> file_bytes(const std::filesystem::path& path) {
  constexpr std::uintmax_t most_bytes = 64 << 20;
  // The size is tested before the buffer is allocated, so an oversized file costs no memory. If
  // the file shrinks before the read, the short read fails; an empty file gives an empty vector.
  const std::uintmax_t size = std::filesystem::file_size(path);
  if (size > most_bytes) refuse("motion input exceeds file bound");
  std::ifstream stream{path, std::ios::binary};
  if (!stream) refuse("cannot read motion input");
  std::vector<u8> bytes(size);
  if (!stream.read(reinterpret_cast<char*>(bytes.data()), std::ssize(bytes))) refuse("motion input read failed");
  return bytes;
}

void require(bool condition, std::string_view message) {
  if (!condition) refuse("continuous motion: ", message);
}

}  // namespace zq::app::motion_document
