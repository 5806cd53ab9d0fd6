/*
 * Turns a text of boxes, tubes and slabs into pieces with points and faces, writes them in the
 * game's binary form and draws them to canvases. Builder reads the lines in order: a shape method
 * makes two rims, body() joins them with walls, and face() turns and stores what it is given.
 * Scaling follows once the last line is read. A parent stands before its children in the list of
 * pieces, and place() and model_file() rely on that. Both views go through draw(), which keeps the
 * nearest face per pixel and takes the projection and the light from its caller.
 */
#include "units/model.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <map>
#include <utility>

#include "files/text-source.h"
#include "paint/textures.h"

namespace fixture {
namespace {

constexpr float pi = 3.14159265f;

// The first three corners decide the direction; if they lie on one line, unit() answers straight
// up. Corners (-1,0,1), (1,0,1), (1,0,-1) give (2,0,0) x (0,0,-2) = (0,4,0), which is up, so a
// face is clockwise for whoever looks at its outer side.
Point outward(const std::vector<Point>& corners) {
  return unit(cross(corners[1] - corners[0], corners[2] - corners[1]));
}

// Reads the shapes of one text into a model.
struct Builder {
  const Livery& livery;
  Model model{};
  bool mirrored = false;
  float scale = 1;  // of all shapes, not of the ground that selects the unit

  Finish material(const Line& line, const std::string& name) const {
    // The number colours a face that cannot carry the texture, and model_file() writes it for
    // textured faces too. An empty texture name leaves the plain colour.
    static const std::map<std::string, std::pair<const char*, unsigned>> textured = {
        {"team", {"32xlogos", 0x808080}}, {"plate", {"FXPlate", 0x8494A3}},   {"rust", {"FXRust", 0xA2684A}},
        {"panel", {"FXPanel", 0x4A5664}}, {"lamp", {"FXLamp", 0xFFE9A0}},     {"glass", {"FXGlass", 0x2F7FB0}},
        {"cells", {"FXCells", 0x2B62B8}}, {"hazard", {"FXHazard", 0xB08C22}}, {"tyre", {"", 0x20242A}},
        {"tread", {"", 0x23282F}}};
    if (name == "hull") return {name, livery.hull, ""};
    if (name == "trim") return {name, livery.trim, ""};
    if (name == "dark") return {name, livery.dark, ""};
    if (name == "light") return {name, livery.light, ""};
    if (const auto found = textured.find(name); found != textured.end())
      return {name, rgb(found->second.second), found->second.first};
    if (name.size() == 7 && name[0] == 'x')
      return {name, rgb(static_cast<unsigned>(std::stoul(name.substr(1), nullptr, 16))), ""};
    line.fail("there is no material " + name);
  }

  // `inside` lies behind the face, which is turned to look away from it.
  void face(std::vector<Point> corners, Point inside, const Finish& of) {
    if (mirrored) {
      // Mirroring swaps clockwise and anticlockwise, so the order is turned round with it. The
      // inside point has to move too, or the test below would measure from the wrong side.
      for (Point& p : corners) p.x = -p.x;
      inside.x = -inside.x;
      std::reverse(corners.begin(), corners.end());
    }
    // The normal must point away from the inside. For a lid at height 10 over a middle at height 5
    // the difference has y = 5, so a normal of (0,-1,0) gives -5 and the order is turned. The
    // first corner keeps its place.
    if (dot(outward(corners), corners[0] - inside) < 0) std::reverse(corners.begin() + 1, corners.end());
    Piece& piece = model.pieces.back();
    Face out;
    out.colour = of.colour;
    if (corners.size() == 4) out.texture = of.texture;
    for (const Point& p : corners) {
      // Faces of a piece share points: one closer than 0.001 to an earlier point (1e-6 is the
      // square) takes its index. If the search runs to the end, i is the index that the new point
      // is about to get. It has to fit in 16 bits.
      std::size_t i = 0;
      while (i < piece.points.size() && dot(piece.points[i] - p, piece.points[i] - p) > 1e-6f) ++i;
      if (i == piece.points.size()) piece.points.push_back(p);
      out.corners.push_back(static_cast<std::uint16_t>(i));
    }
    piece.faces.push_back(std::move(out));
  }

