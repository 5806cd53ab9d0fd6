#include "assets/demo-release.h"

namespace zq {

// The digests are still to be taken from that release. Until then no file passes for it.
const DemoRelease& demo_1997() {
  static const DemoRelease release{.installer_size = 21'540'864,
                                   .resource = {"ADD", 130, 1033},
                                   .archive_size = 20'474'804,
                                   .folder_name = "demo-1997",
                                   .archive_name = "BmDemo.hpi"};
  return release;
}

}  // namespace zq
