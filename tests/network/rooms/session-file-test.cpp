// Session files, room states and certificate bundles: what is refused, and in which words.
#include "network/rooms/session-file.h"

#include <gtest/gtest.h>

#include <fstream>

#include "network/rooms/online-json.h"
#include "support/online/certificates.h"
#include "support/places.h"

namespace kry::network {
namespace {

namespace fs = std::filesystem;

// Gives the text of the refusal, or an empty string when the work succeeds, so a table can expect
// success with "". Exceptions other than std::runtime_error pass through.
template <class Work>
std::string failure_of(Work work) try {
  work();
  return "";
} catch (const std::runtime_error& failure) {
  return failure.what();
}

// A session that is accepted, with some values at their edge: the participant is 65535, the
// largest 16-bit number, and the host is an IPv6 address. Each call builds a new one, so a case
// can change one value without touching the next.
json::Node good_session() {
  return json::object({{"roomId", json::string(std::string(32, 'A'))},
                       {"token", json::string(std::string(64, 'b'))},
                       {"participantId", json::number(65535)},
                       {"protocolVersion", json::number(1)},
                       {"host", json::string("::1")},
                       {"port", json::number(443)},
                       {"certificateBundle", json::string("/roots.pem")},
                       {"contentFingerprint", json::string(std::string(64, '0'))}});
}

TEST(OnlineSessionFile, RefusesValuesOutOfForm) {
  const char* numbers = "Invalid online-session configuration";
  const char* identity = "Invalid online-session identity or trust configuration";
  // The first row adds an unknown key and must succeed, which also proves the base session sound.
  // The two large numbers would look valid if cut to 16 bits: 65979 would become 443, and 65537
  // would become 1. The bundle path is given with its length, so that its zero byte is kept.
  const struct {
    const char* key;
    json::Node value;
    const char* text;
  } cases[] = {
      {"extra", json::number(5), ""},
      {"port", json::number(65536 + 443), numbers},
      {"participantId", json::number(65537), numbers},
      {"protocolVersion", json::string("1"), numbers},
      {"host", json::string("a b"), identity},
      {"token", json::string(std::string(63, 'b')), identity},
      {"certificateBundle", json::string({"a\0b", 3}), identity},
  };
  zq::test::TemporaryFolder folder;
  for (const auto& c : cases) {
    json::Node session = good_session();
    json::set(session, c.key, c.value);
    // Each case has a file of its own, since write_private refuses a file that exists. It also
    // makes the "sessions" folder, which the test never creates.
    const fs::path file = folder / "sessions" / c.key;
    windows::write_private(file, json::write(session));
    EXPECT_EQ(failure_of([&] { read_relay_config(file); }), c.text) << c.key;
  }
}

TEST(OnlineSessionFile, IsTheUsersAloneAndWrittenOnce) {
  zq::test::TemporaryFolder folder;
  fs::create_directory(folder / "shared");
  fs::permissions(folder / "shared", fs::perms{0775});  // harmless, since nobody else gets into the folder above
  const fs::path file = folder / "shared/sessions/a.json";
  const auto read = [&] { return failure_of([&] { windows::read_private(file); }); };
  windows::write_private(file, "{}");
  EXPECT_EQ(fs::status(file).permissions(), fs::perms{0600});
  EXPECT_EQ(failure_of([&] { windows::write_private(file, "{}"); }), "Cannot create private online-session file");
  // The file exists here too, yet the complaint is about size, so the content is checked before
  // the file is created.
  EXPECT_EQ(failure_of([&] { windows::write_private(file, ""); }),
            "Online-session configuration exceeds its byte limit");
  fs::resize_file(file, 16385);
  EXPECT_EQ(read(), "Online-session configuration must be an owner-private regular file");
  // Back to an acceptable size, so the next refusal can come only from the permissions.
  fs::resize_file(file, 2);
  fs::permissions(file, fs::perms{0640});
  EXPECT_EQ(read(), "Online-session configuration must be an owner-private regular file");
  // The file is still readable by its group, but the folder is what gets named: it is checked
  // before the file.
  fs::permissions(file.parent_path(), fs::perms{0750});
  EXPECT_EQ(read(), "Online-session directory must be owner-private");
  // The link leads to the very same file. The path is refused for the link itself, before the
  // folder's permissions are considered.
  fs::create_directory_symlink(folder.path(), folder / "link");
  EXPECT_EQ(failure_of([&] { windows::read_private(folder / "link/shared/sessions/a.json"); }),
            "Online-session path contains an unsafe directory");
}

TEST(OnlineRoomState, NeedsWellFormedMembersAndItsHostAmongThem) {
  // The host is always 1, so the identities passed in decide whether it is among the members.
  const auto room = [](std::vector<zq::u64> ids, std::size_t name_bytes = 1) {
    std::vector<json::Node> members;
    const json::Node no = json::boolean(false);
    for (const zq::u64 id : ids)
      members.push_back(json::object({{"id", json::number(id)},
                                      {"name", json::string(std::string(name_bytes, 'n'))},
                                      {"admitted", no},
                                      {"ready", no},
                                      {"connected", no},
                                      {"spectator", no}}));
    return valid_room_members(json::object({{"host", json::number(1)}, {"participants", json::list(members)}}));
  };
  // Members 1 to 33 are distinct and include the host, so only their number can be the reason for
  // refusing them.
  std::vector<zq::u64> crowd(33);
  std::iota(crowd.begin(), crowd.end(), 1);
  // The host need not come first, and a name of 512 bytes still passes where 513 does not.
  EXPECT_TRUE(room({2, 1}, 512));
  EXPECT_FALSE(room({}) || room({2}) || room({1, 1}) || room({1, 65536}) || room({1}, 513) || room(crowd));
}

TEST(OnlineCertificateBundle, SaysWhatIsWrongWithIt) {
  const zq::test::Certificate root = zq::test::make_authority("Root");
  // Text and a private key around the certificates are passed over, and a repeated certificate is
  // accepted. One good certificate does not excuse a damaged one after it, as the fourth row shows
  // with a copy cut at 200 characters. "AAAA" is valid base64, but its three zero bytes are no
  // certificate.
  const std::pair<std::string, const char*> cases[] = {
      {"# ours\n" + root.key_pem + root.pem + root.pem, ""},
      {"", "Cannot read bounded certificate bundle"},
      {root.key_pem, "Certificate bundle contains no valid certificates"},
      {root.pem + root.pem.substr(0, 200), "Certificate bundle contains an invalid certificate"},
      {"-----BEGIN CERTIFICATE-----\nAAAA\n-----END CERTIFICATE-----",
       "Certificate bundle contains an invalid certificate"},
  };
  zq::test::TemporaryFolder folder;
  for (const auto& [text, failure] : cases) {
    // Opening the stream empties the file of the previous case, and the temporary closes it at the
    // end of this statement, so the text is on disk before it is loaded.
    std::ofstream{folder / "roots.pem"} << text;
    EXPECT_EQ(failure_of([&] { load_certificate_bundle(folder / "roots.pem"); }), failure);
  }
}

}  // namespace
}  // namespace kry::network
