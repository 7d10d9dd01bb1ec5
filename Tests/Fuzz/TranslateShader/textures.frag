uniform sampler2D g_Texture0; // {"label":"Picture","default":"util/white"}
uniform sampler3D g_Volume;
uniform sampler2DComparison g_Shadow;
varying vec4 v_TexCoord;
float4 blurred(sampler2D picture, float2 uv) { return texSample2D(picture, uv) + texSample2DLod(picture, uv.yx, 0); }
float4 both(DECLARE_SAMPLER2D_PARAMETER(a), sampler2D b) { return blurred(a, 0.5) - blurred(b, v_TexCoord); }
void main() {
  gl_FragColor = both(g_Texture0, MAKE_SAMPLER2D_ARGUMENT(g_Texture0)) + texSample3D(g_Volume, v_TexCoord);
  gl_FragColor *= texSample2DCompare(g_Shadow, v_TexCoord, 1) + texLoad2D(g_Texture0, v_TexCoord, CAST2(64));
  v_TexCoord.x = textureQueryLevels(g_Texture0);
}
