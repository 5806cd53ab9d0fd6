// The page for modders lists the registry as it is.
#include <gtest/gtest.h>

#include <cstdlib>
#include <fstream>
#include <map>
#include <sstream>

#include "data/mods/idle-parameters.h"
#include "support/places.h"

namespace zq::data::mod_profile::registry {
namespace {

// Table cells end at a bare pipe, so each one is written with a backslash before it: a|b becomes
// a\|b. Line breaks pass unchanged, so the text must be a single line.
std::string cell(std::string_view text) {
  std::string out;
  for (const char letter : text) out += letter == '|' ? std::string{"\\|"} : std::string{letter};
  return out;
}

// Later steps replace or extend what earlier ones put in text, so their order matters. A range is
// given only when there are no listed words and both bounds are set. With bounds 0 and 5 and an
// item count of 2 to 4, the answer is "2 to 4 of: 0 to 5"; equal counts such as 3 and 3 shrink to
// "3 of: ".
std::string limits_of(const ValueSpec& spec) {
  std::string text;
  const auto words = enum_values_of(spec);
  for (const std::string_view word : words) text += (text.empty() ? "" : ", ") + std::string{word};
  if (spec.type == SpecType::boolean) text = "true, false";
  if (item_type(spec.type) == SpecType::string) text = "text";
  if (words.empty() && spec.minimum && spec.maximum) {
    text = canonical_text(make_number(*spec.minimum)) + " to " + canonical_text(make_number(*spec.maximum));
  }
  if (spec.type == SpecType::integer_or_none) text += ", none";
  if (!spec.items) return text;
  const auto [least, most] = *spec.items;
  const std::string count =
      least == most ? std::to_string(least) : std::to_string(least) + " to " + std::to_string(most);
  return count + " of: " + text;
}

// Marks a whole entry or a single parameter. The member entry.idle is the flag, while the bare
// name is this text.
constexpr const char* idle = " *(changes nothing here)*";

// All parameters share the last cell, parted by a br tag because a Markdown row cannot span lines.
// A parameter "gap" from 0 to 5 with baseline 1 and on value 3 reads: gap in bold, 0 to 5; 1 → 3.
void write_row(std::ostream& page, const Entry& entry) {
  page << "| `" << entry.name << "` | " << cell(entry.summary);
  if (!entry.implemented) page << " *(not in this engine yet)*";
  if (entry.idle) page << idle;
  page << " | ";
  for (std::size_t i = 0; i < parameters_of(entry).size(); ++i) {
    const Parameter& parameter = parameters_of(entry)[i];
    if (i != 0) page << "<br>";
    if (!parameter.name.empty()) page << "**" << parameter.name << "** ";
    page << cell(limits_of(parameter.spec));
    if (!parameter.unit.empty()) page << ' ' << parameter.unit;
    const std::string before = canonical_text(literal_value(parameter.baseline));
    page << "; `" << cell(before) << '`';
    if (is_idle(entry, parameter)) page << idle;
    // Canonical texts are compared, so the arrow appears only if switching on changes what the
    // reader would see.
    if (const std::string on = canonical_text(literal_value(parameter.on)); on != before) {
      page << " → `" << cell(on) << '`';
    }
  }
  page << " |\n";
}

std::string rules_page() {
  std::ostringstream page;
  page << "# What a mod can change\n\n"
          "[How mods work](mods.md) tells where these stand in a `zqmod.yaml`. This page is written by a test from the "
          "engine's own registry: `ZQ_WRITE_PAGES=1 ./test -R RulesPage`.\n\n"
          "After its limits each value has what holds without a mod, and behind an arrow what `true` makes of it. "
          "A profile may hold what changes nothing here, and loading it says so.\n";
  // The order here is the order on the page. Entries whose kind has no row here are left out
  // without any error.
  const struct {
    EntryKind kind;
    const char *title, *words;
  } sections[] = {
      {EntryKind::identity, "Identity", "Below `identity:`, as `display-version: v1.0`."},
      {EntryKind::layout, "Folders and files", "Below `layout:` and `media:`; each full stop is one level."},
      {EntryKind::limit, "Limits", "Below `limits:`, as `units-per-player: {max: 1000}`."},
      {EntryKind::data_key, "Keys of the mod's own", "Below `data-keys:`: names that definitions may then use."},
      {EntryKind::text, "Texts", "Below `strings:`."},
      {EntryKind::hack, "Rules", "Below `hacks:`, by their full names: `network.lag-guard: {gap-ms: 3000}`."},
  };
  for (const auto& section : sections) {
    page << "\n## " << section.title << "\n\n" << section.words << '\n';
    // Areas come out sorted by key, while entries within one keep the registry's order. Kinds
    // other than hack all fall under the empty key, which gives one table without a subheading.
    std::map<std::string_view, std::vector<const Entry*>> areas;
    for (const Entry& entry : table().entries) {
      if (entry.kind == section.kind) areas[section.kind == EntryKind::hack ? entry.area_key : ""].push_back(&entry);
    }
    for (const auto& [area, entries] : areas) {
      if (!area.empty()) page << "\n### " << area_title(area) << '\n';
      page << "\n| name | what it does | values |\n|---|---|---|\n";
      for (const Entry* entry : entries) write_row(page, *entry);
    }
  }
  return page.str();
}

}  // namespace

TEST(RulesPage, ListsTheRegistry) {
  const auto path = test::source_folder() / "docs/mod-rules.md";
  const std::string page = rules_page();
  // Any value of the variable, even 0, turns writing on. The temporary stream closes at the end of
  // this statement, so the read below finds the complete page. Binary mode on both sides keeps
  // line ends from differing between platforms.
  if (std::getenv("ZQ_WRITE_PAGES")) std::ofstream(path, std::ios::binary) << page;
  std::ostringstream there;
  there << std::ifstream(path, std::ios::binary).rdbuf();
  // A missing file reads as empty and fails too. Comparing inside EXPECT_TRUE keeps both full
  // pages out of the failure message.
  EXPECT_TRUE(there.str() == page)
      << "docs/mod-rules.md is out of date; ZQ_WRITE_PAGES=1 ./test -R RulesPage writes it";
}

}  // namespace zq::data::mod_profile::registry
