// Audio: one SDL 2 device in 32-bit float, into which all streams are mixed.
// Our own lock guards everything here and is never held while SDL 2's device functions are called, because its
// thread holds the device's lock when it asks us for sound.
#include <dlfcn.h>

#include <algorithm>
#include <map>
#include <mutex>
#include <vector>

#include "layer.h"

// Sound waits in up to two places here: input goes into converter, and kept holds output from
// before a change of input format. Both yield bytes in the to format, so a reader takes kept first
// and then the converter's output without a seam. The stream owns its converter, and the two must
// be freed together.
struct SDL_AudioStream {
  SDL_AudioSpec from{}, to{};
  sdl2::SDL_AudioStream* converter = nullptr;
  std::vector<Uint8> kept;  // converted before the input's format changed
  SDL_AudioStreamCallback callback = nullptr;
  void* user = nullptr;
  SDL_AudioDeviceID device = 0;
  // Set for streams from SDL_OpenAudioDeviceStream; destroying such a stream also closes its
  // device.
  bool owns_device = false;
  float gain = 1;
  int put = 0;  // bytes given since the callback was called
};

namespace {

// A device as the program sees it is only this entry under an id. All entries share the one
// physical device, so pausing one leaves the others sounding.
struct Device {
  bool paused = false;
  SDL_AudioPostmixCallback postmix = nullptr;
  void* user = nullptr;
};

// The lock is recursive because callbacks run while mix or SDL_GetAudioStreamData holds it, and
// they call functions here that take it again on the same thread.
struct Sound {
  std::recursive_mutex lock;
  sdl2::SDL_AudioDeviceID physical = 0;
  SDL_AudioSpec spec{SDL_AUDIO_F32LE, 2, 44100};
  int frames = 1024;
  // Counted up before use, so the first id handed out is 2, and 0 can mean no device.
  SDL_AudioDeviceID last = 1;
  std::map<SDL_AudioDeviceID, Device> devices;
  std::vector<SDL_AudioStream*> streams;
  std::vector<float> part, mix;
};
// Allocated once and not deleted, so the audio thread can still use the lock and the lists while
// static objects are destroyed at exit.
Sound& sound() {
  static auto* all = new Sound;
  return *all;
}

bool make_converter(SDL_AudioStream* stream) {
  stream->converter = sdl2::SDL_NewAudioStream(sdl2::SDL_AudioFormat(stream->from.format), Uint8(stream->from.channels),
                                               stream->from.freq, sdl2::SDL_AudioFormat(stream->to.format),
                                               Uint8(stream->to.channels), stream->to.freq);
  return stream->converter != nullptr;
}

// Counts bytes in the output format. The caller must hold the lock.
int available(SDL_AudioStream* stream) {
  return int(stream->kept.size()) + sdl2::SDL_AudioStreamAvailable(stream->converter);
}

// SDL 2's converter holds some samples back, so the callback is asked until there is enough.
int take(SDL_AudioStream* stream, void* data, int bytes) {
  // The callback is read anew in each round, so one that removes itself ends the loop.
  for (int have; stream->callback && (have = available(stream)) < bytes;) {
    // Turns the missing output bytes into input frames, plus two for rounding and for what the
    // converter holds back. With 8192 bytes missing at 44100 Hz stereo float (8 bytes a frame) and
    // mono 16-bit input at 22050 Hz, that is 1024 frames, halved to 512, plus 2: 514 frames or
    // 1028 bytes.
    const int frames =
        int(Sint64(bytes - have) / SDL_AUDIO_FRAMESIZE(stream->to) * stream->from.freq / stream->to.freq + 2);
    const int wanted = frames * SDL_AUDIO_FRAMESIZE(stream->from);
    // SDL_PutAudioStreamData adds to this count during the callback. If it is still 0 afterwards,
    // the loop must stop, or a callback without data would be asked forever.
    stream->put = 0;
    stream->callback(stream->user, stream, wanted, wanted);
    if (!stream->put) break;  // it has nothing: silence
  }
  auto* out = static_cast<Uint8*>(data);
  // The kept bytes are older than anything in the converter, so they go out first.
  const int old = std::min(int(stream->kept.size()), bytes);
  if (old) {
    std::copy_n(stream->kept.begin(), old, out);
    stream->kept.erase(stream->kept.begin(), stream->kept.begin() + old);
  }
  const int fresh = old < bytes ? sdl2::SDL_AudioStreamGet(stream->converter, out + old, bytes - old) : 0;
  // An error of the converter is reported only if no kept bytes were copied; otherwise the caller
  // gets those.
  if (fresh < 0) return old ? old : -1;
  const int got = old + fresh;
  // Gain is applied on the way out, so a change also affects sound already queued. The division
  // and multiplication below leave out a partial sample at the end.
  if (stream->gain != 1) {
    if (stream->to.format == SDL_AUDIO_F32LE) {
      for (auto* at = reinterpret_cast<float*>(out); at != reinterpret_cast<float*>(out + got / 4 * 4); ++at)
        *at *= stream->gain;
    } else if (stream->to.format == SDL_AUDIO_S16LE) {
      // Clamped before narrowing, so loud samples don't wrap: 30000 at gain 1.5 would be 45000 and
      // becomes 32767.
      for (auto* at = reinterpret_cast<Sint16*>(out); at != reinterpret_cast<Sint16*>(out + got / 2 * 2); ++at)
        *at = Sint16(std::clamp(float(*at) * stream->gain, -32768.0f, 32767.0f));
    }
  }
  return got;
}

// SDL 2 calls this on its audio thread for each buffer. Each unpaused device is mixed by itself,
// passed through its postmix callback and then added to the output. Samples of 0.25 and 0.5 from
// two streams thus leave as 0.75.
void mix(void*, Uint8* buffer, int bytes) {
  Sound& all = sound();
  std::lock_guard guard{all.lock};
  // Everything below adds to the buffer, so it must start at zero; with no device playing, it
  // stays silent.
  std::memset(buffer, 0, std::size_t(bytes));
  auto* out = reinterpret_cast<float*>(buffer);
  const std::size_t samples = std::size_t(bytes) / sizeof(float);
  std::vector<SDL_AudioDeviceID> ids;  // callbacks may open and close devices
  for (const auto& [id, device] : all.devices)
    if (!device.paused) ids.push_back(id);
  for (const SDL_AudioDeviceID id : ids) {
    all.mix.assign(samples, 0.0f);
    // A copy, because callbacks may bind or destroy streams and so change the list during the
    // loop. The search below skips streams that have left the list since, before their pointers
    // are used.
    const auto streams = all.streams;
    for (SDL_AudioStream* stream : streams) {
      if (std::find(all.streams.begin(), all.streams.end(), stream) == all.streams.end() || stream->device != id)
        continue;
      all.part.resize(samples);
      const int got = take(stream, all.part.data(), bytes);
      // A stream that delivers less than a full buffer adds only what it has, and the rest stays
      // silent. A failure (-1) counts as nothing.
      for (std::size_t i = 0; i < std::size_t(std::max(got, 0)) / sizeof(float); ++i) all.mix[i] += all.part[i];
    }
    // Looked up again, as a stream's callback may have closed the device in the meantime.
    const auto device = all.devices.find(id);
    if (device != all.devices.end() && device->second.postmix)
      device->second.postmix(device->second.user, &all.spec, all.mix.data(), bytes);
    for (std::size_t i = 0; i < samples; ++i) out[i] += all.mix[i];
  }
}

// A missing hint or text that isn't a number counts as 0, which is below the least value of both
// callers, so they get their default. A frequency of 500 also falls below 4000 and gives 44100.
int hint_number(const char* name, int otherwise, int least, int most) {
  const char* text = SDL_GetHint(name);
  const int value = text ? std::atoi(text) : 0;
  return value >= least && value <= most ? value : otherwise;
}

// Of a card that isn't there ALSA itself tells the terminal in eight lines, and again at every try.
void say_nothing(const char*, int, const char*, int, const char*, ...) {}
void hush_alsa() {
  using SetHandler = int(decltype(say_nothing)*);
  // Looked up at run time, so nothing here needs linking with ALSA. If the symbol isn't found,
  // nothing is done.
  if (const auto set = reinterpret_cast<SetHandler*>(dlsym(RTLD_DEFAULT, "snd_lib_error_set_handler")))
    set(say_nothing);
}

// Opens the shared device on first need; later calls find it open and return at once. The lock is
// released before SDL 2 opens it.
bool open_physical() {
  Sound& all = sound();
  {
    std::lock_guard guard{all.lock};
    if (all.physical) return true;
  }
  if (!sdl2::SDL_WasInit(SDL_INIT_AUDIO)) return layer::failed("Audio subsystem is not initialized");
  sdl2::SDL_AudioSpec wanted{}, got{};
  wanted.freq = hint_number(SDL_HINT_AUDIO_FREQUENCY, 44100, 4000, 384000);
  wanted.channels = Uint8(hint_number(SDL_HINT_AUDIO_CHANNELS, 2, 1, 8));
  wanted.format = SDL_AUDIO_F32LE;
  wanted.samples = 1024;
  wanted.callback = mix;
  // The disk driver of SDL 2 reads these settings from the environment when a device is opened, so
  // they must be set before the call below.
  if (const char* file = SDL_GetHint(SDL_HINT_AUDIO_DISK_OUTPUT_FILE)) setenv("SDL_DISKAUDIOFILE", file, 1);
  if (const char* scale = SDL_GetHint(SDL_HINT_AUDIO_DISK_TIMESCALE)) {
    // The length of one buffer in milliseconds times the scale: 1024 samples at 44100 Hz last 23.2
    // ms, so a scale of 1 gives 23 and 0.5 gives 11.
    const double wait = 1000.0 * wanted.samples / wanted.freq * std::atof(scale);
    setenv("SDL_DISKAUDIODELAY", std::to_string(int(wait)).c_str(), 1);
  }
  hush_alsa();
  // The final 0 allows no deviation from the wanted format, so SDL 2 converts if the hardware
  // differs and mix can rely on floats.
  const auto id = sdl2::SDL_OpenAudioDevice(nullptr, 0, &wanted, &got, 0);
  if (!id) return false;
  {
    std::lock_guard guard{all.lock};
    all.physical = id;
    all.spec = {SDL_AUDIO_F32LE, got.channels, got.freq};
    all.frames = got.samples;
  }
  // SDL 2 opens devices paused, so mix isn't called before the format has been stored above.
  sdl2::SDL_PauseAudioDevice(id, 0);
  return true;
}

// The id is swapped out under the lock, so a second caller finds 0 and doesn't close it twice. The
// closing waits for the audio thread, which may itself be waiting for the lock in mix, hence it
// happens after the release.
void close_physical() {
  sdl2::SDL_AudioDeviceID id = 0;
  {
    std::lock_guard guard{sound().lock};
    std::swap(id, sound().physical);
  }
  if (id) sdl2::SDL_CloseAudioDevice(id);
}

}  // namespace

