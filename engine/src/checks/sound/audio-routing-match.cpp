/*
 * Checks unit responses, placed battle sounds and music in a skirmish of its own. The constructor
 * starts the match, opens the speech gates and picks one local unit, the speaker, on which the
 * responses and battle sounds rest. For responses and effects, a phase of the probe records what
 * was started and mixed, and the result is compared with the sound's resource. battle_sound has to
 * run before check_placed_effects, because it finds the hit sound that the effects play.
 */
#include "checks/sound/audio-routing-match.h"

#include <algorithm>

#include "app/core/runtime/runtime.h"
#include "app/core/services/offline-services.h"
#include "app/drawing/output/render.h"
#include "app/drawing/scene/match-scene.h"
#include "app/match/setup/match-content.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/program/frame-duties.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/sound/music-host.h"
#include "app/sound/sounds.h"
#include "audio/music/music-check.h"
#include "audio/music/music-host.h"
#include "base/measures.h"
#include "checks/headless/headless-match.h"
#include "sim/match-runtime/land/effects.h"
#include "sim/match-runtime/match-listeners.h"
#include "sim/match-runtime/match.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

namespace probe = audio::routing_probe;
using Category = audio::game_audio::UnitAnnouncementCategory;

// check_responses moves the game clock on by this much after each response, so that the same
// speaker may answer again.
constexpr i32 between_responses = 31;  // ticks; sooner, a unit stays silent

// In the order in which they are heard, whatever order they happened in.
constexpr struct {
  const char* label;
  // Compared with the category number that the probe records for the announcement.
  u32 category;
} responses[] = {{"response-select", 1}, {"response-underattack", 2}, {"response-acknowledge", 5}};

World& world_of(Runtime& runtime) { return runtime.match->world; }

// The rectangle holds left, top, right and bottom. The result is in whole plots; a part of a plot
// is dropped.
i32 view_width(const WorldView& view) { return (view.view_rect[2] - view.view_rect[0]) / plot_size; }
i32 view_height(const WorldView& view) { return (view.view_rect[3] - view.view_rect[1]) / plot_size; }

}  // namespace

void silence_routes(Runtime& runtime) {
  sounds(runtime).player.stop_all();
  music_cd_stop(runtime);
}

// A start that decoded no frames doesn't count, even with the right route and resource.
bool is_effect(const probe::Start& start, const std::string& resource) {
  return start.route == "wav-effect" && start.resource == resource && start.decoded_frames > 0;
}

MatchRoutes::MatchRoutes(Runtime& runtime) : runtime_(runtime) {
  start_benchmark_skirmish(runtime);
  apply_output_mode(runtime);
  silence_routes(runtime);
  auto& gates = match_services(runtime).offline.gates;
  gates.speech_level = 10;
  gates.sounds = true;
  gates.unit_speech = 1;

  const World& world = world_of(runtime);
  // The first unit with a type that belongs to the local player. The iterator is read only after
  // the test below has ruled out an empty result.
  const auto speaker = std::ranges::find_if(runtime.match->state.units, [&](const Unit& unit) {
    return unit.type_index && unit.player_id == world.local_player;
  });
  require(speaker != runtime.match->state.units.end(), "skirmish has no local speaker");
  speaker_ = speaker->index;
  // Needs speaker_, which has just been set.
  look_away();

  auto& offline = match_services(runtime).offline;
  // Empties the queue of what the setup announced, in up to eight rounds; one more must come back
  // empty. Leftovers would be heard in the first response phase.
  for (int left = 8; left > 0; --left) offline.pump_announcements();
  require(offline.pump_announcements().empty(), "setup announcements did not drain");
}

