// Save bank: what a saved game holds: accounts with named values and blocks of bytes.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <variant>
#include <vector>

#include "base/numbers.h"

namespace zq::data::persist {

constexpr std::size_t most_bank_bytes = 512u << 20;

struct BankField {
  std::string name;
  std::variant<std::monostate, i32, f64, std::string> value;
};

struct BankBlob {
  bool named = false;
  i32 number = 0;
  std::string name;
  std::vector<u8> bytes;
  std::size_t cursor = 0;
};

struct BankAccount {
  static constexpr u32 none = UINT32_MAX;

  std::string name;
  std::vector<BankField> fields;
  std::vector<BankBlob> blobs;
  u32 open_blob = none;
  std::unordered_map<std::string, u32> field_places, blob_places;  // by name in lower case, blobs also by "#number"
};

// Names are found in any case. One account is selected, and in it one blob may be open.
struct Bank {
  std::vector<BankAccount> accounts;
  u32 selected = BankAccount::none;

  BankAccount* account() { return selected < accounts.size() ? &accounts[selected] : nullptr; }
  const BankAccount* account() const { return selected < accounts.size() ? &accounts[selected] : nullptr; }
};

// Both close the account's open blob. Opening adds an account that isn't there; each answers whether it was.
bool bank_select_account(Bank& bank, std::string_view name);
bool bank_open_account(Bank& bank, std::string_view name);

// --- Values of the selected account. Without one nothing is set, and reading answers the fallback ---

bool bank_has_field(const Bank& bank, std::string_view name);
bool bank_set_int(Bank& bank, std::string_view name, i32 value);
bool bank_set_real(Bank& bank, std::string_view name, f64 value);
bool bank_set_text(Bank& bank, std::string_view name, std::string_view text);
// A value of another kind is not found.
i32 bank_get_int(const Bank& bank, std::string_view name, i32 fallback);
f64 bank_get_real(const Bank& bank, std::string_view name, f64 fallback);
std::optional<std::string> bank_get_text(const Bank& bank, std::string_view name);

// --- Blobs of the selected account ---

// An opened blob keeps its cursor; one that isn't there is added. Each answers whether it holds any bytes.
bool bank_open_blob_id(Bank& bank, i32 number);
bool bank_open_blob_name(Bank& bank, std::string_view name);
std::size_t bank_blob_size(const Bank& bank);
void bank_blob_seek(Bank& bank, std::size_t position);
std::size_t bank_blob_read(Bank& bank, std::span<u8> out);    // answers how many bytes there were
bool bank_blob_write(Bank& bank, std::span<const u8> bytes);  // over what is there, and on behind its end

// The same in one step. Reading opens nothing.
bool bank_put_blob(Bank& bank, std::string_view name, std::span<const u8> bytes);
bool bank_put_blob(Bank& bank, i32 number, std::span<const u8> bytes);
std::optional<std::span<const u8>> bank_find_blob(const Bank& bank, std::string_view name);
std::optional<std::span<const u8>> bank_find_blob(const Bank& bank, i32 number);

}  // namespace zq::data::persist
