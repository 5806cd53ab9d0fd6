/*
 * Turns what a renderer reports about itself and its graphics card into `AdapterFacts`, and
 * answers questions about SDL's render drivers from their names alone. `describe_reported` takes
 * the reported values, lets the caller's `AdapterReader` fill in the card, and then has `classify`
 * judge the whole, an order that must stay. The graphics system is reached through that reader
 * alone, so the rules also work on values that come from elsewhere.
 */
#include "platform/graphics/render-probe.h"

#include <algorithm>
#include <initializer_list>

#include "base/ascii.h"

namespace zq::platform::render_probe {
namespace {

constexpr std::size_t longest_name = 255;
constexpr std::string_view direct3d9 = "direct3d";

constexpr auto rasteriser_names = {"llvmpipe",
                                   "softpipe",
                                   "lavapipe",
                                   "swrast",
                                   "software rasterizer",
                                   "swiftshader",
                                   "gdi generic",
                                   "apple software renderer",
                                   "microsoft basic render driver"};

// Looks for each name anywhere in the text, so "llvmpipe (LLVM, 256 bits)" matches "llvmpipe".
// Just the text is put in lower case: a name with a capital in the list could not match.
bool names_one_of(std::string_view text, std::initializer_list<const char*> names) {
  const std::string lowered = base::lower(text);
  return std::any_of(names.begin(), names.end(), [&](const char* name) { return lowered.find(name) != lowered.npos; });
}

bool names_rasteriser_itself(std::string_view adapter, u32 vendor_id, u32 device_id) {
  // The pair of numbers finds this device even when its name is empty or worded differently.
  const bool basic_render_device = vendor_id == 0x1414 && device_id == 0x8c;
  return basic_render_device || names_one_of(adapter, rasteriser_names);
}

// What the reader wrote stays in `facts` even when it returns false. A name counts as given when
// the reader says so and something is left after cleaning, so a name of spaces alone ends as
// `unnamed`.
void read_adapter_name(AdapterFacts& facts, AdapterReader reader) {
  const bool named = reader.read && reader.read(reader.context, facts);
  facts.adapter = clean_name(facts.adapter);
  facts.vendor = clean_name(facts.vendor);
  facts.adapter_source = named && !facts.adapter.empty() ? AdapterSource::named : AdapterSource::unnamed;
}

}  // namespace

AdapterFacts describe_reported(std::string_view renderer, std::string_view video_driver, i64 max_texture_size,
                               AdapterRead read, AdapterReader reader) {
  AdapterFacts facts;
  facts.renderer = clean_name(renderer);
  facts.video_driver = clean_name(video_driver);
  facts.max_texture_size = max_texture_size;
  // The software renderer has no card to ask, so the reader is not called even for `query`. With
  // `skip` and another renderer the source stays `not_read`.
  if (facts.renderer == software_renderer) {
    facts.adapter_source = AdapterSource::software;
  } else if (read == AdapterRead::query) {
    read_adapter_name(facts, reader);
  }
  // Must follow the reader, since it judges the names, numbers and software flag that the reader
  // fills in.
  classify(facts);
  return facts;
}

// Not called by the engine.
DeviceState device_state_from_result(i32 result) {
  constexpr u32 device_lost = 0x88760868, device_not_reset = 0x88760869;
  // The failure codes have the top bit set and arrive as negative numbers: 0x88760868 comes in as
  // -2005530520. The cast brings them back to the form of the constants.
  switch (static_cast<u32>(result)) {
    case 0:
      return DeviceState::ready;
    case device_lost:
      return DeviceState::lost;
    case device_not_reset:
      return DeviceState::not_reset;
    default:
      return DeviceState::no_answer;
  }
}

std::string clean_name(std::string_view text) {
  // After the cut the size steps back while the first byte left out continues a character. With a
  // two-byte letter at bytes 254 and 255, the size goes from 255 to 254 and the letter is dropped
  // whole.
  std::size_t size = std::min(text.size(), longest_name);
  while (size > 0 && size < text.size() && (text[size] & 0xc0) == 0x80) --size;
  std::string name{text.substr(0, size)};
  for (char& c : name) {
    // Where `char` is signed, the bytes of letters beyond ASCII are negative; without the cast
    // they would pass as control characters and become spaces.
    if (static_cast<u8>(c) < 32 || c == 127) c = ' ';
  }
  // Trimming comes after the replacement, so control characters at the ends go too. A name with
  // nothing but spaces becomes empty.
  const auto begin = name.find_first_not_of(' ');
  return begin == name.npos ? "" : name.substr(begin, name.find_last_not_of(' ') + 1 - begin);
}

// Both flags are written anew from the other fields, so it can be called again after `facts` has
// changed.
void classify(AdapterFacts& facts) {
  facts.software_rasteriser = facts.renderer == software_renderer || facts.reported_software ||
                              names_rasteriser_itself(facts.adapter, facts.vendor_id, facts.device_id);
  facts.virtual_adapter = names_virtual_adapter(facts.adapter) || vendor_names_virtual_adapter(facts.vendor);
}

// Not called by the engine.
bool names_software_rasteriser(std::string_view adapter, u32 vendor_id, u32 device_id) {
  return names_rasteriser_itself(adapter, vendor_id, device_id) || names_virtual_adapter(adapter);
}

bool names_virtual_adapter(std::string_view adapter) {
  return names_one_of(adapter, {"virtualbox", "vmware", "svga3d", "chromium"});
}

bool vendor_names_virtual_adapter(std::string_view vendor) { return names_one_of(vendor, {"humper"}); }

// Not called by the engine.
bool software_or_virtual(const AdapterFacts& facts) {
  return facts.under_wine || facts.software_rasteriser || facts.virtual_adapter;
}

bool adapter_needed(std::string_view driver) { return driver == "direct3d12" || driver == "vulkan" || driver == "gpu"; }
bool reports_fixed_texture_limit(std::string_view driver) { return driver == "gpu" || driver == "vulkan"; }
bool capable_before_vista(std::string_view driver) { return driver == direct3d9; }
bool loses_device_in_ordinary_use(std::string_view driver) { return driver == direct3d9; }
bool vertical_sync_resets_device(std::string_view driver) { return driver == direct3d9; }
bool accelerated_tier_run(std::string_view driver) {
  return driver == "direct3d11" || driver == "opengl" || driver == "opengles2" || driver == "vulkan";
}
bool untried_arm_processor() { return false; }

bool native_window_framebuffer(std::string_view video_driver) {
  for (const char* name : {"windows", "x11", "dummy", "offscreen"}) {
    if (base::same_letters(video_driver, name)) return true;
  }
  return false;
}

}  // namespace zq::platform::render_probe
