// Card frames, and the executor that runs them on SDL's own renderer.
#include <gmock/gmock.h>

#include <functional>

#include "app/drawing/full-tier/card/card-test-picture.h"
#include "card-window.h"

using namespace zq;
using namespace zq::app::card;
using testing::HasSubstr;

namespace {

struct CardExecutor : test::CardWindow {
  // Takes the index count before the four corners are added, so that the batch covers exactly the
  // six indices of its own two triangles. The batch passed in gives the state, and its range is
  // overwritten.
  void quad(const Batch& batch, Rect at, const Colour& colour) {
    const u32 first = frame.index_count();
    append_quad(frame, f32(at.x), f32(at.y), f32(at.w), f32(at.h), 0, 0, 1, 1, colour);
    Batch& added = frame.batches.emplace_back(batch);
    added.first_index = first;
    added.index_count = 6;
  }
  PageHandle white_page() {
    // Two by two texels of four bytes, so 16 bytes in rows of 8. White leaves the colour it is
    // multiplied with unchanged.
    const std::vector<u8> texels(16, 255);
    const PageHandle page = executor.create_page({2, 2, 1});
    EXPECT_TRUE(executor.update_page(page, 0, {}, texels.data(), 8));
    return page;
  }
};

Batch reduction(TargetHandle source, Rect part, Rect destination) {
  return {.operation = Operation::blend_reduce, .source = source, .destination = destination, .source_part = part};
}

}  // namespace

