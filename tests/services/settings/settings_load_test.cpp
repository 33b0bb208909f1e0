/*
 * Runs load_settings on files prepared in a temporary roaming folder and checks both the settings
 * it returns and what then lies on disk. Two helpers make files unreadable for a while:
 * ClosedSettings puts a directory in a file's place, and WatchedLoad loads on a second thread and
 * moves a manual clock through the pauses between attempts. Changes made during such a start are
 * collected and have to join the real file at a later start that can read it. Other tests cover
 * first-start defaults, one-time migrations, what other installations left, damaged files, full
 * disks and the sealing of the session token.
 */
#include "services/settings/settings_load.hpp"
#include <gmock/gmock.h>
#include <sys/stat.h>
#include <future>
#include <map>
#include "base/core/text.hpp"
#include "services/settings/client_locale.hpp"
#include "services/settings/runtime_auth.hpp"
#include "services/settings/stand_in.hpp"
#include "support/captured.hpp"
#include "support/full_disk.hpp"
#include "support/parsed.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::settings {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// Paths below the roaming folder. The tables use these pointers as map keys, and load_settings
// prefers settings from stable to those from lite.
constexpr const char* current = "com.tarnivel.desktop.beta/settings.json";
constexpr const char* stable = "com.tarnivel.desktop/settings.json";
constexpr const char* development = "com.tarnivel.desktop.dev/settings.json";
constexpr const char* lite = "Dovrane/settings.json";

// Each test has a roaming folder of its own.
class SettingsLoad : public testing::Test {
protected:
    // Declared before appdata, whose initializer needs its path. The variable has to be set before
    // a test calls load_settings.
    test::TemporaryFolder roaming;
    test::Variable appdata{"APPDATA", roaming.path()};
    test::CapturedLog log{log::Level::info};

    fs::path path(const fs::path& name) const { return roaming.path() / name; }
    // A file that can't be read gives "no file", which is no JSON, so json() turns it into null
    // instead of failing.
    std::string text(const fs::path& name) const { return read_file(path(name)).value_or("no file"); }
    Json json(const fs::path& name) const { return parse_json(text(name)).value_or(Json()); }
    std::vector<std::string> files_beside_settings() const {
        std::vector<std::string> names;
        for (const auto& entry : fs::directory_iterator(path(current).parent_path()))
            names.push_back(entry.path().filename());
        // Directory order is unspecified, and the tests compare the whole list or pick a name by
        // its index.
        std::ranges::sort(names);
        return names;
    }
};

TEST_F(SettingsLoad, AFirstStartWritesTheDefaults) {
    const auto settings = load_settings();
    // Compared as whole text, so indentation and key order count too. Both migrations are recorded
    // at once, which keeps a later start from applying them, and statusLights starts as true for
    // JUNGLE alone.
    EXPECT_EQ(text(current), R"({
  "activeShortcutsMigrations": [
    "left_hand_defaults_2026_11"
  ],
  "activeVisualConfig": {
    "coachVoiceEnabled": true,
    "liveQuestionAnswersEnabled": true,
    "volume": 50
  },
  "autoTriggerConfig": {
    "recordingEnabled": true
  },
  "betaCoachFeatures": {
    "ADC": {
      "liveBubbles": true,
      "midLateMainline": true,
      "openingMainline": true,
      "statusLights": false
    },
    "JUNGLE": {
      "liveBubbles": true,
      "midLateMainline": true,
      "openingMainline": true,
      "statusLights": true
    },
    "MID": {
      "liveBubbles": true,
      "midLateMainline": true,
      "openingMainline": true,
      "statusLights": false
    },
    "SUPPORT": {
      "liveBubbles": true,
      "midLateMainline": true,
      "openingMainline": true,
      "statusLights": false
    },
    "TOP": {
      "liveBubbles": true,
      "midLateMainline": true,
      "openingMainline": true,
      "statusLights": false
    },
    "questDifficulty": "standard",
    "questDisplayMode": "standard"
  },
  "betaCoachFeaturesMigrations": [
    "lane_status_lights_default_off_2026_10"
  ],
  "recordingDefaultOn": {
    "diskNotice": null,
    "firstRecordingAcknowledged": false,
    "firstRecordingPending": false,
    "upgradePending": false
  }
})");
    // There is no settings.key yet, as no session has been stored.
    EXPECT_THAT(files_beside_settings(), ElementsAre("settings.copy.json", "settings.json"));
    EXPECT_EQ(settings->path(), path(current));
    // The first call hands the flag out and clears it, so the second gives false.
    EXPECT_TRUE(settings->take_coach_features_migrated());
    EXPECT_FALSE(settings->take_coach_features_migrated());
}

