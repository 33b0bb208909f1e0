/*
 * Checks how raw statuses are turned into the one status that may be shown for a role and match.
 * The tests send observations through one memory, which holds the last payload and a revision
 * number, so the order and times of the calls decide the outcome. A call to act is first toned
 * down to "prepare" and released after a second of agreeing observations. Stale or unusable input
 * withdraws what was shown, and the action decision attached to a status is derived from its
 * evidence.
 */
#include "coach/guidance/status_authority.hpp"
#include <gtest/gtest.h>
#include "base/core/text.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

constexpr const char* go = R"({"statusBubble": {"tone": "go", "stateKey": "recall_mid", "label": "L", "short": "S"}})";

// The cases fill this by position, so the order of the fields matters: observed time, current
// time, key, role, epoch, skips, freshness.
struct Seen {
    std::uint64_t observed_at, now;
    std::string_view key = "a";
    std::string_view role = "MID", epoch = "7";
    bool skips = false;
    std::uint64_t fresh_for = 3000;
};

// Keeps the memory between calls, so that several decisions in one test build on each other. Game
// time stays fixed at 600.
struct Authority {
    Json decide(std::string_view status, const Seen& seen) {
        return decide_status_authority(memory, parsed(status),
                                       {.role = seen.role,
                                        .epoch = seen.epoch,
                                        .observation_key = seen.key,
                                        .observed_at_ms = seen.observed_at,
                                        .fresh_for_ms = seen.fresh_for,
                                        .now_ms = seen.now,
                                        .game_time = 600,
                                        .skip_stabilization = seen.skips});
    }
    StatusAuthorityMemory memory;
};

