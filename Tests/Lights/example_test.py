"""Examples/moonlit-hall."""
import os
import subprocess
import unittest

from stage import Stage

HALL = os.path.join(os.path.dirname(os.path.abspath(__file__)), "../../Examples/moonlit-hall")
WIDTH, HEIGHT, BLOCK = 480, 270, 30


def blocks(colour_at):
    def mean(x, y): return [sum(parts) / BLOCK ** 2 for parts in
                            zip(*(colour_at(x + i, y + j) for i in range(BLOCK) for j in range(BLOCK)))]
    return [part for y in range(0, HEIGHT, BLOCK) for x in range(0, WIDTH, BLOCK) for part in mean(x, y)]


class Example(Stage):
    def test_it_looks_like_its_preview_and_its_lantern_takes_the_users_colour(self):
        picture = self.play(HALL, size=(WIDTH, HEIGHT))
        self.assertEqual((self.state["shadows"], self.state["volumetrics"]), (2, 2))
        preview = subprocess.run(["convert", HALL + "/preview.jpg", "-resize", f"{WIDTH}x{HEIGHT}", "-depth", "8", "rgb:-"],
                                 stdout=subprocess.PIPE, check=True).stdout
        expected = blocks(lambda x, y: preview[3 * (y * WIDTH + x):3 * (y * WIDTH + x) + 3])
        differences = [abs(a - b) for a, b in zip(blocks(lambda x, y: picture[x, y]), expected)]
        self.assertLess(sum(differences) / len(differences), 5)  # the lantern swings

        column = 358, 130
        self.assertGreater(picture[column][0], picture[column][1] + 40)
        self.preview(lantern=(0.1, 1, 0.3))
        self.until(lambda picture: picture[column][1] > picture[column][0] + 40)


if __name__ == "__main__":
    unittest.main()
