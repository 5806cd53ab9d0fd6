/*
 * Works a window through one X connection, with pointer and key events made by the XTest
 * extension. await or use must choose the window first, because places, titles, sizes and pixels
 * all refer to it. Each action ends in settle, which waits for the server and then runs the test's
 * callback, so that windows of the test's own process can react before the next action.
 */
#include "support/hand.h"

#include <algorithm>
#include <chrono>
#include <fstream>
#include <sstream>
#include <stdexcept>
#include <thread>
#include <vector>

// X11's macros come after the standard's names.
#include <X11/Xlib.h>
#include <X11/Xutil.h>
#include <X11/extensions/XTest.h>

namespace zq::test {
namespace {

// Takes the first of the two properties that has a value; the result is empty when there is
// neither, or when the window has gone.
std::string title_of(Display* display, Window window) {
  for (const char* property : {"_NET_WM_NAME", "WM_NAME"}) {
    XTextProperty text{};
    if (!XGetTextProperty(display, window, &text, XInternAtom(display, property, False)) || !text.value) continue;
    std::string title{reinterpret_cast<char*>(text.value), text.nitems};
    XFree(text.value);
    return title;
  }
  return {};
}

}  // namespace

struct Hand::Connection {
  Display* display;
};

Hand::Hand(const std::string& display, std::function<void()> settle) : settle_(std::move(settle)) {
  Display* opened = XOpenDisplay(display.c_str());
  if (!opened) throw std::runtime_error("cannot open the display \"" + display + '"');
  connection_ = new Connection{opened};
  // Xlib's default handler ends the process on an error such as a window that closes between being
  // listed and being asked. With this one the call just reports failure. It holds for the whole
  // process, not only for this connection.
  XSetErrorHandler([](Display*, XErrorEvent*) { return 0; });  // windows come and go
}

Hand::~Hand() {
  XCloseDisplay(connection_->display);
  delete connection_;
}

void Hand::settle() {
  // Sends what is queued and waits until the server has handled it; without this the callback
  // could run before the events exist.
  XSync(connection_->display, False);
  if (settle_) settle_();
}

bool Hand::until(const std::function<bool()>& condition) {
  const auto deadline = std::chrono::steady_clock::now() + std::chrono::minutes{10};
  // Settles before each check, the first included, so the condition sees the newest state. It is
  // checked before the deadline, so what comes true during the last wait still counts.
  for (settle(); !condition(); settle()) {
    if (std::chrono::steady_clock::now() > deadline) return false;
    std::this_thread::sleep_for(std::chrono::milliseconds{10});
  }
  return true;
}

Hand::Window Hand::find(const std::string& title_part) {
  Display* display = connection_->display;
  ::Window root, parent, *children = nullptr, found = 0;
  unsigned count = 0;
  // Lists the direct children of the root, which is where programs' windows are when no window
  // manager wraps them.
  XQueryTree(display, DefaultRootWindow(display), &root, &parent, &children, &count);
  for (unsigned i = 0; i < count; ++i) {
    XWindowAttributes attributes{};
    if (!XGetWindowAttributes(display, children[i], &attributes) || attributes.map_state != IsViewable) continue;
    // Goes on after a match: the server lists windows from bottom to top, so the topmost one wins.
    if (title_of(display, children[i]).find(title_part) != std::string::npos) found = children[i];
  }
  if (children) XFree(children);
  return found;
}

std::string Hand::titles() {
  Display* display = connection_->display;
  ::Window root, parent, *children = nullptr;
  unsigned count = 0;
  XQueryTree(display, DefaultRootWindow(display), &root, &parent, &children, &count);
  std::string all;
  for (unsigned i = 0; i < count; ++i) {
    XWindowAttributes attributes{};
    if (XGetWindowAttributes(display, children[i], &attributes) && attributes.map_state == IsViewable)
      all += " \"" + title_of(display, children[i]) + '"';
  }
  if (children) XFree(children);
  return all;
}

Hand::Window Hand::await(const std::string& title_part) {
  Window found = 0;
  // `found` keeps the window from the check that succeeded. On a timeout the error names the
  // windows that are shown instead.
  if (!until([&] { return (found = find(title_part)) != 0; }))
    throw std::runtime_error("no window " + title_part + " beside" + titles());
  use(found);
  return found;
}

void Hand::use(Window window) {
  window_ = window;
  // Key events go to the window with the focus, and without a window manager nothing else hands it
  // over.
  XSetInputFocus(connection_->display, window, RevertToPointerRoot, CurrentTime);
  settle();
}

std::string Hand::title() { return title_of(connection_->display, window_); }

void Hand::move(int x, int y) {
  Display* display = connection_->display;
  ::Window child;
  // XTest moves the pointer in places of the screen, so the window's own are translated first.
  XTranslateCoordinates(display, window_, DefaultRootWindow(display), x, y, &x, &y, &child);
  XTestFakeMotionEvent(display, -1, x, y, 0);
  settle();
}

void Hand::button(int number, bool down) {
  XTestFakeButtonEvent(connection_->display, number, down, 0);
  settle();
}

void Hand::click(int x, int y, int number) {
  move(x, y);
  button(number, true);
  button(number, false);
}

// All at once, since the time between them counts.
void Hand::double_click(int x, int y) {
  move(x, y);
  for (const bool down : {true, false, true, false}) XTestFakeButtonEvent(connection_->display, 1, down, 0);
  settle();
}

void Hand::drag(int from_x, int from_y, int to_x, int to_y, int number) {
  move(from_x, from_y);
  button(number, true);
  // The stop halfway lets the window see motion with the button held before the end: from 10,10 to
  // 50,30 it passes 30,20.
  move((from_x + to_x) / 2, (from_y + to_y) / 2);
  move(to_x, to_y);
  button(number, false);
}

void Hand::key(const std::string& chord) {
  Display* display = connection_->display;
  std::vector<KeyCode> codes;
  std::istringstream names{chord};
  for (std::string name; std::getline(names, name, '+');) {
    // All names are looked up before any key goes down, so an unknown one throws without leaving a
    // key pressed.
    codes.push_back(XKeysymToKeycode(display, XStringToKeysym(name.c_str())));
    if (!codes.back()) throw std::runtime_error("no key " + name);
  }
  for (const KeyCode code : codes) XTestFakeKeyEvent(display, code, True, 0);
  // Releases in reverse, so in "Control_L+a" Control is held for as long as the letter.
  for (auto code = codes.rbegin(); code != codes.rend(); ++code) XTestFakeKeyEvent(display, *code, False, 0);
  settle();
}

void Hand::type(const std::string& ascii) {
  for (const char letter : ascii) {
    // For printable ASCII, X's key symbols have the same numbers as the characters.
    const KeySym symbol = static_cast<KeySym>(letter);
    int count = 0;
    KeySym* symbols =
        XGetKeyboardMapping(connection_->display, XKeysymToKeycode(connection_->display, symbol), 1, &count);
    // The first symbol of a key is the one without Shift. The key of "A" has "a" there, so "A"
    // needs Shift and "a" does not.
    const bool shifted = symbols && symbols[0] != symbol;
    XFree(symbols);
    // Symbols go by name, so "+" arrives as "plus" and does not split the chord.
    key((shifted ? "Shift_L+" : "") + std::string{XKeysymToString(symbol)});
  }
}

void Hand::resize(int w, int h) {
  XSizeHints limits{};
  long supplied = 0;
  // The server itself does not enforce these limits; a window manager would. With a maximum of 800
  // by 600, a wish for 1000 by 500 becomes 800 by 500.
  if (XGetWMNormalHints(connection_->display, window_, &limits, &supplied) && (limits.flags & PMaxSize)) {
    w = std::min(w, limits.max_width);
    h = std::min(h, limits.max_height);
  }
  XResizeWindow(connection_->display, window_, w, h);
  settle();
}

// Sends the message that a window manager sends for its close button, so the program decides
// itself how to end.
void Hand::close() {
  Display* display = connection_->display;
  XEvent event{};
  event.xclient.type = ClientMessage;
  event.xclient.window = window_;
  event.xclient.message_type = XInternAtom(display, "WM_PROTOCOLS", False);
  event.xclient.format = 32;
  event.xclient.data.l[0] = static_cast<long>(XInternAtom(display, "WM_DELETE_WINDOW", False));
  // With an empty event mask the event goes to the client that created the window.
  XSendEvent(display, window_, False, NoEventMask, &event);
  settle();
}

std::uint32_t Hand::pixel(int x, int y) {
  XImage* image = XGetImage(connection_->display, window_, x, y, 1, 1, AllPlanes, ZPixmap);
  // A place outside the window makes XGetImage fail, which shows as null because the error handler
  // lets the program go on.
  if (!image) throw std::runtime_error("the window has no such pixel");
  const auto colour = static_cast<std::uint32_t>(XGetPixel(image, 0, 0) & 0xFFFFFF);
  XDestroyImage(image);
  return colour;
}

void Hand::snapshot(const std::filesystem::path& ppm) {
  XWindowAttributes size{};
  XGetWindowAttributes(connection_->display, window_, &size);
  // Fails when part of the window lies beyond the screen's edge.
  XImage* image = XGetImage(connection_->display, window_, 0, 0, size.width, size.height, AllPlanes, ZPixmap);
  if (!image) throw std::runtime_error("the window is not on the screen as a whole");
  std::ofstream file{ppm, std::ios::binary};
  file << "P6\n" << size.width << ' ' << size.height << "\n255\n";
  for (int y = 0; y < size.height; ++y) {
    for (int x = 0; x < size.width; ++x) {
      // PPM wants red, green and blue in this order, a byte each; the cast keeps the low eight
      // bits of each shift.
      for (const int shift : {16, 8, 0}) file.put(static_cast<char>(XGetPixel(image, x, y) >> shift));
    }
  }
  XDestroyImage(image);
}

}  // namespace zq::test
