// The check of the commands that change how the match looks, on a scene with a building and a tree.
#include <algorithm>
#include <cmath>

#include "app/core/options/options.h"
#include "app/drawing/output/match-fog.h"
#include "app/drawing/output/output-layers.h"
#include "app/drawing/output/window/display-gamma.h"
#include "app/drawing/scene/match-models.h"
#include "app/drawing/scene/overlays/overlay-canvas.h"
#include "app/match/console/console-host.h"
#include "app/match/console/console-lines.h"
#include "app/match/hud/hud-paint.h"
#include "app/match/hud/side-column/side-hud.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/match-pictures.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/screens/frontend/frontend-services.h"
#include "checks/console/console-checks.h"
#include "checks/console/console-driver.h"
#include "data/legacy-defs.h"
#include "sim/match-runtime/units/unit-instance.h"
#include "ui/frontend-state/preferences.h"
#include "ui/hud/game-time.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

using game_option::clock_shown;

namespace visual = ui::frontend_state::initialization::visual;

// Stages a building and a feature with a shadow beside the local commander, keeps the frame as a
// baseline, and runs each display command against it. A command is judged by its bit or value, by
// what was saved, and by whether the new frame differs from the baseline; it is then reversed, and
// in most checks the frame must match again. set_scene therefore has to run first, and a check
// that left the picture changed would break those after it. The observer check comes last because
// it lets the match run on.
struct Toggle {
  const char* command;
  u16 bit;
  const char* key;
  // What check_toggle demands of the command: that the new state is written under the key, that
  // the cached model images are gone right after it, and that the next frame differs from the
  // baseline. With saved false the stored value must stay as it was.
  bool saved, drops_cache, redraws;
};
// The last two rows flip their bits for this match only, so their keys are there to prove that
// nothing was written.
constexpr Toggle toggles[] = {{"+shading", visual::shading, "Shading", true, true, true},
                              {"+antialias", visual::anti_aliasing, "Anti-Alias", true, true, true},
                              {"+shadow", visual::shadows, "Shadows", true, true, true},
                              {"+tshadow", visual::vehicle_shadows, "VehicleShadows", false, false, true},
                              {"+fshadow", visual::feature_shadows, "FeatureShadows", false, false, true}};

struct DisplayCheck : ConsoleDriver {
  explicit DisplayCheck(Runtime& program) : ConsoleDriver(program, "console display check") {}

  // Null until set_scene has spawned it; planned_draws and the second half of trace rely on it
  // being set.
  const Unit* solar = nullptr;
  u16 feature = 0;
  i32 column = 0, row = 0;  // of the feature
  // Taken once the scene is complete and the camera stands still. Later checks compare whole
  // frames with it, panels included.
  Picture baseline;
  i64 solars_before = 0, solars_after = 0;  // of the local player
  // The position asked for, kept so that trace can print it beside the one the building got.
  std::array<i32, 3> requested{};

  // Draws a new frame on each call, which also fills the model image cache again. A test for an
  // empty cache must therefore come before it.
  bool shows_baseline() const { return redraw().pixels == baseline.pixels; }
  bool display(u16 bit) const { return view.display_flags & bit; }
  static bool has_image(const UnitDrawState& unit) { return unit.state.frames_valid != 0; }
  bool caches_images() const { return cached_model_images(runtime) != 0; }
  // Counts the planned draws that refer to the staged building. A draw made from a unit snapshot
  // gives null in its place and so does not match, which holds only while solar is not null.
  auto planned_draws() const {
    return std::ranges::count(match_models(runtime).draws.models, solar,
                              [](const ModelDraw& draw) { return draw.unit_snapshot < 0 ? draw.ref.unit : nullptr; });
  }

  // Prints the state of the scene when input tracing is on. set_scene calls it before its
  // requirements, so that the numbers are out even when one of them throws.
  void trace(const char* stage) const {
    if (!runtime.options.trace_input) return;
    const MapPoint camera = match_camera(runtime).position;
    std::puts(joined("console display fixture: stage=", stage, " solar_type=", solar_type(),
                     " local=", +world.local_player, " before=", solars_before, " after=", solars_after,
                     " created=", solars_after - solars_before, " requested=", requested[0], ",", requested[1], ",",
                     requested[2], " camera=", camera.x, ",", camera.y, " visibility=", +world.sight_rules,
                     " graphics=", view.display_flags)
                  .c_str());
    // The spawn may have failed; the counts above are printed all the same.
    if (!solar) return;
    const auto& states = match_models(runtime).unit_states;
    // The order of the tests matters: the index must be in range before the state is looked up,
    // and the state must exist before its image is asked for.
    const Sprite* image = solar->index < states.size() && states[solar->index] && has_image(*states[solar->index])
                              ? &states[solar->index]->state.image.sprite
                              : nullptr;
    std::puts(joined("console display fixture: stage=", stage, " id=", solar->index, " position=", solar->x, ",",
                     solar->y, ",", solar->z, " building=", (solar->state_flags & unit_state::structure) != 0,
                     " unfinished=", solar->build_remaining, " on_screen=", unit_on_screen(runtime, solar->index),
                     " planned=", planned_draws(), " image=", image != nullptr,
                     " image_size=", image ? +image->width : 0, ",", image ? +image->height : 0)
                  .c_str());
  }

