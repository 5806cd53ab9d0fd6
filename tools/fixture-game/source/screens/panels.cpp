/*
 * Turns the lines of panel files into .gui texts. A file's gadgets are gathered under the panel or
 * part opened last, and only when the whole file is read do parts replace the lines that include
 * them. After that panel_text settles the keys of a panel's gadgets together, since a key must be
 * unique among them, and writes one block for each gadget. The order of the list carries meaning
 * throughout: the first gadget is the panel itself, and its block receives the count of the
 * others.
 */
#include "screens/panels.h"

#include <map>
#include <stdexcept>

namespace fixture {
namespace {

struct Kind {
  int id;
  int attribs;  // as most of them need it
};
// Looks the kind up in a table that is built once and lives on, so the reference stays valid after
// the call. An unknown kind throws.
const Kind& kind_of(const std::string& name) {
  static const std::map<std::string, Kind> kinds = {{"gui", {0, 0}},     {"button", {1, 2}}, {"list", {2, 0x11}},
                                                    {"field", {3, 0}},   {"bar", {4, 0}},    {"label", {5, 0}},
                                                    {"surface", {6, 0}}, {"font", {7, 0}},   {"image", {12, 0}}};
  const auto found = kinds.find(name);
  if (found == kinds.end()) throw std::runtime_error("there is no gadget of kind " + name);
  return found->second;
}

// Letters that press a button stand in its caption, and no two buttons share one.
std::vector<std::string> quick_keys(const std::vector<Gadget>& gadgets) {
  // Works in two passes. Keys that gadgets ask for are collected first, wherever they stand in the
  // list, so that a button with a free choice can't take a letter that a later one demands.
  std::string taken;
  std::vector<std::string> out(gadgets.size());
  for (std::size_t i = 0; i < gadgets.size(); ++i) {
    out[i] = gadgets[i].get("key");
    // An explicit "0" means no key. It may occur many times, and as it isn't empty the second pass
    // leaves it alone.
    if (out[i].empty() || out[i] == "0") continue;
    if (taken.find(out[i]) != std::string::npos)
      throw std::runtime_error("panel " + gadgets[0].name + ": " + gadgets[i].name +
                               " has the key of another button, " + out[i]);
    taken += out[i];
  }
  for (std::size_t i = 0; i < gadgets.size(); ++i) {
    if (gadgets[i].kind != "button" || !out[i].empty()) continue;
    // Stays "0" if the caption has no free letter. Otherwise the first free one wins, in upper
    // case: after "Start" has taken S, "Stop" gets T. Characters outside A to Z are passed over.
    out[i] = "0";
    for (const char c : gadgets[i].text) {
      const char letter = c >= 'a' && c <= 'z' ? static_cast<char>(c - 32) : c;
      if (letter < 'A' || letter > 'Z' || taken.find(letter) != std::string::npos) continue;
      out[i] = letter, taken += letter;
      break;
    }
  }
  return out;
}

// Settings that all kinds share go into COMMON, those of one kind into the gadget's own block. The
// key is written for buttons only, and image gadgets add nothing beyond COMMON.
Block gadget_block(const Gadget& gadget, const std::string& key, std::size_t index) {
  const Kind& kind = kind_of(gadget.kind);
  Block out{"GADGET" + std::to_string(index), {}, {}};
  Block common{"COMMON", {}, {}};
  if (gadget.name.size() > 15) throw std::runtime_error("the name of the gadget " + gadget.name + " is too long");
  common.set("id", kind.id), common.set("assoc", gadget.get("group", "0")), common.set("name", gadget.name);
  common.set("xpos", gadget.x), common.set("ypos", gadget.y), common.set("width", gadget.width),
      common.set("height", gadget.height);
  // A bar wider than high gets attribs 1 instead of the 0 of its kind, so a bar of 100 by 12 is
  // level without saying so. An attribs option on the gadget overrides both.
  const bool level_bar = gadget.kind == "bar" && gadget.width > gadget.height;
  common.set("attribs", gadget.get("attribs", std::to_string(level_bar ? 1 : kind.attribs)));
  common.set("colorf", gadget.get("colour", "0")), common.set("colorb", 0), common.set("texturenumber", 0);
  common.set("fontnumber", gadget.get("font", "0")), common.set("active", gadget.get("hidden") == "1" ? 0 : 1);
  common.set("commonattribs", gadget.get("common", "0")), common.set("gaffile", gadget.get("gaffile", "0")),
      common.set("help", gadget.get("help"));
  if (gadget.kind == "gui") {
    out.set("panel", gadget.get("art")), out.set("crdefault", gadget.get("enter")),
        out.set("escdefault", gadget.get("escape"));
    out.set("defaultfocus", gadget.get("focus"));
    Block& version = out.add("VERSION");
    version.set("major", 1), version.set("minor", 0), version.set("revision", 0);
  } else if (gadget.kind == "button") {
    out.set("status", 0), out.set("text", gadget.text), out.set("quickkey", key);
    out.set("grayedout", gadget.get("off", "0")), out.set("stages", gadget.get("stages", "0"));
  } else if (gadget.kind == "list") {
    out.set("itemheight", gadget.get("row", "0"));
  } else if (gadget.kind == "field") {
    out.set("maxchars", gadget.get("max", "64")), out.set("text", gadget.text);
  } else if (gadget.kind == "bar") {
    out.set("range", 0), out.set("thick", 0), out.set("knobpos", 0), out.set("knobsize", 0), out.set("text", "");
  } else if (gadget.kind == "label") {
    out.set("text", gadget.text), out.set("link", gadget.get("link"));
  } else if (gadget.kind == "surface") {
    out.set("hotornot", gadget.get("hot", "0"));
  } else if (gadget.kind == "font") {
    out.set("filename", gadget.text);
  }
  // COMMON goes in front of blocks already added, so that it precedes the VERSION of a gui.
  out.blocks.insert(out.blocks.begin(), common);
  return out;
}

// Six words are fixed: kind, name, place and size. Of the rest, a word with '=' is an option,
// split at the first such sign, and one without is the text. A caption that itself holds '=' is
// thus read as an option.
Gadget read_gadget(const Line& line) {
  Gadget out = gadget(line.word(0), line.word(1), line.whole(2), line.whole(3), line.whole(4), line.whole(5));
  for (std::size_t i = 6; i < line.words.size(); ++i) {
    const std::string& word = line.words[i];
    const std::size_t sign = word.find('=');
    if (sign == std::string::npos || i == 6) {
      if (sign != std::string::npos) {
        out.with(word.substr(0, sign), word.substr(sign + 1));
      } else {
        out.text = word;
      }
    } else {
      out.with(word.substr(0, sign), word.substr(sign + 1));
    }
  }
  return out;
}

using Gadgets = std::vector<Gadget>;

// Puts the gadgets of parts in the place of the lines that include them.
Gadgets with_parts(const Gadgets& gadgets, const std::map<std::string, Gadgets>& parts, const std::string& file) {
  Gadgets out;
  for (const Gadget& one : gadgets) {
    if (one.kind != "include") {
      out.push_back(one);
      continue;
    }
    const auto part = parts.find(one.name);
    if (part == parts.end()) throw std::runtime_error(file + ": there is no part " + one.name);
    // Calls itself on the part's gadgets, so parts can include further parts, and the gadgets
    // arrive in the order in which the lines stand.
    for (Gadget& more : with_parts(part->second, parts, file)) out.push_back(std::move(more));
  }
  return out;
}

// Both maps belong to one file, so a part is known only to panels of the same file.
void read_panels(Game& game, const std::filesystem::path& path) {
  std::map<std::string, Gadgets> panels, parts;
  // Points into one of the maps. Entries of a std::map don't move when others are added, so it
  // holds until the next part or gui line replaces it. While it is null, a gadget line fails.
  Gadgets* open = nullptr;
  for (const Line& line : read_lines(path)) {
    const std::string& what = line.word(0);
    if (what == "part") {
      open = &parts[line.word(1)];
    } else if (what == "gui") {
      open = &panels[line.word(1)];
      open->push_back(read_gadget(line));
    } else if (!open) {
      line.fail("a gadget belongs to a panel");
    } else if (what == "include") {
      open->push_back(gadget("include", line.word(1), 0, 0, 0, 0));
    } else {
      open->push_back(read_gadget(line));
    }
  }
  // Expanding waits until here so that a panel can include a part that is defined further down in
  // the file.
  for (const auto& [name, gadgets] : panels)
    game.text("guis/" + name + ".gui", panel_text(with_parts(gadgets, parts, path.string())));
}

}  // namespace

// The first option of that name wins, and one that is set but empty is returned as empty; the
// fallback is only for options that are absent.
std::string Gadget::get(std::string_view key, std::string fallback) const {
  for (const auto& [name, value] : options)
    if (name == key) return value;
  return fallback;
}

// Appends without looking for an earlier option of the same name. Because get takes the first,
// adding a key again doesn't change what it returns.
Gadget& Gadget::with(std::string key, std::string value) {
  options.emplace_back(std::move(key), std::move(value));
  return *this;
}

Gadget gadget(std::string kind, std::string name, int x, int y, int width, int height, std::string text) {
  return {std::move(kind), std::move(name), x, y, width, height, std::move(text), {}};
}

// Needs at least one gadget, as the count is set on the first block. The count leaves out the
// panel itself: a panel with four gadgets on it comes as five and is written with 4.
std::string panel_text(std::vector<Gadget> gadgets) {
  const std::vector<std::string> keys = quick_keys(gadgets);
  std::vector<Block> out;
  for (std::size_t i = 0; i < gadgets.size(); ++i) out.push_back(gadget_block(gadgets[i], keys[i], i));
  out[0].set("totalgadgets", static_cast<int>(gadgets.size()) - 1);
  return text_of(out);
}

// Each entry of the folder is read as a panel file, in whatever order the file system lists them;
// nothing is carried from one to the next.
void add_panels(Game& game) {
  for (const auto& entry : std::filesystem::directory_iterator(game.sources / "panels"))
    read_panels(game, entry.path());
}

}  // namespace fixture
