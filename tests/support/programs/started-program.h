// Started program: one of the built programs, running beside the test with a home folder of its own.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <vector>

namespace zq::test {

class StartedProgram {
 public:
  // The first word is a name in `program_folder`. It has no display unless `environment` ("NAME=value") names one.
  StartedProgram(std::vector<std::string> words, const std::filesystem::path& home,
                 const std::vector<std::string>& environment = {});
  StartedProgram(const StartedProgram&) = delete;
  StartedProgram& operator=(const StartedProgram&) = delete;
  ~StartedProgram();  // kills it

  int id() const { return process_; }
  bool running();
  void signal(int number);
  // Its exit status, 128 and the number after a signal; nothing when it still runs after that time.
  std::optional<int> finish(int seconds = 1700);
  std::string output() const;  // both streams, so far

 private:
  int process_ = 0;
  std::optional<int> status_;
  std::filesystem::path log_;
};

}  // namespace zq::test
