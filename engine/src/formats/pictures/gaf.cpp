/*
 * Turns the bytes of a sprite archive into sequences of frames, and a frame into one flat picture.
 * Reader walks from the sequence table to frame headers and layers, checks each range against the
 * file before reading it, and decodes pixels at once or leaves them out. Rendering lays the layers
 * over each other by their origins; pixels left out are then read through the caller's hooks,
 * using the data offset kept in the frame. Both ways share the row decoder and produce a mask
 * beside the pixels, and the mask alone decides what is drawn.
 */
#include "formats/pictures/gaf.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <optional>

#include "base/little-endian.h"
#include "formats/pictures/gaf-rows.h"

namespace zq::formats::gaf {
namespace {

using base::FileView;
using base::bytes::DecodeCode;

constexpr u64 max_file_bytes = 256 << 20;
constexpr u32 max_frame_headers = 262'144;
constexpr u64 max_frame_pixels = 16'777'216;
constexpr u64 max_pixels = 128 << 20;  // of a whole file: an empty row of 2 bytes can stand for 65,535 pixels
constexpr u32 header_bytes = 12, sequence_bytes = 40, name_bytes = 32, frame_entry_bytes = 8, frame_bytes = 24;

// Widened before multiplying: two u16 would be multiplied as int, which 65,535 x 65,535 overflows.
u64 area(const Frame& frame) { return u64{frame.width} * frame.height; }

// Marks the pixels of a raw frame that are drawn.
void fill_mask(Frame& frame) {
  constexpr std::size_t step = 16;  // a fixed number of them becomes one comparison
  const u8 transparent = frame.transparent;
  const std::size_t size = frame.pixels.size();
  frame.mask.resize(size);
  const u8* from = frame.pixels.data();
  u8* to = frame.mask.data();
  std::size_t i = 0;
  for (; i + step <= size; i += step) {
    std::array<u8, step> drawn;
    for (std::size_t j = 0; j < step; ++j) drawn[j] = from[i + j] != transparent;
    std::memcpy(to + i, drawn.data(), step);
  }
  // The rest that fills no whole step: of 35 pixels, 32 are done above and 3 here.
  for (; i < size; ++i) to[i] = from[i] != transparent;
}

// Reads one file. The counts of headers and pixels run on over all sequences read, so the limits
// hold for the Reader as a whole and not for each sequence. Call read_count first: it checks the
// table that read_sequence then reads without a check of its own.
class Reader {
 public:
  Reader(Bytes file, PixelData pixels) : file_{file}, pixels_(pixels) {}

  std::optional<Error> read_count(u32& count) {
    if (file_.bytes.size() > max_file_bytes) return Error{DecodeCode::over_limit, 0, "GAF file is too large"};
    if (!file_.has(0, header_bytes)) return Error{DecodeCode::truncated, 0, "GAF header is truncated"};
    count = file_.dword(4);
    // Widened to u64, since a count of 0x40000000 times 4 would wrap to 0 in 32 bits and pass.
    if (!file_.has(header_bytes, u64{count} * 4))
      return Error{DecodeCode::truncated, 4, "GAF sequence table is truncated"};
    return {};
  }

  std::optional<Error> read_sequence(u32 index, Sequence& sequence) {
    const u64 entry = header_bytes + u64{index} * 4, at = file_.dword(entry);
    if (!file_.has(at, sequence_bytes))
      return Error{DecodeCode::out_of_range, entry, "GAF sequence lies outside the file"};
    const u32 count = file_.word(at);
    if (!file_.has(at + sequence_bytes, u64{count} * frame_entry_bytes))
      return Error{DecodeCode::out_of_range, at, "GAF frame list lies outside the file"};
    sequence.flags = file_.word(at + 2);
    sequence.word = file_.dword(at + 4);
    const auto* name = reinterpret_cast<const char*>(file_.at(at + 8));
    // A name that fills all 32 bytes has no 0 behind it, so the length is bounded here.
    sequence.name.assign(name, strnlen(name, name_bytes));
    sequence.frames.resize(count);
    for (u32 i = 0; i < count; ++i) {
      const u64 frame = at + sequence_bytes + u64{i} * frame_entry_bytes;
      if (auto error = read_frame(frame, false, sequence.frames[i])) return error;
      // The duration stands in the list entry behind the offset, not in the frame's header, so it
      // is set here, and layers keep 0.
      sequence.frames[i].duration = static_cast<i16>(file_.word(frame + 4));
    }
    return {};
  }

