#include "services/voice/push_to_talk.hpp"
#include <gmock/gmock.h>
#include <atomic>
#include "services/voice/game_chat.hpp"
#include "support/patience.hpp"

namespace tarnivel::voice {
namespace {

using testing::ElementsAre;

constexpr settings::ShortcutCombo letter{'V', 0}, function_key{119, 0};

class PushToTalkTest : public testing::Test {
protected:
    void press(const settings::ShortcutCombo& combo) {
        is_down = true;
        talk.press(combo);
        ASSERT_TRUE(clock.wait_for_sleepers(1));
    }
    void let_go() {
        is_down = false;
        talk.release("released");
    }
    // Until it has come to something new
    void pass(Duration time) {
        const std::size_t before = heard.copy().size();
        clock.advance(time);
        EXPECT_TRUE(test::eventually([&] { return heard.copy().size() != before; }));
    }
    void hold_letter(Duration time) {
        press(letter);
        pass(200ms);
        clock.advance(time);
        let_go();
    }

    ManualClock clock;
    std::atomic<bool> is_down = false, may_talk = true, writes = false;
    Guarded<std::vector<std::string>> heard;
    TaskPool tasks{clock};
    PushToTalk talk{
        {.tasks = tasks,
         .is_key_down = [this](std::uint32_t) { return is_down.load(); },
         .may_talk = [this] { return may_talk.load(); },
         .writes_in_chat = [this] { return writes.load(); },
         .has_page = [] { return true; },
         .tell_page = [this](const Json& hold) { heard.lock()->emplace_back(hold["reason"].as_text().value_or("")); }}};
};

TEST_F(PushToTalkTest, ALetterThatIsOnlyTypedIsNothing) {
    press(letter);
    let_go();
    clock.advance(200ms);
    tasks.stop_all();
    EXPECT_THAT(heard.copy(), ElementsAre());
}

TEST_F(PushToTalkTest, AShortHoldOfALetterIsATap) {
    hold_letter(250ms);
    EXPECT_THAT(heard.copy(), ElementsAre("pressed", "tap"));
}

TEST_F(PushToTalkTest, ALongHoldOfALetterIsSpeech) {
    hold_letter(350ms);
    EXPECT_THAT(heard.copy(), ElementsAre("pressed", "released"));
}

TEST_F(PushToTalkTest, AnotherKeyCountsAtOnce) {
    press(function_key);
    let_go();
    EXPECT_THAT(heard.copy(), ElementsAre("pressed", "released"));
}

TEST_F(PushToTalkTest, AHoldEndsWithTheGameOrWhenItTakesTooLong) {
    press(function_key);
    may_talk = false;
    pass(100ms);
    may_talk = true;
    press(function_key);
    pass(30s);
    let_go();
    EXPECT_THAT(heard.copy(), ElementsAre("pressed", "game_left", "pressed", "hold_timeout"));
}

TEST_F(PushToTalkTest, LettersWrittenInTheChatAreNoSpeech) {
    writes = true;
    talk.press(letter);
    tasks.stop_all();
    EXPECT_THAT(heard.copy(), ElementsAre());
}

TEST(GameChat, OpensAndClosesByTheKeysOfTheGameAlone) {
    constexpr std::uint32_t enter = 13, escape = 27, game = 7, next_game = 8;
    using enum settings::ShortcutCombo::Modifier;
    GameChat chat;
    const struct {
        std::uint32_t key;
        std::uint8_t modifiers;
        std::uint32_t process;
        bool open;
    } presses[] = {
        {enter, 0, 0, false},        {enter, 0, game, true}, {enter, ctrl, game, true},
        {enter, shift, game, false}, {enter, 0, game, true}, {escape, alt, game, false},
        {escape, 0, game, false},    {enter, 0, game, true}, {enter, 0, next_game, true},
    };
    for (const auto& press : presses) {
        chat.press(press.key, press.modifiers, press.process);
        EXPECT_EQ(chat.open, press.open) << press.key << " " << int{press.modifiers} << " " << press.process;
    }
}

}
}
