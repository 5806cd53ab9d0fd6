// Script host: keeps the pose that a script gives its pieces, and remembers what else it asks for.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "sim/models/scripts/script-vm.h"

namespace zq::test {

// Setters store into pieces and getters read the same fields, so a script sees its own changes.
// Requests with an effect outside the pieces go to heard in the order they come, and questions
// about the world get fixed answers that a test can predict.
struct ScriptHost : sim::script_vm::Host {
  struct Piece {
    std::array<i32, 3> position{};
    std::array<u32, 3> angle{};
    u32 visible = 1, cached = 1, shaded = 1;
  };

  // The count fixes how many pieces there are. Piece numbers must be below it and axes below 3,
  // since the accessors index without a check.
  explicit ScriptHost(std::size_t count = 4) : pieces(count) {}

  i32 piece_position(u32 piece, u32 axis) const override { return pieces[piece].position[axis]; }
  i32 piece_angle(u32 piece, u32 axis) const override { return static_cast<i32>(pieces[piece].angle[axis]); }
  i32 piece_visible(u32 piece) const override { return static_cast<i32>(pieces[piece].visible); }
  i32 piece_cached(u32 piece) const override { return static_cast<i32>(pieces[piece].cached); }
  i32 piece_shaded(u32 piece) const override { return static_cast<i32>(pieces[piece].shaded); }
  void set_piece_position(u32 piece, u32 axis, i32 value) override { pieces[piece].position[axis] = value; }
  void set_piece_angle(u32 piece, u32 axis, u32 value) override { pieces[piece].angle[axis] = value; }
  void set_piece_visible(u32 piece, u32 value) override { pieces[piece].visible = value; }
  void set_piece_cached(u32 piece, u32 value) override { pieces[piece].cached = value; }
  void set_piece_shaded(u32 piece, u32 value) override { pieces[piece].shaded = value; }
  void emit_sfx(u32 piece, i32 kind) override { note("sfx", piece, kind); }
  void explode(u32 piece, i32 kind) override { note("explode", piece, kind); }
  // Weighting a by ten tells it apart from the others: code 5 with a = 2 and b = 1 gives 26.
  i32 get_unit_value(i32 code, i32 a, i32 b, i32 c, i32 d) override { return code + 10 * a + b + c + d; }
  void set_unit_value(i32 code, i32 value) override { note("set", static_cast<u32>(code), value); }
  void attach_unit(i32 unit, i32 piece, i32) override { note("attach", static_cast<u32>(unit), piece); }
  void drop_unit(i32 unit) override { note("drop", static_cast<u32>(unit), 0); }
  void ignored_piece_op(u32, u32, u32) override {}
  void dont_shadow(u32) override {}
  i32 is_carrying_unit(u32 unit) override { return unit == 7; }
  i32 carrier_unit_id() override { return 9; }
  // Gives the highest value in range, so 6 yields 5.
  i32 random_bounded(u32 range) override { return static_cast<i32>(range) - 1; }
  // Declines every motion, and the queries below agree: none is owned and each is complete.
  bool drive_piece_motion(u32, u32, u32, i32, i32, i32, i32, bool) override { return false; }
  bool owns_piece_motion(u32, u32) const override { return false; }
  bool piece_motion_complete(u32, u32, bool) const override { return true; }
  void release_gait_motion(u32, u32, bool, bool) override {}
  u32 gait_clock_scale() const override { return gait_scale; }
  void gait_motion_context(u32, bool) override {}
  void gait_frame_duration(u32, u32) override {}

  // Makes one line per request: explode on piece 2 with kind 4 becomes "explode 2 4". The first
  // number is unsigned, so a negative code or unit shows up as a large one.
  void note(const char* what, u32 a, i32 b) {
    heard.push_back(std::string(what) + " " + std::to_string(a) + " " + std::to_string(b));
  }

  std::vector<Piece> pieces;
  std::vector<std::string> heard;
  u32 gait_scale = 0x10000;
};

}  // namespace zq::test