 private:
  // `entry` holds the offset of the frame's header.
  std::optional<Error> read_frame(u64 entry, bool is_layer, Frame& frame) {
    const u64 at = file_.dword(entry);
    if (!file_.has(at, frame_bytes)) return Error{DecodeCode::out_of_range, entry, "GAF frame lies outside the file"};
    // Several entries may point to the same header, so the size of the file does not bound the
    // number of frames. Each visit counts, layers included.
    if (++headers_ > max_frame_headers) return Error{DecodeCode::over_limit, at, "GAF has too many frames"};
    frame.width = file_.word(at);
    frame.height = file_.word(at + 2);
    frame.origin_x = static_cast<i16>(file_.word(at + 4));
    frame.origin_y = static_cast<i16>(file_.word(at + 6));
    frame.transparent = file_.byte(at + 8);
    frame.compressed = file_.byte(at + 9) != 0;
    frame.blend = file_.byte(at + 11) != 0;
    frame.data_offset = file_.dword(at + 16);
    if (const u32 layers = file_.byte(at + 10)) {
      // This also bounds the recursion through read_layers to one level, even where a layer's
      // offset leads back to its own parent.
      if (is_layer) return Error{DecodeCode::malformed, at, "GAF layer has layers of its own"};
      return read_layers(layers, at, frame);
    }
    // When deferred, neither the size nor the place of the pixels is checked here; render and its
    // hooks do that at the time of drawing.
    return pixels_ == PixelData::decode ? decode(frame) : std::nullopt;
  }

  // For a frame with layers the data offset leads to a table of 4-byte header offsets instead of
  // pixels. The frame's own pixels and mask stay empty.
  std::optional<Error> read_layers(u32 count, u64 at, Frame& frame) {
    if (!file_.has(frame.data_offset, count * 4))
      return Error{DecodeCode::out_of_range, at + 16, "GAF layer table lies outside the file"};
    frame.layers.resize(count);
    for (u32 i = 0; i < count; ++i)
      if (auto error = read_frame(frame.data_offset + i * 4, true, frame.layers[i])) return error;
    return {};
  }

  std::optional<Error> decode(Frame& frame) {
    const u64 size = area(frame);
    // The frame's own limit is tested first, so an oversized frame is refused before it is added
    // to the total.
    if (size > max_frame_pixels || (decoded_ += size) > max_pixels)
      return Error{DecodeCode::over_limit, frame.data_offset, "GAF pixels exceed limit"};
    if (!size) return {};
    if (!frame.compressed) return copy_rows(frame, size);
    return decode_rows(frame, size);
  }

  std::optional<Error> copy_rows(Frame& frame, u64 size) {
    if (!file_.has(frame.data_offset, size))
      return Error{DecodeCode::truncated, frame.data_offset, "GAF pixels lie outside the file"};
    const u8* from = file_.at(frame.data_offset);
    frame.pixels.assign(from, from + size);
    fill_mask(frame);
    return {};
  }

  std::optional<Error> decode_rows(Frame& frame, u64 size) {
    // Checked before anything is allocated: every row has at least its length.
    if (!file_.has(frame.data_offset, u64{frame.height} * 2))
      return Error{DecodeCode::truncated, frame.data_offset, "GAF rows lie outside the file"};
    frame.pixels.resize(size);
    frame.mask.resize(size);
    u64 at = frame.data_offset, to = 0;
    for (u32 row = 0; row < frame.height; ++row, to += frame.width) {
      // The order matters: the row's length may be read only once its two bytes are known to lie
      // in the file.
      if (!file_.has(at, 2) || !file_.has(at + 2, file_.word(at)))
        return Error{DecodeCode::truncated, at, "GAF row lies outside the file"};
      const u32 length = file_.word(at);
      // The room given reaches to the end of the plane, so the decoder may write past this row
      // into later ones. Rows therefore have to be decoded from the top down.
      if (!decode_row({file_.at(at + 2), length},
                      {&frame.pixels[to], &frame.mask[to], frame.width, frame.transparent, size - to}))
        return Error{DecodeCode::malformed, at, "GAF row does not cover its width"};
      // The next row is found by the stored length, whether or not the decoder needed all of the
      // runs.
      at += 2 + length;
    }
    return {};
  }

