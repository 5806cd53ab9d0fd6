/*
 * Packs and unpacks recorder messages, a three-byte head followed by a body, and the host's
 * options as one such body. The options are encoded on their own and then passed as the body of a
 * message; receiving goes the other way. A decoded message only points into the received bytes, so
 * these must outlive it.
 */
#include "netgame/recorder-messages.h"

#include <algorithm>

#include "netgame/lobby-records.h"

namespace zq::netgame {

// The record's bytes go onto the wire as they stand, so a new field would change the format.
static_assert(sizeof(RecorderHostOptions) == 6);

int encode_recorder_message(u8 kind, const u8* body, std::size_t length, u8* out, std::size_t capacity,
                            std::size_t* out_length) {
  if (!out || !out_length || (length && !body) || length > 255 || capacity < recorder_head_bytes + length) return 1;
  out[0] = lobby_kind::recorder;
  out[1] = static_cast<u8>(length);
  out[2] = kind;
  std::copy_n(body, length, out + recorder_head_bytes);
  *out_length = recorder_head_bytes + length;
  return 0;
}

int decode_recorder_message(const u8* bytes, std::size_t length, RecorderMessage* message) {
  // The length is tested before the head is read, and must match exactly: bytes after the body are
  // refused too.
  if (length < recorder_head_bytes || bytes[0] != lobby_kind::recorder || length != recorder_head_bytes + bytes[1])
    return 1;
  *message = {bytes[2], bytes + recorder_head_bytes, bytes[1]};
  return 0;
}

int encode_recorder_host_options(const RecorderHostOptions& options, u8 (&out)[6]) {
  std::ranges::copy(record_bytes(options), out);
  return 0;
}

int decode_recorder_host_options(const u8* body, std::size_t length, RecorderHostOptions* options) {
  // A longer body is accepted and its further bytes are ignored.
  return length >= sizeof *options && read_record({body, sizeof *options}, *options) ? 0 : 1;
}

}  // namespace zq::netgame
