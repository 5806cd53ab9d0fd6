// Map runtime: feature definitions and the prepared map.
#include "sim/orders/map-runtime.h"

#include "base/unwritten.h"

namespace zq::sim::map_runtime {

// Gives the map runtime's functions bodies that do one thing: call unwritten with the function's
// own name. The parameters have no names because no body reads them, so the arguments have no
// influence on what happens. The functions share no state and need no order of calls. All of them
// promise a result yet have no return statement, so they rest on unwritten not coming back: if it
// did, control would run off the end of a function that must return a value, which C++ leaves
// undefined.
const formats::tdf::Block* find_feature_section(const FeatureDocuments&, std::string_view) {
  unwritten("find_feature_section");
}
i16 find_feature_index(std::span<const FeatureDef>, std::string_view) { unwritten("find_feature_index"); }
Loaded<u16> load_feature_def(FeatureDefTable&, const FeatureDocuments&, std::string_view, const FeatureDefHost*) {
  unwritten("load_feature_def");
}
Loaded<u16> find_or_load_feature(FeatureDefTable&, const FeatureDocuments&, std::string_view, const FeatureDefHost*) {
  unwritten("find_or_load_feature");
}
std::optional<LoadError> init_feature_table(FeatureDefTable&, const formats::tnt::Map&, const FeatureDocuments&,
                                            const FeatureDefHost*) {
  unwritten("init_feature_table");
}
std::optional<LoadError> load_feature_links(FeatureDefTable&, const FeatureDocuments&, const FeatureDefHost*) {
  unwritten("load_feature_links");
}
Loaded<FeatureDocuments> load_feature_documents(FeatureAssetReader&) { unwritten("load_feature_documents"); }
// Both overloads pass the same text, so the name alone does not tell which of them was called.
Loaded<std::vector<FeatureTerrain>> resolve_feature_terrain(const formats::tnt::Map&, FeatureAssetReader&) {
  unwritten("resolve_feature_terrain");
}
Loaded<std::vector<FeatureTerrain>> resolve_feature_terrain(const formats::tnt::Map&, const FeatureDocuments&) {
  unwritten("resolve_feature_terrain");
}
Loaded<std::vector<NamedFeature>> load_feature_catalog(FeatureAssetReader&) { unwritten("load_feature_catalog"); }
Loaded<std::vector<NamedFeature>> load_feature_catalog(const FeatureDocuments&) { unwritten("load_feature_catalog"); }
Loaded<PreparedMap> prepare(const formats::tnt::Map&, i32, std::span<const FeatureTerrain>,
                            const formats::gaf::Archive&) {
  unwritten("prepare");
}
u16 feature_word_at(std::span<const CollisionPlot>, u32, u32) { unwritten("feature_word_at"); }
u16 feature_at_position(i32, i32, std::span<const CollisionPlot>, u32, u32, std::span<const FeatureTerrain>,
                        FeaturePlace*) {
  unwritten("feature_at_position");
}
FixedVec3 feature_center(i32, i32, i16, i16, const std::function<i32(i32 x, i32 z)>&) { unwritten("feature_center"); }
bool step_feature_animation(u16&, u16&, bool, std::span<const u16>) { unwritten("step_feature_animation"); }
i16 burnt_feature(const FeatureDef&) { unwritten("burnt_feature"); }
i16 reclamate_feature(const FeatureDef&) { unwritten("reclamate_feature"); }

}  // namespace zq::sim::map_runtime