TEST_F(SettingsLoad, ASecondStartChangesNothing) {
    ASSERT_TRUE(load_settings()->commit_setting_value("clientLocale", "en-US"));
    // The word struct is needed because stat is a function's name too.
    struct stat first {
    }, second{};
    ASSERT_EQ(::stat(path(current).c_str(), &first), 0);
    const auto settings = load_settings();
    ASSERT_EQ(::stat(path(current).c_str(), &second), 0);
    // A file that is replaced by a new one gets another inode, so equal numbers show that the
    // second load left this one in place.
    EXPECT_EQ(first.st_ino, second.st_ino) << "written again";
    EXPECT_EQ(settings->document().to_json(), json(current));
    EXPECT_EQ((*settings->read_setting_value("clientLocale")).as_text(), "en-US");
    EXPECT_FALSE(settings->take_coach_features_migrated());
    EXPECT_THAT(log.lines(), IsEmpty());
}

TEST_F(SettingsLoad, TakesOverWhatEarlierVersionsAndInstallationsLeft) {
    struct Case {
        const char* name;
        // Keyed by address, so the files are written in no particular order; load_settings runs
        // once they are all there.
        std::map<const char*, const char*> files;
        std::map<const char*, const char*> expected;  // pointer into the settings and value; "absent" for none
    };
    // A file without recordingDefaultOn means an upgraded user. With a non-empty managed
    // directory, recordingEnabled stays false and no notice is due; a recordingDefaultOn that is
    // present, even as null, is left alone. The older roles.top form becomes TOP, with
    // statusLights turned from true to false and liveBubbles kept at false, while a recorded
    // migration leaves true in place. If stable is broken and lite readable, lite is taken; with
    // neither readable the user still counts as upgraded, so activeVisualConfig stays absent.
    const Case cases[] = {
        {"an upgraded user records, is told so, and keeps silent audio",
         {{current, R"({"other": 1})"}},
         {{"/other", "1"},
          {"/autoTriggerConfig/recordingEnabled", "true"},
          {"/recordingDefaultOn/upgradePending", "true"},
          {"/recordingDefaultOn/legacySilentAudioDefault", "true"},
          {"/activeVisualConfig", "absent"}}},
        {"who chose a folder for recordings has also chosen to have none",
         {{current, R"({"autoTriggerConfig": {"recordingEnabled": false, "x": 1},
                        "recordingPreferences": {"managedDirectories": ["", "/videos"]}})"}},
         {{"/autoTriggerConfig", R"({"recordingEnabled":false,"x":1})"},
          {"/recordingDefaultOn/upgradePending", "false"},
          {"/recordingDefaultOn/legacySilentAudioDefault", "absent"}}},
        {"the recording default is introduced once, even where it is null",
         {{current, R"({"recordingDefaultOn": null})"}},
         {{"/recordingDefaultOn", "null"}, {"/autoTriggerConfig", "absent"}}},
        {"lane status lights go off once, for a user who had them on",
         {{current, R"({"betaCoachFeatures": {"roles": {"top": {"statusLights": true, "liveBubbles": false}}}})"}},
         {{"/betaCoachFeatures/TOP/statusLights", "false"}, {"/betaCoachFeatures/TOP/liveBubbles", "false"}}},
        {"and stay on for one who turned them on again",
         {{current, R"({"betaCoachFeatures": {"TOP": {"statusLights": true}},
                        "betaCoachFeaturesMigrations": ["lane_status_lights_default_off_2026_10"]})"}},
         {{"/betaCoachFeatures", R"({"TOP":{"statusLights":true}})"}}},
        {"migrations that are no list are replaced",
         {{current, R"({"betaCoachFeaturesMigrations": "x", "activeShortcutsMigrations": {"y": 1}})"}},
         {{"/betaCoachFeaturesMigrations", R"(["lane_status_lights_default_off_2026_10"])"},
          {"/activeShortcutsMigrations", R"(["left_hand_defaults_2026_11"])"}}},
        {"settings of the stable build come first and make an upgraded user",
         {{stable, R"({"from": "stable"})"}, {lite, R"({"from": "lite"})"}},
         {{"/from", "\"stable\""}, {"/recordingDefaultOn/upgradePending", "true"}}},
        {"the first readable ones count",
         {{stable, "{broken"}, {lite, R"({"from": "lite"})"}},
         {{"/from", "\"lite\""}, {"/activeVisualConfig", "absent"}}},
        {"no readable ones: an upgraded user without settings",
         {{stable, "{broken"}},
         {{"/activeVisualConfig", "absent"}, {"/recordingDefaultOn/upgradePending", "true"}}},
    };
    for (const Case& c : cases) {
        // Whole folders go, so neither settings nor copies of the case before are left to be taken
        // over.
        for (const char* name : {current, stable, development, lite}) fs::remove_all(path(name).parent_path());
        for (const auto& [name, content] : c.files) roaming.write(name, content);
        const Json loaded = load_settings()->document().to_json();
        EXPECT_EQ(loaded, json(current)) << c.name;
        for (const auto& [pointer, value] : c.expected) {
            // Splits at the last slash: "/autoTriggerConfig/recordingEnabled" gives the parent
            // "/autoTriggerConfig" and the key recordingEnabled, while "/other" gives an empty
            // parent, which is the whole document. Looking the key up in its parent tells an
            // absent key from one that is null.
            const std::string_view parent = std::string_view(pointer).substr(0, std::string_view(pointer).rfind('/'));
            const Json* found = loaded.at_pointer(parent).find(std::string_view(pointer).substr(parent.size() + 1));
            EXPECT_EQ(found ? found->to_text() : "absent", value) << c.name << ": " << pointer;
        }
    }
}

