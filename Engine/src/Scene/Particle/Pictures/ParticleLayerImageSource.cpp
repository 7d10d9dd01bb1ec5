#include "Scene/Particle/Pictures/ParticleLayerImageSource.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "Scene/Particle/Pictures/SampleLevel.h"
#include "Scene/Particle/Pictures/TexelRgba.h"

namespace zadaradud {
namespace {

using particle_image_detail::LevelOf;
using Triangle = ParticleImageSurface::Triangle;

constexpr int kMostColumns = 960, kMostRows = 540, kCellPixels = 4;
constexpr float kLeastAlpha = 126.5f;

const ImageData* FirstLevel(const std::shared_ptr<const Image>& image) { return image ? LevelOf(*image, 0) : nullptr; }

// Null unless the surface plays a sheet.
const SpriteFrame* FirstFrame(const ParticleImageSurface& surface) {
  if (!surface.playsSheet || !surface.image) return nullptr;
  const std::vector<SpriteFrame>& frames = surface.image->header.sprite.frames;
  const auto first = std::ranges::find(frames, 0, &SpriteFrame::imageIndex);
  return first != frames.end() ? &*first : nullptr;
}

Vector2i CurrentSize(const ParticleImageSurface& surface) {
  if (surface.fixedSize) return surface.size;
  const ImageData* const level = FirstLevel(surface.image);
  if (!level) return {};
  const ImageHeader& header = surface.image->header;
  if (header.isClip || header.format > TextureFormat::R8) return {};
  if (const SpriteFrame* const frame = FirstFrame(surface)) {
    const auto texels = [most = float(std::max(level->width, level->height))](float length) {
      return static_cast<int>(std::fmax(std::fmin(length, most), 1));
    };
    return {texels(frame->uLength), texels(frame->vLength)};
  }
  const Vector2i picture{std::clamp(header.imageWidth, 1, level->width),
                         std::clamp(header.imageHeight, 1, level->height)};
  const bool plainColour = picture == Vector2i{1, 1} && surface.size.x() > 0 && surface.size.y() > 0;
  return plainColour ? surface.size : picture;
}

// The cells that a surface is cut into.
struct Grid {
  double width, height;  // pixels
  int columns, rows;

  float U(int column) const { return static_cast<float>((column + 0.5) / columns); }
  float V(int row) const { return static_cast<float>((row + 0.5) / rows); }
  static float Pixel(int cell, double cellSize, double size) {
    return static_cast<float>(static_cast<std::int64_t>(cellSize * cell - size / 2 + cellSize / 2));
  }
  float X(int column) const { return Pixel(column, width / columns, width); }
  float Y(int row) const { return Pixel(row, height / rows, height); }
};

std::optional<Grid> GridOf(const ParticleImageSurface& surface) {
  const ImageData* const level = FirstLevel(surface.image);
  const double width = surface.sampledSize.x(), height = surface.sampledSize.y();
  if (!level || width <= 0 || height <= 0) return std::nullopt;
  Grid grid{width, height, level->width, level->height};
  if (!surface.fixedSize) {
    const double scale = std::min({1.0, kMostColumns * kCellPixels / width, kMostRows * kCellPixels / height});
    grid.columns = std::max(1, static_cast<int>(scale * width) / kCellPixels);
    grid.rows = std::max(1, static_cast<int>(scale * height) / kCellPixels);
  }
  if (grid.columns > kMostColumns || grid.rows > kMostRows) return std::nullopt;
  return grid;
}

// The colours of a surface's cells, row by row, the mask's part included in the alpha.
class CellColours {
 public:
  CellColours(const ParticleImageSurface& surface, const Grid& grid)
      : surface_(surface),
        grid_(grid),
        level_(*FirstLevel(surface.image)),
        frame_(FirstFrame(surface)),
        covered_{std::min(1.0, grid.width / level_.width), std::min(1.0, grid.height / level_.height)},
        row_(grid.columns) {
    if (surface.fixedSize) return;
    for (int column = 0; column < grid.columns; ++column) us_.push_back(grid.U(column) * covered_.x());
    const double cellWidth = grid.width / grid.columns, cellHeight = grid.height / grid.rows;
    sampler_.emplace(*surface.image, us_, 2.0 / level_.width, 2.0 / level_.height,
                     std::log2(std::max(cellWidth, cellHeight)));
    if (const ImageData* const mask = FirstLevel(surface.mask))
      maskLevel_ =
          std::log2(std::max(covered_.x() * mask->width / grid.columns, covered_.y() * mask->height / grid.rows));
  }

