// What a part of the runtime context hands over when it is asked to save a layer: calls that put the records back.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "Utils/StringMap.h"

namespace zadaradud {

using LayerRestorers = std::vector<std::function<void()>>;

// Adds a call that gives the table a copy of what it holds for the layer now, if anything. The table outlives the call.
template <class Record>
void SaveRecord(StringMap<Record>& table, std::string_view layer, LayerRestorers& restorers) {
  if (const Record* record = Find(table, layer))
    restorers.push_back([&table, name = std::string(layer), saved = *record] { table.insert_or_assign(name, saved); });
}

}  // namespace zadaradud
