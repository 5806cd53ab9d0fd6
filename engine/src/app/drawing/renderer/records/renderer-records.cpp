/*
 * Turns the records into key and value pairs and back, and a sentinel into one line of text and
 * back. Strikes, failures and scale levels are written with a stamp, the adapter's name and then
 * the identity, and reading drops those whose stamp is not the current one. Reading is strict: an
 * entry that does not parse is left out and counted in `ignored`, and the rest still load. The
 * word tables serve both directions, so writer and reader must be changed together.
 */
#include "app/drawing/renderer/records/renderer-records.h"

#include <algorithm>
#include <charconv>

#include "app/drawing/renderer/driver-walk.h"

namespace zq::app::renderer_state {
namespace {

using Words = std::vector<std::string>;

template <class Code>
struct Word {
  Code code;
  std::string_view word;
};
// These words are the file's format: an entry with a changed word is no longer read. The empty
// word of `none` cannot be read back, as code_of refuses it.
constexpr Word<StrikeKind> strike_words[] = {
    {StrikeKind::none, ""},       {StrikeKind::create, "create"}, {StrikeKind::standard, "standard"},
    {StrikeKind::probe, "probe"}, {StrikeKind::path, "path"},     {StrikeKind::present, "present"},
    {StrikeKind::call, "call"},   {StrikeKind::lost, "lost"},     {StrikeKind::resets, "resets"},
    {StrikeKind::card, "card"}};
constexpr Word<RecordedFailure> failure_words[] = {
    {RecordedFailure::none, ""},     {RecordedFailure::stopped, "stopped"}, {RecordedFailure::present, "present"},
    {RecordedFailure::call, "call"}, {RecordedFailure::lost, "lost"},       {RecordedFailure::resets, "resets"},
    {RecordedFailure::card, "card"}};
constexpr Word<SentinelStage> sentinel_words[] = {
    {SentinelStage::create, "create"}, {SentinelStage::standard, "standard"},
    {SentinelStage::probe, "probe"},   {SentinelStage::accelerated, "accelerated"},
    {SentinelStage::path, "path"},     {SentinelStage::running, "running"}};
constexpr Word<AcceleratedPath> path_words[] = {{AcceleratedPath::magnify, "magnify"},
                                                {AcceleratedPath::prescale, "prescale"},
                                                {AcceleratedPath::blend, "blend"},
                                                {AcceleratedPath::full, "full"}};
constexpr std::string_view unknown_adapter = "unknown", told_word = "told", software_driver = "software";

template <class Code, std::size_t count>
std::string_view word_of(const Word<Code> (&words)[count], Code code) {
  // The result of the search is used unchecked, so each code needs a row in its table. A new enum
  // value without one would read past the end.
  return std::ranges::find(words, code, &Word<Code>::code)->word;
}

template <class Code, std::size_t count>
std::optional<Code> code_of(const Word<Code> (&words)[count], std::string_view word) {
  const auto* found = std::ranges::find(words, word, &Word<Code>::word);
  if (word.empty() || found == std::end(words)) return {};
  return found->code;
}

// Words with single spaces between them; none for anything else.
std::optional<Words> split_words(std::string_view text) {
  // Bytes above 0x7F pass, so an adapter's name may hold UTF-8. The cast keeps them from counting
  // as negative where char is signed.
  if (std::any_of(text.begin(), text.end(), [](char c) { return static_cast<u8>(c) < 0x20 || c == 0x7F; })) return {};
  Words words;
  // The bound includes the size itself, so that an empty text or a space at the end gives an empty
  // word and is refused. A result therefore holds at least one word, and callers may use front()
  // and back() without asking.
  for (std::size_t start = 0; start <= text.size();) {
    const std::size_t end = std::min(text.find(' ', start), text.size());
    if (end == start) return {};
    words.emplace_back(text.substr(start, end - start));
    start = end + 1;
  }
  return words;
}

std::string join(const Words& words, std::size_t first, std::size_t end) {
  std::string text;
  for (std::size_t i = first; i < end; ++i) text.append(i > first ? " " : "").append(words[i]);
  return text;
}

// Writing, reading and comparing strikes all ask here whether `detail` counts. A kind added here
// gets one more word in the file, before the stamp.
bool has_detail(StrikeKind kind) {
  return kind == StrikeKind::present || kind == StrikeKind::call || kind == StrikeKind::card;
}

std::string format_strike(const Strike& strike) {
  std::string text{word_of(strike_words, strike.kind)};
  if (has_detail(strike.kind)) text += " " + strike.detail;
  if (strike.kind == StrikeKind::path) text.append(" ").append(word_of(path_words, strike.path));
  return text;
}

std::string format_trial(const Trial& trial) {
  // Every stage but `path` is written as "probe", and parse_trial gives `accelerated` for that
  // word.
  if (trial.stage != SentinelStage::path) return "probe " + trial.driver;
  return std::string{"path "}.append(word_of(path_words, trial.path)).append(" ").append(trial.driver);
}

// "path blend opengl" gives the stage `path` with `blend` for the driver opengl, and "probe
// opengl" gives `accelerated`. The driver is the last word in both forms, so it can be checked
// before the form is known.
std::optional<Trial> parse_trial(std::string_view text) {
  const auto words = split_words(text);
  if (!words || !valid_driver_name(words->back())) return {};
  if (words->size() == 2 && words->front() == "probe") return Trial{SentinelStage::accelerated, {}, words->back()};
  if (words->size() != 3 || words->front() != "path") return {};
  const auto path = code_of(path_words, (*words)[1]);
  return path ? std::optional{Trial{SentinelStage::path, *path, words->back()}} : std::nullopt;
}

// The records of one driver that the file may hold, each under a key of its own.
struct FailureKey {
  std::string_view prefix;
  FailureRecord DriverRecords::*record;
  // The spaces at both ends let a search for " lost " match whole words alone.
  std::string_view allowed;  // failures, between spaces
};
// A failure that is a known word but not listed for its key is refused: "card" counts under
// "full-unusable." and nowhere else.
constexpr FailureKey failure_keys[] = {
    {"failed-driver.", &DriverRecords::failed_driver, " stopped present lost resets "},
    {"accelerated-unusable.", &DriverRecords::accelerated_unusable, " stopped call lost resets "},
    {"full-unusable.", &DriverRecords::full_unusable, " stopped card "}};
constexpr std::string_view strike_prefix = "strike.", scale_prefix = "scale-level.";
constexpr char native_density_key[] = "native-density";

std::optional<u32> digits_up_to(std::string_view text, u32 most) {
  u32 value = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
  // The whole text must be digits: from_chars stops at the first other character, and `end` then
  // falls short. It takes no sign for an unsigned value, and reports an error for empty text or
  // overflow.
  return error == std::errc{} && end == text.data() + text.size() && value <= most ? std::optional{value}
                                                                                   : std::nullopt;
}

// Seconds, with up to three places.
std::optional<u32> parse_milliseconds(std::string_view text) {
  constexpr u32 most_seconds = 1000;
  const std::size_t point = text.find('.');
  std::string places{point == text.npos ? "0" : text.substr(point + 1)};
  if (places.empty() || places.size() > 3) return {};
  // Filled up on the right, since these are decimal places: "1.5" becomes 500 thousandths and so
  // 1500, "1.05" becomes 050 and so 1050. A point with nothing after it was refused above.
  places.resize(3, '0');
  const auto seconds = digits_up_to(text.substr(0, point), most_seconds), rest = digits_up_to(places, 999);
  // 1000 seconds is the very top: "1000.0" passes, "1000.001" does not.
  if (!seconds || !rest || (*seconds == most_seconds && *rest)) return {};
  return *seconds * 1000 + *rest;
}

std::string format_milliseconds(u32 time) {
  // Adding 1000 and cutting off the first digit keeps the leading zeros: 2005 gives "2." and, from
  // "1005", "005".
  return std::to_string(time / 1000) + "." + std::to_string(1000 + time % 1000).substr(1);
}

// Does its work in the constructor, after which take_records moves the result out, so that may be
// called once. It keeps a view of the identity, whose text must outlive it.
class Reader {
 public:
  Reader(const Values& values, std::string_view identity) : identity_(identity) {
    // The adapter is looked up ahead of the loop because stamps are compared with it. The map goes
    // by key order, in which "accelerated-unusable." comes before "adapter".
    const auto adapter = values.find("adapter");
    if (adapter != values.end()) records_.adapter = normalise_adapter(adapter->second);
    for (const auto& [key, value] : values)
      if (key != "adapter" && !take(key, value)) ++records_.ignored;
    std::erase_if(records_.drivers, [](const DriverRecords& driver) { return driver.empty(); });
  }
  Records take_records() { return std::move(records_); }

