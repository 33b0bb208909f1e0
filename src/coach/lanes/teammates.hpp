#pragma once
#include "coach/lanes/status_scene.hpp"

// The other members of the player's team: how far they are, and whether they could join a fight.
namespace tarnivel::coach {

// The portraits of the team on the screen
struct TeamPortraits {
    const Json& visual;
    evidence::EvidenceFrame frame;
    MatchRole own_role = MatchRole::unknown;
    std::uint64_t now_ms = 0;
};
// What the player's portrait says; null when it can't be his, or says nothing sure.
const Json& teammate_hud_champion_state(const LivePlayer& player, const TeamPortraits& portraits);

// None when nobody can say which role he plays.
std::optional<TeammateState> build_teammate_state(const LivePlayer& player, const StatusScene& scene);
bool teammate_ready(const TeammateState& teammate);

// How the records of a decision tell them
Json companion_status_rows(std::span<const TeammateState> teammates);

}
