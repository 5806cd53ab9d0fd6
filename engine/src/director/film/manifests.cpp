/*
 * Puts the results of a render into lines of text, in which digests stand for the pictures and the
 * sound. One function makes the line of a single frame. The other makes the text of a whole run:
 * its inputs, its settings, a line for each chunk and last a digest of the sound.
 */
#include "director/film/manifests.h"

#include <sstream>

#include "base/sha256.h"

namespace zq::app {

using base::sha256::digest_text;

// The line carries its own line break, so lines written one after another form a manifest without
// separators.
std::string manifest_line(u64 frame, u32 tick, const base::sha256::Digest& pixels) {
  return std::to_string(frame) + " " + std::to_string(tick) + " " + digest_text(pixels) + "\n";
}

std::string run_manifest_text(const RunDescription& run, std::span<const ChunkSummary> chunks,
                              const base::sha256::Digest& pcm) {
  std::ostringstream text;
  text << "zaqmire director render\n"
       << "engine " << run.engine << "\n"
       << "script " << digest_text(run.script_sha256) << " " << run.script << "\n"
       << "recording " << digest_text(run.recording_sha256) << " " << run.recording << "\n"
       << "output " << run.width << "x" << run.height << " framerate " << decimal_text(run.framerate) << " tickrate "
       << decimal_text(run.tickrate) << "\n"
       << "ticks " << run.first_tick << " to " << run.end_tick << " (exclusive)\n"
       << "frames " << run.frames << "\n"
       << "chunks " << run.chunks << "\n";
  // Ranges here include both ends, unlike the exclusive end of the run's ticks: 50 frames from
  // frame 100 print as 100-149.
  for (const ChunkSummary& chunk : chunks) {
    text << "chunk " << chunk.index << " frames " << chunk.first_frame << "-" << chunk.last_frame() << " ticks "
         << chunk.first_tick << "-" << chunk.last_tick << " samples " << chunk.samples << " frames-sha256 "
         << digest_text(chunk.frames_sha256) << " pcm-sha256 " << digest_text(chunk.pcm_sha256) << "\n";
  }
  text << "pcm-sha256 " << digest_text(pcm) << "\n";
  return text.str();
}

}  // namespace zq::app