  FileView file_;
  PixelData pixels_;
  u32 headers_ = 0;
  u64 decoded_ = 0;
};

// Bytes of a file from `at` on, fetched in blocks ahead of their use: a call may open an archive's chunk each time.
class ReadAhead {
 public:
  ReadAhead(const ReadHooks& hooks, u64 at) : hooks_(hooks), at_(at) {}

  // The next `count` bytes, or none when the file has fewer.
  std::optional<Bytes> take(u32 count) {
    if (have_ - used_ < count && !fetch(count)) return {};
    used_ += count;
    return Bytes(buffer_).subspan(used_ - count, count);
  }

 private:
  static constexpr u32 block = 16'384;

  // Called only when fewer than `count` bytes are left, so both attempts ask for more than is
  // held. With 100 bytes left and 300 wanted, the first asks for 16,584 more and the second for
  // 200.
  bool fetch(u32 count) {
    buffer_.erase(buffer_.begin(), buffer_.begin() + used_);
    have_ -= used_;
    used_ = 0;
    return read_to(have_ + block + count) || read_to(count);  // the file may end within the block
  }
  // Position and fill level move only after a successful read, so a failed attempt can be followed
  // by a smaller one from the same place.
  bool read_to(u32 size) {
    buffer_.resize(size);
    if (!hooks_.read(hooks_.context, at_, std::span(buffer_).subspan(have_))) return false;
    at_ += size - have_;
    have_ = size;
    return true;
  }

