// Which names of entries may become files.
#include <algorithm>

#include "assets/zip/zip.h"
#include "base/ascii.h"

namespace zq::formats::zip {
namespace {

std::string_view without_end(std::string_view text, std::string_view characters) {
  return text.substr(0, text.find_last_not_of(characters) + 1);
}

// Windows opens a device instead of a file by such a name, whatever ending it has.
bool is_device(std::string_view component) {
  std::string_view stem = without_end(component, ". ");
  stem = without_end(stem.substr(0, stem.find('.')), " ");
  for (const char* device : {"CON", "PRN", "AUX", "NUL"}) {
    if (base::same_letters(stem, device)) return true;
  }
  return stem.size() == 4 && stem[3] >= '1' && stem[3] <= '9' &&
         (base::same_letters(stem.substr(0, 3), "COM") || base::same_letters(stem.substr(0, 3), "LPT"));
}

}  // namespace

bool name_is_safe(std::string_view name) {
  if (name.empty() || name.find_first_of(std::string_view{"\\\0", 2}) != name.npos) return false;
  const char letter = base::lower(name[0]);
  if (name.size() > 1 && name[1] == ':' && letter >= 'a' && letter <= 'z') return false;

  if (name.ends_with('/')) name.remove_suffix(1);
  for (;;) {
    const auto slash = name.find('/');
    const std::string_view component = name.substr(0, slash);
    if (component.empty() || component == "." || component == "..") return false;
    if (slash == name.npos) return !is_device(component);
    name.remove_prefix(slash + 1);
  }
}

}  // namespace zq::formats::zip