  std::span<const Vector4f> Row(int row) {
    if (frame_) return OfFrame(row);
    if (!sampler_) return Unfiltered(row);
    const double v = grid_.V(row) * covered_.y();
    const std::span<const Vector4f> colours = sampler_->Row(v);
    if (!surface_.mask) return colours;
    std::ranges::copy(colours, row_.begin());
    for (std::size_t column = 0; column < row_.size(); ++column) Mask(row_[column][3], us_[column], v);
    return row_;
  }

 private:
  void Mask(float& alpha, double u, double v) const {
    if (surface_.mask && alpha >= kLeastAlpha)
      alpha *= particle_image_detail::SampleBetweenLevels(*surface_.mask, u, v, maskLevel_).x() / 255;
  }

  // A frame may lie turned in its sheet, and beside others that must not be seen.
  std::span<const Vector4f> OfFrame(int row) {
    for (int column = 0; column < grid_.columns; ++column) {
      const double across = grid_.U(column), down = grid_.V(row);
      const double u = frame_->x + across * frame_->uAxisX + down * frame_->vAxisX;
      const double v = frame_->y + across * frame_->uAxisY + down * frame_->vAxisY;
      row_[column] = particle_image_detail::SampleLevel(*surface_.image, u, v, 0).Cast<float>();
      Mask(row_[column][3], u, v);
    }
    return row_;
  }

  std::span<const Vector4f> Unfiltered(int row) {
    for (int column = 0; column < grid_.columns; ++column) {
      const std::uint32_t texel = TexelRgba(level_, surface_.image->header.format, column, row);
      for (int c = 0; c < 4; ++c) row_[column][c] = static_cast<float>(texel >> (8 * c) & 255);
    }
    return row_;
  }

  const ParticleImageSurface& surface_;
  const Grid& grid_;
  const ImageData& level_;
  const SpriteFrame* frame_;  // null for a picture that is seen whole
  Vector2d covered_;          // the share of the texture that holds the picture
  std::vector<double> us_;
  std::optional<particle_image_detail::RowSampler> sampler_;
  double maskLevel_ = 0;
  std::vector<Vector4f> row_;
};

// Texture coordinates as weights of a triangle's second and third corner.
class Barycentric {
 public:
  explicit Barycentric(const Triangle& t)
      : origin_(t[0].uv.Cast<double>()),
        e1_(t[1].uv.Cast<double>() - origin_),
        e2_(t[2].uv.Cast<double>() - origin_),
        area_(e1_.x() * e2_.y() - e1_.y() * e2_.x()) {}

  bool HasArea() const { return std::isfinite(area_) && std::abs(area_) >= 1e-12; }
  Vector2d At(double u, double v) const {
    const Vector2d p = Vector2d{u, v} - origin_;
    return {(p.x() * e2_.y() - p.y() * e2_.x()) / area_, (e1_.x() * p.y() - p.x() * e1_.y()) / area_};
  }

