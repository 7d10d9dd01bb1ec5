#include "Scene/Text/Emission/TextEmissionImage.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <span>
#include <vector>

#include "Scene/IImageParser.h"
#include "Scene/ImageOfPixels.h"
#include "Scene/SceneMesh.h"
#include "Scene/Text/Emission/GlyphPaint.h"
#include "Scene/Text/FiniteOr.h"
#include "Scene/Text/TextMesh.h"

namespace zadaradud {
namespace {

struct GlyphDraw : TextGlyphQuad {
  const GlyphPaint* paint;
  float pixelRange;
  GlyphPart part = GlyphPart::Letter;
};

// Where one column or row of the picture is sampled: two taps between texels, two texels either side of its middle.
struct QuarterAxis {
  std::array<float, 4> texels;  // their centres
  std::array<float, 4> weights;
};

using PixelSamples = std::array<Vector4f, 16>;  // row by row

Vector4f Uniform(const SceneMaterial& material, std::string_view name, Vector4f value) {
  if (const auto constant = material.constants.find(name); constant != material.constants.end())
    for (std::size_t i = 0; i < std::min<std::size_t>(constant->second.size(), 4); ++i)
      value[i] = FiniteOr(constant->second[i], value[i]);
  return value;
}

std::optional<GlyphPaint> PaintOf(const SceneMesh& mesh, std::size_t slot, IImageParser& images, bool distanceField,
                                  TextStyleUniforms style) {
  const SceneMaterial* const material = TextMaterialAt(mesh, slot);
  if (!material || material->textures.empty()) return std::nullopt;
  const bool colorGlyph = slot == kColorGlyphSlot;
  const AtlasSampler shape(images.Parse(material->textures[0]));
  const bool second = colorGlyph && distanceField && material->textures.size() > 1;
  const AtlasSampler colour = second ? AtlasSampler(images.Parse(material->textures[1])) : shape;
  if (!shape.hasPixels() || !colour.hasPixels()) return std::nullopt;
  style.renderVar0 = Uniform(*material, "g_RenderVar0", style.renderVar0);
  style.renderVar1 = Uniform(*material, "g_RenderVar1", style.renderVar1);
  style.renderVar2 = Uniform(*material, "g_RenderVar2", style.renderVar2);
  style.renderVar3 = Uniform(*material, "g_RenderVar3", style.renderVar3);
  Vector4f ink = Uniform(*material, "g_Color4", {1, 1, 1, 1});
  ink[3] = Uniform(*material, "g_Alpha", {ink[3]}).x();  // not as it is meant for a chain of effects
  return GlyphPaint{shape, colour, ink, style, distanceField, colorGlyph};
}

void CollectLetters(const SceneMesh::Submesh& submesh, const GlyphPaint& paint, std::vector<GlyphDraw>& letters) {
  if (submesh.vertexArrays.empty() || submesh.indexArrays.empty()) return;
  const SceneVertexArray& vertices = submesh.vertexArrays.front();
  if (vertices.Stride() != kFloatsPerTextVertex) return;
  const std::size_t quads = std::min(vertices.VertexCount() / 4, submesh.indexArrays.front().DrawIndexCount() / 6);
  for (std::size_t i = 0; i < quads; ++i) {
    const float* const low = &vertices.Data()[4 * i * kFloatsPerTextVertex];
    const float *const high = low + kFloatsPerTextVertex, *const right = high + kFloatsPerTextVertex;
    const TextGlyphQuad q{low[0], low[1], right[0], high[1], low[4], high[5], right[4], low[5]};
    const bool hasArea = q.x1 > q.x0 && q.y1 > q.y0 && q.s1 > q.s0 && q.t1 > q.t0;
    if (!hasArea || low[2] != static_cast<float>(GlyphPart::Letter)) continue;
    const float unitsPerTexel =
        (q.x1 - q.x0) / ((q.s1 - q.s0) * paint.shape.width()) + (q.y1 - q.y0) / ((q.t1 - q.t0) * paint.shape.height());
    letters.push_back({q, &paint, std::max(0.5f * paint.style.renderVar0.x() * unitsPerTexel, 1.0f)});
  }
}

// As the font shaders draw them, whether the mesh has quads for these parts or not.
std::vector<GlyphDraw> WithOutlinesAndShadows(const std::vector<GlyphDraw>& letters, const TextStyleUniforms& style) {
  std::vector<GlyphDraw> draws;
  if (style.shadowOn)
    for (GlyphDraw shadow : letters) {
      const TextStyleUniforms& own = shadow.paint->style;
      const float unitsPerTexel = (shadow.x1 - shadow.x0) / ((shadow.s1 - shadow.s0) * shadow.paint->shape.width());
      const float right = own.renderVar1.w() * unitsPerTexel, down = own.renderVar2.w() * unitsPerTexel;
      shadow.x0 += right, shadow.x1 += right, shadow.y0 -= down, shadow.y1 -= down;
      shadow.part = GlyphPart::Shadow;
      draws.push_back(shadow);
    }
  if (style.outlineOn)
    for (GlyphDraw outline : letters) {
      outline.part = GlyphPart::Outline;
      draws.push_back(outline);
    }
  draws.insert(draws.end(), letters.begin(), letters.end());
  return draws;
}

Vector4f Blended(const Vector4f& behind, Vector4f colour) {
  const float alpha = colour[3] = std::clamp(colour.w(), 0.0f, 1.0f);
  return behind * (1 - alpha) + colour * alpha;
}

Vector4f Backdrop(const SceneMaterial* background) {
  if (!background) return {};
  Vector4f colour = Uniform(*background, "g_Color", {});
  colour[3] = Uniform(*background, "g_Alpha", {1}).x();
  return Blended({}, colour);
}

std::vector<QuarterAxis> AxisOf(float texels, std::uint32_t pixels) {
  std::vector<QuarterAxis> axis;
  const auto centre = [texels](float texel) { return std::clamp(texel, 0.0f, texels - 1) + 0.5f; };
  for (std::uint32_t i = 0; i < pixels; ++i) {
    const float middle = (static_cast<float>(i) + 0.5f) * texels / static_cast<float>(pixels);
    const float first = std::floor(middle - 2.5f), share = middle - 2.5f - first;
    axis.push_back({{centre(first), centre(first + 1), centre(first + 4), centre(first + 5)},
                    {(1 - share) / 2, share / 2, (1 - share) / 2, share / 2}});
  }
  return axis;
}

void DrawIntoRow(const GlyphDraw& draw, const TextLayerRenderBounds& frame, const QuarterAxis& row,
                 std::span<const QuarterAxis> columns, std::span<PixelSamples> pixels) {
  if (draw.y1 <= frame.top - row.texels.back() || draw.y0 > frame.top - row.texels.front()) return;
  const auto reached = std::ranges::partition_point(
      columns, [&](const QuarterAxis& column) { return frame.left + column.texels.back() < draw.x0; });
  for (auto column = reached; column != columns.end() && frame.left + column->texels.front() < draw.x1; ++column) {
    PixelSamples& samples = pixels[column - columns.begin()];
    for (std::size_t i = 0; i < samples.size(); ++i) {
      const float x = frame.left + column->texels[i % 4], y = frame.top - row.texels[i / 4];
      if (x < draw.x0 || x >= draw.x1 || y < draw.y0 || y >= draw.y1) continue;
      const float u = draw.s0 + (x - draw.x0) / (draw.x1 - draw.x0) * (draw.s1 - draw.s0);
      const float v = draw.t0 + (draw.y1 - y) / (draw.y1 - draw.y0) * (draw.t1 - draw.t0);
      samples[i] = Blended(samples[i], draw.paint->At(draw.part, u, v, draw.pixelRange));
    }
  }
}

void AppendPixel(const PixelSamples& samples, const QuarterAxis& row, const QuarterAxis& column,
                 std::vector<std::uint8_t>& rgba) {
  Vector4f sum;
  for (std::size_t i = 0; i < samples.size(); ++i) sum += samples[i] * (row.weights[i / 4] * column.weights[i % 4]);
  for (const float channel : sum.data)
    rgba.push_back(static_cast<std::uint8_t>(std::lround(std::clamp(FiniteOr(channel, 0), 0.0f, 1.0f) * 255)));
}

bool CanDraw(const TextLayerRenderFrame& frame, std::uint32_t width, std::uint32_t height) {
  const auto isSide = [](float side) { return side >= 1 && std::isfinite(side); };
  return width >= 1 && width <= 960 && height >= 1 && height <= 540 && linalg::AllFinite(frame.center) &&
         isSide(frame.size.x()) && isSide(frame.size.y());
}

}  // namespace

std::shared_ptr<Image> RenderTextEmissionImage(const SceneMesh& mesh, IImageParser& images,
                                               const TextLayerRenderFrame& frame, bool distanceField,
                                               const TextStyleUniforms& style, std::uint32_t width,
                                               std::uint32_t height, const SceneMaterial* background) {
  if (!CanDraw(frame, width, height)) return nullptr;
  std::array<std::optional<GlyphPaint>, kColorGlyphSlot + 1> paints;
  std::vector<GlyphDraw> letters;
  for (std::size_t slot = kGlyphSlot; slot < std::min(paints.size(), mesh.submeshes->size()); ++slot)
    if ((paints[slot] = PaintOf(mesh, slot, images, distanceField, style)))
      CollectLetters((*mesh.submeshes)[slot], *paints[slot], letters);
  const std::vector<GlyphDraw> draws = distanceField ? WithOutlinesAndShadows(letters, style) : std::move(letters);

  PixelSamples backdrop;
  backdrop.fill(Backdrop(background));
  const std::vector<QuarterAxis> columns = AxisOf(std::floor(frame.size.x()), width);
  std::vector<PixelSamples> samples;
  std::vector<std::uint8_t> rgba;
  for (const QuarterAxis& row : AxisOf(std::floor(frame.size.y()), height)) {
    samples.assign(width, backdrop);
    for (const GlyphDraw& draw : draws) DrawIntoRow(draw, frame.bounds, row, columns, samples);
    for (std::uint32_t x = 0; x < width; ++x) AppendPixel(samples[x], row, columns[x], rgba);
  }
  return ImageOfPixels("text-emission-quarter", static_cast<std::int32_t>(width), static_cast<std::int32_t>(height),
                       TextureFormat::Rgba8, rgba.data(), rgba.size());
}

}  // namespace zadaradud