TEST_F(SettingsLoad, RestoresASessionThatAnEarlierInstallationStillHolds) {
    struct Case {
        const char* name;
        const char* settings;
        std::map<const char*, const char*> earlier;
        const char* token;  // empty: signed out
    };
    const char* const signed_out = R"({"authSessionClearedAt": null})";
    // Both spellings are read, token or access_token and savedAt or saved_at, and " a " is trimmed
    // to "a". An earlier session has to be newer than the sign-out: with authSessionClearedAt 5,
    // savedAt 5 isn't restored and 6 is. In the last case 9.5 is no integer and counts as the
    // oldest; falling back to saved_at 7 would have beaten 1 and restored the session.
    const Case cases[] = {
        {"the newest one",
         signed_out,
         {{stable, R"({"authSession": {"token": "old", "savedAt": 5}})"},
          {lite, R"({"authSession": {"token": "new", "savedAt": 6}})"}},
         "new"},
        {"of equally new ones the first",
         signed_out,
         {{stable, R"({"authSession": {"token": "first", "savedAt": 5}})"},
          {lite, R"({"authSession": {"token": "second", "savedAt": 5}})"}},
         "first"},
        {"a blank token counts as signed out",
         R"({"authSession": {"token": "  "}})",
         {{lite, R"({"authSession": {"access_token": " a ", "saved_at": 5}})"}},
         "a"},
        {"who is signed in stays so",
         R"({"authSession": {"token": "mine"}})",
         {{lite, R"({"authSession": {"token": "other", "savedAt": 5}})"}},
         "mine"},
        {"not after signing out at the same time",
         R"({"authSessionClearedAt": 5})",
         {{lite, R"({"authSession": {"token": "other", "savedAt": 5}})"}},
         ""},
        {"but when it was saved later",
         R"({"authSessionClearedAt": 5})",
         {{stable, "{broken"}, {lite, R"({"authSession": {"token": "other", "savedAt": 6}})"}},
         "other"},
        {"a save time that is no integer is the oldest",
         R"({"authSessionClearedAt": 1})",
         {{lite, R"({"authSession": {"token": "other", "savedAt": 9.5, "saved_at": 7}})"}},
         ""},
    };
    for (const Case& c : cases) {
        // The current settings.json isn't removed but overwritten on the next line, so a copy and
        // key beside it stay from one case to the next.
        for (const char* name : {stable, development, lite}) fs::remove(path(name));
        roaming.write(current, c.settings);
        for (const auto& [name, content] : c.earlier) roaming.write(name, content);
        EXPECT_EQ(runtime_auth_token(*load_settings()).value_or(""), c.token) << c.name;
        // The first load must have stored its result, since this one starts from the file it left.
        EXPECT_EQ(runtime_auth_token(*load_settings()).value_or(""), c.token) << c.name << ", the next start";
    }
}

// Cut off, empty, valid JSON that is no object, and an object with text after it.
constexpr const char* broken_texts[] = {"{bad", "", "[1]", "{} x"};

