#pragma once
#include <algorithm>

namespace tarnivel {

// In order, and each only once
void sort_and_unite(auto& list) {
    std::ranges::sort(list);
    const auto repeated = std::ranges::unique(list);
    list.erase(repeated.begin(), repeated.end());
}

}
