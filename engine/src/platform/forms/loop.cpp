/*
 * Runs the handlers of the registered forms. A turn of `wait` takes queued events, posts, timers
 * and stale canvases in that order, sleeps until something happens or a timer is due, and then
 * takes the events and posts that came meanwhile. Handlers may destroy forms, so the steps look a
 * form up in the shared list again before they go on with it. While a modal form is set, the
 * others are passed over. `wake` may come from another thread and meets `sleep` under one lock.
 */
#include "platform/forms/loop.h"

#include <algorithm>
#include <condition_variable>
#include <utility>

#include "platform/forms/native-window.h"

namespace zq::platform::forms {
namespace {

// Never destroyed, since a form may be a static too.
struct Shared {
  std::vector<Form*> forms;
  Form* modal = nullptr;
  std::mutex sleep_lock;
  std::condition_variable sleeper;
  bool woken = false;
  bool in_toolkit = false;
};
Shared& shared() {
  static Shared& all = *new Shared;
  return all;
}

bool lives(const Form* form) { return std::ranges::count(shared().forms, form) != 0; }
bool takes_part(const Form* form) { return lives(form) && (!shared().modal || shared().modal == form); }

// A step may make and destroy forms. True when any step did something.
bool for_each_form(bool (*step)(Form&)) {
  bool busy = false;
  // The copy keeps the walk valid when a step changes the list; `takes_part` then skips forms that
  // have gone or are now shut out by a modal one.
  for (Form* form : std::vector{shared().forms}) {
    if (takes_part(form)) busy |= step(*form);
  }
  return busy;
}

void sleep(int ms) {
  Shared& all = shared();
  std::unique_lock lock{all.sleep_lock};
  if (any_shown()) {
    // A wake that came before the sleep must not be lost, so the toolkit is then only polled.
    if (all.woken) ms = 0;
    // Set under the lock, so `wake` knows which of the two kinds of sleep it has to end.
    all.in_toolkit = true;
    lock.unlock();
    platform_wait(ms);
    lock.lock();
    all.in_toolkit = false;
  } else if (ms > 0) {
    all.sleeper.wait_for(lock, std::chrono::milliseconds{ms}, [&] { return all.woken; });
  }
  all.woken = false;
}

}  // namespace

void Loop::enter(Form& form) { shared().forms.push_back(&form); }
void Loop::leave(Form& form) { std::erase(shared().forms, &form); }

void Loop::wake() {
  Shared& all = shared();
  const std::lock_guard lock{all.sleep_lock};
  // One wake is enough until `sleep` clears the flag, however many posts arrive.
  if (std::exchange(all.woken, true)) return;
  all.in_toolkit ? platform_wake() : all.sleeper.notify_one();
}

void Loop::call(Form& form, const std::function<void()>& handler) {
  try {
    handler();
  } catch (const std::exception& failure) {
    if (!lives(&form) || !form.on_error) throw;
    form.on_error(failure.what());
  }
}

bool Loop::run_events(Form& form) {
  const bool any = !form.events_.empty();
  while (lives(&form) && !form.events_.empty()) {
    // Taken out before it runs, since the handler may destroy the form or call `wait` itself.
    const auto event = std::move(form.events_.front());
    form.events_.pop_front();
    call(form, event);
  }
  return any;
}

// Only as many as wait now, so that a busy thread cannot keep the window from its events.
bool Loop::run_posts(Form& form) {
  std::unique_lock lock{form.posts_lock_};
  const std::size_t count = form.posts_.size();
  // The queue is tested too, because a handler that waits for a dialog may already have emptied
  // it.
  for (std::size_t i = 0; i < count && !form.posts_.empty(); ++i) {
    const auto work = std::move(form.posts_.front());
    form.posts_.pop_front();
    lock.unlock();
    call(form, work);
    // The mutex went with the form. The lock isn't held here, so its destructor leaves the mutex
    // alone.
    if (!lives(&form)) break;
    lock.lock();
  }
  return count != 0;
}

bool Loop::run_timers(Form& form) {
  bool any = false;
  for (const auto& timer : std::vector{form.timers_}) {
    if (!lives(&form)) break;
    const auto now = Form::Clock::now();
    if (timer->due > now) continue;
    any = true;
    // Counted from now, so missed periods are not made up: 100 ms, due at 1000 and run at 1350,
    // gives 1450. It is set before the work, which may itself wait.
    timer->due = now + timer->period;
    call(form, [&] {
      if (!timer->work() && lives(&form)) std::erase(form.timers_, timer);
    });
  }
  return any;
}

bool Loop::paint_canvases(Form& form) {
  if (form.stale_canvases_.empty() || !form.shown() || form.minimised()) return false;
  // The list is emptied first, so a repaint asked for while painting waits for the next turn.
  for (const int id : std::exchange(form.stale_canvases_, {})) {
    if (!lives(&form)) break;
    const Control& canvas = form.at(id);
    if (form.on_paint && canvas.visible && canvas.rect.w > 0 && canvas.rect.h > 0) {
      call(form, [&] { form.on_paint(id); });
    }
  }
  return true;
}

int Loop::until_next_timer(int ms) {
  for (const Form* form : shared().forms) {
    if (!takes_part(form)) continue;
    for (const auto& timer : form->timers_) {
      // Rounded up: 0.4 ms left gives 1, where 0 would make the loop spin until the timer is due.
      const auto left = std::chrono::ceil<std::chrono::milliseconds>(timer->due - Form::Clock::now());
      ms = static_cast<int>(std::clamp<std::int64_t>(left.count(), 0, ms));
    }
  }
  return ms;
}

void wait(int ms) {
  if (shared().forms.empty() && ms <= 0) return;
  bool busy = for_each_form(Loop::run_events);
  busy |= for_each_form(Loop::run_posts);
  busy |= for_each_form(Loop::run_timers);
  busy |= for_each_form(Loop::paint_canvases);
  // After any work the sleep is skipped, as handlers may have queued more.
  ms = busy ? 0 : Loop::until_next_timer(std::max(ms, 0));
  do {
    sleep(std::exchange(ms, 0));
    for_each_form(Loop::run_events);
    // Once a modal form has closed, its loop ends first: until then the others' handlers don't run.
  } while (platform_holds_input() && (shared().modal ? shared().modal->shown() : any_shown()));
  for_each_form(Loop::run_posts);
}

bool any_shown() { return std::ranges::any_of(shared().forms, &Form::shown); }

void run(Form& form) {
  while (form.shown()) wait(1000);
}

void run_modal(Form& form, const std::function<bool()>& idle) {
  struct Turn {
    Form& form;
    Form* before = std::exchange(shared().modal, &form);
    // Runs on an exception too, and puts back the outer modal form when dialogs are nested.
    ~Turn() {
      shared().modal = before;
      form.hide();
    }
  } turn{form};
  while (form.shown() && (!idle || idle())) wait(idle ? 16 : 1000);
}

}  // namespace zq::platform::forms
