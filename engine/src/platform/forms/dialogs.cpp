/*
 * Asks a question in a modal form and turns the pressed button into an answer. A queue of scripted
 * answers is looked at first, and while it holds one no form is built. Otherwise the box is sized
 * from an estimate of the text's lines, gets its buttons, and runs until one of them hides it. The
 * queue and the last scripted question are shared by the whole program.
 */
#include "platform/forms/dialogs.h"

#include <algorithm>
#include <utility>

#include "platform/forms/loop.h"

namespace zq::platform::forms {
namespace {

constexpr int box_width = 520, margin = 18, button_width = 96, button_height = 30;
constexpr int letters_in_line = 60, line_height = 17, most_lines = 16;
constexpr int text_id = 100, first_button_id = 200;

// Generous, since the font is not known here.
int lines_of(const std::string& text) {
  // Counts bytes, starting a line at each newline or when 60 are exceeded: 130 bytes without a
  // newline make 3 lines.
  int lines = 1, letters = 0;
  for (const char letter : text) {
    if (letter == '\n' || ++letters > letters_in_line) ++lines, letters = 0;
  }
  return lines;
}

std::vector<std::pair<const char*, Answer>> buttons_of(Ask ask) {
  if (ask == Ask::ok) return {{"OK", Answer::ok}};
  if (ask == Ask::yes_no) return {{"&Yes", Answer::yes}, {"&No", Answer::no}};
  return {{"&Yes", Answer::yes}, {"&No", Answer::no}, {"Cancel", Answer::cancel}};
}

Answer answer_named(const std::string& word) {
  // Words not listed here cancel, the empty one among them.
  return word == "ok" ? Answer::ok : word == "yes" ? Answer::yes : word == "no" ? Answer::no : Answer::cancel;
}

}  // namespace

std::deque<std::string>& scripted_answers() {
  static std::deque<std::string> answers;
  return answers;
}

std::string& last_scripted_question() {
  static std::string question;
  return question;
}

std::optional<std::string> take_scripted_answer(const std::string& question) {
  if (scripted_answers().empty()) return std::nullopt;
  // Recorded only when an answer is taken, so a dialog that really opens leaves it alone.
  last_scripted_question() = question;
  std::string answer = std::move(scripted_answers().front());
  scripted_answers().pop_front();
  return answer;
}

Answer message_box(Form* owner, const std::string& title, const std::string& text, Ask ask, bool error) {
  if (const auto scripted = take_scripted_answer(text)) return answer_named(*scripted);
  // One line gets the height of two, 34; the height stops growing at 16 lines, 272.
  const int lines = lines_of(text), text_height = std::clamp(lines + 1, 2, most_lines) * line_height;
  const char* sign = error ? "\u26A0" : ask != Ask::ok ? "?" : nullptr;
  const int sign_width = sign ? 28 : 0;
  Form form{{.title = title, .w = box_width, .h = text_height + button_height + 3 * margin, .modal = true}};
  if (sign) form.add(text_id + 1, Kind::label, {margin, margin - 4, sign_width, 32}, sign, title_font);
  // A text of 16 estimated lines or more may outgrow that height, so it goes into a text control
  // instead of a label.
  form.add(text_id, lines < most_lines ? Kind::label : Kind::text,
           {margin + sign_width, margin, box_width - 2 * margin - sign_width, text_height}, text, read_only);

  const auto buttons = buttons_of(ask);
  const int count = static_cast<int>(buttons.size());
  for (int i = 0; i < count; ++i) {
    // Places the row against the right margin: two buttons start at 302 and 406, and the last one
    // ends at 502, which is 520 less the margin of 18.
    const Rect rect{box_width - margin + 8 - (count - i) * (button_width + 8), text_height + 2 * margin, button_width,
                    button_height};
    // The last button gets `cancel_id` whatever it says, so closing a yes-or-no box answers no,
    // and closing an OK box answers OK.
    form.add(i + 1 == count ? cancel_id : first_button_id + i, Kind::button, rect, buttons[i].first,
             i == 0 ? default_button : 0u);
  }
  form.focus(count == 1 ? cancel_id : first_button_id);

  // Stays so if the form cannot be shown.
  Answer answer = Answer::cancel;
  form.on_command = [&](int id, Notice) {
    answer = (id == cancel_id ? buttons.back() : buttons.at(id - first_button_id)).second;
    form.hide();
  };
  form.on_close = [&] { return form.click(cancel_id); };
  if (form.show(owner ? owner->native() : 0)) run_modal(form);
  return answer;
}

}  // namespace zq::platform::forms
