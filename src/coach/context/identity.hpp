#pragma once
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// The player of the match that a name in one of the game's events was matched to.
struct ParticipantIdentity {
    std::string participant_key;
    std::string team_id;
    std::string role;
    std::string champion_key;
    std::string display_name;
    std::string matched_by;
    double confidence = 0;
};

// How well the match succeeded; it stands beside the event, so that later readers can tell a known player from a guess.
// The required fields name the part that the player has in the event; "role" among them asks for the role as well.
Json resolve_participant_identity(const std::optional<ParticipantIdentity>& identity, std::string_view raw_name,
                                  std::span<const std::string_view> required_fields);

}