  // Walls between two rims of equal corner counts, and a lid on the high one.
  void body(const std::vector<Point>& low, const std::vector<Point>& high, const Finish& wall, const Finish& lid,
            bool round) {
    // The solid is stored already mirrored, while the rims handed to face() are not, because
    // face() mirrors them itself.
    Solid& solid = model.pieces.back().solids.emplace_back(Solid{low, high, wall, lid, round});
    if (mirrored)
      for (auto* rim : {&solid.low, &solid.high})
        for (Point& p : *rim) p.x = -p.x;
    Point middle{};
    for (const Point& p : low) middle = middle + p;
    for (const Point& p : high) middle = middle + p;
    const float count = static_cast<float>(low.size() + high.size());
    middle = {middle.x / count, middle.y / count, middle.z / count};
    // One wall for each side of the rim, the last one closing the ring. Nothing covers the low
    // rim.
    for (std::size_t i = 0; i < low.size(); ++i) {
      const std::size_t k = (i + 1) % low.size();
      std::vector<Point> corners = {high[i], high[k], low[k], low[i]};
      // Where the high rim shrinks to a point, as in a tube with to=0, two corners coincide.
      // Dropping one leaves a triangle; keeping both would give outward() an edge of length zero.
      if (dot(high[i] - high[k], high[i] - high[k]) < 1e-6f) corners.erase(corners.begin());
      face(corners, middle, wall);
    }
    if (dot(high[0] - high[1], high[0] - high[1]) > 1e-6f) face(high, middle, lid);
  }

  void box(const Line& line, std::size_t at) {
    const Finish wall = material(line, line.word(at));
    const Finish lid = material(line, line.option("top", line.word(at)));
    const float x0 = line.number(at + 1), x1 = line.number(at + 2), y0 = line.number(at + 3), y1 = line.number(at + 4),
                z0 = line.number(at + 5), z1 = line.number(at + 6);
    // These insets draw in the top. With x from 0 to 10 and in=2,1 it runs from 2 to 8 in x and
    // loses 1 at both ends of z. A list of fewer than two numbers makes at() throw.
    const auto in = split(line.option("in", "0,0"), ',');
    const float ix = std::stof(in.at(0)), iz = std::stof(in.at(1));
    // `lean` moves the top ahead.
    const float lean = std::stof(line.option("lean", "0"));
    body({{x0, y0, z1}, {x1, y0, z1}, {x1, y0, z0}, {x0, y0, z0}},
         {{x0 + ix, y1, z1 - iz + lean},
          {x1 - ix, y1, z1 - iz + lean},
          {x1 - ix, y1, z0 + iz + lean},
          {x0 + ix, y1, z0 + iz + lean}},
         wall, lid, false);
  }

  void tube(const Line& line, std::size_t at, bool ahead) {
    const Finish wall = material(line, line.word(at));
    const Finish lid = material(line, line.option("top", line.word(at)));
    const Point from{line.number(at + 1), line.number(at + 2), line.number(at + 3)};
    const float radius = line.number(at + 4), length = line.number(at + 5);
    const int sides = line.whole(at + 6);
    const float end = std::stof(line.option("to", std::to_string(radius)));
    std::vector<Point> low, high;
    for (int i = 0; i < sides; ++i) {
      // Half a step of turn puts flat sides, not corners, across the axes. Four sides start at 45
      // degrees, so a radius of 10 gives a square whose sides lie 7.07 from the centre.
      const float angle = (static_cast<float>(i) + 0.5f) * 2 * pi / static_cast<float>(sides);
      const float c = std::cos(angle), s = std::sin(angle);
      if (ahead) {
        low.push_back(from + Point{c * radius, s * radius, 0}), high.push_back(from + Point{c * end, s * end, length});
      } else {
        low.push_back(from + Point{c * radius, 0, s * radius}), high.push_back(from + Point{c * end, length, s * end});
      }
    }
    body(low, high, wall, lid, sides > 4);
  }

