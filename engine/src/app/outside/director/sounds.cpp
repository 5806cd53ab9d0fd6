/*
 * Diverts a match's sounds to the film's hooks. Taking them swaps callbacks into the match's
 * listeners and offline services and keeps the old ones; giving them back restores those. Point
 * and registry sounds are delivered as they occur, while announcements wait in a queue for each
 * player until present_director_announcements pumps it. The callbacks reach their shared state
 * through runtime.director, so they may be installed only while that exists.
 */
#include "app/outside/director/sounds.h"

#include <algorithm>

#include "app/core/runtime/runtime-of.h"
#include "app/core/runtime/runtime.h"
#include "app/outside/director/mode.h"
#include "app/sound/sounds.h"
#include "base/measures.h"
#include "sim/match-runtime/match-listeners.h"
#include "sim/match-runtime/match.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

namespace game_audio = audio::game_audio;
using sim::match_runtime::Match;
using sim::match_runtime::PointSound;

constexpr game_audio::AnnouncementPresentationGates everything_spoken{
    .speech_level = 10, .text_level = 0, .sounds = true, .unit_speech = 1};

DirectorSounds& taken_sounds(Runtime& runtime) { return runtime.director.get()->sounds; }

// Answers 15 bits, 0 to 32767, from a state kept with the film's sounds. A state of 1 becomes
// 2745024, which gives 41.
u16 next_random(DirectorSounds& sounds) {
  sounds.random = sounds.random * 214013 + 2531011;
  return static_cast<u16>(sounds.random >> 16 & 0x7FFF);
}

// The resource pointer is valid only during the call, so a hook that keeps the name has to copy
// it.
void deliver(Runtime& runtime, const std::string& resource, DirectorSound sound) {
  sound.resource = resource.c_str();
  sound.tick = static_cast<u32>(runtime.match->world.game_tick);
  const DirectorSoundHooks& hooks = taken_sounds(runtime).hooks;
  if (hooks.play) hooks.play(hooks.user, sound);
}

// Null for an index past the unit count and for a slot whose type_index is 0.
const Unit* live_unit(const World& world, u16 unit) {
  return unit < world.unit_count && world.units[unit].type_index ? &world.units[unit] : nullptr;
}

bool unit_in_view(void* user, u16 index) {
  const WorldView& view = *runtime_of(user).view;
  const Unit* unit = live_unit(view.world, index);
  if (!unit) return false;
  // Positions have 16 fraction bits, so the shift leaves whole map pixels. A unit on the very edge
  // of the view still counts as seen.
  const i32 x = (unit->x >> 16) - view.camera_x, z = (unit->z >> 16) - view.camera_z;
  return x >= 0 && x <= view.camera.columns * plot_size && z >= 0 && z <= view.camera.rows * plot_size;
}

void hear_point_sound(void* user, const char* name, const PointSound& point, Match&) {
  ++taken_sounds(runtime_of(user)).counts.point_sounds;
  deliver(runtime_of(user), game_audio::sound_resource(name),
          {nullptr, point.volume, point.positional, {point.dx, 0, point.dy}, point.view_size, point.map_size});
}

void hear_registry_sound(void* user, const char* name) {
  Runtime& runtime = runtime_of(user);
  const game_audio::Registry& registry = sounds(runtime).registry;
  const i16 number = registry.find(name);
  // A name the registry does not know is neither counted nor delivered.
  if (number < 0) return;
  ++taken_sounds(runtime).counts.registry_sounds;
  deliver(runtime, registry.get(static_cast<u16>(number))->resource, {});
}

const char* resolve_sound_name(void* user, const char* event, const FixedVec3& position) {
  // Names are still resolved by the hooks that were in place before; without one the answer is
  // null.
  const auto& before = taken_sounds(runtime_of(user)).saved_named_sounds;
  return before.sound_name ? before.sound_name(before.user, event, position) : nullptr;
}

