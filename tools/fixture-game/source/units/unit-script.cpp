/*
 * Translates the text of a unit's script into bytecode for a stack machine. gather() flattens the
 * includes and drops lines that do not suit the unit's pieces; unit_script() then goes over the
 * lines twice, first for the names of scripts and statics, then to have statement() emit code.
 * Values are pushed before the command that uses them, and pieces and axes follow the command as
 * plain words. The Assembler's methods share `line`, `text` and `at`, so these must be set before
 * an expression is read. file() lays out the result at the end.
 */
#include "units/unit-script.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <utility>

#include "files/text-source.h"

namespace fixture {
namespace {

enum Op : std::uint32_t {
  op_move = 0x10001000,
  op_turn = 0x10002000,
  op_spin = 0x10003000,
  op_stop_spin = 0x10004000,
  op_show = 0x10005000,
  op_hide = 0x10006000,
  op_cache = 0x10007000,
  op_dont_cache = 0x10008000,
  op_move_now = 0x1000B000,
  op_turn_now = 0x1000C000,
  op_shade = 0x1000D000,
  op_dont_shade = 0x1000E000,
  op_emit_sfx = 0x1000F000,
  op_wait_for_turn = 0x10011000,
  op_wait_for_move = 0x10012000,
  op_sleep = 0x10013000,
  op_push = 0x10021000,
  op_stack_alloc = 0x10022000,
  op_pop = 0x10023000,
  op_random = 0x10041000,
  op_get_value = 0x10042000,
  op_get_value_with = 0x10043000,
  op_is_carrying = 0x10044000,
  op_carrier = 0x10045000,
  op_not = 0x1005A000,
  op_start = 0x10061000,
  op_call = 0x10062000,
  op_jump = 0x10064000,
  op_return = 0x10065000,
  op_jump_if_false = 0x10066000,
  op_signal = 0x10067000,
  op_mask = 0x10068000,
  op_explode = 0x10071000,
  op_set_value = 0x10082000,
  op_attach = 0x10083000,
  op_drop = 0x10084000
};
// Where a value lives, added to op_push or op_pop by "or": 0x10021001 pushes a constant,
// 0x10021002 a local and 0x10021004 a static.
constexpr std::uint32_t constant = 1, local_slot = 2, static_slot = 4;

struct Binary {
  const char* sign;
  int rank;
  std::uint32_t op;
};
// A higher rank binds tighter. The search takes the first sign that fits, so "<=" and ">=" have to
// stand before "<" and ">".
constexpr Binary binaries[] = {{"||", 1, 0x10058000}, {"&&", 2, 0x10057000}, {"==", 3, 0x10055000},
                               {"!=", 3, 0x10056000}, {"<=", 4, 0x10052000}, {">=", 4, 0x10054000},
                               {"<", 4, 0x10051000},  {">", 4, 0x10053000},  {"+", 5, 0x10031000},
                               {"-", 5, 0x10032000},  {"*", 6, 0x10033000},  {"/", 6, 0x10034000}};

struct Assembler {
  std::vector<std::string> pieces;
  std::vector<std::uint32_t> code;
  std::vector<std::pair<std::string, std::uint32_t>> scripts;  // name and entry
  std::vector<std::string> locals, statics;
  std::map<std::string, std::uint32_t> order;  // place of every script, known before its text is read
  std::vector<std::size_t> open;               // jumps of "if" and "while" that wait for their end
  std::vector<std::size_t> loops;              // where each of them began, plus 1; 0 for "if"
  const Line* line = nullptr;

  // An expression, read from `text` at `at`.
  std::string text;
  std::size_t at = 0;

  void emit(std::uint32_t word) { code.push_back(word); }
  void push(std::uint32_t kind, std::uint32_t value) { emit(op_push | kind), emit(value); }