  const ReadHooks& hooks_;
  u64 at_;  // where the next block begins
  std::vector<u8> buffer_;
  u32 have_ = 0, used_ = 0;
};

// Reads the pixels of a deferred plain frame.
std::optional<Error> fetch(Frame& frame, const ReadHooks& hooks) {
  const u64 size = area(frame);
  const Error unreadable{DecodeCode::truncated, frame.data_offset, "GAF pixels cannot be read"};
  frame.pixels.resize(size);
  if (!size) return {};
  if (!frame.compressed) {
    if (!hooks.read(hooks.context, frame.data_offset, frame.pixels)) return unreadable;
    fill_mask(frame);
    return {};
  }
  frame.mask.resize(size);
  ReadAhead file{hooks, frame.data_offset};
  // An empty area has returned above, so the width is not 0 and the loop moves on.
  for (u64 to = 0; to < size; to += frame.width) {
    const auto length = file.take(2);
    // The length is loaded before the second take, which may overwrite the bytes it came from.
    const auto runs = length ? file.take(base::load<u16>(length->data())) : std::nullopt;
    if (!runs) return unreadable;
    if (!decode_row(*runs, {&frame.pixels[to], &frame.mask[to], frame.width, frame.transparent, size - to}))
      return Error{DecodeCode::malformed, frame.data_offset, "GAF row does not cover its width"};
  }
  return {};
}

void draw(RenderedFrame& picture, const Frame& layer) {
  // Puts the layer's origin on the picture's. With origins 10 and 4 the layer starts at column 6;
  // if it is 8 wide and the picture 12, only its columns 0 to 5 are drawn.
  const i32 left = picture.origin_x - layer.origin_x, top = picture.origin_y - layer.origin_y;
  const i32 first = std::max(0, -left), last = std::min<i32>(layer.width, picture.width - left);
  for (i32 y = std::max(0, -top); y < layer.height && y + top < picture.height; ++y) {
    const std::size_t from = std::size_t{layer.width} * y;
    // With a negative `left` this may wrap below 0, but adding x, which starts at -left or more,
    // brings it back into the row.
    const std::size_t to = std::size_t{picture.width} * (y + top) + left;
    for (i32 x = first; x < last; ++x) {
      // The colour cannot be tested instead: a compressed row may draw a pixel that has the
      // transparent index as its value.
      if (!layer.mask[from + x]) continue;
      picture.pixels[to + x] = layer.pixels[from + x];
      picture.mask[to + x] = 1;
    }
  }
}

// `hooks` is null where all pixels have to be there.
Result<RenderedFrame> render(const Frame& frame, const ReadHooks* hooks) {
  const u64 size = area(frame);
  if (size > max_frame_pixels)
    return Error{DecodeCode::over_limit, frame.data_offset, "GAF render pixels exceed limit"};
  RenderedFrame picture{frame.width, frame.height, frame.origin_x, frame.origin_y, frame.transparent, {}, {}};
  picture.pixels.assign(size, frame.transparent);
  picture.mask.assign(size, 0);
  // A plain frame is drawn as its own single layer.
  const std::span<const Frame> layers = frame.layers.empty() ? std::span(&frame, 1) : std::span(frame.layers);
  u64 drawn = 0;
  for (const Frame& layer : layers) {
    const u64 pixels = area(layer);
    if ((drawn += pixels) > max_pixels)
      return Error{DecodeCode::over_limit, layer.data_offset, "GAF render pixels exceed limit"};
    // A layer without area passes here with empty planes and draws nothing, so it never needs the
    // hooks.
    if (layer.pixels.size() == pixels && layer.mask.size() == pixels) {
      draw(picture, layer);
      continue;
    }
    if (!hooks || !hooks->read || !layer.pixels.empty() || !layer.mask.empty())
      return Error{DecodeCode::malformed, layer.data_offset, "GAF frame has no pixels"};
    if (pixels > max_frame_pixels)
      return Error{DecodeCode::over_limit, layer.data_offset, "GAF render pixels exceed limit"};
    // Works on a copy, so the caller's frame stays deferred and a later call reads the pixels
    // again.
    Frame fetched = layer;
    if (auto error = fetch(fetched, *hooks)) return *error;
    draw(picture, fetched);
  }
  return picture;
}

}  // namespace

Result<Archive> parse(Bytes file, PixelData pixels, u16 max_sequences) {
  Reader reader{file, pixels};
  u32 count = 0;
  if (auto error = reader.read_count(count)) return *error;
  if (count > max_sequences) return Error{DecodeCode::over_limit, 4, "GAF has too many sequences"};
  Archive archive;
  archive.sequences.resize(count);
  for (u32 i = 0; i < count; ++i)
    if (auto error = reader.read_sequence(i, archive.sequences[i])) return *error;
  return archive;
}

// Decodes only the sequence asked for; errors inside the others go unnoticed, and the pixel limit
// counts this one alone.
Result<Sequence> parse_sequence(Bytes file, std::size_t index) {
  Reader reader{file, PixelData::decode};
  u32 count = 0;
  if (auto error = reader.read_count(count)) return *error;
  if (index >= count) return Error{DecodeCode::not_found, 4, "GAF has no such sequence"};
  Sequence sequence;
  if (auto error = reader.read_sequence(static_cast<u32>(index), sequence)) return *error;
  return sequence;
}

// The pointer holds as long as the sequence's frame list is not changed.
const Frame* frame_at(const Sequence* sequence, int index) {
  if (!sequence || index < 0 || static_cast<std::size_t>(index) >= sequence->frames.size()) return nullptr;
  return &sequence->frames[index];
}

Result<RenderedFrame> render_normal(const Frame& frame) { return render(frame, nullptr); }

Result<RenderedFrame> render_ranged(const Frame& frame, const ReadHooks& hooks) { return render(frame, &hooks); }

// Worked out from the dimensions at 2 bytes a pixel, so a deferred archive gives the same number
// as a decoded one.
u64 decoded_bytes(const Archive& archive) {
  u64 total = 0;
  for (const Sequence& sequence : archive.sequences)
    for (const Frame& frame : sequence.frames) {
      total += 2 * area(frame);
      for (const Frame& layer : frame.layers) total += 2 * area(layer);
    }
  return total;
}

}  // namespace zq::formats::gaf
