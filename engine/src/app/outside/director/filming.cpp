/*
 * Turns an open replay into pictures and sound. `Filming` takes one frame at a time from the
 * camera rig, steps the replay to the tick that the frame shows, mixes the frame's samples, then
 * draws it and hands both to the output. Stepping comes before mixing because the game's sounds
 * reach `SoundGlue` from inside a step. Frames before the first wanted chunk go through the same
 * steps and mixing but are not drawn, so sounds begun there carry on into it. Director mode lasts
 * as long as the `Filming` object.
 */
#include "app/outside/director/filming.h"

#include <algorithm>
#include <cinttypes>

#include "app/core/options/program-version.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/scene/match-models.h"
#include "app/outside/director/mode.h"
#include "app/outside/director/replays.h"
#include "app/outside/director/reports.h"
#include "assets/store/asset-store.h"
#include "audio/offline/mix.h"
#include "base/scoped-value.h"
#include "base/text-paths.h"
#include "director/film/camera-rig.h"
#include "director/film/transitions.h"
#include "view/messages.h"

namespace zq::app {
namespace {

namespace director = media::director;
namespace offline_mix = audio::offline_mix;
using director::FrameCameras;
using director::FramePlace;
using std::to_string;

// The scale is 512 to each of the 64 parts: 27 × 512 = 13824, where 64 of 64 would be 32768.
constexpr i32 master_gain = 13824;  // the game's usual volume of effects, 27 of 64

// The mix calls this through a plain pointer, with the asset store as its untyped first argument.
// A read that throws is reported as false, so one clip that cannot be read does not end the render
// from here.
bool load_clip_file(void* assets, const char* name, std::vector<u8>& bytes) {
  try {
    bytes = static_cast<const AssetStore*>(assets)->read(name).bytes;
    return true;
  } catch (const std::exception&) {
    return false;
  }
}

struct SoundGlue {
  offline_mix::OfflineMix mix;
  bool enabled = false;  // not while the replay is wound forward to the first shot
  u64 first_sample = 0;  // of the tick that is being stepped
  u64 sounds = 0;

  static void play(void* user, const DirectorSound& sound) {
    SoundGlue& glue = *static_cast<SoundGlue*>(user);
    // Sounds that come while the replay is wound forward, or that name no resource, are neither
    // mixed nor counted.
    if (!glue.enabled || !sound.resource) return;
    const audio::Spatial spatial =
        audio::voice_spatial(true, sound.near_distance, sound.far_distance, sound.placed ? &sound.position : nullptr);
    // The sounds of one tick share one starting sample, which `step` sets before the tick is
    // played.
    glue.mix.start({sound.resource, sound.volume, spatial, glue.first_sample});
    ++glue.sounds;
  }
};

// The values are given by position, and several neighbours have the same type, so a change in the
// order of `RunDescription` must be followed here.
RunDescription describe(const DirectorRender& render) {
  return {program_version,         render.script_name,
          render.recording_name,   render.script_sha256,
          render.recording_sha256, render.script.width,
          render.script.height,    render.script.framerate,
          render.script.tickrate,  render.shots.clock.first_tick,
          render.shots.end_tick,   render.shots.frame_count,
          render.chunks()};
}

class Filming {
 public:
  // `size()` reads `shots_`, which must therefore stay declared ahead of the members that use it.
  // Director mode keeps the address of `sound_`, so the object has to stay where it is. Errors
  // that the replay already has are counted as seen and are not warned of again.
  Filming(Runtime& runtime, const DirectorRender& render, const ReplayHooks& replay)
      : runtime_(runtime),
        render_(render),
        shots_(render.shots),
        replay_(replay),
        sound_{{{&runtime.assets, load_clip_file}, master_gain}},
        output_({render.paths, size().width, size().height, render.script.framerate, render.encoder, render.whole()}),
        rig_(render.shots),
        picture_(size().frame_bytes()),
        errors_seen_(replay_status(runtime, replay).errors) {
    enter_director_mode(runtime, {size().width, size().height, render.script.show_ux},
                        {&sound_, render.silent ? nullptr : SoundGlue::play});
  }
  ~Filming() { leave_director_mode(runtime_); }

