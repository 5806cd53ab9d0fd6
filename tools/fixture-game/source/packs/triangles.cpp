/*
 * Cuts polygons into triangles and writes a mesh as text. `Triangles::add` appends a polygon's
 * corners to those of earlier ones, and each face keeps three indices into that common list, so
 * corners may be appended but not moved or removed. `mesh_text` writes both lists in their order.
 */
#include "triangles.h"

#include <charconv>
#include <numeric>

namespace fixture {
namespace {

constexpr float least_area = 0.002f;  // well above what the rounding of the file can take away
constexpr int place_digits = 4, normal_digits = 3, uv_digits = 5;

// Trailing zeros go, and then a bare point: 1.5000 becomes 1.5 and 2.0000 becomes 2. `digits` must
// be above 0, or 10 would lose its own zero.
void append(std::string& text, float value, int digits) {
  char buffer[32];
  char* end = std::to_chars(buffer, std::end(buffer), value, std::chars_format::fixed, digits).ptr;
  while (end[-1] == '0') --end;
  text.append(" ").append(buffer, end[-1] == '.' ? end - 1 : end);
}

}  // namespace

// A fan from the first corner: its parts outside a concave outline count negative and cancel.
Point area_of(const std::vector<Point>& polygon) {
  Point sum;
  for (std::size_t i = 2; i < polygon.size(); ++i)
    sum = sum + cross(polygon[i - 1] - polygon[0], polygon[i] - polygon[0]);
  return sum;
}

Point middle_of(const std::vector<Point>& points) {
  return std::accumulate(points.begin(), points.end(), Point{}) * (1.0f / static_cast<float>(points.size()));
}

// Cuts off one ear after the other: a corner whose triangle holds no other corner.
void Triangles::add(const std::vector<Corner>& polygon) {
  std::vector<std::size_t> left;
  std::vector<Point> places;
  Point outside;
  for (const Corner& corner : polygon) {
    left.push_back(corners.size());
    corners.push_back(corner);
    places.push_back(corner.place);
    outside = outside + corner.normal;
  }
  if (dot(area_of(places), outside) < 0) std::reverse(left.begin(), left.end());
  const auto turn = [&](std::size_t a, std::size_t b, std::size_t c) {
    return dot(cross(corners[b].place - corners[a].place, corners[c].place - corners[a].place), unit(outside));
  };
  // `tried` starts again after each cut, and a round without an ear ends the loop. A square gives
  // 0 1 2 and then 2 3 0.
  for (std::size_t at = 0, tried = 0; left.size() >= 3 && tried < left.size(); ++at, ++tried) {
    const std::size_t n = left.size(), a = left[at % n], b = left[(at + 1) % n], c = left[(at + 2) % n];
    // By more than `least_area` on all three sides, so the ear's own corners and those on its rim
    // do not count.
    const auto inside = [&](std::size_t p) {
      return std::min({turn(a, b, p), turn(b, c, p), turn(c, a, p)}) > least_area;
    };
    if (turn(a, b, c) < 0 || std::ranges::any_of(left, inside)) continue;
    // A flat corner is dropped without a face; if it stayed, it could hold up the cutting.
    if (turn(a, b, c) > least_area) faces.push_back({a, b, c});
    std::erase(left, b);
    tried = 0;
  }
}

std::string mesh_text(const Triangles& mesh) {
  std::string text = "unit-mesh 1\nvertices " + std::to_string(mesh.corners.size());
  for (const auto& [place, normal, u, v] : mesh.corners) {
    text += "\nv";
    for (const float value : {place.x, place.y, place.z}) append(text, value, place_digits);
    for (const float value : {normal.x, normal.y, normal.z}) append(text, value, normal_digits);
    for (const float value : {u, v}) append(text, value, uv_digits);
  }
  text += "\ntriangles " + std::to_string(mesh.faces.size());
  for (const auto& face : mesh.faces) {
    text += "\nt";
    for (const std::size_t corner : face) text += " " + std::to_string(corner);
  }
  return text + "\n";
}

}  // namespace fixture
