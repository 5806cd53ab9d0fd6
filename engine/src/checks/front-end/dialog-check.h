// The check of dialogs over the front end: its keys first, then a message box and the pages of help.
#pragma once

#include <filesystem>

namespace zq::app {

class Runtime;

void check_dialogs(Runtime&, const std::filesystem::path& reports);  // leaves pictures there; throws at the first fault

}  // namespace zq::app
