#pragma once

#include "Scene/RenderGraph/RenderGraph.h"

namespace zadaradud::rg {

// Records what one pass reads and writes. From that it makes the texture versions and the dependencies: a reader runs
// after the writer of what it reads, a writer after everything that still needs the version it replaces.
//
//   RenderGraphBuilder builder(graph);
//   builder.setWorkPassNode(pass);
//   builder.read(builder.createTexNode(source, false));   // reads before writes, so that a pass that does both
//   builder.write(builder.createTexNode(target, true));   // reads the old version
class RenderGraphBuilder {
 public:
  explicit RenderGraphBuilder(RenderGraph& graph) : graph_(graph) {}

  void setWorkPassNode(PassNode* pass) { pass_ = pass; }
  // Before one is set, a nameless pass that does nothing.
  const PassNode& workPassNode() const;

  // The version that a read or a write of this texture means now.
  TexNode* createTexNode(const TexNode::Desc& desc, bool forWrite);

  // Both do nothing without a texture or a pass.
  void read(TexNode* tex);
  void write(TexNode* tex);

  // Makes the first version of a target stand for what it holds when the frame starts, unless a pass writes it.
  void markVirtualWrite(TexNode* tex);

 private:
  RenderGraph& graph_;
  PassNode* pass_ = nullptr;
};

}  // namespace zadaradud::rg
