/*
 * Plays the software mixer's sum on the system's default device. SDL asks for bytes on its own
 * thread, and the callback mixes a block and hands it over. Starting and opening a stream both go
 * through `keep_device`, which opens the device or replaces a lost one, and for a while after a
 * failure repeats the old reason instead of looking again. Streams belong to the mixer, not to the
 * device, so they outlast a change of device. Each SDL initialisation made here must be matched by
 * one quit.
 */
#include "audio/output/sdl-output.h"

#include <SDL3/SDL.h>

#include <optional>

#include "audio/device-patience.h"
#include "audio/output/sample-conversion.h"
#include "audio/output/software-mixer.h"
#include "audio/routing-probe.h"

namespace zq::audio {
namespace {

// SDL chooses the system's sound service once. Only a fresh start notices one that came later, or came back.
void choose_sound_service_anew() {
  // With three users, SDL is quit three times and initialised three times, so each user's later
  // quit still has its match. An open device must be closed before this. The loop ends early if
  // SDL can't start again.
  int users = 0;
  for (; SDL_WasInit(SDL_INIT_AUDIO); ++users) SDL_QuitSubSystem(SDL_INIT_AUDIO);
  while (users-- && SDL_InitSubSystem(SDL_INIT_AUDIO)) {
  }
}

// SDL counts its users: the open device is one, each start another.
class SdlOutput final : public SoundOutput {
 public:
  SdlOutput();
  ~SdlOutput() override;
  SdlOutput(const SdlOutput&) = delete;
  SdlOutput& operator=(const SdlOutput&) = delete;

  bool start(std::string& error) override;
  void stop() override;
  bool started() const override { return SDL_WasInit(SDL_INIT_AUDIO) != 0; }
  bool keep_device(std::string& error) override;
  void renew() override;
  std::unique_ptr<OutputStream> open_stream(const StreamFormat& format, RefillFunction refill, void* context,
                                            std::string& error) override;
  std::string driver_name() const override;
  std::string last_error() const override { return SDL_GetError(); }

 private:
  // The order matters: the pointer may be given to SDL only while its audio runs. The last test
  // fails once the stream is no longer bound to a device.
  bool plays() const { return device_ && started() && SDL_GetAudioStreamDevice(device_); }
  bool open_device(std::string& error);
  void close_device();
  void feed(SDL_AudioStream* stream, int bytes);

