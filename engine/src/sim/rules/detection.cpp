// Detection: marks, sightings and ranges.
#include "sim/rules/detection.h"

#include "base/unwritten.h"

namespace zq::sim::detection {

// The functions here leave their parameters unnamed because they read none of them. Each only
// hands its own name to unwritten, and those with a result have no return statement, so they
// depend on that call not coming back.
i32 squared_distance_high(const FixedVec3&, const FixedVec3&) { unwritten("squared_distance_high"); }
bool shares_radar(const World&, const Player&, const Player&) { unwritten("shares_radar"); }
void stamp_contact(const ScanRecord&, Unit&, const World&) { unwritten("stamp_contact"); }
void jam_radar(Unit&) { unwritten("jam_radar"); }
void jam_sonar(Unit&) { unwritten("jam_sonar"); }
bool sightings_due(const Sightings&, u32) { unwritten("sightings_due"); }
void clear_sightings(Sightings&) { unwritten("clear_sightings"); }
bool finished_unit(const Unit&) { unwritten("finished_unit"); }
bool sighting_candidate(const World&, const Player&, const Unit&) { unwritten("sighting_candidate"); }
bool file_sighting(Sightings&, const World&, const Player&, const Unit&, bool) { unwritten("file_sighting"); }
bool sighted_within(const Sightings&, const World&, const FixedVec3&, i16) { unwritten("sighted_within"); }
void expose_cloaker(Unit&, u32) { unwritten("expose_cloaker"); }

}  // namespace zq::sim::detection
