// Movie reader: the one function of the module that reads movies through FFmpeg.
#pragma once

#include <filesystem>
#include <string>

namespace zq::media {

struct NativeMovieDecoder;
struct PlayerLimits;

// Beside the program.
inline constexpr char movie_reader_file[] = "zaqmire-movie-reader.so";
inline constexpr char movie_reader_function[] = "zaqmire_open_movie";

// The caller owns the decoder. Null with the reason in `error`.
using OpenMovie = NativeMovieDecoder* (*)(const std::filesystem::path& path, const PlayerLimits& limits,
                                          std::string& error);

}  // namespace zq::media