 private:
  bool take(std::string_view key, std::string_view value) {
    // A trial has no stamp, so it is taken whatever the adapter or the identity.
    if (key == "trial") return (records_.trial = parse_trial(value)).has_value();
    const auto words = split_words(value);
    if (!words) return false;
    if (key == native_density_key) return take_native_density(*words);
    if (key.starts_with(scale_prefix)) return take_scale_level(key.substr(scale_prefix.size()), *words);
    if (key.starts_with(strike_prefix)) return take_strike(key.substr(strike_prefix.size()), *words);
    for (const FailureKey& kind : failure_keys)
      if (key.starts_with(kind.prefix)) return take_failure(kind, key.substr(kind.prefix.size()), *words);
    return false;
  }

  // The adapter's words and then the identity, from `first` on.
  bool stamped(const Words& words, std::size_t first, std::size_t end) const {
    // An adapter's name may have several words, so the identity is found from the end. In "stopped
    // Some Card 1.2", with `first` 1 and `end` 4, word 3 is the identity and words 1 and 2 are the
    // adapter. The stamp needs at least two words.
    const std::string_view adapter = records_.adapter.empty() ? unknown_adapter : std::string_view{records_.adapter};
    return end >= first + 2 && words[end - 1] == identity_ && join(words, first, end - 1) == adapter;
  }