namespace layer {

// The device is closed first, so mix no longer runs when the streams are freed. Only bound streams
// are in the list; others remain with the program. The id counter goes on, so old ids don't match
// later devices.
void forget_audio() {
  close_physical();
  Sound& all = sound();
  std::lock_guard guard{all.lock};
  for (SDL_AudioStream* stream : all.streams) {
    sdl2::SDL_FreeAudioStream(stream->converter);
    delete stream;
  }
  all.streams.clear();
  all.devices.clear();
}

}  // namespace layer

int SDL_GetNumAudioDrivers() { return sdl2::SDL_GetNumAudioDrivers(); }
const char* SDL_GetAudioDriver(int index) { return sdl2::SDL_GetAudioDriver(index); }
const char* SDL_GetCurrentAudioDriver() { return sdl2::SDL_GetCurrentAudioDriver(); }

// Both arguments are ignored: each call adds an unpaused entry, and streams are converted to the
// format of the physical device.
SDL_AudioDeviceID SDL_OpenAudioDevice(SDL_AudioDeviceID, const SDL_AudioSpec*) {
  if (!open_physical()) return 0;
  Sound& all = sound();
  std::lock_guard guard{all.lock};
  all.devices[++all.last] = {};
  return all.last;
}
void SDL_CloseAudioDevice(SDL_AudioDeviceID device) {
  Sound& all = sound();
  bool last;
  {
    std::lock_guard guard{all.lock};
    if (!all.devices.erase(device)) return;
    // The streams survive their device. With device 0 they match no entry, so mix passes them over
    // until they are bound again.
    for (SDL_AudioStream* stream : all.streams)
      if (stream->device == device) stream->device = 0;
    last = all.devices.empty();
  }
  // The physical device goes with the last entry, and only after the lock is released.
  if (last) close_physical();
}

