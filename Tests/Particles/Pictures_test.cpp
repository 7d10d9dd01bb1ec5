// What particles look like on the screen. Places are the canvas's: y runs upwards.
#include <gtest/gtest.h>

#include <functional>

#include "Scene/Parse/Textures/TestTextures.h"
#include "Scene/SceneSwitches.h"
#include "Scripting/Engine/TestPatience.h"
#include "Tests/Particles/TestParticles.h"
#include "Tests/Wallpapers/Player.h"

namespace zadaradud::testing {
namespace {

using wallpapers::Picture;
using wallpapers::Player;
using Colour = std::array<int, 3>;
using Area = std::array<int, 4>;  // left, bottom, right, top
using Areas = std::vector<std::pair<Area, Colour>>;

constexpr Colour kBlack{0, 0, 0}, kWhite{255, 255, 255}, kRed{255, 0, 0}, kGreen{0, 255, 0}, kBlue{0, 0, 255};

Colour At(const Picture& picture, int x, int y) {
  const std::uint8_t* const p = picture.at(x, picture.height - 1 - y);
  return {p[0], p[1], p[2]};
}

bool Alike(const Colour& a, const Colour& b, int slack = 3) {
  return std::ranges::equal(a, b, [slack](int x, int y) { return std::abs(x - y) <= slack; });
}

// Exactly these areas on black, the later over the earlier.
::testing::AssertionResult Shows(const Picture& picture, const Areas& areas) {
  if (picture.width != 320) return ::testing::AssertionFailure() << "no picture";
  for (int y = 0; y < 180; ++y)
    for (int x = 0; x < 320; ++x) {
      Colour wanted = kBlack;
      for (const auto& [area, colour] : areas)
        if (x >= area[0] && y >= area[1] && x < area[2] && y < area[3]) wanted = colour;
      if (const Colour got = At(picture, x, y); !Alike(got, wanted))
        return ::testing::AssertionFailure() << x << ", " << y << " is " << ::testing::PrintToString(got) << ", not "
                                             << ::testing::PrintToString(wanted);
    }
  return ::testing::AssertionSuccess();
}

Picture Played(const ParticleWallpaper& wallpaper) { return Player({.source = wallpaper.Save()}).picture(); }

// A particle at each of the places; `more` are further initializers, each with a comma before it.
std::string Still(const std::vector<std::string>& places, int size, const std::string& more = "") {
  json emitters = json::array();
  for (const std::string& place : places)
    emitters.push_back(With(kOneParticle["emitter"][0], R"("origin": ")" + place + "\""));
  const json sized{{"name", "sizerandom"}, {"min", size}, {"max", size}};
  return R"("emitter": )" + emitters.dump() + R"(, "initializer": [)" + kOneParticle["initializer"][0].dump() + ", " +
         sized.dump() + more + "]";
}

std::string Fixed(const std::string& initializer, const std::string& value) {
  return R"(, {"name": ")" + initializer + R"(", "min": ")" + value + R"(", "max": ")" + value + "\"}";
}

std::string Drawn(const std::string& renderer, const std::string& material = "plain") {
  return R"(, "material": "materials/)" + material + R"(.json", "renderer": [{)" + renderer + "}]";
}

// A texture that is read without a filter, from one letter for each texel.
TexFile Texels(int width, std::string_view letters) {
  std::string bytes;
  for (const char c : letters)
    for (const char channel : {'r', 'g', 'b', c}) bytes += c == channel || c == 'w' ? '\xff' : '\0';
  return {.flags = 3, .pictures = {{{width, static_cast<int>(letters.size()) / width, bytes}}}};
}

// Four frames in two rows: red, green, blue, white.
TexFile Sheet() {
  TexFile sheet = Texels(4, "rrggrrggbbwwbbww");
  sheet.flags |= 4;
  sheet.frames = Stamp("TEXS0003") + Words({4, 2, 2});
  const auto bits = [](float number) { return std::bit_cast<std::int32_t>(number); };
  for (int i = 0; i < 4; ++i)
    sheet.frames += Words({0, bits(1), bits(i % 2 * 2), bits(i / 2 * 2), bits(2), 0, 0, bits(2)});
  return sheet;
}

