/*
 * Gives a dialog a live gadget panel, feeds it input and draws it into the frame. `live_panel`
 * builds the panel from the dialog's layout when it's first needed. The send functions put an
 * event into a queue and run one update, during which the panel fetches the event through its
 * hooks; an activated gadget's index comes back as the result, or -1. Focus is copied back to the
 * dialog after each update, and button stages go from the dialog to the panel before each drawing.
 * `render_panel` works on a private surface, with the frame's pixels copied in and out.
 */
#include "ui/dialogs/dialog-panel.h"

#include <algorithm>

#include "base/game-loop.h"
#include "base/measures.h"
#include "formats/pictures/palette.h"
#include "platform/processes/threads.h"
#include "present/display-context.h"
#include "present/rectangles.h"
#include "ui/dialogs/dialog-art.h"
#include "ui/frontend-renderer/picture-drawing.h"
#include "ui/gadget-render/panel-drawing.h"
#include "ui/gadgets/panel-input.h"
#include "ui/services/clipboard.h"

namespace zq::ui::frontend_dialogs {
namespace {

namespace attrib = gui_layout::attrib;
namespace kinds = gui_layout::kinds;
using gui_input::GadgetPanel;
using gui_input::GadgetRecord;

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

  const zq::Surface& surface() const { return surface_.surface; }

