/*
 * Turns the number of an order's kind into the words shown for it, by a plain lookup in a table.
 * Position is all that ties a text to its kind, so a new kind needs its text at the matching
 * place; a line put elsewhere would shift the texts after it.
 */
#include "ui/hud/orders/order-status.h"

#include <iterator>

#include "data/mission-types.h"

namespace zq::ui::hud {
namespace {

// In the order of the kinds.
constexpr const char* texts[data::mission_types::mission_type_count] = {
    "Ready",
    "Activate",
    "Airstrike",
    "Engaging target",
    "Engaging target",
    "Engaging target",
    "Attacking",
    "Attacking",
    "Attacking",
    "Annihilating",
    "Attacking",
    "Being transported",
    "Nanolathing",
    "Nanolathing",
    "Capturing",
    "Decloaking",
    "Cloaking",
    "Deactivate",
    "Guarding",
    "Under construction",
    "Loading",
    "Unloading",
    "Ready",
    "Nanolathing",
    "Unit is available",
    "Nanolathing",
    "Moving",
    "Paralyzed",
    "Parking",
    "Patrolling",
    "Ready with orders",
    "Ready with orders",
    "Reclaiming",
    "Reclaiming",
    "Repair patrol",
    "Repairing",
    "Repairing",
    "Resurrecting",
    "SELF DESTRUCT ENGAGED",
    "SELF DESTRUCT ENGAGED",
    "Repairing",
    "Standby",
    "Standby",
    "Acknowledged",
    "Acknowledged",
    "Stopping",
    "Suppressing fire",
    "Teleporting",
    "Evading",
    "Guarding",
    "Under repair",
    "Nanolathing",
    "Seeking to land",
    "Landing",
    "Nanolathing",
    "Moving",
    "Patrolling",
    "Loading",
    "Reclaiming",
    "Reclaiming",
    "Repair patrol",
    "Repairing",
    "Seeking to attack",
    "Seeking to guard",
    "Standby",
    "Unloading",
    "Waiting",
    "Waiting for attack",
};

}  // namespace

// The table's size comes from the number of kinds. Too many texts don't compile, but too few leave
// null pointers at the end, which this check doesn't catch.
const char* order_status_text(u8 kind) { return texts[kind < std::size(texts) ? kind : 0]; }

}  // namespace zq::ui::hud
