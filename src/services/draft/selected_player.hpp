#pragma once
#include <optional>
#include <string>
#include "base/core/clock.hpp"
#include "base/core/json.hpp"
#include "services/bridge/service_context.hpp"

// The player himself, as advice on the line-up sees him: in the draft, and once more when the match has begun.
namespace tarnivel::draft {

// Names the running match on Summoner's Rift and who plays it; none while there is no such match.
std::optional<std::string> selected_player_context(const bridge::ServiceContext& context);

// The line-up that the coach last worked out for that player: an area of the bridge's state
struct SelectedPlayerAdvice {
    std::string key;
    TimePoint stored_at;
    Json context;
};

// The line-up of the running match in the shape of a draft, from what is told about the League client; null when the
// client's own word on the lanes is missing or incomplete, or the match isn't this summoner's.
Json build_selected_context(const Json& client, const Json& summoner);

// What the player has picked, and his lane if he has one
struct OwnPick {
    std::string champion;
    std::optional<std::string_view> role;
};
std::optional<OwnPick> local_player_selected_context(const Json& session);

// For which lane the player picks next, while he has no champion; null when it isn't his team's turn to pick.
Json build_first_pick_context(const Json& session, const std::optional<std::string>& chosen_role,
                              const Json& public_view);

}
