/*
 * Turns the argument list into one `Options` value in a single walk, followed by checks that need
 * the whole line. Each argument goes to the first branch that takes it: the option table, a few
 * options handled here, the extension, mod packages, and last the old one-letter switches, which
 * are gathered into one string. That string is parsed after the walk, then contradictory
 * acceleration options are refused, and the general rules run last on the nearly finished result.
 * Any refusal leaves as an exception, so a caller never receives half-read options.
 */
#include "app/core/options/parse-options.h"

#include <algorithm>
#include <cstdlib>
#include <stdexcept>
#include <string>
#include <string_view>

#include "app/core/extensions/extension.h"
#include "app/core/options/names.h"
#include "app/core/options/option-rules.h"
#include "app/core/options/option-table.h"
#include "app/core/options/options.h"
#include "app/core/options/usage-text.h"
#include "app/core/options/value-parsers.h"
#include "app/core/text/text-paths.h"
#include "ui/engine-settings/hardware-acceleration.h"

namespace zq::app {
namespace {

using ui::engine_settings::HardwareAcceleration;

// Remembers the first two different answers, so that a contradiction is named.
struct AccelerationOptions {
  // An empty first text means that no acceleration option has been seen, and an empty second one
  // that no answer has differed from `first`. The texts are copies, used later in the error
  // message.
  std::string texts[2];
  HardwareAcceleration first{};

  // The latest value is stored even when it contradicts an earlier one, since `check` refuses the
  // line afterwards. `--hardware-acceleration` followed by `--hardware-acceleration=full` agree,
  // so the second text stays empty. With `--no-hardware-acceleration` after them, it is filled.
  void take(Options& options, std::string_view text, HardwareAcceleration value) {
    options.hardware_acceleration = value;
    if (texts[0].empty()) {
      texts[0] = text;
      first = value;
    } else if (value != first && texts[1].empty()) {
      texts[1] = text;
    }
  }

  void check() const {
    if (texts[1].empty()) return;
    // Sorting the two texts gives the same message whichever option came first on the line.
    const auto [smaller, larger] = std::minmax(texts[0], texts[1]);
    throw std::runtime_error(smaller + " and " + larger + " cannot be used together");
  }
};

// The match is exact and case-sensitive, so an empty value, as in `--hardware-acceleration=`, is
// refused too.
HardwareAcceleration acceleration_value(std::string_view text) {
  if (text == "off") return HardwareAcceleration::off;
  if (text == "basic") return HardwareAcceleration::basic;
  if (text == "full") return HardwareAcceleration::full;
  throw std::runtime_error("--hardware-acceleration takes off, basic or full");
}

bool take_acceleration(Options& options, std::string_view argument, AccelerationOptions& given) {
  static constexpr std::string_view name = "--hardware-acceleration";
  if (argument == name) {
    given.take(options, argument, HardwareAcceleration::full);
  } else if (argument == "--no-hardware-acceleration") {
    given.take(options, argument, HardwareAcceleration::off);
  } else if (argument.starts_with(name) && argument[name.size()] == '=') {
    // Reading the character after the name is in range: the bare name was taken above, so a text
    // that starts with it is longer here. `--hardware-accelerationx` falls through and ends up
    // with the extension.
    given.take(options, argument, acceleration_value(argument.substr(name.size() + 1)));
  } else {
    return false;
  }
  return true;
}

void take_extension_option(Options& options, const char* argument, ArgumentWalk& walk, OptionRequests& requests,
                           const Extension& extension) {
  // The lambda captures nothing, so it converts to a plain function pointer and gets the walk
  // through `state`. A value the extension takes thus comes from the same walk, and the main loop
  // does not read it again as an option.
  const OptionValues values{&walk, [](void* state) { return static_cast<ArgumentWalk*>(state)->next_value(); }};
  unsigned flags = 0;
  if (!call_hook_or_raise(extension, &Extension::take_option, argument, values, flags)) {
    throw std::runtime_error(std::string("unknown option: ") + argument);
  }
  // Flags can only switch these on; an extension cannot undo what an earlier option set.
  if (flags & option_headless) options.headless_check = true;
  if (flags & option_skips_intro) options.skip_intro = true;
  if (flags & option_automated) requests.automated = true;
}

// Keeps what an extension throws out of the switch parser, and asks the extension no more after that.
struct GuardedSwitches {
  const command_line::SwitchHandler* handler;
  HookError error;

