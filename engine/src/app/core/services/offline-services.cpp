/*
 * Turns what units have to say into announcements, and numbers a match's effects for an observer.
 * A request passes from `enqueue_announcement` into a queue; `pump_announcements` presents from it
 * and hands over what has gathered in `ready_`. `bind_announcements` has to come first, as
 * requests throw without a catalogue and a match. Script effects go straight to the bound effects
 * object.
 */
#include "app/core/services/offline-services.h"

#include <stdexcept>
#include <utility>

#include "app/core/runtime/runtime.h"
#include "sim/match-runtime/match.h"

namespace zq::app {

namespace game_audio = audio::game_audio;
using data::UnitAnnouncementCategory;

sim::match_runtime::Effects& NativeOfflineServices::bound_effects() const {
  if (!effects) throw std::runtime_error("unit effect runtime is not bound");
  return *effects;
}

void NativeOfflineServices::command_sound(Slot& slot, UnitAnnouncementCategory category) {
  const bool attacked = category == UnitAnnouncementCategory::under_attack;
  // An attack on a unit that the view test reports in view isn't announced. With no test set, it
  // is.
  if (attacked && view_test.in_view && view_test.in_view(view_test.user, slot.index)) return;
  enqueue_announcement(slot, category);
}

void NativeOfflineServices::activation_sound(Slot& slot, sim::unit_activation::Sound sound) {
  enqueue_announcement(slot, sound);
}

void NativeOfflineServices::enqueue_announcement(Slot& slot, UnitAnnouncementCategory category,
                                                 std::optional<std::string_view> text) {
  const zq::Unit& unit = slot.legacy;
  // Type 0 counts as no type, so it throws like a missing catalogue.
  if (!catalog_ || !match_ || !unit.type_index) throw std::runtime_error("unit announcement runtime is not bound");
  if (!game_audio::descriptor(category)) return;
  if (unit.type_index >= names_.size()) {
    throw std::runtime_error("unit announcement type is not in the loaded catalog");
  }
  const zq::World& world = match_->world;
  const u32 tick = static_cast<u32>(world.game_tick);
  game_audio::AnnouncementRequest request;
  request.unit = unit.index;
  request.unit_type = names_[unit.type_index];
  request.type = unit.type_index;
  request.category = category;
  request.tick = tick;
  // `owner_ref` stands one above the player's number: viewing player 0 matches an `owner_ref` of
  // 1.
  request.for_viewer = unit.owner_ref == world.viewing_player + 1u;
  request.audible = lives(unit);
  request.show_text = (unit.state_flags & unit_state::in_play) != 0;
  request.text = text;
  // The observer hears of the request before the queue decides on it, so it also sees those that
  // the queue turns down.
  if (observer.announced) observer.announced(observer.user, unit.player_id, request);

  // Taken before the request goes in, as the size afterwards wouldn't tell whether an older entry
  // had to make room.
  const bool full = queue_.size() == game_audio::AnnouncementQueue::most_entries;
  if (queue_.enqueue(request) != game_audio::Enqueued::yes || !full) return;
  if (auto pushed_out = queue_.present_evicted(*catalog_, gates, next_random(), tick)) {
    ready_.push_back(std::move(*pushed_out));
  }
}

std::vector<game_audio::UnitAnnouncement> NativeOfflineServices::pump_announcements() {
  if (catalog_ && match_ && queue_.size()) {
    const u32 tick = static_cast<u32>(match_->world.game_tick);
    if (auto announcement = queue_.pump(*catalog_, gates, next_random(), tick)) {
      ready_.push_back(std::move(*announcement));
    }
  }
  // The caller takes the whole list and leaves an empty one, so each announcement is handed over
  // once.
  return std::exchange(ready_, {});
}

void NativeOfflineServices::bind_announcements(const game_audio::UnitSoundCatalog& catalog,
                                               sim::match_runtime::Match& match, std::vector<std::string> names,
                                               const game_audio::AnnouncementPresentationGates& presentation) {
  // `enqueue_announcement` uses a unit's type as an index into the names, so there must be one for
  // each definition.
  if (names.size() != match.world.unit_def_count) {
    throw std::runtime_error("unit announcement type catalog is inconsistent");
  }
  catalog_ = &catalog;
  match_ = &match;
  names_ = std::move(names);
  gates = presentation;
  // Each binding starts the same row of numbers.
  random_ = 1;
  forget_announcements();
}

void NativeOfflineServices::forget_announcements() {
  queue_.reset_cooldowns();
  ready_.clear();
}

u16 NativeOfflineServices::next_random() {
  // The product wraps at 32 bits, and bits 16 to 30 are the result. From 1 the state becomes
  // 2745024, which gives 41.
  random_ = random_ * 214013 + 2531011;
  return static_cast<u16>(random_ >> 16 & 0x7FFF);
}

void NativeEffectBoundary::effect(const sim::unit_effects::Event& event) {
  const u32 tick = world_ ? static_cast<u32>(world_->game_tick) : 0;
  // Counts on without an observer, so one that joins late gets the numbers the effects have in the
  // match.
  const u64 number = count_++;
  if (observer.shown) observer.shown(observer.user, event, tick, number);
}

MatchServices& match_services(Runtime& runtime) { return runtime.services.make(); }

}  // namespace zq::app
