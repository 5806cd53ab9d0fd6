// Writes a picture as PNG.
#include <zlib.h>

#include <algorithm>
#include <cstdlib>

#include "formats/pictures/png-layout.h"

namespace zq::formats::png {
namespace {

void append_big(std::vector<u8>& out, u32 value) {
  for (int shift = 24; shift >= 0; shift -= 8) out.push_back(static_cast<u8>(value >> shift));
}

// The length counts the data alone, while the checksum covers the name and the data, so `start` is
// taken behind the length. Without data the chunk is 12 bytes: a length of 0, the name and the
// checksum.
void append_chunk(std::vector<u8>& out, u32 name, Bytes data) {
  append_big(out, static_cast<u32>(data.size()));
  const std::size_t start = out.size();
  append_big(out, name);
  out.insert(out.end(), data.begin(), data.end());
  append_big(out, static_cast<u32>(crc32_z(0, &out[start], out.size() - start)));
}

// Compresses rows into image data chunks of 256 KiB at most.
class Deflater {
 public:
  explicit Deflater(std::vector<u8>& out) : out_(out), buffer_(256 << 10) {
    // Pictures are evidence and films' frames: fast first, small second.
    usable_ = deflateInit(&stream_, 3) == Z_OK;
    stream_.next_out = buffer_.data();
    stream_.avail_out = static_cast<uInt>(buffer_.size());
  }
  ~Deflater() { deflateEnd(&stream_); }
  Deflater(const Deflater&) = delete;
  Deflater& operator=(const Deflater&) = delete;

  // Comes back only when zlib has taken in the whole row, so the caller may reuse the row's memory
  // at once. zlib counts input in a `uInt`, hence parts of 1 GiB at most.
  bool write(Bytes row) {
    while (!row.empty()) {
      const Bytes part = row.first(std::min<std::size_t>(row.size(), 1 << 30));
      stream_.next_in = const_cast<u8*>(part.data());
      stream_.avail_in = static_cast<uInt>(part.size());
      while (stream_.avail_in)
        if (!step(Z_NO_FLUSH)) return false;
      row = row.subspan(part.size());
    }
    return true;
  }
  bool finish() {
    while (!ended_)
      if (!step(Z_FINISH)) return false;
    flush();
    return true;
  }

 private:
  // A full buffer is flushed at once, so that each call of deflate finds room for output. With no
  // room it could report a buffer error, which counts as a failure here.
  bool step(int mode) {
    if (!usable_) return false;
    const int result = deflate(&stream_, mode);
    ended_ = result == Z_STREAM_END;
    if (!stream_.avail_out) flush();
    return result == Z_OK || ended_;
  }
  // Turns what the buffer holds into one data chunk and gives the whole buffer back to zlib. An
  // empty buffer writes no chunk.
  void flush() {
    const std::size_t size = buffer_.size() - stream_.avail_out;
    if (size) append_chunk(out_, data_chunk, Bytes(buffer_).first(size));
    stream_.next_out = buffer_.data();
    stream_.avail_out = static_cast<uInt>(buffer_.size());
  }

  std::vector<u8>& out_;
  std::vector<u8> buffer_;
  z_stream stream_{};
  bool usable_, ended_ = false;
};

// Writes rows with the prediction that leaves the least behind.
class Filter {
 public:
  // `distance_` is the size of a whole pixel in bytes, and 1 where several pixels share a byte: 48
  // bits give 6, 2 bits give 1. `longest` is the longest row that `apply` will get.
  Filter(const Header& header, u64 longest)
      : distance_(std::max(1u, pixel_bits(header) / 8)),
        // Indices and small samples have no slopes to predict.
        plain_(header.bit_depth < 8 || header.color_type == ColorType::palette),
        above_(longest) {
    // One byte more than the row, for the number of the filter in front.
    for (auto& candidate : candidates_) candidate.resize(longest + 1);
  }

  // The first row of a pass has no row above it, and the format predicts it from zeros. Rows of
  // different passes also differ in length.
  void start_pass() { std::ranges::fill(above_, u8{0}); }

  // The result is a view into a candidate, good until the next call.
  Bytes apply(Bytes row) {
    const u64 size = row.size();
    int best = 0;
    if (plain_) {
      candidates_[0][0] = 0;
      std::ranges::copy(row, candidates_[0].begin() + 1);
    } else {
      predict(row);
      best = least(size);
      // The next row is predicted from the plain bytes of this one, since those are what a reader
      // has restored by then.
      std::ranges::copy(row, above_.begin());
    }
    return Bytes(candidates_[best]).first(size + 1);
  }

