// The motion check as the real program: a fixture is written from the game's data, calibrated, and verified.
#include <gmock/gmock.h>
#include <zlib.h>

#include <fstream>

#include "../checked-program.h"
#include "app/match/setup/match-content.h"
#include "app/outside/control/duel.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/maps/selected-map.h"
#include "app/screens/settings/next-game.h"
#include "checks/motion/exact-words.h"
#include "formats/cob.h"
#include "sim/match-runtime/match.h"
#include "sim/rules/sight/match-knowledge.h"
#include "support/programs/control-client.h"
#include "support/programs/started-program.h"
#include "support/virtual-display.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;
using local_control::compact_json, local_control::put;
using test::at, test::filled, test::integer_at, test::json, test::json_at, test::text_at;
using testing::HasSubstr;

constexpr const char* map = "Gravel";
// The fixture spells these slots out again in its event keys, as unit-created:5 and
// script-start:6:Activate, and so does the unit-died:5 case below, so the numbers must change
// together.
constexpr u16 unit_limit = 50, tank_slot = 5, collector_slot = 6;
// The pack that run and expect_failure take unless told otherwise. Its calibration must show
// exactly two touching surfaces, or socket_of fails.
const fs::path clear_pack = test::program_folder() / "fixture-trials" / "clear";
const fs::path ordinary_pack = test::program_folder() / "fixture-visuals";

// The text is set as a member of an object and taken out again, so value("true") gives a bare
// boolean and value("[]") a bare array.
Node value(std::string_view text) { return at(json(filled(R"({"value":%})", text)), "value"); }

// Of a compressed file too, which must be whole.
std::vector<std::string> lines_of(const fs::path& path) {
  // zlib reads a file that is not compressed as it stands, so one reader serves both kinds. A
  // missing file gives a null handle, which skips the loop and then fails the check on gzclose.
  gzFile file = gzopen(path.c_str(), "rb");
  std::string text;
  char block[65536];
  for (int size; file && (size = gzread(file, block, sizeof block)) > 0;) text.append(block, static_cast<u32>(size));
  // gzclose reports a stream that broke off in its middle, which the loop above takes for a plain
  // end.
  EXPECT_EQ(gzclose(file), Z_OK) << path;
  std::istringstream stream{text};
  std::vector<std::string> lines;
  for (std::string line; std::getline(stream, line);) lines.push_back(line);
  return lines;
}

// Counted from 0: column("a,b,c", 1) is "b". A row with too few cells gives its last one, because
// a read past the end leaves the cell as it was.
std::string column(const std::string& row, int number) {
  std::istringstream stream{row};
  std::string cell;
  for (int k = 0; k <= number; ++k) std::getline(stream, cell, ',');
  return cell;
}

// As the pack's own list has them.
Node surfaces_of(const fs::path& pack, std::string_view unit) {
  // The list is read with a memory of the last unit and piece named, since a surface line tells
  // neither. A unit that is not listed gives an empty array.
  Node surfaces = local_control::array();
  std::string current;
  int piece = 0, surface = 0;
  for (const std::string& line : lines_of(pack / "unit-visuals.uvp")) {
    std::istringstream words{line};
    std::string first;
    words >> first;
    if (first == "unit") words >> current;
    // The comma keeps both steps under the one condition. Surfaces count from 0 within each piece,
    // so piece 3 with two surface lines gives the pairs 3,0 and 3,1.
    if (first == "piece") words >> piece, surface = 0;
    if (first == "surface" && current == unit)
      surfaces.items.push_back(json(filled(R"({"object_index":%,"surface_index":%})", piece, surface++)));
  }
  return surfaces;
}

// The constructor plays the skirmish in this process to learn places and types, fixture() writes
// them into a document, and run() hands that to the real program as a process of its own. After a
// calibration, freeze() and socket_of() carry its measurements into the document, which a second
// run can then verify.
struct MotionCheck : CheckedProgram {
  struct Outcome {
    // Stays -1 when the program yields no exit status, so it can pass neither for success nor for
    // the expected failure, 1.
    int status = -1;
    std::string output;
  };

