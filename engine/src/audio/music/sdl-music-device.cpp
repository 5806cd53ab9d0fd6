/*
 * Plays the tracks of a disc of files through a stream of the sound output. The program controls
 * it through a table of plain functions, while the stream asks `feed` for samples, which decodes
 * them and moves on to the next track. Both sides share the decoder and the playing state under
 * the stream's lock. The device has to be open before it can play, and the end is not announced
 * but has to be polled.
 */
#include "audio/music/sdl-music-device.h"

#include <utility>
#include <vector>

#include "audio/music/files/music-decoder.h"
#include "audio/output/output-choice.h"
#include "audio/output/sample-conversion.h"
#include "audio/output/sound-output.h"
#include "audio/routing-probe.h"

namespace zq::audio {

// The thread that plays goes on from track to track by itself. All that it touches is guarded by the stream's lock.
class SdlMusicDevice {
 public:
  explicit SdlMusicDevice(MusicDisc disc) : disc_(std::move(disc)) {}
  ~SdlMusicDevice() { close(); }

  bool open();
  void close();
  void stop();
  bool play(i32 from, i32 to);
  bool resume(i32 to);
  bool pause();
  bool is_playing();
  bool poll_complete();
  bool has_tracks() const { return disc_.last_track > 1; }
  const MusicDisc& disc() const { return disc_; }
  i32 track();
  f64 position();
  std::string error();
  std::string take_track_problem();
  u32 volume() const { return volume_; }
  void set_volume(u32 packed);

