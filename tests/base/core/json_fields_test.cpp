#include "base/core/json_fields.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel {
namespace {

TEST(JsonFields, FirstTextIsTheFirstKeyWithATextOrTheFirstThatSaysSomething) {
    const Json player = parsed(R"({"riotId": 5, "blank": " 　", "summonerName": " Ann "})");
    EXPECT_EQ(json_first_string(player, {"riotId", "summonerName"}), "Ann");
    EXPECT_EQ(json_first_string(player, {"blank", "summonerName"}), "");
    EXPECT_EQ(first_nonempty_text(player, {"blank", "summonerName"}), "Ann");
    EXPECT_EQ(json_first_string(Json("Ann"), {"riotId"}), "");
}

TEST(JsonFields, FirstIntegerPassesOverEverythingElse) {
    const Json value =
        parsed(R"({"text": "12", "seven": 7, "real": 70.0, "large": 18446744073709551615, "minus": -4})");
    EXPECT_EQ(json_first_integer({value["absent"], value["text"], value["seven"]}), 7);
    EXPECT_EQ(json_first_integer(value, {"real", "text"}), std::nullopt);
    EXPECT_EQ(json_first_integer(value, {"real", "minus"}), -4);
    EXPECT_EQ(json_first_integer(value, {"large"}), -1);
    EXPECT_EQ(json_first_number({value["text"], value["real"]}), 70);
}

TEST(JsonFields, KnowsTextsThatSayNothing) {
    for (const char* text : {"", " ", "0", "None", " NULL ", "unknown", "undefined", "general", "empty"})
        EXPECT_FALSE(is_truthy_text(text)) << text;
    for (const char* text : {"Ahri", "false", "00", "安妮"}) EXPECT_TRUE(is_truthy_text(text)) << text;
}

TEST(JsonFields, AppendsOnlyTextsThatSaySomething) {
    Json object = parsed(R"({"name": "old"})");
    append_nonempty(object, "name", "  ");
    append_nonempty(object, "team", " ORDER ");
    EXPECT_EQ(object.to_text(), R"({"name":"old","team":"ORDER"})");
}

}
}
