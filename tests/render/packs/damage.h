// A sound pack with one thing changed, and what its loader says to that.
#pragma once

#include <gtest/gtest.h>

#include "support/folder-tree.h"
#include "support/places.h"

namespace kry::render {

using zq::test::TemporaryFolder;
using zq::test::Tree;
using zq::test::write_tree;

struct Damage {
  std::string from, to;  // the first place where `from` stands
  std::string refusal;   // empty: still accepted
};

// `load` is given the folder and answers the error text.
template <class Load>
void expect_refusals(const Tree& sound, const std::string& file, std::initializer_list<Damage> damages, Load load) {
  for (const Damage& damage : damages) {
    Tree files = sound;
    const std::size_t at = files.at(file).find(damage.from);
    ASSERT_NE(at, std::string::npos) << damage.from;
    files[file].replace(at, damage.from.size(), damage.to);
    const TemporaryFolder folder;
    write_tree(folder.path(), files);
    EXPECT_EQ(load(folder.path()), damage.refusal) << damage.from << " -> " << damage.to;
  }
}

// Wherever the file ends before its last sign, it is refused.
template <class Load>
void expect_cuts_refused(const Tree& sound, const std::string& file, Load load) {
  const TemporaryFolder folder;
  write_tree(folder.path(), sound);
  const std::string& whole = sound.at(file);
  for (std::size_t size = 0; size <= whole.find_last_not_of('\n'); ++size) {
    write_tree(folder.path(), {{file, whole.substr(0, size)}});
    EXPECT_NE(load(folder.path()), "") << file << " cut to " << size;
  }
}

// The same with a file or folder of the pack moved out of it, and a link left in its place.
template <class Load>
std::string load_with_link_out(const Tree& sound, const std::string& name, Load load) {
  const TemporaryFolder folder;
  write_tree(folder / "pack", sound);
  std::filesystem::rename(folder / "pack" / name, folder / "pack-outside");
  std::filesystem::create_symlink(folder / "pack-outside", folder / "pack" / name);
  return load(folder / "pack");
}

}  // namespace kry::render