  // Finds a feature type that casts a shadow and puts one on clear ground up the map from the
  // commander, for the shadow check to look for.
  void place_feature_above(const Unit& commander) {
    const std::span features{world.feature_defs, world.feature_def_count};
    const auto found = std::ranges::find_if(features, [](const FeatureDef& def) {
      // Compares both flags at once: the sprite flag must be set and the animating flag clear. An
      // animated feature could change the frame by itself between two redraws.
      return (def.flags & (feature_flag_sprite | feature_flag_animating)) == feature_flag_sprite && def.seq_name_shadow;
    });
    require(found != features.end(), "the map has no feature with a shadow");
    feature = static_cast<u16>(found - features.begin());
    // Positions hold the cell from bit 20 up, so the shift gives the commander's cell and the
    // feature goes one column to the left of it.
    column = (commander.x >> 20) - 1;
    const i32 last_row = (commander.z >> 20) - 11;
    // Tries eight rows, from 4 above the commander to 11 above. For a commander in row 50 these
    // are 46 down to 39; if none is clear, row ends at 38, below last_row, and the requirement
    // fails before anything is placed.
    for (row = last_row + 7; row >= last_row && !clear_ground(column, row, *found);) --row;
    require(row >= last_row && console_place_feature(*runtime.match, found->name, column, row), "cannot place ",
            found->name, " above the commander");
  }

  // Builds the scene in a fixed order: building, feature, camera, baseline. The requirements after
  // the baseline make sure that the building is really in the picture, as otherwise the later
  // checks would compare frames without it.
  void set_scene() {
    const Unit* commander = first_unit_of(world.local_player);
    require(commander && solar_type(), "no local commander or solar collector type");
    // Called before and after the spawn, so that the building is known to be one more and not one
    // the player already had.
    const auto solars = [this] {
      return std::ranges::count_if(match.state.units, [this](const Unit& unit) {
        return lives(unit) && unit.player_id == world.local_player && unit.type_index == solar_type();
      });
    };
    constexpr i32 cells_east = 4;
    // One cell is 1 << 20 in position units, so the building is asked for four cells to the east
    // at the same height and depth.
    requested = {commander->x + (cells_east << 20), commander->y, commander->z};
    solars_before = solars();
    solar = spawn(world.local_player, solar_type(), *commander, cells_east, 0);
    solars_after = solars();
    trace("after_spawn");
    require(solar && solars_after == solars_before + 1,
            "the display fixture did not create exactly one solar collector");
    require(solar->state_flags & unit_state::structure, "the staged solar collector is not a building");
    // The shading and light checks need a building whose picture depends on the light, so the flag
    // is set on its pieces before the baseline is drawn.
    for (auto& piece : match.instance(solar->index)->model.pieces) {
      piece.flags |= sim::model_runtime::piece_shaded;  // its script may have kept the light off it
    }
    place_feature_above(*commander);

    center_camera_on_unit(runtime, solar->index);
    baseline = redraw();
    trace("baseline");
    // If nothing were cached here, the later tests that a command empties the cache would pass
    // without proving anything.
    require(caches_images(), "the frame cached no model image");
    require(unit_on_screen(runtime, solar->index), "the staged solar collector is outside the display fixture's view");
    const auto& state = match_models(runtime).unit_states.at(solar->index);
    require(state && has_image(*state) && planned_draws() > 0,
            "the staged solar collector contributed no cached model to the display fixture");
  }

