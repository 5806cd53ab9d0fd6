// Control documents, the request envelope, and requests that are repeated.
#include <gtest/gtest.h>

#include <cmath>

#include "control/responder.h"
#include "support/programs/control-client.h"

namespace zq::test {
namespace {

using namespace app::local_control;

// Wraps the value in the given number of arrays, one around the other. With 0 levels it comes back
// unchanged.
Node nested(Node inner, int levels) {
  for (int i = 0; i < levels; ++i) {
    Node outer = array();
    append(outer, std::move(inner));
    inner = std::move(outer);
  }
  return inner;
}

// Turns the two expected exceptions into text with a prefix, so that one table can hold good
// output and failures side by side. Any other exception escapes and fails the test.
std::string written(const Node& node) {
  try {
    return compact_json(node);
  } catch (const std::length_error& error) {
    return std::string{"length: "} + error.what();
  } catch (const std::invalid_argument& error) {
    return std::string{"invalid: "} + error.what();
  }
}

TEST(ControlDocuments, AreWrittenCompactlyWithinTheirBounds) {
  Node twice = json(R"({"a":1,"b":2})"), many = array(), escapes = array();
  // The duplicate key is made by renaming a member afterwards, because the reader refuses text in
  // which a key occurs twice.
  twice.items[1].key = "a";
  // Each string is exactly at the limit of 4096, so it is their sum, 1,228,800 bytes, that goes
  // over the bound.
  for (int i = 0; i < 300; ++i) append(many, string(std::string(4096, 'x')));
  // Only 204,800 bytes in memory, which the tree's bound allows, but each control character is
  // written as six, giving 1,228,800 bytes of output. This reaches the second bound, on the
  // written text.
  for (int i = 0; i < 50; ++i) append(escapes, string(std::string(4096, '\1')));
  // Numbers that were read keep their spelling, such as 1.50, while computed ones that are not
  // finite or too large become null. In the object rows the object is itself a level: with 31
  // arrays inside it makes 32 and is written, with 32 it makes 33 and is refused.
  const std::pair<Node, std::string> cases[] = {
      {json(R"({ "b" : [1.50, -0.005, 0.00, true, null, {}, []], "a": "x \" y" })"),
       R"({"b":[1.50,-0.005,0.00,true,null,{},[]],"a":"x \" y"})"},
      {string("\t\x01/é\u2028"), R"("\t\u0001/é\u2028")"},
      {millionths(1234.5), "1234.500000"},
      {millionths(2e11), "null"},
      {number(0.1f), "0.100000001"},
      {number(1e10f), "10000000000"},
      {number(1e30f), "null"},
      {number(-2.5), "-2.5"},
      {number(NAN), "null"},
      {integer(max_exact_integer + 1), "invalid: JSON number is outside the exact decimal range"},
      {string("caf\xE9"), "invalid: a byte sequence is not UTF-8"},
      {twice, "invalid: JSON object contains duplicate keys"},
      {string(std::string(4097, 'x')), "length: JSON tree exceeds its text bound"},
      {many, "length: JSON tree exceeds its text bound"},
      {escapes, "length: JSON response exceeds its byte bound"},
      {object({{"a", nested(null(), 31)}}), R"({"a":)" + std::string(31, '[') + "null" + std::string(31, ']') + "}"},
      {object({{"a", nested(null(), 32)}}), "length: JSON tree exceeds its node or depth bound"},
      {nested(null(), 32), "invalid: mappings and sequences are nested too deeply"},
  };
  for (const auto& [node, text] : cases) EXPECT_EQ(written(node), text);
}

// Without arguments this is a valid request. A key with a value replaces or adds that member, and
// a key alone removes it.
std::string envelope(std::string_view key = {}, std::string_view value = {}) {
  Node document = json(R"({"v":1,"client_id":"c","request_id":7,"method":"a.b_c-1","params":{}})");
  // The value is read as a member of a small object and taken out again, so callers can pass any
  // JSON value as text.
  if (!value.empty()) put(document, key, at(json(R"({"x":)" + std::string{value} + "}"), "x"));
  if (value.empty()) std::erase_if(document.items, [&](const Node& member) { return member.key == key; });
  return compact_json(document);
}