  SDL_Mutex* lock_;
  SoftwareMixer mixer_;
  SDL_AudioStream* device_ = nullptr;
  std::vector<i16> block_;
  u32 starts_ = 0;
  bool missed_ = false;                 // when last looked for, there was no device
  std::optional<std::string> refusal_;  // why a stream found no device
  DevicePatience patience_;
};

// The functions read `lock_` at each call through the object. A mutex that couldn't be made is
// reported later, by `open_device`. SDL's mutexes may be taken again by their holder, as the
// mixer's lock requires.
SdlOutput::SdlOutput()
    : lock_(SDL_CreateMutex()),
      mixer_({this, [](void* output) { SDL_LockMutex(static_cast<SdlOutput*>(output)->lock_); },
              [](void* output) { SDL_UnlockMutex(static_cast<SdlOutput*>(output)->lock_); }}) {}

SdlOutput::~SdlOutput() {
  // Comes first, so that SDL's thread no longer calls `feed` when the mutex goes.
  close_device();
  SDL_DestroyMutex(lock_);
}

bool SdlOutput::open_device(std::string& error) {
  if (plays()) return true;
  close_device();
  // Set to true beforehand, so that each early return below counts as a miss. The sound service is
  // chosen anew only if the previous attempt missed too, which spares the first one the restart.
  if (std::exchange(missed_, true)) choose_sound_service_anew();
  if (!lock_) {
    error = "cannot make the sound output's lock";
    return false;
  }
  // This is the device's own use of SDL, given back on failure below or in `close_device`.
  if (!SDL_InitSubSystem(SDL_INIT_AUDIO)) {
    error = SDL_GetError();
    return false;
  }
  // Two channels of 16 bits make frames of 4 bytes, a size that `feed` relies on.
  const SDL_AudioSpec format{SDL_AUDIO_S16LE, 2, mixer_rate};
  device_ = SDL_OpenAudioDeviceStream(
      SDL_AUDIO_DEVICE_DEFAULT_PLAYBACK, &format,
      [](void* output, SDL_AudioStream* stream, int bytes, int) {
        static_cast<SdlOutput*>(output)->feed(stream, bytes);
      },
      this);
  // SDL opens such a stream paused, so a device that can't be resumed counts as missing.
  missed_ = !device_ || !SDL_ResumeAudioStreamDevice(device_);
  if (!missed_) return true;
  // Fetched before the cleanup, whose SDL calls could replace the message.
  error = SDL_GetError();
  if (device_) SDL_DestroyAudioStream(device_);
  device_ = nullptr;
  SDL_QuitSubSystem(SDL_INIT_AUDIO);
  return false;
}

void SdlOutput::close_device() {
  // If SDL's audio was shut down elsewhere, the stream went with it; the pointer is then just
  // forgotten.
  if (device_ && started()) {
    SDL_DestroyAudioStream(device_);
    SDL_QuitSubSystem(SDL_INIT_AUDIO);
  }
  device_ = nullptr;
}

bool SdlOutput::start(std::string& error) {
  // An explicit start looks for a device at once instead of repeating an earlier refusal.
  refusal_.reset();
  // This start's own use of SDL. The first start makes two uses, itself and the device; a second
  // makes three. Two stops bring them back to none if no streams are open.
  if (!SDL_InitSubSystem(SDL_INIT_AUDIO)) {
    error = SDL_GetError();
    return false;
  }
  if (keep_device(error)) {
    ++starts_;
    return true;
  }
  SDL_QuitSubSystem(SDL_INIT_AUDIO);
  return false;
}

// The device goes on while streams are open.
void SdlOutput::stop() {
  // A stop without a start must not take away a use of SDL that belongs to someone else.
  if (!starts_) return;
  if (!--starts_ && !mixer_.stream_count()) close_device();
  SDL_QuitSubSystem(SDL_INIT_AUDIO);
}

bool SdlOutput::keep_device(std::string& error) {
  // Forgetting the refusal is what permits another look; until then the stored reason is answered
  // without opening anything.
  if (patience_.over(SDL_GetTicks())) refusal_.reset();
  if (!refusal_ && !open_device(error)) {
    refusal_ = error;
    patience_.failed(SDL_GetTicks());
  }
  if (refusal_) {
    error = *refusal_;
    return false;
  }
  patience_.found();
  return true;
}

void SdlOutput::renew() {
  // The device isn't reopened here; the next `keep_device` does that.
  close_device();
  choose_sound_service_anew();
}

std::unique_ptr<OutputStream> SdlOutput::open_stream(const StreamFormat& format, RefillFunction refill, void* context,
                                                     std::string& error) {
  return keep_device(error) ? mixer_.open_stream(format, refill, context, error) : nullptr;
}

std::string SdlOutput::driver_name() const {
  // SDL answers null while its audio isn't running.
  const char* name = SDL_GetCurrentAudioDriver();
  return name ? name : "";
}

// Called on SDL's own thread.
void SdlOutput::feed(SDL_AudioStream* stream, int bytes) {
  if (bytes <= 0) return;
  // Rounds up to whole frames, so SDL gets no less than it asked for: 10 bytes make 3 frames, 12
  // bytes. The test above keeps negative counts out of the cast.
  const u32 frames = (static_cast<u32>(bytes) + 3) / 4;
  block_.resize(std::size_t{frames} * 2);
  // Takes and releases the mixer's lock itself, so the lock isn't held while SDL takes the data.
  mixer_.mix(block_.data(), frames);
  const bool taken = SDL_PutAudioStreamData(stream, block_.data(), static_cast<int>(frames * 4));
  routing_probe::mixed(block_.data(), frames, taken);
}

}  // namespace

std::unique_ptr<SoundOutput> sdl_sound_output_create() { return std::make_unique<SdlOutput>(); }

}  // namespace zq::audio
