/*
 * Looks up sequences in a GAF archive by name and gathers those of further files into one archive.
 * A path that can't be read or parsed goes into the run's set of failed files, so a later call
 * returns before opening it and nothing is told twice.
 */
#include "app/core/painting/sprite-files.h"

#include <algorithm>
#include <cstdio>
#include <exception>
#include <iterator>

#include "app/core/runtime/runtime.h"
#include "assets/store/asset-store.h"
#include "base/ascii.h"

namespace zq::app {

const formats::gaf::Sequence* gaf_sequence(const formats::gaf::Archive& archive, std::string_view name) {
  const auto found = std::ranges::find_if(archive.sequences, [&](const formats::gaf::Sequence& sequence) {
    return base::same_letters(sequence.name, name);
  });
  return found == archive.sequences.end() ? nullptr : &*found;
}

void append_gaf_file(Runtime& runtime, formats::gaf::Archive& archive, const std::string& path) {
  auto& failed = runtime.state.failed_sprite_files;
  // Spellings of a path that differ only in case share one entry among the failed files.
  const std::string key = base::lower(path);
  if (failed.contains(key)) return;
  const auto give_up = [&](const char* what, const char* why) {
    failed.insert(key);
    std::fprintf(stderr, "match HUD GAF '%s' %s: %s\n", path.c_str(), what, why);
  };
  try {
    const auto file = runtime.assets.try_read(path);
    if (!file) {
      failed.insert(key);
      return;
    }
    auto parsed = formats::gaf::parse(file->bytes, formats::gaf::PixelData::decode, 65535);
    if (!parsed) return give_up("parse failed", parsed.error.message);
    // Success isn't remembered: a second call with the same path appends its sequences again, and
    // `gaf_sequence` still finds the earlier ones.
    std::ranges::move(parsed.value->sequences, std::back_inserter(archive.sequences));
  } catch (const std::exception& error) {
    give_up("unavailable", error.what());
  }
}

}  // namespace zq::app
