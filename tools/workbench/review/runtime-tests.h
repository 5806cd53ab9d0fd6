// Runtime tests: a unit's prepared meshes, tried the way the game will meet them.
#pragma once

#include <array>

#include "workbench/catalog.h"

namespace kry::workbench {

enum class TestStatus : std::uint8_t { pass, warn, fail };
const char* status_word(TestStatus status);

struct TestResult {
  std::string name;
  std::string detail;  // what was measured
  std::string why;
  TestStatus status = TestStatus::pass;
};

struct UnitMeasure {
  using Levels = std::array<std::uint64_t, 3>;  // near, middle, far
  Levels triangles{}, surfaces{};
  std::uint64_t geometry_bytes = 0, largest_piece_surfaces = 0;
  std::uint64_t zero_area_triangles = 0, bad_normals = 0;
  std::uint64_t crowd_triangles = 0, crowd_draws = 0;  // of 200 copies, as a battle mixes the levels
};
UnitMeasure measure_unit(const UnitModel& unit);

// `compared` is another build of the same unit; it and `sprites` may be null. Any thread may run them.
std::vector<TestResult> runtime_tests(const std::shared_ptr<const UnitModel>& candidate, const UnitModel* compared,
                                      const zq::formats::gaf::Archive* sprites);

}  // namespace kry::workbench
