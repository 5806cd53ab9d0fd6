/*
 * Keeps a chain of scopes for each thread; apply looks only at the innermost and, if the canvas
 * lies on its pixels, sends the canvas's text runs to that scope's paint function.
 */
#include "present/keyed-picture.h"

namespace zq::present {
namespace {

thread_local KeyedPictureScope* innermost = nullptr;

}  // namespace

KeyedPictureScope::KeyedPictureScope(const u8* pixels, Rgb key, std::function<void(const TextWorldRun&)> paint)
    : pixels_(pixels), key_(key), paint_(std::move(paint)), outer_(std::exchange(innermost, this)) {}

// Scopes must end in reverse order, on their own thread.
KeyedPictureScope::~KeyedPictureScope() { innermost = outer_; }

void KeyedPictureScope::apply(TextCanvas& canvas) {
  if (!innermost || innermost->pixels_ != canvas.pixels) return;
  canvas.keyed = true;
  canvas.key = innermost->key_;
  // A bare pointer: the canvas must not hand over runs after the scope ends.
  canvas.user_data = innermost;
  canvas.run_sink = [](void* scope, const TextWorldRun& run) { static_cast<KeyedPictureScope*>(scope)->paint_(run); };
}

}  // namespace zq::present
