// Render probe: which renderer and which graphics card SDL gave us, and what that means.
#pragma once

#include <string>
#include <string_view>

#include "base/numbers.h"

struct SDL_Renderer;

namespace zq::platform::render_probe {

inline constexpr std::string_view software_renderer = "software";

enum class AdapterSource : u8 {
  not_read,  // the adapter was not asked
  software,  // SDL's software renderer has none
  unnamed,   // it was asked and gave no name
  named
};

struct AdapterFacts {
  std::string renderer{};
  std::string video_driver{};
  i64 max_texture_size = 0;        // largest side as SDL reports it, 0 when it does not
  u32 reported_texture_limit = 0;  // as the adapter itself reports it, or 0
  AdapterSource adapter_source = AdapterSource::not_read;
  std::string adapter{};
  std::string vendor{};
  u32 vendor_id = 0;  // PCI numbers
  u32 device_id = 0;
  bool reported_software = false;  // the adapter calls itself a software device
  bool under_wine = false;
  bool software_rasteriser = false;
  bool virtual_adapter = false;
};

enum class AdapterRead : u8 { query, skip };

// Fills what it can; true when that includes the adapter's name.
struct AdapterReader {
  void* context = nullptr;
  bool (*read)(void* context, AdapterFacts& facts) = nullptr;
};

enum class DeviceState : u8 { ready, lost, not_reset, no_answer };

AdapterFacts describe(SDL_Renderer* renderer, AdapterRead read);
// The rules alone, for values reported by any renderer.
AdapterFacts describe_reported(std::string_view renderer, std::string_view video_driver, i64 max_texture_size,
                               AdapterRead read, AdapterReader reader);
DeviceState device_state(SDL_Renderer* renderer);  // only a Direct3D 9 device answers
DeviceState device_state_from_result(i32 result);  // of Direct3D 9's cooperative level

// At most 255 bytes, whole characters, control characters as spaces, none of them at the ends.
std::string clean_name(std::string_view text);
void classify(AdapterFacts& facts);  // sets `software_rasteriser` and `virtual_adapter` from the rest

bool names_software_rasteriser(std::string_view adapter, u32 vendor_id, u32 device_id);
bool names_virtual_adapter(std::string_view adapter);
bool vendor_names_virtual_adapter(std::string_view vendor);
bool software_or_virtual(const AdapterFacts& facts);

// What is known of SDL's render drivers by their names.
bool adapter_needed(std::string_view driver);
bool reports_fixed_texture_limit(std::string_view driver);
bool capable_before_vista(std::string_view driver);
bool loses_device_in_ordinary_use(std::string_view driver);
bool vertical_sync_resets_device(std::string_view driver);
bool accelerated_tier_run(std::string_view driver);
bool untried_arm_processor();
bool native_window_framebuffer(std::string_view video_driver);

}  // namespace zq::platform::render_probe
