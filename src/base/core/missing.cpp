#include "base/core/missing.hpp"
#include <algorithm>

namespace tarnivel {

// Filled before main runs, from the initialisers of many files; hence a function's static.
static std::vector<std::string_view>& registered() {
    static std::vector<std::string_view> names;
    return names;
}

std::vector<std::string_view> missing_functions() {
    std::vector<std::string_view> names = registered();
    std::ranges::sort(names);
    return names;
}

bool detail::register_missing(std::string_view name) {
    registered().push_back(name);
    return true;
}

}
