// The metal view's picture in the window and in files, and the way back to the classic view.
#include <gmock/gmock.h>

#include "app/core/options/options.h"
#include "app/drawing/output/captures/poster.h"
#include "app/drawing/output/flat-match-picture.h"
#include "app/drawing/output/frame-painter.h"
#include "app/drawing/output/output-layers.h"
#include "app/drawing/pacing/frame-pacing.h"
#include "app/match/view/match-pictures.h"
#include "app/screens/campaign/endgame.h"
#include "app/screens/settings/apply-settings.h"
#include "control/documents.h"
#include "direct3d11.h"
#include "metal-match.h"
#include "support/command.h"
#include "support/programs/started-program.h"
#include "ui/engine-settings/settings.h"
#include "ui/hud/health-bars.h"
#include "view/world-view.h"

using namespace zq;
using namespace zq::app;
using Picture = present::world_renderer::Surface;
using testing::HasSubstr;

namespace {

// Three bytes a pixel, row after row without gaps. In a picture 640 wide, the point (2, 1) begins
// at byte (640 + 2) * 3 = 1926. A place past the end throws.
std::array<int, 3> pixel(const Picture& picture, MapPoint at) {
  const u8* rgb = &picture.pixels.at((static_cast<std::size_t>(at.y) * picture.width + static_cast<u32>(at.x)) * 3);
  return {rgb[0], rgb[1], rgb[2]};
}

// How many different palette indices occur. An empty or evenly filled picture gives 0 or 1, so a
// count above a few means that something was drawn.
std::size_t colours_in(const std::vector<u8>& indices) { return std::set(indices.begin(), indices.end()).size(); }

}  // namespace

TEST_F(MetalMatch, ThePictureShowsTheSceneUnderWhatIsPaintedOverIt) {
  const Picture plain = picture();
  ASSERT_EQ(plain.width, 640u);
  // 90 units from the commander along z, so that the sample is ground and not the unit.
  const MapPoint beside = shown_at(place_of(commander) + kry::render::Vec3{0, 0, 90});
  const auto [red, green, blue] = pixel(plain, beside);
  EXPECT_GT(green, red + 10) << "grass";
  EXPECT_GT(green, blue + 30);
  EXPECT_TRUE(kry::render::reported_sample_counts());

  // The box of the statistics dims what lies below it, which the processor never gets to see.
  frame_clock(*runtime).stats_shown = true;
  // Taken through the path for frames that are kept, so it has the painted layers on it as well as
  // the scene.
  const Picture dimmed = match_frame_to_keep(*runtime);
  int dimmed_grass = 0;
  for (std::size_t k = 0; k < plain.pixels.size(); k += 3) {
    const u8 *before = &plain.pixels[k], *after = &dimmed.pixels[k];
    // Counts pixels that lost more than a quarter of their green and are still greener than red or
    // blue. From 100, green must fall below 75. An opaque box would darken the grass too, but
    // would not leave it green.
    dimmed_grass += after[1] < before[1] * 3 / 4 && after[1] > after[2] + 5 && after[1] > after[0];
  }
  EXPECT_GT(dimmed_grass, 5000);
}

TEST_F(MetalMatch, WithClassicMaterialsTheGroundHasTheColourOfItsTiles) {
  set_variable("KRY_MATERIALS", "classic");
  const auto mean_colour = [](const Picture& frame) {
    std::array<int, 3> sum{};
    // A block of 40 by 40 pixels from (450, 230) on. The mean evens out the grain of the tiles,
    // which the two views need not draw alike pixel by pixel.
    for (i32 k = 0; k < 1600; ++k)
      std::ranges::transform(sum, pixel(frame, {450 + k % 40, 230 + k / 40}), sum.begin(), std::plus{});
    return std::array{sum[0] / 1600, sum[1] / 1600, sum[2] / 1600};
  };
  const auto native = mean_colour(picture());
  // Has to stay alive while the second picture is taken, as it is what switches the drawing to the
  // classic way.
  const FlatDrawing flat{*runtime};
  const auto classic = mean_colour(picture());
  for (std::size_t channel = 0; channel < 3; ++channel) EXPECT_NEAR(native[channel], classic[channel], 20) << channel;
}

