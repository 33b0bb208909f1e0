/*
 * Checks the log bundle that the program makes for support, and the one answer with which a page
 * begins. TellingMatch spreads names and a token over an older log, the settings, the client, the
 * chat, the match and the voice messages, exports the bundle and searches it for each of them.
 * Other checks make sure that the bundle still tells what happened and describes the machine, that
 * it can be saved through the window, and that a page's first answer is put in order and holds no
 * token.
 */
#include <gmock/gmock.h>
#include <thread>
#include "base/core/atomic_file.hpp"
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "services/lcu/client_http.hpp"
#include "services/settings/account_identity.hpp"
#include "support/parsed.hpp"
#include "support/patience.hpp"
#include "support/program/coached_match.hpp"
#include "support/stored_reminders.hpp"

// The one file that tells support what went wrong.
namespace tarnivel::test {
namespace {

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

struct SupportFile : CoachedMatch {
    static Json for_support(StartedProgram& program) {
        return program.invoke("main", "runtime_export_client_logs", Json::object({{"destination", "support"}}));
    }
};

// A match in which everything has a name that tells of its player, on a machine that has been his for long
struct TellingMatch : SupportFile {
    // Each line of the older log carries names in another shape: in a quoted field, in lower case
    // without any field, in JSON with escaped quotes, in JSON inside a quoted body, and within
    // paths, once as part of a folder's name.
    static constexpr std::string_view sign_in = "Kasimir Vogel", account = "kvogel",
                                      older_log = R"(lcu INFO signed in gameName="Hide on bush" puuid=None phase=None
lcu INFO told hide on bush
coach INFO coach voice receipt receipt={"otherText":"Marek, go!","phase":"ended","text":"Call \"Zuza\"."}
coach WARN live question returned non-success status=422 body="{\"detail\":\"is Zuza safe\"}"
recording WARN not kept path="/media/kvogel/Tarnivel/a.mp4" exe=/home/waldkauz/x at=/srv/of-waldkauz/x
)";
    // One word is enough to stand for a longer name: "bush" finds "Hide on bush" even if only its
    // last word was left over. The search ignores case, so one spelling of each will do.
    static constexpr std::string_view names[] = {"Kasimir", "kvogel",    "t0ps3cret", "Nachtfalke", "QX77", "bush",
                                                 "Marek",   "Lindenhof", "Waldkauz",  "Zuza",       "p-77"};

    TellingMatch() {
        // It is written before a test starts the program, which then finds it as a log from an
        // earlier time.
        replace_file(profile.data_folder() / "logs/connection.log.1", older_log).value();
        client.answer("/lol-summoner/v1/current-summoner",
                      parsed(R"({"puuid": "p-77", "gameName": "Nachtfalke", "tagLine": "QX77", "summonerLevel": 30})"));
    }
    Json settings() const {
        const Json rule = stored_rule("r1", R"({"name": "Marek's rule", "text": "Marek, call Zuza."})");
        // The key is computed from the sign-in name, so the settings hold that name in a derived
        // form as well as in plain text.
        const std::string scope = settings::user_scope_key_for_identity(sign_in);
        Json stored = reminder_settings(rule, R"({"activeVisualConfig": {"coachVoiceEnabled": true,
                                                                         "liveQuestionAnswersEnabled": true},
            "recordingPreferences": {"version": 1, "quality": "480p20", "audioEnabled": false, "autoCleanup": true,
                                     "maxStorageGiB": 20, "onboardingCompleted": true}})");
        stored.member("recordingPreferences").set("directory", (folder.path() / "Lindenhof/Tarnivel").string());
        stored.set("authSession", Json::object({{"token", "t0ps3cret"}, {"user", sign_in}}));
        stored.member("statusCalibration").member("accounts").set(scope, Json::object({{"enabled", false}}));
        return stored;
    }
    // Who plays it with him
    static Json match_at(double game_time) {
        // The names are replaced in the text of the whole story, so they change alike wherever
        // they occur: "Tester#EUW" would become "Nachtfalke#QX77". The first player in the list is
        // then renamed on his own.
        std::string match = story_at(game_time).to_text();
        for (const auto& [from, to] : {std::pair("Tester", "Nachtfalke"), {"#EUW", "#QX77"}})
            match = replace_all(std::move(match), from, to);
        Json told = parsed(match);
        told.member("allPlayers").item(0).set("riotId", "Waldkauz#QX77");
        told.member("allPlayers").item(0).set("summonerName", "Waldkauz#QX77");
        return told;
    }
    void chat(std::string_view text) {
        const std::string room = "/lol-chat/v1/conversations/c1%40champ-select.eu1.pvp.net/messages";
        client.send_event(room + "/1",
                          Json::object({{"body", text}, {"fromSummonerName", "Waldkauz"}, {"type", "groupchat"}}));
    }
    static void speak(StartedProgram& program, const Json& payload) {
        program.invoke("overlay-main", "coach_voice_control", Json::object({{"payload", payload}}));
    }
    std::string all_logs() const {
        std::string all;
        // The older log ends in ".1" and is left out here. It holds "Marek" and "Zuza" from the
        // beginning, so with it the check that the program's own logs are free of them could not
        // pass.
        for (const auto& file : fs::directory_iterator(profile.data_folder() / "logs"))
            if (file.path().extension() == ".log") all += read_file(file.path()).value();
        return all;
    }
};

