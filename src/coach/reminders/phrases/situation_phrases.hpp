#pragma once
#include <optional>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// Whom a phrase begins with: "敌方打野…", "对位…", "我…". Without anybody it is about the player.
struct PhraseSubject {
    std::string_view team, position;  // as conditions name them
    std::string_view rest;
};
std::optional<PhraseSubject> parse_team_subject_phrase(std::string_view text);

// Who is alive, near, or in a team: "我方活着的人比对方多至少2人", "我身边看得到的敌方至少3人", "敌方打野存活"
std::optional<Json> parse_situation_phrase(std::string_view phrase);

std::optional<Json> parse_respawn_phrase(std::string_view phrase);  // "敌方至少2人10秒内复活"

}