TEST_F(SettingsLoad, KeepsTheBytesOfABrokenFileAndStartsEmpty) {
    for (const char* broken : broken_texts) {
        // Removes the copy too; with one, the settings would be restored from it instead of
        // starting empty.
        fs::remove_all(path(current).parent_path());
        roaming.write(current, broken);
        const auto settings = load_settings();
        const auto files = files_beside_settings();
        // Stops here on another count, because files[2] is used next. The kept file sorts after
        // settings.copy.json and settings.json.
        ASSERT_EQ(files.size(), 3u) << broken;
        const fs::path kept = path(current).parent_path() / files[2];
        EXPECT_EQ(text(kept), broken);
        EXPECT_EQ(json(current)[lost_settings], Json(kept.string())) << "for the player to be told";
        // Starting empty isn't starting new: the user counts as upgraded, so the upgrade notice is
        // pending and no visual defaults are written.
        EXPECT_EQ(json(current)["recordingDefaultOn"]["upgradePending"].as_bool(), true) << broken;
        EXPECT_EQ(json(current)["recordingDefaultOn"]["legacySilentAudioDefault"].as_bool(), true) << broken;
        EXPECT_FALSE(settings->read_setting_value("activeVisualConfig")) << broken;
        EXPECT_EQ(settings->path(), path(current));
    }
    // One warning for each of the broken_texts; the log runs through the whole loop.
    EXPECT_EQ(log.count("WARN settings.json was unreadable, starting empty err="), 4);
}

TEST_F(SettingsLoad, TheCopyTakesTheDamagedFilesPlace) {
    ASSERT_TRUE(load_settings()->commit_setting_value("authSession", Json::object({{"token", "secret"}})));
    // The volume rises with each round, so a copy that lagged one commit behind would show: after
    // 3 has been stored and the file broken, 2 would come back.
    for (int volume = 0; const char* broken : broken_texts) {
        ASSERT_TRUE(load_settings()->commit_setting_value("volume", ++volume));
        roaming.write(current, broken);
        const auto settings = load_settings();
        EXPECT_EQ(settings->document()["volume"], Json(volume)) << broken;
        EXPECT_EQ(runtime_auth_token(*settings), "secret") << broken;
        EXPECT_FALSE(settings->read_setting_value(lost_settings)) << "nothing is lost: " << broken;
        EXPECT_EQ(json(current)["volume"], Json(volume)) << broken;
    }
}

TEST_F(SettingsLoad, WhoDeletesTheFileIsANewUser) {
    load_settings();
    const std::string fresh = text(current);
    ASSERT_TRUE(load_settings()->commit_setting_value("volume", 1));
    // The copy stays behind, yet a missing file isn't treated like a damaged one: volume is gone
    // and the defaults return.
    fs::remove(path(current));
    EXPECT_FALSE(load_settings()->read_setting_value("volume"));
    EXPECT_EQ(text(current), fresh);
}

// Loads on another thread while the test moves the time and mends the files between the attempts.
struct WatchedLoad {
    ManualClock clock;
    // Starts the thread as soon as clock exists, hence the order of the two members. The lambda
    // holds this, so the object mustn't move. The future of std::async waits in its destructor,
    // before clock is destroyed; a load still sleeping then would leave the test waiting.
    std::future<std::unique_ptr<Settings>> done =
        std::async(std::launch::async, [this] { return load_settings(Scope(clock)); });

    // Pins the pause at 200 ms: after 199 ms the loader must still be asleep, and the last one
    // wakes it. Waiting for the sleeper first makes sure that the attempt before has ended.
    void next_attempt() {
        ASSERT_TRUE(clock.wait_for_sleepers(1));
        clock.advance(199ms);
        ASSERT_TRUE(clock.wait_for_sleepers(1));
        clock.advance(1ms);
    }
    // The first attempt needs no wait, so three attempts have two pauses between them. get()
    // empties the future and can be called once.
    std::unique_ptr<Settings> after_three_attempts() {
        next_attempt();
        next_attempt();
        return done.get();
    }
};

// As long as it lives, the settings' file is there and can't be read.
class ClosedSettings {
public:
    // Moves the real file aside and puts a directory in its place, which exists but can't be read
    // as a file. The entry inside keeps it from being removed as an empty directory.
    explicit ClosedSettings(fs::path file) : file_(std::move(file)), aside_(file_.string() + ".aside") {
        fs::rename(file_, aside_);
        fs::create_directories(file_ / "inside");
    }
    // Checks that the directory has survived, then puts the original back. A test that wants a
    // newer file there writes it afterwards.
    ~ClosedSettings() {
        EXPECT_TRUE(fs::exists(file_ / "inside")) << "it was written over";
        fs::remove_all(file_);
        fs::rename(aside_, file_);
    }
    // Two copies would both try to move the file back.
    ClosedSettings(const ClosedSettings&) = delete;

private:
    // The order matters, as aside_ is built from file_.
    fs::path file_, aside_;
};

