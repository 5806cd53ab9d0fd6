// Wave-out calls for systems that have none: a device plays the buffers it is lent, in order, and gives each one back.
// Only what the engine calls is here, and the numbers are our own.
#pragma once

#include <atomic>
#include <cstdint>

using DWORD = std::uint32_t;
using DWORD_PTR = std::uintptr_t;

// --- Events ---

using HANDLE = struct WaveOutEvent*;
inline constexpr DWORD WAIT_OBJECT_0 = 0, WAIT_TIMEOUT = 1;

// Null when memory has run out. Events have no names and no owners here.
HANDLE CreateEventW(void* security, bool manual_reset, bool signalled, const wchar_t* name);
bool SetEvent(HANDLE event);
DWORD WaitForSingleObject(HANDLE event, DWORD milliseconds);
bool CloseHandle(HANDLE event);

// --- Threads ---

struct CurrentThread {};
inline constexpr int THREAD_PRIORITY_HIGHEST = 2;

inline CurrentThread GetCurrentThread() { return {}; }
bool SetThreadPriority(CurrentThread thread, int priority);  // false where the user may not raise it

// --- Playback ---

using HWAVEOUT = struct WaveOutPlayback*;

enum MMRESULT : unsigned {
  MMSYSERR_NOERROR,
  MMSYSERR_NODRIVER,
  MMSYSERR_INVALPARAM,
  WAVERR_BADFORMAT,
  WAVERR_STILLPLAYING,
  WAVERR_UNPREPARED
};

inline constexpr unsigned WAVE_MAPPER = ~0u;  // whichever device the system plays on
inline constexpr std::uint16_t WAVE_FORMAT_PCM = 1;
inline constexpr DWORD CALLBACK_EVENT = 1;  // the callback is an event, set whenever a buffer comes back
inline constexpr DWORD WHDR_DONE = 1, WHDR_PREPARED = 2, WHDR_INQUEUE = 4;

struct WAVEFORMATEX {
  std::uint16_t wFormatTag, nChannels;
  DWORD nSamplesPerSec, nAvgBytesPerSec;
  std::uint16_t nBlockAlign, wBitsPerSample, cbSize;
};

// While it is in the queue, it and its samples belong to the device.
struct WAVEHDR {
  char* lpData = nullptr;
  DWORD dwBufferLength = 0;
  std::atomic<DWORD> dwFlags = 0;  // the device's thread changes them
};

MMRESULT waveOutOpen(HWAVEOUT* opened, unsigned device, const WAVEFORMATEX* format, DWORD_PTR callback,
                     DWORD_PTR instance, DWORD flags);
MMRESULT waveOutPrepareHeader(HWAVEOUT device, WAVEHDR* header, unsigned header_bytes);
MMRESULT waveOutUnprepareHeader(HWAVEOUT device, WAVEHDR* header, unsigned header_bytes);
MMRESULT waveOutWrite(HWAVEOUT device, WAVEHDR* header, unsigned header_bytes);
MMRESULT waveOutReset(HWAVEOUT device);  // gives all buffers back unheard
MMRESULT waveOutClose(HWAVEOUT device);  // refused while it holds buffers
MMRESULT waveOutGetErrorTextA(MMRESULT error, char* text, unsigned capacity);
