// The card's test picture: a few known shapes that a renderer must get right before it may draw the battlefield.
#pragma once

#include "app/drawing/full-tier/card/card-executor.h"

namespace zq::app {

// What went wrong; empty when the card passed. SDL's own renderer may enlarge triangles without smoothing.
std::string run_full_function_test(card::Executor& executor, SDL_Renderer* renderer, bool software_renderer);

namespace card {

struct ReadBack {
  i32 width = 0, height = 0;
  std::vector<u8> pixels;
  enum Failure : u8 { none, not_bound, not_read } failure = none;  // SDL's error text tells more
};
// All of a target texture, in rows without gaps. The window is the target afterwards.
ReadBack read_back(SDL_Renderer* renderer, SDL_Texture* texture, SDL_PixelFormat format);

}  // namespace card
}  // namespace zq::app
