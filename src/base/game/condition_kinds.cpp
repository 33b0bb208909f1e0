/*
 * Turns the names of conditions in documents into ConditionKind values, and keeps the conditions'
 * catalog after its first use.
 */
#include "base/game/condition_kinds.hpp"
#include <unordered_map>
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"

namespace tarnivel {

const Json& condition_catalog() {
    static const Json catalog = json_resource("reminders/conditions.json");
    return catalog;
}

ConditionKind condition_kind_named(std::string_view name) {
// The list that makes the enum also fills this map, so a kind added there is known here without
// another edit.
#define TN_NAMED(name) {#name, ConditionKind::name},
    static const std::unordered_map<std::string_view, ConditionKind> kinds{TN_CONDITION_KINDS(TN_NAMED)};
#undef TN_NAMED
    const auto found = kinds.find(name);
    return found == kinds.end() ? ConditionKind::unknown : found->second;
}

ConditionKind condition_kind(const Json& condition) { return condition_kind_named(text_of(condition["kind"])); }

}
