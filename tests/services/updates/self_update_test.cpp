#include "services/updates/self_update.hpp"
#include <gmock/gmock.h>
#include "base/core/atomic_file.hpp"
#include "base/core/codecs.hpp"
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"
#include "platform/system/runtime_env.hpp"
#include "support/captured.hpp"
#include "support/installer_patch.hpp"
#include "support/minisign_signer.hpp"
#include "support/net/scripted_http.hpp"
#include "support/parsed.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::updates {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using AtStart = SelfUpdate::AtStart;
constexpr std::string_view newer = "2.4.8-beta.20270110.1", newest = "2.4.9-beta.20270111.1";

// Writes down what the updater wants of the program.
struct WatchedHost : UpdateHost {
    void tell_pages(const Json& status) override { told.push_back(status); }
    bool is_match_running() const override { return plays; }
    bool is_starting() const override { return starting; }
    void show(const Progress& progress) override { note(fmt::format("show {}", int(progress.step))); }
    bool wait_for_retry(const Scope&, std::string_view reason) override {
        note(fmt::format("ask {}", reason));
        return std::exchange(wants_retry, false);
    }
    bool is_leaving() const override { return leaving; }
    bool claim_exit() override { return !std::exchange(leaving, true); }
    void shut_down(const Scope&) override {
        note("shut down");
        if (while_down) while_down();
    }
    Result<> end_other_processes(const Scope&) override { return other_processes; }
    void end_at_once() override { note("installer"); }
    void start_again() override { note("start again"); }
    void restart(std::string_view) override { note("restart"); }

    void note(std::string what) {
        if (seen.empty() || seen.back() != what) seen.push_back(std::move(what));
    }

    std::atomic<bool> plays = false;
    bool starting = true, wants_retry = false, leaving = false;
    std::function<void()> while_down;
    Result<> other_processes;
    std::vector<std::string> seen;
    std::vector<Json> told;
};

struct SelfUpdates : testing::Test {
    SelfUpdates() { offer(newer); }

    // An updater as the program has it, whose tasks end first
    struct Running {
        explicit Running(SelfUpdates& test)
            : update({.settings = test.settings,
                      .http = test.http,
                      .service = test.service,
                      .tasks = tasks,
                      .host = test.host},
                     test.folder.path()) {}
        ~Running() { tasks.stop_all(); }
        TaskPool tasks;
        SelfUpdate update;
    };
    std::string update_at_start(std::optional<AtStart> plan = {}) {
        Running running(*this);
        const Result<> done = running.update.update_at_start(Scope(), plan ? *plan : running.update.plan_start());
        return done ? "" : done.error().text();
    }
    void begin_anew() {
        fs::remove_all(folder.path() / "pending-update");
        fs::remove(folder.path() / "desktop-update-journal.json");
        host.seen.clear();
        host.leaving = false;
    }

    void offer(std::string_view version, Json more = Json::object(), std::string_view signed_as = {}) {
        const std::string comment = fmt::format("timestamp:1750000000\tfile:Tarnivel_{}_x64-setup.exe",
                                                signed_as.empty() ? version : signed_as);
        more.set("url", "https://updates.test/setup.exe");
        more.set("signature", to_base64(signer.sign(installer, test::MinisignSigner::Mode::prehashed, comment)));
        http.answer("GET https://updates.test/latest.json",
                    Json::object({{"version", version}, {"platforms", Json::object({{"windows-x86_64", more}})}}));
        http.answer("GET https://updates.test/setup.exe", HttpResponse{.status = 200, .body = installer});
    }
    void stage(std::string_view version) {
        const OfferedUpdate update{.version = std::string(version)};
        PendingUpdate(folder.path()).stage(installer, update, {.channel = "beta"}).value();
    }
    void fail_before(int times, std::string_view version = newer) {
        TaskPool own;
        UpdateJournal journal(folder.path(), service, own);
        const AtExit sent([&] { own.stop_all(); });
        for (int i = 0; i < times; ++i) {
            journal.begin_attempt(version).value();
            journal.judge_last_attempt();
        }
    }
    bool is_staged() const { return fs::exists(folder.path() / "pending-update/latest.json"); }
    Json attempt() const { return read_json(folder.path() / "desktop-update-journal.json").value()["attempt"]; }
    std::string last_event() const {
        const Json journal = read_json(folder.path() / "desktop-update-journal.json").value();
        const Json& event = journal["events"].items().back();
        return fmt::format("{} {}", text_of(event["stage"]), text_of(event["error_code"]));
    }

