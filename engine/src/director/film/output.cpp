/*
 * Writes a film to disk while it is drawn. Between `begin_chunk` and `end_chunk`, frames go to the
 * encoder and to the hashing, whose digests come back through `list_frame` into the chunk's
 * manifest, while sound goes to wave files and running hashes. Ending a chunk joins its picture
 * with its sound and keeps a summary. `finish` then joins the chunks and writes the run's
 * manifest, but only for a whole film. `write_still` stands apart and saves one frame as a PNG.
 */
#include "director/film/output.h"

#include <algorithm>
#include <bit>
#include <stdexcept>

#include "audio/offline/mix.h"
#include "base/text-paths.h"
#include "formats/pictures/png.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;
namespace sha256 = base::sha256;

[[noreturn]] void fail_file(const fs::path& path, const std::string& what) {
  throw std::runtime_error(what + " " + base::path_to_utf8(path));
}

void require(bool holds, const char* rule) {
  if (!holds) throw std::logic_error(rule);
}

// The span only borrows the memory, so the values must outlive its use. Callers with text name
// `char` themselves, since a span's element type is not deduced from a string.
template <class T>
std::span<const u8> bytes_of(std::span<const T> values) {
  // Wave files hold little-endian samples, so on such a machine the bytes need no conversion, and
  // the digests cover just what is written.
  static_assert(std::endian::native == std::endian::little, "samples are written as they lie in memory");
  return {reinterpret_cast<const u8*>(values.data()), values.size_bytes()};
}

// A file that cannot be removed is left behind without an error, as the film itself is already
// written by then.
void discard(const fs::path& path) {
  std::error_code ignored;
  fs::remove(path, ignored);
}

// Runs before any file is opened, so bad settings leave no files. A size of 640x361 is refused for
// its odd height, and a zero side is refused too.
DirectorOutputSettings with_folder(DirectorOutputSettings settings) {
  if (!settings.width || !settings.height || settings.width % 2 || settings.height % 2) {
    throw std::runtime_error("a render's frames are an even number of pixels a side, not " +
                             std::to_string(settings.width) + "x" + std::to_string(settings.height));
  }
  // The encoder reads the chunks' paths from the lines of a list.
  const auto ends_line = [](char c) { return c == '\n' || c == '\r'; };
  if (std::ranges::any_of(settings.paths.stem, ends_line))
    throw std::runtime_error("the name of a film may hold no line breaks; rename the script");
  // The absolute path is tested, because a relative folder can lie below one whose name holds a
  // line break.
  std::error_code error;
  const std::string folder = base::path_to_utf8(fs::absolute(settings.paths.directory, error));
  if (std::ranges::any_of(folder, ends_line))
    throw std::runtime_error("the folder of a film may hold no line breaks; name another with --output");
  // An existing folder makes this return false without an error, so the error code and the folder
  // itself are tested instead of the result.
  fs::create_directories(settings.paths.directory, error);
  if (error || !fs::is_directory(settings.paths.directory, error))
    fail_file(settings.paths.directory, "cannot make the output directory");
  return settings;
}

}  // namespace

// `path` is declared before `stream`, so it already holds the name when the stream opens it. A
// file of that name is emptied.
DirectorOutput::File::File(fs::path name) : path(std::move(name)), stream(path, std::ios::binary) {
  if (!stream) fail_file(path, "cannot create");
}

void DirectorOutput::File::write(std::span<const u8> bytes) {
  if (!stream.write(reinterpret_cast<const char*>(bytes.data()), static_cast<std::streamsize>(bytes.size())))
    fail_file(path, "cannot write");
}

// Closing flushes what is still buffered, so a full disk may show only here.
void DirectorOutput::File::close() {
  stream.close();
  if (!stream) fail_file(path, "cannot write");
}

// The empty header holds the place of the real one, which needs the number of frames and so can be
// written only at the end.
DirectorOutput::WaveFile::WaveFile(fs::path name) : File(std::move(name)) { write(audio::offline_mix::WaveHeader{}); }

void DirectorOutput::WaveFile::add(std::span<const u8> bytes) {
  write(bytes);
  // A sample frame is two 16-bit samples, 4 bytes: 4800 bytes add 1200 frames.
  frames += bytes.size() / (2 * sizeof(i16));
}

// Goes back to the start and writes the real header over the empty one. No samples may be added
// afterwards, since the stream is closed.
void DirectorOutput::WaveFile::finish() {
  stream.seekp(0);
  write(audio::offline_mix::wave_header(frames));
  close();
}

DirectorOutput::OpenChunk::OpenChunk(const DirectorPaths& paths, u32 index)
    : manifest(chunk_manifest_path(paths, index)), wave(chunk_audio_path(paths, index)) {
  summary.index = index;
}

// The callback holds `this`, so the object must stay where it was built. `hashing_` is the last
// member and thus is destroyed first, while the chunk that its callback writes to still exists.
DirectorOutput::DirectorOutput(DirectorOutputSettings settings)
    : settings_(with_folder(std::move(settings))),
      hashing_([this](u64 frame, u32 tick, const sha256::Digest& digest) { list_frame(frame, tick, digest); }) {
  // The film's sound is gathered in a file of its own only when there will be a joined video to
  // put it into.
  if (settings_.whole && settings_.encoder.enabled) joined_wave_.emplace(joined_audio_path(settings_.paths));
}

