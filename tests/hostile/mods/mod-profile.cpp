/*
 * Damages a YAML mod profile and resolves each copy, taking the first diagnostic as the answer
 * when there are errors.
 */
#include "data/mods/mod-resolver.h"
#include "support/archive-writer.h"
#include "support/damaged-files.h"

namespace zq::test {
namespace {

const FileFormat format{"ModProfile",
                        [] {
                          // The sample has to pass without an error, so its keys, settings and
                          // values must stay ones that the resolver accepts.
                          return bytes_of(
                              "zqmod: 1\nid: a-mod\nname: A mod\nrequires: {base: bm-3.1c, catalogue: 1}\n"
                              "limits: {units-per-player: {max: 900}}\nhacks:\n  ai.income-multipliers: full\n"
                              "  veterancy.model: {default-thresholds: [3, 9], damage-dealt-cap: none}\n"
                              "  ai.attack-wave-size: {units: {setting: A/b, default: 9}}\n"
                              "script-extensions: {get: {75: unit.max-id}}\n");
                        },
                        [](std::span<const u8> file) -> std::string {
                          const auto result = data::mod_profile::resolve_profile(file, "zqmod.yaml", {});
                          return result.errors.empty() ? "" : format_diagnostic(result.errors[0]);
                        }};

}  // namespace
}  // namespace zq::test
