#include "base/core/json_selection.hpp"
#include <gmock/gmock.h>
#include <random>

namespace tarnivel {
namespace {

using Selection = JsonSelection;

const Selection::Pointer players =
    Selection::members({{"name", Selection::whole()},
                        {"map", Selection::shape()},
                        {"spells", Selection::values(Selection::members({{"id", Selection::whole()}}))}},
                       [](Json& kept, bool had_members) {
                           if (had_members && std::as_const(kept).empty()) kept.set("name", nullptr);
                       });
const Selection::Pointer match =
    Selection::members({{"players", Selection::each(players)}, {"time", Selection::whole()}});

TEST(JsonSelection, TakesTheSameFromAValueAndFromAText) {
    constexpr std::pair<const char*, const char*> cases[] = {
        {R"({"players": [{"name": {"a": [1]}, "map": [1, {"b": 2}], "runes": [[]]}, {"runes": 1}, {}, 7], "x": {"y": "z"}})",
         R"({"players":[{"map":[],"name":{"a":[1]}},{"name":null},{},7]})"},
        {R"({"players": {"runes": 1}, "time": 1.0})", R"({"players":{"runes":1},"time":1.0})"},
        {R"({"players": [{"spells": {"one": {"id": 1, "name": "F"}, "two": 2}}, {"spells": [{"name": 1}]}]})",
         R"({"players":[{"spells":{"one":{"id":1},"two":2}},{"spells":[{"name":1}]}]})"},
        {R"({"time": 1, "time": 2})", R"({"time":2})"},
        {"[{\"x\": 1}]", R"([{"x":1}])"},
        {"\"text\"", "\"text\""},
    };
    for (const auto& [text, expected] : cases) {
        EXPECT_EQ(match->of(parse_json(text).value()).to_text(), expected);
        EXPECT_EQ(parse_selected_json(text, *match).value().to_text(), expected);
    }
}

TEST(JsonSelection, RefusesWhatTheWholeParserRefuses) {
    const std::string good =
        R"({"x": [1, -2.5e3, {"y\n\u00e9": "a\"b"}, true, null], "players": [{"name": "A", "k": "\t"}]})";
    std::minstd_rand chance(7);
    int refused = 0;
    for (int i = 0; i < 20'000; ++i) {
        std::string text = good;
        for (auto changes = 1 + chance() % 2; changes > 0; --changes)
            text[chance() % text.size()] = "{}[]\",:0e-\\u tx\x01\x80"[chance() % 17];
        const auto whole = parse_json(text);
        const auto selected = parse_selected_json(text, *match);
        ASSERT_EQ(whole.has_value(), selected.has_value()) << text;
        if (whole) {
            ASSERT_EQ(match->of(*whole), *selected) << text;
        }
        refused += !whole;
    }
    EXPECT_GT(refused, 1000);
    EXPECT_LT(refused, 19'000);
}

TEST(JsonSelection, TellsOfAMemberThatMayNotBeThere) {
    const auto unwanted = [](std::string_view key) { return key == "id"; };
    EXPECT_EQ(parse_selected_json(R"({"time": 1, "id": 2})", *match, unwanted).error().text(), unwanted_member);
    EXPECT_EQ(parse_selected_json(R"({"id": 2})", *Selection::whole(), unwanted).error().text(), unwanted_member);
    EXPECT_TRUE(parse_selected_json(R"({"time": {"id": 2}, "x": {"id": 1}})", *match, unwanted));
}

}
}
