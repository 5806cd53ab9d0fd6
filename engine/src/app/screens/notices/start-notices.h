// Start notices: what the game's data lacks, with a link to the project's website.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "base/numbers.h"

namespace zq::app {

class Runtime;
struct Options;
struct RunState;

struct WebLinkState {
  std::function<bool(const std::string& url)> open;  // in runs that nobody watches it only notes down
  std::vector<std::string> noted;
  bool return_due = false;  // a notice was put away: back to the main menu
};

void choose_web_links(WebLinkState&, const Options&);
void open_web_link(const WebLinkState*, RunState&, std::string_view url);
std::string web_link_caption(std::string_view url);  // "Go to zaqmire.example"

enum class MissingContent : u8 { skirmish_maps, multiplayer_maps, further_missions };
void show_missing_content(Runtime&, MissingContent missing);
// `returns`: the front end goes back to its main menu when the player puts the notice away.
void show_linked_notice(Runtime&, const char* text, bool returns);
void run_pending_notice_return(Runtime&);

}  // namespace zq::app
