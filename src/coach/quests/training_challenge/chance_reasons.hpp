#pragma once
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"

// Why the coach saw a chance, from the evidence of his advice; in Chinese, like all records of training.
namespace tarnivel::coach {

struct ChanceReasons {
    std::string summary;               // the first two, as a sentence
    std::vector<std::string> reasons;  // one to four
};
ChanceReasons gank_chance_reasons(const Json& evidence, std::string_view lane, bool is_counter_gank);
ChanceReasons resource_chance_reasons(const Json& evidence, std::string_view objective_key);

std::string_view objective_type_of_key(std::string_view objective_key);  // "dragon", …; "neutral_objective"
std::string_view objective_label_zh(std::string_view objective_type);

}
