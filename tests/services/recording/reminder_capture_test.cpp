/*
 * Checks the limits under which a delivered reminder may gather its rule, pictures and sounds
 * during a recorded match. The first tests feed geometry and PNG data straight to the capture
 * functions. The fixture then plays a whole exchange on a manual clock: a delivery creates a
 * moment, "frame" offers a picture, "confirm" keeps it and "audio" adds sound, with a scripted
 * overlay standing in for the real window. Since a request finds its moment by fire and rule, a
 * delivery has to come first. The last test drives the storage limits directly.
 */
#include "services/recording/moments/reminder_capture.hpp"
#include <png.h>
#include "base/core/monotonic.hpp"
#include "services/bridge/game_window.hpp"
#include "services/recording/moments/moments_owner.hpp"
#include "services/recording/running_recorder.hpp"

namespace tarnivel::recording {
namespace {

// Four bytes in the order of PNG_FORMAT_RGBA, because the vector of these is handed to libpng as
// raw pixel data. The defaults make a white, opaque pixel.
struct Rgba {
    std::uint8_t red = 255, green = 255, blue = 255, alpha = 255;
};

// White, with that many bright pixels on a dark ground that the game shines through or doesn't
std::string picture(std::uint32_t width, std::uint32_t height, std::size_t bright, std::uint8_t ground_alpha = 120,
                    std::uint32_t format = PNG_FORMAT_RGBA) {
    // With PNG_FORMAT_RGB libpng reads only three bytes per pixel, so this buffer is larger than
    // needed and the colours shift. That does no harm, as that case only needs a PNG without
    // alpha.
    std::vector<Rgba> pixels(std::size_t{width} * height, Rgba{20, 20, 20, ground_alpha});
    // The min keeps the fill inside the buffer when more bright pixels are asked for than the
    // picture has.
    std::fill_n(pixels.begin(), std::min(bright, pixels.size()), Rgba{});
    png_image image{.version = PNG_IMAGE_VERSION, .width = width, .height = height, .format = format};
    png_alloc_size_t size = 0;
    // With no buffer given, libpng only works out the size; the second call writes into a string
    // of that length. The row stride of 0 means rows without padding.
    png_image_write_to_memory(&image, nullptr, &size, 0, pixels.data(), 0, nullptr);
    std::string png(size, '\0');
    png_image_write_to_memory(&image, png.data(), &size, 0, pixels.data(), 0, nullptr);
    return png;
}

// A box on a page of 1000 x 500. Every caller keeps x 10 and y 20 unless it changes them, so the
// numbers in the cases count from there.
Json element(double width = 200, double height = 40) {
    return Json::object({{"vw", 1000}, {"vh", 500}, {"x", 10}, {"y", 20}, {"width", width}, {"height", height}});
}

TEST(OverlayScreenshot, OnlyWhatCanBeAReminderInTheGame) {
    struct Case {
        const char* name;
        Json element;
        // By default the overlay shows the page at scale 1 and covers the game exactly, so a case
        // needs to state only what it changes.
        OverlayPlace overlay{{0, 0}, {1000, 500}};
        Bounds game{0, 0, 1000, 500};
        bool taken = false;
    };
    const auto with = [](const char* key, Json value) {
        Json changed = element();
        changed.set(key, std::move(value));
        return changed;
    };
    // Most cases come in pairs around a limit. 10 + 991 passes the page width of 1000. An overlay
    // of 2000 x 1025 scales by 2 and 2.05 and is taken, while 2000 x 1030 gives 2.06 and is not.
    // 500 x 250 is 25% of the game's area, 500 x 270 is 27%. The box of height 361 still ends at
    // 381 on its page and covers about 7% of the game, so its height alone rules it out.
    const Case cases[] = {
        {.name = "usual", .element = element(), .taken = true},
        {.name = "smallest", .element = element(48, 16), .taken = true},
        {.name = "too narrow", .element = element(47)},
        {.name = "too high", .element = element(100, 361)},
        {.name = "outside its page", .element = element(991)},
        {.name = "no number", .element = with("x", "10")},
        {.name = "half the size", .element = element(), .overlay = {{0, 0}, {500, 250}}, .taken = true},
        {.name = "less than half", .element = element(), .overlay = {{0, 0}, {490, 245}}},
        {.name = "stretched a little",
         .element = element(),
         .overlay = {{0, 0}, {2000, 1025}},
         .game = {0, 0, 2000, 1025},
         .taken = true},
        {.name = "stretched", .element = element(), .overlay = {{0, 0}, {2000, 1030}}, .game = {0, 0, 2000, 1030}},
        {.name = "a quarter of the game", .element = element(500, 250), .taken = true},
        {.name = "more than that", .element = element(500, 270)},
        {.name = "left of the game", .element = element(), .game = {11, 0, 1000, 500}},
        {.name = "to the game's edge", .element = with("x", 800), .taken = true},
        {.name = "beyond it", .element = with("x", 800), .overlay = {{2, 0}, {1000, 500}}},
        {.name = "a tiny game", .element = element(48, 16), .game = {0, 0, 319, 500}},
    };
    for (const Case& c : cases)
        EXPECT_EQ(capture_overlay_screenshot(c.element, c.overlay, c.game).has_value(), c.taken) << c.name;
    // The page is drawn at scale 2 and the result is a share of the game: x is (100 + 2 * 10) /
    // 4000 = 0.03, y is (50 + 2 * 20) / 2000 = 0.045, and the size is 400 / 4000 by 80 / 2000.
    const auto taken = capture_overlay_screenshot(element(), {{100, 50}, {2000, 1000}}, {0, 0, 4000, 2000});
    EXPECT_EQ(taken.value().rect, (GameRect{0.03, 0.045, 0.1, 0.04}));
}

TEST(OverlayScreenshot, APictureMustShowWritingThatTheGameShinesThrough) {
    // The accepted picture comes back as base64 of the very same bytes. 12 bright pixels of 48 *
    // 16 = 768 are one in 64, and 11 are too few.
    EXPECT_EQ(from_base64(decode_overlay_screenshot(picture(48, 16, 12)).value()), picture(48, 16, 12));
    EXPECT_FALSE(decode_overlay_screenshot(picture(48, 16, 11)));
    // A ground alpha of 244 still counts as letting the game through, 245 no longer does.
    EXPECT_TRUE(decode_overlay_screenshot(picture(48, 16, 12, 244)));
    EXPECT_FALSE(decode_overlay_screenshot(picture(48, 16, 12, 245)));
    EXPECT_FALSE(decode_overlay_screenshot(picture(47, 16, 12)));
    EXPECT_FALSE(decode_overlay_screenshot(picture(3001, 16, 12)));
    EXPECT_FALSE(decode_overlay_screenshot(picture(48, 1081, 12)));
    EXPECT_FALSE(decode_overlay_screenshot(picture(48, 16, 12, 120, PNG_FORMAT_RGB)));
    EXPECT_FALSE(decode_overlay_screenshot("no picture"));
}

// Taking a picture costs time on the manual clock and can change the world before it returns, so
// tests can reach the moment between question and answer.
struct ScriptedOverlay : OverlayView {
    explicit ScriptedOverlay(ManualClock& test_clock) : clock(test_clock) {}
    std::optional<OverlayPlace> place() const override { return where; }
    Result<std::string> take_picture(const Scope&, const PageArea&) const override {
        ++taken;
        clock.advance(takes);
        // Runs after the clock has moved and before the picture is handed back, so the caller sees
        // the change only when it looks again.
        if (meanwhile) meanwhile();
        return picture(48, 16, 12);
    }

