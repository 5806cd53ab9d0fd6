#include "media/native-movie-decoder.h"

#include <SDL3/SDL.h>

#include "media/ffmpeg/movie-reader.h"
#include "platform/processes/process.h"

namespace zq::media {
namespace {

// The decoders bring more than a hundred libraries, so only the first movie loads them. They stay until the end.
OpenMovie load_reader(std::string& error) {
  const auto folder = platform::program_file().value_or(std::filesystem::path{}).parent_path();
  const auto reader = SDL_LoadObject((folder / movie_reader_file).string().c_str());
  const auto open = reader ? SDL_LoadFunction(reader, movie_reader_function) : nullptr;
  if (!open) error = std::string("the movie reader cannot be loaded: ") + SDL_GetError();
  return reinterpret_cast<OpenMovie>(open);
}

}  // namespace

std::unique_ptr<NativeMovieDecoder> NativeMovieDecoder::open(const std::filesystem::path& path,
                                                             const PlayerLimits& limits, std::string& error) {
  static std::string reason;
  static const OpenMovie open_movie = load_reader(reason);
  if (open_movie) return std::unique_ptr<NativeMovieDecoder>{open_movie(path, limits, error)};
  error = reason;
  return nullptr;
}

}  // namespace zq::media
