/*
 * Drives the scoreboard reader with a scripted chat and a manual clock, and checks the two parts
 * it leans on, the marks of recent clicks and the chat reader. Pointer events go through a queue
 * to the reader's task, which reads the scene and hands its reports back to it. A test writes the
 * chat readings first, then offers a press and clicks, and collects the result with reports(),
 * which also moves the clock on by a second.
 */
#include "services/overlays/scoreboard/scoreboard_reader.hpp"
#include <gmock/gmock.h>
#include "services/overlays/scoreboard/chat_reader.hpp"

namespace tarnivel::overlays {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using Lines = std::vector<std::string>;

constexpr WindowId game = 7;
// Row centres on a 1920 × 1080 client: row 4 is clicked at 380 + 4 * 56 = 604.
constexpr int column = 1008, first_row = 380, row_height = 56;

// A game on a 1920 × 1080 screen whose chat a test writes; without lines it can't be read.
struct ScriptedScene : ScoreboardScene {
    std::optional<Picture> capture_scoreboard_region(WindowId window) override {
        if (window != game || !in_front) return {};
        // The picture has no pixels, since the scripted chat reading ignores the frame it is
        // given.
        return Picture{.client = {0, 0, 1920, 1080}};
    }
    std::optional<Lines> read_scoreboard_chat_lines(const BgrFrame&) override {
        const auto state = chat.lock();
        if (state->empty()) return {};
        const auto lines = state->front();
        if (state->size() > 1) state->erase(state->begin());
        return lines;
    }
    Match match() override { return {7001, enemies}; }
    void flash_used(const FlashReport& report) override {
        reports.lock()->push_back(fmt::format("{} {} {}", report.role, report.champion, report.source));
    }

    Guarded<std::vector<std::optional<Lines>>> chat;  // what each reading gives; the last one again and again
    Guarded<std::vector<std::string>> reports;
    // Atomic because a test changes it while the reader's task is running.
    std::atomic<bool> in_front = true;
    std::vector<ScoreboardRosterEntry> enemies{
        {.champion = "Garen", .position = "TOP", .aliases = {"Garen"}, .has_flash = true},
        {.champion = "Zed", .position = "MID", .aliases = {"Zed"}, .has_flash = true},
        {.champion = "Jinx", .position = "ADC", .aliases = {"Jinx"}, .has_flash = false},
        {.champion = "Lulu", .position = "SUPPORT", .aliases = {"Lulu"}, .has_flash = true},
    };
};

struct ScoreboardReaderTest : testing::Test {
    // The chat before the click, and after it
    void write(std::vector<std::optional<Lines>> readings) { *scene.chat.lock() = std::move(readings); }
    // A press carries no point; the reading it causes is the one that later lines are compared
    // with.
    void press() { events.offer({game, clock.now(), {}}); }
    void click(int row, int aside = 0) {
        events.offer({game, clock.now(), ScoreboardPointerEvent::Point{column + aside, first_row + row * row_height}});
    }
    // Until the reader has dealt with everything and waits for the next click
    std::vector<std::string> reports() {
        for (int wait = 0; wait < 20; ++wait) {
            // The clock may move only once the reader sleeps on it, or a step could pass before
            // the reader has begun to wait. Twenty steps of 50 ms make one second, enough for its
            // repeated readings.
            EXPECT_TRUE(clock.wait_for_sleepers(1));
            clock.advance(50ms);
        }
        // Empties the list too, so the next call tells only what came after this one.
        return std::exchange(*scene.reports.lock(), {});
    }

