// Touch layer: the picture of the touch controls, painted anew only when they change, and its way to the window.
#pragma once

#include <memory>

#include "app/core/painting/painter-text.h"
#include "app/drawing/output/pixels/tiled-texture.h"
#include "ui/touch/hud-layout.h"

namespace zq::app {

class Runtime;
struct TouchState;

struct TouchLayer {
  // All that the picture depends on.
  struct Subject {
    u32 revision = 0;
    ui::touch_hud::Viewport viewport;
    ui::touch_hud::Frame frame;
    ui::touch_hud::Point size;  // of the layer
    const void* language = nullptr;
    bool operator==(const Subject&) const = default;
  };
  std::optional<Subject> painted;
  touch_paint::Canvas canvas;
  touch_paint::Box painted_box;
  u32 paints = 0;
  std::optional<std::unique_ptr<touch_paint::FontStack>> fonts;  // null when they couldn't be opened

  // What the texture holds.
  struct Upload {
    u32 paint = 0, device_resets = 0;
    std::array<u8, 256> gamma{};
    bool operator==(const Upload&) const = default;
  };
  std::optional<Upload> uploaded;
  TiledTexture texture;
};

// In the player's language: the game's own word, else the program's. A text of several parts goes part by part.
std::string touch_words(const std::string& english);

// Each does nothing while no controls show.
void compose_touch_layer(Runtime&, present::world_renderer::Surface& frame);  // which has its gamma
void present_touch_layer(Runtime&);

namespace touch_draw_access {

TouchLayer* refresh_layer(Runtime&);      // null when there is nothing to show
void forget_textures(const TouchState*);  // before their renderer goes

}  // namespace touch_draw_access
}  // namespace zq::app
