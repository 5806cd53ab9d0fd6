// The relay's bytes: frames, the replay window, base64.
#include "network/relay/frames.h"

#include <gtest/gtest.h>

#include "network/relay/base64.h"
#include "network/relay/replay-window.h"

namespace kry::network {
namespace {

// A text of one byte, one at the limit and one of two bytes are framed into a single stream, which
// is then cut at different step lengths. The texts must come out the same at every step, so a cut
// inside a frame loses nothing.
TEST(RelayFrames, ComeOutWholeHoweverTheyWereCut) {
  const std::vector<std::string> texts = {"a", std::string(max_frame_text_bytes, 'b'), "cc"};
  std::vector<u8> stream;
  for (const auto& text : texts) std::ranges::copy(stream_frame(text), std::back_inserter(stream));
  for (const std::size_t step : {1u, 3u, 1000u, 200000u}) {
    FrameReader reader;
    std::vector<std::string> read;
    for (std::size_t at = 0; at < stream.size(); at += step) {
      // The last piece is shortened with min, because a subspan reaching past the end of the
      // stream is undefined.
      ASSERT_TRUE(reader.append(std::span{stream}.subspan(at, std::min(step, stream.size() - at))));
      // One piece may complete several frames or none, hence a loop after each append.
      for (std::string text; reader.pop(text);) read.push_back(text);
    }
    EXPECT_TRUE(read == texts && !reader.invalid) << step;
  }
}

TEST(RelayFrames, ABadLengthOrAFloodSpoilsTheReaderUntilItIsReset) {
  std::string text;
  for (const std::size_t length : {std::size_t{0}, max_frame_text_bytes + 1}) {
    std::vector<u8> stream = stream_frame("good");
    std::ranges::copy(stream_frame(std::string(length, 'x')), std::back_inserter(stream));
    FrameReader reader;
    EXPECT_TRUE(reader.append(stream) && reader.pop(text));
    // The bad frame was appended without complaint; it is this pop that meets the bad length, and
    // from then on even a good frame is refused.
    EXPECT_FALSE(reader.pop(text) || reader.append(stream_frame("good")));
    reader.reset();
    EXPECT_TRUE(reader.append(stream_frame("good")));
    // The good frame has not been popped, so its bytes still count, and max_buffered_bytes - 7
    // more do not fit beside them.
    EXPECT_FALSE(reader.append(std::vector<u8>(max_buffered_bytes - 7)));
  }
}

TEST(RelayReplayWindow, KeepsWhatIsNotAccepted) {
  ReplayWindow window;
  EXPECT_FALSE(window.accepted(1) || window.push(std::string(max_frame_text_bytes + 1, 'x')));
  // This fills the window by number: 256 texts make only 512 bytes, yet the 257th is refused.
  for (int i = 0; i < 256; ++i) ASSERT_TRUE(window.push("ab"));
  EXPECT_FALSE(window.push("ab"));
  // Accepting 3 drops frames 1 to 3. The late word about 2 is then harmless, and resuming after 3
  // fits what is left.
  EXPECT_TRUE(window.accepted(3) && window.accepted(2) && window.resume(3));
  // Resuming after 2 would need frame 3, which is gone, and 257 was never pushed.
  EXPECT_FALSE(window.resume(2) || window.resume(257));
  // 256 - 3 = 253 frames of two bytes are left, which makes 506.
  EXPECT_EQ(std::tuple(window.frames.front().sequence, window.bytes), std::tuple(4u, 506u));
  while (window.push(std::string(max_frame_text_bytes, 'x'))) window.accepted(256);
  // In the loop accepted(256) clears the short frames. The long ones are numbered from 257, so
  // they stay until the limit on bytes stops the loop.
  EXPECT_EQ(window.frames.size(), max_buffered_bytes / max_frame_text_bytes);
}

TEST(RelayBase64, TakesOnlyWhatItWrites) {
  // One, two and six bytes end in two, one and no padding signs; the last also needs both + and /.
  for (const auto& [plain, encoded] :
       {std::pair<std::string, std::string>{"f", "Zg=="}, {"fo", "Zm8="}, {"foo\xFB\xFF\xBF", "Zm9v+/+/"}}) {
    const std::vector<u8> bytes{plain.begin(), plain.end()};
    EXPECT_EQ(windows::base64(bytes), encoded);
    EXPECT_EQ(windows::unbase64(encoded), bytes);
  }
  // Zh== and Zm9= have bits set that belong to no byte. A lenient decoder would read Zh== as the
  // same byte as Zg==, so one value would have two spellings.
  for (const std::string& text : {std::string{},
                                  {"Zg"},
                                  {"Zh=="},
                                  {"Zm9="},
                                  {"Zg=A"},
                                  {"Zg==Zg=="},
                                  {"Z==="},
                                  {"===="},
                                  {"Zm 9"},
                                  std::string(87388, 'A')})
    EXPECT_THROW(windows::unbase64(text), std::runtime_error) << text.substr(0, 9);
}

}  // namespace
}  // namespace kry::network
