// Gzip evidence: lines of text, compressed as they come. After any failure it takes no more.
#pragma once

#include <zlib.h>

#include <array>
#include <functional>
#include <ostream>
#include <string_view>

namespace zq::app {

// Failures are `std::runtime_error`, or what `reserve` throws. It is large: keep it on the heap.
class GzipEvidenceWriter {
 public:
  using Reserve = std::function<void(unsigned long long bytes)>;  // asked before each block; it refuses by throwing

  GzipEvidenceWriter(std::ostream& out, Reserve reserve);
  GzipEvidenceWriter(const GzipEvidenceWriter&) = delete;
  GzipEvidenceWriter& operator=(const GzipEvidenceWriter&) = delete;
  ~GzipEvidenceWriter();  // it does not finish the stream

  void append_line(std::string_view text);
  void finish();

 private:
  void feed(std::string_view bytes);
  int pump(int flush);

  std::ostream& out_;
  Reserve reserve_;
  z_stream stream_{};
  std::array<char, 65536> buffer_{};
  bool finished_ = false, failed_ = false;
};

}  // namespace zq::app
