#pragma once
#include "base/core/observers.hpp"
#include "base/game/game_phase.hpp"
#include "platform/net/http.hpp"
#include "services/bridge/service_context.hpp"
#include "services/lcu/candidate_selection.hpp"
#include "services/lcu/connection_timeline.hpp"
#include "services/lcu/inspector/work.hpp"
#include "services/lcu/sgp_servers.hpp"

// The program's link to the League client: it finds the running client and follows the player from the lobby to the end
// of a match.
namespace tarnivel::lcu {

struct PhaseChange {
    GamePhase old_phase{};
    GamePhase phase{};
};

struct PhaseReport {
    GamePhase old_phase{};
    GamePhase phase{};            // as the client names it
    GamePhase effective_phase{};  // the one that counts
    bool in_game = false;
    bool changed = false;
};

// What other parts of the program hear of the client, on the link's own threads: whoever needs time starts a task.
struct ClientObservers {
    Observers<bool> connected;  // a client was found, replaced or lost
    Observers<> reachable;      // and tells what happens in it
    Observers<const Json&> account_bound;
    Observers<const PhaseChange&> phase_changing;  // before it is stored
    Observers<const PhaseReport&> phase_reported;  // every report, also one that changes nothing
    Observers<GamePhase> phase_announced;
    Observers<const Json&> session_reported;
    // For developers' captures, while these are switched on
    Observers<const Json&> raw_event;
    Observers<const Json&> sgp_response;
};

// How the match history services have answered lately
struct SgpCircuitState {
    int failures = 0;  // since the last answer
    TimePoint open_until{};
    std::optional<TimePoint> last_warning;
};

// One managed object, from the detector's start to the end of the program.
struct ClientLink {
    explicit ClientLink(const bridge::ServiceContext& context, std::unique_ptr<HttpClient> client = make_http_client())
        : application(context.application),
          bridge(context.bridge),
          settings(context.settings),
          tasks(context.tasks),
          http(std::move(client)) {}

    Application& application;
    bridge::BridgeState& bridge;
    settings::Settings& settings;
    TaskPool& tasks;
    const std::unique_ptr<HttpClient> http;

    ClientObservers observers;
    Guarded<ClientSelectionState> selection;
    Signal redetect;  // raised: forget the client and look anew
    LcuConnectionTimeline timeline;
    InspectorWork inspector;
    SgpServers sgp_servers;
    Guarded<std::optional<TimePoint>> last_sgp_recovery;
    Semaphore sgp_renewal{1};        // who fetches a new token while others wait for it
    Semaphore rune_page_writing{1};  // held from reading the client's pages until the written one is remembered
    Guarded<SgpCircuitState> sgp_circuit;
    std::mutex publishing;  // several threads publish the client's state, and the newest must be told last
};

// Looks for the League client and follows it, from now to the end of the program.
void start_lcu_detector(const bridge::ServiceContext& context);

// Forgets the client and looks for it anew. False when nobody looks.
bool redetect_lcu_client(Application& application);

// Where the match history services are; the kept or built-in list stays when the backend doesn't answer.
void refresh_sgp_config(const bridge::ServiceContext& context);

}
