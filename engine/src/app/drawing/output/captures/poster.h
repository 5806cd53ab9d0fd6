// Posters: a piece of the map that is larger than the screen, all of it revealed, as one picture.
#pragma once

#include <memory>
#include <string_view>
#include <vector>

#include "app/match/view/camera/match-camera.h"
#include "ui/console/console-host.h"

namespace zq::app {

class Runtime;

// While it lives, the battlefield shows the map at its own size, with nothing hidden and nothing written over it.
class PosterScene {
 public:
  explicit PosterScene(Runtime&);
  PosterScene(const PosterScene&) = delete;
  PosterScene& operator=(const PosterScene&) = delete;
  ~PosterScene();

  struct View {
    MapPoint corner;  // near the edges of the map not where it was asked to be
    MapSize size;
    std::vector<u8> pixels;  // in the colours of the game's palette
  };
  View draw(MapPoint corner);

 private:
  struct Kept;
  Runtime& runtime_;
  std::unique_ptr<Kept> kept_;
};

// As folder\PREFIX0001.bmp or the next free number. Only one strip of it is in memory at a time.
void render_poster(Runtime&, std::string_view folder, std::string_view prefix, const ui::console::PosterArea& area);

}  // namespace zq::app
