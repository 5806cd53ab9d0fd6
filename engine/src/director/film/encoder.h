// Encoder: ffmpeg, which makes video of frames and sound. What goes wrong throws std::runtime_error.
#pragma once

#include <filesystem>
#include <span>
#include <string>
#include <vector>

#include "formats/documents/script-document.h"
#include "platform/processes/child-process.h"

namespace zq::app {

struct EncoderSettings {
  bool enabled = true;
  std::string preset = "medium";
};
EncoderSettings encoder_settings_from_environment();

// The program's name comes first. Paths are made absolute: else "-a" would be an option, and "a:b" a protocol.
using EncoderArguments = std::vector<std::string>;
EncoderArguments encoder_probe_arguments();
EncoderArguments chunk_encoder_arguments(const std::filesystem::path& output, u32 width, u32 height,
                                         formats::zqscript::Decimal framerate, const std::string& preset);
EncoderArguments chunk_mux_arguments(const std::filesystem::path& video, const std::filesystem::path& audio,
                                     const std::filesystem::path& output);
EncoderArguments stitch_arguments(const std::filesystem::path& concat_list, const std::filesystem::path& audio,
                                  const std::filesystem::path& output);
// In full too: a name beside the list would be lost where a folder above it holds "#" or "?".
std::string concat_list_text(std::span<const std::filesystem::path> files);

void run_encoder(const EncoderArguments& arguments);  // to its end

// An encoder that is fed frames. It is waited for when this goes.
class EncoderPipe {
 public:
  explicit EncoderPipe(const EncoderArguments& arguments);
  void write(std::span<const u8> bytes);  // waits until it has taken them
  void finish();

 private:
  platform::ChildProcess process_;
};

}  // namespace zq::app
