/*
 * Keeps the lines and markers that allies share and turns changes made here into byte records for
 * the others. Such a change alters the board at once and queues its record in `pending`;
 * whiteboard_take_batch packs queued records into one message, and whiteboard_apply_batch cuts a
 * received one up and replays it. Replayed records aren't queued, so nothing echoes. Markers are
 * found by their exact position on either side, so records have to be applied in the order in
 * which they were made.
 */
#include "ui/hud/players/whiteboard.h"

#include <algorithm>

namespace zq::ui::hud {
namespace {

// The first byte of a record; a zero byte follows, and the point starts at offset 2.
enum Record : u8 { line = 1, marker = 3, marker_text = 5, marker_moved = 6, spot_erased = 10, area_erased = 11 };

constexpr i32 spot = 10, area = 50;  // half the side of what is erased
// A batch of plain records has 1 byte for the count and grows while 12 more bytes fit into 98:
// eight lines make 1 + 8 * 12 = 97.
constexpr std::size_t longest_batch = 98, longest_plain_record = 12;
constexpr std::size_t most_lines = 100'000, most_markers = 10'000;  // more than players draw in hours

bool has_text(const std::vector<u8>& record) { return record[0] == marker || record[0] == marker_text; }

class Writer {
 public:
  explicit Writer(Record kind) : bytes_{kind, 0} {}
  Writer& point(WhiteboardPoint at) { return number(at.x).number(at.y); }
  Writer& byte(u8 value) {
    bytes_.push_back(value);
    return *this;
  }
  Writer& text(const std::string& value) {
    bytes_.insert(bytes_.end(), value.begin(), value.end());
    return byte(0);
  }
  void tell(Whiteboard& board) { board.pending.push_back(std::move(bytes_)); }

