/*
 * Makes the wording of the screen from a model, sizes, times and the parts present. `tr` looks a
 * text up in the interface's language, and `fill` translates a whole pattern before it puts values
 * in, so a translation may move the places around. Values go in untranslated, which is why callers
 * pass words through `tr` first. Lists, sizes and summaries are all built on these two.
 */
#include "ui/game-files/texts.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "base/enum-rows.h"
#include "data/languages.h"

namespace zq::ui::game_files {
namespace {

// Builds the list from its end: of a, b and c it first joins the last two with `last_two`, then
// puts "a, " in front. A single entry comes back as it is.
std::string join_with(const std::vector<std::string>& list, std::string_view last_two) {
  if (list.empty()) return {};
  std::string joined = list.back();
  for (std::size_t i = list.size() - 1; i-- > 0;) {
    joined = fill(i + 2 == list.size() ? last_two : "{a}, {b}", {{"a", list[i]}, {"b", joined}});
  }
  return joined;
}

struct Unit {
  const char* text;
  f64 bytes;
};
constexpr Unit units[] = {{"{n} KB", 1e3}, {"{n} MB", 1e6}, {"{n} GB", 1e9}, {"{n} TB", 1e12}};

// Two digits that count, or three.
int decimals_of(f64 value, bool precise) {
  // Values below 1 count as having one whole digit. So 1.26 gets one decimal and 12.6 none, or two
  // and one if precise; from 100 on there are none, and the lower limit of 0 keeps 2 - 3 from
  // going negative.
  const int whole_digits = value >= 100 ? 3 : value >= 10 ? 2 : 1;
  return std::max((precise ? 3 : 2) - whole_digits, 0);
}

f64 rounded(f64 value, bool precise) {
  const f64 factor = std::pow(10.0, decimals_of(value, precise));
  return std::round(value * factor) / factor;
}

std::string number_text(f64 value, bool precise) {
  char text[48];
  std::snprintf(text, sizeof text, "%.*f", decimals_of(value, precise), value);
  std::string number = text;
  // Only zeros behind a point may go: "2.0" becomes "2" and "1.50" becomes "1.5", but "20" must
  // stay.
  if (number.find('.') == number.npos) return number;
  number.erase(number.find_last_not_of('0') + 1);
  if (number.ends_with('.')) number.pop_back();
  return number;
}

}  // namespace

std::string tr(std::string_view text) {
  std::string shown{data::languages::interface_text(text)};
  if (text.ends_with(' ') && !shown.ends_with(' ')) shown += ' ';  // catalogues don't keep it
  return shown;
}

// Goes through the translated text once and never looks into values it has put in, so braces in a
// file's name do no harm. A place without a value stays as it stands, braces included.
std::string fill(std::string_view sentence, Values values) {
  const std::string text = tr(sentence);
  std::string filled;
  for (std::string_view rest = text; !rest.empty();) {
    const auto open = rest.find('{'), close = open == rest.npos ? open : rest.find('}', open);
    // Without a complete pair of braces ahead, the rest is plain text.
    if (close == rest.npos) return filled += rest;
    filled += rest.substr(0, open);
    const std::string_view key = rest.substr(open + 1, close - open - 1);
    const auto value = std::find_if(values.begin(), values.end(), [key](const auto& one) { return one.first == key; });
    filled += value == values.end() ? rest.substr(open, close + 1 - open) : std::string_view{value->second};
    rest.remove_prefix(close + 1);
  }
  return filled;
}

std::string join_and(const std::vector<std::string>& list) { return join_with(list, "{a} and {b}"); }
std::string join_or(const std::vector<std::string>& list) { return join_with(list, "{a} or {b}"); }

std::string size_text(u64 bytes, bool precise) {
  if (bytes < 1000) return fill(bytes == 1 ? "{n} byte" : "{n} bytes", {{"n", std::to_string(bytes)}});
  const f64 exact = static_cast<f64>(bytes);
  // 999,600 bytes would round to 1000 KB, so the loop goes on to MB and the text is "1 MB". The
  // last unit has no next one and takes values of any size.
  const Unit* unit = units;
  // A value that is rounded up to a thousand is one of the next unit.
  while (unit + 1 != std::end(units) && rounded(exact / unit->bytes, precise) >= 1000) ++unit;
  // The decimals are chosen again for the rounded value: 9.96 becomes 10, which is shown without
  // any.
  return fill(unit->text, {{"n", number_text(rounded(exact / unit->bytes, precise), precise)}});
}

std::string time_left_text(std::optional<u32> seconds) {
  if (!seconds) return tr("working out the time left");
  if (*seconds < 45) return tr("a few seconds left");
  if (*seconds < 90) return tr("about a minute left");
  // Rounds to the nearest minute. The limits keep the number between 2 (from 90 seconds) and 59
  // (up to 3569), so the plural fits and "60 minutes" can't appear.
  if (*seconds < 3570) return fill("about {n} minutes left", {{"n", std::to_string((*seconds + 30) / 60)}});
  if (*seconds < 5400) return tr("about an hour left");
  // Starts at 2 hours, for 5400 seconds. The sum is made in 64 bits because adding 1800 could
  // overflow 32.
  return fill("about {n} hours left", {{"n", std::to_string((u64{*seconds} + 1800) / 3600)}});
}

std::string platform_word(const Model& model, PlatformWord word) {
  static constexpr base::EnumRow<PlatformWord, const char*> usual[] = {
      {PlatformWord::device, "device"},
      {PlatformWord::copy_steps, "Copy your Brunmark folder into Zaqmire's own folder with your file manager."},
      {PlatformWord::copy_into, "Into Zaqmire's own folder"},
      {PlatformWord::picker_reach, "on this device or anywhere the system's file picker reaches"},
      {PlatformWord::picker_reach_short, "anywhere the file picker reaches"},
      {PlatformWord::free_space_hint, "Free up space on this device"},
      {PlatformWord::files_location, "In your file manager: Zaqmire's own folder › Brunmark"},
      {PlatformWord::cloud, "the cloud"}};
  static_assert(base::rows_in_order(usual));
  // Words that the model brings along win and are shown as they are; only the usual ones are
  // translated. `word` is the index here, so `platform_words` must keep the order of the enum.
  const std::string& own = model.platform_words[static_cast<std::size_t>(word)];
  return own.empty() ? tr(base::said_of(usual, word)) : own;
}

std::string demo_size() { return size_text(20'000'000); }

std::string space_warning(const Model& model) {
  return fill(
      "These files need {need} and this {device} has {free} free. {advice}, or turn off a part above, then tap Check "
      "again.",
      {{"need", size_text(model.need_bytes)},
       {"device", platform_word(model, PlatformWord::device)},
       {"free", size_text(model.free_bytes.value_or(0))},
       {"advice", platform_word(model, PlatformWord::free_space_hint)}});
}

std::string nested_name(std::string_view folder) {
  std::string name;
  while (!folder.empty()) {
    const std::string_view part = folder.substr(0, folder.find('/'));
    // Empty parts add neither a name nor a separator: "a//b/" gives "a › b".
    if (!part.empty() && !name.empty()) name += " › ";
    name += part;
    folder.remove_prefix(std::min(part.size() + 1, folder.size()));
  }
  return name;
}

std::string ready_text(const PartsPresent& present, bool demo) {
  const auto has = [&present](PartKind part) { return present[static_cast<std::size_t>(part)]; };
  // An installer of the demo counts as the demo only while there are no game archives.
  if (demo || (has(PartKind::demo_installer) && !has(PartKind::game_archives))) return tr("The Brunmark demo (1997).");
  // Names the parts that are present, in the order given here; empty if there are none.
  const auto names = [&has](std::initializer_list<std::pair<PartKind, const char*>> parts) {
    std::vector<std::string> list;
    for (const auto& [part, name] : parts) {
      if (has(part)) list.push_back(tr(name));
    }
    return join_and(list);
  };
  const std::string game = tr(has(PartKind::update) ? "Brunmark 3.1c" : "Brunmark");
  const std::string expansions = names({{PartKind::velmoran, "Velmoran"}, {PartKind::sordane, "Sordane"}});
  const std::string others = names({{PartKind::extra, "extra units and maps"},
                                    {PartKind::music, "music"},
                                    {PartKind::movies, "movies"},
                                    {PartKind::mod, "mods"}});
  if (expansions.empty() && others.empty()) return fill("{game}.", {{"game", game}});
  if (expansions.empty() || others.empty()) {
    // One of the two is empty here, so joining them gives the other.
    return fill("{game} with {list}.", {{"game", game}, {"list", expansions + others}});
  }
  return fill("{game} with {expansions}, {others}.", {{"game", game}, {"expansions", expansions}, {"others", others}});
}

std::string summary_text(const PartsPresent& present, u32 mods, bool demo) {
  const auto has = [&present](PartKind part) { return present[static_cast<std::size_t>(part)]; };
  std::string line;
  const auto add = [&line](const std::string& item) {
    // The line so far becomes the first value of the next pattern, so items appear in the order
    // they are added.
    line = line.empty() ? item : fill("{a} · {b}", {{"a", line}, {"b", item}});
  };
  if (demo || (has(PartKind::demo_installer) && !has(PartKind::game_archives))) {
    add(tr("The Brunmark demo (1997)"));
  } else if (has(PartKind::update) || has(PartKind::game_archives)) {
    // With the update present, its version stands for the game as well.
    add(tr(has(PartKind::update) ? "3.1c" : "Brunmark"));
  }
  for (const auto& [part, name] : {std::pair{PartKind::velmoran, "Velmoran"},
                                   {PartKind::sordane, "Sordane"},
                                   {PartKind::extra, "extra units and maps"},
                                   {PartKind::music, "music"},
                                   {PartKind::movies, "movies"}}) {
    if (has(part)) add(tr(name));
  }
  // The number comes from `mods`, not from the mod part in `present`. The singular has no place
  // for it, and `fill` ignores the value.
  if (mods) add(fill(mods == 1 ? "1 mod" : "{n} mods", {{"n", std::to_string(mods)}}));
  return line.empty() ? tr("No game files") : line;
}

}  // namespace zq::ui::game_files
