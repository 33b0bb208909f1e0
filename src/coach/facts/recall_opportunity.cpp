/*
 * Looks for marks that say a recall is worthwhile and, if there is one, puts the player's own
 * numbers beside it. recall_local_state gathers the places where a mark may stand and rules out
 * players who can't act on it; evaluate_recall_opportunity relies on its answer and adds no test
 * of its own. Support players have further marks that are ignored for other roles.
 */
#include "coach/facts/recall_opportunity.hpp"
#include <algorithm>
#include "base/core/text.hpp"

namespace tarnivel::coach {

namespace {

// These count for each known role; the second list is read for supports in addition.
constexpr std::string_view shop_reasons[] = {
    "canBuyKeyItem",    "can_buy_key_item", "keyItemReady",       "key_item_ready", "itemSpikeReady",
    "item_spike_ready", "recallValueReady", "recall_value_ready", "recallReady",    "recall_ready",
    "needShop",         "need_shop",        "componentReady",     "component_ready"};
constexpr std::string_view support_reasons[] = {
    "canReset",       "can_reset",        "recallReady",       "recall_ready",        "itemSpike",
    "item_spike",     "componentReady",   "component_ready",   "supportItemUpgrade",  "support_item_upgrade",
    "wardQuestReady", "ward_quest_ready", "controlWardRefill", "control_ward_refill", "objectiveReset",
    "objective_reset"};

// A flag is tried first, then a number above zero, then a word: " Ready " counts after trimming
// and lower-casing. A missing value, or a word outside the list, is no.
bool is_truthy(const Json& value) {
    if (auto flag = value.as_bool()) return *flag;
    if (auto number = value.as_f64()) return *number > 0;
    constexpr std::string_view yes[] = {"1", "y", "yes", "low", "true", "ready"};
    return std::ranges::find(yes, to_lower(trim(value.as_text().value_or("")))) != std::end(yes);
}

// One mark in one place is enough, and a false mark elsewhere doesn't cancel it. The pointers are
// followed unchecked, so none may be null.
bool has_reason(std::initializer_list<const Json*> places, bool is_support) {
    return std::ranges::any_of(places, [&](const Json* place) {
        auto is_marked = [&](std::string_view key) { return is_truthy((*place)[key]); };
        return std::ranges::any_of(shop_reasons, is_marked) ||
               (is_support && std::ranges::any_of(support_reasons, is_marked));
    });
}

}

bool recall_local_state(MatchRole role, const LiveMatch& match, const Json& context) {
    const LivePlayer* me = match.me();
    // A player who isn't found in the match doesn't end the search, since the active player's data
    // or the context may still hold a mark.
    if (role == MatchRole::unknown || (me && me->dead == true) || match.own.health_share() == 0.0) return false;
    // Takes the place of the missing record, because has_reason needs something to point to.
    static const Json nobody;
    return has_reason({&match.told()["activePlayer"], me ? me->record : &nobody, &context["localState"],
                       &context["local_state"], &context["context"]["localState"], &context["context"]["local_state"]},
                      role == MatchRole::support);
}

Json evaluate_recall_opportunity(MatchRole role, const LiveMatch& match, const Json& context) {
    if (!recall_local_state(role, match, context)) return {};
    return Json::object({{"cause", "explicit"},
                         {"explicitShop", true},
                         {"healthRatio", match.own.health_share()},
                         {"manaRatio", match.own.resource_type == "MANA" ? match.own.resource_share() : std::nullopt},
                         {"currentGold", match.own.gold},
                         {"explicitSupplyNeed", true}});
}

}
