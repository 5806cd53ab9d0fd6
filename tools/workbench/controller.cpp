/*
 * Holds what the workbench inspects, namely the catalogs, the selected unit with its running
 * script and the display settings, and builds the scene to draw from them. `open` and `select` go
 * through `inspect`, which replaces the unit and frames the camera around it. From then on `tick`
 * moves the script forward and `scene` poses the unit, its copies, the comparison and the effects.
 * The effects pointer belongs to the catalog, so the unit that uses it has to go before the
 * catalog does.
 */
#include "workbench/controller.h"

#include <algorithm>
#include <cmath>

#include "base/ascii.h"
#include "render/visuals/posing.h"
#include "workbench/review/inspection.h"
#include "workbench/review/review-stage.h"

namespace kry::workbench {
namespace {

namespace fs = std::filesystem;
using zq::sim::effect_particles::ParticleDraw;

constexpr render::Vec4 teams[] = {{0.18f, 0.38f, 0.85f, 1}, {0.78f, 0.17f, 0.12f, 1}, {0.89f, 0.76f, 0.16f, 1},
                                  {0.18f, 0.62f, 0.28f, 1}, {0.54f, 0.25f, 0.77f, 1}, {0.89f, 0.48f, 0.13f, 1},
                                  {0.91f, 0.91f, 0.91f, 1}, {0.19f, 0.19f, 0.19f, 1}};
// Turns from the framed camera, which looks north as the game's does. A unit at rest faces north too.
constexpr struct {
  // A turn is added to the framed camera's yaw, while a pitch replaces the framed one.
  float turn, pitch;
} presets[] = {{0, 0.95f}, {2.96f, 0.30f}, {-0.18f, 0.30f}, {1.39f, 0.25f}, {0, 1.5f}};

// Brings both kinds of refusal together: a pack's reason already in `error`, and an exception's
// text.
std::optional<Catalog> open_catalog(const fs::path& content, const fs::path& visuals, std::string& error) {
  try {
    error.clear();
    return Catalog::open(content, visuals, error);
  } catch (const std::exception& failure) {
    error = failure.what();
    return std::nullopt;
  }
}

UnitView view_of(const Controller& c, const UnitModel& unit, const ModelInstance& posed,
                 std::span<const LooseDraw> loose = {}) {
  // A team past the end takes the last colour: 12 becomes 7.
  return pose_view(unit, posed, loose, c.detail, teams[std::min(c.team, std::size(teams) - 1)], c.hidden_parts);
}

bool shows_comparison(const Controller& c) { return c.comparison_model && c.comparison_model->visual; }
int copies(const Controller& c) { return c.smoke == SmokeView::side_by_side ? 2 : 1; }

// The comparison is shown only when the other pack lists the selected key. It widens the row, so
// the camera is framed again in either case.
void find_comparison(Controller& c) {
  const bool listed = c.model && c.comparison && c.comparison->lists(c.model->key);
  c.comparison_model = listed ? c.comparison->unit(c.model->key) : nullptr;
  c.frame(c.camera.aspect);
}

void add_beside(render::Scene& scene, const UnitView& view, float distance) {
  constexpr std::size_t x_translation = 12;
  for (const render::Instance& instance : view.instances)
    scene.instances.emplace_back(instance).model[x_translation] += distance;
}

// Adds a sprite that points at a real frame; a sequence of eight allows 0 to 7, and anything else
// is skipped. Side by side, the same sprite is added twice: as a puff at the unit and as a wisp at
// its copy.
void add_effect(Controller& c, render::Scene& scene, const ParticleDraw& draw, bool explosion) {
  if (draw.kind != ParticleDraw::sprite || !draw.sequence || draw.frame < 0 ||
      draw.frame >= std::ssize(draw.sequence->frames))
    return;
  const auto world = [](zq::FixedVec3 v) { return render::from_fixed({v.x, v.y, v.z}); };
  const auto& frames = draw.sequence->frames;
  const auto& frame = frames[draw.frame];
  auto source = render::effect_source(draw.sequence->name, draw.frame, static_cast<std::uint32_t>(frames.size()),
                                      frame.width, frame.height, frame.origin_x, frame.origin_y, world(draw.position),
                                      world(draw.velocity), scene.sky_time, render::effect_role(draw.role, explosion));
  (c.smoke == SmokeView::wisps ? c.wisp_effects : c.puff_effects).append(scene, source);
  if (c.smoke != SmokeView::side_by_side) return;
  source.position.x += c.spacing;
  c.wisp_effects.append(scene, source);
}

}  // namespace

bool Controller::open(const fs::path& content, const fs::path& visuals, std::string& error) {
  auto opened = open_catalog(content, visuals, error);
  if (!opened) return false;
  // Drops the old unit while the old catalog, which owns its effects, still exists. The new
  // pointer survives the move below, because the archive sits in state that the catalog only
  // points to.
  inspect(nullptr, opened->effects());
  catalog = std::move(opened);
  return true;
}

bool Controller::compare(const fs::path& content, const fs::path& visuals, std::string& error) {
  auto opened = open_catalog(content, visuals, error);
  if (!opened) return false;
  // Replaced only after a successful opening, so a refused pack leaves the present comparison in
  // place.
  comparison = std::move(opened);
  find_comparison(*this);
  return true;
}

void Controller::clear_comparison() {
  comparison.reset();
  find_comparison(*this);
}

std::vector<std::string> Controller::filter(std::string_view query) const {
  std::vector<std::string> keys;
  if (!catalog) return keys;
  const std::string wanted = zq::base::lower(query);
  // Looks in key, name and description at once, without regard to case. An empty query is found in
  // every text and so lists all units.
  for (const std::string& key : catalog->unit_keys()) {
    const auto [name, description] = catalog->title(key);
    if (zq::base::lower(key + ' ' + name + ' ' + description).find(wanted) != std::string::npos) keys.push_back(key);
  }
  return keys;
}

bool Controller::select(std::string_view key, std::string& error) {
  error = !catalog               ? "Open content and visuals before selecting a unit."
          : !catalog->lists(key) ? "Unit key is absent from this catalog."
                                 : "";
  if (error.empty()) inspect(catalog->unit(std::string{key}), catalog->effects());
  return error.empty();
}

// Releases the old unit before anything it refers to changes, and empties both effect caches so
// that no sprite of the old unit lingers. A null `shown` leaves nothing selected.
void Controller::inspect(std::shared_ptr<const UnitModel> shown, const zq::formats::gaf::Archive* sprites) {
  unit.reset();
  model.reset();
  comparison_model.reset();
  effects = sprites;
  draws.clear();
  puff_effects.clear_cache();
  wisp_effects.clear_cache();
  if (!shown) return;
  unit = std::make_unique<ScriptedUnit>(shown, effects);
  model = std::move(shown);
  unit->set_health_percent(health_percent);
  // Comes last, because framing needs both `unit` and `model`.
  find_comparison(*this);
}

// The copy shares catalogs and models but starts a script of its own, so ticks made so far are not
// carried over.
std::unique_ptr<Controller> Controller::fork() const {
  auto copy = std::make_unique<Controller>();
  copy->catalog = catalog, copy->comparison = comparison;
  copy->detail = detail, copy->team = team, copy->smoke = smoke;
  copy->ground = ground, copy->shadows = shadows, copy->sky_lighting = sky_lighting, copy->hidden_parts = hidden_parts;
  copy->health_percent = health_percent;
  // Needs the settings above, as it applies the health and frames by smoke view and comparison. It
  // also overwrites the cameras and the spacing, so those are copied after it.
  copy->inspect(model, effects);
  copy->camera = camera, copy->home_camera = home_camera, copy->spacing = spacing;
  return copy;
}

bool Controller::tick() { return unit && unit->tick(); }

void Controller::reset() {
  if (unit) unit->reset();
}

void Controller::health(int percent) {
  health_percent = std::clamp(percent, 0, 100);
  if (unit) unit->set_health_percent(health_percent);
}

std::string Controller::play(std::size_t situation, int heading, int pitch, int death_percent) {
  if (!unit || situation >= unit->situations.size()) return "Select an available script situation.";
  const ScriptFunction function = unit->situations[situation].function;
  // One argument has two uses: `killed` takes the death percentage where the other functions take
  // the heading.
  return unit->play(function, function == ScriptFunction::killed ? std::clamp(death_percent, 0, 100) : heading, pitch);
}

void Controller::frame(float aspect) {
  if (!unit) return;
  render::UnitVisualBounds bounds = view_of(*this, *model, unit->instance).bounds;
  spacing = std::max(2.4f * bounds.radius, 20.0f);
  if (bounds.valid) {
    // Centres the view on the whole row. With a radius of 10 the spacing is 24; two copies and a
    // comparison stand at 0, 24 and 48, so the centre moves by 24 and the radius grows to 34.
    const float half_row = spacing * static_cast<float>(copies(*this) - 1 + shows_comparison(*this)) / 2;
    bounds.center.x += half_row;
    bounds.radius += half_row;
  }
  camera = home_camera = render::review_overhead_camera(bounds, std::isfinite(aspect) && aspect > 0 ? aspect : 1);
}

// Starts from the framed camera each time, so presets do not add up and earlier orbiting or
// zooming is undone. An index past the end takes the last preset.
void Controller::view(std::size_t index) {
  const auto& preset = presets[std::min(index, std::size(presets) - 1)];
  camera = home_camera;
  camera.yaw += preset.turn;
  camera.pitch = preset.pitch;
}

void Controller::zoom(float factor) {
  if (std::isfinite(factor) && factor > 0)
    camera.view_height = std::clamp(camera.view_height * factor, 1.0f, 100000.0f);
}

void Controller::orbit(float yaw, float pitch) {
  if (!std::isfinite(yaw) || !std::isfinite(pitch)) return;
  camera.yaw += yaw;
  // Kept just above the horizon and just short of straight down.
  camera.pitch = std::clamp(camera.pitch + pitch, 0.05f, 1.55f);
}

void Controller::smoke_view(SmokeView value) {
  const int before = copies(*this);
  smoke = value;
  // Frames again only when the number of copies changes, so switching between puffs and wisps
  // keeps the user's camera.
  if (copies(*this) != before) frame(camera.aspect);
}

render::Scene Controller::scene() {
  if (!unit) return {};
  draws.clear();
  // Effects are collected first, since the unit's debris is made from the same draws.
  unit->effects.collect(draws);
  const UnitView posed = view_of(*this, *model, unit->instance, unit->debris(draws));
  render::Scene scene = render::review_stage(
      posed.bounds,
      {.sky_lighting = sky_lighting, .environment = catalog ? catalog->environment() : nullptr, .ground = ground});
  for (int copy = 0; copy < copies(*this); ++copy) add_beside(scene, posed, static_cast<float>(copy) * spacing);
  if (shows_comparison(*this)) {
    // The comparison is posed afresh at rest, as it has no script running, and stands after the
    // last copy.
    const auto at_rest = zq::sim::model_runtime::make_instance(comparison_model->model, 0, {});
    add_beside(scene, view_of(*this, *comparison_model, at_rest), static_cast<float>(copies(*this)) * spacing);
  }
  scene.cast_shadows = shadows;
  scene.tick = ++frame_count;
  // Taken from script ticks and not from the clock, so a paused unit also holds the sky still. It
  // must be set before the effects, which read it.
  scene.sky_time = static_cast<float>(unit->ticks) / ticks_a_second;
  // Both start a new frame before any sprite is added, as side by side uses the two together.
  puff_effects.begin_frame();
  wisp_effects.begin_frame();
  for (const ParticleDraw& draw : draws.particles) add_effect(*this, scene, draw, false);
  for (const ParticleDraw& draw : draws.explosions) add_effect(*this, scene, draw, true);
  return scene;
}

std::string Controller::inspection() const {
  return unit ? inspection_report(*unit, comparison_model != nullptr)
              : "Open a content folder and its matching visuals pack, then select a unit.";
}

std::vector<TestResult> Controller::tests() const {
  return model ? runtime_tests(model, comparison_model.get(), effects) : std::vector<TestResult>{};
}

}  // namespace kry::workbench