TEST_F(SettingsLoad, WhatWasChangedWhileTheFileCouldNotBeReadJoinsIt) {
    const auto plan = [](const char* id, const char* rule) {
        return Json::object({{"id", id}, {"rules", Json::array({Json::object({{"id", rule}})})}});
    };
    const auto plans = [&](std::initializer_list<Json> decks) { return Json::object({{"decks", Json::array(decks)}}); };
    // Makes a whole start for one change. The temporaries end with the expression, so the next
    // start has to find the change on disk.
    const auto change = [](std::string_view key, const Json& value) {
        return WatchedLoad().after_three_attempts()->commit_setting_value(key, value);
    };
    const Json old_plans[] = {plan("a", "ward"), plan("b", "recall")};
    {
        const auto settings = load_settings();
        ASSERT_TRUE(settings->commit_setting_value("library", plans({old_plans[0], old_plans[1]})));
        ASSERT_TRUE(settings->commit_setting_value("authSession", Json::object({{"token", "old"}, {"savedAt", 1}})));
        ASSERT_TRUE(settings->commit_setting_value("volume", 30));
        ASSERT_TRUE(settings->commit_setting_value("scale", 1));
    }
    // Taken while the file can still be read. With scale at 2 it stands for a change that another
    // start has made.
    const std::string newer = replace_all(text(current), R"("scale": 1)", R"("scale": 2)");
    {
        const ClosedSettings closed(path(current));
        {
            const auto settings = WatchedLoad().after_three_attempts();
            EXPECT_EQ(settings->document()["library"], plans({old_plans[0], old_plans[1]})) << "the copy's";
            EXPECT_EQ(runtime_auth_token(*settings), "old");
        }
        ASSERT_TRUE(change("library", plans({old_plans[0], old_plans[1], plan("c", "dragon")})));
        ASSERT_TRUE(change("volume", 7));
        EXPECT_EQ(WatchedLoad().after_three_attempts()->document()["library"]["decks"].size(), 3u)
            << "what the last start added is there in the next";
    }
    roaming.write(current, newer);  // by a start that could read it

    const auto settings = load_settings();
    // Changes join entry by entry: plan c is added to the two stored plans, and volume 7 replaces
    // 30. The closed starts left scale at the copy's 1, so the file's 2 stays.
    EXPECT_EQ(settings->document()["library"], plans({old_plans[0], old_plans[1], plan("c", "dragon")}));
    EXPECT_EQ(settings->document()["volume"], Json(7));
    EXPECT_EQ(settings->document()["scale"], Json(2)) << "nobody changed it meanwhile";
    EXPECT_EQ(runtime_auth_token(*settings), "old");
    // No file with collected changes is left, or a later start could join them again.
    EXPECT_THAT(files_beside_settings(), ElementsAre("settings.copy.json", "settings.json", "settings.key"));
}

TEST_F(SettingsLoad, WithoutACopyOnlyWhatThePlayerChangedJoins) {
    roaming.write(current,
                  R"({"activeVisualConfig": {"volume": 30, "smoothModeEnabled": true}, "clientLocale": "zh-CN"})");
    {
        const ClosedSettings closed(path(current));
        const auto settings = WatchedLoad().after_three_attempts();
        const test::Variable language("LC_ALL", "en_US.UTF-8");
        adopt_system_locale(*settings);
        EXPECT_EQ(client_locale_from_settings(*settings), "en-US");
        EXPECT_EQ(settings->document()["activeVisualConfig"]["volume"], Json(50)) << "a new user's";
        Json visuals = settings->document()["activeVisualConfig"];
        visuals.set("coachVoiceEnabled", false);
        ASSERT_TRUE(settings->commit_setting_value("activeVisualConfig", visuals));
    }
    const auto joined = load_settings();
    EXPECT_EQ(joined->document()["activeVisualConfig"].to_text(),
              R"({"coachVoiceEnabled":false,"smoothModeEnabled":true,"volume":30})");
    EXPECT_EQ(client_locale_from_settings(*joined), "zh-CN") << "the system's language was nobody's choice";
}

