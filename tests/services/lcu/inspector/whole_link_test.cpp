#include <gmock/gmock.h>
#include "base/core/codecs.hpp"
#include "base/core/text.hpp"
#include "platform/net/loopback_server.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/player_inspector.hpp"
#include "services/lcu/client_http.hpp"
#include "support/client_link/running_link.hpp"
#include "support/league_client/scripted_league_client.hpp"

namespace tarnivel::lcu {
namespace {

// The backend's list of match history services, and such a service, on this machine
class ScriptedServices {
public:
    explicit ScriptedServices(std::int64_t now_ms) : now_ms_(now_ms) {}

    std::string address() const { return fmt::format("http://127.0.0.1:{}", server_->port()); }

private:
    HttpResponse answer(const ServerRequest& request) const {
        if (request.path() == "/servers")
            return json(fmt::format(R"({{"servers":{{"EUW":{{"matchHistory":"{0}","common":"{0}"}}}}}})", address()));
        if (request.header("Authorization") != "Bearer secret3") return {.status = 401};
        if (request.path() == "/summoner-ledge/v1/regions/euw/summoners/puuids" && request.body == R"(["p-1"])")
            return json(R"([{"gameName":"Tester"}])");
        if (request.path() == "/leagues-ledge/v2/rankedStats/puuid/p-1")
            return json(fmt::format(R"({{"queueMap":{{"RANKED_SOLO_5x5":{{}}}},"seasons":{{"RANKED_SOLO_5x5":
                {{"currentSeasonId":9,"currentSeasonStart":{},"currentSeasonEnd":{}}}}}}})",
                                    now_ms_ - 10, now_ms_ * 2));
        if (request.path() != "/match-history-query/v1/products/lol/player/p-1/SUMMARY") return {.status = 404};
        HttpResponse page = json(gzip(fmt::format(R"({{"games":[
            {{"json":{{"gameId":2,"queueId":420,"gameCreation":{},"participants":[
                {{"puuid":"p-1","championId":266,"win":true,"kills":1,"deaths":1,"assists":2}}]}}}},
            {{"json":{{"gameId":1,"queueId":420,"gameCreation":{}}}}}]}})",
                                                  now_ms_ - 5, now_ms_ - 15)));
        page.headers.emplace_back("Content-Encoding", "gzip");
        return page;
    }
    static HttpResponse json(std::string body) { return {.status = 200, .body = std::move(body)}; }

    std::int64_t now_ms_;
    std::unique_ptr<LoopbackServer> server_ =
        LoopbackServer::start({.http = [this](const ServerRequest& request) { return answer(request); }}).value();
};

TEST(PlayerInspector, WorksFromTheClientToThePages) {
    const ScriptedServices services(ManualClock().unix_ms());
    // Before the link's threads, which read the environment
    const test::Variable backend("TARNIVEL_SGP_CONFIG_URL", services.address() + "/servers");
    RunningLink program;
    refresh_sgp_config(program.context());
    ASSERT_TRUE(program.wait_until([&] { return program.log.count("SGP runtime config refreshed") == 1; }));

    bridge::set_player_inspector_holder(program.bridge, "main", true);
    test::ScriptedLeagueClient client;
    // What the player's token opens is asked for once a session comes, not when the token does.
    ASSERT_TRUE(program.wait_until([&] { return program.bridge.inner.lock()->sgp.entitlements_token.has_value(); }));
    client.update(resource::champ_select_session,
                  parse_json(R"({"gameId":7001,"queueId":420,"localPlayerCellId":0,"actions":[],
                                 "myTeam":[{"cellId":0,"championId":266,"puuid":"p-1"}]})")
                      .value());
    const Json document = program.next("tarn:player-inspector-update", [](const Json& update) {
        return update["players"]["ally-0"].contains("seasonChampion");
    });
    const Json& player = document["players"]["ally-0"];
    EXPECT_EQ(player["source"], "sgp");
    EXPECT_EQ(player["aggregate"]["kda"], 3.0);
    EXPECT_EQ(player["seasonChampion"].to_text(),
              R"({"championId":266,"games":1,"kda":3.0,"queueType":"RANKED_SOLO_5x5","seasonId":9,"wins":1})");
    EXPECT_EQ(program.count("secret3") + program.log.count("secret3"), 0);
}

}
}
