// Interface texts: what outline fonts have written on a small picture, noted so that it can be written again, and
// sharply, where the picture is shown large.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "present/text/modern-text.h"
#include "present/world/viewport.h"
#include "ui/frontend-renderer/placement-drawing.h"

namespace zq::app {

class Runtime;
using present::world_renderer::Surface;
using ui::frontend_renderer::SourceRect;

struct InterfaceTextPaint {
  std::string text;  // UTF-8
  present::TextFace face{};
  present::TextStyle style;
  i32 scale = 1, size_percent = 100;
  i32 pen_x = 0, baseline = 0;
  std::optional<present::TextAnchor> anchor;
  SourceRect box, clip;
  Rgb colour;
  const u8* canvas = nullptr;          // whose pixels it was written on; null once it was moved
  std::vector<Rgb> backdrop, painted;  // the box before and after; nothing after until it is written
  std::vector<SourceRect> covers;      // what lies over it, whatever its colours

  struct Underline {
    std::size_t letter = 0;  // a byte of the text
    i32 x = 0, y = 0;        // where its line begins, in the box
  };
  std::optional<Underline> underline;

  bool complete() const { return !painted.empty(); }
};

// Those of the frame that is being drawn.
struct InterfaceTexts {
  std::vector<InterfaceTextPaint> paints;
  std::size_t bytes = 0;
  bool recording = false, composing = false;
};

void begin_interface_text_frame(Runtime&);         // of the front end
InterfaceTexts& record_interface_texts(Runtime&);  // anew, wherever the program is
void observe_interface_text(InterfaceTexts& texts, const present::TextCanvas& canvas, const present::TextLayers& layers,
                            i32 x, i32 y, Rgb colour, bool before);
void underline_interface_text(InterfaceTexts& texts, const present::TextCanvas& canvas, const Rect32& line,
                              std::size_t letter);  // of the last text
void move_interface_text(InterfaceTexts& texts, std::size_t first, i32 dx, i32 dy);
void cover_interface_text(InterfaceTexts& texts, std::size_t end, const Rect32& area);  // those before the end
void transform_interface_text(InterfaceTexts& texts, const present::TextCanvas& canvas, const Rect32& rect, void* user,
                              present::GameTextHooks::RecolourFunction recolour);

// Takes them out of the small picture, where nothing was drawn over them.
void remove_interface_text(const InterfaceTexts& texts, Surface& picture);
// Writes them on the large one. `source` is the small picture with them.
void compose_interface_text(InterfaceTexts& texts, Surface& target, const Surface& source);
void compose_interface_text_region(InterfaceTexts& texts, Surface& target, const Surface& source,
                                   const SourceRect& source_rect, const SourceRect& target_rect);

}  // namespace zq::app
