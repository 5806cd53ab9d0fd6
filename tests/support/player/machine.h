// A machine of a shared match: a test player in a process and a home folder of its own. `commands.cpp` has its words.
#pragma once

#include <functional>
#include <memory>
#include <optional>

#include "support/free-port.h"
#include "support/places.h"
#include "support/programs/started-program.h"

namespace zq::test {

// What goes wrong, or does not happen within five minutes, throws with the machine's name and its output.
class Machine {
 public:
  // `game`: a game folder other than the fixture game's.
  Machine(std::string name, int port, const std::vector<std::string>& options = {},
          const std::filesystem::path& game = {}, std::vector<std::string> environment = {});

  std::string ask(const std::string& command);
  void run(std::initializer_list<std::string> commands);
  // Asks again and again; answers the answer that would do.
  std::string await(const std::string& command, const std::function<bool(const std::string&)>& wanted);
  void await(const std::string& command, const std::string& answer);
  void await_part(const std::string& command, const std::string& part);

  // From the main menu, by pointer and keys.
  void open_game_list();
  void host(const std::string& password = "");
  void ask_to_join(const std::string& password = "", bool watch = false);  // from the game list too
  void join(const std::string& password = "", bool watch = false);         // and waits until it has a seat and a colour
  void choose_map(const std::string& map);
  void add_computer(int seat);

  const std::string& name() const { return name_; }
  const std::filesystem::path& home() const { return home_.path(); }
  StartedProgram& process() { return *process_; }

 private:
  [[noreturn]] void fail(const std::string& what);

  std::string name_;
  TemporaryFolder home_;
  std::unique_ptr<StartedProgram> process_;
  int asked_ = 0;
};

// Until the first, who hosts, can start the match.
void get_ready(const std::vector<Machine*>& machines);
// He does, and it runs everywhere.
void start_match(const std::vector<Machine*>& machines);

}  // namespace zq::test
