// The program kry-room and the room panel, against a room service with its relay.
#include <gmock/gmock.h>
#include <pty.h>
#include <sys/wait.h>
#include <unistd.h>

#include <fstream>

#include "network/relay/relay-client.h"
#include "network/rooms/active-relay.h"
#include "network/rooms/room-panel.h"
#include "platform/forms/loop.h"
#include "support/command.h"
#include "support/online/room-service.h"
#include "support/places.h"
#include "support/programs/started-program.h"

namespace kry::network::windows {
namespace {

namespace fs = std::filesystem;
using namespace zq::test;
using testing::HasSubstr;
using Words = std::vector<std::string>;

// Members are made in the order they are declared, and later ones need earlier ones: the bundle is
// written from home and root, and the service's certificate is signed by root.
struct RoomClient : testing::Test {
  TemporaryFolder folder;
  // Resolved of links, so that it can be compared as text with the paths that the program prints
  // and passes on.
  const fs::path home = fs::canonical(folder.path());
  const Certificate root = make_authority("Root");
  const fs::path bundle = write_bundle(home / "root.pem", root), content = fs::canonical(program_folder() / "Content");
  RoomService service{make_certificate(&root)};
  std::string output;

  // Later options replace these.
  int room(Words words) {
    // The first word is the command, so there must be one, and the options go between it and the
    // caller's own. {"list", "--ca", "other.pem"} thus ends with the second --ca, which wins.
    // "root.pem" and "s" are relative to home, where the program is started.
    words.insert(words.begin() + 1,
                 {"--server", service.origin(), "--ca", "root.pem", "--content", content, "--session-dir", "s"});
    words.insert(words.begin(), "kry-room");
    StartedProgram program{words, home, {"KRY_RELAY_CONFIG=an older one", "kry_relay_config=another"}};
    // Without an exit status this gives -1, which is neither the 0 of success nor the 1 of a
    // refusal.
    const int status = program.finish().value_or(-1);
    output = program.output();
    return status;
  }
  // Skips the 5 characters of "Room " and takes two characters for each byte of the identity. It
  // holds only while output is that of a successful create.
  std::string room_id() const { return output.substr(5, 2 * room_id_bytes); }

  // It stands in for the game, and writes down how it was started.
  fs::path telling_game() const {
    fs::create_directory(home / "game");
    // The shell's printf repeats its format, so each argument is followed by a bar. The text goes
    // to "t" first and is then renamed, so whoever sees "told" sees it complete.
    std::ofstream{home / "game/run"}
        << "#!/bin/sh\nprintf '%s|' \"$@\" \"$KRY_RELAY_CONFIG$kry_relay_config\" >t; mv t told\n";
    fs::permissions(home / "game/run", fs::perms::owner_all);
    return home / "game/run";
  }