  std::uint32_t piece(const std::string& name) const {
    const auto found = std::find(pieces.begin(), pieces.end(), name);
    if (found == pieces.end()) line->fail("the unit has no piece " + name);
    return static_cast<std::uint32_t>(found - pieces.begin());
  }
  std::uint32_t axis(const std::string& name) const {
    if (name.size() != 1 || name[0] < 'x' || name[0] > 'z') line->fail("an axis is x, y or z");
    return static_cast<std::uint32_t>(name[0] - 'x');
  }
  static int index_of(const std::vector<std::string>& names, const std::string& name) {
    const auto found = std::find(names.begin(), names.end(), name);
    return found == names.end() ? -1 : static_cast<int>(found - names.begin());
  }

  void blanks() {
    while (at < text.size() && text[at] == ' ') ++at;
  }
  bool take(char c) {
    blanks();
    if (at >= text.size() || text[at] != c) return false;
    ++at;
    return true;
  }
  std::string word() {
    const std::size_t from = at;
    while (at < text.size() &&
           (std::isalnum(static_cast<unsigned char>(text[at])) || text[at] == '_' || text[at] == '.'))
      ++at;
    return text.substr(from, at - from);
  }
  // Plain numbers, degrees (90d) and pixels (4p).
  void number() {
    const std::string digits = word();
    const double value = std::strtod(digits.c_str(), nullptr);
    // A full circle is 65536, so 90d becomes 16384; 4p becomes 262144. The caller has seen a
    // digit, so `digits` is not empty.
    const double unit = digits.back() == 'd' ? 65536.0 / 360 : digits.back() == 'p' ? 65536.0 : 1.0;
    push(constant, static_cast<std::uint32_t>(static_cast<std::int32_t>(std::lround(value * unit))));
  }
  void arguments() {
    if (take(')')) return;
    do expression(0);
    while (take(','));
    if (!take(')')) line->fail("')' is missing");
  }
  void operand() {
    blanks();
    if (take('(')) {
      expression(0);
      if (!take(')')) line->fail("')' is missing");
      return;
    }
    if (take('-')) {
      // There is no command for a negative, so -x becomes 0 - x. It takes one operand, not an
      // expression: -2 * 3 is (0 - 2) * 3.
      push(constant, 0), operand(), emit(0x10032000);
      return;
    }
    if (take('!')) {
      operand(), emit(op_not);
      return;
    }
    if (at < text.size() && std::isdigit(static_cast<unsigned char>(text[at]))) return number();
    const std::string name = word();
    if (take('(')) {
      const std::size_t from = text.find(')', at);
      // A piece's index is known while assembling, so it becomes a constant and no command is
      // emitted for it.
      if (name == "piece") {
        push(constant, piece(text.substr(at, from - at)));
        at = from + 1;
        return;
      }
      // Counted before arguments() moves `at`. value(1) has no comma and becomes op_get_value;
      // value(1, 2) has one and becomes op_get_value_with.
      const long commas = std::count(text.begin() + static_cast<long>(at),
                                     text.begin() + static_cast<long>(std::min(from, text.size())), ',');
      arguments();
      if (name == "random") {
        emit(op_random);
      } else if (name == "value") {
        emit(commas == 0 ? op_get_value : op_get_value_with);
      } else if (name == "carrying") {
        emit(op_is_carrying);
      } else if (name == "carrier") {
        emit(op_carrier);
      } else {
        line->fail("there is no function " + name);
      }
      return;
    }
    // A local hides a static of the same name; store() keeps to the same order.
    if (const int i = index_of(locals, name); i >= 0) return push(local_slot, static_cast<std::uint32_t>(i));
    if (const int i = index_of(statics, name); i >= 0) return push(static_slot, static_cast<std::uint32_t>(i));
    line->fail("'" + name + "' is neither a number nor a variable");
  }
  // Reads an operand, then goes on while the next sign ranks above `rank`, emitting each sign
  // after its right side. In 1 + 2 * 3 the right side of + takes in the product, so the code is 1
  // 2 3 * +. In 8 - 3 - 2 it stops at the second minus, whose rank is equal, which gives (8 - 3) -
  // 2. Both sides of && and || are worked out, as no jump is emitted.
  void expression(int rank) {
    operand();
    for (;;) {
      blanks();
      const auto found = std::find_if(std::begin(binaries), std::end(binaries), [&](const Binary& b) {
        return text.compare(at, std::string_view(b.sign).size(), b.sign) == 0;
      });
      if (found == std::end(binaries) || found->rank <= rank) return;
      at += std::string_view(found->sign).size();
      expression(found->rank);
      emit(found->op);
    }
  }
  // The expression in the words from `from` up to the word `end`; answers where it ended.
  std::size_t evaluate(std::size_t from, const std::string& end = "") {
    text.clear(), at = 0;
    std::size_t i = from;
    for (; i < line->words.size() && (end.empty() || line->words[i] != end); ++i) text += line->words[i] + " ";
    expression(0);
    blanks();
    // expression() stops without complaint at text it does not know, so the remainder has to be
    // caught here.
    if (at < text.size()) line->fail("'" + text.substr(at) + "' is left over");
    return i;
  }

