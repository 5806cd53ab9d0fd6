/*
 * Loads real game content for tests and turns it into match setups. small_game() reads the
 * definitions once; setup() then adds a map, the weapons and a kind per unit to a flat setup, and
 * whole_setup() goes on with features, plots, sight and the weapon registry. Art serves the
 * animations, both while features are loaded and later through the callbacks of the setup. What
 * cannot be loaded is mostly thrown as an exception, so a test stops there, but missing animations
 * count as empty.
 */
#include "sim/small-game.h"

#include <deque>
#include <map>
#include <optional>
#include <stdexcept>

#include "base/ascii.h"
#include "data/definitions/weapons.h"
#include "formats/cob.h"
#include "formats/objects3d.h"
#include "formats/pictures/gaf.h"
#include "formats/tnt.h"
#include "sim/orders/map/map-runtime.h"
#include "sim/rules/combat/combat-state.h"
#include "sim/rules/features/feature-runtime.h"
#include "sim/rules/sight/sight-tables.h"
#include "support/places.h"

namespace zq::test {
namespace {

namespace map_runtime = sim::map_runtime;

AssetStore mounted_store() {
  AssetStore store(program_folder() / "Content", 16384);
  store.mount(program_folder() / "Content" / "content.hpi");
  return store;
}

// Here a value means failure. For an optional LoadError this overload wins over the template
// below, where it is the empty result that fails.
void need(const std::optional<map_runtime::LoadError>& error, const std::string& what) {
  if (error) throw std::runtime_error("cannot load " + what + ": " + error->message);
}

template <class Result>
auto need(Result result, const std::string& what) {
  if (!result) throw std::runtime_error("cannot load " + what);
  return std::move(*result.value);
}

// The animations of features and explosions: a match counts their frames.
struct Art {
  // Art only refers to the store and the weapons, so the SmallGame they belong to must outlive it.
  const AssetStore& store;
  const data::defs::WeaponTable& weapons;
  // A std::map leaves its entries in place as it grows. The pointers in opened and sequences rely
  // on that while more files are read.
  std::map<std::string, formats::gaf::Archive, std::less<>> archives;
  std::deque<const formats::gaf::Archive*> opened;
  std::vector<const formats::gaf::Sequence*> sequences;

  // Reads each file once, by its name in lower case. A file that is missing or cannot be parsed is
  // kept as an empty archive, so it is not tried again and searches in it find nothing. Pixels are
  // left undecoded because only frame data is used.
  const formats::gaf::Archive& archive(std::string_view name) {
    const std::string key = base::lower(name);
    const auto known = archives.find(key);
    if (known != archives.end()) return known->second;
    const auto file = store.try_read("anims/" + key + ".gaf");
    auto parsed = formats::gaf::parse(file ? std::span<const u8>(file->bytes) : std::span<const u8>(),
                                      formats::gaf::PixelData::defer, 65535);
    return archives.emplace(key, parsed ? std::move(*parsed.value) : formats::gaf::Archive{}).first->second;
  }
  // An empty file name means the shared "fx" file. Names are compared without regard to case, and
  // the result is null if there is no match.
  const formats::gaf::Sequence* sequence(std::string_view file, std::string_view name) {
    for (const auto& found : archive(file.empty() ? "fx" : file).sequences) {
      if (base::same_letters(found.name, name)) return &found;
    }
    return nullptr;
  }
  // Sequence numbers start at 1. Number 0 wraps to the largest u32 and fails the same range check.
  // If only the frame is out of range, the result is false but out already holds the frame count
  // and the loop flag.
  bool frame(u32 number, u32 place, sim::feature_runtime::FeatureSequenceFrame& out) const {
    out = {};
    if (number - 1 >= sequences.size()) return false;
    const auto& found = *sequences[number - 1];
    out.frame_count = static_cast<u16>(found.frames.size());
    out.loops = static_cast<u8>(found.flags);
    if (place >= found.frames.size()) return false;
    const auto& picture = found.frames[place];
    out.duration = static_cast<u16>(picture.duration);
    out.width = picture.width, out.height = picture.height;
    out.x_origin = picture.origin_x, out.y_origin = picture.origin_y;
    return true;
  }

