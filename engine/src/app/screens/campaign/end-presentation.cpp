/*
 * Draws the end of a match as one rendered picture: the outcome, the scores and the panel's
 * widgets. Each drawing call gathers these from the endgame, the campaign and the screen's layout,
 * and turns the changing parts into a text key. The picture is rendered anew when the key or the
 * output size differs from the last time, and is otherwise used again. Fonts, frame and key are
 * kept in the endgame between calls.
 */
#include "app/screens/campaign/end-presentation.h"

#include <stdexcept>

#include "app/core/runtime/runtime.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/campaign/endgame.h"
#include "app/screens/frontend/frontend-services.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/pictures/presentation-screens.h"
#include "app/screens/frontend/widgets/scroll-bindings.h"
#include "app/screens/text/game-text.h"
#include "ui/campaign/score-drawing.h"
#include "ui/presentation/panels/presentation-menu.h"
#include "ui/presentation/presentation-ending.h"

namespace zq::app {
namespace {

namespace renderer = ui::frontend_renderer;

std::vector<renderer::EndingScore> present_scores(const ui::campaign::ScoreLayout& layout) {
  std::vector<renderer::EndingScore> scores;
  for (std::size_t row = 0; row < layout.size(); ++row) {
    auto& score = scores.emplace_back();
    // The column -1 asks for the place of the row itself; 0 and up are its bars.
    score.rect = renderer::source_rect(ui::campaign::score_place(row, -1));
    score.name = layout[row].name;
    score.mark = layout[row].logo;
    for (std::size_t i = 0; i < score.cells.size(); ++i) {
      const auto& bar = layout[row].bars[i];
      score.cells[i] = {renderer::source_rect(ui::campaign::score_place(row, static_cast<i32>(i))), bar.shown, bar.max,
                        bar.active};
    }
  }
  return scores;
}

// Gathers values into one string to be compared. Each value is closed by a mark, so neighbours
// can't run together: 1 and 23 give "1,23,", while 12 and 3 give "12,3,".
class Key {
 public:
  explicit Key(std::string start) : text_(std::move(start)) {}
  void add(std::string_view text) { text_.append(text).append(1, '\0'); }
  void add(i64 number) { text_.append(std::to_string(number)).append(1, ','); }
  // Moves the text out, so it is to be called once, at the end.
  std::string take() { return std::move(text_); }

 private:
  std::string text_;
};

// Equal keys mean that the old picture stays. An input that comes to change the picture has to be
// added here, or its change won't be seen until something else differs.
std::string key_of(const renderer::EndingPresentation& ending, const ui::gui_layout::Layout& layout,
                   std::span<const renderer::ButtonPresentation> buttons,
                   std::span<const renderer::ListPresentation> lists, const renderer::LayoutScrolls* scrolls) {
  Key key{presentation_control_key(layout, buttons)};
  for (const bool flag : {ending.victory, ending.watched, ending.campaign_complete, ending.mission_summary})
    key.add(flag);
  for (const auto& button : buttons) key.add(static_cast<i64>(button.stage.value_or(0)));
  for (const auto& score : ending.scores) {
    // A hidden bar counts as -1, so a bar that appears with the value 0 still changes the key.
    for (const auto& cell : score.cells) key.add(cell.shown ? cell.value : -1);
  }
  for (const auto& list : lists) {
    key.add(static_cast<i64>(list.first));
    // No selection becomes the largest 32-bit number, to tell it from row 0.
    key.add(static_cast<i64>(list.selected.value_or(UINT32_MAX)));
    for (const std::string& row : list.rows) key.add(row);
  }
  // Without scroll bars the loop runs over an empty list, which lives until the loop ends.
  for (const auto& [gadget, bar] : scrolls ? scrolls->bars : std::vector<renderer::LayoutScrolls::Bar>{}) {
    key.add(bar.knob_pos);
    key.add(bar.active);
  }
  return key.take();
}

}  // namespace

bool end_presentation_enabled(Runtime& runtime) { return shows_presentations(runtime); }

bool end_presentation_shown(Runtime& runtime) {
  const EndgameState* endgame = runtime.endgame.get();
  // The width shows that a frame has been rendered, so this stays false until
  // draw_end_presentation has succeeded once. Steps are compared by their order: glamour and those
  // after it count.
  return endgame && endgame->match && endgame->step >= EndgameStep::glamour &&
         runtime.state.screen == Screen::campaign_end && endgame->presentation.frame.size().width &&
         end_presentation_enabled(runtime);
}

// False means that nothing was drawn and view.frame is as it was: there is no finished match, it
// is too early, another screen is up, or such pictures are off.
bool draw_end_presentation(Runtime& runtime, std::span<const renderer::ButtonPresentation> buttons,
                           std::span<const renderer::ListPresentation> lists) {
  EndgameState* endgame = runtime.endgame.get();
  if (!endgame || !endgame->match || endgame->step < EndgameStep::glamour) return false;
  if (runtime.state.screen != Screen::campaign_end || !end_presentation_enabled(runtime)) return false;
  EndPresentation& shown = endgame->presentation;
  // Opened at the first drawing and then kept. Without them there is nothing to write with, so it
  // throws.
  if (!shown.fonts) {
    shown.fonts = renderer::FontStack::open(platform::text_font::bundled_font_directory());
    if (!shown.fonts) throw std::runtime_error("ending presentation fonts are unavailable");
  }
  const bool campaign = endgame->match->kind == data::campaign::SessionKind::campaign;
  const auto scores = present_scores(endgame->scores);
  renderer::EndingPresentation ending;
  ending.victory = endgame->match->won();
  ending.watched = endgame->match->watched;
  // A campaign is complete when its mission was won and there is none to go on to; a lost one or a
  // skirmish doesn't count.
  ending.campaign_complete = campaign && ending.victory && !endgame->can_continue;
  ending.mission_summary = endgame->step == EndgameStep::glamour;
  ending.side = endgame->match->side;
  const std::string name = campaign ? campaign_state(runtime).campaign.mission_name : std::string{};
  ending.mission_name = name;
  ending.scores = scores;

  FrontendView& view = frontend_view(runtime);
  const renderer::OutputSize output = presentation_output_size(runtime);
  const auto* scrolls = frontend_scrolls(runtime);
  std::string key = key_of(ending, view.resources.layout, buttons, lists, scrolls);
  // The key is stored after the rendering: if that throws, the old key remains and the next call
  // tries again.
  if (shown.frame.size() != output || key != shown.key) {
    shown.frame.reset(render_presentation_end(view.resources, *shown.fonts, ending, output, buttons, lists, scrolls));
    shown.key = std::move(key);
  }
  // Set on each successful call, also when the kept frame is used again.
  view.frame = shown.frame.logical();
  return true;
}

}  // namespace zq::app
