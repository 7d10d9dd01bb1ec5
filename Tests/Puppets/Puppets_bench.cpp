#include <cstring>
#include <eigen3/Eigen/Geometry>
#include <random>

#include "Runtime/Layers/ModelData.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/Puppet/WPPuppet.h"
#include "Tests/Puppets/Stage.h"
#include "Tests/SideBySide/Allocations.h"
#include "Tests/SideBySide/SideBySide.h"

namespace puppets {
namespace {

using side_by_side::compare;
using side_by_side::keep;

constexpr int kBones = 64, kKeyframes = 30, kFrames = 1000;
constexpr double kStep = 1 / 60.0;
const std::vector<WPPuppetLayer::AnimationLayer> kLayers{
    {.animation = 1}, {.animation = 2, .blend = 0.6, .additive = true}, {.animation = 3, .blend = 0.4}};

json Skeleton() {
  std::mt19937 chance(1);
  const auto near = [&](double middle) { return middle + std::uniform_real_distribution(-0.2, 0.2)(chance); };
  json model{{"meshes", {Rectangles({{0, 0, 1, 1, 0}})}}};
  for (int i = 0; i < kBones; ++i) model["bones"].push_back({{"parent", i == 0 ? -1 : (i - 1) / 2}, {"at", {9, 1}}});
  for (std::size_t layer = 0; layer < kLayers.size(); ++layer) {
    json animation{{"fps", 24}, {"frameCount", kKeyframes}};
    for (int bone = 0; bone < kBones; ++bone)
      for (int frame = 0; frame <= kKeyframes; ++frame)
        animation["tracks"][bone][frame] = {near(9), near(1), 0, near(0), near(0), near(0), near(1), near(1), 1};
    model["animations"].push_back(animation);
  }
  return model;
}

// The same blends and products, as one would write them down with Eigen.
class EigenPuppet {
 public:
  explicit EigenPuppet(const WPPuppet& puppet) : models_(kBones), skinning_(kBones) {
    for (const WPPuppet::Bone& bone : puppet.bones)
      bones_.push_back(
          {bone.parent, KeyOf(bone.rest), Eigen::Affine3d(Eigen::Matrix4f(bone.inverseBind.data).cast<double>())});
    for (const WPPuppet::Animation& animation : puppet.animations)
      for (const auto& track : animation.boneTracks)
        for (const WPPuppet::BoneFrame& frame : track.frames)
          keys_.push_back(KeyOf({frame.position.Cast<double>(), frame.scale.Cast<double>(), frame.quaternion}));
  }

  const std::vector<Eigen::Matrix4f>& Pose(double time) {
    const double position = std::fmod(time * 24, kKeyframes);
    const int frame = static_cast<int>(position);
    for (int i = 0; i < kBones; ++i) {
      const Key& rest = bones_[i].rest;
      Key pose = rest;
      for (std::size_t layer = 0; layer < kLayers.size(); ++layer) {
        const Key* const keys = &keys_[(layer * kBones + i) * (kKeyframes + 1) + frame];
        const Key own = Mix(keys[0], keys[1], position - frame);
        const double weight = kLayers[layer].blend;
        if (kLayers[layer].additive)
          pose = {pose.place + (own.place - rest.place) * weight, pose.scale + (own.scale - rest.scale) * weight,
                  pose.turn * Mix(Eigen::Quaterniond::Identity(), rest.turn.conjugate() * own.turn, weight)};
        else
          pose = weight == 1 ? own : Mix(pose, own, weight);
      }
      const Eigen::Affine3d local = Eigen::Translation3d(pose.place) * pose.turn * Eigen::Scaling(pose.scale);
      models_[i] = bones_[i].parent < 0 ? local : models_[bones_[i].parent] * local;
      skinning_[i] = (models_[i] * bones_[i].inverseBind).matrix().cast<float>();
    }
    return skinning_;
  }

