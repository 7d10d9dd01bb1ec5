#include "Scene/RenderGraph/RenderGraphBuilder.h"

#include <algorithm>

namespace zadaradud::rg {
namespace {

template <class T>
void addOnce(std::pmr::vector<T*>& list, T* item) {
  if (std::find(list.begin(), list.end(), item) == list.end()) list.push_back(item);
}

}  // namespace

const PassNode& RenderGraphBuilder::workPassNode() const {
  static const PassNode none(std::pmr::null_memory_resource());
  return pass_ ? *pass_ : none;
}

TexNode* RenderGraphBuilder::createTexNode(const TexNode::Desc& desc, bool forWrite) {
  TexNode* const latest = graph_.latestVersion(desc.key);
  if (!latest) return graph_.createTexVersion(desc);
  return forWrite && latest->writer ? graph_.createNextVersion(latest) : latest;
}

void RenderGraphBuilder::read(TexNode* tex) {
  if (!tex || !pass_) return;
  const bool target = tex->type == TexNode::Type::RenderTarget;
  if (target) markVirtualWrite(tex);
  addOnce(pass_->inputs, tex);
  if (tex->writer == pass_) return;

  const bool firstRead = graph_.connect(tex->id, pass_->id);
  if (!target) return;
  // A new edge is a new reader; only an old one needs the search through what can be thousands of readers.
  if (firstRead) {
    tex->readers.push_back(pass_);
  } else {
    addOnce(tex->readers, pass_);
  }
  const TexNode* const next = tex->nextVer;
  if (next && next->writer && next->writer != pass_) graph_.connect(pass_->id, next->writer->id);
}

void RenderGraphBuilder::write(TexNode* tex) {
  if (!tex || !pass_) return;
  if (tex->writer && tex->writer != pass_) graph_.connect(tex->writer->id, pass_->id);

  if (const TexNode* const previous = tex->preVer) {
    bool afterReader = false;
    for (const PassNode* const reader : previous->readers) {
      if (reader == pass_) continue;
      graph_.connect(reader->id, pass_->id);
      afterReader = true;
    }
    // Readers already run after the previous writer.
    if (!afterReader && previous->writer && previous->writer != pass_) {
      graph_.connect(previous->writer->id, pass_->id);
    }
  }

  tex->writer = pass_;
  addOnce(pass_->outputs, tex);
  graph_.connect(pass_->id, tex->id);
}

void RenderGraphBuilder::markVirtualWrite(TexNode* tex) {
  if (!tex || tex->version != 0 || tex->writer) return;
  PassNode* const before = graph_.createBookkeepingWriter();
  tex->writer = before;
  before->outputs.push_back(tex);
  graph_.connect(before->id, tex->id);
}

}  // namespace zadaradud::rg
