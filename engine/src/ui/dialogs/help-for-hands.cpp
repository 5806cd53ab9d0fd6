/*
 * Builds the rows of help for gamepads and for touch, without keeping anything between calls. For
 * a gamepad, a table of actions is matched with the player's current mapping: an action that has a
 * chord there becomes a row, with the chord put into words in the style of the pad's glyphs. For
 * fingers, the rows are fixed. Both answer the same kind of lines as the keyboard help, a key and
 * its description.
 */
#include "ui/dialogs/help-for-hands.h"

#include "ui/touch/hud-texts.h"

namespace zq::ui::frontend_dialogs {
namespace {

using pad_controls::Action;

// The argument goes to the chord lookup along with the action, for actions that come in numbered
// variants; the squad row asks for number 1 and the others for 0.
struct PadLine {
  Action action;
  const char* description;
  u8 arg = 0;
};
// Rows appear in this order. Two actions may share a description, as clear and order_click do:
// each gets its own row when the mapping has a chord for both.
constexpr PadLine pad_lines[] = {{Action::click, "Select or order. Held: draw a frame"},
                                 {Action::clear, "Put a command away, then the selection"},
                                 {Action::order_click, "Put a command away, then the selection"},
                                 {Action::order_ring, "Held: orders. The right stick aims"},
                                 {Action::build_ring, "Held: what can be built"},
                                 {Action::queue_toggle, "Tapped: queue the next orders, or no more"},
                                 {Action::add_toggle, "Tapped: add to the selection, or no more"},
                                 {Action::stop, "Stop the selected units"},
                                 {Action::same_type, "Select all of this kind"},
                                 {Action::select_sheet, "More ways to select"},
                                 {Action::centre, "Center on selection or your commander"},
                                 {Action::follow, "Follow the selected unit"},
                                 {Action::zoom_in, "Zoom in. The other way zooms out"},
                                 {Action::info, "Show details of the pointed unit or item"},
                                 {Action::group, "Squad 1, others 2 to 8. Held: make it", 1},
                                 {Action::reported_unit, "Visit the next unit in the message log"},

                                 {Action::game_menu, "Open or resume the pause menu"},
                                 {Action::pause, "Pause the simulation without a menu"},
                                 {Action::faster, "Increase game speed when permitted"},
                                 {Action::slower, "Decrease game speed when permitted"},
                                 {Action::resources, "Everybody's scores, not in campaigns"},
                                 {Action::chat, "Write to the other players"},
                                 {Action::tab_key, "With other players: allies, control"},
                                 {Action::h_or_back_tab, "With other players: share with them"},
                                 {Action::console_key, "Show or hide health bars"},
                                 {Action::screenshot, "Take a screenshot"}};

}  // namespace

// The two stick rows come first and don't depend on the chords; left_handed swaps their names. A
// mapping with chords for three of the table's rows thus gives five lines.
std::vector<HelpLine> help_for_pads(const pad_controls::MapContext& map, pad_controls::GlyphStyle style) {
  std::vector<HelpLine> lines{{map.left_handed ? "Right stick" : "Left stick", "Move the view"},
                              {map.left_handed ? "Left stick" : "Right stick", "Move the pointer"}};
  for (const PadLine& line : pad_lines) {
    // Looked up anew on each call, so the help follows a changed mapping. An action without a
    // chord is left out, not shown with an empty key.
    auto chord = chord_for(map, line.action, line.arg);
    if (!chord) continue;
    chord->tap = chord->hold = false;  // the words tell it, where it matters
    lines.push_back({touch_hud::chord_words(*chord, style), line.description});
  }
  return lines;
}

// Gestures come first, then what the captions on the screen do, then what holding does. No mapping
// is asked, so a change to the touch controls has to be repeated here by hand.
std::vector<HelpLine> help_for_fingers() {
  return {{"Tap", "Select a unit, or order the selected ones"},
          {"Two taps", "Select all of this kind"},
          {"Hold", "Orders for what lies there"},
          {"Hold and drag", "Select units in a rectangle"},
          {"Two fingers", "Pan the view and zoom"},
          {"Both tap", "Cancel the lit order, or deselect"},
          {"BUILD", "Tap a picture, then the place, twice"},
          {"QUEUE", "Queue the next orders, until tapped again"},
          {"ADD", "Add to the selection, until tapped again"},
          {"+", "Make a squad of the selection"},
          {"Hold a squad", "The selection becomes that squad"},
          {"Hold a button", "It tells what it does"}};
}

}  // namespace zq::ui::frontend_dialogs