 private:
  void predict(Bytes row) {
    constexpr u8 filters[] = {1, 2, 4};  // left, above, nearest of both
    for (int i = 0; i < 3; ++i) candidates_[i][0] = filters[i];
    const u64 head = std::min<u64>(distance_, row.size());
    // The first pixel has nothing on its left, and left and corner count as zero. The left filter
    // then leaves the byte as it is, and the nearest of 0, above and 0 gives the same as above.
    for (u64 i = 0; i < head; ++i) {
      candidates_[0][i + 1] = row[i];
      candidates_[1][i + 1] = candidates_[2][i + 1] = static_cast<u8>(row[i] - above_[i]);
    }
    const u8 *here = row.data(), *above = above_.data();
    u8 *a = candidates_[0].data() + 1, *b = candidates_[1].data() + 1, *c = candidates_[2].data() + 1;
    for (u64 i = head; i < row.size(); ++i) {
      const u8 left = here[i - distance_];
      a[i] = static_cast<u8>(here[i] - left);
      b[i] = static_cast<u8>(here[i] - above[i]);
      c[i] = static_cast<u8>(here[i] - paeth(left, above[i], above[i - distance_]));
    }
  }
  // Differences are weighed as signed bytes, so 255 counts as 1 and 128 as 128. The filter's
  // number at index 0 is left out, and on a tie the earlier candidate wins.
  int least(u64 size) const {
    u64 sums[3]{};
    for (int i = 0; i < 3; ++i)
      for (u64 j = 1; j <= size; ++j) sums[i] += static_cast<u64>(std::abs(static_cast<i8>(candidates_[i][j])));
    return static_cast<int>(std::min_element(sums, sums + 3) - sums);
  }

  u64 distance_;
  bool plain_;
  std::vector<u8> above_;
  std::array<std::vector<u8>, 3> candidates_;
};

bool write_rows(const Image& image, std::vector<u8>& out) {
  const u32 bits = pixel_bits(image);
  const u64 image_row = packed_bytes(image.width, bits);
  Deflater data{out};
  Filter filter{image, image_row};
  std::vector<u8> gathered(image.interlace ? image_row : 0);
  for (const Pass& pass : passes(image)) {
    // A pass without columns must not write even the filter bytes of its rows. In an interlaced
    // picture 1 pixel wide, the second pass starts at column 4 and is left out.
    const u32 columns = pass.columns(image), rows = columns ? pass.rows(image) : 0;
    filter.start_pass();
    for (u32 y = 0; y < rows; ++y) {
      Bytes row = image.pixels.subspan((pass.first_y + u64{y} * pass.step_y) * image_row, image_row);
      if (image.interlace) {
        // For pixels below 8 bits `move_pixel` only adds bits, so those of the row before must be
        // gone.
        std::ranges::fill(gathered, u8{0});
        for (u32 x = 0; x < columns; ++x)
          move_pixel(row.data(), pass.first_x + u64{x} * pass.step_x, gathered.data(), x, bits);
        row = Bytes(gathered).first(packed_bytes(columns, bits));
      }
      if (!data.write(filter.apply(row))) return false;
    }
  }
  return data.finish();
}

}  // namespace

bool write(const Image& image, std::vector<u8>& out) {
  if (!is_allowed(image)) return false;
  const bool indexed = image.color_type == ColorType::palette;
  if (indexed ? image.palette.empty() || image.palette.size() > 256 : !image.palette.empty()) return false;
  const u64 row = packed_bytes(image.width, pixel_bits(image));
  // The pixels must be exactly `height` rows. Dividing avoids a product that could overflow, and
  // `row` is not zero because `is_allowed` has refused a width of 0.
  if (image.pixels.size() % row || image.pixels.size() / row != image.height) return false;

  // `out` may already hold other data, so a failure cuts it back to this length and does not clear
  // it.
  const std::size_t start = out.size();
  out.insert(out.end(), signature.begin(), signature.end());
  std::vector<u8> header;
  append_big(header, image.width);
  append_big(header, image.height);
  // The two zeros are the compression and filter methods, and the reader refuses other values.
  header.insert(header.end(), {image.bit_depth, static_cast<u8>(image.color_type), 0, 0, image.interlace});
  append_chunk(out, header_chunk, header);
  if (indexed) append_chunk(out, palette_chunk, {&image.palette[0].red, image.palette.size() * sizeof(Rgb)});
  if (!write_rows(image, out)) {
    out.resize(start);
    return false;
  }
  append_chunk(out, end_chunk, {});
  return true;
}

}  // namespace zq::formats::png
