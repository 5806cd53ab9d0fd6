/*
 * Keeps a short queue of what units want to say, sorted by priority, and turns its entries into a
 * sound, a text, both or neither. A request must first get past its category's cooldown and find
 * no entry of that category waiting. The gates are applied only when an entry is presented, so a
 * change of settings also affects those already queued. Presenting an entry with a sound starts
 * the cooldown that later requests are checked against.
 */
#include "audio/announcements.h"

#include <algorithm>
#include <utility>

#include "audio/sound-registry.h"
#include "base/measures.h"

namespace zq::audio::game_audio {
namespace {

constexpr u32 random_range = 32'768;
constexpr u32 novelty_seconds = 8;  // the first of the two sounds comes in one of so many

// A level of 7 lets priorities from 4 up pass; 10 lets through those from 1 up, and 0 only those
// above 10. Higher levels count as 10.
bool passes(u8 priority, u8 level) { return priority > 10 - std::min<int>(level, 10); }

bool wanted(UnitAnnouncementCategory category, const AnnouncementPresentationGates& gates) {
  using enum UnitAnnouncementCategory;
  switch (category) {
    case ok:
      return gates.acknowledgements;
    case unit_complete:
    case build:
    case repair:
    case working:
      return gates.construction;
    default:
      return true;
  }
}

const UnitSoundCatalog::Choice* pick(const UnitSoundCatalog::Choices* choices, u16 random) {
  if (!choices || choices->empty()) return nullptr;
  // Scales the random number to an index: of 3 choices, 10,922 gives the first, 10,923 the second
  // and 32,767 the last. The cap keeps larger numbers from reaching past the end.
  return &(*choices)[std::min<u64>(random, random_range - 1) * choices->size() / random_range];
}

}  // namespace

Enqueued AnnouncementQueue::enqueue(const AnnouncementRequest& request) {
  const CategoryDescriptor* category = descriptor(request.category);
  if (!category) return Enqueued::no_category;
  if (!request.for_viewer) return Enqueued::not_for_viewer;
  if (!request.audible) return Enqueued::not_audible;
  if (request.tick < next_allowed_[number_of(request.category)]) return Enqueued::cooling_down;
  const auto begin = entries_.begin();
  const auto waits = [&](const Entry& entry) { return entry.category == request.category; };
  // One entry a category, whichever unit asked.
  if (std::any_of(begin, begin + count_, waits)) return Enqueued::already_queued;

  // The last entry goes even if the new one has a lower priority. This also leaves a free slot for
  // the shift below.
  if (count_ == most_entries) evicted_ = std::move(entries_[--count_]);
  // Goes behind entries of equal priority, which so keep their order of arrival: a new 5 among 9,
  // 5, 5, 2 lands before the 2.
  const auto place = std::find_if(begin, begin + count_, [&](const Entry& entry) {
    return descriptor(entry.category)->priority < category->priority;
  });
  std::move_backward(place, begin + count_, begin + count_ + 1);
  *place = {request.unit, request.category, request.show_text, std::string(request.unit_type), request.type};
  // With neither text set, present() falls back on that of the chosen sound. An empty text in the
  // request counts as set and so shows nothing.
  if (request.text) {
    place->text = *request.text;
  } else if (!category->text.empty()) {
    place->text = category->text;
  }
  ++count_;
  return Enqueued::yes;
}

std::optional<UnitAnnouncement> AnnouncementQueue::present(const Entry& entry, const UnitSoundCatalog& catalog,
                                                           const AnnouncementPresentationGates& gates, u16 random,
                                                           u32 tick) {
  const CategoryDescriptor& category = *descriptor(entry.category);
  const auto* choice = pick(catalog.choices(entry.unit_type, entry.category), random);
  UnitAnnouncement result{entry.unit, entry.category};
  result.type = entry.type;
  if (choice && gates.sounds && gates.unit_speech && wanted(entry.category, gates) &&
      passes(category.priority, gates.speech_level)) {
    // True for one second in eight: in second 16 the first sound is used, in 17 to 23 the second.
    const bool first = tick / ticks_a_second % novelty_seconds == 0;
    const auto novelty = first ? gates.first_novelty_sound : gates.second_novelty_sound;
    result.sound = sound_resource(gates.novelty_voice ? novelty : choice->sound);
    // Only a sound starts the cooldown; an entry that merely shows its text leaves it alone.
    next_allowed_[number_of(entry.category)] = tick + category.cooldown_seconds * ticks_a_second;
  }
  const std::string text = entry.text ? *entry.text : choice ? choice->text : "";
  if (!text.empty() && gates.texts && entry.show_text && passes(category.priority, gates.text_level)) {
    result.text = text;
  }
  return result;
}

std::optional<UnitAnnouncement> AnnouncementQueue::present_front(const UnitSoundCatalog& catalog,
                                                                 const AnnouncementPresentationGates& gates, u16 random,
                                                                 u32 tick) {
  if (count_ == 0) return std::nullopt;
  return present(entries_[0], catalog, gates, random, tick);
}

std::optional<UnitAnnouncement> AnnouncementQueue::pump(const UnitSoundCatalog& catalog,
                                                        AnnouncementPresentationGates gates, u16 random, u32 tick) {
  if (count_ == 0) return std::nullopt;
  // An entry that comes too soon after the last noted tick loses its sound for good, as it is
  // removed below all the same.
  if (tick < last_sound_tick_ + ticks_a_second) {
    gates.sounds = false;
  } else {
    last_sound_tick_ = tick;
  }
  auto result = present_front(catalog, gates, random, tick);
  pop_front();
  return result;
}

std::optional<UnitAnnouncement> AnnouncementQueue::present_evicted(const UnitSoundCatalog& catalog,
                                                                   AnnouncementPresentationGates gates, u16 random,
                                                                   u32 tick) {
  // Taken out even when nothing is shown, so an evicted entry gets one chance at most.
  const auto entry = std::exchange(evicted_, std::nullopt);
  if (!entry || count_ == 0) return std::nullopt;
  // Without sound, present() starts no cooldown either. The text level and the entry's own
  // show_text still apply.
  gates.sounds = false;
  gates.texts = true;
  return present(*entry, catalog, gates, random, tick);
}

void AnnouncementQueue::remove_at(std::size_t position) {
  if (position >= count_) return;
  // Moves the later entries up one place, which keeps them sorted.
  std::move(entries_.begin() + position + 1, entries_.begin() + count_, entries_.begin() + position);
  --count_;
}

void AnnouncementQueue::remove_unit(u16 unit) {
  const auto end = std::remove_if(entries_.begin(), entries_.begin() + count_,
                                  [&](const Entry& entry) { return entry.unit == unit; });
  count_ = static_cast<std::size_t>(end - entries_.begin());
}

void AnnouncementQueue::clear() {
  // The cooldowns outlast this; reset_cooldowns drops them too.
  count_ = 0;
  last_sound_tick_ = 0;
}

void AnnouncementQueue::reset_cooldowns() {
  clear();
  next_allowed_ = {};
}

}  // namespace zq::audio::game_audio
