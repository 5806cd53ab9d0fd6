// What mods add to the view of a match, in each tier.
#include <gmock/gmock.h>

#include "../full-tier/card-match.h"
#include "app/core/options/options.h"
#include "app/drawing/output/window/renderer-faults.h"
#include "app/match/view/view-settings.h"
#include "app/screens/settings/profile-layers.h"
#include "checks/visual-rules/visual-rules-check.h"
#include "data/mods/mod-profile.h"

using namespace zq;
using namespace zq::app;
using testing::HasSubstr;

namespace {

// Runs the overlay check over a match whose profile turns on six additions to the interface, and
// looks for phrases in what the check prints. The constructor puts the profile into the options
// before it loads the layers and view settings, then forces one rung of rendering. report() hands
// the runtime and a folder to the check for the tiers it's given. The full-tier test drops the
// forced rung first.
struct VisualRules : CardMatch {
  VisualRules() : CardMatch{1024, 768} {
    data::mod_profile::ModProfile profile;
    auto& ui = profile.ui;
    ui.whiteboard.on = ui.build_tools.on = ui.build_preview.on = true;
    ui.megamap.on = ui.text_rendering.on = ui.display_modes.on = true;
    runtime->options.mod_profile = std::make_shared<data::mod_profile::ModProfile>(profile);
    load_profile_layers(*runtime);
    load_view_settings(*runtime);
    runtime->render_run.get()->forced_rung = {
        .smoothing = 2, .reach = true, .interface = true, .card_filter = render_policy::CardFilter::full_budget};
  }

  std::string report(std::initializer_list<Tier> tiers) {
    // The check tells its findings on stdout, so the capture has to begin before the call.
    testing::internal::CaptureStdout();
    EXPECT_NO_THROW(check_visual_rule_overlays({.runtime = *runtime, .folder = folder.path()}, tiers));
    return testing::internal::GetCapturedStdout();
  }
};

}  // namespace

TEST_F(VisualRules, AreInPlaceWhereTheProcessorDraws) {
  const std::string said = report({Tier::off, Tier::basic});
  EXPECT_THAT(said, HasSubstr("in the standard tier and in the accelerated tier, and between map pixels"));
  EXPECT_THAT(said, HasSubstr("a named screenshot keeps"));
}

TEST_F(VisualRules, AreInPlaceWhereTheCardDraws) {
  runtime->render_run.get()->forced_rung.reset();
  EXPECT_THAT(report({Tier::full}), HasSubstr("and at the full tier's floor"));
}
