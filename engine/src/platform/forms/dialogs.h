// Dialogs: questions that stop a tool until they are answered. Without a display they are cancelled.
#pragma once

#include <deque>
#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "platform/forms/forms.h"

namespace zq::platform::forms {

enum class Ask : std::uint8_t { ok, yes_no, yes_no_cancel };
enum class Answer : std::uint8_t { cancel, no, yes, ok };
Answer message_box(Form* owner, const std::string& title, const std::string& text, Ask ask = Ask::ok,
                   bool error = false);

struct Filter {
  std::string name, patterns;  // "*.hpi;*.ufo", in any case
};

// Their answers are absolute, and never end in a slash.
using ChosenPath = std::optional<std::filesystem::path>;
ChosenPath open_file(Form* owner, const std::string& title, const std::vector<Filter>& filters);
ChosenPath open_folder(Form* owner, const std::string& title);
ChosenPath save_folder(Form* owner, const std::string& title);  // one that isn't there is made, if the user agrees
ChosenPath save_file(Form* owner, const std::string& title, const Filter& filter, const std::string& name);

// For tests: taken before any dialog opens. A path, or "ok", "yes", "no"; an empty one cancels.
std::deque<std::string>& scripted_answers();
std::optional<std::string> take_scripted_answer(const std::string& question);
std::string& last_scripted_question();  // the text of the box, or the title of the chooser

}  // namespace zq::platform::forms
