// Catalog: the units that a visuals pack describes, each with its files from the game's data.
#pragma once

#include <filesystem>

#include "formats/cob.h"
#include "formats/objects3d.h"
#include "formats/pictures/gaf.h"
#include "render/packs/units/visual-model.h"

namespace kry::workbench {

// Whatever did not load is missing; the unit is shown with the rest.
struct UnitModel {
  std::string key, name, description;
  std::shared_ptr<const zq::formats::objects3d::Model> model;
  std::shared_ptr<const render::UnitVisualModel> visual;
  std::optional<zq::formats::cob::CobProgram> script;
  std::uint32_t max_damage = 0;
  std::string error;
};

// Copies share one state; any thread may ask.
class Catalog {
 public:
  // Nothing, with the reason, when a pack is refused; throws when the game's data is.
  static std::optional<Catalog> open(const std::filesystem::path& content, const std::filesystem::path& visuals,
                                     std::string& error);
  static std::optional<Catalog> open_application(const std::filesystem::path& folder, std::string& error);

  const std::vector<std::string>& unit_keys() const;  // sorted
  bool lists(std::string_view key) const;
  std::shared_ptr<const render::PhotographicEnvironment> environment() const;
  const zq::formats::gaf::Archive* effects() const;  // may be null

  std::pair<std::string, std::string> title(const std::string& key) const;  // name and description
  std::shared_ptr<const UnitModel> unit(const std::string& key) const;      // loaded once

 private:
  struct Impl;
  std::shared_ptr<Impl> impl_;
};

}  // namespace kry::workbench