void AddTexture(ParticleWallpaper& wallpaper, const std::string& name, const TexFile& file) {
  wallpaper.folder.Write("materials/" + name + ".tex", file.Bytes());
  wallpaper.Material(name, R"("textures": [")" + name + "\"]");
}

TEST(Program, ShowsParticlesThroughTheWallpapersOwnShaderInItsFirstPicture) {
  ParticleWallpaper wallpaper;
  wallpaper.folder.Write("shaders/square.vert", R"(
attribute vec3 a_Position;
attribute vec4 a_TexCoordVec4;
attribute vec4 a_Color;
uniform mat4 g_ModelViewProjectionMatrix;
varying vec4 v_Color;
void main() {
	vec2 corner = (a_TexCoordVec4.xy * 2.0 - 1.0) * a_TexCoordVec4.w;
	gl_Position = mul(vec4(a_Position.xy + corner, a_Position.z, 1.0), g_ModelViewProjectionMatrix);
	v_Color = a_Color;
})");
  wallpaper.folder.Write("shaders/square.frag", "varying vec4 v_Color;\nvoid main() { gl_FragColor = v_Color; }");
  wallpaper.Material("square", R"("shader": "square")");
  const std::string squares = Drawn(R"("name": "sprite")", "square");
  wallpaper.Layer(Still({"0 0 0", "30 10 0"}, 10, Fixed("colorrandom", "255 102 0")) + squares,
                  R"("origin": "20 20 0", "instanceoverride": {"alpha": 0.5})");
  wallpaper.Layer(Still({"10 5 0"}, 10) + squares,
                  R"("origin": "120 10 0", "angles": "0 0 1.5707963", "scale": "2 3 1")");
  wallpaper.Layer(Still({}, 2, Fixed("colorrandom", "0 255 0")) + squares + R"(, "maxcount": 20000,
      "emitter": [{"name": "boxrandom", "rate": 0, "instantaneous": 30000, "distancemax": "19.45 14.45 0"}])",
                  R"("origin": "200 100 0")");
  // Born every 0.05 s and moved by 4 in that time, for half a second.
  wallpaper.Layer(Still({}, 4, Fixed("colorrandom", "0 0 255") + Fixed("velocityrandom", "80 0 0")) + squares +
                      R"(, "starttime": 0.49, "operator": [{"name": "movement"}],
                           "emitter": [{"name": "boxrandom", "rate": 20, "distancemax": 0}])",
                  R"("origin": "20 150 0")");

  const std::string folder = wallpaper.folder.path();
  OutputOf("XDG_CACHE_HOME=" + folder + "/cache XDG_STATE_HOME=" + folder + "/state " ZORVANE_PROGRAM " snapshot " +
           wallpaper.Save() + " " + folder + "/shown.png --size 320x180");
  EXPECT_TRUE(Shows(wallpapers::converted(folder, "shown.png", 320, 180), {{{15, 15, 25, 25}, {128, 51, 0}},
                                                                           {{45, 25, 55, 35}, {128, 51, 0}},
                                                                           {{90, 20, 120, 40}, kWhite},
                                                                           {{180, 85, 220, 115}, kGreen},
                                                                           {{22, 148, 62, 152}, kBlue}}));
}

