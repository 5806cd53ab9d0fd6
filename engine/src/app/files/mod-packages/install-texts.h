// What the player is asked and told while mods are installed.
#pragma once

#include <filesystem>

#include "app/files/mod-packages/folder-change.h"
#include "ui/engine-settings/notices/notices.h"

namespace zq::app::mod_install {

enum class Answer : u8 { cancel, ok, replace, install_alongside, reinstall, open_folder, play_now };

struct ModPrompt {
  ui::engine_settings::Prompt prompt;
  std::vector<Answer> answers;  // one for each button
};

std::string refusal_text(const Problem& problem);

// `before`: the prompt in whose place it comes, whose button the player may be pressing.
ModPrompt unpacking_prompt(const Incoming& mod, u64 done, u64 total, const ui::engine_settings::Prompt* before);
ModPrompt placing_prompt();
// `reloads`: the mod is being played.
ModPrompt question_prompt(const InstallPlan& plan, const Incoming& mod, const std::string& file,
                          const std::filesystem::path& mods_folder, bool reloads);
ModPrompt installed_prompt(const Incoming& mod, const std::filesystem::path& folder, bool can_play_now);
ModPrompt updated_prompt(Change change, const Incoming& mod, const Incoming& replaced,
                         const std::filesystem::path& folder, const ChangeResult& result, bool can_play_now);
ModPrompt refused_prompt(const std::string& name, const Problem& problem, bool nothing_changed);
ModPrompt not_rolled_back_prompt(const std::string& title, const Problem& problem = {});
ModPrompt kept_version_refused_prompt(const std::string& title, const std::string& version, const std::string& reason);

}  // namespace zq::app::mod_install
