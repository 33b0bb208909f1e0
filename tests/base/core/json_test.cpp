#include "base/core/json.hpp"
#include <gmock/gmock.h>
#include <random>

namespace tarnivel {
namespace {

std::string again(std::string_view text) {
    auto value = parse_json(text);
    return value ? value->to_text() : "error";
}

TEST(Json, ReadsAndWrites) {
    struct Case {
        const char* text;
        const char* expected;
    };
    const Case cases[] = {
        {"1", "1"},
        {" 1.0 ", "1.0"},
        {"-0", "-0.0"},
        {"0", "0"},
        {"-7", "-7"},
        {"9223372036854775808", "9223372036854775808"},
        {"18446744073709551616", "1.8446744073709552e19"},
        {"-9223372036854775809", "-9.223372036854776e18"},
        {"[1e400]", "error"},
        {"-1e-400", "-0.0"},
        {"1.2345678901234567890123", "1.2345678901234567"},
        {"0.112345678901234567890123", "0.11234567890123456"},
        {"123456789012345678901234567890e-10", "1.2345678901234567e19"},
        {"-9223372036854775808", "-9223372036854775808"},
        {"18446744073709551615", "18446744073709551615"},
        {"1e5", "100000.0"},
        {"1e-7", "1e-7"},
        {"0.1", "0.1"},
        {"01", "error"},
        {"-01", "error"},
        {"-", "error"},
        {"1.", "error"},
        {"1.e5", "error"},
        {"1e", "error"},
        {"+1", "error"},
        {".5", "error"},
        {"1.5x", "error"},
        {"0x1", "error"},
        {"1 2", "error"},
        {"1],[2", "error"},
        {"1]", "error"},
        {"]", "error"},
        {"", "error"},
        {"[1,2", "error"},
        {"[1,]", "error"},
        {"nul", "error"},
        {"nullx", "error"},
        {"truex", "error"},
        {"\"a", "error"},
        {"\"\xff\"", "error"},
        {R"("a\u00e9\n\u0001\/\"")", "\"a\xc3\xa9\\n\\u0001/\\\"\""},
        {R"({"b":1,"a":[true,null],"b":2})", R"({"a":[true,null],"b":2})"},
        {"{}", "{}"},
        {"[]", "[]"},
        {R"({"a":1)", "error"},
        {R"({"a"})", "error"},
    };
    for (const Case& c : cases) EXPECT_EQ(again(c.text), c.expected) << c.text;
}

TEST(Json, RefusesEqualKeysWhenAsked) {
    EXPECT_FALSE(parse_json(R"({"a":1,"b":2,"a":3})", {.refuse_equal_keys = true}));
    EXPECT_TRUE(parse_json(R"({"a":1,"b":2})", {.refuse_equal_keys = true}));
}

TEST(Json, LimitsNesting) {
    EXPECT_TRUE(parse_json(std::string(128, '[') + std::string(128, ']')));
    EXPECT_FALSE(parse_json(std::string(129, '[') + std::string(129, ']')));
    EXPECT_FALSE(parse_json(std::string(100'000, '[')));
}

TEST(Json, ReadsLeniently) {
    const Json value = parse_json(R"({"a":{"b":[10,{"c/d":"x"}]},"n":5,"f":5.0,"big":18446744073709551615})").value();
    EXPECT_EQ(value["a"]["b"][0].as_i64(), 10);
    EXPECT_EQ(value.at_pointer("/a/b/1/c~1d").as_text(), "x");
    EXPECT_TRUE(value["missing"]["deeper"][3]["x"].is_null());
    EXPECT_TRUE(value.at_pointer("/a/b/7").is_null());
    EXPECT_TRUE(value.at_pointer("a").is_null());
    EXPECT_EQ(value["f"].as_i64(), std::nullopt);
    EXPECT_EQ(value["n"].as_f64(), 5.0);
    EXPECT_NE(value["n"], value["f"]);
    EXPECT_EQ(value["big"].as_i64(), std::nullopt);
    EXPECT_EQ(value["big"].as_u64(), UINT64_MAX);
    EXPECT_TRUE(value["n"].items().empty());
}

TEST(Json, BuildsWithSortedKeys) {
    Json value;
    value.set("b", 1);
    value.set("a", "x");
    value.member("list").push(2.0);
    value.set("b", std::optional<int>());
    EXPECT_EQ(value.to_text(), R"({"a":"x","b":null,"list":[2.0]})");
    EXPECT_TRUE(value.erase("a"));
    EXPECT_FALSE(value.erase("a"));
    EXPECT_EQ(value.to_pretty_text(), "{\n  \"b\": null,\n  \"list\": [\n    2.0\n  ]\n}");
}

TEST(JsonWriter, KeepsTheDeclaredOrder) {
    JsonWriter writer(JsonWriter::Style::pretty);
    writer.object()
        .member("type", "X")
        .key("data")
        .array()
        .value(1)
        .value(Json::object({{"k", 1}}))
        .end()
        .member("e", Json::array());
    EXPECT_EQ(writer.end().text(),
              "{\n  \"type\": \"X\",\n  \"data\": [\n    1,\n    {\n      \"k\": 1\n    }\n  ],\n  \"e\": []\n}");
}

// Whatever the bytes, there is a value or an error; and a value survives writing and reading.
TEST(Json, NeverCrashesOnBadInput) {
    const std::string seed =
        R"({"a":[1,-2.5e3,"x\u0041\n",{"b":null,"c":[true,false]}],"d":18446744073709551615,"e":{}})";
    std::mt19937 random(7);
    const std::string alphabet = R"({}[]",:0123456789.-+eEtrufalsn\ )";
    int parsed = 0;
    for (int round = 0; round < 40'000; ++round) {
        std::string text = seed;
        for (unsigned changes = random() % 4 + 1; changes > 0; --changes) {
            const std::size_t at = random() % text.size();
            switch (random() % 4) {
                case 0:
                    text.erase(at, random() % 5 + 1);
                    break;
                case 1:
                    text.insert(at, 1, alphabet[random() % alphabet.size()]);
                    break;
                case 2:
                    text[at] = static_cast<char>(random());
                    break;
                case 3:
                    text.resize(at + 1);
                    break;
            }
            if (text.empty()) text = "0";
        }
        if (auto value = parse_json(text)) {
            ++parsed;
            const std::string written = value->to_text();
            auto back = parse_json(written);
            ASSERT_TRUE(back) << text;
            ASSERT_EQ(*back, *value) << text;
            ASSERT_EQ(back->to_text(), written) << text;
        }
    }
    EXPECT_GT(parsed, 100);
}

}
}
