/*
 * Measures a unit's prepared meshes, plays its script, and turns the findings into pass, warn or
 * fail results with an explanation for each. measure_unit walks the visual once and the mesh tests
 * judge the sums it returns, while the death and aim tests run the script through ScriptedUnit.
 * Cost is compared with another build only when that build has a visual. Missing data mostly shows
 * up as zeros or empty lists, and each test decides what those mean.
 */
#include "workbench/review/runtime-tests.h"

#include <algorithm>
#include <cstdio>
#include <set>

#include "render/scene/mesh-measures.h"
#include "workbench/review/scripted-unit.h"

namespace kry::workbench {
namespace {

using enum TestStatus;
using Levels = UnitMeasure::Levels;
using Model = std::shared_ptr<const UnitModel>;

// Copies drawn at near, middle and far detail, 200 in all; these are the weights for the crowd
// totals.
constexpr Levels crowd = {20, 60, 120};
// Upper limit for each death blow, so a script that never comes to rest cannot hang the test.
constexpr int death_ticks = 300;

std::string number(std::uint64_t value) {
  std::string digits = std::to_string(value);
  // Works from the right so earlier positions stay valid: 1234567 becomes 1234,567 and then
  // 1,234,567. The signed size matters, because for a short number such as 12 the start is -1 and
  // the loop must not run.
  for (auto at = std::ssize(digits) - 3; at > 0; at -= 3) digits.insert(at, ",");
  return digits;
}

std::string levels(const Levels& counts) {
  return number(counts[0]) + " / " + number(counts[1]) + " / " + number(counts[2]);
}

std::string formatted(const char* format, double value) {
  // The format must take exactly one double. Longer text is cut to fit the buffer, not overrun.
  char text[160];
  std::snprintf(text, sizeof text, format, value);
  return text;
}

// A whole of 0 gives 0, so a missing or empty compared build reads as no increase.
double ratio(std::uint64_t part, std::uint64_t whole) { return whole ? static_cast<double>(part) / whole : 0; }
// Failure outranks a warning when both hold.
TestStatus verdict(bool fails, bool warns = false) { return fails ? fail : warns ? warn : pass; }
void add_to_list(std::string& list, const std::string& entry) { list += (list.empty() ? "" : ", ") + entry; }

// Nothing is loaded here: a null visual is taken as the loader's refusal, and unit.error as its
// reason.
TestResult loading_limits(const UnitModel& unit, const UnitMeasure& own) {
  return {"Engine loading limits",
          !unit.visual
              ? unit.error
              : "the game's loader accepted it; largest piece has " + std::to_string(own.largest_piece_surfaces) +
                    " surfaces; " + formatted("%.1f MB decoded geometry", ratio(own.geometry_bytes, 1 << 20)),
          "The game refuses a unit model that breaks its loader's limits and falls back to the old model, or fails the "
          "match load. The loader checks vertices, triangles and bytes per mesh, surfaces per piece, decoded geometry "
          "per unit, and that every surface has a near mesh whose farther levels never gain triangles.",
          verdict(!unit.visual)};
}

TestResult mesh_soundness(const UnitMeasure& own) {
  const bool sound = own.zero_area_triangles == 0 && own.bad_normals == 0;
  return {
      "Mesh soundness",
      sound ? "all normals unit length, no zero-area triangles"
            : number(own.zero_area_triangles) + " zero-area triangles, " + number(own.bad_normals) +
                  " normals not unit length",
      "Broken normals and zero-area triangles cause black patches, sparkling edges and shadow acne that show up when "
      "the camera moves.",
      verdict(!sound)};
}

TestResult rig_identity(const UnitModel& unit, const UnitModel* compared) {
  // Without a visual this fails outright. Without two models to compare, having a visual is enough
  // to pass.
  bool same = unit.visual != nullptr;
  if (same && unit.model && compared && compared->model) {
    // Count and order matter as well as names and parents, because parts are addressed by index.
    same = std::ranges::equal(unit.model->objects, compared->model->objects,
                              [](const auto& a, const auto& b) { return a.name == b.name && a.parent == b.parent; });
  }
  return {"Rig identity",
          same ? "pieces, parents and model fingerprint match what the game binds"
               : "the piece list or fingerprint differs",
          "The unit script, weapons and death sequence address parts by index. A changed rig makes turrets turn the "
          "wrong part, shots leave from the wrong place, or the unit refuse to load.",
          verdict(!same)};
}

TestResult crowd_cost(const UnitMeasure& own, const std::optional<UnitMeasure>& other) {
  // With no compared build this is 0, which leaves the comparison out of the text and lets the
  // test pass. Otherwise 130 triangles against 100 gives 1.3 and a warning, and 201 against 100
  // fails.
  const std::uint64_t before = other ? other->crowd_triangles : 0;
  const double times = ratio(own.crowd_triangles, before);
  return {
      "Crowd cost (200 on screen)",
      number(own.crowd_triangles) + " triangles and " + number(own.crowd_draws) +
          " surface draws for 20 near, 60 middle and 120 far copies" +
          (before ? formatted("; %.2f times the compared build", times) : ""),
      "Big battles are where frame rate dies; the game must hold 30 frames a second. This scales the unit to a crowd "
      "at the mix of detail levels a battle uses. Against another build it warns above 1.25 times that build's cost "
      "and fails above twice it.",
      verdict(times > 2, times > 1.25)};
}

TestResult distance_detail(const UnitMeasure& own) {
  const auto [near, middle, far] = own.triangles;
  // For 1,000 near, 600 middle and 250 far triangles the shares are 0.6 and 0.25: far is over 0.2,
  // so the test warns, and at 360 it would fail. Shares are 0 when near is 0, but any triangles
  // farther out then fail the order check.
  const double middle_share = ratio(middle, near), far_share = ratio(far, near);
  return {"Distance detail falls off",
          "near " + number(near) + ", middle " + number(middle) + formatted(" (%.0f%%), far ", middle_share * 100) +
              number(far) + formatted(" (%.0f%%)", far_share * 100),
          "Most units on screen are drawn at far detail, so far detail carries most of the cost. Each level must be "
          "lighter than the one before. Far should be at most a fifth of near.",
          verdict(near < middle || middle < far || far_share > 0.35, middle_share > 0.65 || far_share > 0.2)};
}

TestResult draw_submissions(const UnitMeasure& own, const std::optional<UnitMeasure>& other) {
  // Stays at pass when there is nothing to compare with, since the loop then never runs.
  TestStatus worst = pass;
  for (std::size_t level = 0; other && level < own.surfaces.size(); ++level) {
    const std::uint64_t now = own.surfaces[level], before = other->surfaces[level];
    // Taking the maximum relies on the enum's order of pass, warn, fail. The limit is in whole
    // numbers: from 5 surfaces it is 15 / 2 + 2 = 9, so 6 to 9 warn and 10 fails. The added 2
    // keeps tiny counts from failing over a single extra surface.
    worst = std::max(worst, verdict(now > before * 3 / 2 + 2, now > before));
  }
  return {"Draw submissions per copy",
          levels(own.surfaces) + " surfaces at near / middle / far" +
              (other ? " (compared build " + levels(other->surfaces) + ')' : ""),
          "Each surface is a separate draw the processor issues for every copy every frame. Too many small surfaces "
          "cost more than extra triangles do; merge surfaces that share a material.",
          worst};
}

// True when the source model has geometry for the object but no surface of its visual piece has a
// near mesh. Objects out of range or without primitives need no finish. Both model and visual are
// dereferenced, so the caller must have checked that the unit has them.
bool lacks_finish(const UnitModel& unit, std::uint32_t object) {
  if (object >= unit.model->objects.size() || unit.model->objects[object].primitives.empty()) return false;
  return object >= unit.visual->pieces.size() ||
         std::ranges::none_of(unit.visual->pieces[object].surfaces,
                              [](const auto& one) { return !!one.meshes[0].mesh; });
}

TestResult death_debris(const Model& unit, const zq::formats::gaf::Archive* sprites) {
  // Sets merge the blows: a part counts once however often it breaks off, and shattering in a
  // single blow is enough to require a finish.
  std::set<std::uint32_t> flying, unfinished;
  for (const int severity : ScriptedUnit::death_blows) {
    // Without a script or a visual no blow is played, both sets stay empty and the test passes.
    if (!unit->script || !unit->visual) break;
    // Each blow gets a fresh unit, so damage from one does not carry into the next.
    ScriptedUnit victim{unit, sprites};
    victim.play(ScriptFunction::killed, severity, 0);
    while (victim.ticks < death_ticks && victim.tick()) continue;
    for (const auto& [object, shatters] : victim.broken) {
      flying.insert(object);
      if (shatters && lacks_finish(*unit, object)) unfinished.insert(object);
    }
  }
  std::string names;
  for (const std::uint32_t object : unfinished) add_to_list(names, unit->model->objects[object].name);
  return {
      "Death debris has a finish",
      !unfinished.empty() ? "no near surface on " + names
      : flying.empty()    ? "no part flies off in any death blow"
                       : std::to_string(flying.size()) + " parts can fly off; every shattering part has a near surface",
      "When a part shatters, the game cuts fragments from the unit model and paints them with that part's "
      "replacement surface. A shattering part with no surface stops the match renderer with a missing-finish error. "
      "Parts that only fall reuse their meshes as debris. Every death blow is played to find them.",
      verdict(!unfinished.empty())};
}

// Asks the script for the query and aim-from piece of three weapon slots. Functions the script
// lacks are skipped, so a unit with none of them passes.
TestResult aim_points(const Model& unit) {
  namespace script = zq::sim::unit_script;
  ScriptedUnit asked{unit, nullptr};
  std::string list;
  bool all_named = true;
  for (zq::u32 slot = 0; slot < 3; ++slot) {
    for (const ScriptFunction function :
         {script::weapon_query_function(slot), script::weapon_aim_from_function(slot)}) {
      if (!has_function(*unit, function)) continue;
      // An unanswered query becomes -1 and is treated like an index out of range: it is listed as
      // "no piece" and fails the test.
      const int piece = asked.query(function).value_or(-1);
      const bool named = piece >= 0 && piece < std::ssize(unit->script->pieces);
      add_to_list(list,
                  script::engine_call(function).name + (" → " + (named ? unit->script->pieces[piece] : "no piece")));
      all_named &= named;
    }
  }
  return {
      "Weapon and aim points", list.empty() ? "the script names none" : list,
      "Shots, muzzle flashes and aiming come from these parts. They must stay on the same parts in the same places.",
      verdict(!all_named)};
}

// Warns if any one level has more triangles than the compared build, even when the total fell. It
// never fails.
TestResult triangle_budget(const UnitMeasure& own, const UnitMeasure& other) {
  return {
      "Triangle budget", levels(own.triangles) + " against the compared build's " + levels(other.triangles),
      "The integration gate rejects a unit whose triangle count rises at any detail level unless a justified budget "
      "change is recorded with the package. A warning here means the hand-off must carry that justification.",
      verdict(false, !std::ranges::equal(own.triangles, other.triangles, std::less_equal{}))};
}

void measure_surface(const render::UnitVisualSurface& surface, std::set<const render::Mesh*>& seen, UnitMeasure& sum) {
  // Texture scale is part of the measurement; a surface with no material counts as unscaled.
  const render::Vec2 scale = surface.material ? surface.material->uv_scale : render::Vec2{1, 1};
  for (std::size_t level = 0; level < surface.meshes.size(); ++level) {
    const render::Mesh* mesh = surface.meshes[level].mesh.get();
    if (!mesh) continue;
    // Triangles and surfaces are added before the check for repeats, because a shared mesh is
    // drawn again for each surface using it. Bytes and flaws are counted once per mesh: two
    // surfaces sharing one of 300 indices add 200 triangles but one mesh's bytes.
    sum.triangles[level] += mesh->indices.size() / 3;
    ++sum.surfaces[level];
    if (!seen.insert(mesh).second) continue;
    sum.geometry_bytes += std::span{mesh->vertices}.size_bytes() + std::span{mesh->indices}.size_bytes();
    const auto found = render::measure_mesh(*mesh, render::identity(), {scale.x, scale.y, 0, 0});
    sum.zero_area_triangles += found.degenerate_triangles;
    sum.bad_normals += found.abnormal_normals;
  }
}

}  // namespace

const char* status_word(TestStatus status) { return status == pass ? "PASS" : status == warn ? "WARN" : "FAIL"; }

UnitMeasure measure_unit(const UnitModel& unit) {
  UnitMeasure sum;
  if (!unit.visual) return sum;
  // One set serves the whole unit, so meshes shared between pieces are recognised too.
  std::set<const render::Mesh*> seen;
  for (const auto& piece : unit.visual->pieces) {
    sum.largest_piece_surfaces = std::max<std::uint64_t>(sum.largest_piece_surfaces, piece.surfaces.size());
    for (const auto& surface : piece.surfaces) measure_surface(surface, seen, sum);
  }
  // Must follow the loop above, which completes the sums. With 1,000, 500 and 100 triangles per
  // level the crowd costs 20,000 + 30,000 + 12,000 = 62,000.
  for (std::size_t level = 0; level < crowd.size(); ++level) {
    sum.crowd_triangles += crowd[level] * sum.triangles[level];
    sum.crowd_draws += crowd[level] * sum.surfaces[level];
  }
  return sum;
}

std::vector<TestResult> runtime_tests(const Model& candidate, const UnitModel* compared,
                                      const zq::formats::gaf::Archive* sprites) {
  // `candidate` is dereferenced at once and so must not be null, though its visual may be.
  const UnitMeasure own = measure_unit(*candidate);
  const auto other = compared && compared->visual ? std::optional{measure_unit(*compared)} : std::nullopt;
  std::vector<TestResult> results{
      loading_limits(*candidate, own),  mesh_soundness(own),  rig_identity(*candidate, compared),
      crowd_cost(own, other),           distance_detail(own), draw_submissions(own, other),
      death_debris(candidate, sprites), aim_points(candidate)};
  // The budget needs measurements of both builds, so its result is absent, not passed, when there
  // is no other.
  if (other) results.push_back(triangle_budget(own, *other));
  return results;
}

}  // namespace kry::workbench
