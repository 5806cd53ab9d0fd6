// Menu language: a menu that is open speaks the language that was just chosen.
#pragma once

namespace zq::app {

class Runtime;

void translate_open_menu(Runtime&);  // outside of a match

}  // namespace zq::app
