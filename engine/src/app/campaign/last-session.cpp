/*
 * Describes the last finished match as a mapping of named values, taken from the endgame state in
 * the runtime. Small helpers append one entry each, so the entries keep the order of the calls.
 */
#include "app/campaign/last-session.h"

#include "app/campaign/endgame.h"
#include "app/runtime/runtime.h"
#include "formats/documents/script-document.h"

namespace zq::app {
namespace {

using formats::zqscript::Node;
using formats::zqscript::NodeKind;

// Both tables are indexed by the numeric value of an enumeration, so their order has to follow it.
constexpr const char* kinds[] = {"none", "campaign", "skirmish", "multiplayer"};
constexpr const char* outcomes[] = {"ongoing", "victory", "defeat", "respawn", "watch"};

Node& add(Node& mapping, const char* key, NodeKind kind) {
  Node& entry = mapping.items.emplace_back();
  entry.key = key;
  entry.kind = kind;
  return entry;
}

void add_number(Node& mapping, const char* key, i64 value) { add(mapping, key, NodeKind::number).number.units = value; }

}  // namespace

Node local_control_last_session(const Runtime& runtime) {
  const EndgameState* endgame = runtime.endgame.get();
  Node answer;
  // Without a finished match the caller gets a default node with no entries.
  if (!endgame || !endgame->match) return answer;
  const FinishedMatch& match = *endgame->match;
  answer.kind = NodeKind::mapping;
  add(answer, "kind", NodeKind::string).text = kinds[static_cast<std::size_t>(match.kind)];
  add(answer, "status", NodeKind::string).text = "finished";
  const auto outcome = static_cast<std::size_t>(match.outcome);
  // An outcome beyond the table still gets a word.
  add(answer, "outcome", NodeKind::string).text = outcome < std::size(outcomes) ? outcomes[outcome] : "unavailable";
  add_number(answer, "tick", match.tick);
  add_number(answer, "local_player", match.local_player);
  if (match.kind == data::campaign::SessionKind::campaign) {
    add_number(answer, "mission_index", match.mission);
  } else {
    // The key is present for other kinds too, so readers need not test for it.
    add(answer, "mission_index", NodeKind::null);
  }
  return answer;
}

}  // namespace zq::app
