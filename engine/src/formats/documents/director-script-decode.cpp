// From a document to the script of a film.
#include <array>

#include "base/enum-rows.h"
#include "formats/documents/director-script.h"

namespace zq::formats::zqscript {
namespace {

constexpr u32 max_places = 3;
constexpr i64 max_tick = 2'147'483'647;
constexpr i64 min_side = 16, max_side = 16'384;
constexpr std::size_t max_shots = 100'000;
constexpr i64 format_version = 1;

// Holds 10^0 to 10^18. The multiplication is skipped after the last entry because 10^19 doesn't
// fit an i64, and overflow in a constant expression wouldn't compile.
constexpr std::array<i64, 19> powers_of_ten = [] {
  std::array<i64, 19> powers{};
  i64 power = 1;
  for (i64& entry : powers) {
    entry = power;
    if (&entry != &powers.back()) power *= 10;
  }
  return powers;
}();

// A decimal is `units` divided by ten to the `places`: 2500 with 2 places gives 25, while 2550
// gives nothing. From 19 places on the divisor is beyond the table, and only zero still counts as
// whole.
std::optional<i64> whole_value(Decimal value) {
  if (value.places >= powers_of_ten.size()) return value.units ? std::nullopt : std::optional<i64>(0);
  const i64 power = powers_of_ten[value.places];
  return value.units % power ? std::nullopt : std::optional<i64>(value.units / power);
}

// Where a value stands. Only a fault makes a text of it.
struct Path {
  // Paths form a chain through the stack frames of the decoder, so a parent must outlive its
  // children and none may be kept after the call. Joined up, they read like
  // `director.shots[2].cameraEnd.position.y`; the top has no key, so no dot leads the text.
  const Path* parent = nullptr;
  std::string_view key;
  std::optional<std::size_t> index;

  std::string text() const {
    std::string text = parent ? parent->text() : "";
    if (index) return text + "[" + std::to_string(*index) + "]";
    if (!text.empty()) text += '.';
    return text.append(key);
  }
};

// Walks the document section by section and gathers faults instead of stopping at the first. A
// node of the wrong kind ends only its own branch, and a refused value mostly leaves the script's
// default in place. The shot ticks are tracked in members, so a decoder is good for one document.
class Decoder {
 public:
  explicit Decoder(DecodeReport& report) : report_(report) {}

  void decode(const Node& root, Script& script) {
    const Path top;
    if (!expect(root, NodeKind::mapping, top)) return;
    // These record that a key is there, not that its value is good, so that a faulty section isn't
    // also reported as missing. The same holds for the flags and pointers in the sections below.
    // `output` may be left out.
    bool version = false, input = false, director = false;
    walk(root, top, [&](const Node& value, const Path& path) {
      if (value.key == "zqscript") {
        version = true;
        check_version(value, path);
      } else if (value.key == "input") {
        input = true;
        decode_input(value, path, script);
      } else if (value.key == "output") {
        decode_output(value, path, script);
      } else if (value.key == "director") {
        director = true;
        decode_director(value, path, script);
      } else {
        return false;
      }
      return true;
    });
    require(version, top, "zqscript");
    require(input, top, "input");
    require(director, top, "director");
  }

 private:
  // --- Faults ---

  void error(const Path& path, TextPosition position, std::string message) {
    report_.errors.push_back({path.text(), position, std::move(message)});
  }

  // Reports the wrong kind itself; callers need only stop.
  bool expect(const Node& value, NodeKind kind, const Path& path) {
    if (value.kind == kind) return true;
    const char* message = kind == NodeKind::boolean   ? "must be true or false"
                          : kind == NodeKind::number  ? "must be a number"
                          : kind == NodeKind::string  ? "must be a string"
                          : kind == NodeKind::mapping ? "must be a mapping"
                                                      : "must be a sequence";
    error(path, value.position, message);
    return false;
  }

  void require(bool met, const Path& parent, std::string_view key) {
    // The position is empty because a missing key has no place in the text. The path built here
    // lives until `error` returns, which is long enough, as `error` turns it into text.
    if (!met) error({&parent, key, {}}, {}, "is required");
  }

