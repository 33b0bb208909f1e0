/*
 * Checks the whole way of a recorded match to the service: finding the recording, packing it,
 * queueing it, sending it and keeping the receipt. Most tests write recordings with record(),
 * script the service's answers and call cycle(), then look at the queue, the stored preference and
 * the requests. The preference also remembers requests whose outcome is unknown, because the
 * service may hold such a package and must be told to drop it when the player switches off.
 * HeldTransfer stops the first sending halfway, for tests of what happens during a transfer.
 */
#include <gmock/gmock.h>
#include <poll.h>
#include <sys/inotify.h>
#include <unistd.h>
#include <deque>
#include "base/core/hashing.hpp"
#include "base/core/zip.hpp"
#include "services/recording/documents/recording_paths.hpp"
#include "services/telemetry/game_telemetry.hpp"
#include "support/captured.hpp"
#include "support/net/scripted_http.hpp"
#include "support/patience.hpp"
#include "support/recording/finished_match.hpp"
#include "telemetry_player.hpp"

namespace tarnivel::telemetry {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

// The installation is dated at 1 ms, so every match recorded here lies after it. The service takes
// uploads until a test changes capabilities and calls offer() again.
struct SendingTest : testing::Test, TelemetryPlayer {
    SendingTest() {
        store("gameTelemetry", parsed(R"({"installSeenAtMs": 1})"));
        capabilities = parsed(R"({"available": true, "schema_version": "game_telemetry_bundle_v3", "channel": "beta",
            "policy_version": "game_telemetry_beta_default_v3", "upload_epoch": 7})");
        offer();
    }

    void offer() { http.answer(service_path("GET", "/capabilities"), capabilities); }
    static std::string service_path(std::string_view method, std::string_view path) {
        return fmt::format("{} https://api-cn.tarnivel.invalid/__beta/api/game-telemetry{}", method, path);
    }
    // Writes a finished recording that began the given time ago. A test may change the returned
    // match, but has to call write() again to bring the change to disk.
    test::FinishedMatch& record(std::int64_t game_id, Duration ago = 1h) {
        const auto began =
            now_ms() - static_cast<std::uint64_t>(std::chrono::duration_cast<std::chrono::milliseconds>(ago).count());
        test::FinishedMatch& match = matches.emplace_back(recording::usual_recording_root().value(), game_id,
                                                          test::FinishedMatch::Owner{"riot:lenas-own", user}, began);
        match.add_sample(60);
        match.write();
        return match;
    }
    // Runs on the test's own thread and is done when it returns. The minute afterwards is as long
    // as the delay after a first failure, so the next cycle finds such a package due again.
    void cycle() {
        telemetry.worker().run_cycle(Scope(clock));
        clock.advance(1min);
    }
    std::vector<QueuedPackage> queue() { return telemetry.work().queue(user)->list().value(); }
    std::vector<std::uint64_t> games() {
        std::vector<std::uint64_t> found;
        for (const QueuedPackage& package : queue()) found.push_back(package.game_id);
        return found;
    }
    // Repeats the package's own checksum and size, as a receipt with other values isn't taken.
    Json receipt_for(const QueuedPackage& package) {
        return Json::object({{"status", "success"},
                             {"report_id", "GT-0123456789abcdef01234567"},
                             {"sha256", package.sha256},
                             {"size_bytes", package.size_bytes}});
    }
    // Gives an empty text when the request succeeded.
    std::string failure(std::string_view request) {
        const auto answer = telemetry.answer(Scope(clock), parsed(request));
        return answer ? "" : answer.error().text();
    }
    Json state() { return telemetry.answer(Scope(clock), parsed(R"({"action": "state"})")).value(); }

    const std::string package_sent = service_path("POST", ""), revoked = service_path("POST", "/revoke"),
                      deleted = service_path("DELETE", "/mine");
    test::CapturedLog log;
    test::ScriptedHttp http;
    Json capabilities;
    // A deque, because record() hands out references to its elements and adding at the end of a
    // deque leaves them valid.
    std::deque<test::FinishedMatch> matches;
    backend::Service service{http, settings};
    GameTelemetry telemetry{context, service};
};