TEST(Sprites, ShowTheirPictureTurnedStretchedAndFromASheet) {
  ParticleWallpaper wallpaper;
  AddTexture(wallpaper, "flag", Texels(2, "rgbw"));
  AddTexture(wallpaper, "tall", Texels(1, "rb"));
  AddTexture(wallpaper, "grey", {.format = 8, .flags = 3, .pictures = {{{1, 1, "\xcc\x80"}}}});
  AddTexture(wallpaper, "sheet", Sheet());

  const std::string sprite = R"("name": "sprite")";
  wallpaper.Layer(Still({"20 20 0"}, 20) + Drawn(sprite, "flag"));
  wallpaper.Layer(Still({"60 20 0"}, 10, Fixed("rotationrandom", "0 0 1.5707963")) + Drawn(sprite, "tall"));
  wallpaper.Layer(Still({"100 20 0"}, 20, Fixed("rotationrandom", "1.0471976 0 0")) + Drawn(sprite, "grey"));
  int y = 50;
  for (const char* velocity : {"30 0 0", "900 0 0", "1 0 0"})
    wallpaper.Layer(Still({"60 " + std::to_string(y += 20) + " 0"}, 8, Fixed("velocityrandom", velocity)) +
                    Drawn(R"("name": "spritetrail", "length": 0.1, "minlength": 1, "maxlength": 5)", "tall"));
  // Half of a long life lies behind them, and time all but stands still.
  const std::string middleAged = R"(, "starttime": 300)",
                    slow = R"("instanceoverride": {"rate": 0, "lifetime": 0.0006})";
  wallpaper.Layer(
      Still({"200 20 0"}, 20) + Drawn(sprite, "sheet") + middleAged + R"(, "sequencemultiplier": 1.25, "flags": 2)",
      slow);
  wallpaper.Layer(Still({"240 20 0"}, 20) + Drawn(sprite, "sheet") + middleAged + R"(, "sequencemultiplier": 2.25)",
                  slow);

  EXPECT_TRUE(Shows(Played(wallpaper), {{{10, 20, 20, 30}, kRed},
                                        {{20, 20, 30, 30}, kGreen},
                                        {{10, 10, 20, 20}, kBlue},
                                        {{20, 10, 30, 20}, kWhite},
                                        {{50, 15, 60, 25}, kRed},
                                        {{60, 15, 70, 25}, kBlue},
                                        {{90, 15, 110, 25}, {102, 102, 102}},
                                        {{36, 66, 60, 74}, kBlue},
                                        {{60, 66, 84, 74}, kRed},
                                        {{20, 86, 60, 94}, kBlue},
                                        {{60, 86, 100, 94}, kRed},
                                        {{52, 106, 60, 114}, kBlue},
                                        {{60, 106, 68, 114}, kRed},
                                        {{190, 10, 210, 30}, kBlue},
                                        {{230, 10, 250, 30}, {128, 128, 0}}}));
}

TEST(Sprites, FaceTheScreenOrStandUprightOrLieFixed) {
  ParticleWallpaper wallpaper;
  AddTexture(wallpaper, "tall", Texels(1, "rb"));
  const auto add = [&](const std::string& keys, const std::string& object) {
    wallpaper.Layer(Still({"0 0 0"}, 20) + Drawn(R"("name": "sprite", )" + keys, "tall"), object);
  };
  add(R"("orientation": "screen")", R"("origin": "40 40 0", "angles": "0 1 0")");
  add(R"("flags": 1)", R"("origin": "90 40 0", "angles": "0 0 1")");
  add(R"("orientation": "upright", "axis": "1 0 0")", R"("origin": "140 40 0")");
  add(R"("orientation": "fixed", "axis": "0 0.8660254 0.5")", R"("origin": "190 40 0")");
  add(R"("orientation": "fixed")", R"("origin": "240 40 0")");  // seen from its edge
  EXPECT_TRUE(Shows(Played(wallpaper), {{{30, 40, 50, 60}, kRed},
                                        {{30, 20, 50, 40}, kBlue},
                                        {{80, 40, 100, 60}, kRed},
                                        {{80, 20, 100, 40}, kBlue},
                                        {{140, 30, 160, 50}, kRed},
                                        {{120, 30, 140, 50}, kBlue},
                                        {{180, 40, 200, 50}, kRed},
                                        {{180, 30, 200, 40}, kBlue}}));
}

