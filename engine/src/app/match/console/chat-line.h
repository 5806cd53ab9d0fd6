// Chat line: what the player writes in a match, to others or to the console.
#pragma once

#include <functional>
#include <string>

struct SDL_KeyboardEvent;
union SDL_Event;

namespace zq::app {

class Runtime;

struct ChatState {
  bool open = false;
  std::string text;         // UTF-8
  std::string composition;  // what an input method is still putting together
  std::function<void()> when_closed;
};

bool chat_open(const Runtime&);
void open_chat_line(Runtime&);  // not for those who only watch
void close_chat_line(Runtime&);
void submit_chat_line(Runtime&);
void press_chat(Runtime&);  // a button that opens the line, and then sends it, or closes it when it is empty
void say_in_match(Runtime&, const std::string& text);  // as if the player had written it

// Each answers true when it took the event.
bool chat_line_key(Runtime&, const SDL_KeyboardEvent& key);
bool chat_line_text(Runtime&, const SDL_Event& event);

}  // namespace zq::app