  // The same skirmish, started here, tells where the player begins and what the types are.
  MotionCheck() {
    // Map, unit limit and the pair 0, 1 must agree with map, unit_limit, local_side and enemy_side
    // in the fixture. Otherwise the places found here would belong to another match than the one
    // the program plays.
    frontend_session(*runtime).state.player_count = 2;
    select_map(*runtime, map);
    map_player_capacity(*runtime, 2);
    seat_duel(*runtime, map, {0, 1});
    start_skirmish(*runtime, unit_limit);
    const Unit& commander = runtime->match->slots[1].legacy;
    // Positions are 16.16 fixed point, so a shift by 16 gives whole units. With the middle at
    // 1000, a commander at x 300 puts the scene at 500 and one at 1800 puts it at 1600, away from
    // the near edge.
    const i32 middle = runtime->match->knowledge->sight_grid.width * 16;
    x = (commander.x >> 16) + ((commander.x >> 16) < middle ? 200 : -200);
    z = (commander.z >> 16) + ((commander.z >> 16) < middle ? 200 : -200);
    // The fixture records this file's digest, and the last test changes the content to make that
    // digest stale.
    std::ofstream{folder / "pinned.txt"} << "as reviewed";
  }

  // Takes offsets in whole units and gives a fixed-point position on the ground: with x at 500, a
  // dx of 40 becomes 540 << 16, or 35389440. The height is sampled at fixed-point coordinates but
  // comes back in whole units, hence its own shift.
  std::string point(i32 dx, i32 dz) const {
    const i32 east = (x + dx) << 16, south = (z + dz) << 16;
    return filled("[%,%,%]", east, runtime->match->sample_terrain_height(east, south) << 16, south);
  }

