/*
 * Turns an ImportState into lines of the form key = value and back, and replaces the state file as
 * a whole. Writing builds the full text with text_of and add_line, puts it into a temporary file
 * and renames that over the old one. Reading feeds the lines to a StateReader, which starts from
 * the default state, so a key that is absent leaves its field at the default. The same name tables
 * serve both directions, which makes their texts part of the file format.
 */
#include "app/files/game-files/staging/import-state.h"

#include <cerrno>
#include <charconv>
#include <fstream>

#include "base/enum-rows.h"
#include "platform/storage/files.h"

namespace zq::app::game_files {
namespace {

namespace fs = std::filesystem;

// A state file may be read by a later start than the one that wrote it. A phase or mode text
// changed here makes such a file an error, a changed kind or part text is passed over without one.
constexpr base::EnumRow<ImportPhase, std::string_view> phase_names[] = {
    {ImportPhase::copying, "copying"}, {ImportPhase::checked, "checked"}, {ImportPhase::committing, "committing"}};
static_assert(base::rows_in_order(phase_names));
constexpr base::EnumRow<ImportMode, std::string_view> mode_names[] = {{ImportMode::replace, "replace"},
                                                                      {ImportMode::add, "add"},
                                                                      {ImportMode::mod, "mod"},
                                                                      {ImportMode::remove, "remove"}};
static_assert(base::rows_in_order(mode_names));
constexpr base::EnumRow<SourceKind, std::string_view> kind_names[] = {
    {SourceKind::game_folder, "game-folder"},
    {SourceKind::demo_installer, "demo-installer"},
    {SourceKind::additions_folder, "additions-folder"},
    {SourceKind::archives, "archives"}};
static_assert(base::rows_in_order(kind_names));
constexpr base::EnumRow<Part, std::string_view> part_names[] = {{Part::game_archives, "game-archives"},
                                                                {Part::update_31c, "update-31c"},
                                                                {Part::velmoran, "velmoran"},
                                                                {Part::sordane, "sordane"},
                                                                {Part::extra, "extra"},
                                                                {Part::music, "music"},
                                                                {Part::movies, "movies"},
                                                                {Part::mods, "mods"},
                                                                {Part::other, "other"},
                                                                {Part::demo, "demo"}};
// The size is compared too because text_of walks this table to write the parts: a part without a
// row would never reach the file.
static_assert(std::size(part_names) == part_count && base::rows_in_order(part_names));
constexpr std::string_view part_key = "part.";

// The whole text has to be a decimal number that fits 64 bits, otherwise the result is 0: "120"
// gives 120, while "12x", "-1" and an empty text give 0. A damaged count is not an error of the
// state.
u64 number_of(std::string_view text) {
  u64 number = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  return error == std::errc{} && end == text.data() + text.size() ? number : 0;
}

std::string unescaped(std::string_view text) {
  std::string value;
  for (std::size_t i = 0; i < text.size(); ++i) {
    // A backslash at the very end has nothing to escape and is kept as it is.
    const bool escape = text[i] == '\\' && i + 1 < text.size();
    // Moves past the backslash of a pair, so that c is the character after it and the loop's own
    // step then leaves the pair behind.
    const char c = text[i += escape];
    value += escape && c == 'n' ? '\n' : escape && c == 'r' ? '\r' : c;
  }
  return value;
}

// A value has to stay on one line, since the reader splits the file at line ends. A name with a
// line break in it is written with a backslash and an n instead. The key isn't escaped, so it must
// not hold an equals sign.
void add_line(std::string& text, std::string_view key, std::string_view value) {
  text.append(key).append(" = ");
  for (const char c : value) {
    if (c == '\\' || c == '\n' || c == '\r') text += '\\';
    text += c == '\n' ? 'n' : c == '\r' ? 'r' : c;
  }
  text += '\n';
}

std::string text_of(const ImportState& state) {
  std::string text;
  add_line(text, "phase", base::said_of(phase_names, state.phase));
  add_line(text, "mode", base::said_of(mode_names, state.mode));
  add_line(text, "kind", base::said_of(kind_names, state.kind));
  add_line(text, "location", state.location);
  add_line(text, "bytes", std::to_string(state.bytes));
  add_line(text, "files", std::to_string(state.files));
  // Parts that are off are written too: without their line the reader would give them the default
  // of Switches.
  for (const auto& [part, name] : part_names) {
    add_line(text, std::string{part_key}.append(name), state.parts[index_of(part)] ? "1" : "0");
  }
  // A list takes one line for each entry, and the reader appends them in the order of the file.
  for (const std::string& place : state.mod_off) add_line(text, "mod-off", place);
  if (!state.mod_id.empty()) add_line(text, "mod-id", state.mod_id);
  for (const std::string& name : state.remove) add_line(text, "remove", name);
  if (!state.move_source.empty()) add_line(text, "move-source", state.move_source);
  return text;
}

struct StateReader {
  ImportState state;
  bool phase_seen = false;
  std::string error;

