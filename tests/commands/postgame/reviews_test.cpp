/*
 * Tests how reviews of a match are asked for, checked, cached, shown on a card and spoken. The
 * simpler tests call Reviews directly through ask, with a host that hands out queued answers and a
 * test clock that a helper thread moves on. The others put a finished match in the store, let a
 * ReviewCard or run_debrief act on it, and change the account, language or match while the request
 * is under way. The current account and user scope lie outside the fixture, which sets them at the
 * start and clears them at the end.
 */
#include "commands/postgame/request/reviews.hpp"
#include <gtest/gtest.h>
#include <deque>
#include <thread>
#include "base/core/codecs.hpp"
#include "base/game/match_context.hpp"
#include "coach/voice/postgame_voice.hpp"
#include "commands/postgame/payload/postgame_payload.hpp"
#include "commands/postgame/popup/debrief_run.hpp"
#include "commands/postgame/popup/review_card.hpp"
#include "services/backend/service.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/diagnostics/postgame_failures.hpp"
#include "services/lcu/client_data.hpp"
#include "services/lcu/client_link.hpp"
#include "services/match_store/canonical_matches.hpp"
#include "services/match_store/review_cache.hpp"
#include "services/settings/account_identity.hpp"
#include "support/client_matches.hpp"
#include "support/client_timeline.hpp"
#include "support/commands/command_test.hpp"
#include "support/match_data.hpp"
#include "support/net/scripted_http.hpp"
#include "support/parsed.hpp"
#include "support/patience.hpp"

namespace tarnivel::commands {
namespace {

// Gives one answer after the other, and keeps what it was asked.
class DifficultHost : public HttpClient {
public:
    explicit DifficultHost(Clock& clock) : clock_(clock) {}

