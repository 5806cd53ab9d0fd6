/*
 * Reads sectioned `key=value` text into an `IconConfig`, and answers two questions while icons are
 * drawn: which icon a unit gets, and what becomes of each pixel of it. Parsing starts from the
 * defaults of the struct and overwrites what the text names, line by line. The drawing helpers
 * keep no state and work from their arguments alone.
 */
#include "ui/battle-panels/icon-config.h"

#include <charconv>

#include "base/ascii.h"
#include "data/definitions/categories.h"

namespace zq::ui::hud {
namespace {

// Blanks alone give an empty view. Newline isn't among the blanks because the parser has already
// split there; `\r` is, so that lines ending in `\r\n` read the same.
std::string_view trimmed(std::string_view text) {
  constexpr std::string_view blanks = " \t\r\v\f";
  const std::size_t first = text.find_first_not_of(blanks);
  return first == text.npos ? std::string_view{} : text.substr(first, text.find_last_not_of(blanks) - first + 1);
}

// Only the leading number counts: `12abc` gives 12. Without a number, or with one outside 0 to 255
// such as 256, the colour keeps its value.
void read_colour(std::string_view value, u8& colour) {
  i32 number = -1;
  const auto [end, error] = std::from_chars(value.data(), value.data() + value.size(), number);
  if (error == std::errc{} && number >= 0 && number <= 255) colour = static_cast<u8>(number);
}

void read_option(IconConfig& config, std::string_view key, std::string_view value) {
  const bool on = base::same_letters(value, "true") || value == "1";
  if (key == "fillcolor") read_colour(value, config.fill);
  if (key == "transparentcolor") read_colour(value, config.transparent);
  if (key == "selectedcolor") read_colour(value, config.selected);
  if (key == "hovercolor") read_colour(value, config.hover);
  if (key == "usecirclehover") config.circle_hover = on;
  if (key == "usedefaulticon") config.default_icons = on;
}

// For the three special keys the last line wins. Other keys are kept in the order of the text,
// repeats included, until `most_lines` is reached; later ones are dropped.
void read_icon(IconConfig& config, std::string key, std::string_view value, std::size_t most_lines) {
  if (key == "unknow") {  // as the files spell it
    config.unknown = value;
  } else if (key == "nothing") {
    config.nothing = value;
  } else if (key == "nukeicon") {
    config.nuke = value;
  } else if (config.lines.size() < most_lines) {
    config.lines.push_back({std::move(key), std::string{value}});
  }
}

}  // namespace

IconConfig parse_icon_config(std::string_view text, std::size_t most_lines) {
  IconConfig config;
  std::string section;
  while (!text.empty()) {
    const std::size_t end = text.find('\n');
    const std::string_view line = trimmed(text.substr(0, end));
    text = end == text.npos ? std::string_view{} : text.substr(end + 1);
    if (line.empty() || line.front() == ';') continue;
    if (line.front() == '[') {
      // For `[Icon]` the bracket is found at 5, so 4 letters are taken. Without a closing bracket
      // the count is huge and `substr` takes the rest of the line.
      section = base::lower(std::string{line.substr(1, line.find(']') - 1)});
      continue;
    }
    const std::size_t equals = line.find('=');
    if (equals == line.npos) continue;
    std::string key = base::lower(std::string{trimmed(line.substr(0, equals))});
    // A semicolon ends the value, so `9 ; note` reads as `9`.
    const std::string_view rest = line.substr(equals + 1), value = trimmed(rest.substr(0, rest.find(';')));
    if (section == "option") read_option(config, key, value);
    if (section == "icon") read_icon(config, std::move(key), value, most_lines);
  }
  return config;
}

ChosenIcon choose_icon(bool visible, u16 type, std::span<const data::defs::CategoryMask* const> masks) {
  if (!visible) return {};
  for (std::size_t i = 0; i < masks.size(); ++i)
    if (masks[i] && data::defs::category_mask_contains(*masks[i], type)) return {IconChoice::listed, i};
  return {IconChoice::unknown, 0};
}

// The order of the tests matters when options share a number: transparent wins over fill, and fill
// over the edge. With the defaults, an edge pixel of 89 on an unselected unit becomes 84 under the
// pointer, and is left out otherwise or when a circle marks hovering.
std::optional<u8> icon_pixel(const IconOptions& options, u8 pixel, u8 player_colour, bool selected, bool hovered) {
  if (pixel == options.transparent) return {};
  if (pixel == options.fill) return player_colour;
  if (pixel != options.selected || selected) return pixel;
  return hovered && !options.circle_hover ? std::optional{options.hover} : std::nullopt;
}

}  // namespace zq::ui::hud
