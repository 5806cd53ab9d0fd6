/*
 * Runs the 8-bit display and passes its frames on through a hook. start_session_display picks the
 * hook, binds and starts the display, and then loads its tables and colours. With a window,
 * show_in_window presents each frame and a failure only asks for a new renderer; in a headless
 * check, keep_frame stores a copy with its palette, which show_display_frame turns into RGB for
 * the front end and write_display_pcx can save.
 */
#include "app/drawing/output/window/session-display.h"

#include <cstdio>
#include <fstream>
#include <stdexcept>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/core/text/text-paths.h"
#include "app/drawing/output/pixels/indexed-frame.h"
#include "app/drawing/output/window/present-error.h"
#include "app/drawing/output/window/renderer-faults.h"
#include "app/match/hud/active-palette.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "assets/store/asset-store.h"
#include "present/colour-tables.h"
#include "present/pictures/pcx-files.h"
#include "present/text/bitmap-text.h"

namespace zq::app {
namespace {

// The hooks let no exception into the drawing code that calls them.
void show_in_window(void* program, const u8* pixels, i32 pitch, i32 width, i32 height, const Palette& palette) {
  Runtime& runtime = *static_cast<Runtime*>(program);
  try {
    // Two levels are needed because note_present_error itself throws when there is no renderer
    // host, and that must not leave the hook either.
    try {
      present_indexed_frame(runtime, {pixels, pitch, width, height}, palette);
    } catch (const PresentError& error) {
      // Drawing is still going on here, so the rebuild is only asked for.
      note_present_error(runtime, error.what(), false);
    }
  } catch (const std::exception& error) {
    std::fprintf(stderr, "display sink: %s\n", error.what());
  }
}

void keep_frame(void* display, const u8* pixels, i32 pitch, i32 width, i32 height, const Palette& palette) {
  // A pitch below the width would make rows overlap, so such a frame is dropped and the last one
  // stays.
  if (!pixels || width <= 0 || height <= 0 || pitch < width) return;
  SessionDisplay& session = *static_cast<SessionDisplay*>(display);
  Surface& frame = session.frame.surface;
  // The surface is made anew only when the size changes; otherwise its memory is used again.
  if (frame.width != width || frame.height != height) session.frame = present::create_surface(width, height);
  for (i32 y = 0; y < height; ++y) {
    // Both sides may have padding after a row, so rows are copied one by one. With a pitch of 648
    // and a width of 640, row 2 starts at byte 1296 and only 640 bytes are taken.
    const u8* row = pixels + static_cast<std::ptrdiff_t>(y) * pitch;
    std::copy(row, row + width, frame.pixels + static_cast<std::ptrdiff_t>(y) * frame.pitch);
  }
  session.frame_palette = palette;
}

std::vector<u8> read_optional(const AssetStore& assets, const char* name) {
  // A missing file and an empty one give the same empty vector, so callers can't tell them apart.
  const auto file = assets.try_read(name);
  return file ? std::vector<u8>{file->bytes.begin(), file->bytes.end()} : std::vector<u8>{};
}

const char* source_name(present::TableSource source) {
  switch (source) {
    case present::TableSource::file:
      return "file";
    case present::TableSource::built:
      return "built";
    case present::TableSource::built_for_wrong_size:
      return "built (file has the wrong size)";
  }
  return "?";
}

void load_tables(const AssetStore& assets, present::DisplayContext& display) {
  const auto alpha = read_optional(assets, "palettes/palette.alp");
  const auto shade = read_optional(assets, "palettes/palette.shd");
  const auto light = read_optional(assets, "palettes/palette.lht");
  const auto sources = present::load_session_tables(display, load_active_palette(assets), {alpha, shade, light});
  // Stays silent unless at least one file has the wrong size; then all three sources are named, in
  // the order in which the tables were passed.
  if (std::find(sources.begin(), sources.end(), present::TableSource::built_for_wrong_size) == sources.end()) return;
  std::fprintf(stderr, "session display: palette tables alp %s, shd %s, lht %s\n", source_name(sources[0]),
               source_name(sources[1]), source_name(sources[2]));
}

void load_colours(const AssetStore& assets, present::DisplayContext& display) {
  const auto bytes = read_optional(assets, "palettes/guipal.pal");
  // Anything but an exact palette is ignored, a missing file included, and the display keeps the
  // colours it had.
  if (bytes.size() != sizeof(Palette)) return;
  const Palette palette = present::palette_from_bytes(bytes);
  present::apply_palette_entries(display, palette.data(), 0, static_cast<i32>(palette.size()), display.palette);
}

}  // namespace

SessionDisplay::~SessionDisplay() {
  present::destroy_offscreen_surface(offscreen);
  present::shutdown_display(display);
  // Unbinds only itself: a display that was bound in the meantime stays bound.
  if (present::display_context() == &display) present::bind_display(nullptr);
}

void start_session_display(Runtime& runtime) {
  SessionDisplay& session = runtime.session_display.make();
  present::DisplayContext& display = session.display;
  const bool windowless = runtime.options.headless_check;
  // The pointer and the hook must be chosen by the same flag, since each hook casts the pointer
  // back to its own type: keep_frame to SessionDisplay, show_in_window to Runtime. A mismatch
  // would compile and then read the wrong object.
  display.user_data = windowless ? static_cast<void*>(&session) : &runtime;
  display.present_hook = windowless ? keep_frame : show_in_window;
  present::reset_view_defaults(display);
  display.requested_flags = present::request_back_buffer | present::request_alpha_table | present::request_shade_table |
                            present::request_light_table | present::request_gray_table | present::request_blue_table;
  present::bind_display(&display);
  if (!present::start_display(display)) throw std::runtime_error("session display initialization failed");
  // Taken after start_display, so that the offscreen surface gets the size of the started display.
  session.offscreen.width = display.width;
  session.offscreen.height = display.height;
  present::create_offscreen_surface(session.offscreen);
  present::set_session_flag(0);
  load_tables(runtime.assets, display);
  load_colours(runtime.assets, display);
  constexpr i32 unwritten_text_colour = 254;
  present::set_text_transparent(unwritten_text_colour);
}

void show_display_frame(Runtime& runtime) {
  present::draw_frame();
  const SessionDisplay* session = runtime.session_display.get();
  // With a window the kept frame is never filled, so the work ends here; draw_frame has already
  // shown the picture through the hook.
  if (!session || !session->frame.surface.pixels) return;
  auto& picture = frontend_view(runtime).frame;
  picture.width = static_cast<u32>(session->frame.surface.width);
  picture.height = static_cast<u32>(session->frame.surface.height);
  picture.pixels = present::to_rgb(session->frame.surface, session->frame_palette);
}

// Not called by the engine.
void write_display_pcx(Runtime& runtime, const std::filesystem::path& path) {
  constexpr std::size_t largest_file = 0x4000000;
  // Needs a started session display, as the pointer isn't tested, and a frame that keep_frame has
  // stored.
  const SessionDisplay& session = *runtime.session_display.get();
  present::MemoryWriter file;
  file.limit = largest_file;
  // Encoded in memory first, so a failure here leaves a file already at that path untouched.
  const auto status =
      present::save_pcx_surface(present::memory_writer_stream(file), session.display, session.frame.surface);
  if (status != present::PcxStatus::ok) {
    throw std::runtime_error("cannot encode " + path_to_utf8(path) + ": " + present::pcx_status_text(status));
  }
  std::ofstream out{path, std::ios::binary | std::ios::trunc};
  out.write(reinterpret_cast<const char*>(file.bytes.data()), static_cast<std::streamsize>(file.bytes.size()));
  // Closing writes out what is still buffered, so the test after it also catches a disk that
  // filled up at the end.
  out.close();
  if (!out) throw std::runtime_error("cannot write " + path_to_utf8(path));
}

}  // namespace zq::app
