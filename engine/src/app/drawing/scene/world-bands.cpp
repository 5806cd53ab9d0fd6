/*
 * Paints the draw list of a frame on several threads, each band keeping to its own rows.
 * draw_world_bands readies a renderer for each band, splits the bridge, runs a BandPainter for
 * each band and joins the bands when all are done. A painter replays the whole list in order and
 * works in two ways: on the RGB pixels, after bridge_release, or on the band's palette canvas,
 * after bridge_open. That call must come before the drawing it covers, with bounds that hold all
 * of it.
 */
#include "app/drawing/scene/world-bands.h"

#include <algorithm>
#include <array>
#include <stdexcept>
#include <string>

#include "platform/processes/job-pool.h"
#include "present/lines.h"
#include "present/model/loose-models.h"
#include "present/model/model-display.h"
#include "present/sprites/sprite-drawing.h"

namespace zq::app {
namespace {

namespace model = present::model;

// Also the size of the error list in run_scene_bands, so no caller may ask for more bands than
// this.
constexpr u32 most_bands = 32;
constexpr u32 bands_per_thread = 2;  // so that a thread that was held up doesn't hold up the others

// Paints one band of a frame.
class BandPainter {
 public:
  BandPainter(const WorldDrawList& list, const WorldFrameDraw& frame, model::BridgeBand& band, BandTools& tools)
      : list_(list), frame_(frame), band_(band), tools_(tools), target_{frame.pixels,         frame.width,
                                                                        frame.height,         frame.scene,
                                                                        band.frame_first_row, band.frame_end_row} {}

  // Three bytes make a pixel: with a width of 1000, rows 10 to 19 are bytes 30000 up to 60000. The
  // bridge is told of the ground after the copy, and ended after the last draw.
  void paint() {
    if (frame_.ground) {
      const std::size_t row_bytes = static_cast<std::size_t>(frame_.width) * 3;
      const std::size_t first = static_cast<std::size_t>(band_.frame_first_row) * row_bytes,
                        end = static_cast<std::size_t>(band_.frame_end_row) * row_bytes;
      std::copy(frame_.ground + first, frame_.ground + end, frame_.pixels + first);
      model::bridge_show_ground(*frame_.bridge, band_);
    }
    for (const WorldDraw& draw : list_.draws) paint(draw);
    model::bridge_end(*frame_.bridge, band_);
  }

 private:
  void paint(const WorldDraw& draw) {
    switch (draw.kind) {
      case WorldDrawKind::square:
        paint_square(list_.squares[draw.index]);
        break;
      case WorldDrawKind::sprite:
        paint_sprite(list_.sprites[draw.index], false);
        break;
      case WorldDrawKind::blended_sprite:
        paint_sprite(list_.sprites[draw.index], true);
        break;
      case WorldDrawKind::line:
        paint_line(list_.lines[draw.index]);
        break;
      case WorldDrawKind::palette_line:
        paint_palette_line(list_.lines[draw.index]);
        break;
      case WorldDrawKind::model:
        paint_model(list_.models[draw.index]);
        break;
      case WorldDrawKind::projectile:
        paint_projectile(list_.projectiles[draw.index]);
        break;
      case WorldDrawKind::debris:
        paint_debris(list_.debris[draw.index]);
        break;
      case WorldDrawKind::fragment:
        paint_fragment(list_.fragments[draw.index]);
        break;
    }
  }

  void paint_square(const SquareDraw& square) {
    // A square's last column and row lie outside it, but the bridge takes a rectangle that
    // includes them, hence the - 1.
    model::bridge_release(*frame_.bridge, band_, {square.x0, square.y0, square.x1 - 1, square.y1 - 1});
    fill_world_square(target_, square);
  }

