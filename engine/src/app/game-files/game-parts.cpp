#include "app/game-files/game-parts.h"

#include <algorithm>
#include <array>
#include <span>

#include "app/startup/text-paths.h"
#include "base/ascii.h"
#include "data/languages.h"

namespace zq::app::game_files {
namespace {

constexpr std::string_view base_archives[] = {"brunma1.hpi", "brunma2.hpi", "brunma3.hpi", "brunma4.hpi", "worlds.hpi"};
constexpr std::string_view velmoran_archives[] = {"vmdata.vmx", "vmmaps.vmx", "vmmiss.vmx"};
constexpr std::string_view sordane_archives[] = {"sodata.vmx", "somaps.vmx"};

bool one_of(std::string_view name, std::span<const std::string_view> names) {
  return std::ranges::find(names, name) != names.end();
}

bool numbered_sordane_archive(std::string_view name) {
  return name.size() == 12 && name.starts_with("sordane") && name[7] >= '1' && name[7] <= '8' && name.ends_with(".hpi");
}

std::string tr(std::string_view text) { return std::string{data::languages::interface_text(text)}; }

// Fills the places of a translated sentence.
std::string fill(std::string_view sentence, std::initializer_list<std::pair<std::string_view, std::string>> values) {
  std::string text = tr(sentence);
  for (const auto& [place, value] : values) {
    if (const auto at = text.find(place); at != text.npos) text.replace(at, place.size(), value);
  }
  return text;
}

}  // namespace

Part part_of_archive(std::string_view file_name) {
  const std::string name = base::lower(file_name);
  if (one_of(name, base_archives)) return Part::game_archives;
  if (name == "rev31.gp3") return Part::update;
  if (one_of(name, velmoran_archives)) return Part::velmoran;
  if (one_of(name, sordane_archives) || numbered_sordane_archive(name)) return Part::sordane;
  return Part::extra;
}

std::string ready_text(const std::vector<std::filesystem::path>& archives, bool demo) {
  if (demo) return tr("The Brunmark demo (1997).");
  std::array<bool, 5> present{};
  for (const auto& archive : archives) {
    present[static_cast<std::size_t>(part_of_archive(path_to_utf8(archive.filename())))] = true;
  }
  const auto has = [&present](Part part) { return present[static_cast<std::size_t>(part)]; };
  const std::string game = tr(has(Part::update) ? "Brunmark 3.1c" : "Brunmark");
  std::string expansions = has(Part::velmoran) ? tr("Velmoran") : "";
  if (has(Part::sordane)) {
    const std::string second = tr("Sordane");
    expansions = expansions.empty() ? second : fill("{a} and {b}", {{"{a}", expansions}, {"{b}", second}});
  }
  const std::string others = has(Part::extra) ? tr("extra units and maps") : "";
  if (expansions.empty() && others.empty()) return fill("{game}.", {{"{game}", game}});
  if (expansions.empty() || others.empty()) {
    return fill("{game} with {list}.", {{"{game}", game}, {"{list}", expansions + others}});
  }
  return fill("{game} with {expansions}, {others}.",
              {{"{game}", game}, {"{expansions}", expansions}, {"{others}", others}});
}

}  // namespace zq::app::game_files
