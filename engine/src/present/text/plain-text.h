// Plain text: letters without a dark edge, like those of a pack's menus.
#pragma once

namespace zq::present {

// With a pack of pictures, text that the thread makes or measures while this lives is plain.
class PlainTextScope {
 public:
  PlainTextScope();
  ~PlainTextScope();
  PlainTextScope(const PlainTextScope&) = delete;
  PlainTextScope& operator=(const PlainTextScope&) = delete;

 private:
  bool outer_;
};
bool plain_text();

}  // namespace zq::present
