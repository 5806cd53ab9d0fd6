// Kill board check: the board comes and goes with its keys, and counts a kill, in the frames that the window shows.
#include <SDL3/SDL.h>

#include "app/core/options/options.h"
#include "app/drawing/accelerated/accelerated-tier.h"
#include "app/drawing/output/captures/ppm.h"
#include "app/drawing/output/frame-painter.h"
#include "checks/match-view/match-view-checks.h"
#include "checks/match-view/view-check.h"
#include "ui/battle-panels/kill-board.h"

namespace zq::app {
namespace {

using ui::hud::kill_board_row;
using ui::hud::kill_board_width;

// The board asks the keyboard's state, which only the system's own events change.
class HeldSpace {
 public:
  // Sets the key in SDL's own array before the press is sent. The end of the object only restores
  // the array, so the caller has to send the release itself.
  explicit HeldSpace(Runtime& runtime)
      : held_(const_cast<bool*>(SDL_GetKeyboardState(nullptr))[SDL_SCANCODE_SPACE], true) {
    press_check_key(runtime, SDLK_SPACE);
  }

 private:
  base::ScopedValue<bool> held_;
};

// The calls have an order: pin_and_let_go measures the board's area, which hold_the_key and
// count_a_kill then rely on.
struct BoardCheck : ViewCheck {
  using ViewCheck::ViewCheck;
  Area board;  // on the canvas

  // Runs from 0, wholly hidden, to kill_board_width, wholly shown.
  i32 slide() const { return runtime.kill_board.make().slide; }

  // Presents frames until the board has reached the goal, 40 at most. More than one must be
  // needed, so a board that jumps instead of sliding fails. The answer is one further frame, taken
  // with the board at rest.
  FramePicture slide_to(i32 goal, const char* complaint) const {
    constexpr i32 most_frames = 40;
    i32 frames = 0;
    for (; frames < most_frames && slide() != goal; ++frames) presented_frame(runtime);
    require(slide() == goal && frames > 1, complaint);
    return presented_frame(runtime);
  }

  // Finds the board as the area in which two frames differ. The limit of half the battlefield's
  // width catches a change elsewhere in the picture that would stretch the area.
  void locate(const FramePicture& hidden, const FramePicture& shown) {
    const Area field = battlefield_area(runtime);
    board = changed_area(hidden, shown, field);
    require(board.width > 0, "the presented frame does not show the board");
    require(board.x + board.width == field.x + field.width && board.width < field.width / 2,
            joined("the board stands from ", board.x, " to ", board.x + board.width,
                   ", not at the battlefield's right edge"));
  }

  // Where a number stands: inside the player's colour, through which no ground shows.
  Area number_area(std::size_t row, bool losses) const {
    constexpr i32 first_row = 16, inset = 8, half = kill_board_width / 2;
    // Lengths are given in the board's own units, while the measured area is in canvas pixels: on
    // a board drawn at double width, 16 becomes 32. Multiplying first keeps the fraction from
    // being lost too early.
    const auto scaled = [&](i32 length) { return length * board.width / kill_board_width; };
    return {board.x + scaled(losses ? half : inset),
            board.y + scaled(first_row + static_cast<i32>(row) * kill_board_row + kill_board_row / 2),
            scaled(half - inset), scaled(kill_board_row / 2 - inset / 2)};
  }

  void pin_and_let_go() {
    const FramePicture hidden = presented_frame(runtime);
    require(slide() == 0, "the board shows unasked");
    tap(SDLK_F4);
    locate(hidden, slide_to(kill_board_width, "F4 did not pin the board"));
    tap(SDLK_F4);
    const FramePicture after = slide_to(0, "F4 did not let the board go");
    // Equal pixels in the board's whole area show that the ground came back as it was before F4.
    require(!compare(hidden, after, board, {}).differing, "the board left pixels behind");
  }

  void hold_the_key() const {
    const FramePicture hidden = presented_frame(runtime);
    {
      const HeldSpace space{runtime};
      const FramePicture shown = slide_to(kill_board_width, "the held key did not slide the board in");
      // The board must change over its full measured width, so one that is only partly out does
      // not pass.
      require(changed_area(hidden, shown, board).width == board.width, "the held key does not show the board");
    }
    // Sent after the block has ended, when the key's state is already restored. Within it the
    // board would still find the key held and stay.
    release_check_key(runtime, SDLK_SPACE);
    slide_to(0, "the board did not slide out when the key was let go");
  }

  void count_a_kill(u16 victim) const {
    tap(SDLK_F4);
    const FramePicture before = slide_to(kill_board_width, "F4 did not pin the board");
    // Read before the kill, while the victim's slot surely holds its owner.
    const u8 loser = unit(victim).player_id;
    kill(victim, commander());
    const FramePicture after = presented_frame(runtime);
    std::filesystem::create_directories(report_folder);
    write_ppm(report_folder / "native-kill-board.ppm", after);
    const auto rows = ui::hud::kill_board_rows(world());
    require(rows.size() == 2, "the board has not one row for each player");
    // The skirmish is fresh, so the loser's row must read 0 kills and 1 loss, and the other row 1
    // and 0. In the picture exactly one number of each row may change, which also catches kills
    // and losses drawn in each other's place.
    for (std::size_t i = 0; i < rows.size(); ++i) {
      const bool lost = rows[i].player == loser;
      require(rows[i].kills == !lost && rows[i].losses == lost, joined("row ", i, " did not count the kill"));
      const auto changed = [&](bool losses) { return compare(before, after, number_area(i, losses), {}).differing; };
      require(changed(lost) && !changed(!lost), joined("the presented row ", i, " does not show the kill"));
    }
  }
};

}  // namespace

void check_kill_board(Runtime& runtime) {
  BoardCheck check{runtime, "kill board check"};
  check.require(runtime.sdl.renderer, "needs the SDL renderer");
  check.start_skirmish();
  check.reveal_map();  // the shade of the board would not show on black
  // A shot by the commander could kill the victim early and spoil the count.
  check.hold_fire(check.commander());
  const u16 victim = check.add_enemy("CORMSTOR", check.open_ground(-200, 100));
  check.bring_into_view(check.commander());  // as the key will
  // The frames are compared pixel by pixel, so the pointer must not lie over the board.
  park_pointer(runtime);
  check.pin_and_let_go();
  check.hold_the_key();
  check.count_a_kill(victim);
  // Drawing by the processor is accepted, unless the options force the accelerated tier.
  const bool accelerated = flat_painter(runtime) != FramePainter::processor;
  check.require(accelerated || !runtime.options.force_capable, "the accelerated tier did not draw the frames");
  check.say(joined("the held key slides the board, F4 pins it, and both rows show a kill, in the ",
                   accelerated ? "accelerated" : "standard", " tier"));
}

}  // namespace zq::app
