/*
 * Saves what a match shows as numbered PCX pictures, singly or as the frames of a film. A picture
 * is composed in full colour, turned into palette indices, encoded in memory and then written to
 * disk in one go. A film frame is due when the game tick reaches the film's next_tick, which then
 * moves on by the chosen rate; a frame that fails clears the film. After a capture the match
 * clock's last reading is set to the present, so that the time spent saving is not taken for match
 * time.
 */
#include "app/output/captures.h"

#include <filesystem>
#include <fstream>

#include "app/console/match-console.h"
#include "app/frontend/frontend-session.h"
#include "app/output/flat-match-picture.h"
#include "app/runtime/match-clock.h"
#include "app/runtime/runtime.h"
#include "app/scene/match-models.h"
#include "app/scene/match-scene.h"
#include "app/scene/scaled-scene.h"
#include "app/startup/text-paths.h"
#include "app/user-folder/player-folder.h"
#include "app/user-folder/user-paths.h"
#include "present/pictures/pcx-files.h"
#include "sim/match-runtime/match.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;
using ui::frontend::SavePathUse;

// What the match shows, in the colours of the game's palette.
present::SurfaceBuffer indexed_frame(Runtime& runtime) {
  present::world_renderer::Surface frame;
  ensure_screen_world(runtime);
  compose_match_frame(runtime, frame);
  present::SurfaceBuffer picture =
      present::create_surface(static_cast<i32>(frame.width), static_cast<i32>(frame.height));
  present::model::RgbBridge& colours = match_models(runtime).bridge;
  const u8* from = frame.pixels.data();
  // One index for every three bytes of colour, so the storage and the frame must have the same
  // size, with no padding between rows.
  for (u8& pixel : picture.storage) {
    pixel = bridge_index(colours, from[0], from[1], from[2]);
    from += 3;
  }
  return picture;
}

// Pictures are put together in memory, so that a full disk is noticed.
struct NumberedFile {
  Runtime& runtime;
  fs::path path = {};
  present::MemoryWriter bytes{.bytes = {}, .limit = std::size_t{64} << 20};

  static void list(void* user, const char* pattern, ui::console::FileFound found, void* context) {
    list_save_files(static_cast<NumberedFile*>(user)->runtime, pattern, found, context);
  }
  // Touches no file: it notes the path and sends the bytes to memory, from where write stores them
  // once encoding is done.
  static bool open(void* user, const char* name, present::ByteStream& stream) {
    auto& file = *static_cast<NumberedFile*>(user);
    file.path = game_file_path(file.runtime, name, SavePathUse::writing);
    stream = present::memory_writer_stream(file.bytes);
    return true;
  }
  bool write() const {
    std::ofstream out{path, std::ios::binary};
    out.write(reinterpret_cast<const char*>(bytes.bytes.data()), static_cast<std::streamsize>(bytes.bytes.size()));
    // Closing flushes the last bytes and can fail itself, so the state is read only afterwards.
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
  NumberedFile file{runtime};
  // The file is written only if the encoder succeeded, so a half-made picture does not reach the
  // disk. The display points into picture, which has to live until then.
  return save_numbered_pcx(display, folder, prefix, {&file, NumberedFile::list, NumberedFile::open}) && file.write();
}

// A frame that can't be saved ends the film.
bool save_film_frame(Runtime& runtime) {
  ui::console::Film& film = match_console(runtime)->film;
  const bool saved = save_numbered_frame(runtime, film.folder, "FRAM");
  forget_capture_time(runtime);
  if (saved) return true;
  runtime.state.status_text = "Film capture stopped: a frame could not be saved in " + film.folder;
  std::fprintf(stderr, "zaqmire: %s\n", runtime.state.status_text.c_str());
  // Comes last, as the message above still reads the folder from the film.
  film = {};
  return false;
}

void begin_film_capture(Runtime& runtime) {
  render_match_surface(runtime);
  save_film_frame(runtime);
}

}  // namespace

void capture_screenshot(Runtime& runtime) {
  if (!runtime.match) return;
  const std::string folder = output_directory(*match_console(runtime)) + "\\screenshots";
  std::error_code ignored;
  // A failure here is not told by itself: if the folder is missing, saving the picture fails below
  // and the status line says so.
  fs::create_directories(game_file_path(runtime, folder, SavePathUse::writing), ignored);
  const bool saved = save_numbered_frame(runtime, folder, "SHOT");
  runtime.state.status_text = saved ? "Saved screenshot" : "screenshot not saved";
  forget_capture_time(runtime);
}

bool film_frame_due(Runtime& runtime) {
  if (runtime.state.screen != Screen::match || !runtime.match || !runtime.console) return false;
  const ui::console::Film& film = runtime.console.get()->console.film;
  // The rate must be above zero, because capture_film_frame divides by it.
  return film.running && film.next_tick <= static_cast<u32>(runtime.match->world.game_tick) &&
         frontend_session(runtime).preferences.movie_output_rate > 0;
}

void capture_film_frame(Runtime& runtime) {
  // A failed save has already cleared the film, so its next tick must not be moved on.
  if (!film_frame_due(runtime) || !save_film_frame(runtime)) return;
  const auto rate = static_cast<u32>(frontend_session(runtime).preferences.movie_output_rate);
  // Counted from the tick that was due, not the present one, so a late frame does not push back
  // those after it. The division drops its remainder.
  match_console(runtime)->film.next_tick += match_clock_scale / rate;
}

void list_save_files(Runtime& runtime, const char* pattern, ui::console::FileFound found, void* context) {
  const fs::path place = game_file_path(runtime, pattern, SavePathUse::writing);
  const std::string wanted = upper_name(path_to_utf8(place.filename()));
  // SHOT*.PCX gives the prefix SHOT and the suffix .PCX. Without a star the whole pattern is the
  // prefix and the suffix is empty, so longer names match too.
  const std::size_t star = std::min(wanted.find('*'), wanted.size());
  const std::string prefix = wanted.substr(0, star), suffix = wanted.substr(std::min(star + 1, wanted.size()));
  std::error_code error;
  // A folder that can't be read sets the error and ends the loop, so nothing is found and nothing
  // is thrown.
  for (fs::directory_iterator entry{place.parent_path(), error}, end; !error && entry != end; entry.increment(error)) {
    const std::string name = path_to_utf8(entry->path().filename()), upper = upper_name(name);
    // Both sides are in upper case, so case does not matter. The length check keeps prefix and
    // suffix from sharing letters: AB*BC does not take ABC.
    if (upper.size() >= prefix.size() + suffix.size() && upper.starts_with(prefix) && upper.ends_with(suffix)) {
      found(context, name.c_str());
    }
  }
}

// The host keeps a bare pointer to the runtime, which must outlive it.
ui::console::HotkeyHost capture_host(Runtime& runtime) {
  return {&runtime,
          [](void* user, const char* pattern, ui::console::FileFound found, void* context) {
            list_save_files(*static_cast<Runtime*>(user), pattern, found, context);
          },
          [](void* user) { begin_film_capture(*static_cast<Runtime*>(user)); }};
}

void forget_capture_time(Runtime& runtime) {
  match_clock(runtime).timing.last_clock =
      base::game_loop::scaled_clock(clock_milliseconds(runtime), match_clock_scale);
}

}  // namespace zq::app