  bool take_native_density(const Words& words) {
    if (words.size() != 2 || !valid_driver_name(words[0]) || !valid_identity(words[1])) return false;
    // The identity is kept as it was read, not compared with the reader's own.
    records_.native_density = NativeDensity{words[0], words[1]};
    return true;
  }

  bool take_scale_level(std::string_view driver, const Words& words) {
    constexpr u32 highest_level = 15;
    const auto level = digits_up_to(words.front(), highest_level), time = parse_milliseconds(words.back());
    // The level comes first and the time last, with the stamp between, as in "7 Some Card 1.2
    // 0.350". The entry is asked for after all the checks, so that a refused value adds no driver.
    DriverRecords* records = level && time && stamped(words, 1, words.size() - 1) ? entry(driver) : nullptr;
    if (records) records->scale_level = ScaleLevel{static_cast<u8>(*level), *time};
    return records;
  }

  bool take_strike(std::string_view driver, const Words& words) {
    const auto kind = code_of(strike_words, words.front());
    if (!kind) return false;
    Strike strike{*kind};
    std::size_t first = 1;
    if (has_detail(*kind) || *kind == StrikeKind::path) {
      if (words.size() < 2) return false;
      const auto path = code_of(path_words, words[1]);
      // The second word is a detail or a path, depending on the kind. A detail must have the form
      // of a driver name, which makes it a single word.
      if (has_detail(*kind) ? !valid_driver_name(words[1]) : !path) return false;
      if (has_detail(*kind)) {
        strike.detail = words[1];
      } else {
        strike.path = *path;
      }
      // The stamp begins one word later when a detail or path stands before it.
      first = 2;
    }
    if (!stamped(words, first, words.size())) return false;
    DriverRecords* records = entry(driver);
    if (records) records->strike = strike;
    return records;
  }

  bool take_failure(const FailureKey& kind, std::string_view driver, const Words& words) {
    const auto failure = code_of(failure_words, words.front());
    if (!failure || kind.allowed.find(" " + words.front() + " ") == kind.allowed.npos) return false;
    // The shortest entry with the mark has four words: failure, adapter, identity, "told". With
    // three, the last is the identity, even if it happens to read the same.
    const bool told = words.size() > 3 && words.back() == told_word;
    if (!stamped(words, 1, words.size() - told)) return false;
    // A file cannot mark the software driver as failed; such an entry is ignored.
    if (kind.record == &DriverRecords::failed_driver && driver == software_driver) return false;
    DriverRecords* records = entry(driver);
    if (records) records->*kind.record = {*failure, told};
    return records;
  }

  // Finds the driver or adds it; null for a bad name or a 65th driver, and the caller then refuses
  // the value. Adding may move the vector, so a pointer is good only until the next call.
  DriverRecords* entry(std::string_view name) {
    constexpr std::size_t most_drivers = 64;
    if (!valid_driver_name(name)) return nullptr;
    auto& drivers = records_.drivers;
    const auto found =
        std::find_if(drivers.begin(), drivers.end(), [&](const auto& driver) { return driver.name == name; });
    if (found != drivers.end()) return &*found;
    if (drivers.size() == most_drivers) return nullptr;
    drivers.push_back({.name = std::string{name}});
    return &drivers.back();
  }

