/*
 * Reads a resource from the asset store, lets SDL decode it as WAV and converts it to 16-bit
 * samples at the mixer's rate. Each step that fails ends load_converted with false and a reason in
 * `error`. The size limit is checked before the conversion, so an oversized result is not built.
 */
#include "audio/wav-resource.h"

#include <SDL3/SDL.h>

#include <exception>
#include <memory>
#include <optional>

#include "assets/store/asset-store.h"
#include "assets/store/host-paths.h"
#include "audio/output/sample-conversion.h"

namespace zq::audio {
namespace {

// SDL's other encodings, such as the big-endian ones, have no counterpart here, and load_converted
// refuses them.
std::optional<SampleFormat> format_of(SDL_AudioFormat format) {
  switch (format) {
    case SDL_AUDIO_U8:
      return SampleFormat::unsigned8;
    case SDL_AUDIO_S16LE:
      return SampleFormat::signed16;
    case SDL_AUDIO_S32LE:
      return SampleFormat::signed32;
    case SDL_AUDIO_F32LE:
      return SampleFormat::float32;
    default:
      return std::nullopt;
  }
}

bool refuse(std::string& error, std::string reason) {
  error = std::move(reason);
  return false;
}

// A damaged archive is no reason to stop the game, only to stay silent.
std::optional<AssetData> read_resource(const AssetStore& store, std::string_view resource, std::string& error) {
  try {
    if (auto file = store.try_read(resource)) return file;
    error = "asset not found: " + normalized_path(resource);
  } catch (const std::exception& e) {
    error = e.what();
  }
  return std::nullopt;
}

}  // namespace

bool load_converted(const AssetStore& store, std::string_view resource, u64 most_bytes, ConvertedSound& sound,
                    std::string& error) {
  const auto file = read_resource(store, resource, error);
  if (!file) return false;

  SDL_AudioSpec spec{};
  Uint8* samples = nullptr;
  Uint32 size = 0;
  // SDL reads straight from the file's bytes without copying them, so `file` must live until the
  // WAV is loaded.
  SDL_IOStream* stream = SDL_IOFromConstMem(file->bytes.data(), file->bytes.size());
  // `true` has SDL close the stream in either case, also when loading fails.
  if (!stream || !SDL_LoadWAV_IO(stream, true, &spec, &samples, &size)) return refuse(error, SDL_GetError());
  // From here on every return frees the samples that SDL allocated.
  const std::unique_ptr<Uint8, void (*)(void*)> owner{samples, SDL_free};

  const auto format = format_of(spec.format);
  if (!format) return refuse(error, "unsupported WAV sample format");
  // Also keeps the casts below within range: the channels fit a u8 and the rate is positive.
  if (spec.channels < 1 || spec.channels > 8 || spec.freq <= 0) {
    return refuse(error, "unsupported WAV channels or rate");
  }
  const StreamFormat decoded{*format, static_cast<u8>(spec.channels), static_cast<u32>(spec.freq)};
  if (converted_bytes(decoded, size) > most_bytes) {
    return refuse(error,
                  "the sound is too long to play: it converts to more than " + std::to_string(most_bytes) + " bytes");
  }
  const u32 channels = convert_for_mixer(decoded, {samples, size}, sound.pcm);
  if (channels == 0) return refuse(error, "unsupported WAV channels or rate");
  // The channel count is the converter's answer and may differ from that of the file.
  sound.format = {SampleFormat::signed16, static_cast<u8>(channels), mixer_rate};
  return true;
}

}  // namespace zq::audio
