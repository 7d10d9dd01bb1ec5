// Fonts for tests: installed ones, and the same with other tables.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <map>
#include <string>
#include <string_view>
#include <utility>

#include "Scene/Text/Fonts/SceneFonts.h"
#include "Scene/Text/TextLayerState.h"
#include "Utils/Testing.h"

namespace zadaradud::testing {

using FontTables = std::map<std::string, std::string>;

inline std::string FontBytes(std::string_view family) { return ReadFile(ResolveInstalledFamily(family).path); }

// Sixteen bits each, the high byte first.
inline std::string FontWords(std::initializer_list<std::size_t> words) {
  std::string bytes;
  for (const std::size_t word : words) bytes += {static_cast<char>(word >> 8), static_cast<char>(word)};
  return bytes;
}

inline FontTables TablesOf(const std::string& font) {
  const auto number = [&font](std::size_t at, int bytes) {
    std::size_t value = 0;
    while (bytes-- > 0) value = value << 8 | static_cast<std::uint8_t>(font.at(at++));
    return value;
  };
  FontTables tables;
  for (std::size_t at = 12; at < 12 + 16 * number(4, 2); at += 16)
    tables[font.substr(at, 4)] = font.substr(number(at + 8, 4), number(at + 12, 4));
  return tables;
}

inline std::string FontOf(const FontTables& tables) {
  std::string directory = (tables.contains("CFF ") ? "OTTO" : FontWords({1, 0})) + FontWords({tables.size(), 0, 0, 0});
  std::string contents;
  for (const auto& [tag, table] : tables) {
    const std::size_t offset = 12 + 16 * tables.size() + contents.size();
    directory += tag + FontWords({0, 0, offset >> 16, offset, table.size() >> 16, table.size()});
    contents += table + std::string(-table.size() % 4, '\0');
  }
  return directory + contents;
}

// Its glyphs are more than a hundred times as large as they should be.
inline std::string FontOfSixteenUnits() {
  FontTables tables = TablesOf(FontBytes("Liberation Sans"));
  tables["head"].replace(18, 2, FontWords({16}));
  return FontOf(tables);
}

// Its "O" is a red O with a blue I drawn over it.
inline std::string FontOfColourLayers() {
  constexpr std::size_t kO = 50, kI = 44;
  FontTables tables = TablesOf(FontBytes("Liberation Sans"));
  tables["COLR"] = FontWords({0, 1, 0, 14, 0, 20, 2, kO, 0, 2, kO, 0, kI, 1});
  tables["CPAL"] = FontWords({0, 2, 1, 2, 0, 14, 0, 0x0000, 0xFFFF, 0xFF00, 0x00FF});
  return FontOf(tables);
}

inline TextLayerState TextIn(std::string font, std::string text, float pointSize = 12) {
  TextLayerState state;
  state.fontData = SharedFontData(std::move(font));
  state.text = std::move(text);
  state.pointSize = pointSize;
  return state;
}

inline TextLayerState PlainText(std::string text, float pointSize = 12) {
  return TextIn({}, std::move(text), pointSize);
}

}  // namespace zadaradud::testing
