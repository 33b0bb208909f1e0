#pragma once
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// By what the players of a match are told apart from one snapshot to the next: "name#tag", as the game writes it
std::optional<std::string> teamfight_player_key(const Json& player);

// The players of a snapshot by their keys and names. The list outlives it.
class MatchRoster {
public:
    struct Player {
        const Json* record;
        std::optional<std::string> key;
        std::string_view team() const;
    };
    explicit MatchRoster(std::span<const Json> players);

    std::span<const Player> players() const { return players_; }
    const Json* by_key(std::string_view key) const;
    // Whom one of the game's events means; nobody when two have the name.
    const Json* find_unique_player(std::string_view name) const;
    // Ten players who can be told apart, five on each side
    bool is_complete_roster() const;
    bool has_all_of(const MatchRoster& earlier) const;  // on the same sides

private:
    std::vector<Player> players_;
};

}
