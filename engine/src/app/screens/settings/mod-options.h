// Mod options: what a mod lets players choose of the view, as the settings dialog shows it.
#pragma once

namespace zq::data::mod_profile {
struct UiRules;
}
namespace zq::ui::engine_settings {
struct Locks;
struct ModOptions;
}  // namespace zq::ui::engine_settings

namespace zq::app {

struct ViewSettings;

ui::engine_settings::ModOptions dialog_options(const ViewSettings& settings, const data::mod_profile::UiRules& rules);
void apply_dialog_options(ViewSettings& settings, const ui::engine_settings::ModOptions& options,
                          const data::mod_profile::UiRules& rules);
ui::engine_settings::Locks dialog_option_locks(const data::mod_profile::UiRules& rules);

}  // namespace zq::app
