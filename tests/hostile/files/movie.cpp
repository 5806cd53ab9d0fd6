/*
 * Damages a small Smacker movie and takes each copy through the whole reader: header, Huffman
 * trees, then palette, picture and sound frame by frame. The reader opens a path, so the bytes are
 * put in an anonymous memory file first.
 */
#include <sys/mman.h>
#include <unistd.h>

#include "files/smacker-writer.h"
#include "formats/movies/smacker.h"
#include "support/damaged-files.h"

namespace zq::test {
namespace {

using namespace formats::smacker;

// Every kind of block, a palette that wanders, and both kinds of sound.
std::vector<u8> sample() {
  fixture::Movie movie;
  movie.width = movie.height = 12;
  for (int frame = 0; frame < 3; ++frame) {
    std::vector<u8> picture(12 * 12, 5);
    // In the upper four rows the first 4 x 4 block has many colours that change with the frame,
    // and the other two blocks have two colours; the rows below stay a single colour.
    for (int i = 0; i < 48; ++i) picture[i] = static_cast<u8>(i % 12 < 4 ? i * (frame + 1) : i % 3 ? 7 : 8);
    movie.frames.push_back(picture);
    auto& palette = movie.palettes.emplace_back();
    for (int i = 0; i < 60; ++i) palette[i + frame] = {static_cast<u8>(i * 4), 100, 200};
  }
  movie.tracks = {{11'025, 2, 16, true, {}}, {11'025, 1, 8, true, {}}, {11'025, 1, 8, false, {}}};
  for (auto& track : movie.tracks)
    for (int i = 0; i < 40; ++i) track.samples.push_back(static_cast<i16>(i * i * 20));
  return fixture::smacker_movie(movie);
}

// The reader wants a path; this one leads to memory.
std::filesystem::path in_memory(std::span<const u8> file) {
  static const int handle = memfd_create("movie", 0);
  // One memory file serves all calls, so it is emptied first, or the tail of a longer file would
  // remain.
  if (ftruncate(handle, 0) || pwrite(handle, file.data(), file.size(), 0) != static_cast<ssize_t>(file.size()))
    return {};
  return "/proc/self/fd/" + std::to_string(handle);
}

std::string read(std::span<const u8> file) {
  constexpr Limits limits{1 << 20, 1'024, 1'024, 1'000, 1 << 20, 1 << 20};
  const OpenResult opened = SmackerReader::open(in_memory(file), limits);
  if (!opened.reader) return opened.error;
  const SmackerReader& movie = *opened.reader;
  std::string error;
  std::vector<u8> trees;
  if (!movie.read_huffman_trees(trees, error)) return error;
  auto video = VideoDecoder::create(movie.header, trees, error);
  std::array<u8, 768> palette{};
  std::vector<i16> sound;
  if (!video) return error;
  for (const FrameEntry& frame : movie.frames) {
    Chunks chunks;
    // subspan does not check its range, so open must have refused frames that reach past the file.
    if (!split_frame(file.subspan(frame.offset, frame.size), frame.type, movie.header, chunks, error)) return error;
    // From here on results are not looked at, so decoding goes on after a fault; what is left in
    // error is returned at the end.
    if (!chunks.palette.empty()) update_palette(chunks.palette, palette, error);
    video->decode(chunks.video, error);
    for (u32 track = 0; track < 7; ++track)
      if (!chunks.audio[track].empty())
        decode_audio(chunks.audio[track], audio_format(movie.header.audio[track]), sound, error);
  }
  return error;
}

const FileFormat format{"Movie", sample, read};

}  // namespace
}  // namespace zq::test
