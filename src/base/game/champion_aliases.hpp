#pragma once
#include <string>
#include <string_view>
#include <vector>

namespace tarnivel {

// All that players may call the champion with this key, in all languages, in the order of the bytes
const std::vector<std::string>& champion_aliases(std::string_view key);

}
