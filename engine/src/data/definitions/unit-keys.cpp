// The keys that mods add to a unit's definition.
#include <algorithm>

#include "data/definitions/files.h"
#include "data/definitions/units.h"
#include "data/text-keys.h"

namespace zq::data::defs {
namespace {

namespace tdf = formats::tdf;

constexpr std::size_t longest_preview = 255;
// A letter's place here is its bit in build_facings and its index in pieces_by_facing: S is 0, E
// 1, N 2 and W 3. Reordering the letters changes both.
constexpr char facing_letters[] = {'S', 'E', 'N', 'W'};

bool is_separator(char c) { return c == ' ' || c == ',' || (c >= '\t' && c <= '\r'); }

// One number of up to 16 bits at the start of `text`, which then begins after it.
RuleKeyProblem take_number(std::string_view& text, u16& number) {
  u32 value = 0;
  std::size_t digits = 0;
  while (digits < text.size() && text[digits] >= '0' && text[digits] <= '9') {
    // The cap keeps long runs of digits from wrapping round: from 65536 the next step gives at
    // most 655369, which is cut back to 65536 and refused below as out of range.
    value = std::min(value * 10 + static_cast<u32>(text[digits++] - '0'), 0x10000u);
  }
  // A number must end at a separator or at the end of the text, so "12a" and "-5" are refused. On
  // either failure here `text` and `number` stay as they were.
  if (!digits || (digits < text.size() && !is_separator(text[digits]))) return RuleKeyProblem::not_a_number;
  if (value > 0xFFFF) return RuleKeyProblem::out_of_range;
  number = static_cast<u16>(value);
  text.remove_prefix(digits);
  while (!text.empty() && is_separator(text.front())) text.remove_prefix(1);
  return RuleKeyProblem::none;
}

// Reads into a copy, so a list that fails halfway leaves `rules` as it was. "5, 10 20" gives three
// thresholds; "5, 5" is not ascending.
RuleKeyProblem read_thresholds(std::string_view text, match_rules::UnitTypeRules& rules) {
  match_rules::UnitTypeRules read = rules;
  read.veterancy_threshold_count = 0;
  while (!text.empty()) {
    u16 kills = 0;
    if (const auto problem = take_number(text, kills); problem != RuleKeyProblem::none) return problem;
    if (read.veterancy_threshold_count == match_rules::veterancy_threshold_limit) return RuleKeyProblem::out_of_range;
    const u8 count = read.veterancy_threshold_count++;
    if (count && kills <= read.veterancy_thresholds[count - 1]) return RuleKeyProblem::not_ascending;
    read.veterancy_thresholds[count] = kills;
  }
  rules = read;
  rules.has_veterancy_thresholds = true;
  return RuleKeyProblem::none;
}

RuleKeyProblem read_accuracy(std::string_view text, match_rules::UnitTypeRules& rules) {
  u16 rate = 0;
  if (const auto problem = take_number(text, rate); problem != RuleKeyProblem::none) return problem;
  // take_number has already skipped the separators, so what is left is a second value: "50 "
  // passes and "50 60" doesn't.
  if (!text.empty()) return RuleKeyProblem::not_a_number;
  rules.veterancy_accuracy_rate = rate;
  rules.has_veterancy_accuracy_rate = true;
  return RuleKeyProblem::none;
}

RuleKeyProblem read_facings(std::string_view text, match_rules::UnitTypeRules& rules) {
  u8 facings = 0;
  for (const char c : text) {
    if (is_separator(c)) continue;
    // Clearing bit 0x20 turns a lower-case ASCII letter into its capital. Letters need no
    // separator between them: "Nw" gives 1 << 2 | 1 << 3, which is 12, and a repeated letter
    // changes nothing.
    const char* letter = std::find(std::begin(facing_letters), std::end(facing_letters), c & ~0x20);
    if (letter == std::end(facing_letters)) return RuleKeyProblem::unknown_facing;
    facings |= static_cast<u8>(1 << (letter - facing_letters));
  }
  rules.build_facings = facings;
  return RuleKeyProblem::none;
}

UnitPreviewKeys read_previews(const TextKeys& keys, const UnitPreviewDataKeys& bound) {
  const auto text = [&](const std::string& key) {
    return key.empty() ? std::string() : keys.text(key.c_str(), longest_preview);
  };
  UnitPreviewKeys previews;
  previews.pieces = text(bound.pieces);
  // The bound name is a stem: with "pieces" bound, south is read from "piecesS" and west from
  // "piecesW".
  for (std::size_t facing = 0; facing < 4 && !bound.pieces_by_facing.empty(); ++facing) {
    previews.pieces_by_facing[facing] = text(bound.pieces_by_facing + facing_letters[facing]);
  }
  previews.object = text(bound.object);
  previews.face_opponent = !bound.face_opponent.empty() && keys.flag(bound.face_opponent.c_str());
  return previews;
}

}  // namespace

bool UnitDataKeys::any() const {
  return !(veterancy_thresholds.empty() && veterancy_accuracy_rate.empty() && build_facings.empty());
}

bool UnitPreviewDataKeys::any() const {
  return !(pieces.empty() && pieces_by_facing.empty() && object.empty() && face_opponent.empty());
}

std::string_view rule_key_problem_text(RuleKeyProblem problem) {
  switch (problem) {
    case RuleKeyProblem::none:
      return "no problem";
    case RuleKeyProblem::missing:
      return "the key is missing";
    case RuleKeyProblem::not_a_number:
      return "the value is not a whole number";
    case RuleKeyProblem::out_of_range:
      return "a number is too large, or there are too many";
    case RuleKeyProblem::not_ascending:
      return "each number must be larger than the one before";
    case RuleKeyProblem::unknown_facing:
      return "only the letters S, E, N and W name facings";
  }
  return "unknown problem";
}

// True says that the UNITINFO section was found; bad values are told in `issues` alone. The
// results are cleared first, so a file that can't be read leaves defaults and nothing of an
// earlier unit.
bool load_unit_rule_keys(const Files& files, const char* path, const UnitDataKeys& keys,
                         const UnitPreviewDataKeys& preview_keys, match_rules::UnitTypeRules& rules,
                         UnitPreviewKeys& previews, RuleKeyIssues& issues) {
  rules = {};
  previews = {};
  issues = {};
  tdf::OwnedDocument document;
  if (!load_tdf_file(files, path, document)) return false;
  const TextKeys unit{tdf::find_child(&document.root, "UNITINFO")};
  if (!unit.block()) return false;

  using Reader = RuleKeyProblem (*)(std::string_view, match_rules::UnitTypeRules&);
  // The order sets the index in RuleKeyIssues::problems: thresholds 0, accuracy 1, facings 2.
  const struct {
    const std::string& key;
    Reader read;
  } rule_keys[] = {{keys.veterancy_thresholds, read_thresholds},
                   {keys.veterancy_accuracy_rate, read_accuracy},
                   {keys.build_facings, read_facings}};
  for (std::size_t i = 0; i < std::size(rule_keys); ++i) {
    if (rule_keys[i].key.empty()) continue;
    const std::string_view value = unit.text(rule_keys[i].key.c_str());
    // A bound key that is absent or empty counts as missing. The readers store just what passed,
    // so one bad key doesn't spoil the others.
    issues.problems[i] = value.empty() ? RuleKeyProblem::missing : rule_keys[i].read(value, rules);
  }
  previews = read_previews(unit, preview_keys);
  return true;
}

}  // namespace zq::data::defs
