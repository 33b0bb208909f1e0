#pragma once
#include <cstdint>
#include <optional>
#include <vector>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// How a rule's conditions are joined. Each clause names the conditions that must hold together, one bit for each; the
// rule holds when one clause does.
using LogicClauses = std::vector<std::uint8_t>;

// No clauses when the rule has no logic of its own: its `op` joins all conditions then. Fails with
// "invalid_condition_logic".
Result<std::optional<LogicClauses>> check_condition_logic(const Json& rule);

}
