// Presentation loading: six bars over a picture of high resolution, while a match is loading.
#pragma once

#include <filesystem>
#include <memory>
#include <string>

#include "present/surface.h"
#include "ui/presentation/presentation-frame.h"
#include "ui/presentation/presentation-pack.h"

namespace zq::ui::frontend_renderer {

struct LoadingProgress {
  std::string_view label;  // UTF-8
  u8 percent = 0;
  bool recent = false;  // has just moved
};

class PresentationLoading {
 public:
  // Null with the reason in `message`, or without one when the pack has no picture for it.
  static std::unique_ptr<PresentationLoading> open(const std::filesystem::path& folder, std::string& message);
  // All six bars, or none yet. The same picture as long as nothing changes.
  const Surface& draw(OutputSize output, std::span<const LoadingProgress> progress);
  // The last picture, with all over it that isn't `transparent`. Throws before the first, and for another size.
  const Surface& overlay(const zq::Surface& drawn, const Palette& palette, u8 transparent);
  PresentationFrame& frame() { return frame_; }

 private:
  void draw_background(OutputSize output);

  PresentationPicture plate_;
  std::unique_ptr<FontStack> fonts_;
  PresentationFrame frame_;
  Surface background_, overlay_picture_;
  std::string control_key_;
};

}  // namespace zq::ui::frontend_renderer
