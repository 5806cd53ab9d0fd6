// Fixture game: files of the game that is generated beside the programs, as samples.
#pragma once

#include "assets/store/asset-store.h"
#include "support/places.h"

namespace zq::test {

inline std::vector<u8> fixture_file(const char* name) {
  AssetStore store{program_folder() / "Content", 16384};
  store.mount(program_folder() / "Content/content.hpi");
  return store.read(name).bytes;
}

}  // namespace zq::test