TEST_F(MetalMatch, HealthBarsFollowATurnedAndTiltedCamera) {
  // Without this option there would be no bars to look for.
  view().display_flags |= display_option::damage_bars;
  const u16 aside = spawn("ARMPW", 0, 70, -30);
  match_camera(*runtime).zoom = 1.5f;
  center_camera_on_unit(*runtime, commander);
  draw();
  press(SDLK_LEFT, 20);
  press(SDLK_DOWN, 8);
  ASSERT_TRUE(metal_map_tilted(*runtime));
  // The bars are measured from the battlefield's corner and `shown_at` from the map view, so the
  // corner is added before the two are compared.
  const MapPoint feet = shown_at(place_of(aside)), corner = battlefield_corner(runtime->layout);
  // The middle of the bar may be 1 pixel off to the side, but 20 up or down, as it need not sit
  // exactly at the feet.
  EXPECT_TRUE(std::ranges::any_of(match_pictures(*runtime).health_bars, [&](const ui::hud::HealthBar& bar) {
    return std::abs(corner.x + (bar.outer.left + bar.outer.right) / 2 - feet.x) <= 1 &&
           std::abs(corner.y + bar.outer.top - feet.y) <= 20;
  }));
}

TEST_F(MetalMatch, EqualUnitsShareTheirDraws) {
  const auto draws_with = [&](i32 row) {
    // Seven units each time. The first row stays where it is, so the second picture shows 14 of
    // them.
    for (i32 column = -3; column <= 3; ++column) spawn("ARMPW", 0, column * 30, row);
    picture();
    return state().renderer->statistics();
  };
  const auto few = draws_with(50), many = draws_with(90);
  // Seven more equal units add instances to the draws there are, and no further draw. More than 7
  // instances are added because a unit has several pieces.
  EXPECT_EQ(many.instanced_draws, few.instanced_draws);
  EXPECT_GT(many.instanced_instances, few.instanced_instances + 7);
}

TEST_F(MetalMatch, PostersAndTheEndScreenGetAWholeBattlefield) {
  draw();
  // From the ground only part of the map is seen, while the poster and the end screen need it from
  // above. Both have to manage that without ending the ground view.
  ASSERT_TRUE(set_metal_ground_view(*runtime, true));
  {
    PosterScene poster{*runtime};
    const PosterScene::View view = poster.draw({64, 32});
    EXPECT_EQ(view.corner, (MapPoint{64, 32}));
    EXPECT_GT(colours_in(view.pixels), 10u);
  }
  keep_battlefield_frame(*runtime);
  const KeptBattlefield& kept = runtime->endgame.make().battlefield;
  // The start of row 240 in a picture 640 wide. Only columns 200 to 599 are counted, so the
  // borders cannot make up for an empty middle.
  const auto middle_row = kept.pixels.begin() + 240 * 640;
  EXPECT_GT(colours_in({middle_row + 200, middle_row + 600}), 5u);
  EXPECT_TRUE(metal_ground_view(*runtime));
}

TEST_F(MetalMatch, SettingsChooseMaterialsAndAir) {
  // With classic materials the air setting is not looked at, so even a word that is not allowed
  // does no harm there. With physical ones a wrong word is refused, as a later test shows.
  const struct {
    const char *materials, *air;
    bool physical, atmosphere;
  } cases[] = {{"", "on", true, true}, {"", "off", true, false}, {"classic", "never read", false, false}};
  for (const auto& c : cases) {
    set_variable("KRY_MATERIALS", c.materials);
    set_variable("KRY_ATMOSPHERE", c.air);
    // The variables take effect when the view's state is made, so the old state has to go before
    // the next draw.
    release_metal_state(*runtime);
    draw();
    const auto report = native_presentation_state(*runtime);
    const auto says = [&](const char* key) { return local_control::find(report, key)->boolean; };
    EXPECT_EQ(says("physical_materials"), c.physical) << c.air;
    EXPECT_EQ(says("replacement_units"), c.physical) << c.air;
    EXPECT_EQ(says("layered_terrain"), c.physical) << c.air;
    EXPECT_EQ(says("atmosphere"), c.atmosphere) << c.air;
    // One texture for the whole ground belongs to classic materials. The layered terrain does
    // without it.
    EXPECT_EQ(state().scene.terrain_texture != nullptr, !c.physical) << c.air;
  }
}

TEST_F(MetalMatch, RefusedDataEndsAnUnattendedRunAndSendsAPlayerBackTo2D) {
  // The setting is "on" in small letters. The capital makes it invalid.
  set_variable("KRY_ATMOSPHERE", "On");
  EXPECT_THROW(draw(), UnitVisualFailure);
  runtime->options.unattended = false;
  testing::internal::CaptureStderr();
  // Drawn twice, yet the message must appear once: after the refusal the classic view has taken
  // over and the 3D view is not tried again at each frame.
  draw();
  draw();
  EXPECT_EQ(testing::internal::GetCapturedStderr(),
            "3D renderer: Unsupported atmosphere setting; using classic presentation\n");
  EXPECT_NE(frame_painter(*runtime), FramePainter::metal_view);
  EXPECT_GT(colours_in(match_pictures(*runtime).battlefield.pixels), 10u);
  set_variable("KRY_ATMOSPHERE", "on");
  // Ends the output as between two matches, which also forgets the refusal.
  release_match_output(*runtime);
  draw();
  EXPECT_EQ(frame_painter(*runtime), FramePainter::metal_view) << "the next match may have better data";
}