TEST(Sprites, ShrinkWithDistanceInAPerspectiveScene) {
  ParticleWallpaper wallpaper;
  wallpaper.document["general"].update({{"orthogonalprojection", nullptr}, {"fov", 90}, {"nearz", 0.1}, {"farz", 100}});
  wallpaper.document["camera"] = {{"eye", "9 0 0"}, {"center", "0 0 0"}, {"up", "0 1 0"}};
  wallpaper.Layer(Still({"0 0 0", "-9 0 -10"}, 4) + Drawn(R"("name": "sprite")"));
  EXPECT_TRUE(Shows(Played(wallpaper), {{{140, 70, 180, 110}, kWhite}, {{200, 80, 220, 100}, kWhite}}));
}

TEST(Ropes, RunThroughTheirParticlesBesideOtherRenderers) {
  ParticleWallpaper wallpaper;
  AddTexture(wallpaper, "tall", Texels(1, "rb"));
  wallpaper.Layer(Still({"20 30 0", "60 30 0", "100 30 0"}, 10) +
                  Drawn(R"("name": "rope", "uvsmoothing": false)", "tall"));
  wallpaper.Layer(Still({"20 80 0", "100 80 0"}, 10) + Drawn(R"("name": "rope"}, {"name": "sprite")"));
  wallpaper.Layer(Still({"150 30 0", "190 70 0"}, 10) +
                  Drawn(R"("name": "rope", "orientation": "fixed")"));  // from its edge
  EXPECT_TRUE(Shows(Played(wallpaper), {{{20, 25, 60, 35}, kRed},
                                        {{60, 25, 100, 35}, kBlue},
                                        {{15, 75, 105, 85}, kWhite},
                                        {{150, 30, 190, 70}, kBlack}}));
}

// One particle after the other flies from left to right, with three periods of half a second behind it.
TEST(RopeTrails, LieBehindTheirParticleWithTheirPicturesTopInFront) {
  ParticleWallpaper wallpaper;
  TexFile repeating = Texels(1, "rb");
  repeating.flags = 1;
  AddTexture(wallpaper, "tall", repeating);
  const std::tuple<int, int, const char*> trails[] = {
      {120, 30, R"("uvscale": 1)"}, {80, 12, R"("uvscale": 2.5)"}, {40, 12, R"("uvscale": 2.5, "uvscrolling": true)"}};
  for (const auto& [y, length, uv] : trails)
    wallpaper.Layer(
        R"("emitter": [{"name": "boxrandom", "rate": 0.3, "instantaneous": 1, "distancemax": 0}], "maxcount": 1,
        "initializer": [{"name": "lifetimerandom", "min": 7, "max": 7}, {"name": "sizerandom", "min": 10, "max": 10})" +
            Fixed("velocityrandom", "40 0 0") + R"(], "operator": [{"name": "movement"}])" +
            Drawn(R"("name": "ropetrail", "length": 2, "segments": 4, )" + std::string(uv), "tall"),
        R"("origin": "20 )" + std::to_string(y) + " 0\"");

  const auto isWrong = [&](const Picture& now, int head) {
    for (const auto& [y, length, uv] : trails)
      for (int back = -2; back < 64; ++back) {
        if ((back + 2) % length < 4) continue;  // where colours meet
        const Colour wanted = back < 0 || back >= 60 ? kBlack : back / length % 2 == 0 ? kRed : kBlue;
        if (!Alike(At(now, head - 1 - back, y), wanted)) return true;
      }
    return false;
  };
  int seen = 0;
  Player player({.source = wallpaper.Save()});
  EXPECT_TRUE(player.waitFor([&](const Picture& now) {
    int head = now.width;
    while (head > 0 && Alike(At(now, head - 1, 120), kBlack)) --head;
    if (head < 90) return false;  // it still grows
    if (isWrong(now, head)) ADD_FAILURE() << wallpapers::keep("trails", now, now);
    return HasFailure() || ++seen > 20;
  }));
}

