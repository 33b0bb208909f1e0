/*
 * Checks the table that sets the worth of each ally's items beside that of his lane opponent.
 * Small helpers build the game's snapshot and the client's knowledge, overlay_of() joins the two
 * and builds the overlay, and rows_in() turns its rows into short lines to compare. The cases
 * settle who goes in which row and when a sum must be null because a price, a lane or a side isn't
 * known.
 */
#include "coach/guidance/economy_overlay.hpp"
#include <gtest/gtest.h>
#include "coach/context/lane_assignment.hpp"
#include "coach/facts/item_prices.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

const std::uint64_t boots = 1001, sword = 1036;

// Expected sums are taken from the catalog, so new prices don't break the tests.
std::int64_t price(std::uint64_t item) { return embedded_item_price_catalog()->prices.at(item); }

// The position is what the game itself reports; "" stands for a player whose lane it doesn't tell.
Json player(const char* champion, const char* team, const char* position, std::vector<std::uint64_t> items) {
    Json owned = Json::array();
    for (std::uint64_t item : items) owned.push(Json::object({{"itemID", item}, {"count", 1}}));
    return Json::object({{"riotId", std::string(champion) + "#1"},
                         {"championName", champion},
                         {"team", team},
                         {"position", position},
                         {"level", 6},
                         {"items", owned}});
}

// Ahri is always the one playing, so her side is the ally side and a snapshot needs her in it for
// the overlay to have sides.
Json snapshot(Json players) {
    return Json::object({{"activePlayer", parsed(R"({"riotId":"Ahri#1"})")}, {"allPlayers", std::move(players)}});
}

// What the League client knows beside the game
Json client(Json lanes = {}) {
    // Reports the catalog's own version, which lets the prices be used. Without a version no item
    // has a worth, as the last test shows.
    return Json::object({{"lcuRuntime", Json::object({{"gameVersion", embedded_item_price_catalog()->version}})},
                         {"myLaneAssignments", std::move(lanes)}});
}

Json overlay_of(const Json& game, const Json& client, std::uint64_t now_ms = 0) {
    return build_economy_overlay(read_match_with_lanes(game, client), now_ms);
}

// "MID Ahri 1100 - Lux 350 = 750"
std::vector<std::string> rows_in(const Json& overlay) {
    // Tells an empty place, "nobody", from a player whose worth is unknown, who prints as "null".
    const auto side = [](const Json& entry) {
        return entry.is_null() ? "nobody"
                               : std::string(*entry["championName"].as_text()) + " " + entry["netWorth"].to_text();
    };
    std::vector<std::string> rows;
    for (const Json& row : overlay["rows"].items())
        rows.push_back(fmt::format("{} {} - {} = {}", *row["slotLabel"].as_text(), side(row["ally"]),
                                   side(row["enemy"]), row["diff"].to_text()));
    return rows;
}

TEST(EconomyOverlay, ComparesLaneByLane) {
    // Zed shares the middle with Ahri and gets no row, but his boots still count in the total.
    // "Nobody" has a blank team and counts nowhere. Ashe and Sona have no known lane, so they go
    // in numbered rows after the lanes.
    const Json game = snapshot(
        Json::array({player("Lux", "CHAOS", "MIDDLE", {sword}), player("Ahri", "ORDER", "MIDDLE", {boots, sword}),
                     player("Zed", "ORDER", "MIDDLE", {boots}), player("Garen", "CHAOS", "TOP", {}),
                     player("Ashe", "CHAOS", "", {boots}), player("Sona", "CHAOS", "", {}),
                     player("Vi", "ORDER", "", {sword}), player("Nobody", " ", "TOP", {boots})}));
    // Vi's lane comes only from the client, which puts her in the jungle.
    const Json overlay = overlay_of(game, client(parsed(R"({"JUNGLE":"Vi"})")), 42);
    EXPECT_EQ(rows_in(overlay),
              (std::vector<std::string>{
                  "TOP nobody - Garen 0 = null", fmt::format("JUG Vi {} - nobody = null", price(sword)),
                  fmt::format("MID Ahri {} - Lux {} = {}", price(boots) + price(sword), price(sword), price(boots)),
                  fmt::format("1 nobody - Ashe {} = null", price(boots)), "2 nobody - Sona 0 = null"}));
    // Allies are Ahri's boots and sword, Zed's boots and Vi's sword. Enemies are Lux's sword and
    // Ashe's boots, with nothing from Garen and Sona.
    EXPECT_EQ(overlay["totals"], Json::object({{"ally", 2 * (price(boots) + price(sword))},
                                               {"enemy", price(boots) + price(sword)},
                                               {"diff", price(boots) + price(sword)}}));
    EXPECT_EQ(overlay["pricePatchVerified"], Json(true));
    EXPECT_EQ(overlay["updatedAt"], Json(42));
    const Json& vi = overlay["rows"][1]["ally"];
    // The lane that was filled in is marked with its source, and the official one stays empty, so
    // a reader can tell them apart.
    EXPECT_EQ(vi["position"], Json("JUNGLE"));
    EXPECT_EQ(vi["positionSource"], Json("assignment_fallback"));
    EXPECT_EQ(vi["officialPosition"], Json(""));
    EXPECT_EQ(vi["summonerName"], Json("Vi#1"));
    EXPECT_FALSE(vi.contains("hasFlash"));
}

TEST(EconomyOverlay, PutsNobodyBesideAnOpponentByAGuess) {
    Json jungler = player("Ahri", "ORDER", "", {boots});
    // Smite hints at the jungle, but a hint is not enough for a lane: the row must be "1" and not
    // "JUG".
    jungler.set("summonerSpells", parsed(R"({"summonerSpellOne": {"displayName": "Smite"}})"));
    const Json overlay = overlay_of(snapshot(Json::array({jungler, player("Lux", "CHAOS", "", {boots})})), client());
    EXPECT_EQ(rows_in(overlay), std::vector<std::string>{fmt::format("1 Ahri {0} - Lux {0} = 0", price(boots))});
}

TEST(EconomyOverlay, SaysWhatItDoesntKnow) {
    const Json own = player("Ahri", "ORDER", "MIDDLE", {boots}), odd = player("Lux", "CHAOS", "MIDDLE", {999999});
    // Even the boots, which the catalog knows, are worth null here, since nothing says which
    // version is being played.
    const Json without_prices = overlay_of(snapshot(Json::array({own, odd})), {});
    EXPECT_EQ(rows_in(without_prices), std::vector<std::string>{"MID Ahri null - Lux null = null"});
    EXPECT_EQ(without_prices["totals"], parsed(R"({"ally":null,"enemy":null,"diff":null})"));
    EXPECT_EQ(without_prices["observedPatch"], Json());
    EXPECT_EQ(without_prices["pricePatchVerified"], Json(false));

    // An unknown item voids only its own side's total and the difference.
    const Json one_unknown = overlay_of(snapshot(Json::array({own, odd})), client());
    EXPECT_EQ(one_unknown["totals"], Json::object({{"ally", price(boots)}, {"enemy", nullptr}, {"diff", nullptr}}));

    // With no players, or with the player's own side unknown, there is no overlay at all, not an
    // empty one.
    EXPECT_EQ(overlay_of(snapshot(Json::array()), client()), Json());
    EXPECT_EQ(overlay_of(snapshot(Json::array({changed(own, R"({"team":null})")})), client()), Json());
}

}
}
