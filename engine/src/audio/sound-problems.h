// Sound problems: each is one line on the error stream, however often the game runs into it.
#pragma once

#include <cstdio>
#include <set>
#include <string>

namespace zq::audio {

class SoundProblems {
 public:
  void tell(const std::string& what, const std::string& reason) {
    const auto [line, is_new] = told_.insert(what + ": " + reason);
    if (is_new) std::fprintf(stderr, "%s\n", line->c_str());
  }

 private:
  std::set<std::string> told_;
};

}  // namespace zq::audio
