/*
 * Writes a picture as a binary PPM, a short text header followed by the raw bytes.
 */
#include "app/drawing/output/captures/ppm.h"

#include <fstream>
#include <stdexcept>

#include "app/core/text/text-paths.h"
#include "present/world/viewport.h"

namespace zq::app {

void write_ppm(const std::filesystem::path& path, const present::world_renderer::Surface& picture) {
  // The stream's state is tested after each step, so the message tells which one failed.
  const auto check = [&path](const std::ofstream& file, const char* problem) {
    if (!file) throw std::runtime_error(problem + path_to_utf8(path));
  };
  std::ofstream file{path, std::ios::binary | std::ios::trunc};
  check(file, "cannot create snapshot: ");
  file << "P6\n" << picture.width << ' ' << picture.height << "\n255\n";
  file.write(reinterpret_cast<const char*>(picture.pixels.data()), static_cast<std::streamsize>(picture.pixels.size()));
  check(file, "cannot finish snapshot: ");
  // Buffered bytes may reach the disk only here, so a full disk can show this late.
  file.flush();
  check(file, "cannot flush snapshot: ");
  file.close();
  check(file, "cannot close snapshot: ");
}

}  // namespace zq::app
