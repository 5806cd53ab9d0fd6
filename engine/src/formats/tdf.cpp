/*
 * Parses texts of nested sections, `[name] { key=value; }`, into a tree of blocks and answers
 * lookups in it. `parse_text` copies the text into the document's arena and blanks the comments
 * there, and the parser then ends names, keys and values in place. Names, keys and values
 * therefore point into that copy and live only as long as the document's chunks. Properties are
 * sorted without regard to case for a binary search, while sections keep their order in the text
 * and are searched one by one. A failed parse leaves the document empty and tells status and place
 * in a `ParseError`.
 */
#include "formats/tdf.h"

#include <algorithm>
#include <charconv>
#include <cstdlib>
#include <cstring>
#include <new>

#include "base/ascii.h"

namespace zq::formats::tdf {
namespace {

constexpr std::size_t min_chunk_bytes = 64 << 10;
constexpr std::size_t max_arena_bytes = 64 << 20;
// Sections in the root have depth 1. The limit also bounds the recursion of `read_entries` and
// `read_block`.
constexpr u32 max_depth = 32;

// Folds ASCII letters only. The result is unsigned, so bytes from 0x80 on sort behind the letters.
constexpr u8 fold(char c) {
  const u8 byte = static_cast<u8>(c);
  return byte >= 'A' && byte <= 'Z' ? byte + ('a' - 'A') : byte;
}

// The first eight folded bytes, so that most keys compare as one number.
u64 sort_prefix(const char* key) {
  // The first character takes the highest byte, so comparing numbers gives the order of
  // `compare_nocase`. Short keys are filled up with zeros: "Ab" becomes 0x6162000000000000.
  u64 prefix = 0;
  int shift = 56;
  for (; shift >= 0 && *key; shift -= 8, ++key) prefix |= static_cast<u64>(fold(*key)) << shift;
  return prefix;
}

// Hands out pieces of a document's chunks.
class Arena {
 public:
  explicit Arena(Document& document) : document_(document) {}

  // Null when the document would pass `max_arena_bytes`. The memory is not initialised.
  void* take(std::size_t size) {
    // Rounds up so that the next piece is aligned for pointers as well: with pointers of 8 bytes,
    // 13 becomes 16.
    size = (size + alignof(void*) - 1) & ~(alignof(void*) - 1);
    if (size > left_) {
      // What is left of the old chunk is given up. A piece larger than the usual chunk gets one of
      // its own size.
      const std::size_t chunk = std::max(size, min_chunk_bytes);
      if (chunk > max_arena_bytes - total_) return nullptr;
      document_.chunks.push_back(std::make_unique_for_overwrite<char[]>(chunk));
      total_ += chunk;
      next_ = document_.chunks.back().get();
      left_ = chunk;
    }
    void* piece = next_;
    next_ += size;
    left_ -= size;
    return piece;
  }

  template <class T>
  T* take_array(std::size_t count) {
    return static_cast<T*>(take(count * sizeof(T)));
  }

 private:
  Document& document_;
  char* next_ = nullptr;
  std::size_t left_ = 0;
  std::size_t total_ = 0;
};

// Reads a text whose comments are blanked, and ends names, keys and values in place.
class Parser {
 public:
  // `text` and `original` must match byte for byte in position, because hashes are taken from the
  // original at offsets found in `text`.
  Parser(Arena& arena, char* text, const char* original, std::size_t size, ParseError& error)
      : arena_(arena), text_(text), original_(original), at_(text), end_(text + size), error_(error) {}

  bool read_root(Block& root) { return read_entries(root, 0); }