// The same curve as the engine's own pieces, from the four points that it is handed.
constexpr char kGeometryStage[] = R"(
uniform mat4 g_ModelViewProjectionMatrix;
in vec4 v_Start;
in vec4 v_End;
in vec4 v_Before;
in vec4 v_After;
in vec4 v_Color;
in vec4 v_EndColor;
out vec4 gl_Position;
out vec2 v_TexCoord;
out vec4 v_Color;
[maxvertexcount(4 + TRAILSUBDIVISION * 2)]
void main() {
	vec3 p0 = IN[0].v_Start.xyz;
	vec3 p3 = IN[0].v_End.xyz;
	vec3 p1 = p0 + (p3 - IN[0].v_Before.xyz) * 0.15;
	vec3 p2 = p3 - (IN[0].v_After.xyz - p0) * 0.15;
	for (int i = 0; i < 4 + TRAILSUBDIVISION * 2; ++i) {
		float t = smoothstep(0.0, 1.0, float(i / 2) / float(TRAILSUBDIVISION + 1));
		vec3 a = mix(mix(p0, p1, t), mix(p1, p2, t), t);
		vec3 b = mix(mix(p1, p2, t), mix(p2, p3, t), t);
		float side = float(i - i / 2 * 2);
		vec3 aside = normalize(cross(vec3(0.0, 0.0, 1.0), b - a)) * IN[0].v_Start.w * (side * 2.0 - 1.0);
		PS_INPUT v;
		v.gl_Position = mul(vec4(mix(a, b, t) + aside, 1.0), g_ModelViewProjectionMatrix);
		v.v_TexCoord = vec2(side, t);
		v.v_Color = vec4(0.0, 1.0, 0.0, 1.0) * mix(IN[0].v_Color, IN[0].v_EndColor, t);
		OUT.Append(v);
	}
})";

TEST(Ropes, BendWithoutGapsAndLieTheSameWithAGeometryStage) {
  ParticleWallpaper wallpaper;
  wallpaper.Layer(Still({"30 30 0", "100 140 0", "180 40 0", "290 120 0"}, 12) +
                  Drawn(R"("name": "rope", "subdivision": 9)"));
  const Picture plain = Played(wallpaper);
  ASSERT_EQ(plain.width, 320);
  EXPECT_EQ(At(plain, 100, 144), kWhite);
  EXPECT_EQ(At(plain, 180, 35), kWhite);
  EXPECT_EQ(At(plain, 100, 149), kBlack);
  for (int x = 40; x < 280; ++x) {
    int edges = 0;
    for (int y = 1; y < 180; ++y) edges += At(plain, x, y) != At(plain, x, y - 1);
    ASSERT_EQ(edges, 2) << "in column " << x;
  }

  // The stage paints green, which shows that it ran. One that can't be translated is left out.
  for (const auto& [source, colour] : {std::pair(kGeometryStage, kGreen), {"no shader", kWhite}}) {
    wallpaper.folder.Write("shaders/genericropeparticle.geom", source);
    const Picture staged = Played(wallpaper);
    ASSERT_EQ(staged.width, 320);
    int wrong = 0;
    for (int y = 0; y < 180; ++y)
      for (int x = 0; x < 320; ++x) wrong += At(staged, x, y) != (At(plain, x, y) == kWhite ? colour : kBlack);
    EXPECT_LE(wrong, 10) << wallpapers::keep("rope", staged, plain);
  }
}

TEST(Particles, FollowThePointerUnderATurnedLayer) {
  ParticleWallpaper wallpaper;
  wallpaper.Layer(
      Still({}, 10, R"(, {"name": "lifetimerandom", "min": 0.3, "max": 0.3})") + Drawn(R"("name": "sprite")") +
          R"(, "controlpoint": [{"flags": 1}], "emitter": [{"name": "boxrandom", "rate": 30, "distancemax": 0}])",
      R"("origin": "100 50 0", "angles": "0 0 1.5707963", "scale": "2 2 2")");
  Player player({.source = wallpaper.Save()});
  player.picture();
  player.point(0.75, 1 / 3.0);
  EXPECT_TRUE(player.waitFor([](const Picture& now) -> bool { return Shows(now, {{{230, 110, 250, 130}, kWhite}}); }));
}

