#include "dialect/Print.h"

#include <gtest/gtest.h>

#include <string>

#include "backend/ShaderLanguage.h"
#include "dialect/Parse.h"

namespace xlat::dialect::print {
namespace {

using namespace ast;
using lexer::Operator;
using request::StageKind;

Module module_of(std::string_view source) {
  auto parsed = parse::parse(lexer::lex(source));
  EXPECT_TRUE(parsed);
  return parsed ? *std::move(parsed) : Module{};
}

// Written carelessly on purpose: the printer must bring its own layout and keep only the parentheses that mean
// something.
constexpr const char* kVertexStage = R"(
#extension GL_EXT_samplerless_texture_functions : enable
precision   highp float ;
layout(location=0) in vec3 a_Position; layout ( location = 1 ) in vec2 a_TexCoord;
layout(location=0) out vec2 v_TexCoord; // {"hidden":true}
layout(location=1) out vec2 v_Size[2];
layout(location = 3) flat out int v_Index; layout(location=4) noperspective centroid out highp float v_Depth;
layout(std140,set=0,binding=1) uniform Globals{mat4 g_ModelViewProjection;vec4 g_Waves[3] ; mat3x2 g_Scale; float g_Time;} g;
struct Wave { vec2 direction; float speed, lengths[2]; };
const float kPi=3.14159265358979,kTwice = 2.*kPi;
float height(in Wave wave,const in vec2 at,inout float sum) ;
void main(void){
  Wave wave=Wave(vec2(1.,0.5),1e-2,float[2](.5,3.0));
  float sum=0.0;
  for(int i=0,j=3;i<3&&j>0;++i,j--) sum+=height(wave,a_TexCoord*g.g_Waves[i].xy,sum);
  gl_Position=g.g_ModelViewProjection*vec4(a_Position+vec3(0,0,sum),1.0);
  v_TexCoord=(g.g_Scale*a_Position).yx; v_Size[0]=v_Size[1]=-(-v_TexCoord);
  v_Index=gl_VertexIndex%2==0?(gl_VertexIndex<<2|1)&~3^5:int(0x1Fu)-(3-(2-1));
  v_Depth=((sum)-(1.0-sum))/(sum*2.0)/3.0;
}
float height(in Wave wave,const in vec2 at,inout float sum){
  sum-=dot(wave.direction,at)*kTwice/wave.lengths[1];
  return sin(g.g_Time*wave.speed+sum);
}
)";

constexpr const char* kFragmentStage = R"(
layout(location=0) in vec2 v_TexCoord; layout(location=0) out vec4 o_Color;
layout(binding=0) uniform sampler2D g_Texture0;
layout(push_constant) uniform Push { uint mode; float fade; } ;
vec3 shade(vec3 c[2],bool warm){ if(warm&&!(c[0].r>.5||c[1].g<0.25^^c[0]==c[1])) return c[0]; else return mix(c[0],c[1],fade); }
void swap(inout vec3 a,inout vec3 b){vec3 t=a;a=b,b=t;}
void main(){
  vec4 texel=texture(g_Texture0,v_TexCoord); vec3 c[]={texel.rgb,texel.bgr*texel.a};
  if(texel.a<0.01){discard;}else if(texel.a<0.5)swap(c[0],c[1]);else{;}
  int steps=0;
  do{ steps++; if(steps==2)continue; c[steps&1]*=.9; }while(steps<4);
  while(steps>0) { steps>>=1; if(steps==1)break; }
  switch(mode+1u){ case 1u: case 2u: o_Color=vec4(shade(c,true),1); break; default: o_Color.rgb=shade(vec3[2](c[1],c[0]),false).xyz; o_Color.a=1.; return; }
  { float fade=texel.r; o_Color.a*=fade; }
  o_Color.rg=(o_Color+texel).gr,o_Color.b=-o_Color.b- -texel.b;
}
)";

TEST(Print, APrintedShaderMeansWhatItsSourceMeant) {
  const std::pair<StageKind, std::string> stages[] = {{StageKind::Vertex, kVertexStage},
                                                      {StageKind::Fragment, kFragmentStage}};
  for (const auto& [stage, source] : stages) {
    const std::string printed = module_to_string(module_of(source));
    for (const Item& item : module_of(source).items) EXPECT_FALSE(item.as<Item::Raw>());
    EXPECT_EQ(module_to_string(module_of(printed)), printed);

    const std::string header = "#version 450\n";
    const auto expected = language::compile(stage, header + source);
    ASSERT_FALSE(expected.spirv.empty()) << expected.errors.front().message << expected.errors.front().line;
    EXPECT_EQ(language::compile(stage, header + printed).spirv, expected.spirv) << printed;
  }
}

Expr name(std::string_view text) { return Expr::ident(text, 0, 0); }

// Trees that no source text gives, but that the converter may build.
TEST(Print, ParenthesesFollowTheTree) {
  auto printed = [](const Expr& expr) {
    std::string out;
    write_expr(out, expr, 0);
    return out;
  };
  auto binary = [](Operator op, Expr lhs, Expr rhs) { return Expr::binary(op, std::move(lhs), std::move(rhs)); };
  auto minus = [](Expr operand) { return Expr(ExprKind::Unary{Operator::Sub, std::move(operand)}, 0, 0); };

  EXPECT_EQ(printed(binary(Operator::Mul, binary(Operator::Add, name("a"), name("b")), name("c"))), "(a + b) * c");
  EXPECT_EQ(printed(binary(Operator::Sub, name("a"), binary(Operator::Sub, name("b"), name("c")))), "a - (b - c)");
  EXPECT_EQ(printed(minus(Expr::number("-1", 0, 0))), "- -1");
  EXPECT_EQ(printed(Expr::member(minus(name("v")), "x")), "(-v).x");
  EXPECT_EQ(printed(Expr::call("f", list(Expr(ExprKind::Comma{list(name("a"), name("b"))}, 0, 0)), 0, 0)), "f((a, b))");
}

TEST(Print, SeveralStatementsInThePlaceOfOneStayTogether) {
  auto pair = [] { return Stmt(Stmt::Group{list(Stmt(Stmt::Break{}), Stmt(Stmt::Continue{}))}); };
  std::string out;
  write_stmt(out, pair(), 1);
  write_stmt(out, Stmt::While{name("a"), pair()}, 0);
  EXPECT_EQ(out, "  break;\n  continue;\nwhile (a) {\n  break;\n  continue;\n}\n");
}

}  // namespace
}  // namespace xlat::dialect::print