 private:
  // Orders by prefix, then by the rest of the key, then by place in the text. Of keys that are
  // equal but for case, the first in the text thus stays first, and `find_value` returns that one.
  // A last prefix byte other than zero proves that both keys have at least 8 characters, so `key +
  // 8` is within them.
  struct SortedProperty {
    u64 prefix;
    Property property;
    bool operator<(const SortedProperty& other) const {
      if (prefix != other.prefix) return prefix < other.prefix;
      if ((prefix & 0xFF) != 0) {  // longer than the prefix
        if (const int order = compare_nocase(property.key + 8, other.property.key + 8)) return order < 0;
      }
      return property.key < other.property.key;  // the place in the text
    }
  };

  bool fail(Status status, const char* at, const Block& block) {
    error_.status = status;
    error_.offset = static_cast<u32>(at - text_);
    if (block.name) std::strncpy(error_.block, block.name, sizeof error_.block - 1);
    return false;
  }

  // Reads up to the end of the text at depth 0, and past the closing brace below that. All levels
  // share the two stacks, and the sizes noted here mark where the entries of this block begin.
  bool read_entries(Block& block, u32 depth) {
    const std::size_t first_child = children_.size();
    const std::size_t first_property = properties_.size();
    const char* start = at_;
    for (;;) {
      while (at_ != end_ && (base::is_blank(*at_) || *at_ == ';')) ++at_;
      if (at_ == end_) {
        if (depth) return fail(Status::unclosed_block, at_, block);
        break;
      }
      if (*at_ == '}' || *at_ == '\0') {  // a last value may end where the brace stood
        ++at_;
        if (depth) break;
        continue;  // one brace too many at the end of a file harms nobody
      }
      // Only the root may hold loose text between its sections.
      if (!depth && *at_ != '[' && skip_remark()) continue;
      if (*at_ == '[' ? !read_block(block, depth + 1) : !read_property(block)) return false;
    }
    // Hashes the original text between the braces, comments included. `at_` stands behind the
    // closing brace by now, so one byte is taken off, except in the root, which has no brace.
    block.hash = buffer_hash(reinterpret_cast<const u8*>(original_ + (start - text_)),
                             static_cast<i32>(at_ - start - (depth ? 1 : 0)));
    return keep(block, first_child, first_property);
  }

  // The first line below `from` that begins a section, with a name in brackets and a brace. Null when none up to `to`
  // does.
  char* section_below(char* from, char* to) const {
    // `to` limits only where the section's line may begin, while its brace may stand behind it.
    // The line of `from` itself does not count: from the start of "Title\n[A]\n{" the result is
    // the bracket of [A].
    while ((from = static_cast<char*>(std::memchr(from, '\n', static_cast<std::size_t>(to - from))))) {
      from = std::find_if_not(from, to, base::is_blank);
      if (from == to || *from != '[') continue;
      char* name_end = from + 1 + std::strcspn(from + 1, "[]\r\n");
      // Both searches may run up to `end_`, where the terminating zero of the copy can still be
      // read.
      if (*name_end == ']' && *std::find_if_not(name_end + 1, end_, base::is_blank) == '{') return from;
    }
    return nullptr;
  }

  // Between the sections stand titles and signatures that nobody has marked as comments. A text that has no section at
  // all is something else.
  bool skip_remark() {
    // A section counts only if it begins before the next brace or semicolon, as otherwise the text
    // in between is a property. Without one, the rest is dropped as a signature if it holds no
    // such sign and the root already has a section.
    char* next = at_ + std::strcspn(at_, "{};");
    char* section = section_below(at_, next);
    if (!section && (next != end_ || children_.empty())) return false;
    at_ = section ? section : end_;
    return true;
  }

