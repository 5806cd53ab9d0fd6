// Sound output: what everything that sounds pushes its samples into, and the streams that are opened on it.
#pragma once

#include <memory>
#include <string>

#include "base/numbers.h"

namespace zq::audio {

enum class SampleFormat : u8 { unsigned8, signed16, signed32, float32 };  // little-endian

struct StreamFormat {
  SampleFormat format = SampleFormat::signed16;
  u8 channels = 0;  // interleaved
  u32 rate = 0;     // frames a second
  bool operator==(const StreamFormat&) const = default;
};

u32 sample_bytes(SampleFormat format);
u32 frame_bytes(const StreamFormat& format);
u8 silence_byte(SampleFormat format);

// Destroying it closes it. A new stream is paused.
class OutputStream {
 public:
  virtual ~OutputStream() = default;
  virtual bool put(const void* bytes, i32 count) = 0;
  virtual bool flush() = 0;                 // no more bytes follow for now
  virtual i32 queued_bytes() const = 0;     // put, but not yet converted
  virtual i32 available_bytes() const = 0;  // converted, but not yet heard; counted in bytes as they were put
  virtual void clear() = 0;                 // drops all that was put
  virtual bool set_gain(float gain) = 0;    // 1 as it is; at most 16
  virtual bool set_side_gains(float left, float right) = 0;
  virtual bool pause() = 0;
  virtual bool resume() = 0;
  virtual void lock() = 0;  // keeps the output from mixing; the same thread may take it again
  virtual void unlock() = 0;
};

// Asks for about so many more bytes, to be put into the stream. Called on the output's own thread, with its lock held.
using RefillFunction = void (*)(void* context, OutputStream* stream, i32 bytes);

class SoundOutput {
 public:
  virtual ~SoundOutput() = default;
  virtual bool start(std::string& error) = 0;  // may be called again; the last `stop` ends it
  virtual void stop() = 0;
  virtual bool started() const = 0;
  // Goes on with another device when its own is gone: each look takes time, so there is one only now and then. False
  // while there is none.
  virtual bool keep_device(std::string&) { return true; }
  virtual void renew() {}  // plays where the system's settings say by now
  // Null with the reason in `error`. `refill` may be null.
  virtual std::unique_ptr<OutputStream> open_stream(const StreamFormat& format, RefillFunction refill, void* context,
                                                    std::string& error) = 0;
  virtual std::string driver_name() const = 0;
  virtual std::string last_error() const = 0;
};

// The output of last resort refuses everything.
class SilentOutput final : public SoundOutput {
 public:
  bool start(std::string& error) override;
  void stop() override {}
  bool started() const override { return false; }
  std::unique_ptr<OutputStream> open_stream(const StreamFormat& format, RefillFunction refill, void* context,
                                            std::string& error) override;
  std::string driver_name() const override { return {}; }
  std::string last_error() const override;
};

}  // namespace zq::audio