  // `visit` answers whether it knows the key.
  template <class Visit>
  void walk(const Node& mapping, const Path& parent, Visit visit) {
    // `path` lasts for one round of the loop, so visitors may pass it down but not store it. The
    // nodes belong to the document, and pointers to them stay good after the walk.
    for (const Node& entry : mapping.items) {
      const Path path{&parent, entry.key, {}};
      if (!visit(entry, path)) error(path, entry.key_position, "is not a known key");
    }
  }

  // --- Numbers ---

  bool read_limited(const Node& value, const Path& path, Decimal maximum, Decimal& out) {
    if (!expect(value, NodeKind::number, path)) return false;
    // Both tests run before either result is used, so a number that is too large and too precise
    // gets two faults. `out` changes only if both pass.
    const bool in_range = check_range(value, path, maximum);
    const bool few_places = value.number.places <= max_places;
    if (!few_places) {
      error(path, value.position, "must have at most " + std::to_string(max_places) + " decimal places");
    }
    if (in_range && few_places) out = value.number;
    return in_range && few_places;
  }

  // Zero is refused, the maximum itself is allowed.
  bool check_range(const Node& value, const Path& path, Decimal maximum) {
    if (value.number.units > 0 && compare_decimals(value.number, maximum) <= 0) return true;
    error(path, value.position, "must be above 0 and at most " + decimal_text(maximum));
    return false;
  }

  bool read_tick(const Node& value, const Path& path, u32& out) {
    if (!expect(value, NodeKind::number, path)) return false;
    // A number written with decimals passes if it is whole, such as 90.0.
    const std::optional<i64> tick = whole_value(value.number);
    if (!tick || *tick < 0 || *tick > max_tick) {
      error(path, value.position, "must be a whole number from 0 to " + std::to_string(max_tick));
      return false;
    }
    out = static_cast<u32>(*tick);
    return true;
  }

  // One fault at most for each side: evenness is tested only once the range is right.
  void read_side(const Node& value, const Path& path, u32& out) {
    if (!expect(value, NodeKind::number, path)) return;
    const std::optional<i64> side = whole_value(value.number);
    if (!side || *side < min_side || *side > max_side) {
      error(path, value.position,
            "must be a whole number from " + std::to_string(min_side) + " to " + std::to_string(max_side));
    } else if (*side % 2) {
      error(path, value.position, "must be an even number");
    } else {
      out = static_cast<u32>(*side);
    }
  }

  // Unlike `read_limited`, this sets no limit on decimal places.
  void read_spring_number(const Node& value, const Path& path, Decimal maximum, Decimal& out) {
    if (expect(value, NodeKind::number, path) && check_range(value, path, maximum)) out = value.number;
  }

  // --- The sections of the document ---

  void check_version(const Node& value, const Path& path) {
    if (!expect(value, NodeKind::number, path)) return;
    const std::optional<i64> version = whole_value(value.number);
    if (!version) {
      error(path, value.position, "must be a whole number");
    } else if (*version != format_version) {
      error(path, value.position, "must be " + std::to_string(format_version));
    }
  }

  // Exactly one of demo and stage must be given. With both, the fault is put on the stage; with
  // neither, the demo is named as missing.
  void decode_input(const Node& input, const Path& parent, Script& script) {
    if (!expect(input, NodeKind::mapping, parent)) return;
    const Node* demo = nullptr;
    const Node* stage = nullptr;
    walk(input, parent, [&](const Node& value, const Path& path) {
      if (value.key == "demo") {
        demo = &value;
        read_name(value, path, script.demo);
      } else if (value.key == "stage") {
        stage = &value;
        read_name(value, path, script.stage);
      } else if (value.key == "tickrate") {
        read_limited(value, path, max_tickrate, script.tickrate);
      } else {
        return false;
      }
      return true;
    });
    if (demo && stage) {
      error({&parent, "stage", {}}, stage->position, "cannot be given with a demo: a script plays one or the other");
    }
    require(demo || stage, parent, "demo");
  }

  void read_name(const Node& value, const Path& path, std::string& out) {
    if (!expect(value, NodeKind::string, path)) return;
    if (value.text.empty()) {
      error(path, value.position, "must not be empty");
    } else {
      out = value.text;
    }
  }

  void decode_output(const Node& output, const Path& parent, Script& script) {
    if (!expect(output, NodeKind::mapping, parent)) return;
    walk(output, parent, [&](const Node& value, const Path& path) {
      if (value.key == "resolution") {
        decode_resolution(value, path, script);
      } else if (value.key == "framerate") {
        read_limited(value, path, max_framerate, script.framerate);
      } else if (value.key == "chunking") {
        decode_chunking(value, path, script);
      } else if (value.key == "showUx") {
        if (expect(value, NodeKind::boolean, path)) script.show_ux = value.boolean;
      } else {
        return false;
      }
      return true;
    });
  }

