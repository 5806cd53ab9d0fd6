// A hook of an extension: a function pointer that knows its own name, and the three ways to call it.
#pragma once

#include <algorithm>
#include <concepts>
#include <exception>
#include <stdexcept>
#include <string>
#include <utility>

namespace zq::app {

// What went wrong inside a hook.
struct HookError {
  bool set = false;
  std::string message;
};

void keep_hook_error(HookError& error, const char* message) noexcept;

template <std::size_t Size>
struct HookName {
  char text[Size]{};
  consteval HookName(const char (&name)[Size]) { std::copy_n(name, Size, text); }
};

// Empty where the extension takes no part.
template <HookName Name, class Signature>
class Hook;

template <HookName Name, class Answer, class... Arguments>
class Hook<Name, Answer(Arguments...)> {
 public:
  using HookAnswer = Answer;
  using Function = Answer (*)(void* user_data, Arguments...);
  static constexpr const char* name = Name.text;

  constexpr Hook() = default;
  template <std::convertible_to<Function> Callable>
  constexpr Hook(Callable function) : function_(function) {}
  explicit operator bool() const { return function_ != nullptr; }
  bool operator==(const Hook&) const = default;

  // Lets escape what the hook throws. An empty hook answers the zero value.
  Answer operator()(void* user_data, Arguments... arguments) const {
    if (!function_) return Answer();
    return function_(user_data, std::forward<Arguments>(arguments)...);
  }

 private:
  Function function_ = nullptr;
};

// Leaves a failure in `error` and answers the zero value.
template <class Table, class HookType, class... Arguments>
auto call_hook(const Table& table, HookType Table::*hook, HookError& error, Arguments&&... arguments) ->
    typename HookType::HookAnswer {
  error.set = false;
  error.message.clear();
  try {
    return (table.*hook)(table.user_data, std::forward<Arguments>(arguments)...);
  } catch (const std::exception& failure) {
    keep_hook_error(error, failure.what());
  } catch (...) {
    keep_hook_error(error, "an exception that is not a std::exception");
  }
  return typename HookType::HookAnswer();
}

// Throws a failure on, with the hook's message alone.
template <class Table, class HookType, class... Arguments>
auto call_hook_or_raise(const Table& table, HookType Table::*hook, Arguments&&... arguments) ->
    typename HookType::HookAnswer {
  HookError error;
  if constexpr (std::is_void_v<typename HookType::HookAnswer>) {
    call_hook(table, hook, error, std::forward<Arguments>(arguments)...);
    if (error.set) throw std::runtime_error(error.message);
  } else {
    auto answer = call_hook(table, hook, error, std::forward<Arguments>(arguments)...);
    if (error.set) throw std::runtime_error(error.message);
    return answer;
  }
}

// Hands a failure to `report` (hook name, message) and goes on.
template <class Table, class HookType, class Report, class... Arguments>
auto call_hook_or_report(const Table& table, HookType Table::*hook, const Report& report, Arguments&&... arguments) ->
    typename HookType::HookAnswer {
  HookError error;
  if constexpr (std::is_void_v<typename HookType::HookAnswer>) {
    call_hook(table, hook, error, std::forward<Arguments>(arguments)...);
    if (error.set) report(HookType::name, error.message.c_str());
  } else {
    auto answer = call_hook(table, hook, error, std::forward<Arguments>(arguments)...);
    if (error.set) report(HookType::name, error.message.c_str());
    return answer;
  }
}

}  // namespace zq::app
