// Manifests: what a render has written, with digests, so that two renders can be compared by their texts.
#pragma once

#include <string>

#include "base/sha256.h"
#include "formats/documents/script-document.h"

namespace zq::app {

struct ChunkSummary {
  u32 index = 0;
  u64 first_frame = 0, frames = 0;
  u32 first_tick = 0, last_tick = 0;
  u64 samples = 0;                       // pairs of left and right
  base::sha256::Digest frames_sha256{};  // of its frame manifest
  base::sha256::Digest pcm_sha256{};     // of its sound, without the file's header

  u64 last_frame() const { return first_frame + frames - (frames != 0); }
};

struct RunDescription {
  std::string engine, script, recording;
  base::sha256::Digest script_sha256{}, recording_sha256{};
  u32 width = 0, height = 0;
  formats::zqscript::Decimal framerate, tickrate;
  u32 first_tick = 0, end_tick = 0;
  u64 frames = 0;  // of the whole film, as `chunks`
  u32 chunks = 0;
};

std::string manifest_line(u64 frame, u32 tick, const base::sha256::Digest& pixels);
std::string run_manifest_text(const RunDescription&, std::span<const ChunkSummary> chunks,
                              const base::sha256::Digest& pcm);

}  // namespace zq::app
