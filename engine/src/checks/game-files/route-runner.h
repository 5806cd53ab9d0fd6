// Route runner: takes the steps of a route, one in a pass of the screen, and what those steps are made of.
#pragma once

#include "checks/game-files/check-run.h"

namespace zq::app::game_files_check {

using ui::game_files::Control;
using ui::game_files::Problem;
using ui::game_files::Step;

void start_route(Route steps);
void route_pass(GameFilesScreen& screen);

std::string step_slug(Step step);
bool quiet(const GameFilesScreen& screen, Step step);                                      // with nothing over it
void watch_problems(const GameFilesScreen& screen, std::optional<Problem> expected = {});  // any other fails the check

// `label`: for the failure, when there is no such control.
void tap(GameFilesScreen& screen, Control control, const std::string& label);
void click(GameFilesScreen& screen, Control control, const std::string& label);  // with the mouse

// Pictures of the window, and of the same on a tablet and a phone.
void snap(const GameFilesScreen& screen, const std::string& label = {});

}  // namespace zq::app::game_files_check
