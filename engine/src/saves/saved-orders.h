// Saved orders: how the orders of units lie in a save bank.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "data/persist/persist-records.h"

namespace zq {
struct World;
}

namespace zq::data::persist {

struct Bank;

constexpr std::size_t saved_order_bytes = 58;

// Orders to build name a unit type, whose number may change with the game's files: its name is saved beside it.
bool save_order_names_type(u8 kind);
bool save_order_field_names_type(std::string_view field);

// By the name in its file; 0 when the match has none of that name.
u16 save_find_type(const World& world, std::string_view name);

std::vector<u8> save_encode_order(const SavedOrder& order);
std::vector<u8> save_encode_goal(const SavedGoal& goal);  // empty without a goal

// Under `name` in the selected account.
void save_write_order(const World& world, Bank& bank, const std::string& name, const SavedOrder& order,
                      const SavedGoal& goal);
// Whether its goal lies where a unit could look for it in the time that a tick has.
bool save_order_is_sound(const Bank& bank, const std::string& name);
// Nothing for an order that is missing, damaged, of another unit or of an unknown kind.
std::optional<std::pair<SavedOrder, SavedGoal>> save_read_order(const World& world, const Bank& bank,
                                                                const std::string& name, u16 unit);

}  // namespace zq::data::persist