TEST_F(SettingsLoad, RemindersOfAnEarlierReleaseAreNotHiddenByTheStandIns) {
    const auto library = [](const char* schema, std::initializer_list<Json> rules) {
        const Json plan = Json::object({{"id", "default"}, {"rules", Json::array(rules)}});
        return Json::object({{"schemaVersion", schema}, {"revision", 3}, {"decks", Json::array({plan})}});
    };
    const Json ward = Json::object({{"id", "ward"}}), dragon = Json::object({{"id", "dragon"}});
    for (const char* older : {"coachReminderLibraryV3", "coachReminderLibraryV2"}) {
        roaming.write(current, Json::object({{older, library("old", {ward})}}).to_text());
        fs::remove(path("com.tarnivel.desktop.beta/settings.copy.json"));
        {
            const ClosedSettings closed(path(current));
            const auto settings = WatchedLoad().after_three_attempts();
            ASSERT_TRUE(settings->change_settings([&](SettingsDocument& document) -> Result<> {
                document.set(newest_reminders, library("new", {}));
                take_as_given(document, newest_reminders);
                return {};
            }));
            ASSERT_TRUE(settings->commit_setting_value(newest_reminders, library("new", {dragon})));
        }
        EXPECT_EQ(load_settings()->document()[newest_reminders], library("new", {ward, dragon})) << older;
    }

    // The recovery file on the next line holds an empty V4 library beside volume 7. Taking that
    // library over would hide the ward reminder stored here, so volume joins and the library
    // doesn't.
    roaming.write(current, R"({"coachCustomRemindersV1": [{"id": "ward"}]})");
    roaming.write("com.tarnivel.desktop.beta/settings.recovery.json", R"({"coachReminderLibraryV4": {}, "volume": 7})");
    const auto settings = load_settings();
    EXPECT_FALSE(settings->document().contains(newest_reminders)) << "what an earlier release made up";
    EXPECT_EQ(settings->document()["volume"], Json(7));
}

TEST_F(SettingsLoad, RemindersThatWereAddedBesideThoseAnEarlierReleaseMadeUpJoinThePlayers) {
    // The plan made_up is what gets dropped: its source and its rule's origin are official. The
    // plan added shares the id legacy-default with the player's own, so their rules merge into
    // ward and dragon; duo has a new id and joins whole.
    const Json made_up = parsed(R"({"id": "made-up", "source": {"kind": "official"},
                                    "rules": [{"id": "o", "origin": "official:top@1"}]})"),
               added = parsed(R"({"id": "legacy-default", "rules": [{"id": "dragon"}]})"),
               new_plan = parsed(R"({"id": "duo", "rules": [{"id": "roam"}]})");
    const auto library = [](std::initializer_list<Json> decks, std::initializer_list<Json> applied) {
        return Json::object({{"decks", Json::array(decks)}, {"appliedDeckIds", Json::array(applied)}});
    };
    const std::pair<std::string_view, bool> cases[] = {// where the earlier release stores them, and whether the next
                                                       // start can't read the player's own either
                                                       {newest_reminders, false},
                                                       {newest_reminders, true},
                                                       {"coachReminderLibraryV3", false},
                                                       {"coachReminderLibraryV2", true}};
    for (const auto& [key, fails_again] : cases) {
        const std::string written =
            Json::object({{key, library({added, made_up, new_plan}, {"legacy-default", "made-up", "duo"})}}).to_text();
        roaming.write(current, Json::object({{newest_reminders, library({parsed(R"({"id": "legacy-default",
                                   "rules": [{"id": "ward"}]})")},
                                                                        {"legacy-default"})}})
                                   .to_text());
        fs::remove(path("com.tarnivel.desktop.beta/settings.copy.json"));
        {
            const ClosedSettings closed(path(current));
            roaming.write("com.tarnivel.desktop.beta/settings.recovery.json", written);
            // With fails_again false the left side is true and no load runs. Otherwise one more
            // start meets the recovery file while the settings are still closed, and has to pass
            // its content on when it adds scale.
            EXPECT_TRUE(!fails_again || WatchedLoad().after_three_attempts()->commit_setting_value("scale", 2));
        }
        // The id made-up has to leave appliedDeckIds as well, or the list would name a plan that
        // isn't there.
        EXPECT_EQ(
            load_settings()->document()[newest_reminders],
            library({parsed(R"({"id": "legacy-default", "rules": [{"id": "ward"}, {"id": "dragon"}]})"), new_plan},
                    {"legacy-default", "duo"}))
            << key << fails_again;
    }
}