  void paint_sprite(const SpriteDraw& sprite, bool blended) {
    // Only shadows follow the shadow level; other sprites are drawn at 64, which is full. At level
    // 0 the bridge is left alone, too.
    const i32 alpha = sprite.shadow ? list_.shadow_level : 64;
    if (alpha == 0) return;
    const SpritePlacement placement{sprite.frame, sprite.at, frame_.sprite_scale, alpha};
    model::bridge_release(*frame_.bridge, band_, placement.covered());
    blended ? draw_blended_sprite(target_, placement, *frame_.display, *frame_.bridge, band_)
            : draw_world_sprite(target_, placement, *frame_.palette);
  }

  // Grows the line's box by the whole width, which is more than the brush reaches: a width of 3
  // moves the line by 1 at most.
  static Rect32 around(const LineDraw& line, i32 width) {
    return {std::min(line.x0, line.x1) - width, std::min(line.y0, line.y1) - width, std::max(line.x0, line.x1) + width,
            std::max(line.y0, line.y1) + width};
  }

  // Calls draw(line) for each line that a square brush of so many pixels leaves.
  template <class Draw>
  static void brush(const LineDraw& line, i32 width, Draw&& draw) {
    // A width of 3 gives offsets -1 to 1 and a width of 4 gives -1 to 2, so an even brush leans
    // right and down. The line is drawn width * width times, once for a width of 1.
    const i32 first = -((width - 1) / 2);
    for (i32 dy = first; dy < first + width; ++dy)
      for (i32 dx = first; dx < first + width; ++dx) {
        LineDraw moved = line;
        moved.x0 += dx;
        moved.x1 += dx;
        moved.y0 += dy;
        moved.y1 += dy;
        draw(moved);
      }
  }

  void paint_line(const LineDraw& line) {
    const i32 width = std::max(frame_.line_width, 1);
    model::bridge_release(*frame_.bridge, band_, around(line, width));
    brush(line, width, [this](const LineDraw& one) { draw_world_line(target_, one); });
  }

  void paint_palette_line(const LineDraw& line) {
    const i32 width = std::max(frame_.palette_line_width, 1);
    model::bridge_open(*frame_.bridge, band_, around(line, width));
    // Remembers that something was drawn on the canvas of this band, which paint_model passes on
    // with later models.
    models_open_ = true;
    brush(line, width, [this](const LineDraw& one) {
      present::draw_clipped_line(&band_.canvas, one.x0, one.y0, one.x1, one.y1, one.palette_index);
    });
  }

  void paint_model(const ModelDraw& draw) {
    const Rect32& clip = draw.plan.clip;
    // At level 1 a model whose clip misses the band's rows is skipped. The clip's bottom is its
    // last row, while end_row is already outside. Models at other levels go on to the drawing code
    // without this test.
    if (draw.plan.level == 1 && (clip.bottom < band_.first_row || clip.top >= band_.end_row)) return;
    model::draw_planned_unit(tools_.renderer, *frame_.bridge, &band_, tools_.scratch, draw.ref, draw.plan,
                             models_open_);
  }

  void paint_projectile(const ProjectileDraw& shot) {
    model::bridge_open(*frame_.bridge, band_, shot.bounds);
    models_open_ = true;
    if (shot.shadow && list_.shadow_level) {
      // Without a shadow table the blending is left to the other routine.
      const u8* table = tools_.renderer.shadow_table;
      table ? present::draw_sprite_blended_through(&band_.canvas, frame_.shadow_sprite, shot.shadow_x, shot.shadow_y,
                                                   table)
            : present::draw_sprite_blended(&band_.canvas, frame_.shadow_sprite, shot.shadow_x, shot.shadow_y);
    }
    // The flame has no object while it doesn't burn, and is then skipped. It comes second, so it
    // is painted over the body.
    for (const ModelPart& part : {shot.body, shot.flame})
      if (part.object)
        model::draw_projectile_model(tools_.renderer, &band_.canvas, shot.position, *part.object, *part.prepared,
                                     shot.rotation);
  }

  void paint_debris(const DebrisDraw& piece) {
    model::bridge_open(*frame_.bridge, band_, piece.bounds);
    // The vertices are a buffer of this band's tools, so that threads don't write into each
    // other's.
    model::draw_rotated_debris(tools_.renderer, &band_.canvas, frame_.clip, *piece.part.object, *piece.part.prepared,
                               piece.rotation, piece.position, piece.emblem, tools_.vertices);
    models_open_ = true;
  }