TEST_F(SendingTest, AMatchIsSentOnceWithItsReceipt) {
    record(7001);
    cycle();
    // No answer is scripted yet, so the first sending fails. The package may have arrived all the
    // same, which is why its request id is kept as uncertain.
    ASSERT_THAT(queue(), SizeIs(1)) << "nobody took it";
    const QueuedPackage waiting = queue().front();
    EXPECT_THAT(stored()["uncertainRequestIds"].items(), ElementsAre(Json(waiting.request_id)));
    EXPECT_EQ(state()["pendingCount"], 1);

    http.answer(package_sent, receipt_for(waiting));
    cycle();
    const HttpRequest sent = http.seen().back();
    EXPECT_EQ(find_header(sent.headers, "Authorization"), "Bearer lenas-token");
    EXPECT_THAT(sent.body, testing::HasSubstr(fmt::format("Content-Disposition: form-data; name=\"metadata\"\r\n\r\n"
                                                          "{{\"request_id\":\"{}\",\"upload_epoch\":7}}\r\n",
                                                          waiting.request_id)));
    // These four bytes begin a ZIP archive. From there on, exactly size_bytes have to give the
    // checksum in the record.
    const std::size_t archive = sent.body.find("PK\x03\x04");
    EXPECT_EQ(sha256_hex(sent.body.substr(archive, waiting.size_bytes)), waiting.sha256);

    const Json after = state();
    EXPECT_EQ(after["uploadedCount"], 1) << "known without the service's list";
    EXPECT_EQ(after["pendingCount"], 0);
    EXPECT_THAT(stored()["uncertainRequestIds"].items(), IsEmpty());
    cycle();
    // The failed sending and the successful one; the third cycle sent nothing more.
    EXPECT_EQ(http.times_seen(package_sent), 2);
    http.answer(service_path("GET", "/mine"), parsed(R"({"items": [1, 2, 3]})"));
    // The service's own list counts more than the number known here.
    EXPECT_EQ(state()["uploadedCount"], 3);
}

TEST_F(SendingTest, WhatBecameOfARequestDecidesWhenItIsTriedAgain) {
    struct Case {
        int status;
        const char* body;
        bool is_uncertain, is_blocked;
    };
    // An outcome is uncertain when the service may have kept the package: after 503, and after a
    // 200 without a usable receipt, even one that says success but has another checksum. 401, 409
    // and 429 are clear refusals, and of these only 409 blocks the package.
    const Case cases[] = {{503, "{}", true, false},
                          {409, "{}", false, true},
                          {429, "{}", false, false},
                          {401, "{}", false, false},
                          {200, "not JSON", true, false},
                          {200, R"({"status": "ok"})", true, false},
                          {200, R"({"status": "success", "report_id": "GT-0123456789abcdef01234567", "sha256": "x",
                                    "size_bytes": 1})",
                           true, false}};
    std::int64_t game = 1;
    for (const Case& c : cases) {
        // The queue, the stored preference and, at the end of the round, the recordings are
        // emptied, so that each case sees one package and its own uncertain request alone.
        telemetry.work().queue(user)->clear().value();
        store("gameTelemetry", parsed(R"({"installSeenAtMs": 1})"));
        record(game++, 1min);
        http.answer(package_sent, HttpResponse{.status = c.status, .body = c.body});
        // The script counts over all cases, so only the difference tells what this cycle sent.
        const int before = http.times_seen(package_sent);
        cycle();
        EXPECT_EQ(http.times_seen(package_sent), before + 1);
        const QueuedPackage after = queue().front();
        EXPECT_EQ(after.attempts, 1) << c.body;
        EXPECT_EQ(after.blocked, c.is_blocked) << c.status;
        EXPECT_EQ(stored()["uncertainRequestIds"].size(), c.is_uncertain ? 1 : 0) << c.status;
        matches.clear();
        fs::remove_all(recording::usual_recording_root().value());
    }
}

// While the service holds a package
struct HeldTransfer : SendingTest {
    // The cycle runs as a task, because the held request would block the test. Once the request
    // has reached the service, the package is certain to be in the queue and its id can be read.
    HeldTransfer() {
        record(7001);
        http.hold(package_sent);
        sending = tasks.start("cycle", [this](const Scope& scope) { telemetry.worker().run_cycle(scope); });
        EXPECT_TRUE(http.wait_for(package_sent));
        request_id = queue().front().request_id;
    }
    // The service still hasn't answered the package, so the transfer has to end by itself while
    // the clock moves on. Being interrupted isn't a failure and leaves nothing in the log.
    void expect_end() {
        EXPECT_TRUE(test::eventually([&] {
            clock.advance(50ms);
            return !sending.running();
        }));
        EXPECT_EQ(log.count("telemetry"), 0);
    }
    Task sending;
    std::string request_id;
};