  // Starts on the opening bracket and leaves `at_` behind the closing brace.
  bool read_block(const Block& parent, u32 depth) {
    char* name = ++at_;
    while (at_ != end_ && !std::strchr("[]\r\n", *at_)) ++at_;  // texts with {gaps} are names, too
    if (at_ == end_ || *at_ != ']') return fail(Status::unclosed_name, name, parent);
    char* name_end = at_++;
    while (name_end != name && base::is_blank(name_end[-1])) --name_end;
    *name_end = '\0';
    while (base::is_blank(*name)) ++name;
    while (at_ != end_ && base::is_blank(*at_)) ++at_;
    if (at_ == end_ || *at_ != '{') return fail(Status::missing_block, at_, parent);
    if (depth > max_depth) return fail(Status::too_deep, at_, parent);
    ++at_;
    void* place = arena_.take(sizeof(Block));
    if (!place) return fail(Status::arena_exhausted, at_, parent);
    // Blocks are not destroyed one by one. Their memory goes with the arena's chunks.
    Block* block = new (place) Block;
    block->name = name;
    if (!read_entries(*block, depth)) return false;
    // Pushed only now, when `keep` has taken the inner sections off the stack. Pushed earlier, the
    // block would lie below its own children and outside the range that `keep` gives to the
    // parent.
    children_.push_back(block);
    return true;
  }

  // The last value of a section may lack its semicolon, as may the one above a section within. A brace within a text is
  // told from the end of a section by what follows it.
  char* closing_brace(char* from, char* to) const {
    // A brace ends the section if the text ends behind it or if `[` or `}` follows. In "a=x {b}
    // c;" a letter follows, so the brace belongs to the value.
    for (; (from = static_cast<char*>(std::memchr(from, '}', static_cast<std::size_t>(to - from)))); ++from) {
      const char* next = std::find_if_not(from + 1, end_, base::is_blank);
      if (next == end_ || *next == '[' || *next == '}') return from;
    }
    return nullptr;
  }

  // A value ends at the nearest of three places: the line of a new section, the closing brace of
  // this one, or a semicolon. Key and value stay in the text and are ended with a zero.
  bool read_property(const Block& block) {
    char* key = at_;
    while (at_ != end_ && *at_ != '=' && *at_ != ';' && *at_ != '{' && *at_ != '}' && *at_ != '[') ++at_;
    if (at_ == end_ || *at_ != '=') return fail(Status::missing_equals, key, block);
    char* key_end = at_++;
    while (key_end != key && base::is_blank(key_end[-1])) --key_end;
    *key_end = '\0';
    char* value = at_;
    // Each search is limited by the result of the one before, so the earliest end wins. In
    // "a=1}\n[B]\n{x=2;}" the semicolon comes after x=2, but the brace behind the 1 is found
    // before it and ends the value.
    char* semicolon = static_cast<char*>(std::memchr(value, ';', static_cast<std::size_t>(end_ - value)));
    char* brace = closing_brace(value, semicolon ? semicolon : end_);
    char* section = section_below(value, brace ? brace : semicolon ? semicolon : end_);
    // After the end of this section a title may stand above the next one, or a signature below the last.
    char* const next = section ? section : brace || semicolon ? value : end_;
    // A closing brace at the end of its line ends the value, even if a title follows and
    // `closing_brace` passed it over. If an opening brace comes first, the pair is taken as part
    // of the value, as in "{gap}".
    char* const first = std::find_if(value, next, [](char c) { return c == '{' || c == '}'; });
    if (first != next && *first == '}' && std::strchr("\r\n", first[1])) section = first;
    if (char* value_end = section ? section : brace) {
      // `at_` stays where the value was cut off, while the end moves back over blanks. If none
      // stood before the brace, the zero replaces the brace itself, and `read_entries` accepts it
      // in its place.
      for (at_ = value_end; value_end != value && base::is_blank(value_end[-1]);) --value_end;
      *value_end = '\0';
    } else if (semicolon) {
      *semicolon = '\0';
      at_ = semicolon + 1;
    } else {
      return fail(Status::missing_semicolon, value, block);
    }
    // The value keeps its leading blanks, and those before a semicolon. `find_text` and the number
    // parsers skip what they do not want.
    properties_.push_back({sort_prefix(key), {key, value}});
    return true;
  }

