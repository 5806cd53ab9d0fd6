/*
 * Tells the launcher of a match's chat, events and end, and posts its notices in the match.
 * Between open_reporter and close_reporter play.report.runs is true; outside that span no hook is
 * called.
 */
#include "app/outside/network/match-report.h"

#include <utility>

#include "app/core/runtime/runtime.h"
#include "app/match/hud/match-messages.h"
#include "app/outside/network/network-play.h"
#include "app/outside/network/starting/launch.h"

namespace zq::app {

void open_reporter(NetworkPlay& play) { play.report = {true, {}}; }

void close_reporter(NetworkPlay& play) {
  // Cleared before the hook is called, so one opening reports at most one closing.
  if (std::exchange(play.report.runs, false) && extension_hooks().report_closed) extension_hooks().report_closed();
}

void report_chat_line(NetworkPlay& play, const char* line) {
  // Kept even when no report runs; null becomes an empty line.
  play.report.last_line = line ? line : "";
  if (play.report.runs && extension_hooks().chat_line) extension_hooks().chat_line(play.report.last_line);
}

void report_game_event(NetworkPlay& play, GameEvent event) {
  if (play.report.runs && extension_hooks().game_event) extension_hooks().game_event(event);
}

bool post_to_match(NetworkPlay& play, const std::string& text) {
  const auto* net = loaded_net_match(play);
  if (!net || !play.report.runs) return false;
  sim::messages::post_notice(*play.runtime.view, text.c_str(), message_hooks(play.runtime));
  return true;
}

}  // namespace zq::app
