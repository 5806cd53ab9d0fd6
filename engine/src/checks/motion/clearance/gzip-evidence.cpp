/*
 * Compresses lines into a gzip stream through one fixed output buffer. Text goes in by chunks, and
 * each compressed block is reserved before it is written. The failure flag is raised before work
 * and lowered after it, so an exception on the way leaves the writer closed. The stream is
 * complete only after an explicit finish.
 */
#include "checks/motion/clearance/gzip-evidence.h"

#include <stdexcept>

namespace zq::app {

GzipEvidenceWriter::GzipEvidenceWriter(std::ostream& out, Reserve reserve) : out_(out), reserve_(std::move(reserve)) {
  // In zlib, 31 is the largest window, 15 bits, plus 16 to ask for a gzip header and trailer.
  constexpr int window_with_gzip_wrapper = 31, memory_level = 8;
  // Comes before zlib is set up, because a constructor that throws does not run its destructor and
  // the stream's memory would leak.
  if (!reserve_) throw std::runtime_error("missing gzip evidence byte reservation");
  if (deflateInit2(&stream_, Z_DEFAULT_COMPRESSION, Z_DEFLATED, window_with_gzip_wrapper, memory_level,
                   Z_DEFAULT_STRATEGY) != Z_OK) {
    throw std::runtime_error("gzip evidence initialization failed");
  }
}

GzipEvidenceWriter::~GzipEvidenceWriter() { deflateEnd(&stream_); }

void GzipEvidenceWriter::append_line(std::string_view text) {
  if (finished_ || failed_) throw std::runtime_error("gzip evidence writer unavailable");
  failed_ = true;  // unless it gets to the end
  // Chunks keep the length within zlib's own integer type; 70000 bytes go in as 65536 and 4464.
  for (std::size_t at = 0; at < text.size(); at += buffer_.size()) feed(text.substr(at, buffer_.size()));
  feed("\n");
  failed_ = false;
}

void GzipEvidenceWriter::finish() {
  if (finished_) return;
  if (failed_) throw std::runtime_error("gzip evidence writer previously failed");
  // Finishing may take several blocks, and a failure in one of them must bar a second try.
  failed_ = true;
  while (pump(Z_FINISH) != Z_STREAM_END) continue;
  if (!out_.flush()) throw std::runtime_error("gzip evidence flush failed");
  failed_ = false, finished_ = true;
}

void GzipEvidenceWriter::feed(std::string_view bytes) {
  stream_.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(bytes.data()));  // never written to
  stream_.avail_in = static_cast<uInt>(bytes.size());
  while (stream_.avail_in != 0) pump(Z_NO_FLUSH);
}

int GzipEvidenceWriter::pump(int flush) {
  stream_.next_out = reinterpret_cast<Bytef*>(buffer_.data());
  stream_.avail_out = static_cast<uInt>(buffer_.size());
  const int result = deflate(&stream_, flush);
  if (result != Z_OK && result != Z_STREAM_END) throw std::runtime_error("gzip evidence compression failed");
  const std::size_t produced = buffer_.size() - stream_.avail_out;
  // Deflate often takes input and holds it back, so a call without output is normal and reserves
  // nothing.
  if (produced == 0) return result;
  // The reservation may throw; coming first, it keeps a refused block out of the output.
  reserve_(produced);
  if (!out_.write(buffer_.data(), static_cast<std::streamsize>(produced)))
    throw std::runtime_error("gzip evidence write failed");
  return result;
}

}  // namespace zq::app
