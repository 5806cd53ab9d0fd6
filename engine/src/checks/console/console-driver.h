// Console driver: how the checks of the console type, look at the match, and fail.
#pragma once

#include <functional>
#include <string>

#include "app/core/runtime/runtime.h"
#include "app/match/console/match-console.h"
#include "checks/reports.h"
#include "present/surface.h"
#include "present/world/viewport.h"
#include "sim/match-runtime/match.h"
#include "ui/frontend-state/preferences.h"

namespace zq::app {

inline constexpr const char* cheat_passphrase = "+Gap Mule Vixen Daybook Tumbly Pergid";

// As the preferences file has it now; -1 when it hasn't.
i64 saved_general_number(Runtime&, std::string_view name);

// The pixels in which two pictures of one size differ.
struct PictureChange {
  u64 count = 0;
  Rect32 box{INT32_MAX, INT32_MAX, -1, -1};  // around them

  void add(i32 x, i32 y);
};

class ConsoleDriver {
 public:
  using Picture = present::world_renderer::Surface;

  ConsoleDriver(Runtime& program, std::string topic);  // the topic begins each line that it throws or prints

  template <class... Parts>
  void require(bool fulfilled, const Parts&... message) const {
    if (!fulfilled) throw std::runtime_error(joined(topic_, ": ", message...));
  }
  template <class... Parts>
  void tell(const Parts&... message) const {
    std::puts(joined(topic_, ": ", message...).c_str());
  }
  template <class... Parts>
  void enter(const Parts&... line) const {
    enter_line(joined(line...));
  }

  void press(u32 key, u16 modifiers = 0) const;
  void tick(i32 count = 1) const;
  void set_passphrase(bool given) const;
  bool option(u16 bit) const { return world.game_options & bit; }
  i64 saved(std::string_view name) const { return saved_general_number(runtime, name); }
  bool echoed(std::string_view line) const { return last_message() == echo_of(line); }
  std::string echo_of(std::string_view line) const;
  std::string last_message() const;

  // Units and players. Null, 0 or `no_player` for none.
  Unit* first_unit(const std::function<bool(const Unit&)>& wanted) const;  // that lives
  Unit* first_unit_of(u8 player) const;
  u16 solar_type() const;
  u8 computer_player() const;
  Unit* spawn(u8 player, u16 type, const Unit& beside, i32 columns, i32 rows) const;  // so many plots away
  void select(std::span<const u16> units) const;
  bool clear_ground(i32 column, i32 row, const FeatureDef& feature) const;

  Picture redraw() const;  // the whole frame, without the messages of the log
  static Rgb pixel(const Picture& picture, i32 x, i32 y);
  static void each_change(const Picture& a, const Picture& b, const std::function<void(i32 x, i32 y)>& visit);

  Runtime& runtime;
  sim::match_runtime::Match& match;
  World& world;
  WorldView& view;
  ui::console::Console& console;
  ui::frontend_state::initialization::Preferences& preferences;

 private:
  void enter_line(const std::string& line) const;
  std::string topic_;
};

}  // namespace zq::app
