/*
 * Checks the icon that the program carries: it decodes to 256 pixels square, and visible_part cuts
 * off its transparent border. Pictures of another kind are refused with an error, and the icon
 * stays empty.
 */
#include "app/core/window/window-icon.h"

#include <gtest/gtest.h>

#include "formats/pictures/png.h"

using namespace zq;
using namespace zq::app;

TEST(WindowIcon, IsReadFromTheProgramItself) {
  WindowIcon icon;
  std::string error;
  ASSERT_TRUE(decode_window_icon(window_icon_png(), icon, error)) << error;
  EXPECT_EQ(icon.width, 256u);
  const WindowIcon part = visible_part(icon);
  EXPECT_LT(part.width, icon.width);
  EXPECT_GT(part.width, 200u);
  std::fill(icon.pixels.begin(), icon.pixels.end(), u8{0});
  EXPECT_EQ(visible_part(icon).width, 0u);
  // The alpha byte of the pixel at column 10, row 20. An alpha of 1 already counts as visible, so
  // the cut leaves this one pixel with its four bytes.
  icon.pixels[(20 * 256 + 10) * 4 + 3] = 1;
  EXPECT_EQ(visible_part(icon).pixels, (std::vector<u8>{0, 0, 0, 1}));
}

TEST(WindowIcon, RefusesOtherPictures) {
  const auto png = [](u32 side, formats::png::ColorType type) {
    const std::size_t pixel_bytes = type == formats::png::ColorType::rgba ? 4 : 3;
    std::vector<u8> pixels(side * side * pixel_bytes), file;
    formats::png::Image image;
    image.width = image.height = side;
    image.color_type = type;
    image.pixels = pixels;
    EXPECT_TRUE(formats::png::write(image, file));
    return file;
  };
  const auto whole = window_icon_png();
  // Each made picture breaks one rule only: the first has the right size but no alpha, the second
  // has alpha but the wrong size. For the file cut in half any message will do, which the nullptr
  // stands for.
  const struct {
    std::vector<u8> file;
    const char* error;
  } cases[] = {
      {{}, "not a PNG file"},
      {png(256, formats::png::ColorType::rgb), "not an 8-bit RGBA image"},
      {png(128, formats::png::ColorType::rgba), "not 256 by 256 pixels"},
      {{whole.begin(), whole.begin() + static_cast<std::ptrdiff_t>(whole.size() / 2)}, nullptr},
  };
  for (const auto& c : cases) {
    WindowIcon icon;
    std::string error;
    EXPECT_FALSE(decode_window_icon(c.file, icon, error));
    EXPECT_FALSE(error.empty());
    EXPECT_TRUE(!c.error || error == c.error) << error;
    EXPECT_TRUE(icon.pixels.empty());
  }
}