TEST(CardFrame, NamesItsFirstFault) {
  const struct {
    std::function<void(CardFrame&)> spoil;
    const char* text;
  } cases[] = {
      {[](CardFrame& f) { f.vertices[1].x = 1'048'576; }, ""},
      {[](CardFrame& f) { f.vertices[1].y = -1'048'577; }, "vertex 1 lies beyond reach or is not a number"},
      {[](CardFrame& f) { f.vertices[2].x = NAN; }, "vertex 2 lies beyond reach or is not a number"},
      {[](CardFrame& f) { f.vertices[0].u = INFINITY; },
       "vertex 0 has a colour or texture coordinate that is not a number"},
      {[](CardFrame& f) { f.batches.resize(65'537); }, "65537 batches, more than the 65536 a frame may hold"},
      {[](CardFrame& f) { f.batches[0].first_index = UINT32_MAX; },
       "batch 0: indices 4294967295 to 4294967301 beyond the 6 of the frame"},
      {[](CardFrame& f) { f.batches[0].index_count = 4; }, "batch 0: an index count of 4 is not whole triangles"},
      {[](CardFrame& f) { f.batches[0].level = 3; }, "batch 0: level 3 without a page"},
      {[](CardFrame& f) { f.batches[0].clip = true; }, "batch 0: an empty scissor"},
      {[](CardFrame& f) { f.batches[0].blend = Blend{7}; }, "batch 0: blend 7 names none"},
      {[](CardFrame& f) { f.indices[5] = 4; }, "batch 0: index 5 names vertex 4 of 4"},
      {[](CardFrame& f) {
         // Draws into target 3 and reads from target 3. The quad before it is sound, so the fault
         // belongs to batch 1.
         f.batches.push_back(resolve_batch({3}, 3, {0, 0, 1, 1}, Blend::none));
       },
       "batch 1: a resolve of a render target into itself"},
      {[](CardFrame& f) {
         // From 10 to 5 is exactly one half, the smallest scale allowed, so it passes.
         f.batches[0] = reduction(1, {0, 0, 10, 10}, {0, 0, 5, 5});
       },
       ""},
      {[](CardFrame& f) {
         // Starts at the odd column 1. The scale of 0.4 would be a fault too, but the odd start is
         // found first.
         f.batches[0] = reduction(1, {1, 0, 10, 10}, {0, 0, 4, 4});
       },
       "batch 0: a source part that is not on even pixels"},
      {[](CardFrame& f) {
         // 4 of 10 across is 0.4, below one half, while 5 of 10 down is still allowed; one bad
         // axis is enough.
         f.batches[0] = reduction(1, {0, 0, 10, 10}, {0, 0, 4, 5});
       },
       "batch 0: a two-level reduction scales by one half to 1, not 0.400000 across and 0.500000 down"},
  };
  for (const auto& c : cases) {
    CardFrame frame;
    // Each case starts from a sound frame of four vertices, six indices and one batch, so that the
    // spoiled value is its only source of trouble.
    append_quad(frame, 0, 0, 8, 8, 0, 0, 1, 1, {});
    count_draw(frame, {}, 0);
    c.spoil(frame);
    // The limits themselves are allowed: 1048576 passes, and one more in either direction doesn't.
    // The end of a range is added up in more than 32 bits; 4294967295 + 6 would otherwise wrap to
    // 5 and seem to fit.
    EXPECT_EQ(check_frame(frame), c.text);
  }
}

TEST_F(CardExecutor, PassesItsTestPictureAndKeepsNothingOfIt) {
  EXPECT_EQ(app::run_full_function_test(executor, hidden.renderer, true), "");
  // Everything the picture made on the card has to be released by the time it is done.
  EXPECT_EQ(executor.texture_bytes(), 0u);
}

TEST_F(CardExecutor, RefusesWhatNoCardCouldHold) {
  // A handle of 0 means that nothing was made. Returning "made" otherwise lets a wrong success
  // show up in the comparison.
  const auto refused = [&](u32 handle) { return handle ? "made" : executor.error(); };
  EXPECT_EQ(refused(executor.create_page({8193, 10, 1})),
            "a page of 8193x10 texels is beyond the renderer's texture limit of 8192");
  EXPECT_THAT(refused(executor.create_page({4, 4, 9})), HasSubstr("a page has 1 to 8"));
  EXPECT_THAT(refused(executor.create_target(64, 48, 3, false)), HasSubstr("a supersampling factor of 3"));
  // 2 to the power of 30 times 4 is 4294967296, which would be 0 in 32 bits. The size has to be
  // worked out wider before it is compared with the limit.
  EXPECT_THAT(refused(executor.create_target(1u << 30, 10, 4, false)), HasSubstr("4294967296x40, beyond the largest"));

  const PageHandle page = executor.create_page({16, 16, 1});
  const std::vector<u8> texels(16 * 16 * 4);
  // Sixteen columns from column 8 end at 24, past the 16 of the page.
  EXPECT_FALSE(executor.update_page(page, 0, Rect{8, 0, 16, 16}, texels.data(), 64));
  EXPECT_EQ(executor.error(), "a part at 8,0 of 16x16 outside level 0 of 16x16");
  // A row of 16 texels takes 64 bytes, so a pitch of 63 would make rows overlap.
  EXPECT_FALSE(executor.update_page(page, 0, {}, texels.data(), 63));
  // The page was made with one level, so level 1 doesn't exist.
  EXPECT_FALSE(executor.update_page(page, 1, {}, texels.data(), 64));
  // Just the one page of 16 * 16 * 4 bytes: what was refused takes up nothing.
  EXPECT_EQ(executor.texture_bytes(), 1024u);
}

TEST_F(CardExecutor, DrawsNothingOfAFrameWithAHandleThatIsGone) {
  const PageHandle old = white_page();
  executor.destroy_page(old);
  const PageHandle page = white_page();
  // The lower 16 bits of a handle name the place and the upper ones count its uses, so a handle
  // kept too long doesn't match the page that now lives there.
  EXPECT_EQ(page, old + 0x10000) << "the same place, once more";
  // Destroying by the old handle must do nothing, or it would take the new page away from its
  // owner.
  executor.destroy_page(old);
  EXPECT_TRUE(executor.page_alive(page));

  clear_to({0, 0, 0, 1});
  run();
  clear_to({1, 0, 0, 1});
  // Follows a clear to red that is sound in itself. The pixel stays black only if the whole frame
  // is checked before its first batch is drawn.
  quad(draw_batch({}, old, Blend::none), {0, 0, 8, 8}, {});
  EXPECT_FALSE(executor.execute(frame, nullptr));
  EXPECT_EQ(executor.error(), "frame refused: batch 1: page 1 is not alive");
  EXPECT_TRUE(shows(20, 20, {0, 0, 0}));

  const TargetHandle target = executor.create_target(8, 8, 1, false);
  // The reduction needs the half-sized picture that create_target() makes only on request, and
  // this target was made without it.
  frame.batches = {reduction(target, {0, 0, 8, 8}, {0, 0, 6, 6})};
  EXPECT_FALSE(executor.execute(frame, nullptr));
  EXPECT_THAT(executor.error(), HasSubstr("made without its half"));
  // Even an empty frame is refused when it is to be drawn into the texture of one of the
  // executor's own targets.
  EXPECT_FALSE(executor.execute({}, executor.target_texture(target)));
}

TEST_F(CardExecutor, BlendsAlikeWithAndWithoutAPage) {
  const struct {
    Blend blend;
    Colour colour;
    Rgb3 expected;  // over 102, 102, 204
  } cases[] = {{Blend::none, {1, 0, 0.2f, 0.5f}, {255, 0, 51}},
               {Blend::alpha, {1, 0, 0, 0.5f}, {178, 51, 102}},
               {Blend::premultiplied_alpha, {0.5f, 0, 0, 0.5f}, {178, 51, 102}},
               {Blend::additive, {1, 0, 1, 0.5f}, {230, 102, 255}},
               {Blend::modulate, {0.5f, 1, 0, 1}, {51, 102, 0}},
               {Blend::darken, {1, 1, 1, 0.25f}, {77, 77, 153}}};
  // Handle 0 stands for no page. A white page must give the same colours, since it multiplies by
  // one.
  for (const PageHandle page : {PageHandle{}, white_page()})
    for (const auto& c : cases) {
      // The ground is 0.4 * 255 = 102 and 0.8 * 255 = 204. Over it, alpha gives (255 + 102) / 2 =
      // 178 in red, additive adds half of 255 and stops at 255 in blue, and darken ignores the
      // colour and keeps three quarters: 77, 77 and 153.
      clear_to({0.4f, 0.4f, 0.8f, 1});
      quad(draw_batch({}, page, c.blend), {0, 0, 8, 8}, c.colour);
      run();
      EXPECT_TRUE(shows(2, 5, c.expected)) << "blend " << int(c.blend) << " on page " << page;
    }
}

TEST_F(CardExecutor, MergesNeighboursAndLeavesTheRendererAsItWas) {
  // The caller's own clip and colour are set before the frame, to see that they neither affect it
  // nor get lost.
  const SDL_Rect clip{1, 2, 30, 40};
  SDL_SetRenderClipRect(hidden.renderer, &clip);
  SDL_SetRenderDrawColor(hidden.renderer, 1, 2, 3, 4);
  clear_to({0, 0, 0, 1});
  // Neighbours with the same state, which become a single draw. They reach to column 24, but the
  // scissor ends at 20.
  for (const i32 x : {0, 8, 16}) quad(draw_batch({0, Rect{0, 0, 20, 4}}, 0, Blend::alpha), {x, 0, 8, 8}, {});
  quad(draw_batch({}, 0, Blend::alpha), {100, 100, 8, 8}, {});
  run();
  EXPECT_EQ(executor.statistics().draws, 2u);
  // Three batches became one, which saves two; the quad without a scissor differs in state and
  // stays a draw of its own.
  EXPECT_EQ(executor.statistics().merged_batches, 2u);
  EXPECT_TRUE(shows(19, 3, {255, 255, 255}));
  EXPECT_TRUE(shows(20, 3, {0, 0, 0}));
  EXPECT_TRUE(shows(104, 104, {255, 255, 255})) << "the caller's clip doesn't hold for the frame";

  SDL_Rect after{};
  u8 red = 0;
  // Starts out as a value no renderer uses, so that the comparison can't succeed without the mode
  // having been read.
  SDL_BlendMode blend = SDL_BLENDMODE_INVALID;
  SDL_GetRenderClipRect(hidden.renderer, &after);
  SDL_GetRenderDrawColor(hidden.renderer, &red, nullptr, nullptr, nullptr);
  SDL_GetRenderDrawBlendMode(hidden.renderer, &blend);
  EXPECT_EQ(std::tuple(after.x, after.h, red, blend), std::tuple(1, 40, 1, SDL_BLENDMODE_NONE));
}

TEST_F(CardExecutor, ResolvesToTheMeanOfAllSamples) {
  // Each halving divides the factor by two, and the resolve itself takes the last step: 2 needs
  // none, 4 needs one and 16 needs three.
  for (const auto& [factor, halvings] : {std::pair{2u, 0u}, {4u, 1u}, {16u, 3u}}) {
    const TargetHandle target = executor.create_target(4, 4, factor, false);
    const u64 before = executor.statistics().halvings;
    frame.batches.push_back(clear_batch(target, {0, 0, 0, 1}));
    // White on a quarter of one pixel gives 255 / 4, about 64, if every sample has the same
    // weight. The resolve to column 8 puts that pixel at 9, 1.
    append_quad(frame, 1, 1, 0.5f, 0.5f, 0, 0, 0, 0, {});  // a quarter of a pixel
    count_draw(frame, draw_batch({target}, 0, Blend::none), 0);
    frame.batches.push_back(resolve_batch({}, target, {0, 0, 4, 4}, Blend::none));
    // The target hasn't changed since the resolve before, so its halvings are used again.
    frame.batches.push_back(resolve_batch({}, target, {8, 0, 4, 4}, Blend::none));
    // Drawing into the target makes the halvings stale. Without new ones the next resolve would
    // show the old picture instead of red.
    frame.batches.push_back(clear_batch(target, {1, 0, 0, 1}));
    frame.batches.push_back(resolve_batch({}, target, {16, 0, 4, 4}, Blend::none));
    run();
    EXPECT_TRUE(shows(9, 1, {64, 64, 64}, 4)) << factor;
    EXPECT_TRUE(shows(10, 1, {0, 0, 0})) << factor;
    EXPECT_TRUE(shows(17, 1, {255, 0, 0})) << factor;
    // The statistics add up over all frames, hence the difference. Three resolves cost two rounds
    // of halving.
    EXPECT_EQ(executor.statistics().halvings - before, 2 * halvings) << "anew only after something was drawn";
  }
}

TEST_F(CardExecutor, ReducesThroughTheHalfAsThePictureShrinks) {
  const TargetHandle target = executor.create_target(100, 100, 1, true);
  const auto contrast = [&](i32 side) {  // of stripes that the half knows only as grey
    frame.batches.push_back(clear_batch(target, {0, 0, 0, 1}));
    // White columns at every even place, one pixel wide, on black: the finest pattern there is,
    // and the first to turn grey when pixels are averaged.
    for (i32 x = 0; x < 100; x += 2) quad(draw_batch({target}, 0, Blend::none), {x, 0, 1, 100}, {});
    frame.batches.push_back(reduction(target, {0, 0, 100, 100}, {0, 0, side, side}));
    run();
    int most = 0;
    // The greatest distance from middle grey. Columns 2 to 39 lie within the smallest picture,
    // which is 50 wide, and away from its edge.
    for (int x = 2; x < 40; ++x) most = std::max(most, std::abs(pixel(x, 10)[0] - 127));
    return most;
  };
  // 71 is about 100 divided by the square root of 2, midway between full size and half. Both
  // levels then count about equally, which leaves roughly half of the full contrast of 127.
  EXPECT_NEAR(contrast(71), 62, 8);
  // At exactly one half only the half-sized picture is used, and it holds nothing but grey.
  EXPECT_LE(contrast(50), 2);
  // At full size the half must have no share at all, so the stripes stay black and white.
  EXPECT_GE(contrast(100), 126);
}
