/*
 * Writes the report line by line from the scripted unit, the model it holds and the measure taken
 * of that model. Parts a unit may lack are either left out, like the two error lines, or replaced
 * by a sentence, like the script's functions.
 */
#include "workbench/review/inspection.h"

#include <sstream>

#include "workbench/review/runtime-tests.h"

namespace kry::workbench {

std::string inspection_report(const ScriptedUnit& scripted, bool compared) {
  const UnitModel& unit = *scripted.model;
  const UnitMeasure measure = measure_unit(unit);
  // Without an original model the count is 0, which also keeps the piece loop below from touching
  // the missing model.
  const std::size_t pieces = unit.model ? unit.model->objects.size() : 0;
  std::ostringstream out;
  const auto line = [&](const auto&... parts) { (out << ... << parts) << "\r\n"; };

  line(unit.key, "  ", unit.name);
  line(unit.description);
  // The division is done in double; in whole numbers, half a second of ticks would show as 0.
  line("Original pieces: ", pieces, "   Health: ", scripted.health_percent, "% of ", unit.max_damage,
       "   Script time: ", scripted.ticks / double{ticks_a_second}, " s");
  line("Triangles near/middle/far: ", measure.triangles[0], '/', measure.triangles[1], '/', measure.triangles[2]);
  line("Surfaces near/middle/far: ", measure.surfaces[0], '/', measure.surfaces[1], '/', measure.surfaces[2]);
  line("Decoded geometry: ", measure.geometry_bytes, " bytes");
  if (!unit.error.empty()) line("Visual loader: ", unit.error);
  if (!scripted.error.empty()) line("Script fault: ", scripted.error);
  for (std::size_t i = 0; i < pieces; ++i) {
    line("Piece ", i, ": ", unit.model->objects[i].name, "  parent ", unit.model->objects[i].parent);
  }
  if (unit.script) {
    line("COB identity: ", unit.script->identity);
    for (const auto& function : unit.script->scripts) line("Function: ", function.name, " @ ", function.entry);
  } else {
    line("No compiled unit script.");
  }
  if (compared) line("Comparison: same unit key from another visuals pack, displayed to the right.");
  return out.str();
}

}  // namespace kry::workbench