 private:
  // Low byte first: 300 becomes 44, 1. point_at joins them without a sign, so 0 to 65535 come back
  // unchanged.
  Writer& number(i32 value) { return byte(static_cast<u8>(value)).byte(static_cast<u8>(value >> 8)); }
  std::vector<u8> bytes_;
};

// The lower edge counts, the upper doesn't: a reach of 10 around 100 takes in 90 to 109.
bool inside(WhiteboardPoint point, WhiteboardPoint middle, i32 reach) {
  const auto near = [reach](i32 value, i32 centre) { return value >= centre - reach && value < centre + reach; };
  return near(point.x, middle.x) && near(point.y, middle.y);
}

void erase(Whiteboard& board, WhiteboardPoint middle, i32 reach) {
  // A line goes by its first end alone; one that merely passes through or ends here stays.
  std::erase_if(board.lines, [&](const WhiteboardLine& one) { return inside(one.from, middle, reach); });
  std::erase_if(board.markers, [&](const WhiteboardMarker& one) { return inside(one.at, middle, reach); });
}

WhiteboardMarker* marker_standing_at(Whiteboard& board, WhiteboardPoint at) {
  const auto found = std::ranges::find(board.markers, at, &WhiteboardMarker::at);
  return found == board.markers.end() ? nullptr : &*found;
}

WhiteboardPoint point_at(std::span<const u8> record, std::size_t offset) {
  return {record[offset] | record[offset + 1] << 8, record[offset + 2] | record[offset + 3] << 8};
}

// How long the first record is; 0 when it is cut short or of no known kind.
std::size_t record_size(std::span<const u8> bytes) {
  const auto whole = [&](std::size_t size) { return bytes.size() >= size ? size : 0; };
  // The end mark is part of the record: a marker saying "hi" has 7 + 2 + 1 = 10 bytes. Without an
  // end mark the size is 0, which keeps apply from reading past the batch.
  const auto with_text = [&](std::size_t start) -> std::size_t {
    if (bytes.size() <= start) return 0;
    const auto end = std::find(bytes.begin() + static_cast<std::ptrdiff_t>(start), bytes.end(), u8{0});
    return end == bytes.end() ? 0 : static_cast<std::size_t>(end - bytes.begin()) + 1;
  };
  switch (bytes.front()) {
    case line:
    case marker_moved:
      return whole(12);
    case marker:
      return with_text(7);
    case marker_text:
      return with_text(6);
    case spot_erased:
    case area_erased:
      return whole(6);
    default:
      return 0;
  }
}

// Another machine may send marks without end, so the oldest make room.
template <class Mark>
void add_received(std::vector<Mark>& marks, std::size_t most, Mark mark) {
  // Dropping a tenth at once spares moving the whole list for each new mark: at 10,000 markers the
  // oldest 1,000 go.
  if (marks.size() >= most) marks.erase(marks.begin(), marks.begin() + static_cast<std::ptrdiff_t>(most / 10));
  marks.push_back(std::move(mark));
}

// Expects a record measured by record_size: the shortest has 6 bytes, so the point can be read
// before the kind is known.
void apply(Whiteboard& board, std::span<const u8> record, const MarkerHeard& heard) {
  const WhiteboardPoint at = point_at(record, 2);
  const auto text_from = [&](std::size_t start) { return std::string(record.begin() + start, record.end() - 1); };
  switch (record.front()) {
    case line:
      add_received(board.lines, most_lines, {at, point_at(record, 8), record[6]});
      break;
    case marker:
      add_received(board.markers, most_markers, {at, record[6], text_from(7)});
      board.newest = at;
      if (heard) heard(record[6], board.markers.back().text);
      break;
    case marker_text:
      if (WhiteboardMarker* known = marker_standing_at(board, at)) known->text = text_from(6);
      break;
    case marker_moved:
      if (WhiteboardMarker* known = marker_standing_at(board, at)) known->at = point_at(record, 8);
      break;
    case spot_erased:
      return erase(board, at, spot);
    case area_erased:
      return erase(board, at, area);
    default:
      break;
  }
}

}  // namespace

void whiteboard_draw_line(Whiteboard& board, WhiteboardPoint from, WhiteboardPoint to, u8 colour) {
  board.lines.push_back({from, to, colour});
  Writer(line).point(from).byte(colour).byte(0).point(to).tell(board);
}

void whiteboard_place_marker(Whiteboard& board, WhiteboardPoint at, u8 colour, const std::string& text) {
  board.markers.push_back({at, colour, text});
  Writer(marker).point(at).byte(colour).text(text).tell(board);
}

void whiteboard_spot_erase(Whiteboard& board, WhiteboardPoint at) {
  erase(board, at, spot);
  Writer(spot_erased).point(at).tell(board);
}

void whiteboard_area_erase(Whiteboard& board, WhiteboardPoint at) {
  erase(board, at, area);
  Writer(area_erased).point(at).tell(board);
}

bool whiteboard_edit_marker(Whiteboard& board, WhiteboardPoint at, const std::string& text) {
  WhiteboardMarker* known = marker_standing_at(board, at);
  if (!known) return false;
  known->text = text;
  Writer(marker_text).point(at).text(text).tell(board);
  return true;
}

bool whiteboard_move_marker(Whiteboard& board, WhiteboardPoint at, WhiteboardPoint to) {
  WhiteboardMarker* known = marker_standing_at(board, at);
  if (!known) return false;
  known->at = to;
  // `at` is a copy and still names the old place, by which the others find the marker. Colour and
  // zero byte bring the new place to offset 8, where apply reads it.
  Writer(marker_moved).point(at).byte(known->colour).byte(0).point(to).tell(board);
  return true;
}

i32 whiteboard_marker_at(const Whiteboard& board, WhiteboardPoint point) {
  // New markers are appended, so going backwards lets the newest in reach win, even if another is
  // nearer.
  for (std::size_t i = board.markers.size(); i-- > 0;) {
    if (inside(board.markers[i].at, point, spot)) return static_cast<i32>(i);
  }
  return -1;
}

std::vector<u8> whiteboard_take_batch(Whiteboard& board) {
  if (board.pending.empty()) return {};
  std::vector<u8> batch{0};
  auto next = board.pending.begin();
  const auto take = [&] {
    batch.insert(batch.end(), next->begin(), next->end());
    ++next;
    ++batch[0];
  };
  // Text has no fixed length, so its record travels alone. A run of plain records stops before the
  // next text, which keeps the order.
  if (has_text(*next)) {
    take();
  } else {
    while (next != board.pending.end() && !has_text(*next) && batch.size() + longest_plain_record <= longest_batch) {
      take();
    }
  }
  board.pending.erase(board.pending.begin(), next);
  return batch;
}

u32 whiteboard_apply_batch(Whiteboard& board, std::span<const u8> batch, const MarkerHeard& heard) {
  if (batch.empty()) return 0;
  const u32 count = batch.front();
  batch = batch.subspan(1);
  for (u32 applied = 0; applied < count; ++applied) {
    // A size of 0 ends the work, but records before it stay applied. record_size reads the first
    // byte, hence the test for an empty batch.
    const std::size_t size = batch.empty() ? 0 : record_size(batch);
    if (size == 0) return applied;
    apply(board, batch.first(size), heard);
    batch = batch.subspan(size);
  }
  return count;
}

}  // namespace zq::ui::hud