  void slab(const Line& line, std::size_t at) {
    const Finish wall = material(line, line.word(at));
    const Finish lid = material(line, line.option("top", line.word(at)));
    const float y0 = line.number(at + 1), y1 = line.number(at + 2), in = std::stof(line.option("in", "0"));
    std::vector<Point> low, high;
    Point middle{};
    // The corners end at the first word with '=', so options have to follow them.
    for (std::size_t i = at + 3; i < line.words.size() && line.words[i].find('=') == std::string::npos; ++i) {
      const auto xz = split(line.words[i], ',');
      if (xz.size() != 2) line.fail("a corner is x,z");
      low.push_back({std::stof(xz[0]), y0, std::stof(xz[1])});
      middle = middle + low.back();
    }
    if (low.size() < 3) line.fail("a slab has three corners or more");
    const float count = static_cast<float>(low.size());
    // Here `in` is a share of the way to the mean of the corners, not a length: a corner 8 away
    // from the mean moves by 2 for in=0.25, and in=1 draws the rim together in a point.
    for (const Point& p : low) {
      const Point away{p.x - middle.x / count, 0, p.z - middle.z / count};
      high.push_back({p.x - away.x * in, y1, p.z - away.z * in});
    }
    body(low, high, wall, lid, false);
  }

  void read(const Line& line) {
    const std::string& kind = line.word(0);
    if (kind == "ground") {
      model.half_width = line.number(1), model.half_depth = line.number(2);
      if (line.words.size() > 3) model.frame_height = line.number(3);
      return;
    }
    if (kind == "scale") {
      // Kept until read_model() has read the last line, so it also covers shapes that stand above
      // it. A later scale line replaces it.
      scale = line.number(1);
      return;
    }
    if (kind == "piece") {
      Piece piece;
      piece.name = line.word(1);
      piece.parent = line.word(2) == "-" ? -1 : model.find(line.word(2));
      // The first piece becomes the root whatever its parent word says, as there is nothing to
      // find yet. A later one needs a parent that has been read, which keeps the parent's index
      // below its own.
      if (piece.parent < 0 && !model.pieces.empty()) line.fail("there is no piece " + line.word(2) + " yet");
      piece.offset = {line.number(3), line.number(4), line.number(5)};
      model.pieces.push_back(std::move(piece));
      return;
    }
    if (model.pieces.empty()) line.fail("a shape belongs to a piece");
    if (kind == "way") {  // not drawn: along it a script sends wakes
      for (const std::size_t at : {1, 4})
        model.pieces.back().points.push_back({line.number(at), line.number(at + 1), line.number(at + 2)});
      return;
    }
    const bool pair = kind == "pair";
    // The word "pair" moves the shape's words one place on, so `at` is the index of the material
    // in both forms. The second turn reads the same words again and mirrors them in x.
    const std::size_t at = pair ? 2 : 1;
    for (int turn = 0; turn < (pair ? 2 : 1); ++turn) {
      mirrored = turn == 1;
      const std::string& shape = line.word(at - 1);
      if (shape == "box") {
        box(line, at);
      } else if (shape == "tube") {
        tube(line, at, false);
      } else if (shape == "beam") {
        tube(line, at, true);
      } else if (shape == "slab") {
        slab(line, at);
      } else {
        line.fail("there is no shape " + shape);
      }
    }
    mirrored = false;
  }
};

// The battlefield's light falls from above and does not turn with a unit, so only the slope of a face counts.
float daylight(Point normal) { return 0.66f + 0.4f * std::max(normal.y, 0.0f) + 0.05f * normal.z; }

std::vector<Point> corners_of(const Piece& piece, const Face& face) {
  std::vector<Point> out;
  for (const std::uint16_t i : face.corners) out.push_back(piece.points[i]);
  return out;
}

// A place on the canvas with y downwards; a greater depth is nearer to the viewer.
struct Seen {
  float x, y, depth;
};

// Draws all faces with a depth buffer; `view` turns a point into a place, `light` a face's normal into brightness.
// Paint wears off along the edges of a face: 1 on the edge, 0 from `reach` pixels inside.
float worn_edge(const std::vector<Seen>& corners, float x, float y, float reach) {
  // Starting at `reach` keeps the result from falling below 0. The first edge tried runs from the
  // last corner to the first. With a reach of 4.8, a distance of 1.2 gives 0.75. The reach must be
  // above 0.
  float nearest = reach;
  for (std::size_t i = 0, j = corners.size() - 1; i < corners.size(); j = i++)
    nearest = std::min(nearest, Stroke{corners[i].x, corners[i].y, corners[j].x, corners[j].y, 0}(x, y));
  return 1 - nearest / reach;
}

template <class View, class Light>
Canvas draw(const Model& model, int player, int width, int height, const View& view, const Light& light,
            float worn = 0) {
  Canvas out(width, height);
  std::vector<float> depths(out.pixels.size(), -std::numeric_limits<float>::max());
  for (std::size_t p = 0; p < model.pieces.size(); ++p) {
    const Piece& piece = model.pieces[p];
    const Point place = model.place(p);
    for (const Face& face : piece.faces) {
      const std::vector<Point> corners = corners_of(piece, face);
      const float brightness = light(outward(corners));
      std::vector<Seen> seen;
      for (const Point& corner : corners) seen.push_back(view(corner + place));
      static constexpr float us[4] = {0, 1, 1, 0}, vs[4] = {0, 0, 1, 1};
      const Canvas* cloth = face.texture.empty() ? nullptr : &texture(face.texture, player);
      // A fan of triangles from the first corner, which fills a convex face: four corners give
      // 0-1-2 and 0-2-3.
      for (std::size_t i = 1; i + 1 < seen.size(); ++i) {
        const Seen a = seen[0], b = seen[i], c = seen[i + 1];
        // Twice the signed area, positive for a clockwise turn because y runs downwards. The limit
        // also drops triangles seen edge-on, since the weights below are divided by this area.
        const float area = (b.x - a.x) * (c.y - a.y) - (c.x - a.x) * (b.y - a.y);
        if (area <= 0.0001f) continue;  // looks away
        const int left = std::max(0, static_cast<int>(std::min({a.x, b.x, c.x}))),
                  right = std::min(width - 1, static_cast<int>(std::max({a.x, b.x, c.x})) + 1),
                  top = std::max(0, static_cast<int>(std::min({a.y, b.y, c.y}))),
                  bottom = std::min(height - 1, static_cast<int>(std::max({a.y, b.y, c.y})) + 1);
        for (int y = top; y <= bottom; ++y)
          for (int x = left; x <= right; ++x) {
            const float px = static_cast<float>(x) + 0.5f, py = static_cast<float>(y) + 0.5f;
            // The weights of b and c at the pixel's centre. With a (0,0), b (10,0), c (10,10) and
            // the centre (7.5,2.5), wb = (75 - 25) / 100 = 0.5 and wc = 25 / 100 = 0.25, which
            // leaves 0.25 for a.
            const float wb = ((px - a.x) * (c.y - a.y) - (c.x - a.x) * (py - a.y)) / area;
            const float wc = ((b.x - a.x) * (py - a.y) - (px - a.x) * (b.y - a.y)) / area;
            const float wa = 1 - wb - wc;
            if (wa < -0.001f || wb < -0.001f || wc < -0.001f) continue;
            const float depth = wa * a.depth + wb * b.depth + wc * c.depth;
            float& nearest = depths[static_cast<std::size_t>(y * width + x)];
            // At equal depth the later face wins.
            if (depth < nearest) continue;
            nearest = depth;
            Colour colour = face.colour;
            if (cloth) {
              const float u = wa * us[0] + wb * us[i] + wc * us[i + 1], v = wa * vs[0] + wb * vs[i] + wc * vs[i + 1];
              auto texel = [](float t, int size) {
                return std::clamp(static_cast<int>(t * static_cast<float>(size)), 0, size - 1);
              };
              colour = cloth->at(texel(u, cloth->width), texel(v, cloth->height));
            }
            colour = scaled(colour, brightness);
            // The distance is taken to the edges of the whole face, not of the triangle, or the
            // cut across a square would look worn too.
            if (worn > 0) colour = mix(colour, rgb(0xFFFFFF), 0.3f * worn_edge(seen, px, py, worn));
            colour.a = 1;
            out.at(x, y) = colour;
          }
      }
    }
  }
  return out;
}

std::int32_t fixed(float value) { return static_cast<std::int32_t>(std::lround(value * 65536)); }

// The corner of a solid's box that lies furthest towards `side`, which is 1 or -1.
Point box_corner(const Solid& solid, float side) {
  // Multiplying by `side` lets one search for the greatest serve both ends. For x of 2 and 5 and
  // side -1 it compares -2 and -5, keeps -2 and turns it back into 2. The low rim must not be
  // empty.
  Point most = solid.low[0] * side;
  for (const auto* rim : {&solid.low, &solid.high})
    for (const Point& p : *rim)
      most = {std::max(most.x, p.x * side), std::max(most.y, p.y * side), std::max(most.z, p.z * side)};
  return most * side;
}

}  // namespace

Point Solid::least() const { return box_corner(*this, -1); }
Point Solid::size() const { return box_corner(*this, 1) - least(); }

Point Model::place(std::size_t piece) const {
  Point out{};
  // Adds up the offsets on the way to the root, whose parent -1 ends the loop.
  for (int i = static_cast<int>(piece); i >= 0; i = pieces[static_cast<std::size_t>(i)].parent)
    out = out + pieces[static_cast<std::size_t>(i)].offset;
  return out;
}

int Model::find(std::string_view piece) const {
  for (std::size_t i = 0; i < pieces.size(); ++i)
    if (pieces[i].name == piece) return static_cast<int>(i);
  return -1;
}

Model read_model(const std::filesystem::path& path, const Livery& livery) {
  Builder builder{livery};
  for (const Line& line : read_lines(path)) builder.read(line);
  for (Piece& piece : builder.model.pieces) {
    // Parents' offsets are scaled too, so pieces keep their places relative to each other. The
    // ground keeps its size.
    piece.offset = piece.offset * builder.scale;
    for (Point& point : piece.points) point = point * builder.scale;
    for (Solid& solid : piece.solids)
      for (auto* rim : {&solid.low, &solid.high})
        for (Point& point : *rim) point = point * builder.scale;
  }
  return std::move(builder.model);
}

// Files count x to the left and z to the back.
Bytes model_file(const Model& model) {
  constexpr std::size_t object_bytes = 52;
  ByteWriter out;
  // The records come first and are filled in later, since they hold offsets of data that is
  // written behind them. Fields left untouched stay 0.
  out.zeros(object_bytes * model.pieces.size());
  auto record = [&](std::size_t piece) { return piece * object_bytes; };
  std::map<std::string, std::uint32_t> names;
  auto name_at = [&](const std::string& name) {
    // The offset is taken before the name is written, so it is where the name begins. A name used
    // again is not written twice.
    const auto [found, fresh] = names.emplace(name, out.size());
    if (fresh) out.name(name);
    return found->second;
  };
  for (std::size_t p = 0; p < model.pieces.size(); ++p) {
    const Piece& piece = model.pieces[p];
    const bool root = p == 0;
    std::vector<Point> points = piece.points;
    std::vector<Face> faces = piece.faces;
    if (root) {
      // The ground that a click on the unit hits comes first and is never drawn. A selected unit has a frame around it.
      const float w = model.half_width, d = model.half_depth, h = model.frame_height;
      // The ground's corners go behind the piece's points, so the indices in its other faces stay
      // valid, while the face itself goes to the front.
      Face ground;
      for (const Point corner : {Point{-w, h, d}, Point{w, h, d}, Point{w, h, -d}, Point{-w, h, -d}}) {
        ground.corners.push_back(static_cast<std::uint16_t>(points.size()));
        points.push_back(corner);
      }
      faces.insert(faces.begin(), ground);
    }
    if (points.empty()) points.push_back({});
    const std::size_t at = record(p);
    out.set_u32(at, 1), out.set_u32(at + 4, static_cast<std::uint32_t>(points.size()));
    out.set_u32(at + 8, static_cast<std::uint32_t>(faces.size())), out.set_u32(at + 12, root ? 0 : 0xFFFFFFFF);
    out.set_u32(at + 16, static_cast<std::uint32_t>(fixed(-piece.offset.x)));
    out.set_u32(at + 20, static_cast<std::uint32_t>(fixed(piece.offset.y)));
    out.set_u32(at + 24, static_cast<std::uint32_t>(fixed(-piece.offset.z)));
    const std::uint32_t name = name_at(piece.name);
    out.set_u32(at + 28, name);
    // Pieces are chained: a record names its next sibling here and its first child below. If
    // pieces 1 and 2 hang on 0, and 3 on 1, record 0 has the child 52, and record 1 has the
    // sibling 104 and the child 156.
    for (std::size_t later = p + 1; later < model.pieces.size(); ++later) {
      if (model.pieces[later].parent != piece.parent) continue;
      out.set_u32(at + 44, static_cast<std::uint32_t>(record(later)));
      break;
    }
    for (std::size_t child = p + 1; child < model.pieces.size(); ++child) {
      if (model.pieces[child].parent != static_cast<int>(p)) continue;
      out.set_u32(at + 48, static_cast<std::uint32_t>(record(child)));
      break;
    }
    out.set_u32(at + 36, out.size());
    // Negating both x and z is a half turn about the upright axis, not a mirroring, so the faces
    // keep their clockwise order.
    for (const Point& point : points) out.i32(fixed(-point.x)), out.i32(fixed(point.y)), out.i32(fixed(-point.z));
    std::vector<std::uint32_t> indices, textures;
    for (const Face& face : faces) {
      // The texture's name may be written at this moment, so it has to come before the offset of
      // the indices is taken.
      textures.push_back(face.texture.empty() ? 0 : name_at(face.texture));
      indices.push_back(out.size());
      for (const std::uint16_t corner : face.corners) out.u16(corner);
    }
    out.set_u32(at + 40, out.size());
    for (std::size_t f = 0; f < faces.size(); ++f) {
      const Face& face = faces[f];
      const bool ground = root && f == 0;
      // The light is fixed into the palette colour here. The ground must not reach corners_of(),
      // because its indices lie beyond the points of `piece`.
      const Colour colour = ground ? Colour{} : scaled(face.colour, daylight(outward(corners_of(piece, face))));
      out.u32(ground ? 0 : nearest_index(colour)), out.u32(static_cast<std::uint32_t>(face.corners.size())), out.u32(0);
      out.u32(indices[f]), out.u32(textures[f]), out.u32(0), out.u32(0), out.u32(face.texture.empty());
    }
  }
  return std::move(out.data);
}

Canvas battlefield_view(const Model& model, int player, int scale, float turn) {
  float reach = 8;
  for (std::size_t p = 0; p < model.pieces.size(); ++p)
    for (const Point& point : model.pieces[p].points) {
      const Point at = point + model.place(p);
      // The distance from the upright axis does not change with `turn`, so a model gets a picture
      // of the same size at any heading. Half the height is added because the view shifts points
      // up by it.
      reach = std::max(reach, std::hypot(at.x, at.z) + at.y / 2);
    }
  const int side = (static_cast<int>(reach) + 2) * 2 * scale;
  const float c = std::cos(turn), s = std::sin(turn), middle = static_cast<float>(side) / 2,
              size = static_cast<float>(scale);
  return draw(
      model, player, side, side,
      [&](Point p) {
        const float x = p.x * c - p.z * s, z = p.x * s + p.z * c;
        return Seen{middle + x * size, middle - (z + p.y / 2) * size, p.y};
      },
      daylight);
}

Canvas portrait(const Model& model, int player, int side) {
  constexpr int finer = 4;
  const float turn = 2.55f, pitch = 0.62f;
  const float c = std::cos(turn), s = std::sin(turn), cp = std::cos(pitch), sp = std::sin(pitch);
  auto look = [&](Point p) {
    const float x = p.x * c - p.z * s, z = p.x * s + p.z * c;
    return Seen{x, -(p.y * cp + z * sp), p.y * sp - z * cp};
  };
  float left = 1e9f, right = -1e9f, top = 1e9f, bottom = -1e9f;
  for (std::size_t p = 0; p < model.pieces.size(); ++p)
    for (const Point& point : model.pieces[p].points) {
      const Seen at = look(point + model.place(p));
      left = std::min(left, at.x), right = std::max(right, at.x), top = std::min(top, at.y),
      bottom = std::max(bottom, at.y);
    }
  // The longer extent fills 88% of the picture: with side 96, `full` is 384, and a model 40 wide
  // and 25 high gets 384 * 0.88 / 40 = 8.448. The 1 guards against dividing by zero.
  const float full = static_cast<float>(side * finer),
              size = full * 0.88f / std::max({right - left, bottom - top, 1.0f});
  const Point sun = unit({-0.55f, 0.75f, -0.35f});
  const Canvas fine = draw(
      model, player, side * finer, side * finer,
      [&](Point p) {
        const Seen at = look(p);
        return Seen{full / 2 + (at.x - (left + right) / 2) * size, full / 2 + (at.y - (top + bottom) / 2) * size,
                    at.depth};
      },
      [&](Point normal) {
        // The normal is turned like the points but not pitched, so the sun stays at the viewer's
        // left and above however the model is turned.
        const Point n{normal.x * c - normal.z * s, normal.y, normal.x * s + normal.z * c};
        return 0.42f + 0.8f * std::max(dot(n, sun), 0.0f) + 0.12f * std::max(n.y, 0.0f);
      },
      static_cast<float>(side) / 20);
  return fine.reduced(finer);
}

}  // namespace fixture
