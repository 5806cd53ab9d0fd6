/*
 * Reads letters as strokes on a small grid and draws them in two ways. plot sets whole grid
 * pixels, for pixel_font and for pens whose capitals are 7 pixels high; draw_letter otherwise
 * scales the strokes and softens their rims, for outline_font and draw_caption. read_letters must
 * come first, as it also derives the accented letters from their plain ones. Grid rows count
 * upwards and canvas rows downwards, so drawing turns them over.
 */
#include "paint/letters.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <map>
#include <stdexcept>

#include "files/text-source.h"

namespace fixture {
namespace {

// Capitals fill rows 2 to 8, which are 7 rows; rows 0 and 1 lie below the line, and row 9 is left
// for marks.
constexpr int rows = 10, capital_rows = 7;

// Letters that are another one with a mark.
struct Marked {
  int code;
  char letter;
  const char* mark;
};
// The plain letter must be in the file that read_letters reads, or its lookup throws.
constexpr Marked marked[] = {
    {0xC0, 'A', "grave"}, {0xC1, 'A', "acute"}, {0xC2, 'A', "hat"},   {0xC4, 'A', "dots"},  {0xC7, 'C', "tail"},
    {0xC8, 'E', "grave"}, {0xC9, 'E', "acute"}, {0xCA, 'E', "hat"},   {0xCB, 'E', "dots"},  {0xCD, 'I', "acute"},
    {0xCE, 'I', "hat"},   {0xD1, 'N', "wave"},  {0xD2, 'O', "grave"}, {0xD3, 'O', "acute"}, {0xD4, 'O', "hat"},
    {0xD6, 'O', "dots"},  {0xD9, 'U', "grave"}, {0xDA, 'U', "acute"}, {0xDB, 'U', "hat"},   {0xDC, 'U', "dots"},
    {0xE0, 'a', "grave"}, {0xE1, 'a', "acute"}, {0xE2, 'a', "hat"},   {0xE4, 'a', "dots"},  {0xE7, 'c', "tail"},
    {0xE8, 'e', "grave"}, {0xE9, 'e', "acute"}, {0xEA, 'e', "hat"},   {0xEB, 'e', "dots"},  {0xEC, 'i', "grave"},
    {0xED, 'i', "acute"}, {0xEE, 'i', "hat"},   {0xEF, 'i', "dots"},  {0xF1, 'n', "wave"},  {0xF2, 'o', "grave"},
    {0xF3, 'o', "acute"}, {0xF4, 'o', "hat"},   {0xF6, 'o', "dots"},  {0xF9, 'u', "grave"}, {0xFA, 'u', "acute"},
    {0xFB, 'u', "hat"},   {0xFC, 'u', "dots"}};

using Chain = std::vector<std::pair<float, float>>;

// Marks around a middle column, above row 7 for small letters and above row 9 for capitals.
std::vector<Chain> mark_chains(const std::string& mark, float middle, float row) {
  if (mark == "grave") return {{{middle - 0.5f, row + 1}, {middle + 0.5f, row}}};
  if (mark == "acute") return {{{middle + 0.5f, row + 1}, {middle - 0.5f, row}}};
  if (mark == "hat") return {{{middle - 1, row}, {middle, row + 1}, {middle + 1, row}}};
  // A dot is a stroke whose two points are the same. With a single point it would vanish, because
  // strokes are drawn from pair to pair.
  if (mark == "dots") return {{{middle - 1, row}, {middle - 1, row}}, {{middle + 1, row}, {middle + 1, row}}};
  if (mark == "wave")
    return {{{middle - 1.5f, row}, {middle - 0.5f, row + 0.8f}, {middle + 0.5f, row}, {middle + 1.5f, row + 0.8f}}};
  // Any other name gives the tail, which hangs below the letter and so ignores `row`.
  return {{{middle + 0.5f, 1}, {middle - 0.5f, 0}}};
}

Chain read_chain(const Line& line, const std::string& text) {
  if (text.size() < 4 || text.size() % 2 != 0) line.fail("a stroke has two points or more, each of two digits");
  Chain out;
  // Column digit, then row digit: "2228" runs from column 2, row 2 up to column 2, row 8.
  for (std::size_t i = 0; i < text.size(); i += 2)
    out.emplace_back(static_cast<float>(text[i] - '0'), static_cast<float>(text[i + 1] - '0'));
  return out;
}

// Sets the pixels of a line on a small grid, row 0 below.
void plot(std::vector<std::uint8_t>& grid, int width, std::pair<float, float> from, std::pair<float, float> to) {
  // One step for each pixel of the longer axis leaves no holes. The floor of 1 avoids a division
  // by zero when both points are the same.
  const float steps = std::max({std::abs(to.first - from.first), std::abs(to.second - from.second), 1.0f});
  for (float i = 0; i <= steps; ++i) {
    const int x =
        std::clamp(static_cast<int>(std::floor(from.first + (to.first - from.first) * i / steps + 0.5f)), 0, width - 1);
    // Marks on capitals start at row 9.6, above the grid; the clamp presses them into row 9.
    const int y = std::clamp(static_cast<int>(std::floor(from.second + (to.second - from.second) * i / steps + 0.5f)),
                             0, rows - 1);
    grid[static_cast<std::size_t>(y * width + x)] = 1;
  }
}

// The letter on its grid, row 0 below.
std::vector<std::uint8_t> plot(const Letter& letter, int width) {
  std::vector<std::uint8_t> grid(static_cast<std::size_t>(rows * width));
  for (const Chain& stroke : letter.strokes)
    for (std::size_t i = 0; i + 1 < stroke.size(); ++i) plot(grid, width, stroke[i], stroke[i + 1]);
  return grid;
}
int grid_width(const Letter& letter) { return letter.code == ' ' ? 3 : letter.width; }

struct Drawn {
  Canvas picture;
  int top = 0;  // rows above the top of a capital
};

// Small letters are set pixel by pixel: strokes would blur them.
Drawn draw_small_letter(const Letter& letter, const Pen& pen) {
  const int width = grid_width(letter);
  const std::vector<std::uint8_t> grid = plot(letter, width);
  // Grid row 9 becomes canvas row 0, so a capital, whose top is row 8, starts one row down.
  Drawn out{Canvas(width + pen.spacing, rows), rows - 9};
  for (int y = 0; y < rows; ++y)
    for (int x = 0; x < width; ++x)
      if (grid[static_cast<std::size_t>((rows - 1 - y) * width + x)])
        out.picture.at(x, y) = mix(pen.top, pen.bottom, static_cast<float>(y) / rows);
  return out;
}

// Three strokes side by side would run together, and a dash would be a dot.
bool stays_wide(const Letter& letter) {
  return letter.code < 128 &&
         std::string_view{"MWmw#%&*@-"}.find(static_cast<char>(letter.code)) != std::string_view::npos;
}

Drawn draw_letter(const Letter& letter, const Pen& pen) {
  if (pen.capital == capital_rows) return draw_small_letter(letter, pen);
  // The distance between two grid rows. Half a stroke sticks out at either end, so the weight
  // comes off first: a capital of 12 with weight 2 gives 10 / 6 = 1.67 pixels.
  const float unit = (static_cast<float>(pen.capital) - pen.weight) / (capital_rows - 1);
  const float column = pen.narrow && !stays_wide(letter) ? 1 : unit;
  // Taking off 0.01 keeps a rounding error from adding an empty column: 4 columns at 1.67 with
  // weight 2 make 7 pixels, not 8.
  const int ink = letter.code == ' '
                      ? static_cast<int>(2.2f * unit)
                      : static_cast<int>(std::ceil(static_cast<float>(letter.width - 1) * column + pen.weight - 0.01f));
  // Starting from the rows of a capital, only strokes that go beyond them add room. With a unit of
  // 1.67, a mark up to row 10.6 adds 5 rows above, and a stroke down to row 0 adds 4 below.
  float highest = 8, lowest = 2;
  for (const Chain& stroke : letter.strokes)
    for (const auto& [x, y] : stroke) highest = std::max(highest, y), lowest = std::min(lowest, y);
  const int above = static_cast<int>(std::ceil((highest - 8) * unit)),
            below = static_cast<int>(std::ceil((2 - lowest) * unit));
  Drawn out{Canvas(ink + pen.spacing, pen.capital + above + below), above};
  const float half = pen.weight / 2, left = half;
  for (int y = 0; y < out.picture.height; ++y)
    for (int x = 0; x < out.picture.width; ++x) {
      const float px = static_cast<float>(x) + 0.5f, py = static_cast<float>(y) + 0.5f;
      // Taking the nearest stroke, not a sum, keeps crossings from getting heavier. A space has no
      // strokes, so it stays at this value and nothing is painted.
      float nearest = 1e9f;
      for (const Chain& stroke : letter.strokes)
        for (std::size_t i = 0; i + 1 < stroke.size(); ++i) {
          auto place = [&](std::pair<float, float> p) {
            return std::pair{left + p.first * column, static_cast<float>(above) + half + (8 - p.second) * unit};
          };
          const auto [ax, ay] = place(stroke[i]);
          const auto [bx, by] = place(stroke[i + 1]);
          // Square ends: straight strokes fill whole pixels.
          const bool upright = std::abs(ax - bx) < 0.01f, level = std::abs(ay - by) < 0.01f;
          // A dot counts as both upright and level, so it becomes a square as wide as the pen.
          const float d = upright || level ? Box{std::min(ax, bx) - half, std::min(ay, by) - half,
                                                 std::max(ax, bx) + half, std::max(ay, by) + half}(px, py)
                                           : Stroke{ax, ay, bx, by, half}(px, py);
          nearest = std::min(nearest, d);
        }
      const float cover = std::clamp(0.5f - nearest, 0.0f, 1.0f);
      if (cover < 0.2f) continue;
      // Measured from the top of the capital and not of the picture, so a letter keeps its shading
      // when a mark makes the picture taller.
      const Colour colour = mix(pen.top, pen.bottom, static_cast<float>(y - above) / static_cast<float>(pen.capital));
      // A sprite's pixel is either there or not, so the soft rim is mixed with the colour expected
      // beneath it.
      out.picture.at(x, y) = mix(pen.edge, colour, smooth(0.15f, 0.85f, cover));
    }
  return out;
}

}  // namespace

std::vector<Letter> read_letters(const std::filesystem::path& path) {
  std::vector<Letter> out;
  std::map<int, std::size_t> places;
  for (const Line& line : read_lines(path)) {
    Letter letter;
    const std::string& name = line.word(0);
    // One character stands for itself, anything longer is a decimal code: "5" is the digit five,
    // with code 53, and "32" is the space.
    letter.code = name.size() == 1 ? static_cast<unsigned char>(name[0]) : std::atoi(name.c_str());
    letter.width = line.whole(1);
    for (std::size_t i = 2; i < line.words.size(); ++i) letter.strokes.push_back(read_chain(line, line.words[i]));
    places[letter.code] = out.size();
    out.push_back(std::move(letter));
  }
  for (const Marked& one : marked) {
    // A copy, so the plain letter stays as it is.
    Letter letter = out.at(places.at(one.letter));
    letter.code = one.code;
    // This relies on the dot being the last stroke of the i in the file.
    if (one.letter == 'i') letter.strokes.pop_back();  // its own dot
    // Dots and hats reach one column to either side of the middle. An i of one column moves to
    // column 1 of 3, and its mark then spans columns 0 to 2.
    if (letter.width < 3) {
      for (Chain& stroke : letter.strokes)
        for (auto& point : stroke) point.first += 1;
      letter.width = 3;
    }
    const bool capital = one.letter < 'a';
    // In drawn letters the extra 1.6 rows leave a gap between a capital and its mark: 2.67 pixels
    // between centres at a unit of 1.67, less a stroke of 2.
    for (Chain& stroke : mark_chains(one.mark, static_cast<float>(letter.width - 1) / 2, capital ? 9.6f : 8.0f))
      letter.strokes.push_back(std::move(stroke));
    out.push_back(std::move(letter));
  }
  return out;
}

// The result is 4 bytes, then a 16-bit offset for each code from 32 to 255, then the glyphs.
// Offsets count from the start of the data, so the first glyph lies at 4 + 2 * 224 = 452; a code
// without a letter keeps offset 0.
Bytes pixel_font(const std::vector<Letter>& letters, int blank_rows) {
  constexpr std::uint32_t first = 32, header = 4 + 2 * (256 - first);
  std::array<std::uint32_t, 256> places{};
  ByteWriter glyphs;
  for (const Letter& letter : letters) {
    const int width = grid_width(letter);
    const std::vector<std::uint8_t> grid = plot(letter, width);
    places[static_cast<std::size_t>(letter.code)] = header + glyphs.size();
    glyphs.u8(static_cast<std::uint32_t>(width + 1));
    unsigned bits = 0, count = 0;
    // The bits run on from row to row without padding, top row first, with one blank column after
    // the letter. Rows below 0 are the blank ones.
    for (int row = rows - 1; row >= -blank_rows; --row)
      for (int x = 0; x <= width; ++x) {
        bits = bits << 1 | (x < width && row >= 0 ? grid[static_cast<std::size_t>(row * width + x)] : 0u);
        if (++count == 8) glyphs.u8(bits), bits = count = 0;
      }
    // Fills the last byte from the left: a letter 4 wide has 5 * 10 = 50 bits, so the last 2 are
    // shifted up by 6 into the seventh byte.
    if (count > 0) glyphs.u8(bits << (8 - count));
  }
  ByteWriter out;
  out.u8(static_cast<std::uint32_t>(rows + blank_rows)), out.u8(0), out.u8(1), out.u8(first);
  for (std::size_t code = first; code < 256; ++code) out.u16(places[code]);
  out.bytes(glyphs.data);
  return std::move(out.data);
}

GafSequence outline_font(const std::vector<Letter>& letters, const Pen& pen) {
  GafSequence out;
  out.name = "font";
  out.frames.resize(256);
  // All 256 frames get an empty sprite first, so codes without a letter are valid too.
  for (GafFrame& frame : out.frames) frame = {Sprite{0, 0, 0, 0, {}}, 1, Stored::raw, {}};
  for (const Letter& letter : letters) {
    const Drawn drawn = draw_letter(letter, pen);
    Sprite sprite = to_palette(drawn.picture, 0);
    // Marks make a picture taller, and adding their rows here keeps all letters on the same line.
    sprite.origin_y = pen.capital + drawn.top;  // counted from the line that letters stand on
    out.frames[static_cast<std::size_t>(letter.code)] = {std::move(sprite), 1, Stored::automatic, {}};
  }
  return out;
}

int draw_caption(Canvas* canvas, const std::vector<Letter>& letters, const Pen& pen, std::string_view text, int left,
                 int top) {
  int x = left;
  for (const char c : text) {
    // The cast matters where char is signed: byte 0xE9 would be -23 there and match no code.
    const auto letter = std::find_if(letters.begin(), letters.end(),
                                     [c](const Letter& l) { return l.code == static_cast<unsigned char>(c); });
    if (letter == letters.end())
      throw std::runtime_error("there is no letter " + std::to_string(static_cast<unsigned char>(c)));
    const Drawn drawn = draw_letter(*letter, pen);
    if (canvas) canvas->lay(drawn.picture, x, top - drawn.top);
    x += drawn.picture.width;
  }
  // Each picture ends with the pen's spacing, and the last one doesn't count towards the width.
  return x - left - pen.spacing;
}

}  // namespace fixture
