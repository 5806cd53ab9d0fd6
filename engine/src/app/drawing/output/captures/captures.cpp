/*
 * Saves what the screen shows as PCX files with a palette: single pictures, numbered ones and the
 * frames of a film. The picture is first reduced to palette indices, then encoded into memory, and
 * only then written to disk in one go. A film's state lives in the match console: a frame is due
 * once the game reaches `next_tick`, a saved frame moves that tick on, and a failed one resets the
 * film. Writing during a match also resets the match clock's last reading.
 */
#include "app/drawing/output/captures/captures.h"

#include <filesystem>
#include <fstream>
#include <unordered_map>

#include "app/core/clocks/match-time.h"
#include "app/core/runtime/runtime.h"
#include "app/core/text/text-paths.h"
#include "app/drawing/output/flat-match-picture.h"
#include "app/drawing/scene/match-models.h"
#include "app/drawing/scene/scaled-scene.h"
#include "app/files/user-folder/player-folder.h"
#include "app/files/user-folder/user-paths.h"
#include "app/match/console/match-console.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/pictures/screen-composition.h"
#include "app/screens/frontend/screen-loading.h"
#include "present/pictures/pcx-files.h"
#include "present/text/modern-text.h"
#include "sim/match-runtime/match.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;
using ui::frontend::SavePathUse;

// `save_numbered_frame` points `display` at `picture.surface`, so the frame must stay where it is
// until it is saved.
struct IndexedFrame {
  present::SurfaceBuffer picture;
  present::DisplayContext display;  // its colours
};

// Walks the pixels as packed triples with no padding between rows: a frame of 2 by 2 is 12 bytes
// in and 4 indices out. `index_of` is called once per pixel, so it has to be quick.
void reduce(const present::world_renderer::Surface& frame, present::SurfaceBuffer& picture, auto index_of) {
  picture = present::create_surface(static_cast<i32>(frame.width), static_cast<i32>(frame.height));
  const u8* from = frame.pixels.data();
  for (u8& pixel : picture.storage) {
    pixel = index_of(Rgb{from[0], from[1], from[2]});
    from += 3;
  }
}

// What the screen shows, in the colours of its palette. False when it shows nothing.
bool indexed_frame(Runtime& runtime, IndexedFrame& out) {
  // A match brings a bridge table that turns a colour into an index. Other screens have only a
  // palette, either the background's own or the shared one, and must search it.
  if (runtime.state.screen == Screen::match && runtime.match) {
    const present::world_renderer::Surface frame = match_frame_to_keep(runtime);
    MatchModels& models = match_models(runtime);
    out.display.entries = models.palette;
    reduce(frame, out.picture, [&](const Rgb& c) { return bridge_index(models.bridge, c.red, c.green, c.blue); });
  } else {
    const FrontendView& view = frontend_view(runtime);
    const auto& palette = view.background_palette ? *view.background_palette : view.resources.palette;
    // The palette has four bytes per entry, of which the fourth is skipped: entry 2 comes from
    // bytes 8, 9 and 10.
    for (std::size_t i = 0; i < out.display.entries.size(); ++i) {
      out.display.entries[i] = {palette[4 * i], palette[4 * i + 1], palette[4 * i + 2], 0};
    }
    // Remembers the index found for each colour, so the palette is searched once per distinct
    // colour and not once per pixel. The key packs the three channels: 1, 2, 3 becomes 0x010203.
    std::unordered_map<i32, u8> known;
    reduce(view.frame, out.picture, [&](const Rgb& colour) {
      const auto [entry, fresh] = known.try_emplace(colour.red << 16 | colour.green << 8 | colour.blue);
      if (fresh) entry->second = present::nearest_palette_index(palette, 4, colour);
      return entry->second;
    });
  }
  return !out.picture.storage.empty();
}

fs::path writable(Runtime& runtime, std::string_view name) {
  return game_file_path(runtime, name, SavePathUse::writing);
}

std::string screenshots_name(Runtime& runtime) {
  return frontend_session(runtime).preferences.image_output_directory + "\\screenshots";
}

// A file is put together in memory, so that a full disk is noticed.
struct CaptureFile {
  Runtime& runtime;
  fs::path path{};
  // Holds at most 64 MiB, that is 67108864 bytes.
  present::MemoryWriter writer{.bytes = {}, .limit = std::size_t{64} << 20};

  bool write() const {
    std::ofstream out{path, std::ios::binary};
    // Noted before writing, because a failed opening also sets the fail state. Without it, a file
    // that could not be opened for writing might be removed below although nothing was written to
    // it.
    const bool begun = out.is_open();
    out.write(reinterpret_cast<const char*>(writer.bytes.data()), static_cast<std::streamsize>(writer.bytes.size()));
    // Closing flushes what is still buffered, so a full disk may show only here. The state must be
    // tested after it.
    out.close();
    // Done even if the write failed, since the time has passed all the same.
    if (runtime.match) forget_capture_time(runtime);
    std::error_code ignored;
    if (begun && out.fail()) fs::remove(path, ignored);  // half a picture is none
    return !out.fail();
  }
};

