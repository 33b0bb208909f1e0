/*
 * Checks the and/or tree that a rule can lay over its conditions, and flattens it into a list of
 * clauses. Each clause is a set of bits, one for each condition that must hold, and the rule holds
 * when any one clause does. The tree's leaves are indexes into the rule's conditions, and each
 * condition must occur exactly once.
 */
#include "coach/reminders/rules/condition_logic.hpp"
#include <algorithm>
#include "base/core/result.hpp"
#include "base/core/sorted_lists.hpp"

namespace tarnivel::coach {

namespace {

// Clauses are kept in 8 bits, so this can't go above 8 without a wider type.
constexpr std::size_t most_conditions = 6;
constexpr int deepest = 7;

class LogicReader {
public:
    explicit LogicReader(std::size_t conditions) : conditions_(conditions) {}

    std::optional<LogicClauses> read(const Json& node, int depth = 0) {
        // Leaves are read before the depth is checked, so operators can stand at depths 0 to 6 and
        // a leaf at depth 7.
        if (const auto index = node.as_u64()) return read_leaf(*index);
        const auto items = node["items"].items();
        const bool is_or = node["op"].as_text() == "or";
        if (depth >= deepest || node.size() != 2 || !node["items"].is_array() || items.size() < 2 ||
            items.size() > most_conditions || !(is_or || node["op"].as_text() == "and"))
            return {};
        // "and" starts with one clause that asks for nothing, "or" with no clause. Starting "and"
        // empty would leave nothing to combine, and the result would stay empty.
        LogicClauses clauses = is_or ? LogicClauses() : LogicClauses{0};
        for (const Json& item : items) {
            const auto part = read(item, depth + 1);
            if (!part) return {};
            if (is_or)
                clauses.insert(clauses.end(), part->begin(), part->end());
            else
                clauses = both(clauses, *part);
        }
        return clauses;
    }
    // With three conditions all used, the bits are 1 + 2 + 4 = 7, which is (1 << 3) - 1.
    bool names_all() const { return used_ == (1u << conditions_) - 1; }

private:
    std::optional<LogicClauses> read_leaf(std::uint64_t index) {
        // The range is tested before the shift, and a second use of a condition is refused.
        if (index >= conditions_ || (used_ >> index & 1u)) return {};
        const auto bit = static_cast<std::uint8_t>(1u << index);
        used_ |= bit;
        return LogicClauses{bit};
    }
    // Every pair is joined: for condition 0 and (1 or 2), {1} with {2, 4} gives {3, 5}, that is 0
    // with 1, or 0 with 2.
    static LogicClauses both(const LogicClauses& left, const LogicClauses& right) {
        LogicClauses joined;
        for (const std::uint8_t a : left)
            for (const std::uint8_t b : right) joined.push_back(a | b);
        return joined;
    }

    const std::size_t conditions_;
    unsigned used_ = 0;
};

}

Result<std::optional<LogicClauses>> check_condition_logic(const Json& rule) {
    const Json* logic = rule.find("conditionLogic");
    // No tree is a success that holds nothing, unlike a tree that is wrong, which is an error.
    if (!logic) return std::optional<LogicClauses>();
    const auto conditions = rule["conditions"].items();
    LogicReader reader(conditions.size());
    const bool is_usable = !conditions.empty() && conditions.size() <= most_conditions && logic->is_object() &&
                           (*logic)["op"] == rule["op"];
    auto clauses = is_usable ? reader.read(*logic) : std::nullopt;
    if (!clauses || !reader.names_all()) return fail("invalid_condition_logic");
    sort_and_unite(*clauses);
    return clauses;
}

}