TEST_F(SettingsLoad, WhatAnEarlierReleaseChangedOutlivesAnotherStartThatCannotRead) {
    roaming.write(current, R"({"volume": 30})");
    {
        const ClosedSettings closed(path(current));
        // Lies there before the start that can't read. That start's commit of scale has to keep
        // this volume, so that 7 and not the file's 30 comes out in the end.
        roaming.write("com.tarnivel.desktop.beta/settings.recovery.json", R"({"volume": 7})");
        ASSERT_TRUE(WatchedLoad().after_three_attempts()->commit_setting_value("scale", 2));
    }
    const auto settings = load_settings();
    EXPECT_EQ(settings->document()["volume"], Json(7));
    EXPECT_EQ(settings->document()["scale"], Json(2));
}

TEST_F(SettingsLoad, WhatWasTakenOverOnAFullDiskIsNotTakenAgain) {
    roaming.write(current, R"({"volume": 30})");
    {
        const ClosedSettings closed(path(current));
        ASSERT_TRUE(WatchedLoad().after_three_attempts()->commit_setting_value("volume", 7));
    }
    std::unique_ptr<Settings> settings;
    {
        const test::FullDisk full;
        // Reads 30 from the file and joins the collected 7, but with no room to write, the result
        // is in memory alone.
        settings = WatchedLoad().after_three_attempts();
    }
    EXPECT_EQ(settings->document()["volume"], Json(7));
    // The first write that succeeds also has to settle the collected change. If that stayed, the
    // next start would put 7 over 9.
    ASSERT_TRUE(settings->commit_setting_value("volume", 9));
    EXPECT_EQ(load_settings()->document()["volume"], Json(9));
    EXPECT_THAT(files_beside_settings(), ElementsAre("settings.copy.json", "settings.json"));
}

// As on a file server that doesn't pass locks on
TEST_F(SettingsLoad, TwoProgramsWithOneFileKeepEachOthersChanges) {
    const auto settings = load_settings();
    ASSERT_TRUE(settings->commit_setting_value("plans", parse_json(R"(["a"])").value()));
    // The other program's write goes past the loaded settings, whose last known plans are ["a"]
    // and which haven't seen volume.
    Json theirs = json(current);
    theirs.set("plans", Json::array({"a", "b"}));
    theirs.set("volume", 7);
    ASSERT_TRUE(replace_json(path(current), theirs));
    // Compared with ["a"] this adds c, while the file has gained b, so both additions are kept as
    // a, b, c. The commit of scale must likewise leave volume 7 alone.
    ASSERT_TRUE(settings->commit_setting_value("plans", Json::array({"a", "c"})));
    ASSERT_TRUE(settings->commit_setting_value("scale", 2));
    EXPECT_EQ(json(current)["plans"].to_text(), R"(["a","b","c"])");
    EXPECT_EQ(json(current)["volume"], Json(7));
    EXPECT_EQ(json(current)["scale"], Json(2));
}

TEST_F(SettingsLoad, AKeyThatCannotBeReadCostsTheSignInAlone) {
    ASSERT_TRUE(load_settings()->commit_setting_value("authSession", Json::object({{"token", "secret"}})));
    const fs::path key = path("com.tarnivel.desktop.beta/settings.key");
    {
        // Without the key the token can't be opened, but the commit of volume must carry the
        // stored session along, or it couldn't be read below once the key is back.
        const ClosedSettings closed(key);
        const auto settings = load_settings();
        EXPECT_EQ(runtime_auth_token(*settings), std::nullopt);
        ASSERT_TRUE(settings->commit_setting_value("volume", 5));
    }
    EXPECT_EQ(runtime_auth_token(*load_settings()), "secret") << "once the key can be read again";
    EXPECT_EQ(json(current)["volume"], Json(5));

    fs::remove(key);
    // This time the old key is gone for good, with an empty directory in its place. The commit has
    // to store a session that the next load can open.
    fs::create_directories(key);
    const auto settings = load_settings();
    ASSERT_TRUE(settings->commit_setting_value("authSession", Json::object({{"token", "new"}})));
    EXPECT_EQ(runtime_auth_token(*load_settings()), "new") << "signing in anew works without the old key";
}

