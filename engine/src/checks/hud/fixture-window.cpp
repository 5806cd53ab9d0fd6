/*
 * Takes away a window's border and size limits for the life of an object, then puts them back. The
 * constructor reads the state, refuses a window in a state that restore() has no call for, and
 * lifts the limits. restore() writes the saved values and reads them again to compare. The armed_
 * flag tells whether a restoration is still due, so a call after a successful one does nothing.
 */
#include "checks/hud/fixture-window.h"

#include <SDL3/SDL.h>

#include <cstdio>
#include <stdexcept>

namespace zq::app {
namespace {

constexpr u64 not_ordinary = SDL_WINDOW_FULLSCREEN | SDL_WINDOW_MINIMIZED | SDL_WINDOW_MAXIMIZED;

}  // namespace

NativeFixtureWindow::NativeFixtureWindow(SDL_Window* window, std::string check)
    : window_(window), check_(std::move(check)), saved_(read()) {
  if (saved_.flags & not_ordinary)
    throw std::runtime_error(check_ + ": fixture requires an ordinary window; state unchanged");
  armed_ = true;
  try {
    lift();
  } catch (const std::exception&) {
    // The destructor doesn't run for an object whose constructor throws, so a half-done lift has
    // to be undone here.
    restore();
    throw;
  }
}

NativeFixtureWindow::~NativeFixtureWindow() {
  try {
    restore();
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
  }
}

void NativeFixtureWindow::restore() {
  if (!armed_) return;
  require(SDL_SetWindowBordered(window_, !(saved_.flags & SDL_WINDOW_BORDERLESS)), "restore border");
  // Size and position go back while the limits are still lifted, so that no limit can bend them;
  // the limits follow once the geometry has settled.
  require(SDL_SetWindowSize(window_, saved_.size.x, saved_.size.y), "restore size");
  require(SDL_SetWindowPosition(window_, saved_.position.x, saved_.position.y), "restore position");
  require(SDL_SyncWindow(window_), "synchronize restored geometry");
  require(SDL_SetWindowMinimumSize(window_, saved_.minimum.x, saved_.minimum.y), "restore minimum");
  require(SDL_SetWindowMaximumSize(window_, saved_.maximum.x, saved_.maximum.y), "restore maximum");
  require(SDL_SetWindowAspectRatio(window_, saved_.least_aspect, saved_.greatest_aspect), "restore aspect");
  require(SDL_SyncWindow(window_), "synchronize restored limits");
  // armed_ is cleared only after the state reads back equal, so when a step or this comparison
  // fails, the destructor tries once more.
  if (read() != saved_) throw std::runtime_error(check_ + ": fixture window restoration differs");
  armed_ = false;
}

void NativeFixtureWindow::require(bool ok, const char* step) const {
  if (!ok) throw std::runtime_error(check_ + ": fixture window " + step + ": " + SDL_GetError());
}

NativeFixtureWindow::State NativeFixtureWindow::read() const {
  State state;
  // Other flags, such as input focus, may change in the meantime and would make the comparison in
  // restore() fail.
  state.flags = SDL_GetWindowFlags(window_) & (not_ordinary | SDL_WINDOW_BORDERLESS);
  require(SDL_GetWindowPosition(window_, &state.position.x, &state.position.y), "read position");
  require(SDL_GetWindowSize(window_, &state.size.x, &state.size.y), "read size");
  require(SDL_GetWindowSizeInPixels(window_, &state.pixels.x, &state.pixels.y), "read pixels");
  require(SDL_GetWindowMinimumSize(window_, &state.minimum.x, &state.minimum.y), "read minimum");
  require(SDL_GetWindowMaximumSize(window_, &state.maximum.x, &state.maximum.y), "read maximum");
  require(SDL_GetWindowAspectRatio(window_, &state.least_aspect, &state.greatest_aspect), "read aspect");
  return state;
}

void NativeFixtureWindow::lift() const {
  // Zero means "no limit" to SDL, here and in the two calls below.
  require(SDL_SetWindowMaximumSize(window_, 0, 0), "clear maximum");
  require(SDL_SetWindowMinimumSize(window_, 0, 0), "clear minimum");
  require(SDL_SetWindowAspectRatio(window_, 0, 0), "clear aspect");
  require(SDL_SetWindowBordered(window_, false), "use unconstrained fixture border");
  require(SDL_SyncWindow(window_), "synchronize fixture border");
}

}  // namespace zq::app
