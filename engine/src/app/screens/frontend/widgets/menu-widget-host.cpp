/*
 * Lets the rules of the skirmish screen work on the open layout. The FrontendHosts methods find
 * gadgets by name and change their fields, or note frames, stages and images under that name in
 * the FrontendView; the free functions do the same for callers that hold only the runtime. A name
 * that is not in the layout is no error, and the change to the gadget is then skipped. Pointers to
 * gadgets hold only until the layout grows or shrinks, so they are looked up anew for each call.
 */
#include "app/screens/frontend/widgets/menu-widget-host.h"

#include <algorithm>
#include <stdexcept>

#include "app/core/options/options.h"
#include "app/core/painting/sprite-files.h"
#include "app/core/runtime/runtime.h"
#include "app/screens/frontend/frontend-hosts.h"
#include "app/screens/frontend/frontend-services.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/pictures/screen-composition.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/sound/sounds.h"
#include "assets/store/asset-store.h"
#include "data/mods/mod-profile.h"
#include "ui/gadgets/gadget-kinds.h"

namespace zq::app {
namespace {

using ui::frontend_renderer::SpriteSet;
using ui::gui_layout::ButtonFields;
using ui::gui_layout::Gadget;
using ui::gui_layout::LabelFields;

// There is a single menu at a time, so one constant serves as its handle and the methods that are
// given a handle ignore it.
constexpr front::MenuHandle open_menu{1};
// The first limit holds for gadgets added at run time; the second is the largest i16, the type in
// which widget_count answers.
constexpr std::size_t most_gadgets = 200, most_counted = 32'767;
constexpr char player_colors[] = "32xlogos", ally_icons[] = "ally icons";

// Gadgets that are neither button nor label are left as they are.
void set_caption(Gadget& gadget, const std::string& text) {
  if (auto* button = std::get_if<ButtonFields>(&gadget.fields)) button->text = text;
  if (auto* label = std::get_if<LabelFields>(&gadget.fields)) label->text = text;
}

// The button becomes as large as the sprite that draws it.
void link_slot_sprite(FrontendView& view, Gadget& gadget, std::string_view sprite) {
  const std::string& name = gadget.common.name;
  // The old link goes first, so a sprite that is not found leaves the gadget without an image
  // instead of with its former one.
  view.images_of.erase(name);
  const formats::gaf::Sequence* sequence = gaf_sequence(view.resources.sprites, sprite);
  if (!sequence) return;
  view.images_of[name] = {SpriteSet::screen, sequence->name};
  // A frame that was set earlier under this name decides the size, otherwise frame 0. If the
  // sequence has no such frame, the size given by the caller stays.
  const auto frame = view.frames_of.find(name);
  const std::size_t index = frame == view.frames_of.end() ? 0 : frame->second;
  if (index >= sequence->frames.size()) return;
  gadget.common.width = static_cast<i16>(sequence->frames[index].width);
  gadget.common.height = static_cast<i16>(sequence->frames[index].height);
}

}  // namespace

// The name must match exactly, and the first gadget that bears it wins. The pointer leads into the
// layout's own storage.
Gadget* widget(Runtime& runtime, std::string_view name) {
  auto& layout = frontend_view(runtime).resources.layout;
  const auto found = std::ranges::find_if(layout, [&](const Gadget& gadget) { return gadget.common.name == name; });
  return found == layout.end() ? nullptr : &*found;
}

// Null both for a missing gadget and for one that is not a button.
ButtonFields* button_widget(Runtime& runtime, std::string_view name) {
  Gadget* gadget = widget(runtime, name);
  return gadget ? std::get_if<ButtonFields>(&gadget->fields) : nullptr;
}

void grey_button(Runtime& runtime, std::string_view name) {
  if (ButtonFields* button = button_widget(runtime, name)) button->grayedout = true;
}

void set_widget_text(Runtime& runtime, std::string_view name, const std::string& text) {
  if (Gadget* gadget = widget(runtime, name)) set_caption(*gadget, text);
}

void set_button_status(Runtime& runtime, std::string_view name, i16 status) {
  Gadget* gadget = widget(runtime, name);
  ButtonFields* button = button_widget(runtime, name);
  // This one test covers both pointers, since a button is found only where the gadget exists.
  if (!button) return;
  // Buttons that share a non-zero assoc form a group in which one at most is on. With A on,
  // setting B to 1 first clears both and then sets B; setting B to 0 leaves A alone.
  if (status && gadget->common.assoc) {
    for (Gadget& other : frontend_view(runtime).resources.layout) {
      auto* fields = std::get_if<ButtonFields>(&other.fields);
      if (fields && other.common.assoc == gadget->common.assoc) fields->status = 0;
    }
  }
  // Must follow the loop, which clears this button too.
  button->status = status;
}

// The stage is kept twice, as the frame to draw and as the button's state. It has to fit a u8: 256
// would be stored as stage 0 but frame 256. The name is not looked up, so the entry can be made
// before its gadget exists.
void set_button_stage(Runtime& runtime, const std::string& name, i32 stage) {
  FrontendView& view = frontend_view(runtime);
  view.frames_of[name] = static_cast<u16>(stage);
  view.stages_of[name] = static_cast<u8>(stage);
}

void refresh_help_text(Runtime& runtime) {
  Gadget* line = widget(runtime, "HELPTEXT");
  if (!line) return;
  const auto& layout = frontend_view(runtime).resources.layout;
  const auto hovered = frontend_view(runtime).hovered_gadget;
  // The hovered index may be older than the layout, so it is checked against the present size;
  // with nothing hovered the line is emptied.
  set_caption(*line, hovered && *hovered < layout.size() ? translate_ui(layout[*hovered].common.help) : "");
}

void load_logo_textures(FrontendView& view, AssetStore& assets) {
  // Emptied first, so a file that is missing or cannot be parsed leaves no logos, and
  // color_frame_count then answers 0.
  view.logos = {};
  const auto file = assets.try_read("textures/logos.gaf");
  if (!file) return;
  auto parsed = formats::gaf::parse(file->bytes, formats::gaf::PixelData::decode, 65535);
  if (parsed) view.logos = std::move(*parsed.value);
}

// --- The skirmish screen ---

front::MenuHandle FrontendHosts::frontend_menu() { return open_menu; }
void FrontendHosts::clear_backbuffer() {}
front::MenuHandle FrontendHosts::load_menu(std::string_view layout) {
  // This host knows one layout only; another name is an error in the caller and not a case to fall
  // back from.
  if (layout != "SKIRMISH.GUI") throw std::runtime_error("unexpected skirmish layout");
  load(runtime, Screen::skirmish);
  return open_menu;
}
void FrontendHosts::install_event_callback(front::MenuHandle) {}
void FrontendHosts::load_background(std::string_view name) {
  // A string_view need not end in a zero, so the name is copied to a string before c_str is taken.
  load_named_background(runtime, std::string{name}.c_str());
  rebuild_surface(runtime);
}
// No function is registered; the view just notes how typed keys are to be read.
void FrontendHosts::install_input_callback() { frontend_view(runtime).typed_keys = TypedKeys::player_count_code; }
void FrontendHosts::set_input_enabled(bool enabled) { frontend_view(runtime).input_enabled = enabled; }
// Flags are added to those already set, and nothing here clears them.
void FrontendHosts::add_menu_flags(u32 flags) { frontend_view(runtime).menu_flags |= flags; }

i16 FrontendHosts::widget_count() {
  // Capped before the cast, since a larger size would come out as a negative count.
  return static_cast<i16>(std::min(frontend_view(runtime).resources.layout.size(), most_counted));
}
void FrontendHosts::set_widget_count(i16 count) {
  auto& layout = frontend_view(runtime).resources.layout;
  // Only ever shortens the layout. New slots are appended at the end, so going back to an earlier
  // count removes just them: 30 gadgets and 10 slots make 40, and a count of 30 leaves the first
  // 30.
  if (count >= 0 && static_cast<std::size_t>(count) < layout.size()) layout.resize(static_cast<std::size_t>(count));
}

void FrontendHosts::create_slot_widget(const front::skirmish_ui::SlotWidget& slot) {
  FrontendView& view = frontend_view(runtime);
  // Checked before anything is built, so a refused slot leaves the layout unchanged.
  if (view.resources.layout.size() >= most_gadgets) {
    throw std::runtime_error("dynamic skirmish widgets exceed the GUI's gadget capacity");
  }
  Gadget gadget;
  gadget.common.id = slot.picture ? ui::gui_layout::kinds::hot_surface : ui::gui_layout::kinds::button;
  gadget.common.name = slot.name;
  gadget.common.xpos = slot.x;
  gadget.common.ypos = slot.y;
  gadget.common.width = static_cast<i16>(slot.width);
  gadget.common.height = static_cast<i16>(slot.height);
  // Two halves packed into one word, the first in the low 16 bits: 1 and 2 give 0x20001.
  gadget.common.attribs = slot.attribs[0] | static_cast<u32>(slot.attribs[1]) << 16;
  gadget.common.active = 1;
  gadget.common.help = slot.help;
  // A picture becomes a plain hot surface, and its stages and sprite are ignored; set_image can
  // give it an image later.
  if (slot.picture) {
    gadget.fields = ui::gui_layout::HotSurfaceFields{};
  } else {
    ButtonFields button;
    button.stages = static_cast<u8>(slot.stages);
    gadget.fields = button;
    // Done while the gadget is still local, after the slot's size has been set, because a sprite
    // that is found replaces that size.
    if (!slot.sprite.empty()) link_slot_sprite(view, gadget, slot.sprite);
  }
  view.resources.layout.push_back(std::move(gadget));
}

// Without app:: the method would call itself without end.
std::string FrontendHosts::translate_ui(const std::string& text) { return app::translate_ui(text); }
void FrontendHosts::set_text(front::MenuHandle, const std::string& gadget, const std::string& text, i32) {
  set_widget_text(runtime, gadget, text);
}
void FrontendHosts::set_enabled(const std::string& gadget, bool enabled) {
  if (Gadget* found = widget(runtime, gadget)) found->common.active = enabled;
}
void FrontendHosts::set_button_stage(const std::string& gadget, i32 stage) {
  app::set_button_stage(runtime, gadget, stage);
}
void FrontendHosts::set_side_stage(const std::string& gadget, i32 side) {
  // The number of the side serves directly as the stage, so side 1 shows stage 1.
  app::set_button_stage(runtime, gadget, side);
}
void FrontendHosts::select_difficulty_label(const std::string& gadget, i32 status) {
  // Goes through set_button_status so that the other labels of the same group are switched off.
  set_button_status(runtime, gadget, static_cast<i16>(status));
}
data::match_rules::AiDifficultyNames FrontendHosts::difficulty_names() {
  // Without a mod profile the default names apply.
  return runtime.options.mod_profile ? runtime.options.mod_profile->match_rules.ai_difficulty_names
                                     : data::match_rules::AiDifficultyNames{};
}
void FrontendHosts::set_tooltip(const std::string& gadget, const std::string& text) {
  if (Gadget* found = widget(runtime, gadget)) found->common.help = text;
}

void FrontendHosts::set_image(const std::string& gadget, front::skirmish_ui::Sprite sprite, i32 frame) {
  // Leaves no entry for a gadget that is not there, unlike set_button_stage.
  if (!widget(runtime, gadget)) return;
  FrontendView& view = frontend_view(runtime);
  const bool color = sprite == front::skirmish_ui::Sprite::player_colors;
  view.frames_of[gadget] = static_cast<u16>(frame);
  // The image is noted with the set it comes from, as player colors lie in the separately loaded
  // logos and ally icons among the screen's own sprites.
  view.images_of[gadget] = {color ? SpriteSet::logos : SpriteSet::screen, color ? player_colors : ally_icons};
}
void FrontendHosts::set_image_frame(const std::string& gadget, i32 frame) {
  if (widget(runtime, gadget)) frontend_view(runtime).frames_of[gadget] = static_cast<u16>(frame);
}
std::optional<u16> FrontendHosts::team_icon_frame_count() {
  const auto* icons = gaf_sequence(frontend_view(runtime).resources.sprites, ally_icons);
  // No sequence at all is told apart from one without frames, which would answer 0.
  if (!icons) return std::nullopt;
  return static_cast<u16>(std::min<std::size_t>(icons->frames.size(), 65'535));
}
void FrontendHosts::zero_team_icon_frame_origin(u16) {}
i32 FrontendHosts::color_frame_count() {
  const auto* colors = gaf_sequence(frontend_view(runtime).logos, player_colors);
  return colors ? static_cast<i32>(colors->frames.size()) : 0;
}

void FrontendHosts::invalidate_menu() { rebuild_surface(runtime); }
void FrontendHosts::refresh_help_text() { app::refresh_help_text(runtime); }
std::string FrontendHosts::selected_widget_name(const front::main_menu::Event&) {
  const FrontendView& view = frontend_view(runtime);
  const auto& layout = view.resources.layout;
  // The cast is harmless for a negative index, because the test for at least 0 comes before the
  // result is used. With nothing selected the name is empty.
  const auto index = static_cast<std::size_t>(view.selected_gadget);
  return view.selected_gadget >= 0 && index < layout.size() ? layout[index].common.name : "";
}
i32 FrontendHosts::event_button(front::MenuHandle) { return frontend_view(runtime).last_button; }
void FrontendHosts::capture_input() {}
void FrontendHosts::play_ui_sound(std::string_view name, u32) { play_interface_sound(runtime, name); }
bool FrontendHosts::open_map_selection() {
  FrontendSession& session = frontend_session(runtime);
  session.map_modal = {};  // its screen may have been left by whoever steers the program
  // The map selection gets this object as its host and works on the session's own skirmish data,
  // not on a copy made here.
  return front::map_selection::open(session.map_modal, session.skirmish, *this);
}

}  // namespace zq::app
