#pragma once
#include <optional>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// A player and what happens to him: "对面打野死亡", "我等级达到6", "敌方辅助购买「…」"
std::optional<Json> parse_subject_condition_phrase(std::string_view phrase);

// Several players of one side, such as "我方上单和中单", as a difference between teams names them
std::optional<Json> parse_side_list(std::string_view text, std::string_view team);

std::optional<std::string_view> dragon_type_of_name(std::string_view name);

// "敌方下路…" is two players. Gives the phrase about each, with who it is; nothing for other phrases.
struct PlayerPhrase {
    std::string player, phrase;
};
std::vector<PlayerPhrase> split_bottom_lane_subject(std::string_view phrase);

}