 private:
  static thread_local present::SurfaceBuffer surface_;  // frames rarely change their size
  present::DisplayContext display_;
  present::DisplayContext* before_;
};
thread_local present::SurfaceBuffer DialogDisplay::surface_;

// Both edges of the rectangle are inclusive: from 10 to 19 is a width of 10. The area's pixels are
// packed row after row, while the surface has its own pitch. `copy` decides the direction, and the
// area must hold width times height pixels.
template <class Copy>
void each_row(const zq::Surface& surface, IndexedArea& area, Copy copy) {
  const auto width = static_cast<std::size_t>(area.rect.right - area.rect.left + 1);
  u8* row = area.pixels.data();
  for (i32 y = area.rect.top; y <= area.rect.bottom; ++y, row += width) {
    copy(surface.pixels + static_cast<std::ptrdiff_t>(y) * surface.pitch + area.rect.left, row, width);
  }
}

void paint_message_face(Dialog& dialog) {
  const i32 width = dialog.root().common.width, height = dialog.root().common.height;
  if (width <= 0 || height <= 0) return;
  // The face depends only on size and palette, so an unchanged size keeps the one painted before.
  if (dialog.background.surface.width == width && dialog.background.surface.height == height) return;
  dialog.background = present::create_surface(width, height);
  const auto& palette = dialog.palette;
  const auto fill = [&](const Rect32& rect, const u8* colour) {
    present::fill_clipped_rect(&dialog.background.surface, rect, frontend_renderer::nearest_index(palette, colour));
  };
  // The order matters, as each fill covers part of the last. For a box 100 wide, the edge stays
  // visible at columns 0 and 99, the face fills 1 to 98, and the line lies on the face's top row.
  fill({0, 0, width - 1, height - 1}, message_edge);
  fill({1, 1, width - 2, height - 2}, message_face);
  fill({1, 1, width - 2, 1}, message_line);
}

// Between two frames the program may have changed them.
void set_button_states(const Dialog& dialog, GadgetPanel& panel) {
  for (std::size_t i = 1; i < dialog.stages.size(); ++i) {
    GadgetRecord& gadget = panel.owner->records[i];
    if (gadget.kind == kinds::button) gadget.button.stage = dialog.stages[i];
  }
}

DialogPanel& live_of(void* host) { return *static_cast<DialogPanel*>(host); }

// The queue must not be empty; the hooks check that before they call.
template <class Item>
Item take(std::deque<Item>& queue) {
  const Item item = queue.front();
  queue.pop_front();
  return item;
}

void bind_input(DialogPanel& live) {
  gui_input::PanelHooks& hooks = live.panel.hooks;
  // A plain pointer, which the hooks use on every call, so the `DialogPanel` must not move while
  // its panel lives.
  hooks.host = &live;
  hooks.draw_panel = nullptr;  // it's drawn with every frame anyway
  hooks.clock = [](void*) {
    return static_cast<i32>(base::game_loop::scaled_clock(platform::tick_ms(), ticks_a_second));
  };
  // Zero means that no key is waiting, for taking and for peeking alike.
  hooks.take_key = [](void* host) { return live_of(host).keys.empty() ? 0 : take(live_of(host).keys); };
  hooks.peek_key = [](void* host) { return live_of(host).keys.empty() ? 0 : live_of(host).keys.front(); };
  // Only Shift is reported as held. Other control keys reach the panel through the queue.
  hooks.key_down = [](void* host, gui_input::ControlKey key) {
    return key == gui_input::ControlKey::shift && live_of(host).shift;
  };
  hooks.clipboard_text = [](void*) { return services::clipboard_line(); };
  hooks.poll_pointer = [](void* host, gui_input::PointerEvent& event) {
    if (live_of(host).pointer.empty()) return false;
    event = take(live_of(host).pointer);
    return true;
  };
}

// Null when the dialog can't come to life.
DialogPanel* live_panel(Dialog& dialog) {
  if (dialog.live) return dialog.live.get();
  DialogArt* art = current_dialog_art();
  if (!art) return nullptr;
  // On the heap, so the address given to the hooks stays the same when the pointer is moved into
  // the dialog below.
  auto live = std::make_shared<DialogPanel>();
  GadgetPanel& panel = live->panel;
  gui_input::init_gadget_panel(panel);
  gadget_render::bind_renderer(panel, art->renderer);
  bind_input(*live);
  gui_input::set_gaf_path(panel, "anims");
  panel.default_font = art->comix.empty() ? nullptr : art->comix.data();
  // Without label sequences the ordinary font takes the labels' place.
  panel.fonts = {&art->font, art->label_font.sequences.empty() ? &art->font : &art->label_font, nullptr, &art->font};
  panel.default_art = art->common;
  panel.reset_quick_keys = false;
  std::ranges::copy(remap_palette(dialog.resources.palette, dialog.palette), std::begin(panel.colour_table));
  // On failure nothing is stored in the dialog, so the next call tries again from the start.
  if (!gui_input::load_panel(panel, dialog.resources.layout, dialog.name, flag::not_drawn)) return nullptr;
  panel.owner->keys_from_queue = true;
  // A focus the dialog already has outlives a newly built panel. A negative one means that the
  // panel's own choice is taken over instead.
  if (dialog.focus >= 0) panel.owner->focus = dialog.focus;
  dialog.focus = panel.owner->focus;
  panel.owner->on_activate = [](GadgetPanel& activated) {
    // Hooks can't return the index to the caller, so it's left in the live panel, where `update`
    // picks it up.
    live_of(activated.hooks.host).activated = activated.activated;
    gui_input::clear_activation(activated);  // the dialog decides whether it closes
  };
  dialog.live = std::move(live);
  return dialog.live.get();
}

i32 update(Dialog& dialog, DialogPanel& live) {
  // Reset first, or an update in which nothing happens would report the last press again.
  live.activated = -1;
  live.panel.dirty = false;
  gui_input::update_panel(live.panel);
  dialog.focus = live.panel.owner->focus;
  return live.activated;
}

}  // namespace

// Clipped to the frame, with inclusive right and bottom edges: a panel at -10 with a width of 100
// covers columns 0 to 89.
Rect32 face_area(const Dialog& dialog, i32 frame_width, i32 frame_height) {
  const auto& panel = dialog.root().common;
  return {std::max<i32>(panel.xpos, 0), std::max<i32>(panel.ypos, 0),
          std::min(frame_width, panel.xpos + panel.width) - 1, std::min(frame_height, panel.ypos + panel.height) - 1};
}

