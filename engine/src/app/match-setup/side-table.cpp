#include "app/match-setup/side-table.h"

namespace zq::app {

void load_side_table(Runtime&) {}
void require_side_files(Runtime&) {}

}  // namespace zq::app
