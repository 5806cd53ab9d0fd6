// Preview: a tool's 3D view. It has a device of its own, draws off screen and shows the pixels in a canvas.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "platform/forms/forms.h"
#include "render/scene/camera.h"
#include "render/scene/scene.h"

namespace kry::render {

// What answers a bool clears `error`, or leaves the reason in it.
class WindowsPreview {
 public:
  using PointerHandler = std::function<bool(const zq::platform::forms::PointerEvent&)>;

  WindowsPreview();
  WindowsPreview(const WindowsPreview&) = delete;
  WindowsPreview& operator=(const WindowsPreview&) = delete;
  ~WindowsPreview();

  // Adds the canvas `id` to a form that is not yet shown, and that outlives the preview. It needs no display.
  bool create(zq::platform::forms::Form& form, int id, std::string& error);
  bool software_device() const;

  // These become the form's `on_pointer` and `on_paint`.
  void events(PointerHandler pointer, std::function<void()> paint);

  bool resize(unsigned width, unsigned height, std::string& error);         // `draw` follows the canvas by itself
  float aspect() const;                                                     // of the canvas
  bool draw(const Scene& scene, const Camera& camera, std::string& error);  // nothing while it cannot be seen

  // Red, green, blue and alpha, rows from the top.
  bool capture(const Scene& scene, const Camera& camera, unsigned width, unsigned height,
               std::vector<std::uint8_t>& pixels, std::string& error);

 private:
  struct Impl;
  std::unique_ptr<Impl> impl_;
};

}  // namespace kry::render
