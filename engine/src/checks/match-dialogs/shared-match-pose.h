// A skirmish that poses as a match with other machines, for as long as this lives. No network takes part.
#pragma once

#include "checks/match-dialogs/dialog-driver.h"

namespace zq::app {

class SharedMatchPose {
 public:
  explicit SharedMatchPose(DialogDriver& driver);  // fails without a second player
  ~SharedMatchPose();
  SharedMatchPose(const SharedMatchPose&) = delete;
  SharedMatchPose& operator=(const SharedMatchPose&) = delete;

  // What these change stays with the match.
  void become_host() const;
  void make_other_remote() const;  // a human, in no team
  PlayerSetupInfo& setup(u8 player) const;

  u8 own = 0, other = 0;
  std::vector<std::string> told;  // to the other machines: "metal 0>1 300"

 private:
  DialogDriver& driver_;
  Extension hooks_;  // the program's
};

}  // namespace zq::app