    ManualClock& clock;
    std::optional<OverlayPlace> where = OverlayPlace{{0, 0}, {1000, 500}};
    Duration takes = 20ms;
    std::function<void()> meanwhile;
    // Mutable because take_picture is const; tests read it to tell a new picture from one used
    // again.
    mutable int taken = 0;
};

struct ReminderCapture : RunningRecorder {
    ReminderCapture() {
        const std::string owner = moments_owner_key(settings).value();
        // Consent carries the time it was given. The clock stands still until begin_recording, so
        // it equals the session's start, which is the latest that still counts.
        EXPECT_TRUE(settings.store_setting_value(moments_consent_setting(owner), clock.unix_ms_u64()));
        watch({.kind = "game", .is_foreground = true, .bounds = {0, 0, 1000, 500}});
        begin_recording();
    }
    void watch(WindowInfo window) { bridge.area<bridge::TrackedWindow>().lock()->latest = std::move(window); }
    void begin_recording() {
        // Replaces a session that is already running, and its moments with it, so reminders
        // delivered earlier are unknown afterwards. The fields are filled before publish.
        RecordingSession& session = recorder().active.emplace();
        session.identity = {settings::current_user_scope_key(), settings::current_account_key(), 7001};
        session.started_at_ms = clock.unix_ms_u64();
        session.live_moments = std::make_shared<Guarded<LiveMoments>>();
        recorder().publish();
        recorder().set_status("recording");
    }