// What is in view does not tell that it is under attack.
void MatchRoutes::look_away() {
  const Unit& unit = world_of(runtime_).units[speaker_];
  const MapSize map = shown_map_size(runtime_);
  // Positions keep their fraction in the lower 16 bits: 0x640000 is 100. The camera goes to the
  // far corner: on a map 2000 wide, a unit at 100 sends it to 2000 and a unit at 1500 to 0.
  const i32 x = unit.x >> 16, z = unit.z >> 16;
  set_camera(runtime_, {x < map.width / 2 ? map.width : 0, z < map.height / 2 ? map.height : 0});
  // Drawn before the lists of what is on screen are asked, so that they belong to the new camera
  // place.
  render_match_surface(runtime_);
  require(!unit_listed(*runtime_.view, on_screen_lists(runtime_), speaker_),
          "under-attack speaker remains in the view");
}

void MatchRoutes::enqueue(Category category) {
  match_services(runtime_).offline.enqueue_announcement(runtime_.match->slots[speaker_], category);
}

// Queues acknowledge, under attack, select and acknowledge again, and expects select, under attack
// and one acknowledge. The order heard thus follows priority, and the duplicate must vanish.
void MatchRoutes::check_responses() {
  World& world = world_of(runtime_);
  auto& offline = match_services(runtime_).offline;
  // A known start for the clock: the three responses are presented at ticks 100, 131 and 162.
  world.game_tick = 100;
  for (const Category category : {Category::ok, Category::under_attack, Category::select, Category::ok})
    enqueue(category);

  for (const auto& response : responses) {
    silence_routes(runtime_);
    probe::begin_phase(response.label);
    present_unit_announcements(runtime_);
    probe::wait_for_mix(mix_wait);
    const probe::Phase heard = probe::current();
    // One announcement and one start, both of the same resource: the queue's choice has to be what
    // the player really decoded and began.
    require(heard.announcements.size() == 1 && heard.announcements[0].category == response.category &&
                !heard.announcements[0].resource.empty() && heard.starts.size() == 1 &&
                heard.starts[0].resource == heard.announcements[0].resource,
            "response priority did not reach a decoded playback start");
    world.game_tick += between_responses;
    // The last phase stays open, because the checks after the loop compare with its counts.
    if (&response != std::end(responses) - 1) probe::end_phase();
  }

  const std::size_t before = probe::current().announcements.size();
  present_unit_announcements(runtime_);
  require(probe::current().announcements.size() == before, "duplicate response stayed queued");
  // At level 1 the new announcement must still be recorded, but without a resource. The phase then
  // has two announcements and still a single start.
  offline.gates.speech_level = 1;
  enqueue(Category::arrived);
  present_unit_announcements(runtime_);
  const probe::Phase heard = probe::current();
  require(heard.announcements.size() == before + 1 && heard.announcements.back().resource.empty() &&
              heard.starts.size() == 1,
          "response volume gate started a suppressed priority");
  // Back to the level that the constructor has set.
  offline.gates.speech_level = 10;
  probe::end_phase();
}

std::string MatchRoutes::battle_sound() {
  const MatchContent& content = match_content(runtime_);
  const u16 type = world_of(runtime_).units[speaker_].type_index;
  // The type is used as an index into the definitions, so it has to be tested first.
  require(type < content.definitions.size(), "battle speaker has no loaded unit definition");
  for (const auto& name : content.definitions[type].weapons) {
    const auto* weapon = content.weapons.find(name);
    // Weapons that aren't loaded or have no hit sound are passed over; the first one that has it
    // decides. The sound's name is kept for play_effect, while its resource goes to the caller.
    if (!weapon || weapon->assets[sim::combat_state::hit_sound].empty()) continue;
    hit_sound_ = weapon->assets[sim::combat_state::hit_sound];
    return audio::game_audio::sound_resource(hit_sound_);
  }
  require(false, "battle speaker has no loaded weapon hit sound");
  return {};
}

