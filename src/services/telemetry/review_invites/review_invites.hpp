#pragma once
#include <map>
#include <set>
#include "base/game/game_phase.hpp"
#include "services/telemetry/review_invites/invite_check.hpp"

namespace tarnivel::telemetry {

class MatchReports;

// The service may have invited a player for a match that he will finish. So each finished match is written down, and
// the service is told of it until it has settled that. One managed object.
class ReviewInvites {
public:
    ReviewInvites(const bridge::ServiceContext& context, backend::Service& service, FetchMatch fetch_match)
        : context_(context), service_(service), fetch_match_(std::move(fetch_match)) {}

    void follow_phase(GamePhase phase);  // as the League client tells it, on its own thread
    void check_next();  // when the player has come back: one of the matches that are still to be settled

private:
    // Of each player's reports, by their key
    struct State {
        std::set<std::string> checked;  // just now; one match at a time
        std::map<std::string, std::uint64_t> resting_until_ms;
        std::map<std::string, std::int64_t> last_game;
    };

    bool may_check(const State& state, const std::string& reports) const;
    void check(const Scope& scope, const TelemetryScope& player, const MatchReports& reports, std::int64_t game_id);
    InviteCheck::Outcome ask(const Scope& scope, const TelemetryScope& player, std::int64_t game_id) const;

    const bridge::ServiceContext context_;
    backend::Service& service_;
    const FetchMatch fetch_match_;
    Guarded<State> state_;
};

}