TEST_F(HeldTransfer, EndsWhenThePlayerSwitchesOff) {
    EXPECT_EQ(failure(R"({"action": "setEnabled", "enabled": false, "source": "settings"})"), "");
    expect_end();
    EXPECT_THAT(queue(), IsEmpty());
    ASSERT_EQ(http.times_seen(revoked), 1);
    const auto requests = http.seen();
    const auto revocation =
        std::ranges::find_if(requests, [](const auto& one) { return one.url.ends_with("/revoke"); });
    // The package may have reached the service before the transfer ended, so its id is sent for
    // revocation although there is no receipt.
    EXPECT_EQ(parsed(revocation->body), Json::object({{"request_ids", Json::array({request_id})}}));

    EXPECT_EQ(failure(R"({"action": "setEnabled", "enabled": true, "source": "settings"})"), unavailable)
        << "the service hasn't confirmed it";
    http.answer(revoked, parsed(R"({"status": "success"})"));
    // With the revocation confirmed, sharing can be switched on again. The package is not sent a
    // second time, and the old match isn't packed anew, since it began before the new choice.
    cycle();
    cycle();
    EXPECT_EQ(http.times_seen(package_sent), 1);
    EXPECT_EQ(failure(R"({"action": "setEnabled", "enabled": true, "source": "settings"})"), "");
    cycle();
    EXPECT_THAT(queue(), IsEmpty()) << "the match was before that";
}

TEST_F(HeldTransfer, WaitsWhileAMatchIsPlayed) {
    // Unlike switching off, a running match only interrupts: the package stays in the queue, and
    // 7002 isn't packed yet.
    bridge::set_gameflow_phase(bridge, "InProgress", "ws");
    expect_end();
    record(7002);
    cycle();
    EXPECT_THAT(games(), ElementsAre(7001));
    // The capabilities are still asked for during a match, so the grant is there when it ends.
    EXPECT_TRUE(has_capability_grant(bridge, current_telemetry_session(settings).value(), now_ms()));
    bridge::set_gameflow_phase(bridge, "EndOfGame", "ws");
    http.answer(package_sent, receipt_for(queue().front()));
    cycle();
    // The same request id is used for the second attempt. It is also in the last request made, so
    // 7002 was packed in this cycle but not sent after it.
    EXPECT_THAT(http.seen().back().body, testing::HasSubstr(request_id));
    EXPECT_THAT(games(), ElementsAre(7001, 7002));
}

TEST_F(SendingTest, GoesOnAfterBeingKilledAtAnyMoment) {
    record(7001);
    cycle();
    fs::path queued;
    for (const auto& file : fs::recursive_directory_iterator(folder.path()))
        if (file.path().extension() == ".zip") queued = file.path();
    // One bit in the middle changes, so the record still fits the length but no longer the
    // checksum.
    std::string package = read_file(queued).value();
    package[package.size() / 2] ^= 1;
    replace_file(queued, package).value();
    // A record that was cut off while it was written, and an archive whose record is missing;
    // neither may count as a waiting package.
    create_file(queued.parent_path() / (random_uuid() + ".json"), R"({"gameId": 7002, "re)").value();
    create_file(queued.parent_path() / (random_uuid() + ".zip"), "alone").value();
    change([](AccountPreference& record) -> Result<> {
        // None of these ids belongs to a package in the queue, and they must not keep the match
        // from being sent.
        record.uncertain_request_ids = {random_uuid(), random_uuid(), random_uuid()};
        return {};
    });
    EXPECT_EQ(state()["pendingCount"], 1);

    // The changed archive is noticed when its turn comes, and the match is packed again from its
    // recording. Only then is there a checksum for which a receipt can be made.
    cycle();  // finds out
    cycle();
    ASSERT_THAT(queue(), SizeIs(1));
    http.answer(package_sent, receipt_for(queue().front()));
    cycle();
    EXPECT_EQ(state()["uploadedCount"], 1);
}

