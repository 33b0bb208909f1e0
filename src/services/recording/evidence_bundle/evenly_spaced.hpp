#pragma once
#include <cstddef>
#include <utility>
#include <vector>

namespace tarnivel::recording {

// So many at most, with the first and the last; of one the last
template <class T>
std::vector<T> evenly_spaced_pick(std::vector<T> items, std::size_t count) {
    if (count >= items.size()) return items;
    std::vector<T> picked;
    for (std::size_t i = 0; i < count; ++i)
        picked.push_back(std::move(items[count == 1 ? items.size() - 1 : i * (items.size() - 1) / (count - 1)]));
    return picked;
}

}
