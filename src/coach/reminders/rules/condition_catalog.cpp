#include "coach/reminders/rules/condition_catalog.hpp"
#include <algorithm>
#include "base/core/resources.hpp"

namespace tarnivel::coach {

const Json& condition_catalog() {
    static const Json catalog = json_resource("reminders/condition_catalog.json");
    return catalog;
}

bool condition_catalog_choices(const Json& condition) {
    const auto kind = condition["kind"].as_text();
    const Json* entry = kind ? condition_catalog().find(*kind) : nullptr;
    if (!entry) return false;
    return std::ranges::all_of((*entry)["choices"].members(), [&](const auto& choice) {
        return std::ranges::find(choice.value.items(), condition[choice.key]) != choice.value.items().end();
    });
}

const Json& numeric_spec_of(std::string_view kind, std::string_view field) {
    static const Json specs = json_resource("reminders/numeric_condition_specs.json");
    return specs[kind][field];
}

bool within_numeric_spec(std::string_view kind, std::string_view field, const Json& value) {
    const Json& range = numeric_spec_of(kind, field);
    const auto number = value.as_u64(), least = range["min"].as_u64(), most = range["max"].as_u64();
    return number && least && most && *least <= *number && *number <= *most;
}

std::optional<std::string_view> jungle_locale_texts(std::string_view key, bool english) {
    static const Json texts = json_resource("reminders/jungle_texts.json");
    return texts[english ? "en-US" : "zh-CN"][key].as_text();
}

const Json& engage_champions() {
    static const Json list = [] {
        const Json table = json_resource("reminders/engage_champions.json");
        return table["status"].as_text() == "approved" ? table["champions"] : Json::array();
    }();
    return list;
}

}
