/*
 * Lets the player edit a draft of the key bindings and puts it in use only after it has been
 * saved. begin takes a fresh draft and fills the form; from then on the form's callbacks drive the
 * changes through command. List rows and chooser entries both follow the order of commands(), so a
 * selection index is also a command index.
 */
#include "ui/controls/keyboard-panel.h"

#include <algorithm>
#include <utility>

#include "data/languages.h"
#include "ui/controls/keyboard-file.h"

namespace kry::controls {
namespace {

namespace forms = zq::platform::forms;

using zq::data::languages::interface_text;

constexpr int width = 784, height = 644;

// The texts that stay, in the player's language from the moment the panel is opened.
struct Text {
  int id;
  std::string_view english;
};
constexpr Text texts[] = {
    {KeyboardPanel::explanation,
     "Bindings apply in the battlefield. Modifiers move with the key, including Ctrl+A. Alt+Up/Down adjusts the camera "
     "angle; Alt+Home restores overhead."},
    {KeyboardPanel::assign_key, "Assign"},
    {KeyboardPanel::swap_keys, "Swap bindings"},
    {KeyboardPanel::reset_all, "Reset all"},
    {KeyboardPanel::cancel, "Cancel"},
    {KeyboardPanel::save, "Save controls"}};

// Puts "Alt" for the first "Option" in a label, so "Option+X" reads "Alt+X". A label without that
// word stays as it is.
std::string label_of(const Command& command) {
  constexpr std::string_view other_name = "Option";
  std::string label{interface_text(command.label)};
  const std::size_t at = label.find(other_name);
  return at == std::string::npos ? label : label.replace(at, other_name.size(), "Alt");
}

}  // namespace

KeyboardPanel::KeyboardPanel(std::filesystem::path file, std::string pending)
    : file_(std::move(file)),
      pending_(std::move(pending)),
      form_({.title = std::string{interface_text("Keyboard controls")},
             .w = width,
             .h = height,
             .min_w = 360,
             .min_h = 320,
             .only_shrinks = true}) {
  using forms::Kind;
  form_.add(explanation, Kind::label, {});
  forms::Control& table = form_.add(list, Kind::list, {});
  table.columns = {470, 125, 125};
  table.heads = {std::string{interface_text("Command family")}, std::string{interface_text("Default key")},
                 std::string{interface_text("Physical key")}};
  form_.add(chooser, Kind::choice, {});
  form_.add(assign_key, Kind::button, {});
  form_.add(swap_keys, Kind::button, {});
  form_.add(reset_all, Kind::button, {});
  form_.add(status, Kind::label, {});
  form_.add(cancel, Kind::button, {});
  form_.add(save, Kind::button, {}, {}, forms::default_button);
  // Both callbacks keep this panel's address, so the panel must not move while the form can call
  // them.
  form_.on_size = [this](int w, int h) { lay_out(w, h); };
  form_.on_command = [this](int id, forms::Notice) { command(id); };
  form_.focus(list);
}

void KeyboardPanel::begin() {
  if (form_.shown()) return;  // beside a running game it can be asked for again
  for (const Text& text : texts) form_.set_text(text.id, interface_text(text.english));
  draft_ = current_profile();
  std::vector<std::string> keys;  // as they are called now: the keyboard may be another one since the last time
  for (const Command& one : commands()) keys.push_back(key_label(one.scancode));
  // Has to come before refresh, which ends by selecting an entry in the chooser.
  form_.set_items(chooser, std::move(keys));
  refresh();
  form_.set_text(status, pending_.empty()
                             ? std::string{interface_text("Select a command family, then choose a physical key.")}
                             : pending_);
}

// A smaller screen takes from the height of the list, and makes everything narrower.
void KeyboardPanel::lay_out(int w, int h) {
  constexpr struct {
    int id;
    forms::Rect at;
  } places[] = {{explanation, {18, 16, 748, 50}},  {list, {18, 76, 748, 390}},       {chooser, {18, 482, 210, 26}},
                {assign_key, {244, 480, 110, 30}}, {swap_keys, {366, 480, 140, 30}}, {reset_all, {646, 480, 120, 30}},
                {status, {18, 526, 748, 56}},      {cancel, {500, 594, 120, 32}},    {save, {634, 594, 132, 32}}};
  // With a form 100 lower than the design, taken is 100: the list shrinks from 390 to 290, and
  // what starts below its top moves up, the chooser from 482 to 382. At half the width, an x of
  // 244 becomes 122.
  const int taken = height - h;
  for (const auto& [id, at] : places) {
    const bool below_list = at.y > 76;
    form_.place(id,
                {at.x * w / width, at.y - (below_list ? taken : 0), at.w * w / width, at.h - (id == list ? taken : 0)});
  }
}

void KeyboardPanel::command(int id) {
  if (id == list) follow_selection();
  if (id == assign_key || id == swap_keys) change(id == swap_keys);
  if (id == save) apply();
  // The draft needs no reset here, as begin replaces it at the next opening.
  if (id == cancel) form_.hide();
  if (id != reset_all) return;
  draft_ = defaults();
  refresh();
  form_.set_text(status, interface_text("Built-in defaults restored in this draft. Save controls applies the reset."));
}

void KeyboardPanel::refresh() {
  std::vector<std::string> rows;
  for (const Command& one : commands()) {
    rows.push_back(label_of(one) + '\t' + key_label(one.scancode) + '\t' +
                   key_label(physical_key(draft_, one.scancode)));
  }
  form_.set_items(list, std::move(rows));
  // Lifts a negative selection to the first row. follow_selection would otherwise turn it into a
  // huge index, and at would throw.
  form_.select(list, std::max(form_.at(list).selection, 0));
  follow_selection();
}

void KeyboardPanel::follow_selection() { choose(draft_.keys.at(static_cast<std::size_t>(form_.at(list).selection))); }

// The chooser has the keys in the order of the commands that own them.
void KeyboardPanel::choose(SDL_Scancode key) {
  // value throws when no command owns the key. A valid draft has only keys that commands own, so
  // the draft must stay valid.
  form_.select(chooser, static_cast<int>(assigned_to(defaults(), key).value()));
}

// Reads the chooser's index as a key by way of the defaults, the reverse of choose. When assign
// refuses, the draft is unchanged and the message goes to the status line.
void KeyboardPanel::change(bool swap) {
  const SDL_Scancode key = defaults().keys.at(static_cast<std::size_t>(form_.at(chooser).selection));
  std::string error;
  if (!assign(draft_, static_cast<std::size_t>(form_.at(list).selection), key, swap, error)) {
    return form_.set_text(status, error);
  }
  refresh();
  form_.set_text(status, interface_text("Binding changed in this draft. Save controls applies it to the game."));
}

void KeyboardPanel::apply() {
  std::string error;
  // The file comes first: if it can't be written, the running game keeps its bindings, and the
  // form stays open with the draft and the message.
  if (!save_profile(file_, draft_, error) || !set_profile(draft_, error)) return form_.set_text(status, error);
  pending_.clear();
  form_.hide();
}

}  // namespace kry::controls
