#include "services/lcu/event_dispatch.hpp"
#include <gmock/gmock.h>
#include "base/core/text.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/lcu/client_http.hpp"
#include "services/lcu/ws.hpp"
#include "support/client_link/running_link.hpp"

namespace tarnivel::lcu {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using Lines = std::vector<std::string>;

const std::string published = "tarn:lcu-update|LCU_UPDATE";
const std::string nobody_inspected = "tarn:player-inspector-update|tarn:player-inspector:clear";

// "a|b" as two lines
Lines lines(std::string_view text) {
    Lines parts;
    for (std::string_view part : split(text, '|')) parts.emplace_back(part);
    return parts;
}

TEST(EventDispatch, ReadsFrames) {
    struct Case {
        const char* text;
        const char* expected;
    };
    const Case cases[] = {
        {R"([8,"OnJsonApiEvent",{"data":"Lobby","eventType":"Update","uri":"/a"}])", R"(/a Update "Lobby")"},
        {R"([{"x":1},{"uri":"/b","data":[1]},{"uri":"/c"}])", "/b  [1]"},
        {R"([8,"x",{"uri":7}])", "  null"},
        {R"([5,"OnJsonApiEvent"])", R"(no event in [5,"OnJsonApiEvent"])"},
        {"[]", "no event in []"},
        {R"({"uri":"/a"})", "no array"},
        {"hello", "no array"},
        {"", "no array"},
    };
    for (const Case& c : cases) {
        const auto event = parse_wamp_event(c.text);
        const std::string read = event ? fmt::format("{} {} {}", event->uri, event->eventType, event->data.to_text())
                                 : event.error().array ? "no event in " + event.error().array->to_text()
                                                       : "no array";
        EXPECT_EQ(read, c.expected) << c.text;
    }
}

TEST(EventDispatch, TellsWhatEachEventChanges) {
    struct Case {
        const char* what;
        std::string_view uri;
        const char* data;
        const char* type;
        std::string expected;
    };
    const std::string champ_select = R"({"gameId":9,"queueId":420})";
    const std::string backfill = "|" + published;
    const Case cases[] = {
        {"a champion select", resource::champ_select_session, champ_select.c_str(), "Create",
         fmt::format("CHAMP_SELECT {0}|tarn:champ-select-session {0}|tarn:champ-select {0}|{1}{2}", champ_select,
                     published, backfill)},
        {"its end", resource::champ_select_session, "null", "Delete",
         fmt::format("CHAMP_SELECT null|tarn:champ-select-session null|tarn:champ-select null|{0}|{1}|{0}", published,
                     nobody_inspected)},
        {"a phase", resource::gameflow_phase, R"("Lobby")", "Update",
         R"(GAMEFLOW_PHASE "Lobby"|tarn:gameflow-phase "Lobby"|tarn:game-phase "Lobby"|)" + published},
        {"the same phase", resource::gameflow_phase, R"("Lobby")", "Update",
         R"(GAMEFLOW_PHASE "Lobby"|tarn:gameflow-phase "Lobby"|tarn:game-phase "Lobby"|)" + published},
        {"no phase", resource::gameflow_phase, "42", "Update",
         R"(GAMEFLOW_PHASE "Unknown"|tarn:gameflow-phase "Unknown"|tarn:game-phase "Unknown"|)" + published},
        {"a gameflow session", resource::gameflow_session, "{}", "Update", published},
        {"a team builder's session", resource::team_builder_session, R"({"cells":{"alliedTeam":[{"championId":266}]}})",
         "Update", published + backfill},
        {"the same again", resource::team_builder_session, R"({"cells":{"alliedTeam":[{"championId":266}]}})", "Update",
         ""},
        {"its end", resource::team_builder_session, "null", "Delete", published + "|" + nobody_inspected},
        {"not a champion select", resource::team_builder_session, "{}", "Update", ""},
        {"ids outside the Mayhem mode", resource::pickable_champions, "[1]", "Update", ""},
        {"a player", resource::current_summoner, R"({"puuid":"p"})", "Update",
         R"(LCU_PROFILE_UPDATE {"puuid":"p"}|tarn:lcu-profile-update {"puuid":"p"}|)" + published},
        {"results", resource::end_of_game_stats, R"({"gameId":1})", "Create",
         R"(tarn:lcu-end-of-game-stats {"gameId":1}|)" + published},
        {"their end", resource::end_of_game_stats, "null", "Delete", ""},
        {"part of a resource", "/lol-champ-select/v1/session/my-selection", "{}", "Update", ""},
    };
    ScriptedLink client;
    client.news();
    for (const Case& c : cases) {
        client.send_event(c.uri, c.data, c.type);
        EXPECT_EQ(client.news(), c.expected.empty() ? Lines() : lines(c.expected)) << c.what;
    }
}

TEST(EventDispatch, KeepsApartWhatTheTwoChampionSelectsSay) {
    ScriptedLink client;
    auto inner = [&] { return client.bridge.inner.lock(); };
    client.send_event(resource::champ_select_session, R"({"gameId":9,"queueId":2400})");
    client.send_event(resource::team_builder_session, R"({"gameId":9,"queueId":2400,"subsetChampionIds":[3,1]})");
    EXPECT_EQ(inner()->champ_select_session["queueId"], 2400);
    EXPECT_THAT(inner()->teambuilder_subset_champion_ids, ElementsAre(1, 3));
    client.send_event(resource::subset_champions, "[0]");
    EXPECT_THAT(inner()->teambuilder_subset_champion_ids, ElementsAre(1, 3)) << "an empty list says nothing";
    client.send_event(resource::pickable_champions, R"([{"championId":5}])");
    EXPECT_THAT(inner()->teambuilder_pickable_champion_ids, ElementsAre(5));
    client.send_event(resource::pickable_champions, "[]");
    EXPECT_THAT(inner()->teambuilder_pickable_champion_ids, IsEmpty());
    EXPECT_EQ(inner()->mayhem_draft_context["poolSource"], "builder-session-subset");

    client.send_event(resource::champ_select_session, "null", "Delete");
    EXPECT_EQ(inner()->team_builder_session["gameId"], 9) << "the Mayhem mode goes on with it";
}

TEST(EventDispatch, CountsAnotherAccountOnce) {
    ScriptedLink client;
    auto generation_after = [&](std::string_view summoner) {
        const auto before = client.bridge.inner.lock()->connection_generation;
        client.send_event(resource::current_summoner, summoner);
        return client.bridge.inner.lock()->connection_generation - before;
    };
    EXPECT_EQ(generation_after(R"({"puuid":"a"})"), 1u);
    EXPECT_EQ(generation_after(R"({"puuid":"a","level":2})"), 0u);
    EXPECT_EQ(generation_after(R"({"puuid":"b"})"), 1u);
    EXPECT_EQ(generation_after("null"), 1u);
}

TEST(EventDispatch, CapturesEventsForDevelopersOnly) {
    ScriptedLink client;
    Queue<Json> captured;
    client.link.observers.raw_event.add([&](const Json& record) { captured.offer(record); });
    auto sent = [&](std::string_view uri) {
        client.send_event(uri, "[1]");
        client.news();
        return captured.take().value_or(Json())["uri"];
    };
    EXPECT_EQ(sent(resource::gameflow_session), Json());
    const Json on = Json::object({{"debugModeEnabled", true}, {"questRawCaptureEnabled", true}});
    ASSERT_TRUE(client.settings.commit_setting_value("minimapDebugOverlay", on));
    EXPECT_EQ(sent("/lol-champ-select/v1/session/my-selection"), Json()) << "nobody who may have it is signed in";
    client.sign_in_tester();
    EXPECT_EQ(sent("/lol-champ-select/v1/session/my-selection"), "/lol-champ-select/v1/session/my-selection");
    EXPECT_EQ(sent("/lol-chat/v1/me"), Json());
}

}
}
