/*
 * Keeps the scene's models for the running match and makes them anew, palette included, once the
 * runtime's match is no longer their owner.
 */
#include "app/scene/match-models.h"

#include "app/hud/active-palette.h"
#include "app/runtime/runtime.h"

namespace zq::app {

SceneModels& match_models(Runtime& runtime) {
  if (runtime.match_models && runtime.match_models.get()->owner == runtime.match.get())
    return *runtime.match_models.get();
  runtime.match_models.reset();
  SceneModels& models = runtime.match_models.make();
  models.owner = runtime.match.get();
  const Palette palette = load_active_palette(runtime.assets);
  // Four bytes a colour, the last left as it was: colour 10 fills bytes 40 to 42.
  for (std::size_t i = 0; i < 256; ++i) {
    models.palette_bytes[i * 4] = palette[i].red;
    models.palette_bytes[i * 4 + 1] = palette[i].green;
    models.palette_bytes[i * 4 + 2] = palette[i].blue;
  }
  return models;
}

}  // namespace zq::app
