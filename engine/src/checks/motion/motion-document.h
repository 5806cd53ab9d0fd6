// Motion document: reading the reviewed fixture of the motion check. No member has a default.
#pragma once

#include <filesystem>
#include <limits>

#include "control/documents.h"
#include "sim/match-runtime/legacy-records.h"

// Failures are `std::runtime_error`.
namespace zq::app {

using formats::zqscript::Node;

namespace motion_document {

const Node* present(const Node& node, std::string_view name);  // a null counts as missing
const Node& need(const Node& node, std::string_view name);
i64 integer(const Node& node, std::string_view name, i64 minimum, i64 maximum);
bool boolean(const Node& node, std::string_view name);
std::string text(const Node& node, std::string_view name);  // not empty
const std::vector<Node>& array(const Node& node, std::string_view name);
double number(const Node& node);
double number(const Node& node, std::string_view name);
FixedVec3 fixed_point(const Node& node, std::string_view name);

template <class Whole>
Whole whole(const Node& node, std::string_view name, i64 minimum = 0, i64 maximum = std::numeric_limits<Whole>::max()) {
  return static_cast<Whole>(integer(node, name, minimum, maximum));
}

std::vector<u8> file_bytes(const std::filesystem::path& path);

// Refuses in the name of the check.
void require(bool condition, std::string_view message);

}  // namespace motion_document

}  // namespace zq::app
