/*
 * Builds the texts that let a freedesktop system open mod packages with this program: a desktop
 * entry and a MIME package. Both name the same MIME type, which ties the file pattern to the
 * program. `desktop_entry` gets its command from `desktop_exec_argument` and passes on the empty
 * text that means the path cannot be quoted.
 */
#include "platform/storage/file-types.h"

#include "base/text-paths.h"
#include "base/utf8.h"
#include "platform/processes/process.h"
#include "platform/storage/application-folders.h"

namespace zq::platform::file_types {
namespace {

std::string doubled(std::string_view text, char wanted) {
  std::string result;
  for (const char c : text) result.append(c == wanted ? 2 : 1, c);
  return result;
}

}  // namespace

std::optional<std::filesystem::path> running_executable() { return program_file(); }

std::string desktop_exec_argument(std::string_view text) {
  if (!base::well_formed_utf8(text)) return {};
  std::string quoted = "\"";
  for (const char c : text) {
    // Without the cast, bytes above 127 would be negative where char is signed, and be refused as
    // control characters.
    if (static_cast<u8>(c) < 32 || c == 127) return {};
    if (c == '"' || c == '$' || c == '\\' || c == '`') quoted += '\\';
    quoted += c;
  }
  // Backslashes are doubled last, so that those added by the quoting are doubled too: `$` becomes
  // `\$` and then `\\$`. A single `%` would start a field code.
  return doubled(doubled(quoted + '"', '%'), '\\');
}

std::string desktop_entry(const std::filesystem::path& program) {
  const std::string path = base::path_to_utf8(program);
  const std::string argument = desktop_exec_argument(path);
  if (argument.empty()) return {};
  std::string text =
      "[Desktop Entry]\n"
      "Type=Application\n"
      "Name=Zaqmire\n"
      "Comment=Plays Brunmark from your own game files\n";
  text += "Exec=" + argument + " %f\n";
  // TryExec is a plain path and no command line, so it needs only the doubled backslashes.
  text += "TryExec=" + doubled(path, '\\') + "\n";
  text += "Icon=" + std::string(preferences::application_identifier) + "\n";
  text += "Terminal=false\nCategories=Game;StrategyGame;\n";
  text += "MimeType=" + std::string(mod_mime_type) + ";\n";
  return text + "NoDisplay=true\n";
}

std::string mime_package() {
  std::string text =
      "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n"
      "<mime-info xmlns=\"http://www.freedesktop.org/standards/shared-mime-info\">\n";
  text.append("  <mime-type type=\"").append(mod_mime_type).append("\">\n");
  text.append("    <comment>").append(mod_type_name).append("</comment>\n");
  text += "    <sub-class-of type=\"application/zip\"/>\n";
  text.append("    <glob pattern=\"*.").append(mod_extension).append("\"/>\n");
  return text + "  </mime-type>\n</mime-info>\n";
}

}  // namespace zq::platform::file_types
