#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include "coach/advice/teamfight_trigger.hpp"
#include "coach/facts/local_presence.hpp"

// Fights around the great monsters, from the moment in which both teams gather there
namespace tarnivel::coach {

// As this moment shows it, still without an id. None where the monster isn't due soon, or too few are near the player.
std::optional<TeamfightEpisode> detect_objective_fight_window(const LiveMatch& match,
                                                              const std::optional<LocalPresence>& presence);

// One fight is one episode, however often it is seen.
struct ObjectiveFightTracker {
    std::string match_key;                    // with another one, everything begins anew
    std::optional<TeamfightEpisode> episode;  // the current one
    std::uint64_t updated_at_ms = 0;
    std::uint64_t episodes = 0;

    // What may become the next one, once it has been seen for three seconds
    struct Candidate {
        std::string area;
        std::uint64_t first_seen_ms = 0, observed_at_ms = 0;
    };
    std::optional<Candidate> candidate;
};
// The episode that the fight belongs to; none while it may still be nothing.
std::optional<TeamfightEpisode> track_objective_fight_episode(ObjectiveFightTracker& tracker,
                                                              std::string_view match_key,
                                                              std::optional<TeamfightEpisode> fight,
                                                              std::uint64_t now_ms);

}
