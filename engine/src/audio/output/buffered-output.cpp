/*
 * Keeps a sound device fed from a ring of four buffers. `start` opens the device, queues the first
 * buffers and has the device's thread call `pump`, which mixes into the buffers that came back.
 * Starts are counted, and the device closes with the last `stop`. The pump and `error_` are
 * guarded by the mixer's lock, which comes from the hooks.
 */
#include "audio/output/buffered-output.h"

#include <mutex>

#include "audio/output/sample-conversion.h"

namespace zq::audio {

BufferedOutput::BufferedOutput(const platform::sound_device::Hooks& hooks)
    : hooks_(hooks), mixer_({hooks.device, hooks.lock, hooks.unlock}) {}

void BufferedOutput::lock() const { mixer_.lock(); }
void BufferedOutput::unlock() const { mixer_.unlock(); }

bool BufferedOutput::fail(const std::string& reason, std::string& error) {
  const std::lock_guard guard{*this};
  error_ = error = reason;
  return false;
}

bool BufferedOutput::start(std::string& error) {
  if (starts_) {
    ++starts_;
    return true;
  }
  if (!hooks_.open) return fail("no sound device", error);
  std::string reason;
  if (!hooks_.open(hooks_.device, mixer_rate, buffer_frames, buffer_count, reason)) return fail(reason, error);
  // Two samples a frame; the buffers need their size before the first pump writes to them.
  for (auto& buffer : buffers_) buffer.assign(std::size_t{buffer_frames} * 2, 0);
  next_buffer_ = 0;
  starts_ = 1;
  pump();  // the device begins with all buffers
  // A device without `start_pump` counts as started, and `pump` must then be called from
  // elsewhere.
  if (!hooks_.start_pump || hooks_.start_pump(hooks_.device, pump_thunk, this)) return true;
  close();
  return fail("cannot start the sound thread", error);
}

// Goes round the ring once at most and ends at the first buffer still in use, so buffers are
// queued in ring order. The index moves on after a buffer was accepted: 3 is followed by 0.
u32 BufferedOutput::pump() {
  const std::lock_guard guard{*this};
  u32 queued = 0;
  for (; queued < buffer_count; ++queued) {
    if (!hooks_.buffer_free || !hooks_.buffer_free(hooks_.device, next_buffer_)) break;
    i16* const buffer = buffers_[next_buffer_].data();
    mixer_.mix(buffer, buffer_frames);
    if (!hooks_.queue_buffer || !hooks_.queue_buffer(hooks_.device, next_buffer_, buffer, buffer_frames)) {
      error_ = "the sound device refused a buffer";
      break;
    }
    next_buffer_ = (next_buffer_ + 1) % buffer_count;
  }
  return queued;
}

void BufferedOutput::stop() {
  if (starts_ > 1)
    --starts_;
  else
    stop_all();
}

// The pump ends first, since one still running would queue to a closed device. Without a start
// this does nothing, so the destructor may call it after `stop`.
void BufferedOutput::stop_all() {
  if (!starts_) return;
  if (hooks_.stop_pump) hooks_.stop_pump(hooks_.device);
  close();
}

void BufferedOutput::close() {
  starts_ = 0;
  if (hooks_.close) hooks_.close(hooks_.device);
}

std::unique_ptr<OutputStream> BufferedOutput::open_stream(const StreamFormat& format, RefillFunction refill,
                                                          void* context, std::string& error) {
  return mixer_.open_stream(format, refill, context, error);
}

std::string BufferedOutput::driver_name() const { return started() ? hooks_.name : ""; }

std::string BufferedOutput::last_error() const {
  const std::lock_guard guard{*this};
  return error_;
}

}  // namespace zq::audio
