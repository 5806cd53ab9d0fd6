// Direct3D 11: the system's on Windows, our own layer on Vulkan everywhere else.
#pragma once

#include <utility>

#ifdef _WIN32
#ifndef NOMINMAX
#define NOMINMAX
#endif
#include <d3d11.h>
#include <d3dcompiler.h>
#include <dxgi1_4.h>
// Cameras have fields of these names.
#undef near
#undef far
#undef NEAR
#undef FAR
#define NEAR
#define FAR
#else
#include "d3d11_native.h"
#endif

namespace direct3d11 {

// One counted reference to an interface.
template <class Interface>
class Ref {
 public:
  Ref() = default;
  explicit Ref(Interface* shared) : pointer_(shared) {  // adds a reference of its own
    if (pointer_) pointer_->AddRef();
  }
  Ref(const Ref& other) : Ref(other.pointer_) {}
  Ref(Ref&& other) noexcept : pointer_(std::exchange(other.pointer_, nullptr)) {}
  Ref& operator=(Ref other) noexcept {
    std::swap(pointer_, other.pointer_);
    return *this;
  }
  ~Ref() { reset(); }

  void reset() {
    if (pointer_) std::exchange(pointer_, nullptr)->Release();
  }
  // For a call that hands out a reference: lets go of the one held.
  Interface** put() {
    reset();
    return &pointer_;
  }
  void** put_void() { return reinterpret_cast<void**>(put()); }

  Interface* get() const { return pointer_; }
  Interface* const* address() const { return &pointer_; }  // a list of one
  Interface* operator->() const { return pointer_; }
  explicit operator bool() const { return pointer_ != nullptr; }

 private:
  Interface* pointer_ = nullptr;
};

// Another interface of the same object; empty when it has none.
template <class Interface>
Ref<Interface> query(IUnknown* object) {
  Ref<Interface> found;
  if (object) object->QueryInterface(__uuidof(Interface), found.put_void());
  return found;
}

}  // namespace direct3d11
