/*
 * Connects the text drawing of the present layer to this program through a table of hooks.
 * install_game_text_hooks registers plain functions with the runtime as their context, and each
 * casts that pointer back to reach fonts, palette and recorded interface texts. The settings hook
 * decides per call between modern and classic text. TextHooks removes the table when it is
 * destroyed, so no hook is called with a runtime that is gone.
 */
#include "app/screens/text/game-text.h"

#include "app/core/runtime/runtime.h"
#include "app/core/text/interface-language.h"
#include "app/core/text/modern-fonts.h"
#include "app/match/battle-panels/loading-screen.h"
#include "app/match/hud/side-column/side-hud.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/pictures/presentation-screens.h"
#include "app/screens/settings/apply-settings.h"
#include "app/screens/settings/profile-layers.h"
#include "app/screens/text/interface-texts.h"
#include "data/mods/mod-profile.h"
#include "present/text/underlines.h"

namespace zq::app {
namespace {

// The pixel size comes from the face's base size, the drawing scale and the player's percentage
// together.
std::shared_ptr<const present::TextMask> text_mask(void* program, std::string_view text, present::TextFace face,
                                                   i32 scale, i32 percent) {
  return modern_text_mask(text, face, present::face_pixel_size(face_base_size(face), scale, percent),
                          modern_interface_typography(*static_cast<Runtime*>(program)));
}

// Picks the colours of the screen that is showing: the match, then the loading screen if it has a
// palette, then the frontend. The result is a view, not a copy, and is empty while no frontend
// view exists.
std::span<const u8> text_palette(void* program) {
  Runtime& runtime = *static_cast<Runtime*>(program);
  if (runtime.state.screen == Screen::match) return hud_look(runtime).palette;
  if (const auto loading = loading_palette(runtime.loading.get());
      runtime.state.screen == Screen::loading && !loading.empty())
    return loading;
  const FrontendView* view = runtime.screen_view.get();
  return view ? std::span<const u8>{screen_palette(view->resources)} : std::span<const u8>{};
}

// Null before the first frame.
InterfaceTexts* interface_texts(void* program) { return static_cast<Runtime*>(program)->interface_texts.get(); }

void connect_interface_texts(present::GameTextHooks& hooks) {
  hooks.observe_text = [](void* program, const present::TextCanvas& canvas, const present::TextLayers& layers, i32 x,
                          i32 y, Rgb colour, bool before) {
    if (auto* texts = interface_texts(program)) observe_interface_text(*texts, canvas, layers, x, y, colour, before);
  };
  // A mark is the number of texts recorded so far, so it names the place where the next one goes.
  // Callers take it before they draw and pass it back to move, drop or cover what came after.
  hooks.text_mark = [](void* program) {
    const auto* texts = interface_texts(program);
    return texts ? texts->paints.size() : 0;
  };
  hooks.move_text = [](void* program, std::size_t mark, i32 dx, i32 dy, bool keep) {
    auto* texts = interface_texts(program);
    // A mark at the end means that nothing was recorded since, so there is nothing to move.
    if (!texts || mark >= texts->paints.size()) return;
    // Without keep the later texts are dropped: with 5 recorded and a mark of 3, the first 3
    // remain.
    keep ? move_interface_text(*texts, mark, dx, dy) : texts->paints.resize(mark);
  };
  hooks.cover_text = [](void* program, std::size_t mark, const Rect32& area) {
    if (auto* texts = interface_texts(program)) cover_interface_text(*texts, mark, area);
  };
  hooks.transform_text = [](void* program, const present::TextCanvas& canvas, Rect32& rect, void* user,
                            present::GameTextHooks::RecolourFunction recolour) {
    if (auto* texts = interface_texts(program)) transform_interface_text(*texts, canvas, rect, user, recolour);
  };
}

}  // namespace

TextHooks::~TextHooks() {
  // The hooks are global, so they are cleared only if they still belong to this runtime; those
  // that another has installed since are left alone.
  if (installed_for && present::game_text_hooks().context == installed_for) {
    present::set_game_text_hooks({});
    present::set_underline_hook({});
  }
}

void install_game_text_hooks(Runtime& runtime) {
  // Noted for the destructor, which compares it with the context of the hooks in place.
  runtime.text_hooks.make().installed_for = &runtime;
  present::GameTextHooks hooks;
  hooks.context = &runtime;
  hooks.settings = [](void* program) { return game_text_settings(*static_cast<Runtime*>(program)); };
  hooks.text_mask = text_mask;
  hooks.palette = text_palette;
  connect_interface_texts(hooks);
  present::set_game_text_hooks(hooks);
  // The underline hook is kept apart from the table but shares its context, which is why the
  // destructor clears both under one test.
  present::set_underline_hook(
      {&runtime, [](void* program, const present::TextCanvas& canvas, const Rect32& line, std::size_t letter) {
         if (auto* texts = interface_texts(program)) underline_interface_text(*texts, canvas, line, letter);
       }});
}

// True while a menu or loading presentation exists, unless classic_text asks for the old look.
bool modern_interface_typography(const Runtime& runtime) {
  const PresentationScreens* screens = runtime.presentations.get();
  const TextHooks* hooks = runtime.text_hooks.get();
  return screens && (screens->menu || screens->loading) && !(hooks && hooks->classic_text);
}

// Both flags count: a mod that turns on text rendering without unicode keeps the game's own
// encoding.
bool game_text_utf8(const Runtime& runtime) {
  const auto& rule = ui_rules(runtime).text_rendering;
  return rule.on && rule.unicode;
}

present::GameTextSettings game_text_settings(Runtime& runtime) {
  present::GameTextSettings settings;
  settings.style = game_text_style(runtime.settings.get(), runtime.options);
  const bool interface = modern_interface_typography(runtime);
  // The interface turns modern text on even where the player's style has it off, but neither can
  // without open fonts.
  settings.style.modern = (settings.style.modern || interface) && modern_fonts_open();
  // Read after the line above, so with no fonts open this is false too.
  settings.modern_interface = interface && settings.style.modern;
  settings.utf8 = game_text_utf8(runtime);
  // German writes nouns with a capital letter.
  settings.noun_capitals = shown_language(runtime).tag == "de";
  return settings;
}

// Uses the same rule as the utf8 setting above, so text is encoded the way the drawing code will
// read it.
std::string typed_game_text(Runtime& runtime, std::string_view text) {
  return present::encode_game_text(text, game_text_utf8(runtime));
}

}  // namespace zq::app