// Null means success; otherwise the result says what went wrong, and the area keeps its old
// pixels.
const char* render_panel(Dialog& dialog, i32 frame_width, i32 frame_height, IndexedArea& area) {
  DialogArt* art = current_dialog_art();
  if (!art) return "GUI art is not loaded";
  DialogPanel* live = live_panel(dialog);
  if (!live) return "the panel records cannot be loaded";
  const DialogDisplay display{*art, frame_width, frame_height};
  // The frame's pixels go in first, so that what the panel leaves uncovered comes back unchanged
  // at the end.
  each_row(display.surface(), area,
           [](u8* pixels, const u8* row, std::size_t width) { std::copy_n(row, width, pixels); });

  const bool message_box = dialog.kind == DialogKind::message_box;
  if (message_box) paint_message_face(dialog);
  // A message box counts as bare whatever its flags say, so that the face painted above serves as
  // its backdrop.
  const u32 flags = (dialog.flags & flag::bare) | (message_box ? flag::bare : 0);
  GadgetPanel& panel = live->panel;
  GadgetRecord& header = panel.owner->records[0];
  header.x = dialog.root().common.xpos;  // the frame may have another size now
  header.y = dialog.root().common.ypos;
  panel.owner->backdrop =
      (flags & flag::bare) && dialog.background.surface.pixels ? &dialog.background.surface : nullptr;
  set_button_states(dialog, panel);
  // What lies under the panel may have changed since the last frame, so the ground is taken anew
  // before a redraw.
  if (live->drawn) gadget_render::take_ground(panel);
  const u32 how = flags | (live->drawn ? flag::redraw : flag::opening);
  if (!gadget_render::draw_panel(art->renderer, panel, how)) return "the panel does not fit the frame";
  // The exchange comes first in the condition, so the panel counts as drawn even without
  // `on_open`. The hook runs once for this live panel and may change it, so it's drawn again
  // within the same frame.
  if (!std::exchange(live->drawn, true) && dialog.on_open) {
    dialog.on_open(panel);
    gadget_render::take_ground(panel);
    gadget_render::draw_panel(art->renderer, panel, flags | flag::redraw);
  }
  panel.owner->redraw = true;
  gadget_render::blit_panel_stack(panel, display.surface(), nullptr);
  each_row(display.surface(), area,
           [](const u8* pixels, u8* row, std::size_t width) { std::copy_n(pixels, width, row); });
  return nullptr;
}

i32 send_panel_pointer(Dialog& dialog, const gui_input::PointerEvent& event) {
  DialogPanel* live = live_panel(dialog);
  if (!live) return -1;
  live->pointer.push_back(event);
  return update(dialog, *live);
}

// Never builds a panel: a dialog that has not come to life has nothing to go on with.
i32 tick_panel(Dialog& dialog) { return dialog.live ? update(dialog, *dialog.live) : -1; }

i32 send_panel_key(Dialog& dialog, i32 key, bool shift) {
  DialogPanel* live = live_panel(dialog);
  if (!live) return -1;
  live->shift = shift;
  // One key for one update. What the panel doesn't take is cleared afterwards, or it would turn up
  // in the next update, perhaps with another Shift state.
  live->keys = {key};
  const i32 activated = update(dialog, *live);
  live->keys.clear();
  return activated;
}

void let_go_of_panel(Dialog& dialog) {
  // The exchange comes first, so `held` is cleared even when there's no live panel, and a second
  // call does nothing.
  if (!std::exchange(dialog.held, false) || !dialog.live) return;
  GadgetPanel& panel = dialog.live->panel;
  panel.buttons_held = 0;
  panel.knob_drag = false;
  if (panel.captured < 0) return;
  GadgetRecord& gadget = panel.owner->records[static_cast<std::size_t>(panel.captured)];
  if (gadget.kind == kinds::text_box) return;  // the player goes on typing
  // Puts back the status noted for the press, so that a button let go this way neither stays
  // pressed nor answers.
  if (gadget.kind == kinds::button) gadget.button.status = static_cast<i16>(panel.press_status);
  panel.captured = -1;
}

// Typing means that a text box has captured the input; mere focus isn't enough. The question may
// bring the panel to life, which is why the dialog isn't const.
bool player_types(Dialog& dialog) {
  const DialogPanel* live = live_panel(dialog);
  if (!live || live->panel.captured < 0) return false;
  return live->panel.owner->records[static_cast<std::size_t>(live->panel.captured)].kind == kinds::text_box;
}

}  // namespace zq::ui::frontend_dialogs