  std::string actor(const char* label, const char* key, u16 slot, const std::string& place,
                    const fs::path& pack) const {
    const MatchContent& content = match_content(*runtime);
    // Index, script name and entry word are looked up in the loaded content, so the fixture
    // follows the game's data when these move.
    const u16 type = sim::unit_spawn::find_type_index(content.type_names, key);
    const auto& scripts = content.loaded_types.at(type).script->scripts;
    return filled(R"({"label":"%","unit_key":"%","type_index":%,"slot":%,"origin":"spawn","owner":0,
        "request_position_fixed":%,"finished":true,"occupancy":1,"facing":0,
        "required_entries":[{"name":"%","script_index":0,"entry_word":%}],"expected_surfaces":%})",
                  label, key, type, slot, place, scripts.at(0).name, scripts.at(0).entry,
                  compact_json(surfaces_of(pack, key)));
  }

  // A tank drives off and a collector closes and opens, seen from above, from the ground and along a curve.
  Node fixture(const fs::path& pack) const {
    // The eye stands 30 units above the ground at one spot, and the whole curve keeps that height.
    // These points are in whole units, unlike those of point().
    const i32 eye = runtime->match->sample_terrain_height(x << 16, (z - 260) << 16) + 30;
    const auto near_eye = [&](i32 dx, i32 dz) { return filled("[%,%,%]", x + dx, eye, z - 260 + dz); };
    // The curve starts at the eye and yaw of the ground view before it, so the view does not jump
    // at tick 40. Its control points span about 12.2 units, which over 30 ticks is 0.41 a tick on
    // average, below the limit of 0.5; the yaw averages 0.0033 against 0.01.
    const std::string views = filled(
        R"([{"tick":0,"kind":"ordinary"},{"tick":30,"kind":"ground","eye":%,"yaw":0,"pitch":0,"horizontal":true},
        {"tick":40,"kind":"ground","curve":{"end_tick":70,"control_points":[%,%,%,%],"first_yaw":0,"last_yaw":0.1,
         "maximum_horizontal_speed_per_tick":0.5,"maximum_yaw_speed_per_tick":0.01}},{"tick":71,"kind":"ordinary"}])",
        near_eye(0, 0), near_eye(0, 0), near_eye(4, 0), near_eye(7, -3), near_eye(7, -7));
    // The tank must end within 1572864, which is 24 units, of its goal. It starts about 56 units
    // away, so one that never moved fails. The collector is checked at tick 40, before the order
    // of tick 45 opens it again. Ticks 40 to 70 make 31 curve samples, of which 30 are demanded.
    return json(filled(
        R"({"schema":1,"reviewed":true,"simulation_hz":30,"meteor_initial_state":"disabled-zero","seed":1,
        "last_tick":90,"bounds":{"maximum_wall_seconds":600,"maximum_output_bytes":200000000,
         "maximum_triangle_pairs_per_tick":1000000,"maximum_transformed_triangles_per_tick":500000},
        "numeric_limits_reviewed":false,"file_pins":[{"path":"%","sha256":"%"}],
        "resource_pins":[{"resource":"objects3d/armflash.3do","sha256":"%"}],"actors":[%,%],
        "actions":[{"tick":1,"kind":"deactivate","actor":"collector","queue":false,"parameter":0},
         {"tick":2,"kind":"move","actor":"tank","queue":false,"destination_fixed":%},
         {"tick":45,"kind":"activate","actor":"collector","queue":false,"parameter":0}],
        "views":%,"representative_frame_ticks":[0,55],"map":"%","local_side":0,"enemy_side":1,"difficulty":0,
        "unit_limit":%,"map_zoom":1,"camera_center_x":%,"camera_center_z":%,
        "completion_assertions":[{"tick":40,"actor":"collector","kind":"deactivated"},
         {"tick":90,"actor":"collector","kind":"activated"},
         {"tick":90,"actor":"tank","kind":"arrived","position_fixed":%,"maximum_distance_fixed":1572864}],
        "required_event_counts":[{"key":"unit-created:5","minimum":1},{"key":"script-start:6:Activate","minimum":1},
         {"key":"camera-curve-sample:0","minimum":30}],"allowed_regions":[]})",
        (folder / "pinned.txt").string(), motion_document::digest(motion_document::file_bytes(folder / "pinned.txt")),
        motion_document::digest(*assets.load_file_contents("objects3d/armflash.3do")),
        actor("tank", "armflash", tank_slot, point(40, -20), pack),
        actor("collector", "armsolar", collector_slot, point(-48, 0), pack), point(46, -76), views, map, unit_limit, x,
        z, point(46, -76)));
  }

  // Each call overwrites fixture.json, and the temporary stream closes it before the program
  // starts. The output folder must not exist yet, as the program refuses one that does.
  Outcome run(const Node& document, const char* output, const char* phase, const fs::path& pack = clear_pack) const {
    std::ofstream{folder / "fixture.json"} << compact_json(document);
    test::StartedProgram program{
        {"HalveksBrunmark", "--mute", "--resolution", "640x480", "--visuals-dir", pack, "--check-continuous-motion",
         folder / "fixture.json", "--continuous-motion-output", folder / output, "--continuous-motion-phase", phase},
        home.path(),
        {"DISPLAY=" + display.name(), "KRY_RENDERER=native", "KRY_GRAPHICS_PRESET=low", "KRY_RENDER_SCALE=0.25"}};
    // Braces evaluate from left to right, so the output is taken after the program has ended.
    return {program.finish().value_or(-1), program.output()};
  }

  // What a reviewer takes over from a calibration.
  void freeze(Node& document, const fs::path& calibration) const {
    // This is a copy, so the changed actors have to be put back after the loop.
    Node actors = at(document, "actors");
    for (Node& one : actors.items) {
      const Node placed = json(lines_of(calibration / "rendered" / (text_at(one, "label") + "-initial.json")).at(0));
      Node position = at(placed, "position_fixed");
      // Brings each word into the signed 32-bit range: 4294901760 would become -65536.
      for (Node& word : position.items) word.number.units = static_cast<i32>(word.number.units);
      put(one, "expected_position_fixed", position);
    }
    put(document, "actors", actors);
    put(document, "numeric_limits_reviewed", value("true"));
    put(document, "clearance_limits", json(R"({"minimum_separation":0.01,"comparison_error":0.000001})"));
    // Names the fixture as it was calibrated, before the changes made here gave the document
    // another digest.
    put(document, "calibration_receipt_sha256",
        at(json(lines_of(calibration / "result.json").at(0)), "fixture_sha256"));
    put(document, "initial_world_hash",
        local_control::string(column(lines_of(calibration / "rendered" / "ticks.csv").at(1), 1)));
  }

  // The barrel in its turret, which must be the only contact.
  static Node socket_of(const fs::path& calibration) {
    // A surface may be side a of one contact and side b of another. Keyed by its own members, it
    // gathers its triangles in one entry either way, and the set drops repeats.
    std::map<std::string, std::set<i64>> triangles;  // by the members that name their surface
    for (const std::string& line : lines_of(calibration / "rendered" / "clearance.jsonl.gz")) {
      if (line.find("-contact\"") == std::string::npos) continue;
      const Node contact = json(line);
      for (const std::string side : {"a", "b"})
        triangles[filled(R"("geometry_sha256":%,"object_index":%,"surface_index":0)",
                         json_at(contact, "geometry_" + side), integer_at(contact, "object_" + side))]
            .insert(integer_at(contact, "triangle_" + side));
    }
    EXPECT_EQ(triangles.size(), 2u);
    // The key is already a run of JSON members, so it is pasted straight into the object.
    const auto component = [](const auto& surface) {
      return filled(R"({%,"triangles":%,"region":{"kind":"sphere","center":[0,0,0],"radius":11}})", surface.first,
                    compact_json(motion_document::words(surface.second)));
    };
    // The expectation above does not stop the function, and an empty map has no first or last
    // entry to read.
    if (triangles.empty()) return local_control::array();
    return value(filled(R"([{"unit_id":%,"a":%,"b":%}])", tank_slot, component(*triangles.begin()),
                        component(*triangles.rbegin())));
  }

  // Replaces the first occurrence only, in compact JSON, so old_text must be written without
  // spaces between members. Text that does not occur throws, so a case cannot silently run
  // unchanged.
  static Node changed(Node document, std::string_view old_text, std::string_view new_text) {
    std::string text = compact_json(document);
    return json(text.replace(text.find(old_text), old_text.size(), new_text));
  }

  // Only its first ticks, for what shows at once.
  static Node shortened(Node document) {
    // Everything that names a later tick has to go with the ticks: of the actions only the first,
    // at tick 1, remains, and events such as the curve samples could no longer occur.
    put(document, "last_tick", value("2"));
    put(document, "actions", value(filled("[%]", json_at(document, "actions.0"))));
    put(document, "views", value(R"([{"tick":0,"kind":"ordinary"}])"));
    put(document, "representative_frame_ticks", value("[0]"));
    put(document, "completion_assertions", value("[]"));
    put(document, "required_event_counts", value("[]"));
    return document;
  }

  void expect_failure(const Node& document, const char* phase, const char* text, const fs::path& pack = clear_pack) {
    // An output folder left by an earlier call would be refused before the wanted failure is
    // reached. The new one stays for the caller to look into.
    fs::remove_all(folder / "failed");
    const Outcome outcome = run(document, "failed", phase, pack);
    EXPECT_EQ(outcome.status, 1) << text;
    EXPECT_THAT(outcome.output, HasSubstr(text));
  }

  test::VirtualDisplay display{800, 600};
  test::TemporaryFolder home;  // of all runs, which then share their compiled shaders
  i32 x = 0, z = 0;            // between the actors
};

