// The control server on real sockets: unruly clients, unsafe places, other users, and how it is found.
#include "control/server.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <sys/wait.h>
#include <unistd.h>

#include <list>

#include "control/discovery.h"
#include "platform/processes/process.h"
#include "support/folder-tree.h"
#include "support/places.h"
#include "support/programs/control-client.h"

namespace zq::test {
namespace {

namespace fs = std::filesystem;
using namespace app::local_control;

// The workbench flag tells two servers apart in the discovery test; the other tests leave it off.
Server::Config at_path(const fs::path& path, bool workbench = false) { return {true, path, {}, workbench}; }

// An empty text means that the server opened. The server is a temporary, so it closes again before
// this returns and leaves the place free.
std::string refusal_of(const fs::path& path) {
  std::string error;
  Server{at_path(path)}.open(error);
  return error;
}

// Server and clients share one thread. Nothing is served unless poll() runs, so a test decides
// exactly when requests are taken.
struct ControlServer : testing::Test {
  void SetUp() override {
    std::string error;
    ASSERT_TRUE(server.open(error)) << error;
  }
  void poll() {
    server.poll([&](const Request& request) {
      // Noted once for each run of the handler, so a repeated request that is answered from memory
      // does not show up here.
      served.push_back(request.client_id);
      Node value = array();
      // The size of the answer is chosen by the request: each kilobyte is a string of 1000
      // characters in the array. Without the parameter the answer is an empty array.
      for (i64 i = 0; i < integer_value(find(request.params, "kilobytes")).value_or(0); ++i) {
        append(value, string(std::string(1000, 'x')));
      }
      return success(std::move(value));
    });
  }
  ControlClient client(std::string name) {
    ControlClient made{path, std::move(name)};
    // While the client waits for a line it must drive the server, since no other thread does. The
    // lambda keeps a pointer to the fixture, so the client must not outlive it.
    made.while_waiting = [this] { poll(); };
    return made;
  }

