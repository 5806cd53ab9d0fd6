// A row of the table of self-checks: one command line of the real program, and what is to come of it.
#pragma once

#include <string>
#include <vector>

namespace zq::test {

struct Row {
  // `options` are read by a shell, and follow "--preferences-file p.conf --mute --skip-intro".
  // The program has to print `text` on the way.
  Row(std::string test_name, std::string command_options, std::string text = {})
      : name{std::move(test_name)}, options{std::move(command_options)}, said{std::move(text)} {}

  // A shell line that runs first, in the same folder. It knows `game OPTIONS`, `fixture OPTIONS` (which writes the
  // fixture game as "game"), $CONTENT and $PACK (the built fixture game and its pictures).
  Row& after(std::string line) { return preparation = std::move(line), *this; }
  Row& then(std::string line) { return judgement = std::move(line), *this; }  // the same, afterwards; it has to succeed
  Row& with(std::string variable) { return environment.push_back(std::move(variable)), *this; }  // "NAME=value"
  Row& saying(std::string text) { return said.push_back(std::move(text)), *this; }
  Row& never_saying(std::string text) { return unsaid.push_back(std::move(text)), *this; }
  Row& ending_with(int exit_status) { return status = exit_status, *this; }
  Row& on_a_display() { return display = true, *this; }  // an X server, in place of SDL's dummy driver
  Row& with_sound() { return muted = false, *this; }
  Row& with_intro() { return intro = true, *this; }

  std::string name, options;
  std::vector<std::string> said, unsaid, environment;
  std::string preparation, judgement;
  int status = 0;
  bool display = false, muted = true, intro = false;
};

// Makes each row a test, "SelfCheck.NAME". With ZQ_STALL=30 the program is stopped for 30 ms at a time.
bool register_rows(const std::vector<Row>& rows);

}  // namespace zq::test