void queue_announcement(void* user, u8 player, const game_audio::AnnouncementRequest& asked) {
  if (player >= player_count) return;
  DirectorSounds& sounds = taken_sounds(runtime_of(user));
  ++sounds.counts.announcements_asked;
  // One bit for each player: player 3 sets the value 8.
  sounds.counts.players |= 1u << player;
  game_audio::AnnouncementRequest request = asked;
  // Marks the request as the viewer's whichever player it is for, so that all players' units can
  // speak.
  request.for_viewer = true;
  game_audio::AnnouncementQueue& queue = sounds.queues[player];
  // Taken before enqueuing, because afterwards the size no longer tells whether an older entry had
  // to make way.
  const bool full = queue.size() == queue.most_entries;
  if (queue.enqueue(request) != game_audio::Enqueued::yes) return;
  ++sounds.counts.announcements_queued;
  if (full)
    queue.present_evicted(unit_sound_catalog(runtime_of(user)), everything_spoken, next_random(sounds), asked.tick);
}

// Placed as the match places its own sounds.
DirectorSound voice_of(const WorldView& view, u16 index) {
  DirectorSound sound;
  sound.unit = index;
  const Unit* unit = live_unit(view.world, index);
  // A unit that is gone keeps its number in the sound but gets no position.
  if (!unit) return sound;
  const i32 columns = view.camera.columns, rows = view.camera.rows;
  sound.placed = true;
  // Measured from the middle of the view. With a camera_x of 500 and half a view of 160, a unit at
  // 900 is 240 to the right. The third value grows upwards, and the unit's height counts half,
  // hence the shift by 17. An odd count of columns or rows is halved downwards to whole plots.
  sound.position = {(unit->x >> 16) - view.camera_x - columns / 2 * plot_size, 0,
                    (unit->y >> 17) - (unit->z >> 16) + view.camera_z + rows / 2 * plot_size};
  sound.near_distance = static_cast<f32>((columns + rows) / 2 * plot_size);
  sound.far_distance = static_cast<f32>((view.world.width_cells + view.world.height_cells) * plot_size);
  return sound;
}

}  // namespace

void take_match_sounds(Runtime& runtime, DirectorSounds& sounds, const DirectorSoundHooks& hooks, bool announcements) {
  Match& match = *runtime.match;
  NativeOfflineServices& services = match_services(runtime).offline;
  sounds.hooks = hooks;
  // The new hook's arguments are evaluated before the exchange, so heard_area still comes from the
  // old hook.
  sounds.saved_point_sounds = std::exchange(
      match.listeners->sound_hook,
      {&runtime, [](void*, const char*) { return true; }, hear_point_sound, match.listeners->sound_hook.heard_area});
  sounds.saved_named_sounds =
      std::exchange(match.listeners->scenario_hooks, {&runtime, hear_registry_sound, resolve_sound_name});
  sounds.saved_view_test = std::exchange(services.view_test, {&runtime, unit_in_view});
  // Saved even when announcements are off, because give_back_match_sounds restores it in either
  // case.
  sounds.saved_observer = services.observer;
  if (announcements) services.observer = {&runtime, queue_announcement};
}

void give_back_match_sounds(Match* match, MatchServices& state, const DirectorSounds& sounds) {
  NativeOfflineServices& services = state.offline;
  services.view_test = sounds.saved_view_test;
  services.observer = sounds.saved_observer;
  // The services outlast the match and are restored first; the listeners belong to the match and
  // need nothing once it is gone.
  if (!match) return;
  match->listeners->sound_hook = sounds.saved_point_sounds;
  match->listeners->scenario_hooks = sounds.saved_named_sounds;
}

void present_director_announcements(Runtime& runtime) {
  if (!director_mode(runtime) || !runtime.match) return;
  DirectorSounds& sounds = taken_sounds(runtime);
  const World& world = runtime.match->world;
  for (game_audio::AnnouncementQueue& queue : sounds.queues) {
    // Skipped before next_random is called, so an empty queue does not shift the random numbers of
    // the others.
    if (!queue.size()) continue;
    auto spoken = queue.pump(unit_sound_catalog(runtime), everything_spoken, next_random(sounds),
                             static_cast<u32>(world.game_tick));
    if (!spoken || !spoken->sound) continue;
    // Turns a name such as voice\a.wav into voice/a.wav before it is delivered.
    std::ranges::replace(*spoken->sound, '\\', '/');
    ++sounds.counts.announcements_played;
    deliver(runtime, *spoken->sound, voice_of(*runtime.view, spoken->unit));
  }
}

}  // namespace zq::app
