// The control server: serves the user's other programs one line of JSON at a time, between the frames of the game.
// Everything happens inside `poll`, which never waits and does a bounded amount of work.
#pragma once

#include <filesystem>
#include <memory>

#include "control/responder.h"

namespace zq::app::local_control {

constexpr std::size_t max_connections = 8;
constexpr u32 max_requests_per_poll = 16;

struct Info {
  bool enabled = false;
  bool open = false;
  std::string instance_id;  // new at every opening
  std::filesystem::path socket_path, discovery_path;
};

class Server {
 public:
  struct Config {
    bool enabled = false;                   // also when there is a `socket_path`
    std::filesystem::path socket_path;      // empty: a new name in `default_control_directory`
    std::filesystem::path executable_path;  // empty: the running program
    bool workbench = false;
  };

  Server();
  explicit Server(Config config);
  ~Server();

  void configure(Config config);  // closes, and forgets everything
  bool open(std::string& error);  // succeeds without opening anything when it is not enabled
  void close();                   // removes the socket and the discovery file

  void set_context(u64 epoch, u64 tick);  // which every response reports
  void poll(const Handler& handler);

  const Info& info() const;
  bool pending_output() const;

 private:
  struct State;
  std::unique_ptr<State> state_;
};

}  // namespace zq::app::local_control
