/*
 * Reminder texts that say the same in different words are recognised here. Each text becomes a
 * profile with a compact form, tags and a negation flag; two profiles can be compared directly,
 * and a collection narrows many of them down to a few candidates. The direct comparison is the
 * yardstick for the collection, so a change to it also changes what the last test demands.
 */
#include "coach/reminders/packs/similar_texts.hpp"
#include <gtest/gtest.h>
#include <algorithm>

namespace tarnivel::coach {

namespace {

// Compares in both orders first, so each pair in the table also proves that the order of the two
// texts doesn't matter.
bool are_duplicates(std::string_view a, std::string_view b) {
    const SimilarityProfile one = build_similarity_profile(a), other = build_similarity_profile(b);
    EXPECT_EQ(is_semantic_duplicate(one, other), is_semantic_duplicate(other, one)) << a << " / " << b;
    return is_semantic_duplicate(one, other);
}

}

TEST(SimilarTexts, LeaveOutTimesButKeepOtherNumbers) {
    struct Case {
        const char *text, *compact;
    };
    // Placeholders go, even one that is never closed, and so do times, but a number with another
    // meaning stays: 第3分钟 is a time, 第3波 is a wave. What looks like a time must be one to its end,
    // so 10:a loses only its colon and 5sec stays whole.
    const Case cases[] = {
        {"{champion}注意打野", "打野"},
        {"{never closed", ""},
        {"第3波", "第3波"},
        {"第3分钟推塔", "推塔"},
        {"三十秒后推塔", "后推塔"},
        {"2分30秒推塔", "推塔"},
        {"2分半推塔", "推塔"},
        {"10:30推塔", "推塔"},
        {"10：30", ""},
        {"10:a", "10a"},
        {"推塔5s", "推塔"},
        {"5sec", "5sec"},
        {"5s后推塔", "后推塔"},
        {"1300金币", "1300金币"},
        {"推塔3", "推塔3"},
    };
    for (const Case& c : cases) EXPECT_EQ(build_similarity_profile(c.text).compact, c.compact) << c.text;
}

TEST(SimilarTexts, KnowWhatATextIsAbout) {
    using Tags = SimilarityProfile::Tags;
    const auto intents = [](std::string_view text) { return build_similarity_profile(text).intents; };
    // Naming the jungler isn't enough for an intent; it takes the word that he is coming.
    EXPECT_EQ(intents("小心打野"), Tags{});
    EXPECT_EQ(intents("小心打野来了"), Tags{"avoid_gank"});
    EXPECT_EQ(intents("去gank"), Tags{"gank"});
    // The narrower intent replaces the general one: 抓人 alone would not explain why gank is missing
    // here.
    EXPECT_EQ(intents("去抓人，反蹲"), Tags{"countergank"});
    // A negated text keeps the intent that it negates and gains disengage.
    EXPECT_EQ(intents("别打龙"), (Tags{"disengage", "take_objective"}));
    EXPECT_EQ(intents("放龙"), Tags{"give_objective"});
    EXPECT_TRUE(build_similarity_profile("别打龙").negated);
    EXPECT_EQ(build_similarity_profile("打龙").objectives, Tags{"dragon"});
    // 大龙 also contains 龙, yet the text must not count as being about the dragon too.
    EXPECT_EQ(build_similarity_profile("打龙，大龙").objectives, Tags{"baron"});
    // A Latin word counts only when it stands alone: the digit in top1 spoils it, a Chinese
    // character before it doesn't.
    EXPECT_EQ(build_similarity_profile("top1").places, Tags{});
    EXPECT_EQ(build_similarity_profile("去top").places, Tags{"top"});
}

TEST(SimilarTexts, AreDuplicatesWhenTheySayTheSame) {
    struct Case {
        const char *a, *b;
        bool duplicates;
    };
    // Differing times don't separate two texts, but a lane, a side or a negation does, however
    // alike the rest is. For plain words, two shared out of four different ones are too few, and
    // four out of five are enough.
    const Case cases[] = {
        {"{champion}注意打野", "注意打野", true},
        {"5分钟后打龙", "8分钟后打龙", true},
        {"小心打野来抓", "注意对面打野gank", true},
        {"上路做视野", "下路做视野", false},
        {"大家一起去打龙", "大家一起别打龙", false},
        {"对面打野在上路河道露头", "对面打野在下路河道露头", false},
        {"Their jungler is near our krugs, on your side", "Their jungler is near our gromp, on the other side", false},
        {"Their jungler is near our krugs, on your side", "Their jungler is near our gromp, on your side", true},
        {"推线", "回城", false},
        {"龙", "龙", false},  // too short to tell
        {"", "", false},
        {"alpha beta", "alpha gamma", false},
        {"alpha beta gamma", "alpha beta delta", false},
        {"alpha beta gamma delta", "alpha beta gamma delta omega", true},
    };
    for (const Case& c : cases) EXPECT_EQ(are_duplicates(c.a, c.b), c.duplicates) << c.a << " / " << c.b;
}

TEST(SimilarTexts, ShareAKeyWhenTheyAreDuplicates) {
    const auto keys = similarity_bucket_keys(build_similarity_profile("小心打野来抓"));
    const auto others = similarity_bucket_keys(build_similarity_profile("注意对面打野gank"));
    EXPECT_NE(std::ranges::find_first_of(keys, others), keys.end());
    EXPECT_EQ(similarity_bucket_keys(build_similarity_profile("ward now please")),
              (std::vector<std::string>{"norm:wardnowplease", "act:ward"}));
}

TEST(SimilarTexts, AreFoundAmongMany) {
    const char* texts[] = {"小心打野来抓",
                           "注意对面打野gank",
                           "大家一起去打龙",
                           "现在去河道做视野",
                           "现在河道做个视野吧",
                           "alpha beta gamma delta",
                           "alpha beta gamma delta omega",
                           "alpha beta",
                           "ward the river",
                           "put vision in the river",
                           "推线"};
    // Filled completely before the first add, so that no profile moves in memory once the
    // collection has seen it.
    std::vector<SimilarityProfile> profiles;
    for (const char* text : texts) profiles.push_back(build_similarity_profile(text));
    SimilarTexts known;
    for (const SimilarityProfile& profile : profiles) known.add(profile);
    // The second round asks the same again: a query must not change what later ones find.
    for (int round = 0; round < 2; ++round)
        for (const SimilarityProfile& asked : profiles) {
            const auto found = known.candidates(asked);
            EXPECT_LT(found.size(), 5) << asked.compact;
            // Candidates may include texts that are no duplicates, but must not miss one. The
            // numbers are positions in the order of adding.
            for (std::uint32_t number = 0; number < profiles.size(); ++number)
                EXPECT_TRUE(!is_semantic_duplicate(asked, profiles[number]) ||
                            std::ranges::find(found, number) != found.end())
                    << asked.compact << " " << texts[number];
        }
}

}
