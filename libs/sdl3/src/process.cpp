// Streams of bytes in memory, files and pipes; child processes.
#include <errno.h>
#include <fcntl.h>
#include <poll.h>
#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <mutex>
#include <vector>

#include "layer.h"

// Streams and child processes built on POSIX descriptors and posix_spawn. A stream either reads
// the caller's memory or wraps a descriptor, and reading, writing and closing choose their path by
// that. SDL_CreateProcess packs its arguments into properties for SDL_CreateProcessWithProperties,
// which makes the pipes, spawns the child and wraps our ends as streams. Such a stream can be
// closed on its own or with its process, because holder lets closing clear the process's pointer.
// SDL_WaitProcess collects the child's status once and keeps it for later calls.
// SDL_DestroyProcess leaves a child that still runs to a detached thread.
extern char** environ;

struct SDL_IOStream {
  const Uint8* memory = nullptr;  // memory that is only read
  // For memory streams: place never passes size, so size - place can't wrap around.
  std::size_t size = 0, place = 0;
  int descriptor = -1;  // a file or a pipe
  SDL_PropertiesID properties = 0;
  // Points at the process's own field. Closing sets that field to null, or SDL_DestroyProcess
  // would close the stream a second time.
  SDL_IOStream** holder = nullptr;  // the process that would close it too
};

namespace layer {

SDL_IOStream* open_pipe(int descriptor) {
  auto* stream = new SDL_IOStream;
  stream->descriptor = descriptor;
  return stream;
}

}  // namespace layer

// The bytes are not copied, so the memory must outlive the stream.
SDL_IOStream* SDL_IOFromConstMem(const void* memory, std::size_t size) {
  if (!memory || !size) {
    layer::failed("Parameter 'mem' is invalid");
    return nullptr;
  }
  auto* stream = new SDL_IOStream;
  stream->memory = static_cast<const Uint8*>(memory);
  stream->size = size;
  return stream;
}

SDL_IOStream* SDL_IOFromFile(const char* file, const char* mode) {
  // An 'r' means the file must exist; otherwise it is created, and emptied unless there is an 'a'.
  // So "rb" gives O_RDONLY and "w+" gives O_RDWR | O_CREAT | O_TRUNC, both with O_CLOEXEC.
  const bool reads = std::strchr(mode, 'r') != nullptr;
  const int flags = (std::strchr(mode, '+') ? O_RDWR
                     : reads                ? O_RDONLY
                                            : O_WRONLY) |
                    O_CLOEXEC | (reads ? 0 : O_CREAT | (std::strchr(mode, 'a') ? O_APPEND : O_TRUNC));
  const int descriptor = open(file, flags, 0666);
  if (descriptor < 0) {
    SDL_SetError("Couldn't open %s: %s", file, std::strerror(errno));
    return nullptr;
  }
  return layer::open_pipe(descriptor);
}

std::size_t SDL_ReadIO(SDL_IOStream* stream, void* bytes, std::size_t size) {
  if (stream->memory) {
    // With 10 bytes and place at 8, asking for 4 gives 2, and the next call gives 0.
    const std::size_t n = std::min(size, stream->size - stream->place);
    std::memcpy(bytes, stream->memory + stream->place, n);
    stream->place += n;
    return n;
  }
  std::size_t done = 0;
  // A pipe may hand over less than was asked, so this goes on until the buffer is full, the data
  // ends or an error comes. EINTR only means that a signal came in between.
  while (done < size) {
    const ssize_t n = read(stream->descriptor, static_cast<Uint8*>(bytes) + done, size - done);
    if (n > 0)
      done += std::size_t(n);
    else if (n == 0 || errno != EINTR)
      break;
  }
  return done;
}

std::size_t SDL_WriteIO(SDL_IOStream* stream, const void* bytes, std::size_t size) {
  if (stream->memory) {
    layer::failed("Can't write to this stream");
    return 0;
  }
  std::size_t done = 0;
  while (done < size) {
    const ssize_t n = write(stream->descriptor, static_cast<const Uint8*>(bytes) + done, size - done);
    if (n > 0)
      done += std::size_t(n);
    else if (n < 0 && errno == EAGAIN) {
      // A descriptor that doesn't block is full: sleep until it takes bytes again instead of
      // spinning.
      pollfd ready{stream->descriptor, POLLOUT, 0};
      poll(&ready, 1, -1);
    } else if (n < 0 && errno != EINTR) {
      // The bytes written before the error still count in the result.
      layer::failed(std::strerror(errno));
      break;
    }
  }
  return done;
}

// Writes go straight to the descriptor, so this layer holds nothing back.
bool SDL_FlushIO(SDL_IOStream*) { return true; }