  // Runs the command twice, the first time to see the change and the second to see it undone. It
  // works from either starting state, since it compares with the bit as found.
  void check_toggle(const Toggle& toggle) const {
    const char* command = toggle.command;
    const bool was_on = display(toggle.bit);
    const i64 stored = saved(toggle.key);
    enter(command);
    require(display(toggle.bit) != was_on, command, " did not flip its graphics bit");
    // A saved option that was on must now read 0. For an unsaved one the value from before the
    // command is expected, so a stored 1 must still be 1.
    require(saved(toggle.key) == (toggle.saved ? !was_on : stored), command,
            toggle.saved ? " did not save " : " saved ", toggle.key);
    // Has to be tested before the frame is, because shows_baseline redraws and caches the images
    // anew.
    require(!toggle.drops_cache || !caches_images(), command, " kept the cached model images");
    require(!toggle.redraws || !shows_baseline(), command, " did not change the frame");
    enter(command);
    require(display(toggle.bit) == was_on, command, " twice did not restore its bit");
    require(!toggle.redraws || shows_baseline(), command, " twice did not restore the frame");
  }

  // Of a pixel of the battlefield's own picture.
  bool shadow_covers(const FeatureDraw& draw, i32 x, i32 y) const {
    const auto& animations = runtime.feature_draws.make().animations;
    // An index past the end of the animations means that there is no shadow to cover anything.
    // Ruling out an empty frame list here also keeps size() - 1 below from wrapping round.
    if (draw.shadow >= animations.size() || animations[draw.shadow].frames.empty()) return false;
    const auto& frames = animations[draw.shadow].frames;
    // A frame number past the end is held at the last frame: number 5 of 3 frames gives index 2.
    const auto& frame = frames[std::min<std::size_t>(animations[draw.shadow].frame, frames.size() - 1)];
    auto view = live_viewport(runtime, view_camera(runtime));
    // The pixel is counted from the corner of the battlefield's own picture, so the place of that
    // picture on the screen is taken out.
    view.screen_x = view.screen_y = 0;
    const auto scaled = [&view](i32 length) {
      return static_cast<i32>(std::lround(static_cast<f32>(length) * view.scale));
    };
    const auto at = project_match_point(view, draw.position);
    // The origin is the point of the sprite that lies on the projected position. With x 110, the
    // position at 100 and an origin of 5 at scale 2, the pixel is 110 - 100 + 10 = 20 columns into
    // the shadow.
    const i32 across = x - at.x + scaled(frame.origin_x), down = y - at.y + scaled(frame.origin_y);
    // A tiny scale could round a side to 0, which the division below cannot take.
    const i32 width = std::max(1, scaled(frame.width)), height = std::max(1, scaled(frame.height));
    if (across < 0 || across >= width || down < 0 || down >= height || frame.mask.empty()) return false;
    // Goes back from the scaled pixel to the one in the mask. For a frame 10 wide drawn 20 wide,
    // column 7 becomes 7 * 10 / 20 = 3; multiplying first keeps the fraction until the end.
    return frame
        .mask[static_cast<std::size_t>(down * frame.height / height * frame.width + across * frame.width / width)];
  }

  // Compares the battlefield with feature shadows on and off. Each changed pixel must lie under
  // some feature's shadow, and at least one of them under the staged feature's.
  void check_feature_shadows() const {
    const auto battlefield_after_toggle = [this] {
      enter("+fshadow");
      redraw();
      // Returned by value, so the first picture survives the redraw of the second call.
      return match_pictures(runtime).battlefield;
    };
    // Two calls flip the option twice, so the second picture shows the usual state and the option
    // is back where it was.
    const Picture other = battlefield_after_toggle(), usual = battlefield_after_toggle();
    require(other.width == usual.width && other.height == usual.height, "+fshadow changed the battlefield size");
    const auto& draws = runtime.feature_draws.make().draws;
    const auto staged = std::ranges::find_if(draws, [this](const FeatureDraw& draw) {
      return draw.feature == feature && draw.column == column && draw.row == row;
    });
    require(staged != draws.end(), "the staged feature was not drawn");
    bool staged_changed = false;
    each_change(usual, other, [&](i32 x, i32 y) {
      // The map may have features of its own whose shadows change too, so any drawn feature can
      // account for the pixel.
      require(std::ranges::any_of(draws, [&](const FeatureDraw& draw) { return shadow_covers(draw, x, y); }),
              "+fshadow changed pixel ", x, ",", y, " that no feature shadow covers");
      staged_changed = staged_changed || shadow_covers(*staged, x, y);
    });
    require(staged_changed, "+fshadow left the staged feature's shadow");
  }

  void check_fog() const {
    // The scene need not have fog in view, so the frame is not required to change; the shading
    // state is read instead.
    check_toggle({"+dither", visual::dithered_fog, "DitheredFog", true, false, false});
    enter("+dither");
    // The fog's own setting is looked at only after a frame has been drawn with the new bit.
    redraw();
    require(match_fog(runtime).shading.dithered == display(visual::dithered_fog), "the fog did not follow +dither");
    enter("+dither");
  }