  std::string_view identity_;
  Records records_;
};

}  // namespace

// Compares a path or a detail only for the kinds that use it, so a value left over in the other
// field makes no difference.
bool same_strike(const Strike& a, const Strike& b) {
  return a.kind == b.kind && (a.kind != StrikeKind::path || a.path == b.path) &&
         (!has_detail(a.kind) || a.detail == b.detail);
}

Values format_records(const Records& records, std::string_view identity) {
  Values values;
  if (!records.adapter.empty()) values["adapter"] = records.adapter;
  if (records.trial) values["trial"] = format_trial(*records.trial);
  if (const auto& density = records.native_density)
    values[native_density_key] = density->driver + " " + density->identity;
  // Without an adapter "unknown" is written, the same word that stamped() expects, so such records
  // can be read again. A known name must already have the form that normalise_adapter gives:
  // double spaces would make split_words refuse every stamped entry.
  std::string stamp = records.adapter.empty() ? std::string{unknown_adapter} : records.adapter;
  stamp.append(" ").append(identity);
  for (const DriverRecords& driver : records.drivers) {
    if (driver.strike.kind != StrikeKind::none)
      values[std::string{strike_prefix} + driver.name] = format_strike(driver.strike) + " " + stamp;
    if (const auto& scale = driver.scale_level) {
      values[std::string{scale_prefix} + driver.name] =
          std::to_string(scale->level) + " " + stamp + " " + format_milliseconds(scale->milliseconds);
    }
    for (const FailureKey& kind : failure_keys) {
      const FailureRecord& record = driver.*kind.record;
      if (!record) continue;
      std::string& value = values[std::string{kind.prefix} + driver.name];
      value.append(word_of(failure_words, record.failure)).append(" ").append(stamp);
      if (record.told) value.append(" ").append(told_word);
    }
  }
  return values;
}

Records parse_records(const Values& values, std::string_view identity) {
  return Reader{values, identity}.take_records();
}

std::string format_sentinel(const Sentinel& sentinel) {
  std::string text{word_of(sentinel_words, sentinel.stage)};
  if (sentinel.stage == SentinelStage::path) text.append(" ").append(word_of(path_words, sentinel.path));
  text += " " + sentinel.driver;
  // Helpers are left out for a path, where parse_sentinel accepts exactly three words. Otherwise
  // they follow as one word, as in "standard software via opengl,vulkan".
  if (sentinel.stage == SentinelStage::path || sentinel.via.empty()) return text;
  for (std::size_t i = 0; i < sentinel.via.size(); ++i) text.append(i ? "," : " via ").append(sentinel.via[i]);
  return text;
}

std::optional<Sentinel> parse_sentinel(std::string_view text) {
  constexpr std::size_t most_helpers = 16;
  const auto words = split_words(text);
  const auto stage = words ? code_of(sentinel_words, words->front()) : std::nullopt;
  if (!stage || words->size() < 2) return {};
  if (*stage == SentinelStage::path) {
    const auto path = code_of(path_words, (*words)[1]);
    if (words->size() != 3 || !path || !valid_driver_name(words->back())) return {};
    return Sentinel{*stage, *path, words->back()};
  }
  if (!valid_driver_name((*words)[1])) return {};
  Sentinel sentinel{*stage, {}, (*words)[1]};
  if (words->size() == 2) return sentinel;
  if (words->size() != 4 || (*words)[2] != "via") return {};
  const std::string& list = words->back();
  sentinel.via = split_driver_list(list);
  // Commas plus one is the number of items the list claims. "a,,b" claims three, so a split that
  // yields two makes the whole sentinel invalid.
  const auto items = static_cast<std::size_t>(std::count(list.begin(), list.end(), ',')) + 1;
  const bool sound = items == sentinel.via.size() && items <= most_helpers &&
                     std::all_of(sentinel.via.begin(), sentinel.via.end(), valid_driver_name);
  return sound ? std::optional{sentinel} : std::nullopt;
}

std::string normalise_adapter(std::string_view name) {
  constexpr std::size_t most_bytes = 256;
  std::string text;
  for (const char c : name) {
    // Control characters count as spaces and runs of them become one, so that the name comes
    // through split_words and join unchanged.
    const bool space = static_cast<u8>(c) < 0x21 || c == 0x7F;
    if (!space) {
      text += c;
    } else if (!text.empty() && text.back() != ' ') {
      text += ' ';
    }
  }
  if (text.size() > most_bytes) {
    // The cut must not split a UTF-8 character. If one fills bytes 255 to 257, byte 256 is a
    // continuation byte, so `end` goes back to 255 and the whole character is dropped.
    std::size_t end = most_bytes;
    while (end && (static_cast<u8>(text[end]) & 0xC0) == 0x80) --end;
    text.resize(end);
  }
  while (text.ends_with(' ')) text.pop_back();
  // Never empty, so a stamp has at least one word for the adapter.
  return text.empty() ? std::string{unknown_adapter} : text;
}

bool valid_identity(std::string_view identity) {
  constexpr std::size_t most_bytes = 64;
  // A space would break the stamp, which takes exactly one word for the identity.
  return !identity.empty() && identity.size() <= most_bytes && identity.find(' ') == identity.npos;
}

// Leaves out spaces and commas, so a name stays one word in an entry and one item in a list of
// helpers.
bool valid_driver_name(std::string_view name) {
  constexpr std::size_t most_bytes = 64;
  return !name.empty() && name.size() <= most_bytes && std::all_of(name.begin(), name.end(), [](char c) {
    return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9') || c == '_' || c == '-';
  });
}

}  // namespace zq::app::renderer_state
