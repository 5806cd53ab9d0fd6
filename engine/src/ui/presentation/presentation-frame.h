// Presentation frame: a screen at the window's own size, on which the front end goes on drawing at 640 x 480.
#pragma once

#include "ui/presentation/presentation-style.h"

namespace zq::ui::frontend_renderer {

class PresentationFrame {
 public:
  // Both throw std::runtime_error for pictures out of bounds.
  void reset(Surface native);
  // What the front end has drawn over `logical` comes over the large picture, too.
  const Surface& compose(const Surface& overlay);

  const Surface& logical() const { return logical_; }   // the same picture, small
  OutputSize size() const { return size_of(native_); }  // nothing before the first reset

 private:
  Surface native_, logical_, output_;
  std::vector<u8> last_overlay_;
};

}  // namespace zq::ui::frontend_renderer
