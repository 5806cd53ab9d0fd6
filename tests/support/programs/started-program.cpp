/*
 * Starts a program through env in a forked child, with both output streams going to a numbered log
 * in its home folder. The exit status is fetched once and remembered, and signals, waiting and the
 * destructor all go through that check.
 */
#include "support/programs/started-program.h"

#include <fcntl.h>
#include <signal.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <stdexcept>
#include <thread>

#include "support/command.h"
#include "support/places.h"

namespace zq::test {

StartedProgram::StartedProgram(std::vector<std::string> words, const std::filesystem::path& home,
                               const std::vector<std::string>& environment) {
  static int started = 0;
  std::filesystem::create_directories(home);
  log_ = home / ("output-" + std::to_string(++started) + ".txt");
  words.front() = (program_folder() / words.front()).string();
  words.insert(words.begin(), environment.begin(), environment.end());
  // Goes before the caller's variables, so that those can set DISPLAY again after it is unset
  // here.
  words.insert(words.begin(), {"env", "-uDISPLAY", "-uWAYLAND_DISPLAY", "-uXDG_CONFIG_HOME", "-uXDG_DATA_HOME",
                               "-uXDG_STATE_HOME", "-uXDG_CACHE_HOME", "HOME=" + home.string()});
  // Made before the fork, because allocating in the child could hang on a lock that another thread
  // held.
  std::vector<char*> pointers;
  for (std::string& word : words) pointers.push_back(word.data());
  pointers.push_back(nullptr);

  process_ = fork();
  if (process_ < 0) throw std::runtime_error("cannot start a program");
  if (process_ > 0) return;
  prctl(PR_SET_PDEATHSIG, SIGKILL);
  const int log = open(log_.c_str(), O_WRONLY | O_CREAT | O_APPEND | O_CLOEXEC, 0600);
  // The copies made by dup2 stay open across exec, while the originals close.
  dup2(open("/dev/null", O_RDONLY | O_CLOEXEC), STDIN_FILENO);
  dup2(log, STDOUT_FILENO);
  dup2(log, STDERR_FILENO);
  if (chdir(home.c_str()) == 0) execvp(pointers[0], pointers.data());
  _exit(127);
}

StartedProgram::~StartedProgram() {
  signal(SIGKILL);
  finish();
}

bool StartedProgram::running() {
  int status = 0;
  // A process can be waited for only once, and its number may then be given to another, so
  // signal() asks here first.
  if (!status_ && waitpid(process_, &status, WNOHANG) == process_) {
    // A program killed by SIGKILL, number 9, gives 137.
    status_ = WIFEXITED(status) ? WEXITSTATUS(status) : 128 + WTERMSIG(status);
  }
  return !status_;
}

void StartedProgram::signal(int number) {
  if (running()) kill(process_, number);
}

std::optional<int> StartedProgram::finish(int seconds) {
  const auto deadline = std::chrono::steady_clock::now() + std::chrono::seconds{seconds};
  while (running() && std::chrono::steady_clock::now() < deadline) {
    std::this_thread::sleep_for(std::chrono::milliseconds{10});
  }
  return status_;
}

std::string StartedProgram::output() const {
  const auto bytes = read_file(log_);
  return {bytes.begin(), bytes.end()};
}

}  // namespace zq::test
