// Test output: a sound output that plays into the test's ear, as fast as the test listens.
#pragma once

#include <mutex>
#include <vector>

#include "audio/output/output-choice.h"
#include "audio/output/software-mixer.h"

namespace zq::test {

// While it lives, the whole program plays on it.
class TestOutput final : public audio::SoundOutput {
 public:
  TestOutput() { audio::set_sound_output(this); }
  ~TestOutput() override { audio::set_sound_output(nullptr); }

  bool start(std::string& error) override {
    if (broken)
      error = "no device";
    else
      ++starts;
    return !broken;
  }
  void stop() override { --starts; }
  bool started() const override { return starts > 0; }
  bool keep_device(std::string& error) override {
    if (broken) error = "no device";
    return !broken;
  }
  std::unique_ptr<audio::OutputStream> open_stream(const audio::StreamFormat& format, audio::RefillFunction refill,
                                                   void* context, std::string& error) override {
    if (broken)
      error = "no device";
    else
      ++opened;
    return broken ? nullptr : mixer.open_stream(format, refill, context, error);
  }
  std::string driver_name() const override { return "test"; }
  std::string last_error() const override { return "no device"; }

  // What the next frames sound like: left and right in turn.
  std::vector<i16> listen(u32 frames) {
    std::vector<i16> samples(std::size_t{frames} * 2);
    mixer.mix(samples.data(), frames);
    return samples;
  }

  std::recursive_mutex mutex;
  audio::SoftwareMixer mixer{{&mutex, [](void* m) { static_cast<std::recursive_mutex*>(m)->lock(); },
                              [](void* m) { static_cast<std::recursive_mutex*>(m)->unlock(); }}};
  bool broken = false;
  int starts = 0;
  int opened = 0;  // streams, ever
};

}  // namespace zq::test
