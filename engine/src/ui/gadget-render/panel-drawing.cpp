/*
 * Takes the top layout of a panel from opening to closing, and copies the faces of the open
 * layouts to a target. draw_panel is the way in for the first: it places the layout, then opens,
 * draws and closes it as the flags ask. Gadgets are drawn on the layout's own surface, the face,
 * which begins as a copy of the display below. The face reaches a target only through
 * blit_panel_stack, which goes by the redraw mark of each layout and the area that changed.
 */
#include "ui/gadget-render/panel-drawing.h"

#include "present/display-context.h"
#include "ui/frontend-renderer/gadget-shapes.h"
#include "ui/gadget-render/gadget-drawing.h"
#include "ui/gadget-render/panel-opening.h"
#include "ui/gadgets/lists/panel-scrolling.h"
#include "ui/gadgets/panel-focus.h"

namespace zq::ui::gadget_render {
namespace {

namespace flag = gui_input::panel_flag;
namespace kinds = gui_layout::kinds;
using gui_input::gadget_at;
using gui_input::GadgetOwner;
using gui_input::GadgetRecord;

constexpr i32 side_column = 128, most_layouts = 8;
constexpr u32 everything = flag::opening | flag::redraw;

// Counts the layout itself and those below it: with two parents the answer is 3, and without an
// owner 0.
i32 layouts_open(const GadgetOwner* owner) { return owner ? 1 + layouts_open(owner->parent.get()) : 0; }

// Runs on each call of draw_panel and begins with the place that the header already has, as the
// result is written back there.
void place(GadgetPanel& panel, u32 flags) {
  GadgetRecord& header = panel.owner->records[0];
  const gui_input::PanelPlace at =
      gui_input::place_root({header.x, header.y}, header.width, header.height, flags, present::display_width(),
                            present::display_height(), side_column);
  header.x = static_cast<i16>(at.x);
  header.y = static_cast<i16>(at.y);
}

// Both refusals come before any art is looked up or surface created. The count includes the layout
// that is being opened, so the eighth still opens and the ninth doesn't.
bool open(GadgetRenderer& renderer, GadgetPanel& panel, u32 flags) {
  GadgetOwner& owner = *panel.owner;
  GadgetRecord& header = owner.records[0];
  if (header.width > present::display_width() || header.height > present::display_height()) return false;
  if (layouts_open(&owner) > most_layouts) return false;
  // Takes keys until the hook answers zero, so that what was typed before doesn't operate the new
  // layout.
  while (panel.hooks.take_key && panel.hooks.take_key(panel.hooks.host)) {
  }
  // Can move the header, as a negative y is counted from the bottom of the display. So it comes
  // before take_ground, which copies from where the header then is.
  find_gadget_art(renderer, panel);
  if (!owner.face.surface.pixels) owner.face = present::create_surface(header.width, header.height);
  // From here on panel_face has an answer, which take_ground needs in the next step.
  header.header.surface = &owner.face.surface;
  take_ground(panel);
  if (flags & flag::in_placeholder) return true;
  owner.saved = present::create_surface(header.width, header.height);
  // Holds the ground without any gadgets on it, for close to put back. A layout in a placeholder
  // returned above and has no such copy, so close restores nothing for it.
  present::copy_surface_clipped(owner.saved.surface, owner.face.surface, 0, 0);
  return true;
}

void close(GadgetPanel& panel) {
  GadgetOwner& owner = *panel.owner;
  if (owner.saved.surface.pixels) {
    present::blit_surface(nullptr, &owner.saved.surface, owner.records[0].x, owner.records[0].y);
  }
  owner.face = {};
  owner.saved = {};
  // Also clears the header's surface, which still points at the face released above; panel_face
  // answers null afterwards.
  forget_gadget_art(panel);
}

// A bare layout without a backdrop keeps what its face holds, which right after opening is the
// ground taken from the display.
void draw_backdrop(GadgetPanel& panel, u32 flags) {
  const GadgetOwner& owner = *panel.owner;
  if (owner.backdrop) {
    present::copy_surface_clipped(*panel_face(panel), *owner.backdrop, 0, 0);
  } else if (!(flags & flag::bare)) {
    draw_skin(panel, 0, owner.records[0].header.backdrop_skin);
  }
}

// Opening first puts the state of a gadget back to its beginning, then draws it. Images and
// placeholders are handled on each pass, even when only images were asked for; the others wait for
// an opening, a redraw or, with buttons, a flag of their own.
void draw_contents(GadgetPanel& panel, i32 index, u32 flags) {
  GadgetRecord& gadget = gadget_at(panel, index);
  const bool opening = flags & flag::opening, all = flags & everything;
  switch (gadget.kind) {
    case kinds::button:
      if (all || (flags & flag::redraw_buttons)) draw_button(panel, index);
      return;
    case kinds::list_box:
      if (opening) gui_input::reset_list_scroll(panel, index);
      if (all) draw_list(panel, index);
      return;
    case kinds::text_box:
      if (all) draw_text_box(panel, index);
      return;
    case kinds::scroll_bar:
      if (opening) {
        gadget.scroll_bar.knob_pos = 0;
        gadget.scroll_bar.on_scroll = nullptr;
        gadget.scroll_bar.handler_value = 0;
      }
      if (all) gui_input::update_scroll_knob_size(panel, index);
      return;
    case kinds::label:
      if (all) draw_label(panel, index);
      return;
    case kinds::hot_surface:
      if (opening) gui_layout::reset_hot_surface(gadget);
      if (all) draw_hot_image(panel, index);
      return;
    case kinds::placeholder:
      frontend_renderer::draw_value_marker(panel_face(panel), gui_layout::panel_relative_rect(gadget), gadget.attribs,
                                           panel_colour(panel, gadget.colour), all);
      return;
    case kinds::frame:
      if (all) draw_skin(panel, index, nullptr);
      return;
    case kinds::image:
      return draw_image(panel, index);
    case kinds::progress_bar:
      // The first step of the bar is due one full interval after the opening, not at once.
      if (opening) gadget.progress.next_time = gui_input::panel_clock(panel) + gadget.progress.interval;
      if (all) draw_progress(panel, index);
      return;
    default:
      return;
  }
}

// The gadget that the keys operate, and the one that Enter presses while no button has the focus.
void mark_focus(GadgetPanel& panel) {
  const i32 focus = panel.owner->focus;
  // Record 0 is the header, so a focus below 1 means that no gadget has it.
  if (focus < 1 || !panel.keyboard) return;
  gui_input::mark_text_box_focus(panel, focus);
  if (gadget_at(panel, focus).kind == kinds::button) return;
  const std::string_view name = gui_layout::field_text(panel.owner->records[0].header.enter_default);
  const i32 usual = name.empty() ? -1 : gui_layout::find_gadget(panel.owner->records, name);
  // An inactive gadget isn't drawn, so it gets no mark either. Above 0 leaves out both the header
  // and an empty name.
  if (usual > 0 && gadget_at(panel, usual).active) gui_input::mark_text_box_focus(panel, usual);
}

void draw(GadgetPanel& panel, u32 flags) {
  if (!(flags & (everything | flag::redraw_images)) || !panel_face(panel)) return;
  if (flags & everything) draw_backdrop(panel, flags);
  // Inactive gadgets are passed over altogether, so what opening resets stays as it was in them.
  // The focus is marked after the loop, on top of the finished gadgets.
  for (i32 i = 1; i <= gui_input::last_gadget(panel); ++i) {
    if (gadget_at(panel, i).active) draw_contents(panel, i, flags);
  }
  mark_focus(panel);
}

// Goes down to the parent before it copies anything, so that upper layouts cover lower ones.
// Without a changed area only the redraw mark counts.
void blit_panels(GadgetOwner* owner, const Surface& target, const Rect32* changed) {
  if (!owner) return;
  blit_panels(owner->parent.get(), target, changed);
  const GadgetRecord& header = owner->records[0];
  const Rect32 area = gui_layout::screen_rect(owner->records, 0);
  const bool touched = changed && base::geometry::rects_overlap(&area, changed);
  // A layout that has no surface yet returns before its mark is cleared, and so keeps it for a
  // later call.
  if (!header.header.surface || (!owner->redraw && !touched)) return;
  owner->redraw = false;
  present::copy_surface_clipped(target, *header.header.surface, header.x, header.y);
}

}  // namespace

// The place comes first because opening copies the ground from there. Closing comes last, so one
// call may open, draw and close; a refused opening does none of the rest.
bool draw_panel(GadgetRenderer& renderer, GadgetPanel& panel, u32 flags) {
  if (!panel.owner) return false;
  place(panel, flags);
  if ((flags & flag::opening) && !open(renderer, panel, flags)) return false;
  draw(panel, flags);
  if (flags & flag::closing) close(panel);
  return true;
}

void take_ground(GadgetPanel& panel) {
  const GadgetRecord& header = panel.owner->records[0];
  // The offset is negative because the whole display is laid over the small face: with the header
  // at 100, 50, the display's pixel at 100, 50 lands on 0, 0.
  present::blit_surface(panel_face(panel), nullptr, -header.x, -header.y);
}

const Surface* panel_face(const GadgetPanel& panel) {
  return panel.owner ? panel.owner->records[0].header.surface : nullptr;
}

void blit_panel_stack(GadgetPanel& panel, const Surface& target, const Rect32* changed) {
  blit_panels(panel.owner.get(), target, changed);
}

}  // namespace zq::ui::gadget_render
