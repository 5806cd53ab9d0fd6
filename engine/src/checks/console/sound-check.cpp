// The checks of the commands that change what is heard: where sounds come from, and units that sing.
#include "app/core/services/offline-services.h"
#include "app/match/setup/match-content.h"
#include "app/match/view/camera/match-camera.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/settings/profile-layers.h"
#include "app/sound/point-sounds.h"
#include "app/sound/sounds.h"
#include "audio/sound-registry.h"
#include "base/measures.h"
#include "checks/console/console-checks.h"
#include "checks/console/console-driver.h"
#include "data/mods/mod-profile.h"
#include "sim/match-runtime/land/effects.h"
#include "sim/match-runtime/match-listeners.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

namespace game_audio = audio::game_audio;
using sim::match_runtime::Match;

// Checks what +sound3d and +sing change by catching sounds before they reach the speakers.
// Listener takes the place of the match's sound hook and collects the clips, so that
// check_placement can compare their positions and volumes with 3D sound on and off. For +sing,
// speak asks a unit for its selection sound, which is compared with the two novelty sounds. Both
// commands are switches, and each is entered an even number of times, so the session ends in the
// state it began in.
constexpr i32 near_volume = -585, far_volume = -1585;
constexpr auto selected = game_audio::UnitAnnouncementCategory::select;

// Takes the sounds of the match instead of the speakers.
struct Listener {
  // The hook holds a plain pointer to this object, which is why copying is forbidden and the
  // destructor must put the former hook back.
  explicit Listener(Runtime& program) : runtime(program), usual(program.match->listeners->sound_hook) {
    runtime.match->listeners->sound_hook = {
        this,
        [](void* user, const char*) {
          return sounds_are_placed(frontend_session(static_cast<Listener*>(user)->runtime));
        },
        [](void* user, const char*, const sim::match_runtime::PointSound& sound, Match&) {
          static_cast<Listener*>(user)->heard.push_back(sound);
        },
        [](void* user) {
          // The heard area still comes from the former hook, called with that hook's own user and
          // not with this object.
          const auto& hook = static_cast<Listener*>(user)->usual;
          return hook.heard_area(hook.user);
        }};
  }
  Listener(const Listener&) = delete;
  Listener& operator=(const Listener&) = delete;
  ~Listener() {
    runtime.match->listeners->sound_hook = usual;
    // play_at has moved the camera of the view, so the view is bound to the match again.
    bind_match_view(runtime);
  }

  // The corner of the view is so far from the unit.
  void play_at(const Unit& unit, i32 dx, i32 dz) const {
    // Positions carry 16 fraction bits, and the shift leaves whole map units. A dx of -48 puts the
    // view's corner 48 units to the left of the unit.
    runtime.view->camera_x = (unit.x >> 16) + dx;
    runtime.view->camera_z = (unit.z >> 16) + dz;
    play_sound_at(*runtime.match, "xplomed2", {unit.x, unit.y, unit.z});
  }

  Runtime& runtime;
  const sim::match_runtime::SoundHook usual;
  std::vector<sim::match_runtime::PointSound> heard;
};

void check_placement(const ConsoleDriver& check, const Unit& unit) {
  const World& world = check.world;
  const i32 speed = check.preferences.scroll_speed;
  const i64 mode = check.saved("Sound Mode");
  check.require(sounds_are_placed(frontend_session(check.runtime)) == (mode == 2),
                "the 3D switch does not follow Sound Mode");
  // The command only flips the switch, so 3D sound must be off before switch_3d(true).
  if (mode == 2) check.enter("+sound3d");
  // Changes the scroll speed in memory before the command, so that finding the new number in the
  // file proves that the command saved the options. The saved Sound Mode must not follow the
  // switch.
  const auto switch_3d = [&](bool on, i32 scroll_speed) {
    check.preferences.scroll_speed = static_cast<u8>(scroll_speed);
    check.enter("+sound3d");
    check.require(sounds_are_placed(frontend_session(check.runtime)) == on, "+sound3d did not turn 3D sound ",
                  on ? "on" : "off");
    check.require(check.saved("scrollspeed") == scroll_speed && (on || check.saved("Sound Mode") == mode),
                  "+sound3d did not save the options");
    check.require(check.saved("Sound Mode") == mode, "+sound3d changed the saved Sound Mode");
  };

  // Picks a speed other than the present one, or a missing save would go unnoticed.
  switch_3d(true, speed == 7 ? 8 : 7);
  Listener listener{check.runtime};
  listener.play_at(unit, -48, -48);
  check.require(listener.heard.size() == 1, "the commander's point was not heard");
  const sim::match_runtime::PointSound placed = listener.heard[0];
  const i32 columns = check.view.camera.columns, rows = check.view.camera.rows;
  check.require(placed.positional && placed.volume == near_volume && placed.word == 0,
                "a clip was not placed with 3D sound on");
  // The unit is 48 units in from the corner. If plot_size were 16, with 20 columns and 16 rows, dx
  // would be 48 - 160 = -112, left of the middle. dy grows upwards and adds half the unit's
  // height: a height of 10 gives 5 + 128 - 48 = 85.
  check.require(placed.dx == 48 - columns / 2 * plot_size && placed.dy == (unit.y >> 17) + rows / 2 * plot_size - 48,
                "a clip was not placed from the middle of the view");
  check.require(placed.view_size == static_cast<f32>((columns + rows) / 2 * plot_size) &&
                    placed.map_size == static_cast<f32>((world.width_cells + world.height_cells) * plot_size),
                "a placed clip has the wrong distance range");

  switch_3d(false, speed);
  listener.play_at(unit, -48, -48);
  // A dx of 1 puts the left edge just past the unit, so this clip comes from off the screen.
  listener.play_at(unit, 1, -48);
  const auto& heard = listener.heard;
  check.require(heard.size() == 3, "the commander's point was not heard with 3D sound off");
  check.require(!heard[1].positional && heard[1].volume == near_volume,
                "an on-screen clip was not unplaced at the near volume");
  check.require(!heard[2].positional && heard[2].volume == far_volume,
                "an off-screen clip was not unplaced at the far volume");
  if (mode == 2) check.enter("+sound3d");
}

