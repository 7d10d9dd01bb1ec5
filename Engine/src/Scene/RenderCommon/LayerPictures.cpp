#include "Scene/RenderCommon/LayerPictures.h"

#include <algorithm>
#include <utility>

#include "Scene/IShaderValueUpdater.h"
#include "Scene/RenderCommon/GraphRecorder.h"
#include "Scene/Scene.h"
#include "Scene/TargetNames.h"

namespace zadaradud {
namespace {

rg::TexNode* FindVersion(const LayerPictures::ByLayer& versions, std::int32_t layer) {
  const auto it = versions.find(layer);
  return it == versions.end() ? nullptr : it->second;
}

class LinkResolver {
 public:
  LinkResolver(Scene& scene, GraphRecorder& recorder, LayerPictures& pictures)
      : scene_(scene), recorder_(recorder), graph_(*recorder.graph), pictures_(pictures) {}

  void resolveAll() {
    // A picture that is drawn before its reader can be read as it is; so those links go first, and the others find the
    // order that they made.
    for (const bool ready : {true, false})
      for (const LinkUse& use : pictures_.uses)
        if (isReady(use) == ready) resolve(use);
  }

 private:
  // Of one linked layer: its link texture as the last frame left it, and the copy made in this one.
  struct LinkTexture {
    rg::TexNode* before = nullptr;
    rg::TexNode* copy = nullptr;
  };

  rg::DrawPass* drawOf(const rg::PassNode* pass) const {
    return pass && pass->type == rg::PassNode::Type::Draw ? static_cast<rg::DrawPass*>(graph_.getPass(pass->id))
                                                          : nullptr;
  }

  bool isReady(const LinkUse& use) const {
    const rg::TexNode* picture = pictures_.picture(scene_, use.linkedLayer);
    return picture && picture->writer && picture->writer->id < use.pass;
  }

  void resolve(const LinkUse& use) {
    rg::TexNode* const picture = pictures_.picture(scene_, use.linkedLayer);
    rg::TexNode* const starting = FindVersion(pictures_.startingComposites, use.linkedLayer);
    if (!picture && recorder_.reflectionMode && starting) {
      readDirectly(use, starting);
    } else if (!picture) {
      recorder_.report("layer " + std::to_string(use.linkedLayer) + " produced no picture to link");
    } else if (readsComposite(use, *picture)) {
      readDirectly(use, isReady(use) || !starting ? picture : starting);
    } else {
      readLinkTexture(use, *picture);
    }
  }

  bool readsComposite(const LinkUse& use, const rg::TexNode& picture) const {
    const rg::DrawPass* reader = drawOf(graph_.getPassNode(use.pass));
    return reader && reader->desc.owner && drawOf(picture.writer) && picture.key.starts_with(kLayerCompositePrefix) &&
           use.linkedLayer != use.usingLayer && picture.key != reader->desc.target;
  }

  void readDirectly(const LinkUse& use, rg::TexNode* version) {
    bind(use, version, version->key);
    pictures_.directKeys.emplace(version->key);
  }

  void readLinkTexture(const LinkUse& use, rg::TexNode& picture) {
    const std::string name = GenLinkTex(use.linkedLayer);
    LinkTexture& link = links_[use.linkedLayer];
    if (!link.before) link.before = recorder_.startingVersion(name);
    const bool circular = copyWouldWaitForReader(use, picture, *link.before);
    if (!link.copy) link.copy = copyPicture(picture, name);
    bind(use, circular ? link.before : link.copy, name);
  }

  // The copy has to run after the picture was drawn and after everyone read the last frame's copy; the reader has to
  // run after the copy.
  bool copyWouldWaitForReader(const LinkUse& use, const rg::TexNode& picture, const rg::TexNode& before) const {
    std::vector<std::size_t> later{use.pass};
    if (const rg::TexNode* own = pictures_.picture(scene_, use.usingLayer); own && own->writer)
      later.push_back(own->writer->id);
    if (picture.nextVer && picture.nextVer->writer) later.push_back(picture.nextVer->writer->id);

    std::vector<std::size_t> earlier;
    if (picture.writer) earlier.push_back(picture.writer->id);
    for (const rg::PassNode* reader : before.readers) earlier.push_back(reader->id);

    return std::ranges::any_of(later, [&](std::size_t after) {
      return std::ranges::any_of(earlier,
                                 [&](std::size_t first) { return after == first || graph_.mustPrecede(after, first); });
    });
  }

  rg::TexNode* copyPicture(rg::TexNode& picture, const std::string& name) {
    const rg::DrawPass* writer = drawOf(picture.writer);
    SceneNode* const owner = std::exchange(recorder_.currentOwner, writer ? writer->desc.owner : nullptr);
    rg::TexNode* const copy = recorder_.addCopy(std::string(picture.key), name, &picture);
    recorder_.currentOwner = owner;
    return copy;
  }

  void bind(const LinkUse& use, rg::TexNode* version, std::string_view name) {
    recorder_.readAlso(use.pass, version);
    rg::DrawPass* const draw = drawOf(graph_.getPassNode(use.pass));
    if (!draw) return;
    draw->setDescTex(use.slot, name);
    if (scene_.shaderValueUpdater)
      scene_.shaderValueUpdater->SetRenderTargetBinding(draw->desc.node, draw->desc.material, use.slot, name);
  }

  Scene& scene_;
  GraphRecorder& recorder_;
  rg::RenderGraph& graph_;
  LayerPictures& pictures_;
  std::unordered_map<std::int32_t, LinkTexture> links_;
};

}  // namespace

rg::TexNode* LayerPictures::picture(const Scene& scene, std::int32_t layer) const {
  const bool composite = layer != 0 && scene.compositeLayers.contains(layer);
  if (rg::TexNode* version = FindVersion(composite ? composites : outputs, layer)) return version;
  return chained.contains(layer) ? nullptr : FindVersion(cards, layer);
}

void LayerPictures::beginNextView() {
  for (const auto& [layer, version] : composites) startingComposites[layer] = version;
  composites.clear();
  outputs.clear();
  cards.clear();
  uses.clear();
}

void ResolveLinks(Scene& scene, GraphRecorder& recorder, LayerPictures& pictures) {
  LinkResolver(scene, recorder, pictures).resolveAll();
}

}  // namespace zadaradud