TEST_F(TellingMatch, TellsWhatHappenedButNotWhoThePlayerIs) {
    // It has to be set before the start, as a process gets its environment when it is started.
    const Variable everything("TARNIVEL_LOG", "debug");
    StartedProgram program = start(settings());
    program.wait_for_main_window();
    client.update(lcu::resource::gameflow_phase, "ChampSelect");
    client.update(lcu::resource::champ_select_session, story_draft());
    chat("Zuza plays top today");
    begin_match();
    play(match_at(299));
    play(match_at(306));  // his reminder is said
    // The voice messages are sent from the overlay's page, so its bridge to the program has to be
    // there first.
    program.wait_until("overlay-main", "Boolean(window.tarnivel)");
    speak(program, parsed(R"({"op": "receipt", "receipt": {"schemaVersion": "coach_voice_receipt_v1", "phase": "ended",
                                                           "semanticKey": "custom:r1", "text": "Marek, call Zuza."}})"));
    speak(program, parsed(R"({"op": "live_question", "requestId": "lq-1000-1", "rawText": "can Zuza help Marek?"})"));
    play(match_at(310));

    const Json file = for_support(program);
    ASSERT_EQ(file["success"], Json(true)) << file.to_text();
    const std::string content(file["content"].as_text().value());
    // Both values describe the content exactly as it was returned, and the size counts bytes, not
    // characters.
    EXPECT_EQ(file["sha256"], Json(sha256_hex(content)));
    EXPECT_EQ(file["sizeBytes"], Json(content.size()));
    EXPECT_THAT(content, Not(HasSubstr(profile.data_folder().string())));
    // A hash of the name would point to the player as well as the name does, so it must not appear
    // either.
    EXPECT_THAT(content, Not(HasSubstr(sha1_hex(to_lower(sign_in)))));
    const std::string plain = ascii_lower(content);
    for (const std::string_view name : names) {
        const std::size_t at = plain.find(ascii_lower(name));
        // If a name is found, the message shows 400 characters that begin up to 200 before it: a
        // find at 1000 shows from 800, one at 50 from the start. The message is built only on
        // failure, so a position of npos never reaches substr.
        EXPECT_EQ(at, plain.npos) << name << ": " << content.substr(at - std::min<std::size_t>(at, 200), 400);
    }
    EXPECT_THAT(all_logs(), AllOf(HasSubstr("coach voice receipt"), Not(HasSubstr("Marek")), Not(HasSubstr("Zuza"))));

    // Without these checks an empty bundle would pass the search for names.
    EXPECT_THAT(content,
                AllOf(HasSubstr("\"reminders\": 1"), HasSubstr("\"at_time\": 1"), HasSubstr("phase=None"),
                      HasSubstr("Tarnivel starting"), HasSubstr("\"schemaVersion\": \"overlay_runtime_snapshot_v1\""),
                      HasSubstr("=== logs/main.log (legacy) ===")));
    // The destination is compared with regard to case: "support" is accepted above, while
    // "Support" is refused.
    EXPECT_THAT(
        program.invoke("main", "runtime_export_client_logs", Json::object({{"destination", "Support"}})).to_text(),
        HasSubstr("client_log_destination_invalid"));
}

