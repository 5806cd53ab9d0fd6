/*
 * Holds the wording of the orders and finds it by command. Rows are searched by their command and
 * not by position, so they may stand in any order, but a second row for the same command would
 * never be reached. The answer refers to constant data that lasts as long as the program, so
 * callers may keep it.
 */
#include "ui/hud/orders/order-texts.h"

#include <algorithm>

namespace zq::ui::hud {
namespace {

using Command = sim::gameplay_input::OrderCommand;

// `help` describes arming a button and then tapping, `ring_help` an order given at the held point.
// Stop needs no target, so both its texts are the same.
constexpr OrderTexts texts[] = {
    {Command::move, "Move: click the battlefield", "MOVE", "MOVE: tap to arm it, then tap where the selection goes.",
     "MOVE: the selection moves to the held point."},
    {Command::attack, "Attack: click an enemy", "ATTACK",
     "ATTACK: tap to arm it, then tap the unit or ground to fire at.",
     "ATTACK: the selection attacks the unit or ground at the held point."},
    {Command::blast, "D-Gun: click an enemy", "D-GUN", "D-GUN: tap to arm it, then tap where the commander fires it.",
     "D-GUN: the commander fires the D-gun at the held point."},
    {Command::unload, "Unload: click the battlefield", "UNLOAD",
     "UNLOAD: tap to arm it, then tap where the transport unloads.",
     "UNLOAD: the transport unloads at the held point."},
    {Command::load, "Load: click a unit", "LOAD", "LOAD: tap to arm it, then tap the unit to load.",
     "LOAD: the transport loads the unit at the held point."},
    {Command::defend, "Guard: click a unit", "GUARD", "GUARD: tap to arm it, then tap the unit to guard.",
     "GUARD: the selection guards the unit at the held point."},
    {Command::repair, "Repair: click a damaged unit", "REPAIR",
     "REPAIR: tap to arm it, then tap the unit to repair or help build.",
     "REPAIR: the selection repairs or helps build the unit at the held point."},
    {Command::patrol, "Patrol: click the battlefield", "PATROL",
     "PATROL: tap to arm it, then tap the points to patrol between.",
     "PATROL: the selection patrols to the held point."},
    {Command::stop, "Stop", "STOP", "STOP: the selection stops at once.", "STOP: the selection stops at once."},
    {Command::reclaim, "Reclaim: click a unit", "RECLAIM",
     "RECLAIM: tap to arm it, then tap the wreck or unit to reclaim.",
     "RECLAIM: the selection reclaims the wreck or unit at the held point."},
    {Command::capture, "Capture: click an enemy", "CAPTURE", "CAPTURE: tap to arm it, then tap the unit to capture.",
     "CAPTURE: the selection captures the unit at the held point."},
};
// Compiles without an initialiser because each member of `OrderTexts` has a default. Its prompt is
// an empty string and not null.
constexpr OrderTexts no_texts;

}  // namespace

const OrderTexts& order_texts(Command command) {
  const auto* const found = std::ranges::find(texts, command, &OrderTexts::command);
  // The `command` of the empty texts is the zero value and not the one asked for, so it can't
  // serve to check whether a row was found.
  return found == std::end(texts) ? no_texts : *found;
}

}  // namespace zq::ui::hud
