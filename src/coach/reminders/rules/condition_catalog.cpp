/*
 * Answers questions about kinds of conditions from the catalog document and two smaller resources.
 * A condition's kind picks its row, and the row gives the allowed words, the bounds of numbers and
 * the traits of the kind. Tables are built at first use and kept for the whole run, so the
 * references and views handed out stay valid.
 */
#include "coach/reminders/rules/condition_catalog.hpp"
#include <algorithm>
#include <unordered_map>
#include "base/core/resources.hpp"
#include "base/game/condition_kinds.hpp"
#include "coach/reminders/rules/condition_fields.hpp"

namespace tarnivel::coach {

bool condition_catalog_choices(const Json& condition) {
    const auto kind = condition["kind"].as_text();
    const Json* entry = kind ? condition_catalog().find(*kind) : nullptr;
    if (!entry) return false;
    // Every field with a choice is looked up in the condition, whether it is there or not. A
    // missing one reads as null, so it fails unless the list itself holds null.
    return std::ranges::all_of((*entry)["choices"].members(), [&](const auto& choice) {
        return std::ranges::find(choice.value.items(), condition[choice.key]) != choice.value.items().end();
    });
}

// The table must have a row for each kind that is asked for: at() throws for one without. A family
// or way of settling that isn't in the maps throws as well, while the table is being built, so a
// new word in the document needs an entry here.
const ConditionNature& nature_of(ConditionKind kind) {
    static const auto natures = [] {
        const std::unordered_map<std::string_view, ConditionFamily> families{{"own", ConditionFamily::own},
                                                                             {"jungle", ConditionFamily::jungle},
                                                                             {"map_state", ConditionFamily::map_state},
                                                                             {"situation", ConditionFamily::situation},
                                                                             {"flash", ConditionFamily::flash},
                                                                             {"minions", ConditionFamily::minions}};
        const std::unordered_map<std::string_view, Settling> ways{
            {"", Settling::at_once}, {"clock", Settling::by_clock}, {"map", Settling::by_map}};
        // The unknown kind is put in first, and emplace doesn't replace what is there, so it keeps
        // its empty nature.
        std::unordered_map<ConditionKind, ConditionNature> by_kind{{ConditionKind::unknown, {}}};
        for (const auto& [name, entry] : condition_catalog().members())
            by_kind.emplace(condition_kind_named(name),
                            ConditionNature{.family = families.at(text_of(entry["family"])),
                                            .engine = entry["engine"].as_u64().value_or(0),
                                            .needs_map = entry["needsMap"].as_bool() == true,
                                            .settles = ways.at(text_of(entry["settlesBy"]))});
        return by_kind;
    }();
    return natures.at(kind);
}

const Json& number_limits_of(std::string_view kind, std::string_view field) {
    return condition_catalog()[kind]["numbers"][field];
}

// Both min and max are needed; without them the default range of 0 to -1 lets no number through.
// The upper bound can depend on the metric: with min 1, max 100 and 18 under maxByMetric for the
// condition's metric, the range is 1 to 18.
NumberBounds bounds_of(const Json& condition, std::string_view field) {
    const Json& limits = number_limits_of(text_of(condition["kind"]), field);
    const auto least = limits["min"].as_f64(), most = limits["max"].as_f64();
    if (!least || !most) return {};
    const auto most_of_metric = limits["maxByMetric"][text_of(condition["metric"])].as_f64();
    return {*least, most_of_metric.value_or(*most), limits["integer"].as_bool() == true};
}

bool number_in_bounds(const Json& condition, std::string_view field) {
    const NumberBounds bounds = bounds_of(condition, field);
    return number_within(condition[field], bounds.least, bounds.most);
}

bool whole_in_bounds(const Json& condition, std::string_view field) {
    // The type is asked for first, so 2.5 fails even where the bounds are 1 to 10.
    return condition[field].as_i64() && number_in_bounds(condition, field);
}

std::optional<std::string_view> jungle_locale_texts(std::string_view key, bool english) {
    static const Json texts = json_resource("reminders/jungle_texts.json");
    return texts[english ? "en-US" : "zh-CN"][key].as_text();
}

const Json& engage_champions() {
    static const Json list = [] {
        const Json table = json_resource("reminders/engage_champions.json");
        // The list is taken only with this exact status. Any other, or none, gives an empty array,
        // so callers can go through it without asking.
        return table["status"].as_text() == "approved" ? table["champions"] : Json::array();
    }();
    return list;
}

}