// A burst of one particle that is soon over, and a stream of them further up and to the right.
const std::string kBrief = Still({"20 20 0"}, 10, R"(, {"name": "lifetimerandom", "min": 0.3, "max": 0.3})");
const std::string kStream =
    kBrief + Drawn(R"("name": "sprite")") +
    R"(, "emitter": [{"name": "boxrandom", "rate": 30, "distancemax": 0, "origin": "60 30 0"}])";
const Areas kOnlyTheStream{{{55, 25, 65, 35}, kWhite}};

TEST(Particles, LetTheSceneRestUntilTheUserWantsSomeAgain) {
  ParticleWallpaper wallpaper;
  wallpaper.properties["amount"] = {{"type", "slider"}, {"value", 0}};
  AddTexture(wallpaper, "sheet", Sheet());
  wallpaper.Layer(kBrief + Drawn(R"("name": "sprite")", "sheet"));
  wallpaper.Layer(kStream, R"("instanceoverride": {"count": {"user": "amount", "value": 0}})");

  SetSceneOnDemandEnabled(true);
  Player player({.source = wallpaper.Save()});
  const auto comes = [&](const Areas& areas, bool rests) {
    return player.waitFor([&](const Picture& now) { return player.rests() == rests && Shows(now, areas); });
  };
  EXPECT_TRUE(comes({}, true));
  player.preview(R"({"amount": 1})");
  EXPECT_TRUE(comes(kOnlyTheStream, false));
  player.preview(R"({"amount": 0})");
  EXPECT_TRUE(comes({}, true));
  SetSceneOnDemandEnabled(false);
}

TEST(Particles, ObeyAScript) {
  const PatientScripts patient;
  ParticleWallpaper wallpaper;
  wallpaper.properties["verb"] = {{"type", "textinput"}, {"value", ""}};
  const json script = {{"value", true}, {"script", R"(export function applyUserProperties(changed) {
    const burst = thisScene.getLayer('1'), stream = thisScene.getLayer('2');
    if (changed.verb == 'stop') {
      stream.stop();
      burst.instance.lifetime = 1e6;
      burst.instance.colorn = new Vec3(1, 0, 0);
    }
    if (changed.verb == 'emit') burst.emitParticles(1);
    if (changed.verb == 'play' && burst.isPlaying() && !stream.isPlaying()) {
      burst.stop();
      stream.play();
    }
  })"}};
  wallpaper.Layer(kBrief + Drawn(R"("name": "sprite")"), R"("visible": )" + script.dump());
  wallpaper.Layer(kStream);

  Player player({.source = wallpaper.Save()});
  const std::pair<const char*, Areas> steps[] = {
      {"", kOnlyTheStream}, {"stop", {}}, {"emit", {{{15, 15, 25, 25}, kRed}}}, {"play", kOnlyTheStream}};
  for (const auto& step : steps) {
    if (*step.first) player.preview(json{{"verb", step.first}}.dump());
    ASSERT_TRUE(player.waitFor([&](const Picture& now) -> bool { return Shows(now, step.second); })) << step.first;
  }
}

TEST(Campfire, BurnsInTheUsersColour) {
  for (const auto& [choices, strong, weak] : {std::tuple("", 0, 2), {R"({"firecolor": "0.1 0.4 1"})", 2, 0}}) {
    LogCapture log;
    Player player({.source = ZORVANE_TESTS "/../Examples/campfire/project.json", .choices = choices});
    const Picture shown = player.picture();
    ASSERT_EQ(shown.width, 320) << player.problem();
    Colour flame{};
    for (int y = 50; y < 70; ++y)
      for (int x = 150; x < 170; ++x)
        for (int c = 0; c < 3; ++c) flame[c] += At(shown, x, y)[c];
    EXPECT_GT(flame[strong], 400 * 120) << choices;
    EXPECT_GT(flame[strong], flame[weak] * 1.3) << choices;
    for (const std::string& line : log.Take()) EXPECT_FALSE(line.starts_with("1 ")) << line;
  }
}

}  // namespace
}  // namespace zadaradud::testing
