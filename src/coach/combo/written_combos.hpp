#pragma once
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"

// The combos that come with the program.
namespace tarnivel::coach {

// The actions of a champion's own combo; empty when we have none
std::vector<std::string> reference_combo(std::string_view champion, bool with_r);
bool has_reference_combo(std::string_view champion);  // and what is needed to reckon with it
// Further ones: [{category: "short" or "skills", level: from which it can be played, actions: ["Q", …]}]
const Json& other_combos(std::string_view champion);

}
