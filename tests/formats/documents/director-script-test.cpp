/*
 * Feeds small texts to the reader of director scripts and checks the values, faults and warnings
 * that come back. shot() and script() put a text together, and faults() reads it and flattens the
 * report into lines that can be compared. The last test goes the other way: it writes a filled
 * script as JSON and as YAML and expects to read the same script again.
 */
#include "formats/documents/director-script.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "support/text-bytes.h"

namespace zq::formats::zqscript {
namespace {

using ::testing::ElementsAre;
using ::testing::ElementsAreArray;

constexpr const char* camera = "{position: {x: 1, y: 2.50, z: -3}}";

// Gives one list item with its indentation and line end, so that shots can simply be strung
// together.
std::string shot(const std::string& keys) {
  return "  - {" + keys + ", cameraStart: " + camera + ", cameraEnd: " + camera + "}\n";
}

// `more` lands at the top level, before the director block. The shots come last, so a text such as
// "  endTick: 45" added to them becomes a key of director, beside shots.
std::string script(const std::string& shots, const std::string& more = "") {
  return "zqscript: 1\ninput: {demo: a.bmd}\n" + more + "director:\n  shots:\n" + shots;
}

// Turns faults into "path: message" lines in the order they were reported. A fault of the whole
// text has an empty path and begins with ": ". It also checks that reading succeeds exactly when
// there are no errors; warnings do not count.
std::vector<std::string> faults(const std::string& text) {
  Script script;
  DecodeReport report;
  const bool read = read_script(test::bytes_of(text), script, report);
  EXPECT_EQ(read, report.errors.empty());
  std::vector<std::string> lines;
  for (const Diagnostic& fault : report.errors) lines.push_back(fault.path + ": " + fault.message);
  return lines;
}

}  // namespace

TEST(DirectorScript, OneShotIsEnough) {
  Script result;
  DecodeReport report;
  ASSERT_TRUE(read_script(test::bytes_of(script(shot("tick: 0"))), result, report));
  EXPECT_EQ(result.demo, "a.bmd");
  EXPECT_EQ(result.width, 1920u);
  ASSERT_EQ(result.shots.size(), 1u);
  // 2.50 is kept as 250 with two decimal places, so the written zero survives.
  EXPECT_EQ(result.shots[0].camera_end.y, (Decimal{250, 2}));
  // Lines count from 1: zqscript, input, director and shots take the first four, and the shot
  // stands on the fifth.
  EXPECT_EQ(result.shots[0].position.line, 5u);
  EXPECT_FALSE(result.shots[0].transition);
  EXPECT_FALSE(result.end_tick);
}

TEST(DirectorScript, EveryFaultIsReported) {
  const std::string range = "must be a whole number from 0 to 2147483647";
  // A tick is compared with the one just before it, not with the highest so far: in 0, 60, 30, 45
  // the fault is at 30 alone. Equal ticks are refused as well. Where a tick could not be read, an
  // endTick of 1 after a shot at 7 draws no fault of its own.
  const struct {
    std::string text;
    std::vector<std::string> faults;
  } cases[] = {
      {"{}", {"zqscript: is required", "input: is required", "director: is required"}},
      {script(shot("tick: 0") + shot("tick: 30") + shot("tick: 30") + shot("tick: 45")),
       {"director.shots[2].tick: must be greater than the previous shot's tick"}},
      {script(shot("tick: 0") + shot("tick: 60") + shot("tick: 30") + shot("tick: 45") + "  endTick: 45"),
       {"director.shots[2].tick: must be greater than the previous shot's tick",
        "director.endTick: must be greater than the last shot's tick"}},
      {script(shot("Tick: 0") + shot("tick: 30.5") + shot("tick: 7") + "  endTick: 1"),
       {"director.shots[0].Tick: is not a known key", "director.shots[0].tick: is required",
        "director.shots[1].tick: " + range}},
      {script(shot("tick: 0"),
              "output: {resolution: {width: 1921, height: 14}, framerate: 5000.1234,"
              " chunking: {length: 90.5, mode: ticks}, showUx: 1}\n"),
       {"output.resolution.width: must be an even number",
        "output.resolution.height: must be a whole number from 16 to 16384",
        "output.framerate: must be above 0 and at most 240", "output.framerate: must have at most 3 decimal places",
        "output.chunking.length: must be a whole number of ticks", "output.showUx: must be true or false"}},
      {script(shot("tick: 0, transition: {duration: 1}, motion: {}") +
              shot("tick: 1, motion: {spring: {dampingRatio: 11}}, transition: {type: Fade}")),
       {"director.shots[0].transition: is not allowed on the first shot",
        "director.shots[0].motion: must hold exactly one of linear and spring",
        "director.shots[1].motion.spring.dampingRatio: must be above 0 and at most 10",
        "director.shots[1].motion.spring.frequency: is required",
        "director.shots[1].transition.type: must be fade, wipe, dissolve or checkerboard",
        "director.shots[1].transition.duration: is required"}},
      {"zqscript: 1.5\ninput: {stage: s, demo: ''}\ndirector: {shots: [{tick: 0, cameraEnd: {position: {y: 0}}}, 1]}",
       {"zqscript: must be a whole number", "input.demo: must not be empty",
        "input.stage: cannot be given with a demo: a script plays one or the other",
        "director.shots[0].cameraEnd.position.y: must be above 0",
        "director.shots[0].cameraEnd.position.x: is required", "director.shots[0].cameraEnd.position.z: is required",
        "director.shots[0].cameraStart: is required on the first shot", "director.shots[1]: must be a mapping"}},
      {"a: \xFF", {": a byte sequence is not UTF-8"}},
  };
  for (const auto& c : cases) EXPECT_THAT(faults(c.text), ElementsAreArray(c.faults)) << c.text;
}

TEST(DirectorScript, AnglesAreKeptWithAWarning) {
  Script result;
  DecodeReport report;
  const std::string end = "{position: {x: 0, y: 1, z: 0}, orientation: {yaw: 15, roll: 0.0}}";
  ASSERT_TRUE(
      read_script(test::bytes_of("zqscript: 1.0\ninput: {stage: s}\ndirector: {shots: [{tick: 0, cameraStart: " +
                                 std::string(camera) + ", cameraEnd: " + end + "}]}"),
                  result, report));
  // The yaw of 15 draws the single warning and is still kept in the result; a roll of 0.0 draws
  // none.
  ASSERT_EQ(report.warnings.size(), 1u);
  EXPECT_EQ(report.warnings[0].path, "director.shots[0].cameraEnd.orientation.yaw");
  EXPECT_EQ(result.shots[0].camera_end.orientation->yaw, Decimal{15});
}

TEST(DirectorScript, WrittenScriptsAreReadBack) {
  Script original;
  // The colon and space would start a mapping in plain YAML, so this name comes back whole only if
  // the writer quotes it.
  original.stage = "battle: one";
  original.tickrate = {29'970, 3};
  original.width = 640;
  original.chunk_mode = ChunkMode::ticks;
  original.chunk_length = default_chunk_ticks;
  original.show_ux = true;
  original.end_tick = 900;
  Shot first;
  first.camera_end = {{1}, {15, 1}, {-2}, Orientation{}};
  first.camera_start = first.camera_end;
  Shot second = first;
  second.tick = 30;
  // Shots after the first may leave out their starting camera, and the gap must survive the round
  // trip.
  second.camera_start.reset();
  second.spring = true;
  second.frequency = {15, 1};
  second.transition = {TransitionKind::checkerboard, {25, 2}};
  original.shots = {first, second};
  for (const DocumentForm form : {DocumentForm::json, DocumentForm::yaml}) {
    Script result;
    DecodeReport report;
    const std::string text = write_script(original, form);
    ASSERT_TRUE(read_script(test::bytes_of(text), result, report)) << text;
    // The reader notes where each shot stood in the text. The original has no such places, so they
    // are cleared before comparing.
    for (Shot& shot : result.shots) shot.position = {};
    EXPECT_EQ(result, original) << text;
  }
  // An empty script can be written, but the reader refuses it.
  EXPECT_THAT(faults(write_script({}, DocumentForm::json)),
              ElementsAre("input.demo: must not be empty", "director.shots: must hold at least one shot"));
}

}  // namespace zq::formats::zqscript
