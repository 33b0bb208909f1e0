/*
 * Drives the refresh of the pool panel through a scripted client, a scripted server and a clock
 * that moves by hand. A pass reads the lobby and the account, asks the server for a preview when
 * that is due, stores it in the shared ChampionPool and hands a snapshot to the panel. The tests
 * count the questions and look at the last one, the pool's state and what was placed. Two tests
 * also run a pass or the whole loop on a task, to see what happens while it waits.
 */
#include "services/draft/pool_refresh.hpp"
#include <gmock/gmock.h>
#include "services/bridge/gameflow.hpp"
#include "services/lcu/client_data.hpp"
#include "services/settings/release_channel.hpp"
#include "support/client_link/running_link.hpp"
#include "support/parsed.hpp"
#include "support/patience.hpp"

namespace tarnivel::draft {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

TEST(LobbyPool, KnowsTheRolesThatThePlayerWants) {
    struct Case {
        const char *first, *second;
        std::vector<std::string> roles;
    };
    // Client names are translated and doubles merged. A single UNSELECTED or FILL empties the
    // whole list, even if the other position is a real role.
    const Case cases[] = {{"UTILITY", "MIDDLE", {"SUPPORT", "MID"}},
                          {"TOP", "TOP", {"TOP"}},
                          {"TOP", "UNSELECTED", {}},
                          {"FILL", "TOP", {}}};
    for (const Case& c : cases)
        EXPECT_EQ(lobby_pool_state(parsed(fmt::format(R"({{"localMember":{{"firstPositionPreference":"{}",
                                                           "secondPositionPreference":"{}"}}}})",
                                                      c.first, c.second)),
                                   0)
                      .preferred_roles,
                  c.roles)
            << c.first;
}

TEST(LobbyPool, IsShownWhileThePlayerQueues) {
    // In the lobby phase the search flag decides. A ready check counts without it, champion select
    // doesn't count even with it, and queue 450 has no pool panel.
    const LobbyPoolState waiting{.queue = 420}, searching{.queue = 420, .searching = true}, aram{.queue = 450};
    EXPECT_FALSE(pool_queue_active(GamePhase::lobby, waiting));
    EXPECT_TRUE(pool_queue_active(GamePhase::lobby, searching));
    EXPECT_TRUE(pool_queue_active(GamePhase::ready_check, waiting));
    EXPECT_FALSE(pool_queue_active(GamePhase::champ_select, searching));
    EXPECT_FALSE(pool_queue_active(GamePhase::matchmaking, aram));
}

class PoolRefreshTest : public testing::Test {
protected:
    // Everything a pass needs is in place before the first one: the lent pool, a signed-in
    // session, a summoner, a queueing phase and a lobby. A test then changes just the part it is
    // about.
    PoolRefreshTest() {
        around.application.managed().lend(pool);
        around.settings.commit_setting_value("authSession", parsed(R"({"token":"t"})")).value();
        lcu::set_current_summoner(around.bridge, parsed(R"({"puuid":"me"})"));
        bridge::set_gameflow_phase(around.bridge, "Matchmaking", "ws");
        lobby("TOP", "JUNGLE");
        around.http.answer(preview, parsed(R"({"eligible_by_role":{"TOP":[86]},"pool":[86],"bans":[122]})"));
    }
    // A task may still be running refresh_, so tasks have to end before the members are destroyed.
    ~PoolRefreshTest() override { around.tasks.stop_all(); }

    void lobby(const char* first, const char* second) {
        // Doubled braces are literal ones to fmt::format. Calling this again replaces the lobby
        // that the next reading gets.
        around.answer("/lol-lobby/v2/lobby", fmt::format(R"({{"gameConfig":{{"queueId":420}},"localMember":
            {{"firstPositionPreference":"{}","secondPositionPreference":"{}"}}}})",
                                                         first, second));
    }
    void pass() { refresh().pass(around.scope); }
    int asked() const { return around.http.times_seen(preview); }
    // The loop runs through all requests and keeps the last match, so the result is null if
    // nothing was asked.
    Json last_question() const {
        Json body;
        for (const HttpRequest& request : around.http.seen())
            if (request.url.ends_with("/pool-preview")) body = parsed(request.body);
        return body;
    }
    // Built on first use and kept, since what it remembers between passes decides whether the next
    // one asks again.
    PoolRefresh& refresh() {
        if (!refresh_)
            refresh_.emplace(
                context, around.link, around.service,
                PoolPanel{.place = [this](const Json& snapshot, std::uint32_t) { placed.push_back(snapshot); },
                          .hide = [this] { placed.clear(); }});
        return *refresh_;
    }

    const std::string preview = fmt::format("POST {}/bp/pool-preview", settings::compiled_api_base_url());
    // Declared before context, which is made from it, and before refresh_, which is therefore
    // destroyed first.
    lcu::ScriptedLink around;
    const bridge::ServiceContext context = around.context();
    ChampionPool pool;
    std::vector<Json> placed;  // what the panel was shown with since it was last hidden

