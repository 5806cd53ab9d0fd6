// Unit sounds: what each kind of unit says, as the game's "sound.tdf" has it.
#pragma once

#include <array>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/numbers.h"
#include "data/unit-announcements.h"

namespace zq {
class AssetStore;
}

namespace zq::audio::game_audio {

using data::UnitAnnouncementCategory;
constexpr std::size_t category_count = 24;  // `none` included

struct CategoryDescriptor {
  u8 priority;  // of two that wait the higher is heard first; it also passes lower levels of speech and text
  u8 cooldown_seconds;
  std::string_view key;   // in "sound.tdf"
  std::string_view text;  // shown when the game's files have none
};

std::optional<UnitAnnouncementCategory> unit_announcement_category(u32 number);  // 1 to 23
const CategoryDescriptor* descriptor(UnitAnnouncementCategory category);         // null for no category

class UnitSoundCatalog {
 public:
  struct Choice {
    std::string sound;
    std::string text;
  };
  using Choices = std::vector<Choice>;

  void load(const AssetStore& store);
  // Throws, and keeps what it had, when the text cannot be read.
  void parse_sound_tdf(std::string_view text);
  // Null for an unknown unit and for no category.
  const Choices* choices(std::string_view unit, UnitAnnouncementCategory category) const;

 private:
  std::map<std::string, std::array<Choices, category_count>> units_;  // by name in lower case
};

}  // namespace zq::audio::game_audio
