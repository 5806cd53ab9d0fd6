/*
 * Drives a Windows wave-out device through a table of plain functions that share one WaveOutDevice
 * on the heap. Opening makes the event and the handle, and queued buffers go to the driver as
 * headers. A thread of its own sleeps until the driver sets the event or the longest wait is over,
 * then calls the pump that the user gave. The pump must stop before the device closes, and
 * `wave_out_destroy` keeps to that order.
 */
#include "platform/wave-out.h"

#include <wave-out-calls.h>

#include <atomic>
#include <mutex>
#include <new>
#include <system_error>
#include <thread>
#include <vector>

namespace zq::platform::sound_device {
namespace {

constexpr u32 frame_bytes = 4;    // two channels of 16 bits
constexpr u32 longest_wait = 50;  // milliseconds; in case a signal of the device is lost

struct WaveOutDevice {
  HWAVEOUT handle = nullptr;
  HANDLE event = nullptr;  // set whenever a buffer comes back
  std::thread thread;
  std::recursive_mutex lock;
  std::vector<WAVEHDR> headers;  // one for each buffer
  Hooks::Pump pump = nullptr;
  void* pump_context = nullptr;
  std::atomic<bool> running = false;
};

WaveOutDevice& record(void* device) { return *static_cast<WaveOutDevice*>(device); }

std::string error_text(MMRESULT error) {
  char text[256];
  if (waveOutGetErrorTextA(error, text, sizeof text) == MMSYSERR_NOERROR) return text;
  return "wave-out error " + std::to_string(error);
}

void device_close(void* context) {
  WaveOutDevice& device = record(context);
  if (device.handle) {
    // Resetting brings back the buffers still in the queue; while they are queued they can be
    // neither unprepared nor the device closed. The event goes last, as the driver may set it
    // until then.
    waveOutReset(device.handle);
    for (WAVEHDR& header : device.headers) {
      if (header.dwFlags & WHDR_PREPARED) waveOutUnprepareHeader(device.handle, &header, sizeof header);
    }
    waveOutClose(device.handle);
  }
  device.headers.clear();
  if (device.event) CloseHandle(device.event);
  device.handle = nullptr;
  device.event = nullptr;
}

bool device_open(void* context, u32 rate, u32, u32 buffers, std::string& error) {
  WaveOutDevice& device = record(context);
  // The event resets itself when a wait takes it, so one signal wakes the pump thread once.
  device.event = CreateEventW(nullptr, false, false, nullptr);
  if (!device.event) {
    error = "cannot create the sound device's event";
    return false;
  }
  // At a rate of 22050 this asks for 88200 bytes a second.
  const WAVEFORMATEX format{WAVE_FORMAT_PCM, 2, rate, frame_bytes * rate, frame_bytes, 16, 0};
  const MMRESULT result =
      waveOutOpen(&device.handle, WAVE_MAPPER, &format, reinterpret_cast<DWORD_PTR>(device.event), 0, CALLBACK_EVENT);
  if (result != MMSYSERR_NOERROR) {
    error = error_text(result);
    device.handle = nullptr;
    device_close(context);
    return false;
  }
  // Zeroed headers count as free and not yet prepared. The vector must not grow while the device
  // is open, because the driver keeps the addresses of queued headers.
  device.headers = std::vector<WAVEHDR>(buffers);
  return true;
}

bool device_buffer_free(void* device, u32 buffer) { return !(record(device).headers[buffer].dwFlags & WHDR_INQUEUE); }

// A header stays with the samples that it was first given.
bool device_queue_buffer(void* context, u32 buffer, const i16* samples, u32 frames) {
  WaveOutDevice& device = record(context);
  WAVEHDR& header = device.headers[buffer];
  // Prepared once, then queued again and again: on later calls `samples` and `frames` are not
  // looked at, so new sound must be written into the same memory. A buffer of 512 frames is 2048
  // bytes long.
  if (!(header.dwFlags & WHDR_PREPARED)) {
    header.lpData = reinterpret_cast<char*>(const_cast<i16*>(samples));
    header.dwBufferLength = frames * frame_bytes;
    if (waveOutPrepareHeader(device.handle, &header, sizeof header) != MMSYSERR_NOERROR) return false;
  }
  header.dwFlags &= ~WHDR_DONE;
  return waveOutWrite(device.handle, &header, sizeof header) == MMSYSERR_NOERROR;
}

void pump_thread(WaveOutDevice* device) {
  SetThreadPriority(GetCurrentThread(), THREAD_PRIORITY_HIGHEST);
  while (device->running) {
    WaitForSingleObject(device->event, longest_wait);
    // Asked again after the wait, since `device_stop_pump` sets the event just to end it.
    if (device->running) device->pump(device->pump_context);
  }
}

bool device_start_pump(void* context, Hooks::Pump pump, void* pump_context) {
  WaveOutDevice& device = record(context);
  device.pump = pump;
  device.pump_context = pump_context;
  // Must be set before the thread starts, or the thread could find it false and end at once.
  device.running = true;
  try {
    device.thread = std::thread{pump_thread, &device};
  } catch (const std::system_error&) {
    device.running = false;
  }
  return device.thread.joinable();
}

void device_stop_pump(void* context) {
  WaveOutDevice& device = record(context);
  if (!device.thread.joinable()) return;
  // The flag goes down before the event is set, so that the woken thread sees it. The pump itself
  // must not call this: a thread can't join itself. Nor may the caller hold a lock that the pump
  // waits for.
  device.running = false;
  SetEvent(device.event);
  device.thread.join();
}

void device_lock(void* device) { record(device).lock.lock(); }
void device_unlock(void* device) { record(device).lock.unlock(); }

}  // namespace

Hooks wave_out_create() {
  auto* device = new (std::nothrow) WaveOutDevice;
  if (!device) return {};
  return {.device = device,
          .open = device_open,
          .buffer_free = device_buffer_free,
          .queue_buffer = device_queue_buffer,
          .start_pump = device_start_pump,
          .stop_pump = device_stop_pump,
          .close = device_close,
          .lock = device_lock,
          .unlock = device_unlock,
          .name = "waveout"};
}

void wave_out_destroy(Hooks& hooks) {
  if (hooks.device) {
    device_stop_pump(hooks.device);
    device_close(hooks.device);
    delete &record(hooks.device);
  }
  hooks = {};
}

}  // namespace zq::platform::sound_device
