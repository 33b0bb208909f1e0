#include "coach/reminders/packs/similar_triggers.hpp"
#include <algorithm>
#include <cmath>
#include <optional>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"

namespace tarnivel::coach {

namespace {

using Kind = TriggerSignature::Kind;

constexpr double opening_ends_at = 95, nearby_times = 45, nearby_levels = 1;  // seconds, seconds, levels

std::string joined(const Json& condition, Keys fields) {
    std::vector<std::string> texts;
    for (const std::string_view field : fields) texts.emplace_back(text_of(condition[field]));
    return join(texts, ":");
}

std::optional<TriggerSignature> signature_of(const Json& condition) {
    const std::string_view kind = text_of(condition["kind"]);
    const auto value = condition["value"].as_f64();
    if (kind == "opening_once") return TriggerSignature{Kind::opening_once};
    if (kind == "at_time" && value) return TriggerSignature{Kind::at_time, *value};
    if (kind == "stat" && value && text_of(condition["metric"]) == "level")
        return TriggerSignature{Kind::level, *value};
    if (const std::string_view objective = text_of(condition["objective"]);
        kind == "objective_spawn" && !objective.empty())
        return TriggerSignature{Kind::objective_spawn, 0, std::string(objective)};
    if (kind == "event" && !text_of(condition["event"]).empty())
        return TriggerSignature{Kind::event, 0,
                                joined(condition, {"event", "team", "byTeam", "structureTeam", "structureLane",
                                                   "turretTier", "dragonType"})};
    if (const auto item = condition["itemId"].as_u64(); kind == "item" && item)
        return TriggerSignature{Kind::item, 0, joined(condition, {"team", "position"}) + ":" + std::to_string(*item)};
    return {};
}

// What the two rules say of one kind of moment
struct Pair {
    std::vector<TriggerSignature> a, b;

    Pair(const Pair& all, Kind kind) : a(all.a), b(all.b) {
        for (auto* signatures : {&a, &b})
            std::erase_if(*signatures, [&](const TriggerSignature& one) { return one.kind != kind; });
    }
    Pair(std::vector<TriggerSignature> of_a, std::vector<TriggerSignature> of_b)
        : a(std::move(of_a)), b(std::move(of_b)) {}

    bool both() const { return !a.empty() && !b.empty(); }
    bool none() const { return a.empty() && b.empty(); }
    bool any(const auto& holds) const {
        return std::ranges::any_of(a, [&](const auto& one) {
            return std::ranges::any_of(b, [&](const auto& other) { return holds(one, other); });
        });
    }
    bool lie_within(double distance) const {
        return any([&](const auto& one, const auto& other) { return std::abs(one.number - other.number) <= distance; });
    }
};

bool opens(const std::vector<TriggerSignature>& times) {
    return std::ranges::any_of(times, [](const auto& time) { return time.number <= opening_ends_at; });
}

// One wants a champion in a team, the other wants it not to be there.
bool rosters_contradict(const Json& a, const Json& b) {
    return text_of(a["kind"]) == "roster" && text_of(b["kind"]) == "roster" && a["team"] == b["team"] &&
           a["championKey"].is_text() && a["championKey"] == b["championKey"] &&
           (a["present"].as_bool() == false) != (b["present"].as_bool() == false);
}

}

std::vector<TriggerSignature> trigger_signatures(const Json& rule) {
    std::vector<TriggerSignature> signatures;
    for (const Json& condition : rule["conditions"].items())
        if (auto signature = signature_of(condition)) signatures.push_back(std::move(*signature));
    return signatures;
}

std::span<const Json> conjunctive_conditions(const Json& rule) {
    if (rule.contains("conditionLogic") || text_of(rule["op"]) == "or") return {};
    return rule["conditions"].items();
}

bool triggers_compatible(const Json& a, const Json& b) {
    const Pair all(trigger_signatures(a), trigger_signatures(b));
    const Pair openings(all, Kind::opening_once), times(all, Kind::at_time), levels(all, Kind::level);
    if (openings.both()) return true;
    if (!openings.none()) {
        const auto& others = openings.a.empty() ? times.a : times.b;
        if (!others.empty()) return opens(others);
    }
    if (times.both() && !times.lie_within(nearby_times)) return false;
    for (const Kind kind : {Kind::objective_spawn, Kind::event, Kind::item})
        if (const Pair pair(all, kind); pair.both() && !pair.any(std::equal_to())) return false;
    if (levels.both() && times.none() && !levels.lie_within(nearby_levels)) return false;
    return std::ranges::none_of(conjunctive_conditions(a), [&](const Json& one) {
        return std::ranges::any_of(conjunctive_conditions(b),
                                   [&](const Json& other) { return rosters_contradict(one, other); });
    });
}

}