TEST(StatusAuthority, ACallToActIsMadeOnceItHasBeenSeenForASecond) {
    Authority authority;
    const auto tone = [](const Json& status) { return status["statusTone"]; };
    const Json first = authority.decide(go, {10'000, 10'000, "a"});
    EXPECT_EQ(tone(first), Json("prepare"));
    EXPECT_EQ(first["statusBubble"]["stateKey"], Json("recall_mid_verifying"));
    EXPECT_EQ(first["statusBubble"]["copyId"], Json("recall_mid.verifying.v0"));
    EXPECT_EQ(first["statusBubble"]["short"], Json("复看当前局面 · 稳线补刀"));
    EXPECT_EQ(status_action_decision(first)["missingGates"], Json::array({"stable_distinct_observations"}));
    // A payload that only asks for a check yields no revision here, although the memory has
    // already counted it as 1.
    EXPECT_FALSE(status_authority_revision(authority.memory, first, 10'000)) << "it only says that it must be checked";
    // Only 999 ms after the first sight, so it is still held back. The wording did not change
    // either, and so the revision stays at 1.
    EXPECT_EQ(tone(authority.decide(go, {10'999, 10'999, "b"})), Json("prepare"));
    EXPECT_EQ(authority.memory.revision, 1u);

    // Exactly 1,000 ms after the first observation, under a new key, the call is released and
    // takes revision 2.
    const Json second = authority.decide(go, {11'000, 11'000, "c"});
    EXPECT_EQ(tone(second), Json("go"));
    // Built from role, epoch and revision, so a new revision gives a new key.
    EXPECT_EQ(second["priorityKey"], Json("native_status:MID:7:2"));
    // Label and short text are joined by a full-width colon.
    EXPECT_EQ(second["coachNote"]["message"], Json("L：S"));
    // Observed at 11'000 and fresh for 3,000 ms, the status is still valid at 13'999. At 14'000 it
    // is gone, and the same observation then also empties the remembered payload.
    EXPECT_TRUE(status_authority_revision(authority.memory, second, 13'999));
    EXPECT_EQ(authority.decide(go, {11'000, 13'999, "c"}), second) << "the same observation";
    EXPECT_TRUE(authority.decide(go, {11'000, 14'000, "c"}).is_null());
    EXPECT_TRUE(authority.memory.last_payload.is_null());
}

TEST(StatusAuthority, ACallWhoseReasonsChangeIsCheckedAnew) {
    Authority authority;
    authority.decide(go, {10'000, 10'000, "a"});
    ASSERT_EQ(authority.decide(go, {11'000, 11'000, "b"})["statusTone"], Json("go"));
    // Same tone and wording as before, but another state key. That is enough to start a new second
    // of checking at 12'000, which ends at 13'000.
    constexpr const char* other_reason =
        R"({"statusBubble": {"tone": "go", "stateKey": "recall_top", "label": "L", "short": "S"}})";
    EXPECT_EQ(authority.decide(other_reason, {12'000, 12'000, "c"})["statusTone"], Json("prepare"));
    EXPECT_EQ(authority.decide(other_reason, {13'000, 13'000, "d"})["statusTone"], Json("go"));
}

TEST(StatusAuthority, WhatCannotBeShownTakesAwayWhatIs) {
    struct Case {
        const char* name;
        const char* status;
        Seen seen;
        bool clears = true;
    };
    // In "too old" the age is 1,201 ms against a freshness of 1,200. The next case claims 5,000 ms
    // but is refused at 3,001, so a status can't extend its own life that far. "Expired" is
    // refused at exactly 3,000. A status without a bubble returns null as well, but leaves the
    // remembered payload alone, unlike a bubble of the wrong kind.
    const Case cases[] = {
        {"nothing to say", "null", {11'000, 11'000, "b"}},
        {"no observation", go, {11'000, 11'000, ""}},
        {"from the future", go, {11'001, 11'000, "b"}},
        {"too old", go, {11'000, 12'201, "b", "MID", "7", true, 1200}},
        {"old whatever it says of itself", go, {11'000, 14'001, "b", "MID", "7", true, 5000}},
        {"expired", go, {11'000, 14'000, "b", "MID", "7", true}},
        {"a bubble of another kind", R"({"statusBubble": 1})", {11'000, 11'000, "b"}},
        {"no bubble at all", R"({"text": "x"})", {11'000, 11'000, "b"}, false},
    };
    for (const Case& c : cases) {
        Authority authority;
        // Skipping stabilization puts a "go" into the memory with one call, so there is something
        // to take away.
        ASSERT_FALSE(authority.decide(go, {10'000, 10'000, "a", "MID", "7", true}).is_null());
        EXPECT_TRUE(authority.decide(c.status, c.seen).is_null()) << c.name;
        EXPECT_EQ(authority.memory.last_payload.is_null(), c.clears) << c.name;
    }
    Authority authority;
    authority.decide(go, {10'000, 10'000, "a", "MID", "7", true});
    // Only the epoch differs in kind here. The revision goes from 1 to 3 in this single call.
    EXPECT_FALSE(authority.decide(go, {10'100, 10'100, "b", "MID", "8", true}).is_null());
    EXPECT_EQ(authority.memory.revision, 3u) << "another match: one number for the end, one for the new status";
}

TEST(StatusAuthority, WordingStaysWhileTheSameIsBeingVerified) {
    // The marker sits after the last evidence field, so an inserted cause has to begin with its
    // own comma, and an empty one still leaves valid JSON. Plain replacement is used because the
    // JSON is full of braces, which a format string would need doubled.
    constexpr const char* prepare =
        R"({"statusBubble": {"tone": "prepare", "stateKey": "old", "label": "Old", "short": "O",
        "evidence": {"roleDecision": {"action": "recall", "targetLane": "mid", "blockedGates": [] %s}}}})";
    constexpr const char* ready = R"({"statusBubble": {"tone": "go", "stateKey": "new", "label": "New",
        "evidence": {"roleDecision": {"action": "recall", "targetLane": "%s", "blockedGates": []}}}})";
    struct Case {
        const char* name;
        const char* cause;
        const char* lane;
        const char* label;
        std::uint64_t revision;
    };
    // The second status comes 500 ms after the first, too early for a "go". With the same action
    // and lane the old label and revision 1 stay. Another lane, or an earlier status limited by an
    // unsafe position, brings the neutral "to be confirmed" label and revision 2.
    const Case cases[] = {
        {"the same", "", "mid", "Old", 1},
        {"elsewhere", "", "top", "局面变化待确认", 2},
        {"the player stood in danger", R"(, "limitingCause": "lane_position_safe")", "mid", "局面变化待确认", 2},
    };
    for (const Case& c : cases) {
        Authority authority;
        authority.decide(replace_all(prepare, "%s", c.cause), {10'000, 10'000, "a"});
        const Json next = authority.decide(replace_all(ready, "%s", c.lane), {10'500, 10'500, "b"});
        EXPECT_EQ(next["statusBubble"]["label"], Json(c.label)) << c.name;
        EXPECT_EQ(authority.memory.revision, c.revision) << c.name;
    }
}