 private:
  struct Key {
    Eigen::Vector3d place, scale;
    Eigen::Quaterniond turn;
  };
  struct Bone {
    int parent;
    Key rest;
    Eigen::Affine3d inverseBind;
  };

  static Key KeyOf(const Trs& trs) {
    const auto [w, x, y, z] = trs.rotation;
    return {Eigen::Vector3d(trs.translation.data), Eigen::Vector3d(trs.scale.data), {w, x, y, z}};
  }
  static Eigen::Quaterniond Mix(const Eigen::Quaterniond& a, const Eigen::Quaterniond& b, double t) {
    return Eigen::Quaterniond((a.coeffs() * (1 - t) + b.coeffs() * (a.dot(b) < 0 ? -t : t)).normalized());
  }
  static Key Mix(const Key& a, const Key& b, double t) {
    return {a.place * (1 - t) + b.place * t, a.scale * (1 - t) + b.scale * t, Mix(a.turn, b.turn, t)};
  }

  std::vector<Bone> bones_;
  std::vector<Key> keys_;
  std::vector<Eigen::Affine3d> models_;
  std::vector<Eigen::Matrix4f> skinning_;
};

// A thousand frames, so that the milliseconds read as microseconds for one.
SIDE_BY_SIDE("puppet") {
  Stage stage;
  stage.WriteModel("many", Skeleton());
  WPPuppetLayer ours = stage.ReadPuppet("many");
  ours.prepared(kLayers);
  EigenPuppet theirs(*ours.puppet());
  ours.genFrame(0);
  double time = 0.3;
  if (!Eigen::Matrix4f(ours.genFrame(time).back().data).isApprox(theirs.Pose(time).back(), 1e-4f))
    throw std::runtime_error("the two poses differ");

  const auto play = [&] {
    for (int i = 0; i < kFrames; ++i) keep(ours.genFrame(time += kStep));
  };
  compare(
      play,
      [&] {
        for (int i = 0; i < kFrames; ++i) keep(theirs.Pose(i * kStep));
      },
      31);
  side_by_side::expectNoAllocations(play);
}

// A million vertices with places, normals and coordinates.
struct MillionVertices {
  MillionVertices() : models(*stage.Load().runtime->modelData) {
    std::mt19937 chance(1);
    for (float& value : vertices) value = static_cast<float>(chance() % 1000);
    update.shapes.push_back(
        {.vertices = ModelDataBuffer{.data = std::as_bytes(std::span(vertices)).data(), .size = bytes},
         .vertexFormat = kModelDataPosition | kModelDataNormal | kModelDataTexCoord,
         .materialName = "materials/solid.json",
         .vertexDynamic = true});
  }

  std::uint32_t Create() {
    const std::uint32_t token = models.CreateModelData(update, error);
    if (token == 0) throw std::runtime_error(error);
    return token;
  }

  Stage stage;
  ModelData& models;
  std::vector<float> vertices = std::vector<float>(8'000'000);
  const std::size_t bytes = vertices.size() * sizeof(float);
  ModelDataUpdate update;
  std::string error;
};

SIDE_BY_SIDE("model-data") {
  MillionVertices million;
  compare([&] { million.models.DestroyModelData(million.Create()); },
          [&] {
            const auto fresh = std::make_unique_for_overwrite<std::byte[]>(million.bytes);
            keep(std::memcpy(fresh.get(), million.vertices.data(), million.bytes));
          });
}

SIDE_BY_SIDE("model-data-update") {
  MillionVertices million;
  const std::uint32_t token = million.Create();
  std::vector<float> copy = million.vertices;
  compare(
      [&] {
        if (!million.models.UpdateModelData(token, million.update, false, million.error))
          throw std::runtime_error(million.error);
      },
      [&] { keep(std::memcpy(copy.data(), million.vertices.data(), million.bytes)); });
}

}  // namespace
}  // namespace puppets