// What the unit says when it is selected; it may have to wait for its turn. Empty when it stays silent.
std::string speak(const ConsoleDriver& check, const Unit& unit) {
  NativeOfflineServices& services = match_services(check.runtime).offline;
  // Asks again on each tick until a sound comes up. It returns before another tick passes, so the
  // caller can still read the tick on which the sound was said.
  for (i32 attempt = 0; attempt < 61; ++attempt) {
    services.enqueue_announcement(check.match.slots[unit.index], selected);
    for (const auto& said : services.pump_announcements()) {
      if (said.sound) return *said.sound;
    }
    check.tick();
  }
  return {};
}

}  // namespace

std::string check_console_sing_command(Runtime& runtime) {
  const ConsoleDriver check{runtime, "console sing check"};
  // The unit needs selection sounds of its own in the catalog, or there would be nothing to hear
  // once the novelty voice is off again.
  const Unit* unit = check.first_unit([&](const Unit& one) {
    const auto* choices = unit_sound_catalog(runtime).choices(
        match_content(runtime).definitions[one.type_index].sound_category_name, selected);
    return one.player_id == check.world.viewing_player && choices && !choices->empty();
  });
  check.require(unit, "the viewed player has no unit with a sound for being selected");

  auto& gates = match_services(runtime).offline.gates;
  const auto sings = [&](bool on) {
    return frontend_session(runtime).novelty_voice == on && (gates.novelty_voice != 0) == on;
  };
  check.require(sings(false), "the novelty voice started on");
  const auto* profile = mod_profile(runtime);
  const auto name = [profile](std::size_t which) {
    return profile ? std::string_view{profile->strings.sing_sounds[which]} : game_audio::novelty_voice_sounds[which];
  };
  const std::string_view names[] = {name(0), name(1)};
  check.require(gates.first_novelty_sound == names[0] && gates.second_novelty_sound == names[1],
                "the novelty voice does not hold the profile's sing sounds");
  const std::string songs[] = {game_audio::sound_resource(names[0]), game_audio::sound_resource(names[1])};
  // A copy, taken before the next lines change the gates; gates itself refers to the live ones.
  const auto usual = gates;
  gates.sounds = true;  // whatever the player wants to hear
  gates.unit_speech = 1;
  gates.speech_level = 10;

  check.enter("+sing");
  check.require(sings(true), "+sing did not turn the novelty voice on");
  check.require(check.echoed("+sing"), "+sing was not echoed, or posted a line of its own");
  const std::string sung = speak(check, *unit);
  const i32 tick = check.world.game_tick;
  // The first song has 30 ticks out of every 240: tick 250 gives 250 / 30 % 8 = 0 and so the first
  // song, while tick 100 gives 3 and so the second.
  check.require(sung == songs[tick / 30 % 8 == 0 ? 0 : 1],
                "unit speech did not play the novelty voice's sound for its window");

  check.enter("+sing");
  check.require(sings(false), "+sing did not turn the novelty voice off");
  check.require(check.echoed("+sing"), "the second +sing was not echoed, or posted a line of its own");
  const std::string said = speak(check, *unit);
  check.require(!said.empty() && said != songs[0] && said != songs[1],
                "unit speech did not play the unit's own sound with the novelty voice off");
  gates = usual;
  return joined("played ", sung, " at tick ", tick, " and then ", said);
}

void check_console_sound_commands(Runtime& runtime) {
  const ConsoleDriver check{runtime, "console sound check"};
  const Unit* unit = check.first_unit_of(check.world.local_player);
  check.require(unit, "no local unit");
  check_placement(check, *unit);
  // The sing check runs while this argument is worked out, after check_placement has given the
  // sound hook back.
  check.tell("+sound3d placed a clip from the view centre and saved, +sing ", check_console_sing_command(runtime));
}

}  // namespace zq::app
