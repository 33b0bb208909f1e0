/*
 * Feeds made-up snapshots to the teamfight state and checks the facts drawn from it: who holds a
 * buff, how gold compares, and what the player is told of his opponent. Apart from the table of
 * gold limits, the tests share one pattern: edit players_ or events_, call see() to make the edit
 * known, then ask facts() or build_coach_reference(). The state carries over from one see() to the
 * next, so the order of the calls and the seconds between them are part of each case.
 */
#include "coach/facts/teamfight_facts.hpp"
#include <gmock/gmock.h>
#include "coach/facts/item_prices.hpp"
#include "support/live_match.hpp"

namespace tarnivel::coach {
namespace {

// Ten players, one for each role on each side: "A0" to "A4" on ORDER, "B0" to "B4" on CHAOS. The player is A2 on Ahri
// against B2 on Syndra. Each has boots and a potion.
class TeamfightFactsTest : public testing::Test {
protected:
    // The index gives everything: i = 7 is "B2", CHAOS, MIDDLE, Syndra. The gold test counts the
    // items given here as 450 a player.
    TeamfightFactsTest() {
        constexpr const char* positions[] = {"TOP", "JUNGLE", "MIDDLE", "BOTTOM", "UTILITY"};
        constexpr const char* champions[] = {"Garen",  "Vi",      "Ahri",   "Jinx",    "Thresh",
                                             "Darius", "Warwick", "Syndra", "Caitlyn", "Nautilus"};
        for (int i = 0; i < 10; ++i) {
            const std::string name = fmt::format("{}{}", i < 5 ? "A" : "B", i % 5);
            players_.push(Json::object({{"riotId", name + "#1"},
                                        {"riotIdGameName", name},
                                        {"championName", champions[i]},
                                        {"team", i < 5 ? "ORDER" : "CHAOS"},
                                        {"position", positions[i % 5]},
                                        {"level", 6},
                                        {"isDead", false},
                                        {"items", parsed(R"([{"itemID":1001,"count":1},{"itemID":2003,"count":3}])")},
                                        {"scores", Json::object({{"deaths", 0}})}}));
        }
    }

    // Returns a reference into players_, so a change shows in the next see() and in all later ones
    // until it is undone. A misspelt name throws instead of quietly testing nothing.
    Json& player(std::string_view name) {
        for (Json& each : players_.items())
            if (each["riotIdGameName"] == Json(name)) return each;
        throw std::runtime_error("nobody has this name");
    }
    // Events pile up, and each later snapshot carries the whole list, so the code under test has
    // to cope with events it has already seen.
    void event(double time, const char* name, std::string_view killer, std::string_view victim = "") {
        events_.push(
            Json::object({{"EventName", name}, {"EventTime", time}, {"KillerName", killer}, {"VictimName", victim}}));
    }

    // The next snapshot; the wall clock goes on as the game's does.
    void see(double time, std::uint64_t late_ms = 0) {
        // Game second 1301 becomes 2'301'000 ms. late_ms counts for this call alone, so giving it
        // to one of two calls makes the wall clock and the game clock drift apart.
        now_ms_ = 1'000'000 + static_cast<std::uint64_t>(time * 1000) + late_ms;
        // The abilities add up to five points against level 6, which leaves the one unspent point
        // that the opponent test expects.
        const Json snapshot = Json::object(
            {{"gameData", Json::object({{"gameTime", time}, {"gameVersion", version_}})},
             {"activePlayer", parsed(R"({"riotId":"A2#1","abilities":{"Q":{"abilityLevel":2},"W":{"abilityLevel":1},
                                         "E":{"abilityLevel":2},"R":{"abilityLevel":0}}})")},
             {"allPlayers", players_},
             {"events", Json::object({{"Events", events_}})}});
        update_teamfight_state(state_, "7001", live_match(snapshot), now_ms_);
    }
    // Judged at now_ms_, so a test can move that alone and see how the facts age without a new
    // snapshot.
    Json facts() const { return build_teamfight_facts(state_, "7001", "reference", now_ms_); }
    // One word for each ally from A0 to A4, each followed by a space. The pointer goes into buffs_
    // and holds only until the next call.
    const char* baron_of_allies() {
        buffs_.clear();
        // Kept in a local because the loop runs over a part of it, which would be gone with a
        // temporary.
        const Json known = facts();
        for (const Json& each : known["equipment"]["teams"]["ally"]["players"].items())
            buffs_ += std::string(*each["buffs"][0]["status"].as_text()) + " ";
        return buffs_.c_str();
    }

