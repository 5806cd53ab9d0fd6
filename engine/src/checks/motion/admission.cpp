/*
 * Turns the bytes of a motion fixture into a `MotionFixture`, or fails before any match is
 * started. The heading is read first, because the tick range it sets bounds every tick read after
 * it; pins, actors, actions, views and picture ticks follow. What is checked here is relied on
 * later without another look, such as the order of the actions and the characters in labels. The
 * pinned files are kept with their digests, so that `require_pins_unchanged` can hash them again
 * afterwards.
 */
#include "checks/motion/admission.h"

#include <algorithm>

#include "app/core/text/text-paths.h"
#include "assets/store/asset-store.h"
#include "checks/motion/exact-words.h"

namespace zq::app {
namespace {

using namespace motion_document;
namespace zqscript = formats::zqscript;

constexpr std::size_t most_actors = 32, most_actions = 256;
// At the required 30 ticks a second, 5000 ticks are about 167 seconds of simulated time; the
// seconds here limit the wall clock instead.
constexpr i64 most_ticks = 5000, most_seconds = 600;
// Keep in step with `issue`: a kind added here but not there would be carried out as a
// standing-fire order.
constexpr std::string_view action_kinds[] = {"move",       "build",         "attack",        "activate",
                                             "deactivate", "factory-build", "standing-move", "standing-fire"};

// Sets `last_tick`, which `tick_of` needs, so it goes before the other steps. The deadline starts
// running here and thus covers the hashing of the pins too.
void admit_heading(MotionFixture& fixture) {
  const Node& document = fixture.document;
  integer(document, "schema", 1, 1);
  require(boolean(document, "reviewed"), "fixture requires review");
  // Equal bounds allow a single value.
  integer(document, "simulation_hz", 30, 30);
  require(text(document, "meteor_initial_state") == "disabled-zero", "unresolved meteor fixture");
  fixture.seed = whole<u32>(document, "seed");
  fixture.last_tick = whole<u32>(document, "last_tick", 1, most_ticks);
  const std::chrono::seconds time{integer(need(document, "bounds"), "maximum_wall_seconds", 1, most_seconds)};
  fixture.deadline = std::chrono::steady_clock::now() + time;
  fixture.limits_reviewed = boolean(document, "numeric_limits_reviewed");
  // A calibrating run stops here: it needs neither frozen limits nor an initial hash, and
  // `limits_reviewed` just keeps what the fixture says.
  if (!fixture.verifying) return;
  require(fixture.limits_reviewed, "numeric clearance calibration is not frozen");
  fixture.initial_world_hash = text(document, "initial_world_hash");
  // Read but neither kept nor compared.
  text(document, "calibration_receipt_sha256");
}

// File pins are read from disk and remembered for the later check; resource pins go through the
// asset store, so they cover what the game would load, and are checked this once. The file list
// may not be empty, the resource list may.
void admit_pins(MotionFixture& fixture, const AssetStore& assets) {
  for (const Node& pin : array(fixture.document, "file_pins")) {
    const std::string name = text(pin, "path");
    const std::filesystem::path path = path_from_utf8(name);
    // A relative path would depend on the working directory.
    require(path.is_absolute(), "candidate input pin must be absolute");
    const std::string pinned = text(pin, "sha256");
    require(digest(file_bytes(path)) == pinned, "candidate file pin changed: " + name);
    fixture.file_pins.push_back({path, pinned});
  }
  require(!fixture.file_pins.empty(), "candidate and assembled resource pins are required");
  for (const Node& pin : array(fixture.document, "resource_pins")) {
    const std::string name = text(pin, "resource");
    const auto bytes = assets.load_file_contents(name);
    require(bytes && digest(*bytes) == text(pin, "sha256"), "installed source pin changed: " + name);
  }
}

void admit_actors(const MotionFixture& fixture) {
  // The length is given because the literal contains a NUL, at which a view made from the bare
  // pointer would end.
  constexpr std::string_view not_in_file_names{"/\\\0", 3};
  const auto& actors = array(fixture.document, "actors");
  require(!actors.empty() && actors.size() <= most_actors, "actor fixture bound exceeded");
  for (const Node& actor : actors)
    require(text(actor, "label").find_first_of(not_in_file_names) == std::string::npos,
            "motion actor label cannot name a file");
}

void admit_actions(const MotionFixture& fixture) {
  const auto& actions = array(fixture.document, "actions");
  require(!actions.empty() && actions.size() <= most_actions, "action fixture unresolved or too large");
  u32 before = 0;
  for (const Node& action : actions) {
    const u32 tick = fixture.tick_of(action);
    // `exchange` stores this tick and yields the one before. Ticks 0, 30, 30 pass; 30, 29 fail.
    // `carry_out_actions` needs this order, as its cursor never goes back.
    require(tick >= std::exchange(before, tick), "action schedule must be sorted and immutable");
    const std::string kind = text(action, "kind");
    require(std::ranges::count(action_kinds, kind), "unsupported action: " + kind);
    // The value is dropped: reading it now makes a malformed destination fail before the match and
    // not in the middle of it.
    if (kind == "move" || kind == "build") fixed_point(action, "destination_fixed");
  }
}

void admit_views(const MotionFixture& fixture) {
  const auto& views = array(fixture.document, "views");
  require(!views.empty(), "native view schedule unresolved");
  // Starts below zero, and signed, so that a first view at tick 0 passes the strict comparison; a
  // repeated tick does not.
  i64 before = -1;
  for (const Node& view : views) {
    const i64 tick = fixture.tick_of(view);
    require(tick > std::exchange(before, tick), "native view ticks must be unique and sorted");
    const std::string kind = text(view, "kind");
    require(kind == "ground" || kind == "ordinary", "unsupported native diagnostic view");
  }
  // The ticks rise, so the first view is the earliest, and it must show the starting state.
  require(fixture.tick_of(views.front()) == 0, "native initial view unresolved");
}

void admit_picture_ticks(MotionFixture& fixture) {
  for (const Node& element : array(fixture.document, "representative_frame_ticks")) {
    // The elements are bare numbers and not objects with a "tick", so `tick_of` does not apply and
    // its range is tested by hand, before the cast to u32.
    const auto tick = local_control::integer_value(&element);
    require(tick && *tick >= 0 && *tick <= fixture.last_tick, "invalid representative native frame tick");
    require(fixture.picture_ticks.insert(static_cast<u32>(*tick)).second, "duplicate representative frame tick");
  }
  require(!fixture.picture_ticks.empty(), "representative native frames unresolved");
}

}  // namespace

MotionFixture admit_motion_fixture(std::vector<u8> bytes, bool verifying, const AssetStore& assets) {
  MotionFixture fixture;
  fixture.bytes = std::move(bytes);
  fixture.verifying = verifying;
  zqscript::ReadError error;
  // The form is tested first, so a document in another form is refused even if the reader could
  // take it.
  require(zqscript::detect_form(fixture.bytes) == zqscript::DocumentForm::json &&
              zqscript::read_document(fixture.bytes, fixture.document, error),
          "invalid fixture document");
  admit_heading(fixture);
  admit_pins(fixture, assets);
  admit_actors(fixture);
  admit_actions(fixture);
  admit_views(fixture);
  admit_picture_ticks(fixture);
  return fixture;
}

// Hashes every pinned file afresh, so a file altered since admission is found even if its path and
// size are the same. Resource pins are not looked at again.
void require_pins_unchanged(const MotionFixture& fixture) {
  for (const MotionFixture::FilePin& pin : fixture.file_pins)
    require(digest(file_bytes(pin.path)) == pin.sha256, "immutable input changed during native pair");
}

}  // namespace zq::app
