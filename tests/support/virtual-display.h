// Virtual display: an X server that only this test sees.
#pragma once

#include <string>

namespace zq::test {

class VirtualDisplay {
 public:
  explicit VirtualDisplay(int width = 1600, int height = 1100);
  VirtualDisplay(const VirtualDisplay&) = delete;
  VirtualDisplay& operator=(const VirtualDisplay&) = delete;
  ~VirtualDisplay();

  const std::string& name() const { return name_; }  // for DISPLAY; empty without the program Xvfb

 private:
  int server_ = -1;
  std::string name_;
};

// For windows of the test program itself, which cannot outlive their display: it sets DISPLAY and ends with the
// process.
const VirtualDisplay& display_of_this_process();

}  // namespace zq::test
