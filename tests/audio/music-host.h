// Music host: a mixer with a music device, a clock and chance that the test holds in its hand.
#pragma once

#include <map>

#include "audio/music/disc/cd-music.h"

namespace zq::test {

// The mixer's tables take plain functions, so their lambdas capture nothing and find this object
// through the `user` pointer. Tests set the fields to prepare an answer and read them to see what
// the mixer did.
struct MusicHost {
  // The device. Track 1 is data; the tracks of music are 2 to `last_track`.
  i32 last_track = 17;
  u32 disc = 77;
  bool opens = true, playing = false, paused = false;
  i32 track = 0, end = 0;
  // Two volumes of 16 bits packed into one number; at first both are at their highest.
  u32 volume = 0xffffffff;
  std::vector<i32> volumes;  // every one that was set

  i32 random = 0;
  struct Timer {
    u32 period, left;
    void (*callback)(void*);
    void* argument;
  };
  std::map<i32, Timer> timers;
  i32 next_timer = 1;
  audio::Mixer mixer;

  MusicHost() {
    auto& music = mixer.music;
    music.user = mixer.timers.user = mixer.random.user = this;
    music.open = [](void* user) { return host(user).opens; };
    music.close = [](void*) {};
    music.stop = [](void* user) {
      host(user).playing = false;
      return true;
    };
    music.track_count = [](void* user, i32* count) {
      *count = host(user).last_track;
      // With track 1 being data, a count of 1 means that there is no music.
      return *count > 1;
    };
    music.first_track_kind = [](void*) { return 1; };
    music.is_playing = [](void* user) { return host(user).playing && !host(user).paused; };
    music.current_track = [](void* user, i32* track) {
      *track = host(user).track;
      return true;
    };
    music.play = [](void* user, i32 from, i32 to) {
      MusicHost& device = host(user);
      // With 17 tracks, 2 to 17 can be played. Any other number leaves the device silent and
      // reports failure, though `track` still records it.
      device.playing = from >= 2 && from <= device.last_track;
      device.track = from;
      device.end = to;
      return device.playing;
    };
    music.pause = [](void* user) { return host(user).paused = true; };
    music.resume = [](void* user, i32 to) {
      host(user).end = to;
      host(user).paused = false;
      return true;
    };
    music.disc_id = [](void* user, u32* id) {
      *id = host(user).disc;
      return true;
    };
    music.aux_count = [](void*) { return 2; };
    music.aux_is_cd_audio = [](void*, i32 line) { return line == 1; };
    music.get_aux_volume = [](void* user, i32, u32* packed) {
      *packed = host(user).volume;
      return true;
    };
    music.set_aux_volume = [](void* user, i32, u32 packed) {
      host(user).volume = packed;
      // Only the lower half is recorded, the same one that `line` returns.
      host(user).volumes.push_back(static_cast<i32>(packed & 0xffff));
      return true;
    };
    mixer.timers.schedule = [](void* user, u32 period, void (*callback)(void*), void* argument) {
      host(user).timers[host(user).next_timer] = {period, period, callback, argument};
      // Numbers are not used again, so a cancelled timer cannot be mistaken for a later one.
      return host(user).next_timer++;
    };
    mixer.timers.cancel = [](void* user, i32 timer) { host(user).timers.erase(timer); };
    mixer.random.next = [](void* user) { return host(user).random; };
    // Comes last, when the tables are filled and the mixer can call them.
    audio::mixer_init(mixer);
  }
  // The tables point to this object; the mixer of a copy would go on driving the original.
  MusicHost(const MusicHost&) = delete;

  // Lets `units` of the clock pass, 30 to the second.
  void wait(u32 units) {
    for (; units > 0; --units) {
      // Callbacks may add or cancel timers, so the loop walks over a copy. A timer added now first
      // counts in the next unit.
      const auto now = timers;
      for (const auto& [id, timer] : now) {
        const auto running = timers.find(id);
        // Looks the timer up again, since an earlier callback in this unit may have cancelled it.
        // With a period of 3 it fires on units 3, 6 and so on.
        if (running == timers.end() || --running->second.left > 0) continue;
        // Wound up before the call, because the callback may cancel its own timer and `running`
        // would then point to nothing.
        running->second.left = timer.period;
        timer.callback(timer.argument);
      }
    }
  }
  void finish_track() {
    // The device must already be silent when the mixer hears of the end, as the mixer may start
    // the next track at once.
    playing = false;
    audio::cd_on_play_complete(mixer, true);
  }
  // Track 2 of the device is the first of music, so it counts as 1. A pause does not make this 0.
  i32 music_track() const { return playing ? track - 1 : 0; }  // 0: silence
  i32 line() const { return static_cast<i32>(volume & 0xffff); }

  static MusicHost& host(void* user) { return *static_cast<MusicHost*>(user); }
};

}  // namespace zq::test
