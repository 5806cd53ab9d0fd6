// Controller: what the workbench shows, without its window.
#pragma once

#include "render/scene/camera.h"
#include "render/visuals/effects.h"
#include "workbench/options.h"
#include "workbench/review/pose-view.h"
#include "workbench/review/runtime-tests.h"

namespace kry::workbench {

// It stays on one thread. What answers false says why in `error`, and has changed nothing.
struct Controller {
  render::Camera camera;
  std::uint64_t detail = 0, team = 0;
  bool ground = true, shadows = true, sky_lighting = true, hidden_parts = false;

  std::optional<Catalog> catalog, comparison;
  std::shared_ptr<const UnitModel> model, comparison_model;
  std::unique_ptr<ScriptedUnit> unit;  // there exactly when `model` is
  const zq::formats::gaf::Archive* effects = nullptr;
  render::ReviewEffects::Draws draws;
  render::CinematicVfx puff_effects{}, wisp_effects{{.volumetric_smoke = true}};
  SmokeView smoke = SmokeView::puffs;
  float spacing = 20;  // between the unit and what stands beside it
  render::Camera home_camera;
  int health_percent = 100;
  std::uint64_t frame_count = 0;

  bool open(const std::filesystem::path& content, const std::filesystem::path& visuals, std::string& error);
  bool compare(const std::filesystem::path& content, const std::filesystem::path& visuals, std::string& error);
  void clear_comparison();
  std::vector<std::string> filter(std::string_view query) const;  // by key, name and description, in any case

  // What the script's Create throws is passed on, and no unit is shown then.
  bool select(std::string_view key, std::string& error);
  void inspect(std::shared_ptr<const UnitModel> shown, const zq::formats::gaf::Archive* sprites);
  std::unique_ptr<Controller> fork() const;  // the same view, with the script at its start

  bool tick();
  void reset();
  void health(int percent);
  std::string play(std::size_t situation, int heading, int pitch, int death_percent);

  void frame(float aspect);
  void view(std::size_t preset);  // three-quarter, front, rear, side, top
  void zoom(float factor);
  void orbit(float yaw, float pitch);
  void smoke_view(SmokeView value);

  render::Scene scene();
  std::string inspection() const;
  std::vector<TestResult> tests() const;
};

}  // namespace kry::workbench
