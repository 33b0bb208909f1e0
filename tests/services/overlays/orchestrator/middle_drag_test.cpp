/*
 * Checks a drag with the middle button from taking hold of an overlay to letting go. The drag
 * polls the pointer in a task of the pool and passes what it sees to the held overlay. Held writes
 * these calls into a shared record, from which the tests read their order. A drag ends with either
 * "finish" or "give up".
 */
#include "services/overlays/orchestrator/middle_drag.hpp"
#include <gmock/gmock.h>
#include <atomic>
#include "support/patience.hpp"

namespace tarnivel::overlays {
namespace {

using testing::ElementsAre;

class MiddleDragTest : public testing::Test {
protected:
    using Done = Guarded<std::vector<std::string>>;

    class Held : public HeldOverlay {
    public:
        Held(Done& done, bool is_build) : done_(done), is_build_(is_build) {}
        // The call is recorded before the result is known, so a refused move, at x = 100 or
        // beyond, still shows up in the record.
        bool move(int x, int y) override { return tell(fmt::format("move {} {}", x, y)) && x < 100; }
        bool scale(int, int, int wheel) override { return tell(fmt::format("scale {}", wheel)); }
        void finish() override { tell("finish"); }
        void give_up() override { tell("give up"); }
        bool is_build_overlay() const override { return is_build_; }

    private:
        bool tell(std::string what) {
            done_.lock()->push_back(std::move(what));
            return true;
        }
        Done& done_;
        const bool is_build_;
    };

    // Time passes until that has been done.
    void wait_for(const std::string& what) {
        EXPECT_TRUE(test::eventually([&] {
            if (testing::Value(done.copy(), testing::Contains(what))) return true;
            // The task sleeps by the manual clock, so waiting without advancing it would get
            // nowhere.
            clock.advance(16ms);
            return false;
        }));
    }
    void begin() {
        drag.begin();
        wait_for("hold");
    }

    ManualClock clock;
    Done done;
    Guarded<PointerState> pointer{PointerState{.x = 10, .y = 10}};
    std::atomic<bool> in_front = true, is_build = false;
    TaskPool tasks{clock};
    // Declared last and so destroyed first, before the members that its callbacks read.
    MiddleDrag drag{{.tasks = tasks,
                     .read_pointer = [this] { return std::optional(pointer.copy()); },
                     .is_game_in_front = [this] { return in_front.load(); },
                     .take_hold = [this](int, int) -> std::unique_ptr<HeldOverlay> {
                         done.lock()->emplace_back("hold");
                         return std::make_unique<Held>(done, is_build);
                     }}};
};

TEST_F(MiddleDragTest, FollowsTheMouseUntilTheButtonIsReleased) {
    begin();
    *pointer.lock() = {.x = 20, .y = 30};
    wait_for("move 20 30");
    drag.scale(120);
    wait_for("scale 120");
    *pointer.lock() = {.x = 40, .y = 30};
    // The pointer has just moved again, and that last position has to reach the overlay before
    // "finish".
    drag.end();
    wait_for("finish");
    // A second end must add nothing. The record also shows that a pointer at rest causes no moves.
    drag.end();
    tasks.stop_all();
    EXPECT_THAT(done.copy(), ElementsAre("hold", "move 20 30", "scale 120", "move 40 30", "finish"));
}

TEST_F(MiddleDragTest, GivesUpWhatCantGoOn) {
    const std::function<void()> ends[] = {[&] { drag.cancel(); }, [&] { in_front = false; },
                                          [&] { *pointer.lock() = {.x = 100, .y = 10}; }};
    for (const auto& end : ends) {
        begin();
        end();
        wait_for("give up");
        EXPECT_THAT(done.copy(), testing::Not(testing::Contains("finish")));
        // The old task has to be gone before the record and the conditions are reset, or it could
        // write into the next round.
        ASSERT_TRUE(test::eventually([&] { return tasks.running().empty(); }));
        done.lock()->clear();
        in_front = true;
        *pointer.lock() = {.x = 10, .y = 10};
    }
}

TEST_F(MiddleDragTest, AKeyThatHidesTheBuildOverlayEndsOnlyItsDrag) {
    begin();
    // The held overlay is not the build overlay, as is_build is false, so this must leave the drag
    // alone.
    drag.leave_build_overlay();
    drag.end();
    wait_for("finish");
    EXPECT_THAT(done.copy(), ElementsAre("hold", "finish"));
}

}
}
