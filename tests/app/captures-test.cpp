// Pictures of a running match.
#include <algorithm>
#include <fstream>

#include "app/frontend/screen-loading.h"
#include "formats/pcx.h"
#include "match-mouse.h"

using namespace zq;
using namespace zq::app;

namespace {

// Presses the screenshot key twice in a running match, then checks the status text, the names of
// the files and the contents of the second. The pictures are found by searching the test's folder
// and are sorted by path, because a directory is walked in no set order and the checks go by
// index.
std::vector<std::filesystem::path> pictures_in(const std::filesystem::path& folder) {
  std::vector<std::filesystem::path> found;
  for (const auto& entry : std::filesystem::recursive_directory_iterator{folder})
    if (entry.path().extension() == ".pcx") found.push_back(entry.path());
  std::ranges::sort(found);
  return found;
}

}  // namespace

TEST_F(MatchMouse, AKeyTakesAPictureEachTime) {
  rebuild_surface(*runtime);
  for (int i = 0; i < 2; ++i) key(SDLK_F9, SDL_SCANCODE_F9, SDL_KMOD_LCTRL);
  EXPECT_EQ(runtime->state.status_text, "Saved screenshot");
  const auto pictures = pictures_in(folder.path());
  // Stops the test here if a picture is missing, as the lines below index both.
  ASSERT_EQ(pictures.size(), 2u);
  EXPECT_EQ(pictures[0].filename(), "SHOT0001.pcx");
  EXPECT_EQ(pictures[1].filename(), "SHOT0002.pcx");

  std::ifstream file{pictures[1], std::ios::binary};
  const std::vector<char> bytes{std::istreambuf_iterator<char>{file}, {}};
  const auto picture = decode_pcx({reinterpret_cast<const u8*>(bytes.data()), bytes.size()});
  ASSERT_TRUE(picture);
  EXPECT_EQ(picture.value->width, runtime->layout.canvas_width);
  EXPECT_EQ(picture.value->height, runtime->layout.canvas_height);
  // Looks for two neighbouring pixels that differ; a picture of a single colour has none.
  EXPECT_NE(std::ranges::adjacent_find(picture.value->indices, std::not_equal_to{}), picture.value->indices.end())
      << "it shows something";
}
