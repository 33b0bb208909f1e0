/*
 * Finds calls of lock() whose guard dies at the end of the expression while a view, pointer,
 * reference or loop goes on using the value. It works on plain text, without parsing:
 * locks_ended_too_early cuts out the statement in front of each call, and the helpers judge that
 * piece and what follows the call.
 */
#include "architecture/lock_rules.hpp"
#include <fmt/format.h>
#include <algorithm>
#include <cctype>
#include <regex>

namespace tarnivel::architecture {

namespace {

bool is_name(char c) { return std::isalnum(static_cast<unsigned char>(c)) || c == '_'; }

// Whether `position` lies in the part of a loop's head that names what it runs over.
bool names_a_range(std::string_view statement) {
    const std::size_t loop = statement.rfind("for (");
    // Turns down names that merely end in "for", such as "wait_for (".
    if (loop == statement.npos || (loop > 0 && is_name(statement[loop - 1]))) return false;
    int depth = 0;
    bool range = false;
    // Starts at the head's own parenthesis, so depth is 1 inside the head. Back at 0 the head is
    // closed, and the lock belongs to the loop's body.
    for (std::size_t i = loop + 4; i < statement.size(); ++i) {
        if (statement[i] == '(') ++depth;
        if (statement[i] == ')' && --depth == 0) return false;
        // A colon beside another one is part of "::". The last character has no right neighbour,
        // so its left one is read twice.
        const bool scope = statement[i + 1 < statement.size() ? i + 1 : i - 1] == ':' || statement[i - 1] == ':';
        if (statement[i] == ':' && depth == 1 && !scope) range = true;
    }
    return range;
}

bool declares_a_view(std::string_view statement) {
    static const std::regex view(R"((&|\*|string_view|span<[^=]*>)\s*\w+\s*=[^=])");
    return std::regex_search(statement.begin(), statement.end(), view);
}

// Whether the value itself is used, as in guarded.lock()->part and *guarded.lock(), not the guard.
bool reaches_the_value(std::string_view before, std::string_view after) {
    if (after.starts_with("->")) return true;
    // Walks back over the expression: "change(*state." stops at the star.
    std::size_t start = before.size();
    while (start > 0 && (is_name(before[start - 1]) || std::string_view(".:->()[]").contains(before[start - 1])))
        --start;
    return start > 0 && before[start - 1] == '*';
}

}

std::vector<std::string> locks_ended_too_early(std::string_view path, std::string_view content) {
    constexpr std::string_view call = "lock()";
    std::vector<std::string> found;
    for (std::size_t at = content.find(call); at != content.npos; at = content.find(call, at + 1)) {
        // Skips longer names such as try_lock() and system_clock().
        if (at == 0 || is_name(content[at - 1])) continue;
        // With nothing found, npos + 1 wraps to 0 and the statement begins with the text.
        const std::size_t previous = content.find_last_of(";{}", at);
        const std::string_view statement = content.substr(previous + 1, at - previous - 1);
        if (!reaches_the_value(statement, content.substr(at + call.size()))) continue;
        if (names_a_range(statement) || declares_a_view(statement))
            found.push_back(
                fmt::format("{}:{}: the lock ends before the value is used; give the guard a name", path,
                            1 + std::count(content.begin(), content.begin() + static_cast<long>(at), '\n')));
    }
    return found;
}

}
