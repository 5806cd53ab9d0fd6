/*
 * Checks how surfaces are copied, clipped and described, and how a display context puts a frame
 * together from its active surface, cursor and palette. Small pictures are compared as text,
 * larger ones by single bytes. Calls without a context argument, such as draw_frame(), work on the
 * context that a TestDisplay has bound, so one must be alive by then.
 */
#include <gtest/gtest.h>

#include "test-display.h"

namespace zq::present {
namespace {

using test::picture;
using test::text_of;

TEST(Surface, CopiesClipToTheDestinationAndMinusTheOrigin) {
  auto from = create_surface(10, 10);
  for (std::size_t i = 0; i < 100; ++i) from.storage[i] = static_cast<u8>(i);
  auto to = create_surface(5, 5);
  // Colours are indexes, so 23 is column 3 of row 2, the pixel that -3, -2 moves into the corner.
  // 67 is column 7 of row 6.
  copy_surface_clipped(to.surface, from.surface, -3, -2);
  EXPECT_EQ(to.storage[0], 23);
  EXPECT_EQ(to.storage[24], 67);

  to = create_surface(5, 5);
  copy_surface_clipped(to.surface, from.surface, 5, 0);
  EXPECT_EQ(to.storage, std::vector<u8>(25));

  from.surface.origin_x = 4;
  from.surface.origin_y = 2;
  // Minus the origin, the corner lands at 7 - 4 = 3 and 6 - 2 = 4, so two pixels of the first row
  // fit.
  blit_surface(&to.surface, &from.surface, 7, 6);
  EXPECT_EQ(to.storage[4 * 5 + 3], 0);  // its upper left pixel, which is 0
  EXPECT_EQ(to.storage[4 * 5 + 4], 1);
}

TEST(Surface, KeyedCopiesLeaveTheKeyOut) {
  auto to = picture({"111", "111"});
  copy_surface_keyed(to.surface, picture({"2.2", ".2."}).surface, 0, 0, 0);
  EXPECT_EQ(text_of(to.surface), "212\n121\n");
}

TEST(Surface, SpritesTakeThePitchAsWidth) {
  Surface surface;
  std::vector<u8> pixels(640 * 2);
  init_surface(surface, 638, 2, 640, pixels.data());
  Sprite sprite;
  sprite_from_surface(sprite, surface);
  // Columns 638 and 639 lie outside the surface's width but belong to the sprite.
  EXPECT_EQ(sprite.width, 640);
  EXPECT_EQ(sprite.key, 255);
  EXPECT_EQ(surface_band(surface), std::pair(INT32_MIN, INT32_MAX));
}

TEST(Surface, SizesBelowOneAndTooManyPixelsGiveNoPixels) {
  const auto flat = create_surface(0, 5);
  EXPECT_EQ(flat.surface.height, 5);
  EXPECT_EQ(flat.surface.pixels, nullptr);
  EXPECT_TRUE(to_rgb(flat.surface, {}).empty());
  // 5000 * 5000 = 25 million pixels are too many and give an empty sprite.
  EXPECT_EQ(create_two_plane_sprite(5000, 5000).sprite.width, 0);
  EXPECT_EQ(create_two_plane_sprite(-1, 5).sprite.pixels, nullptr);
}

TEST(Surface, PalettesAreReadInWholeEntries) {
  // Seven bytes hold one entry of four; the three left over are dropped.
  const std::vector<u8> bytes{1, 2, 3, 4, 5, 6, 7};
  const Palette palette = palette_from_bytes(bytes);
  EXPECT_EQ(palette[0], (PaletteEntry{1, 2, 3, 4}));
  EXPECT_EQ(palette[1], PaletteEntry{});
}

TEST(SurfaceDeathTest, ABandStopsWhatWouldRunPastIt) {
  auto to = create_surface(4, 4);
  set_surface_band(to.surface, 1, 2);
  // The statement runs in a child process, so this one goes on after the abort.
  EXPECT_DEATH(copy_surface_clipped(to.surface, to.surface, 0, 0), "surface copies do not honour a surface's band");
}

TEST(DisplayContext, DrawsOnTheActiveSurfaceAndPresentsWithItsCursor) {
  test::TestDisplay display{6, 3};
  struct Frame {
    std::string text;
    i32 pitch = 0;
  } frame;
  display.context.user_data = &frame;
  display.context.present_hook = [](void* user, const u8* pixels, i32 pitch, i32 width, i32 height, const Palette&) {
    Surface surface;
    // Rows arrive 8 bytes apart for 6 columns, so the pitch has to be handed on. text_of() just
    // reads, so casting the const away changes nothing.
    init_surface(surface, width, height, pitch, const_cast<u8*>(pixels));
    *static_cast<Frame*>(user) = {text_of(surface), pitch};
  };
  auto active = create_surface(6, 3);
  set_active_surface(&active.surface);
  const auto four = picture({"12", "34"});
  blit_surface(nullptr, &four.surface, 1, 1);
  EXPECT_EQ(text_of(active.surface), "......\n.12...\n.34...\n");

  auto arrow = create_sprite(2, 1);
  arrow.storage = {7, 0};
  arrow.sprite.pixels = arrow.storage.data();
  auto below = create_surface(2, 1);
  display.context.cursor_sprite = &arrow.sprite;
  display.context.cursor_save = &below.surface;
  display.context.cursor_enabled = true;
  display.context.cursor_x = 1;
  display.context.cursor_y = 1;
  draw_frame();
  EXPECT_EQ(frame.text, "......\n.12...\n.34...\n") << "hidden";
  EXPECT_EQ(frame.pitch, 8);

  // cursor_enabled alone does not show the cursor. Once visible, the 7 covers the 1 while the 0
  // lets the 2 through, and cursor_save gets both pixels from below.
  set_cursor_overlay_visible(true);
  draw_frame();
  EXPECT_EQ(frame.text, "......\n.72...\n.34...\n");
  EXPECT_EQ(below.storage, (std::vector<u8>{1, 2}));
}

TEST(DisplayContext, GammaBrightensWhatIsHandedIn) {
  DisplayContext context;
  context.gamma = 1.5f;
  Palette out{};
  const PaletteEntry entries[7] = {{200, 100, 0, 9}};
  // 250 + 7 = 257 runs past the 256 entries, so none of them is taken.
  EXPECT_FALSE(apply_palette_entries(context, entries, 250, 7, out));
  EXPECT_TRUE(apply_palette_entries(context, entries, 250, 0, out));
  EXPECT_EQ(out, Palette{});
  EXPECT_TRUE(apply_palette_entries(context, entries, 250, 1, out));
  // 200 * 1.5 = 300 is held at 255, and the fourth byte is dropped.
  EXPECT_EQ(out[250], (PaletteEntry{255, 150, 0, 0}));
  // The result must come from the entries as handed in: 255 / 1.5 would give 170, not 200.
  set_palette_gamma(context, 1, out);
  EXPECT_EQ(out[250], (PaletteEntry{200, 100, 0, 0}));
}

TEST(DisplayContext, ChangingTheSizeKeepsTheStandardPictureInUse) {
  test::TestDisplay display{800, 600};
  OffscreenSurface offscreen{{}, {}, false, 800, 600};
  create_offscreen_surface(offscreen);
  use_standard_offscreen(display.context, offscreen);
  EXPECT_EQ(display.context.back_buffer.width, 640);
  EXPECT_EQ(display.context.active_surface, &offscreen.surface);
  EXPECT_EQ(offscreen.storage.size(), 640u * 480);
  // The context still points at this surface, so destroying it has to clear those pointers, too.
  destroy_offscreen_surface(offscreen);
  EXPECT_EQ(display.context.offscreen, nullptr);
  EXPECT_FALSE(display.context.active_in_use);
}

TEST(DisplayContext, OffersTheModesThatFit) {
  DisplayModeList list;
  scan_display_modes(list, 1280, 1023);
  EXPECT_EQ(list.count, 3u);
  scan_display_modes(list, 1600, 1200);
  EXPECT_EQ(list.count, 5u);
  // 5 + 20 = 25 is more than the list's 16 places; the rest are dropped.
  for (u32 i = 0; i < 20; ++i) add_display_mode(list, i, i);
  EXPECT_EQ(list.count, 16u);
}

}  // namespace
}  // namespace zq::present