void DirectorOutput::begin_chunk(u32 index, u64 first_frame) {
  require(!chunk_ && !finished_, "a render's chunk begins after the one before ends");
  // Indices must rise but may leave gaps: chunk 3 may follow chunk 1, while a second chunk 3 is
  // refused.
  require(chunks_.empty() || chunks_.back().index < index, "a render's chunks come in order");
  chunk_.emplace(settings_.paths, index).summary.first_frame = first_frame;
  // Without the encoder a chunk still leaves its frame manifest and its wave file.
  if (!settings_.encoder.enabled) return;
  chunk_->encoder.emplace(chunk_encoder_arguments(chunk_video_only_path(settings_.paths, index), settings_.width,
                                                  settings_.height, settings_.framerate, settings_.encoder.preset));
}

void DirectorOutput::add_frame(u64 frame, u32 tick, std::span<const u8> rgb) {
  require(chunk_.has_value(), "a frame goes into an open chunk");
  ChunkSummary& summary = chunk_->summary;
  // Frames are numbered through the film, not the chunk: a chunk that begins at frame 100 and
  // holds 20 takes frame 120 next.
  require(frame == summary.first_frame + summary.frames, "a chunk's frames come in order");
  // The first factor is widened to 64 bits so that the product cannot wrap. A frame of 1920x1080
  // is 6220800 bytes.
  require(rgb.size() == u64{settings_.width} * settings_.height * 3, "a frame is width * height * 3 bytes");
  if (chunk_->encoder) chunk_->encoder->write(rgb);
  hashing_.add(frame, tick, rgb);
  if (summary.frames++ == 0) summary.first_tick = tick;
  summary.last_tick = tick;
}

// Needs the chunk to be open still. The same bytes go to the file and to the hash, so the
// summary's digest is that of the file.
void DirectorOutput::list_frame(u64 frame, u32 tick, const sha256::Digest& digest) {
  const std::string line = manifest_line(frame, tick, digest);
  chunk_->manifest.write(bytes_of<char>(line));
  update(chunk_->manifest_text, bytes_of<char>(line));
}

void DirectorOutput::add_samples(std::span<const i16> samples) {
  require(chunk_.has_value(), "sound goes into an open chunk");
  require(samples.size() % 2 == 0, "a chunk's sound is whole sample frames");
  const std::span<const u8> bytes = bytes_of(samples);
  chunk_->wave.add(bytes);
  if (joined_wave_) joined_wave_->add(bytes);
  update(chunk_->pcm, bytes);
  update(all_pcm_, bytes);
}

ChunkSummary DirectorOutput::end_chunk() {
  require(chunk_.has_value(), "only an open chunk ends");
  // Every line of the chunk must be listed before its manifest is closed and its digest taken.
  hashing_.drain();
  chunk_->manifest.close();
  // The header must be in place before the encoder reads this file below.
  chunk_->wave.finish();
  ChunkSummary summary = chunk_->summary;
  summary.samples = chunk_->wave.frames;
  summary.frames_sha256 = sha256::finish(chunk_->manifest_text);
  summary.pcm_sha256 = sha256::finish(chunk_->pcm);
  if (chunk_->encoder) {
    chunk_->encoder->finish();
    const fs::path picture = chunk_video_only_path(settings_.paths, summary.index);
    run_encoder(chunk_mux_arguments(picture, chunk_->wave.path, chunk_video_path(settings_.paths, summary.index)));
    // A whole film keeps the picture without sound, since `join_chunks` needs it.
    if (!settings_.whole) discard(picture);
  }
  // The summary is a copy, so it outlives the chunk. The reset lets the next chunk begin.
  chunk_.reset();
  return chunks_.emplace_back(summary);
}

// The sound is encoded in one piece: chunks of it would not join without a click.
void DirectorOutput::join_chunks() {
  joined_wave_->finish();
  std::vector<fs::path> pictures;
  for (const ChunkSummary& chunk : chunks_) pictures.push_back(chunk_video_only_path(settings_.paths, chunk.index));
  File list{concat_list_path(settings_.paths)};
  list.write(bytes_of<char>(concat_list_text(pictures)));
  list.close();
  // The list and the sound are closed by now, so the encoder reads them complete. If this throws,
  // the pieces stay on disk, as they are removed only afterwards.
  run_encoder(stitch_arguments(list.path, joined_wave_->path, joined_video_path(settings_.paths)));
  discard(list.path);
  discard(joined_wave_->path);
  for (const fs::path& picture : pictures) discard(picture);
}

void DirectorOutput::finish(const RunDescription& description) {
  require(!chunk_, "a render ends after its last chunk");
  // The flag is set before the work, so a second call does nothing, even after a failure, and no
  // chunk can begin any more.
  if (std::exchange(finished_, true) || !settings_.whole) return;
  if (joined_wave_) join_chunks();
  File manifest{run_manifest_path(settings_.paths)};
  manifest.write(bytes_of<char>(run_manifest_text(description, chunks_, pcm_digest())));
  manifest.close();
}

fs::path write_still(const DirectorPaths& paths, u64 frame, std::span<const u8> rgb, u32 width, u32 height) {
  require(rgb.size() == u64{width} * height * 3, "a still is its frame's width * height * 3 bytes");
  std::vector<u8> png;
  require(formats::png::write({{width, height}, {}, rgb}, png), "a still's frame does not encode");
  // An error here needs no report of its own: without the folder the file does not open, and the
  // check after closing catches that along with failed writes.
  std::error_code ignored;
  fs::create_directories(paths.directory, ignored);
  const fs::path path = still_path(paths, frame);
  std::ofstream file{path, std::ios::binary};
  file.write(reinterpret_cast<const char*>(png.data()), static_cast<std::streamsize>(png.size()));
  file.close();
  if (!file) fail_file(path, "cannot write the still");
  return path;
}

}  // namespace zq::app
