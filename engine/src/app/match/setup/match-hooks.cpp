/*
 * Connects a new match to the rest of the program: sound, messages, selection, keyboard, effects
 * and unit announcements. The match calls out through listeners made of a runtime pointer and a
 * plain function, and the functions find what they need through that pointer at the time of the
 * call. Effects and announcements go through the match services, which are bound to this match as
 * well. The match, the view and the match content must exist before binding, and since the
 * listeners belong to the match, another match has to be bound again.
 */
#include "app/match/setup/match-hooks.h"

#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/core/services/offline-services.h"
#include "app/drawing/scene/match-models.h"
#include "app/match/console/match-options.h"
#include "app/match/hud/match-messages.h"
#include "app/match/setup/match-content.h"
#include "app/match/setup/meteors.h"
#include "app/match/setup/seats/map-units.h"
#include "app/match/view/camera/view-shake.h"
#include "app/match/view/key-bindings.h"
#include "app/match/view/selection/commander-selection.h"
#include "app/screens/frontend/frontend-services.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/settings/profile-layers.h"
#include "app/sound/point-sounds.h"
#include "app/sound/sounds.h"
#include "base/measures.h"
#include "data/mods/mod-profile.h"
#include "sim/match-runtime/match-listeners.h"
#include "sim/match-runtime/match.h"
#include "ui/hud/unit-texts.h"
#include "view/selection.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

using sim::match_runtime::Match;
namespace front = ui::frontend_state;

sim::match_runtime::HeardArea heard_area(void* user) {
  const WorldView& view = *static_cast<Runtime*>(user)->view;
  // The rectangle includes both its edges, hence the 1: from 0 to 639 is 640 wide. The division
  // then gives whole plots and drops a part of one at the edge.
  const i32 width = view.view_rect[2] - view.view_rect[0] + 1, height = view.view_rect[3] - view.view_rect[1] + 1;
  return {view.camera_x, view.camera_z, width / plot_size, height / plot_size};
}

// What the match lets be heard and asks the keyboard.
void bind_hooks(Runtime& runtime) {
  // Dereferenced without a test, so the match has to be built already.
  Match& match = *runtime.match;
  // These lambdas capture nothing and get the runtime as `user`, so the runtime must outlive the
  // listeners. The first one ignores the sound's name: whether sounds are placed is a setting of
  // the session.
  match.listeners->sound_hook = {
      &runtime,
      [](void* user, const char*) { return sounds_are_placed(frontend_session(*static_cast<Runtime*>(user))); },
      [](void* user, const char* name, const sim::match_runtime::PointSound& sound, Match&) {
        play_point_sound(*static_cast<Runtime*>(user), name, sound);
      },
      heard_area};
  match.listeners->scenario_hooks = {
      &runtime, [](void* user, const char* sound) { play_interface_sound(*static_cast<Runtime*>(user), sound); },
      [](void* user, const char* event, const FixedVec3&) {
        return sound_file(sounds(*static_cast<Runtime*>(user)), event);
      }};
  match.listeners->announcement_hook = {
      &runtime, [](void* user, sim::unit_spawn::Slot& unit, data::UnitAnnouncementCategory event, const char* caption) {
        Runtime& owner = *static_cast<Runtime*>(user);
        // The rules are looked up at each announcement, so a change in them shows from the next
        // one on.
        const auto& fixes = ui_rules(owner).interface_fixes;
        const bool correct = fixes.on && fixes.fixes[data::mod_profile::fix_resurrect_spelling];
        std::optional<std::string_view> text;
        // Without a caption, `text` stays empty and the event is queued all the same, so the queue
        // can tell no caption from an empty one.
        if (caption) text = ui::hud::shown_unit_caption(caption, correct);
        match_services(owner).offline.enqueue_announcement(unit, event, text);
      }};
  // The number is cast as it is, so the stages of the match must be numbered like
  // `sim::profile::Category`.
  match.listeners->stage_hook = {&runtime, [](void* user, u32 stage) {
                                   mark_profile(*static_cast<Runtime*>(user),
                                                static_cast<sim::profile::Category>(stage));
                                 }};
  // Moves on what the app keeps beside the simulation, in this order. The match and its models are
  // fetched from the runtime at each call instead of being remembered here.
  match.listeners->tick_hook = {&runtime, [](void* user) {
                                  step_meteors(*static_cast<Runtime*>(user));
                                  step_view_shake(*static_cast<Runtime*>(user));
                                  step_timed_map_units(*static_cast<Runtime*>(user));
                                  advance_presentation_shatter(*(static_cast<Runtime*>(user))->match,
                                                               (static_cast<Runtime*>(user))->match_models.get());
                                }};
  // Made from the view itself, so the view must be there before the match is bound.
  match.listeners->selection_hook = sim::selection::selection_listener(*runtime.view);
  bind_message_log(runtime);
  bind_respawn_view(runtime);
  match.listeners->key_hook = {
      &runtime,
      [](void* user, u32) { return control_key_down(*static_cast<Runtime*>(user), ui::gui_input::ControlKey::shift); }};
}

void bind_effects(Runtime& runtime) {
  MatchServices& services = match_services(runtime);
  services.boundary.bind(&runtime.match->world);
  // The other half of the shatter effect: events are captured here as they come, and the tick hook
  // in `bind_hooks` moves the captured pieces on.
  services.boundary.observer = {&runtime, [](void* user, const sim::unit_effects::Event& event, u32 tick, u64 number) {
                                  capture_presentation_shatter(*static_cast<Runtime*>(user), event, tick, number);
                                }};
  services.effects.bind(*runtime.match);
  // The offline services get a pointer to the effects, not a copy, so they work with the same
  // object that was just bound to the match.
  services.offline.effects = &services.effects;
}

void bind_announcements(Runtime& runtime) {
  const MatchContent& content = match_content(runtime);
  const auto& preferences = frontend_session(runtime).preferences;
  std::vector<std::string> names;
  // One name for each definition, in the same order and with empty ones kept. Leaving one out
  // would shift the names after it to the wrong kinds of unit.
  for (const auto& definition : content.definitions) names.push_back(definition.sound_category_name);
  // Filled from the preferences as they are at this moment. The flags word holds several switches,
  // so each is masked out and turned into a bool.
  audio::game_audio::AnnouncementPresentationGates gates;
  gates.speech_level = preferences.unit_chat;
  gates.text_level = preferences.unit_chat_text;
  gates.sounds = !runtime.options.mute;
  namespace sound = front::initialization::sound;
  gates.unit_speech = (preferences.sound_flags & sound::speech) != 0;
  gates.acknowledgements = (preferences.sound_flags & sound::acknowledgements) != 0;
  gates.construction = (preferences.sound_flags & sound::build_effects) != 0;
  gates.texts = true;
  gates.novelty_voice = frontend_session(runtime).novelty_voice;
  // Without a mod profile, the two novelty sounds keep their defaults.
  if (const auto* profile = mod_profile(runtime)) {
    gates.first_novelty_sound = profile->strings.sing_sounds[0];
    gates.second_novelty_sound = profile->strings.sing_sounds[1];
  }
  // `names` is moved away here and must not be used afterwards.
  match_services(runtime).offline.bind_announcements(unit_sound_catalog(runtime), *runtime.match, std::move(names),
                                                     gates);
}

}  // namespace

void bind_match_hooks(Runtime& runtime) {
  bind_hooks(runtime);
  bind_effects(runtime);
  bind_announcements(runtime);
}

}  // namespace zq::app