TEST_F(SupportFile, DescribesTheMachine) {
    StartedProgram program = start(parsed(R"({"clientLocale": "en-US"})"));
    program.wait_for("main_ready");
    std::string content;
    const std::string cores = fmt::format("\"logicalCores\": {}", std::thread::hardware_concurrency());
    EXPECT_TRUE(eventually([&] {  // once the program has looked for the first time
        const Json file = for_support(program);
        // An export without content gives an empty text, which fails the conditions below and
        // leads to another attempt.
        content = file["content"].as_text().value_or("");
        return content.contains(cores) && content.contains("\"kind\": \"renderer\"") &&
               content.contains("\"relation\": \"current_process_checkpoint\"");
    })) << content.substr(0, 100'000);
    for (const char* told : {"process_performance_diagnostic_v1", "proxy_context_v1", "gameflow_observations_v1",
                             "game_display_observations_v1", "overlay_visibility_minutes_v1"})
        EXPECT_THAT(content, HasSubstr(told));
}

TEST_F(SupportFile, IsSavedWhereThePlayerWantsIt) {
    StartedProgram program = start(parsed(R"({"clientLocale": "en-US"})"));
    program.wait_for_main_window();
    program.evaluate("main", "location.hash = '#/settings/program'");
    const std::string row = "document.querySelector('.settings-rows .row:last-child')";
    program.wait_until("main", row + "?.innerText.includes('Save logs')");
    program.evaluate("main", row + ".querySelector('button').click()");
    std::string told;
    // The dialog may not be open yet when the first key arrives, so Enter is pressed again in each
    // attempt until the row reports the saved file.
    EXPECT_TRUE(eventually([&] {
        constexpr unsigned long enter = 0xFF0D;
        display.press_key(enter);
        display.release_key(enter);
        told = text_of(program.evaluate("main", row + ".querySelector('small').innerText"));
        return told.starts_with("Saved as ");
    })) << "the player agrees to the place";
    // The path begins at the first slash of the message: "Saved as /tmp/a.txt" gives "/tmp/a.txt".
    const fs::path file = told.substr(told.find('/'));
    EXPECT_THAT(read_file(file).value(), testing::StartsWith("=== Tarnivel Client Log Bundle ===\n{"));
    fs::remove(file);
}

TEST_F(SupportFile, APageBeginsWithOneAnswer) {
    // The stored values are odd on purpose: a name with spaces around it, a time of zero, a blank
    // address and a list where an object is usual. The answer is expected to hold the trimmed name
    // and null for the time.
    StartedProgram program = start(parsed(
        R"({"authSession": {"access_token": "t0ps3cret", "username": " Lena ", "savedAt": 0, "apiBase": " "},
            "activeVisualConfig": [1], "runtimeUpdate": {"enabled": false}})"));
    program.wait_for("main_ready");
    begin_match();
    play(story_at(300));

    const Json known = program.invoke("main", "runtime_get_bootstrap");
    EXPECT_EQ(known["authStatus"], parsed(R"({"hasSession": true, "user": "Lena", "savedAt": null})"));
    EXPECT_EQ(known["currentSummoner"]["gameName"], Json("Tester"));
    EXPECT_EQ(known["runtimeDiagnostics"]["lcu_status"], Json("connected"));
    EXPECT_EQ(known["updateStatus"]["type"], Json("unsupported"));
    EXPECT_EQ(known["regionLocale"]["mayhemServer"], Json("riot"));
    // The page learns from hasSession that there is a session, and the token itself stays out of
    // the whole answer.
    EXPECT_THAT(known.to_text(), Not(HasSubstr("t0ps3cret")));
}

}
}
