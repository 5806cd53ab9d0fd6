/*
 * Turns a bank into one block of bytes and back, moves that block to and from a file, and lists a
 * bank as text. The block is a header, then a record for each written account, then a pool of
 * zero-ended names that the records point into by offset. Writing fills the pool while it lays
 * down records, so the pool's place is known only after the last one. Reading takes header and
 * pool first, because record names need the pool, then replays the records through the bank's own
 * functions. Inside the reader errors are exceptions; callers get a text.
 */
#include "data/persist/bank-image.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <memory>

#include "base/ascii.h"
#include "data/persist/bank.h"
#include "data/persist/byte-stream.h"
#include "data/squash.h"
#include "platform/storage/atomic-write.h"
#include "platform/storage/files.h"

namespace zq::data::persist {
namespace {

constexpr char magic[] = "HAPIBANK";
// The file header is the mark, four words, the flag byte and nine spare bytes: 8 + 16 + 1 + 9 =
// 34. A record header is eight words of four bytes.
constexpr std::size_t magic_bytes = 8, header_bytes = 34, record_header_bytes = 32;
// As a signed number no_name is -1, and read_blob tests just that sign.
constexpr u32 version = 1, no_name = 0xFFFFFFFF;
constexpr u8 game_packing = 1;

// --- Writing ---

struct NamePool {
  // Answers the offset at which the text starts. Text is cut at its first zero byte, since text_at
  // takes that byte as the end. Repeated texts are stored again: adding "ab" twice to an empty
  // pool answers 0 and then 3.
  u32 add(std::string_view text) {
    const auto place = static_cast<u32>(bytes.size());
    const std::string_view shown = text.substr(0, text.find('\0'));
    bytes.insert(bytes.end(), shown.begin(), shown.end());
    bytes.push_back(0);
    return place;
  }
  std::vector<u8> bytes;
};

// Overwrites four bytes that must already be there, lowest first, as RuntimeBytesReader expects
// them.
void set_word(std::vector<u8>& bytes, std::size_t offset, u32 value) {
  for (std::size_t i = 0; i < 4; ++i) bytes[offset + i] = static_cast<u8>(value >> (8 * i));
}

// The packed block when it is shorter, else nothing.
std::vector<u8> packed_if_shorter(std::span<const u8> bytes) {
  std::vector<u8> block;
  // An empty result tells the caller to store the bytes as they are. A block of equal size counts
  // as no gain, and so does a failed packing.
  if (squash_pack(block, bytes, game_packing, false) != SquashStatus::ok || block.size() >= bytes.size()) block.clear();
  return block;
}

// The tables carry no end mark, so these counts are what tells the reader where one table stops
// and the next begins.
struct RecordCounts {
  u32 ints = 0, reals = 0, texts = 0, blobs = 0;
};

// The tables of one account and, behind them, the bytes of its blobs.
std::vector<u8> account_body(const BankAccount& account, std::size_t body_start, NamePool& names,
                             RecordCounts& counts) {
  // The order is fixed: whole numbers, reals, texts, blob rows, blob bytes. A field without a
  // value matches none of the three loops and is left out.
  RuntimeBytesWriter out;
  for (const BankField& field : account.fields) {
    if (const i32* value = std::get_if<i32>(&field.value)) out.add(names.add(field.name), *value), ++counts.ints;
  }
  for (const BankField& field : account.fields) {
    const f64* value = std::get_if<f64>(&field.value);
    if (value) out.add(names.add(field.name), std::bit_cast<u64>(*value)), ++counts.reals;
  }
  for (const BankField& field : account.fields) {
    const std::string* value = std::get_if<std::string>(&field.value);
    if (!value) continue;
    // The name is added in a statement of its own because the order in which call arguments are
    // evaluated is not fixed, and the pool's layout would depend on it.
    const u32 name = names.add(field.name);
    out.add(name, names.add(*value));
    ++counts.texts;
  }
  // A blob without bytes gets no row, so it does not come back on reading.
  const auto filled = [](const BankBlob& blob) { return !blob.bytes.empty(); };
  counts.blobs = static_cast<u32>(std::ranges::count_if(account.blobs, filled));
  // Positions count from the start of the image, not of the body. For a first record at 34 the
  // body starts at 66; with one whole number (8 bytes) and one blob row (16 bytes) the blob lies
  // at 90.
  std::size_t position = body_start + out.bytes.size() + std::size_t{counts.blobs} * 16;
  for (const BankBlob& blob : account.blobs) {
    if (!filled(blob)) continue;
    out.add(blob.named ? names.add(blob.name) : no_name, blob.number, static_cast<u32>(position),
            static_cast<u32>(blob.bytes.size()));
    position += blob.bytes.size();
  }
  // Same order as the rows above, which the positions rely on; empty blobs add nothing here.
  for (const BankBlob& blob : account.blobs) out.add_bytes(blob.bytes);
  return std::move(out.bytes);
}

void write_account(std::vector<u8>& image, const BankAccount& account, NamePool& names, bool pack) {
  // An account with neither fields nor blobs leaves no trace in the image.
  if (account.fields.empty() && account.blobs.empty()) return;
  const std::size_t start = image.size();
  const u32 name = names.add(account.name);
  RecordCounts counts;
  // Blob positions are worked out for the unpacked body at this place, and stay so when the body
  // is then stored packed. read_blob undoes the same sum.
  std::vector<u8> body = account_body(account, start + record_header_bytes, names, counts);
  const std::vector<u8> packed = pack ? packed_if_shorter(body) : std::vector<u8>{};
  const std::vector<u8>& stored = packed.empty() ? body : packed;

  RuntimeBytesWriter header;
  // The size covers this header too, so the reader can step from record to record by it. The flag
  // after the counts is 1 for a packed body.
  header.add(static_cast<u32>(record_header_bytes + stored.size()), name, counts.ints, counts.reals, counts.texts,
             counts.blobs, u32{!packed.empty()}, u32{0});
  image.insert(image.end(), header.bytes.begin(), header.bytes.end());
  image.insert(image.end(), stored.begin(), stored.end());
}

// --- Reading ---

// A text of the pool; nothing for a place outside it.
std::optional<std::string_view> text_at(std::span<const u8> pool, u32 place) {
  // Must come before subspan, which may not start behind the end. A text with no zero byte after
  // it is refused too. The answer is a view into the pool and lives no longer than it.
  if (place >= pool.size()) return {};
  const auto rest = pool.subspan(place);
  const auto end = std::ranges::find(rest, u8{0});
  if (end == rest.end()) return {};
  return std::string_view{reinterpret_cast<const char*>(rest.data()), static_cast<std::size_t>(end - rest.begin())};
}

// Throws `complaint` with the reason.
std::vector<u8> unpack(std::span<const u8> block, const std::string& complaint) {
  constexpr std::size_t densest = 1032;  // what one packed byte can hold at the most; a damaged size says more
  const u32 size = squash_unpacked_size(block);
  SquashStatus status = SquashStatus::bad_params;
  // Checked before the buffer is made, so a damaged size cannot ask for a huge one: a block of 100
  // bytes may claim 103200 at the most. A refused size is reported as bad_params.
  if (size <= std::min(most_bank_bytes, block.size() * densest)) {
    std::vector<u8> bytes(size);
    status = squash_unpack(bytes, block);
    if (status == SquashStatus::ok) return bytes;
  }
  throw std::runtime_error(complaint + squash_status_name(status));
}

// The name is a view into the reader's pool. The counts are signed, so one with its top bit set
// reads as negative and its loop does not run.
struct Record {
  std::size_t start = 0;
  u32 size = 0;
  std::string_view name;
  i32 ints = 0, reals = 0, texts = 0, blobs = 0;
  bool packed = false;
};

// Keeps a reference to the bank and a view of the image, so both must outlive it. read_header has
// to run first: it sets the pool and the bounds that the other methods use.
class ImageReader {
 public:
  ImageReader(Bank& bank, std::span<const u8> image) : bank_(bank), image_(image) {}