  // Each side may be given alone; the other then keeps its default.
  void decode_resolution(const Node& resolution, const Path& parent, Script& script) {
    if (!expect(resolution, NodeKind::mapping, parent)) return;
    walk(resolution, parent, [&](const Node& value, const Path& path) {
      const bool width = value.key == "width";
      if (!width && value.key != "height") return false;
      read_side(value, path, width ? script.width : script.height);
      return true;
    });
  }

  // The length is only noted during the walk and read after it, since its default and maximum
  // depend on the mode, and the mode may come later in the document.
  void decode_chunking(const Node& chunking, const Path& parent, Script& script) {
    if (!expect(chunking, NodeKind::mapping, parent)) return;
    const Node* length = nullptr;
    walk(chunking, parent, [&](const Node& value, const Path& path) {
      if (value.key == "length") {
        length = &value;
      } else if (value.key != "mode") {
        return false;
      } else if (expect(value, NodeKind::string, path)) {
        if (value.text == "seconds" || value.text == "ticks") {
          script.chunk_mode = value.text == "ticks" ? ChunkMode::ticks : ChunkMode::seconds;
        } else {
          error(path, value.position, "must be seconds or ticks");
        }
      }
      return true;
    });

    const bool ticks = script.chunk_mode == ChunkMode::ticks;
    // Set before the length is read, so a missing or refused length leaves the default that fits
    // the mode.
    script.chunk_length = ticks ? default_chunk_ticks : default_chunk_seconds;
    if (!length) return;
    const Path path{&parent, "length", {}};
    Decimal chunk;
    if (!read_limited(*length, path, ticks ? max_chunk_ticks : max_chunk_seconds, chunk)) return;
    // The limit check lets decimals through, so a length such as 7.5 gets this far and is refused
    // only for ticks.
    if (ticks && !whole_value(chunk)) {
      error(path, length->position, "must be a whole number of ticks");
    } else {
      script.chunk_length = chunk;
    }
  }

  void decode_director(const Node& director, const Path& parent, Script& script) {
    if (!expect(director, NodeKind::mapping, parent)) return;
    // Read after the walk, because `endTick` may stand before the shots, whose last tick it is
    // compared with.
    const Node* end = nullptr;
    bool shots = false;
    walk(director, parent, [&](const Node& value, const Path& path) {
      if (value.key == "shots") {
        shots = true;
        decode_shots(value, path, script);
      } else if (value.key == "endTick") {
        end = &value;
      } else {
        return false;
      }
      return true;
    });
    require(shots, parent, "shots");

    const Path path{&parent, "endTick", {}};
    u32 end_tick = 0;
    if (!end || !read_tick(*end, path, end_tick)) return;
    script.end_tick = end_tick;
    // One unreadable shot tick is enough to skip the comparison. For shots at 100 and 300 an end
    // at 300 is refused and 301 is the first that passes.
    if (all_ticks_known_ && previous_tick_ && end_tick <= *previous_tick_) {
      error(path, end->position, "must be greater than the last shot's tick");
    }
  }

  // --- Shots ---

  void decode_shots(const Node& shots, const Path& parent, Script& script) {
    if (!expect(shots, NodeKind::sequence, parent)) return;
    if (shots.items.empty()) return error(parent, shots.position, "must hold at least one shot");
    // Tested before the reserve below, so an oversized list costs no memory for shots.
    if (shots.items.size() > max_shots) {
      return error(parent, shots.position, "must hold at most " + std::to_string(max_shots) + " shots");
    }
    script.shots.clear();
    script.shots.reserve(shots.items.size());
    for (std::size_t i = 0; i < shots.items.size(); ++i) {
      Shot shot;
      shot.position = shots.items[i].position;
      decode_shot(shots.items[i], {&parent, {}, i}, i == 0, shot);
      // Faulty shots are added as well, which keeps a shot's index the same as in the document.
      // The report decides whether the script may be used.
      script.shots.push_back(shot);
    }
  }

