uniform mat4 M; uniform int4 k; uniform uint u; varying vec3 v;
int f(int a) { return a; } float f(float a, out vec2 b) { b = a; return a; }
void main() {
  int i = 3; float2 b; bool t = i && !v.x || u ^^ (k.x > 2.0);
  i *= 0.5; i %= 2; i <<= 1u; i &= u; v %= 2; b -= i--; b.x /= +-i;
  float3 p = v + float2(1, 2), q = t ? v : 0;
  i = (f(i), f(1.5, b), ~i | 0x1F ^ k.y >> 2);
  gl_FragColor = mul(M, float4(p, 1f)) * fmod(q.x, 1.0L) + (float4)k + mul(v, v) + log10(saturate(u));
  gl_FragColor.rgb = lerp(p, clamp(k, 0, 1), step(0, q)) + asfloat(countbits(i)) + abs(u) + ddy(b.xyy);
  clip(q - 0.1);
}
