// Profiles of computer players: which types they like to build, and how many of each.
#include <algorithm>
#include <string>

#include "base/ascii.h"
#include "base/look-up.h"
#include "data/legacy-defs.h"
#include "data/match-rules.h"
#include "formats/tdf.h"
#include "sim/rules/computer-players/ai.h"

namespace zq::sim::ai {

namespace {

using base::same_letters;

// --- Lines of a profile ---

constexpr std::size_t most_words = 20, most_line_bytes = 126;

// Splits one line at blanks into at most 20 words, dropping whatever follows '#'. The words are
// views into the line, so the text has to outlive them.
std::vector<std::string_view> words_of(std::string_view line) {
  std::vector<std::string_view> words;
  std::size_t room = most_line_bytes;  // every word needs one byte more than it has letters
  line = line.substr(0, line.find('#'));
  while (words.size() < most_words && room > 1) {
    while (!line.empty() && base::is_blank(line.front())) line.remove_prefix(1);
    if (line.empty()) break;
    std::size_t size = 0;
    while (size < line.size() && !base::is_blank(line[size])) ++size;
    // A word too long for the room left is cut, not refused: 200 letters as the first word leave
    // 125, and the room drops from 126 to 0, which ends the loop.
    words.push_back(line.substr(0, std::min(size, room - 1)));
    room -= words.back().size() + 1;
    // Removes the full word, including letters cut off above, so that its tail is not read as a
    // further word.
    line.remove_prefix(size);
  }
  return words;
}

// Copies the word because the number parsers take a terminated string, which a view into the line
// is not. A missing word becomes an empty string.
std::string text_of(const std::vector<std::string_view>& words, std::size_t place) {
  return std::string(base::at_or(words, place, {}));
}

// True when one of the names is "any" or the keyword of the current difficulty. A plan line
// without names therefore applies to nobody.
bool plan_applies(const ComputerPlayers& players, const ComputerHost& host, std::span<const std::string_view> names) {
  constexpr std::string_view keywords[] = {"easy", "medium", "hard"};
  // The cast turns a negative difficulty into a huge index, so it gets the fallback level 3 like
  // other values out of range. That level has no keyword, and then only "any" matches.
  const u8 level =
      base::at_or(players.rules->ai_difficulty_names.names, static_cast<u32>(host.difficulty), std::size(keywords));
  const std::string_view current = base::at_or(keywords, level, "");
  for (const std::string_view name : names) {
    if (same_letters(name, "any") || (!current.empty() && same_letters(name, current))) return true;
  }
  return false;
}

// --- Patterns ---

// Names one type, a category of types, or all of them.
class Pattern {
 public:
  // names() reads text_ while exact_ is being initialised, so text_ must stay declared before
  // exact_.
  Pattern(const ComputerPlayers& players, std::string_view text)
      : text_(text),
        exact_(std::ranges::any_of(players.types, [&](const ComputerType& type) { return names(type); })) {}
  bool exact() const { return exact_; }
  bool matches(const ComputerType& type) const {
    // A type name wins over the other meanings: if some type is called like a category, the
    // pattern matches that type alone and not the category.
    if (exact_) return names(type);
    if (same_letters(text_, "all")) return true;
    for (std::string_view rest = type.categories; !rest.empty();) {
      const std::string_view category = rest.substr(0, rest.find(' '));
      if (same_letters(category, text_)) return true;
      // The last category has no space behind it, so the step is capped. With "A B" the first step
      // removes 2 characters and the second min(2, 1) = 1.
      rest.remove_prefix(std::min(category.size() + 1, rest.size()));
    }
    return false;
  }

 private:
  bool names(const ComputerType& type) const { return same_letters(type.unit_name, text_); }