  // Moves what was read of `block` from the two stacks into the arena.
  bool keep(Block& block, std::size_t first_child, std::size_t first_property) {
    const auto children = children_.begin() + static_cast<std::ptrdiff_t>(first_child);
    const auto properties = properties_.begin() + static_cast<std::ptrdiff_t>(first_property);
    block.child_count = static_cast<u32>(children_.end() - children);
    block.property_count = static_cast<u32>(properties_.end() - properties);
    block.children = arena_.take_array<Block*>(block.child_count);
    block.properties = arena_.take_array<Property>(block.property_count);
    // An empty list asks for 0 bytes and still gets a pointer, because the copy of the text has
    // opened the first chunk. Null therefore means that the arena is exhausted.
    if (!block.children || !block.properties) return fail(Status::arena_exhausted, at_, block);
    std::copy(children, children_.end(), block.children);
    // `find_value` searches by halves and depends on this order.
    std::sort(properties, properties_.end());
    std::transform(properties, properties_.end(), block.properties, [](const auto& p) { return p.property; });
    children_.erase(children, children_.end());
    properties_.erase(properties, properties_.end());
    return true;
  }

  Arena& arena_;
  char* text_;
  const char* original_;  // with its comments, for the hashes
  char* at_;
  char* end_;
  ParseError& error_;
  std::vector<Block*> children_;
  std::vector<SortedProperty> properties_;
};

const char* status_text(Status status) {
  switch (status) {
    case Status::ok:
      return "no error";
    case Status::unclosed_name:
      return "a section name has no closing bracket";
    case Status::unclosed_block:
      return "a section has no closing brace";
    case Status::missing_block:
      return "a section name is not followed by an opening brace";
    case Status::missing_equals:
      return "a key has no equals sign";
    case Status::missing_semicolon:
      return "a value has no semicolon";
    case Status::too_deep:
      return "sections are nested too deeply";
    case Status::too_long:
      return "the text is longer than 16 MiB";
    case Status::arena_exhausted:
      return "TDF arena exhausted";
  }
  return "unknown";
}

}  // namespace

// Not called by the engine.
void document_init(Document& document) { document = Document{}; }
// Drops the chunks, so every block, key and value obtained from the document becomes invalid.
void document_free(Document& document) { document = Document{}; }

// The document is emptied first, so what it held before is lost even if the new text fails. A null
// `text` is read as an empty one, and `error` may be null.
bool parse_text(Document& document, const char* text, u32 size, bool, ParseError* error) {
  ParseError ignored;
  ParseError& problem = error ? *error : ignored;
  problem = {};
  document_free(document);
  if (size > max_text_bytes) {
    problem.status = Status::too_long;
    return false;
  }
  // Some files are filled up with zeros, and old editors end them with a mark.
  constexpr char end_mark = 0x1A;
  std::size_t length = text ? strnlen(text, size) : 0;
  // Walks back over blanks and marks and cuts at the foremost mark among them: "ab", a mark and a
  // line end shrink from 4 bytes to 2. Blanks without a mark in front of them stay.
  for (std::size_t end = length; end && (text[end - 1] == end_mark || base::is_blank(text[end - 1])); --end) {
    if (text[end - 1] == end_mark) length = end - 1;
  }
  Arena arena{document};
  char* copy = arena.take_array<char>(length + 1);
  if (length) std::memcpy(copy, text, length);
  copy[length] = '\0';
  // Line comments and section lines are found by '\n'. One byte replaces one byte, so offsets
  // still fit the original.
  if (!std::memchr(copy, '\n', length)) std::replace(copy, copy + length, '\r', '\n');  // as old machines end lines
  constexpr std::string_view byte_order_mark = "\xEF\xBB\xBF";
  // Blanked and not removed, for the same offsets.
  if (std::string_view(copy, length).starts_with(byte_order_mark)) std::memset(copy, ' ', byte_order_mark.size());
  strip_comments(copy);
  if (Parser{arena, copy, text, length, problem}.read_root(document.root)) return true;
  document_free(document);
  return false;
}

// Moving may leave the raw pointers of `other` in place, and they would lead into chunks that now
// belong here. Emptying it removes them.
OwnedDocument::OwnedDocument(OwnedDocument&& other) noexcept : Document(std::move(other)) { document_free(other); }

OwnedDocument& OwnedDocument::operator=(OwnedDocument&& other) noexcept {
  // Moving a document to itself would otherwise end with `document_free` on its own contents.
  if (this != &other) {
    Document::operator=(std::move(other));
    document_free(other);
  }
  return *this;
}

bool OwnedDocument::parse(std::string_view text, ParseError* error) {
  // A longer text is passed as one byte over the limit. That keeps the size from wrapping in 32
  // bits and still brings `too_long`.
  return parse_text(*this, text.data(), static_cast<u32>(std::min<std::size_t>(text.size(), max_text_bytes + 1)), false,
                    error);
}

// Gives, for example, "a key has no equals sign at byte 120 in [UNIT]". Without a block name the
// last part is left out.
std::string describe(const ParseError& error) {
  std::string text = status_text(error.status);
  text += " at byte " + std::to_string(error.offset);
  if (error.block[0]) text += std::string(" in [") + error.block + "]";
  return text;
}

// Overwrites comments with blanks and keeps the length, so each remaining byte stays in its place.
// The text must end with a zero.
void strip_comments(char* text) {
  while ((text = std::strchr(text, '/'))) {
    if (text[1] == '/') {
      while (*text && *text != '\n') *text++ = ' ';
    } else if (text[1] == '*') {
      char* end = std::strstr(text + 2, "*/");
      end = end ? end + 2 : text + std::strlen(text);
      std::memset(text, ' ', static_cast<std::size_t>(end - text));
      text = end;
    } else {
      ++text;
    }
  }
}

// Counts a null block as empty, which lets `child_at` and `find_child` take one, too.
u32 child_count(const Block* block) { return block ? block->child_count : 0; }

const Block* child_at(const Block* block, u32 index) {
  return index < child_count(block) ? block->children[index] : nullptr;
}

// Of several sections with the same name, the first in the text is found.
const Block* find_child(const Block* block, const char* name) {
  for (u32 i = 0; i < child_count(block); ++i) {
    if (compare_nocase(block->children[i]->name, name) == 0) return block->children[i];
  }
  return nullptr;
}

const char* find_value(const Block* block, const char* key) {
  if (!block) return nullptr;
  const Property* first = block->properties;
  const Property* end = first + block->property_count;
  // Finds the first property that does not sort before `key`. It may be a different key, so it is
  // compared once more.
  const Property* found = std::lower_bound(
      first, end, key, [](const Property& property, const char* k) { return compare_nocase(property.key, k) < 0; });
  return found != end && compare_nocase(found->key, key) == 0 ? found->value : nullptr;
}

// A missing key and a blank value both give an empty view. Otherwise the view points into the
// document.
std::string_view find_text(const Block* block, const char* key) {
  const char* value = find_value(block, key);
  if (!value) return {};
  while (base::is_blank(*value)) ++value;
  std::string_view text = value;
  while (!text.empty() && base::is_blank(text.back())) text.remove_suffix(1);
  return text;
}

// Copies at most `size - 1` characters and fills the rest with zeros: with a size of 8,
// "ABCDEFGHIJ" becomes "ABCDEFG". The result tells whether the key exists, not whether anything
// was copied. `out` stays untouched if there is neither value nor fallback.
bool get_string(const Block* block, const char* key, char* out, u32 size, const char* fallback) {
  const char* value = find_value(block, key);
  const char* source = value ? value : fallback;
  if (source && size) {
    const std::size_t length = strnlen(source, size - 1);
    std::memcpy(out, source, length);
    std::memset(out + length, 0, size - length);
  }
  return value != nullptr;
}

// The fallback stands for a missing key only. A value that is no number gives 0.
i32 get_int(const Block* block, const char* key, i32 fallback) {
  const char* value = find_value(block, key);
  return value ? parse_int(value) : fallback;
}

f64 get_double(const Block* block, const char* key, f64 fallback) {
  const char* value = find_value(block, key);
  return value ? parse_double(value) : fallback;
}

void reset_cursor(Document& document) { document.position = nullptr; }

// Not called by the engine.
bool step_entry(Document& document, u32 index) {
  const Block* block = child_at(&document.root, index);
  if (block) document.position = block;
  return block != nullptr;
}

// Not called by the engine.
bool select_section(Document& document, const char* name) {
  const Block* block = find_child(&document.root, name);
  if (block) document.position = block;
  return block != nullptr;
}

// A null position stands for the root, which is where `reset_cursor` leads back to.
const Block* cursor(const Document& document) { return document.position ? document.position : &document.root; }

// The end of a text folds to 0, so a key sorts before longer ones that begin with it. The sorting
// of properties and their search must both use this order.
int compare_nocase(const char* a, const char* b) {
  for (;; ++a, ++b) {
    const u8 x = fold(*a), y = fold(*b);
    if (x != y) return x < y ? -1 : 1;
    if (!x) return 0;
  }
}

i32 parse_int(const char* text) {
  while (base::is_blank(*text)) ++text;
  const bool negative = *text == '-';
  if (negative || *text == '+') ++text;
  u32 value = 0;
  // Stops at the first character that is no digit, so "12abc" gives 12. Unsigned arithmetic wraps
  // on overflow: 4294967295 comes out as -1.
  for (; *text >= '0' && *text <= '9'; ++text) value = value * 10 + static_cast<u32>(*text - '0');
  return static_cast<i32>(negative ? 0 - value : value);
}

f64 parse_double(const char* text) {
  while (base::is_blank(*text)) ++text;
  const bool negative = *text == '-';
  if (negative || *text == '+') ++text;
  // One sign was already taken, and `from_chars` would accept a second minus, so "--5" gives 0
  // here.
  if (*text == '-' || *text == '+') return 0;
  // Limits the conversion to characters of a plain number, so words such as "inf" give 0.
  // `from_chars` stops earlier where they form none: "1.5.2" gives 1.5.
  const char* end = text;
  while ((*end >= '0' && *end <= '9') || *end == '.' || *end == 'e' || *end == 'E' || *end == '+' || *end == '-') ++end;
  f64 value = 0;
  const auto result = std::from_chars(text, end, value);
  // Out of range leaves the value alone; the standard conversion says zero or endless.
  if (result.ec == std::errc::result_out_of_range) value = std::strtod(std::string(text, result.ptr).c_str(), nullptr);
  return negative ? -value : value;
}

// Four sums of one byte each, two of which mix in the position modulo 256, so that swapped bytes
// can show. "AB" gives 0x83, 0x03, 0x84 and 0x02 from the lowest byte up, together 0x02840383. A
// size of 0 gives 0.
u32 buffer_hash(const u8* bytes, i32 size) {
  u8 sum = 0, mix = 0, placed_sum = 0, placed_mix = 0;
  for (i32 i = 0; i < size; ++i) {
    const u8 b = bytes[i], place = static_cast<u8>(i);
    sum = static_cast<u8>(sum + b);
    mix = static_cast<u8>(mix ^ b);
    placed_sum = static_cast<u8>(placed_sum + (b ^ place));
    placed_mix = static_cast<u8>(placed_mix ^ (b + place));
  }
  return sum | static_cast<u32>(mix) << 8 | static_cast<u32>(placed_sum) << 16 | static_cast<u32>(placed_mix) << 24;
}

}  // namespace zq::formats::tdf
