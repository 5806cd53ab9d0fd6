// Recording writer: puts the records of a match into a file while it is played.
#pragma once

#include <filesystem>
#include <fstream>
#include <memory>

#include "base/sha256.h"
#include "netgame/recording/recording-format.h"

struct z_stream_s;

namespace zq::session::demo {

// The file grows under its name with ".part" appended; what is there after a crash can be played.
class RecordingWriter {
 public:
  // Throws `std::runtime_error` when the file cannot be made. No password gets into it.
  RecordingWriter(std::filesystem::path file, const RecordingHeader& header);
  ~RecordingWriter();

  // Ticks never go back. At the size limit the recording ends, whole, and takes no more.
  void add(u32 tick, u8 sender_seat, std::span<const u8> record);
  bool ended() const { return finished_; }
  // False when something could not be written; the file then keeps its ".part".
  bool finish(u32 tick);
  void discard();
  const std::filesystem::path& file() const { return file_; }

 private:
  void write_frame(FrameKind kind, std::span<const u8> body);
  void write_record(u32 tick, u8 sender_seat, std::span<const u8> record);
  void write_out(int zlib_flush);

  std::filesystem::path file_, growing_;
  std::ofstream out_;
  std::unique_ptr<z_stream_s> packer_;
  std::vector<u8> waiting_;
  base::sha256::Hasher hasher_;
  u32 tick_ = 0, written_tick_ = 0;
  bool finished_ = false, failed_ = false;
};

}  // namespace zq::session::demo