  // The callbacks get this object back as their user pointer, so it must stay where it is while
  // the host is in use. Files, sequences and weapons are passed as numbers from 1, which leaves 0
  // for a name that was not found.
  map_runtime::FeatureDefHost host() {
    return {this,
            [](void* user, const char* file) {
              Art& art = *static_cast<Art*>(user);
              art.opened.push_back(&art.archive(file));
              return static_cast<u32>(art.opened.size());
            },
            [](void* user, u32 file, const char* name, bool) {
              Art& art = *static_cast<Art*>(user);
              // The file number must come from the callback above, since it is used as an index
              // without a check.
              for (const auto& found : art.opened[file - 1]->sequences) {
                if (!base::same_letters(found.name, name)) continue;
                art.sequences.push_back(&found);
                return static_cast<u32>(art.sequences.size());
              }
              return 0u;
            },
            [](void*, const char*) { return 1u; },
            [](void* user, const char* name) {
              for (const auto& slot : static_cast<Art*>(user)->weapons.slots) {
                // An id of 0 is valid, so the id is handed out one higher to keep it apart from 0
                // for none.
                if (slot.valid && base::same_letters(slot.def.name, name)) return i32{slot.def.weapon_id} + 1;
              }
              return 0;
            },
            [](void* user, u32 sequence, u32 frame) {
              sim::feature_runtime::FeatureSequenceFrame found;
              // The result is ignored on purpose: past the last frame, the frame count and loop
              // flag are still filled in.
              static_cast<Art*>(user)->frame(sequence, frame, found);
              return map_runtime::SequenceInfo{found.frame_count, found.loops, found.duration};
            }};
  }
};

}  // namespace

// The definitions are read out of the store, so the store has to be built first.
SmallGame::SmallGame() : store(mounted_store()), definitions(store) {}

const SmallGame& small_game() {
  // Loaded at the first call and shared by all tests in the program. If loading throws, the next
  // call tries again.
  static const SmallGame one;
  return one;
}

std::vector<u8> SmallGame::bytes(const std::string& path) const {
  auto file = store.try_read(path);
  if (!file) throw std::runtime_error(path + " is missing");
  return std::move(file->bytes);
}

std::string SmallGame::text(const std::string& path) const {
  const std::vector<u8> file = bytes(path);
  return {file.begin(), file.end()};
}

u16 SmallGame::type(std::string_view name) const {
  const auto& units = definitions.units;
  // The lookup takes a C string, and a string_view need not end in a NUL, hence the copy.
  return static_cast<u16>(data::defs::unit_defs_type_id(units.records.data(), units.count, std::string(name).c_str()));
}

FixtureKind SmallGame::kind(const UnitDef& record) const {
  FixtureKind out;
  const data::defs::WeaponLookup weapons = weapon_lookup(definitions.weapons);
  out.definition = data::unit_definitions::unit_definition_from(
      record, {&definitions.classes, &weapons, &definitions.sounds, &definitions.units});
  out.metadata =
      *data::unit_definitions::resolve_runtime_metadata(record, definitions.classes, definitions.units, {}).metadata;
  out.categories = data::unit_definitions::target_category_masks(record, definitions.categories);
  // Model and script are found by the unit's name in lower case, and both must exist. They are
  // held by shared pointers, so copies of the kind do not load them again.
  const std::string name = base::lower(record.unit_name);
  out.model = std::make_shared<formats::objects3d::Model>(
      need(formats::objects3d::load_3do(bytes("objects3d/" + name + ".3do")), name));
  out.script = std::make_shared<formats::cob::CobProgram>(
      need(formats::cob::parse_cob(bytes("scripts/" + name + ".cob")), name));
  out.script->identity = record.type_id;
  return out;
}

MatchSetup SmallGame::setup(const std::string& map) const {
  MatchSetup out = flat_setup();
  out.map = need(formats::tnt::parse(bytes("maps/" + map + ".tnt")), map);
  out.weapons.clear();
  for (const auto& slot : definitions.weapons.slots) {
    if (slot.valid) out.weapons.push_back(slot.def);
  }
  // A kind's index is the number of its unit record. Index 0 keeps the flat setup's entry, and
  // records are added from 1 on, so skipping one would shift all that follow.
  out.kinds.resize(1);  // the kind that stands for none
  for (u32 i = 1; i < definitions.units.count; ++i) out.kinds.push_back(kind(definitions.units.records[i]));
  return out;
}

MatchSetup SmallGame::whole_setup(const std::string& map) const {
  MatchSetup out = setup(map);
  // Both callbacks share ownership of the art, so it lives as long as the setup or a copy of it.
  // They must use this same object, because the sequence numbers in the feature table are
  // positions in its list.
  const auto art = std::make_shared<Art>(store, definitions.weapons);
  const auto host = art->host();
  out.feature_frame = [art](u32 sequence, u32 frame, auto& found) { return art->frame(sequence, frame, found); };
  out.sequence_lookup = [art](std::string_view file, std::string_view name) { return art->sequence(file, name); };

  // Features of the map come first, then what units leave behind.
  const auto& documents = definitions.feature_documents;
  need(map_runtime::init_feature_table(out.features, out.map, documents, &host), "features");
  // A copy, because the corpse numbers below are changed for this map, while the definitions serve
  // every test.
  out.records.assign(definitions.units.records.begin(), definitions.units.records.begin() + definitions.units.count);
  for (UnitDef& record : out.records) {
    // corpse is first an index into definitions.features and afterwards one into out.features. The
    // name leads from one to the other, and a number beyond the table is left as it is.
    if (record.corpse >= definitions.features.size()) continue;
    const std::string name = definitions.features[record.corpse].name;
    record.corpse = need(map_runtime::find_or_load_feature(out.features, documents, name, &host), name);
  }
  // Links are followed only now, when the features that units leave behind are in the table as
  // well.
  map_runtime::load_feature_links(out.features, documents, &host);

  const auto masks =
      need(formats::gaf::parse(bytes("anims/vismasks.gaf"), formats::gaf::PixelData::decode, 65535), "sight masks");
  const auto terrains = need(map_runtime::resolve_feature_terrain(out.map, documents), "features of the map");
  map_runtime::PreparedMap ground = need(map_runtime::prepare(out.map, 3, terrains, masks), map);
  for (const map_runtime::CollisionPlot& from : ground.plots) {
    sim::spatial_state::Plot& plot = out.plots.emplace_back();
    plot.height_high = from.height_high, plot.height_low = from.height_low;
    plot.blocking = from.blocking, plot.has_metal = from.has_metal, plot.geothermal = from.geothermal;
    plot.indestructible = from.indestructible, plot.plot_metal = from.plot_metal;
    plot.feature = from.feature, plot.dx = from.dx, plot.dy = from.dy;
    plot.feature_height = from.feature_height, plot.feature_metal = from.feature_metal;
  }
  out.metal = std::move(ground.plot_metal);
  out.sight_masks = std::move(ground.sight_masks);
  out.sight_patterns = sim::visibility_state::load_sight_tables(data::defs::asset_files(store));
  out.registry = std::make_shared<sim::combat_state::WeaponRegistry>();
  sim::combat_state::install_weapon_table(*out.registry, definitions.weapons);
  return out;
}

}  // namespace zq::test
