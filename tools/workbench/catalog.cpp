/*
 * Joins a visuals pack with the game's own files, so that each unit key leads to its texts, model,
 * replacement visual and script. `open` reads the packs and the sorted key list at once, while a
 * unit's files are read when `unit` first asks for them and then kept. What a unit lacks is noted
 * in its `error` and does not stop the catalog. One mutex covers the asset store and the kept
 * units, and copies of a catalog share both.
 */
#include "workbench/catalog.h"

#include <algorithm>
#include <map>
#include <mutex>

#include "assets/store/asset-store.h"
#include "base/ascii.h"
#include "base/sha256.h"
#include "formats/tdf.h"
#include "present/text/game-text.h"
#include "render/packs/material-pack.h"
#include "render/packs/photographic-environment.h"
#include "render/packs/units/visual-pack.h"
#include "render/visuals/unit-surfaces.h"

namespace kry::workbench {
namespace {

namespace formats = zq::formats;
namespace tdf = formats::tdf;

constexpr zq::u64 loose_files = 16384;

struct Definition {
  std::string object_name, name, description = {};
  std::uint32_t max_damage = 0;
};

// Makes a failed read look like an empty file, for files a unit can do without.
std::vector<zq::u8> read_optional(const zq::AssetStore& assets, const std::string& path) {
  try {
    return assets.read(path).bytes;
  } catch (const std::exception&) {
    return {};
  }
}

// Starts with the key as both object name and display name, so a unit whose definition does not
// parse can still find a model named after its key. Texts are cut to 255 bytes, and empty ones
// leave the default in place.
Definition read_definition(const zq::AssetStore& assets, const std::string& key) {
  Definition definition{key, key};
  const auto bytes = read_optional(assets, "units/" + key + ".fbi");
  tdf::OwnedDocument document;
  if (!document.parse(std::string(bytes.begin(), bytes.end()))) return definition;
  const tdf::Block* info = tdf::find_child(&document.root, "UNITINFO");
  for (const auto& [name, text] : {std::pair{"Objectname", &definition.object_name},
                                   {"Name", &definition.name},
                                   {"Description", &definition.description}}) {
    if (const std::string_view value = tdf::find_text(info, name); !value.empty()) *text = value.substr(0, 255);
  }
  // Only the displayed texts are decoded; the object name stays raw because it becomes part of a
  // file path.
  for (std::string* shown : {&definition.name, &definition.description})
    *shown = zq::present::decode_game_text(*shown, true);
  // Raised to zero before the cast, since -5 would otherwise become a huge unsigned number.
  definition.max_damage = static_cast<std::uint32_t>(std::max(tdf::get_int(info, "maxdamage", 0), 0));
  return definition;
}

}  // namespace

// `open` fills the first four members by position, so their order must match its braces. After
// `open` the members outside the mutex do not change.
struct Catalog::Impl {
  zq::AssetStore assets;
  render::UnitVisualPack visuals;
  render::WorldMaterialPack materials;
  std::shared_ptr<const render::PhotographicEnvironment> environment;
  std::vector<std::string> keys = {};
  std::optional<formats::gaf::Archive> effects = {};
  // Units that failed to load are kept too, with their reason.
  std::map<std::string, std::shared_ptr<const UnitModel>> models = {};
  std::mutex mutex = {};  // of `assets` and `models`

  // Fills `unit` step by step, and what was set before an exception stays. A missing model thus
  // still leaves the name, description and damage, but no visual or script.
  void load(UnitModel& unit) const {
    const Definition definition = read_definition(assets, unit.key);
    unit.name = definition.name;
    unit.description = definition.description;
    unit.max_damage = definition.max_damage;

    const auto file = assets.read("objects3d/" + definition.object_name + ".3do").bytes;
    auto model = formats::objects3d::load_3do(file);
    if (!model) throw std::runtime_error("model did not load");
    unit.model = std::make_shared<formats::objects3d::Model>(std::move(*model.value));

    // The visual is looked up by key, digest of the model file's bytes and the parsed model, so
    // the model has to be loaded first.
    unit.visual = visuals.resolve(
        render::unit_model_identity(unit.key, zq::base::sha256::digest_text(zq::base::sha256::digest_of(file)),
                                    *unit.model),
        [this](std::string_view key, std::string& error) { return materials.material(key, error); }, unit.error);
    // Keeps the pack's own reason when it gave one.
    if (!unit.visual && unit.error.empty()) unit.error = "no replacement visual";

    const auto script = read_optional(assets, "scripts/" + unit.key + ".cob");
    unit.script = formats::cob::parse_cob(script).value;
    if (unit.script) unit.script->identity = tdf::buffer_hash(script.data(), static_cast<zq::i32>(script.size()));
  }
};

std::optional<Catalog> Catalog::open(const std::filesystem::path& content, const std::filesystem::path& visuals,
                                     std::string& error) {
  const auto units = render::UnitVisualPack::open(visuals, error);
  // Skipped when the units pack was refused, which keeps that first reason in `error`; the one
  // test below then covers both packs.
  const auto materials = units ? render::WorldMaterialPack::open(visuals, error) : std::nullopt;
  if (!materials) return std::nullopt;
  if (!std::filesystem::is_directory(content))
    throw std::runtime_error("There is no content folder " + content.string());
  Catalog catalog;
  catalog.impl_.reset(
      new Impl{{{content}, loose_files}, *units, *materials, render::load_photographic_environment(visuals)});
  Impl& impl = *catalog.impl_;
  impl.assets.discover("31", {});
  impl.keys = units->unit_keys();
  // Callers rely on this order: `unit_keys` promises it.
  std::ranges::sort(impl.keys);
  impl.effects =
      formats::gaf::parse(read_optional(impl.assets, "anims/FX.GAF"), formats::gaf::PixelData::defer, 0xFFFF).value;
  return catalog;
}

// Not called by the engine.
std::optional<Catalog> Catalog::open_application(const std::filesystem::path& folder, std::string& error) {
  return open(folder / "Contents/Resources/Content", folder / "Contents/Resources/Visuals", error);
}

const std::vector<std::string>& Catalog::unit_keys() const { return impl_->keys; }
bool Catalog::lists(std::string_view key) const { return std::ranges::count(impl_->keys, key) != 0; }
std::shared_ptr<const render::PhotographicEnvironment> Catalog::environment() const { return impl_->environment; }
const formats::gaf::Archive* Catalog::effects() const { return impl_->effects ? &*impl_->effects : nullptr; }

std::pair<std::string, std::string> Catalog::title(const std::string& key) const {
  const std::lock_guard lock{impl_->mutex};
  // Reads the definition anew at each call but loads no model, so listing titles stays lighter
  // than `unit`.
  const Definition definition = read_definition(impl_->assets, key);
  return {definition.name, definition.description};
}

std::shared_ptr<const UnitModel> Catalog::unit(const std::string& key) const {
  const std::lock_guard lock{impl_->mutex};
  // The lock is held through the whole load, so two threads that ask for one key get the same
  // object. The map's reference stays valid meanwhile.
  auto& known = impl_->models[key];
  if (known) return known;
  const auto unit = std::make_shared<UnitModel>();
  unit->key = key;
  try {
    impl_->load(*unit);
  } catch (const std::exception& failure) {
    unit->error = failure.what();
  }
  return known = unit;
}

}  // namespace kry::workbench
