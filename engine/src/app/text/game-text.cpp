/*
 * Connects the game's text drawing to a Runtime through hooks whose context is that Runtime. The
 * settings are worked out anew at each call, so a changed style needs no new installation.
 */
#include "app/text/game-text.h"

#include "app/frontend/frontend-view.h"
#include "app/runtime/runtime.h"
#include "app/settings/apply-settings.h"
#include "app/text/modern-fonts.h"

namespace zq::app {
namespace {

std::shared_ptr<const present::TextMask> text_mask(void*, std::string_view text, present::TextFace face, i32 scale,
                                                   i32 percent) {
  return modern_text_mask(text, face, present::face_pixel_size(face_base_size(face), scale, percent), false);
}

std::span<const u8> text_palette(void* program) {
  const FrontendView* view = static_cast<Runtime*>(program)->screen_view.get();
  // Without a screen view there is no palette, and the caller gets an empty span.
  return view ? std::span<const u8>{view->resources.palette} : std::span<const u8>{};
}

}  // namespace

TextHooks::~TextHooks() {
  // Hooks that have since been installed for another Runtime are left in place.
  if (installed_for && present::game_text_hooks().context == installed_for) present::set_game_text_hooks({});
}

void install_game_text_hooks(Runtime& runtime) {
  runtime.text_hooks.make().installed_for = &runtime;
  present::GameTextHooks hooks;
  hooks.context = &runtime;
  hooks.settings = [](void* program) { return game_text_settings(*static_cast<Runtime*>(program)); };
  hooks.text_mask = text_mask;
  hooks.palette = text_palette;
  present::set_game_text_hooks(hooks);
}

present::GameTextSettings game_text_settings(Runtime& runtime) {
  present::GameTextSettings settings;
  settings.style = game_text_style(runtime);
  // The modern style holds only while its fonts are open, whatever the player chose.
  settings.style.modern = settings.style.modern && modern_fonts_open();
  return settings;
}

std::string typed_game_text(Runtime& runtime, std::string_view text) {
  return present::encode_game_text(text, game_text_settings(runtime).utf8);
}

}  // namespace zq::app
