#pragma once
#include <functional>
#include "services/backend/service.hpp"
#include "services/telemetry/consent/gates.hpp"

namespace tarnivel::telemetry {

// The official record of a finished match
using FetchMatch = std::function<Result<Json>(const Scope&, std::int64_t game_id)>;

// Whether what was begun for a player may be sent for him now: he is still there, and the service has confirmed him.
bool is_still_invited_player(const settings::Settings& settings, const TelemetryScope& player);

// Tells the service of one finished match, which may be what an invitation of the player waits for.
class InviteCheck {
public:
    enum class Outcome {
        settled,  // the match needs no further word
        failed,   // it may work in a moment
        closed,   // there are no invitations at present
        left,     // somebody else is there now, who mustn't be asked for
    };

    InviteCheck(const settings::Settings& settings, backend::Service& service, FetchMatch fetch_match,
                TelemetryScope player, std::int64_t game_id)
        : settings_(settings),
          service_(service),
          fetch_match_(std::move(fetch_match)),
          player_(std::move(player)),
          game_id_(game_id) {}

    Outcome run(const Scope& scope) const;

private:
    backend::Attempt ask(const Scope& scope, const backend::Endpoint& endpoint, std::optional<Json> body = {}) const;
    Outcome report(const Scope& scope, const Json& invitation) const;
    Outcome prove(const Scope& scope, const Json& invitation) const;
    Json evidence(const Json& match) const;
    std::optional<Outcome> judge(const backend::Attempt& attempt) const;
    bool has_left() const { return !is_still_invited_player(settings_, player_); }
    Json named_match() const;

    const settings::Settings& settings_;
    backend::Service& service_;
    const FetchMatch fetch_match_;
    const TelemetryScope player_;
    const std::int64_t game_id_;
};

}
