// Output layers: the textures between the composed pictures and the window, and what is known of its renderer.
#pragma once

#include <array>
#include <optional>
#include <string>

#include "app/core/window/host-window.h"
#include "app/drawing/output/pixels/tiled-texture.h"
#include "app/drawing/output/window/display-gamma.h"

namespace zq::app {

class Runtime;
struct TouchState;

struct OutputLayers {
  std::string renderer_name, adapter_name;  // for statistics and messages

  TiledTexture frontend_layer;
  i32 frontend_width = 0, frontend_height = 0;  // of the picture that the layer was last made for
  bool fills_window = false;                    // the front end's picture, whatever its proportions
  std::optional<bool> pixelart_verdict;         // whether the renderer can scale pixel art; asked once

  // Of a match, from below.
  TiledTexture hud, battlefield, dialogs, settings_button, settings_dialog, cursor;
  std::array<TiledTexture, 4> hud_regions;  // in high resolution, in place of `hud`
  TiledTexture loading;                     // 8-bit frames, as 32-bit words
  std::vector<u8> dialog_pixels;            // red, green, blue and how opaque

  FullScreenSwitch full_screen;
  DisplayGamma gamma;

  present::world_renderer::Surface* capture_target = nullptr;          // takes each presented frame
  present::world_renderer::Surface* capture_under_overlays = nullptr;  // a match without what lies over it
  present::world_renderer::Surface* capture_under_settings = nullptr;  // with all but the settings and the cursor
  bool native_readback = false;  // they take the whole window, not only what its logical size covers
};

OutputLayers& output_layers(Runtime&);

// Formats that the renderer takes without converting them again.
SDL_PixelFormat front_end_layer_format(Runtime&);
SDL_PixelFormat opaque_layer_format(Runtime&);
SDL_PixelFormat loading_layer_format(Runtime&);
u32 render_texture_limit(Runtime&);  // the longest side, 0 for any

void destroy_match_layer_textures(OutputLayers&, const TouchState*);
void release_match_output(Runtime&);  // all that was kept to draw a match with
// Before a renderer goes, its textures do.
void release_renderer_textures(Runtime&);

}  // namespace zq::app
