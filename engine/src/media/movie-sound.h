// Movie sound: the sound of one play, on its way to the process's sound output.
#pragma once

#include <memory>
#include <span>
#include <string>

#include "media/movie-info.h"

namespace zq::audio {
class OutputStream;
}

namespace zq::media {

class MovieSound {
 public:
  MovieSound();
  ~MovieSound();

  bool open(const MovieInfo& info, float volume, std::string& error);
  std::string driver_name() const;
  bool put(std::span<const i16> samples, std::string& error);
  bool finish(std::string& error);                 // nothing follows
  bool drained(bool& silent, std::string& error);  // `silent`: all of it was heard

 private:
  std::unique_ptr<audio::OutputStream> stream_;
  bool started_ = false;
};

}  // namespace zq::media
