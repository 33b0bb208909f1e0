/*
 * Checks how the bridge reads champion select: which game a session belongs to, whether it is
 * Mayhem, which draft queues are supported, and what is kept for the current draft. Most tests
 * write facts straight into the locked BridgeInner and then ask a function that derives its answer
 * from them. Facts from a finished or different game must not leak into the current one, so many
 * cases pair a game id or session with one that doesn't match.
 */
#include "services/bridge/champ_select.hpp"
#include <gmock/gmock.h>
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/draft_session.hpp"
#include "support/parsed.hpp"

namespace tarnivel::bridge {
namespace {

TEST(ChampSelect, FindsTheGameId) {
    struct Case {
        const char* session;
        std::optional<std::int64_t> expected;
    };
    // A value that can't serve as an id gives way to the next candidate. In the first case gameId
    // 0 is passed over and " 42 " is trimmed to 42; in the second "-5" is passed over and id gives
    // 44. A fractional 7.0 and a lone "+" yield nothing.
    const Case cases[] = {
        {R"({"gameData":{"gameId":0,"gameIdString":" 42 "}})", 42},
        {R"({"gameId":"-5","id":44})", 44},
        {R"({"gameData":{"gameId":7.0}})", {}},
        {R"({"gameId":"+","id":"x"})", {}},
        {"null", {}},
    };
    for (const Case& c : cases) EXPECT_EQ(extract_game_id(parsed(c.session)), c.expected) << c.session;
}

TEST(ChampSelect, RefusesSessionsOfAGameThatWasLeft) {
    BridgeState state;
    state.inner.lock()->finished_game_id = 9001;
    // The id arrives as text but is compared as a number with the finished 9001. A refused session
    // leaves the stored one null.
    EXPECT_FALSE(set_team_builder_session(state, parsed(R"({"gameId":"9001"})")));
    EXPECT_TRUE(state.inner.lock()->team_builder_session.is_null());
    EXPECT_TRUE(set_team_builder_session(state, parsed(R"({"gameId":"9002"})")));
}

TEST(ChampSelect, DropsWhatBelongedToAnotherGame) {
    BridgeState state;
    // The lock is held to the end of the test, so the function under test is the one that takes
    // the BridgeInner itself.
    auto inner = state.inner.lock();
    inner->champ_select_session = parsed(R"({"gameId":1})");
    inner->gameflow_game_id = 1;
    inner->queue_id = 450;
    inner->mayhem_draft_context = parsed(R"({"isMayhem":true})");
    inner->teambuilder_subset_champion_ids = {1};
    // Game 2 replaces game 1: the draft context and the subset go, and the queue changes from 450
    // to the session's own 420.
    EXPECT_TRUE(accept_champ_select_session(*inner, parsed(R"({"gameId":2,"queueId":420})")));
    EXPECT_TRUE(inner->mayhem_draft_context.is_null());
    EXPECT_TRUE(inner->teambuilder_subset_champion_ids.empty());
    EXPECT_EQ(inner->queue_id, 420);
}

TEST(ChampSelect, KnowsMayhem) {
    struct Case {
        const char* name;
        void (*prepare)(BridgeInner&);
        bool expected;
    };
    const Case cases[] = {
        {"nothing known", [](BridgeInner&) {}, false},
        {"mode in any case", [](BridgeInner& b) { b.game_mode = "Kiwi"; }, true},
        {"a longer mode", [](BridgeInner& b) { b.game_mode = "KIWIS"; }, false},
        {"a live draft while the client still says Lobby",
         [](BridgeInner& b) {
             // The queue in the live draft decides, although the raw phase lags behind at Lobby.
             b.raw_gameflow_phase = "Lobby";
             b.champ_select_session = parsed(R"({"queueId":2400})");
         },
         true},
        {"the team builder vouches for a draft without a queue",
         [](BridgeInner& b) {
             b.raw_gameflow_phase = "ChampSelect";
             b.champ_select_session = parsed(R"({"x":1})");
             // A team builder subset counts as evidence only because the draft names no queue. The
             // next case has the same subset, but there queue 420 overrules it.
             b.team_builder_session = parsed(R"({"teambuilderSubsetChampionIds":[1]})");
         },
         true},
        {"but not for one with a queue",
         [](BridgeInner& b) {
             b.raw_gameflow_phase = "ChampSelect";
             b.champ_select_session = parsed(R"({"queueId":420})");
             b.team_builder_session = parsed(R"({"teambuilderSubsetChampionIds":[1]})");
         },
         false},
        {"a running game by its draft",
         [](BridgeInner& b) {
             b.raw_gameflow_phase = "InProgress";
             b.mayhem_draft_context = parsed(R"({"isMayhem":true})");
         },
         true},
        {"a draft whose game was left",
         [](BridgeInner& b) {
             b.raw_gameflow_phase = "InProgress";
             b.mayhem_draft_context = parsed(R"({"isMayhem":true})");
             // The context belongs to game 5, which is also the finished game, so its isMayhem no
             // longer counts. Without these two ids the case would equal the previous one and be
             // true.
             b.mayhem_context_game_id = 5;
             b.finished_game_id = 5;
         },
         false},
    };
    for (const Case& c : cases) {
        BridgeInner inner;
        c.prepare(inner);
        EXPECT_EQ(is_current_session_mayhem(inner), c.expected) << c.name;
    }
}

TEST(ChampSelect, KnowsTheSupportedDraftQueues) {
    BridgeState state;
    // Each statement locks and releases separately, so the lock is free again when
    // supported_draft_queue() reads the state.
    auto with = [&](const char* session, std::int64_t queue) {
        state.inner.lock()->champ_select_session = parsed(session);
        state.inner.lock()->queue_id = queue;
        const auto found = supported_draft_queue(state);
        return std::pair(found.supported, found.queue);
    };
    EXPECT_EQ(with(R"({"queueId":420,"isCustomGame":true})", 0), std::pair(false, std::int64_t{0}));
    // The stored queue 440 fills in only when a session with content names no queue. A session's
    // own 450 wins over it, and with an empty session 440 isn't used at all.
    EXPECT_EQ(with(R"({"x":1})", 440), std::pair(true, std::int64_t{440}));
    EXPECT_EQ(with(R"({"queueId":450})", 440), std::pair(false, std::int64_t{450}));
    EXPECT_EQ(with("{}", 440), std::pair(false, std::int64_t{0}));
}

TEST(DraftSession, TakesDecisionsForTheCurrentDraftOnly) {
    ManualClock clock(1000);
    BridgeState state(clock);
    const std::string key = ensure_draft_session_id(state);
    // The id is built from the clock's 1000 ms at its first request and then stays the same.
    EXPECT_EQ(key, "rift-bp-1000");
    EXPECT_EQ(ensure_draft_session_id(state), key);
    auto decide = [&](const std::string& session, const char* decision) {
        auto record = set_training_challenge_decision(state, session, "c", decision, " top ");
        return record ? std::to_string(*(*record)["decidedAtMs"].as_u64()) : record.error().text();
    };
    // Even the right key is refused until a champion select session exists.
    EXPECT_EQ(decide(key, "accepted"), "training_challenge_draft_changed");
    state.inner.lock()->champ_select_session = parsed(R"({"x":1})");
    EXPECT_EQ(decide(key, " Accepted "), "1000");
    // The role is compared after trimming and without regard to case, so " top " and "TOP" are the
    // same. Both the challenge and the role must match.
    EXPECT_TRUE(is_training_challenge_accepted(state, "c", " top "));
    EXPECT_FALSE(is_training_challenge_accepted(state, "c", "MID"));
    EXPECT_FALSE(is_training_challenge_accepted(state, "d", "TOP"));
    // The clock still says 1000, yet a later decision gets a later time, 1001, so two decisions
    // can be put in order.
    EXPECT_EQ(decide(key, "skipped"), "1001");
    EXPECT_FALSE(is_training_challenge_accepted(state, "c", "TOP"));
    EXPECT_EQ(decide(key, "accept"), "invalid_training_challenge_decision");
    // "accept" is invalid too, but the draft is checked first, so the wrong session key decides
    // the error.
    EXPECT_EQ(decide("rift-bp-1", "accept"), "training_challenge_draft_changed");
    EXPECT_EQ(draft_challenge_state(state)["role"].as_text(), "TOP");
    EXPECT_EQ(draft_challenge_decision(state), "skipped");
    reset_draft_session(state);
    EXPECT_EQ(draft_challenge_decision(state), "pending");
}

TEST(DraftSession, KeepsAMayhemContextOnlyForItsSession) {
    BridgeState state;
    const Json session = parsed(R"({"gameId":3,"queueId":2400})");
    state.inner.lock()->champ_select_session = session;
    // The game and the queue agree, but the extra "x" makes this a different session from the
    // stored one, and the context is refused.
    EXPECT_FALSE(set_mayhem_draft_context(state, parsed(R"({"gameId":3,"queueId":2400,"x":1})"), parsed("{}")));
    EXPECT_TRUE(set_mayhem_draft_context(
        state, session, parsed(R"({"championRef":" Ahri ","sessionKey":"mayhem-3","benchChampionIds":[1]})")));
    // Keeps the champion but empties the bench: [1] becomes [], and poolSource records where the
    // context now comes from.
    preserve_mayhem_ingame_champion(state);
    const Json context = current_mayhem_draft_context(state);
    EXPECT_EQ(context["championRef"].as_text(), "Ahri");
    EXPECT_EQ(context["benchChampionIds"], Json::array());
    EXPECT_EQ(context["poolSource"].as_text(), "preserved-ingame-champion");
}

TEST(DraftSession, KeepsShownAugmentsThroughARefresh) {
    BridgeState state;
    const auto revision = request_mayhem_refresh(state);
    EXPECT_EQ(state.inner.lock()->mayhem_overlay_data["mode"].as_text(), "aram_mayhem");
    state.inner.lock()->mayhem_overlay_data.member("currentAugments").push(Json::object({{"id", 1}}));
    // A refresh raises the revision by one and writes it into the overlay data, while the augments
    // already shown stay in place.
    EXPECT_EQ(request_mayhem_refresh(state), revision + 1);
    const Json data = state.inner.lock()->mayhem_overlay_data;
    EXPECT_EQ(data["currentAugments"].size(), 1u);
    EXPECT_EQ(data.at_pointer("/runtime/refreshGeneration").as_u64(), revision + 1);
}

}
}
