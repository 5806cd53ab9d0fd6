#include "ui/dialogs/dialog-composition.h"

#include <algorithm>

#include "base/ascii.h"
#include "ui/frontend-renderer/colour-map.h"
#include "ui/frontend-renderer/screen-rendering.h"

namespace zq::ui::frontend_dialogs {
namespace {

using frontend_renderer::blit;
using frontend_renderer::ButtonCondition;
using frontend_renderer::ButtonPresentation;
using frontend_renderer::fill;
using present::world_renderer::Surface;

constexpr u8 message_edge[3] = {90, 111, 111}, message_line[3] = {142, 123, 70}, message_face[3] = {24, 29, 32};

Rect32 whole(const Surface& surface) {
  return {0, 0, static_cast<i32>(surface.width) - 1, static_cast<i32>(surface.height) - 1};
}

Rect32 area_of(const Dialog& dialog) {
  const auto& panel = dialog.resources.layout.front().common;
  return {panel.xpos, panel.ypos, panel.xpos + panel.width - 1, panel.ypos + panel.height - 1};
}

void paint_message_face(Surface& face) {
  const Rect32 all = whole(face);
  fill(face, all, message_edge);
  fill(face, {1, 1, all.right - 1, all.bottom - 1}, message_face);
  fill(face, {1, 1, all.right - 1, 1}, message_line);
}

// Nine tiles of the game make a panel of any size.
void paint_tiles(Surface& face, const frontend_renderer::ScreenResources& screen) {
  const auto& sequences = screen.shared_sprites.sequences;
  const auto tiles = std::ranges::find_if(
      sequences, [](const formats::gaf::Sequence& sequence) { return base::same_letters(sequence.name, "BackTile"); });
  if (tiles == sequences.end() || tiles->frames.size() < 9) return paint_message_face(face);
  const auto& first = tiles->frames.front();
  for (const auto& tile :
       gui_layout::skin_tiles(static_cast<i32>(face.width), static_cast<i32>(face.height), first.width, first.height)) {
    const auto picture = formats::gaf::render_normal(tiles->frames[tile.frame]);
    if (picture) blit(face, *picture.value, tile.x, tile.y, screen.palette);
  }
}

// What the panel looks like without its gadgets.
void paint_face(Dialog& dialog) {
  const auto& panel = dialog.root().common;
  Image& face = dialog.resources.background;
  if (dialog.own_picture || (face.width == panel.width && face.height == panel.height)) return;
  Surface painted{
      static_cast<u32>(std::max<i16>(panel.width, 0)), static_cast<u32>(std::max<i16>(panel.height, 0)), {}};
  painted.pixels.resize(std::size_t{painted.width} * painted.height * 3);
  dialog.kind == DialogKind::message_box ? paint_message_face(painted) : paint_tiles(painted, dialog.resources);
  face.width = panel.width;
  face.height = panel.height;
  face.rgb = std::move(painted.pixels);
}

std::vector<ButtonPresentation> present_buttons(const Dialog& dialog) {
  const auto& layout = dialog.resources.layout;
  std::vector<ButtonPresentation> buttons;
  for (std::size_t i = 1; i < layout.size(); ++i) {
    const auto* fields = std::get_if<gui_layout::ButtonFields>(&layout[i].fields);
    if (!fields) continue;
    const i32 index = static_cast<i32>(i);
    ButtonPresentation& button = buttons.emplace_back();
    button.gadget = layout[i].common.name;
    if (fields->grayedout) button.condition = ButtonCondition::greyed;
    if (dialog.pressed == index && dialog.hover == index) button.condition = ButtonCondition::pressed;
    button.stage = dialog.stages[i];
    button.quick_key = fields->quickkey;
    button.focused = dialog.focus == index;
  }
  return buttons;
}

void copy_onto(Surface& frame, const Surface& panel, i32 x, i32 y) {
  const i32 left = std::max(-x, 0), right = std::min(static_cast<i32>(panel.width), static_cast<i32>(frame.width) - x);
  if (right <= left) return;
  for (i32 row = std::max(-y, 0); row < static_cast<i32>(panel.height) && y + row < static_cast<i32>(frame.height);
       ++row) {
    const auto from = static_cast<std::size_t>(row) * panel.width + static_cast<std::size_t>(left),
               to = static_cast<std::size_t>(y + row) * frame.width + static_cast<std::size_t>(x + left);
    std::copy_n(&panel.pixels[from * 3], (right - left) * 3, &frame.pixels[to * 3]);
  }
}

void shade_below(Surface& frame, const Dialog& dialog, const Dialog* below) {
  if (!(dialog.flags & flag::shades_below)) return;
  const DialogHost& host = dialog_host();
  Rect32 area = whole(frame);
  if (below) {
    area = area_of(*below);
  } else if (host.panel_below) {
    host.panel_below(host.user, area);
  }
  frontend_renderer::shade_panel_below(frame, area, dialog.resources.palette, dialog.resources.shade);
}

void compose(Surface& frame, Dialog& dialog) {
  paint_face(dialog);
  thread_local Surface panel;
  render_screen_into(panel, dialog.resources, present_buttons(dialog), {});
  copy_onto(frame, panel, dialog.root().common.xpos, dialog.root().common.ypos);
}

}  // namespace

void compose_dialogs(Surface& frame) {
  if (frame.pixels.empty()) return;
  const i32 width = static_cast<i32>(frame.width), height = static_cast<i32>(frame.height);
  Dialog* below = nullptr;
  for (Dialog& dialog : open_dialogs()) {
    if (dialog.placed_width != width || dialog.placed_height != height) dialog_place(dialog, width, height);
    shade_below(frame, dialog, below);
    compose(frame, dialog);
    below = &dialog;
  }
}

std::vector<u8> dialog_layer(u32 width, u32 height) {
  std::vector<u8> layer(std::size_t{width} * height * 4);
  if (open_dialogs().empty()) return layer;
  Surface frame{width, height, std::vector<u8>(std::size_t{width} * height * 3)};
  compose_dialogs(frame);
  for (const Dialog& dialog : open_dialogs()) {
    const Rect32 area = frontend_renderer::clip_to(frame, area_of(dialog));
    for (i32 y = area.top; y <= area.bottom; ++y) {
      for (i32 x = area.left; x <= area.right; ++x) {
        const std::size_t pixel = static_cast<std::size_t>(y) * width + static_cast<std::size_t>(x);
        std::copy_n(&frame.pixels[pixel * 3], 3, &layer[pixel * 4]);
        layer[pixel * 4 + 3] = 255;
      }
    }
  }
  return layer;
}

}  // namespace zq::ui::frontend_dialogs
