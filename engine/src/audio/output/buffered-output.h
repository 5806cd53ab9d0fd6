// Buffered output: plays through any device that takes its sound in a ring of buffers.
#pragma once

#include <array>

#include "audio/output/software-mixer.h"
#include "platform/wave-out.h"

namespace zq::audio {

// Started and stopped by one thread; the device's own thread pumps.
class BufferedOutput final : public SoundOutput {
 public:
  explicit BufferedOutput(const platform::sound_device::Hooks& hooks);
  ~BufferedOutput() override { stop_all(); }
  BufferedOutput(const BufferedOutput&) = delete;
  BufferedOutput& operator=(const BufferedOutput&) = delete;

  bool start(std::string& error) override;
  void stop() override;
  bool started() const override { return starts_ != 0; }
  std::unique_ptr<OutputStream> open_stream(const StreamFormat& format, RefillFunction refill, void* context,
                                            std::string& error) override;
  std::string driver_name() const override;
  std::string last_error() const override;

  void stop_all();  // ends every start at once
  u32 pump();       // fills and queues the buffers that came back; answers how many
  static void pump_thunk(void* output) { static_cast<BufferedOutput*>(output)->pump(); }
  void lock() const;
  void unlock() const;

 private:
  static constexpr u32 buffer_count = 4, buffer_frames = 1'024;

  bool fail(const std::string& reason, std::string& error);
  void close();

  platform::sound_device::Hooks hooks_;
  SoftwareMixer mixer_;
  std::array<std::vector<i16>, buffer_count> buffers_;
  u32 next_buffer_ = 0;
  u32 starts_ = 0;
  std::string error_;
};

}  // namespace zq::audio