namespace {

bool set_paused(SDL_AudioDeviceID id, bool paused) {
  Sound& all = sound();
  std::lock_guard guard{all.lock};
  const auto device = all.devices.find(id);
  if (device == all.devices.end()) return layer::failed("Invalid audio device instance ID");
  device->second.paused = paused;
  return true;
}

}  // namespace

bool SDL_PauseAudioDevice(SDL_AudioDeviceID device) { return set_paused(device, true); }
bool SDL_ResumeAudioDevice(SDL_AudioDeviceID device) { return set_paused(device, false); }
bool SDL_AudioDevicePaused(SDL_AudioDeviceID device) {
  std::lock_guard guard{sound().lock};
  const auto at = sound().devices.find(device);
  return at != sound().devices.end() && at->second.paused;
}
// The answer is the same for all ids. Before the first opening it is the default of 44100 Hz
// stereo float and 1024 frames.
bool SDL_GetAudioDeviceFormat(SDL_AudioDeviceID, SDL_AudioSpec* spec, int* sample_frames) {
  std::lock_guard guard{sound().lock};
  *spec = sound().spec;
  if (sample_frames) *sample_frames = sound().frames;
  return true;
}
const char* SDL_GetAudioDeviceName(SDL_AudioDeviceID) {
  const char* name = sdl2::SDL_GetAudioDeviceName(0, 0);
  return name ? name : "default";
}
bool SDL_SetAudioPostmixCallback(SDL_AudioDeviceID id, SDL_AudioPostmixCallback callback, void* user) {
  Sound& all = sound();
  std::lock_guard guard{all.lock};
  const auto device = all.devices.find(id);
  if (device == all.devices.end()) return layer::failed("Invalid audio device instance ID");
  device->second.postmix = callback;
  device->second.user = user;
  return true;
}

