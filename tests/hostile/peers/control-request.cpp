/*
 * Damages a line of JSON that asks for a command and gives each copy to a new Responder, so that
 * no state carries over from the line before.
 */
#include "control/responder.h"
#include "support/archive-writer.h"
#include "support/damaged-files.h"

namespace zq::test {
namespace {

using namespace app::local_control;

// Whatever comes in, one line of JSON goes out.
std::string answer(std::span<const u8> line) {
  Responder responder;
  // The handler sends the parameters back, so what was read is also written out again.
  const std::string text = responder.process({reinterpret_cast<const char*>(line.data()), line.size()},
                                             [](const Request& request) { return success(request.params); });
  const auto response = read_json(text);
  // Thrown, not returned, because the text returned for a damaged line is not looked at. The first
  // line break must be the last character.
  if (!response || text.find('\n') != text.size() - 1) throw std::logic_error("no line of JSON: " + text);
  const Node* error = find(*response, "error");
  return error ? compact_json(*error) : "";
}

const FileFormat request{"ControlRequest",
                         [] {
                           return bytes_of(R"({"v":1,"client_id":"caf\u00e9","request_id":12,"epoch":3,)"
                                           R"("method":"commands.submit","params":{"command":"move","append":true,)"
                                           R"("actors":[{"slot":1,"generation":1}],"point":{"x":1.50,"z":2e1}}})");
                         },
                         answer};

}  // namespace
}  // namespace zq::test
