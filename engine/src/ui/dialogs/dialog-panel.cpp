#include "ui/dialogs/dialog-panel.h"

#include <algorithm>

#include "formats/palette.h"
#include "present/display-context.h"
#include "present/rectangles.h"
#include "ui/dialogs/dialog-art.h"
#include "ui/frontend-renderer/picture-drawing.h"
#include "ui/gadget-render/panel-drawing.h"
#include "ui/gadgets/panel-input.h"

namespace zq::ui::frontend_dialogs {
namespace {

namespace attrib = gui_layout::attrib;
namespace kinds = gui_layout::kinds;
using gui_input::GadgetPanel;
using gui_input::GadgetRecord;

constexpr u32 placement = flag::centred | flag::not_drawn | flag::shades_below | flag::beside_column;
constexpr u8 message_edge[3] = {90, 111, 111}, message_line[3] = {142, 123, 70}, message_face[3] = {24, 29, 32};

// The display that dialogs draw on, as large as the frame and bound only while one does.
class DialogDisplay {
 public:
  DialogDisplay(DialogArt& art, i32 width, i32 height) : before_(present::display_context()) {
    if (surface_.surface.width != width || surface_.surface.height != height) {
      surface_ = present::create_surface(width, height);
    }
    display_.width = width;
    display_.height = height;
    display_.light_table = art.light.data();
    display_.shade_table = art.shade.data();
    display_.flags = present::light_table_present | present::shade_table_present;
    display_.active_surface = &surface_.surface;
    display_.active_in_use = true;
    present::bind_display(&display_);
  }
  ~DialogDisplay() { present::bind_display(before_); }
  DialogDisplay(const DialogDisplay&) = delete;
  DialogDisplay& operator=(const DialogDisplay&) = delete;

  const Surface& surface() const { return surface_.surface; }

 private:
  static thread_local present::SurfaceBuffer surface_;  // frames rarely change their size
  present::DisplayContext display_;
  present::DisplayContext* before_;
};
thread_local present::SurfaceBuffer DialogDisplay::surface_;

template <class Copy>
void each_row(const Surface& surface, IndexedArea& area, Copy copy) {
  const auto width = static_cast<std::size_t>(area.rect.right - area.rect.left + 1);
  u8* row = area.pixels.data();
  for (i32 y = area.rect.top; y <= area.rect.bottom; ++y, row += width) {
    copy(surface.pixels + static_cast<std::ptrdiff_t>(y) * surface.pitch + area.rect.left, row, width);
  }
}

void paint_message_face(Dialog& dialog) {
  const i32 width = dialog.root().common.width, height = dialog.root().common.height;
  if (width <= 0 || height <= 0) return;
  if (dialog.background.surface.width == width && dialog.background.surface.height == height) return;
  dialog.background = present::create_surface(width, height);
  const auto& palette = dialog.resources.palette;
  const auto fill = [&](const Rect32& rect, const u8* colour) {
    present::fill_clipped_rect(&dialog.background.surface, rect, frontend_renderer::nearest_index(palette, colour));
  };
  fill({0, 0, width - 1, height - 1}, message_edge);
  fill({1, 1, width - 2, height - 2}, message_face);
  fill({1, 1, width - 2, 1}, message_line);
}

bool takes_quick_keys(const Dialog& dialog) {
  return dialog.kind == DialogKind::continue_watching || dialog.kind == DialogKind::panel;
}

void set_button_states(const Dialog& dialog, GadgetPanel& panel) {
  for (i32 i = 1; i <= gui_input::last_gadget(panel); ++i) {
    GadgetRecord& gadget = gui_input::gadget_at(panel, i);
    if (gadget.kind != kinds::button) continue;
    gadget.button.stage = dialog.stages[static_cast<std::size_t>(i)];
    gadget.button.status = dialog.pressed == i && dialog.hover == i;
    if (takes_quick_keys(dialog)) continue;
    gadget.attribs |= attrib::no_quick_key;  // none is underlined that does nothing
    gadget.button.quick_key = 0;
  }
}

void share_focus(Dialog& dialog, GadgetPanel& panel) {
  if (dialog.has_focus) {
    panel.owner->focus = dialog.focus;
  } else {
    dialog.focus = panel.owner->focus;
    dialog.has_focus = true;
  }
}

}  // namespace

Rect32 face_area(const Dialog& dialog, i32 frame_width, i32 frame_height) {
  const auto& panel = dialog.root().common;
  return {std::max<i32>(panel.xpos, 0), std::max<i32>(panel.ypos, 0),
          std::min(frame_width, panel.xpos + panel.width) - 1, std::min(frame_height, panel.ypos + panel.height) - 1};
}

const char* render_panel(Dialog& dialog, i32 frame_width, i32 frame_height, IndexedArea& area) {
  DialogArt* art = current_dialog_art();
  if (!art) return "GUI art is not loaded";
  const DialogDisplay display{*art, frame_width, frame_height};
  each_row(display.surface(), area,
           [](u8* pixels, const u8* row, std::size_t width) { std::copy_n(row, width, pixels); });

  GadgetPanel panel;
  gui_input::init_gadget_panel(panel);
  gadget_render::bind_renderer(panel, art->renderer);
  gui_input::set_gaf_path(panel, "anims");
  panel.default_font = art->comix.empty() ? nullptr : art->comix.data();
  panel.fonts = {&art->font, art->label_font.sequences.empty() ? &art->font : &art->label_font, nullptr, &art->font};
  panel.default_art = art->common;
  panel.reset_quick_keys = false;
  for (std::size_t i = 0; i < 256; ++i) panel.colour_table[i] = static_cast<u8>(i);

  const bool message_box = dialog.kind == DialogKind::message_box;
  if (message_box) paint_message_face(dialog);
  const u32 flags = (dialog.flags & ~placement) | (message_box ? flag::bare : 0);
  if (!gui_input::load_panel(panel, dialog.resources.layout, dialog.name, flags | flag::not_drawn)) {
    return "the panel records cannot be loaded";
  }
  if ((flags & flag::bare) && dialog.background.surface.pixels) panel.owner->backdrop = &dialog.background.surface;
  set_button_states(dialog, panel);
  share_focus(dialog, panel);
  if (!gadget_render::draw_panel(art->renderer, panel, flags | flag::opening))
    return "the panel does not fit the frame";
  gadget_render::blit_panel_stack(panel, display.surface(), nullptr);
  each_row(display.surface(), area,
           [](const u8* pixels, u8* row, std::size_t width) { std::copy_n(pixels, width, row); });
  gadget_render::draw_panel(art->renderer, panel, flag::closing);
  return nullptr;
}

i32 press_panel_key(Dialog& dialog, i32 key, bool shift) {
  GadgetPanel panel;
  panel.hooks.host = &shift;
  panel.hooks.key_down = [](void* host, gui_input::ControlKey asked) {
    return asked == gui_input::ControlKey::shift && *static_cast<bool*>(host);
  };
  if (!gui_input::load_panel(panel, dialog.resources.layout, dialog.name, flag::not_drawn)) return -1;
  if (dialog.has_focus) panel.owner->focus = dialog.focus;
  gui_input::dispatch_key(panel, key);
  dialog.focus = panel.owner->focus;
  dialog.has_focus = true;
  return panel.activated;
}

}  // namespace zq::ui::frontend_dialogs
