#pragma once
#include "commands/postgame/clips/clip_ids.hpp"
#include "commands/postgame/clips/clip_window.hpp"
#include "services/lcu/replays.hpp"

namespace tarnivel::commands {

// A clip that is to be filmed
struct ClipRequest {
    lcu::ReplayOf replay;
    std::string account;  // its key, that of the player who is signed in to the client
    ClipId id;
    std::filesystem::path data_folder, clips_folder;  // the second lies in the first
    ClipWindow window;
    std::vector<double> marker_times;

    std::string account_hash() const;
    std::filesystem::path folder() const { return clip_folder(clips_folder, account_hash(), id); }
};

// The player's own match, and the key of his account. Beside the failures of verify_replay_match_owned:
// "replay_account_binding_changed" while the program takes him for somebody else.
struct PlayersMatch {
    std::string account;
    Json match;
};
Result<PlayersMatch> find_players_match(const Scope& scope, const lcu::ReplayOf& replay);

// Everything that must hold before a clip can be filmed; changes nothing.
Result<ClipRequest> prepare_clip(const Scope& scope, const bridge::ServiceContext& context, const Json& payload);

}