    // One request as the host could read it: the text is already unpacked, and the time is taken
    // from the test clock, so that waits between requests can be measured.
    struct Asked {
        std::string url, text;
        bool was_compressed = false;
        TimePoint at;
    };
    // Taken from the front, one for each request. A test queues as many as it expects requests,
    // and one request more fails to connect.
    std::deque<Result<HttpResponse>> answers;
    std::vector<Asked> asked;
    // Runs after the request is noted and before its answer is given, so a test can change who
    // plays while a request is under way.
    std::function<void()> before_answer = [] {};

private:
    Result<HttpResponse> exchange(const Scope&, std::shared_ptr<const HttpRequest> request) override {
        const bool is_compressed = find_header(request->headers, "Content-Encoding") == "gzip";
        asked.push_back({request->url, is_compressed ? gunzip(request->body, 64 << 20).value() : request->body,
                         is_compressed, clock_.now()});
        before_answer();
        // Checked first because front() on an empty deque is undefined.
        if (answers.empty()) return fail(std::string(http_failure::connect));
        auto answer = std::move(answers.front());
        answers.pop_front();
        return answer;
    }
    Clock& clock_;
};

struct ReviewsTest : test::CommandTest {
    ReviewsTest() {
        settings.commit_setting_value("authSession", parsed(R"({"token": "secret-token", "user": "lena"})")).value();
        settings.commit_setting_value("clientLocale", "en-US").value();
        settings::set_current_user_scope("lena");
        settings::set_current_account_puuid("p-1");
        connect("p-1");
    }
    ~ReviewsTest() override {
        settings::set_current_account_puuid("");
        settings::set_current_user_scope("");
    }
    // An empty puuid stands for a client that is running but has not said who plays.
    void connect(std::string_view puuid) {
        bridge::set_current_lcu_connection(state, lcu::LcuConnection{.password = "s", .port = 50123});
        lcu::set_current_summoner(state, Json::object({{"puuid", puuid}}));
    }
    // With what was seen on the minimap at every moment of the match: so many megabytes
    static Json payload(int megabytes) {
        const Json detail = test::client_match(7001);
        Json payload = postgame_payload({.game_id = 7001, .detail = detail, .timeline = {}},
                                        build_match_context_from_detail(detail, "p-1", "lcu"), {})
                           .value();
        Json samples = Json::array();
        // Each sample holds 1000 characters besides its time, so 1000 samples come to a little
        // over a million bytes. With 6 megabytes there are 6000 samples, the last at 599,900 ms;
        // with 0 the timeline is an empty array.
        for (int i = 0; i < 1000 * megabytes; ++i)
            samples.push(Json::object({{"game_time_ms", 100 * i}, {"seen", std::string(1000, 'x')}}));
        payload.member("postgame_authority")
            .member("coordinate_evidence")
            .member("user_perspective_minimap")
            .set("timeline", std::move(samples));
        return payload;
    }
    // Asks with a fresh payload and returns what the caller would see. A refused or failed review
    // comes back as JSON with its error fields, which is why value() can be taken even in the
    // tests of failures.
    Json ask(std::string_view tier, int megabytes = 0) {
        // Waits run on the test clock while ask blocks this thread, so another thread moves the
        // clock by 100 ms for each real millisecond or so; a wait of 3 s takes about 30 rounds.
        // The jthread is stopped and joined when ask returns, after the review has been fetched.
        const std::jthread time([this](const std::stop_token& stop) {
            while (!stop.stop_requested()) {
                std::this_thread::sleep_for(1ms);
                clock.advance(100ms);
            }
        });
        return reviews
            .ask(Scope(clock), {.request = Json::object(
                                    {{"tier", tier}, {"locale", "en-US"}, {"postgamePayload", payload(megabytes)}}),
                                .has_fresh_payload = true})
            .value();
    }
    void answer(int status, std::string_view body) {
        host.answers.emplace_back(HttpResponse{.status = status, .body = std::string(body)});
    }
    // Stores the match and its timeline before the phase says that the match is over, so that they
    // are there for whatever acts on the phase.
    void play_match() {
        application.managed().manage(
            std::make_shared<lcu::ClientLink>(context, std::make_unique<test::ScriptedHttp>()));
        match_store::store_canonical_match("riot:p-1", 7001, "sgp-detail", test::client_match(7001)).value();
        match_store::store_canonical_timeline("riot:p-1", 7001, "sgp", test::client_timeline(30)).value();
        bridge::set_gameflow_session(state, parsed(R"({"gameData": {"gameId": 7001, "queue": {"id": 420}}})"));
        bridge::set_gameflow_phase(state, "EndOfGame", "http");
    }
    // A match ends, and this happens while its review is written, which is in English.
    void write_review(const std::function<void()>& meanwhile, const std::function<void(ReviewCard&)>& then) {
        play_match();
        test::ScriptedHttp http;
        backend::Service writer(http, settings);
        Reviews written(context, writer);
        ReviewCard card(context, writer, written);
        const std::string request = fmt::format("POST {}/api/review/analyze", writer.first_address());
        // Held before the card follows the phase; otherwise the request could be answered before
        // meanwhile has run.
        http.hold(request);
        card.follow(GamePhase::end_of_game, true, false);
        // The request has gone out by now, so what meanwhile changes comes too late for the
        // question and meets the answer.
        EXPECT_TRUE(http.wait_for(request));
        meanwhile();
        http.answer(request, parsed(R"({"locale": "en-US", "data": {"debrief": {"headline": "Ward."}}})"));
        // The answer has just been handed over and the card may still be working on it, so a
        // callback that needs the finished review has to wait for it.
        then(card);
        // The card's tasks use the objects declared above, so they are stopped before those go out
        // of scope.
        tasks.stop_all();
    }
    // What he hears of it when the program speaks this language.
    Json spoken_in(std::string_view locale) {
        coach::PostgameVoice voice(context, [](std::string_view, std::int64_t) { return true; });
        application.managed().lend(voice);
        // The request went out for en-US. Setting en-US again changes nothing, while zh-CN leaves
        // an English review for a player who now reads another language.
        write_review([&] { settings.commit_setting_value("clientLocale", locale).value(); },
                     [](const ReviewCard& card) {
                         // Waits until the card has the review, so that a missing text means it
                         // was held back and not that it was late.
                         EXPECT_TRUE(test::eventually([&] { return card.is_ready(GamePhase::end_of_game); }));
                     });
        return voice.postgame_voice_snapshot()["text"];
    }
    // Gives null where the cache has no review. The method is part of the key: the tests find deep
    // reviews under "reasoner" and debriefs under "chat".
    static Json stored(std::string_view tier, std::string_view method) {
        const auto review = match_store::read_review_cache("riot:p-1", 7001, tier, method, "en-US").value();
        return review ? *review : Json();
    }

