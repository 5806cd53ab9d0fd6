// Card executor: owns the textures of the full tier and runs card frames on SDL's renderer.
#pragma once

#include <SDL3/SDL.h>

#include "app/drawing/full-tier/card/card-frame.h"
#include "app/drawing/full-tier/card/handle-table.h"
#include "app/drawing/output/pixels/tiled-texture.h"

namespace zq::app::card {

struct PageDescription {
  u32 width = 0, height = 0;  // of level 0; each further level has half of it
  u8 levels = 1;
};

// What the renderer takes. The executor draws the nearest thing in place of what it doesn't.
struct Capabilities {
  bool has_darken_blend = false, has_minimum_blend = false, has_premultiplied_blend = false;
  bool clamps_addresses = false, has_pixel_art = false;
};

struct Statistics {
  u64 frames_executed = 0, frames_refused = 0;
  u64 draws = 0, triangles = 0, merged_batches = 0;
  u64 target_switches = 0, clip_changes = 0, blend_changes = 0, sampling_changes = 0;
  u64 clears = 0, resolves = 0, reductions = 0, halvings = 0;
};

// Whatever fails answers false or no handle, and `error` says why. Only for the thread that owns the renderer.
class Executor {
 public:
  // Handles from before are void, and may come again. `texture_limit`: the longest side, 0 for any.
  bool open(SDL_Renderer* renderer, u32 texture_limit);
  void close();
  bool is_open() const { return renderer_ != nullptr; }

  PageHandle create_page(const PageDescription& description);
  // Texels are red, green, blue and alpha. Without a part the whole level is written.
  bool update_page(PageHandle page, u8 level, const std::optional<Rect>& part, const u8* texels, u32 pitch);
  void destroy_page(PageHandle page) { pages_.remove(page); }
  bool page_alive(PageHandle page) const { return pages_.find(page) != nullptr; }
  SDL_Texture* page_texture(PageHandle page, u8 level) const;  // to be read only

  // It has `factor` texels to the pixel, and starts transparent. A two-level reduction needs its half.
  TargetHandle create_target(u32 width, u32 height, u32 factor, bool with_half);
  void destroy_target(TargetHandle target) { targets_.remove(target); }
  bool target_alive(TargetHandle target) const { return targets_.find(target) != nullptr; }
  SDL_Texture* target_texture(TargetHandle target) const;  // to be read only

  // Ends with `final` bound, null for the window, and its clip, colour and blend mode as they were.
  bool execute(const CardFrame& frame, SDL_Texture* final);

  const Capabilities& capabilities() const { return capabilities_; }
  const Statistics& statistics() const { return statistics_; }
  u64 pages_alive() const { return pages_.size(); }
  u64 targets_alive() const { return targets_.size(); }
  u64 texture_bytes() const;
  const std::string& error() const { return error_; }

 private:
  // Nobody else sets its modes, so they need only be set when they change.
  struct Texture {
    TextureHandle handle;
    SDL_BlendMode blend_in_force = SDL_BLENDMODE_NONE;
    SDL_ScaleMode scale_in_force = SDL_SCALEMODE_NEAREST;

    SDL_Texture* get() const { return handle.get(); }
  };
  struct Page {
    std::vector<Texture> levels;
  };
  struct Target {
    std::vector<Texture> pictures;  // what is drawn into, then its half, quarter and eighth
    u32 factor = 1;
    std::optional<Rect> clip{};
    u64 halves_serial = 0;  // the frame in which so many halves were made of what it holds now
    u32 halves_ready = 0;
  };
  class Run;

  bool fail(const std::string& call);  // with what SDL has to say
  bool refuse(std::string reason);
  bool make_texture(std::vector<Texture>& into, SDL_TextureAccess access, u32 width, u32 height);
  bool check_page(const PageDescription& description);
  bool check_target(u32 width, u32 height, u32 factor, const std::string& what);
  bool prepare_pictures(const Target& target, const std::string& what);
  bool prepare_target(SDL_Texture* texture, u32 scale, const std::string& what);
  std::string check_handles(const CardFrame& frame, const SDL_Texture* final) const;
  std::string check_handles(const Batch& batch) const;
  SDL_BlendMode blend_mode(Blend blend) const;
  SDL_ScaleMode scale_mode(Sampling sampling) const;

  SDL_Renderer* renderer_ = nullptr;
  Capabilities capabilities_;
  u32 texture_limit_ = 0;
  Statistics statistics_;
  std::string error_;
  SDL_BlendMode darken_mode_ = SDL_BLENDMODE_NONE, minimum_mode_ = SDL_BLENDMODE_NONE;
  SDL_TextureAccess page_access_ = SDL_TEXTUREACCESS_STATIC;
  u64 frame_serial_ = 0;
  HandleTable<Page> pages_;
  HandleTable<Target> targets_;
  std::vector<Vertex> scratch_;  // with other colours, for a blend that the renderer lacks
};

std::string size_text(u64 width, u64 height);  // as in 640x480

}  // namespace zq::app::card