  void motion(std::uint32_t now, std::uint32_t timed) {
    // The speed lies below the target, so it is found first.
    const auto& words = line->words;
    // Equals words.size() if no speed is given, which selects the command that acts at once. "turn
    // gun y 90d speed 45d" pushes 8192, then 16384, and emits op_turn, the piece and 1 for y.
    const auto speed = static_cast<std::size_t>(std::find(words.begin(), words.end(), "speed") - words.begin());
    if (speed < words.size()) evaluate(speed + 1);
    evaluate(3, "speed");
    emit(speed < words.size() ? timed : now);
    emit(piece(line->word(1))), emit(axis(line->word(2)));
  }
  void launch(std::uint32_t op) {
    const auto found = order.find(line->word(1));
    if (found == order.end()) line->fail("there is no script " + line->word(1));
    std::uint32_t count = 0;
    // An argument is one word, so it cannot contain blanks.
    for (std::size_t i = 2; i < line->words.size(); ++i, ++count) text = line->words[i], at = 0, expression(0);
    // The command holds the script's place in the list, not its address, so a script can be
    // started before its own code exists.
    emit(op), emit(found->second), emit(count);
  }
  void store(const std::string& name) {
    emit(op_pop | (index_of(locals, name) >= 0 ? local_slot : static_slot));
    const int slot = index_of(locals, name) >= 0 ? index_of(locals, name) : index_of(statics, name);
    if (slot < 0) line->fail("there is no variable " + name);
    emit(static_cast<std::uint32_t>(slot));
  }

  void begin_script() {
    // The entry is counted in words of code, not in bytes, as are the targets of jumps.
    scripts.emplace_back(line->word(1), static_cast<std::uint32_t>(code.size()));
    // The words after the name are the parameters. They replace the locals of the script before
    // and take the first slots; "local" adds further ones behind them.
    locals.assign(line->words.begin() + 2, line->words.end());
    for (std::size_t i = 0; i < locals.size(); ++i) emit(op_stack_alloc);
  }