    const test::MinisignSigner signer;
    const std::string installer = "MZ" + random_bytes(60'000);
    test::TemporaryFolder folder;
    const test::Variable no_folder_is_shared{"PATH", "/nowhere"},
        written_down{"TARNIVEL_SYSTEM_JOURNAL", (folder.path() / "journal").string()},
        endpoint{"TARNIVEL_APP_UPDATE_ENDPOINT", "https://updates.test/latest.json"},
        key{"TARNIVEL_APP_UPDATE_PUBKEY", signer.wrapped_key_file()};
    settings::Settings settings{folder.path() / "settings.json", settings::SettingsDocument()};
    test::ScriptedHttp http;
    backend::Service service{http, settings};
    WatchedHost host;
};

TEST_F(SelfUpdates, TryOnceMoreByThemselvesAndThenNoLonger) {
    struct Case {
        const char* name;
        int failures;
        bool staged, wants_retry;
        std::vector<std::string> seen;
        bool staged_afterwards;
    };
    const std::vector<std::string> installed{"show 2", "shut down", "installer"},
        again{"show 3", "shut down", "installer"};
    const Case cases[] = {
        {"staged", 0, true, false, installed, true},
        {"staged and failed once: the player may wait for another", 1, true, false, {"ask installer"}, false},
        {"or try again", 1, true, true, {"ask installer", "show 3", "shut down", "installer"}, true},
        {"staged and failed twice", 2, true, false, {}, false},
        {"failed once before it was looked for anew",
         1,
         false,
         false,
         {"show 1", "show 3", "shut down", "installer"},
         true},
        {"failed twice", 2, false, false, {}, false},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        begin_anew();
        host.wants_retry = c.wants_retry;
        fail_before(c.failures);
        if (c.staged) stage(newer);
        EXPECT_EQ(update_at_start(), "");
        EXPECT_EQ(host.seen, c.seen);
        EXPECT_EQ(is_staged(), c.staged_afterwards);
    }
}

TEST_F(SelfUpdates, LeaveItsComponentToBeLookedForWhereTheyAreOff) {
    const test::Variable off("TARNIVEL_APP_UPDATE_ENABLED", "0");
    stage(newer);
    EXPECT_EQ(Running(*this).update.plan_start(), AtStart::look);
    EXPECT_EQ(update_at_start(), "");
    EXPECT_TRUE(host.seen.empty() && http.seen().empty());
    host.plays = true;
    EXPECT_EQ(Running(*this).update.plan_start(), AtStart::nothing);
}

TEST_F(SelfUpdates, InstallOnlyWhatTheMakersOfferNow) {
    const auto altered = [this] {
        replace_file(folder.path() / "pending-update/Tarnivel-Update-Setup.exe", std::string(installer.size(), 'x'))
            .value();
    };
    struct Case {
        const char* name;
        std::function<void()> change;
        std::string error;
        bool is_installed;
        int downloads;
    };
    const Case cases[] = {
        {"the same", [] {}, "", true, 0},
        {"a newer one", [&] { offer(newest); }, "", true, 1},
        {"an older one", [&] { offer("2.4.8-beta.20270101.1"); },
         "pending_update_manifest_behind: prepared=2.4.8-beta.20270110.1, available=2.4.8-beta.20270101.1", false, 0},
        {"nothing", [&] { http.answer("GET https://updates.test/latest.json", HttpResponse{.status = 204}); },
         "pending_update_manifest_unavailable: prepared=2.4.8-beta.20270110.1", false, 0},
        {"the file was altered", altered, "", true, 1},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        begin_anew();
        offer(newer);
        stage(newer);
        const int before = http.times_seen("GET https://updates.test/setup.exe");
        c.change();
        EXPECT_EQ(update_at_start(AtStart::install), c.error);
        EXPECT_EQ(!host.seen.empty() && host.seen.back() == "installer", c.is_installed);
        EXPECT_EQ(http.times_seen("GET https://updates.test/setup.exe") - before, c.downloads);
        EXPECT_TRUE(is_staged());
    }
}

TEST_F(SelfUpdates, NeverTakeWhatTheMakersHaventSigned) {
    http.answer("GET https://updates.test/setup.exe", HttpResponse{.status = 200, .body = installer + "more"});
    EXPECT_EQ(update_at_start(), "launcher_download_abandoned");
    EXPECT_THAT(host.seen, ElementsAre("show 1", "ask package"));
    EXPECT_FALSE(is_staged());
}

TEST_F(SelfUpdates, NeverTakeAnOldVersionForANewOne) {
    offer(newest, Json::object(), "2.4.1-beta.20260105.1");
    EXPECT_THAT(update_at_start(), HasSubstr("abandoned"));
    EXPECT_FALSE(is_staged());
    stage(newest);
    host.seen.clear();
    update_at_start();
    EXPECT_THAT(host.seen, testing::Not(testing::Contains("installer"))) << "nor one that lies there already";
}

TEST_F(SelfUpdates, BeginAnewWhateverFailsAfterTheShutdown) {
    struct Case {
        const char* name;
        std::function<void()> happens;
        std::string launch_error;  // empty: no attempt was made
    };
    const Case cases[] = {
        {"the file is replaced",
         [this] { replace_file(folder.path() / "pending-update/Tarnivel-Update-Setup.exe", "MZ other").value(); },
         "installer_launch_failed"},
        {"a process stays", [this] { host.other_processes = fail("update_processes_running"); },
         "install_process_cleanup_failed"},
        {"a match begins", [this] { host.plays = true; }, ""},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        begin_anew();
        host.other_processes = {};
        host.while_down = c.happens;
        stage(newer);
        EXPECT_NE(update_at_start(AtStart::install), "");
        EXPECT_THAT(host.seen, ElementsAre("show 2", "shut down", "start again"));
        EXPECT_EQ(attempt()["launch_error"], c.launch_error.empty() ? Json() : Json(c.launch_error));
        EXPECT_TRUE(is_staged());
    }
}

TEST_F(SelfUpdates, LeaveTheWayOutToWhoAskedFirst) {
    stage(newer);
    host.leaving = true;
    EXPECT_EQ(update_at_start(), "update_exit_already_requested");
    EXPECT_THAT(host.seen, ElementsAre("show 2"));
    EXPECT_EQ(attempt(), Json());
}

TEST_F(SelfUpdates, ComeWholeWhereAPatchCantBeUsed) {
    const std::string before = installer.substr(0, 50'000), patch = test::installer_patch(before, installer);
    const auto described = [&](const std::string& checksum) {
        const std::string text = Json::object({{"schema", 1},
                                               {"channel", "beta"},
                                               {"target_version", newer},
                                               {"base_version", program_version},
                                               {"base_sha256", sha256_hex(before)},
                                               {"base_size", before.size()},
                                               {"target_sha256", sha256_hex(installer)},
                                               {"target_size", installer.size()},
                                               {"patch_sha256", checksum},
                                               {"patch_size", patch.size()},
                                               {"patch_url", "https://updates.test/a.patch"}})
                                     .to_text();
        return Json::object({{"deltas", Json::array({Json::object({{"manifest", to_base64(text)},
                                                                   {"signature", to_base64(signer.sign(text))}})})}});
    };
    host.starting = false;
    replace_file(folder.path() / "update-base/installer.exe", before).value();
    replace_json(folder.path() / "update-base/installer.json",
                 Json::object({{"version", program_version}, {"channel", "beta"}}))
        .value();
    struct Case {
        const char* name;
        HttpResponse answer;
        std::string checksum;
        int whole;
    };
    const Case cases[] = {
        {"used", {.status = 200, .body = patch}, sha256_hex(patch), 0},
        {"gone", {.status = 404}, sha256_hex(patch), 1},
        {"elsewhere", {.status = 302, .headers = {{"Location", "https://updates.test/b"}}}, sha256_hex(patch), 1},
        {"too long", {.status = 200, .body = patch + "x"}, sha256_hex(patch), 1},
        {"another one", {.status = 200, .body = patch}, sha256_hex(installer), 1},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        offer(newer, described(c.checksum));
        http.answer("GET https://updates.test/a.patch", c.answer);
        const int before_it = http.times_seen("GET https://updates.test/setup.exe");
        const Json answer = Running(*this).update.install_update(Scope()).value();
        EXPECT_EQ(answer["status"]["type"], Json("downloaded")) << answer.to_text();
        EXPECT_EQ(http.times_seen("GET https://updates.test/setup.exe") - before_it, c.whole);
        EXPECT_EQ(read_file(folder.path() / "pending-update/Tarnivel-Update-Setup.exe").value(), installer);
        for (const Json& status : host.told) EXPECT_NE(status["type"], Json("error"));
    }
}

TEST_F(SelfUpdates, AnswerThePlayer) {
    const auto type_of = [](const Result<Json>& answer) {
        return answer ? std::string((*answer)["status"]["type"].as_text().value_or("-")) : answer.error().text();
    };
    Running running(*this);
    SelfUpdate& update = running.update;
    EXPECT_EQ(type_of(update.check_for_updates(Scope())), "update_startup_in_progress");
    host.starting = false;
    EXPECT_EQ(update.status()["type"], Json("idle"));
    EXPECT_EQ(type_of(update.check_for_updates(Scope())), "available");
    EXPECT_EQ(update.status()["type"], Json("available"));
    host.plays = true;
    EXPECT_EQ(update.install_update(Scope()).value()["deferred"], Json(true));
    EXPECT_EQ(http.times_seen("GET https://updates.test/setup.exe"), 0);
    host.plays = false;
    EXPECT_EQ(type_of(update.install_update(Scope())), "downloaded");
    EXPECT_EQ(update.status()["version"], Json(newer));
    EXPECT_TRUE(update.restart_app(Scope()));
    EXPECT_EQ(host.seen.back(), "installer");

    http.answer("GET https://updates.test/latest.json", Json::object({{"version", program_version}}));
    EXPECT_EQ(type_of(update.check_for_updates(Scope())), "not-available");
    EXPECT_EQ(update.install_update(Scope()).value()["error"], Json("update_not_available"));
    http.answer("GET https://updates.test/latest.json", Json("none"));
    EXPECT_EQ(type_of(update.check_for_updates(Scope())), "error");
    const test::Variable plain("TARNIVEL_APP_UPDATE_ENDPOINT", "http://updates.test/latest.json");
    EXPECT_EQ(update.check_for_updates(Scope()).value()["error"], Json("updater_config_error"));
    EXPECT_EQ(last_event(), "desktop_update_check_result updater_config_error");
    const test::Variable off("TARNIVEL_APP_UPDATE_ENABLED", " Off ");
    EXPECT_EQ(type_of(update.check_for_updates(Scope())), "unsupported");
}

}
}