bool save_numbered_frame(Runtime& runtime, const std::string& folder, std::string_view prefix) {
  IndexedFrame frame;
  if (!indexed_frame(runtime, frame)) return false;
  frame.display.active_surface = &frame.picture.surface;
  frame.display.active_in_use = true;
  CaptureFile file{runtime};
  // The callbacks are plain function pointers without captures, so they reach the runtime and the
  // writer through `user`. It points at the local `file`, which outlives the call below.
  present::NumberedFileHost host{&file};
  host.list = [](void* user, const char* pattern, ui::console::FileFound found, void* context) {
    list_save_files(static_cast<CaptureFile*>(user)->runtime, pattern, found, context);
  };
  host.open = [](void* user, const char* name, present::ByteStream& stream) {
    CaptureFile& opened = *static_cast<CaptureFile*>(user);
    // Only notes the path and hands out the memory stream. The disk is not touched until
    // `file.write()`, which runs only after the encoding succeeded.
    opened.path = writable(opened.runtime, name);
    stream = memory_writer_stream(opened.writer);
    return true;
  };
  return save_numbered_pcx(frame.display, folder, prefix, host) && file.write();
}

// A frame that can't be saved ends the film.
bool save_film_frame(Runtime& runtime, std::string folder) {
  if (save_numbered_frame(runtime, folder, "FRAM")) return true;
  runtime.state.status_text = "Film capture stopped: a frame could not be saved in " + folder;
  std::fprintf(stderr, "zaqmire: %s\n", runtime.state.status_text.c_str());
  if (runtime.match) match_console(runtime)->film = {};
  return false;
}

}  // namespace

bool save_frame(Runtime& runtime, const fs::path& path) {
  IndexedFrame frame;
  CaptureFile file{runtime, path};
  // The order matters: `indexed_frame` fills the palette and picture that the encoder reads, and a
  // failure at either step leaves the disk untouched. The path is used as given, without going
  // through `writable`.
  return indexed_frame(runtime, frame) &&
         save_pcx_surface(memory_writer_stream(file.writer), frame.display, frame.picture.surface) ==
             present::PcxStatus::ok &&
         file.write();
}

fs::path screenshots_place(Runtime& runtime) {
  const fs::path folder = writable(runtime, screenshots_name(runtime));
  std::error_code ignored;
  // An error is not reported here; it shows when a file in the folder can't be opened.
  fs::create_directories(folder, ignored);
  return folder;
}

void capture_screenshot(Runtime& runtime) {
  if (!runtime.match) return;
  const bool saved =
      !screenshots_place(runtime).empty() && save_numbered_frame(runtime, screenshots_name(runtime), "SHOT");
  runtime.state.status_text = saved ? "Saved screenshot" : "screenshot not saved";
}

// The first frame is saved at once, whether or not it is due, and leaves `next_tick` as it is.
void begin_film_capture(Runtime& runtime, const std::string& folder) {
  rebuild_surface(runtime);
  save_film_frame(runtime, folder);
}

bool film_frame_due(Runtime& runtime) {
  if (runtime.state.screen != Screen::match || !runtime.match || !runtime.console) return false;
  const ui::console::Film& film = runtime.console.get()->console.film;
  // The rate must be above 0 because `capture_film_frame` divides by it.
  return film.running && film.next_tick <= static_cast<u32>(runtime.match->world.game_tick) &&
         frontend_session(runtime).preferences.movie_output_rate > 0;
}

void capture_film_frame(Runtime& runtime) {
  if (!film_frame_due(runtime) || !save_film_frame(runtime, match_console(runtime)->film.folder)) return;
  const auto rate = static_cast<u32>(frontend_session(runtime).preferences.movie_output_rate);
  // Steps on from the planned tick, not from the current one, so a late frame does not shift those
  // after it. The division drops the remainder: a scale of 30 at a rate of 20 would give steps of
  // 1.
  match_console(runtime)->film.next_tick += match_clock_scale / rate;
}

// Upper case is used on both sides, so case does not matter, yet the callback gets the name as it
// is on disk. That text is valid only during the call. A folder that can't be read ends the loop
// without an exception.
void list_save_files(Runtime& runtime, const char* pattern, ui::console::FileFound found, void* context) {
  const fs::path place = writable(runtime, pattern);
  const std::string wanted = upper_name(path_to_utf8(place.filename()));
  // "SHOT*.PCX" splits into "SHOT" and ".PCX". Without a star the position is clamped to the
  // length, so the whole pattern is the prefix and the suffix is empty.
  const std::size_t star = std::min(wanted.find('*'), wanted.size());
  const std::string prefix = wanted.substr(0, star), suffix = wanted.substr(std::min(star + 1, wanted.size()));
  std::error_code error;
  for (fs::directory_iterator entry{place.parent_path(), error}, end; !error && entry != end; entry.increment(error)) {
    const std::string name = path_to_utf8(entry->path().filename()), upper = upper_name(name);
    // The length test keeps prefix and suffix from sharing characters: "AB*BC" must not accept
    // "ABC", which has 3 characters where 4 are needed.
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
          [](void* user, const std::string& folder) { begin_film_capture(*static_cast<Runtime*>(user), folder); }};
}

void forget_capture_time(Runtime& runtime) {
  match_clock(runtime).timing.last_clock =
      base::game_loop::scaled_clock(clock_milliseconds(runtime), match_clock_scale);
}

}  // namespace zq::app
