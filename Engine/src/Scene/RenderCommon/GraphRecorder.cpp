#include "Scene/RenderCommon/GraphRecorder.h"

#include "Scene/RenderGraph/ClearPass.h"
#include "Scene/RenderGraph/CopyPass.h"
#include "Scene/RenderGraph/RenderGraphBuilder.h"
#include "Scene/ShownTarget.h"
#include "Utils/Log.h"

namespace zadaradud {
namespace {

rg::TexNode::Desc DescribeTexture(const std::string& name) {
  return {name, name, NamesRenderTarget(name) ? rg::TexNode::Type::RenderTarget : rg::TexNode::Type::Texture};
}

rg::TexNode::Desc DescribeTarget(const std::string& name) { return {name, name, rg::TexNode::Type::RenderTarget}; }

}  // namespace

std::string GraphRecorder::resolve(std::string_view name) const {
  const std::string_view target = scene_.ResolveRenderTargetName(name);
  if (target != kOutputTarget) return std::string(target);
  return std::string(reflectionMode ? kReflectionTarget : ShownTargetOf(scene_));
}

GraphRecorder::Draw GraphRecorder::addDraw(std::string_view name, rg::DrawPass::Desc desc) {
  rg::PassNode* const pass = graph->createPassNode(name, rg::PassNode::Type::Draw);
  rg::RenderGraphBuilder builder(*graph);
  builder.setWorkPassNode(pass);
  for (const std::string& texture : desc.textures)
    if (!texture.empty()) builder.read(builder.createTexNode(DescribeTexture(texture), false));
  rg::TexNode* const written = write(pass, desc.target);

  record(pass, desc.target);
  desc.owner = currentOwner;
  desc.reflection = reflectionMode;
  graph->attachPayload(pass->id, std::make_unique<rg::DrawPass>(std::move(desc)));
  return {pass->id, written};
}

void GraphRecorder::clearTarget(const std::string& name, bool transparent) {
  rg::PassNode* const pass = graph->createPassNode("clear effect input", rg::PassNode::Type::Clear);
  write(pass, name);
  graph->attachPayload(pass->id, std::make_unique<rg::ClearPass>(
                                     rg::ClearPass::Desc{{currentOwner, reflectionMode}, name, transparent}));
  record(pass, name);
}

rg::TexNode* GraphRecorder::addCopy(const std::string& source, const std::string& destination, rg::TexNode* version) {
  rg::PassNode* const pass = graph->createPassNode("copy", rg::PassNode::Type::Copy);
  rg::RenderGraphBuilder builder(*graph);
  builder.setWorkPassNode(pass);
  builder.read(version ? version : builder.createTexNode(DescribeTexture(source), false));
  rg::TexNode* const written = write(pass, destination);
  graph->attachPayload(pass->id, std::make_unique<rg::CopyPass>(
                                     rg::CopyPass::Desc{{currentOwner, reflectionMode}, source, destination}));
  record(pass, destination);
  return written;
}

void GraphRecorder::copyTarget(std::string_view source, std::string_view destination) {
  const std::string from = resolve(source), to = resolve(destination);
  if (from != to) addCopy(from, to);
}

rg::TexNode* GraphRecorder::startingVersion(const std::string& target) {
  rg::RenderGraphBuilder builder(*graph);
  rg::TexNode* const version = builder.createTexNode(DescribeTarget(target), false);
  builder.markVirtualWrite(version);
  return version;
}

void GraphRecorder::readAlso(std::size_t pass, rg::TexNode* version) {
  rg::RenderGraphBuilder builder(*graph);
  builder.setWorkPassNode(graph->getPassNode(pass));
  builder.read(version);
}

void GraphRecorder::enterOwner(SceneNode* owner) {
  currentOwner = owner;
  if (!owner) return;
  if ((reflectionMode ? seenReflectionOwners_ : seenMainOwners_).insert(owner).second)
    (reflectionMode ? reflectionOwners : mainOwners).push_back(owner);
}

void GraphRecorder::report(const std::string& problem) {
  if (reported_.insert(problem).second) ZLOG_ERROR("render graph: %s", problem.c_str());
}

rg::TexNode* GraphRecorder::write(rg::PassNode* pass, const std::string& target) {
  rg::RenderGraphBuilder builder(*graph);
  builder.setWorkPassNode(pass);
  rg::TexNode* const version = builder.createTexNode(DescribeTarget(target), true);
  builder.write(version);
  return version;
}

void GraphRecorder::record(rg::PassNode* pass, const std::string& target) {
  passes.push_back({pass->id, currentOwner, reflectionMode});
  enterOwner(currentOwner);
  if (target == (reflectionMode ? kReflectionTarget : kOutputTarget)) outputWritten = true;
}

}  // namespace zadaradud