  void read(const ImageFilter& filter) {
    read_header(filter);
    // Emptied only once the header has passed, so a wrong file or description leaves the bank as
    // it was. An error in a later record leaves the accounts read up to then.
    bank_ = {};
    for (std::size_t at = first_; at < pool_start_;) {
      const Record record = read_record(at);
      const bool wanted = !filter.account || base::same_letters(record.name, *filter.account);
      if (!wanted && record.size <= record_header_bytes) throw std::runtime_error("bank account record has no size");
      if (wanted && record.size > record_header_bytes) read_account(record);
      // A step is at least one record header, so a size of 0 still moves on by 32 and the loop
      // ends.
      at += std::max<std::size_t>(record.size, record_header_bytes);
    }
  }

 private:
  void read_header(const ImageFilter& filter) {
    RuntimeBytesReader header{image_, "not a saved-game bank"};
    const auto mark = header.take(magic_bytes);
    const u32 description = header.get<u32>();
    pool_start_ = header.get<u32>();
    first_ = header.get<u32>();
    if (!std::equal(mark.begin(), mark.end(), magic) || header.get<u32>() != version) {
      throw std::runtime_error("not a saved-game bank");
    }
    const bool packed = header.get<u8>() != 0;
    // Skips the spare bytes: 34 - 8 - 17 = 9, where 17 is the four words and the flag.
    header.take(header_bytes - magic_bytes - 17);
    // These bounds are what later subspans rest on. The first record may equal the pool's start,
    // which means no records at all.
    if (first_ > pool_start_ || pool_start_ > image_.size() || first_ < header_bytes) {
      throw std::runtime_error("bank layout runs past the end of the file");
    }
    const auto pool = image_.subspan(pool_start_);
    pool_ = packed ? unpack(pool, "the bank's names failed to unpack: ") : std::vector<u8>{pool.begin(), pool.end()};
    // The description must be readable even when the filter does not ask for one.
    const auto written_with = text_at(pool_, description);
    if (!written_with || (filter.description && !base::same_letters(*written_with, *filter.description))) {
      throw std::runtime_error("the bank's description does not match");
    }
  }

