/*
 * Opens an archive on disk and serves its bytes by offset. open_archive_file measures and opens
 * the file first, so an ArchiveFile is built only around a stream that opened, and owns it from
 * then on. Reads go through that one stream, and each seeks first, so none depends on where the
 * last one stopped.
 */
#include "assets/store/archive-file.h"

#include <fstream>

#include "base/text-paths.h"

namespace zq {
namespace {

class ArchiveFile : public ArchiveSource {
 public:
  ArchiveFile(std::ifstream stream, u64 length) : stream_{std::move(stream)}, length_{length} {}

  u64 size() const override { return length_; }

  u64 read_at(u64 offset, std::span<u8> output) override {
    // A read that ran past the end leaves the stream failed, and seekg does nothing on a failed
    // stream. Without this, one short read would spoil all later ones.
    stream_.clear();
    stream_.seekg(static_cast<std::streamoff>(offset));
    if (!stream_) return 0;
    stream_.read(reinterpret_cast<char*>(output.data()), static_cast<std::streamsize>(output.size()));
    // Fewer than asked for near the end: 100 bytes wanted 30 before it gives 30.
    return static_cast<u64>(stream_.gcount());
  }

 private:
  std::ifstream stream_;
  u64 length_;
};

}  // namespace

std::unique_ptr<ArchiveSource> open_archive_file(const std::filesystem::path& path, std::string& error) {
  std::error_code code;
  const u64 length = std::filesystem::file_size(path, code);
  if (code) {
    error = "cannot stat HPI archive '" + base::path_to_utf8(path) + "': " + code.message();
    return nullptr;
  }
  std::ifstream stream{path, std::ios::binary};
  if (!stream) {
    error = "cannot open HPI archive '" + base::path_to_utf8(path) + "'";
    return nullptr;
  }
  return std::make_unique<ArchiveFile>(std::move(stream), length);
}

}  // namespace zq
