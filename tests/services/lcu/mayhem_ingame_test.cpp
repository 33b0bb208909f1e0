#include "services/lcu/mayhem_ingame.hpp"
#include <gtest/gtest.h>
#include "services/bridge/bridge_inner.hpp"
#include "support/parsed.hpp"

namespace tarnivel::lcu {
namespace {

// A player on Ahri, with an ally on Aatrox and one on a champion that nobody knows, in the middle of a match
void enter_game(bridge::BridgeState& state, std::string_view facts) {
    auto inner = state.inner.lock();
    inner->champion_catalog = {{103, {"Ahri", "阿狸"}}, {266, {"Aatrox", "剑魔"}}};
    inner->raw_gameflow_phase = "InProgress";
    inner->gameflow_game_id = 7;
    inner->current_summoner = parsed(R"({"puuid":"a-1"})");
    inner->gameflow_session = parsed(fmt::format(R"({{"gameData":{{{},
        "teamOne":[{{"puuid":"x","championId":1}}],
        "teamTwo":[{{"puuid":"a-1","championId":103}},{{"puuid":"b-2","championId":266}},
                   {{"puuid":"c-3","championId":9999}}]}}}})",
                                                 facts));
}

std::string found_champion(const bridge::BridgeState& state) {
    return std::string(state.inner.lock()->mayhem_draft_context["championRef"].as_text().value_or("none"));
}

TEST(MayhemInGame, FindsOutWhatChampionSelectWouldHaveTold) {
    bridge::BridgeState state;
    enter_game(state, R"("gameId":"+7","queue":{"id":2400,"gameMode":"ARAM"})");
    refresh_mayhem_ingame_context(state);
    const auto inner = state.inner.lock();
    const Json& context = inner->mayhem_draft_context;
    EXPECT_EQ(context["queueId"], 2400);
    EXPECT_EQ(context["lockedChampionId"], 103);
    EXPECT_EQ(context["teamHeroes"],
              parsed(R"([{"id":103,"key":"Ahri","name":"阿狸"},{"id":266,"key":"Aatrox","name":"剑魔"}])"));
    EXPECT_EQ(inner->mayhem_session_key, "mayhem-7");
    EXPECT_EQ(inner->mayhem_context_game_id, 7);
}

TEST(MayhemInGame, LeavesOtherMatchesAlone) {
    struct Case {
        const char* name;
        const char* facts;
        std::function<void(bridge::BridgeInner&)> change;
        const char* champion;
    };
    const char* mayhem = R"("gameId":7,"gameMode":"kiwi")";
    const Case cases[] = {
        {"by its mode alone", mayhem, [](auto&) {}, "Ahri"},
        {"classic", R"("gameId":7,"gameMode":"CLASSIC","queue":{"id":420})", [](auto&) {}, "none"},
        {"another game's session", R"("gameId":"7x","gameMode":"KIWI")", [](auto&) {}, "none"},
        {"left already", mayhem, [](auto& inner) { inner.finished_game_id = 7; }, "none"},
        {"not in game", mayhem, [](auto& inner) { inner.raw_gameflow_phase = "ChampSelect"; }, "none"},
        {"unknown champion", mayhem, [](auto& inner) { inner.champion_catalog.clear(); }, "none"},
        {"known already", mayhem,
         [](auto& inner) {
             inner.mayhem_draft_context =
                 parsed(R"({"sessionKey":"mayhem-7","championRef":"Lux","localPlayerChampionId":99})");
         },
         "Lux"},
    };
    for (const Case& c : cases) {
        bridge::BridgeState state;
        enter_game(state, c.facts);
        c.change(*state.inner.lock());
        refresh_mayhem_ingame_context(state);
        EXPECT_EQ(found_champion(state), c.champion) << c.name;
    }
}

}
}