  void statement() {
    const std::string& what = line->word(0);
    static const std::map<std::string, std::uint32_t> flags = {{"show", op_show},   {"hide", op_hide},
                                                               {"cache", op_cache}, {"dont-cache", op_dont_cache},
                                                               {"shade", op_shade}, {"dont-shade", op_dont_shade}};
    static const std::map<std::string, std::uint32_t> singles = {
        {"sleep", op_sleep}, {"signal", op_signal}, {"mask", op_mask}, {"drop", op_drop}};
    if (what == "script") return begin_script();
    if (scripts.empty()) line->fail("a command belongs to a script");
    if (what == "local") {
      for (std::size_t i = 1; i < line->words.size(); ++i) locals.push_back(line->words[i]), emit(op_stack_alloc);
    } else if (what == "move") {
      motion(op_move_now, op_move);
    } else if (what == "turn") {
      motion(op_turn_now, op_turn);
    } else if (what == "spin") {
      const auto& words = line->words;
      const auto gain = static_cast<std::size_t>(std::find(words.begin(), words.end(), "gain") - words.begin());
      if (gain < words.size()) {
        evaluate(gain + 1);
      } else {
        push(constant, 0);
      }
      evaluate(3, "gain");
      emit(op_spin), emit(piece(line->word(1))), emit(axis(line->word(2)));
    } else if (what == "stop-spin") {
      evaluate(3);
      emit(op_stop_spin), emit(piece(line->word(1))), emit(axis(line->word(2)));
    } else if (what == "wait-turn" || what == "wait-move") {
      emit(what == "wait-turn" ? op_wait_for_turn : op_wait_for_move), emit(piece(line->word(1))),
          emit(axis(line->word(2)));
    } else if (const auto flag = flags.find(what); flag != flags.end()) {
      // "all" is resolved here into one command for each piece.
      if (line->word(1) != "all") {
        emit(flag->second), emit(piece(line->word(1)));
      } else {
        for (std::uint32_t i = 0; i < pieces.size(); ++i) emit(flag->second), emit(i);
      }
    } else if (what == "sfx" || what == "explode") {
      evaluate(2);
      emit(what == "sfx" ? op_emit_sfx : op_explode), emit(piece(line->word(1)));
    } else if (const auto single = singles.find(what); single != singles.end()) {
      evaluate(1), emit(single->second);
    } else if (what == "set") {
      // Word 2 is passed over unread, and the value is pushed before store() pops it into the
      // variable.
      evaluate(3), store(line->word(1));
    } else if (what == "set-value") {
      push(constant, static_cast<std::uint32_t>(line->whole(1)));
      evaluate(2), emit(op_set_value);
    } else if (what == "attach") {
      for (std::size_t i = 1; i < 4; ++i) text = line->word(i), at = 0, expression(0);
      emit(op_attach);
    } else if (what == "start" || what == "call") {
      launch(what == "start" ? op_start : op_call);
    } else if (what == "if" || what == "while") {
      // Taken before the condition is emitted, so that a loop tests it anew on each round. The
      // added 1 keeps a loop that begins at word 0 apart from an "if".
      loops.push_back(what == "while" ? code.size() + 1 : 0);
      evaluate(1), emit(op_jump_if_false);
      open.push_back(code.size()), emit(0);
    } else if (what == "else") {
      if (open.empty() || loops.back() != 0) line->fail("'else' without 'if'");
      // The first branch has to jump over the second. If the false jump's target is word 3 and
      // this jump takes words 6 and 7, word 3 is set to 8, where the second branch begins, and
      // word 7 now waits for "end".
      emit(op_jump), emit(0);
      code[open.back()] = static_cast<std::uint32_t>(code.size());
      open.back() = code.size() - 1;
    } else if (what == "end") {
      if (open.empty()) line->fail("'end' without 'if' or 'while'");
      // The jump back comes before the exit is filled in, or a false condition would land on it
      // and begin the loop again.
      if (loops.back() != 0) emit(op_jump), emit(static_cast<std::uint32_t>(loops.back() - 1));
      code[open.back()] = static_cast<std::uint32_t>(code.size());
      open.pop_back(), loops.pop_back();
    } else if (what == "return") {
      if (line->words.size() > 1) {
        evaluate(1);
      } else {
        // A return without a value still hands back 0, since op_return is given one in either
        // case.
        push(constant, 0);
      }
      emit(op_return);
    } else {
      line->fail("there is no command " + what);
    }
  }