// Calibration A is the source of everything that run B is held to: positions, world hash and the
// one allowed contact.
TEST_F(MotionCheck, CalibratesAndVerifies) {
  Node document = fixture(clear_pack);
  const Outcome calibrated = run(document, "A", "calibrate");
  ASSERT_EQ(calibrated.status, 0) << calibrated.output;
  EXPECT_EQ(text_at(json(lines_of(folder / "A/result.json").at(0)), "status"), "calibration-trace-only");
  EXPECT_FALSE(fs::exists(folder / "A/disabled"));

  freeze(document, folder / "A");
  put(document, "allowed_regions", socket_of(folder / "A"));
  const Outcome verified = run(document, "B", "verify");
  // Copied before the assertion, so the pictures of a failed run are kept too.
  if (const char* keep = std::getenv("ZQ_PICTURES")) fs::copy(folder / "", keep, fs::copy_options::recursive);
  ASSERT_EQ(verified.status, 0) << verified.output;
  EXPECT_EQ(json_at(json(lines_of(folder / "B/result.json").at(0)), "clearance_ok"), "true");
  // A verification plays the match twice, drawn and undrawn. Equal digests in each row show that
  // drawing does not alter the simulation, and the calibration must have gone the same way.
  const auto drawn = lines_of(folder / "B/rendered/ticks.csv"), undrawn = lines_of(folder / "B/disabled/ticks.csv");
  const auto calibration = lines_of(folder / "A/rendered/ticks.csv");
  // One line of headings and the ticks 0 to 90.
  ASSERT_EQ(drawn.size(), 92u);
  for (std::size_t row = 0; row < drawn.size(); ++row)
    for (const int digest : {1, 2}) {
      EXPECT_EQ(column(drawn[row], digest), column(undrawn.at(row), digest));
      EXPECT_EQ(column(drawn[row], digest), column(calibration.at(row), digest));
    }
  EXPECT_EQ(lines_of(folder / "A/rendered/poses.jsonl"), lines_of(folder / "B/rendered/poses.jsonl"));
  // An allowed contact is still written to the log, with a mark, rather than left out.
  EXPECT_THAT(lines_of(folder / "B/rendered/clearance.jsonl.gz"),
              testing::Contains(HasSubstr(R"("regional_candidate":true)")));
  EXPECT_TRUE(fs::exists(folder / "B/rendered/frame-55.ppm"));

  // Another full run of the same document must repeat B line for line.
  if (!std::getenv("ZQ_FULL_LENGTH")) return;
  ASSERT_EQ(run(document, "C", "verify").status, 0);
  for (const char* file : {"rendered/ticks.csv", "rendered/events.jsonl", "rendered/poses.jsonl"})
    EXPECT_EQ(lines_of(folder / "B" / file), lines_of(folder / "C" / file)) << file;
}

