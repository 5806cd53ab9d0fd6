// Speed: one step of speed and one mark of the profile.
#include "view/speed.h"

#include <algorithm>
#include <cstdio>
#include <iterator>
#include <string_view>

#include "base/ascii.h"
#include "base/measures.h"
#include "view/messages.h"

namespace zq::sim::speed {

namespace {

// The next word of a line, without the blanks before it.
std::string_view take_word(std::string_view& line) {
  // On an empty or blank line the search finds nothing and gives the greatest size_t; the minimum
  // turns that into the length, so the line becomes empty and so does the word.
  line.remove_prefix(std::min(line.find_first_not_of(' '), line.size()));
  const std::string_view word = line.substr(0, line.find(' '));
  line.remove_prefix(word.size());
  return word;
}

i32 read_number(std::string_view word) {
  // Further digits are checked but dropped once the value reaches this limit, so it never passes
  // 999999 and cannot overflow: 1234567 reads as 123456.
  constexpr i32 enough = 100000;
  // A lone minus is not taken as a sign; it then fails the digit test and gives 0, as any word
  // with a foreign character does.
  const bool negative = word.size() > 1 && word[0] == '-';
  i32 value = 0;
  for (char c : word.substr(negative)) {
    if (c < '0' || c > '9') return 0;
    if (value < enough) value = value * 10 + (c - '0');
  }
  return negative ? -value : value;
}

}  // namespace

void format_message(char (&buffer)[100], i32 speed, const messages::Hooks& hooks) {
  if (speed == normal_speed) {
    std::snprintf(buffer, sizeof buffer, "%s", messages::translate(hooks, "Game Speed Normal"));
    return;
  }
  // Below normal the number brings its own minus, so only speeds above normal need a sign: three
  // steps give +3 or, after a blank, -3.
  std::snprintf(buffer, sizeof buffer, "%s  %c%d\n", messages::translate(hooks, "Game Speed"),
                speed > normal_speed ? '+' : ' ', speed - normal_speed);
}

LockLine read_lock_line(const char* text) {
  std::string_view line = text ? text : "";
  const std::string_view command = take_word(line);
  if (base::same_letters(command, ".syncoff")) return {Lock::off};
  if (!base::same_letters(command, ".syncon")) return {};
  LockLine lock{Lock::on};
  // The low bound must be read first, as each call takes one word off the line. A missing word
  // reads as 0.
  lock.low = read_number(take_word(line));
  lock.high = read_number(take_word(line));
  return lock;
}

u16 set_speed(WorldView& view, i32 speed, const messages::Hooks& hooks, const Range& range) {
  World& world = view.world;
  speed = std::max(std::min(speed, range.max), range.min);
  // The message goes out only on a real change, and this test has to come before the new speed is
  // stored.
  if (speed != world.game_speed) {
    char text[100];
    format_message(text, speed, hooks);
    messages::post_message(view, text, messages::news, 0, no_player, hooks);
  }
  return world.game_speed = world.speed_setting = static_cast<u16>(speed);
}

u16 raise_speed(WorldView& view, const messages::Hooks& hooks, const Range& range) {
  World& world = view.world;
  if (world.game_speed < range.max) set_speed(view, world.game_speed + 1, hooks, range);
  return world.game_speed;
}

u16 lower_speed(WorldView& view, const messages::Hooks& hooks, const Range& range) {
  World& world = view.world;
  if (world.game_speed > range.min) set_speed(view, world.game_speed - 1, hooks, range);
  return world.game_speed;
}

}  // namespace zq::sim::speed

namespace zq::sim::profile {

// Charges the time since the last call to the category, so call it when that work ends. Unsigned
// subtraction stays right when the clock wraps around.
void accumulate(ProfileTimes& times, u32 clock, Category category) {
  times.running[static_cast<u32>(category)] += clock - times.last;
  times.last = clock;
}

u32 begin_window(ProfileTimes& times, u32 clock) {
  u32 total = 0;
  for (std::size_t i = 0; i < std::size(times.window); ++i) {
    times.window[i] = times.running[i];
    times.running[i] = 0;
    total += times.window[i];
  }
  times.last = clock;
  // The total is at least 1, so shares of an empty window can be divided by it.
  return times.window_total = std::max(total, 1u);
}

}  // namespace zq::sim::profile
