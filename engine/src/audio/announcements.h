// Announcements: which of all that units want to say is heard or shown, in which order and how often.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>

#include "audio/unit-sounds.h"

namespace zq::audio::game_audio {

inline constexpr std::string_view novelty_voice_sounds[2] = {"honk", "sing"};

struct AnnouncementRequest {
  u16 unit = 0;
  std::string_view unit_type{};
  UnitAnnouncementCategory category = UnitAnnouncementCategory::none;
  u32 tick = 0;
  bool for_viewer = false;  // the unit belongs to the player whose view is shown
  bool audible = false;     // the unit is in a state to speak
  u8 show_text = 0;
  std::optional<std::string_view> text{};  // in place of the category's own
  u16 type = 0;                            // of the match, by whose name the unit is reported
};

// The player's settings and those of the match.
struct AnnouncementPresentationGates {
  u8 speech_level = 0;  // 0 to 10: how many categories may sound
  u8 text_level = 0;    // 0 to 10: how many may show their text
  bool sounds = false;
  u8 unit_speech = 0;
  bool acknowledgements = true, construction = true;  // these may sound
  bool texts = false;
  u8 novelty_voice = 0;  // all units say one of these two
  std::string_view first_novelty_sound = novelty_voice_sounds[0];
  std::string_view second_novelty_sound = novelty_voice_sounds[1];
};

struct UnitAnnouncement {
  u16 unit = 0;
  UnitAnnouncementCategory category = UnitAnnouncementCategory::none;
  std::optional<std::string> sound{};  // the resource to play
  std::optional<std::string> text{};
  u16 type = 0;  // the unit may have died since
};

enum class Enqueued : u8 { yes, no_category, not_for_viewer, not_audible, cooling_down, already_queued };

class AnnouncementQueue {
 public:
  static constexpr std::size_t most_entries = 8;

  // A full queue drops its last entry for the new one; `present_evicted` still shows that one's text.
  Enqueued enqueue(const AnnouncementRequest& request);

  // `random` is from 0 to 32,767.
  std::optional<UnitAnnouncement> present_front(const UnitSoundCatalog& catalog,
                                                const AnnouncementPresentationGates& gates, u16 random, u32 tick);
  // Presents the front entry and removes it. Sounds are at least a second apart.
  std::optional<UnitAnnouncement> pump(const UnitSoundCatalog& catalog, AnnouncementPresentationGates gates, u16 random,
                                       u32 tick);
  // Only its text. Nothing once the queue is empty.
  std::optional<UnitAnnouncement> present_evicted(const UnitSoundCatalog& catalog, AnnouncementPresentationGates gates,
                                                  u16 random, u32 tick);

  void pop_front() { remove_at(0); }
  void remove_at(std::size_t position);
  void remove_unit(u16 unit);
  void clear();
  void reset_cooldowns();  // clears too

  std::size_t size() const { return count_; }

 private:
  struct Entry {
    u16 unit = 0;
    UnitAnnouncementCategory category = UnitAnnouncementCategory::none;
    u8 show_text = 0;
    std::string unit_type{};
    u16 type = 0;
    std::optional<std::string> text{};
  };
  std::optional<UnitAnnouncement> present(const Entry& entry, const UnitSoundCatalog& catalog,
                                          const AnnouncementPresentationGates& gates, u16 random, u32 tick);

  std::array<Entry, most_entries> entries_;  // of falling priority
  std::optional<Entry> evicted_;
  std::array<u32, category_count> next_allowed_{};  // ticks
  std::size_t count_ = 0;
  u32 last_sound_tick_ = 0;
};

}  // namespace zq::audio::game_audio
