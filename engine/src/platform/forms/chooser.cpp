// The chooser of files and folders: a path that can be typed, above the folder's entries.
#include <algorithm>

#include "base/ascii.h"
#include "platform/forms/dialogs.h"
#include "platform/forms/loop.h"

namespace zq::platform::forms {
namespace {

namespace fs = std::filesystem;

enum class Wanted { file, folder, new_file, new_folder };
enum Id { path_id = 100, list_id, filter_id, status_id, ok_id };

// Works on the text alone: "/a/b/../c/" becomes "/a/c/", and then "/a/c" without its slash. The
// root stays "/".
fs::path plain(const fs::path& path) {
  const fs::path normal = path.lexically_normal();
  return normal.has_filename() ? normal : normal.parent_path();
}

// The next chooser opens where the last one was left.
fs::path& last_folder() {
  std::error_code ignored;
  static fs::path folder = fs::current_path(ignored);
  return folder;
}

// Tries the patterns from left to right, calling itself for the rest. "MAP.UFO" against
// "*.hpi;*.ufo" fails the first, then matches by its ending ".ufo".
bool matches(std::string_view name, std::string_view patterns) {
  const std::string_view pattern = patterns.substr(0, patterns.find(';'));
  // "*.*" also takes names without a dot.
  if (pattern == "*.*" || base::same_letters(name, pattern)) return true;
  if (pattern.starts_with('*')) {
    const std::string_view ending = pattern.substr(1);
    if (name.size() >= ending.size() && base::same_letters(name.substr(name.size() - ending.size()), ending))
      return true;
  }
  // The pattern is shorter than the list only if a semicolon follows it, which is what ends the
  // recursion.
  return pattern.size() < patterns.size() && matches(name, patterns.substr(pattern.size() + 1));
}

// One question from opening to answer. ask() lists a folder and runs the form; the handlers then
// lead to enter(), which lists another folder, or to accept(), which checks the path through
// allowed(). Only accept() sets `chosen_`, so closing the form in another way gives an empty
// answer.
class Chooser {
 public:
  Chooser(const std::string& title, Wanted wanted, std::vector<Filter> filters)
      : wanted_(wanted),
        filters_(std::move(filters)),
        form_({.title = title, .w = 640, .h = 460, .min_w = 480, .min_h = 260, .modal = true}) {
    form_.add(path_id, Kind::edit, {});
    form_.add(list_id, Kind::list, {});
    Control& choice = form_.add(filter_id, Kind::choice, {});
    for (const Filter& filter : filters_) choice.items.push_back(filter.name);
    // Without filters the choice is hidden, and enter() does not look at its selection.
    choice.visible = !filters_.empty();
    form_.select(filter_id, 0);
    form_.add(status_id, Kind::label, {});
    form_.add(ok_id, Kind::button, {}, "OK", default_button);
    form_.add(cancel_id, Kind::button, {}, "Cancel");
    // Both handlers hold `this`, so a Chooser has to stay where it was built for as long as its
    // form is used.
    form_.on_size = [this](int w, int h) { lay_out(w, h); };
    form_.on_command = [this](int id, Notice notice) { command(id, notice); };
  }

  ChosenPath ask(Form* owner, const std::string& name) {
    // A scripted path is made absolute but does not pass through allowed(), and the remembered
    // folder stays as it is.
    if (const auto scripted = take_scripted_answer(form_.setup().title)) {
      return scripted->empty() ? ChosenPath{} : plain(fs::absolute(*scripted));
    }
    name_ = name;
    enter(last_folder());
    if (form_.show(owner ? owner->native() : 0)) run_modal(form_);
    // For a chosen folder this is the one above it, so the next chooser lists it among the
    // entries.
    if (chosen_) last_folder() = chosen_->parent_path();
    return chosen_;
  }

 private:
  bool wants_folder() const { return wanted_ == Wanted::folder || wanted_ == Wanted::new_folder; }

  void lay_out(int w, int h) {
    form_.place(path_id, {12, 12, w - 24, 28});
    form_.place(list_id, {12, 48, w - 24, h - 124});
    form_.place(status_id, {12, h - 70, w - 24, 22});
    form_.place(filter_id, {12, h - 40, w - 240, 26});
    form_.place(ok_id, {w - 212, h - 42, 96, 30});
    form_.place(cancel_id, {w - 108, h - 42, 96, 30});
  }

