/*
 * Loads the layout of a team panel and ties its gadgets to a list of numbers, which the rules of
 * these panels read and write through callbacks. Loading starts a new session with one value for
 * each entry of the layout, so a place found by name serves for both. Writing a value changes
 * nothing on the screen: the presenting step later copies the values into the records of the drawn
 * dialog, as logos, sign pictures, button stages or button states.
 */
#include "app/match/menus/team-gadgets.h"

#include "app/core/runtime/runtime-of.h"
#include "app/core/runtime/runtime.h"
#include "app/match/menus/match-menus.h"
#include "app/screens/frontend/match-dialogs.h"
#include "base/ascii.h"
#include "ui/dialogs/dialog-art.h"
#include "ui/dialogs/dialog-kinds.h"
#include "ui/dialogs/dialog-panel.h"

namespace zq::app {
namespace {

namespace dialogs = ui::frontend_dialogs;
namespace layout = ui::gui_layout;
using dialogs::Dialog;
using ui::gui_input::GadgetRecord;

// The place must come from a search that succeeded, since -1 would turn into a huge index here.
layout::Gadget& gadget_at(void* user, i32 place) {
  return team_dialog(runtime_of(user).menus.make()).resources.layout[static_cast<std::size_t>(place)];
}
i32& value_at(void* user, i32 place) { return team_session(runtime_of(user)).values[static_cast<std::size_t>(place)]; }

// Place 0 is skipped, as it holds the panel's header. The first match wins, and -1 stands for
// none.
i32 find_gadget(Runtime& runtime, std::string_view name) {
  const auto& gadgets = team_dialog(runtime.menus.make()).resources.layout;
  for (std::size_t i = 1; i < gadgets.size(); ++i) {
    if (base::same_letters(gadgets[i].common.name, name)) return static_cast<i32>(i);
  }
  return -1;
}

// Null for a gadget that is no sign.
const char* sign_pictures(std::string_view gadget) {
  // The prefix decides, so ALLY0 and ALLY7 share one sequence of pictures, and the value of each
  // picks the frame.
  if (gadget.starts_with("ALLY") || gadget.starts_with("LIVEALLY")) return "ALLYx";
  return gadget.starts_with("TEAMICONS") ? "TEAMICONSx" : nullptr;
}

// Signs don't go through their pictures by themselves, and logos are no buttons.
void prepare_signs(Dialog& dialog) {
  for (layout::Gadget& gadget : dialog.resources.layout) {
    if (sign_pictures(gadget.common.name)) gadget.common.attribs &= ~layout::attrib::art_cycle;
    if (!gadget.common.name.starts_with("LOGO")) continue;
    // Kind and fields change together, because the presenting step writes a sprite into the hot
    // surface of these records.
    gadget.common.id = layout::kinds::hot_surface;
    gadget.fields = layout::HotSurfaceFields{};
    gadget.common.width = gadget.common.height;  // it was given the width of a button's face
  }
}

// Places below 0 count from the right and the lower edge of the interface.
void place_from_edges(Dialog& dialog) {
  // An x of -100 becomes 540; 0 and above stay as they are.
  if (dialog.x < 0) dialog.x = static_cast<i16>(dialog.x + 640);
  if (dialog.y < 0) dialog.y = static_cast<i16>(dialog.y + 480);
}

const Sprite* logo(i32 colour) {
  const auto& renderer = dialogs::current_dialog_art()->renderer;
  const present::GafSprites* logos = renderer.load_gaf(renderer.user, "textures/logos.gaf");
  return logos ? present::gaf_frame(find_gaf_sequence(*logos, "32xlogos"), colour) : nullptr;
}

void show_sign(const ui::gui_input::GadgetPanel& panel, GadgetRecord& sign, const char* pictures, i32 value) {
  // The panel's own art goes before the default art, and a file counts only if it holds this very
  // frame. When neither does, the sign keeps what it showed.
  const present::GafSprites* const files[] = {panel.owner->records[0].header.panel_art, panel.default_art};
  for (const present::GafSprites* file : files) {
    const present::GafSequence* sequence = file ? find_gaf_sequence(*file, pictures) : nullptr;
    const Sprite* sprite = present::gaf_frame(sequence, value);
    if (!sprite) continue;
    sign.button.art = sequence;
    sign.button.art_frame = static_cast<u8>(value);
    sign.button.grayed = 0;  // it looks the same; the dialog refuses its press
    sign.width = static_cast<i16>(sprite->width);
    sign.height = static_cast<i16>(sprite->height);
    return;
  }
}

}  // namespace

Dialog* load_team_panel(Runtime& runtime, TeamPanelKind kind, const char* file, u32 flags) {
  // Read before the match is held, so that a failed load can put the flag back.
  const bool was_shown = match_menu_shown(runtime);
  MatchMenus& menus = hold_match_for_menu(runtime);
  Dialog* dialog = open_menu_panel(runtime, file, flags);
  if (!dialog) {
    menus.shown = was_shown;
    return nullptr;
  }
  // Wipes what was set on the panel below, because all team panels share one session. A failed
  // load has returned by now and leaves the old session whole.
  menus.team = {};
  menus.team.kind = kind;
  menus.team.values.resize(dialog->resources.layout.size());
  prepare_signs(*dialog);
  place_from_edges(*dialog);
  // The values fit only the layout of the last dialog, so nothing is presented when another one
  // lies on top.
  dialog->on_open = [&runtime, dialog](ui::gui_input::GadgetPanel&) {
    if (dialog == &team_dialog(runtime.menus.make())) present_team_panel(runtime.menus.make());
  };
  return dialog;
}

Dialog& team_dialog(const MatchMenus& menus) { return dialogs::open_dialogs()[menus.end - 1]; }
TeamPanelSession& team_session(Runtime& runtime) { return runtime.menus.make().team; }

ui::hud::PanelControls team_panel_controls(Runtime& runtime) {
  ui::hud::PanelControls controls;
  // The callbacks capture nothing and find the runtime through this pointer, so it must outlive
  // the controls.
  controls.user_data = &runtime;
  controls.find = [](void* user, const char* name) { return find_gadget(runtime_of(user), name); };
  controls.get_value = [](void* user, i32 place) { return value_at(user, place); };
  controls.set_value = [](void* user, i32 place, i32 value) { value_at(user, place) = std::max(value, 0); };
  controls.set_text = [](void* user, i32 place, const char* text) {
    set_dialog_name(team_dialog(runtime_of(user).menus.make()), gadget_at(user, place).common.name, text);
  };
  controls.set_active = [](void* user, i32 place, i32 active) { gadget_at(user, place).common.active = active != 0; };
  controls.set_disabled = [](void* user, i32 place, bool grey) {
    // Gadgets other than buttons have no such field and are left alone.
    if (auto* button = std::get_if<layout::ButtonFields>(&gadget_at(user, place).fields)) button->grayedout = grey;
  };
  // Later searches and the choice of sign pictures go by the new name.
  controls.rename = [](void* user, i32 place, const char* name) { gadget_at(user, place).common.name = name; };
  return controls;
}

ui::hud::HudEvents team_panel_events() {
  return {.play = [](void*, const char* sound) { dialogs::dialog_play_sound(sound); }};
}

ui::hud::TeamPanelHost team_host(Runtime& runtime) {
  ui::hud::TeamPanelHost host{.user_data = &runtime};
  call_hook_or_raise(runtime.extension, &Extension::team_panel_host, runtime, host);
  return host;
}

bool team_box_ticked(Runtime& runtime, std::string_view box) {
  const i32 place = find_gadget(runtime, box);
  // A layout without this box counts as not ticked.
  return place >= 0 && value_at(&runtime, place) != 0;
}

void tick_team_box(Runtime& runtime, std::string_view box, bool ticked) {
  if (const i32 place = find_gadget(runtime, box); place >= 0) value_at(&runtime, place) = ticked;
}

void present_team_panel(const MatchMenus& menus) {
  Dialog& dialog = team_dialog(menus);
  const std::vector<i32>& values = menus.team.values;
  // Until the dialog is drawn, the values just wait in the session.
  if (!dialog.live || !dialog.live->drawn) return;
  ui::gui_input::GadgetPanel& panel = dialog.live->panel;
  for (std::size_t i = 1; i < values.size(); ++i) {
    GadgetRecord& record = panel.owner->records[i];
    const std::string& name = dialog.resources.layout[i].common.name;
    if (name.starts_with("LOGO")) record.hot_surface.sprite = logo(values[i]);
    if (record.kind != layout::kinds::button) continue;
    if (const char* pictures = sign_pictures(name)) {
      show_sign(panel, record, pictures, values[i]);
    } else if (record.button.stages) {
      // The stage goes both to the record and to the dialog's own list, so that the two agree.
      record.button.stage = dialog.stages[i] = static_cast<u8>(values[i]);
    } else {
      record.button.status = static_cast<i16>(values[i]);
    }
  }
}

}  // namespace zq::app
