// The matrices that shaders place, project and light what they draw with.
#pragma once

namespace zadaradud {

struct UniformDraw;

void SendView(const UniformDraw& draw);
void SendModel(const UniformDraw& draw);             // where the drawn node stands
void SendModelForLighting(const UniformDraw& draw);  // the same for its normals, and at the size of its layer
void SendLayer(const UniformDraw& draw);  // where the layer of an effect's pass stands, so that effects can follow it
void SendVolumetricLight(const UniformDraw& draw);  // replaces some of the others

}  // namespace zadaradud
