// "scenery.tdf".
#include "render/visuals/scenery-registry.h"

#include "base/ascii.h"
#include "base/enum-rows.h"
#include "render/packs/manifest-text.h"
#include "render/packs/pack-files.h"

namespace kry::render {
namespace {

using zq::base::lower;

// Turns a registry text into a map from a feature's lower-case name to the shape, material and
// height that replace it. The text is read under a size bound and parsed, its one outer block is
// checked, and each child block then goes through `register_feature`, which tests a descriptor
// against the entries already in the map before adding it. One refused descriptor ends the whole
// read, so a caller gets a complete registry or none.
constexpr std::size_t max_registry_bytes = 1 << 20, max_features = 4096, max_description_bytes = 255;
// The same upper bound that `dimensions` puts on a source's height; a larger one accepted here
// would leave its feature without a size.
constexpr double max_height = 2048;

constexpr zq::base::EnumRow<SceneryFamily, std::string_view> family_words[] = {
    {SceneryFamily::rock, "rock"},
    {SceneryFamily::ore, "ore"},
    {SceneryFamily::plant, "plant"},
    {SceneryFamily::burnt, "burnt"},
    {SceneryFamily::shrub, "shrub"},
    {SceneryFamily::tree, "tree"},
    {SceneryFamily::palm, "palm"},
    {SceneryFamily::frond, "frond"},
    {SceneryFamily::ruin, "ruin"},
    {SceneryFamily::crater, "crater"},
    {SceneryFamily::spire, "spire"},
    {SceneryFamily::vent, "vent"},
    {SceneryFamily::metal_tower, "metal_tower"},
    {SceneryFamily::pipe, "pipe"},
    {SceneryFamily::wreckage, "wreckage"},
    {SceneryFamily::barrier, "barrier"},
    {SceneryFamily::coral, "coral"},
    {SceneryFamily::kelp, "kelp"},
    {SceneryFamily::crystal, "crystal"},
    {SceneryFamily::ice_chunk, "ice_chunk"},
    {SceneryFamily::node, "node"},
    {SceneryFamily::glyph, "glyph"}};
// The rows follow the enum's own order, so a new family goes at the end of both.
static_assert(zq::base::rows_in_order(family_words));

// Empty unless it is a name of the allowed length.
std::string_view name_after(std::string_view prefix, std::string_view text) {
  // A prefix with nothing after it gives an empty result too. The result is a view into `text` and
  // lives no longer than that.
  return text.starts_with(prefix) && text.size() <= prefix.size() + max_name_bytes ? text.substr(prefix.size()) : "";
}

void register_feature(SceneryRegistry& registry, const tdf::Block& block) {
  // `lower` returns a temporary that the view points into, so the name is copied within the same
  // statement. "feature:MarsRock01" is stored as "marsrock01", the form that `replacement_for`
  // looks up.
  const std::string name{name_after("feature:", lower(block.name))};
  refuse_unless(!name.empty() && block.child_count == 0 && block.property_count == 5,
                "scenery feature descriptor is invalid");
  refuse_unless(printable_ascii(name) && !has_any(name, "/:[\\]{}"), "scenery identity is not a safe feature name");
  refuse_unless(has_only_keys(block, {"family", "variant", "description", "material", "height"}),
                "scenery descriptor contains an unsupported property");
  const double height = or_refuse(decimal_number(trim(value_of(block, "height")), 0, max_height),
                                  "scenery source height is outside its rendered bound");
  const auto family = zq::base::value_of(family_words, value_of(block, "family"));
  // Text that is not a number becomes 0, which is refused below, so variants run from 1 to 65535.
  const std::uint32_t variant = whole_number<std::uint16_t>(value_of(block, "variant")).value_or(0);
  // Null is refused below, but an empty description is accepted.
  const char* description = tdf::find_value(&block, "description");
  const std::string material = lower(value_of(block, "material"));
  const std::string_view texture = name_after(texture_prefix, material);
  refuse_unless(family && variant > 0 && description && std::string_view{description}.size() <= max_description_bytes &&
                    !texture.empty() && !has_any(texture, "/") && !has_any(texture, manifest_syntax) &&
                    !registry.contains(name),
                "scenery feature family, material or variant is invalid");
  // The material is stored whole, with its prefix; `texture` served the checks alone.
  registry[name] = {{*family, variant}, description, material, static_cast<float>(height)};
}

}  // namespace

SceneryRegistry read_scenery_registry(const std::filesystem::path& path) {
  const std::string text =
      or_refuse(read_bounded(path, max_registry_bytes), "scenery registry is missing or exceeds its byte bound");
  // The description is read as a C string, which a null byte would cut short.
  refuse_unless(!has_null_byte(text), "scenery registry contains a null byte");
  const auto document = parse_manifest(text);
  const tdf::Block* all = sole_block(document, "world-scenery");
  refuse_unless(all && all->property_count == 1 && is_version_1(*all) && all->child_count <= max_features,
                "scenery registry requires one bounded version 1 block");
  SceneryRegistry registry;
  for (const tdf::Block* block : children(*all)) register_feature(registry, *block);
  // `replacement_for` takes an empty registry as the sign to use the built-in rules, so one must
  // not come from a file.
  refuse_unless(!registry.empty(), "scenery registry contains no replacement identities");
  return registry;
}

}  // namespace kry::render
