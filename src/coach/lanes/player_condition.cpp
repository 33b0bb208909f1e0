#include "coach/lanes/player_condition.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/player_champion.hpp"
#include "coach/context/runtime_mechanics.hpp"
#include "coach/lanes/lane_players.hpp"

namespace tarnivel::coach {

namespace {

const Json& stats_of(const Json& player) {
    const Json* stats = player.find("championStats");
    return stats ? *stats : player;
}

std::optional<double> first_amount(const Json& stats, Keys keys) {
    for (std::string_view key : keys)
        if (const auto amount = stats[key].as_f64(); amount && *amount >= 0) return amount;
    return {};
}

std::optional<double> part_of(std::optional<double> amount, std::optional<double> most) {
    return amount && most && *most > 0 && *amount <= *most ? std::optional(*amount / *most) : std::nullopt;
}

// "MANA", another one that the game knows, or nothing. What the game says of the player goes first.
std::optional<std::string> resource_type_of(const Json& player, std::string_view champion) {
    const auto told = stats_of(player)["resourceType"].as_text();
    if (!told) {
        const auto usual = champion_resource_type(champion);
        return usual ? std::optional(std::string(*usual)) : std::nullopt;
    }
    std::string type = ascii_upper(*told);
    const bool is_known =
        one_of(type, {"MANA", "NONE", "FURY", "RAGE", "HEAT", "WIND", "ENERGY", "FEROCITY", "BLOOD_WELL", "BATTLEFURY",
                      "DRAGONFURY", "GNARFURY", "BLOODWELL", "SHIELD", "AMMO", "MOONLIGHT", "OTHER"});
    return is_known ? std::optional(std::move(type)) : std::nullopt;
}

}

std::optional<double> live_health_ratio(const Json& player) {
    const Json& stats = stats_of(player);
    return part_of(first_amount(stats, {"currentHealth"}), first_amount(stats, {"maxHealth"}));
}

std::optional<std::uint64_t> player_level(const Json& player) {
    constexpr std::uint64_t highest = 18;
    const auto level = player["level"].as_u64();
    return level && *level >= 1 && *level <= highest ? level : std::nullopt;
}

std::optional<std::uint64_t> completed_item_count(const Json& player) {
    return player_item_mechanics(player)["completedCount"].as_u64();
}

bool has_teleport_spell(const Json& player) {
    const Json& spells = player["summonerSpells"];
    return has_teleport(player) || ascii_equal(text_of(spells["summonerSpellOne"]["displayName"]), "teleport") ||
           ascii_equal(text_of(spells["summonerSpellTwo"]["displayName"]), "teleport");
}

Answer mana_sufficient(const Json& player, std::string_view champion) {
    const auto type = resource_type_of(player, champion);
    if (!type) return Answer::unknown;
    if (*type != "MANA") return Answer::yes;
    const Json& stats = stats_of(player);
    const auto mana =
        part_of(first_amount(stats, {"resourceValue", "currentMana"}), first_amount(stats, {"resourceMax", "maxMana"}));
    return !mana ? Answer::unknown : *mana >= enough_resource ? Answer::yes : Answer::no;
}

bool needs_mana(const Json& player, std::string_view champion) { return resource_type_of(player, champion) == "MANA"; }

SelfReadiness active_player_mana(const Json& snapshot, const Json& player) {
    const Json& active = snapshot["activePlayer"];
    const std::string_view own = champion_name_from_json(player);
    const std::string_view champion = own.empty() ? champion_name_from_json(active) : own;
    SelfReadiness readiness{.hp_ratio = live_health_ratio(active), .resource = mana_sufficient(active, champion)};
    if (!readiness.hp_ratio) readiness.hp_ratio = live_health_ratio(player);
    // A resource that nobody knows isn't looked up elsewhere.
    const bool is_strange = stats_of(active)["resourceType"].is_text() && !resource_type_of(active, champion);
    if (readiness.resource == Answer::unknown && !is_strange) readiness.resource = mana_sufficient(player, champion);
    return readiness;
}

}
