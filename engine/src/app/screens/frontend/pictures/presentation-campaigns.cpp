/*
 * Opens and draws the pictures for the choice of a campaign and for briefings. Each prepare
 * function first closes what was open, then places the gadgets on a copy of the layout, and puts
 * that copy to use only when the picture could be opened. A failure on the way leaves the layout
 * as it was, and the game's own screen shows. Drawing and asking for the frame go by the screen
 * that is open now, through campaign_shown and briefing_shown.
 */
#include "app/screens/frontend/pictures/presentation-campaigns.h"

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/pictures/presentation-screens.h"
#include "app/screens/frontend/widgets/focus.h"
#include "ui/campaign/briefing-pictures.h"

namespace zq::app {
namespace {

using ui::campaign::PresentationBriefing;
using ui::campaign::PresentationCampaign;

// That a picture is open doesn't tell that its screen is, so both are asked. A package that owns
// the frame comes first.
bool campaign_shown(Runtime& runtime) {
  const PresentationScreens* screens = runtime.presentations.get();
  return screens && screens->campaign && runtime.state.screen == Screen::new_campaign &&
         !frame_owned_by_package(runtime);
}

bool briefing_shown(Runtime& runtime) {
  const PresentationScreens* screens = runtime.presentations.get();
  return screens && screens->briefing && runtime.state.screen == Screen::briefing;
}

}  // namespace

void prepare_presentation_campaign(Runtime& runtime) {
  PresentationScreens& screens = runtime.presentations.make();
  // Comes before the tests, so that entering any other screen through here also closes the old
  // picture.
  screens.campaign.reset();
  if (!shows_presentations(runtime) || runtime.state.screen != Screen::new_campaign) return;
  ui::gui_layout::Layout placed = frontend_view(runtime).resources.layout;
  // The missions are looked up only if the gadgets could be placed. If either fails, nothing is
  // told and the layout stays untouched.
  const auto missions = ui::campaign::place_presentation_campaign(placed)
                            ? ui::campaign::presentation_campaign_info(campaign_env(runtime))
                            : std::nullopt;
  if (!missions) return;
  std::string problem;
  screens.campaign = PresentationCampaign::open(runtime.options.visuals_dir, *missions, problem);
  if (!screens.campaign) return tell_presentation_skipped("campaign", problem);
  // Only now, with the picture open, may the gadgets move: the game's own picture would not fit
  // the new places.
  frontend_view(runtime).resources.layout = std::move(placed);
}

void prepare_presentation_briefing(Runtime& runtime) {
  PresentationScreens& screens = runtime.presentations.make();
  screens.briefing.reset();
  // The open screen isn't asked here, only the mission in the campaign's state, which therefore
  // has to be set before.
  const auto& mission = campaign_state(runtime).campaign;
  const auto picture =
      has_presentation_briefing(runtime) ? ui::campaign::presentation_briefing_asset(mission) : std::nullopt;
  if (!picture) return;
  ui::gui_layout::Layout placed = frontend_view(runtime).resources.layout;
  if (!ui::campaign::place_presentation_briefing(placed, *picture)) {
    return tell_presentation_skipped("briefing", "unsupported controls or layout");
  }
  std::string problem;
  screens.briefing = PresentationBriefing::open(runtime.options.visuals_dir, mission, problem);
  if (!screens.briefing) return tell_presentation_skipped("briefing", problem);
  frontend_view(runtime).resources.layout = std::move(placed);
}

// Answers from the mission alone and opens nothing, so it can be asked before the briefing is
// prepared.
bool has_presentation_briefing(Runtime& runtime) {
  return shows_presentations(runtime) && ui::campaign::presentation_briefing_asset(campaign_state(runtime).campaign);
}

ui::frontend_renderer::PresentationFrame* presentation_campaign_frame(Runtime& runtime) {
  // The frame belongs to the picture that is open, so the pointer must not be kept beyond the next
  // prepare call, which closes that picture.
  if (campaign_shown(runtime)) return &runtime.presentations.get()->campaign->frame();
  if (briefing_shown(runtime)) return &runtime.presentations.get()->briefing->frame();
  return nullptr;
}

// On false the view's frame is untouched, and the caller has to draw the screen itself.
bool draw_presentation_campaign(Runtime& runtime, std::span<const ui::frontend_renderer::ButtonPresentation> buttons) {
  FrontendView& view = frontend_view(runtime);
  const auto output = presentation_output_size(runtime);
  if (campaign_shown(runtime)) {
    const auto& preferences = frontend_session(runtime).preferences;
    view.frame = runtime.presentations.get()->campaign->draw(view.resources, preferences.side, preferences.difficulty,
                                                             buttons, output);
    return true;
  }
  if (!briefing_shown(runtime)) return false;
  // Page, narration and blinking are read anew for each drawing, so a change in the state needs no
  // call to prepare again.
  const CampaignState& state = campaign_state(runtime);
  view.frame = runtime.presentations.get()->briefing->draw({.screen = view.resources,
                                                            .buttons = buttons,
                                                            .mission = state.campaign,
                                                            .pager = state.briefing.pager,
                                                            .narration = state.briefing.narration_on,
                                                            .blinks = briefing_words_blink(state.briefing)},
                                                           output);
  return true;
}

}  // namespace zq::app