  // A shot that isn't a mapping still goes on to the tick handling at the end, since it breaks the
  // chain of ticks just as a missing tick does.
  void decode_shot(const Node& node, const Path& parent, bool first, Shot& shot) {
    bool start = false, end = false;
    const Node* tick = nullptr;
    bool tick_read = false;
    const bool mapping = expect(node, NodeKind::mapping, parent);
    if (mapping) {
      walk(node, parent, [&](const Node& value, const Path& path) {
        if (value.key == "tick") {
          tick = &value;
          tick_read = read_tick(value, path, shot.tick);
        } else if (value.key == "cameraStart") {
          start = true;
          // The camera is created before it is read, so `camera_start` is set even when its
          // contents are at fault.
          decode_camera(value, path, shot.camera_start.emplace());
        } else if (value.key == "cameraEnd") {
          end = true;
          decode_camera(value, path, shot.camera_end);
        } else if (value.key == "motion") {
          decode_motion(value, path, shot);
        } else if (value.key == "transition") {
          if (first) {
            error(path, value.position, "is not allowed on the first shot");
          } else {
            decode_transition(value, path, shot);
          }
        } else {
          return false;
        }
        return true;
      });
      require(tick, parent, "tick");
      if (first && !start) error({&parent, "cameraStart", {}}, {}, "is required on the first shot");
      require(end, parent, "cameraEnd");
    }

    // Forgetting the previous tick avoids faults that only follow from this one: with 100, an
    // unreadable tick and then 50, the 50 isn't compared with the 100.
    if (!tick_read) {
      previous_tick_.reset();
      all_ticks_known_ = false;
      return;
    }
    if (previous_tick_ && shot.tick <= *previous_tick_) {
      error({&parent, "tick", {}}, tick->position, "must be greater than the previous shot's tick");
    }
    // Taken over even when it was out of order. With ticks 100, 50 and 70 only the 50 is reported,
    // because 70 is compared with 50.
    previous_tick_ = shot.tick;
  }

  // Counts the known kinds, so that an empty mapping and one with both kinds get the same fault.
  // An unknown key isn't counted and is reported by `walk`.
  void decode_motion(const Node& motion, const Path& parent, Shot& shot) {
    if (!expect(motion, NodeKind::mapping, parent)) return;
    int kinds = 0;
    walk(motion, parent, [&](const Node& value, const Path& path) {
      if (value.key != "linear" && value.key != "spring") return false;
      ++kinds;
      if (value.key == "spring") {
        decode_spring(value, path, shot);
      } else if (value.kind != NodeKind::mapping || !value.items.empty()) {
        error(path, value.position, "must be an empty mapping");
      } else {
        // Puts the spring fields back to neutral values, so that a linear shot carries no spring
        // numbers.
        shot.spring = false;
        shot.frequency = {};
        shot.damping_ratio = default_damping_ratio;
      }
      return true;
    });
    if (kinds != 1) error(parent, motion.position, "must hold exactly one of linear and spring");
  }

  // The frequency is required. Without a damping ratio the shot keeps the one it had.
  void decode_spring(const Node& spring, const Path& parent, Shot& shot) {
    if (!expect(spring, NodeKind::mapping, parent)) return;
    shot.spring = true;
    bool frequency = false;
    walk(spring, parent, [&](const Node& value, const Path& path) {
      if (value.key == "frequency") {
        frequency = true;
        read_spring_number(value, path, max_spring_frequency, shot.frequency);
      } else if (value.key == "dampingRatio") {
        read_spring_number(value, path, max_damping_ratio, shot.damping_ratio);
      } else {
        return false;
      }
      return true;
    });
    require(frequency, parent, "frequency");
  }

  void decode_transition(const Node& node, const Path& parent, Shot& shot) {
    if (!expect(node, NodeKind::mapping, parent)) return;
    constexpr base::EnumRow<TransitionKind, std::string_view> names[] = {
        {TransitionKind::fade, "fade"},
        {TransitionKind::wipe, "wipe"},
        {TransitionKind::dissolve, "dissolve"},
        {TransitionKind::checkerboard, "checkerboard"}};
    // The lookup table must follow the order of the enum; a new kind put in the wrong row stops
    // the build.
    static_assert(base::rows_in_order(names));
    // The count of errors before this section shows afterwards whether it added any. Only a
    // transition without faults reaches the shot, so none is left half read. `decode_orientation`
    // does the same.
    const std::size_t errors = report_.errors.size();
    Transition transition;
    bool duration = false;
    walk(node, parent, [&](const Node& value, const Path& path) {
      if (value.key == "duration") {
        duration = true;
        read_limited(value, path, max_transition_seconds, transition.duration);
      } else if (value.key != "type") {
        return false;
      } else if (expect(value, NodeKind::string, path)) {
        const auto kind = base::value_of(names, value.text);
        if (!kind) error(path, value.position, "must be fade, wipe, dissolve or checkerboard");
        // An unknown name keeps the default kind, but the fault just reported stops the transition
        // from being stored.
        transition.kind = kind.value_or(transition.kind);
      }
      return true;
    });
    require(duration, parent, "duration");
    if (report_.errors.size() == errors) shot.transition = transition;
  }

