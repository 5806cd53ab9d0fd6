// The rules that matches are played by: those of the mod in use, else the game's own.
#pragma once

namespace zq::data::mod_profile {
struct ModProfile;
struct UiRules;
}  // namespace zq::data::mod_profile

namespace zq::app {

class Runtime;

const data::mod_profile::ModProfile* mod_profile(const Runtime&);  // null without a mod
const data::mod_profile::UiRules& ui_rules(const Runtime&);

}  // namespace zq::app
