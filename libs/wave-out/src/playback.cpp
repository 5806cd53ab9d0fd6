// Playback: the queue of lent buffers, which SDL's audio thread empties.
// That thread holds SDL's lock when it takes ours, so nobody else calls SDL while holding ours.
#include <SDL3/SDL.h>

#include <algorithm>
#include <cstdio>
#include <deque>
#include <memory>
#include <mutex>
#include <string>

#include "wave-out-calls.h"

// Lent buffers wait in a queue until SDL's audio thread asks for data. waveOutWrite queues a
// prepared header, feed copies its bytes into the stream, and return_first marks it done and sets
// the caller's event once the last byte is handed over. The queue and the count of bytes played
// are shared between the caller's threads and SDL's, under the device's lock. A header must be
// prepared before it is written, and the queue must be empty before the device is closed.
struct WaveOutPlayback {
  SDL_AudioStream* stream = nullptr;
  HANDLE returned = nullptr;  // the caller's event, if it gave one
  DWORD frame_bytes = 0;
  std::mutex lock;  // guards the two below
  std::deque<WAVEHDR*> queue;
  DWORD played = 0;  // bytes of the first buffer
};

namespace {

thread_local std::string driver_problem;  // why this thread's last device did not open

// The caller holds the lock and has seen that the queue is not empty. The header is not touched
// after its flags are stored, for its owner may then use it again. The event comes last, so that
// whoever it wakes finds WHDR_DONE already set.
void return_first(WaveOutPlayback& device) {
  WAVEHDR& header = *device.queue.front();
  device.queue.pop_front();
  device.played = 0;
  header.dwFlags = (header.dwFlags & ~WHDR_INQUEUE) | WHDR_DONE;
  SetEvent(device.returned);
}

// With an empty queue SDL plays silence.
void feed(void* user, SDL_AudioStream* stream, int wanted, int) {
  auto& device = *static_cast<WaveOutPlayback*>(user);
  const std::lock_guard guard{device.lock};
  // Rounds up to whole frames: with frames of 4 bytes, 10 wanted bytes become 3 frames, so 12
  // bytes.
  DWORD left = (static_cast<DWORD>(std::max(wanted, 0)) + device.frame_bytes - 1) / device.frame_bytes;
  left *= device.frame_bytes;
  while (left > 0 && !device.queue.empty()) {
    const WAVEHDR& header = *device.queue.front();
    // One call may span buffers: with 1024 bytes left to give and 600 of 1000 played, it takes
    // 400, returns that buffer and seeks the other 624 in the next.
    const DWORD count = std::min(left, header.dwBufferLength - device.played);
    // On failure nothing is counted as played, so the next call offers the same bytes again.
    if (!SDL_PutAudioStreamData(stream, header.lpData + device.played, static_cast<int>(count))) return;
    left -= count;
    device.played += count;
    if (device.played == header.dwBufferLength) return_first(device);
  }
}

bool playable(const WAVEFORMATEX& format) {
  // The block size must fit the rest, such as 2 channels * 16 bits / 8 = 4. It is thus never zero,
  // and feed and waveOutPrepareHeader can divide by it.
  return format.wFormatTag == WAVE_FORMAT_PCM && (format.wBitsPerSample == 8 || format.wBitsPerSample == 16) &&
         (format.nChannels == 1 || format.nChannels == 2) && format.nSamplesPerSec > 0 &&
         format.nBlockAlign == format.nChannels * format.wBitsPerSample / 8;
}

bool open_stream(WaveOutPlayback& device, const WAVEFORMATEX& format) {
  if (!SDL_InitSubSystem(SDL_INIT_AUDIO)) {
    driver_problem = SDL_GetError();
    return false;
  }
  const SDL_AudioSpec spec{format.wBitsPerSample == 8 ? SDL_AUDIO_U8 : SDL_AUDIO_S16LE, format.nChannels,
                           static_cast<int>(format.nSamplesPerSec)};
  device.stream = SDL_OpenAudioDeviceStream(SDL_AUDIO_DEVICE_DEFAULT_PLAYBACK, &spec, feed, &device);
  // SDL opens such a stream paused, so feed is not called for playback until it is resumed.
  if (device.stream && SDL_ResumeAudioStreamDevice(device.stream)) return true;
  // The message is copied before the clean-up, whose SDL calls could replace it.
  driver_problem = SDL_GetError();
  SDL_DestroyAudioStream(device.stream);
  SDL_QuitSubSystem(SDL_INIT_AUDIO);
  return false;
}

std::string text_of(MMRESULT error) {
  switch (error) {
    case MMSYSERR_NOERROR:
      return "nothing went wrong";
    case MMSYSERR_NODRIVER:
      return "there is no wave-out device" + (driver_problem.empty() ? "" : ": " + driver_problem);
    case MMSYSERR_INVALPARAM:
      return "the wave-out device was asked for something it does not know";
    case WAVERR_BADFORMAT:
      return "the wave-out device cannot play this format";
    case WAVERR_STILLPLAYING:
      return "the wave-out device is still playing the buffer";
    case WAVERR_UNPREPARED:
      return "the buffer was not prepared for the wave-out device";
  }
  return {};
}

}  // namespace

