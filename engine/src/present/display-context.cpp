/*
 * Keeps an 8-bit picture with its palette, colour tables and cursor, and hands finished frames to
 * a hook. Some functions take the context; others work on the one bound to the calling thread and
 * do nothing, or answer false or zero, when there is none. `start_display` turns the requests into
 * flags, allocates the tables and lets `init_display` make the back buffer. Drawing goes to the
 * active surface if one is in use, else to the back buffer; `draw_frame` brings the two together,
 * adds the cursor and presents.
 */
#include "present/display-context.h"

#include <algorithm>
#include <cstring>
#include <new>

#include "present/sprites/sprite-drawing.h"

namespace zq::present {
namespace {

// Each thread has its own binding and starts without one. The context isn't owned, so it must be
// unbound before it goes away.
thread_local DisplayContext* bound = nullptr;

void present_back_buffer(DisplayContext& context) {
  const Surface& back = context.back_buffer;
  if (!context.present_hook || !back.pixels) return;
  context.present_hook(context.user_data, back.pixels, back.pitch, back.width, back.height, context.palette);
}

// Each request but the first has its flag one bit higher.
constexpr u16 all_requests = 0x3FF, foreign_flags = 0xF000;

// Places in `table_storage`, which owns the memory; the table pointers of the context merely look
// into it and change together with it.
enum TableSlot : std::size_t { alpha, shade, light, gray, blue };

void load_table(DisplayContext& context, u8*& table, TableSlot slot, std::size_t size) {
  // Without memory the table pointer becomes null while its flag stays set, so users must ask for
  // both. The zeros are no useful table yet: the builders or a file fill it afterwards.
  context.table_storage[slot].reset(new (std::nothrow) u8[size]{});
  table = context.table_storage[slot].get();
}
void free_table(DisplayContext& context, u8*& table, TableSlot slot) {
  context.table_storage[slot].reset();
  table = nullptr;
}

PaletteEntry with_gamma(const PaletteEntry& entry, f32 factor) {
  return {gamma_channel(entry.red, factor), gamma_channel(entry.green, factor), gamma_channel(entry.blue, factor), 0};
}

}  // namespace

void bind_display(DisplayContext* context) { bound = context; }
DisplayContext* display_context() { return bound; }

i32 display_width() { return bound ? bound->width : 0; }
i32 display_height() { return bound ? bound->height : 0; }
// Not called by the engine.
i32 display_reserved_word() { return bound ? bound->reserved_word : 0; }

bool lock_display_surface(Surface& out) {
  if (!bound) return false;
  // Copies the description, not the pixels. A copy of the back buffer's goes stale when
  // `init_display` allocates its storage anew.
  out = bound->active_in_use && bound->active_surface ? *bound->active_surface : bound->back_buffer;
  return true;
}

bool unlock_display_surface() { return bound != nullptr; }

// Not called by the engine.
bool copy_back_buffer_descriptor(Surface& out) {
  if (!bound) return false;
  out = bound->back_buffer;
  return true;
}

void set_active_surface(const Surface* surface) {
  if (!bound) return;
  // The address is kept, so the surface must live until another is set or the use ends.
  // `end_active_surface` leaves the address and only lowers the flag.
  bound->active_surface = surface;
  bound->active_in_use = true;
}

void end_active_surface() {
  if (bound) bound->active_in_use = false;
}

void set_offscreen_buffer(const Surface* surface) {
  if (bound) bound->offscreen = surface;
}

bool set_session_flag(u32 flag) {
  if (!bound) return false;
  // Bits of `flag` other than session_active are dropped, and the other flags of the context stay.
  bound->flags = static_cast<u16>((bound->flags & ~session_active) | (flag & session_active));
  return flag == 0 || bound->acquired;
}

// Not called by the engine.
void set_cursor_overlay_visible(bool visible) {
  if (bound) bound->cursor_visible = visible;
}

bool clear_surface(const Surface* surface, u8 index) {
  Surface display;
  if (!surface) {
    if (!lock_display_surface(display)) return false;
    surface = &display;
  }
  // Fills whole rows by pitch, with the padding at their ends. A surface without pixels or with no
  // size is left alone and still counts as cleared.
  if (surface->pixels && surface->height > 0 && surface->pitch > 0)
    std::memset(surface->pixels, index,
                static_cast<std::size_t>(surface->height) * static_cast<std::size_t>(surface->pitch));
  return true;
}

// Not called by the engine.
bool present_dirty_rects(const Rect32&, const Rect32&) {
  if (!bound) return false;
  present_back_buffer(*bound);
  return true;
}

// Not called by the engine.
void unwind_surface_locks() {
  if (!bound) return;
  while (bound->lock_depth > 0) {
    const i32 depth = bound->lock_depth;
    // Depths beyond 9 share the last mark.
    if (bound->lock_marks[static_cast<std::size_t>(std::min(depth, 9))]) present_back_buffer(*bound);
    // The present hook may have changed the depth itself; then it isn't lowered a second time.
    if (bound->lock_depth == depth) --bound->lock_depth;
  }
}

void draw_cursor_overlay(DisplayContext& context, const Surface& surface) {
  if (!context.cursor_enabled || !context.cursor_visible || !context.cursor_sprite || !context.cursor_save) return;
  const Sprite& cursor = *context.cursor_sprite;
  // The save surface takes the size of the present cursor but keeps its pixels, which must have
  // room for width times height bytes.
  init_surface(*context.cursor_save, cursor.width, cursor.height, cursor.width, context.cursor_save->pixels);
  context.cursor_save_x = context.cursor_x - cursor.origin_x;
  context.cursor_save_y = context.cursor_y - cursor.origin_y;
  // What lies under the cursor is saved before the cursor is drawn over it. With the cursor at x
  // 100 and an origin_x of 4, cursor_save_x is 96 and the copy gets -96.
  copy_surface_clipped(*context.cursor_save, surface, -context.cursor_save_x, -context.cursor_save_y);
  draw_sprite(&surface, &cursor, context.cursor_x, context.cursor_y);
}

void draw_frame() {
  if (!bound) return;
  // The picture must come before the cursor, or it would cover it. The cursor goes into the back
  // buffer, so the active surface stays without it.
  if (bound->active_in_use && bound->active_surface) blit_surface(&bound->back_buffer, bound->active_surface, 0, 0);
  draw_cursor_overlay(*bound, bound->back_buffer);
  present_back_buffer(*bound);
}

void reset_view_defaults(DisplayContext& context) {
  context.requested_flags &= static_cast<u16>(~all_requests);
  context.requested_width = 640;
  context.requested_height = 480;
  context.gamma = 1;
  // The right and bottom edges belong to the view, hence 639 and 479 for 640 by 480.
  context.default_view = {0, 0, 639, 479};
}

bool start_display(DisplayContext& context) {
  const u16 asked = context.requested_flags;
  context.offscreen = nullptr;
  context.active_in_use = false;
  context.width = context.requested_width;
  context.height = context.requested_height;
  // A request at one bit raises the flag at the next. Acquiring is left out of the shift, because
  // `init_display` sets that flag itself once the mode hook has had its say; until then the
  // earlier state is carried over.
  context.flags = static_cast<u16>((context.flags & (display_acquired | foreign_flags)) |
                                   ((asked & all_requests & ~request_acquire) << 1) | session_active);
  const auto start_table = [&](u16 bit, auto load, auto free) {
    (context.flags & bit) ? load(context) : free(context);
  };
  start_table(shade_table_present, load_shade_table, free_shade_table);
  if (context.flags & alpha_table_present) load_alpha_table(context);
  start_table(light_table_present, load_light_table, free_light_table);
  start_table(gray_table_present, load_gray_table, free_gray_table);
  start_table(blue_table_present, load_blue_table, free_blue_table);
  // Without a wanted back buffer the start ends well here, with no call of the mode hook and no
  // palette applied.
  if (!(context.flags & back_buffer_wanted)) return true;
  context.view_rect = context.default_view;
  return init_display(context, asked & request_acquire);
}

bool init_display(DisplayContext& context, bool acquire) {
  // Cleared first, so that a refused mode leaves the display not acquired.
  context.acquired = false;
  // A refusal by the hook counts only when the display is to be acquired; otherwise the buffer is
  // made all the same.
  if (context.mode_hook && !context.mode_hook(context.user_data, context.width, context.height, 8) && acquire)
    return false;
  // Rounds the row length up to a multiple of 4: 640 stays 640, and 641 becomes 644. A negative
  // width gives 0.
  const i32 pitch = std::max(context.width + 3, 0) & ~3;
  context.back_storage.assign(static_cast<std::size_t>(std::max(context.height, 0)) * static_cast<std::size_t>(pitch),
                              0);
  init_surface(context.back_buffer, context.width, context.height, pitch,
               context.back_storage.empty() ? nullptr : context.back_storage.data());
  if (acquire) {
    context.flags |= display_acquired;
    context.acquired = true;
    if (context.offscreen) copy_surface_clipped(context.back_buffer, *context.offscreen, 0, 0);
  } else {
    context.flags &= static_cast<u16>(~display_acquired);
  }
  // Source and stored entries are the same array here, so each entry is written back onto itself;
  // the point is to work out the palette again with the present gamma.
  apply_palette_entries(context, context.entries.data(), 0, 256, context.palette);
  return true;
}

bool set_display_size(DisplayContext& context, i32 width, i32 height) {
  context.width = width;
  context.height = height;
  // The size may change, but whether the display is acquired is asked for again as it was.
  return init_display(context, context.flags & display_acquired);
}

// Not called by the engine.
bool reinit_display(DisplayContext& context) { return init_display(context, !(context.flags & display_acquired)); }

void shutdown_display(DisplayContext& context) {
  if (context.flags & shade_table_present) free_shade_table(context);
  if (context.flags & alpha_table_present) free_alpha_table(context);
  if (context.flags & light_table_present) free_light_table(context);
  if (context.flags & gray_table_present) free_gray_table(context);
  if (context.flags & blue_table_present) free_blue_table(context);
  context.back_buffer = {};
  context.back_storage.clear();
  context.acquired = false;
}

void create_offscreen_surface(OffscreenSurface& offscreen) {
  offscreen.storage.assign(
      static_cast<std::size_t>(std::max(offscreen.width, 0)) * static_cast<std::size_t>(std::max(offscreen.height, 0)),
      0);
  offscreen.surface = {};
  init_surface(offscreen.surface, offscreen.width, offscreen.height, offscreen.width,
               offscreen.storage.empty() ? nullptr : offscreen.storage.data());
  offscreen.active = true;
  // The bound context keeps the address of `offscreen.surface`, so the object must not move or go
  // away before `destroy_offscreen_surface`.
  set_offscreen_buffer(&offscreen.surface);
}

void destroy_offscreen_surface(OffscreenSurface& offscreen) {
  offscreen.storage = {};
  offscreen.surface = {};
  offscreen.active = false;
  // The bound context must let go of the surface both as offscreen buffer and as active surface,
  // since its pixels have just been freed.
  set_offscreen_buffer(nullptr);
  end_active_surface();
}

// Not called by the engine.
void use_standard_offscreen(DisplayContext& context, OffscreenSurface& offscreen) {
  offscreen.width = 640;
  offscreen.height = 480;
  // At the standard size already, nothing is rebuilt; just the wanted size has been noted.
  if (context.width == 640 && context.height == 480) return;
  destroy_offscreen_surface(offscreen);
  // The context need not be the thread's own, and the old picture is gone.
  context.offscreen = nullptr;
  // The display is resized before the new surface exists, so `init_display` has no offscreen
  // picture to copy.
  set_display_size(context, 640, 480);
  create_offscreen_surface(offscreen);
  set_active_surface(&offscreen.surface);
}

u32 add_display_mode(DisplayModeList& list, u32 width, u32 height) {
  // A full list stays as it is, and the unchanged count is the only sign.
  if (list.count < list.modes.size()) list.modes[list.count++] = {width, height, 0};
  return list.count;
}

// Not called by the engine.
i32 accept_display_mode(DisplayModeList& list, const DisplayMode& mode, u32 bits) {
  if (bits == 8 && list.count < list.modes.size()) list.modes[list.count++] = mode;
  return 1;
}

// Not called by the engine.
i32 scan_display_modes(DisplayModeList& list, u32 max_width, u32 max_height) {
  list.count = 0;
  for (const auto& [width, height] : {std::pair{640u, 480u}, {800, 600}, {1024, 768}})
    add_display_mode(list, width, height);
  // The larger two need room in both directions: limits of 1600 by 1024 add 1280 by 1024 but not
  // 1600 by 1200.
  for (const auto& [width, height] : {std::pair{1280u, 1024u}, {1600, 1200}})
    if (max_width >= width && max_height >= height) add_display_mode(list, width, height);
  return 1;
}

u8 gamma_channel(u8 channel, f32 factor) {
  // The result is held between 0 and 255: 100 by 1.5 gives 150, 200 by 1.5 gives 255.
  return static_cast<u8>(std::clamp(trunc_i32(f64{static_cast<f64>(channel)} * factor, 255), 0, 255));
}

bool apply_palette_entries(DisplayContext& context, const PaletteEntry* entries, i32 first, i32 count, Palette& out) {
  if (count <= 0) return true;
  // Written as a subtraction so that a huge count can't overflow a sum. From 250 on, 6 entries fit
  // and 7 are refused before any is stored.
  if (first < 0 || first > 256 || count > 256 - first) return false;
  for (i32 i = 0; i < count; ++i) {
    const auto index = static_cast<std::size_t>(first + i);
    const PaletteEntry entry = entries[i];
    // The colour is stored without gamma. `set_palette_gamma` starts from these, so repeated
    // changes don't pile up.
    context.entries[index] = entry;
    out[index] = with_gamma(entry, context.gamma);
  }
  return true;
}

void set_palette_gamma(DisplayContext& context, f32 factor, Palette& out) {
  context.gamma = factor;
  for (std::size_t i = 0; i < 256; ++i) out[i] = with_gamma(context.entries[i], factor);
}

void load_alpha_table(DisplayContext& context) { load_table(context, context.alpha_table, alpha, alpha_table_bytes); }
void load_shade_table(DisplayContext& context) { load_table(context, context.shade_table, shade, row_table_bytes); }
void load_light_table(DisplayContext& context) { load_table(context, context.light_table, light, row_table_bytes); }
void load_gray_table(DisplayContext& context) { load_table(context, context.gray_table, gray, 256); }
void load_blue_table(DisplayContext& context) { load_table(context, context.blue_table, blue, 256); }
void free_alpha_table(DisplayContext& context) { free_table(context, context.alpha_table, alpha); }
void free_shade_table(DisplayContext& context) { free_table(context, context.shade_table, shade); }
void free_light_table(DisplayContext& context) { free_table(context, context.light_table, light); }
void free_gray_table(DisplayContext& context) { free_table(context, context.gray_table, gray); }
void free_blue_table(DisplayContext& context) { free_table(context, context.blue_table, blue); }

}  // namespace zq::present