 private:
  // Holds the stream's lock for a scope. While the device is closed there is no stream and nobody
  // feeds it, so nothing is locked and state can still be read.
  struct Guard {
    explicit Guard(OutputStream* stream) : stream(stream) {
      if (stream) stream->lock();
    }
    ~Guard() {
      if (stream) stream->unlock();
    }
    Guard(const Guard&) = delete;
    OutputStream* stream;
  };
  Guard guard() { return Guard{stream_.get()}; }
  // Does not check its range: `play` and `next_track` let only tracks from 2 to the last one
  // through.
  const std::filesystem::path& file_of(i32 track) const { return disc_.tracks[static_cast<std::size_t>(track)]; }
  // Only the low 16 bits of the packed volume count: 0xffff gives 1, 0x8000 about 0.5.
  f32 gain() const { return static_cast<f32>(volume_ & 0xffff) / 65'535; }
  // Decoding ends earlier than the sound, so the stream must have run dry, too. `ended_` is asked
  // first: `close` clears it before the stream goes, so a missing stream is not touched.
  bool heard_to_end() { return ended_ && stream_->queued_bytes() == 0 && stream_->available_bytes() == 0; }
  void feed(OutputStream* stream, i32 requested);
  bool open_track(i32 track);
  void next_track();

  MusicDisc disc_;
  std::unique_ptr<OutputStream> stream_;  // none while closed
  MusicDecoder decoder_;
  std::vector<f32> pcm_;
  std::string error_;
  bool track_failed_ = false;  // and nobody was told yet
  i32 track_ = 0;
  i32 end_track_ = 0;  // playing ends before it; 0: with the disc
  u64 frames_ = 0;     // of the track, handed to the stream
  u32 volume_ = 0xffffffff;
  bool playing_ = false;
  bool paused_ = false;
  bool ended_ = false;  // nothing more will be decoded
};

// Opening twice does nothing. Each successful open holds one start of the sound output, which
// `close` gives back; if no stream can be had, it is given back here.
bool SdlMusicDevice::open() {
  if (stream_) return true;
  if (!sound_output().start(error_)) return false;
  const auto feed_stream = [](void* device, OutputStream* stream, i32 requested) {
    static_cast<SdlMusicDevice*>(device)->feed(stream, requested);
  };
  stream_ = sound_output().open_stream({SampleFormat::float32, 2, mixer_rate}, feed_stream, this, error_);
  if (stream_) return stream_->set_gain(gain());
  sound_output().stop();
  return false;
}

void SdlMusicDevice::close() {
  if (!stream_) return;
  // Playing has to end before the stream is destroyed, as its callback works on this object.
  stop();
  stream_.reset();
  sound_output().stop();
}

void SdlMusicDevice::stop() {
  if (!stream_) return;
  stream_->pause();
  const Guard held = guard();
  decoder_.close();
  playing_ = ended_ = false;
  // Drops what is still queued, or the next track would begin with the rest of this one.
  stream_->clear();
}

// `to` is the first track that is not played: from 3 to 5 plays 3 and 4, and 0 goes on to the end
// of the disc. Tracks below 2 have no file and are refused.
bool SdlMusicDevice::play(i32 from, i32 to) {
  if (!stream_ || from < 2 || from > disc_.last_track) return false;
  {
    const Guard held = guard();
    stream_->clear();
    // If the file cannot be opened, this stays false and the problem waits for
    // `take_track_problem`.
    playing_ = open_track(from);
    track_ = from;
    end_track_ = to;
    frames_ = 0;
    paused_ = ended_ = false;
    if (!playing_) return false;
  }
  if (stream_->resume()) routing_probe::started("music", file_of(from).string(), 0, 1, 1);
  return true;
}

// Goes on where `pause` left off, but with a new end. Answers false when no playing is under way.
bool SdlMusicDevice::resume(i32 to) {
  if (!stream_) return false;
  {
    const Guard held = guard();
    if (!playing_) return false;
    end_track_ = to;
    paused_ = false;
  }
  stream_->resume();
  return true;
}

bool SdlMusicDevice::pause() {
  if (!stream_) return false;
  stream_->pause();
  const Guard held = guard();
  paused_ = true;
  return true;
}

bool SdlMusicDevice::is_playing() {
  const Guard held = guard();
  return playing_ && !paused_ && !heard_to_end();
}

// True once for each playing that was heard to its end, because it clears `playing_`. A paused
// stream is not complete, even with nothing left to decode.
bool SdlMusicDevice::poll_complete() {
  const Guard held = guard();
  if (!playing_ || paused_ || !heard_to_end()) return false;
  playing_ = false;
  return true;
}

i32 SdlMusicDevice::track() {
  const Guard held = guard();
  return track_;
}

// Counts what was handed to the stream, so it runs ahead of what is heard by the part still
// queued.
f64 SdlMusicDevice::position() {
  const Guard held = guard();
  return static_cast<f64>(frames_) / mixer_rate;
}

std::string SdlMusicDevice::error() {
  const Guard held = guard();
  return error_;
}

std::string SdlMusicDevice::take_track_problem() {
  const Guard held = guard();
  // Clears the flag as it reads it, so a failure is told once. The text itself stays for `error`.
  return std::exchange(track_failed_, false) ? error_ : "";
}

bool SdlMusicDevice::open_track(i32 track) {
  if (decoder_.open(file_of(track), error_)) return true;
  track_failed_ = true;
  return false;
}

// Also works while closed: the value is kept and `open` applies it to the new stream.
void SdlMusicDevice::set_volume(u32 packed) {
  volume_ = packed;
  if (stream_) stream_->set_gain(gain());
}

// `requested` is in bytes and may drop below 0, since whole decoded blocks are handed over. If
// 4000 are asked for and a block has 1024 frames of two f32, 8192 bytes go out and the loop ends
// at -4192.
void SdlMusicDevice::feed(OutputStream* stream, i32 requested) {
  while (requested > 0 && playing_ && !ended_) {
    pcm_.clear();
    const bool more = decoder_.decode(pcm_);
    if (!pcm_.empty()) {
      const auto bytes = static_cast<i32>(pcm_.size() * sizeof(f32));
      stream->put(pcm_.data(), bytes);
      requested -= bytes;
      // Two samples, left and right, make one frame.
      frames_ += pcm_.size() / 2;
      routing_probe::decoded(file_of(track_).string(), pcm_.size() / 2);
    }
    // The last block can come together with the end of the file, so it is handed over before the
    // track changes. The loop then goes on with the next file, without a gap in the stream.
    if (!more) next_track();
  }
}

// With `end_track_` at 6, track 4 is followed by 5, and after 5 decoding ends. A next file that
// does not open ends it as well. `playing_` stays true until `poll_complete` finds that all was
// heard.
void SdlMusicDevice::next_track() {
  const i32 next = track_ + 1;
  const bool wanted = next <= disc_.last_track && (end_track_ == 0 || next < end_track_);
  if (wanted && open_track(next)) {
    track_ = next;
    frames_ = 0;
  } else {
    decoder_.close();
    ended_ = true;
  }
}

static SdlMusicDevice& self(void* user) { return *static_cast<SdlMusicDevice*>(user); }

// Defined here because deleting needs the complete class, which is known only in this file.
void MusicDeviceDeleter::operator()(SdlMusicDevice* device) const { delete device; }

MusicDeviceOwner sdl_music_device_create(MusicDisc disc) {
  return MusicDeviceOwner{new SdlMusicDevice{std::move(disc)}};
}

// The table holds only the pointer, so the device must outlive each copy of it.
MusicDevice sdl_music_device(SdlMusicDevice* device) {
  MusicDevice table;
  table.user = device;
  table.open = [](void* user) { return self(user).open(); };
  table.close = [](void* user) { self(user).close(); };
  table.stop = [](void* user) {
    self(user).stop();
    return true;
  };
  table.track_count = [](void* user, i32* count) {
    // The count is the number of the last track, so it includes track 1, which has no music.
    // Without tracks `count` is left alone.
    if (self(user).has_tracks()) *count = self(user).disc().last_track;
    return self(user).has_tracks();
  };
  table.first_track_kind = [](void* user) { return self(user).has_tracks() ? 1 : 2; };
  table.is_playing = [](void* user) { return self(user).is_playing(); };
  table.current_track = [](void* user, i32* track) {
    *track = self(user).track();
    return self(user).has_tracks();
  };
  table.play = [](void* user, i32 from, i32 to) { return self(user).play(from, to); };
  table.resume = [](void* user, i32 to) { return self(user).resume(to); };
  table.pause = [](void* user) { return self(user).pause(); };
  table.disc_id = [](void* user, u32* id) {
    if (self(user).has_tracks()) *id = self(user).disc().disc_id;
    return self(user).has_tracks();
  };
  table.find_foreign_player = [](void*) { return u32{0}; };
  table.close_foreign_player = [](void*, u32) {};
  // One line of volume, that of CD audio.
  table.aux_count = [](void*) { return 1; };
  table.aux_is_cd_audio = [](void*, i32 line) { return line == 0; };
  table.get_aux_volume = [](void* user, i32 line, u32* packed) {
    if (line == 0) *packed = self(user).volume();
    return line == 0;
  };
  table.set_aux_volume = [](void* user, i32 line, u32 packed) {
    if (line == 0) self(user).set_volume(packed);
    return line == 0;
  };
  return table;
}

bool sdl_music_device_poll_complete(SdlMusicDevice* device) { return device && device->poll_complete(); }
// Not called by the engine.
f64 sdl_music_device_position(SdlMusicDevice* device) { return device ? device->position() : 0; }
std::string sdl_music_device_error(SdlMusicDevice* device) { return device ? device->error() : ""; }
std::string sdl_music_device_take_track_problem(SdlMusicDevice* device) {
  return device ? device->take_track_problem() : "";
}

}  // namespace zq::audio
