/*
 * Turns a path into an inventory. walk lists the files, or takes the single one given, and
 * classify sends each by its name to the archive scan, the plain-file path or the demo check. They
 * add to one Scanner, so the limits hold for the whole inspection. Failures travel as
 * runtime_error: walk notes one against the file it came from, inspect notes what ends the walk.
 * summarize comes last, even after such a failure, and gives the result its order and fingerprint.
 */
#include "content/inspection/inspect.h"

#include "base/ascii.h"
#include "content/aiff.h"
#include "content/content-names.h"
#include "content/digests.h"
#include "content/inspection/archive-scan.h"
#include "content/inspection/source-enumeration.h"
#include "content/inspection/summarize.h"

namespace kry::content {
namespace {

namespace fs = std::filesystem;
using zq::base::lower;

void check_audio_header(zq::ArchiveSource& source, const std::string& target) {
  std::string header(12, '\0');
  // A short read shrinks the header, so a file under 12 bytes can't pass as WAVE. Bytes 4 to 7
  // hold the RIFF length and aren't looked at.
  header.resize(source.read_at(0, {reinterpret_cast<u8*>(header.data()), header.size()}));
  const bool wave = header.size() == 12 && header.starts_with("RIFF") && header.ends_with("WAVE");
  if ((target.ends_with(".wav") && !wave) || (target.ends_with(".flac") && !header.starts_with("fLaC"))) {
    throw std::runtime_error("Audio file header does not match its format: " + target);
  }
}

void add_plain_file(Scanner& scanner, File file, const std::string& name) {
  Source source = std::make_unique<DiskSource>(file.source);
  if (file.kind == kind::music && aiff_extension(name)) {
    // This digest is of the file on disk and has to come before the source is moved into the
    // converter. Size, charge, header check and sha256 below then apply to the converted wave.
    file.source_sha256 = digest(*source, scanner.options, name);
    file.conversion = aiff_conversion;
    source = aiff_to_wave(std::move(source));
  }
  file.bytes = source->size();
  scanner.charge(file.bytes);
  if (file.kind == kind::music) check_audio_header(*source, file.target);
  file.sha256 = digest(*source, scanner.options, file.target);
  scanner.inventory.files.push_back(std::move(file));
}

zq::formats::pe::Resource find_demo_archive(zq::ArchiveSource& installer, const zq::DemoRelease& demo) {
  // Holds the whole installer in memory; add_demo has compared its size and digest with the known
  // ones first.
  std::vector<u8> image(installer.size());
  if (installer.read_at(0, image) != image.size()) throw std::runtime_error("Demo installer became unreadable");
  const auto resource = zq::formats::pe::find_resource(image, demo.resource);
  if (resource.error != zq::formats::pe::Error::none || resource.size != demo.archive_size) {
    throw std::runtime_error("Demo installer archive resource is invalid");
  }
  if (zq::base::sha256::digest_of(std::span{image}.subspan(resource.offset, resource.size)) != demo.archive_sha256) {
    throw std::runtime_error("Demo archive checksum mismatch");
  }
  return resource;
}

// Nothing of it is run.
void add_demo(Scanner& scanner, const fs::path& path) {
  const zq::DemoRelease& demo = scanner.options.demo;
  Inventory& inventory = scanner.inventory;
  const std::string name = path_text(path.filename());
  auto installer = std::make_unique<DiskSource>(path);
  if (installer->size() != demo.installer_size) return;
  const std::string sha256 = digest(*installer, scanner.options, name);
  if (sha256 != digest_text(demo.installer_sha256)) {
    // A diagnostic and not an error, because an error would keep an import from writing anything.
    return inventory.diagnostics.push_back("An unrecognized executable was left unchanged: " + name);
  }
  const auto archive = find_demo_archive(*installer, demo);
  inventory.containers.push_back(
      {.source = path, .target = name, .kind = kind::demo_installer, .bytes = demo.installer_size, .sha256 = sha256});
  scanner.scan_archive({.source = path,
                        .source_offset = archive.offset,
                        .source_length = archive.size,
                        .target = lower(demo.archive_name)},
                       std::make_unique<SliceSource>(std::move(installer), archive.offset, archive.size));
  inventory.diagnostics.push_back(
      "The recognized 1997 demo supplies limited demo content, not the retail game or expansions.");
}

void classify(Scanner& scanner, const fs::path& path, const std::string& name) {
  const std::string extension = extension_of(name);
  // An archive's target is its bare file name, so "a/Rev31.gp3" and "b/rev31.gp3" both become
  // "rev31.gp3" and summarize settles which stays; a loose resource keeps its folders. A name that
  // fits no branch is passed over in silence.
  if (extension == ".exe" && fs::file_size(path) == scanner.options.demo.installer_size) {
    add_demo(scanner, path);
  } else if (archive_extension(name)) {
    scanner.scan_archive({.source = path, .target = lower(path_text(path.filename()))},
                         std::make_unique<DiskSource>(path));
  } else if (const auto track = music_target(name)) {
    add_plain_file(scanner, {.source = path, .target = *track, .kind = kind::music}, name);
  } else if (music_kinds(name)) {
    add_plain_file(scanner, {.source = path, .target = "music/replacement-kinds.txt", .kind = kind::loose}, name);
  } else if (resource_path(name)) {
    add_plain_file(scanner, {.source = path, .target = lower(name), .kind = kind::loose}, name);
  } else if (aiff_extension(name) || extension == ".cda") {
    scanner.inventory.diagnostics.push_back(
        "Audio requires a lossless WAV or FLAC export with its original disc track number: " + name);
  }
}

void walk(Scanner& scanner) {
  Inventory& inventory = scanner.inventory;
  const fs::path source = files::canonical_path(inventory.source, false);
  const bool single = fs::is_regular_file(source);
  if (!single && !fs::is_directory(source)) {
    throw std::runtime_error("Choose a mounted disc, copied disc folder, installed game folder, or archive");
  }
  // Its name may become a target, and a hidden or unsafe one would not be found again.
  if (single && !safe_relative_path(path_text(source.filename())))
    throw std::runtime_error("Unsafe import path component");
  for (const fs::path& name :
       single ? std::vector{source.filename()} : enumerate_source(source, scanner.options, inventory.diagnostics)) {
    check_cancel(scanner.options);
    try {
      classify(scanner, single ? source : source / name, path_generic(name));
    } catch (const std::runtime_error& error) {
      // A cancel is a runtime_error as well. Checking again throws it out of the loop to inspect,
      // so it gives one line and not one for each file left.
      check_cancel(scanner.options);
      inventory.errors.push_back(path_text(name) + ": " + error.what());
    }
  }
  // Containers don't count: an installer whose inner archive failed leaves one behind, but nothing
  // to import.
  if (inventory.files.empty()) {
    throw std::runtime_error("No usable game archives, loose resources, or numbered music tracks found");
  }
}

}  // namespace

Inventory inspect(const fs::path& source, const Options& options) {
  Scanner scanner{options};
  scanner.inventory.source = files::normal_path(source);
  try {
    walk(scanner);
  } catch (const std::runtime_error& error) {
    scanner.inventory.errors.push_back(error.what());
  }
  summarize(scanner.inventory, options.demo);
  // A member isn't moved implicitly on return; without the move the whole inventory would be
  // copied.
  return std::move(scanner.inventory);
}

}  // namespace kry::content
