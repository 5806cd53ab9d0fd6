// Start language: the interface's language while the game itself isn't there yet.
#pragma once

#include <filesystem>
#include <optional>

#include "data/languages.h"
#include "platform/storage/preferences.h"

namespace zq::app {

// Of the named file, or else the player's own. Nothing, and a line on the error stream, when they can't be read.
std::optional<platform::preferences::Map> load_preferences(const std::optional<std::filesystem::path>& named);

class StartLanguage {
 public:
  explicit StartLanguage(const std::optional<std::filesystem::path>& preferences_file);  // the one that is stored there
  ~StartLanguage();                                                                      // back to English
  StartLanguage(const StartLanguage&) = delete;
  StartLanguage& operator=(const StartLanguage&) = delete;

  void use(std::string_view choice);  // a language's tag; anything else means that of the system
  const data::languages::Language& system() const { return system_; }

 private:
  data::languages::InterfaceText catalogue_;
  const data::languages::Language& system_;
};

}  // namespace zq::app