    static Json reminder(const std::string& fire = "f", const char* rest = R"({"sound": "bell", "speak": true})") {
        // The ids are set after parsing, so they win over any in the given text. Together they
        // form the key under which the moment is found.
        Json record = parsed(rest);
        record.set("fireId", fire);
        record.set("ruleId", "r");
        return record;
    }
    bool deliver(const std::string& fire = "f", std::string_view game = "7001") {
        return runtime.record_live_reminder_delivery(game, reminder(fire));
    }
    Json ask(const char* action, Json payload = Json::object()) {
        payload.set("action", action);
        payload.set("gameId", "7001");
        payload.set("fireId", "f");
        payload.set("ruleId", "r");
        return handle_reminder_capture(recorder(), overlay, payload, Scope(clock));
    }
    // Sampled is the time of the picture the caller already has; 0 stands for none.
    Json ask_frame(std::uint64_t sampled = 0) {
        Json payload = element();
        payload.set("sampled", sampled);
        return ask("frame", std::move(payload));
    }
    Json confirm(const Json& frame) { return ask("confirm", Json::object({{"tick", frame["tick"]}})); }
    // Elapsed counts back from now to the start of the sound. The default data opens with the
    // bytes that the accepted sounds in these tests share.
    Json ask_audio(std::uint64_t elapsed, bool speech = false, double volume = 1,
                   std::string sound = "\x1A\x45\xDF\xA3 x") {
        return ask(
            "audio",
            Json::object({{"audio", to_base64(sound)}, {"elapsed", elapsed}, {"speech", speech}, {"volume", volume}}));
    }
    // Copies the moment while the lock is still held. The moment must exist, since the result of
    // find is dereferenced unchecked.
    LiveMoment kept() { return *live_moments_of_game(recorder(), 7001)->lock()->find({"f", "r"}); }

