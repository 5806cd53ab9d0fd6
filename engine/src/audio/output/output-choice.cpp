/*
 * Picks what the process plays sound on and hands it out through one accessor. The first call of
 * that accessor asks the environment and the platform for a preferred kind, then falls through the
 * other kinds until one can be made. An output set from outside is answered instead for as long as
 * it is set. The wave-out kind wraps a buffered output together with the device hooks it needs, so
 * both live and end as one.
 */
#include "audio/output/output-choice.h"

#include "audio/output/buffered-output.h"
#include "audio/output/sdl-output.h"
#include "platform/environment.h"
#include "platform/machine.h"

namespace zq::audio {
namespace {

namespace device = platform::sound_device;

// Holds the device that its output plays on.
class WaveOutOutput final : public SoundOutput {
 public:
  explicit WaveOutOutput(const device::Hooks& hooks) : hooks_(hooks), output_(hooks) {}
  ~WaveOutOutput() override {
    // Playing ends before the hooks are destroyed. The members are destroyed after this body, so
    // leaving it to the destructor of `output_` would be too late.
    output_.stop_all();
    device::wave_out_destroy(hooks_);
  }
  WaveOutOutput(const WaveOutOutput&) = delete;
  WaveOutOutput& operator=(const WaveOutOutput&) = delete;

  bool start(std::string& error) override { return output_.start(error); }
  void stop() override { output_.stop(); }
  bool started() const override { return output_.started(); }
  std::unique_ptr<OutputStream> open_stream(const StreamFormat& format, RefillFunction refill, void* context,
                                            std::string& error) override {
    return output_.open_stream(format, refill, context, error);
  }
  std::string driver_name() const override { return output_.driver_name(); }
  std::string last_error() const override { return output_.last_error(); }

 private:
  device::Hooks hooks_;
  BufferedOutput output_;
};

SoundOutput* chosen_output = nullptr;

std::unique_ptr<SoundOutput> create_output() {
  const auto wanted = platform::environment_value("ZQ_SOUND_OUTPUT");
  std::unique_ptr<SoundOutput> output;
  if (choose_sound_output(wanted, platform::running_on_windows_before_vista()) == SoundOutputKind::wave_out)
    output = wave_out_sound_output_create();
  if (!output) output = sdl_sound_output_create();
  if (!output) output = wave_out_sound_output_create();
  if (!output) output = std::make_unique<SilentOutput>();
  return output;
}

}  // namespace

SoundOutput& sound_output() {
  if (chosen_output) return *chosen_output;
  // `release` gives up ownership, so no destructor runs at process exit. With a replacement set
  // before the first call, this line isn't reached and no device is touched.
  static SoundOutput* const own_output = create_output().release();
  return *own_output;
}

// Not called by the engine.
void set_sound_output(SoundOutput* output) { chosen_output = output; }

SoundOutputKind choose_sound_output(std::optional<std::string_view> wanted, bool before_vista) {
  // An unset variable equals neither name and leaves the choice to the platform, as does another
  // spelling such as "SDL".
  if (wanted == "sdl") return SoundOutputKind::sdl;
  if (wanted == "waveout") return SoundOutputKind::wave_out;
  return before_vista ? SoundOutputKind::wave_out : SoundOutputKind::sdl;
}

std::unique_ptr<SoundOutput> wave_out_sound_output_create() {
  device::Hooks hooks = device::wave_out_create();
  // A null `open` means there is no device. The hooks are destroyed here then; otherwise the new
  // output takes over that duty.
  if (hooks.open) return std::make_unique<WaveOutOutput>(hooks);
  device::wave_out_destroy(hooks);
  return nullptr;
}

}  // namespace zq::audio
