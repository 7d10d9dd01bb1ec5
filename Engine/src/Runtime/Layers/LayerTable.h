// One record per layer, in a row for the frames that walk over all of them.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "Utils/StringMap.h"

namespace zadaradud {

template <class Record>
struct LayerTable {
  std::vector<Record> all;
  StringMap<std::size_t> places;

  Record& Set(std::string layer, Record record) {
    const auto [place, isNew] = places.try_emplace(std::move(layer), all.size());
    if (isNew) return all.emplace_back(std::move(record));
    return all[place->second] = std::move(record);
  }
  const Record* At(std::string_view layer) const {
    const std::size_t* place = Find(places, layer);
    return place ? &all[*place] : nullptr;
  }
  Record* At(std::string_view layer) { return const_cast<Record*>(std::as_const(*this).At(layer)); }
  // The others keep their order.
  void Erase(std::string_view layer) {
    const auto found = places.find(layer);
    if (found == places.end()) return;
    const std::size_t gone = found->second;
    places.erase(found);
    all.erase(all.begin() + static_cast<std::ptrdiff_t>(gone));
    if (gone == all.size()) return;
    for (auto& [name, place] : places)
      if (place > gone) --place;
  }
};

}  // namespace zadaradud