  Record read_record(std::size_t at) {
    // The view ends at the pool, so a record header cannot reach into the names.
    RuntimeBytesReader in{image_.subspan(at, pool_start_ - at), "bank account header is cut short"};
    Record record;
    record.start = at;
    record.size = in.get<u32>();
    const auto name = text_at(pool_, in.get<u32>());
    in.read(record.ints, record.reals, record.texts, record.blobs);
    record.packed = in.get<u32>() == 1;
    in.get<u32>();
    if (!name || record.size > pool_start_ - at) {
      throw std::runtime_error("bank account record runs past the end of the file");
    }
    record.name = *name;
    return record;
  }

  void read_account(const Record& record) {
    // Needs a record larger than its header, which read() sees to; otherwise the subtraction would
    // wrap.
    const auto stored = image_.subspan(record.start + record_header_bytes, record.size - record_header_bytes);
    std::vector<u8> unpacked;
    if (record.packed) unpacked = unpack(stored, "bank account data failed to unpack: ");
    const std::span<const u8> body = record.packed ? std::span<const u8>{unpacked} : stored;
    // Selects the account that the setters below write to. Two records of one name end up in the
    // same account, the later values replacing earlier ones.
    bank_open_account(bank_, record.name);
    // Must outlive the reader below, which keeps just the pointer to its characters.
    const std::string malformed = "bank account \"" + std::string{record.name} + "\" has a malformed entry table";
    RuntimeBytesReader in{body, malformed.c_str()};
    for (i32 i = 0; i < record.ints; ++i) {
      // Read in its own statement: the name comes before the value in the bytes, and argument
      // order would not guarantee that.
      const std::string_view name = text(in, malformed);
      bank_set_int(bank_, name, in.get<i32>());
    }
    for (i32 i = 0; i < record.reals; ++i) {
      const std::string_view name = text(in, malformed);
      bank_set_real(bank_, name, std::bit_cast<f64>(in.get<u64>()));
    }
    for (i32 i = 0; i < record.texts; ++i) {
      const std::string_view name = text(in, malformed);
      bank_set_text(bank_, name, text(in, malformed));
    }
    std::size_t total = 0;
    for (i32 i = 0; i < record.blobs; ++i) read_blob(record, in, body, total, malformed);
  }

  std::string_view text(RuntimeBytesReader& in, const std::string& malformed) const {
    const auto found = text_at(pool_, in.get<u32>());
    if (!found) throw std::runtime_error(malformed);
    return *found;
  }

  void read_blob(const Record& record, RuntimeBytesReader& in, std::span<const u8> body, std::size_t& total,
                 const std::string& malformed) {
    const u32 name = in.get<u32>();
    const i32 number = in.get<i32>();
    const u32 position = in.get<u32>(), size = in.get<u32>();
    const std::size_t start = record.start + record_header_bytes;
    // Each subtraction comes after the test that keeps it from wrapping. With start 66, position
    // 90 and a body of 30 bytes the offset is 24, so a size of up to 6 fits.
    const bool fits = position >= start && position - start <= body.size() && size <= body.size() - (position - start);
    // Rows may overlap, so the sums are limited as well: one account's blobs to its body, and
    // those of the whole image to most_bank_bytes.
    total += size;
    all_blobs_ += size;
    if (!fits || total > body.size() || all_blobs_ > most_bank_bytes) throw std::runtime_error(malformed);
    if (static_cast<i32>(name) < 0) {
      bank_open_blob_id(bank_, number);
    } else {
      const auto found = text_at(pool_, name);
      if (!found) throw std::runtime_error(malformed);
      bank_open_blob_name(bank_, *found);
    }
    // A blob that already exists keeps its cursor when opened, so writing has to be sent to the
    // start. The second seek leaves it ready to be read from there.
    bank_blob_seek(bank_, 0);
    bank_blob_write(bank_, body.subspan(position - start, size));
    bank_blob_seek(bank_, 0);
  }

