// Filming: an open replay is stepped, drawn and listened to, frame after frame, as the shots say.
#pragma once

#include "app/core/extensions/extension.h"
#include "app/outside/director/sounds.h"
#include "director/film/output.h"
#include "director/film/shot-compiler.h"

namespace zq::app {

struct DirectorRender {
  formats::zqscript::Script script;
  media::director::ShotList shots;
  DirectorPaths paths;
  EncoderSettings encoder;
  u32 first_chunk = 0, last_chunk = 0;  // that are drawn; those before are played for their sound
  std::vector<u64> stills;              // frames, ascending
  bool silent = false;                  // no sound is mixed
  bool quiet = false;                   // no line for each chunk

  // For the run's manifest.
  std::string script_name, recording_name;
  base::sha256::Digest script_sha256{}, recording_sha256{};

  u32 chunks() const { return chunk_count(shots.clock, shots.chunks, shots.frame_count); }
  bool whole() const { return first_chunk == 0 && last_chunk + 1 == chunks(); }
};

struct FilmedFrames {
  std::vector<ChunkSummary> chunks;
  base::sha256::Digest pcm_digest{};
  u64 frames = 0, sounds = 0;
  std::vector<std::string> sound_errors;
  DirectorSoundCounts counts;
  RecordingStatus status;  // without its text, which is `last_error`
  std::string last_error;
  u64 world_digest = 0;
};

// In director mode, which it leaves however it ends. The replay stays open.
FilmedFrames render_director_frames(Runtime&, const DirectorRender& render, const ReplayHooks& replay);

}  // namespace zq::app
