// Counted objects: how they answer for their interfaces, and how a failure inside becomes a result code.
#pragma once

#include <atomic>
#include <new>

#include "direct3d11.h"

namespace direct3d11::native {

// Thrown inside the layer; never leaves it.
struct Failure {
  HRESULT result;
};

inline void expect_argument(bool good) {
  if (!good) throw Failure{E_INVALIDARG};
}

template <class Work>
HRESULT result_of(Work&& work) noexcept {
  try {
    work();
    return S_OK;
  } catch (const Failure& failure) {
    return failure.result;
  } catch (const std::bad_alloc&) {
    return E_OUTOFMEMORY;
  }
}

// Hands out `object` when the interface wanted is one of these.
template <class... Interfaces, class Object>
HRESULT answer_query(Object* object, REFIID wanted, void** found) {
  *found = nullptr;
  ((&wanted == &__uuidof(Interfaces) ? void(*found = static_cast<Interfaces*>(object)) : void()), ...);
  if (!*found) return E_NOINTERFACE;
  object->AddRef();
  return S_OK;
}

// It is born with one reference. `Bases` are the interfaces between `Interface` and IUnknown.
template <class Interface, class... Bases>
class Object : public Interface {
 public:
  HRESULT QueryInterface(REFIID wanted, void** found) override {
    return answer_query<Interface, Bases..., IUnknown>(static_cast<Interface*>(this), wanted, found);
  }
  ULONG AddRef() override { return ++references_; }
  ULONG Release() override {
    const ULONG left = --references_;
    if (left == 0) delete this;
    return left;
  }

 private:
  std::atomic<ULONG> references_{1};
};

}  // namespace direct3d11::native