// One of the formats may be null, but not both; the other then serves for input and output alike.
SDL_AudioStream* SDL_CreateAudioStream(const SDL_AudioSpec* from, const SDL_AudioSpec* to) {
  const SDL_AudioSpec any = from ? *from : *to;
  auto* stream = new SDL_AudioStream;
  stream->from = any;
  stream->to = to ? *to : any;
  if (make_converter(stream)) return stream;
  delete stream;
  return nullptr;
}
void SDL_DestroyAudioStream(SDL_AudioStream* stream) {
  if (!stream) return;
  // Read before the stream is deleted, and used only after the lock is released, since closing may
  // shut the physical device.
  const SDL_AudioDeviceID device = stream->owns_device ? stream->device : 0;
  {
    std::lock_guard guard{sound().lock};
    std::erase(sound().streams, stream);
    sdl2::SDL_FreeAudioStream(stream->converter);
    delete stream;
  }
  if (device) SDL_CloseAudioDevice(device);
}
bool SDL_BindAudioStream(SDL_AudioDeviceID device, SDL_AudioStream* stream) {
  Sound& all = sound();
  std::lock_guard guard{all.lock};
  if (!all.devices.contains(device)) return layer::failed("Invalid audio device instance ID");
  stream->device = device;
  if (std::find(all.streams.begin(), all.streams.end(), stream) == all.streams.end()) all.streams.push_back(stream);
  // mix adds the bytes as floats in the device's layout, so the output format must become that of
  // the device.
  return SDL_SetAudioStreamFormat(stream, nullptr, &all.spec);
}
void SDL_UnbindAudioStream(SDL_AudioStream* stream) {
  if (!stream) return;
  std::lock_guard guard{sound().lock};
  stream->device = 0;
  std::erase(sound().streams, stream);
}
SDL_AudioStream* SDL_OpenAudioDeviceStream(SDL_AudioDeviceID device, const SDL_AudioSpec* spec,
                                           SDL_AudioStreamCallback callback, void* user) {
  const SDL_AudioDeviceID own = SDL_OpenAudioDevice(device, spec);
  if (!own) return nullptr;
  // The program must resume the device before its callback is asked for sound. The callback is set
  // before binding, as mix can reach the stream from then on.
  SDL_PauseAudioDevice(own);
  SDL_AudioSpec to;
  SDL_GetAudioDeviceFormat(own, &to, nullptr);
  SDL_AudioStream* stream = SDL_CreateAudioStream(spec ? spec : &to, &to);
  if (!stream) {
    SDL_CloseAudioDevice(own);
    return nullptr;
  }
  stream->callback = callback;
  stream->user = user;
  stream->owns_device = true;
  SDL_BindAudioStream(own, stream);
  return stream;
}
// SDL 2 doesn't leave a device that failed for another: its streams lead nowhere.
SDL_AudioDeviceID SDL_GetAudioStreamDevice(SDL_AudioStream* stream) {
  sdl2::SDL_AudioDeviceID physical = 0;
  {
    std::lock_guard guard{sound().lock};
    physical = sound().physical;
  }
  // Asked without the lock, as it is a device function of SDL 2.
  const bool failed = physical && sdl2::SDL_GetAudioDeviceStatus(physical) == sdl2::SDL_AUDIO_STOPPED;
  return failed ? 0 : stream->device;
}
bool SDL_SetAudioStreamGetCallback(SDL_AudioStream* stream, SDL_AudioStreamCallback callback, void* user) {
  std::lock_guard guard{sound().lock};
  stream->callback = callback;
  stream->user = user;
  return true;
}
bool SDL_GetAudioStreamFormat(SDL_AudioStream* stream, SDL_AudioSpec* from, SDL_AudioSpec* to) {
  std::lock_guard guard{sound().lock};
  if (from) *from = stream->from;
  if (to) *to = stream->to;
  return true;
}
// A null format leaves that side as it is. SDL 2's converter has fixed formats, so a real change
// needs a new one, and the sound in the old one must be drained first.
bool SDL_SetAudioStreamFormat(SDL_AudioStream* stream, const SDL_AudioSpec* from, const SDL_AudioSpec* to) {
  std::lock_guard guard{sound().lock};
  const auto same = [](const SDL_AudioSpec& a, const SDL_AudioSpec& b) {
    return a.format == b.format && a.channels == b.channels && a.freq == b.freq;
  };
  if ((!from || same(*from, stream->from)) && (!to || same(*to, stream->to))) return true;
  // Pushes out the samples the converter still holds back; otherwise they would be lost with it.
  sdl2::SDL_AudioStreamFlush(stream->converter);
  // If only the input changes, converted sound is still in the right format and joins the end of
  // kept. If the output changes, those bytes no longer fit and are dropped.
  if (!to || same(*to, stream->to)) {
    const int rest = sdl2::SDL_AudioStreamAvailable(stream->converter);
    const std::size_t before = stream->kept.size();
    stream->kept.resize(before + std::size_t(std::max(rest, 0)));
    if (rest > 0) sdl2::SDL_AudioStreamGet(stream->converter, stream->kept.data() + before, rest);
  } else {
    stream->kept.clear();
  }
  sdl2::SDL_FreeAudioStream(stream->converter);
  if (from) stream->from = *from;
  if (to) stream->to = *to;
  return make_converter(stream);
}
bool SDL_SetAudioStreamGain(SDL_AudioStream* stream, float gain) {
  std::lock_guard guard{sound().lock};
  stream->gain = gain;
  return true;
}
float SDL_GetAudioStreamGain(SDL_AudioStream* stream) { return stream->gain; }
bool SDL_PutAudioStreamData(SDL_AudioStream* stream, const void* data, int bytes) {
  std::lock_guard guard{sound().lock};
  stream->put += bytes;
  return layer::ok(sdl2::SDL_AudioStreamPut(stream->converter, data, bytes));
}
int SDL_GetAudioStreamData(SDL_AudioStream* stream, void* data, int bytes) {
  std::lock_guard guard{sound().lock};
  return take(stream, data, bytes);
}
int SDL_GetAudioStreamAvailable(SDL_AudioStream* stream) {
  std::lock_guard guard{sound().lock};
  return available(stream);
}
// Reckons back from the output, so it is an estimate. With 8192 bytes of 44100 Hz stereo float
// available and mono 16-bit input at 22050 Hz, it is 1024 frames, then 512, hence 1024 bytes.
int SDL_GetAudioStreamQueued(SDL_AudioStream* stream) {
  std::lock_guard guard{sound().lock};
  const Sint64 frames = available(stream) / SDL_AUDIO_FRAMESIZE(stream->to);
  return int(frames * stream->from.freq / stream->to.freq) * SDL_AUDIO_FRAMESIZE(stream->from);
}
bool SDL_FlushAudioStream(SDL_AudioStream* stream) {
  std::lock_guard guard{sound().lock};
  return layer::ok(sdl2::SDL_AudioStreamFlush(stream->converter));
}
bool SDL_ClearAudioStream(SDL_AudioStream* stream) {
  std::lock_guard guard{sound().lock};
  stream->kept.clear();
  sdl2::SDL_AudioStreamClear(stream->converter);
  return true;
}
// This is the one lock for all streams and devices, so mix waits while it is held. The same thread
// must unlock it, once for each locking.
bool SDL_LockAudioStream(SDL_AudioStream*) {
  sound().lock.lock();
  return true;
}
bool SDL_UnlockAudioStream(SDL_AudioStream*) {
  sound().lock.unlock();
  return true;
}
bool SDL_PauseAudioStreamDevice(SDL_AudioStream* stream) { return SDL_PauseAudioDevice(stream->device); }
bool SDL_ResumeAudioStreamDevice(SDL_AudioStream* stream) { return SDL_ResumeAudioDevice(stream->device); }
bool SDL_AudioStreamDevicePaused(SDL_AudioStream* stream) { return SDL_AudioDevicePaused(stream->device); }

bool SDL_LoadWAV_IO(SDL_IOStream* stream, bool close, SDL_AudioSpec* spec, Uint8** samples, Uint32* bytes) {
  *samples = nullptr;
  *bytes = 0;
  if (!stream) return layer::failed("Parameter 'src' is invalid");
  std::vector<Uint8> file;
  Uint8 part[16384];
  for (std::size_t n; (n = SDL_ReadIO(stream, part, sizeof part)) > 0;) file.insert(file.end(), part, part + n);
  if (close) SDL_CloseIO(stream);
  if (file.empty()) return layer::failed("Could not read RIFF header");
  sdl2::SDL_AudioSpec found{};
  // The memory reader doesn't copy, so file must live until the load returns; the 1 has SDL 2 free
  // the reader, even on failure.
  if (!sdl2::SDL_LoadWAV_RW(sdl2::SDL_RWFromConstMem(file.data(), int(file.size())), 1, &found, samples, bytes))
    return false;
  *spec = {SDL_AudioFormat(found.format), found.channels, found.freq};
  return true;
}
