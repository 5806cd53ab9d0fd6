#include "audio/routing-report.h"

#include <cstdio>
#include <stdexcept>
#include <string_view>

#include "audio/routing-probe.h"
#include "platform/storage/files.h"

namespace zq::audio {
namespace {

// Members come in the order in which they are added.
class JsonObject {
 public:
  JsonObject& add(std::string_view key, std::string_view value) { return add_raw(key, quoted(value)); }
  JsonObject& add(std::string_view key, const char* value) { return add(key, std::string_view{value}); }
  JsonObject& add(std::string_view key, bool value) { return add_raw(key, value ? "true" : "false"); }
  JsonObject& add(std::string_view key, u64 value) { return add_raw(key, std::to_string(value)); }
  JsonObject& add(std::string_view key, f32 value) {
    char text[32];
    std::snprintf(text, sizeof text, "%g", static_cast<f64>(value));
    return add_raw(key, text);
  }
  template <class List, class Write>
  JsonObject& add_list(std::string_view key, const List& list, Write write) {
    std::string text = "[";
    for (const auto& element : list) text += (text.size() > 1 ? "," : "") + write(element);
    return add_raw(key, text + "]");
  }
  std::string text() const { return "{" + members_ + "}"; }

 private:
  static std::string quoted(std::string_view text) {
    constexpr char digits[] = "0123456789abcdef";
    std::string result = "\"";
    for (const char c : text) {
      if (const auto byte = static_cast<u8>(c); byte < 32) {
        result += "\\u00";
        result += digits[byte >> 4];
        result += digits[byte & 15];
        continue;
      }
      if (c == '"' || c == '\\') result += '\\';
      result += c;
    }
    return result + "\"";
  }
  JsonObject& add_raw(std::string_view key, std::string_view value) {
    if (!members_.empty()) members_ += ',';
    members_.append(quoted(key)).append(":").append(value);
    return *this;
  }

  std::string members_;
};

std::string start_text(const routing_probe::Start& start) {
  return JsonObject{}
      .add("route", start.route)
      .add("resource", start.resource)
      .add("decoded_frames", start.decoded_frames)
      .add("left_gain", start.left_gain)
      .add("right_gain", start.right_gain)
      .text();
}

std::string announcement_text(const routing_probe::Announcement& announcement) {
  return JsonObject{}
      .add("category", u64{announcement.category})
      .add("tick", u64{announcement.tick})
      .add("resource", announcement.resource)
      .text();
}

std::string stage_text(const routing_probe::Stage& stage) {
  return JsonObject{}
      .add("label", stage.label)
      .add("start_index", stage.start_index)
      .add("callbacks", stage.callbacks)
      .add("successful_submissions", stage.successful_submissions)
      .add("frames", stage.frames)
      .add("nonzero_frames", stage.nonzero_frames)
      .text();
}

std::string phase_text(const routing_probe::Phase& phase) {
  return JsonObject{}
      .add("label", phase.label)
      .add("stream_only_window", phase.stream_only_window)
      .add("callbacks", phase.callbacks)
      .add("successful_submissions", phase.successful_submissions)
      .add("frames", phase.frames)
      .add("nonzero_frames", phase.nonzero_frames)
      .add("left_energy", phase.left_energy)
      .add("right_energy", phase.right_energy)
      .add_list("starts", phase.starts, start_text)
      .add_list("announcements", phase.announcements, announcement_text)
      .add_list("stages", phase.stages, stage_text)
      .text();
}

const char* state_of(const RoutingReport& report) {
  if (report.complete) return "complete";
  return report.failure.empty() ? "in-progress" : "failed";
}

}  // namespace

std::string routing_report_text(const RoutingReport& report) {
  return JsonObject{}
             .add("schema", "quiet-native-audio-routing-v2")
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
             .add_list("phases", routing_probe::phases(), phase_text)
             .text() +
         "\n";
}

void write_routing_report(const std::filesystem::path& file, const RoutingReport& report) {
  std::FILE* stream = platform::open_file(file, "wb");
  if (!stream) throw std::runtime_error("audio routing check: cannot create report");
  const std::string text = routing_report_text(report);
  const bool written = std::fwrite(text.data(), 1, text.size(), stream) == text.size();
  if (std::fclose(stream) != 0 || !written) throw std::runtime_error("audio routing check: incomplete report");
}

}  // namespace zq::audio
