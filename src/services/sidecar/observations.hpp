#pragma once
#include <span>
#include <vector>
#include "base/core/json.hpp"

namespace tarnivel::sidecar {

// The health, from 0 to 1, of those health bars that were surely recognised
std::vector<double> confident_hp_ratios(std::span<const Json> observations);

}
