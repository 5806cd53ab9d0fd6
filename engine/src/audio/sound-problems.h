// Sound problems: each is one line on the error stream, and the game goes on.
#pragma once

#include <cstdio>
#include <string>

namespace zq::audio {

inline void tell_sound_problem(const char* what, const std::string& reason) {
  std::fprintf(stderr, "%s: %s\n", what, reason.c_str());
}

}  // namespace zq::audio
