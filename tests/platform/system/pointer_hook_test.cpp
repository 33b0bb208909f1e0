#include "platform/system/pointer_hook.hpp"
#include <gmock/gmock.h>
#include "support/display.hpp"
#include "support/game_window/scripted_game_window.hpp"
#include "support/patience.hpp"
#include "support/surroundings.hpp"

namespace tarnivel {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::Not;

// Keeps what happens in one part of the screen, and writes down all that it hears.
class AreaGuard : public PointerGuard {
public:
    explicit AreaGuard(const Bounds& area) : area_(area) {}

    bool keeps(const PointerAction& action) override {
        const bool kept = action.x >= area_.x && action.x < area_.x + area_.width && action.y >= area_.y &&
                          action.y < area_.y + area_.height;
        static constexpr const char* names[] = {"move", "press", "release", "wheel"};
        std::string text = names[static_cast<int>(action.kind)];
        if (action.passed_on) text = "game " + text;
        if (action.wheel != 0) text += fmt::format(" {}", action.wheel);
        if (action.other_button_down) text += " given up";
        const auto heard = heard_.lock();
        const std::string line = fmt::format("{} {} {}", text, action.x, action.y);
        if (heard->empty() || heard->back() != line) heard->push_back(line);
        return kept && !action.passed_on;
    }
    void answered() override {}

    bool hears(const std::string& line) const {
        return test::eventually([&] { return std::ranges::count(heard_.copy(), line) != 0; });
    }
    void forget() { heard_.lock()->clear(); }

private:
    const Bounds area_;
    Guarded<std::vector<std::string>> heard_;
};

struct PointerOverAGame : testing::Test {
    PointerOverAGame() { begin(); }
    void begin() {
        hook = PointerHook::open().value();
        served = tasks.start("pointer hook", [this](const Scope& scope) { EXPECT_TRUE(hook->serve(scope, guard)); });
    }
    static bool is_refused() {
        const auto another = PointerHook::open();
        return !another && another.error().text() == "pointer_taken";
    }
    // To a place where presses are kept, and until the hook is ready for them
    void move_onto_area(int x = 150, int y = 150) {
        display.move_pointer(x, y);
        ASSERT_TRUE(test::eventually([&] {
            hook->look_again();
            return is_refused();
        }));
    }

    test::Display display;
    test::Variable variable{"DISPLAY", display.name()};
    test::ScriptedGameWindow game{{0, 0, 600, 400}};
    AreaGuard guard{{100, 100, 100, 100}};
    std::unique_ptr<PointerHook> hook;
    TaskPool tasks;
    Task served;
};

TEST_F(PointerOverAGame, KeepsAPressWithAllUpToItsRelease) {
    move_onto_area();
    display.press();
    ASSERT_TRUE(guard.hears("press 150 150"));
    display.move_pointer(300, 300);
    display.release();
    EXPECT_TRUE(guard.hears("move 300 300"));
    EXPECT_TRUE(guard.hears("release 300 300"));

    ASSERT_TRUE(test::eventually([] { return !is_refused(); }));
    display.click(300, 300);
    EXPECT_TRUE(game.wait_for("click 300 300"));
    EXPECT_TRUE(guard.hears("game press 300 300"));
    EXPECT_TRUE(guard.hears("game release 300 300"));
    EXPECT_THAT(game.seen(), Not(Contains("click 150 150")));
    EXPECT_THAT(game.seen(), Not(Contains("unfocused")));
}

TEST_F(PointerOverAGame, LeavesTheGameAllOtherButtons) {
    move_onto_area();
    display.click(150, 150, 3);
    EXPECT_TRUE(game.wait_for("click 150 150"));

    display.press();
    ASSERT_TRUE(guard.hears("press 150 150"));
    display.move_pointer(160, 150);
    display.click(160, 150, 3);
    EXPECT_TRUE(game.wait_for("click 160 150")) << "while a press is kept";
    EXPECT_TRUE(guard.hears("release given up 160 150"));
    display.release();
}

TEST_F(PointerOverAGame, KeepsTheWheelUnlessTheGameHasAPress) {
    move_onto_area();
    display.click(150, 150, 4);
    EXPECT_TRUE(guard.hears("wheel 120 150 150"));
    display.click(150, 150, 5);
    EXPECT_TRUE(guard.hears("wheel -120 150 150"));

    display.move_pointer(300, 300);
    ASSERT_TRUE(guard.hears("move 300 300"));
    display.press();
    ASSERT_TRUE(game.wait_for("click 300 300"));
    move_onto_area(155, 155);
    display.click(155, 155, 4);
    EXPECT_TRUE(game.wait_for("click 155 155"));
    display.release();
}

// The pointer jumps, so that presses come while the hook still believes it to be elsewhere.
TEST_F(PointerOverAGame, LosesNoClickBesideTheArea) {
    for (int i = 1; i <= 200; ++i) {
        guard.forget();
        display.move_pointer(199, 150);
        ASSERT_TRUE(i % 2 == 0 || guard.hears("move 199 150"));
        display.click(201, 150);
        ASSERT_TRUE(game.wait_for("click 201 150", i));
    }
}

TEST_F(PointerOverAGame, LetsGoOfAPressWhenItEnds) {
    move_onto_area();
    display.press();
    ASSERT_TRUE(guard.hears("press 150 150"));
    served.request_stop();
    served.join();
    display.release();
    display.click(150, 150);
    EXPECT_TRUE(game.wait_for("click 150 150"));
}

TEST(PointerHook, NeedsADisplay) {
    const test::Variable variable("DISPLAY", ":none");
    EXPECT_EQ(PointerHook::open().error().text(), "no_display");
}

}
}
