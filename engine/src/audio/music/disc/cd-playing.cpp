// CD music: which track plays, and what comes after it.
#include <algorithm>
#include <utility>

#include "audio/music/disc/cd-music.h"

namespace zq::audio {
namespace {

constexpr i32 most_skips = 16;

i32 random_number(const Mixer& mixer) { return mixer.random.next ? mixer.random.next(mixer.random.user) : 0; }

// Forced, because an unforced call during a fade would return before it reached the device.
void restore_volume(Mixer& mixer) { mixer_set_music_volume(mixer, mixer.music_volume, true); }

void cancel_timer(Mixer& mixer, i32& timer) {
  // The number is cleared before the cancel, so a second call finds `no_timer` and does nothing.
  const i32 cancelled = std::exchange(timer, no_timer);
  if (cancelled != no_timer && mixer.timers.cancel) mixer.timers.cancel(mixer.timers.user, cancelled);
}

void end_fade(Mixer& mixer) {
  // A delta of 0 also tells `mixer_set_music_volume` that it may send volumes to the device again.
  mixer.cd.fade_delta = 0;
  cancel_timer(mixer, mixer.cd.fade_timer);
  cancel_timer(mixer, mixer.cd.fade_end_timer);
}

i32 schedule(Mixer& mixer, u32 period, void (*callback)(void*)) {
  const MixerTimers& timers = mixer.timers;
  // The timer gets the mixer's address, so the mixer must stay where it is while a timer runs.
  return timers.schedule ? timers.schedule(timers.user, period, callback, &mixer) : no_timer;
}

// Which of the tracks of the wanted kind comes next is left to chance. 0 when there is none.
i32 choose_by_kind(const Mixer& mixer) {
  const CdState& cd = mixer.cd;
  const i32 skips = random_number(mixer) % most_skips;
  i32 track = cd.track, met = 0;
  // There are enough steps for `skips` + 1 rounds of the disc, and each round meets a fitting
  // track if there is one. With four tracks, tracks 2 and 4 fitting, track 1 current and 3 skips,
  // the walk meets 2, 4 and 2 again, and answers 2. Skips of 0 and 1 both take the first match.
  for (i32 steps = (skips + 1) * cd.track_count; steps > 0; --steps) {
    track = track >= cd.track_count ? 1 : track + 1;
    if (cd_track_type(mixer, track) == cd.music_kind && ++met >= skips) return track;
  }
  return 0;
}

void advance_by_kind(Mixer& mixer) {
  const CdState& cd = mixer.cd;
  // A fitting track plays on undisturbed, so repeated calls don't restart the music.
  if (cd_is_playing(mixer) && cd_track_type(mixer, cd.track) == cd.music_kind) return;
  if (const i32 track = choose_by_kind(mixer)) {
    cd_play_track(mixer, track);
  } else {
    cd_stop(mixer);
  }
}

// The device refuses what would come after the last track, and so the music ends.
void advance_in_order(Mixer& mixer) {
  CdState& cd = mixer.cd;
  cd_play_track(mixer, std::max(cd.track, 0) + 1);
  // `cd_play_track` stores the number before the device answers. After track 12 of 12 it is 13,
  // and this brings it back to 1.
  if (cd.track > cd.track_count) cd.track = 1;
}

// Where the device is to stop that plays this track of its own: 0 for the end of the disc.
i32 track_after(const CdState& cd, i32 track) { return track < cd.track_count ? track + 1 : 0; }

void advance_by_mode(Mixer& mixer) {
  CdState& cd = mixer.cd;
  const bool playing = cd_is_playing(mixer);
  if (cd.play_mode == PlayMode::in_order && !playing) advance_in_order(mixer);
  // `cd_advance` has returned already when there are no tracks, so the remainder never divides by
  // 0. With 12 tracks, the number 25 gives track 2.
  if (cd.play_mode == PlayMode::random && !playing) cd_play_track(mixer, random_number(mixer) % cd.track_count + 1);
  // Unlike the two modes above, this one also breaks into a playing track if it isn't the chosen
  // one.
  if (cd.play_mode == PlayMode::repeat_one && !(playing && cd.track == cd.playlist_track)) {
    if (cd.playlist_track == 0) cd.playlist_track = 1;
    cd_play_track(mixer, cd.playlist_track);
  }
}

// Kinds 2 and 3 overrule the play mode, even `stop`.
bool plays_by_kind(const CdState& cd) {
  return cd.music_kind == 2 || cd.music_kind == 3 || cd.play_mode == PlayMode::by_kind;
}

}  // namespace

bool cd_is_playing(const Mixer& mixer) { return mixer.music.is_playing && mixer.music.is_playing(mixer.music.user); }

bool cd_play_track(Mixer& mixer, i32 track) {
  CdState& cd = mixer.cd;
  if (!cd.enabled) return true;
  // Set before `cd_advance`, which would do nothing for a paused disc.
  cd.state = CdPlayState::playing;
  if (track == 0) {
    cd_advance(mixer);
    return true;
  }
  if (track == cd.track && cd_is_playing(mixer)) return true;
  cd.track = track;
  // A fade may have left the line at 0, and the new track would start unheard.
  restore_volume(mixer);
  // The device counts the data track: with an offset of 1, track 3 is its track 4.
  const i32 from = cd.first_track_offset + track;
  return mixer.music.play && mixer.music.play(mixer.music.user, from, track_after(cd, from));
}

void cd_advance(Mixer& mixer) {
  CdState& cd = mixer.cd;
  if (cd.track_count == 0) return;
  // Comes before the test for a pause, so the menu ends a paused track as well.
  if (cd.music_kind == menu_music) {
    cd_stop(mixer);
    return;
  }
  if (cd.state == CdPlayState::paused) return;
  if (plays_by_kind(cd)) {
    advance_by_kind(mixer);
  } else if (cd.play_mode == PlayMode::stop) {
    const bool wanted = std::exchange(cd.state, CdPlayState::stopped) != CdPlayState::stopped;
    if (wanted && cd_is_playing(mixer)) cd_stop(mixer);
    // Returns here because the lines below would mark the disc as playing again.
    return;
  } else {
    advance_by_mode(mixer);
  }
  // Needed even when `advance_by_kind` kept the running track, which may have been faded down to
  // 0.
  restore_volume(mixer);
  // Also set when no track fitted and `cd_stop` ran, so this state means that music is wanted, not
  // that it sounds.
  cd.state = CdPlayState::playing;
}

bool cd_stop(Mixer& mixer) {
  const bool stopped = mixer.music.stop && mixer.music.stop(mixer.music.user);
  mixer.cd.track = mixer.cd.track_count != 0 ? 1 : 0;
  mixer.cd.state = CdPlayState::stopped;
  // Otherwise a fade still under way would call `cd_advance` at its end and start the music again.
  end_fade(mixer);
  return stopped;
}

void cd_on_play_complete(Mixer& mixer, bool finished) {
  // The last test keeps a late notice about an old track from skipping one that has begun since.
  if (finished && mixer.cd.state == CdPlayState::playing && !cd_is_playing(mixer)) cd_advance(mixer);
}

bool cd_set_paused(Mixer& mixer, bool paused) {
  CdState& cd = mixer.cd;
  const MusicDevice& music = mixer.music;
  if (!cd.enabled || cd.state == CdPlayState::stopped) return true;
  if (paused) {
    cd.state = CdPlayState::paused;
    return music.pause && music.pause(music.user);
  }
  i32 track = 0;
  if (music.current_track) music.current_track(music.user, &track);
  cd.state = CdPlayState::playing;
  return music.resume && music.resume(music.user, track_after(cd, track));
}

void cd_set_enabled(Mixer& mixer, bool enabled) {
  mixer.cd.enabled = enabled;
  if (!enabled) cd_stop(mixer);
}

bool cd_set_play_mode(Mixer& mixer, PlayMode mode) {
  mixer.cd.play_mode = mode;
  return true;
}

i32 cd_select_track(Mixer& mixer, i32 track) {
  CdState& cd = mixer.cd;
  if (cd.track_count == 0) return 0;
  // Of 12 tracks, 15 becomes 3 and 24 becomes 0. `cd_play_track` takes 0 as whatever comes next;
  // otherwise it is stored as no track.
  if (track > cd.track_count) track %= cd.track_count;
  if (cd.state == CdPlayState::playing) {
    cd_play_track(mixer, track);
  } else {
    cd.track = track;
  }
  return cd.track;
}

void cd_set_music_kind(Mixer& mixer, i32 kind) {
  CdState& cd = mixer.cd;
  if (kind == cd.music_kind) return;
  // The new kind is stored first, since `plays_by_kind` and `cd_advance` go by it.
  const i32 old = std::exchange(cd.music_kind, kind);
  if (!plays_by_kind(cd)) return;
  cd.fade_level = mixer.music_volume;
  // The menu has no music to fade out, so the new kind starts at once.
  if (old == menu_music) {
    end_fade(mixer);
    mixer_set_music_volume(mixer, mixer.music_volume, false);
    cd_advance(mixer);
  } else if (cd.fade_timer != no_timer || cd.fade_end_timer != no_timer) {
    end_fade(mixer);
    cd_advance(mixer);
  } else {
    constexpr i32 steps = 9;
    constexpr u32 step_period = 2;
    // From 65,535 the delta is -7,281. Nine steps leave 6, and the tenth ends the fade. A volume
    // of 5 would give 0 and a fade without end, hence at most -1.
    cd.fade_delta = std::min(-mixer.music_volume / steps, -1);
    cd.fade_timer = schedule(mixer, step_period, cd_on_fade_step);
  }
}

void cd_on_fade_step(void* argument) {
  Mixer& mixer = *static_cast<Mixer*>(argument);
  CdState& cd = mixer.cd;
  if (cd.state == CdPlayState::paused) return;  // nothing could follow the fade, and the track would go on unheard
  cd.fade_level += cd.fade_delta;
  if (cd.fade_level > 0) {
    mixer_set_music_volume(mixer, cd.fade_level, true);
    return;
  }
  // The timer repeats until it is cancelled.
  cancel_timer(mixer, cd.fade_timer);
  cd.fade_level = cd.fade_delta = 0;
  mixer_set_music_volume(mixer, 0, true);
  if (cd.music_kind != calm_music) {
    cd_advance(mixer);
    return;
  }
  // After a battle it is quiet for four seconds.
  constexpr u32 quiet_period = 120;
  cd.fade_end_timer = schedule(mixer, quiet_period, cd_on_fade_end);
}

void cd_on_fade_end(void* argument) {
  Mixer& mixer = *static_cast<Mixer*>(argument);
  if (mixer.cd.state == CdPlayState::paused) return;  // the timer comes again
  cancel_timer(mixer, mixer.cd.fade_end_timer);
  cd_advance(mixer);
}

}  // namespace zq::audio
