// TDF: the bracketed text in which the game's definitions are written.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/numbers.h"

namespace zq::formats::tdf {

struct Property {
  const char* key;
  const char* value;  // as written, blanks included
};

struct Block {
  const char* name = nullptr;      // null in the root
  Block** children = nullptr;      // in file order
  Property* properties = nullptr;  // sorted by key without regard to case; of equal keys the first comes first
  u32 child_count = 0;
  u32 property_count = 0;
  u32 hash = 0;  // buffer_hash of what stands between the braces
};

enum class Status : u8 {
  ok,
  unclosed_name,
  unclosed_block,
  missing_block,
  missing_equals,
  missing_semicolon,
  too_deep,
  too_long,
  arena_exhausted
};

struct ParseError {
  Status status = Status::ok;
  u32 offset = 0;
  char block[64] = {};  // the block being read, empty outside all blocks
};

struct Document {
  Block root;
  const Block* position = nullptr;              // of the cursor, null at the root
  std::vector<std::unique_ptr<char[]>> chunks;  // hold all blocks and texts
};

constexpr u32 max_text_bytes = 16u << 20;

void document_init(Document& document);
void document_free(Document& document);
// `option` is always false. A document that fails to parse is left empty.
bool parse_text(Document& document, const char* text, u32 size, bool option, ParseError* error);

struct OwnedDocument : Document {
  OwnedDocument() = default;
  OwnedDocument(OwnedDocument&& other) noexcept;
  OwnedDocument& operator=(OwnedDocument&& other) noexcept;
  bool parse(std::string_view text, ParseError* error = nullptr);
};

// The status text, " at byte " and the offset, then " in [BLOCK]" where a block is known.
std::string describe(const ParseError& error);

// Replaces comments by spaces, so that all else keeps its place.
void strip_comments(char* text);

// Look-ups take null for a block that isn't there. Names and keys are found in any case.
u32 child_count(const Block* block);
const Block* child_at(const Block* block, u32 index);
const Block* find_child(const Block* block, const char* name);  // the first of that name
const char* find_value(const Block* block, const char* key);
// The value without the blanks around it, empty when the key is missing.
std::string_view find_text(const Block* block, const char* key);
// Fills `out` to its end with zeros. A null `fallback` leaves `out` alone. Answers whether the key is there.
bool get_string(const Block* block, const char* key, char* out, u32 size, const char* fallback);
i32 get_int(const Block* block, const char* key, i32 fallback);
f64 get_double(const Block* block, const char* key, f64 fallback);

// A cursor over the top-level blocks.
void reset_cursor(Document& document);
bool step_entry(Document& document, u32 index);
bool select_section(Document& document, const char* name);
const Block* cursor(const Document& document);

int compare_nocase(const char* a, const char* b);  // -1, 0 or 1; only A to Z are folded
// Read the number at the start and ignore the rest; no digits are 0. Whole numbers wrap at 32 bits.
i32 parse_int(const char* text);
f64 parse_double(const char* text);
u32 buffer_hash(const u8* bytes, i32 size);

}  // namespace zq::formats::tdf
