#pragma once
#include <map>
#include <string>
#include <utility>
#include <vector>

namespace tarnivel::coach {

// Each value times the weight, in the order of the names.
inline std::vector<std::pair<std::string, double>> weighted_values(const std::map<std::string, double>& values,
                                                                   double weight) {
    std::vector<std::pair<std::string, double>> weighted(values.begin(), values.end());
    for (auto& [name, value] : weighted) value *= weight;
    return weighted;
}

}