  FilmedFrames run() {
    if (shots_.clock.first_tick < match_tick(runtime_)) {
      director_warning("the replay starts on tick " + to_string(match_tick(runtime_)) +
                       ", after the first shot's tick " + to_string(shots_.clock.first_tick));
    }
    // The first frame that is no longer wanted: when chunks 0 and 1 are asked for, it is the first
    // frame of chunk 2. The position is tested before the rig moves, so no frame of that chunk is
    // taken.
    const u64 stop = chunk_first_frame(shots_.clock, shots_.chunks, render_.last_chunk + 1);
    for (FrameCameras cameras; rig_.position() < stop && rig_.next(cameras);) film(cameras);
    return finish();
  }

 private:
  director::OutputSize size() const { return shots_.output; }
  u32 chunk_of(u64 frame) const { return chunk_of_frame(shots_.clock, shots_.chunks, frame); }
  void aim(director::View view) { set_director_view(runtime_, drawn_view(view, size())); }

  void film(const FrameCameras& cameras) {
    FramePlace place = frame_place(shots_.clock, cameras.frame);
    if (place.tick >= shots_.end_tick) place = {cameras.tick};  // the last frames lead to no other tick
    while (match_tick(runtime_) < place.tick) step(cameras);

    const director::SampleRange range = frame_samples(shots_.clock, cameras.frame);
    // Two values are stored for each sample, so a frame that spans 800 samples needs 1600.
    samples_.resize((range.end - range.first) * 2);
    // Done ahead of the return below, because the mix has to move on through the chunks that are
    // not drawn.
    sound_.mix.render(samples_);

    const u32 chunk = chunk_of(cameras.frame);
    if (chunk < render_.first_chunk) return;
    // The stopwatch is also the mark that a chunk is open, so the first drawn frame after
    // `end_chunk` begins the next one.
    if (!chunk_time_) {
      output_.begin_chunk(chunk, cameras.frame);
      chunk_time_.emplace();
    }
    keep(cameras, draw(cameras, place));
    output_.add_samples(samples_);
    // The video's last frame is tested first, so the chunk of a frame past the end is not asked
    // for.
    if (cameras.frame + 1 == shots_.frame_count || chunk_of(cameras.frame + 1) != chunk) end_chunk();
  }

  // A tick is heard from where the camera is when it is first seen, which may be some frames ahead.
  director::View camera_at(u64 frame, const FrameCameras& now) const {
    // The search runs on a copy, which leaves the real rig on its frame. If the wanted frame has
    // already been taken, the loop does not run, and the current camera is used.
    director::CameraRig ahead = rig_;
    for (FrameCameras later; ahead.position() <= frame && ahead.next(later);) {
      if (later.frame == frame) return later.camera;
    }
    return now.camera;
  }

  // The view, the starting sample and the switch for sound are set before `step_replay`, since the
  // sounds of the new tick are played from within it and use all three.
  void step(const FrameCameras& cameras) {
    const u32 tick = match_tick(runtime_);
    const u64 first_seen = first_frame_of_tick(shots_.clock, tick + 1);
    aim(camera_at(first_seen, cameras));
    sound_.first_sample = frame_samples(shots_.clock, first_seen).first;
    // The step leads to `tick + 1`. With a first tick of 500, the step from 498 to 499 is silent
    // and the one from 499 to 500 is heard.
    sound_.enabled = tick + 1 >= shots_.clock.first_tick;
    const ReplayStep step = step_replay(runtime_, replay_);
    if (step == ReplayStep::replay_ended) {
      throw std::runtime_error("the replay ended on tick " + to_string(tick) + ", before tick " +
                               to_string(cameras.tick) + " of the video");
    }
    if (step == ReplayStep::match_ended)
      throw std::runtime_error("the replay's match ended on tick " + to_string(tick));

    observe_match_tick(match_models(runtime_));
    sim::messages::expire_oldest_message(*runtime_.view);
    present_director_announcements(runtime_);
    const RecordingStatus status = replay_status(runtime_, replay_);
    // One warning is given when the count has grown, with the latest cause, even if several errors
    // came in the same tick.
    if (status.errors <= errors_seen_) return;
    errors_seen_ = status.errors;
    director_warning(with_cause("the replay failed on tick " + to_string(status.tick), status.last_error));
  }

