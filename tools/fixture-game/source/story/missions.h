// Missions: the land, the forces and the goal of each.
#pragma once

#include "land/map-plan.h"

namespace fixture {

struct Mission {
  std::string side;  // the player's
  std::string map, planet, title, stake;
  int number = 1;
  bool drill = false;  // a short fight on a small field
};

struct Battlefield {
  MapPlan plan;                      // painted, with a schema for each difficulty
  std::string goal;                  // in one or two sentences
  std::vector<std::string> steps;    // advice, in the order to follow it
  std::vector<std::string> allowed;  // kinds of units; all where there are none
  bool lesson = false;               // its steps are numbered, and nothing else is told
};

// As its file in content/missions describes it; one without a file gets two camps and a goal by its number.
Battlefield battlefield_of(const Game& game, const Mission& mission);

}  // namespace fixture
