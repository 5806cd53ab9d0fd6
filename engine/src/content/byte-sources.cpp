/*
 * Gives files, slices of other sources and archive entries one way of reading at an offset. Reads
 * are clipped to the source's size, and one that starts past the end yields nothing. Failures to
 * open or decode are thrown as exceptions.
 */
#include "content/byte-sources.h"

#include <algorithm>

#include "content/files/private-files.h"

namespace kry::content {
namespace {

// As much of `output` as a source of that size can fill from `offset` on.
std::span<u8> within(u64 size, u64 offset, std::span<u8> output) {
  return output.first(offset < size ? std::min<u64>(size - offset, output.size()) : 0);
}

template <class T>
T value_of(zq::base::bytes::Decoded<T> result, const char* usual_reason) {
  // The decoder's own message is preferred, and the usual reason fills in when it has none.
  if (!result) throw std::runtime_error(result.error.message ? result.error.message : usual_reason);
  return std::move(*result.value);
}

}  // namespace

DiskSource::DiskSource(const std::filesystem::path& path)
    : file_(files::open_source(path)), size_(files::checked_size(file_)) {}

u64 DiskSource::read_at(u64 offset, std::span<u8> output) {
  return files::read_at(file_, offset, within(size_, offset, output));
}

SliceSource::SliceSource(Source inner, u64 offset, u64 length)
    : inner_(std::move(inner)), offset_(offset), length_(length) {
  // Comparing with what remains after offset avoids a sum that could wrap.
  if (offset > inner_->size() || length > inner_->size() - offset) {
    throw std::runtime_error("Embedded resource exceeds source bounds");
  }
}

u64 SliceSource::read_at(u64 offset, std::span<u8> output) {
  return offset < length_ ? inner_->read_at(offset_ + offset, within(length_, offset, output)) : 0;
}

u64 EntrySource::read_at(u64 offset, std::span<u8> output) {
  // Must come before the offset is narrowed to 32 bits, or a large one could land inside the
  // entry.
  if (offset >= size()) return 0;
  return value_of(archive_->read_node_range(node_, static_cast<u32>(offset), output),
                  "Archive payload cannot be decoded");
}

SharedArchive archive_from(Source source) {
  return std::make_shared<const zq::HpiArchive>(value_of(zq::HpiArchive::open(std::move(source)), "Invalid archive"));
}

}  // namespace kry::content
