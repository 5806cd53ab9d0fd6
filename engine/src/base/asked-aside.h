// Asked aside: a question that may take its time, such as one to a name server, on a thread that nobody waits for.
#pragma once

#include <future>
#include <thread>
#include <utility>

namespace zq::base {

// Unlike that of `std::async`, the answer can be given up.
template <class Question>
auto ask_aside(Question question) {
  std::packaged_task<std::invoke_result_t<Question>()> task{std::move(question)};
  auto answer = task.get_future();
  std::thread{std::move(task)}.detach();
  return answer;
}

template <class Answer>
bool is_answered(const std::future<Answer>& answer) {
  return answer.wait_for(std::chrono::seconds{0}) == std::future_status::ready;
}

}  // namespace zq::base
