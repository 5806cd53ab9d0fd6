// The room client's HTTPS: origins, answers of every bad kind, and servers that are not to be trusted.
#include <gmock/gmock.h>

#include <future>
#include <random>

#include "network/rooms/http-response.h"
#include "network/rooms/https-origin.h"
#include "network/rooms/https-request.h"
#include "support/online/room-service.h"
#include "support/places.h"

namespace kry::network::windows {
namespace {

using namespace std::chrono_literals;
using namespace zq::test;
using testing::HasSubstr;

// What it answers, or what it throws.
std::string outcome(const std::function<std::string()>& work) {
  // Answer and refusal come back as the same kind of string, so one table can hold both outcomes.
  // Only std::runtime_error counts as a refusal: anything else that is thrown passes through and
  // fails the test that called.
  try {
    return work();
  } catch (const std::runtime_error& refusal) {
    return refusal.what();
  }
}

// An accepted origin is seen by the Host line it leads to, a refused one by a part of its message.
// The host keeps its capitals, a lone final slash is dropped, a missing port becomes 443, and
// "08443" is written back as 8443.
TEST(HttpsOrigin, IsAHostAndAPortAndNothingElse) {
  const std::pair<const char*, const char*> cases[] = {
      {"https://Rooms.example/", "Host: Rooms.example:443\r\n"},
      {"https://[::1]:08443", "Host: [::1]:8443\r\n"},
      {"HTTPS://a", "must be an HTTPS origin"},
      {"https://a//", "no credentials"},
      {"https://u@a", "no credentials"},
      {"https://[::1", "server address"},
      {"https://[::1]x", "server port"},
      {"https://[a]", "IPv6 address"},
      {"https://a_b", "hostname"},
      {"https://:1", "hostname"},
      {"https://a:", "server port"},
      {"https://a:0", "server port"},
      {"https://a:65536", "server port"},
      {"https://a:+1", "server port"},
  };
  for (const auto& [text, told] : cases) {
    EXPECT_THAT(outcome([&] { return request_text(parse_https_origin(text), "/", ""); }), HasSubstr(told)) << text;
  }
  // The origin is built directly from the host "a" here, so the target alone can be the cause of
  // refusal. The last target would otherwise end the request line and add a header field of its
  // own.
  for (const char* target : {"", "a", "//a", "/a b", "/a#", "/a\r\nX: y"}) {
    EXPECT_EQ(outcome([&] { return request_text({"a"}, target, ""); }), "Invalid bounded HTTPS room request") << target;
  }
}

// The first string ends after the status line, so a case must add its fields and the blank line
// itself. The second already has the blank line, and what is added to it is body.
const std::string ok = "HTTP/1.1 200 OK\r\n", chunked = ok + "Transfer-Encoding: Chunked\r\n\r\n";

TEST(HttpResponse, IsReadStrictly) {
  // The third case is read as 2 bytes "bo", then 02 with an extension, 2 bytes "dy", then the
  // closing 0, together "body". Chunk sizes are hexadecimal: 200001 means 2097153 bytes and is
  // refused as a length before any data comes. "A" and "a" count as the same field.
  const std::pair<std::string, const char*> cases[] = {
      {"HTTP/1.0 204\r\n\r\nbody", "body"},
      {ok + "Content-Length: \t4 \r\nContent-Encoding: IDENTITY\r\n\r\nbody", "body"},
      {chunked + "2\r\nbo\r\n02;x\r\ndy\r\n0;y\r\n\r\n", "body"},
      {ok, "invalid header"},
      {ok + "A: " + std::string(16384, 'x') + "\r\n\r\n", "invalid header"},
      {"HTTP/1.1 2000\r\n\r\n", "invalid status"},
      {"HTTP/1.1 2x0\r\n\r\n", "invalid status"},
      {"HTTP/1.1 404 No\r\n\r\nsecret", "Room request rejected (HTTP 404)"},
      {ok + " a: b\r\n\r\n", "invalid field"},
      {ok + "a_b: c\r\n\r\n", "invalid field name"},
      {ok + "A: 1\r\na: 1\r\n\r\n", "repeats a header field"},
      {ok + "Content-Encoding: gzip\r\n\r\n", "encoding is unsupported"},
      {ok + "Transfer-Encoding: chunked\r\nContent-Length: 5\r\n\r\n0\r\n\r\n", "ambiguous framing"},
      {ok + "Content-Length: -1\r\n\r\n", "invalid length"},
      {ok + "Content-Length: 3\r\n\r\nbody", "length disagrees with its body"},
      {ok + "\r\n" + std::string(max_answer_bytes + 1, 'x'), "exceeds its byte limit"},
      {chunked + "4", "invalid chunk"},
      {chunked + "200001\r\n", "invalid length"},
      {chunked + "4\r\nbody", "chunk is truncated"},
      {chunked + "0\r\nA: b\r\n\r\n", "unexpected trailers"},
  };
  for (const auto& [response, told] : cases) {
    // Matching the end also shows that the body of the 404 answer, "secret", is not appended to
    // the message. The cut to 80 characters keeps the very long responses out of the failure
    // report.
    EXPECT_THAT(outcome([&] { return response_body(response); }), testing::EndsWith(told)) << response.substr(0, 80);
  }
}

TEST(HttpResponse, DamageIsRefusedOrYieldsNoMoreThanCame) {
  // The fixed seed gives the same damage on every run of one build, so a failure can be repeated.
  std::mt19937 random{1};
  for (int turn = 0; turn < 20'000; ++turn) {
    std::string response =
        turn % 2 ? chunked + "a\r\n0123456789\r\n1;e\r\nx\r\n0\r\n\r\n" : ok + "Content-Length: 2\r\n\r\n{}";
    // One to three harms: turn 5, for instance, damages a chunked response three times. Each takes
    // out at most 2 bytes, so the response never becomes empty and the remainder by its size stays
    // defined.
    for (int harm = 0; harm <= turn % 3; ++harm) {
      response.replace(random() % response.size(), random() % 3, random() % 3, "\r\n:; 0f9\0\xFF"[random() % 10]);
    }
    // A refusal is as good as an answer here. What fails is another kind of exception, or a body
    // as long as the whole response, which would have to include the status line.
    outcome([&] {
      EXPECT_LT(response_body(response).size(), response.size());
      return "";
    });
  }
}

TEST(HttpsRequest, TellsNothingToAServerThatItCannotTrust) {
  TemporaryFolder folder;
  // The bundle holds Root alone. A certificate signed by Middle must therefore be followed up to
  // Root, while one signed by Other leads nowhere.
  const Certificate root = make_authority("Root"), other = make_authority("Other"),
                    middle = make_authority("Middle", &root);
  const auto bundle = write_bundle(folder / "root.pem", root);
  const std::string untrusted = "HTTPS server certificate or hostname verification failed";
  // The last member says whether the request may reach the server's handler. With an untrusted
  // certificate or TLS 1.1 it must not; in the third case it does, and the answer is refused
  // afterwards because the stream ended without a proper close.
  const struct {
    Certificate certificate;
    HttpsServer::Manner manner;
    std::string told;
    bool heard;
  } cases[] = {
      {make_certificate(&middle), {}, "{}", true},
      {make_certificate(&root), {true, "NORMAL:-VERS-ALL:+VERS-TLS1.2"}, "{}", true},
      {make_certificate(&root), {false}, "HTTPS TLS stream closed without an authenticated shutdown", true},
      {make_certificate(&root), {true, "NORMAL:-VERS-ALL:+VERS-TLS1.1"}, "HTTPS ", false},
      {make_certificate(&other), {}, untrusted, false},
      {make_certificate(&root, {.names = {"elsewhere"}}), {}, untrusted, false},
      {make_certificate(&root, {.valid_from = -9h, .valid_until = -1h}), {}, untrusted, false},
      {make_certificate(&root, {.for_server = false}), {}, untrusted, false},
  };
  for (const auto& c : cases) {
    // Atomic, since the handler sets it while this thread is held in https_request. It is declared
    // before the server and so outlives it.
    std::atomic<bool> heard = false;
    const HttpsServer server{c.certificate, [&](const std::string&) { return heard = true, ok + "\r\n{}"; }, c.manner};
    EXPECT_THAT(outcome([&] { return https_request(server.origin("localhost"), "/", "{}", bundle, 2min); }),
                testing::StartsWith(c.told))
        << &c - cases;
    EXPECT_EQ(heard, c.heard) << &c - cases;
  }
}

TEST(HttpsRequest, EndsWhenTheServerIsSilentOrNeverStops) {
  TemporaryFolder folder;
  const Certificate root = make_authority("Root");
  const auto bundle = write_bundle(folder / "root.pem", root);
  // A future can be taken from a promise once only, so the handler can serve just one "/silent"
  // request.
  std::promise<void> given_up;
  const auto answer = [&](const std::string& request) {
    if (request.starts_with("GET /silent")) given_up.get_future().wait();
    return ok + "\r\n" + std::string(2 * max_answer_bytes, 'x');
  };
  const HttpsServer server{make_certificate(&root), answer, {}};
  EXPECT_EQ(outcome([&] { return https_request(server.origin(), "/", "", bundle, 2min); }), response_too_long);
  EXPECT_THAT(outcome([&] { return https_request(server.origin(), "/silent", "", bundle, 300ms); }),
              HasSubstr("timed out"));
  // This releases the handler that still waits in "/silent". It must come before the server is
  // destroyed at the end of the test, as nothing else would wake that wait.
  given_up.set_value();
}

}  // namespace
}  // namespace kry::network::windows