MMRESULT waveOutOpen(HWAVEOUT* opened, unsigned number, const WAVEFORMATEX* format, DWORD_PTR callback, DWORD_PTR,
                     DWORD flags) {
  if (!opened || !format || number != WAVE_MAPPER) return MMSYSERR_INVALPARAM;
  if (!playable(*format)) return WAVERR_BADFORMAT;
  auto device = std::make_unique<WaveOutPlayback>();
  device->frame_bytes = format->nBlockAlign;
  if (flags == CALLBACK_EVENT) device->returned = reinterpret_cast<HANDLE>(callback);
  // The frame size and the event are set before this, as feed may run on SDL's thread before it
  // returns.
  if (!open_stream(*device, *format)) return MMSYSERR_NODRIVER;
  *opened = device.release();
  return MMSYSERR_NOERROR;
}

MMRESULT waveOutPrepareHeader(HWAVEOUT device, WAVEHDR* header, unsigned) {
  // Only whole frames pass: with frames of 4 bytes, 1000 is taken and 1002 refused.
  if (!device || !header || !header->lpData || header->dwBufferLength % device->frame_bytes) return MMSYSERR_INVALPARAM;
  header->dwFlags |= WHDR_PREPARED;
  return MMSYSERR_NOERROR;
}

MMRESULT waveOutUnprepareHeader(HWAVEOUT device, WAVEHDR* header, unsigned) {
  if (!device || !header) return MMSYSERR_INVALPARAM;
  if (header->dwFlags & WHDR_INQUEUE) return WAVERR_STILLPLAYING;
  header->dwFlags &= ~WHDR_PREPARED;
  return MMSYSERR_NOERROR;
}

MMRESULT waveOutWrite(HWAVEOUT device, WAVEHDR* header, unsigned) {
  if (!device || !header) return MMSYSERR_INVALPARAM;
  const std::lock_guard guard{device->lock};
  // Both checks are made under the lock, so two threads cannot queue the same header twice.
  if (!(header->dwFlags & WHDR_PREPARED)) return WAVERR_UNPREPARED;
  if (header->dwFlags & WHDR_INQUEUE) return WAVERR_STILLPLAYING;
  // A prepared header goes from 2 to 6 here and comes back as 3. It is still prepared then and can
  // be written again.
  header->dwFlags = (header->dwFlags & ~WHDR_DONE) | WHDR_INQUEUE;
  device->queue.push_back(header);
  return MMSYSERR_NOERROR;
}

// The event is set once for each buffer, but sets can merge before a wait, so a waiter should look
// at the flags of its headers and not count wake-ups.
MMRESULT waveOutReset(HWAVEOUT device) {
  if (!device) return MMSYSERR_INVALPARAM;
  const std::lock_guard guard{device->lock};
  while (!device->queue.empty()) return_first(*device);
  return MMSYSERR_NOERROR;
}

MMRESULT waveOutClose(HWAVEOUT device) {
  if (!device) return MMSYSERR_INVALPARAM;
  {
    // The lock is let go before the stream is destroyed: feed may hold SDL's lock while it waits
    // for ours, and each thread would then wait for the other.
    const std::lock_guard guard{device->lock};
    if (!device->queue.empty()) return WAVERR_STILLPLAYING;
  }
  if (SDL_WasInit(SDL_INIT_AUDIO)) {  // else the stream has gone with SDL
    SDL_DestroyAudioStream(device->stream);
    SDL_QuitSubSystem(SDL_INIT_AUDIO);
  }
  // Comes after the stream is destroyed, since feed uses the device until then.
  delete device;
  return MMSYSERR_NOERROR;
}

MMRESULT waveOutGetErrorTextA(MMRESULT error, char* text, unsigned capacity) {
  const std::string known = text_of(error);
  if (known.empty() || !text || !capacity) return MMSYSERR_INVALPARAM;
  // Cuts the text to fit and still ends it: a capacity of 8 leaves "nothing" of "nothing went
  // wrong".
  std::snprintf(text, capacity, "%s", known.c_str());
  return MMSYSERR_NOERROR;
}
