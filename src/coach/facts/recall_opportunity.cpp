#include "coach/facts/recall_opportunity.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/text.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::string_view roles[] = {"TOP", "MID", "ADC", "JUNGLE", "SUPPORT"};
constexpr std::string_view shop_reasons[] = {
    "canBuyKeyItem",    "can_buy_key_item", "keyItemReady",       "key_item_ready", "itemSpikeReady",
    "item_spike_ready", "recallValueReady", "recall_value_ready", "recallReady",    "recall_ready",
    "needShop",         "need_shop",        "componentReady",     "component_ready"};
constexpr std::string_view support_reasons[] = {
    "canReset",       "can_reset",        "recallReady",       "recall_ready",        "itemSpike",
    "item_spike",     "componentReady",   "component_ready",   "supportItemUpgrade",  "support_item_upgrade",
    "wardQuestReady", "ward_quest_ready", "controlWardRefill", "control_ward_refill", "objectiveReset",
    "objective_reset"};

bool is_truthy(const Json& value) {
    if (auto flag = value.as_bool()) return *flag;
    if (auto number = value.as_f64()) return *number > 0;
    constexpr std::string_view yes[] = {"1", "y", "yes", "low", "true", "ready"};
    return std::ranges::find(yes, to_lower(trim(value.as_text().value_or("")))) != std::end(yes);
}

bool has_reason(std::initializer_list<const Json*> places, bool is_support) {
    return std::ranges::any_of(places, [&](const Json* place) {
        auto is_marked = [&](std::string_view key) { return is_truthy((*place)[key]); };
        return std::ranges::any_of(shop_reasons, is_marked) ||
               (is_support && std::ranges::any_of(support_reasons, is_marked));
    });
}

std::optional<double> champion_stat_ratio(const Json& player, std::string_view current, std::string_view most) {
    for (const Json* place : {&player["championStats"], &player}) {
        const double value = (*place)[current].as_f64().value_or(-1), limit = (*place)[most].as_f64().value_or(0);
        if (std::isfinite(value) && value >= 0 && std::isfinite(limit) && limit > 0)
            return std::min(value / limit, 1.0);
    }
    return {};
}

std::optional<double> mana_ratio(const Json& player) {
    const Json* type = player["championStats"].find("resourceType");
    const auto name = (type ? *type : player["resourceType"]).as_text();
    if (name && !ascii_equal(*name, "MANA")) return {};
    const auto mana = champion_stat_ratio(player, "currentMana", "maxMana");
    return mana || !name ? mana : champion_stat_ratio(player, "resourceValue", "resourceMax");
}

std::optional<double> gold_of(const Json& player) {
    const auto gold = player["currentGold"].as_f64();
    return gold && std::isfinite(*gold) && *gold >= 0 ? gold : std::nullopt;
}

// What the game says of the active player comes first.
template <class Read>
std::optional<double> first_of(const Json& active, const Json& player, Read read) {
    const std::optional<double> found = read(active);
    return found ? found : read(player);
}

std::optional<double> health_ratio(const Json& player) {
    return champion_stat_ratio(player, "currentHealth", "maxHealth");
}

bool is_dead(const Json& player) { return player["isDead"].as_bool() == true || player["dead"].as_bool() == true; }

}

bool recall_local_state(std::string_view role, const Json& snapshot, const Json& player, const Json& context) {
    const std::string name = to_upper(trim(role));
    const Json& active = snapshot["activePlayer"];
    if (std::ranges::find(roles, name) == std::end(roles) || is_dead(active) || is_dead(player) ||
        first_of(active, player, health_ratio) == 0.0)
        return false;
    return has_reason({&active, &player, &context["localState"], &context["local_state"],
                       &context["context"]["localState"], &context["context"]["local_state"]},
                      name == "SUPPORT");
}

Json evaluate_recall_opportunity(std::string_view role, const Json& snapshot, const Json& player, const Json& context) {
    const Json& active = snapshot["activePlayer"];
    if (!recall_local_state(role, snapshot, player, context) ||
        !has_reason(
            {&active, &player, &context["localState"], &context["local_state"], &context["context"]["localState"]},
            role == "SUPPORT"))
        return {};
    return Json::object({{"cause", "explicit"},
                         {"explicitShop", true},
                         {"healthRatio", first_of(active, player, health_ratio)},
                         {"manaRatio", first_of(active, player, mana_ratio)},
                         {"currentGold", first_of(active, player, gold_of)},
                         {"explicitSupplyNeed", true}});
}

}
