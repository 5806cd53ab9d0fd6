/*
 * Renders a scene on a Direct3D 11 device of its own and hands the pixels to a form's canvas or
 * back to the caller. `create` comes first, as it builds the device and renderer that drawing
 * needs. `draw` fits one kept target to the canvas and shows the result there, while `capture`
 * draws into a short-lived target of the size asked for. Inside, failures travel as exceptions;
 * `attempt` turns them into false and a text.
 */
#include "preview/windows-preview.h"

#include <algorithm>
#include <optional>
#include <stdexcept>

#include "render/device/offscreen.h"

namespace kry::render {
namespace {

namespace forms = zq::platform::forms;

constexpr unsigned least_snapshot_side = 16, most_snapshot_side = 4096;

// Clears `error` only after `work` has returned, so a success leaves no text behind. An early
// return inside `work` counts as success.
bool attempt(std::string& error, const std::function<void()>& work) {
  try {
    work();
    error.clear();
    return true;
  } catch (const std::exception& failure) {
    error = failure.what();
    return false;
  }
}

}  // namespace

// Members are destroyed in reverse order: the target goes before its renderer, and the renderer
// before the context and device it was given. `form` is borrowed.
struct WindowsPreview::Impl {
  forms::Form* form = nullptr;
  int id = 0;
  bool software = false;
  direct3d11::Ref<ID3D11Device> device;
  direct3d11::Ref<ID3D11DeviceContext> context;
  std::unique_ptr<Renderer> renderer;
  std::optional<OffscreenTarget> target;

  HRESULT make_device(D3D_DRIVER_TYPE type, D3D_FEATURE_LEVEL& level) {
    // The software attempt may follow a hardware device that was created at too low a level, so
    // both references are dropped before `put` fills them again.
    context = {};
    device = {};
    return D3D11CreateDevice(nullptr, type, nullptr, D3D11_CREATE_DEVICE_BGRA_SUPPORT, nullptr, 0, D3D11_SDK_VERSION,
                             device.put(), &level, context.put());
  }

  void make_renderer() {
    D3D_FEATURE_LEVEL level{};
    // The level is looked at only when creation succeeded. Hardware that reaches just 10_1 is
    // given up for the software device as if it had failed.
    software = make_device(D3D_DRIVER_TYPE_HARDWARE, level) < 0 || level < D3D_FEATURE_LEVEL_11_0;
    if (software) {
      if (const HRESULT result = make_device(D3D_DRIVER_TYPE_WARP, level); result < 0) {
        throw std::runtime_error("Create software preview device: " +
                                 std::to_string(static_cast<std::uint32_t>(result)));
      }
      if (level < D3D_FEATURE_LEVEL_11_0) throw std::runtime_error("The preview requires Direct3D 11");
    }
    // Stored only once valid, so the other methods can take a non-null `renderer` as usable.
    auto made = std::make_unique<Renderer>(device.get(), context.get());
    if (!made->valid()) throw std::runtime_error(made->initialization_error());
    renderer = std::move(made);
  }

  Renderer& ready() const {
    if (!renderer) throw std::runtime_error("Preview is not initialized");
    return *renderer;
  }
};

WindowsPreview::WindowsPreview() : impl_(std::make_unique<Impl>()) {}

WindowsPreview::~WindowsPreview() {
  std::string ignored;
  if (impl_->renderer) impl_->renderer->wait_idle(ignored);
}

bool WindowsPreview::create(forms::Form& form, int id, std::string& error) {
  return attempt(error, [&] {
    if (impl_->renderer) return;
    // The renderer comes before the canvas, so that a device failure leaves the form without the
    // control.
    impl_->make_renderer();
    form.add(id, forms::Kind::canvas, {});
    impl_->form = &form;
    impl_->id = id;
  });
}

bool WindowsPreview::software_device() const { return impl_->software; }

void WindowsPreview::events(PointerHandler pointer, std::function<void()> paint) {
  if (!impl_->form) return;
  impl_->form->on_pointer = [pointer = std::move(pointer)](int, const forms::PointerEvent& event) {
    return pointer(event);
  };
  impl_->form->on_paint = [paint = std::move(paint)](int) { paint(); };
}

bool WindowsPreview::resize(unsigned width, unsigned height, std::string& error) {
  return attempt(error, [&] {
    auto& target = impl_->target;
    // An empty size or a missing renderer is no failure: the call answers true and keeps the
    // target it has.
    if (!width || !height || !impl_->renderer) return;
    if (std::max(width, height) > max_texture_side) {
      throw std::runtime_error("Preview dimensions exceed the render target limit");
    }
    if (!target || target->width() != width || target->height() != height)
      target.emplace(*impl_->renderer, width, height);
  });
}

float WindowsPreview::aspect() const {
  const forms::Rect rect = impl_->form ? impl_->form->at(impl_->id).rect : forms::Rect{};
  return static_cast<float>(std::max(rect.w, 1)) / static_cast<float>(std::max(rect.h, 1));
}

bool WindowsPreview::draw(const Scene& scene, const Camera& camera, std::string& error) {
  // Checked before `form` is dereferenced; it also clears `error` for the early return of an
  // unseen canvas.
  if (!attempt(error, [&] { impl_->ready(); })) return false;
  forms::Form& form = *impl_->form;
  const forms::Control& canvas = form.at(impl_->id);
  const int width = canvas.rect.w, height = canvas.rect.h;
  if (!form.shown() || form.minimised() || !canvas.visible || width <= 0 || height <= 0) return true;
  return resize(width, height, error) && attempt(error, [&] {
           form.show_picture(canvas.id, {width, height, impl_->target->draw(scene, camera)});
         });
}

bool WindowsPreview::capture(const Scene& scene, const Camera& camera, unsigned width, unsigned height,
                             std::vector<std::uint8_t>& pixels, std::string& error) {
  return attempt(error, [&] {
    Renderer& renderer = impl_->ready();
    if (std::min(width, height) < least_snapshot_side || std::max(width, height) > most_snapshot_side) {
      throw std::runtime_error("Snapshot dimensions must be between 16 and 4096 pixels");
    }
    // Works on a copy, so the caller's camera keeps the canvas's aspect while the picture gets its
    // own: 1280 by 800 gives 1.6.
    Camera fitted = camera;
    fitted.aspect = static_cast<float>(width) / static_cast<float>(height);
    pixels = OffscreenTarget{renderer, width, height}.draw(scene, fitted);
  });
}

}  // namespace kry::render