  void command(int id, Notice notice) {
    if (id == cancel_id) form_.hide();
    // Lists the same folder again, now by the newly selected filter.
    if (id == filter_id) enter(folder_);
    if (id == ok_id) accept();
    if (id != list_id || form_.at(list_id).selection < 0) return;
    const std::string row = form_.at(list_id).items[form_.at(list_id).selection];
    // The row "../" in "/a/b" gives "/a/b/../", which plain() turns into "/a".
    form_.set_text(path_id, plain(folder_ / row).string());
    // Activating a row opens a folder or accepts a file. Merely selecting it only fills in the
    // path, which accept() reads.
    if (notice == Notice::activated) row.ends_with('/') ? enter(plain(folder_ / row)) : accept();
  }

  // Taken by value, since the filter's handler passes `folder_` itself.
  void enter(fs::path folder) {
    folder_ = std::move(folder);
    std::vector<std::string> rows, files;
    std::error_code failure, ignored;
    // The error code forms keep an unreadable folder from throwing. Entries found before the
    // failure are still shown.
    for (fs::directory_iterator entry{folder_, failure}, end; !failure && entry != end; entry.increment(failure)) {
      const std::string name = entry->path().filename().string();
      if (name.starts_with('.')) continue;
      if (entry->is_directory(ignored)) {
        rows.push_back(name + '/');
      } else if (!wants_folder() &&
                 (filters_.empty() || matches(name, filters_[form_.at(filter_id).selection].patterns))) {
        files.push_back(name);
      }
    }
    std::ranges::sort(rows);
    std::ranges::sort(files);
    // The root has no relative part and so gets no way up. Folders come before files, each group
    // sorted by itself.
    if (folder_.has_relative_path()) rows.insert(rows.begin(), "../");
    rows.insert(rows.end(), files.begin(), files.end());
    // Cleared before the items change, so the old selection cannot point past the end of a shorter
    // list.
    form_.select(list_id, -1);
    form_.set_items(list_id, std::move(rows));
    form_.set_text(status_id, failure ? "This folder cannot be read: " + failure.message() : "");
    // An empty name leaves the path ending in a slash, ready for a name to be typed after it.
    form_.set_text(path_id, (folder_ / name_).string());
    form_.focus(path_id);
  }

  void accept() {
    // A typed absolute path replaces `folder_` here; a relative one is taken from it.
    const fs::path path = plain(folder_ / form_.text(path_id));
    std::error_code ignored;
    const fs::file_status status = fs::status(path, ignored);
    // In a chooser of files, a typed folder is opened rather than answered.
    if (fs::is_directory(status) && !wants_folder()) return enter(path);
    if (!allowed(path, status)) return;
    chosen_ = path;
    form_.hide();
  }

  // True lets accept() close the form. False keeps it open, with the reason in the status line
  // unless the user just declined to make a folder.
  bool allowed(const fs::path& path, fs::file_status status) {
    std::error_code failure;
    const std::string name = '"' + path.filename().string() + '"';
    if (wanted_ == Wanted::file) return fs::is_regular_file(status) || refuse("There is no file " + name + '.');
    if (wanted_ == Wanted::new_file) {
      // A new file needs a folder that is there already; only a new folder may have its missing
      // parents made too.
      if (!fs::is_directory(path.parent_path(), failure)) return refuse("That folder does not exist.");
      return !fs::exists(status) || refuse(name + " exists already.");
    }
    if (fs::exists(status)) return fs::is_directory(status) || refuse(name + " is not a folder.");
    if (wanted_ == Wanted::folder) return refuse("There is no folder " + name + '.');
    if (!agrees("There is no folder " + name + ". Make it?")) return false;
    return fs::create_directories(path, failure) || refuse("The folder cannot be made: " + failure.message());
  }

  bool agrees(const std::string& question) {
    return message_box(&form_, form_.setup().title, question, Ask::yes_no) == Answer::yes;
  }

  // Answers false so that a check can end in `|| refuse(...)`.
  bool refuse(const std::string& reason) {
    form_.set_text(status_id, reason);
    return false;
  }

  Wanted wanted_;
  std::vector<Filter> filters_;
  Form form_;
  fs::path folder_;
  std::string name_;  // offered for a new file
  ChosenPath chosen_;
};

}  // namespace

ChosenPath open_file(Form* owner, const std::string& title, const std::vector<Filter>& filters) {
  return Chooser{title, Wanted::file, filters}.ask(owner, "");
}

ChosenPath open_folder(Form* owner, const std::string& title) {
  return Chooser{title, Wanted::folder, {}}.ask(owner, "");
}

ChosenPath save_folder(Form* owner, const std::string& title) {
  return Chooser{title, Wanted::new_folder, {}}.ask(owner, "");
}

ChosenPath save_file(Form* owner, const std::string& title, const Filter& filter, const std::string& name) {
  return Chooser{title, Wanted::new_file, {filter}}.ask(owner, name);
}

}  // namespace zq::platform::forms
