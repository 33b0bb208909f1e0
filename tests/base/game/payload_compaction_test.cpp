/*
 * Checks how JSON payloads are cut down: heavy members dropped, texts and lists shortened, depth
 * limited, and the meaningful parts of plans, players and events picked out. The cases give JSON
 * as text, which parsed turns into values, so that whole results can be compared at once. Limits
 * are tested on both sides, with the largest input that passes and the next one that doesn't. The
 * general compaction and the one for coach payloads have different limits, so their numbers can't
 * be shared between the tests.
 */
#include "base/game/payload_compaction.hpp"
#include <gtest/gtest.h>
#include "base/game/coach_payload.hpp"
#include "support/parsed.hpp"

namespace tarnivel {
namespace {

// [[[...7...]]]
Json nested(int levels) {
    // The number is the innermost value and isn't counted as a level: nested(2) is [[7]].
    Json value = 7;
    for (int i = 0; i < levels; ++i) value = Json::array({std::move(value)});
    return value;
}

std::string repeated(std::string_view text, std::size_t count) {
    std::string result;
    for (std::size_t i = 0; i < count; ++i) result += text;
    return result;
}

// The heavy names show that letter case and outer spaces don't matter. Separators do for some
// names: minimap_positions is heavy, minimap-positions isn't. Nor is a matching beginning enough,
// since png is heavy but pngs stays.
TEST(PayloadCompaction, KnowsHeavyMembers) {
    for (const char* key : {"Coach_Plan-Package", " screenshots", "imageUrl", "imageDataUrl", "png",
                            "rawLiveClientData", "minimap_positions", "Base64Frame"})
        EXPECT_TRUE(is_heavy_payload_key(key)) << key;
    for (const char* key : {"imageCount", "pngs", "rawText", "minimap-positions", ""})
        EXPECT_FALSE(is_heavy_payload_key(key)) << key;
}

TEST(PayloadCompaction, BoundsEverything) {
    // The character takes three bytes in UTF-8, so this text has 420 characters but 1260 bytes. It
    // comes back whole, which proves that the limit counts characters and that a cut can't split
    // one.
    const std::string fits = repeated("中", 420);
    EXPECT_EQ(compact_payload_value(fits), fits);
    // The dots come on top of the 420 characters, so a shortened text is 423 long and would be cut
    // again if it were compacted twice.
    EXPECT_EQ(compact_payload_value(fits + "中"), fits + "...");
    EXPECT_EQ(compact_payload_value(parsed("[1,2,3,4,5,6,7]")), parsed("[1,2,3,4,5,6]"));
    // Ten levels of arrays come through unchanged and the eleventh is too deep. What replaces it
    // is left open here.
    EXPECT_EQ(compact_payload_value(nested(10)), nested(10));
    EXPECT_NE(compact_payload_value(nested(11)), nested(11));
    // Heavy members go at any depth shown here, such as frame inside a list. A status bubble is
    // stricter: extra isn't heavy and still goes, while tone and evidence stay.
    EXPECT_EQ(compact_payload_value(parsed(R"({"a":[{"frame":1,"b":2}],
                                              "statusBubble":{"tone":"go","extra":1,"evidence":{"image":1,"x":2}}})")),
              parsed(R"({"a":[{"b":2}],"statusBubble":{"tone":"go","evidence":{"x":2}}})"));
    // Dropping png leaves an empty object, and this variant turns such a remainder into null, so
    // that callers can tell that nothing is left.
    EXPECT_TRUE(compact_meaningful_value(parsed(R"({"png":"..."})")).is_null());
}

// The search passes over a key whose value is blank and goes on below it. It looks at six elements
// of a list and six levels down, so a value beyond either limit counts as absent.
TEST(PayloadCompaction, FindsWhatSaysSomething) {
    struct Case {
        const char* name;
        Json document;
        bool found;
    };
    Json deep = parsed(R"({"key":1})");
    // Six wraps put key below six objects. The last case adds a seventh, which is why deep is
    // copied into the table and not moved.
    for (int i = 0; i < 6; ++i) deep = Json::object({{"a", std::move(deep)}});
    const Case cases[] = {
        {"below an empty one", parsed(R"({"key":" ","a":{"key":1}})"), true},
        {"in the sixth element", parsed(R"([0,0,0,0,0,{"key":1}])"), true},
        {"in the seventh element", parsed(R"([0,0,0,0,0,0,{"key":1}])"), false},
        {"six levels below", deep, true},
        {"seven levels below", Json::object({{"a", deep}}), false},
    };
    for (const Case& c : cases) EXPECT_EQ(find_meaningful_by_key(c.document, "key") != nullptr, c.found) << c.name;
}

// Both spellings of the plan's name are understood, but the result has the one with underscores.
// Unlisted members such as other are dropped, and a plan with nothing but empty values adds no
// member. Where the plan is a mere text, a depth profile found elsewhere is still kept, on its own
// at the top.
TEST(PayloadCompaction, KeepsTheSupportsPlan) {
    const std::pair<const char*, const char*> cases[] = {
        {R"({"plan":{"supportEarlyPlan":{"tradeWindowPolicy":"t","other":1,
              "videoSourceDepthProfile":{"fieldRules":["r"],"other":1}}}})",
         R"({"support_early_plan":{"tradeWindowPolicy":"t","video_source_depth_profile":{"fieldRules":["r"]}}})"},
        {R"({"support_early_plan":{"tradeWindowPolicy":"","roamTimerPolicy":[]}})", "{}"},
        {R"({"support_early_plan":"text","a":{"supportVideoSourceDepthProfile":{"sourceIds":[1]}}})",
         R"({"support_video_source_depth_profile":{"sourceIds":[1]}})"},
    };
    for (const auto& [source, expected] : cases) {
        // A fresh target for each case, because the function adds to what it is given and members
        // of an earlier case would remain.
        Json target = Json::object();
        add_support_early_plan(target, parsed(source));
        EXPECT_EQ(target, parsed(expected)) << source;
    }
}

