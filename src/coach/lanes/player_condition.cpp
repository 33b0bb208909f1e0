/*
 * Judges whether a player's resource allows a fight. own_readiness starts from the resource type
 * the game reports for the local player and falls back on the champion's usual type when that is
 * empty; the other two functions look at the champion alone.
 */
#include "coach/lanes/player_condition.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "coach/context/runtime_mechanics.hpp"

namespace tarnivel::coach {

Answer usual_resource(const LivePlayer& player) {
    const auto type = champion_resource_type(player.champion);
    return type && *type != "MANA" ? Answer::yes : Answer::unknown;
}

bool needs_mana(const LivePlayer& player) { return champion_resource_type(player.champion) == "MANA"; }

SelfReadiness own_readiness(const LiveMatch& match) {
    SelfReadiness readiness{.hp_ratio = match.own.health_share()};
    const std::string type = ascii_upper(match.own.resource_type);
    const bool has_mana = type.empty() ? match.me() && needs_mana(*match.me()) : type == "MANA";
    if (has_mana) {
        // A share of exactly 0.3 is enough. When the bar can't be read, the resource keeps its
        // default.
        if (const auto mana = match.own.resource_share()) readiness.resource = answer_of(*mana >= enough_resource);
    } else if (type.empty()) {
        readiness.resource = match.me() ? usual_resource(*match.me()) : Answer::unknown;
    } else if (one_of(type, {"NONE", "FURY", "RAGE", "HEAT", "WIND", "ENERGY", "FEROCITY", "BLOOD_WELL", "BATTLEFURY",
                             "DRAGONFURY", "GNARFURY", "BLOODWELL", "SHIELD", "AMMO", "MOONLIGHT", "OTHER"})) {
        readiness.resource = Answer::yes;
    }
    return readiness;
}

}