  // --- Cameras ---

  void decode_camera(const Node& camera, const Path& parent, CameraState& state) {
    if (!expect(camera, NodeKind::mapping, parent)) return;
    bool position = false;
    walk(camera, parent, [&](const Node& value, const Path& path) {
      if (value.key == "position") {
        position = true;
        decode_position(value, path, state);
      } else if (value.key == "orientation") {
        decode_orientation(value, path, state);
      } else {
        return false;
      }
      return true;
    });
    require(position, parent, "position");
  }

  // All three coordinates are required. Only `y` has a limit and must be above 0; `x` and `z` may
  // be negative.
  void decode_position(const Node& position, const Path& parent, CameraState& state) {
    if (!expect(position, NodeKind::mapping, parent)) return;
    constexpr std::string_view names[] = {"x", "y", "z"};
    Decimal* const fields[] = {&state.x, &state.y, &state.z};
    bool met[3] = {};
    walk(position, parent, [&](const Node& value, const Path& path) {
      for (std::size_t i = 0; i < 3; ++i) {
        if (value.key != names[i]) continue;
        // Marked before the kind is checked, so a coordinate with a wrong value isn't called
        // missing too.
        met[i] = true;
        if (!expect(value, NodeKind::number, path)) return true;
        if (fields[i] == &state.y && value.number.units <= 0) {
          error(path, value.position, "must be above 0");
        } else {
          *fields[i] = value.number;
        }
        return true;
      }
      return false;
    });
    for (std::size_t i = 0; i < 3; ++i) require(met[i], parent, names[i]);
  }

  // Angles other than zero are kept in the script and only cause a warning, which doesn't make
  // decoding fail.
  void decode_orientation(const Node& node, const Path& parent, CameraState& state) {
    if (!expect(node, NodeKind::mapping, parent)) return;
    const std::size_t errors = report_.errors.size();
    Orientation orientation;
    walk(node, parent, [&](const Node& value, const Path& path) {
      Decimal* const angle = value.key == "pitch"  ? &orientation.pitch
                             : value.key == "yaw"  ? &orientation.yaw
                             : value.key == "roll" ? &orientation.roll
                                                   : nullptr;
      if (!angle) return false;
      if (!expect(value, NodeKind::number, path)) return true;
      if (value.number.units) {
        report_.warnings.push_back({path.text(), value.position, "is ignored: the game's view cannot turn"});
      }
      *angle = value.number;
      return true;
    });
    if (report_.errors.size() == errors) state.orientation = orientation;
  }

  DecodeReport& report_;
  // Tick of the shot before, or empty at the start and after a shot whose tick couldn't be read.
  std::optional<u32> previous_tick_;
  // Once false it stays so for the rest of the document, while `previous_tick_` is filled again by
  // the next good shot.
  bool all_ticks_known_ = true;
};

}  // namespace

// Earlier contents of both outputs are cleared. On false the script holds what could be read, with
// defaults for much of the rest, so it should be used only on true. Warnings alone still give
// true.
bool decode_script(const Node& document, Script& script, DecodeReport& report) {
  script = {};
  report = {};
  Decoder{report}.decode(document, script);
  return report.errors.empty();
}

bool read_script(std::span<const u8> text, Script& script, DecodeReport& report) {
  Node document;
  ReadError error;
  // Text that can't be read as a document gives a single error with an empty path, as there are no
  // keys yet to name, and leaves an empty script.
  if (read_document(text, document, error)) return decode_script(document, script, report);
  script = {};
  report = {};
  report.errors.push_back({"", error.position, read_status_message(error.status)});
  return false;
}

}  // namespace zq::formats::zqscript
