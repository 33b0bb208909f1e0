#include "base/core/json.hpp"
#include <gmock/gmock.h>
#include <random>
#include "base/core/json_size.hpp"

namespace tarnivel {
namespace {

using namespace std::literals;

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
        {R"("\ud83d\ude00\u0000\u007f\b\f\t\r")", "\"😀\\u0000\x7f\\b\\f\\t\\r\""},
        {R"("\ud83d")", "error"},
        {R"("\ud83d\u0041")", "error"},
        {R"("\ude00\ud83d")", "error"},
        {R"("\u12g4")", "error"},
        {R"("\u12")", "error"},
        {R"("\x")", "error"},
        {"\"a\nb\"", "error"},
        {R"({"\u0061":1,"a":2})", R"({"a":2})"},
        {R"({"b":1,"a":[true,null],"b":2})", R"({"a":[true,null],"b":2})"},
        {"{}", "{}"},
        {"[]", "[]"},
        {R"({"a":1)", "error"},
        {R"({"a"})", "error"},
    };
    for (const Case& c : cases) EXPECT_EQ(again(c.text), c.expected) << c.text;
}

TEST(Json, RefusesEqualKeysWhenAsked) {
    const JsonOptions strict{.refuse_equal_keys = true};
    EXPECT_EQ(parse_json(R"({"a":1,"b":2,"\u0061":3})", strict).error().text(),
              "invalid JSON: duplicate field `a` at byte 24");
    EXPECT_EQ(parse_json(R"({"b":1,"a":{"b":2,"a":3}})", strict).value().to_text(), R"({"a":{"a":3,"b":2},"b":1})");
}

TEST(Json, LimitsNesting) {
    EXPECT_TRUE(parse_json(std::string(128, '[') + std::string(128, ']')));
    EXPECT_FALSE(parse_json(std::string(129, '[') + std::string(129, ']')));
    EXPECT_FALSE(parse_json(std::string(100'000, '[')));
}

TEST(Json, SaysWhereATextIsWrong) {
    EXPECT_EQ(parse_json(R"({"a":1,})").error().text(), "invalid JSON: expected a key at byte 7");
    EXPECT_EQ(parse_json("\0"sv).error().text(), "invalid JSON: expected a value at byte 0");
    EXPECT_EQ(parse_json("1\0"sv).error().text(), "invalid JSON: trailing characters at byte 1");
}

// Short texts lie in the value itself, long ones elsewhere.
TEST(Json, KeepsTextsOfEveryLength) {
    Json list;
    for (std::size_t size = 0; size < 40; ++size) list.push(std::string(size, 'a') + "\"" + std::string(size, 'b'));
    const Json copy = list;
    const Json moved = std::move(list);
    for (std::size_t size = 0; size < 40; ++size) {
        const std::string text = std::string(size, 'a') + "\"" + std::string(size, 'b');
        EXPECT_EQ(copy[size].as_text(), text);
        EXPECT_EQ(parse_json(copy[size].to_text())->as_text(), text);
        EXPECT_EQ(json_text_size(copy[size]), copy[size].to_text().size());
    }
    EXPECT_EQ(copy, moved);
    EXPECT_NE(Json("a"), Json("b"));
}

TEST(Json, TakesAValueOutOfItself) {
    Json value = parse_json(R"({"a":{"b":[1,{"c":"a text that lies elsewhere"}]}})").value();
    value = std::move(value.member("a"));
    value = std::move(value.member("b").item(1));
    value.set("self", value);
    EXPECT_EQ(value.to_text(), R"({"c":"a text that lies elsewhere","self":{"c":"a text that lies elsewhere"}})");
}

TEST(Json, HoldsNothingThatIsNoNumber) {
    EXPECT_EQ(Json::array({0.0 / 0.0, HUGE_VAL, -HUGE_VALF, 1.5F}).to_text(), "[null,null,null,1.5]");
    EXPECT_TRUE(Json(0.0 / 0.0).is_null());
}

TEST(Json, KeepsManyMembersInOrder) {
    std::mt19937 random(3);
    std::map<std::string, int> expected;
    Json object;
    const auto matches = [&](const Json& value) {
        return value.size() == expected.size() &&
               std::ranges::equal(value.members(), expected, [](const Json::Member& member, const auto& pair) {
                   return member.key == pair.first && member.value == pair.second;
               });
    };
    for (int round = 0; round < 60'000; ++round) {
        // Grows first, then shrinks until nothing is left.
        const std::string key = std::to_string(random() % 5000);
        if (random() % 100 < (round < 20'000 ? 10U : 95U)) {
            ASSERT_EQ(object.erase(key), expected.erase(key) == 1);
        } else {
            object.set(key, round);
            expected[key] = round;
        }
        if (round % 5000 == 0) {
            ASSERT_TRUE(matches(object)) << round;
        }
        ASSERT_EQ(object.find(key) != nullptr, expected.contains(key));
    }
    ASSERT_TRUE(matches(object));

    // Read from a text it lies in one piece, which changes break up.
    object = parse_json(object.to_text()).value();
    for (int round = 0; round < 2000; ++round) {
        const std::string key = std::to_string(random() % 5000);
        object.set(key, round);
        expected[key] = round;
    }
    EXPECT_TRUE(matches(object));
    EXPECT_EQ(parse_json(object.to_pretty_text()).value(), object);
    while (!expected.empty()) ASSERT_TRUE(object.erase(expected.extract(expected.begin()).key()));
    EXPECT_TRUE(object.members().empty());
    EXPECT_EQ(object.to_text(), "{}");
}

TEST(Json, TakesMembersInAnyOrder) {
    EXPECT_EQ(Json::object_from({{"b", 1}, {"a", 2}, {"b", 3}, {"a", 4}, {"c", 5}}).to_text(),
              R"({"a":4,"b":3,"c":5})");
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
    const std::string_view alphabet = R"({}[]",:0123456789.-+eEtrufalsn\ )";
    std::mt19937 random(7);
    const auto mutated = [&] {
        std::string text = seed;
        for (unsigned changes = random() % 4 + 1; changes > 0 && !text.empty(); --changes) {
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
        }
        return text;
    };
    const auto made_up = [&] {
        std::string text(random() % 12, '\0');
        for (char& c : text)
            c = random() % 20 == 0 ? static_cast<char>(random()) : alphabet[random() % alphabet.size()];
        return text;
    };
    int parsed = 0;
    for (int round = 0; round < 100'000; ++round) {
        // Ends exactly where its memory does, so that a step too far is noticed.
        const std::string text = random() % 2 ? mutated() : made_up();
        const std::vector<char> bytes(text.begin(), text.end());
        const auto value = parse_json({bytes.data(), bytes.size()});
        if (!value) continue;
        ++parsed;
        const std::string written = value->to_text();
        ASSERT_EQ(json_text_size(*value), written.size()) << written;
        const auto back = parse_json(written);
        ASSERT_TRUE(back) << text;
        ASSERT_EQ(*back, *value) << text;
        ASSERT_EQ(back->to_text(), written) << text;
    }
    EXPECT_GT(parsed, 1000);
}

}
}
