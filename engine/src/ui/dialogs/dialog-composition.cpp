/*
 * Draws the open dialogs, from the lowest up, into an RGB frame or onto a separate RGBA layer. For
 * each dialog the frame under it is turned into palette indices, the panel is drawn on those, and
 * only what has changed is written back as colours. A layer starts as a frame filled with a key
 * colour, and whatever still has that colour at the end is transparent.
 */
#include "ui/dialogs/dialog-composition.h"

#include <algorithm>

#include "present/text/game-text.h"
#include "ui/dialogs/dialog-panel.h"
#include "ui/frontend-renderer/colours/palette-index.h"
#include "ui/frontend-renderer/colours/panel-shading.h"

namespace zq::ui::frontend_dialogs {
namespace {

using frontend_renderer::PaletteBytes;
using frontend_renderer::PaletteIndex;
using present::world_renderer::Surface;

// Right and bottom are the last pixels inside: a panel 50 wide at 100 covers 100 to 149.
Rect32 area_of(const Dialog& dialog) {
  const auto& panel = dialog.root().common;
  return {panel.xpos, panel.ypos, panel.xpos + panel.width - 1, panel.ypos + panel.height - 1};
}

// Texts in outline fonts that the panel draws belong to the frame once the dialog is on it, and to nobody otherwise.
class TextLayerCapture {
 public:
  TextLayerCapture() : hooks_(present::game_text_hooks()) {
    // Without both hooks there is no mark, so end can call move_text without a check.
    if (hooks_.text_mark && hooks_.move_text) mark_ = hooks_.text_mark(hooks_.context);
  }
  ~TextLayerCapture() { end(0, 0, false); }
  TextLayerCapture(const TextLayerCapture&) = delete;
  TextLayerCapture& operator=(const TextLayerCapture&) = delete;

  void commit(const Dialog& dialog) {
    // Needs the mark, so it comes before end, which clears it. The destructor then finds no mark
    // and does nothing.
    if (mark_ && hooks_.cover_text) hooks_.cover_text(hooks_.context, *mark_, area_of(dialog));
    end(dialog.root().common.xpos, dialog.root().common.ypos, true);
  }

 private:
  void end(i32 x, i32 y, bool keep) {
    if (mark_) hooks_.move_text(hooks_.context, *mark_, x, y, keep);
    mark_.reset();
  }

