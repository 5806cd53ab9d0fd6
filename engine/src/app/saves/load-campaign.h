// Loading a saved game of a campaign: the mission that was played, or the briefing of the next one.
#pragma once

#include <functional>
#include <string>

namespace zq::data::persist {
struct Bank;
}

namespace zq::app {

class Runtime;

// `restore` gives the mission's match what was saved. Throws when the campaign can't go on. Answers the name of the
// mission whose briefing is open now, or nothing when a match runs.
std::string load_saved_campaign(Runtime&, data::persist::Bank& bank, const std::function<void()>& restore);

}  // namespace zq::app
