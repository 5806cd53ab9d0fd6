// While a match between machines loads: a bar for each player, and who is still waited for.
#pragma once

namespace zq {
struct Surface;
}
namespace zq::present {
class GafSprites;
}

namespace zq::app {

struct NetworkPlay;

void draw_loading_players(const NetworkPlay&, Surface& surface, const present::GafSprites* font);

}  // namespace zq::app