  Bank& bank_;
  std::span<const u8> image_;
  std::vector<u8> pool_;
  std::size_t pool_start_ = 0, first_ = 0, all_blobs_ = 0;
};

std::optional<std::vector<u8>> read_whole_file(const std::filesystem::path& path) {
  const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file{platform::open_file(path, "rb"), std::fclose};
  if (!file || std::fseek(file.get(), 0, SEEK_END) != 0) return {};
  const long size = std::ftell(file.get());
  if (size < 0 || static_cast<std::size_t>(size) > most_bank_bytes) return {};
  std::rewind(file.get());
  std::vector<u8> bytes(static_cast<std::size_t>(size));
  // An empty file passes with no bytes; it is the header check that then refuses it.
  if (std::fread(bytes.data(), 1, bytes.size(), file.get()) != bytes.size()) return {};
  return bytes;
}

std::string described(const BankField& field) {
  char text[64];
  if (const i32* value = std::get_if<i32>(&field.value)) {
    std::snprintf(text, sizeof text, " is a whole number: %d (0x%08x)", *value, static_cast<u32>(*value));
    return text;
  }
  if (const f64* value = std::get_if<f64>(&field.value)) {
    return " is a real number: " + std::to_string(*value);
  }
  if (const std::string* value = std::get_if<std::string>(&field.value)) return " is text: \"" + *value + "\"";
  return " has no value or an unknown type";
}

}  // namespace

std::vector<u8> bank_write_image(const Bank& bank, std::string_view description, bool pack) {
  if (bank.accounts.empty()) return {};
  NamePool names;
  // Has to be the first text: it gets offset 0, and the description word at offset 8 of the zeroed
  // header is not set anywhere else.
  names.add(description);
  std::vector<u8> image(header_bytes);
  std::copy_n(magic, magic_bytes, image.begin());
  set_word(image, 16, header_bytes);
  set_word(image, 20, version);
  for (const BankAccount& account : bank.accounts) {
    write_account(image, account, names, pack);
    if (image.size() > most_bank_bytes || names.bytes.size() > most_bank_bytes) return {};
  }
  // Taken before the pool is appended, so the size so far is the pool's start.
  set_word(image, 12, static_cast<u32>(image.size()));
  // The names are packed where that helps even when `pack` is false.
  const std::vector<u8> packed = packed_if_shorter(names.bytes);
  image[24] = !packed.empty();
  const std::vector<u8>& pool = packed.empty() ? names.bytes : packed;
  image.insert(image.end(), pool.begin(), pool.end());
  return image;
}

std::string bank_read_image(Bank& bank, std::span<const u8> image, const ImageFilter& filter) {
  try {
    ImageReader{bank, image}.read(filter);
    return {};
  } catch (const std::runtime_error& error) {
    return error.what();
  }
}

bool bank_write_file(const Bank& bank, const std::filesystem::path& path, std::string_view description, bool audit) {
  if (audit && !bank.accounts.empty()) {
    const std::string name = path.filename().string(), text = bank_format_audit(bank);
    // Only the last ending is replaced: "slot.one.sav" gives "slot.one.cpa", and a name without a
    // dot just gets the ending. A failure here does not stop the bank from being written.
    platform::write_file_atomically(path.parent_path() / (name.substr(0, name.rfind('.')) + ".cpa"), text.data(),
                                    text.size());
  }
  const std::vector<u8> image = bank_write_image(bank, description, true);
  // An empty image is not written, so a bank without accounts answers false and leaves an existing
  // file alone.
  return !image.empty() && platform::write_file_atomically(path, image.data(), image.size());
}

std::string bank_read_file(Bank& bank, const std::filesystem::path& path, const ImageFilter& filter) {
  const auto bytes = read_whole_file(path);
  return bytes ? bank_read_image(bank, *bytes, filter) : "cannot read " + path.string();
}

std::string bank_format_audit(const Bank& bank) {
  constexpr const char* end = "\r\n";
  std::string text = std::string{"Saved-game bank contents"} + end + end;
  text += "Accounts in this bank: " + std::to_string(bank.accounts.size()) + end + end;
  for (const BankAccount& account : bank.accounts) {
    text += "Bank account \"" + account.name + "\"" + end + "{" + end;
    for (const BankField& field : account.fields) text += "   \"" + field.name + "\"" + described(field) + end;
    text += end;
    // Blobs without bytes are listed too, although the image leaves them out.
    for (const BankBlob& blob : account.blobs) {
      const std::string name = blob.named ? " \"" + blob.name + "\"" : " #" + std::to_string(blob.number);
      text += "   Data block" + name + " holds " + std::to_string(blob.bytes.size()) + " bytes" + end;
    }
    text += std::string{"}"} + end + end;
  }
  return text + "(end of listing)" + end;
}

}  // namespace zq::data::persist
