#pragma once

namespace zq::test {

// For "--dplay-port" and for sessions; the machines of one test share it. The system gives it to nobody who asks for
// any port, so that it is still free when a host takes it.
int free_port();

}  // namespace zq::test
