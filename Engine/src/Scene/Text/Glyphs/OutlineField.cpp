#include "Scene/Text/Glyphs/OutlineField.h"

#include <freetype/freetype.h>
#include <freetype/ftoutln.h>
#include <msdfgen.h>

#include <algorithm>
#include <cmath>
#include <utility>

#include "Scene/Text/Fonts/FontFace.h"
#include "Scene/Text/Glyphs/DistanceField.h"

namespace zadaradud {
namespace {

using msdfgen::Point2;

// Follows FreeType along an outline. Edges of no length have no direction, and are left out.
class Pen {
 public:
  static bool Trace(FT_Outline& outline, double unitsPerEm, msdfgen::Shape& shape) {
    static constexpr FT_Outline_Funcs kMoves{
        [](const FT_Vector* to, void* pen) { return static_cast<Pen*>(pen)->Lift(*to); },
        [](const FT_Vector* to, void* pen) { return static_cast<Pen*>(pen)->Draw(*to); },
        [](const FT_Vector* by, const FT_Vector* to, void* pen) { return static_cast<Pen*>(pen)->Draw(*to, *by); },
        [](const FT_Vector* by, const FT_Vector* andBy, const FT_Vector* to, void* pen) {
          return static_cast<Pen*>(pen)->Draw(*to, *by, *andBy);
        },
        0,
        0};
    Pen pen(shape, unitsPerEm);
    return FT_Outline_Decompose(&outline, &kMoves, &pen) == 0;
  }

 private:
  Pen(msdfgen::Shape& shape, double unitsPerEm) : shape_(shape), unitsPerEm_(unitsPerEm) {}

  Point2 InEms(const FT_Vector& point) const {
    return {static_cast<double>(point.x) / unitsPerEm_, static_cast<double>(point.y) / unitsPerEm_};
  }

  int Lift(const FT_Vector& to) {
    contour_ = nullptr;
    at_ = InEms(to);
    return 0;
  }

  template <class... Controls>
  int Draw(const FT_Vector& to, const Controls&... controls) {
    const Point2 end = InEms(to);
    const bool mayBeLoop = sizeof...(controls) == 2 && ((InEms(controls) != end) && ...);
    if (end == at_ && !mayBeLoop) return 0;
    if (!contour_) contour_ = &shape_.addContour();
    contour_->addEdge(msdfgen::EdgeHolder(at_, InEms(controls)..., end));
    at_ = end;
    return 0;
  }