  const present::GameTextHooks& hooks_;
  std::optional<std::size_t> mark_;
};

// Calls `visit` with the pixel of the frame and the place in the area.
template <class Visit>
void each_pixel(Surface& frame, const Rect32& rect, Visit visit) {
  std::size_t i = 0;
  for (i32 y = rect.top; y <= rect.bottom; ++y) {
    u8* pixel = &frame.pixels[(static_cast<std::size_t>(y) * frame.width + static_cast<u32>(rect.left)) * 3];
    for (i32 x = rect.left; x <= rect.right; ++x, ++i, pixel += 3) visit(pixel, i);
  }
}

void shade_below(Surface& frame, const Dialog& dialog, const Dialog* below, const u8* key) {
  // With a key, the lowest dialog has no picture below it that could be darkened.
  if (!(dialog.flags & flag::shades_below) || (!below && key)) return;
  const DialogHost& host = dialog_host();
  Rect32 area{0, 0, static_cast<i32>(frame.width) - 1, static_cast<i32>(frame.height) - 1};
  if (below) {
    area = area_of(*below);
  } else if (host.panel_below) {
    host.panel_below(host.user, area);
  }
  frontend_renderer::shade_panel_below(frame, area, dialog.palette, dialog.resources.shade, key);
}

// Answers null, or what went wrong.
const char* compose(Surface& frame, Dialog& dialog, const u8* key) {
  const i32 width = static_cast<i32>(frame.width), height = static_cast<i32>(frame.height);
  if (dialog.placed_width != width || dialog.placed_height != height) dialog_place(dialog, width, height);

  IndexedArea drawn{face_area(dialog, width, height), {}};
  const Rect32& rect = drawn.rect;
  if (rect.right < rect.left || rect.bottom < rect.top) return nullptr;
  thread_local PaletteIndex index;
  index.use(dialog.palette);
  const auto is_key = [key](const u8* pixel) { return key && std::equal(key, key + 3, pixel); };
  drawn.pixels.resize(static_cast<std::size_t>(rect.right - rect.left + 1) *
                      static_cast<std::size_t>(rect.bottom - rect.top + 1));
  each_pixel(frame, rect, [&](const u8* pixel, std::size_t i) { drawn.pixels[i] = index(pixel); });
  // Kept to tell afterwards which pixels the panel drew. Where the index is unchanged, the frame
  // isn't written and keeps its exact colour.
  const std::vector<u8> under = drawn.pixels;
  TextLayerCapture texts;
  if (const char* problem = render_panel(dialog, width, height, drawn)) return problem;
  texts.commit(dialog);  // out of reach of what is drawn again below

  // Where the key shows, the panel may have drawn the very index that the key has. On another ground that shows.
  bool ambiguous = false;
  if (key) {
    each_pixel(frame, rect,
               [&](const u8* pixel, std::size_t i) { ambiguous |= is_key(pixel) && drawn.pixels[i] == under[i]; });
  }
  // Draws the panel a second time, over inverted indices where the key shows. Say the index there
  // was 40 and is 40 after drawing: the second ground is 215. If 40 comes out again, the panel
  // drew it and the pixel gets its colour; if 215 is left, nothing was drawn there.
  IndexedArea probe{rect, under};
  if (ambiguous) {
    each_pixel(frame, rect, [&](const u8* pixel, std::size_t i) {
      if (is_key(pixel)) probe.pixels[i] = static_cast<u8>(~under[i]);
    });
    // Has no commit, so its destructor drops the texts of the second drawing, which would
    // otherwise be there twice.
    const TextLayerCapture drawn_twice;
    if (const char* problem = render_panel(dialog, width, height, probe)) return problem;
  }
  each_pixel(frame, rect, [&](u8* pixel, std::size_t i) {
    const u8 colour = drawn.pixels[i];
    if (colour != under[i] || (ambiguous && is_key(pixel) && colour == probe.pixels[i])) {
      std::copy_n(index.colour(colour), 3, pixel);
    }
  });
  return nullptr;
}

void report(const char* problem) {
  const DialogHost& host = dialog_host();
  if (host.report) host.report(host.user, (std::string{"cannot draw a frontend dialog: "} + problem).c_str());
}

// A colour that no dialog can draw.
std::array<u8, 3> key_colour(const PaletteBytes& palette) {
  // Blue counts up until the palette doesn't have the colour: if 1, 2, 3 and 1, 2, 4 are taken,
  // the key is 1, 2, 5. Palette entries are four bytes apart, and the first three are compared.
  std::array<u8, 3> key{1, 2, 3};
  const auto taken = [&] {
    for (std::size_t i = 0; i < palette.size(); i += 4) {
      if (std::equal(key.begin(), key.end(), &palette[i])) return true;
    }
    return false;
  };
  while (taken()) ++key[2];
  return key;
}

}  // namespace

void compose_stack(Surface& frame, const u8* key, DialogsDrawn which) {
  // each_pixel writes three bytes a pixel without bounds checks, so a frame whose buffer doesn't
  // match its size is left alone.
  if (frame.pixels.empty() || frame.pixels.size() != std::size_t{frame.width} * frame.height * 3) return;
  auto& dialogs = open_dialogs();
  const auto wanted = [&](const Dialog& dialog) {
    if (which == DialogsDrawn::top) return &dialog == &dialogs.back();
    return which == DialogsDrawn::all || dialog.in_column == (which == DialogsDrawn::column);
  };
  for (std::size_t i = 0; i < dialogs.size();) {
    const Dialog* below = i ? &dialogs[i - 1] : nullptr;
    // A dialog darkens the one below whenever that one is drawn in this call, even if it isn't
    // drawn itself.
    if (!below || wanted(*below)) shade_below(frame, dialogs[i], below, key);
    if (const char* problem = wanted(dialogs[i]) ? compose(frame, dialogs[i], key) : nullptr) {
      report(problem);
      // The index stays: the loop relies on the closed dialog having left the stack, and looks at
      // the same place again.
      dialog_close(dialogs[i]);
    } else {
      ++i;
    }
  }
}

std::vector<u8> dialog_draw_layer(u32 width, u32 height, DialogsDrawn which) {
  const std::size_t pixels = std::size_t{width} * height;
  std::vector<u8> layer(pixels * 4);
  if (open_dialogs().empty()) return layer;
  const std::array<u8, 3> key = key_colour(open_dialogs().front().palette);
  Surface frame{width, height, std::vector<u8>(pixels * 3)};
  for (std::size_t i = 0; i < pixels; ++i) std::ranges::copy(key, &frame.pixels[i * 3]);
  compose_stack(frame, key.data(), which);
  for (std::size_t i = 0; i < pixels; ++i) {
    const u8* pixel = &frame.pixels[i * 3];
    if (std::equal(key.begin(), key.end(), pixel)) continue;
    std::copy_n(pixel, 3, &layer[i * 4]);
    layer[i * 4 + 3] = 255;
  }
  return layer;
}

// Not called by the engine.
void dialog_shade_layer_below(std::vector<u8>& layer, i32 width, i32 height, const Rect32& rect, u8 amount) {
  const auto& dialogs = open_dialogs();
  const std::size_t pixels = static_cast<std::size_t>(width) * static_cast<std::size_t>(height);
  if (dialogs.empty() || !(dialogs.front().flags & flag::shades_below) || layer.size() != pixels * 4) return;
  for (i32 y = std::max(rect.top, 0); y <= std::min(rect.bottom, height - 1); ++y) {
    for (i32 x = std::max(rect.left, 0); x <= std::min(rect.right, width - 1); ++x) {
      u8* pixel =
          &layer[(static_cast<std::size_t>(y) * static_cast<std::size_t>(width) + static_cast<std::size_t>(x)) * 4];
      // Alpha 100 with amount 128 gives 100 + 155 * 128 / 255 = 177, and a channel of 200 becomes
      // 200 * 100 / 177 = 112, since black now has a share in the opacity.
      const i32 alpha = pixel[3], total = alpha + (255 - alpha) * amount / 255;
      // Also guards the division below: total can be 0 only if alpha is 0 too.
      if (total == alpha) continue;
      for (i32 channel = 0; channel < 3; ++channel) pixel[channel] = static_cast<u8>(pixel[channel] * alpha / total);
      pixel[3] = static_cast<u8>(total);
    }
  }
}

}  // namespace zq::ui::frontend_dialogs