TEST(ControlEnvelope, RefusesWhatIsNoRequestUnderItsNumber) {
  // Padded with spaces to exactly the largest size allowed. The row that adds one more space must
  // then fail on size alone.
  const std::string longest = envelope() + std::string(max_request_bytes - envelope().size(), ' ');
  // An empty code means the request is accepted. The number is expected to be 7 even for most
  // refusals, so that an error can still be matched to its request; it is 0 where the line or its
  // number could not be read.
  const struct {
    std::string line;
    const char* code;
    const char* message_start;
    u64 request_id = 7;
  } cases[] = {
      {" \t" + envelope() + "\r", "", ""},
      {longest, "", ""},
      {envelope("client_id", R"("é")"), "", ""},
      {envelope("epoch", "0"), "", ""},
      {envelope("request_id", "999999999999999999"), "", "", max_exact_integer},
      {longest + " ", "request_too_large", "Request exceeds", 0},
      {"", "invalid_json", "Expected one", 0},
      {"[]", "invalid_json", "Expected one", 0},
      {"{\n}", "invalid_json", "Expected one", 0},
      {R"({"v":1,"v":1})", "invalid_json", "a key is written twice", 0},
      {envelope("v", "2"), "unsupported_version", "Only protocol"},
      {envelope("v", "1.0"), "invalid_request", "v must"},
      {envelope("more", "1"), "invalid_request", "Unknown request"},
      {envelope("client_id", R"("")"), "invalid_request", "client_id"},
      {envelope("client_id", R"("a\tb")"), "invalid_request", "client_id"},
      {envelope("client_id", '"' + std::string(65, 'c') + '"'), "invalid_request", "client_id"},
      {envelope("request_id", "-1"), "invalid_request", "request_id", 0},
      {envelope("request_id", "1.5"), "invalid_request", "request_id", 0},
      {envelope("method", R"("a/b")"), "invalid_request", "method"},
      {envelope("params"), "invalid_request", "params"},
      {envelope("params", "[]"), "invalid_request", "params"},
      {envelope("epoch", "-1"), "invalid_request", "epoch"},
  };
  for (const auto& c : cases) {
    // Cut short, because the longest lines are as large as a request may be.
    SCOPED_TRACE(c.line.substr(0, 150));
    // Fresh for each row, so that a number left from the row before cannot pass for one that was
    // read.
    Request request;
    Result result;
    EXPECT_EQ(read_request(c.line, request, result), !*c.code);
    EXPECT_EQ(result.code, c.code);
    EXPECT_TRUE(result.message.starts_with(c.message_start)) << result.message;
    EXPECT_EQ(request.request_id, c.request_id);
  }
}

// Drives a responder with one method and a replaceable handler. The count of runs tells a repeated
// answer from a repeated execution, which the response text alone could not.
struct ControlResponder : testing::Test {
  std::string line(u64 number, std::string_view params = "{}", const std::string& client = "c") {
    // The run is counted before the handler is called, so a handler that throws is counted too.
    return responder.process(compact_json(request_document({client, number, "m", json(params), {}})),
                             [&](const Request&) { return ++runs, answer(); });
  }
  // Gives the error code, or an empty string when the request succeeded.
  std::string code(u64 number, std::string_view params = "{}", const std::string& client = "c") {
    const Node response = json(line(number, params, client));
    return find(response, "error") ? text_at(response, "error.code") : "";
  }

  Responder responder;
  std::function<Result()> answer = [] { return success(object()); };
  int runs = 0;
};

