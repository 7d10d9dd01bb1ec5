// The numbers and plain descriptions that the GPU layer speaks in.
//
// The enumerations keep fixed values: they are stored, compared, hashed and printed by their users, so a value never
// changes its number.
#pragma once
#include <array>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>

namespace gpu {

template <class T>
using Ref = std::shared_ptr<T>;
using Bytes = std::span<const std::byte>;

enum class Format : uint32_t {
  Invalid = 0,
  R8 = 10,
  R16 = 20,
  R16F = 25,
  RG8 = 30,
  RG16 = 60,
  RG16F = 65,
  RGBA8 = 70,
  RGBA8_sRGB = 71,
  BGRA8 = 80,
  BGRA8_sRGB = 81,
  RGB10A2 = 90,
  BGR10A2 = 94,
  RGBA16 = 110,
  RGBA16S = 112,
  RGBA16F = 115,
  BC1 = 130,
  BC2 = 132,
  BC3 = 134,
  BC7 = 152,
  D16 = 250,
  D32F = 252,
  D32F_S8 = 260,
};

enum class TexType : uint32_t { D2 = 2, D2MS = 4, D3 = 7 };

// Every texture lives in the device's memory; the storage says who may touch it, and is reported back as asked for.
enum class Storage : uint32_t { Shared = 0, Managed = 1, Private = 2 };

enum Usage : uint32_t { Read = 1, Write = 2, Target = 4 };

enum class Load : uint32_t { DontCare, Load, Clear };

// Unknown: decided by setColorStore or setDepthStore before the encoder ends.
enum class Store : uint32_t { DontCare, Store, Resolve, StoreAndResolve, Unknown };

enum class Compare : uint32_t { Never, Less, Equal, LessEqual, Greater, NotEqual, GreaterEqual, Always };
enum class Cull : uint32_t { None, Front, Back };
enum class Winding : uint32_t { Clockwise, CounterClockwise };
enum class Prim : uint32_t { Triangles = 3, TriangleStrip = 4 };

enum class Factor : uint32_t {
  Zero,
  One,
  SrcColor,
  InvSrcColor,
  SrcAlpha,
  InvSrcAlpha,
  DstColor,
  InvDstColor,
  DstAlpha,
  InvDstAlpha,
};
enum class BlendOp : uint32_t { Add, Subtract, ReverseSubtract, Min, Max };

enum class VertexFormat : uint32_t {
  Invalid = 0,
  Float = 28,
  Float2,
  Float3,
  Float4,
  Int,
  Int2,
  Int3,
  Int4,
  UInt,
  UInt2,
  UInt3,
  UInt4,
};

enum class Stage : uint8_t { Vertex, Fragment, Compute };

struct TextureDesc {
  TexType type = TexType::D2;
  Format format = Format::Invalid;
  uint32_t width = 1, height = 1, depth = 1;
  uint32_t levels = 1, samples = 1;
  uint32_t usage = Read;
  Storage storage = Storage::Shared;
  bool operator==(const TextureDesc&) const = default;
};

struct Region {
  uint32_t x = 0, y = 0, z = 0;
  uint32_t width = 0, height = 0, depth = 1;
};

// ClampToBorder reads transparent black outside the picture.
enum class Address : uint32_t { ClampToEdge, Repeat, ClampToBorder };

struct SamplerDesc {
  Address s{}, t{}, r{};
  bool magLinear = true, minLinear = true;
  bool mipmapped = false, mipLinear = true;  // not mipmapped: only level 0 is read
  uint32_t anisotropy = 1;
  bool compareGreater = false;
  bool operator==(const SamplerDesc&) const = default;
};

}  // namespace gpu
