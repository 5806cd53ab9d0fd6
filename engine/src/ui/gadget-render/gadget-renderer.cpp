/*
 * Connects a gadget panel to the code that draws it, and measures and draws its texts.
 * bind_renderer fills the panel's hooks and makes the renderer their host; requests to draw then
 * go through draw_request or draw_panel. The hooks for measuring and the functions text_width and
 * text_height share width_in and height_of, so whoever asks gets the same numbers for the same
 * font. A null font means the active font of the present layer.
 */
#include "ui/gadget-render/gadget-renderer.h"

#include <algorithm>

#include "present/text/bitmap-text.h"
#include "ui/frontend-renderer/text/gadget-text.h"
#include "ui/frontend-renderer/text/game-text-drawing.h"
#include "ui/gadget-render/gadget-drawing.h"
#include "ui/gadget-render/panel-drawing.h"

namespace zq::ui::gadget_render {
namespace {

using gui_input::GadgetDraw;

constexpr i32 line_gap = 2;

// A gadget font measures for itself. Without one, the modern interface is asked first, and the
// active font answers when that interface is off or gives no result.
i32 width_in(const present::GafSprites* font, std::string_view text) {
  if (font) return frontend_renderer::measure_gadget_text({font, text});
  if (const present::GameTextSettings settings = present::game_text_settings(); settings.modern_interface) {
    // A size setting above 100 percent is cut to 100 here: 150 measures like 100, while 80 stays
    // 80.
    const auto layers =
        present::modern_text(present::decode_game_text(text, settings.utf8), present::TextFace::small_regular, 1,
                             std::min(settings.style.size_percent, 100), true);
    if (layers) return layers->advance;
  }
  // The copy adds the closing zero that a string_view needn't have.
  return present::measure_text_width(present::active_font(), std::string{text}.c_str());
}

i32 height_of(const present::GafSprites* font) {
  return font ? frontend_renderer::gui_font_baseline(*font) + line_gap : present::active_font_height();
}

// Right only for the host that bind_renderer stored, as the cast checks nothing.
GadgetRenderer& renderer_of(void* host) { return *static_cast<GadgetRenderer*>(host); }

void draw_request(void*, GadgetPanel& panel, GadgetDraw what, i32 index) {
  if (!panel_face(panel)) return;  // a panel without a picture takes keys all the same
  switch (what) {
    case GadgetDraw::button:
      return draw_button(panel, index);
    case GadgetDraw::list_box:
      return draw_list(panel, index);
    case GadgetDraw::scroll_bar:
      return draw_scroll_bar(panel, index);
    case GadgetDraw::text_box:
      return draw_text_box(panel, index);
    case GadgetDraw::image:
      return draw_image(panel, index);
    case GadgetDraw::progress_bar:
      return draw_progress(panel, index);
    case GadgetDraw::focus_outline:
      return draw_focus(panel, index);
    case GadgetDraw::shade:
      return shade_panel(panel);
  }
}

// The end of the line that begins at `start`, and where the next one does.
struct LineEnd {
  std::size_t end, next;
};
// Goes from one space or carriage return to the next and remembers the last one that fits. If "aaa
// bbb" fits the width but "aaa bbb cc" doesn't, the answer is {7, 8}: the line ends before the
// space, and the next one begins after it. At the end of the text `next` is one past its size, so
// the caller has to compare it before cutting the text there.
LineEnd end_of_line(const GadgetPanel& panel, std::string_view text, std::size_t start, i32 width) {
  std::size_t fits = text.npos;
  for (std::size_t at = start;; ++at) {
    // With no break left the search answers npos; the minimum turns that into the end of the text,
    // which then counts as the last break.
    at = std::min(text.find_first_of(" \r", at), text.size());
    const bool too_wide = text_width(panel, text.substr(start, at - start)) > width;
    if (too_wide && fits != text.npos) return {fits, fits + 1};
    // One word that is too long loses its end.
    if (too_wide || at == text.size() || text[at] == '\r') return {at, at + 1};
    fits = at;
  }
}

}  // namespace

// Only the address of the renderer is kept, so it has to stay in place for as long as the hooks
// are used.
void bind_renderer(GadgetPanel& panel, GadgetRenderer& renderer) {
  gui_input::PanelHooks& hooks = panel.hooks;
  hooks.host = &renderer;
  hooks.select_font = [](void*, const u8* font) { present::set_active_font(font); };
  hooks.text_width = [](void*, const present::GafSprites* font, const char* text) { return width_in(font, text); };
  hooks.line_height = [](void*, const present::GafSprites* font) { return height_of(font); };
  hooks.list_image = [](void*, const gui_input::GadgetRecord& list, i32 line) { return list_image(list, line); };
  hooks.art_frame_count = [](void*, const present::GafSequence* art) { return art ? i32{art->frame_count} : 0; };
  hooks.draw_gadget = draw_request;
  hooks.draw_panel = [](void* host, GadgetPanel& drawn, u32 flags) {
    return draw_panel(renderer_of(host), drawn, flags);
  };
}

present::GafSprites* load_panel_gaf(GadgetRenderer& renderer, const GadgetPanel& panel, std::string_view name) {
  if (!renderer.load_gaf || name.empty()) return nullptr;
  // The name is cut at its first dot, and one without a dot is kept whole: "main.gui" becomes
  // "main.GAF" in the panel's folder.
  return renderer.load_gaf(renderer.user, panel.gaf_path + std::string{name.substr(0, name.find('.'))} + ".GAF");
}

// Not called by the engine.
void load_common_gaf(GadgetRenderer& renderer, GadgetPanel& panel, std::string_view name) {
  if (present::GafSprites* art = load_panel_gaf(renderer, panel, name)) panel.default_art = art;
}

i32 text_width(const GadgetPanel& panel, std::string_view text) { return width_in(font_of(panel), text); }
i32 text_height(const GadgetPanel& panel) { return height_of(font_of(panel)); }

void draw_text(const GadgetPanel& panel, const Surface* surface, std::string_view text, i32 x, i32 y, i32 max_width,
               i32 light) {
  frontend_renderer::draw_gadget_text(surface, {font_of(panel), text}, x, y, max_width, light);
}

// Draws each line that begins within `height`, so the last may reach below it, and a text that
// isn't empty gets at least one line. With a step of 14 and a height of 30, lines begin at 0, 14
// and 28. An empty text leaves y as it was.
i32 draw_wrapped_text(const GadgetPanel& panel, const Surface* surface, std::string_view text, i32 x, i32 y, i32 width,
                      i32 height, i32 light) {
  const i32 step = text_height(panel) + line_gap;
  for (std::size_t start = 0; start < text.size();) {
    const LineEnd line = end_of_line(panel, text, start, width);
    draw_text(panel, surface, text.substr(start, line.end - start), x, y, width, light);
    y += step;
    start = line.next;
    if (step >= height) break;
    height -= step;
  }
  return y;
}

void set_font_colour(u8 colour) {
  const u8 ground = static_cast<u8>(~colour);  // is never the colour itself, and isn't written
  present::set_text_colors(colour, ground);
  present::set_text_transparent(ground);
}

}  // namespace zq::ui::gadget_render