TEST_F(SendingTest, SendsNothingThatWaitedWhenItWasKilledDuringADeletion) {
    record(7001);
    cycle();
    ASSERT_THAT(queue(), SizeIs(1));
    const int before = http.times_seen(package_sent);
    change([&](AccountPreference& record) -> Result<> {
        // The wish to delete is stored, but the queue still holds the package, as if the program
        // had ended between the two steps.
        record.request_deletion(now_ms());
        return {};
    });
    http.answer(deleted, parsed(R"({"status": "success", "pending": 0})"));
    clock.advance(1h);
    cycle();
    EXPECT_EQ(stored()["deletionPending"], false);
    // The package was due long ago, yet the deletion comes first. The recording is still there
    // too, but it is older than the deletion and isn't packed again.
    EXPECT_EQ(http.times_seen(package_sent), before);
    EXPECT_THAT(queue(), IsEmpty());
}

TEST_F(SendingTest, PacksTheLatestMatchesFirstAndThreeAtMost) {
    // They began one to four hours ago, so game 4 is the oldest and finds no place.
    for (const std::int64_t game : {1, 2, 3, 4}) record(game, std::chrono::hours(game));
    record(1, 90min);  // the program was started again in that match
    record(5, 31 * 24h);
    // By its time game 6 would come first, so its absence is due to the queueId alone. record()
    // has already written the match, hence the second write().
    record(6, 30min).evidence.member("detail").set("queueId", 450);
    matches.back().write();
    cycle();
    EXPECT_THAT(games(), testing::UnorderedElementsAre(1, 2, 3));
}

TEST_F(SendingTest, PacksOnlyWhatCameAfterTheLastChoice) {
    record(1, 2h);
    // The choice was made an hour ago, between the beginnings of the two matches.
    change([&](AccountPreference& record) { return record.set_enabled(true, "settings", now_ms() - 3'600'000); });
    record(2, 30min);
    cycle();
    EXPECT_THAT(games(), ElementsAre(2));
}

// Tells when somebody begins to read what is in a folder.
class ReadingWatch {
public:
    // IN_OPEN on a folder also reports the files opened in it. The watch has to exist before the
    // reading starts, as earlier openings aren't told afterwards.
    explicit ReadingWatch(const fs::path& folder) { ::inotify_add_watch(watch_, folder.c_str(), IN_OPEN); }
    ~ReadingWatch() { ::close(watch_); }
    bool wait() const {
        pollfd news{.fd = watch_, .events = POLLIN, .revents = 0};
        // An opening that came before this call still counts, since it stays in the descriptor
        // until it is read. Without one, the wait ends after the tests' usual patience and gives
        // false.
        return ::poll(&news, 1, static_cast<int>(test::patience / 1ms)) == 1;
    }

private:
    const int watch_ = ::inotify_init1(IN_CLOEXEC);
};

TEST_F(SendingTest, PacksNothingMoreOnceThePlayerHasDeletedWhatWasSent) {
    for (const std::int64_t game : {1, 2}) record(game);
    const ReadingWatch recordings(matches.front().folder());
    // Taken before the cycle starts and kept until the deletion is stored, so that the cycle
    // begins under the old state and has to notice the change midway.
    std::unique_lock held(telemetry.work().preparing);
    const Task packing = tasks.start("cycle", [this](const Scope& scope) { telemetry.worker().run_cycle(scope); });
    ASSERT_TRUE(recordings.wait());
    // As a deletion does it, which the service confirms at once
    change([&](AccountPreference& record) -> Result<> {
        record.request_deletion(now_ms());
        // The generation is read after request_deletion, so the confirmation belongs to this very
        // request.
        record.acknowledge(AccountPreference::Operation::deletion, record.operation_generation);
        return {};
    });
    // The deletion is already over in the record and no longer pending there. The count is raised
    // before the lock is released, so the cycle can't go on without it.
    ++telemetry.work().refusals;
    held.unlock();
    // The cycle has to be over before the queue is looked at; otherwise it could still add a
    // package.
    packing.join();
    EXPECT_THAT(queue(), IsEmpty());
    EXPECT_EQ(http.times_seen(package_sent), 0);
}

TEST_F(SendingTest, AMatchThatCannotBePackedIsTriedAgainWhenItsRecordingChanges) {
    test::FinishedMatch& match = record(1);
    // A text where a number belongs makes packing fail.
    match.manifest.set("sampleCount", "many");
    match.write();
    cycle();
    cycle();
    // The second cycle doesn't try the unchanged recording again, so there is one message for two
    // cycles.
    EXPECT_EQ(log.count("a recorded match can't be packed"), 1);
    match.manifest.set("sampleCount", 1);
    match.write();
    cycle();
    EXPECT_THAT(games(), ElementsAre(1));
}

