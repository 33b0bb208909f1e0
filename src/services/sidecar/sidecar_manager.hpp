#pragma once
#include <memory>
#include <string_view>
#include "base/core/async.hpp"
#include "base/core/json.hpp"
#include "services/bridge/service_context.hpp"
#include "services/sidecar/coach_observation.hpp"
#include "services/sidecar/match_state.hpp"
#include "services/sidecar/sidecar_core.hpp"

namespace tarnivel::sidecar {

// Supervises the outside program that reads health bars from the screen. One managed object; once started, it decides
// by itself whether that program runs.
class SidecarManager {
public:
    SidecarManager(const bridge::ServiceContext& context, HttpClient& http, SidecarPorts ports = {});

    void start();  // to the end of the program

    Signal& observed() { return core_.observed; }  // raised with every new observation

    void pause_for_smooth_mode();
    void refresh(std::string_view reason);  // looks again whether it should run; never waits
    Json restart(const Scope& scope);       // because the user asks for it; answers with the health payload

    // The running match, once a second, as the game told it at this time
    void update_match(const Json& snapshot, std::uint64_t snapshot_at_ms, const WatchedGame& game);

    // What it sees at this moment, for the coach of the player with this champion and line-up
    Json observation(std::string_view self_champion, const Json& lineup, const MatchReading* newer = nullptr) const {
        return coach_observation(core_, self_champion, lineup, newer);
    }
    // The latest frame as the sidecar itself tells it, and when it came; null without one
    struct ReceivedFrame {
        Json document;
        std::uint64_t at_ms = 0;
    };
    ReceivedFrame latest_frame() const;
    // Where the map shows players at this moment, with an enemy among them; null when it shows none.
    Json panel_sightings() const;
    // Whether such a record still says how it is: the same sidecar watches the same match.
    bool still_holds(const Json& sightings) const;

    // Which game is being recorded. What its minimap shows then goes to `minimap_track`.
    void set_minimap_track_game(std::optional<std::int64_t> game_id) { core_.recorded_game = game_id.value_or(0); }
    SidecarCore& core() { return core_; }  // for recordings, which take more of the minimap than anybody else

    // What it sees on the minimap of this game, for who calibrates that; the error is a code.
    Result<Json> minimap_diagnostic_status(const Scope& scope, std::string_view game_id);
    Json source_health() const;  // whether what it sees can be relied on
    Json lane_pressure() const;  // by lane, as it sees it now; null without a fresh frame
    Json lane_priority() const;  // the same over the last half minute

    Json health_payload() const { return core_.health(); }  // how well it sees
    Json visual_evidence() const;                           // all that it sees
    Json status_payload() const;                            // a summary for reports
    Json model_versions() const;                            // with what it sees
    Json diagnostics_snapshot() const;                      // how it works, and what that costs the machine

    std::optional<std::uint32_t> process_id() const;  // while it runs as this program's own

    // For the end of the program: marks it as stopping for this reason, and ends it.
    void shut_down(const Scope& scope, std::string_view reason);

private:
    SidecarCore core_;
};

}