TEST(PayloadCompaction, KeepsPlayersAndEventsThatCount) {
    // Zero is information and an empty text isn't, so level stays and team goes. An entry with
    // nothing left yields no value at all, as does one that isn't an object.
    EXPECT_EQ(compact_player_entry(parsed(R"({"team":"","level":0,"items":[1],"scores":{"kills":1,"wardScore":2}})")),
              parsed(R"({"level":0,"scores":{"kills":1}})"));
    EXPECT_FALSE(compact_player_entry(parsed(R"({"team":"","scores":{}})")));
    EXPECT_FALSE(compact_player_entry(Json("text")));

    const std::pair<const char*, bool> events[] = {{"90.0", true}, {"90.5", false},   {"0", true},
                                                   {"-1", false},  {R"("9")", false}, {"null", false}};
    // Doubled braces stand for single ones in a format string: 90.5 gives {"EventTime":90.5}. The
    // limit of 90.0 is inclusive, and a negative, quoted or null time keeps the event out.
    for (const auto& [time, kept] : events)
        EXPECT_EQ(event_at_or_before(parsed(fmt::format(R"({{"EventTime":{}}})", time)), 90.0), kept) << time;
}

TEST(CoachPayload, KeepsWhatANoteShows) {
    // One character more than the 768 that a coach payload keeps. At two bytes each this again
    // tells characters from bytes.
    const std::string long_text = repeated("é", 769);
    Json list = Json::array();
    // Thirteen elements are one too many. Each holds raw, which must vanish, and its index, which
    // shows that the list keeps its beginning.
    for (int i = 0; i < 13; ++i) list.push(Json::object({{"raw", 1}, {"i", i}}));
    const Json compacted = compact_coach_payload(Json::object({{"text", long_text}, {"list", list}, {"pixels", 1}}));
    EXPECT_EQ(compacted["text"], repeated("é", 768) + "...");
    EXPECT_EQ(compacted["list"].size(), 12u);
    EXPECT_EQ(compacted["list"][0], parsed(R"({"i":0})"));
    EXPECT_FALSE(compacted.contains("pixels"));

    // A bubble's detail survives in two of these cases: with an actionDecision as evidence, or
    // with local_top_status as its source. Otherwise it goes, and an unknown source goes with it.
    // Evidence that loses its members stays as an empty object.
    const std::pair<const char*, const char*> bubbles[] = {
        {R"({"label":"l","debug":1,"detail":"d","evidence":{"image":1}})", R"({"label":"l","evidence":{}})"},
        {R"({"detail":"d","evidence":{"actionDecision":1}})", R"({"detail":"d","evidence":{"actionDecision":1}})"},
        {R"({"detail":"d","source":"local_top_status"})", R"({"detail":"d","source":"local_top_status"})"},
        {R"({"detail":"d","source":"other"})", "{}"},
    };
    for (const auto& [bubble, fields] : bubbles)
        EXPECT_EQ(compact_coach_payload(Json::object({{"status_bubble", parsed(bubble)}}))["status_bubble"],
                  parsed(fields));
    // A bubble that is a plain text isn't shortened, though it has 769 characters and the same
    // text under another name is cut.
    EXPECT_EQ(compact_coach_payload(Json::object({{"statusBubble", long_text}}))["statusBubble"], long_text);
    // The names given as second argument are left out at every depth, here at the top and inside
    // the list.
    EXPECT_EQ(compact_coach_payload(parsed(R"({"a":1,"b":[{"a":2,"c":3}]})"), {"a"}), parsed(R"({"b":[{"c":3}]})"));
}

}
}