TEST_F(MetalMatch, AModelThatItsReplacementWasNotMadeForEndsTheViewInMidMatch) {
  runtime->options.unattended = false;
  draw();
  // The camera on the map, noted before going to the ground. When the view fails there, the player
  // must come back to this place.
  const MapPoint before = view_camera(*runtime);
  ASSERT_TRUE(set_metal_ground_view(*runtime, true));
  const u16 changed = spawn("ARMFLASH", 0, 60, 0);
  // The type now names another model than the one its replacement was made for. The change is made
  // in mid-match, after a draw has already succeeded.
  std::strcpy(world().unit_defs[world().units[changed].type_index].object_name, "armpw");
  testing::internal::CaptureStderr();
  draw();
  EXPECT_THAT(testing::internal::GetCapturedStderr(),
              HasSubstr("3D renderer: declared unit visual refused for ARMFLASH"));
  EXPECT_NE(frame_painter(*runtime), FramePainter::metal_view);
  EXPECT_EQ(view_camera(*runtime), before);
  EXPECT_GT(colours_in(match_pictures(*runtime).battlefield.pixels), 10u);
}

TEST_F(MetalMatch, AUnitMayNameItsModelWithItsEnding) {
  const u16 named = spawn("ARMFLASH", 0, 60, 0);
  // The name with its ending must lead to the same model as without, so the replacement still fits
  // and the view goes on.
  std::strcat(world().unit_defs[world().units[named].type_index].object_name, ".3do");
  draw();
  EXPECT_EQ(frame_painter(*runtime), FramePainter::metal_view);
}

TEST_F(MetalMatch, APlayerWaitsForTheFirstPictureOnly) {
  // As for a player at the window. These two options are what would make the program wait for its
  // pictures.
  runtime->options.unattended = runtime->options.fixed_clock = false;
  render(*runtime);
  // There is no earlier picture to show instead, so the first call returns with the transfer done.
  // The second may return while its own is still under way.
  EXPECT_TRUE(state().target.frame_uploaded);
  EXPECT_FALSE(state().target.transfer_pending);
  render(*runtime);
  EXPECT_TRUE(state().target.transfer_pending);
}

TEST_F(MetalMatch, TheNextMatchTakesOverTheDeviceUnlessItWasLost) {
  draw();
  const auto device_of_match = [&] { return static_cast<ID3D11Device*>(state().renderer->device()); };
  // Holding the old device over the release keeps its address taken. A new device could otherwise
  // get the same address and pass for the old one.
  const direct3d11::Ref device{device_of_match()};
  release_metal_state(*runtime);
  draw();
  EXPECT_EQ(device_of_match(), device.get()) << "another would translate all programs again";

  release_metal_state(*runtime);
  direct3d11_test_remove(DXGI_ERROR_DEVICE_REMOVED);
  draw();
  // Put back before the check, so that later tests do not find their devices lost.
  direct3d11_test_remove(S_OK);
  EXPECT_NE(device_of_match(), device.get()) << "it was lost between the matches";
}

TEST(NativeFallback, GoesOnIn2DAfterOneLineWhenThe3DViewCannotRun) {
  const struct {
    const char *variable, *line;
  } cases[] = {{"VK_ICD_FILENAMES=/none", "3D renderer: "},
               {"KRY_RENDER_SCALE=0.3", "3D presentation: Unsupported 3D resolution scale"}};
  for (const auto& c : cases) {
    const test::TemporaryFolder home;
    test::StartedProgram game{{"HalveksBrunmark", "--mute", "--benchmark", "2", "--resolution", "640x480"},
                              home.path(),
                              {"SDL_VIDEO_DRIVER=dummy", "KRY_RENDERER=native", c.variable}};
    EXPECT_EQ(game.finish(), 0) << game.output();
    const std::string output = game.output(), ending = "; using classic presentation\n";
    EXPECT_THAT(output, HasSubstr(c.line));
    // Needed before the next check, as `find` and `rfind` also agree when the text is not there at
    // all.
    EXPECT_NE(output.find(ending), std::string::npos);
    // The first and the last place are the same, so the line was printed exactly once.
    EXPECT_EQ(output.find(ending), output.rfind(ending)) << output;
  }
}
