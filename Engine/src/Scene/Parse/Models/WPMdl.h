// A model or puppet file, decoded. Every failure leaves the record as it is constructed here.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "Scene/Puppet/WPPuppet.h"
#include "Utils/Linalg.h"

namespace zadaradud {

struct WPMdl {
  struct Mesh {
    enum Flag : std::int32_t {
      kAuxWord = 0x2,
      kSkinningAlpha = 0x4,
      kMorphNormals = 0x400,
      kMorphExtra = 0x800,
      kMorphWords = 0x1000,
      kMorphModifiers = 0x2000,
    };

    // One vertex attribute that has no field of its own.
    struct Stream {
      std::uint32_t bit = 0;
      std::uint8_t components = 0;
      std::vector<float> data;  // vertex after vertex
    };

    // Parts that are drawn only inside other parts.
    struct MaskBlock {
      std::int32_t id = 0;
      std::string name;
      std::int32_t tag = 0;
      std::vector<std::uint32_t> outerParts;
      std::vector<std::uint32_t> innerParts;
      std::int32_t parent = -1;  // the mask around it
    };

    // A range of single indices, three per triangle.
    struct Part {
      std::uint32_t id = 0;
      std::uint32_t firstIndex = 0;
      std::uint32_t indexCount = 0;
    };

    std::string material;
    std::int32_t flags = 0;
    bool auxFlag = false;
    std::uint32_t vertexFormat = 0;
    Vector3f boundsMin, boundsMax;
    bool hasBounds = false;

    // Either empty or one entry per vertex.
    std::vector<Vector3f> positions;
    std::vector<Vector3f> normals;
    std::vector<Vector4f> tangents;
    std::vector<std::array<std::uint32_t, 4>> blendIndices;
    std::vector<Vector4f> blendWeights;
    std::vector<Stream> streams;
    std::vector<Vector2f> texCoord2;
    std::vector<std::uint32_t> texCoord2Word;

    std::vector<std::array<std::uint32_t, 3>> triangles;
    std::vector<Part> parts;
    std::vector<MaskBlock> masks;
  };

  // One morph target. The 16-bit values are signed shares; the puppet code makes pictures of them.
  struct MorphSectionData {
    std::array<std::int32_t, 2> words{};
    std::string name;
    std::vector<std::array<std::uint16_t, 3>> positionDeltas;
    std::vector<std::array<std::uint16_t, 3>> normalDeltas;
    std::vector<std::array<std::uint16_t, 3>> extraDeltas;
    std::vector<std::uint16_t> entryWords;
    std::array<std::int32_t, 4> modifier{};  // a bone, rule flags, and the bits of two floats
    bool hasModifier = false;
  };

  struct MorphSection {
    std::int32_t sectionWord = 0;
    std::uint32_t entryCount = 0;
    std::vector<MorphSectionData> targets;
  };

  std::int32_t version = 13;
  std::int32_t headerFormat = 0;
  std::int32_t meshCount = 1;
  std::vector<Mesh> meshes;

  // Versions of the file's blocks; 0 for one that it lacks.
  std::int32_t mdlvVersion = 13;
  std::int32_t mdlsVersion = 1;
  std::int32_t mdlaVersion = 1;
  std::int32_t mdleVersion = 0;
  std::int32_t mdmpVersion = 0;

  std::vector<MorphSection> morphSections;   // per mesh
  std::vector<std::string> morphImageNames;  // per mesh the picture that its morphs were published as
  bool morphModifiers = true;                // those pictures hold modifiers, not normals
  std::shared_ptr<WPPuppet> puppet;          // null without a skeleton
};

}  // namespace zadaradud