  // The arguments are hundredths, so 10 20 30 becomes 0.1, 0.2, 0.3. Both the console's value and
  // the renderer's copy are tested.
  void check_light() const {
    enter("+light 10 20 30");
    // The comparison with the array fails when no light is set, so the dereference in the second
    // half is reached only with a value.
    require(console_displays(runtime).light == std::array{0.1f, 0.2f, 0.3f} &&
                std::ranges::equal(match_models(runtime).renderer.light, *console_displays(runtime).light),
            "+light 10 20 30 did not set the model light to 0.1, 0.2, 0.3");
    // Comes before the frame test, whose redraw would fill the cache again.
    require(!caches_images(), "+light kept the cached model images");
    require(!shows_baseline(), "+light did not change the shaded building");
    enter("+light -80 100 25");
    require(shows_baseline(), "+light -80 100 25 did not restore the default light");
  }

  void check_screen_chat() const {
    const u32 before = view.screen_chat;
    enter("+screenchat");
    // The exclusive or is 1 only if the lowest bit alone has flipped, as from 0 to 1 or from 3 to
    // 2.
    require((before ^ view.screen_chat) == 1 && saved("screenchat") == view.screen_chat,
            "+screenchat did not flip and save the on-screen chat");
    enter("+screenchat");
    require(saved("screenchat") == before, "+screenchat twice did not save it back");
  }

  // The argument is in tenths: 20 gives factor 2.0 and 10 gives 1.0. The baseline is expected to
  // match factor 1.
  void check_gamma() const {
    const i32 setting = preferences.gamma;
    const f32& factor = output_layers(runtime).gamma.factor;
    enter("+gamma 20");
    require(factor == 2 && preferences.gamma == 20 && saved("Gamma") == 20,
            "+gamma 20 did not set gamma 2.0 and save 20");
    // Doubling stops at the top of a byte: 100 must become 200, and 200 must become 255.
    require(std::ranges::equal(redraw().pixels, baseline.pixels, {}, {}, [](u8 was) { return std::min(was * 2, 255); }),
            "+gamma 20 did not show every channel doubled");
    enter("+gamma 10");
    require(factor == 1 && shows_baseline(), "+gamma 10 did not restore the frame");
    // The two calls below are not given a gamma, so the player's own setting has to be back in the
    // preferences before they run.
    preferences.gamma = setting;
    console.host.options_changed(console.host.user);
    apply_saved_gamma(runtime);
  }

  // Around the letters, from the point that they are written at.
  static Rect32 ink_box(const formats::fnt::Font& font, const std::string& text) {
    // Draws the text into a bitmap of its own, unscaled, and measures which pixels are set. This
    // gives the expected box without using the clock's own drawing code. A width of 0 leaves the
    // bitmap empty and the loop does not run.
    const i32 width = static_cast<i32>(measure_text(font, text));
    std::vector<u8> bitmap(static_cast<std::size_t>(width) * font.height);
    raster_text({width, font.height, width, bitmap, {}}, font, text, 0, row_lift(font));
    PictureChange ink;
    for (i32 at = 0; at < std::ssize(bitmap); ++at) {
      // The text was drawn lower by the row lift, and that is taken off again: with a lift of 2,
      // bitmap row 5 counts as row 3.
      if (bitmap[static_cast<std::size_t>(at)]) ink.add(at % width, at / width - row_lift(font));
    }
    return ink.box;
  }

  // Finds the clock as the difference from a frame without it, and demands the exact box of the
  // text in the given font and one colour throughout. The wrong font, place or scale shows up as a
  // different box.
  void check_clock_text(const Picture& without, const formats::fnt::Font* font, const char* label) const {
    require(font && console_clock_font(runtime) == font, "the clock is not written in ", label);
    const Picture with = redraw();
    PictureChange drawn;
    bool in_colour = true;
    each_change(without, with, [&](i32 x, i32 y) {
      drawn.add(x, y);
      in_colour = in_colour && pixel(with, x, y) == hud_rgb(runtime, hud_colour::plain);
    });
    // Made from the world's time after the redraw, so no tick may come between the two or the text
    // would differ from the one drawn.
    const std::string text = ui::hud::format_game_time(world, translate_ui("Game Time"));
    const Rect32 ink = ink_box(*font, text);
    paint_on(runtime, PaintLayer::canvas);
    const i32 scale = hud_text_scale(runtime), left = battlefield_corner(runtime.layout).x + 2 * scale;
    // The text stands two scaled pixels from the left and bottom edges. For a battlefield from y
    // 32, 400 high, with a font 14 high at scale 2, the top is 432 - 16 * 2 = 400.
    const i32 top =
        battlefield_corner(runtime.layout).y + battlefield_size(runtime.layout).height - (2 + font->height) * scale;
    const auto corners = [](const Rect32& box) {
      return joined(box.left, ",", box.top, "-", box.right, ",", box.bottom);
    };
    // Both boxes include their last pixel, so the end of a scaled pixel is the start of the next
    // less one: ink.right 10 at scale 2 gives 21.
    const std::string expected = corners({left + ink.left * scale, top + ink.top * scale,
                                          left + (ink.right + 1) * scale - 1, top + (ink.bottom + 1) * scale - 1});
    require(drawn.count > 0 && corners(drawn.box) == expected, "+clock drew ", text, " over ", corners(drawn.box),
            ", not in ", label, " over ", expected);
    require(in_colour, "+clock is not in UI colour 15");
  }

