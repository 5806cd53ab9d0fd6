// Large pages: memory that the system hands out in pieces of 2 MB instead of 4 KB, which takes a match half the time.
#pragma once

namespace zq::platform {

// Once, before anything else. Where the system has no large pages, all stays as it is.
void use_large_pages();

}  // namespace zq::platform
