#include "app/output/captures.h"

#include <filesystem>
#include <fstream>

#include "app/frontend/frontend-session.h"
#include "app/output/flat-match-picture.h"
#include "app/runtime/match-clock.h"
#include "app/runtime/runtime.h"
#include "app/scene/match-models.h"
#include "app/scene/scaled-scene.h"
#include "app/startup/text-paths.h"
#include "app/user-folder/player-folder.h"
#include "app/user-folder/user-paths.h"
#include "present/pictures/pcx-files.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;

// What the match shows, in the colours of the game's palette.
present::SurfaceBuffer indexed_frame(Runtime& runtime) {
  present::world_renderer::Surface frame;
  ensure_screen_world(runtime);
  compose_match_frame(runtime, frame);
  present::SurfaceBuffer picture =
      present::create_surface(static_cast<i32>(frame.width), static_cast<i32>(frame.height));
  present::model::RgbBridge& colours = match_models(runtime).bridge;
  const u8* from = frame.pixels.data();
  for (u8& pixel : picture.storage) {
    pixel = bridge_index(colours, from[0], from[1], from[2]);
    from += 3;
  }
  return picture;
}

// Pictures are put together in memory, so that a full disk is noticed.
struct NumberedFile {
  fs::path folder, path;
  present::MemoryWriter bytes{.bytes = {}, .limit = std::size_t{64} << 20};

  fs::path place(std::string_view game_path) const {
    return folder / path_from_utf8(game_path.substr(game_path.find_last_of('\\') + 1));
  }
  static void list(void* user, const char* pattern, void (*found)(void* state, const char* name), void* state) {
    const auto& file = *static_cast<NumberedFile*>(user);
    const std::string wanted = upper_name(path_to_utf8(file.place(pattern).filename()));
    const std::string prefix = wanted.substr(0, wanted.find('*'));
    std::error_code error;
    for (fs::directory_iterator entry{file.folder, error}, end; !error && entry != end; entry.increment(error)) {
      const std::string name = path_to_utf8(entry->path().filename());
      if (upper_name(name).starts_with(prefix) && upper_name(name).ends_with(".PCX")) found(state, name.c_str());
    }
  }
  static bool open(void* user, const char* path, present::ByteStream& stream) {
    auto& file = *static_cast<NumberedFile*>(user);
    file.path = file.place(path);
    stream = present::memory_writer_stream(file.bytes);
    return true;
  }
  bool write() const {
    std::error_code error;
    fs::create_directories(folder, error);
    std::ofstream out{path, std::ios::binary};
    out.write(reinterpret_cast<const char*>(bytes.bytes.data()), static_cast<std::streamsize>(bytes.bytes.size()));
    out.close();
    return !out.fail();
  }
};

bool save_numbered_frame(Runtime& runtime, const std::string& folder, std::string_view prefix) {
  const present::SurfaceBuffer picture = indexed_frame(runtime);
  if (picture.storage.empty()) return false;
  present::DisplayContext display;
  display.entries = match_models(runtime).palette;
  display.active_surface = &picture.surface;
  display.active_in_use = true;
  NumberedFile file{.folder = game_file_path(runtime, folder, ui::frontend::SavePathUse::writing), .path = {}};
  return save_numbered_pcx(display, folder, prefix, {&file, NumberedFile::list, NumberedFile::open}) && file.write();
}

}  // namespace

void capture_screenshot(Runtime& runtime) {
  if (!runtime.match) return;
  const std::string folder = frontend_session(runtime).preferences.image_output_directory + "\\screenshots";
  const bool saved = save_numbered_frame(runtime, folder, "SHOT");
  runtime.state.status_text = saved ? "Saved screenshot" : "screenshot not saved";
  // The match doesn't make up for the time that this took.
  match_clock(runtime).timing.last_clock =
      base::game_loop::scaled_clock(clock_milliseconds(runtime), match_clock_scale);
}

void capture_film_frame(Runtime&) {}

}  // namespace zq::app