TEST_F(SendingTest, AMatchThatIsTooLargeWaitsForAServiceThatTakesMore) {
    // A packed match is larger than 1000 bytes but smaller than the 100,000 offered later. offer()
    // has to follow each change, because it is what hands the capabilities to the scripted
    // service.
    capabilities.set("max_compressed_bytes", 1000);
    capabilities.set("oversized_observation", true);
    offer();
    record(1);
    const std::string told = service_path("POST", "/oversized");
    http.answer(told, parsed(R"({"status": "success"})"));
    cycle();
    cycle();
    EXPECT_THAT(queue(), IsEmpty());
    // Two cycles, but the service is told once; the stored mark below prevents a repetition.
    EXPECT_EQ(http.times_seen(told), 1);
    EXPECT_EQ(stored()["tooLarge"][0]["reported"], true);
    capabilities.set("max_compressed_bytes", 100'000);
    offer();
    cycle();
    EXPECT_THAT(games(), ElementsAre(1));
}

TEST_F(SendingTest, ABadOptionalFileCostsOnlyTheOptionalFiles) {
    capabilities.set("minimap_candidates_version", 1);
    capabilities.set("official_truth_version", 1);
    offer();
    // This line is no complete candidate, so the optional part can't be used. The match is packed
    // without it, and four entries remain.
    record(1).add_line(recording::session_files::minimap_candidates, parsed(R"({"recordingIndex": 0})"));
    cycle();
    ASSERT_THAT(queue(), SizeIs(1));
    // The sending in cycle() failed for want of an answer, so the package is looked for a minute
    // ahead, when its delay is over in any case.
    const auto due = telemetry.work().queue(user)->next_due(now_ms() + 60'000).value();
    EXPECT_THAT(ZipReader::from_memory(due->content)->entries(), SizeIs(4));
}

TEST_F(SendingTest, SendsNothingWithoutAnAccountOrAService) {
    record(1);
    // The obstacles follow one after another, with a cycle for each. The queue is read only at the
    // end, since a package from any of these cycles would still be there.
    settings::set_current_account_puuid("");
    cycle();
    settings::set_current_account_puuid("lenas-own");
    capabilities.set("available", false);
    offer();
    cycle();
    EXPECT_FALSE(has_capability_grant(bridge, current_telemetry_session(settings).value(), now_ms()));
    // 300,000 spaces are a successful answer without any capabilities in it.
    http.answer(service_path("GET", "/capabilities"), HttpResponse{.status = 200, .body = std::string(300'000, ' ')});
    cycle();
    store("recordingPreferences", parsed(R"({"telemetryEnabled": false})"));
    offer();
    cycle();
    EXPECT_THAT(queue(), IsEmpty());
}

TEST_F(SendingTest, NothingLeavesForAnAddressWithoutEncryption) {
    // Not even the capabilities are asked for, and the state can still be told without the
    // service.
    store("apiBaseOverride", "http://127.0.0.1:9");
    record(1);
    cycle();
    EXPECT_EQ(state()["uploadedCount"], 0);
    EXPECT_THAT(http.seen(), IsEmpty());
}

TEST_F(SendingTest, DeletesEverythingWithoutSwitchingOff) {
    record(1);
    cycle();
    // The service doesn't answer, so the player is told of a failure, but the wish stays stored
    // and the next cycle repeats it.
    EXPECT_EQ(failure(R"({"action": "deleteMine"})"), unavailable);
    http.answer(deleted, parsed(R"({"status": "success", "pending": 1})"));
    cycle();
    // Something is still pending at the service, so the deletion isn't over, although the queue
    // here is already empty. Only an answer with 0 pending ends it.
    EXPECT_EQ(stored()["deletionPending"], true);
    EXPECT_THAT(queue(), IsEmpty());
    http.answer(deleted, parsed(R"({"status": "success", "pending": 0})"));
    EXPECT_EQ(failure(R"({"action": "deleteMine"})"), "");
    EXPECT_EQ(state()["enabled"], true);
    // This match begins after the deletion and is packed, while game 1 stays out although its
    // recording still exists.
    record(2, 0s);
    cycle();
    EXPECT_THAT(games(), ElementsAre(2)) << "later matches are sent";
}

}
}
