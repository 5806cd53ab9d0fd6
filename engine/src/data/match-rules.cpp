/*
 * Holds the default rule set that a view without rules returns.
 */
#include "data/match-rules.h"

namespace zq::data::match_rules {

constexpr MatchRules baseline_match_rules{};

}  // namespace zq::data::match_rules