// Null counts as success, which lets SDL_DestroyProcess pass ends that were never made or are
// closed already. The stream is gone even when close() fails.
bool SDL_CloseIO(SDL_IOStream* stream) {
  if (!stream) return true;
  const bool closed = stream->descriptor < 0 || close(stream->descriptor) == 0;
  if (stream->properties) SDL_DestroyProperties(stream->properties);
  if (stream->holder) *stream->holder = nullptr;
  delete stream;
  return closed;
}

SDL_PropertiesID SDL_GetIOProperties(SDL_IOStream* stream) {
  if (!stream->properties) {
    stream->properties = SDL_CreateProperties();
    if (stream->descriptor >= 0)
      SDL_SetNumberProperty(stream->properties, "SDL.iostream.file_descriptor", stream->descriptor);
  }
  return stream->properties;
}

struct SDL_Process {
  pid_t id = -1;
  // Once true, the id has been given back to the system and must not be signalled or waited for
  // again.
  bool ended = false;
  int exit_code = 0;
  SDL_IOStream* input = nullptr;
  SDL_IOStream* output = nullptr;
  SDL_PropertiesID properties = 0;
};

namespace {

// One of the child's three standard streams: what it gets, and our end where there is one.
struct Plug {
  int child = -1, ours = -1;
};

// Any other option leaves both ends at -1, and the child then keeps the stream it inherits.
bool make_plug(int option, int number, Plug& plug) {
  if (option == SDL_PROCESS_STDIO_APP) {
    int ends[2];
    // The dup2 in the child clears the close-on-exec flag on the copy, so the child keeps just
    // that one. If it also held our writing end of its input, it would never see the end of that
    // input.
    if (pipe2(ends, O_CLOEXEC) != 0) return false;
    plug = number == 0 ? Plug{ends[0], ends[1]} : Plug{ends[1], ends[0]};
  } else if (option == SDL_PROCESS_STDIO_NULL) {
    plug.child = open("/dev/null", (number == 0 ? O_RDONLY : O_WRONLY) | O_CLOEXEC);
    return plug.child >= 0;
  }
  return true;
}

}  // namespace

SDL_Process* SDL_CreateProcess(const char* const* arguments, bool pipes) {
  const SDL_PropertiesID properties = SDL_CreateProperties();
  SDL_SetPointerProperty(properties, SDL_PROP_PROCESS_CREATE_ARGS_POINTER, const_cast<char**>(arguments));
  if (pipes) {
    SDL_SetNumberProperty(properties, SDL_PROP_PROCESS_CREATE_STDIN_NUMBER, SDL_PROCESS_STDIO_APP);
    SDL_SetNumberProperty(properties, SDL_PROP_PROCESS_CREATE_STDOUT_NUMBER, SDL_PROCESS_STDIO_APP);
  }
  SDL_Process* process = SDL_CreateProcessWithProperties(properties);
  SDL_DestroyProperties(properties);
  return process;
}

