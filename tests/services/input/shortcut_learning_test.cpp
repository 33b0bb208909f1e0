/*
 * Checks the sessions in which the program listens for a new shortcut. One session is active at a
 * time, a newer one takes over, and it ends by being stopped, abandoned or, for recording setups,
 * by running out. The fixture notes each announced reason, and a manual clock makes the lease
 * expire.
 */
#include "services/input/shortcut_learning.hpp"
#include <gmock/gmock.h>
#include "support/patience.hpp"

namespace tarnivel::input {
namespace {

using testing::ElementsAre;

class ShortcutLearningTest : public testing::Test {
protected:
    static Json named(std::string_view id) { return Json::object({{"sessionId", id}}); }
    Json start(std::string_view id) { return learning.start_shortcut_learning(named(id)).value_or(Json()); }
    Json stop(std::string_view id) { return learning.stop_shortcut_learning(named(id)).value_or(Json()); }
    // Empty means that it wasn't refused, and then the session has really started.
    std::string refusal(std::string_view id) {
        const auto started = learning.start_shortcut_learning(named(id));
        return started ? "" : started.error().text();
    }

    ManualClock clock;
    // Guarded, because the end of a lease is told from a task.
    Guarded<std::vector<std::string>> told;
    TaskPool tasks{clock};
    ShortcutLearning learning{tasks, [this](std::string_view reason) { told.lock()->emplace_back(reason); }};
};

TEST_F(ShortcutLearningTest, OneSessionTakesThePlaceOfAnother) {
    const Json first = start(" a ");
    EXPECT_EQ(first["sessionId"], "a");
    EXPECT_EQ(first["replacedPreviousSession"], false);
    EXPECT_EQ(first["expiresAfterMs"], Json());
    EXPECT_EQ(start("a")["replacedPreviousSession"], false);
    EXPECT_EQ(start("b")["replacedPreviousSession"], true);

    // A page that lost its session can't stop that of its successor.
    const Json late = stop("a");
    EXPECT_EQ(late["stopped"], false);
    EXPECT_EQ(late["active"], true);
    EXPECT_EQ(learning.session(), "b");
    EXPECT_EQ(stop("b")["active"], false);
    EXPECT_EQ(learning.session(), std::nullopt);
    constexpr const char* started = "shortcut_learning_started";
    // Taking over is told as a start, without a stop for the session that was replaced.
    EXPECT_THAT(told.copy(), ElementsAre(started, started, started, "shortcut_learning_stopped"));
}

TEST_F(ShortcutLearningTest, EndsWhenNobodyCanStopItAnyMore) {
    start("a");
    learning.abandon();
    EXPECT_EQ(learning.session(), std::nullopt);
    // Nothing is active any more, so this isn't told.
    learning.abandon();
    EXPECT_THAT(told.copy(), ElementsAre("shortcut_learning_started", "shortcut_learning_stopped"));
}

TEST_F(ShortcutLearningTest, ARecordingSetupHasItForHalfAMinute) {
    const std::string id = "recording-setup:1";
    EXPECT_EQ(start(id)["expiresAfterMs"], 35'000);
    // Such an id can't be used again even while its own session runs.
    EXPECT_EQ(refusal(id), "shortcut_learning_session_reused");
    // The lease has to be asleep before time moves, or the advance would be lost on it.
    ASSERT_TRUE(clock.wait_for_sleepers(1));
    clock.advance(35s);
    EXPECT_TRUE(test::eventually([&] { return !learning.session(); }));
    const Json late = stop(id);
    EXPECT_EQ(late["stopped"], false);
    EXPECT_EQ(late["leaseExpired"], true);
    // An expired id is still remembered after 120 seconds and forgotten one second later.
    clock.advance(120s);
    EXPECT_EQ(refusal(id), "shortcut_learning_session_reused");
    clock.advance(1s);
    EXPECT_EQ(refusal(id), "");
    EXPECT_EQ(stop(id)["leaseExpired"], false);

    // With the id above these make 64 remembered ones, which is the limit. The next is refused and
    // doesn't become the session.
    for (int i = 0; i < 63; ++i) EXPECT_EQ(refusal(fmt::format("recording-setup:more{}", i)), "");
    EXPECT_EQ(refusal("recording-setup:last"), "shortcut_learning_session_capacity");
    EXPECT_NE(learning.session(), "recording-setup:last");
}

TEST_F(ShortcutLearningTest, RefusesOtherNames) {
    EXPECT_EQ(refusal("  "), "shortcut_learning_session_id_required");
    // Too long at 97 characters, or with a character that isn't allowed. The colon and hyphen used
    // above are.
    for (const std::string& id : {std::string(97, 'a'), std::string("a b"), std::string("a.b")})
        EXPECT_EQ(refusal(id), "shortcut_learning_session_id_invalid");
}

}
}
