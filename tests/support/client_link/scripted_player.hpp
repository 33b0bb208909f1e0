/*
 * Gives a test a client link where p-1 is the current summoner and a token is already set, so that
 * it only has to script answers or take the token or the client away.
 */
#pragma once
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/lcu/client_data.hpp"
#include "support/client_link/running_link.hpp"

namespace tarnivel::test {

// A client of the player p-1 on a western server, and the match history services that it knows
struct ScriptedPlayer : lcu::ScriptedLink {
    ScriptedPlayer() {
        lcu::set_current_summoner(bridge, Json::object({{"puuid", "p-1"}}));
        use_token("old");
    }
    void use_token(std::optional<std::string> entitlements) {
        bridge.inner.lock()->sgp = {std::move(entitlements), "session", "EUW"};
    }
    void without_client() {
        // The tokens are put back afterwards, so that they outlast the connection. Each lock ends
        // with its statement, so none is held during the change.
        const auto tokens = bridge.inner.lock()->sgp;
        bridge::set_current_lcu_connection(bridge, {});
        bridge.inner.lock()->sgp = tokens;
    }
    void answer_sgp(std::string_view path, std::string_view body, int status = 200) {
        http.answer(sgp(path), {.status = status, .body = std::string(body)});
    }
    static std::string sgp(std::string_view path) {
        return fmt::format("GET https://europe.sgp.invalid/match-history-query/v1/products/lol/{}", path);
    }
};

}
