/*
 * Checks which teaching card is selected for the player's level and game time, how a lesson moves
 * on once a card has been told, and when a card is shown without voice. The fixture holds one
 * match, one TeachingCardState and a clock; told hands them to select_teaching_card, which edits
 * the rules in place. Within a test the state carries over from call to call, so the order of
 * calls matters.
 */
#include "coach/reminders/library/teaching_cards.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

// An opening card for these levels
Json card(std::string_view id, int from, int to, std::string_view gate = "{}", std::string_view lesson = "book") {
    // The gate is laid over the level range, so it can add limits such as beforeTime to
    // _reviewedOpening. Cards with the same lesson share a _logicalRuleId.
    Json made = parsed(R"({"championBook": {}, "teachingOrigin": "builtin_opening", "op": "and", "conditions": [],
                           "teachingVoiceDeadline": 4})");
    made.set("id", id);
    made.set("_logicalRuleId", lesson);
    made.set("_reviewedOpening", changed(Json::object({{"stageLevel", from}, {"lastStageLevel", to}}), gate));
    return made;
}

struct TeachingCards : testing::Test {
    ReminderBookContext match{.game_id = "7", .own_champion = "ahri", .role = "MID"};
    TeachingCardState state;
    std::uint64_t now_ms = 1000;

    TeachingCards() { be(3, 200); }
    void be(int level, double game_time) {
        match.signal = parsed(R"({"dead": false, "selfKeystone": 8112, "opponentSummonerSpells": [4, 14]})");
        match.signal.set("level", level);
        match.signal.set("gameTime", game_time);
    }
    Json told(Json rules) {
        select_teaching_card(rules, {match, {}}, state, now_ms);
        return rules;
    }
    // Looks at the first rule that is left; an empty string means that no card was selected.
    std::string id_of(Json rules) {
        const Json left = told(std::move(rules));
        return left.empty() ? "" : std::string(left[0]["id"].as_text().value());
    }
};

TEST_F(TeachingCards, TheOneForThisLevelIsTold) {
    const Json later = card("later", 4, 5), now = card("now", 3, 5);
    // Level 3 lies within 3 to 5 but below 4, so now wins although later stands first in the list.
    EXPECT_EQ(id_of(Json::array({later, now})), "now");
    EXPECT_EQ(id_of(Json::array({later})), "later") << "rather too early than not at all";
    EXPECT_EQ(id_of(Json::array({card("past", 1, 2, R"({"beforeTime": 300})"), later})), "past");

    // The player is at level 3 and time 200. The before limits are exclusive: 200 shuts the card
    // and 200.1 doesn't. A requirement that isn't known, such as weather, shuts it too.
    const std::pair<const char*, bool> gates[] = {
        {R"({"beforeTime": 200})", false},
        {R"({"beforeTime": 200.1})", true},
        {R"({"beforeLevel": 3})", false},
        {R"({"minimumLevel": 4})", false},
        {R"({"requires": {"selfKeystone": 8112, "opponentSummonerSpell": 14}})", true},
        {R"({"requires": {"opponentSummonerSpell": 12}})", false},
        {R"({"requires": {"weather": "fine"}})", false},
    };
    for (const auto& [gate, is_told] : gates)
        EXPECT_EQ(id_of(Json::array({card("a", 3, 5, gate)})) == "a", is_told) << gate;
    match.signal = {};
    EXPECT_EQ(id_of(Json::array({now})), "") << "nothing is known of the player";
}

TEST_F(TeachingCards, OneLessonIsToldCardByCard) {
    const Json cards = Json::array(
        {card("opening-book-a", 3, 5), card("opening-book-b", 3, 5), card("opening-book-c", 3, 5, "{}", "other")});
    EXPECT_EQ(told(cards).size(), 1u);
    // The clock stands at 1000, before the expiry at 5000, so this card stays selected until the
    // receipt with its eventKey arrives.
    note_told_card(state, parsed(R"({"ruleId": "opening-book-a", "eventKey": "e", "expiresAtMs": 5000,
                                     "logicalRuleId": "book"})"));
    EXPECT_EQ(id_of(cards), "opening-book-a") << "it is being told";
    clear_teaching_on_receipt(state, parsed(R"({"receiptId": "e"})"));
    EXPECT_EQ(id_of(cards), "opening-book-b");
    note_told_card(state, parsed(R"({"ruleId": "opening-book-b", "eventKey": "f", "expiresAtMs": 5000})"));
    // No receipt comes for f; the clock reaches its expiry exactly, and that is enough to end the
    // card.
    now_ms = 5000;
    EXPECT_EQ(id_of(cards), "") << "the other lesson isn't begun";
}

TEST_F(TeachingCards, ALateCardIsOnlyShown) {
    // The voice deadline of the card is 4. At level 3 speak stays unset, and at level 4 it is
    // already false, so the deadline level itself is too late for the voice.
    EXPECT_TRUE(told(Json::array({card("a", 3, 5)}))[0]["speak"].is_null());
    be(4, 200);
    EXPECT_EQ(told(Json::array({card("a", 3, 5)}))[0]["speak"], Json(false));
}

}
}