 private:
  Vector2d origin_, e1_, e2_;
  double area_;
};

std::pair<int, int> CellsUnder(const Triangle& t, int axis, int cells) {
  const auto [low, high] = std::minmax({t[0].uv[axis], t[1].uv[axis], t[2].uv[axis]});
  const int first = std::min(cells - 1, static_cast<int>(std::clamp<double>(low, 0, 1) * cells));
  return {first, std::clamp(static_cast<int>(std::ceil(std::clamp<double>(high, 0, 1) * cells)), first, cells - 1)};
}

// For each cell the last triangle that covers it, or -1.
std::vector<std::int32_t> Coverage(const std::vector<Triangle>& triangles, const Grid& grid) {
  std::vector<std::int32_t> covering(std::size_t(grid.columns) * grid.rows, -1);
  for (std::size_t n = 0; n < triangles.size(); ++n) {
    const Barycentric weights(triangles[n]);
    if (!weights.HasArea()) continue;
    const auto [left, right] = CellsUnder(triangles[n], 0, grid.columns);
    const auto [top, bottom] = CellsUnder(triangles[n], 1, grid.rows);
    for (int row = top; row <= bottom; ++row)
      for (int column = left; column <= right; ++column) {
        const Vector2d b = weights.At(grid.U(column), grid.V(row));
        if (b.x() >= -1e-5 && b.y() >= -1e-5 && b.x() + b.y() <= 1.00001)
          covering[std::size_t(row) * grid.columns + column] = static_cast<std::int32_t>(n);
      }
  }
  return covering;
}

std::int32_t DominantBone(const Triangle& triangle, const Vector2d& b) {
  using Pull = std::pair<std::int32_t, double>;
  const double corners[3] = {1 - b.x() - b.y(), b.x(), b.y()};
  std::array<Pull, 12> pulls;
  auto end = pulls.begin();
  for (int corner = 0; corner < 3; ++corner)
    for (int k = 0; k < 4; ++k) {
      const double weight = triangle[corner].weights[k] * corners[corner];
      if (!(weight > 0)) continue;
      const auto pull = std::ranges::find(pulls.begin(), end, triangle[corner].bones[k], &Pull::first);
      if (pull == end) *end++ = {triangle[corner].bones[k], 0};
      pull->second += weight;
    }
  return end == pulls.begin() ? -1 : std::ranges::max_element(pulls.begin(), end, {}, &Pull::second)->first;
}

void PutOnTriangle(ParticleImageSample& sample, const Triangle& triangle, const Grid& grid) {
  const Barycentric weights(triangle);
  sample.bone = DominantBone(triangle, weights.At(sample.u, sample.v));
  sample.point = weights.At(sample.point.x() / grid.width + 0.5, sample.point.y() / grid.height + 0.5).Cast<float>();
}

void AppendSamples(const ParticleImageSurface& surface, std::int32_t index, const Grid& grid,
                   std::vector<ParticleImageSample>& samples) {
  const bool mesh = !surface.triangles.empty();
  const std::vector<std::int32_t> covering = mesh ? Coverage(surface.triangles, grid) : std::vector<std::int32_t>();
  std::vector<Vector2f> columns;  // u and x
  for (int column = 0; column < grid.columns; ++column) columns.push_back({grid.U(column), grid.X(column)});

  CellColours cells(surface, grid);
  for (int row = 0; row < grid.rows; ++row) {
    const std::span<const Vector4f> colours = cells.Row(row);
    const float v = grid.V(row), y = grid.Y(row);
    for (int column = 0; column < grid.columns; ++column) {
      const Vector4f& colour = colours[column];
      const std::int32_t triangle = mesh ? covering[std::size_t(row) * grid.columns + column] : -1;
      if (colour.w() < kLeastAlpha || (mesh && triangle < 0)) continue;
      const auto byte = [&](int c) { return static_cast<std::uint8_t>(std::min(colour[c] + 0.5f, 255.0f)); };
      samples.push_back(
          {columns[column][0], v, {byte(0), byte(1), byte(2)}, index, triangle, -1, {columns[column][1], y}});
      if (mesh) PutOnTriangle(samples.back(), surface.triangles[triangle], grid);
    }
  }
}

}  // namespace

void ParticleLayerImageSource::Prepare(double time, bool periodicRefresh) {
  if (time != lastPrepareTime) {
    previousTransform = transform;
    lastPrepareTime = time;
  }
  if (update) update(*this);
  if (!enabled) {
    samples.clear();
    previousValid = built = false;
    return;
  }
  if (!previousValid) previousTransform = transform;
  previousValid = true;

  const bool resized =
      std::ranges::any_of(surfaces, [](const ParticleImageSurface& s) { return CurrentSize(s) != s.sampledSize; });
  if (built && !resized && !(periodicRefresh && time - lastRebuildTime > 1)) return;
  if (beforeRebuild) beforeRebuild(*this);
  Rebuild();
  if (afterRebuild) afterRebuild(*this);
  built = true;
  lastRebuildTime = time;
}

void ParticleLayerImageSource::Rebuild() {
  samples.clear();
  for (std::size_t index = 0; index < surfaces.size(); ++index) {
    ParticleImageSurface& surface = surfaces[index];
    surface.sampledSize = CurrentSize(surface);
    if (const std::optional<Grid> grid = GridOf(surface))
      AppendSamples(surface, static_cast<std::int32_t>(index), *grid, samples);
  }
}

Vector3d ParticleLayerImageSource::LocalPosition(const ParticleImageSample& sample, const Vector3d& offset) const {
  const ParticleImageSurface& surface = surfaces[sample.surface];
  const Vector2d point = sample.point.Cast<double>();
  if (sample.triangle < 0)
    return offset + Vector3d{centre.x() + size.x() * point.x() / surface.sampledSize.x(),
                             centre.y() - size.y() * point.y() / surface.sampledSize.y(), 0};

  const Triangle& t = surface.triangles[sample.triangle];
  const Vector3d p = offset + t[0].position.Cast<double>() * (1 - (point.x() + point.y())) +
                     t[1].position.Cast<double>() * point.x() + t[2].position.Cast<double>() * point.y();
  const std::span<const Matrix4f> bones = boneTransforms ? boneTransforms() : std::span<const Matrix4f>();
  if (sample.bone < 0 || std::size_t(sample.bone) >= bones.size()) return p;
  const Vector4f moved = bones[sample.bone] * Vector4d{p.x(), p.y(), p.z(), 1}.Cast<float>();
  return {moved.x(), moved.y(), moved.z()};
}

}  // namespace zadaradud
