// Rule rows: for each rule that a mod can switch on, what a player sees without it and with it.
#pragma once

#include <string>
#include <vector>

#include "mods/modded-game.h"

namespace zq::test {

struct RuleRow {
  std::string rule, value;    // as the mod writes them
  std::string without, with;  // both empty: frames, which only have to differ
  std::string (*seen)(ModdedGame&) = nullptr;
  Tree (*files)() = nullptr;  // what the mod's folder holds beside the rule, in both cases

  friend void PrintTo(const RuleRow& row, std::ostream* out) { *out << row.rule; }
};

std::vector<RuleRow> computer_player_rows();
std::vector<RuleRow> order_rows();
std::vector<RuleRow> combat_rows();
std::vector<RuleRow> match_rows();
std::vector<RuleRow> view_rows();

}  // namespace zq::test