    Json players_ = Json::array(), events_ = Json::array();
    // The game claims the very version that the price catalog is for.
    const Json version_ = embedded_item_price_catalog()->version;
    TeamfightFactsState state_;
    std::uint64_t now_ms_ = 0;
    std::string buffs_;
};

TEST_F(TeamfightFactsTest, ABuffBelongsToWhoWasAliveAndStayedSo) {
    player("A0").set("isDead", true);
    player("A1").set("isDead", true);
    see(1300);
    EXPECT_STREQ(baron_of_allies(), "unconfirmed unconfirmed unconfirmed unconfirmed unconfirmed ");

    // A3 falls 0.3 seconds before Baron does, so he gets nothing, though the snapshot before
    // showed him alive.
    event(1300.2, "ChampionKill", "B3", "A3");
    event(1300.5, "BaronKill", "A2");
    // A1 is dead at 1300 and alive at 1301 with the kill in between, so neither answer can be
    // proved. A0 is dead in both snapshots and surely got nothing.
    player("A1").set("isDead", false);  // came back just then: before or after?
    player("A3").set("isDead", true);
    see(1301);
    EXPECT_STREQ(baron_of_allies(), "not_granted unknown held not_granted held ");
    // The buff runs 180 seconds from the kill, not from the snapshot: 1300.5 + 180 = 1480.5. At
    // 1301 there are 179.5 seconds left, which are given as 180.
    const Json buff = facts()["equipment"]["teams"]["ally"]["players"][2]["buffs"][0];
    EXPECT_EQ(
        buff.to_text(),
        R"({"eventTime":1300.5,"expiresAtGameTime":1480.5,"kind":"baron","remainingSeconds":180,"status":"held"})");

    // The kill event alone must end the buff, since isDead is never set for A2.
    event(1301.5, "ChampionKill", "B0", "A2");  // and is alive again, by an item
    // A4 has neither a kill event nor isDead; the death count going from 0 to 1 is the only trace.
    player("A4").member("scores").set("deaths", 1);
    see(1302);
    EXPECT_STREQ(baron_of_allies(), "not_granted unknown lost_on_death not_granted lost_on_death ");
    // 2.9 seconds after the last snapshot is still close enough to carry the statuses on. The next
    // step is 3.1 seconds, and a death could have gone unseen in it.
    see(1304.9);
    EXPECT_STREQ(baron_of_allies(), "not_granted unknown lost_on_death not_granted lost_on_death ");
    see(1308);
    EXPECT_STREQ(baron_of_allies(), "unknown unknown unknown unknown unknown ") << "too long ago";
    // The moment of expiry itself counts as expired. It overrides both the long gap and the
    // question of who ever had the buff.
    see(1480.5);
    EXPECT_STREQ(baron_of_allies(), "expired expired expired expired expired ");
}

TEST_F(TeamfightFactsTest, NobodyIsSaidToHoldABuffThatWasNotSeenTaken) {
    // Starts from an empty state each time and puts the kill half a second after the first
    // snapshot. Changes to players_ are not undone, so the cases after the edits of B4 build on
    // them.
    const auto taken = [&](double before, double after, std::uint64_t late_ms, const char* killer) {
        state_ = {};
        events_ = Json::array();
        see(before);
        event(before + 0.5, "BaronKill", killer);
        see(after, late_ms);
        // Copied, because the next call writes over the text.
        return std::string(baron_of_allies());
    };
    EXPECT_EQ(taken(1300, 1301, 0, "A2"), "held held held held held ");
    // Snapshots 3.5 seconds apart leave too much unseen. In the case after it the game moves on by
    // 1000 ms but the wall clock by 3001.
    EXPECT_EQ(taken(1300, 1303.5, 0, "A2"), "unknown unknown unknown unknown unknown ");
    EXPECT_EQ(taken(1300, 1301, 2001, "A2"), "unknown unknown unknown unknown unknown ") << "the clocks disagree";
    EXPECT_EQ(taken(1300, 1301, 0, "B2"), "unconfirmed unconfirmed unconfirmed unconfirmed unconfirmed ");
    // The killer's name now fits a player on each side, so the kill can't be credited to either.
    player("B4").set("summonerName", "A2");
    EXPECT_EQ(taken(1300, 1301, 0, "A2"), "unconfirmed unconfirmed unconfirmed unconfirmed unconfirmed ") << "who?";
    // A0 is a clear killer again, but the sides are no longer five and five, so the roster itself
    // is in doubt.
    player("B4").set("team", "ORDER");
    EXPECT_EQ(taken(1300, 1301, 0, "A0"), "unknown unknown unknown unknown unknown ") << "six against four";
}

TEST_F(TeamfightFactsTest, ANewMatchBeginsAnew) {
    see(1300);
    event(1300.5, "BaronKill", "A2");
    see(1301);
    const std::uint64_t seen_at = state_.updated_at_ms;
    // The game time hasn't moved, so this must not pass for news: a repeated snapshot would
    // otherwise make old facts look fresh.
    see(1301, 500);
    EXPECT_EQ(state_.updated_at_ms, seen_at) << "the same snapshot";
    events_ = Json::array();
    // Going back by a tenth of a second is enough to count as another match. The events are
    // emptied first, or the kill could be found again.
    see(1300.9);
    EXPECT_TRUE(state_.objective_buffs.empty());
    see(-1);
    EXPECT_FALSE(state_.last_game_time);
}

TEST_F(TeamfightFactsTest, TeamsAndLanesAreComparedByTheirItems) {
    // These items have no count, and each is taken as one. Together they are worth 3800.
    player("A2").set("items", parsed(R"([{"itemID":3031},{"itemID":1001}])"));
    see(600);
    see(601);
    const Json equal = facts();
    const Json& equipment = equal["equipment"];
    EXPECT_EQ(equipment["teams"]["enemy"]["totalGold"], Json(5 * 450));
    // The other four allies cancel out against four enemies, which leaves A2's 3800 against B2's
    // 450. That is 3350, beyond the 3000 up to which a team is only slightly ahead.
    EXPECT_EQ(equipment["difference"], Json(3800 - 450));
    EXPECT_EQ(equipment["comparison"], Json("ahead"));
    EXPECT_EQ(equipment["lane"][2].to_text(), R"({"comparison":"ahead","difference":3350,"role":"MID"})");
    EXPECT_EQ(equipment["lane"][0]["comparison"], Json("even"));

    // One item without a price voids the total of the whole team and the comparison with it; a
    // partial sum would look like a real one.
    player("B0").set("items", parsed(R"([{"itemID":999999}])"));
    see(602);
    const Json unpriced = facts();
    EXPECT_EQ(unpriced["equipment"]["teams"]["enemy"]["totalGold"], Json());
    EXPECT_EQ(unpriced["equipment"]["comparison"], Json());
    const Json& changed_items = unpriced["equipment"]["teams"]["enemy"]["players"][0]["recentEquipmentChange"];
    EXPECT_EQ(changed_items["lastChangedAtGameTime"], Json(602.0));

    // The text used for comparing must not change just because a millisecond has passed.
    now_ms_ += 1;
    EXPECT_EQ(teamfight_facts_comparison_json(facts()), teamfight_facts_comparison_json(unpriced));
    // Now 3001 ms after the snapshot: the facts are stale, and the totals are withheld as well as
    // marked.
    now_ms_ += 3000;
    EXPECT_EQ(facts()["fresh"], Json(false));
    EXPECT_EQ(facts()["equipment"]["teams"]["ally"]["totalGold"], Json());
}

// The edges differ. A team is even up to and including 1000, a lane only below 500; the slight
// lead ends after 3000 for a team and after 1500 for a lane. Negative differences mirror this.
TEST(GoldComparison, HasItsOwnLimitsForTeamsAndLanes) {
    const struct {
        GoldOf level;
        std::int64_t difference;
        std::string_view label;
    } cases[] = {{GoldOf::team, 1000, "even"},           {GoldOf::team, 1001, "slight_ahead"},
                 {GoldOf::team, -3000, "slight_behind"}, {GoldOf::team, 3001, "ahead"},
                 {GoldOf::lane, -499, "even"},           {GoldOf::lane, 500, "slight_ahead"},
                 {GoldOf::lane, 1500, "slight_ahead"},   {GoldOf::lane, -1501, "behind"}};
    for (const auto& c : cases) EXPECT_EQ(gold_comparison_label(c.difference, c.level), c.label) << c.difference;
}

TEST_F(TeamfightFactsTest, ThePlayerIsShownHisOpponent) {
    // Asking leaves a trace in state_: an answer, even one with show false, starts a pause of a
    // second in which the next call gets null.
    auto reference = [&](std::string_view role = "MID") {
        return build_coach_reference(state_, "7001", role, now_ms_);
    };
    EXPECT_TRUE(reference().is_null());
    see(34.9);
    EXPECT_EQ(reference()["show"], Json(false));
    see(35.8);
    EXPECT_TRUE(reference().is_null()) << "the last one is younger than a second";
    // 1.1 seconds after the answer at 34.9. The null at 35.8 didn't start the pause again.
    see(36);
    // Kept, since asking again at the same moment would give null.
    const Json shown = reference();
    EXPECT_EQ(shown["show"], Json(true));
    EXPECT_EQ(shown["champion"], Json("Syndra"));
    EXPECT_EQ(shown["skillEstimates"]["entries"][0]["slot"], Json("Q"));
    EXPECT_TRUE(shown["skillEstimates"]["entries"][0]["estimatedAfterUseSecondsRange"].is_array());
    EXPECT_EQ(shown["starter"], Json("window_passed"));
    EXPECT_EQ(shown["ownSkillUpgrade"]["unspentPoints"], Json(1));
    EXPECT_EQ(shown["ownSkillUpgrade"]["planStatus"], Json("unavailable"));

    // B3 and B4 both stand at the bottom now, and neither may be picked.
    player("B4").set("position", "BOTTOM");
    see(38);
    EXPECT_EQ(reference("ADC")["show"], Json(false)) << "which of the two?";
}

// Time is synchronised in the middle of the match.
TEST_F(TeamfightFactsTest, TheOpponentStaysWhenTheClockIsSetBack) {
    // The wall clock starts an hour ahead, at 4'640'000 ms, and drops to 1'041'000 with the next
    // snapshot. If the pause of a second were measured blindly from the earlier answer, nothing
    // would be shown for an hour.
    see(40, 3'600'000);
    ASSERT_FALSE(build_coach_reference(state_, "7001", "MID", now_ms_).is_null());
    see(41);
    EXPECT_EQ(build_coach_reference(state_, "7001", "MID", now_ms_)["show"], Json(true));
}

}
}
