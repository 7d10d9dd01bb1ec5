uniform float input[4];
float table[2][3] = {{1, 2, 3}, {input[0], 5, 6}}, other[] = {1, 2};
void fill(out float a[4], inout float b) { for (int i = 0, j[2]; i < a.length(); ++i) a[i] = b++; }
float sum(float a[4], float table) { a[1] += table; return a[0] + a[1]; }
const int N = 2 * (3 + 1) % 5;
float filter[N];
struct Bar { float3 color[2]; int sample; } bars[2], bar;
void main() {
  float whole[3], x = modf(input[1], whole[int(other[1])]);
  fill(filter, x);
  bar.color[1].xy = float2[2](float2(0, 1), whole[0])[1] + sum(filter, 1);
  gl_FragColor = float4(bar.color[1], bar.sample);
}
