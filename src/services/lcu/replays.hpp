#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include "services/lcu/client_link.hpp"

// The League client keeps replays of finished matches: it downloads them, and starts the game to show one. The program
// asks for those of the player's own matches alone. Every failure is a code for pages; its cause goes to the log.
namespace tarnivel::lcu {

// One finished match at the client that knows it
struct ReplayOf {
    ClientLink& link;
    bridge::LcuConnection connection;
    std::int64_t game_id = 0;
};
// Fails with "invalid_game_id" or "lcu_unavailable".
Result<ReplayOf> find_replay(ClientLink& link, std::int64_t game_id);

struct OwnMatch {
    std::string puuid;  // of the player who is signed in to the client
    Json match;
};
// Fails with "replay_account_unavailable", "replay_match_unavailable" or "replay_match_not_owned".
Result<OwnMatch> verify_replay_match_owned(const Scope& scope, const ReplayOf& replay);

Result<Json> fetch_replay_configuration(const Scope& scope, const ReplayOf& replay);

// What a page shows: whether the replay can be downloaded or watched now, and if not, why. The metadata is what the
// client knows of this replay, if anything.
Json build_replay_state(const Json& configuration, std::int64_t game_id, const std::optional<Json>& metadata);
Result<Json> load_replay_state(const Scope& scope, const ReplayOf& replay);

// Returns the state after the request, or the one that needs none. The client goes on downloading by itself.
Result<Json> download_replay(const Scope& scope, const ReplayOf& replay, const Json& match);
// Fails with "replay_not_ready" where it can't be watched now.
Result<> watch_replay(const Scope& scope, const ReplayOf& replay);

}
