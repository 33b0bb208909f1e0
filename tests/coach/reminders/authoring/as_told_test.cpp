#include "coach/reminders/authoring/as_told.hpp"
#include <gtest/gtest.h>

namespace tarnivel::coach {
namespace {

TEST(AsTold, SpeaksToHimAndNotAsHim) {
    struct Case {
        const char *sentence, *text, *told;
    };
    const Case cases[] = {
        {"when i'm low remind me i have zhonyas", "I have zhonyas", "You have zhonyas"},
        {"remind me to use my pots", "Use my pots", "Use your pots"},
        {"warn me not to push", "Not to push", "Don't push"},
        {"when i die tell me what I was missing", "What I was missing", "What you were missing"},
        {"ask me if i'm enjoying this", "If i'm enjoying this", "Are you enjoying this?"},
        {"tell me to look away. My eyes are bad", "Look away. My eyes are bad", "Look away. Your eyes are bad"},
        {"say i'm a god when i get a kill", "I'm a god", "I'm a god"},
        {"ask me if i should back", "If i should back", "Should you back?"},
        {"ask me if i drank water", "If i drank water", "You drank water?"},
        {"ask me if i need to back", "If i need to back", "Do you need to back?"},
        {"tell my jungler to gank me", "Tell my jungler to gank me", "Tell your jungler to gank you"},
        {"tell me my cs", "You have {my_cs} CS", "You have {my_cs} CS"},
        {"残血提醒我我有金身", "我有金身", "你有金身"},
        {"就说我该去练补刀了", "我该去练补刀了", "该去练补刀了"},
        {"提醒我先看我的位置", "先看我的位置", "先看你的位置"},
        {"提醒我我们有大龙", "我们有大龙", "我们有大龙"},
        {"替我说一句我爱你", "我爱你", "我爱你"},
        {"", "", ""},
    };
    // The text goes first here, unlike in the cases.
    for (const Case& c : cases) EXPECT_EQ(as_told(c.text, c.sentence), c.told) << c.sentence;
}

}
}
