/*
 * Damages a unit definition and takes each copy through the steps of loading a unit: header, full
 * definition, then the metadata worked out from the record. The steps share record 1 of the
 * tables, so each builds on the one before.
 */
#include "data/definitions/definitions.h"
#include "data/definitions/unit-definitions.h"
#include "support/archive-writer.h"
#include "support/damaged-files.h"
#include "support/memory-files.h"

namespace zq::test {
namespace {

using namespace data::defs;

// Loads the file as the only unit of a game, and works out where it can stand.
std::string load(std::span<const u8> file) {
  MemoryFiles memory;
  memory.add("units/a.fbi", {file.begin(), file.end()});
  const Files files = memory.files();
  MoveClassTable classes;
  CategoryRegistry categories;
  category_registry_set_mask_types(categories, 512);
  UnitDefTables tables;
  unit_def_tables_allocate(tables, 2);
  UnitDefSources sources;
  // These point to locals, which must stay alive until the load is over.
  sources.move_classes = &classes;
  sources.categories = &categories;
  sources.tables = &tables;
  if (!load_unit_header(files, "units/a.fbi", tables.records[1], {})) return "no header";
  if (!load_unit_def(files, "units/a.fbi", tables.records[1], sources)) return "no definition";
  const auto result =
      data::unit_definitions::resolve_runtime_metadata(tables.records[1], classes, tables, {false, true});
  // Run only to see that it bears the record; its result is dropped, and it runs even if the step
  // above gave a reason.
  data::unit_definitions::unit_definition_from(tables.records[1], {&classes, nullptr, nullptr, &tables});
  return result.reason;
}

const FileFormat format{"UnitFile",
                        [] {
                          // The yard map has six marks besides the space, one for each cell of the
                          // 3 x 2 footprint.
                          return bytes_of(
                              "[UNITINFO]\n{\n  UnitName=A; ContentOrigin=independent; Category=ARM TANK;\n"
                              "  FootprintX=3; FootprintZ=2; YardMap=ooo ycG; MaxVelocity=1.5; BuildTime=900;\n"
                              "  SelfDestructCountdown=5; GamePlayModelHeight=12.5; wpri_badTargetCategory=VTOL;\n}\n");
                        },
                        load};

}  // namespace
}  // namespace zq::test
