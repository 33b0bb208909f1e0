#pragma once
#include <cstdint>
#include <optional>
#include <span>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"

// Which players of a recorded moment are which participants of the match. Who can't be told apart stays unbound.
namespace tarnivel::recording {

using ParticipantIds = std::vector<std::optional<std::int64_t>>;  // by the players' places in the snapshot

struct RecordedPlayers {
    std::span<const Json> players;      // as the game told them
    std::span<const Json> roster;       // as the official record names them
    std::optional<std::size_t> active;  // the local player's place
    std::optional<std::int64_t> focus;  // his participant id

    std::string_view active_team() const;
    bool focus_is_active(const ParticipantIds& ids) const { return active && focus && ids[*active] == focus; }
};

// By names, and where the game has told none, by side and champion
ParticipantIds bind_players(const RecordedPlayers& match);

// What the screen showed of the player's own team, four at most
Json teammate_hud(const Json& ally_states, const RecordedPlayers& match, const ParticipantIds& ids);

}