  // The order of these members matters: path is made from folder and server from path, and the
  // server is destroyed before its folder.
  TemporaryFolder folder;
  const fs::path path = folder / "game.sock";
  Server server{at_path(path)};
  std::vector<std::string> served;
};

TEST_F(ControlServer, RunsARequestOnceThatIsRepeatedOnANewConnection) {
  // The text is kept, because a repetition counts as such only with the same client name and the
  // same request number.
  const std::string request = client("a").request_line("m");
  client("a").send(request);  // and is gone before the answer
  poll();
  EXPECT_EQ(served.size(), 1u);
  ControlClient again = client("a");
  again.send(request);
  // The new connection receives the answer of the first run, still with sequence 1, and the
  // handler is not called again.
  EXPECT_EQ(integer_at(json(*again.line()), "sequence"), 1);
  EXPECT_EQ(served.size(), 1u);
}

TEST_F(ControlServer, AnswersBrokenLinesAndThenNoMore) {
  ControlClient overlong = client("a"), cut = client("b"), polite = client("c");
  overlong.send(std::string(3 * max_request_bytes, 'x'));
  EXPECT_EQ(text_at(json(*overlong.line()), "error.code"), "request_too_large");
  // After the error the connection is closed, so there is no further line.
  EXPECT_FALSE(overlong.line());

  // One whole request and the beginning of a second. The whole one must still be answered before
  // the fault is reported.
  cut.send(cut.request_line("m") + R"({"v":)");
  cut.stream().end_sending();
  EXPECT_EQ(json_at(json(*cut.line()), "result"), "[]");
  EXPECT_EQ(text_at(json(*cut.line()), "error.message"), "Connection ended inside a JSON frame");
  EXPECT_FALSE(cut.line());

  // The third client is not touched by the faults of the others, and gets an answer of some 900000
  // characters in full.
  EXPECT_EQ(polite.ask("m", R"({"kilobytes":900})").items.size(), 900u);
  EXPECT_FALSE(server.pending_output());
}

TEST_F(ControlServer, TurnsANinthClientAwayUntilOneLeaves) {
  std::list<ControlClient> clients;
  for (int i = 0; i < 8; ++i) {
    // Connects and leaves at once in each round. If such clients kept their places, the eight
    // would not all fit.
    client("came and went");
    clients.push_back(client(std::to_string(i)));
    poll();
  }
  EXPECT_FALSE(client("ninth").line());
  for (ControlClient& one : clients) EXPECT_FALSE(one.call("m").failed());
  clients.pop_back();
  // The place becomes free only when the server looks at its connections again.
  poll();
  EXPECT_FALSE(client("ninth").call("m").failed());
}

TEST_F(ControlServer, ServesOthersDuringAFlood) {
  ControlClient flood = client("flood"), quiet = client("quiet");
  std::string lines;
  for (int i = 0; i < 200; ++i) lines += flood.request_line("m");
  flood.send(lines);
  quiet.send(quiet.request_line("m"));
  // A single poll, so that the order of service below shows how one round is shared out.
  poll();
  EXPECT_EQ(served.size(), max_requests_per_poll);
  // The clients take turns: after one request of the flood the quiet one is served, although 199
  // more were sent before it.
  EXPECT_EQ(served[1], "quiet");
  // What was left over is served by the polls made while waiting, in order and without loss.
  for (i64 number = 1; number <= 200; ++number) EXPECT_EQ(integer_at(json(*flood.line()), "request_id"), number);
}

TEST_F(ControlServer, DropsAClientThatNeverReads) {
  ControlClient deaf = client("deaf");
  // Up to 100 answers of 100 kB pile up unread. The server must cut the client off instead of
  // storing them all.
  for (int i = 0; i < 100; ++i) {
    deaf.stream().send(deaf.request_line("m", R"({"kilobytes":100})"));
    poll();
  }
  EXPECT_LT(served.size(), 100u);
  EXPECT_TRUE(deaf.stream().peer_gone());
  // The unread answers are dropped together with the connection.
  EXPECT_FALSE(server.pending_output());
  EXPECT_FALSE(client("other").call("m").failed());
}

TEST_F(ControlServer, ServesNoOtherUser) {
  if (geteuid() != 0) GTEST_SKIP() << "only root can be another user";
  // Whether a request could be sent.
  const auto stranger_asks = [&, request = client("stranger").request_line("m")] {
    sockaddr_un address{AF_UNIX, {}};
    // One byte less than the field is copied, so the zero at its end stays.
    path.native().copy(address.sun_path, sizeof address.sun_path - 1);
    // A process of its own is needed, since giving up root cannot be taken back and would spoil
    // the rest of the test.
    const pid_t child = fork();
    if (child == 0) {
      const int handle = setuid(65534) == 0 ? socket(AF_UNIX, SOCK_STREAM, 0) : -1;
      // The result becomes the exit status, 1 for sent. _exit() skips destructors and exit
      // handlers, so the child does not clear away the parent's server and folder.
      _exit(connect(handle, reinterpret_cast<sockaddr*>(&address), sizeof address) == 0 &&
            write(handle, request.data(), request.size()) > 0);
    }
    int status = 0;
    waitpid(child, &status, 0);
    return WEXITSTATUS(status) == 1;
  };
  EXPECT_FALSE(stranger_asks());
  // Both barriers of the file system are lifted, so the connection succeeds and the server itself
  // has to turn the stranger down.
  fs::permissions(folder.path(), fs::perms{0755});
  fs::permissions(path, fs::perms{0777});
  EXPECT_TRUE(stranger_asks());
  poll();
  EXPECT_TRUE(served.empty());
  EXPECT_FALSE(ControlStream::connect(path)) << "nor does a client trust a folder that others may enter";
}

TEST_F(ControlServer, OpensOnlyInSafePlaces) {
  // A parent stands before its child, as create_directory() makes one level only. Rights are set
  // afterwards because the umask would trim them at creation.
  for (const auto& [name, rights] : {std::pair{"open", 0750},
                                     {"shared", 0777},
                                     {"shared/own", 0700},
                                     {"group", 0775},
                                     {"group/own", 0700},
                                     {"own", 0700}}) {
    fs::create_directory(folder / name);
    fs::permissions(folder / name, fs::perms(rights));
  }
  fs::create_directory_symlink(folder / "own", folder / "link");
  const Tree before{{"taken.sock.json", "mine"}, {"half.sock.json.tmp", "mine"}};
  write_tree(folder / "own", before);
  // An empty text marks the place that must open; otherwise it is how the message begins. The same
  // wording covers relative paths, detours through "..", links, missing folders and a parent that
  // anyone may write to.
  const std::pair<fs::path, const char*> cases[] = {
      {folder / "own/a.sock", ""},
      {"a.sock", "Control path must be absolute"},
      {folder / "own/../own/a.sock", "Control path must be absolute"},
      {folder / "link/a.sock", "Control path must be absolute"},
      {folder / "shared/own/a.sock", "Control path must be absolute"},
      {folder / "missing/a.sock", "Control path must be absolute"},
      {folder / "own/a.", "Control filename is invalid"},
      {folder / "open/a.sock", "Control directory must be owner-only"},
      {path, "Control or discovery path already exists"},
      {folder / "own/taken.sock", "Control or discovery path already exists"},
      {folder / "own/half.sock", "Cannot publish"},
      {folder / "own" / std::string(120, 'a'), "Cannot create a private local control pipe"},
  };
  for (const auto& [place, start] : cases) {
    const std::string error = refusal_of(place);
    EXPECT_TRUE(*start ? error.starts_with(start) : error.empty()) << place << ": " << error;
  }
  // The refusals left the foreign files alone, and the one success cleaned up after itself.
  EXPECT_EQ(read_tree(folder / "own"), before);
  EXPECT_EQ(std::distance(fs::directory_iterator{folder / "own"}, {}), 2);
  fs::permissions(folder.path(), fs::perms{0755});
  EXPECT_EQ(refusal_of(folder / "group/own/a.sock"), "") << "a usual umask lets the group write above";
  // Put back, because a client connects only through a folder that others cannot enter, and the
  // last check needs one.
  fs::permissions(folder.path(), fs::perms{0700});

  std::string error;
  EXPECT_FALSE(server.open(error));
  EXPECT_EQ(error, "Local control pipe is already open");
  // The refused second open() must not have harmed the server that is already running.
  EXPECT_FALSE(client("a").call("m").failed());
}

TEST_F(ControlServer, TakesThePlaceOfAKilledGameOnceItsDiscoveryFileHasGone) {
  const fs::path place = folder / "chosen.sock";
  // The child holds a second server open until it is killed. SIGKILL runs no destructors, so its
  // files stay behind.
  const pid_t child = fork();
  if (child == 0) {
    Server killed{at_path(place)};
    std::string error;
    killed.open(error);
    for (;;) pause();
  }
  while (!fs::exists(discovery_path_of(place))) usleep(1000);
  EXPECT_NE(refusal_of(place), "") << "while it runs";
  kill(child, SIGKILL);
  // Waits until the process has really ended, so the next attempt meets leftovers and no running
  // game.
  waitpid(child, nullptr, 0);
  EXPECT_EQ(refusal_of(place), "Control or discovery path already exists or cannot be checked");
  EXPECT_TRUE(fs::remove(discovery_path_of(place)));
  // Only the discovery file stood in the way. The dead socket left at this path is replaced.
  EXPECT_EQ(refusal_of(place), "");
}

TEST_F(ControlServer, IsDiscoveredWhileItIsOpen) {
  EXPECT_EQ(fs::status(path).permissions(), fs::perms{0600});
  Server newer{at_path(folder / "newer.sock", true)};
  std::string error;
  ASSERT_TRUE(newer.open(error));
  // Makes this server clearly the older one, so the expected order does not hang on two nearly
  // equal file times.
  fs::last_write_time(server.info().discovery_path, fs::file_time_type::clock::now() - std::chrono::hours{1});

  const auto own = PrivateFolder::open(folder.path(), false);
  // Each forged record describes this very process and program, and differs from a good one only
  // in what change() alters or what is done to the file afterwards.
  const auto forge = [&](const std::string& name, auto change) {
    Discovery game{platform::process_number(), std::string(32, '0'), folder / name, *platform::program_file()};
    change(game);
    ASSERT_TRUE(own->publish(name + ".json", discovery_text(game)));
  };
  forge("ended.sock", [](Discovery& game) { game.pid = 0xFFFFFFF0; });
  forge("other-program.sock", [](Discovery& game) { game.executable_path = "/bin/sh"; });
  forge("elsewhere.sock", [&](Discovery& game) { game.socket_path = path; });
  forge("short.sock", [](Discovery& game) { game.instance_id.pop_back(); });
  forge("readable.sock", [](Discovery&) {});
  fs::permissions(folder / "readable.sock.json", fs::perms{0644});
  forge("two-names.sock", [](Discovery&) {});
  fs::create_hard_link(folder / "two-names.sock.json", folder / "second");

  const std::vector<Discovery> games = discover(folder.path());
  // Only the two real servers remain, the newest first.
  ASSERT_EQ(games.size(), 2u);
  EXPECT_TRUE(games[0].workbench && !games[1].workbench);
  EXPECT_EQ(games[1].instance_id, server.info().instance_id);
  EXPECT_TRUE(ControlStream::connect(games[1].socket_path, games[1].executable_path));
  // The program at the other end is compared with the expected one, so the same socket is refused
  // under another name.
  EXPECT_FALSE(ControlStream::connect(games[1].socket_path, "/bin/sh"));

  server.close();
  EXPECT_TRUE(own->unused("game.sock") && own->unused("game.sock.json"));
  ASSERT_TRUE(server.open(error));
  // Each opening gets a new identity, even with the same server object and path.
  EXPECT_NE(games[1].instance_id, server.info().instance_id);
}

}  // namespace
}  // namespace zq::test
