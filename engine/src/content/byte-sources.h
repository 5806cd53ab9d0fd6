// Byte sources: a file, a range of it or an entry of an archive, each read where it lies.
#pragma once

#include <memory>

#include "assets/archive/hpi-archive.h"
#include "content/files/safe-paths.h"
#include "content/inventory.h"

namespace kry::content {

using Source = std::unique_ptr<zq::ArchiveSource>;
using SharedArchive = std::shared_ptr<const zq::HpiArchive>;

inline constexpr u64 chunk_bytes = 1 << 20;

class DiskSource : public zq::ArchiveSource {
 public:
  explicit DiskSource(const std::filesystem::path& path);
  u64 size() const override { return size_; }  // as it was when it was opened
  u64 read_at(u64 offset, std::span<u8> output) override;

 private:
  files::Descriptor file_;
  u64 size_;
};

class SliceSource : public zq::ArchiveSource {
 public:
  SliceSource(Source inner, u64 offset, u64 length);
  u64 size() const override { return length_; }
  u64 read_at(u64 offset, std::span<u8> output) override;

 private:
  Source inner_;
  u64 offset_, length_;
};

class EntrySource : public zq::ArchiveSource {
 public:
  EntrySource(SharedArchive archive, u32 node) : archive_(std::move(archive)), node_(node) {}
  u64 size() const override { return archive_->nodes()[node_].size; }
  u64 read_at(u64 offset, std::span<u8> output) override;

 private:
  SharedArchive archive_;
  u32 node_;
};

SharedArchive archive_from(Source source);

}  // namespace kry::content
