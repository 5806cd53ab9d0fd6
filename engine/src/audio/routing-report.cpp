/*
 * Builds one JSON object from a RoutingReport and the probe's phases, and writes it to a file.
 * Each phase becomes a nested line, and its starts, announcements and stages become lines within
 * that, through transform views over the small functions for each type. The probe is read when the
 * text is built, so whatever is recorded later is not in it.
 */
#include "audio/routing-report.h"

#include <cstdio>
#include <ranges>
#include <stdexcept>

#include "audio/routing-probe.h"
#include "base/json-line.h"
#include "platform/storage/files.h"

namespace zq::audio {
namespace {

using base::JsonLine;
using std::views::transform;

constexpr int digits = 6;

JsonLine start_line(const routing_probe::Start& start) {
  JsonLine line{digits};
  line.add("route", start.route)
      .add("resource", start.resource)
      .add("decoded_frames", start.decoded_frames)
      .add("left_gain", start.left_gain)
      .add("right_gain", start.right_gain);
  return line;
}

JsonLine announcement_line(const routing_probe::Announcement& announcement) {
  JsonLine line{digits};
  // Widened from a byte, so that it is added as a number and cannot pass for a character.
  line.add("category", u32{announcement.category})
      .add("tick", announcement.tick)
      .add("resource", announcement.resource);
  return line;
}

JsonLine stage_line(const routing_probe::Stage& stage) {
  JsonLine line{digits};
  line.add("label", stage.label)
      .add("start_index", stage.start_index)
      .add("callbacks", stage.callbacks)
      .add("successful_submissions", stage.successful_submissions)
      .add("frames", stage.frames)
      .add("nonzero_frames", stage.nonzero_frames);
  return line;
}

JsonLine phase_line(const routing_probe::Phase& phase) {
  JsonLine line{digits};
  line.add("label", phase.label)
      .add("stream_only_window", phase.stream_only_window)
      .add("callbacks", phase.callbacks)
      .add("successful_submissions", phase.successful_submissions)
      .add("frames", phase.frames)
      .add("nonzero_frames", phase.nonzero_frames)
      .add("left_energy", phase.left_energy)
      .add("right_energy", phase.right_energy)
      .add("starts", transform(phase.starts, start_line))
      .add("announcements", transform(phase.announcements, announcement_line))
      .add("stages", transform(phase.stages, stage_line));
  return line;
}

const char* state_of(const RoutingReport& report) {
  // Complete wins over a failure text; without either the check counts as still in progress, which
  // is what a report written midway says.
  if (report.complete) return "complete";
  return report.failure.empty() ? "in-progress" : "failed";
}

}  // namespace

std::string routing_report_text(const RoutingReport& report) {
  JsonLine line{digits};
  // phases() returns a copy, taken under the probe's lock; the view takes that copy over, and it
  // lives until the whole expression, with text(), is done.
  return line.add("schema", "quiet-native-audio-routing-v2")
             .add("driver", "dummy")
             .add("state", state_of(report))
             .add("failure", report.failure)
             .add("fifty_briefings", report.fifty_briefings)
             .add("response_queue_priority", report.response_queue_priority)
             .add("sound_test_pointer", report.sound_test_pointer)
             .add("spatial_mix", report.spatial_mix)
             .add("music_categories", report.music_categories)
             .add("sound_test_cue", report.sound_test_cue)
             .add("sound_test_resource", report.sound_test_resource)
             .add("battle_sound_resource", report.battle_sound_resource)
             .add("listening_accepted", false)  // only a person can say
             .add("physical_audio_accepted", false)
             .add("phases", transform(routing_probe::phases(), phase_line))
             .text() +
         "\n";
}

void write_routing_report(const std::filesystem::path& file, const RoutingReport& report) {
  std::FILE* stream = platform::open_file(file, "wb");
  if (!stream) throw std::runtime_error("audio routing check: cannot create report");
  const std::string text = routing_report_text(report);
  const bool written = std::fwrite(text.data(), 1, text.size(), stream) == text.size();
  // fclose stands first in the test so that the stream is closed even after a short write. Its own
  // result counts too, as buffered bytes may be written out only then.
  if (std::fclose(stream) != 0 || !written) throw std::runtime_error("audio routing check: incomplete report");
}

}  // namespace zq::audio
