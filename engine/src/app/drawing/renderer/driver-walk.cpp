/*
 * Finds a render driver by trying names in turn until the create_renderer hook succeeds.
 * walk_render_drivers begins at the top of the list, walk_rebuild_drivers behind a driver that
 * failed; both hand a CreationWalk to walk_drivers, which asks next_attempt what to try and
 * carries it out through the hooks. The policy half touches nothing but the walk it is given, so
 * progress between attempts lives in CreationWalk alone. Drivers recorded as failed are passed
 * over at first, and a second walk may try them after all.
 */
#include "app/drawing/renderer/driver-walk.h"

#include <algorithm>
#include <utility>

#include "base/ascii.h"

namespace zq::app {
namespace render_policy {
namespace {

constexpr std::string_view software = "software";

using Names = std::vector<std::string>;

bool holds(const Names& names, std::string_view name) {
  return std::find(names.begin(), names.end(), name) != names.end();
}

// A record counts only on the first walk and only where no hint names the drivers. Software is
// exempt, so a last resort remains.
bool skipped_by_record(const CreationWalk& walk, const CreationInputs& inputs, std::string_view name) {
  const bool by_hint = walk.mode == WalkMode::start_hinted || walk.mode == WalkMode::rebuild_hinted;
  return !walk.second_walk && !by_hint && !base::same_letters(name, software) && holds(inputs.failed, name);
}

// There is one restart at most, and none with hints. A start needs a driver that was skipped for
// its record, as otherwise the same names would just be tried again; a rebuild may restart
// regardless, since it began partway down the list.
bool may_begin_again(const CreationWalk& walk) {
  return !walk.second_walk &&
         (walk.mode == WalkMode::rebuild || (walk.mode == WalkMode::start && walk.records_skipped));
}

// Progress goes back to zero while mode and failed_driver stay. If a driver other than software
// had failed, software still counts as a fallback and gets its framebuffer hint.
void begin_again(CreationWalk& walk) {
  walk = {.mode = walk.mode,
          .failed_driver = walk.failed_driver,
          .second_walk = true,
          .accelerated_passed = !walk.failed_driver.empty() && !base::same_letters(walk.failed_driver, software)};
}

// The drivers that may help to show software pictures, in SDL's order.
std::string framebuffer_drivers(const CreationWalk& walk, const CreationInputs& inputs) {
  std::string list;
  for (const std::string& name : inputs.drivers) {
    if (base::same_letters(name, software) || base::same_letters(name, walk.failed_driver) ||
        skipped_by_record(walk, inputs, name)) {
      continue;
    }
    if (!list.empty()) list += ',';
    list += name;
    if (!inputs.framebuffer_lists) break;
  }
  return list;
}

// The next name of the walked list that may be tried; empty at its end.
std::string next_name(CreationWalk& walk, const CreationInputs& inputs) {
  const bool hinted = walk.mode == WalkMode::rebuild_hinted;
  const Names& names = hinted ? inputs.hinted : inputs.drivers;
  while (walk.position < names.size()) {
    // The position moves on before the name is judged, so a skipped or refused name does not come
    // up again in this walk.
    const std::string& name = names[walk.position++];
    if (hinted && base::same_letters(name, walk.failed_driver)) continue;
    if (hinted && base::same_letters(name, software)) walk.software_tried = true;
    if (!skipped_by_record(walk, inputs, name)) return name;
    walk.accelerated_passed = walk.records_skipped = true;
  }
  // A hinted rebuild that has not met software gets it once as an extra last name; software_tried
  // keeps the next call from offering it again.
  if (!hinted || walk.software_tried) return {};
  walk.software_tried = true;
  return std::string{software};
}

}  // namespace

CreationWalk start_creation(const CreationInputs& inputs) {
  return {.mode = inputs.hint_set ? WalkMode::start_hinted : WalkMode::start};
}

CreationWalk start_rebuild(const CreationInputs& inputs, std::string_view failed_driver) {
  CreationWalk walk{.mode = inputs.hint_set ? WalkMode::rebuild_hinted : WalkMode::rebuild,
                    .failed_driver = std::string{failed_driver},
                    .accelerated_passed = !base::same_letters(failed_driver, software)};
  const Names& names = inputs.hint_set ? inputs.hinted : inputs.drivers;
  const auto failed = std::find_if(names.begin(), names.end(),
                                   [&](const std::string& name) { return base::same_letters(name, failed_driver); });
  // With a, b, software and b failed, position becomes 2 and software is next. If the list does
  // not hold the failed driver, position stays 0 and the walk begins at the top.
  if (failed != names.end()) walk.position = static_cast<std::size_t>(failed - names.begin()) + 1;
  return walk;
}

NextAttempt next_attempt(CreationWalk& walk, const CreationInputs& inputs) {
  // Being asked again means that the last attempt made no renderer. If that was not software,
  // software is a fallback from here on.
  if (walk.last_not_software) walk.accelerated_passed = true;
  walk.last_not_software = false;
  if (walk.finished) return {};
  // With a hint at the start SDL chooses for itself and is asked just once; a refusal ends the
  // walk.
  if (walk.mode == WalkMode::start_hinted) {
    if (walk.position++ == 0) return {.kind = AttemptKind::sdl_choice};
    walk.finished = true;
    return {};
  }
  for (;;) {
    const std::string name = next_name(walk, inputs);
    if (name.empty()) {
      if (!may_begin_again(walk)) {
        walk.finished = true;
        return {};
      }
      begin_again(walk);
      continue;
    }
    NextAttempt next{.kind = AttemptKind::named_driver, .driver = name, .second_walk = walk.second_walk};
    walk.last_not_software = !base::same_letters(name, software);
    if (walk.last_not_software || !walk.accelerated_passed) return next;
    if (inputs.native_framebuffer) {
      next.framebuffer_hint = "0";
      return next;
    }
    std::string helpers = framebuffer_drivers(walk, inputs);
    // Nobody is left to help software, so the records are set aside before it is tried. With a and
    // software, and a recorded as failed, the walk goes back to a; if a is refused, software then
    // gets it as helper.
    if (helpers.empty() && may_begin_again(walk)) {
      begin_again(walk);
      continue;
    }
    if (!helpers.empty()) next.framebuffer_hint = std::move(helpers);
    return next;
  }
}

}  // namespace render_policy

namespace {

using render_policy::AttemptKind;
using render_policy::CreationWalk;
using render_policy::NextAttempt;
using render_policy::WalkMode;

std::string or_no_reason(std::string error) { return error.empty() ? "no reason given" : error; }

void hint_framebuffer(const std::string& value, const CreationHooks& hooks) {
  std::string error;
  // A hint that is not taken is only logged; the renderer is tried all the same.
  if (hooks.set_framebuffer_hint && hooks.set_framebuffer_hint(value, error)) return;
  hooks.log_line("the framebuffer hint \"" + value + "\" was not taken: " + or_no_reason(error));
}

void note_skipped(const CreationWalk& walk, const CreationInputs& inputs, const std::string& made,
                  CreationOutcome& outcome) {
  if (!walk.records_skipped || walk.second_walk || walk.mode != WalkMode::start) return;
  for (const std::string& name : inputs.drivers) {
    // Failed drivers behind the one that was made were not passed over, so they are not listed.
    if (name == made) break;
    if (std::find(inputs.failed.begin(), inputs.failed.end(), name) != inputs.failed.end())
      outcome.skipped.push_back(name);
  }
}

CreationOutcome walk_drivers(CreationWalk walk, const CreationInputs& inputs, const CreationHooks& hooks) {
  CreationOutcome outcome;
  bool told_second_walk = false;
  while (!outcome.made) {
    const NextAttempt next = next_attempt(walk, inputs);
    if (next.kind == AttemptKind::none_left) break;
    if (next.second_walk && !std::exchange(told_second_walk, true)) {
      hooks.log_line(
          "no driver left could present; trying SDL's render drivers again from the top, those recorded as failed too");
    }
    if (next.framebuffer_hint) hint_framebuffer(*next.framebuffer_hint, hooks);
    CreationAttempt attempt{.driver = next.driver};
    outcome.made = attempt.made = hooks.create_renderer(attempt.driver, attempt.error);
    if (attempt.made) {
      note_skipped(walk, inputs, attempt.driver, outcome);
    } else {
      attempt.error = or_no_reason(attempt.error);
      if (next.kind == AttemptKind::named_driver)
        hooks.log_line("renderer " + attempt.driver + " refused: " + attempt.error);
    }
    outcome.attempts.push_back(std::move(attempt));
  }
  outcome.records_skipped = walk.records_skipped && !walk.second_walk;
  outcome.second_walk = walk.second_walk;
  if (!outcome.made) {
    outcome.error = "SDL_CreateRenderer: " +
                    (outcome.attempts.empty() ? "no render driver is available" : outcome.attempts.back().error);
  }
  return outcome;
}

}  // namespace

CreationOutcome walk_render_drivers(const CreationInputs& inputs, const CreationHooks& hooks) {
  return walk_drivers(render_policy::start_creation(inputs), inputs, hooks);
}

CreationOutcome walk_rebuild_drivers(const CreationInputs& inputs, std::string_view failed_driver,
                                     const CreationHooks& hooks) {
  return walk_drivers(render_policy::start_rebuild(inputs, failed_driver), inputs, hooks);
}

// Empty entries are dropped: "a,,b," gives a and b. The last name may have no comma after it,
// hence both clamps to the text's size.
std::vector<std::string> split_driver_list(std::string_view text) {
  std::vector<std::string> names;
  while (!text.empty()) {
    const std::size_t end = std::min(text.find(','), text.size());
    if (end) names.emplace_back(text.substr(0, end));
    text.remove_prefix(std::min(end + 1, text.size()));
  }
  return names;
}

}  // namespace zq::app
