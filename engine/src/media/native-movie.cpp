// Movies that the system's decoder reads.
#include "media/movie-source.h"
#include "media/native-movie-decoder.h"

namespace zq::media {
namespace {

// Serves a forward-only decoder as a movie source. Path and limits are kept because starting over
// means opening the file afresh.
class NativeMovie final : public MovieSource {
 public:
  NativeMovie(std::filesystem::path path, const PlayerLimits& limits) : path_(std::move(path)), limits_(limits) {}

  bool open(std::string& error) {
    decoder_ = NativeMovieDecoder::open(path_, limits_, error);
    // Without a decoder there is nothing to read, so next() may follow only an open() that
    // succeeded.
    if (!decoder_) {
      error.insert(0, "native movie preflight: ");
      return false;
    }
    info = decoder_->info();
    shown_height = info.height;
    return true;
  }

  // The decoder only goes forward.
  bool rewind(std::string& error) override {
    // The first rewind() has nothing to do, since open() already stands at the first frame; each
    // later one opens the file again. It is expected before the first next(), because next() does
    // not set `played_`.
    if (played_ && !open(error)) return false;
    played_ = true;
    return true;
  }

  bool next(MovieFrame& frame, std::string& error) override {
    if (!decoder_->read_frame(decoded_, error)) {
      error.insert(0, "intro movie: ");
      return false;
    }
    // Swapping spares a copy of the picture and the sound. The decoder gets the caller's previous
    // buffers back, with their old contents.
    frame.picture.swap(decoded_.picture);
    frame.sound.swap(decoded_.sound);
    frame.time_ns = decoded_.time_ns;
    frame.chunks = decoded_.chunks;
    frame.end = decoded_.end;
    return true;
  }

 private:
  std::filesystem::path path_;
  PlayerLimits limits_;
  std::unique_ptr<NativeMovieDecoder> decoder_;
  NativeFrame decoded_;
  bool played_ = false;
};

}  // namespace

std::unique_ptr<MovieSource> open_native_movie(const std::filesystem::path& path, const PlayerLimits& limits,
                                               std::string& error) {
  auto movie = std::make_unique<NativeMovie>(path, limits);
  if (!movie->open(error)) return nullptr;
  return movie;
}

}  // namespace zq::media
