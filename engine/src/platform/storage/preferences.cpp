/*
 * Keeps a map of strings in a text file: a header line, then a line for each entry with key and
 * value in quotes. Loading reads the whole file into memory and parses it. Saving first encodes
 * the whole map in memory, then writes it, either through a staged file that takes the old one's
 * place or straight over it. Both directions hold to the same limits on entries, text and file
 * size, so that what was saved can be loaded again.
 */
#include "platform/storage/preferences.h"

#include <fstream>
#include <stdexcept>
#include <string_view>

#include "platform/storage/files.h"
#include "platform/storage/staged-file.h"

namespace zq::platform::preferences {
namespace {

namespace fs = std::filesystem;

constexpr std::string_view header = "zaqmire-preferences 1";
constexpr std::string_view blanks = " \t\n\r\v\f";
constexpr std::size_t most_file_bytes = 1'048'576;
constexpr std::size_t most_entries = 4096;
constexpr std::size_t most_text_bytes = 65'536;

// Shared by the saves of all threads, so that two at once get different temporary names.
std::atomic<u64> temporary_sequence{0};

[[noreturn]] void fail(const std::string& what) { throw std::runtime_error(what); }
[[noreturn]] void fail(const char* what, const fs::path& path) { fail(what + (": " + path.string())); }

void check_entry(const std::string& key, const std::string& value) {
  if (key.empty() || key.size() > most_text_bytes || value.size() > most_text_bytes) {
    fail("game preference exceeds size limit");
  }
}

void check_count(const Map& values) {
  if (values.size() > most_entries) fail("too many game preferences");
}

void validate(const Map& values) {
  check_count(values);
  for (const auto& [key, value] : values) check_entry(key, value);
}

std::string read_whole(const fs::path& path) {
  std::FILE* file = open_file(path, "rb");
  if (!file) fail("cannot read preferences", path);
  std::string text;
  char piece[4096];
  // The count starts at 1 merely to enter the loop. Reading stops once the text is past the limit,
  // so a file that grew after `load` took its size costs at most one piece more.
  for (std::size_t count = 1; count != 0 && text.size() <= most_file_bytes;) {
    count = std::fread(piece, 1, sizeof piece, file);
    text.append(piece, count);
  }
  const bool failed = std::ferror(file) != 0;
  std::fclose(file);
  if (failed) fail("cannot read preferences", path);
  if (text.size() > most_file_bytes) fail("game preferences grew beyond size limit");
  return text;
}

// When blanks are all there is, the search gives npos, and the minimum takes away the whole text.
void skip_blanks(std::string_view& text) { text.remove_prefix(std::min(text.find_first_not_of(blanks), text.size())); }

std::string take_quoted(std::string_view& text) {
  skip_blanks(text);
  std::string result;
  if (text.starts_with('"')) {
    for (std::size_t i = 1; i < text.size(); ++i) {
      if (text[i] == '"') {
        text.remove_prefix(i + 1);
        return result;
      }
      // The byte after a backslash is taken as it is: "a\"b" gives a"b, and \n gives a plain n. A
      // backslash as the last byte ends the loop as malformed.
      if (text[i] == '\\' && ++i == text.size()) break;
      result += text[i];
    }
  }
  fail("malformed game preference entry");
}

Map parse(std::string_view text) {
  std::string_view first_line = text.substr(0, text.find('\n'));
  // One more than the line, for its newline; without a newline that would be past the end, hence
  // the minimum. This comes before the carriage return is cut off, which would make the count one
  // short.
  text.remove_prefix(std::min(first_line.size() + 1, text.size()));
  if (first_line.ends_with('\r')) first_line.remove_suffix(1);
  if (first_line != header) fail("unrecognized game preferences format");

  Map values;
  for (skip_blanks(text); !text.empty(); skip_blanks(text)) {
    std::string key = take_quoted(text);
    std::string value = take_quoted(text);
    const auto [entry, added] = values.emplace(std::move(key), std::move(value));
    if (!added) fail("duplicate game preference entry");
    check_count(values);
    check_entry(entry->first, entry->second);
  }
  return values;
}

std::size_t quoted_size(std::string_view text) {
  std::size_t size = text.size() + 2;
  for (const char c : text) size += c == '"' || c == '\\';
  return size;
}

void append_quoted(std::string& to, std::string_view text) {
  to += '"';
  for (const char c : text) {
    if (c == '"' || c == '\\') to += '\\';
    to += c;
  }
  to += '"';
}

// Looks at the sizes first, so that what is too large is never built.
std::string encode(const Map& values) {
  validate(values);
  std::size_t size = header.size() + 1;
  for (const auto& [key, value] : values) {
    // The 2 are the space and the newline. Key a with value b"c adds 3 + 6 + 2 = 11 bytes.
    size += quoted_size(key) + quoted_size(value) + 2;
    if (size > most_file_bytes) fail("game preferences file exceeds size limit");
  }
  std::string text;
  text.reserve(size);
  text.append(header) += '\n';
  for (const auto& [key, value] : values) {
    append_quoted(text, key);
    text += ' ';
    append_quoted(text, value);
    text += '\n';
  }
  return text;
}

void make_folder_of(const fs::path& path) {
  if (path.has_parent_path()) fs::create_directories(path.parent_path());
}

}  // namespace

Map load(const fs::path& path) {
  if (!fs::exists(path)) return {};
  std::error_code no_file;  // a folder, say: reading it tells
  const auto size = fs::file_size(path, no_file);
  if (!no_file && size > most_file_bytes) fail("game preferences file exceeds size limit");
  return parse(read_whole(path));
}

void save(const fs::path& path, const Map& values, SyncFolder sync) {
  // Encoding comes first, so that a map that is refused leaves the disk untouched.
  const std::string text = encode(values);
  make_folder_of(path);

  // Appending to the full path keeps the temporary file in the target's folder: game.txt becomes
  // game.txt.tmp-812-0 for process 812 and sequence 0. If a step below throws, the destructor of
  // `file` deletes it.
  fs::path beginning = path;
  beginning += ".tmp-";
  StagedFile file;
  if (!file.create(beginning, "", temporary_sequence)) fail("cannot create preferences temporary file", file.path());
  if (!file.write(text.data(), text.size()) || !file.finish()) fail("cannot write preferences", file.path());
  if (!file.replace(path, sync == SyncFolder::yes)) fail("cannot replace preferences", path);
}

void overwrite(const fs::path& path, const Map& values) {
  const std::string text = encode(values);
  make_folder_of(path);
  std::ofstream file{path, std::ios::binary | std::ios::trunc};
  if (!file) fail("cannot open preferences for rewriting", path);
  file.write(text.data(), static_cast<std::streamsize>(text.size()));
  // Buffered bytes may fail to reach the file as late as here, so the stream is asked again after
  // closing.
  file.close();
  if (!file) fail("cannot rewrite preferences", path);
}

// Not called by the engine.
void restore_music_defaults(MusicOptions& options) {
  options.volume = 32;
  options.play_mode = 4;
  options.flags |= 1;
}

}  // namespace zq::platform::preferences
