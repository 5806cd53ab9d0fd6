/*
 * Keeps named values and blobs in vectors and finds them through maps from a key to a place in the
 * vector. Calls build on shared state: an account must be selected or opened first, then a blob
 * opened in it, and seeking, reading and writing work at that blob's cursor. Places stay right
 * because entries are added at the end and not removed here. Without a selected account or open
 * blob the calls do nothing and answer false, zero or the fallback.
 */
#include "data/persist/bank.h"

#include <algorithm>

#include "base/ascii.h"

namespace zq::data::persist {
namespace {

std::string key_of(i32 number) { return "#" + std::to_string(number); }
// A blank in front keeps the name "#3" apart from the number 3.
std::string key_of(std::string_view name) { return " " + base::lower(name); }

u32 find(const std::unordered_map<std::string, u32>& places, const std::string& key) {
  const auto found = places.find(key);
  return found == places.end() ? BankAccount::none : found->second;
}

// The pointer leads into the account's vector, so adding another field may make it invalid.
const BankField* find_field(const Bank& bank, std::string_view name) {
  const BankAccount* account = bank.account();
  const u32 place = account ? find(account->field_places, key_of(name)) : BankAccount::none;
  return place == BankAccount::none ? nullptr : &account->fields[place];
}

// The first write fixes the spelling of the name, later ones change just the value and may change
// its kind. Setting "Gold" to 5 and then "GOLD" to a text leaves one field, "Gold", with the text.
template <class Value>
bool set(Bank& bank, std::string_view name, Value value) {
  BankAccount* account = bank.account();
  if (!account) return false;
  // The place is the size before the push, which is where a new field lands. Map and vector must
  // grow together.
  const auto [entry, added] = account->field_places.try_emplace(key_of(name), static_cast<u32>(account->fields.size()));
  if (added) account->fields.push_back({std::string{name}, {}});
  account->fields[entry->second].value = std::move(value);
  return true;
}

// Kinds are not converted: a whole number asked for as a real gives null, just like a missing
// field.
template <class Value>
const Value* get(const Bank& bank, std::string_view name) {
  const BankField* field = find_field(bank, name);
  return field ? std::get_if<Value>(&field->value) : nullptr;
}

// False has three meanings: no account, a new blob, or one that is still empty. `fresh` is used
// only when the key is new.
bool open(Bank& bank, const std::string& key, BankBlob fresh) {
  BankAccount* account = bank.account();
  if (!account) return false;
  const auto [entry, added] = account->blob_places.try_emplace(key, static_cast<u32>(account->blobs.size()));
  if (added) account->blobs.push_back(std::move(fresh));
  account->open_blob = entry->second;
  return !account->blobs[entry->second].bytes.empty();
}

const BankBlob* opened(const Bank& bank) {
  const BankAccount* account = bank.account();
  // `none` is the largest u32, so the one range test also covers the case that no blob is open.
  return account && account->open_blob < account->blobs.size() ? &account->blobs[account->open_blob] : nullptr;
}
BankBlob* opened(Bank& bank) { return const_cast<BankBlob*>(opened(static_cast<const Bank&>(bank))); }

// Leaves the open blob and its cursor alone. No answer means no such blob, while an empty span
// means a blob without bytes. The span holds until those bytes change.
std::optional<std::span<const u8>> find_blob(const Bank& bank, const std::string& key) {
  const BankAccount* account = bank.account();
  const u32 place = account ? find(account->blob_places, key) : BankAccount::none;
  if (place == BankAccount::none) return {};
  return std::span<const u8>{account->blobs[place].bytes};
}

// Unlike bank_blob_write this drops the old contents whole, so a shorter block leaves no rest
// behind. The bytes must not be a view of the same blob.
bool replace(Bank& bank, std::span<const u8> bytes) {
  if (BankBlob* blob = opened(bank)) {
    blob->bytes.assign(bytes.begin(), bytes.end());
    blob->cursor = 0;
    return true;
  }
  return false;
}

}  // namespace

bool bank_select_account(Bank& bank, std::string_view name) {
  const auto found = std::ranges::find_if(
      bank.accounts, [&](const BankAccount& account) { return base::same_letters(account.name, name); });
  // A name that is not found changes neither the selection nor the open blob.
  if (found == bank.accounts.end()) return false;
  bank.selected = static_cast<u32>(found - bank.accounts.begin());
  found->open_blob = BankAccount::none;
  return true;
}

bool bank_open_account(Bank& bank, std::string_view name) {
  if (bank_select_account(bank, name)) return true;
  // The size before adding is the place of the new account. Adding may move the accounts, so
  // pointers to them do not survive this call.
  bank.selected = static_cast<u32>(bank.accounts.size());
  bank.accounts.emplace_back().name = name;
  return false;
}

bool bank_has_field(const Bank& bank, std::string_view name) { return find_field(bank, name) != nullptr; }
bool bank_set_int(Bank& bank, std::string_view name, i32 value) { return set(bank, name, value); }
bool bank_set_real(Bank& bank, std::string_view name, f64 value) { return set(bank, name, value); }
bool bank_set_text(Bank& bank, std::string_view name, std::string_view text) {
  return set(bank, name, std::string{text});
}

i32 bank_get_int(const Bank& bank, std::string_view name, i32 fallback) {
  const i32* value = get<i32>(bank, name);
  return value ? *value : fallback;
}
f64 bank_get_real(const Bank& bank, std::string_view name, f64 fallback) {
  const f64* value = get<f64>(bank, name);
  return value ? *value : fallback;
}
std::optional<std::string> bank_get_text(const Bank& bank, std::string_view name) {
  const std::string* value = get<std::string>(bank, name);
  return value ? std::optional{*value} : std::nullopt;
}

bool bank_open_blob_id(Bank& bank, i32 number) {
  BankBlob fresh;
  fresh.number = number;
  return open(bank, key_of(number), std::move(fresh));
}
bool bank_open_blob_name(Bank& bank, std::string_view name) {
  BankBlob fresh;
  fresh.named = true;
  fresh.name = name;
  return open(bank, key_of(name), std::move(fresh));
}

// Not called by the engine.
std::size_t bank_blob_size(const Bank& bank) {
  const BankBlob* blob = opened(bank);
  return blob ? blob->bytes.size() : 0;
}

void bank_blob_seek(Bank& bank, std::size_t position) {
  // Held to the end of the blob, because bank_blob_read subtracts the cursor from the size and
  // would wrap if it were larger.
  if (BankBlob* blob = opened(bank)) blob->cursor = std::min(position, blob->bytes.size());
}

// Not called by the engine.
std::size_t bank_blob_read(Bank& bank, std::span<u8> out) {
  BankBlob* blob = opened(bank);
  if (!blob) return 0;
  // At the end of the blob this is 0, so reading on is harmless and answers 0.
  const std::size_t count = std::min(out.size(), blob->bytes.size() - blob->cursor);
  std::copy_n(blob->bytes.begin() + static_cast<std::ptrdiff_t>(blob->cursor), count, out.begin());
  blob->cursor += count;
  return count;
}

bool bank_blob_write(Bank& bank, std::span<const u8> bytes) {
  BankBlob* blob = opened(bank);
  // Limits where the write would end, not just its length, and is put as a subtraction so that no
  // sum can overflow. With the cursor at 10, up to most_bank_bytes - 10 bytes are taken.
  if (!blob || bytes.size() > most_bank_bytes - std::min(blob->cursor, most_bank_bytes)) return false;
  const std::size_t end = blob->cursor + bytes.size();
  // Only grows: 3 bytes written at cursor 1 into a blob of 10 leave it at 10. Growing may move the
  // storage, so the source must not lie in this blob.
  if (end > blob->bytes.size()) blob->bytes.resize(end);
  std::ranges::copy(bytes, blob->bytes.begin() + static_cast<std::ptrdiff_t>(blob->cursor));
  blob->cursor = end;
  return true;
}

bool bank_put_blob(Bank& bank, std::string_view name, std::span<const u8> bytes) {
  // The answer is ignored because false can also mean an empty blob; replace() finds out whether
  // one is open.
  bank_open_blob_name(bank, name);
  return replace(bank, bytes);
}
bool bank_put_blob(Bank& bank, i32 number, std::span<const u8> bytes) {
  bank_open_blob_id(bank, number);
  return replace(bank, bytes);
}
std::optional<std::span<const u8>> bank_find_blob(const Bank& bank, std::string_view name) {
  return find_blob(bank, key_of(name));
}
std::optional<std::span<const u8>> bank_find_blob(const Bank& bank, i32 number) {
  return find_blob(bank, key_of(number));
}

}  // namespace zq::data::persist