  void paint_fragment(const FragmentDraw& draw) {
    model::bridge_open(*frame_.bridge, band_, draw.bounds);
    model::draw_shatter_fragment(tools_.renderer, &band_.canvas, draw.position, *draw.fragment, *draw.primitive,
                                 draw.rotation);
    models_open_ = true;
  }

  const WorldDrawList& list_;
  const WorldFrameDraw& frame_;
  model::BridgeBand& band_;
  BandTools& tools_;
  WorldTarget target_;
  bool models_open_ = false;
};

// Binds a display for as long as it lives. The member before is set ahead of the constructor's
// body, so it holds the earlier display, and the destructor puts that back even when a band
// throws.
struct DisplayBinding {
  present::DisplayContext* before = present::display_context();
  explicit DisplayBinding(present::DisplayContext& display) { present::bind_display(&display); }
  DisplayBinding(const DisplayBinding&) = delete;
  DisplayBinding& operator=(const DisplayBinding&) = delete;
  ~DisplayBinding() { present::bind_display(before); }
};

}  // namespace

u32 prepare_band_tools(const present::model::ModelRenderer& renderer, WorldBands& bands,
                       platform::job_pool::Pool* pool) {
  // Seven started threads give (7 + 1) * 2 = 16 bands, and twenty give 42, cut to 32. Without a
  // started pool there is one band.
  const u32 count = pool && pool->started() ? std::min((pool->started() + 1) * bands_per_thread, most_bands) : 1;
  // The tools only grow, so their buffers serve later frames. The settings are copied anew each
  // time because the renderer may have changed.
  if (bands.tools.size() < count) bands.tools.resize(count);
  for (u32 i = 0; i < count; ++i) model::copy_renderer_settings(renderer, bands.tools[i].renderer);
  return count;
}

void run_scene_bands(platform::job_pool::Pool* pool, u32 count, present::model::ModelDisplay& display,
                     const std::function<void(u32)>& band) {
  // Each band writes to its own string, so no lock is needed. An empty string means success, which
  // is why an error with an empty text gets a replacement.
  std::array<std::string, most_bands> errors;
  platform::job_pool::run_bands(pool, count, [&](u32 i) {
    try {
      const DisplayBinding binding{display.context};
      band(i);
    } catch (const std::exception& error) {
      errors[i] = *error.what() ? error.what() : "a band failed";
    } catch (...) {
      errors[i] = "a band failed";
    }
  });
  // When several bands failed, the lowest in number is reported. The throw waits until run_bands
  // is through.
  const auto failed = std::ranges::find_if(errors, [](const std::string& error) { return !error.empty(); });
  if (failed != errors.end()) throw std::runtime_error("cannot draw the battlefield: " + *failed);
}

void draw_world_bands(const WorldDrawList& list, const WorldFrameDraw& frame,
                      const present::model::ModelRenderer& renderer, WorldBands& bands,
                      platform::job_pool::Pool* pool) {
  model::RgbBridge& bridge = *frame.bridge;
  const i32 wanted = static_cast<i32>(prepare_band_tools(renderer, bands, pool));
  // The bridge may split into fewer bands than wanted, and a negative answer counts as none. It
  // must not exceed the number wanted, since each band needs its own tools.
  const u32 count = static_cast<u32>(std::max(model::bridge_split(bridge, wanted, bands.bands), 0));
  bands.most_bands = std::max(bands.most_bands, count);
  for (u32 i = 1; i < count; ++i) model::bridge_band_colours(bridge, bands.bands[i]);
  run_scene_bands(pool, count, *frame.display, [&](u32 i) {
    BandPainter{list, frame, bands.bands[i], bands.tools[i]}.paint();
  });
  // Joined one after another on the calling thread, when no band is being painted any more.
  for (u32 i = 0; i < count; ++i) model::bridge_join_band(bridge, bands.bands[i]);
}

}  // namespace zq::app