SDL_Process* SDL_CreateProcessWithProperties(SDL_PropertiesID properties) {
  auto** arguments =
      static_cast<char**>(SDL_GetPointerProperty(properties, SDL_PROP_PROCESS_CREATE_ARGS_POINTER, nullptr));
  // The first argument is also the program, looked up in PATH; the list has to end with a null.
  if (!arguments || !arguments[0]) {
    layer::failed("Parameter 'args' is invalid");
    return nullptr;
  }
  const int options[3] = {
      int(SDL_GetNumberProperty(properties, SDL_PROP_PROCESS_CREATE_STDIN_NUMBER, SDL_PROCESS_STDIO_NULL)),
      int(SDL_GetNumberProperty(properties, SDL_PROP_PROCESS_CREATE_STDOUT_NUMBER, SDL_PROCESS_STDIO_INHERITED)),
      int(SDL_GetNumberProperty(properties, SDL_PROP_PROCESS_CREATE_STDERR_NUMBER, SDL_PROCESS_STDIO_INHERITED))};

  // Whoever writes to a child that has ended gets an error instead of a signal.
  static std::once_flag once;
  std::call_once(once, [] { signal(SIGPIPE, SIG_IGN); });

  Plug plugs[3];
  bool made = true;
  for (int i = 0; i < 3 && made; ++i) made = make_plug(options[i], i, plugs[i]);

  posix_spawn_file_actions_t actions;
  posix_spawnattr_t attributes;
  posix_spawn_file_actions_init(&actions);
  posix_spawnattr_init(&attributes);
  // These actions run in the child in the order they are added. Sending 2 to 1 has to come after 1
  // is in place.
  for (int i = 0; i < 3; ++i)
    if (plugs[i].child >= 0) posix_spawn_file_actions_adddup2(&actions, plugs[i].child, i);
  if (SDL_GetBooleanProperty(properties, SDL_PROP_PROCESS_CREATE_STDERR_TO_STDOUT_BOOLEAN, false))
    posix_spawn_file_actions_adddup2(&actions, 1, 2);
  if (const char* folder = SDL_GetStringProperty(properties, SDL_PROP_PROCESS_CREATE_WORKING_DIRECTORY_STRING, nullptr))
    posix_spawn_file_actions_addchdir_np(&actions, folder);
  // An ignored signal stays ignored in the new program, so the child gets the usual SIGPIPE back.
  sigset_t defaults;
  sigemptyset(&defaults);
  sigaddset(&defaults, SIGPIPE);
  posix_spawnattr_setsigdefault(&attributes, &defaults);
  posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSIGDEF);

  pid_t id = -1;
  // posix_spawnp returns its error number; errno counts only when a plug could not be made.
  const int error = made ? posix_spawnp(&id, arguments[0], &actions, &attributes, arguments, environ) : errno;
  posix_spawn_file_actions_destroy(&actions);
  posix_spawnattr_destroy(&attributes);
  // If we kept the child's writing end open, reading its output would never come to an end.
  for (const Plug& plug : plugs)
    if (plug.child >= 0) close(plug.child);
  if (error) {
    for (const Plug& plug : plugs)
      if (plug.ours >= 0) close(plug.ours);
    layer::failed(std::strerror(error));
    return nullptr;
  }
  if (plugs[2].ours >= 0) close(plugs[2].ours);
  auto* process = new SDL_Process;
  process->id = id;
  const auto hold = [](SDL_IOStream*& place, int descriptor) {
    if (descriptor < 0) return;
    place = layer::open_pipe(descriptor);
    // This is the address of a field in the process, which stays put on the heap until it is
    // deleted.
    place->holder = &place;
  };
  hold(process->input, plugs[0].ours);
  hold(process->output, plugs[1].ours);
  return process;
}

SDL_PropertiesID SDL_GetProcessProperties(SDL_Process* process) {
  if (!process->properties) {
    process->properties = SDL_CreateProperties();
    SDL_SetNumberProperty(process->properties, SDL_PROP_PROCESS_PID_NUMBER, process->id);
  }
  return process->properties;
}

// Also null once the caller has closed this stream with SDL_CloseIO.
SDL_IOStream* SDL_GetProcessInput(SDL_Process* process) {
  if (!process->input) layer::failed("Process not created with I/O enabled");
  return process->input;
}
SDL_IOStream* SDL_GetProcessOutput(SDL_Process* process) {
  if (!process->output) layer::failed("Process not created with I/O enabled");
  return process->output;
}

bool SDL_KillProcess(SDL_Process* process, bool force) {
  if (process->ended) return layer::failed("Process isn't running");
  return kill(process->id, force ? SIGKILL : SIGTERM) == 0 || layer::failed(std::strerror(errno));
}

// False only means that the child still runs and block is off.
bool SDL_WaitProcess(SDL_Process* process, bool block, int* exit_code) {
  if (!process->ended) {
    int status = 0;
    pid_t result;
    do result = waitpid(process->id, &status, block ? 0 : WNOHANG);
    while (result < 0 && errno == EINTR);
    if (result == 0) return false;
    process->ended = true;
    // An exit with 3 gives 3, an end by SIGKILL gives -9, and a failed waitpid gives -1.
    process->exit_code = result < 0            ? -1
                         : WIFEXITED(status)   ? WEXITSTATUS(status)
                         : WIFSIGNALED(status) ? -WTERMSIG(status)
                                               : -255;
  }
  if (exit_code) *exit_code = process->exit_code;
  return true;
}

void SDL_DestroyProcess(SDL_Process* process) {
  if (!process) return;
  // Closing the pipes comes before waiting: a child that reads its input to the end can then
  // finish. Nothing here kills it.
  SDL_CloseIO(process->input);
  SDL_CloseIO(process->output);
  if (process->properties) SDL_DestroyProperties(process->properties);
  if (!SDL_WaitProcess(process, false, nullptr)) {
    // Still running: somebody has to take its end, or it stays as a zombie.
    pthread_t reaper;
    // The thread outlives the process object, so it gets its own copy of the id and frees it; if
    // no thread starts, it is freed here.
    auto* id = new pid_t(process->id);
    const auto wait = [](void* what) -> void* {
      waitpid(*static_cast<pid_t*>(what), nullptr, 0);
      delete static_cast<pid_t*>(what);
      return nullptr;
    };
    if (pthread_create(&reaper, nullptr, wait, id) == 0)
      pthread_detach(reaper);
    else
      delete id;
  }
  delete process;
}
