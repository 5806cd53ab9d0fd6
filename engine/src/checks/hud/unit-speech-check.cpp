// Unit speech check: the commander answers a click and an order, in one skirmish after another.
#include <algorithm>

#include "app/core/services/offline-services.h"
#include "app/match/console/console-host.h"
#include "app/match/match-clock.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/sound/sounds.h"
#include "checks/hud/hud-check.h"
#include "checks/hud/hud-checks.h"
#include "checks/skirmish-view.h"
#include "data/definitions/unit-definitions.h"
#include "sim/match-runtime/orders/queues.h"

namespace zq::app {
namespace {

using audio::game_audio::sound_resource;
using audio::game_audio::UnitAnnouncement;
using Category = audio::game_audio::UnitAnnouncementCategory;

// Plays a skirmish and compares what the commander says with the sounds its unit type offers. A
// click starts a fresh list of lines, waiting adds to it, and verify() searches it, so the calls
// must come in that order.
struct SpeechCheck : HudCheck {
  using HudCheck::HudCheck;
  u16 speaker = 0;
  std::vector<UnitAnnouncement> heard{};  // since the last click

  NativeOfflineServices& services() const { return match_services(runtime).offline; }
  // Takes the waiting lines off the queue and adds them to those heard, keeping earlier ones.
  void listen() { std::ranges::move(services().pump_announcements(), std::back_inserter(heard)); }
  void wait(i32 ticks) {
    for (i32 i = 0; i < ticks; ++i) {
      // Listens after each tick, so a line is gathered in the tick that brings it.
      step_match_simulation(runtime);
      listen();
    }
  }
  void click_and_listen(MapPoint at) {
    // Cleared before the click, so an older line can't pass for the answer. The queue is read at
    // once too, because a line may be there without a tick.
    heard.clear();
    click(at);
    listen();
  }

  std::vector<std::string> acceptable_sounds(Category category) const {
    const auto& gates = services().gates;
    // The novelty voice replaces the catalog: either of its two sounds is then right for whatever
    // category is asked.
    if (gates.novelty_voice)
      return {sound_resource(gates.first_novelty_sound), sound_resource(gates.second_novelty_sound)};
    const auto* definition = unit_definition(match(), unit(speaker).type_index);
    require(definition, "the commander has no unit definition");
    std::vector<std::string> sounds;
    // A category without choices gives an empty list, which verify() reports as a failure.
    if (const auto* choices = unit_sound_catalog(runtime).choices(definition->sound_category_name, category))
      for (const auto& choice : *choices) sounds.push_back(sound_resource(choice.sound));
    return sounds;
  }

  void verify(Category category, const std::string& label) const {
    const std::vector<std::string> sounds = acceptable_sounds(category);
    require(!sounds.empty(), "the commander's sound category offers no sound for", label);
    // Judges the first line that fits both speaker and category; lines of other units or
    // categories in between do no harm.
    const auto line = std::ranges::find_if(
        heard, [&](const UnitAnnouncement& said) { return said.unit == speaker && said.category == category; });
    require(line != heard.end(), label + ": the line was not presented");
    require(line->sound.has_value(), label + ": the line was presented without a sound");
    require(std::ranges::find(sounds, *line->sound) != sounds.end(), label + ": the line played", *line->sound);
  }

  MapPoint open_ground(const std::string& label) const {
    const MapPoint from = place_of_unit(speaker);
    // Tries right, left, below and above in turn. From 400,300 that is 520,300, then 280,300,
    // 400,400 and 400,200. The pointer is moved to each first, since cursor_unit tells only what
    // lies under the pointer.
    for (const MapPoint step : {MapPoint{120, 0}, {-120, 0}, {0, 100}, {0, -100}}) {
      const f32 x = static_cast<f32>(from.x + step.x), y = static_cast<f32>(from.y + step.y);
      update_match_pointer(runtime, x, y);
      if (pointer_state(runtime).cursor_unit == 0 && battlefield_contains(runtime, x, y) &&
          match_world_point(runtime, x, y)) {
        return {from.x + step.x, from.y + step.y};
      }
    }
    fail(label + ": found no open ground beside the commander");
  }

  void play_skirmish(const std::string& label, i32 idle_ticks) {
    start_skirmish();
    // Lines are taken from the queue and never played, so they may have sounds in a silent run too.
    services().gates.sounds = true;
    services().gates.unit_speech = 1;
    require(!own_units().empty(), label + ": found no local commander");
    speaker = commander();
    // 630 ticks in the first skirmish and 30 in the second. Lines from the start are gathered here
    // and dropped by the click that follows.
    wait(idle_ticks + 30);
    click_and_listen(bring_into_view(speaker));
    require(pointer_state(runtime).primary_unit == speaker, label + ": a click did not select the commander");
    verify(Category::select, label + ": the selected commander");
    wait(30);
    click_and_listen(open_ground(label));
    // The order's line may come some ticks after the click; what is heard meanwhile joins what the
    // click itself brought.
    wait(15);
    verify(Category::ok, label + ": the commander sent to open ground");
  }
};

}  // namespace

void check_unit_speech(Runtime& runtime) {
  SpeechCheck check{runtime, "unit speech check"};
  // Were the pauses between lines kept from match to match, the long first one would silence the second.
  check.play_skirmish("the first skirmish", 600);
  leave_for_main_menu(runtime);
  check.play_skirmish("the second skirmish", 0);

  // Toggled again at the end, which leaves the voice as it was found. The second skirmish is still
  // running, so its commander is the speaker here.
  toggle_novelty_voice(runtime);
  check.wait(30);
  check.click_and_listen(check.place_to_click(check.speaker));
  check.verify(Category::select, "\"+Sing\": the selected commander");
  toggle_novelty_voice(runtime);
  check.say("the commander said its select and order lines in two skirmishes, and sang with +Sing");
}

}  // namespace zq::app