  // The span points into `picture_` or `blended_` and holds until the next call.
  std::span<const u8> draw(const FrameCameras& cameras, FramePlace place) {
    // Set for the whole function, so that in a transition both cameras see the match at the same
    // moment between two ticks. The old value comes back at the end.
    const base::ScopedValue alpha{runtime_.state.tick_alpha, static_cast<f32>(place.alpha) / FramePlace::on_tick};
    aim(cameras.camera);
    draw_director_frame(runtime_, picture_);
    if (!cameras.in_transition) return picture_;

    outgoing_.resize(picture_.size());
    blended_.resize(picture_.size());
    // This leaves the outgoing view set, which does no harm because the next step or draw aims
    // again first.
    aim(cameras.outgoing);
    draw_director_frame(runtime_, outgoing_);
    if (!director::blend_transition(cameras.transition, cameras.step, cameras.count, outgoing_, picture_, size().width,
                                    size().height, blended_)) {
      throw std::logic_error("a transition's frames are the output's size");
    }
    return blended_;
  }

  void keep(const FrameCameras& cameras, std::span<const u8> rgb) {
    output_.add_frame(cameras.frame, cameras.tick, rgb);
    ++filmed_.frames;
    // A binary search, so it relies on the stills being in ascending order.
    if (!std::ranges::binary_search(render_.stills, cameras.frame)) return;
    const auto path = write_still(render_.paths, cameras.frame, rgb, size().width, size().height);
    director_line("still of frame %" PRIu64 ", tick %u: %s", cameras.frame, cameras.tick,
                  base::path_to_utf8(path).c_str());
  }

  void end_chunk() {
    const ChunkSummary chunk = output_.end_chunk();
    if (!render_.quiet) {
      director_line("chunk %u of %u: frames %" PRIu64 "-%" PRIu64 ", ticks %u-%u, %.1f s", chunk.index,
                    render_.chunks(), chunk.first_frame, chunk.last_frame(), chunk.first_tick, chunk.last_tick,
                    chunk_time_->seconds());
    }
    chunk_time_.reset();
  }

  // Called once, as the result is moved out at the end. The digest and the counts are read here
  // while director mode is still on.
  FilmedFrames finish() {
    filmed_.world_digest = director_world_digest(runtime_);
    filmed_.counts = runtime_.director.get()->sounds.counts;
    filmed_.status = replay_status(runtime_, replay_);
    // The status holds a pointer to text that it does not own. The text is copied and the pointer
    // cleared, so the result can outlive the replay.
    if (const char* error = std::exchange(filmed_.status.last_error, nullptr)) filmed_.last_error = error;
    filmed_.chunks = output_.chunks();
    filmed_.pcm_digest = output_.pcm_digest();
    filmed_.sounds = sound_.sounds;
    filmed_.sound_errors = sound_.mix.errors();
    output_.finish(describe(render_));
    return std::move(filmed_);
  }

  Runtime& runtime_;
  const DirectorRender& render_;
  const director::ShotList& shots_;
  const ReplayHooks& replay_;
  SoundGlue sound_;
  DirectorOutput output_;
  director::CameraRig rig_;
  std::vector<u8> picture_, outgoing_, blended_;
  std::vector<i16> samples_;
  u32 errors_seen_;
  std::optional<Stopwatch> chunk_time_;  // while a chunk is open
  FilmedFrames filmed_;
};

}  // namespace

FilmedFrames render_director_frames(Runtime& runtime, const DirectorRender& render, const ReplayHooks& replay) {
  // Checked before `Filming` is built, so a wrong range does not enter director mode. A video of 3
  // chunks accepts 0 to 2.
  if (render.last_chunk < render.first_chunk || render.last_chunk >= render.chunks())
    throw std::logic_error("a render draws chunks the video has");
  return Filming{runtime, render, replay}.run();
}

}  // namespace zq::app
