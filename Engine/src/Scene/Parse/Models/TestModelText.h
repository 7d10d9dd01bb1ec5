// A model as JSON, in the shape in which Fixtures/write_mdl.py tells what it has written.
#pragma once

#include <nlohmann/json.hpp>
#include <span>
#include <vector>

#include "Scene/Parse/Models/WPMdl.h"

namespace zadaradud::testing {

template <typename T, int Rows, int Cols>
nlohmann::json Describe(const linalg::Matrix<T, Rows, Cols>& matrix) {
  return std::vector<T>(std::begin(matrix.data), std::end(matrix.data));
}

template <typename List, typename Function>
nlohmann::json DescribeAll(const List& list, Function describe) {
  nlohmann::json all = nlohmann::json::array();
  for (const auto& each : list) all.push_back(describe(each));
  return all;
}

template <typename T, int Rows>
nlohmann::json Describe(const std::vector<linalg::Matrix<T, Rows, 1>>& vectors) {
  return DescribeAll(vectors, [](const auto& vector) { return Describe(vector); });
}

inline nlohmann::json Describe(const WPMdl::Mesh& mesh) {
  nlohmann::json bounds = Describe(mesh.boundsMin);
  for (const float value : mesh.boundsMax.data) bounds.push_back(value);
  const auto pair = [](std::span<const float> values, std::size_t i) {
    return nlohmann::json{values[i * 2], values[i * 2 + 1]};
  };
  nlohmann::json coordinates = nlohmann::json::array();
  for (const WPMdl::Mesh::Stream& stream : mesh.streams)
    for (std::size_t i = 0; i < mesh.positions.size(); ++i) coordinates.push_back(pair(stream.data, i));
  return {{"material", mesh.material},
          {"flags", mesh.flags},
          {"aux", mesh.auxFlag},
          {"format", mesh.vertexFormat},
          {"bounds", bounds},
          {"positions", Describe(mesh.positions)},
          {"normals", Describe(mesh.normals)},
          {"tangents", Describe(mesh.tangents)},
          {"blendIndices", mesh.blendIndices},
          {"blendWeights", Describe(mesh.blendWeights)},
          {"coordinates", coordinates},
          {"triangles", mesh.triangles},
          {"coordinates2", Describe(mesh.texCoord2)},
          {"words2", mesh.texCoord2Word},
          {"parts", DescribeAll(mesh.parts,
                                [](const auto& part) {
                                  return nlohmann::json{part.id, part.firstIndex, part.indexCount};
                                })},
          {"masks", DescribeAll(mesh.masks, [](const auto& mask) {
             return nlohmann::json{{"id", mask.id},
                                   {"name", mask.name},
                                   {"tag", mask.tag},
                                   {"outer", mask.outerParts},
                                   {"inner", mask.innerParts},
                                   {"parent", mask.parent}};
           })}};
}

inline nlohmann::json Describe(const WPPuppet::Bone& bone) {
  nlohmann::json described{{"name", bone.name},
                           {"flags", bone.flags},
                           {"parent", bone.parent},
                           {"matrix", Describe(bone.bindMatrix)},
                           {"reference", Describe(bone.referenceMatrix)},
                           {"hitBoxSize", Describe(bone.hitBoxSize)},
                           {"hitBox", Describe(bone.hitBoxMatrix)}};
  if (bone.hasExtraMatrix) described["extra"] = Describe(bone.extraMatrix);
  return described;
}

inline nlohmann::json Describe(const WPPuppet::IkChain& chain) {
  const auto segment = [](const WPPuppet::IkChainSegment& each) {
    return nlohmann::json{{"bone", each.bone}, {"links", DescribeAll(each.links, [](const auto& link) {
                                                  return nlohmann::json{{"values", link.values}, {"bones", link.bones}};
                                                })}};
  };
  return {{"bone", chain.bone}, {"targets", chain.targets}, {"segments", DescribeAll(chain.segments, segment)}};
}

inline nlohmann::json Describe(const WPPuppet& puppet) {
  const auto target = [](const WPPuppet::IkTarget& each) {
    return nlohmann::json{{"name", each.name},
                          {"bone", each.bone},
                          {"flags", each.flags},
                          {"matrix", Describe(each.matrix)},
                          {"reference", Describe(each.referenceMatrix)}};
  };
  const auto link = [](const WPPuppet::BoneLink& each) {
    return nlohmann::json{each.bone, each.linkId, each.sourceBone, each.flags, each.extraWord, each.extraScale};
  };
  const auto neighbour = [](const WPPuppet::BoneNeighbour& each) {
    return nlohmann::json{each.bone, each.values.x(), each.values.y(), each.values.z()};
  };
  const auto attachment = [](const WPPuppet::Attachment& each) {
    return nlohmann::json{{"bone", each.bone}, {"name", each.name}, {"matrix", Describe(each.matrix)}};
  };
  return {{"bones", DescribeAll(puppet.bones, [](const auto& bone) { return Describe(bone); })},
          {"remap", puppet.boneRemap},
          {"targets", DescribeAll(puppet.ikTargets, target)},
          {"links", DescribeAll(puppet.boneLinks, link)},
          {"neighbourWeights", puppet.neighbourWeights},
          {"neighbours",
           DescribeAll(puppet.boneNeighbours, [&](const auto& list) { return DescribeAll(list, neighbour); })},
          {"chains", DescribeAll(puppet.ikChains, [](const auto& chain) { return Describe(chain); })},
          {"attachments", DescribeAll(puppet.attachments, attachment)}};
}

inline nlohmann::json Describe(const WPPuppet::Animation& animation) {
  using nlohmann::json;
  const auto frame = [](const WPPuppet::BoneFrame& each) {
    json values = Describe(each.position);
    for (const Vector3f& more : {each.rotation, each.scale})
      for (const float value : more.data) values.push_back(value);
    return values;
  };
  const auto track = [&](const auto& each) {
    return json{{"flags", each.flags}, {"frames", DescribeAll(each.frames, frame)}};
  };
  const auto linkCurve = [](const auto& each) { return json{{"flags", each.flags}, {"values", each.values}}; };
  const auto morphTrack = [](const auto& each) { return json{{"morph", each.morph}, {"values", each.values}}; };
  const auto morphs = [&](const auto& each) {
    return json{{"flags", each.flags}, {"value", each.value}, {"tracks", DescribeAll(each.tracks, morphTrack)}};
  };
  const auto event = [](const auto& each) { return json{{"frame", each.frame}, {"name", each.name}}; };
  const WPPuppet::Animation::Clip& clip = animation.clip;
  constexpr const char* modes[] = {"loop", "mirror", "single"};
  return {
      {"id", animation.id},
      {"word", animation.headerWord},
      {"name", animation.name},
      {"mode", modes[static_cast<int>(animation.mode)]},
      {"fps", animation.fps},
      {"frameCount", animation.frameCount},
      {"flags", animation.flags},
      {"tracks", DescribeAll(animation.boneTracks, track)},
      {"targetTracks", DescribeAll(animation.ikTargetTracks, track)},
      {"linkCurves", DescribeAll(animation.linkCurves, linkCurve)},
      {"channels", animation.textureChannels},
      {"boneCurves", animation.boneCurves},
      {"morphs", DescribeAll(animation.morphMeshTracks, morphs)},
      {"extraWords", animation.extraWords},
      {"boneCurves2", animation.boneCurves2},
      {"clip", animation.hasClip ? json{clip.source, clip.firstFrame, clip.lastFrame, clip.startOffset, clip.rootBone}
                                 : json()},
      {"events", DescribeAll(animation.events, event)}};
}

inline nlohmann::json Describe(const WPMdl::MorphSection& section) {
  const auto target = [](const WPMdl::MorphSectionData& each) {
    return nlohmann::json{
        {"words", each.words},          {"name", each.name},         {"positions", each.positionDeltas},
        {"normals", each.normalDeltas}, {"extra", each.extraDeltas}, {"entryWords", each.entryWords},
        {"modifier", each.modifier}};
  };
  return {{"word", section.sectionWord},
          {"entries", section.entryCount},
          {"targets", DescribeAll(section.targets, target)}};
}

inline nlohmann::json Describe(const WPMdl& model) {
  const auto describe = [](const auto& each) { return Describe(each); };
  nlohmann::json described{{"meshes", DescribeAll(model.meshes, describe)},
                           {"morphs", DescribeAll(model.morphSections, describe)}};
  if (!model.puppet) return described;
  described["puppet"] = Describe(*model.puppet);
  described["animations"] = DescribeAll(model.puppet->animations, describe);
  return described;
}

}  // namespace zadaradud::testing
