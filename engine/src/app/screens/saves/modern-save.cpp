/*
 * Stores the state of modern dynamics in a bank and reads it back. It is recorded twice: as a mode
 * in the "Summary" account, and as an account of its own with the bytes, their size and their
 * digest. Reading compares the two: neither means absent, one without the other is refused. The
 * configuration is handed back for the caller to judge.
 */
#include "app/screens/saves/modern-save.h"

#include <charconv>
#include <cstdio>

#include "data/persist/bank.h"
#include "sim/match-runtime/digests/trace.h"

namespace zq::app::modern_save {
namespace {

using namespace data::persist;

constexpr const char *account = "ModernDynamics", *summary_field = "Dynamics Mode";
constexpr i32 version = 1, modern_mode = 1;
// A digit holds 4 bits, so 16 of them hold a u64. Short numbers are filled with zeros: 255 is
// written as 00000000000000ff.
constexpr std::size_t word_digits = 16;

u64 digest(std::span<const u8> state) { return sim::trace::digest_bytes(sim::trace::digest_basis, state); }

std::string hex_word(u64 word) {
  char text[word_digits + 1];
  std::snprintf(text, sizeof text, "%016llx", static_cast<unsigned long long>(word));
  return text;
}

bool read_word(const Bank& bank, const char* field, u64& word) {
  return read_hex_word(bank_get_text(bank, field).value_or(""), word);
}

SavedState refused(const char* why) { return {Status::refused, 0, {}, why}; }

SavedState read_account(const Bank& bank) {
  // The default of 0 differs from the version, and below from the mode, so a missing field is
  // refused like a wrong one.
  if (bank_get_int(bank, "Version", 0) != version) return refused("Unsupported modern dynamics saved-game version");
  if (bank_get_int(bank, "Mode", 0) != modern_mode) return refused("Unsupported saved dynamics mode");
  u64 configuration = 0, expected = 0;
  if (!read_word(bank, "Configuration", configuration) || !read_word(bank, "State Digest", expected)) {
    return refused("Malformed modern dynamics saved-game metadata");
  }
  const auto state = bank_find_blob(bank, "State");
  if (!state || state->empty()) return refused("The saved game has no modern dynamics state");
  // The size is checked before the digest is taken over all the bytes. A missing count gives 0,
  // which no state that gets here can have.
  if (state->size() > most_bank_bytes || std::ssize(*state) != bank_get_int(bank, "State Bytes", 0)) {
    return refused("Malformed modern dynamics saved-game state size");
  }
  if (digest(*state) != expected) return refused("The saved modern dynamics state is truncated or damaged");
  return {Status::loaded, configuration, {state->begin(), state->end()}, {}};
}

}  // namespace

bool write(Bank& bank, bool enabled, u64 configuration, std::span<const u8> state) {
  if (!enabled) return true;
  // Checked before the first field, so a state that is refused for its size leaves the bank
  // untouched.
  if (state.empty() || state.size() > most_bank_bytes) return false;
  bank_open_account(bank, "Summary");
  if (!bank_set_int(bank, summary_field, modern_mode)) return false;
  bank_open_account(bank, account);
  return bank_set_int(bank, "Version", version) && bank_set_int(bank, "Mode", modern_mode) &&
         bank_set_int(bank, "State Bytes", static_cast<i32>(state.size())) &&
         bank_set_text(bank, "Configuration", hex_word(configuration)) &&
         bank_set_text(bank, "State Digest", hex_word(digest(state))) && bank_put_blob(bank, "State", state);
}

SavedState read(Bank& bank, bool allowed) {
  const bool named = bank_select_account(bank, "Summary") && bank_has_field(bank, summary_field);
  // No field means mode 0, a game without modern dynamics. A field that falls back to -1 is
  // refused below as an unknown mode.
  const i32 mode = named ? bank_get_int(bank, summary_field, -1) : 0;
  if (mode != 0 && mode != modern_mode) return refused("Unsupported saved dynamics mode");
  const bool claimed = mode == modern_mode;
  if (!bank_select_account(bank, account)) {
    return claimed ? refused("The saved game is missing its modern dynamics state section") : SavedState{};
  }
  // The section alone is enough for this refusal, whatever the summary says.
  if (!allowed) {
    return refused(
        "This saved game uses experimental gameplay physics and cannot be loaded with original gameplay dynamics");
  }
  return claimed ? read_account(bank) : refused("The saved dynamics mode disagrees with its state section");
}

bool read_hex_word(std::string_view text, u64& word) {
  if (text.size() != word_digits) return false;
  const char* end = text.data() + text.size();
  // Parsing stops at the first letter that is no hexadecimal digit, so reaching the end proves all
  // 16. So many digits cannot overflow 64 bits.
  return std::from_chars(text.data(), end, word, 16).ptr == end;
}

}  // namespace zq::app::modern_save
