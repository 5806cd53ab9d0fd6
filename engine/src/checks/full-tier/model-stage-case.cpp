// The models of a frame, drawn once by the graphics card and once by the processor.
#include "app/core/runtime/runtime.h"
#include "app/drawing/accelerated/accelerated-tier.h"
#include "app/drawing/full-tier/card/card-test-picture.h"
#include "app/drawing/full-tier/full-world.h"
#include "app/drawing/full-tier/models/raster-comparison.h"
#include "app/drawing/output/output-layers.h"
#include "app/drawing/scene/match-models.h"
#include "checks/full-tier/full-check.h"
#include "checks/full-tier/full-tier-cases.h"
#include "present/text/modern-text.h"

namespace zq::app {
namespace {

// The models gathered for the last frame are drawn again twice, by the card into a target of its
// own and by the processor into an RGB picture, and the two rasters are compared. Both use the
// battlefield's size, the same camera and an origin of 0, 0, so a pixel has the same place in
// each. The card's raster tells untouched pixels by its transparent clear, the processor's by a
// background colour chosen to stand apart from the palette. If the comparison is out of bounds,
// both are written as pictures and small maps of the pixels held by one side alone are printed
// before the case fails.
[[noreturn]] void fail_sdl(const std::string& what) { fail_render_tiers(what + ": " + SDL_GetError()); }

// Takes the results out of draw_on_card, whose stage, executor and frame end with the call. The
// pixels have four bytes each, in rows without padding.
struct CardRaster {
  std::vector<u8> pixels;
  full::ModelStageCounts counts;
  std::size_t batches = 0;
};

// SDL leaves the contents of a new target undefined, so it is cleared to zero in every channel;
// alpha 0 then means that the stage drew nothing there. The renderer is pointed back at its
// default target before the texture is handed over.
TextureHandle transparent_target(SDL_Renderer* renderer, const Area& size) {
  TextureHandle target{
      SDL_CreateTexture(renderer, SDL_PIXELFORMAT_ABGR8888, SDL_TEXTUREACCESS_TARGET, size.width, size.height)};
  if (!target) fail_sdl("SDL_CreateTexture for the model stage's target");
  if (!SDL_SetRenderTarget(renderer, target.get()) || !SDL_SetRenderDrawColor(renderer, 0, 0, 0, 0) ||
      !SDL_RenderClear(renderer) || !SDL_SetRenderTarget(renderer, nullptr))
    fail_sdl("clearing the model stage's target");
  return target;
}

// The order is fixed: the palette is set, emit_frame fills the frame, upload brings the stage's
// data to the executor, and only then can the frame be executed into the target. A failure at any
// step throws with the error of whoever refused.
CardRaster draw_on_card(Runtime& runtime, const MatchModels& models, const Area& size) {
  SDL_Renderer* renderer = runtime.sdl.renderer;
  card::Executor executor;
  if (!executor.open(renderer, render_texture_limit(runtime)))
    fail_render_tiers("the card executor cannot open on the renderer: " + executor.error());
  const TextureHandle target = transparent_target(renderer, size);
  full::ModelStage stage;
  stage.set_palette(models.palette, 1);
  card::CardFrame frame;
  // The camera comes from the same models.renderer that the processor draws with, so the two
  // rasters line up.
  const full::SceneView view{.width = static_cast<u32>(size.width),
                             .height = static_cast<u32>(size.height),
                             .camera_x = static_cast<u32>(models.renderer.camera_x),
                             .camera_y = static_cast<u32>(models.renderer.camera_y)};
  stage.emit_frame(model_frame_inputs(models), view, executor, frame);
  // emit_frame is not asked for an answer here; its failure shows in the stage's error text, which
  // has to be read before the upload.
  if (!stage.error().empty()) fail_render_tiers("the model stage: " + stage.error());
  if (!stage.upload(executor)) fail_render_tiers("the model stage's upload: " + stage.error());
  if (!executor.execute(frame, target.get()))
    fail_render_tiers("the card refused the frame of models: " + executor.error());

  // Read in the target's own format, four bytes to a pixel with alpha last on a little-endian
  // machine, which is the order over_background relies on.
  card::ReadBack read = card::read_back(renderer, target.get(), SDL_PIXELFORMAT_ABGR8888);
  if (read.failure == card::ReadBack::not_bound) fail_sdl("SDL_SetRenderTarget to read the model stage's target");
  // Other failures of the read are recognised by a size that is not the one asked for.
  if (read.width != size.width || read.height != size.height)
    fail_sdl("SDL_RenderReadPixels of the model stage's target");
  return {std::move(read.pixels), stage.counts(), frame.batches.size()};
}

// No model has it, and a shadow that falls on it changes it.
Pixel background_colour(const MatchModels& models) {
  // Used here by palette index alone: the entry is the index that a shadow turns that colour into.
  const u8* shaded = models.display.context.alpha_table;
  u32 value = 0xC1C2C3;
  // The step changes all three channels at once, so 0xC1C2C3 is followed by 0xC4C7CA. Bits above
  // the 24 of a colour are cut off by the casts, and after 4096 tries the search gives up with a
  // failure.
  for (u32 tries = 0; tries < 4096; ++tries, value += 0x030507) {
    const Rgb colour{static_cast<u8>(value >> 16), static_cast<u8>(value >> 8), static_cast<u8>(value)};
    const u8 nearest = present::nearest_palette_index(models.palette_bytes, 4, colour);
    const PaletteEntry& entry = models.palette[nearest];
    // A colour equal to its nearest entry could be a model's own, and one whose nearest entry is
    // shaded to itself could hide a shadow. Both are passed over.
    if (Rgb{entry.red, entry.green, entry.blue} != colour && shaded[nearest] != nearest)
      return {colour.red, colour.green, colour.blue};
  }
  fail_render_tiers("the palette leaves the model stage case no colour for its background");
}

// Draws into three-byte pixels over the given background and leaves out the kinds that sprite_kind
// names, so that both rasters hold models alone. The models are not const because their list of
// draws is shortened for the duration of the drawing.
FramePicture draw_by_processor(MatchModels& models, const Area& size, Pixel background) {
  FramePicture picture = blank_picture(size.width, size.height, background);
  // Copied first, as erase_if shortens the list in place; the copy is moved back after drawing so
  // that the models are again as the frame left them.
  std::vector<WorldDraw> all = models.draws.draws;
  std::erase_if(models.draws.draws, [](const WorldDraw& draw) { return full::sprite_kind(draw.kind); });
  present::model::RgbBridge bridge;
  // This rect includes its last column and row, so a width of 640 ends at 639, whereas the scene
  // below is given as a size.
  const Rect32 whole{0, 0, size.width - 1, size.height - 1};
  bridge_begin(bridge, {picture.pixels.data(), picture.width, picture.height, picture.width * 3}, whole, 1,
               models.palette);
  WorldFrameDraw frame;
  frame.pixels = picture.pixels.data();
  frame.width = size.width;
  frame.height = size.height;
  frame.scene = {0, 0, size.width, size.height};
  frame.palette = &models.palette_bytes;
  frame.bridge = &bridge;
  frame.display = &models.display;
  frame.shadow_sprite = &models.shadow_sprite;
  frame.clip = whole;
  WorldBands bands;
  draw_world_bands(models.draws, frame, models.renderer, bands, nullptr);
  models.draws.draws = std::move(all);
  return picture;
}

// The card's colours count as already multiplied by their alpha, so only the background is
// weighted: background 200 under a black texel of alpha 127 gives 200 * 128 / 255 = 100. The sum
// is capped at 255 before it is cut to a byte.
FramePicture over_background(const full::ModelRasters& rasters) {
  FramePicture picture = blank_picture(rasters.width, rasters.height);
  for (std::size_t i = 0; i < picture.pixels.size(); ++i) {
    // i counts channels of three-byte pixels, the raster has four: channel 7 is in pixel 2, whose
    // texel starts at byte 8, and 7 % 3 picks its second channel.
    const u8* texel = &rasters.card[i / 3 * 4];
    picture.pixels[i] =
        static_cast<u8>(std::min(rasters.background[i % 3] * (255 - texel[3]) / 255 + texel[i % 3], 255));
  }
  return picture;
}

// Prints maps of 21 by 21 pixels, the card's beside the processor's, around places that one of the
// two holds alone.
void tell_stray_pixels(const full::ModelRasters& rasters) {
  constexpr i32 reach = 10;
  i32 reports = 0, next_row = 0;
  each_place({0, 0, rasters.width, rasters.height}, [&](i32 x, i32 y) {
    // At most six maps, and after one at row y none before row y + 20, so a single stray patch
    // does not use them all up.
    if (reports == 6 || y < next_row || !rasters.alone(x, y)) return;
    ++reports;
    next_row = y + 2 * reach;
    tell_render_tiers("(", x, ", ", y, ") drawn by the ", rasters.card_holds(x, y) ? "card" : "processor",
                      " alone; around it:");
    for (i32 row = y - reach; row <= y + reach; ++row) {
      std::string card = "  card:", processor = "  processor:";
      for (i32 column = x - reach; column <= x + reach; ++column) {
        card += rasters.card_holds(column, row) ? '#' : '.';
        processor += rasters.processor_holds(column, row) ? '#' : '.';
      }
      std::cout << card << processor << '\n';
    }
  });
}

}  // namespace

// Needs a frame already drawn, since it takes its models from there, and a battlefield at a scale
// of exactly 1, because neither raster is rescaled here. It throws on any other scale or an empty
// battlefield.
void check_full_models(const TierCheck& check) {
  MatchModels& models = match_models(check.runtime);
  const Area size = battlefield_area(check.runtime);
  const WorldScaling& scaling = accelerated_output(check.runtime).world_scaling;
  if (size.width < 1 || size.height < 1 || scaling.rescaled || scaling.draw_scale != 1)
    fail_render_tiers("the model stage case needs the battlefield drawn at zoom 1");
  const CardRaster card = draw_on_card(check.runtime, models, size);
  const Pixel background = background_colour(models);
  const FramePicture processor = draw_by_processor(models, size, background);

  const full::ModelRasters rasters{card.pixels, processor.pixels, size.width, size.height, background};
  const full::ModelRasterComparison found = compare_model_rasters(rasters);
  const full::ModelStageCounts& counts = card.counts;
  tell_render_tiers("the model stage drew ", counts.units, " units, ", counts.projectiles, " projectiles, ",
                    counts.debris_pieces, " debris pieces, ", counts.fragments, " fragments and ", counts.shadows,
                    " shadows as ", counts.polygons, " polygons in ", card.batches,
                    " batches; against the processor's raster: ", found.drawn, " pixels drawn, ", found.same,
                    " the same, ", found.texel_phase, " a texel of phase, ", found.edge_colour,
                    " another colour at an edge, ", found.far, " far, ", found.near_coverage,
                    " covered by one within a pixel of the other, ", found.far_coverage, " covered by one alone, ",
                    found.shadowed, " shadowed");
  // Two empty rasters would agree perfectly, so at least one unit and one drawn pixel are demanded
  // before the bounds are looked at.
  if (!counts.units || !found.drawn) fail_render_tiers("the model stage drew no unit of the frame");
  if (within_bounds(found, {0.01, 4, 0.6})) return;
  // Written only on a failure. The card's raster is first laid over the same background as the
  // processor's, so that the two pictures can be compared by eye.
  check.write_picture("models-card", over_background(rasters));
  check.write_picture("models-processor", processor);
  tell_stray_pixels(rasters);
  fail_render_tiers("the model stage's frame strays from the processor's raster of the models");
}

}  // namespace zq::app