  static bool until(const std::function<bool()>& holds) {
    // Gives up after 12000 waits. The condition is asked once more after the loop, so it must bear
    // repeated calls.
    for (int turn = 0; turn < 12'000 && !holds(); ++turn) zq::platform::forms::wait(10);
    return holds();
  }
};

TEST_F(RoomClient, CreatesListsAndJoins) {
  ASSERT_EQ(room({"create", "--no-launch", "--name", "Äda"}), 0) << output;
  const std::string id = room_id();
  const fs::path file = home / "s" / (id + "-1.json");
  EXPECT_EQ(output, "Room " + id + "\nSession file: " + file.string() + '\n');
  EXPECT_EQ(fs::status(file).permissions(), fs::perms::owner_read | fs::perms::owner_write);
  // The option said "root.pem", but the file holds the full path, which stays right from any
  // working folder.
  EXPECT_EQ(read_relay_config(file).certificate_bundle, bundle);
  ASSERT_EQ(room({"list"}), 0);
  EXPECT_THAT(output, testing::AllOf(HasSubstr(id), HasSubstr("Battle room")));

  const std::string relative = fs::relative(content, home);
  ASSERT_EQ(room({"join", "--room", id, "--spectator", "--content", relative, "--game", telling_game()}), 0) << output;
  // The program may return before the game has written anything, so its exit alone does not prove
  // that the file is there.
  ASSERT_TRUE(until([&] { return fs::exists(home / "game/told"); }));
  const auto told = read_file(home / "game/told");
  // The game is given the content folder as an absolute path though the option was relative. The
  // last field is the new session file, ending in -2 because the creator was participant 1.
  EXPECT_EQ(std::string(told.begin(), told.end()),
            "--game-dir|" + (home / relative).string() + "|--skip-intro|" + (home / "s" / (id + "-2.json|")).string());
  const auto members = service.relay().with_room(id, [](RelayRoom& one) { return one.participants(); });
  EXPECT_TRUE(members.at(0).name == "Äda" && members.at(1).spectator);
}

TEST_F(RoomClient, ATerminalObeysNoService) {
  const auto answer = [](const std::string&) { return "HTTP/1.1 200 OK\r\n\r\n[\"\x1b[2J\u009b2J\n\xFFÄ\"]"; };
  // The answer holds an escape sequence, its one-character form U+009B, a line break, a byte that
  // is not UTF-8, and a sound letter.
  const HttpsServer liar{make_certificate(&root), answer, {}};
  EXPECT_EQ(room({"list", "--server", liar.origin()}), 0);
  EXPECT_EQ(output, "[\"\x1b[2J\u009b2J\n\xFFÄ\"]\n") << "as it came";

  int terminal = -1;
  const std::string program = program_folder() / "kry-room", origin = liar.origin();
  // The child gets a terminal of its own for input and output, unlike the programs started by
  // room(), whose output arrives unchanged.
  const pid_t child = forkpty(&terminal, nullptr, nullptr, nullptr);
  if (child == 0) {
    execl(program.c_str(), "kry-room", "list", "--server", origin.c_str(), "--ca", bundle.c_str(), nullptr);
    // Reached only if execl fails. It leaves at once, so the child does not run the test's
    // clean-up on the folder it shares with the parent.
    _exit(127);
  }
  std::string shown;
  // Reading comes before waitpid, so the child cannot get stuck on a full terminal buffer. When
  // the child has gone, Linux reports an error here instead of an end of file, and both end the
  // loop.
  for (char part = 0; read(terminal, &part, 1) == 1;) shown += part;
  waitpid(child, nullptr, 0);
  close(terminal);
  // Escape, U+009B and the bad byte each became a space, while "Ä" and the line break stayed. The
  // carriage returns are added by the terminal.
  EXPECT_EQ(shown, "[\" [2J 2J\r\n Ä\"]\r\n");
}

TEST_F(RoomClient, EveryRefusalEndsWithItsText) {
  ASSERT_EQ(room({"create", "--no-launch", "--private"}), 0) << output;
  const std::string id = room_id();
  const std::string code{json::text(json::parse(read_private(home / "s" / (id + "-1.json")), 16384), "joinCode")};
  // A copy of the content with one more unit file: complete enough to be accepted locally, but
  // different from what the room was created with, hence the 409.
  fs::create_directories(home / "other/units");
  fs::copy(content, home / "other", fs::copy_options::recursive);
  std::ofstream{home / "other/units/extra.fbi"} << "[UNITINFO]{}";
  write_bundle(home / "other.pem", make_authority("Other"));
  const std::pair<Words, const char*> cases[] = {
      {{"join", "--room", id, "--code", "wrong"}, "Room request rejected (HTTP 403)"},
      {{"join", "--room", id, "--code", code, "--content", "other"}, "Room request rejected (HTTP 409)"},
      {{"join", "--room", "Battle room"}, "Invalid room or player identity"},
      {{"create", "--content", "s"}, "Selected game content is incomplete or failed verification"},
      {{"list", "--ca", "other.pem"}, "HTTPS server certificate or hostname verification failed"},
      {{"list", "--code"}, "Missing online option value"},
      {{"list", "--name", "\xFF"}, "Invalid online command-line text"},
      {{"leave"}, "Expected list, create or join"},
  };
  for (const auto& [words, text] : cases) {
    EXPECT_EQ(room(words), 1);
    EXPECT_EQ(output, "Online play: " + std::string{text} + '\n');
  }
  // The refused attempts must not have used up the code or closed the room.
  EXPECT_EQ(room({"join", "--room", id, "--code", code, "--no-launch"}), 0) << output;
}

TEST_F(RoomClient, CredentialsThatAreNotSoundAreNotStored) {
  // Identity and token are well formed, so each ending below spoils one thing: participant 0,
  // protocol version 2, or a join code that is a number.
  const std::string sound = R"("roomId":")" + std::string(32, 'a') + R"(","token":")" + std::string(64, 'B') + '"';
  RoomOptions options;
  options.server = service.origin(), options.certificate_bundle = bundle, options.content_directory = content;
  options.session_directory = home / "s";
  for (const char* rest : {R"("participantId":0,"protocolVersion":1)", R"("participantId":1,"protocolVersion":2)",
                           R"("participantId":1,"protocolVersion":1,"joinCode":5)"}) {
    EXPECT_THROW(save_room_credentials('{' + sound + ',' + rest + '}', options, std::string(64, 'f')),
                 std::runtime_error)
        << rest;
  }
  // Not even the folder was made, so the check comes before anything is written.
  EXPECT_FALSE(fs::exists(home / "s"));
}

TEST_F(RoomClient, ThePanelCreatesARoomAndItsHostAdmitsAndRefuses) {
  fs::create_directory_symlink(home, home / "link");  // some systems reach the home folder by one
  setenv("XDG_DATA_HOME", (home / "link").c_str(), 1);
  RoomPanel panel;
  auto& form = panel.window();
  const auto shows = [&](int id, const char* text) {
    return until([&] { return form.text(id).find(text) != std::string::npos; });
  };
  form.click(RoomPanel::admit);
  EXPECT_EQ(form.text(RoomPanel::status), "No active online session.");
  form.type(RoomPanel::server, service.origin());
  form.type(RoomPanel::bundle, bundle.string());
  form.type(RoomPanel::game_executable, telling_game().string());
  ASSERT_TRUE(form.click(RoomPanel::create_room));
  EXPECT_FALSE(form.click(RoomPanel::list));
  // The list button is refused while the request runs, and its return marks the end, so the status
  // is read only after this.
  ASSERT_TRUE(until([&] { return form.at(RoomPanel::list).enabled; }));
  ASSERT_EQ(form.text(RoomPanel::status), "Room request finished.");
  ASSERT_TRUE(until([&] { return fs::exists(home / "game/told"); }));
  const auto bytes = read_file(home / "game/told");
  // Drops the final bar, so that the last bar left stands just before the session file's path:
  // "--skip-intro|/x-1.json|" yields "/x-1.json".
  const std::string told(bytes.begin(), bytes.end() - 1);
  const RelayConfig config = read_relay_config(told.substr(told.rfind('|') + 1));
  for (const char* name : {"Bea", "Cy"})
    ASSERT_EQ(room({"join", "--no-launch", "--room", config.room_id, "--name", name}), 0);

  RelayCallbacks callbacks;
  callbacks.on_room = update_online_room;
  // The script that stands in for the game never connects, so the test does it with the creator's
  // own session file and thereby acts as the host.
  RelayClient host{config, callbacks};
  ASSERT_TRUE(host.connect()) << host.error();
  set_active_relay(&host);
  EXPECT_TRUE(shows(RoomPanel::output, "2  Bea  awaiting admission\n3  Cy  awaiting admission"));
  // "Room command sent." tells only that the command went out. Its effect is seen in the member
  // list awaited below, where Bea is admitted and Cy's line is gone.
  for (const auto& [number, button] : {std::pair{"2", RoomPanel::admit}, {"3", RoomPanel::refuse}}) {
    form.type(RoomPanel::participant, number);
    form.click(button);
    EXPECT_EQ(form.text(RoomPanel::status), "Room command sent.");
  }
  EXPECT_TRUE(until([&] { return form.text(RoomPanel::output).ends_with("2  Bea  admitted\n"); }))
      << form.text(RoomPanel::output);
  form.type(RoomPanel::participant, "65536");
  form.click(RoomPanel::admit);
  EXPECT_EQ(form.text(RoomPanel::status), "Enter a valid participant identifier.");
  // The relay was registered by address and host is destroyed before the panel, so the pointer
  // must be withdrawn first.
  set_active_relay(nullptr);
}

}  // namespace
}  // namespace kry::network::windows