  template <class Call>
  int guard(const Call& call) noexcept {
    // After the first failure the callbacks do nothing and answer 0, so the first error is the one
    // reported.
    if (error.set) return 0;
    try {
      return call();
    } catch (const std::exception& failure) {
      keep_hook_error(error, failure.what());
    } catch (...) {
      keep_hook_error(error, "an exception that is not a std::exception");
    }
    return 0;
  }
};

void parse_old_switches(Options& options, const std::string& line, const Extension& extension) {
  GuardedSwitches guarded{call_hook_or_raise(extension, &Extension::switch_handler), {}};
  const command_line::SwitchHandler wrapper{
      &guarded,
      [](void* state, char letter, const command_line::SwitchArguments* arguments, unsigned* flags) {
        auto& self = *static_cast<GuardedSwitches*>(state);
        return self.guard([&] {
          // A handler may leave out `take` or `reset`; a missing `take` answers 0, as a failed one
          // does.
          return self.handler->take ? self.handler->take(self.handler->user_data, letter, arguments, flags) : 0;
        });
      },
      [](void* state) {
        auto& self = *static_cast<GuardedSwitches*>(state);
        self.guard([&] {
          if (self.handler->reset) self.handler->reset(self.handler->user_data);
          return 0;
        });
      }};
  using command_line::ParseResult;
  const ParseResult result = command_line::parse(line.c_str(), options.switches, guarded.handler ? &wrapper : nullptr);
  // Must come before the result is looked at: a failed callback answered 0 to the parser, so the
  // result may blame a switch when the extension's own error is the cause.
  if (guarded.error.set) throw std::runtime_error(guarded.error.message);
  switch (result) {
    case ParseResult::parsed:
      return;
    case ParseResult::r_switch: {
      const char* text = call_hook_or_raise(extension, &Extension::text, ExtensionText::r_switch_error);
      throw std::runtime_error(text ? text : "-r registers the game for multiplayer, which this game does not need");
    }
    case ParseResult::line_too_long:
      throw std::runtime_error("the game switches exceed the command-line limit");
    case ParseResult::word_too_long:
      throw std::runtime_error("the language argument is too long");
    case ParseResult::switch_not_taken:
      throw std::runtime_error(std::string("-") + options.switches.unhandled_switch + " is not handled by this build");
  }
}

}  // namespace

Options parse_options(int argument_count, char** arguments, const Extension& extension) {
  Options options;
  OptionRequests requests;
  AccelerationOptions acceleration;
  std::string old_switches;

  ArgumentWalk walk{argument_count, arguments};
  // `next_value` works on this same index, which starts at 1 to pass over the program's name.
  for (; walk.index < argument_count; ++walk.index) {
    const char* argument = walk.option = arguments[walk.index];
    const std::string_view text = argument;
    if (const OptionRow* row = find_option(text)) {
      row->apply(options, walk);
    } else if (text == "--full-screen") {
      requests.full_screen = true;
    } else if (take_acceleration(options, text, acceleration)) {
    } else if (text == "-h" || text == "--help") {
      print_usage(extension);
      // Ends the program in mid-walk: options after this one are never read, but a refused one
      // before it has already thrown.
      std::exit(0);
    } else if (text.starts_with("--")) {
      take_extension_option(options, argument, walk, requests, extension);
    } else if (text.starts_with("-psn_")) {  // the system's own way to start a program
    } else if (mod_install::names_mod_package(path_from_utf8(text))) {
      options.install_mods.push_back(mod_package_path(text));
    } else {
      // The words are joined again because the switch parser takes one line: -d, -s and a language
      // become "-d -s LANGUAGE".
      if (!old_switches.empty()) old_switches += ' ';
      old_switches += text;
    }
  }
  parse_old_switches(options, old_switches, extension);
  acceleration.check();
  apply_option_rules(options, walk, requests, extension);
  return options;
}

}  // namespace zq::app
