// The control endpoint: a listening socket with its discovery file. Both are gone when it is.
#pragma once

#include "control/server.h"
#include "control/transport.h"

namespace zq::app::local_control {

class Endpoint {
 public:
  // Null, with the reason in `error`, when it can't be had. Fills the identity and the paths of `info`.
  static std::unique_ptr<Endpoint> open(const Server::Config& config, Info& info, std::string& error);

  explicit Endpoint(PrivateFolder folder) : folder_(std::move(folder)) {}
  Endpoint(const Endpoint&) = delete;
  ~Endpoint();

  const ControlListener& listener() const { return listener_; }

 private:
  std::string announce(const Server::Config& config, const Info& info);  // answers what went wrong

  PrivateFolder folder_;
  ControlListener listener_;
  std::string socket_name_, discovery_name_;  // each empty until that entry is ours
};

}  // namespace zq::app::local_control
