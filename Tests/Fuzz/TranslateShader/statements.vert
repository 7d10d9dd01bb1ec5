attribute vec3 a_Position; varying vec4 v_Color.xy; uniform Block { mat4 m; float flat; } block;
precision highp float;
float4 place(float3 at = 1, const in float w) {
  while (w > 1) { do { continue; } while (at.x++ < 3); break; }
  switch (gl_VertexID % 3) { case 0: return at.xyzx; case 1 + 1: default: { ; } }
  if (w) at.x = 1 else if (!w) { float w = w; } else discard;
  for (;;) { x y; }
  return CAST4(w);
}
void main() { gl_Position = place(a_Position, 1) * block.m; v_Color = block.flat; { x = 1 } }
