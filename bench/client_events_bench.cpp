/*
 * Measures what lcu::dispatch_lcu_ws_event() costs for one event text, once for an address of the
 * chat and once for the results of a match. Surroundings gives the link what it needs without a
 * real client; event() and teams() build the text before the loop, so that the loop times the
 * dispatch alone.
 */
#include <benchmark/benchmark.h>
#include "platform/web_view/application.hpp"
#include "services/bridge/bridge_state.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/lcu/client_http.hpp"
#include "services/lcu/client_link.hpp"
#include "services/lcu/event_dispatch.hpp"
#include "services/settings/settings.hpp"

// The League client tells every change of everything: hundreds of events a second while it starts, of which a few
// concern us.
namespace tarnivel {
namespace {

// The link is declared last because it is built from the members above it, and so it goes first
// when they are destroyed.
struct Surroundings {
    Surroundings() {
        const lcu::LcuConnection connection{.port = 1};
        // The connection is made current first, then the same one is marked as available.
        bridge::set_current_lcu_connection(bridge, connection);
        bridge::set_lcu_transport_available(bridge, connection, true);
    }
    // This body runs before any member is destroyed, so the tasks are stopped while the link and
    // the bridge still exist.
    ~Surroundings() { tasks.stop_all(); }

    settings::Settings settings{"/nowhere/settings.json", settings::SettingsDocument()};
    Application application{ApplicationOptions()};
    bridge::BridgeState bridge;
    TaskPool tasks;
    lcu::ClientLink link{{application, bridge, settings, tasks}};
};

std::string event(std::string_view uri, const Json& data) {
    return Json::array({8, "OnJsonApiEvent", Json::object({{"data", data}, {"eventType", "Update"}, {"uri", uri}})})
        .to_text();
}

// Ten players with the members that the client gives them, about 5 KB
Json teams() {
    Json session = Json::object();
    for (const char* team : {"myTeam", "theirTeam"})
        for (int i = 0; i < 5; ++i)
            session.member(team).push(Json::object({{"cellId", i},
                                                    {"championId", 266},
                                                    {"assignedPosition", "top"},
                                                    {"puuid", std::string(78, 'p')},
                                                    {"summonerId", 123456789},
                                                    {"gameName", "Somebody"},
                                                    {"selectedSkinId", 266001},
                                                    {"spell1Id", 4},
                                                    {"spell2Id", 12},
                                                    {"nameVisibilityType", "VISIBLE"},
                                                    {"wardSkinId", -1}}));
    return session;
}

void another_areas_event(benchmark::State& state) {
    Surroundings surroundings;
    const std::string text = event("/lol-chat/v1/friends/1", teams());
    for (auto _ : state) lcu::dispatch_lcu_ws_event(surroundings.link, text);
    // Iterations times the length of the text, so the report also shows bytes per second.
    state.SetBytesProcessed(static_cast<std::int64_t>(state.iterations() * text.size()));
}
BENCHMARK(another_areas_event)->Unit(benchmark::kMicrosecond);

void results_of_a_match(benchmark::State& state) {
    Surroundings surroundings;
    const std::string text = event(lcu::resource::end_of_game_stats, teams());
    for (auto _ : state) lcu::dispatch_lcu_ws_event(surroundings.link, text);
}
BENCHMARK(results_of_a_match)->Unit(benchmark::kMicrosecond);

}
}
