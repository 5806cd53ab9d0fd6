// Display context: the state of one 8-bit display, which each thread that draws binds first.
#pragma once

#include <array>
#include <memory>

#include "present/surface.h"

namespace zq::present {

// Bits of `DisplayContext::flags`.
enum DisplayFlag : u16 {
  session_active = 1 << 0,
  display_acquired = 1 << 1,
  back_buffer_wanted = 1 << 2,
  alpha_table_present = 1 << 5,
  shade_table_present = 1 << 6,
  light_table_present = 1 << 7,
  gray_table_present = 1 << 8,
  blue_table_present = 1 << 9,
};

// Bits of `DisplayContext::requested_flags`.
enum DisplayRequest : u16 {
  request_acquire = 1 << 0,
  request_back_buffer = 1 << 1,
  request_alpha_table = 1 << 4,
  request_shade_table = 1 << 5,
  request_light_table = 1 << 6,
  request_gray_table = 1 << 7,
  request_blue_table = 1 << 8,
};

inline constexpr std::size_t alpha_table_bytes = 65'536;  // 256 x 256
inline constexpr std::size_t row_table_bytes = 8'192;     // 32 rows of 256

struct DisplayContext {
  // Takes a finished frame.
  using PresentHook = void (*)(void* user_data, const u8* pixels, i32 pitch, i32 width, i32 height,
                               const Palette& palette);
  using ModeHook = bool (*)(void* user_data, i32 width, i32 height, i32 bits);

  void* user_data = nullptr;  // for both hooks
  PresentHook present_hook = nullptr;
  ModeHook mode_hook = nullptr;
  std::vector<u8> back_storage;
  Palette palette{};  // after gamma
  Surface back_buffer;
  const Surface* offscreen = nullptr;  // copied into a freshly acquired back buffer
  bool acquired = false;
  Rect32 view_rect;
  const Surface* active_surface = nullptr;  // what is drawn on while `active_in_use`

  // Null where there is none. They may point at tables that the caller owns; the loaders below point them at
  // `table_storage`. A table counts only together with its bit in `flags`.
  u8* alpha_table = nullptr;
  u8* shade_table = nullptr;
  u8* light_table = nullptr;
  u8* gray_table = nullptr;
  u8* blue_table = nullptr;

  i32 width = 0, height = 0;
  bool active_in_use = false;
  i32 reserved_word = 0;
  u16 flags = 0;

  i32 cursor_x = 0, cursor_y = 0;
  const Sprite* cursor_sprite = nullptr;
  i32 cursor_save_x = 0, cursor_save_y = 0;
  Surface* cursor_save = nullptr;  // takes what lies under the cursor; its pixels must have room for the sprite
  bool cursor_enabled = false, cursor_visible = false;  // drawn when both are true

  Rect32 default_view;
  i32 requested_width = 0, requested_height = 0;
  u16 requested_flags = 0;

  const u8* font = nullptr;  // bytes of an FNT font
  i32 text_fg = 0, text_bg = 0;
  i32 text_transparent = 0;  // the text colour that is not written

  Palette entries{};  // as handed in, before gamma
  f32 gamma = 0;
  std::array<u8, 10> lock_marks{};  // by depth of nesting, 1 to 9: present this level when it is unwound
  i32 lock_depth = 0;

  std::array<std::unique_ptr<u8[]>, 5> table_storage;  // alpha, shade, light, gray, blue
};

void bind_display(DisplayContext* context);  // for the calling thread; null unbinds
DisplayContext* display_context();

i32 display_width();  // 0 without a context, like all that follows
i32 display_height();
i32 display_reserved_word();

// Gives a view of what is drawn on now: the active surface or the back buffer.
bool lock_display_surface(Surface& out);
bool unlock_display_surface();
bool copy_back_buffer_descriptor(Surface& out);
void set_active_surface(const Surface* surface);  // stays the caller's and must outlive its use
void end_active_surface();
void set_offscreen_buffer(const Surface* surface);
inline i32 restore_surfaces() { return 0; }
bool set_session_flag(u32 flag);  // false while the display is not acquired
void set_cursor_overlay_visible(bool visible);
bool clear_surface(const Surface* surface, u8 index);                 // null: what is drawn on now
bool present_dirty_rects(const Rect32& first, const Rect32& second);  // always the whole back buffer
void unwind_surface_locks();
void draw_frame();
void draw_cursor_overlay(DisplayContext& context, const Surface& surface);

// The life of a display.
void reset_view_defaults(DisplayContext& context);
bool start_display(DisplayContext& context);
bool init_display(DisplayContext& context, bool acquire);
bool set_display_size(DisplayContext& context, i32 width, i32 height);
bool reinit_display(DisplayContext& context);  // acquired becomes not acquired, and the other way round
void shutdown_display(DisplayContext& context);

struct OffscreenSurface {
  std::vector<u8> storage;
  Surface surface;
  bool active = false;
  i32 width = 0, height = 0;
};
void create_offscreen_surface(OffscreenSurface& offscreen);
void destroy_offscreen_surface(OffscreenSurface& offscreen);
void use_standard_offscreen(DisplayContext& context, OffscreenSurface& offscreen);  // 640 x 480

struct DisplayMode {
  u32 width = 0, height = 0, detail = 0;
};
struct DisplayModeList {
  u32 count = 0;
  std::array<DisplayMode, 16> modes{};
};
u32 add_display_mode(DisplayModeList& list, u32 width, u32 height);
i32 accept_display_mode(DisplayModeList& list, const DisplayMode& mode, u32 bits);  // takes those of 8 bits a pixel
i32 scan_display_modes(DisplayModeList& list, u32 max_width, u32 max_height);

u8 gamma_channel(u8 channel, f32 factor);
// Stores the entries and writes them with gamma into `out`. False when they don't fit behind `first`.
bool apply_palette_entries(DisplayContext& context, const PaletteEntry* entries, i32 first, i32 count, Palette& out);
void set_palette_gamma(DisplayContext& context, f32 factor, Palette& out);
inline bool set_display_palette(const DisplayContext& context) { return context.present_hook != nullptr; }

// Zeros, or no table when there is no memory for it. What fills them: present/colour-tables.h.
void load_alpha_table(DisplayContext& context);
void load_shade_table(DisplayContext& context);
void load_light_table(DisplayContext& context);
void load_gray_table(DisplayContext& context);
void load_blue_table(DisplayContext& context);
void free_alpha_table(DisplayContext& context);
void free_shade_table(DisplayContext& context);
void free_light_table(DisplayContext& context);
void free_gray_table(DisplayContext& context);
void free_blue_table(DisplayContext& context);

}  // namespace zq::present
