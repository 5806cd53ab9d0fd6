/*
 * Damages a YAML director script and gives each copy to read_script, which fills both a script and
 * a report of errors.
 */
#include "formats/documents/director-script.h"

#include "support/archive-writer.h"
#include "support/damaged-files.h"

namespace zq::test {
namespace {

const FileFormat format{"DirectorScript",
                        [] {
                          return bytes_of(
                              "zqscript: 1\ninput: {stage: s, tickrate: 29.97}\noutput:\n  chunking: {mode: ticks}\n"
                              "director:\n  shots:\n    - tick: 0\n"
                              "      cameraStart: {position: {x: 1, y: 2.5, z: -3}}\n"
                              "      cameraEnd: {position: {x: 1, y: 2, z: 3}, orientation: {yaw: 1}}\n"
                              "      motion: {spring: {frequency: 1.5}}\n  endTick: 90\n");
                        },
                        [](std::span<const u8> file) -> std::string {
                          // Both are new for each file, so nothing carries over from the last one.
                          // A refused script must leave at least one error in the report, because
                          // errors[0] is read.
                          formats::zqscript::Script script;
                          formats::zqscript::DecodeReport report;
                          return read_script(file, script, report) ? "" : report.errors[0].message;
                        }};

}  // namespace
}  // namespace zq::test
