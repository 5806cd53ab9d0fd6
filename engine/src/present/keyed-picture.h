// Keyed picture: one whose key colour stands for something that is drawn behind it later.
#pragma once

#include <functional>

#include "present/text/modern-text.h"

namespace zq::present {

// While it lives, text that this thread lays on those pixels hands over what is to be mixed with the key colour.
class KeyedPictureScope {
 public:
  KeyedPictureScope(const u8* pixels, Rgb key, std::function<void(const TextWorldRun&)> paint);
  ~KeyedPictureScope();
  KeyedPictureScope(const KeyedPictureScope&) = delete;
  KeyedPictureScope& operator=(const KeyedPictureScope&) = delete;

  static void apply(TextCanvas& canvas);  // when it is on such a picture

 private:
  const u8* pixels_;
  Rgb key_;
  std::function<void(const TextWorldRun&)> paint_;
  KeyedPictureScope* outer_;
};

}  // namespace zq::present
