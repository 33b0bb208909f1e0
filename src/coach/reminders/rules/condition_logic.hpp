#pragma once
#include <algorithm>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// How a rule's conditions are joined. Each clause names the conditions that must hold together, one bit for each; the
// rule holds when one clause does.
using LogicClauses = std::vector<std::uint8_t>;

// No clauses when the rule has no logic of its own: its `op` joins all conditions then. Fails with
// "invalid_condition_logic".
Result<std::optional<LogicClauses>> check_condition_logic(const Json& rule);

template <class Test>
bool any_clause_holds(const LogicClauses& clauses, std::span<const Json> conditions, Test holds) {
    return std::ranges::any_of(clauses, [&](std::uint8_t clause) {
        for (std::size_t i = 0; i < conditions.size(); ++i)
            if ((clause >> i & 1) && !holds(conditions[i])) return false;
        return true;
    });
}

}
