// Standard streams: where the program's output goes, and how it is moved elsewhere.
#pragma once

#include <cstdio>
#include <string_view>

namespace zq::platform {

// Standard output and standard error both write into `file` from now on, at once and unbuffered; `file` itself
// may be closed. On failure neither has moved.
bool move_standard_streams(std::FILE* file);

int keep_terminal();  // a descriptor of the terminal behind standard error, or -1 when there is none
void close_terminal(int descriptor);
bool errors_are_unread();  // they go nowhere, or to the system's journal, as desktops start programs
bool write_unbuffered(int descriptor, std::string_view text);

}  // namespace zq::platform
