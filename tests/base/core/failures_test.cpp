#include "base/core/failures.hpp"
#include <gmock/gmock.h>
#include <optional>
#include <vector>
#include "support/captured.hpp"

namespace tarnivel {

namespace {

template <class F>
std::string reported(F fail) {
    try {
        fail();
    } catch (...) {
        return report_current_failure("a test");
    }
    return "nothing thrown";
}

TEST(Failures, AnyExceptionHasATextAndAPlace) {
    const test::CapturedFailures failures;
    EXPECT_EQ(reported([] { throw std::string("a text"); }), "a text");
    EXPECT_EQ(reported([] { throw "a literal"; }), "a literal");
    EXPECT_EQ(reported([] { throw 7; }), "<non-string panic payload>");
    EXPECT_EQ(reported([] { return std::optional<int>().value(); }), "bad optional access");
    EXPECT_EQ(reported([] { panic("own"); }), "own");
    const auto all = failures.all();
    ASSERT_EQ(all.size(), 5u);
    for (const Failure& failure : all) EXPECT_EQ(failure.file, "tests/base/core/failures_test.cpp") << failure.payload;
    EXPECT_EQ(all[2].location(), "tests/base/core/failures_test.cpp:" + std::to_string(all[0].line + 2));
}

// What is thrown and caught while the stack unwinds doesn't take the first one's place.
TEST(Failures, KeepTheirPlaceWhileOthersComeAndGo) {
    struct Noisy {
        ~Noisy() {
            try {
                throw 1;
            } catch (int) {
            }
        }
    };
    const test::CapturedFailures failures;
    unsigned line = 0;
    reported([&] {
        const Noisy first, second;
        line = __LINE__ + 1;
        throw std::runtime_error("first");
    });
    EXPECT_EQ(failures.all().at(0).line, line);
}

TEST(Failures, AHookThatFailsHidesNothing) {
    const FailureHook before = set_failure_hook([](const Failure&) { throw 1; });
    testing::internal::CaptureStderr();
    EXPECT_THROW(panic("still seen"), Panic);
    EXPECT_THAT(testing::internal::GetCapturedStderr(), testing::HasSubstr("still seen"));
    set_failure_hook(before);
}

}

}