TEST(ActionDecision, IsMadeOfWhatTheEvaluatorKnows) {
    struct Case {
        const char* bubble;
        const char* role;
        const char* expected;
    };
    // The fallbacks are the point here. An empty candidateAction takes the value of action, and
    // missingGates given as text becomes an empty list. A refused self-readiness adds a missing
    // gate. The enemy champion is named for the counter-gank but not for the objective, though
    // both have the same gank evidence. The counter-gank finds its lane in the end of its state
    // key.
    const Case cases[] = {
        {R"({"tone": "danger", "stateKey": "low_health"})", "MID",
         R"({"action": "back_off", "candidateAction": "back_off", "targetLane": null, "passedGates": ["native_role_rules"],
             "blockedGates": ["selected_action_veto"], "evidenceRefs": ["a"], "verdict": "danger",
             "expiresAtMs": 13000, "expiresAtGameTime": 603.0, "taskProgressEligible": false})"},
        {R"({"tone": "stable", "evidence": {"roleDecision": {"action": "x", "candidateAction": "", "objective": "dragon",
             "missingGates": "none"}}})",
         "TOP", R"({"action": "x", "candidateAction": "x", "targetObjective": "dragon", "missingGates": []})"},
        {R"({"tone": "prepare", "stateKey": "objective_resource_commit.dragon", "evidence": {
             "resourceDecision": {"stableEvidence": ["s"], "missingEvidence": ["m"]}, "objectiveWindow": {"key": "dragon"},
             "jungleGankWindow": {"enemyChampion": "Ahri"}, "selfReadiness": {"permission": false}}})",
         "JUNGLE",
         R"({"action": "resource_support", "targetChampion": null, "targetObjective": "dragon", "passedGates": ["s"],
             "missingGates": ["m", "self_combat_readiness"], "evidenceRefs": ["a", "statusBubble.evidence"]})"},
        {R"({"tone": "danger", "stateKey": "gank_window_counter_top", "evidence": {
             "jungleGankWindow": {"enemyChampion": "Ahri"}}})",
         "JUNGLE",
         R"({"action": "countergank", "targetLane": "top", "targetChampion": "Ahri",
             "passedGates": ["native_jungle_action_arbitration"], "blockedGates": ["selected_action_veto"]})"},
    };
    for (const Case& c : cases) {
        Authority authority;
        // Doubled braces are literal ones for the formatter; those inside the inserted bubble need
        // no escaping. The observation at 10'000 is fresh for 3,000 ms, which gives expiresAtMs
        // 13000 and, from game time 600, expiresAtGameTime 603.
        const Json status =
            authority.decide(fmt::format(R"({{"status_bubble": {}, "runtimeAuthority": {{}}}})", c.bubble),
                             {10'000, 10'000, "a", c.role});
        const Json& decision = status_action_decision(status);
        const Json expected = parsed(c.expected);
        for (const auto& [key, value] : expected.members()) EXPECT_EQ(decision[key], value) << c.bubble << key;
        // The input has only the snake_case bubble. The result must hold the same bubble under
        // both spellings and under the authority record, so that readers of either get one answer.
        EXPECT_EQ(status["runtimeAuthority"]["status"]["selected"], status["statusBubble"]);
        EXPECT_EQ(status["statusBubble"], status["status_bubble"]);
    }
}

}
}