  void check_clock() const {
    const bool was_shown = option(clock_shown);
    // The clock must be off for the picture without it, and so that the next command turns it on.
    if (was_shown) enter("+clock");
    const Picture without = redraw();
    enter("+clock");
    require(option(clock_shown) && saved("clock") == 1, "+clock did not set and save the clock");
    // The clock's font depends on whether the message log has lines. A capacity of 0 is raised to
    // 1 for the first case, a greater one is kept, and the player's value is restored after the
    // second.
    const i32 lines = std::exchange(view.line_capacity, std::max(view.line_capacity, 1));
    check_clock_text(without, &message_font(runtime), "COMIX while the message log shows lines");
    view.line_capacity = 0;
    check_clock_text(without, match_label_font(runtime), "the side's font while the message log is off");
    view.line_capacity = lines;
    enter("+clock");
    require(saved("clock") == 0, "+clock twice did not save the clock off");
    require(echoed("+clock"), "+clock was not echoed as ", echo_of("+clock"));
    if (was_shown) enter("+clock");
  }

  // Lets the match run to see the observer camera pick a unit, move on to another and stop. It
  // needs at least two units that the camera can follow.
  void check_observer() const {
    const MatchCamera& camera = match_camera(runtime);
    const auto followed_after = [&](i32 ticks) {
      tick(ticks);
      follow_match_camera_unit(runtime);
      // Gives the unit only when camera and world agree on it; 0 stands for none, which is why
      // both results are tested against 0.
      return camera.tracking && camera.tracked_unit == world.followed_unit.index ? camera.tracked_unit : u16{0};
    };
    const auto selected = [this](u16 unit) { return (world.units[unit].state_flags & unit_state::selected) != 0; };
    // With nothing selected at the start, a selected unit can be put down to the observer camera.
    select({});
    enter("+bigbrother");
    // The countdown starts at 1, so the first tick already picks a unit and sets it to 90 for the
    // next change.
    require((world.view_mode & observer_camera) && world.viewpoint_countdown == 1,
            "+bigbrother did not start the observer camera");
    const u16 first = followed_after(1);
    require(first != 0 && selected(first) && world.viewpoint_countdown == 90,
            "the observer camera did not select and follow a unit");
    const u16 second = followed_after(90);
    require(second != 0 && second != first && !selected(first), "the observer camera did not move on after 90 ticks");
    enter("+bigbrother");
    // Runs no ticks and drops the result; it is called so that the match camera takes notice that
    // following has ended.
    followed_after(0);
    require(!(world.view_mode & observer_camera) && !world.followed_unit && !camera.tracking,
            "+bigbrother twice did not stop the observer camera");
  }
};

}  // namespace

void check_console_display_commands(Runtime& runtime) {
  DisplayCheck check{runtime};
  // Read before set_scene, which centres the camera on the building.
  const MapPoint camera = match_camera(runtime).position;
  check.set_scene();
  for (const Toggle& toggle : toggles) check.check_toggle(toggle);
  check.check_feature_shadows();
  check.check_fog();
  check.check_light();
  check.check_screen_chat();
  check.check_gamma();
  check.check_clock();
  check.check_observer();

  check.select({});
  set_camera(runtime, camera);
  // Takes away the feature at the cell recorded when it was placed.
  console_burn_feature(*runtime.match, check.column, check.row);
  check.tell(
      "+shading, +antialias and +shadow flip, save and redraw the models, +tshadow and +fshadow flip unsaved and drop "
      "the unit and feature shadows, +dither shades the fog, +light relights the buildings, +screenchat saves, +gamma "
      "20 doubles every channel, +clock saves and draws the game time, +bigbrother follows the units");
}

}  // namespace zq::app