    // Members are built in this order and destroyed in reverse: the service needs the host, and
    // the reviews need the service.
    test::MatchDataFolder data;
    DifficultHost host{clock};
    backend::Service service{host, settings};
    Reviews reviews{context, service};
};

TEST_F(ReviewsTest, GetAReviewFromADifficultHost) {
    // Each answer calls for another remedy. After 415 the same request goes out uncompressed,
    // after 413 with a smaller payload, and after 504 the review is not requested again but its
    // execution is asked about. That is pending at first, so it is asked about once more, and the
    // finished review then comes wrapped in "response".
    answer(415, "{}");
    answer(413, R"({"detail": {"max_bytes": 3000000}})");
    answer(504, "");
    answer(200, R"({"state": "pending"})");
    answer(200, R"({"state": "completed", "http_status": 200, "response": {"locale": "en-US", "rawText": "Ward."}})");
    const Json review = ask("deep", 6);
    EXPECT_EQ(review["success"], true) << review.to_text();
    EXPECT_EQ(review["rawText"], "Ward.");
    ASSERT_EQ(host.asked.size(), 5u);
    EXPECT_TRUE(host.asked[0].was_compressed);
    EXPECT_GT(host.asked[0].text.size(), 6'000'000u);
    EXPECT_FALSE(host.asked[1].was_compressed);
    EXPECT_TRUE(host.asked[1].url.ends_with("/api/review/analyze?review_encoding_retry=identity"));
    // The host named a limit of 3,000,000 bytes. Less 1,048,576 that is 1,951,424, so the payload
    // stays a mebibyte below the limit and leaves room for the rest of the request.
    EXPECT_LE(parsed(host.asked[2].text)["postgamePayload"].to_text().size(), 1'951'424u);
    EXPECT_TRUE(host.asked[2].url.ends_with("/api/review/analyze"));
    EXPECT_TRUE(host.asked[3].url.ends_with("/api/review/execution"));
    // The times come from the test clock, so this is the pause kept between the two questions
    // about the execution, not real time.
    EXPECT_GE(host.asked[4].at - host.asked[3].at, 3s);
    EXPECT_EQ(stored("deep", "reasoner")["data"]["rawText"], "Ward.");

    // Asks through the same service and cache as before, so what was learnt about the host and the
    // review already stored are both still there to be checked.
    answer(200, R"({"locale": "en-US", "success": false, "retryable": false})");
    const Json failed = ask("deep");
    EXPECT_EQ(failed["success"], false);
    EXPECT_EQ(failed["retryable"], false);
    EXPECT_FALSE(host.asked.back().was_compressed) << "it has said that it doesn't take that";
    EXPECT_EQ(stored("deep", "reasoner")["data"]["rawText"], "Ward.") << "a failure takes no review's place";
}

TEST_F(ReviewsTest, AreOnlyWhatCanBeRead) {
    // Each row has the tier, the status, the body and the expected error code. A body without a
    // locale is a mismatch, whether it is empty or has a Chinese headline. With the right locale,
    // a debrief without content and a basic review without text have codes of their own, and for
    // the 401 the code in the host's detail is passed on.
    constexpr std::tuple<const char*, int, const char*, const char*> cases[] = {
        {"debrief", 200, "{}", "POSTGAME_REVIEW_LOCALE_MISMATCH"},
        {"debrief", 200, R"({"locale": "en-US", "data": {"debrief": {}}})", "POSTGAME_DEBRIEF_CONTENT_MISSING"},
        {"basic", 200, R"({"locale": "en-US", "success": true})", "POSTGAME_REVIEW_EMPTY"},
        {"debrief", 200, R"({"data": {"debrief": {"headline": "好"}}})", "POSTGAME_REVIEW_LOCALE_MISMATCH"},
        {"debrief", 401, R"({"detail": {"code": "NO", "message": "Who?"}})", "NO"},
    };
    for (const auto& [tier, status, body, code] : cases) {
        answer(status, body);
        const Json failed = ask(tier);
        EXPECT_NE(failed["success"], true) << body;
        EXPECT_EQ(failed["error_code"], code) << body;
        // An answer that was not fetched would otherwise be given to the next case.
        host.answers.clear();
    }
    EXPECT_TRUE(stored("debrief", "chat").is_null());

    // Requests of the cases above are still in the list, so the first one from here is at this
    // index and the second one after it.
    const std::size_t before = host.asked.size();
    // A 404 that gives no error of its own leads to a second request, and the review that this one
    // brings is stored as usual.
    answer(404, "{}");
    answer(200, R"({"locale": "en-US", "data": {"debrief": {"headline": "Ward."}}})");
    EXPECT_EQ(ask("debrief")["success"], true);
    EXPECT_TRUE(host.asked[before + 1].url.ends_with("/review/analyze"));
    EXPECT_EQ(stored("debrief", "chat")["data"]["success"], true);
}

TEST_F(ReviewsTest, AreAskedForOnceWhereThereAreNone) {
    // This 404 names an error, unlike the empty one in the test above, so it counts as the
    // service's answer and ends the matter.
    answer(404, R"({"error": "not_offered"})");
    const Json refused = ask("debrief");
    EXPECT_EQ(refused["error_code"], "not_offered");
    EXPECT_EQ(refused["error"], "Match summaries need Tarnivel's online service");
    EXPECT_EQ(host.asked.size(), 1u) << "neither at another address nor whether it is ready";
}

TEST_F(ReviewsTest, ComeToTheCardWhenItIsTheirTurn) {
    play_match();
    // Twice the service puts the review off for 30 s, and the third request gets it. Being put off
    // is shown as a place in the queue, not as a failure.
    answer(503, R"({"error_code": "POSTGAME_DRAINING", "retry_after_seconds": 30})");
    answer(503, R"({"error_code": "POSTGAME_DRAINING", "retry_after_seconds": 30})");
    answer(200, R"({"locale": "en-US", "data": {"debrief": {"headline": "Ward."}}})");

    // The League client is started anew meanwhile, and hasn't said yet who plays.
    host.before_answer = [this] { connect(""); };
    // Made while p-1 is still connected. The run keeps to this player, although the client names
    // nobody from the first request on.
    const auto player = ReviewRequestContext::make("riot:p-1", 7001, "secret-token");
    std::vector<Json> shown;
    std::jthread time;
    const DebriefRun run{.context = context,
                         .reviews = reviews,
                         .player = *player,
                         .locale = "en-US",
                         .publish =
                             [&](Json record) {
                                 shown.push_back(std::move(record));
                                 // The finished record needs no more waiting, so the clock is left
                                 // alone after it.
                                 if (shown.back()["loading"] != true) return;
                                 time = std::jthread([this] {
                                     // run_debrief blocks the test's own thread while it waits its
                                     // turn, so another thread moves the clock, and does so once
                                     // something sleeps on it. Moving it earlier would let the 30
                                     // s pass before the wait began.
                                     if (clock.wait_for_sleepers(1)) clock.advance(30s);
                                 });
                             },
                         .report = [](const char*, const Json&) {}};
    ASSERT_TRUE(run_debrief(Scope(clock), run));
    // Three records for three requests: one at the start, one for the queue and one with the
    // review. The second delay adds no record.
    ASSERT_EQ(shown.size(), 3u);
    EXPECT_EQ(shown[1]["title"], "Queued. Your summary will appear automatically.");
    EXPECT_EQ(shown[2]["headline"], "Ward.");
    EXPECT_EQ(shown[2]["championContext"]["championId"], 101);
    EXPECT_EQ(shown[2]["match"]["own"]["championId"], 101) << "the card knows how the match went without the review";

    // Both 503 answers are noted as failures. The clock moves just for the waits, so a duration
    // that included the first wait would be 30000 and not 0.
    const Json failures = state.area<diagnostics::PostgameFailures>().lock()->snapshot()["recent"];
    ASSERT_EQ(failures.size(), 2u);
    EXPECT_EQ(failures[1]["postgameAttemptCount"], 2);
    EXPECT_EQ(failures[1]["durationMs"], 0) << "the time before its turn isn't the service's";
}

TEST_F(ReviewsTest, WaitForThePlayerWhoseMatchHasJustEnded) {
    ReviewCard card(context, service, reviews);
    bridge::set_gameflow_session(state, parsed(R"({"gameData": {"gameId": 7001, "queue": {"id": 420}}})"));
    bridge::set_gameflow_phase(state, "EndOfGame", "http");
    // Undoes what the fixture's constructor set, so that the match ends while nobody is known to
    // play.
    lcu::set_current_summoner(state, {});
    settings::set_current_account_puuid("");
    card.follow(GamePhase::end_of_game, true, false);
    EXPECT_FALSE(card.is_active("riot:p-1", 7001));
    connect("p-1");
    settings::set_current_account_puuid("p-1");
    // The phase is the same as in the first call. That call must therefore not have marked the
    // match as dealt with, or the review would not be started now.
    card.follow(GamePhase::end_of_game, true, false);
    EXPECT_TRUE(card.is_active("riot:p-1", 7001)) << "the client says who plays a moment after the match";
    // The card is local to this test, so its tasks are stopped before it is destroyed.
    tasks.stop_all();
}

TEST_F(ReviewsTest, AreSpoken) { EXPECT_EQ(spoken_in("en-US"), "Ward."); }
TEST_F(ReviewsTest, AreNotSpokenInALanguageThatThePlayerHasLeft) { EXPECT_EQ(spoken_in("zh-CN"), Json()); }

TEST_F(ReviewsTest, DoNotBeginToSpeakOnceTheirCardIsClosed) {
    settings.commit_setting_value("activeVisualConfig", parsed(R"({"coachVoiceEnabled": true})")).value();
    coach::PostgameVoice voice(context, [](std::string_view, std::int64_t) { return true; });
    application.managed().lend(voice);
    write_review([] {},
                 [&](ReviewCard& card) {
                     EXPECT_TRUE(test::eventually([&] { return !voice.postgame_voice_snapshot().is_null(); }));
                     // Taken once, so that the same line is put forward before and after the card
                     // is dismissed. The second argument says whether it is already being spoken.
                     const Json line = voice.postgame_voice_snapshot();
                     EXPECT_TRUE(voice.postgame_voice_claimable(line, false));
                     card.dismiss(7001);
                     EXPECT_FALSE(voice.postgame_voice_claimable(line, false));
                     EXPECT_TRUE(voice.postgame_voice_claimable(line, true)) << "what has begun goes on";
                 });
}

TEST_F(ReviewsTest, WaitForAClientThatHasBeenStartedAnew) {
    // Changes the client's summoner and the current account together, as both take part in saying
    // who plays.
    const auto start_client = [&](std::string_view puuid) {
        connect(puuid);
        settings::set_current_account_puuid(puuid);
    };
    write_review([&] { start_client(""); },
                 [&](ReviewCard& card) {
                     // Waits for the tasks to end and not for the card to be ready, because the
                     // card is not ready while the player is unknown.
                     EXPECT_TRUE(test::eventually([&] { return tasks.running().empty(); }));
                     EXPECT_FALSE(card.is_ready(GamePhase::end_of_game)) << "it hasn't said yet who plays";
                     start_client("p-1");
                     EXPECT_TRUE(card.is_ready(GamePhase::end_of_game));
                     // Throws away what was told until now, so that the single event counted below
                     // comes from the follow that comes next.
                     take_events();
                     card.follow(GamePhase::end_of_game, true, true);
                     const std::vector<std::string> told = take_events();
                     ASSERT_EQ(told.size(), 1u);
                     EXPECT_TRUE(told[0].contains("Ward.")) << told[0];
                 });
}

TEST_F(ReviewsTest, OfTheMatchBeforeLeaveTheCardAlone) {
    play_match();
    coach::PostgameVoice voice(context, [](std::string_view, std::int64_t) { return true; });
    application.managed().lend(voice);
    test::ScriptedHttp http;
    backend::Service slow(http, settings);
    Reviews written(context, slow);
    // The card's runs get a pool of their own, which can be stopped before the results are looked
    // at. It is declared before the card and so outlives it.
    TaskPool runs(clock);
    ReviewCard card({application, state, settings, runs}, slow, written);
    const auto shows_next = [&] { return card.shown_text_hash("riot:p-1", 7002, "en-US").has_value(); };
    const auto end_next_match = [&] {
        bridge::set_gameflow_session(state, parsed(R"({"gameData": {"gameId": 7002, "queue": {"id": 420}}})"));
        // Puts a finished review of the next match into the popup cache, so that the card can show
        // "Roam." without a request for it.
        replace_json(data.path() / "postgame_popup_cache/7002.en-US.json", parsed(R"({"accountKey": "riot:p-1",
            "gameId": 7002, "locale": "en-US", "success": true, "raw_answer": "Roam."})"))
            .value();
        card.follow(GamePhase::end_of_game, true, false);
        EXPECT_TRUE(test::eventually(shows_next));
    };
    // Set in the request's handler and read in the polling loop below, which may be on different
    // threads, hence atomic.
    std::atomic<bool> waits = false;  // for its turn
    http.answer_with(fmt::format("POST {}/api/review/analyze", slow.first_address()), [&](const HttpRequest&) {
        // The first request finds false, ends the next match and is put off. The second finds
        // true, sets it back to false and gets the review, which now belongs to the match before.
        if (!waits.exchange(false)) {
            end_next_match();
            // Set after the next match is on the card, because the loop below moves the clock as
            // soon as it sees this. The order makes sure that the first review's turn comes when
            // the card has moved on.
            waits = true;
            return HttpResponse{.status = 503,
                                .body = R"({"error_code": "POSTGAME_DRAINING", "retry_after_seconds": 5})"};
        }
        EXPECT_TRUE(shows_next()) << "the first match's review is queued";
        return HttpResponse{.status = 200,
                            .body = R"({"locale": "en-US", "data": {"debrief": {"headline": "Ward."}}})"};
    });
    card.follow(GamePhase::end_of_game, true, false);
    // Each poll during the wait moves the clock by 1 s, so the 5 s are over after about five
    // polls. The file of 7001 then shows that the late review was still saved.
    EXPECT_TRUE(test::eventually([&] {
        if (waits) clock.advance(1s);
        return std::filesystem::exists(data.path() / "postgame_popup_cache/7001.en-US.json");
    })) << "it is kept";
    // Lets nothing run on, so that the checks below see the final state and no event can come
    // after them.
    runs.stop_all();
    EXPECT_TRUE(shows_next());
    for (const std::string& event : take_events()) EXPECT_FALSE(event.contains("Ward.")) << event;
    EXPECT_TRUE(voice.postgame_voice_snapshot().is_null());
}

TEST_F(ReviewsTest, BelongToWhoAskedForThem) {
    // The player changes between the question and the answer. The first ask is sent and its answer
    // refused; the second is refused before sending, since p-2 is already there, so one request is
    // counted in all.
    host.before_answer = [this] { connect("p-2"); };
    answer(200, R"({"locale": "en-US", "data": {"debrief": {"headline": "Ward."}}})");
    EXPECT_EQ(ask("debrief")["error"], "postgame_account_binding_changed");
    EXPECT_TRUE(stored("debrief", "chat").is_null());
    EXPECT_EQ(ask("debrief")["error"], "postgame_account_binding_changed") << "the payload is another player's";
    EXPECT_EQ(host.asked.size(), 1u);
    // Without a session the missing token is what is reported, although the player still doesn't
    // match either.
    settings.commit_setting_value("authSession", Json()).value();
    EXPECT_EQ(ask("debrief")["error_code"], "TOKEN_MISSING_OR_STALE");
}

TEST_F(ReviewsTest, AreFoundAgain) {
    answer(200, R"({"locale": "en-US", "rawText": "Ward."})");
    ask("basic");
    // Tells three outcomes apart: the review stored above, a valid request that has no review, and
    // a request that is refused with an error.
    const auto find = [&](std::string_view request) {
        const auto found = reviews.cache().find(parsed(request));
        return found ? (*found)["data"]["data"]["rawText"] == Json("Ward.") ? "found" : "nothing"
                     : found.error().text();
    };
    // Names neither tier nor locale and still finds the basic review in en-US, so those are what
    // is taken here. A game id given as text is read as a number.
    EXPECT_EQ(find(R"({"gameId": "7001"})"), "found");
    EXPECT_EQ(find(R"({"gameId": 7001, "tier": " basic "})"), "found");
    EXPECT_EQ(find(R"({"gameId": 7001, "tier": "deep"})"), "nothing");
    EXPECT_EQ(find(R"({"gameId": 7001, "locale": "zh-CN"})"), "nothing");
    // A locale that is not supported is an error, while zh-CN above is supported and merely has no
    // review. Tiers are alike: spaces around one are dropped, but "Deep" with a capital is
    // refused.
    EXPECT_EQ(find(R"({"gameId": 7001, "locale": "en"})"), "unsupported_client_locale");
    EXPECT_EQ(find(R"({"gameId": 0})"), "postgame cached review requires gameId");
    EXPECT_EQ(find(R"({"gameId": 7001, "tier": "Deep"})"), "postgame cached review tier is invalid");
}

}
}
