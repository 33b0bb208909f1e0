/*
 * Plays a made-up League match into StatusCalibration and checks what reaches the stored capture,
 * what the calibration page is answered and when recording has to stop. The fixture starts from a
 * state in which recording is allowed, and the tests take parts of it away. A test puts a frame
 * into the sidecar's shared state with see(), moves the clock and the match on with tick() and
 * counts what was written with rows(). Consent is looked up in the same settings and bridge that
 * the tests change, so a no shows at the next tick. A decision counts only while a match is being
 * recorded, so a good tick has to come before it.
 */
#include "services/telemetry/calibration/status_calibration.hpp"
#include <gmock/gmock.h>
#include "base/core/atomic_file.hpp"
#include "base/core/hashing.hpp"
#include "made_png.hpp"
#include "services/telemetry/calibration/capture_retention.hpp"
#include "services/telemetry/consent/capabilities.hpp"
#include "support/net/match_story.hpp"
#include "support/net/scripted_http.hpp"
#include "support/patience.hpp"
#include "telemetry_player.hpp"

namespace tarnivel::telemetry {
namespace {

// The scripted answer is keyed by method and address together, so the port has to be the 8787 that
// the fixture writes into the sidecar's state.
constexpr std::string_view diagnostic = "GET http://127.0.0.1:8787/minimap-diagnostic";

// Lena's match, with the service's yes and a sidecar that sees it
struct Calibrated : testing::Test, TelemetryPlayer {
    // Game phase, session, grant and capabilities are in place before a test begins, so that a
    // plain tick() finds a session. The state lock has a block of its own and is released before
    // the match lock is taken, so the two aren't held together here.
    Calibrated() {
        bridge::set_gameflow_phase(bridge, "InProgress", "ws");
        bridge::set_gameflow_session(bridge, test::story_session());
        allow();
        {
            const auto state = sidecar.core().state.lock();
            state->external = true;
            state->port = 8787;
        }
        const auto match = sidecar.core().match.lock();
        should_refresh_sidecar_protocol(*match, 0, now_ms());
        record_sidecar_capabilities(*match, 0, parsed(R"({"matchContextVersion": 1, "minimapDiagnosticVersion": 1})"));
    }
    // The grant goes to whoever is signed in at this moment and carries the present time, which is
    // why it has to be given again once a day has gone by.
    void allow() { record_capability_grant(bridge, current_telemetry_session(settings).value(), now_ms()); }

    // Stamped with the manual clock, so the frame's age at a later tick is exactly what the test
    // has advanced: 1000 ms after one tick().
    void see(Json frame) {
        const auto state = sidecar.core().state.lock();
        state->raw_frame = std::move(frame);
        state->raw_frame_at_ms = now_ms();
    }
    // A second of the match; false when nobody is recorded
    bool tick(double game_time, const Json& changes = Json::object(), std::string_view role = "MID") {
        clock.advance(1s);
        Json match = test::story_at(game_time);
        for (const auto& [pointer, value] : changes.members()) match = changed_at(std::move(match), pointer, value);
        // The session is taken first and handed over with the frame, which ties the frame to the
        // consent that held at that moment. The result tells whether there was a session, not
        // whether the frame was kept: a match with a bot in it is turned down later, inside
        // observe_frame.
        const auto session = calibration.session_of_tick();
        if (session) calibration.observe_frame(*session, std::make_shared<const Json>(std::move(match)), role);
        return session.has_value();
    }
    Result<Json> ask(std::string_view request) { return calibration.answer(Scope(), parsed(request)); }
    Json state() { return ask(R"({"action": "state"})").value(); }
    // Looks at game 7001, the match of the story, and gives zero both when there is no capture yet
    // and when the stream has no rows.
    std::uint64_t rows(std::string_view stream) {
        state();  // waits until all that came before is written
        const auto meta = load_capture({captures_of(user).value(), user, "7001"});
        return meta ? meta->rows(stream) : 0;
    }
    // Static, so that CalibratedDecisions can use it without building the fixture. Unchanged it is
    // a decision that counts, and the changes make it differ in one respect at a time.
    static Json shown(std::string_view changes = "{}") {
        return changed(parsed(R"({"eventKind": "status_decision", "role": "JUNGLE", "deliveryStatus": "emitted",
            "statusPublication": {"actionDecision": {"epoch": "e", "observedAtMs": 1900000000000}}})"),
                       changes);
    }

