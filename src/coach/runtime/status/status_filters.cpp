/*
 * Decides whether a status is worth the player's attention or merely tells him to look after
 * himself. The tone is judged first: "go" passes, and "danger" passes unless it warns of his own
 * low health without a threat gate. Other tones are held back when the copy is about his health or
 * mana, and a recall or supply check needs a moment that evaluate_recall_opportunity accepts.
 * Nothing is changed or remembered here.
 */
#include "coach/runtime/status/status_filters.hpp"
#include <algorithm>
#include <span>
#include "coach/context/status_bubble.hpp"
#include "coach/facts/recall_opportunity.hpp"
#include "coach/speech/decision_copy.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::string_view survival_gates[] = {"self_health", "low_self_health", "exposed_survival_risk",
                                               "observed_local_survival_risk"};
constexpr std::string_view resource_gates[] = {"low_mana", "mana_low", "self_resource"};

bool is_among(const Json& gate, std::span<const std::string_view> gates) {
    return std::ranges::find(gates, gate.as_text().value_or("")) != gates.end();
}

// Danger that is only the player's own low health; the enemies are no greater threat than before.
bool only_warns_of_low_health(std::string_view state_key, std::string_view action, const Json& decision) {
    const auto gates = decision["blockedGates"].items();
    const bool low_health = state_key.contains("low_health");
    const bool about_lane = low_health || action == "trade" || action == "push_lane" || action == "back_off";
    const bool about_survival =
        low_health || std::ranges::any_of(gates, [](const Json& gate) { return is_among(gate, survival_gates); });
    // Gates that aren't text are skipped, and an empty list passes this test. For the action
    // "trade", the gates self_health and low_mana hold the warning back unless has_threat_gate
    // finds a threat. With low_mana alone and no low_health in the state key, about_survival is
    // false and the warning is let through.
    const bool only_about_self = std::ranges::all_of(gates, [](const Json& gate) {
        return !gate.is_text() || is_among(gate, survival_gates) || is_among(gate, resource_gates);
    });
    return about_lane && about_survival && only_about_self && !has_threat_gate(decision);
}

}

bool passive_supply_allows(const Json& status, const LiveMatch& match, MatchRole role) {
    const Json& bubble = status_bubble_of(status);
    const Json& decision = role_decision_of(bubble["evidence"]);
    const std::string_view action = decision["action"].as_text().value_or("");
    // A tone in the bubble hides statusTone even when it isn't text; such a status goes on to the
    // checks for the calmer tones.
    const auto tone = (bubble.contains("tone") ? bubble["tone"] : status["statusTone"]).as_text();
    if (tone == "go") return true;
    if (tone == "danger") return !only_warns_of_low_health(bubble["stateKey"].as_text().value_or(""), action, decision);

    const std::string_view copy_id = bubble["copyId"].as_text().value_or("");
    const auto label = bubble["label"].as_text();
    if (copy_id.contains(".blocked.self_health.") || copy_id.contains(".blocked.self_resource.") ||
        label == "先留蓝量" || label == "先稳住血量")
        return false;
    if (action != "recall" && action != "supply_check") return true;
    return !evaluate_recall_opportunity(role, match).is_null();
}

}
