#include "data/data-warnings.h"

#include <algorithm>
#include <cstdio>
#include <mutex>
#include <string>
#include <unordered_set>

#include "formats/objects3d.h"

namespace zq::data {

void warn_of_data(std::string_view file, std::string_view key, std::string_view reason) {
  constexpr std::size_t longest_line = 400;
  std::string line = std::string(file) + ": ";
  if (!key.empty()) line.append(key).append(": ");
  line.append(reason);
  line.resize(std::min(line.size(), longest_line));
  // The texts are the files' own, and must not steer a terminal.
  std::ranges::replace_if(
      line, [](unsigned char c) { return c < ' ' || c == 0x7F; }, ' ');

  static std::mutex mutex;
  static std::unordered_set<std::size_t> told;
  const std::scoped_lock lock{mutex};
  if (told.insert(std::hash<std::string>{}(line)).second) std::fprintf(stderr, "zaqmire: %s\n", line.c_str());
}

void warn_of_dropped_faces(std::string_view file, const formats::objects3d::Model& model) {
  for (const auto& piece : model.objects) {
    if (std::ranges::none_of(piece.primitives, [](const auto& face) { return face.vertices.empty(); })) continue;
    warn_of_data(file, piece.name, "a face has no corners, or one that does not exist; it is not drawn");
  }
}

}  // namespace zq::data
