#include "services/updates/update_journal.hpp"
#include <gmock/gmock.h>
#include "base/core/atomic_file.hpp"
#include "platform/system/runtime_env.hpp"
#include "support/net/scripted_http.hpp"
#include "support/parsed.hpp"
#include "support/patience.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::updates {
namespace {

struct UpdateJournals : testing::Test {
    ~UpdateJournals() override { tasks.stop_all(); }
    Json file() const { return read_json(folder.path() / "desktop-update-journal.json").value(); }
    std::string last_code() const {
        const Json events = file()["events"];
        return std::string(events[events.size() - 1]["error_code"].as_text().value_or("none"));
    }

    test::TemporaryFolder folder;
    settings::Settings settings{folder.path() / "settings.json", settings::SettingsDocument()};
    test::ScriptedHttp http;  // nobody answers: events stay
    backend::Service service{http, settings};
    TaskPool tasks;
    UpdateJournal journal{folder.path(), service, tasks};
};

TEST_F(UpdateJournals, KnowWhatBecameOfTheLastAttempt) {
    journal.judge_last_attempt();
    EXPECT_EQ(read_file(folder.path() / "desktop-update-journal.json").value(), R"({"attempt":null,"events":[]})");

    journal.begin_attempt("9.0.0").value();
    EXPECT_EQ(last_code(), "ok");
    journal.judge_last_attempt();
    EXPECT_EQ(last_code(), "version_unchanged");
    journal.judge_last_attempt();
    EXPECT_EQ(journal.failures("9.0.0"), 1) << "judged once";
    journal.begin_attempt("9.0.0", "installer_launch_failed").value();
    journal.judge_last_attempt();
    EXPECT_EQ(last_code(), "installer_launch_failed");
    EXPECT_EQ(journal.failures("9.0.0"), 2);
    EXPECT_EQ(journal.failures("9.0.1"), 0);
    journal.begin_attempt("9.0.1").value();
    EXPECT_EQ(journal.failures("9.0.1"), 0);

    // Another version runs now, whichever it is.
    Json content = file();
    content.member("attempt").set("from", "1.0.0");
    replace_file(folder.path() / "desktop-update-journal.json", content.to_text()).value();
    journal.judge_last_attempt();
    EXPECT_EQ(last_code(), "ok");
    EXPECT_EQ(file()["attempt"], Json());
}

TEST_F(UpdateJournals, KeepTheNewestEventsUntilTheServiceHasThem) {
    for (int i = 0; i < 50; ++i) journal.record(UpdateJournal::Stage::check, fmt::format("code_{}", i));
    const Json events = file()["events"];
    EXPECT_EQ(events.size(), 48u);
    EXPECT_EQ(events[0]["error_code"], Json("code_2"));

    const std::string address = "POST " + service.first_address() + "/api/client/events";
    http.answer(address, HttpResponse{.status = 204});
    service.start_afresh();
    journal.record(UpdateJournal::Stage::download, "ok", "9.0.0");
    ASSERT_TRUE(test::eventually([&] { return file()["events"].size() == 0; }));
    const std::vector<HttpRequest> seen = http.seen();
    EXPECT_EQ(parsed(seen.back().body),
              parsed(R"({"event": "desktop_update_download_result", "source": "desktop_client",
        "trigger": "desktop_update", "meta": {"currentVersion": "2.4.7-beta.20261220.1", "targetVersion": "9.0.0",
                                              "errorCode": "ok"}})"));
}

}
}
