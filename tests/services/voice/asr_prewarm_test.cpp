#include "services/voice/asr_prewarm.hpp"
#include <gmock/gmock.h>
#include "support/patience.hpp"

namespace tarnivel::voice {
namespace {

TEST(AsrPrewarm, LoadsOncePerRosterAndLanguage) {
    ManualClock clock;
    Queue<std::string> loads;
    std::atomic<bool> is_allowed = false;
    std::atomic<int> asked = 0;
    std::string names;
    AsrPrewarm prewarm({.is_allowed =
                            [&] {
                                ++asked;
                                return is_allowed.load();
                            },
                        .words_to_expect = [&] { return names; },
                        .load = [&](const std::string& hot_words, const std::string& language) -> Result<> {
                            loads.offer(language + " " + hot_words);
                            return fail("none");  // is no reason to try again
                        },
                        .clock = clock});
    const auto next = [&] {
        // What runs already keeps others from beginning.
        test::eventually([&] {
            prewarm.schedule_asr_prewarm();
            return loads.size() > 0;
        });
        return loads.take().value_or("nothing");
    };
    const auto is_quiet = [&] {
        prewarm.schedule_asr_prewarm();
        return !loads.pop(Scope().within(50ms));
    };
    names = "Ahri";
    is_allowed = true;
    EXPECT_TRUE(is_quiet()) << "nobody wants it";
    prewarm.set_language("zh");
    is_allowed = false;
    EXPECT_TRUE(is_quiet());
    is_allowed = true;
    EXPECT_EQ(next(), "zh Ahri");
    const int asked_before = asked;
    EXPECT_TRUE(is_quiet());
    EXPECT_EQ(asked, asked_before) << "the coach's tick mustn't wait for the microphone";
    names = "Ahri,Zed";
    EXPECT_EQ(next(), "zh Ahri,Zed");
    prewarm.set_language("zh");
    EXPECT_TRUE(is_quiet());
    prewarm.set_language("en");
    EXPECT_EQ(next(), "en Ahri,Zed");
    prewarm.set_language({});
    names = "Zed";
    EXPECT_TRUE(is_quiet());
}

}
}
