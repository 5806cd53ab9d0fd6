// Controller: turns what the window is told into edits of the document, each one step of its history.
#pragma once

#include "editor/catalog.h"
#include "editor/document/document.h"

namespace kry::editor::native {

inline constexpr int max_schema = 63;

// The Mission page. Its last five numbers are those of the chosen schema.
struct Settings {
  std::string map_id, name, description, faction;
  std::string following;  // separated by commas
  int water = 0;
  int surface_metal = 0, human_metal = 0, human_energy = 0, computer_metal = 0, computer_energy = 0;
};

// In the order of the window's list.
enum Tool : int {
  raise_terrain,
  lower_terrain,
  smooth_terrain,
  flatten_terrain,
  paint_tile,
  paint_metal,
  place_unit,
  place_feature,
  set_player_start,
  erase_placements,
  paint_terrain_feature,
  erase_terrain_feature,
  scatter_features,
};

struct Stroke {
  int tool = raise_terrain;
  int radius = 0;  // cells
  int strength = 1;
  int value = 0;  // a height, an amount of metal, a tile or a terrain feature
  int player = 1;
  bool mirror_x = false, mirror_z = false;
  std::string unit = {}, feature = {};
};

Node parse_mission(std::string_view source);  // refuses what is no mission

// An edit that is refused changes nothing.
struct Controller {
  Document document;
  int schema = 0;
  std::shared_ptr<Catalog> catalog = {};

  Settings settings() const;
  // Only the settings that differ from those of the document overrule the source.
  void apply_text(std::string_view source, std::string briefing, const Settings& settings, bool apply_settings,
                  bool leave_out_unusable = false);
  void condition(const std::string& key, std::optional<std::string> value);  // without a value it is removed

  void begin_stroke() { document.checkpoint("Edit terrain and placements"); }
  void stroke(int cell_x, int cell_z, const Stroke& stroke);
  void end_stroke() { document.finish_edit(); }

  std::vector<Issue> validate() const;
  void import_installed(const std::string& map_file, bool tiles_only);

  // A document that is nowhere on the disk yet: it counts as changed by the step `name`.
  void adopt(Document other, std::string name);
};

}  // namespace kry::editor::native
