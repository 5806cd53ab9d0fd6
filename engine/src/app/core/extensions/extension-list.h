// Extension list: the optional features that this program was built with, heard through one table.
#pragma once

#include <memory>
#include <span>

#include "app/core/extensions/extension.h"

namespace zq::app {

struct RegisteredExtension {
  const char* name = nullptr;
  void (*init)(Extension& extension) = nullptr;  // fills an empty table
};

// Must outlive every copy of the combined table.
class ExtensionList {
 public:
  // Throws when two extensions fill a hook that only one may fill.
  explicit ExtensionList(std::span<const RegisteredExtension> registered);
  ~ExtensionList();
  ExtensionList(const ExtensionList&) = delete;
  ExtensionList& operator=(const ExtensionList&) = delete;

  // A hook is empty where no extension fills it.
  const Extension& combined() const;

  struct State;

 private:
  std::unique_ptr<State> state_;
};

}  // namespace zq::app
