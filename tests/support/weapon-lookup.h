// Weapon lookup: finds weapons in the table that their files are read into, where no match keeps them.
#pragma once

#include "base/ascii.h"
#include "data/definitions/weapons.h"
#include "data/text-keys.h"

namespace zq::test {

inline data::defs::WeaponLookup weapon_lookup(const data::defs::WeaponTable& table) {
  return {&table,
          [](const void* context, std::string_view name) -> u32 {
            const auto& slots = static_cast<const data::defs::WeaponTable*>(context)->slots;
            for (const data::defs::WeaponSlot& slot : slots) {
              if (slot.valid && base::same_letters(data::defs::text_of(slot.def.name), name))
                return slot.def.weapon_id + 1u;
            }
            return 0;
          },
          [](const void* context, u32 weapon_id) -> std::string_view {
            const auto& slots = static_cast<const data::defs::WeaponTable*>(context)->slots;
            return weapon_id < slots.size() ? data::defs::text_of(slots[weapon_id].def.name) : std::string_view();
          }};
}

}  // namespace zq::test