private:
    std::optional<PoolRefresh> refresh_;
};

TEST_F(PoolRefreshTest, AsksWhenThePoolHasChangedAndNowAndThen) {
    pass();
    EXPECT_EQ(asked(), 1);
    EXPECT_EQ(last_question(), parsed(R"({"role":"TOP","heroPool":{},"clientCapabilities":["bp_pool_v1"]})"));
    ASSERT_EQ(placed.size(), 1u);
    EXPECT_EQ(placed[0]["pool"], parsed("[86]"));
    EXPECT_EQ(placed[0]["preferred"], parsed(R"(["TOP","JUNGLE"])"));
    EXPECT_EQ(placed[0]["queue"], Json(true));
    // Same pool and no time gone by, so the earlier preview still serves.
    pass();
    EXPECT_EQ(asked(), 1);

    const auto account = pool_account_identity(context).value();
    // The changed pool is reason enough to ask, though the clock hasn't moved.
    ASSERT_TRUE(around.settings.commit_setting_value(pool_setting_key(account.digest, "TOP"),
                                                     parsed(R"({"heroes":[17],"source":"user"})")));
    pass();
    EXPECT_EQ(asked(), 2);
    EXPECT_EQ(last_question()["heroPool"], parsed(R"({"TOP":[17]})"));
    // Nothing has changed this time; the age of the preview alone brings the third question.
    around.clock.advance(15s);
    pass();
    EXPECT_EQ(asked(), 3);
}

TEST_F(PoolRefreshTest, OtherWishesInTheLobbyCount) {
    pass();
    // The lock lasts for this statement only. Held any longer, it would block the pass below.
    pool.state.lock()->selected_role = "JUNGLE";
    around.clock.advance(2s);
    // New wishes undo the role picked by hand: JUNGLE is cleared and MIDDLE, the first wish, is
    // asked for as MID.
    lobby("MIDDLE", "TOP");
    pass();
    EXPECT_EQ(pool.state.lock()->selected_role, std::nullopt);
    EXPECT_EQ(last_question()["role"], Json("MID"));
}

TEST_F(PoolRefreshTest, PagesCanAskForThePoolBetweenTwoLooks) {
    around.tasks.start("refresh", [&](const Scope& scope) { refresh().run(scope); });
    // A sleeper means that the first look is over and the loop is waiting for the next.
    ASSERT_TRUE(around.clock.wait_for_sleepers(1));
    // This lock is granted only if the loop let go of the pool before it went to sleep; otherwise
    // the page would hang.
    const Task page = around.tasks.start("page", [&](const Scope&) { EXPECT_TRUE(pool.state.lock()->queue_active); });
    // The program's clock stands still, so the next look doesn't come.
    EXPECT_TRUE(test::eventually([&] { return !page.running(); }));
}

TEST_F(PoolRefreshTest, AnAnswerForAnotherAccountIsDropped) {
    // Holding the answer keeps the pass in the middle of its question while the account changes.
    around.http.hold(preview);
    TaskPool tasks(around.clock);
    const Task asking = tasks.start("pass", [&](const Scope&) { pass(); });
    ASSERT_TRUE(around.http.wait_for(preview));
    lcu::set_current_summoner(around.bridge, parsed(R"({"puuid":"somebody else"})"));
    // Releases the held request. Its answer belongs to the former account, so it must reach
    // neither the pool nor the panel.
    around.http.answer(preview, parsed(R"({"pool":[1]})"));
    EXPECT_TRUE(around.wait_until([&] { return !asking.running(); }));
    EXPECT_TRUE(pool.state.lock()->preview.is_null());
    EXPECT_THAT(placed, IsEmpty());

    // Without a session there is no account, and the next pass leaves the key empty.
    around.settings.commit_setting_value("authSession", {}).value();
    pass();
    EXPECT_EQ(pool.state.lock()->account_key, "");
}

}
}
