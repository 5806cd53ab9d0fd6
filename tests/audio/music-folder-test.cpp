/*
 * Fills temporary folders with small files and checks which of them become the tracks of a disc.
 * Three ways of scanning share one table of cases, since they return the same `MusicDisc`. Its
 * `tracks` are indexed by track number, so entries 0 and 1 stay empty and music begins at 2. The
 * files hold no music: the scan goes by names and sizes.
 */
#include "audio/music/music-folder.h"

#include <gmock/gmock.h>

#include "support/command.h"
#include "support/places.h"

using namespace zq;
using namespace zq::audio;
using testing::ElementsAreArray;
using Names = std::vector<std::string>;

namespace {

void add_files(const test::TemporaryFolder& folder, const Names& names) {
  for (const auto& name : names) test::write_file(folder / name, std::vector<u8>(name.size()));
}

Names names_of(const MusicDisc& disc) {
  Names names;
  for (const auto& track : disc.tracks) names.push_back(track.filename().string());
  return names;
}

}  // namespace

TEST(MusicFolder, FilesBecomeTracks) {
  // The first scan takes numbers with or without a leading zero and stops at the first gap:
  // without a 4, track 5 is dropped. The numbered scan insists on 1.mp3 and plain MP3 names. The
  // folder scan takes any MP3 in text order, so 10 comes before 9.
  const struct {
    MusicDisc (*scan)(const std::filesystem::path&);
    Names files, tracks;
  } cases[] = {
      {music_disc_scan,
       {"02.mp3", "3.OGG", "04.flac", "05.txt", "1.mp3", "100.mp3"},
       {"", "", "02.mp3", "3.OGG", "04.flac"}},
      {music_disc_scan, {"2.mp3", "02.ogg", "02.wav", "3.wav", "5.mp3"}, {"", "", "2.mp3", "3.wav"}},
      {music_disc_scan, {"03.mp3", "track02.mp3"}, {}},
      {music_disc_scan_numbered, {"1.mp3", "2.mp3", "3.MP3", "04.mp3"}, {"", "", "2.mp3", "3.MP3"}},
      {music_disc_scan_numbered, {"2.mp3", "3.mp3"}, {}},
      {music_disc_scan_numbered, {"1.mp3", "2.ogg"}, {}},
      {music_disc_scan_folder,
       {"b.MP3", "a_b.mp3", "A.mp3", "a.mp3", "9.mp3", "10.mp3", "c.txt"},
       {"", "", "10.mp3", "9.mp3", "A.mp3", "a.mp3", "a_b.mp3", "b.MP3"}},
      {music_disc_scan_folder, {}, {}},
  };
  for (const auto& c : cases) {
    const test::TemporaryFolder folder;
    add_files(folder, c.files);
    // A folder with the name of a track must not count as one, which matters most to the scan that
    // takes any name.
    std::filesystem::create_directory(folder / "06.mp3");
    const MusicDisc disc = c.scan(folder.path());
    EXPECT_THAT(names_of(disc), ElementsAreArray(c.tracks));
    // Five entries give 4 as the last track; an empty disc gives 0 and not -1.
    EXPECT_EQ(disc.last_track, static_cast<i32>(std::max<std::size_t>(c.tracks.size(), 1)) - 1);
    EXPECT_EQ(disc.disc_id == 0, c.tracks.empty());
    EXPECT_EQ(disc.folder, folder.path());
  }
  EXPECT_EQ(music_disc_scan("/no/such/folder").last_track, 0);
}

TEST(MusicFolder, HoldsUpToNinetyEight) {
  const test::TemporaryFolder folder;
  Names names;
  // Of these 120 files 98 fit into tracks 2 to 99, so the last is 100 + 97 = 197.
  for (int i = 100; i < 220; ++i) names.push_back(std::to_string(i) + ".mp3");
  add_files(folder, names);
  const MusicDisc disc = music_disc_scan_folder(folder.path());
  EXPECT_EQ(disc.last_track, 99);
  EXPECT_EQ(disc.tracks.back().filename(), "197.mp3");
}

TEST(MusicFolder, DiscsAreToldApartByTheSizesOfTheirFiles) {
  const test::TemporaryFolder a, b;
  test::write_file(a / "2.mp3", {1, 2, 3});
  // Name, type and content differ from the other folder; only the size of three bytes is equal.
  test::write_file(b / "02.ogg", {4, 5, 6});
  const u32 id = music_disc_scan(a.path()).disc_id;
  EXPECT_EQ(music_disc_scan(b.path()).disc_id, id);
  test::write_file(b / "02.ogg", {4, 5});
  EXPECT_NE(music_disc_scan(b.path()).disc_id, id);
}

TEST(MusicFolder, IsFoundInAnyCase) {
  const test::TemporaryFolder root;
  // A plain file of that name is no music folder, so the answer is the default path, which need
  // not exist.
  test::write_file(root / "MUSIC", {});
  EXPECT_EQ(music_disc_directory(root.path()), root / "music");
  std::filesystem::create_directory(root / "Music");
  EXPECT_EQ(music_disc_directory(root.path()), root / "Music");
}