probe::Phase MatchRoutes::play_effect(const Effect& effect) {
  silence_routes(runtime_);
  probe::begin_phase(effect.label);
  World& world = world_of(runtime_);
  const Unit& unit = world.units[speaker_];
  const i32 x = unit.x >> 16, y = unit.y >> 16, z = unit.z >> 16;
  // Moves the view and not the unit. With offset 0 the unit would be in the middle; a positive
  // offset shifts the camera to the right, so the sound comes from the left. Half the unit's
  // height is taken off z.
  const auto play_from = [&](i32 offset) {
    runtime_.view->camera_z = z - view_height(*runtime_.view) / 2 * plot_size - (y >> 1);
    runtime_.view->camera_x = x + offset - view_width(*runtime_.view) / 2 * plot_size;
    play_sound_at(*runtime_.match, hit_sound_.c_str(), {unit.x, unit.y, unit.z});
  };
  play_from(effect.offset);
  // The second sound starts from the opposite side without silencing the first, so that the two
  // overlap.
  if (effect.twice) play_from(-effect.offset);
  probe::wait_for_mix(mix_wait);
  const probe::Phase heard = probe::current();
  // Counted before the phase ends. One start too few or too many fails.
  require(heard.starts.size() == (effect.twice ? 2u : 1u), "battle effect did not reach the runtime player");
  const std::string resource = audio::game_audio::sound_resource(hit_sound_);
  require(std::ranges::all_of(heard.starts, [&](const auto& start) { return is_effect(start, resource); }),
          "battle effect did not decode the loaded weapon hit sound");
  probe::end_phase();
  return heard;
}

void MatchRoutes::check_placed_effects() {
  FrontendSession& session = frontend_session(runtime_);
  u16& flags = session.preferences.sound_flags;
  // Mode 2 replaces mode 1 of the earlier steps; the other flags are kept.
  flags = static_cast<u16>((flags & ~ui::frontend_state::initialization::sound::mode_mask) | 2);
  session.placed_sounds = true;

  // The mean of the view's width and height in plots. A view of 20 by 14 gives 17, so left and
  // right lie 136 to the side and far lies 1088. A range of 0 would make the offsets equal.
  const i32 range = (view_width(*runtime_.view) + view_height(*runtime_.view)) / 2;
  require(range >= 1, "point sound has no distance range");
  const probe::Phase left = play_effect({"battle-left", 8 * range}), right = play_effect({"battle-right", -8 * range}),
                     far = play_effect({"battle-far", 64 * range}),
                     both = play_effect({"battle-overlap", 8 * range, true});
  // Left and right must each be louder on their own side, in the mix and in the gains. The far
  // sound must have a lower left gain than the near one on the left, and the overlap must be heard
  // on both sides.
  require(left.left_energy > left.right_energy && left.starts[0].left_gain > left.starts[0].right_gain &&
              right.right_energy > right.left_energy && right.starts[0].right_gain > right.starts[0].left_gain &&
              far.starts[0].left_gain < left.starts[0].left_gain && both.left_energy > 0 && both.right_energy > 0,
          "placed mix did not pan, attenuate and overlap through the real callback");
}

void MatchRoutes::check_music() {
  silence_routes(runtime_);
  audio::MusicHost* host = music_host(runtime_);
  // The host is null when no music is bound; it is used by reference below.
  require(host && runtime_.match, "music runtime is not bound");
  const u8 player = world_of(runtime_).local_player;
  // The callbacks hold local variables by reference, so they may be called only while this call
  // lasts.
  check_music_categories(*host, {.local_player = player,
                                 .step = [&] { step_music(runtime_); },
                                 .tells_hits = [&] { return match_tells_music_of_combat(runtime_); },
                                 .hit =
                                     [&] {
                                       // Reports a hit through the match's own statistics hook,
                                       // with the local player given for both sides, so no real
                                       // fight is needed.
                                       const auto& hooks = runtime_.match->listeners->statistics_hooks;
                                       hooks.unit_hit(hooks.user, player, player);
                                     }});
}

}  // namespace zq::app
