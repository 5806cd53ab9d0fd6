// The registry of screens, of the layers over them, and of the services that the front end's states ask for.
#pragma once

#include <array>
#include <vector>

#include "base/numbers.h"
#include "ui/screens/screen.h"

namespace zq {
class AssetStore;
struct World;
}  // namespace zq
namespace zq::present::world_renderer {
struct Surface;
}
namespace zq::ui::frontend_state {
enum class Query : u32;
enum class Step : u32;
}  // namespace zq::ui::frontend_state

namespace zq::app {

class Runtime;
struct RuntimeServices;

enum class ScreenInputKind : u8 { key_down, key_up, text, motion, button_down, button_up, wheel };

struct ScreenInput {
  ScreenInputKind kind = ScreenInputKind::key_down;
  u8 button = 0;
  u8 clicks = 0;
  u16 modifiers = 0;
  i32 key = 0;
  f32 x = 0, y = 0;  // in the frame's coordinates
  f32 wheel = 0;
  const char* text = nullptr;
};

// Built anew for every call.
struct ScreenContext {
  Runtime* runtime = nullptr;
  const RuntimeServices* services = nullptr;
  AssetStore* assets = nullptr;
  present::world_renderer::Surface* frame = nullptr;
  World* match = nullptr;  // the running match
  const ScreenInput* input = nullptr;
  Screen screen = Screen::none;
};

using ScreenCallback = void (*)(const ScreenContext& context, void* user);
using ScreenInputCallback = i32 (*)(const ScreenContext& context, void* user);  // not 0: taken
using ScreenTextCallback = const char* (*)(const ScreenContext& context, void* user);

// Texts are borrowed and must outlive the registry. Every pointer may be null.
struct ScreenDesc {
  Screen id = Screen::none;
  const char* name = nullptr;
  const char* layout = nullptr;  // in the game's folder of panels unless it has a slash
  const char* background = nullptr;
  const char* palette = nullptr;
  const char* sprites = nullptr;
  const char* shared_sprites = nullptr;
  ScreenTextCallback background_of = nullptr;  // decides instead of `background`
  ScreenCallback enter = nullptr;
  ScreenCallback leave = nullptr;
  ScreenInputCallback input = nullptr;
  ScreenCallback tick = nullptr;
  ScreenCallback draw = nullptr;
  void* user = nullptr;
};

// A layer over one screen or all. Higher orders are drawn later and see input earlier.
struct OverlayDesc {
  const char* name = nullptr;
  Screen screen = Screen::none;
  i16 order = 0;
  ScreenCallback attach = nullptr;  // once, when the whole registry is filled
  ScreenInputCallback input = nullptr;
  ScreenCallback tick = nullptr;
  ScreenCallback draw = nullptr;
  void* user = nullptr;

  bool operator==(const OverlayDesc&) const = default;
};

using QueryCallback = u32 (*)(const ScreenContext& context, void* user);

struct StepBinding {
  ui::frontend_state::Step step{};
  ScreenCallback callback = nullptr;
  void* user = nullptr;
};
struct QueryBinding {
  ui::frontend_state::Query query{};
  QueryCallback callback = nullptr;
  void* user = nullptr;
};

struct ScreenRegistry {
  std::array<ScreenDesc, 64> screens{};
  u32 screen_count = 0;
  std::array<OverlayDesc, 32> overlays{};  // by rising order
  u32 overlay_count = 0;
  std::array<StepBinding, 64> steps{};
  u32 step_count = 0;
  std::array<QueryBinding, 32> queries{};
  u32 query_count = 0;
  const char* rejected = nullptr;  // the first registration that was refused

  std::vector<OverlayDesc> extension_overlays;
  std::vector<OverlayDesc> overlays_aside;  // all overlays, while those of extensions are set aside
  bool main_menu_overlay_aside = false;
};

// Each answers whether the registry took it.
bool screen_register(ScreenRegistry& registry, const ScreenDesc& screen);
bool overlay_register(ScreenRegistry& registry, const OverlayDesc& overlay);
bool step_register(ScreenRegistry& registry, ui::frontend_state::Step step, ScreenCallback callback, void* user);
bool query_register(ScreenRegistry& registry, ui::frontend_state::Query query, QueryCallback callback, void* user);

const ScreenDesc* screen_find(const ScreenRegistry& registry, Screen screen);
const StepBinding* step_find(const ScreenRegistry& registry, ui::frontend_state::Step step);
const QueryBinding* query_find(const ScreenRegistry& registry, ui::frontend_state::Query query);

}  // namespace zq::app
