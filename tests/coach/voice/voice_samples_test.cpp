/*
 * Checks how a page plays a short preview of a coach voice: request hands out a token, claim
 * starts it, renew keeps it going and release ends it. An unclaimed token lasts 15 seconds and is
 * voided by a newer request. Previews use the same playback slot in the shared voice state as the
 * coach's lines, so a line still playing makes them wait. Rooms begin with a fresh tick, because
 * requests without recent match data are refused.
 */
#include "coach/voice/voice_samples.hpp"
#include <gmock/gmock.h>
#include "coach/voice/voice_interrupts.hpp"
#include "coach/voice/voice_room.hpp"

namespace tarnivel::coach {
namespace {

constexpr const char *granted = R"({"granted":true})", *ok = R"({"ok":true})";
std::string refused(std::string_view reason) { return fmt::format(R"({{"granted":false,"reason":"{}"}})", reason); }

struct SampleRoom : VoiceRoom {
    SampleRoom() : VoiceRoom(R"({"authSession": {"token": "t"}})") {
        tick();
        clock.advance(1ms);
    }
    std::string act(std::string_view action, std::string_view token = {}, std::string_view more = "{}") {
        Json payload = parsed(more);
        payload.set("op", "voice_sample");
        payload.set("action", action);
        if (!token.empty()) payload.set("token", token);
        return ask(payload, "main");
    }
    // The token, or why there is none
    std::string request(std::string_view more = R"({"voiceId": "didi"})") {
        // A successful request answers with a JSON object and a failed one with bare error text,
        // so the leading brace tells them apart.
        const std::string answer = act("request", {}, more);
        return answer.starts_with('{') ? std::string(*parsed(answer)["token"].as_text()) : answer;
    }
    void speak(std::string_view token) {  // a line of the coach that nobody renews
        coach_voice_state().lock()->current_playback = {
            .label = "overlay-main", .token = std::string(token), .priority = 40, .playing_until_ms = now() + 2500};
    }
};

TEST(VoiceSamples, AreHeardOnce) {
    SampleRoom room;
    const Json offer = parsed(room.act("request", {}, R"({"voiceId": "didi", "locale": "en-US"})"));
    const std::string token(*offer["token"].as_text());
    EXPECT_EQ(offer, parsed(fmt::format(R"({{"token": "sample:{0}:1", "expiresAtMs": {1}, "voiceId": "didi",
                                             "locale": "en-US", "text": "This is the coach voice preview."}})",
                                        room.now(), room.now() + 15'000)));
    EXPECT_EQ(room.act("renew", token), refused("sample_expired"));
    EXPECT_EQ(room.act("claim", token), granted);
    EXPECT_EQ(room.act("claim", token), granted) << "it speaks already";
    EXPECT_EQ(room.request(), "audio_busy");
    // Seven renewals one second apart succeed. The eighth is refused although it is no later than
    // the others, so the playback as a whole has a limit too.
    for (int second = 0; second < 7; ++second) {
        room.pass(1s);
        EXPECT_EQ(room.act("renew", token), granted) << second;
    }
    room.pass(1s);
    EXPECT_EQ(room.act("renew", token), refused("sample_expired")) << "no voice needs so long";
    EXPECT_EQ(room.act("release", token), ok);
    EXPECT_FALSE(coach_voice_state().lock()->current_playback);

    const std::string first = room.request(), second = room.request();
    EXPECT_EQ(room.act("claim", first), refused("sample_expired")) << "another one was asked for";
    EXPECT_EQ(room.act("claim", second), granted);
    // Without a renewal the claim lapses after 2500 ms, and its token can't be claimed again even
    // though its 15 seconds aren't over.
    room.pass(2500ms);
    EXPECT_EQ(room.act("claim", second), refused("sample_consumed"));
    EXPECT_EQ(room.act("stop", second), "invalid_voice_sample_action");
    const std::string third = room.request();
    // The limit is exclusive: at exactly 15,000 ms the token has already expired.
    room.pass(15s);
    EXPECT_EQ(room.act("claim", third), refused("sample_expired"));
    // Case matters in a locale: en-US was kept above, en-us falls back to zh-CN.
    EXPECT_EQ(parsed(room.act("request", {}, R"({"voiceId": "didi", "locale": "en-us"})"))["locale"], "zh-CN");
}

TEST(VoiceSamples, AForgottenLineOfTheCoachDoesNotBlockThem) {
    SampleRoom room;
    const std::string token = room.request();
    room.speak("A");
    room.pass(2499ms);
    EXPECT_EQ(room.request(), "audio_busy");
    // A refused claim doesn't use the token up. The same one is granted a millisecond later, when
    // the line's 2500 ms are over.
    EXPECT_EQ(room.act("claim", token), refused("audio_busy"));
    room.pass(1ms);
    EXPECT_EQ(room.act("claim", token), granted);
    room.act("release", token);
    room.speak("B");
    room.pass(2500ms);
    EXPECT_THAT(room.request(), testing::StartsWith("sample:"));
}

TEST(VoiceSamples, WaitForAQuietMoment) {
    struct Case {
        const char* reason;
        std::function<void(SampleRoom&)> change;
        // False where the claim fails with bare error text instead of an answer with granted
        // false.
        bool also_when_claimed = true;
    };
    // tick(900) is a loss of 100 since the room's first tick and makes the player busy. The 3 s go
    // by without pass, which would tick and keep the match data fresh.
    const Case cases[] = {
        {"user_input", [](SampleRoom& room) { interrupt_coach_voice(room.windows, "ptt", room.now()); }},
        {"player_busy", [](SampleRoom& room) { room.tick(900); }},
        {"match_context_unavailable", [](SampleRoom& room) { room.clock.advance(3s); }},
        {"voice_surface_unavailable", [](SampleRoom& room) { room.hidden_window = "main"; }, false},
    };
    for (const Case& c : cases) {
        SampleRoom room;
        const std::string token = room.request();
        c.change(room);
        EXPECT_EQ(room.request(), c.reason);
        EXPECT_EQ(room.act("claim", token), c.also_when_claimed ? refused(c.reason) : c.reason);
    }
    SampleRoom room;
    EXPECT_EQ(room.request(R"({"voiceId": "guide"})"), "invalid_voice_profile");
    const std::string token = room.request();
    // Just the bridge's session moves to 7002; the last tick still said 7001. That is enough to
    // void the token.
    room.bridge.inner.lock()->gameflow_session = parsed(R"({"gameData": {"gameId": 7002}})");
    EXPECT_EQ(room.act("claim", token), refused("sample_expired")) << "another match has begun";
}

}
}
