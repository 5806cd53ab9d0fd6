/*
 * Finds the highest dialog's gadgets in its layout and turns their places into rectangles on the
 * canvas, which the clicks then aim at. The functions that answer a rectangle draw the dialogs
 * first and take the scale from that, so their result holds for the current placement. Those that
 * read names, texts or states look at the layout directly and draw nothing.
 */
#include "checks/match-dialogs/panel-clicks.h"

#include <algorithm>
#include <stdexcept>

#include "app/core/runtime/runtime.h"
#include "app/screens/frontend/match-dialogs.h"
#include "app/screens/frontend/pictures/screen-composition.h"
#include "app/screens/frontend/screen-loading.h"
#include "base/ascii.h"
#include "checks/synthetic-clicks.h"
#include "data/data-layout.h"

namespace zq::app {
namespace {

namespace layout = ui::gui_layout;
using ui::frontend_dialogs::dialog_top;

// Answers how many pixels of the canvas one of theirs is.
f64 place_dialogs(Runtime& runtime) {
  f64 scale = 1;
  if (runtime.state.screen == Screen::match) {
    std::vector<u8> pixels;
    // The pixels are thrown away: the drawing is wanted for the placement that it does.
    draw_match_dialogs(runtime, runtime.layout.canvas_width, runtime.layout.canvas_height, pixels);
    if (dialog_top()) scale = match_dialog_scale(runtime, *dialog_top());
  } else {
    rebuild_surface(runtime);
  }
  if (!dialog_top()) throw std::runtime_error("no panel is loaded");
  return scale;
}

// The right and bottom edges are inclusive: each is one less than the first pixel of the next
// column or row. At a scale of 1.5, columns 2 and 3 become pixels 3 to 5.
Rect32 scaled(i32 x, i32 y, i32 width, i32 height, f64 scale) {
  return {first_canvas_pixel(x, scale), first_canvas_pixel(y, scale), first_canvas_pixel(x + width, scale) - 1,
          first_canvas_pixel(y + height, scale) - 1};
}

}  // namespace

// Answers the lowest pixel that leads back to this column or row when divided by the scale. The
// search starts one below the product, so rounding can't skip it. For 3 at a scale of 1.5 it tries
// 3 and 4, which give less than 3, and answers 5.
i32 first_canvas_pixel(i32 own, f64 scale) {
  i32 pixel = trunc_i32(own * scale) - 1;
  while (pixel / scale < own) ++pixel;
  return pixel;
}

bool top_panel_is(std::string_view name) { return dialog_top() && base::same_letters(dialog_top()->name, name); }

// Needs an open dialog, as does the list of buttons below.
std::string panel_file() { return data::defs::gui_path(dialog_top()->name + ".GUI"); }

const layout::Gadget* panel_gadget(std::string_view name) {
  if (!dialog_top()) return nullptr;
  // The first entry stands for the panel itself and is left out.
  for (const layout::Gadget& gadget : std::span{dialog_top()->resources.layout}.subspan(1)) {
    if (gadget.common.name == name && gadget.common.active) return &gadget;
  }
  return nullptr;
}

std::vector<std::string> panel_buttons() {
  std::vector<const layout::Gadget*> buttons;
  for (const layout::Gadget& gadget : std::span{dialog_top()->resources.layout}.subspan(1)) {
    if (gadget.common.active && std::holds_alternative<layout::ButtonFields>(gadget.fields)) buttons.push_back(&gadget);
  }
  // Buttons at the same height keep the order that they have in the layout.
  std::ranges::stable_sort(buttons, {}, [](const layout::Gadget* button) { return button->common.ypos; });
  std::vector<std::string> names;
  for (const layout::Gadget* button : buttons) names.push_back(button->common.name);
  return names;
}

std::string panel_text(std::string_view name) {
  const layout::Gadget* gadget = panel_gadget(name);
  if (!gadget) return "";
  if (const auto* label = std::get_if<layout::LabelFields>(&gadget->fields)) return label->text;
  const auto* button = std::get_if<layout::ButtonFields>(&gadget->fields);
  return button ? button->text : "";
}

// A name that is not shown, or that is no button, counts as not greyed.
bool panel_gadget_greyed(std::string_view name) {
  const layout::Gadget* gadget = panel_gadget(name);
  const auto* button = gadget ? std::get_if<layout::ButtonFields>(&gadget->fields) : nullptr;
  return button && button->grayedout;
}

Rect32 open_panel_rect(Runtime& runtime) {
  const f64 scale = place_dialogs(runtime);
  const auto& panel = dialog_top()->root().common;
  return scaled(panel.xpos, panel.ypos, panel.width, panel.height, scale);
}

Rect32 panel_gadget_rect(Runtime& runtime, std::string_view name) {
  const f64 scale = place_dialogs(runtime);
  const layout::Gadget* gadget = panel_gadget(name);
  if (!gadget) throw std::runtime_error(std::string{name} + " does not show on " + panel_file());
  // A gadget's place is relative to the panel, so the two are added before scaling.
  const auto &panel = dialog_top()->root().common, &own = gadget->common;
  return scaled(panel.xpos + own.xpos, panel.ypos + own.ypos, own.width, own.height, scale);
}

void press_panel_gadget(Runtime& runtime, std::string_view name) {
  click_check_point(runtime, middle_of(panel_gadget_rect(runtime, name)));
}

}  // namespace zq::app