  // Not owned: the pattern must not outlive the text it was made from.
  std::string_view text_;
  bool exact_;
};

// Drops the fraction and keeps the weight within 0 to 100. 75 by 0.5 gives 37, and by 2 again 74,
// not 75; 80 by 2 stops at 100.
u8 weighted(u8 weight, f32 factor) {
  return static_cast<u8>(std::clamp(trunc_i32(weight * static_cast<f64>(factor), 0), 0, 100));
}

// --- Scripts ---

void apply_script(ComputerPlayers& players, const ComputerHost& host, std::string_view text, bool plan) {
  constexpr std::string_view byte_order_mark = "\xEF\xBB\xBF";  // of some editors
  if (text.starts_with(byte_order_mark)) text.remove_prefix(byte_order_mark.size());
  while (!text.empty()) {
    const std::string_view line = text.substr(0, text.find('\n'));
    // Steps over the line and its newline; the cap covers a last line that has no newline.
    text.remove_prefix(std::min(line.size() + 1, text.size()));
    const std::vector<std::string_view> words = words_of(line);
    if (words.empty()) continue;
    if (same_letters(words[0], "plan")) {
      // Holds for the weight and limit lines below it until the next plan line decides anew.
      plan = plan_applies(players, host, std::span(words).subspan(1));
    } else if (plan && same_letters(words[0], "weight")) {
      const f32 factor = static_cast<f32>(formats::tdf::parse_double(text_of(words, 2).c_str()));
      for (ComputerPlayer& player : players.players) {
        if (player.active) computer_apply_weight(players, player, text_of(words, 1), factor);
      }
    } else if (plan && same_letters(words[0], "limit")) {
      const i32 limit = formats::tdf::parse_int(text_of(words, 2).c_str());
      for (ComputerPlayer& player : players.players) {
        const Player& seat = host.world->players[player.player];
        // Limits ask more than weights do: the seat in the world must also be active and played by
        // the computer.
        if (player.active && seat.active != 0 && seat.controller == controller::computer) {
          computer_apply_limit(players, player, text_of(words, 1), limit);
        }
      }
    }
  }
  // Kept because apply_profile starts the profile from players.plan, which matters for lines that
  // stand before the first plan line.
  players.plan = plan;
}

}  // namespace

void computer_apply_weight(ComputerPlayers& players, ComputerPlayer& player, std::string_view pattern, f32 factor) {
  const Pattern wanted(players, pattern);
  ComputerKnowledge& known = player.knowledge;
  for (std::size_t type = 1; type < players.types.size(); ++type) {
    // A type once set by its own name is closed to later lines, exact or broad. From weight 50,
    // "all" by 0.5 gives 25, the type's name by 2 gives 50 and closes it, and a later category
    // line passes it by.
    if (known.weight_set[type] != 0 || !wanted.matches(players.types[type])) continue;
    known.build_weight[type] = weighted(known.build_weight[type], factor);
    if (wanted.exact()) known.weight_set[type] = 1;
  }
}

void computer_apply_limit(ComputerPlayers& players, ComputerPlayer& player, std::string_view pattern, i32 limit) {
  const Pattern wanted(players, pattern);
  ComputerKnowledge& known = player.knowledge;
  for (std::size_t type = 1; type < players.types.size(); ++type) {
    if (known.limit_set[type] != 0 || !wanted.matches(players.types[type])) continue;
    // A limit replaces the previous one where a weight is multiplied, so among broad patterns the
    // last line wins.
    known.limit[type] = limit;
    if (wanted.exact()) known.limit_set[type] = 1;
  }
}

// Not called by the engine.
void computer_profile_apply(ComputerPlayers& players, const ComputerHost& host, std::string_view text) {
  // Starts with the plan off, so weight and limit lines count only after a plan line that applies.
  apply_script(players, host, text, false);
}

void apply_profile(ComputerPlayers& players, const ComputerHost& host) {
  // Must run before the types' own lines, as it sets the marks that apply_own looks at.
  apply_script(players, host, players.profile, players.plan);
  // Types that came later bring lines of their own, which count unless the profile named the type.
  for (ComputerPlayer& player : players.players) {
    if (!player.active) continue;
    // The set is taken by reference, so marks made by one type's text are seen when the loop
    // reaches the next type. The second argument is a pointer to member, which lets one lambda
    // serve both texts.
    const auto apply_own = [&](const std::vector<i32>& set, auto text) {
      for (std::size_t type = 1; type < players.types.size(); ++type) {
        const ComputerType& own = players.types[type];
        if (!(own.unit_flags & unit_flag_downloadable) || set[type] == 1 || (own.*text)[0] == 0) continue;
        // Runs with the plan on, so these texts need no plan line of their own.
        apply_script(players, host, own.*text, true);
      }
    };
    apply_own(player.knowledge.weight_set, &ComputerType::weight_text);
    apply_own(player.knowledge.limit_set, &ComputerType::limit_text);
  }
}

}  // namespace zq::sim::ai
