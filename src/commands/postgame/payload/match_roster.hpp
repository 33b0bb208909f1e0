#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_map>
#include "base/core/json.hpp"

// The players of a match as reviews name them: by their slot and champion, not by the official numbers.
namespace tarnivel::commands {

Json::Items match_context_roster(const Json& context);  // allies first

class MatchRoster {
public:
    explicit MatchRoster(const Json::Items& players);  // which must outlast it

    const Json& player(std::int64_t participant) const;     // null when nobody has the number
    std::string label(std::int64_t participant) const;      // "A3 Ahri", "P7" or "unknown"
    std::string_view team(std::int64_t participant) const;  // "ALLY", "ENEMY" or empty

private:
    std::unordered_map<std::int64_t, const Json*> players_;
};

}
