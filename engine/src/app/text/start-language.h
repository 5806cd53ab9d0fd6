// Start language: the interface's language while the game itself isn't there yet.
#pragma once

#include "data/languages.h"

namespace zq::app {

struct Options;

class StartLanguage {
 public:
  explicit StartLanguage(const Options& options);
  ~StartLanguage();  // back to English
  StartLanguage(const StartLanguage&) = delete;
  StartLanguage& operator=(const StartLanguage&) = delete;

 private:
  data::languages::InterfaceText catalogue_;
};

}  // namespace zq::app
