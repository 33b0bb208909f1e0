/*
 * Reads champion names out of loosely shaped JSON and puts them in the order of their roles.
 */
#include "base/game/lane_champions.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel {
namespace {

TEST(LaneChampions, AChampionIsNamedInManyWays) {
    // Inside an object a name wins over an id, and a blank name is passed over for the next field.
    // "None" and 0 mean nobody.
    const std::pair<const char*, const char*> cases[] = {
        {R"(" Ahri ")", "Ahri"},
        {R"("None")", ""},
        {"103", "103"},
        {"0", ""},
        {"[\"Ahri\"]", ""},
        {"true", ""},
        {R"({"championName": " ", "championKey": "Ahri"})", "Ahri"},
        {R"({"championName": {"name": "Ahri"}, "championId": 1})", "Ahri"},
        {R"({"champion_id": 103})", "103"},
        {"{}", ""},
    };
    for (const auto& [champion, name] : cases) EXPECT_EQ(payload_champion_name(parsed(champion)), name) << champion;
}

TEST(LaneChampions, StandInTheOrderOfTheirRoles) {
    // The lower-case "mid" is not accepted as a role, so Ahri is missing from the results below.
    const Json line_up =
        parsed(R"({"SUPPORT": "Lulu", "TOP": {"name": "Aatrox"}, "ADC": "Jinx", "JUNGLE": 254, "mid": "Ahri"})");
    EXPECT_EQ(role_keyed_champions(line_up).to_text(),
              R"({"ADC":"Jinx","JUNGLE":"254","SUPPORT":"Lulu","TOP":"Aatrox"})");
    EXPECT_TRUE(role_keyed_champions(parsed(R"({"TOP": ""})")).is_null());
    // Numbers in the list are dropped. If no name remains, the line-up is used instead.
    EXPECT_EQ(ordered_role_values(parsed("[1, 2]"), line_up).to_text(), R"(["Aatrox","254","Jinx","Lulu"])");
    EXPECT_EQ(ordered_role_values(parsed(R"([1, "Zed", "Vi"])"), line_up).to_text(), R"(["Zed","Vi"])");
    EXPECT_EQ(ordered_role_values(Json(), Json()).to_text(), "[]");
}

}
}
