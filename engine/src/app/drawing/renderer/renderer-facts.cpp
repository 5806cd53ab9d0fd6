/*
 * Turns what the render probe reports into a texture limit that can be relied on and into one line
 * for the log. describe_game_renderer() gathers the facts, and the other functions only read them.
 */
#include "app/drawing/renderer/renderer-facts.h"

#include <algorithm>
#include <cstdio>
#include <limits>

#include "platform/environment.h"

namespace zq::app {

using namespace platform::render_probe;

u32 corrected_texture_limit(const AdapterFacts& facts) {
  constexpr u32 sure_limit = 8192;
  const u32 reported = static_cast<u32>(std::clamp<i64>(facts.max_texture_size, 0, std::numeric_limits<u32>::max()));
  if (!reports_fixed_texture_limit(facts.renderer)) return reported;
  const u32 adapter = facts.reported_texture_limit;
  // From here on the reported number alone isn't enough, and the smaller known limit wins. With no
  // adapter limit, a reported 16384 gives 8192 and 4096 stays 4096; an adapter limit of 16384 with
  // nothing reported gives 16384.
  if (adapter) return reported ? std::min(adapter, reported) : adapter;
  return reported ? std::min(reported, sure_limit) : sure_limit;
}

AdapterFacts describe_game_renderer(SDL_Renderer* renderer, bool read_adapter) {
  // A variable that is set but empty counts as naming no driver.
  const bool driver_named = !platform::environment_value("SDL_RENDER_DRIVER").value_or("").empty();
  return describe(renderer, read_adapter || !driver_named ? AdapterRead::query : AdapterRead::skip);
}

std::string stats_adapter_name(const AdapterFacts& facts) {
  if (facts.adapter_source == AdapterSource::unnamed) return "unknown adapter";
  return facts.adapter_source == AdapterSource::named ? facts.adapter : "";
}

std::string graphics_log_line(const AdapterFacts& facts, std::string_view tier) {
  std::string line = facts.renderer;
  if (!facts.video_driver.empty()) line += " on " + facts.video_driver;
  if (const std::string adapter = stats_adapter_name(facts); !adapter.empty()) line += " (" + adapter + ")";
  const u32 limit = corrected_texture_limit(facts);
  line += limit ? ", textures up to " + std::to_string(limit) : ", textures of any size";
  return line.append("; ").append(tier);
}

void log_graphics(std::string_view line) {
  std::printf("zaqmire: graphics: %.*s\n", static_cast<int>(line.size()), line.data());
  std::fflush(stdout);
}

}  // namespace zq::app