// The fixture's allowed_regions stay empty here, so the contact that the test above permits is
// enough to fail the verification.
TEST_F(MotionCheck, FailsOnContactsThatNobodyAllowed) {
  for (const fs::path& pack : {clear_pack, ordinary_pack}) {
    Node document = shortened(fixture(pack));
    // The second pack calibrates into the same folder, which must be gone by then.
    fs::remove_all(folder / "A");
    const Outcome calibrated = run(document, "A", "calibrate", pack);
    ASSERT_EQ(calibrated.status, 0) << calibrated.output;
    freeze(document, folder / "A");
    expect_failure(document, "verify", "continuous geometry clearance failed", pack);
    EXPECT_EQ(json_at(json(lines_of(folder / "failed/result.json").at(0)), "clearance_ok"), "false");
    // The hash check is tried with one pack only. The document still has its forbidden contact,
    // yet the changed world is the reason given.
    if (pack != clear_pack) continue;
    put(document, "initial_world_hash", local_control::string("1"));
    expect_failure(document, "verify", "calibrated initial world changed");
  }
}

TEST_F(MotionCheck, RefusesWithItsReason) {
  const Node document = shortened(fixture(clear_pack));
  // Each case spoils one place of a document that is otherwise accepted, so the reason can come
  // from that place alone. An unknown actor surfaces as the standard library's own text, map::at.
  const struct {
    const char *old_text, *new_text, *reason;
  } cases[] = {
      {R"("required_event_counts":[])", R"("required_event_counts":[{"key":"unit-died:5"}])",
       "required real event missing: unit-died:5"},
      {"200000000", "20000", "motion output byte bound exceeded"},
      {R"("label":"tank")", R"("label":"../tank")", "motion actor label cannot name a file"},
      {R"("actor":"collector")", R"("actor":"nobody")", "map::at"},
      {R"("path":"/)", R"("path":")", "candidate input pin must be absolute"},
  };
  for (const auto& [old_text, new_text, reason] : cases) {
    expect_failure(changed(document, old_text, new_text), "calibrate", reason);
    EXPECT_FALSE(fs::exists(folder / "failed/result.json"));
  }
  // Even an empty folder is refused.
  fs::create_directory(folder / "there");
  EXPECT_THAT(run(document, "there", "calibrate").output,
              HasSubstr("output directory exists; preserve prior evidence"));
  // This comes last because every run before it needs the file to match its recorded digest.
  std::ofstream{folder / "pinned.txt"} << "changed";
  expect_failure(document, "calibrate", "candidate file pin changed: ");
}

}  // namespace
}  // namespace zq::app