TEST_F(ControlResponder, RunsARequestOnce) {
  responder.begin("id");
  responder.set_context(3, 40);
  const std::string first = line(5, R"({"a":1,"b":{"c":2,"d":3}})");
  EXPECT_EQ(first, R"({"v":1,"instance_id":"id","epoch":3,"sequence":1,"tick":40,"request_id":5,"result":{}})"
                   "\n");
  // The context moves on, so running the request again would report epoch 4 and tick 41. An answer
  // equal to the first one must have been remembered.
  responder.set_context(4, 41);
  // The same members in another order, at both levels, are the same request.
  EXPECT_EQ(line(5, R"({"b":{"d":3,"c":2},"a":1})"), first);
  // 1.0 is not taken for 1, so the same number now carries different parameters and is refused.
  EXPECT_EQ(code(5, R"({"a":1.0,"b":{"c":2,"d":3}})"), "request_conflict");
  // Number 3 was never sent, but it is lower than 5 and no answer is kept for it, so it counts as
  // expired and is not run.
  EXPECT_EQ(code(3), "receipt_expired");
  EXPECT_EQ(runs, 1);
  // Numbers belong to a client: another client may use 5 for something else, and that request does
  // run.
  EXPECT_EQ(code(5, "{}", "other"), "");
  EXPECT_EQ(runs, 2);
}

TEST_F(ControlResponder, BoundsWhatItRemembers) {
  // One more than can be remembered, which pushes out number 1 and leaves number 2 as the oldest.
  for (u64 number = 1; number <= max_receipts + 1; ++number) line(number);
  EXPECT_EQ(code(1), "receipt_expired");
  EXPECT_EQ(code(2), "");
  // Starts at 1 because client "c" already holds one of the names. The loop fills the rest, and
  // the next name is refused.
  for (std::size_t i = 1; i < max_client_names; ++i) EXPECT_EQ(code(1, "{}", std::to_string(i)), "");
  EXPECT_EQ(code(1, "{}", "one too many"), "client_limit");

  Node large = array();
  // 250 strings of 4096 make 1,024,000 bytes an answer, so the 70 answers below come to about 71.7
  // MB.
  for (int i = 0; i < 250; ++i) append(large, string(std::string(4096, 'x')));
  answer = [&] { return success(large); };
  for (u64 number = 2001; number <= 2070; ++number) line(number);
  EXPECT_EQ(code(2001), "receipt_expired") << "70 MB of answers are too many";
  // From 2010 to 2070 there are 61 answers, about 62.5 MB, and these must still be held.
  EXPECT_EQ(code(2010), "");
}

TEST_F(ControlResponder, AnswersForAHandlerThatFails) {
  // The first handler throws an int, so catching std::exception would not be enough. The two
  // nested answers stand on either side of the depth a response can carry.
  const std::pair<std::function<Result()>, const char*> cases[] = {
      {[]() -> Result { throw 1; }, "internal_error"},
      {[] { return success(nested(null(), 31)); }, ""},
      {[] { return success(nested(null(), 32)); }, "response_too_large"},
      {[] { return success(string("\xFF")); }, "internal_error"},
  };
  u64 number = 0;
  for (const auto& [handler, expected] : cases) {
    answer = handler;
    EXPECT_EQ(code(++number), expected);
    // Sent a second time under the same number: the failure is remembered like any answer, and the
    // run count stays equal to the number.
    EXPECT_EQ(code(number), expected);
    EXPECT_EQ(runs, number);
  }
  answer = [] { return Result{integer(2), "no", "Not so."}; };
  EXPECT_EQ(json_at(json(line(10)), "error"), R"({"code":"no","message":"Not so.","details":2})");
  // One above the largest exact integer. The epoch cannot be written in a response, so the request
  // is answered with an error instead.
  responder.set_context(max_exact_integer + 1, 0);
  EXPECT_EQ(text_at(json(line(11)), "error.message"), "Context exceeds the exact integer range");
}

}  // namespace
}  // namespace zq::test
