// Schedule: walks through a match by half seconds and says, each time, what its film is to show.
#pragma once

#include "director/planning/camera/stage.h"

namespace zq::media::director {

struct Plan {
  formats::zqscript::Script script;
  std::vector<std::string> notes;  // for each subject: when, what, and its score
};

Plan plan_script(const Timeline&, const PlannerSettings&);

}  // namespace zq::media::director