    ScriptedOverlay overlay{clock};
};

TEST_F(ReminderCapture, NothingIsCollectedUnlessThisUserAgreedAndPlaysAndIsRecorded) {
    const std::string owner = moments_owner_key(settings).value();
    const auto consent = [&](Json since) {
        EXPECT_TRUE(settings.store_setting_value(moments_consent_setting(owner), since));
    };
    const std::uint64_t started = recorder().session()->started_at_ms;
    struct Case {
        const char* name;
        std::function<void()> change, back;
    };
    // Each change is undone before the next case, so a refusal comes from that one change. The
    // last undo matters too, because the deliveries below need everything in place.
    const Case cases[] = {
        {"no match", [&] { end_match(); }, [&] { begin_match(7001); }},
        {"the desktop in front",
         [&] {
             watch({.kind = "game", .bounds = {0, 0, 1000, 500}});
         },
         [&] {
             watch({.kind = "game", .is_foreground = true, .bounds = {0, 0, 1000, 500}});
         }},
        {"agreed too late", [&] { consent(started + 1); }, [&] { consent(started); }},
        {"withdrawn", [&] { consent(0); }, [&] { consent(started); }},
        {"no time", [&] { consent("yes"); }, [&] { consent(started); }},
        {"another account", [] { settings::set_current_account_puuid("other"); },
         [] { settings::set_current_account_puuid("me"); }},
        {"no account", [] { settings::set_current_account_puuid(""); },
         [] { settings::set_current_account_puuid("me"); }},
        {"nobody signed in", [] { settings::set_current_user_scope(""); },
         [] { settings::set_current_user_scope("lena"); }},
        {"not recorded", [&] { recorder().set_status("waiting_for_identity"); },
         [&] { recorder().set_status("recording"); }},
    };
    for (const Case& c : cases) {
        c.change();
        EXPECT_FALSE(deliver()) << c.name;
        c.back();
    }
    // Another game, a sign without digits, trailing text, a negative number, nothing, and a number
    // too big for 64 bits.
    for (const char* game : {"7002", "+", "7001x", "-7001", "", "99999999999999999999"})
        EXPECT_FALSE(deliver("f", game)) << game;
    // This succeeds for the same fire id as the refused attempts, which shows that they left no
    // moment behind.
    EXPECT_TRUE(deliver("f", "+7001"));
    EXPECT_FALSE(deliver()) << "known";
    EXPECT_EQ(ask("check"), Json(true));
    EXPECT_TRUE(ask("other").is_null());
    clock.advance(26s);
    // Exactly 26 s after the delivery still counts and one millisecond more does not. The check
    // made here doesn't extend the time.
    EXPECT_EQ(ask("check"), Json(true));
    clock.advance(1ms);
    EXPECT_TRUE(ask("check").is_null());
}

TEST_F(ReminderCapture, TheRuleIsKeptOnce) {
    ASSERT_TRUE(deliver());
    // A rule with another id and one only for the session are both passed over, leaving the place
    // free. The first fitting rule fills it and later ones don't replace it.
    runtime.record_live_reminder_moment(7001, reminder(), parsed(R"({"id": "other"})"));
    runtime.record_live_reminder_moment(7001, reminder(), parsed(R"({"id": "r", "sessionOnly": true})"));
    EXPECT_TRUE(kept().rule.is_null());
    runtime.record_live_reminder_moment(7001, reminder(), parsed(R"({"id": "r", "text": "a"})"));
    runtime.record_live_reminder_moment(7001, reminder(), parsed(R"({"id": "r", "text": "b"})"));
    EXPECT_EQ(kept().rule["text"], Json("a"));
}

TEST_F(ReminderCapture, FramesAreConfirmedAndPicturesUsedAgain) {
    ASSERT_TRUE(deliver());
    const std::uint64_t began = monotonic_ms(clock);
    const Json first = ask_frame();
    EXPECT_EQ(first["tick"], Json(began + 10));  // half way between question and answer
    EXPECT_EQ(first["sampled"], first["tick"]);
    EXPECT_EQ(confirm(first), Json(true));
    EXPECT_TRUE(confirm(first).is_null()) << "only once";

    clock.advance(109ms);  // 119 after the frame
    EXPECT_TRUE(ask_frame(began + 10).is_null());
    clock.advance(1ms);
    // 120 ms after the last frame the next one is due. No new picture is taken, so no time passes
    // and the tick is now, while sampled still names the first picture.
    const Json again = ask_frame(began + 10);
    EXPECT_EQ(again["tick"], Json(began + 130));
    EXPECT_EQ(again["sampled"], Json(began + 10));
    EXPECT_EQ(confirm(again), Json(true));
    EXPECT_EQ(overlay.taken, 1);
    // The picture is now 541 ms old, too old to be used again, so the overlay is asked a second
    // time.
    clock.advance(421ms);
    const Json fresh = ask_frame(began + 10);
    EXPECT_EQ(overlay.taken, 2);

    clock.advance(491ms);  // 501 after the picture
    EXPECT_TRUE(confirm(fresh).is_null());
    EXPECT_EQ(kept().frames.size(), 2u);
    EXPECT_EQ(kept().frames[0].image, kept().frames[1].image);
}

TEST_F(ReminderCapture, APictureIsDroppedWhenThingsChangedMeanwhile) {
    ASSERT_TRUE(deliver());
    overlay.takes = 351ms;
    EXPECT_TRUE(ask_frame().is_null());
    // 350 ms is still quick enough, as the accepted frame further down shows, so the next two
    // refusals come from the overlay moving and the session changing.
    overlay.takes = 350ms;
    overlay.meanwhile = [&] { overlay.where->position.x = 1; };
    EXPECT_TRUE(ask_frame().is_null());
    overlay.where->position.x = 0;
    overlay.meanwhile = [&] { begin_recording(); };
    EXPECT_TRUE(ask_frame().is_null());
    overlay.meanwhile = {};
    // The new session began without moments, so the same fire id is accepted again.
    ASSERT_TRUE(deliver());
    EXPECT_FALSE(ask_frame().is_null());
    overlay.where.reset();
    EXPECT_TRUE(ask_frame().is_null());
}

TEST_F(ReminderCapture, SoundsAreTakenOnceEach) {
    ASSERT_TRUE(deliver());
    EXPECT_TRUE(ask_audio(50).is_null()) << "before the delivery";
    // Leaves room for the longest sound: 12'500 ms back is still 500 ms after the delivery, so
    // 12'501 fails for its length and not for starting too early.
    clock.advance(13s);
    EXPECT_TRUE(ask_audio(39).is_null());
    EXPECT_TRUE(ask_audio(12'501).is_null());
    EXPECT_TRUE(ask_audio(40, false, 0).is_null());
    EXPECT_TRUE(ask_audio(40, false, 1.01).is_null());
    EXPECT_TRUE(ask_audio(40, false, 1, "RIFF").is_null());
    EXPECT_TRUE(ask_audio(40, false, 1, "\x1A\x45\xDF\xA3" + std::string(180'000, 'x')).is_null());
    EXPECT_EQ(ask_audio(40), Json(true));
    EXPECT_TRUE(ask_audio(40).is_null());
    // Speech is counted apart from the sound, so it is taken although a sound is already there. It
    // starts 12'500 ms before now.
    EXPECT_EQ(ask_audio(12'500, true, 0.5), Json(true));
    EXPECT_EQ(kept().audio[1].start_ms, monotonic_ms(clock) - 12'500);

    ASSERT_TRUE(runtime.record_live_reminder_delivery("7001", reminder("silent", R"({"speak": false})")));
    const auto moments = live_moments_of_game(recorder(), 7001);
    EXPECT_FALSE(moments->lock()->find({"silent", "r"})->sound);
    EXPECT_FALSE(moments->lock()->find({"silent", "r"})->spoken);
}

TEST(LiveMoments, HoldNoMoreThanTheyMay) {
    constexpr std::uint64_t budget = 16'777'216;
    const auto frame_of = [](std::size_t bytes, std::uint64_t time) {
        return LiveFrame{std::make_shared<const std::string>(bytes, 'x'), time, {}, time};
    };
    const Json confirmed = Json::object({{"tick", 1000}});
    LiveMoments moments;
    const auto key = [](int number) { return LiveMomentKey{fmt::format("{}", number), "r"}; };
    ASSERT_TRUE(moments.add(key(0), Json(), 1000));
    LiveMoment* moment = moments.taking(key(0), 1000);
    // One byte over the whole budget is refused; the next try fills all but one byte.
    moment->pending = frame_of(budget + 1, 1000);
    EXPECT_FALSE(moments.confirm_frame(*moment, confirmed, 1000));
    moment->pending = frame_of(budget - 1, 1000);
    EXPECT_TRUE(moments.confirm_frame(*moment, confirmed, 1000));
    EXPECT_TRUE(moments.add(key(1), Json(), 1000)) << "one byte is left";
    // The pointer from before is used again after add, so adding a moment must not move those
    // already stored.
    moment->pending = frame_of(1, 1000);
    EXPECT_TRUE(moments.confirm_frame(*moment, confirmed, 1000));
    // The budget is now used up to the last byte, which stops both new moments and further taking
    // for old ones.
    EXPECT_FALSE(moments.add(key(2), Json(), 1000));
    EXPECT_FALSE(moments.taking(key(0), 1000));

    LiveMoments many;
    // The number of moments is limited as well: 48 fit without any frame, the 49th doesn't.
    for (int i = 0; i < 48; ++i) EXPECT_TRUE(many.add(key(i), Json(), 1000));
    EXPECT_FALSE(many.add(key(48), Json(), 1000));

    // Time is no obstacle here, as 1120 is 120 ms after the last frame. Only the count decides: a
    // 58th frame may follow 57, but no 59th.
    LiveMoment long_one{.frames = std::vector(57, frame_of(1, 1000))};
    EXPECT_TRUE(takes_frame(long_one, 1120));
    long_one.frames.push_back(frame_of(1, 1000));
    EXPECT_FALSE(takes_frame(long_one, 1120));
}

}
}
