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
  u64 heard_ns() const;  // how much of it the output has taken
  bool ran_out() const { return unheard_bytes() == 0; }
  bool finish(std::string& error);                 // nothing follows
  bool drained(bool& silent, std::string& error);  // `silent`: all of it was heard

 private:
  u64 unheard_bytes() const;

  std::unique_ptr<audio::OutputStream> stream_;
  u64 put_bytes_ = 0, second_bytes_ = 0;
  bool started_ = false;
};

}  // namespace zq::media
