// Fonts, loaded by name from the game's files.
#include <string>

#include "assets/store/asset-store.h"
#include "formats/fnt.h"

namespace zq::formats::fnt {
namespace {

using base::bytes::DecodeCode;
using base::bytes::DecodeError;
using Parser = Result<Font> (*)(std::span<const u8>);

// A file the store doesn't give becomes not_found, the code by which load_named_fnt knows that it
// may look elsewhere.
Result<Font> load(const AssetStore& store, std::string_view path, Parser parse) {
  const auto file = store.try_read(path);
  if (!file) return DecodeError{DecodeCode::not_found, 0, "missing font file"};
  return parse(file->bytes);
}

}  // namespace

Result<Font> load_fnt(const AssetStore& store, std::string_view path) { return load(store, path, parse_fnt); }
Result<Font> load_gaf(const AssetStore& store, std::string_view path) { return load(store, path, parse_gaf); }

Result<Font> load_named_fnt(const AssetStore& store, std::string_view name, std::string_view language) {
  const std::string file = "/" + std::string(name) + ".fnt";
  if (!language.empty()) {
    auto font = load_fnt(store, "fonts-" + std::string(language) + file);
    // Only a missing file leads on to the common folder; a damaged one is answered with its own
    // error. For "de" and "big" the order is "fonts-de/big.fnt", then "fonts/big.fnt".
    if (font || font.error.code != DecodeCode::not_found) return font;
  }
  return load_fnt(store, "fonts" + file);
}

}  // namespace zq::formats::fnt
