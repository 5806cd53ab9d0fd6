#include "formats/pictures/gaf-rows.h"

#include <algorithm>
#include <cstring>

namespace zq::formats::gaf {
namespace {

// Most runs are a few pixels long. With room behind them they are written in steps of 16 bytes, which costs no call;
// what goes too far is written again by the runs that follow.
constexpr std::size_t step = 16;

void fill(u8* to, u8 value, std::size_t count, std::size_t room) {
  if (room < count + step) {
    std::memset(to, value, count);
    return;
  }
  for (std::size_t i = 0; i < count; i += step) std::memset(to + i, value, step);
}

void copy(u8* to, const u8* from, std::size_t count, std::size_t room, std::size_t source) {
  if (room < count + step || source < count + step) {
    std::memcpy(to, from, count);
    return;
  }
  for (std::size_t i = 0; i < count; i += step) std::memcpy(to + i, from + i, step);
}

}  // namespace

bool decode_row(std::span<const u8> runs, const RowTarget& target) {
  u8 *pixels = target.pixels, *mask = target.mask;
  std::size_t left = target.width, room = target.room;
  if (runs.empty()) {
    std::memset(pixels, target.transparent, left);
    std::memset(mask, 0, left);
    return true;
  }
  const u8 *from = runs.data(), *const end = from + runs.size();
  while (left) {
    if (from == end) return false;
    const u8 control = *from++;
    std::size_t count;
    if (control & 1) {
      count = std::min<std::size_t>(control >> 1, left);
      fill(pixels, target.transparent, count, room);
      fill(mask, 0, count, room);
    } else {
      count = std::min<std::size_t>((control >> 2) + 1, left);
      const std::size_t needed = control & 2 ? 1 : count, have = static_cast<std::size_t>(end - from);
      if (have < needed) return false;
      if (control & 2)
        fill(pixels, *from, count, room);
      else
        copy(pixels, from, count, room, have);
      fill(mask, 1, count, room);
      from += needed;
    }
    pixels += count;
    mask += count;
    room -= count;
    left -= count;
  }
  return true;
}

}  // namespace zq::formats::gaf
