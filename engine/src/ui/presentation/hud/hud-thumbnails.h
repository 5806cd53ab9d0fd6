// HUD thumbnails: pictures of units on build buttons, resampled once for the size that they have there.
#pragma once

#include <list>

#include "ui/presentation/presentation-pack.h"
#include "ui/presentation/presentation-style.h"

namespace zq::ui::frontend_renderer {

// A gadget that shows another picture than the game's own.
struct HudPictureOverride {
  std::string_view gadget;
  const RgbaPicture* picture = nullptr;
  u64 key = 0;  // the caller's, of the picture; 0: nothing is kept
};

class HudThumbnails {
 public:
  struct Statistics {
    u64 examined = 0, resampled = 0, reused = 0, entries = 0, retained_bytes = 0;
  };

  void next_frame() { ++frame_; }
  bool available(const HudPictureOverride& wanted);  // square, of 256 or 512 pixels, and opaque
  void draw(Surface& surface, const SourceRect& rect, const HudPictureOverride& wanted);
  Statistics statistics() const;

 private:
  struct Retained {
    const RgbaPicture* picture = nullptr;
    u64 key = 0;
    RgbaPicture examined;  // what the picture was then
    u64 last_used = 0;
    bool usable = false;
    PresentationPicture resampled;
  };
  Retained* retained(const HudPictureOverride& wanted);
  bool resample(Retained& thumbnail, u32 width, u32 height);
  void drop(Retained& thumbnail);

  std::list<Retained> thumbnails_;
  Statistics statistics_;
  u64 frame_ = 0;
};

}  // namespace zq::ui::frontend_renderer