TEST_F(SettingsLoad, AFullDiskHidesNothingOfWhatWasRead) {
    const std::string stored = R"({"activeVisualConfig":{"volume":30},"clientLocale":"en-US"})";
    roaming.write(current, stored);
    std::unique_ptr<Settings> settings;
    {
        const test::FullDisk full;
        settings = WatchedLoad().after_three_attempts();
        EXPECT_FALSE(settings->commit_setting_value("volume", 1));
    }
    EXPECT_EQ(text(current), stored);
    EXPECT_EQ(settings->document()["activeVisualConfig"]["volume"], Json(30));
    EXPECT_EQ(settings->document()["clientLocale"], Json("en-US"));
    // Logged once, despite three failed attempts and a failed commit.
    EXPECT_EQ(log.count("ERROR settings can't be written; this run uses what it has read"), 1);

    // With room again the same object can write, and the values read earlier must still be in the
    // file beside the new locale.
    ASSERT_TRUE(settings->commit_setting_value("clientLocale", "zh-CN"));
    EXPECT_EQ(json(current)["activeVisualConfig"]["volume"], Json(30));
    EXPECT_EQ(json(current)["clientLocale"], Json("zh-CN"));
    EXPECT_THAT(files_beside_settings(), ElementsAre("settings.copy.json", "settings.json"));
}

TEST_F(SettingsLoad, AFileThatCanBeReadAgainCostsNothing) {
    fs::create_directories(path(current));
    WatchedLoad load;
    load.next_attempt();
    // The loader is asleep again, so the second attempt has failed too. Mending the file earlier
    // could let that attempt succeed, and the third would go untested.
    ASSERT_TRUE(load.clock.wait_for_sleepers(1));
    fs::remove(path(current));
    roaming.write(current, R"({"kept": true})");
    load.next_attempt();
    EXPECT_EQ((*load.done.get()->read_setting_value("kept")).as_bool(), true);
}

TEST_F(SettingsLoad, AFirstStartThatNeedsASecondAttemptIsStillAFirstStart) {
    const fs::path folder = path(current).parent_path();
    // A plain file under the folder's name keeps the folder from being created, so the first
    // attempt fails.
    roaming.write(folder.filename(), "a file where the folder should be");
    WatchedLoad load;
    ASSERT_TRUE(load.clock.wait_for_sleepers(1));
    fs::remove(folder);
    // Read on its own, {} would make an upgraded user with upgradePending true. The second attempt
    // has to remember that the first found no settings.
    roaming.write(current, "{}");  // as if the first attempt had got that far
    load.next_attempt();
    EXPECT_EQ(load.done.get()->document()["recordingDefaultOn"]["upgradePending"].as_bool(), false);
}

TEST_F(SettingsLoad, TheTokenIsPlainInMemoryAndSealedInEveryFile) {
    const std::string token = "eyJhbGciOi.secret.token";
    roaming.write(current, R"({"authSession": {"token": ")" + token + R"(", "access_token": ")" + token +
                               R"(", "user": "ann"}, "volume": 3})");
    // This load also rewrites the plain file, so the next one gets the token from its sealed form.
    EXPECT_EQ(runtime_auth_token(*load_settings()), token) << "from a file of an older version";

    const auto settings = load_settings();
    EXPECT_EQ(runtime_auth_token(*settings), token) << "from a sealed one";
    // Writes once more, so that the files searched below come from a commit and not just from a
    // load.
    ASSERT_TRUE(settings->commit_setting_value("volume", 4));
    for (const auto& entry : fs::recursive_directory_iterator(roaming.path())) {
        if (!entry.is_regular_file()) continue;
        EXPECT_THAT(read_file(entry.path()).value(), testing::Not(HasSubstr(token))) << entry.path();
        // Settings, copy and key alike can be read and written by their owner, and by nobody else.
        EXPECT_EQ(entry.status().permissions(), fs::perms(0600)) << entry.path();
    }
    EXPECT_EQ(json(current)["authSession"]["user"].as_text(), "ann");

    // The stable build's sealed session is taken over with its own key.
    fs::rename(path(current).parent_path(), path(stable).parent_path());
    // The beta folder now bears the stable build's name, so this load finds no settings of its
    // own. It takes over those of stable and writes a beta folder again, which the steps below
    // use.
    EXPECT_EQ(runtime_auth_token(*load_settings()), token) << "from an earlier installation";

    // Without the key only the sign-in is lost.
    fs::remove_all(path(stable).parent_path());
    // The stable folder had to go first, since a session missing here could be restored from
    // there.
    fs::remove(path("com.tarnivel.desktop.beta/settings.key"));
    const auto without_key = load_settings();
    EXPECT_EQ(runtime_auth_token(*without_key), std::nullopt);
    EXPECT_EQ((*without_key->read_setting_value("volume")).as_i64(), 4);
    // Covers the loads of the whole test, including the last, which couldn't open the token.
    for (const std::string& line : log.lines()) EXPECT_THAT(line, testing::Not(HasSubstr(token)));
}

}
}