    // The order matters: the reader refers to the scene and the queue, and the task uses the
    // reader. Members are destroyed in reverse, so the task goes before anything it works with.
    ManualClock clock;
    ScriptedScene scene;
    Queue<ScoreboardPointerEvent> events{24};
    ScoreboardReader reader{scene, events};
    TaskPool tasks{clock};
    Task running = tasks.start("reader", [this](Scope& scope) { reader.run(scope); });
};

TEST_F(ScoreboardReaderTest, TellsWhatTheClickMadeTheGameSay) {
    write({Lines{"[01:00] x: zed flash"}, Lines{"[01:00] x: zed flash", "[01:05] me: garen flash"}});
    press();
    click(0);
    EXPECT_THAT(reports(), ElementsAre("TOP Garen chat_ocr"));
    // Ten pixels aside and one second later, as reports() has moved the clock; the mark of the
    // first click still covers it.
    click(0, 10);
    EXPECT_THAT(reports(), IsEmpty()) << "the same click once more";
    clock.advance(5s);
    // The second reading is still the old chat, so the reader has to look again before the new
    // lines turn up.
    write({Lines{"old"}, Lines{"old"}, Lines{"old", "lulu flash", "zed flash"}});
    press();
    click(4);
    EXPECT_THAT(reports(), ElementsAre("SUPPORT Lulu chat_ocr")) << "of two, the one that was clicked";
}

TEST_F(ScoreboardReaderTest, TakesTheRowWhereNoChatCanBeRead) {
    // Rows 2, 1 and 3 stand for mid, jungle and ADC. The roster has no jungler and its ADC has no
    // Flash, so one report is left of three clicks.
    for (const int row : {2, 1, 3}) click(row);
    EXPECT_THAT(reports(), ElementsAre("MID Zed coordinate_fallback"))
        << "nobody is known to jungle, and Jinx has no Flash";
    clock.advance(5s);
    write({Lines{"hello"}});
    click(2);
    EXPECT_THAT(reports(), IsEmpty()) << "the chat can be read, and says nothing";
    scene.in_front = false;
    write({});
    clock.advance(5s);
    click(2);
    EXPECT_THAT(reports(), IsEmpty()) << "the game isn't in front";
}

TEST_F(ScoreboardReaderTest, AnswersSeveralClicksAtOnce) {
    // The third reading repeats the second, so the click on row 4 is still open then and is
    // answered by the fourth, where Lulu's line appears.
    write({Lines{"x"}, Lines{"x", "garen flash", "zed flash"}, Lines{"x", "garen flash", "zed flash"},
           Lines{"x", "garen flash", "zed flash", "lulu flash"}});
    press();
    for (const int row : {0, 2, 4}) click(row);
    EXPECT_THAT(reports(), ElementsAre("TOP Garen chat_ocr", "MID Zed chat_ocr", "SUPPORT Lulu chat_ocr"));
}

TEST(FlashMarks, LastForAMoment) {
    ManualClock clock;
    const TimePoint start = clock.now();
    FlashMarks marks;
    marks.record_flash_mark(game, {100, 100}, 5, start);
    const auto is_marked = [&](int x, Duration pressed_after, WindowId window = game) {
        return marks.is_recent_flash_mark(window, {x, 100}, start + pressed_after, start + pressed_after);
    };
    // Eleven pixels away still counts and twelve doesn't. The time limit is exclusive: 1499 ms is
    // recent, 1500 ms is not.
    EXPECT_TRUE(is_marked(111, 1499ms));
    EXPECT_FALSE(is_marked(112, 0s));
    EXPECT_FALSE(is_marked(100, 0s, 8));
    EXPECT_FALSE(is_marked(100, 1500ms));
    // Eight more marks make nine. The one at 100 is dropped while the next, at 150, stays; they
    // lie 50 pixels apart, so no neighbour answers for a lost one.
    for (int i = 1; i <= 8; ++i) marks.record_flash_mark(game, {100 + 50 * i, 100}, 18, start);
    EXPECT_FALSE(is_marked(100, 0s)) << "the oldest gives way";
    EXPECT_TRUE(is_marked(150, 0s));
}

// Finds what it is told to, and reads where a picture begins: its first pixel is the place in `texts`.
struct ScriptedModels {
    struct Detector : TextDetector {
        std::vector<TextBox> boxes;
        Result<TextDetection> detect_text_boxes(const BgrFrame&) override { return TextDetection{.boxes = boxes}; }
    };
    struct Recognizer : TextRecognizer {
        // The text is the size of the cut-out piece, which lets a test see the margins. The
        // confidence is its first byte over 255, so brightness decides whether a piece is
        // believed.
        Result<RecognizedText> recognize_text(const BgrFrame& line) override {
            return RecognizedText{fmt::format("{}x{}", line.width, line.height), line.pixels[0] / 255.0};
        }
    };
};

TEST(ChatReader, PutsPiecesIntoLines) {
    ManualClock clock;
    int loads = 0;
    std::optional<std::vector<Bounds>> boxes;
    ChatReader reader(clock, [&]() -> std::optional<ChatReader::Models> {
        ++loads;
        if (!boxes) return {};
        auto detector = std::make_unique<ScriptedModels::Detector>();
        for (const Bounds& box : *boxes) detector->boxes.push_back({box});
        return ChatReader::Models{std::move(detector), std::make_unique<ScriptedModels::Recognizer>()};
    });
    const BgrFrame chat{200, 100, std::vector<std::uint8_t>(std::size_t{200 * 100 * 3}, 200)};
    EXPECT_EQ(reader.read_scoreboard_chat_lines(chat), std::nullopt);
    // The pieces at y = 42 and y = 40 share a line and are ordered from left to right, below the
    // one at y = 10. A piece grows by 3 pixels at each side and 2 above and below: 50 x 10 becomes
    // 56 x 14. At x = 1 only one pixel is left to grow into, so 30 becomes 1 + 30 + 3 = 34. The
    // one-pixel sliver at the right edge gives no text.
    boxes = {{100, 42, 40, 12}, {1, 40, 30, 14}, {10, 10, 50, 10}, {199, 60, 1, 20}};
    clock.advance(59s);
    EXPECT_EQ(reader.read_scoreboard_chat_lines(chat), std::nullopt);
    EXPECT_EQ(loads, 1) << "not looked for with every click";
    // This completes the 60 seconds after which the models are asked for again.
    clock.advance(1s);
    EXPECT_THAT(reader.read_scoreboard_chat_lines(chat).value(), ElementsAre("56x14", "34x18 46x16"));

    // Here the confidence is 0 / 255, so every piece is dropped and the chat counts as unreadable
    // rather than empty.
    const BgrFrame black{200, 100, std::vector<std::uint8_t>(std::size_t{200 * 100 * 3}, 0)};
    EXPECT_EQ(reader.read_scoreboard_chat_lines(black), std::nullopt);
    EXPECT_EQ(reader.read_scoreboard_chat_lines({16, 200, std::vector<std::uint8_t>(std::size_t{16 * 200 * 3}, 200)}),
              std::nullopt);
}

}
}