  msdfgen::Shape& shape_;
  const double unitsPerEm_;
  msdfgen::Contour* contour_ = nullptr;
  Point2 at_;
};

// Fields want the ink on the right of every edge. The library's own way to see to that counts crossings, and so takes
// strokes that overlap, as in many Korean glyphs, for holes. Fonts are filled by their winding, so this asks that.
void OrientContours(msdfgen::Shape& shape) {
  constexpr double kBeside = 1e-5, kAlong = 0.437;  // off the middle, where other outlines like to have corners
  msdfgen::Scanline line;
  const auto runsBackwards = [&](const msdfgen::Contour& contour) {
    for (const msdfgen::EdgeHolder& edge : contour.edges) {
      const Point2 point = edge->point(kAlong);
      const double rise = edge->direction(kAlong).normalize().y;
      if (std::abs(rise) < 0.1) continue;
      shape.scanline(line, point.y);
      const bool inkAfter = line.filled(point.x + kBeside, msdfgen::FILL_NONZERO);
      if (inkAfter != line.filled(point.x - kBeside, msdfgen::FILL_NONZERO)) return inkAfter != (rise > 0);
    }
    return contour.winding() < 0;  // it lies wholly in the ink of others
  };
  std::vector<msdfgen::Contour*> backwards;
  for (msdfgen::Contour& contour : shape.contours)
    if (runsBackwards(contour)) backwards.push_back(&contour);
  for (msdfgen::Contour* contour : backwards) contour->reverse();
}

// Where parts of a letter overlap, neighbours can be right and yet follow other edges in each channel. What a shader
// reads between them is a hole then, unless all their channels say the same.
void CloseHoles(msdfgen::Bitmap<float, 3>& field, const msdfgen::Shape& shape, const msdfgen::Projection& projection) {
  constexpr int kLooks = 4;  // per pixel
  constexpr float kClearly = 0.8f / kFieldRange, kNear = 3.0f / kFieldRange;
  const auto inside = [](const float* pixel) { return msdfgen::median(pixel[0], pixel[1], pixel[2]) - 0.5f; };
  msdfgen::distanceSignCorrection(field, shape, projection);
  msdfgen::Scanline line;
  for (int row = kLooks / 2; row < kLooks * field.height() - kLooks / 2; ++row) {
    const double y = (row + 0.5) / kLooks;
    shape.scanline(line, projection.unprojectY(y));
    for (int column = kLooks / 2; column < kLooks * field.width() - kLooks / 2; ++column) {
      const double x = (column + 0.5) / kLooks;
      const int left = static_cast<int>(x - 0.5), below = static_cast<int>(y - 0.5);
      if (std::abs(inside(field(left, below))) > kNear) continue;
      float between[3];
      msdfgen::interpolate<float, 3>(between, field, {x, y});
      const float depth = inside(between);
      if (std::abs(depth) < kClearly || (depth > 0) == line.filled(projection.unprojectX(x), msdfgen::FILL_NONZERO))
        continue;
      for (float* const pixel :
           {field(left, below), field(left + 1, below), field(left, below + 1), field(left + 1, below + 1)})
        std::fill_n(pixel, 3, inside(pixel) + 0.5f);
    }
  }
}

}  // namespace

GlyphOutline ReadGlyphOutline(FontFace& font, std::uint32_t glyph) {
  const FT_Face face = font.freeType();
  auto shape = std::make_shared<msdfgen::Shape>();
  if (face->units_per_EM == 0 || FT_Load_Glyph(face, glyph, FT_LOAD_NO_SCALE) != 0 ||
      face->glyph->format != FT_GLYPH_FORMAT_OUTLINE || !Pen::Trace(face->glyph->outline, face->units_per_EM, *shape))
    return {};

  shape->normalize();
  const msdfgen::Shape::Bounds bounds = shape->getBounds();
  if (!(bounds.l < bounds.r && bounds.b < bounds.t)) return {};
  const std::uint32_t width = FieldSide((bounds.r - bounds.l) * kFieldPixelsPerEm);
  const std::uint32_t height = FieldSide((bounds.t - bounds.b) * kFieldPixelsPerEm);
  if (width == 0 || height == 0) return {};
  // Every pixel looks at every edge, while all texts of the process wait.
  const auto edges = static_cast<std::uint64_t>(shape->edgeCount());
  if (edges > 8192 || edges * width * height > (1u << 27)) return {};
  OrientContours(*shape);
  msdfgen::edgeColoringSimple(*shape, 3.0, 0);
  return {std::move(shape), bounds.l, bounds.b, width, height};
}

std::vector<std::uint8_t> DistanceFieldOfOutline(const GlyphOutline& outline) {
  using Correction = msdfgen::ErrorCorrectionConfig;
  constexpr double kMargin = static_cast<double>(kFieldMargin) / kFieldPixelsPerEm;
  const int width = static_cast<int>(outline.fieldWidth), height = static_cast<int>(outline.fieldHeight);

  msdfgen::Bitmap<float, 3> distances(width, height);
  const msdfgen::Projection projection(msdfgen::Vector2(kFieldPixelsPerEm),
                                       {kMargin - outline.left, kMargin - outline.bottom});
  const Correction correction(Correction::EDGE_PRIORITY, Correction::CHECK_DISTANCE_AT_EDGE, 10.0 / 9, 10.0 / 9);
  msdfgen::generateMSDF(distances, *outline.shape, projection, msdfgen::Range(-kMargin, kMargin),
                        msdfgen::MSDFGeneratorConfig(true, correction));
  CloseHoles(distances, *outline.shape, projection);

  std::vector<std::uint8_t> field(std::size_t{4} * outline.fieldWidth * outline.fieldHeight, 255);
  std::uint8_t* pixel = field.data();
  for (int y = height - 1; y >= 0; --y)
    for (int x = 0; x < width; ++x, pixel += 4)
      for (int channel = 0; channel < 3; ++channel) pixel[channel] = FieldByte(distances(x, y)[channel]);
  return field;
}

}  // namespace zadaradud
