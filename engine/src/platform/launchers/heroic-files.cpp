// The Heroic launcher's list of installed games: JSON, read no further than needed.
#include "base/utf8.h"
#include "platform/launchers/launcher-files.h"

namespace zq::platform::game_installs {
namespace {

// Values nest by recursion from read_value into read_array or read_object_members and back, so
// this bound keeps deeply nested text from exhausting the stack. The outermost object counts as
// depth 1, and a container inside one at depth 64 ends the reading.
constexpr int deepest_value = 64;
constexpr std::size_t most_paths = 256;

// Every reading function answers false at the first thing that is no JSON; what was gathered stays.
class InstalledListReader {
 public:
  // The reader keeps a view and no copy: the text must outlive it.
  explicit InstalledListReader(std::string_view text) : text_(text) {}

  // Whether the object was read to its end is ignored on purpose: paths found before a break in
  // the text are still handed over. The paths are moved out, so a reader serves for one call.
  std::vector<std::filesystem::path> read() {
    if (skip_to('{')) read_object_members(Place::top_level, 1);
    return std::move(paths_);
  }

 private:
  // What a value is to us.
  enum class Place : u8 { ignored, top_level, installed_list, installed_entry };

  // find_first_not_of gives npos when nothing but blanks is left. The minimum turns that into the
  // whole length, since remove_prefix must not go past the end.
  void skip_blanks() { text_.remove_prefix(std::min(text_.find_first_not_of(" \t\n\r"), text_.size())); }
  bool skip_to(char wanted) {
    skip_blanks();
    if (!text_.starts_with(wanted)) return false;
    text_.remove_prefix(1);
    return true;
  }

  bool read_object_members(Place place, int depth);
  bool read_array(Place place, int depth);
  bool read_value(Place place, int depth, std::string* captured = nullptr);
  bool read_string(std::string& value);
  bool read_escape(std::string& value);
  bool hex4(u32& value);

  std::string_view text_;
  std::vector<std::filesystem::path> paths_;
};

// Expects the opening brace to be consumed already. The place decides which names matter:
// "installed" counts in the outermost object, "install_path" in an object directly inside that
// list. Everything else is read just to get past it. In {"installed": [{"install_path": "/g/a"}]}
// the places go top_level, installed_list, installed_entry, and "/g/a" is kept.
bool InstalledListReader::read_object_members(Place place, int depth) {
  if (skip_to('}')) return true;
  do {
    std::string name, path;
    skip_blanks();
    if (!read_string(name) || !skip_to(':')) return false;
    const bool list = place == Place::top_level && name == "installed";
    const bool wanted = place == Place::installed_entry && name == "install_path";
    if (!read_value(list ? Place::installed_list : Place::ignored, depth, wanted ? &path : nullptr)) return false;
    // The path is still empty if the value was no string, such as null, or was an empty one. Once
    // 256 paths are held, further ones are dropped while the reading goes on.
    if (!path.empty() && paths_.size() < most_paths) paths_.emplace_back(path);
  } while (skip_to(','));
  return skip_to('}');
}

bool InstalledListReader::read_array(Place place, int depth) {
  if (skip_to(']')) return true;
  do {
    // An array inside the list gets the place installed_entry itself, so its elements come out as
    // ignored and count as no entries.
    if (!read_value(place == Place::installed_list ? Place::installed_entry : Place::ignored, depth)) return false;
  } while (skip_to(','));
  return skip_to(']');
}

// Consumes one value of whatever kind. The captured text is written for strings alone and stays
// untouched for numbers, words, arrays and objects.
bool InstalledListReader::read_value(Place place, int depth, std::string* captured) {
  skip_blanks();
  if (text_.starts_with('"')) {
    std::string value;
    if (!read_string(value)) return false;
    if (captured) *captured = std::move(value);
    return true;
  }
  if (skip_to('[')) return depth < deepest_value && read_array(place, depth + 1);
  if (skip_to('{')) {
    // An object in place of the list is no entry of it.
    return depth < deepest_value && read_object_members(place, depth + 1);
  }
  // Numbers and the words true, false and null are passed over as one run of characters without a
  // check of their spelling. A run of length 0 means that no value starts here, as after a
  // trailing comma or at the end of the text.
  const auto size = std::min(text_.find_first_not_of("0123456789abcdefghijklmnopqrstuvwxyz+-.E"), text_.size());
  text_.remove_prefix(size);
  return size > 0;
}

// Appends to the value and consumes both quotes. Text that ends before the closing quote is a
// failure.
bool InstalledListReader::read_string(std::string& value) {
  if (!text_.starts_with('"')) return false;
  text_.remove_prefix(1);
  while (!text_.empty()) {
    const char c = text_[0];
    text_.remove_prefix(1);
    if (c == '"') return true;
    // Raw control characters are not allowed in JSON strings. Without the cast, bytes of UTF-8
    // from 128 up would be negative where char is signed, and would be refused too.
    if (static_cast<u8>(c) < 32) return false;
    if (c != '\\') {
      value += c;
    } else if (!read_escape(value)) {
      return false;
    }
  }
  return false;
}

// Called with the backslash already consumed. The simple escapes return from the switch; "u" alone
// leaves it, to be read as hexadecimal below.
bool InstalledListReader::read_escape(std::string& value) {
  if (text_.empty()) return false;
  const char c = text_[0];
  text_.remove_prefix(1);
  switch (c) {
    case '"':
    case '/':
    case '\\':
      value += c;
      return true;
    case 'b':
      value += '\b';
      return true;
    case 'f':
      value += '\f';
      return true;
    case 'n':
      value += '\n';
      return true;
    case 'r':
      value += '\r';
      return true;
    case 't':
      value += '\t';
      return true;
    case 'u':
      break;
    default:
      return false;
  }
  u32 code_point = 0;
  if (!hex4(code_point)) return false;
  // The second half of a surrogate pair cannot come first.
  if (code_point >= 0xdc00 && code_point <= 0xdfff) return false;
  if (code_point >= 0xd800 && code_point <= 0xdbff) {
    u32 second = 0;
    if (!text_.starts_with("\\u")) return false;
    text_.remove_prefix(2);
    if (!hex4(second) || second < 0xdc00 || second > 0xdfff) return false;
    code_point = 0x10000 + ((code_point - 0xd800) << 10) + (second - 0xdc00);
  }
  base::append_utf8(value, code_point);
  return true;
}

// Shifts four digits into the value, which the caller must have set to 0: "00e9" gives 233. The
// digits are consumed only if all four are valid.
bool InstalledListReader::hex4(u32& value) {
  if (text_.size() < 4) return false;
  for (const char c : text_.substr(0, 4)) {
    // Capitals become small letters first, so that the position in the string is the digit's
    // worth: 'C' is found as 'c' at 12.
    const auto digit = std::string_view{"0123456789abcdef"}.find(c >= 'A' && c <= 'F' ? c + ('a' - 'A') : c);
    if (digit == std::string_view::npos) return false;
    value = value << 4 | static_cast<u32>(digit);
  }
  text_.remove_prefix(4);
  return true;
}

}  // namespace

std::vector<std::filesystem::path> heroic_install_paths(std::string_view text) {
  return InstalledListReader{text}.read();
}

}  // namespace zq::platform::game_installs