  Bytes file() const {
    ByteWriter pool, out;
    std::vector<std::uint32_t> script_names, piece_names;
    // The header is 11 words, and after it come code, entries, script names, piece names and the
    // texts. With 10 words of code, 2 scripts and 3 pieces, code_end is 84 and pool_at is 84 + 16
    // + 12 = 112.
    const std::uint32_t header = 44, code_end = header + 4 * static_cast<std::uint32_t>(code.size());
    const auto script_count = static_cast<std::uint32_t>(scripts.size()),
               piece_count = static_cast<std::uint32_t>(pieces.size());
    const std::uint32_t pool_at = code_end + 8 * script_count + 4 * piece_count;
    // The offset is noted before the name is added, so it is where the name begins.
    for (const auto& script : scripts) script_names.push_back(pool_at + pool.size()), pool.name(script.first);
    for (const auto& name : pieces) piece_names.push_back(pool_at + pool.size()), pool.name(name);
    out.u32(4), out.u32(script_count), out.u32(piece_count), out.u32(static_cast<std::uint32_t>(code.size()));
    out.u32(static_cast<std::uint32_t>(statics.size())), out.u32(0);
    out.u32(code_end), out.u32(code_end + 4 * script_count), out.u32(code_end + 8 * script_count), out.u32(header),
        out.u32(pool_at);
    for (const std::uint32_t word : code) out.u32(word);
    for (const auto& script : scripts) out.u32(script.second);
    for (const std::uint32_t name : script_names) out.u32(name);
    for (const std::uint32_t name : piece_names) out.u32(name);
    out.bytes(pool.data);
    return std::move(out.data);
  }
};

// The lines of a script with those of the files that it includes, without those for pieces that the unit lacks.
// A script whose first line is left out goes with all its lines.
std::vector<Line> gather(const std::filesystem::path& path, const std::vector<std::string>& pieces) {
  std::vector<Line> out;
  bool left_out = false;  // the script that is being read
  for (Line& line : read_lines(path)) {
    if (line.words[0] == "include") {
      // The path is taken from the folder of the including file. The included lines have their own
      // `left_out`, and come in even where the script around them is left out.
      for (Line& more : gather(path.parent_path() / (line.word(1) + ".txt"), pieces)) out.push_back(std::move(more));
      continue;
    }
    bool missing = false;
    if (const char mark = line.words[0][0]; mark == '?' || mark == '!') {
      const bool present = std::find(pieces.begin(), pieces.end(), line.words[0].substr(1)) != pieces.end();
      // A line marked "?" needs the piece, one marked "!" needs it to be absent. With a turret in
      // the unit, "?turret" gives true != true and stays, while "!turret" gives true != false and
      // goes.
      missing = present != (mark == '?');
      // The mark is removed, so the command becomes word 0 for those who read the line next.
      line.words.erase(line.words.begin());
    }
    if (line.word(0) == "script") left_out = missing;
    if (!missing && !left_out) out.push_back(std::move(line));
  }
  return out;
}

}  // namespace

Bytes unit_script(const std::filesystem::path& path, const std::vector<std::string>& pieces) {
  Assembler assembler;
  assembler.pieces = pieces;
  const std::vector<Line> lines = gather(path, pieces);
  // Places are given in the order of the script lines, the same order in which the second pass
  // fills `scripts`, so the two agree. Statics can be used above the line that declares them.
  for (const Line& line : lines) {
    assembler.line = &line;
    if (line.words[0] == "script" && !assembler.order.emplace(line.word(1), assembler.order.size()).second)
      line.fail("the script " + line.word(1) + " stands twice");
    if (line.words[0] == "static")
      assembler.statics.insert(assembler.statics.end(), line.words.begin() + 1, line.words.end());
  }
  for (const Line& line : lines) {
    assembler.line = &line;
    // Jumps still waiting here would otherwise get their target in another script's code.
    if (line.words[0] == "script" && !assembler.open.empty()) line.fail("an 'if' before this script has no end");
    if (line.words[0] != "static") assembler.statement();
  }
  return assembler.file();
}

}  // namespace fixture