  // An unknown phase or mode is an error and not a default, because recover_import decides by
  // these two what it does to the game folder.
  template <class Value, std::size_t count>
  void take_name(Value& field, const base::EnumRow<Value, std::string_view> (&names)[count], const char* key,
                 const std::string& value) {
    const auto known = base::value_of(names, value);
    if (!known) error = std::string{"the import's state names a "} + key + " it does not know: " + value;
    field = known.value_or(field);
  }

  void take(std::string_view key, const std::string& value) {
    // The phase defaults to copying, so the field alone can't tell whether the file named one.
    phase_seen |= key == "phase";
    if (key == "phase") take_name(state.phase, phase_names, "phase", value);
    if (key == "mode") take_name(state.mode, mode_names, "mode", value);
    if (key == "kind") state.kind = base::value_of(kind_names, value).value_or(state.kind);
    if (key == "location") state.location = value;
    if (key == "bytes") state.bytes = number_of(value);
    if (key == "files") state.files = static_cast<u32>(number_of(value));
    if (key == "mod-off") state.mod_off.push_back(value);
    if (key == "mod-id") state.mod_id = value;
    if (key == "remove") state.remove.push_back(value);
    if (key == "move-source") state.move_source = value;
    if (!key.starts_with(part_key)) return;
    const auto part = base::value_of(part_names, key.substr(part_key.size()));
    // Everything except "0" counts as on. A part name that isn't in the table is skipped.
    if (part) state.parts[index_of(*part)] = value != "0";
  }

  void take_line(std::string_view line) {
    // A carriage return inside a value is escaped by add_line, so a bare one here belongs to the
    // line end.
    if (line.ends_with('\r')) line.remove_suffix(1);
    // The first equals sign ends the key, so a value such as a folder name may contain more of
    // them.
    const std::size_t equals = line.find('=');
    if (equals == line.npos) return;
    std::string_view key = line.substr(0, equals), value = line.substr(equals + 1);
    while (key.starts_with(' ')) key.remove_prefix(1);
    while (key.ends_with(' ')) key.remove_suffix(1);
    // Takes off just the one space that add_line puts there. Any further spaces belong to the
    // value.
    if (value.starts_with(' ')) value.remove_prefix(1);
    take(key, unescaped(value));
  }
};

// The x in the mode makes opening fail when the file exists. The result is an error code of 0 only
// if writing, flushing and closing all succeeded.
std::error_code write_new_file(const fs::path& path, std::string_view text) {
  std::FILE* file = platform::open_file(path, "wbx");
  if (!file) return {errno, std::generic_category()};
  const bool written = std::fwrite(text.data(), 1, text.size(), file) == text.size() && platform::flush_file(file);
  // errno is saved before fclose, which could overwrite it. An error from closing counts only when
  // nothing failed earlier.
  int number = written ? 0 : errno;
  if (std::fclose(file) != 0 && written) number = errno;
  return {number, std::generic_category()};
}

}  // namespace

bool failed(std::string* error, std::string reason) {
  if (error) *error = std::move(reason);
  return false;
}

// An empty result means two things that callers tell apart by the error text: no file when it is
// empty, an unusable file when it isn't.
std::optional<ImportState> read_import_state(const fs::path& path, std::string* error) {
  if (error) error->clear();
  if (!is_there(path)) return {};
  StateReader reader;
  std::ifstream file{path, std::ios::binary};
  // Stops at the first line that sets an error, so later lines can't hide it.
  for (std::string line; reader.error.empty() && std::getline(file, line);) reader.take_line(line);
  if (!file.is_open() || file.bad()) reader.error = "the import's state cannot be read";
  // Catches an empty or cut file, which would otherwise pass for a copy that has just begun.
  if (reader.error.empty() && !reader.phase_seen) reader.error = "the import's state names no phase";
  if (reader.error.empty()) return std::move(reader.state);
  failed(error, reader.error);
  return {};
}

bool write_import_state(const fs::path& path, const ImportState& state, std::string* error) {
  const fs::path temporary = fs::path{path} += ".new";
  std::error_code ignored;
  // A failure here needs no check of its own: the temporary file then can't be opened, and that
  // error is reported.
  fs::create_directories(path.parent_path(), ignored);
  // A temporary file left by an interrupted write would make the exclusive open fail on every
  // later attempt.
  fs::remove(temporary, ignored);
  std::error_code problem = write_new_file(temporary, text_of(state));
  // The old state stays under its name until this step, and the new text is already complete and
  // flushed when it takes that name.
  if (!problem) fs::rename(temporary, path, problem);
  if (problem) {
    fs::remove(temporary, ignored);
    return failed(error, problem.message());
  }
  platform::flush_names(path.parent_path());
  return true;
}

}  // namespace zq::app::game_files
