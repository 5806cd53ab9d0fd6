// kry-editor: the map and mission editor.
#include <iostream>
#include <stdexcept>

#include "editor/window/app.h"
#include "editor/window/self-test.h"
#include "platform/forms/loop.h"

constexpr const char* usage =
    "Usage: kry-editor\n"
    "Opens a window in which maps and missions are made.\n"
    "  --self-test NEW_WORK_DIRECTORY victory|defeat   makes a mission without showing anything\n";

int main(int count, char** words) {
  namespace forms = zq::platform::forms;
  // Worked out before the try block because the handler needs it too.
  const bool self_test = count >= 2 && std::string_view{words[1]} == "--self-test";
  try {
    if (count >= 2 && std::string_view{words[1]} == "--help") return std::cout << usage, 0;
    if (self_test) {
      // The four words are the program, the option, the directory and the outcome.
      if (count != 4) throw std::runtime_error("Usage: editor --self-test NEW_WORK_DIRECTORY victory|defeat");
      kry::editor::hidden_self_test(words[2], words[3]);
      return 0;
    }
    kry::editor::App app;
    // The controls and handlers must be in place before the window is shown and the loop delivers
    // events.
    app.initialize();
    if (!app.window.show()) throw std::runtime_error("Cannot create the editor window");
    forms::run(app.window);
    return 0;
  } catch (const std::exception& failure) {
    std::cerr << failure.what() << '\n';
    // A self-test shows no dialog, which would wait for somebody to close it; its message goes to
    // the error stream alone.
    if (!self_test) forms::message_box(nullptr, kry::editor::program_title, failure.what(), forms::Ask::ok, true);
    return 1;
  }
}
