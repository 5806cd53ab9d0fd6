/*
 * Holds what units can say: a fixed table describes the categories, and a catalogue read from
 * sound.tdf lists each unit's sounds by category. load reads the file and parse_sound_tdf makes an
 * entry per unit, asking choices_of for each category's key; choices then answers from that.
 * Category numbers index both the table and a unit's lists, so the two must agree on the order.
 * Unit names are lowered on writing and on reading.
 */
#include "audio/unit-sounds.h"

#include <stdexcept>

#include "assets/store/asset-store.h"
#include "base/ascii.h"
#include "base/enum-rows.h"
#include "data/data-layout.h"
#include "formats/tdf.h"

namespace zq::audio::game_audio {
namespace {

namespace tdf = formats::tdf;

constexpr base::EnumRow<UnitAnnouncementCategory, CategoryDescriptor> descriptors[] = {
    {UnitAnnouncementCategory::none, {}},
    {UnitAnnouncementCategory::select, {10, 0, "select", ""}},
    {UnitAnnouncementCategory::under_attack, {9, 20, "underattack", "Under Attack"}},
    {UnitAnnouncementCategory::activate, {4, 2, "activate", ""}},
    {UnitAnnouncementCategory::deactivate, {4, 2, "deactivate", ""}},
    {UnitAnnouncementCategory::ok, {5, 1, "ok", ""}},
    {UnitAnnouncementCategory::arrived, {3, 4, "arrived", "Arrived"}},
    {UnitAnnouncementCategory::cant, {8, 1, "cant", "Cannot Comply"}},
    {UnitAnnouncementCategory::unit_complete, {3, 3, "unitcomplete", "Nanolathe Complete"}},
    {UnitAnnouncementCategory::build, {4, 2, "build", ""}},
    {UnitAnnouncementCategory::repair, {3, 1, "repair", ""}},
    {UnitAnnouncementCategory::working, {2, 1, "working", ""}},
    {UnitAnnouncementCategory::load, {7, 1, "load", ""}},
    {UnitAnnouncementCategory::unload, {7, 1, "unload", ""}},
    {UnitAnnouncementCategory::cloak, {7, 1, "cloak", "Cloaked"}},
    {UnitAnnouncementCategory::uncloak, {7, 1, "uncloak", "Visible"}},
    {UnitAnnouncementCategory::capture, {4, 1, "capture", ""}},
    {UnitAnnouncementCategory::count5, {10, 0, "count5", "five"}},
    {UnitAnnouncementCategory::count4, {10, 0, "count4", "four"}},
    {UnitAnnouncementCategory::count3, {10, 0, "count3", "three"}},
    {UnitAnnouncementCategory::count2, {10, 0, "count2", "two"}},
    {UnitAnnouncementCategory::count1, {10, 0, "count1", "one"}},
    {UnitAnnouncementCategory::count0, {10, 0, "count0", "zero"}},
    {UnitAnnouncementCategory::cancel_destruct, {10, 0, "canceldestruct", "Self destruct terminated"}}};
// The number of a category is used as the index into the rows, so a missing or misplaced one must
// stop the build.
static_assert(std::size(descriptors) == category_count && base::rows_in_order(descriptors));

// False when the block has no such key. An empty value is no choice.
bool add_choice(const tdf::Block* block, const std::string& key, UnitSoundCatalog::Choices& choices) {
  // An empty value still answers true, so the numbering goes on: an empty "ok1" does not hide
  // "ok2".
  if (!tdf::find_value(block, key.c_str())) return false;
  const std::string sound{tdf::find_text(block, key.c_str())};
  // The text for "select1" stands under "select1text".
  if (!sound.empty()) choices.push_back({sound, std::string(tdf::find_text(block, (key + "text").c_str()))});
  return true;
}

// "select", then "select1", "select2" and so on until one is missing.
UnitSoundCatalog::Choices choices_of(const tdf::Block* block, std::string_view key) {
  UnitSoundCatalog::Choices choices;
  // The answer is ignored, so a block that starts with "select1" still counts. A gap ends the
  // loop: after "select1", "select3" is not read.
  add_choice(block, std::string(key), choices);
  for (int n = 1; add_choice(block, std::string(key) + std::to_string(n), choices); ++n) {
  }
  return choices;
}

}  // namespace

std::optional<UnitAnnouncementCategory> unit_announcement_category(u32 number) {
  // Checked before the cast, so that no number outside the rows becomes a category.
  if (number == 0 || number >= category_count) return std::nullopt;
  return static_cast<UnitAnnouncementCategory>(number);
}

const CategoryDescriptor* descriptor(UnitAnnouncementCategory category) {
  const auto number = static_cast<std::size_t>(category);
  return number > 0 && number < category_count ? &descriptors[number].said : nullptr;
}

void UnitSoundCatalog::load(const AssetStore& store) {
  const auto file = store.read(data::defs::data_path(data::defs::DataDirectory::gamedata, "sound.tdf"));
  parse_sound_tdf({reinterpret_cast<const char*>(file.bytes.data()), file.bytes.size()});
}

void UnitSoundCatalog::parse_sound_tdf(std::string_view text) {
  tdf::OwnedDocument document;
  tdf::ParseError error;
  // Thrown before the old catalogue is cleared, so a bad file leaves it as it was.
  if (!document.parse(text, &error)) throw std::runtime_error("invalid sound.tdf: " + tdf::describe(error));
  units_.clear();
  for (u32 i = 0; i < tdf::child_count(&document.root); ++i) {
    const tdf::Block* block = tdf::child_at(&document.root, i);
    const auto [unit, added] = units_.try_emplace(base::lower(block->name));
    // The first block of a name wins; a later one that differs only in case is the same unit and
    // is passed over.
    if (!added) continue;
    for (std::size_t c = 1; c < category_count; ++c) unit->second[c] = choices_of(block, descriptors[c].said.key);
  }
}

const UnitSoundCatalog::Choices* UnitSoundCatalog::choices(std::string_view unit,
                                                           UnitAnnouncementCategory category) const {
  if (!descriptor(category)) return nullptr;
  const auto found = units_.find(base::lower(unit));
  // Null means an unknown unit; a known one without sounds for the category gives an empty list.
  // The pointer lasts until the next successful parse.
  return found == units_.end() ? nullptr : &found->second[static_cast<std::size_t>(category)];
}

}  // namespace zq::audio::game_audio