    test::ScriptedHttp http;
    // Null until a test sets it, because the sidecar is built before the calibration that it asks.
    // The lambda looks at it when called, and while it is null the answer is no.
    StatusCalibration* self = nullptr;
    sidecar::SidecarManager sidecar{
        context, http, {.calibrates_minimap = [this] { return self && self->reads_minimap(); }}};
    // Has to come after the sidecar it takes. The context of the base class exists by then, as
    // bases are built before members.
    StatusCalibration calibration{context, sidecar};
};

TEST_F(Calibrated, RecordsTheMatchAndWhatTheJunglerWasShown) {
    see(parsed(R"({"frame_id": 1, "heroes": []})"));
    calibration.observe_decision(shown());
    EXPECT_TRUE(tick(100));
    EXPECT_TRUE(tick(101));
    calibration.observe_decision(shown());
    EXPECT_EQ(rows(stream::snapshots), 2u);
    EXPECT_EQ(rows(stream::decisions), 1u) << "the first came before the match was recorded";
    EXPECT_EQ(rows(stream::health_frames), 0u) << "seen before that, too";

    // Frame 2 is 1000 ms old at tick(102) and is written. At tick(103) it is 4000 ms old and adds
    // no second row. Frame 3 is seen after that and is 2001 + 1000 = 3001 ms old at tick(104),
    // just past the limit.
    see(parsed(R"({"frame_id": 2, "heroes": []})"));
    tick(102);
    clock.advance(2s);
    tick(103);
    see(parsed(R"({"frame_id": 3, "heroes": []})"));
    clock.advance(2001ms);
    tick(104);
    EXPECT_EQ(rows(stream::health_frames), 1u) << "the third was more than 3 s old";

    const Json now = state();
    EXPECT_EQ(now["gameInProgress"], Json(true));
    ASSERT_EQ(now["captures"].size(), 1u);
    EXPECT_EQ(now["captures"][0]["inProgress"], Json(true));
    EXPECT_EQ(now["captures"][0]["uploadState"], Json("pending"));
    EXPECT_EQ(ask(R"({"action": "prepare", "captureId": "7001"})").error().cause(), "calibration_in_progress");
    // The phase alone ends the match here, as the session stays as it was. The same request that
    // was refused a moment ago is then answered.
    bridge::set_gameflow_phase(bridge, "EndOfGame", "ws");
    EXPECT_EQ(ask(R"({"action": "prepare", "captureId": "7001"})").value()["captureId"], Json("7001"));
}

TEST_F(Calibrated, OnlyUsualMatchesOfTenPeople) {
    const Json match = test::story_at(100);
    EXPECT_TRUE(is_match_to_calibrate(match, "MID"));
    EXPECT_FALSE(is_match_to_calibrate(match, "UNKNOWN"));
    struct Case {
        const char* pointer;
        Json value;
    };
    // Each case spoils one field of a match that passes. An empty isBot is refused just like true,
    // so a player has to be known not to be a bot, and a match without a game time doesn't pass
    // either.
    const Case cases[] = {{"/allPlayers/3/isBot", true},
                          {"/allPlayers/3/isBot", {}},
                          {"/gameData/gameMode", "ARAM"},
                          {"/gameData/gameTime", {}},
                          {"/allPlayers", Json::array()}};
    for (const Case& c : cases)
        EXPECT_FALSE(is_match_to_calibrate(changed_at(match, c.pointer, c.value), "MID")) << c.pointer;

    // A frame that doesn't qualify opens no capture. After the good one at 101 has opened it, the
    // bad one at 102 adds no row and also stops the decisions, so the one that follows is dropped.
    tick(100, Json::object({{"/allPlayers/3/isBot", true}}));
    EXPECT_EQ(state()["captures"].size(), 0u);
    tick(101);
    tick(102, Json::object({{"/allPlayers/3/isBot", true}}));
    calibration.observe_decision(shown());
    EXPECT_EQ(rows(stream::snapshots), 1u);
    EXPECT_EQ(rows(stream::decisions), 0u);
}

TEST(CalibratedDecisions, AreThoseOfTheJunglerAndAllEnds) {
    const char* ended =
        R"({"eventKind": "status_cleared", "role": null, "statusVersion": {"epoch": "e", "issuedAtMs": 5}})";
    struct Case {
        const char* name;
        const char* changes;
        std::optional<std::uint64_t> time;
    };
    // A decision takes its time from observedAtMs, an end from issuedAtMs in its statusVersion.
    // The end passes with a null role, while a decision for another role doesn't. An empty epoch
    // is refused even though its time of 5 is there.
    const Case cases[] = {
        {"shown", "{}", 1'900'000'000'000},
        {"of the top lane", R"({"role": "TOP"})", {}},
        {"only evaluated", R"({"deliveryStatus": "evaluated"})", {}},
        {"another kind", R"({"eventKind": "tip"})", {}},
        {"no epoch", R"({"statusPublication": {"actionDecision": {"epoch": "", "observedAtMs": 5}}})", {}},
        {"an end", ended, 5},
    };
    for (const Case& c : cases) EXPECT_EQ(time_of_calibrated_decision(Calibrated::shown(c.changes)), c.time) << c.name;
}

TEST_F(Calibrated, HearsEveryNo) {
    struct Case {
        const char* name;
        std::function<void()> say;
        std::function<void()> take_back;
    };
    // Kept before the cases change it, so that the same sign-in can be put back. Another token
    // alone is enough to count as another person.
    const Json signed_in = *settings.read_setting_value("authSession");
    const auto switch_calibration = [&](const char* enabled) {
        ask(fmt::format(R"({{"action": "configure", "enabled": {}, "consentVersion": "status_calibration_v1"}})",
                        enabled))
            .value();
    };
    // The revocation is acknowledged with the record's own generation before telemetry is set to
    // yes again, both within one update of the preference.
    const auto switch_telemetry = [&](bool enabled) {
        change([&](AccountPreference& record) {
            if (!enabled) return record.set_enabled(false, "settings", now_ms());
            record.acknowledge(AccountPreference::Operation::revocation, record.operation_generation);
            return record.set_enabled(true, "settings", now_ms());
        });
    };
    const Case cases[] = {
        {"calibration", [&] { switch_calibration("false"); },
         [&] {
             switch_calibration("true");
             switch_telemetry(true);
         }},
        {"telemetry", [&] { switch_telemetry(false); }, [&] { switch_telemetry(true); }},
        {"data of recordings", [&] { store("recordingPreferences", parsed(R"({"telemetryEnabled": false})")); },
         [&] { store("recordingPreferences", {}); }},
        {"another person", [&] { store("authSession", changed(signed_in, R"({"token": "other"})")); },
         [&] { store("authSession", signed_in); }},
        {"signed out", [&] { store("authSession", {}); }, [&] { store("authSession", signed_in); }},
        {"the service's own", [&] { withdraw_capability_grant(bridge, current_telemetry_session(settings).value()); },
         [&] { allow(); }},
        {"a day without the service", [&] { clock.advance(24h + 1ms); }, [&] { allow(); }},
    };
    // Lives outside the loop, so that the match goes on from case to case: two ticks for each of
    // the seven, from 100 up to 114.
    double game_time = 100;
    EXPECT_TRUE(tick(game_time));
    for (const Case& c : cases) {
        const std::uint64_t before = rows(stream::snapshots), decisions = rows(stream::decisions);
        // A session from before the no, as a tick that was already under way would hold. The frame
        // handed over with it below must not be written. It can be dereferenced because the tick
        // before, here or in the last round, found a session.
        const auto begun = calibration.session_of_tick();
        c.say();
        EXPECT_FALSE(tick(++game_time)) << c.name;
        calibration.observe_frame(*begun, std::make_shared<const Json>(test::story_at(game_time)), "MID");
        calibration.observe_decision(shown());
        EXPECT_FALSE(calibration.reads_minimap()) << c.name;
        c.take_back();
        // Counted after the yes is back, so a row that was merely held up during the no would show
        // here.
        EXPECT_EQ(rows(stream::snapshots), before) << c.name;
        EXPECT_EQ(rows(stream::decisions), decisions) << c.name;
        EXPECT_TRUE(tick(++game_time)) << c.name;
        // The new row joins the capture that was there before instead of starting again from
        // nothing, so the count goes from 1 to 8 over the seven cases.
        EXPECT_EQ(rows(stream::snapshots), before + 1) << c.name;
    }
}

// What waited to be written when he said no isn't written after it.
TEST_F(Calibrated, HearsANoBeforeEachWrite) {
    tick(100);
    // Called for its wait, not its count: the frame of the tick is written before the choice
    // changes.
    rows(stream::snapshots);
    const auto session = calibration.session_of_tick().value();
    // Goes straight to the settings, past StatusCalibration, so the check has to find the no in
    // what is stored.
    choose_calibration(settings, user, false, now_ms()).value();
    EXPECT_FALSE(is_still_allowed(context, session));
    choose_calibration(settings, user, true, now_ms()).value();
    EXPECT_FALSE(is_still_allowed(context, session)) << "a new yes doesn't cover what came before the no";
}

TEST_F(Calibrated, TakesAPictureOfTheMinimapWhileItRecords) {
    self = &calibration;
    const Json snapshot = test::story_at(100);
    // Opens the recording, without which no picture is taken. The context id exists only after
    // update_match, and the scripted answer has to carry that same id.
    tick(99);
    sidecar.update_match(snapshot, now_ms(), {.in_game = true, .game_id = 7001, .queue_id = 420});
    const std::string context_id(*sidecar.core().match.lock()->current["contextId"].as_text());
    const std::string png = test::MadePng().text();
    // The moment that tick(100) will reach, as it advances the clock by one second before it
    // observes.
    const std::uint64_t at_ms = now_ms() + 1000;
    http.answer(diagnostic, Json::object({{"schemaVersion", "hp_minimap_snapshot_v1"},
                                          {"contextId", context_id},
                                          {"gameId", "7001"},
                                          {"sourceInstanceId", "sidecar-1"},
                                          {"sourceGeneration", 3},
                                          {"observationSeq", 1},
                                          {"sourceFrameId", 1},
                                          {"captureStartedAtMs", at_ms},
                                          {"capturedAtMs", at_ms},
                                          {"sourcePublishedAtMs", at_ms},
                                          {"width", 200},
                                          {"height", 200},
                                          {"mediaType", "image/png"},
                                          {"contentBase64", to_base64(png)},
                                          {"sha256", sha256_hex(png)},
                                          {"sizeBytes", png.size()}}));
    // Instance, generation, frame id and capture time repeat those of the scripted answer, so that
    // picture and frame belong together.
    see(Json::object(
        {{"frame_id", 1}, {"sourceInstanceId", "sidecar-1"}, {"sourceGeneration", 3}, {"capturedAtMs", at_ms}}));
    tick(100);
    const auto player = current_telemetry_session(settings).value();
    const auto pictures = [&] { return calibration_pictures_of_game(settings, player, 7001).value(); };
    // The picture is fetched and stored apart from the tick, so the test waits for it instead of
    // looking once.
    ASSERT_TRUE(test::eventually([&] { return pictures().size() == 1; }));
    EXPECT_TRUE(calibration.reads_minimap());
    EXPECT_EQ(pictures()[0].png, png);

    choose_calibration(settings, user, false, now_ms()).value();
    EXPECT_TRUE(pictures().empty()) << "they stay here once he has said no";
}

TEST_F(Calibrated, AnswersItsPage) {
    EXPECT_EQ(state()["enabled"], Json(true)) << "until he decides";
    EXPECT_EQ(state()["maxCompressedBytes"], Json(32 << 20));
    // The hash of the token in the player's settings. A request that carries another hash comes
    // from a page that still shows someone else.
    const std::string own = sha256_hex("lenas-token");
    struct Case {
        std::string request;
        std::string_view error;
    };
    // Actions are matched by exact case, and configure needs the right consentVersion. A capture
    // id that isn't a plain one gets the same answer as one that isn't there.
    const Case cases[] = {
        {R"({"action": "State"})", "calibration_unavailable"},
        {R"([])", "calibration_unavailable"},
        {R"({"action": "configure", "enabled": false})", "calibration_unavailable"},
        {R"({"action": "configure", "enabled": false, "consentVersion": "v2"})", "calibration_consent_required"},
        {R"({"action": "state", "expectedTokenHash": "0"})", "calibration_account_changed"},
        {R"({"action": "automaticNext", "expectedTokenHash": "0"})", "calibration_account_changed"},
        {R"({"action": "prepare", "captureId": "7009"})", "calibration_capture_not_found"},
        {R"({"action": "prepare", "captureId": "../x"})", "calibration_capture_not_found"},
        {fmt::format(
             R"({{"action": "automaticResult", "expectedTokenHash": "{}", "captureId": "7009", "requestId": "r"}})",
             own),
         "calibration_capture_not_found"},
    };
    for (const Case& c : cases) {
        const auto answer = ask(c.request);
        EXPECT_EQ(answer ? "" : answer.error().cause(), c.error) << c.request;
    }
    // Two of the refused requests said no, and neither has changed the choice.
    EXPECT_EQ(state()["enabled"], Json(true));
    const Json next = ask(fmt::format(R"({{"action": "automaticNext", "expectedTokenHash": "{}"}})", own)).value();
    // Nothing to upload is told as an item that is present and null, so both halves are checked.
    EXPECT_TRUE(next.contains("item") && next["item"].is_null());

    // A member the calibration doesn't know has to outlive the write. The stored policyVersion is
    // also not the consentVersion that the page sends.
    store("statusCalibration", parsed(R"({"more": 1})"));
    const Json off =
        ask(R"({"action": "configure", "enabled": false, "consentVersion": "status_calibration_v1"})").value();
    EXPECT_EQ(off["enabled"], Json(false));
    const Json stored = *settings.read_setting_value("statusCalibration");
    EXPECT_EQ(stored["more"], Json(1));
    EXPECT_EQ(stored["accounts"][user]["policyVersion"], Json("status_calibration_auto_minimap_v2"));

    // Signed out, the state is still answered and says that it isn't available, whereas an action
    // on a capture fails.
    store("authSession", {});
    EXPECT_EQ(state()["available"], Json(false));
    EXPECT_EQ(ask(R"({"action": "prepare", "captureId": "1"})").error().cause(), "calibration_unavailable");
}

// Games 2 to 9 fill the eight places, so game 10 is not counted, while game 2 still adds up to 1 +
// 3 = 4. Taking a count removes it. Six of Lena's are left then, games 3 to 8, and game 9 stays
// because it belongs to someone else.
TEST(LostRows, AreCountedForEightMatches) {
    LostRows lost;
    const auto place = [](int game) { return CapturePlace{"/", game == 9 ? "other" : "lena", std::to_string(game)}; };
    for (int game = 2; game <= 9; ++game) lost.add(place(game), 1);
    lost.add(place(10), 1);
    lost.add(place(2), 3);
    EXPECT_EQ(lost.take(place(2)), 4u);
    EXPECT_EQ(lost.take(place(2)), 0u);
    EXPECT_EQ(lost.take_all_of("lena").size(), 6u);
    EXPECT_EQ(lost.take(place(9)), 1u);
    EXPECT_EQ(lost.take(place(10)), 0u);
}

}
}
