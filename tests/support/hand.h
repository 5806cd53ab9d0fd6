// Hand: works a window of a virtual display with real pointer and key events. There is no window manager.
#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <string>

namespace zq::test {

class Hand {
 public:
  using Window = std::uintptr_t;

  // `settle` runs after each event; a test whose windows are its own lets them work there.
  explicit Hand(const std::string& display, std::function<void()> settle = {});
  Hand(const Hand&) = delete;
  Hand& operator=(const Hand&) = delete;
  ~Hand();

  // False when it has not come true within ten minutes.
  bool until(const std::function<bool()>& condition);
  Window find(const std::string& title_part);   // 0 when no such window is shown
  Window await(const std::string& title_part);  // and uses it; throws when none comes
  void use(Window window);                      // it gets the keyboard, and places count from its corner
  std::string title();
  std::string titles();  // of all windows that are shown

  void move(int x, int y);
  void button(int number, bool down);  // 1 is the left one, 3 the right one; 4 and 5 turn the wheel
  void click(int x, int y, int number = 1);
  void double_click(int x, int y);
  void drag(int from_x, int from_y, int to_x, int to_y, int number = 1);
  void key(const std::string& chord);  // by X11's names: "Return", "Control_L+a"
  void type(const std::string& ascii);
  void resize(int w, int h);  // no larger than the window lets its user make it
  void close();               // as the desktop asks for it

  std::uint32_t pixel(int x, int y);                // 0xRRGGBB
  void snapshot(const std::filesystem::path& ppm);  // of the window

 private:
  void settle();
  struct Connection;
  Connection* connection_;
  std::function<void()> settle_;
  Window window_ = 0;
};

}  // namespace zq::test
