#include "Scene/ColourUnseenEdges.h"

#include <gtest/gtest.h>

#include <array>
#include <vector>

namespace zadaradud {
namespace {

using Pixel = std::array<std::uint8_t, 4>;

TEST(ColourUnseenEdges, GivesWhatIsLeftOverTheColourBesideIt) {
  const Pixel none{}, white{255, 255, 255, 0}, kept{9, 8, 7, 0}, red{200, 0, 0, 255}, faint{0, 0, 100, 85};
  std::vector<Pixel> picture{red,   none,  none,  none,  //
                             faint, white, white, none,  //
                             none,  kept,  none,  none};
  ColourUnseenEdges(picture.front().data(), 4, 3);
  const Pixel mostlyRed{171, 0, 14, 0}, mixed{150, 0, 25, 0}, blue{0, 0, 100, 0};
  EXPECT_EQ(picture,
            (std::vector<Pixel>{red, mostlyRed, none, none, faint, mixed, white, none, blue, kept, none, none}));
}

}  // namespace
}  // namespace zadaradud
