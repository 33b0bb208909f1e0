/*
 * Checks the choice of a recording folder from the request to the recording itself. A folder is
 * judged by its name, by what is in it and by whom it belongs to, and a marker file then shows
 * that it is managed. Saving a set-up prepares the folder, stores the preferences and makes them
 * hold for the whole process, so tests that save one have to put the preferences back. Further
 * tests take away markers, folders and disks, or let another user act, and look at where
 * recordings go and what is left untouched. The last ones do so with a running recorder.
 */
#include "services/recording/setup/recording_setup.hpp"
#include <gmock/gmock.h>
#include "base/core/atomic_file.hpp"
#include "base/core/json_fields.hpp"
#include "platform/system/process_snapshot.hpp"
#include "services/recording/documents/recording_paths.hpp"
#include "services/recording/files/recording_addresses.hpp"
#include "services/recording/running_recorder.hpp"
#include "services/recording/setup/recording_directories.hpp"
#include "services/recording/storage/maintenance.hpp"
#include "services/settings/recording_defaults.hpp"
#include "support/ordinary_user.hpp"
#include "support/patience.hpp"

namespace tarnivel::recording {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

// Lies directly in the managed folder. Its text counts as well as its name, as the folders below
// show.
constexpr const char* marker = ".tarnivel-recordings-v1";

// Gives success and failure as one text, so that a table can hold the expected result of each
// case.
std::string outcome(const Result<fs::path>& result) { return result ? "ok" : result.error().message(); }
std::string outcome(const Result<>& result) { return result ? "ok" : result.error().message(); }

TEST(RecordingDirectories, AreNamedByRule) {
    const std::string ok = "ok", invalid = "recording_directory_invalid", foreign = "recording_directory_not_managed";
    // The last part must be Tarnivel in just this spelling, and the path absolute, without dots as
    // parts, control characters or broken UTF-8. C2 85 is a control character written in two
    // bytes, and FF can't occur in UTF-8. A path that breaks these rules is invalid, while a
    // proper one with another name is only not managed.
    const std::pair<const char*, std::string> cases[] = {{"/videos/Tarnivel", ok},
                                                         {"/videos/Tarnivel/", ok},
                                                         {"/videos/tarnivel", foreign},
                                                         {"/videos", foreign},
                                                         {"/", invalid},
                                                         {"", invalid},
                                                         {"videos/Tarnivel", invalid},
                                                         {"/videos/../Tarnivel", invalid},
                                                         {"/./Tarnivel", invalid},
                                                         {"/vid\teos/Tarnivel", invalid},
                                                         {"/vid\xC2\x85/Tarnivel", invalid},
                                                         {"/vid\xFF/Tarnivel", invalid},
                                                         {"/smb://host/Tarnivel", invalid},
                                                         {"smb://host/Tarnivel", invalid}};
    for (const auto& [path, expected] : cases) EXPECT_EQ(outcome(check_managed_directory_name(path)), expected) << path;
}

TEST(RecordingDirectories, AreOnlyTakenOverWhenNothingOfOthersIsInThem) {
    const test::TemporaryFolder place;
    const auto folder = [&](const char* name) { return place.path() / name / "Tarnivel"; };
    fs::create_directories(folder("empty"));
    place.write("used/Tarnivel/holiday.mp4", "a");
    place.write("marked/Tarnivel/" + std::string(marker), "tarnivel-managed-recordings-v1\n");
    place.write("marked/Tarnivel/data/raw/a/b.mp4", "a");
    // Only the newline at the end is missing. The marker then doesn't count, and the file makes
    // the folder one that isn't empty.
    place.write("wrongly marked/Tarnivel/" + std::string(marker), "tarnivel-managed-recordings-v1");
    place.write("file/Tarnivel", "");
    fs::create_directories(place.path() / "link");
    // The folder it leads to would be accepted by itself, so the refusal is due to the link.
    fs::create_directory_symlink(folder("empty"), folder("link"));
    place.write("linked data/Tarnivel/" + std::string(marker), "tarnivel-managed-recordings-v1\n");
    // The marker is right here, but recordings under data would land outside the folder.
    fs::create_directory_symlink(place.path(), folder("linked data") / "data");
    place.write("locked/Tarnivel/" + std::string(marker), "tarnivel-managed-recordings-v1\n");
    // A folder with the name of the file that is written as a trial makes that trial fail. Taking
    // away rights wouldn't do when the tests run as root.
    fs::create_directory(folder("locked") / fmt::format(".write-probe-{}", own_process_id()));

    const std::pair<const char*, const char*> cases[] = {
        {"new/one", "ok"},
        {"empty", "ok"},
        {"marked", "ok"},
        {"used", "recording_directory_not_empty"},
        {"wrongly marked", "recording_directory_not_empty"},
        {"file", "recording_directory_invalid"},
        {"file/Tarnivel/in a file", "recording_directory_create_failed"},
        {"link", "recording_directory_not_managed"},
        {"linked data", "recording_directory_not_managed"},
        {"locked", "recording_directory_not_writable"}};
    for (const auto& [name, expected] : cases) {
        const auto prepared = prepare_recording_directory(folder(name));
        EXPECT_EQ(outcome(prepared), expected) << name;
        // Preparing leaves a marker just where it succeeds; "locked" had its own before. "linked
        // data" has the file with the right text too, and still doesn't count as marked.
        EXPECT_EQ(has_recording_directory_marker(folder(name)), prepared || name == std::string("locked")) << name;
    }
    // With a slash at the end the system would look through the link at the folder behind it, so
    // the link has to be noticed all the same.
    EXPECT_EQ(outcome(prepare_recording_directory(folder("link") / "")), "recording_directory_not_managed");
    // The trial file must be gone again, too.
    EXPECT_EQ(std::distance(fs::directory_iterator(folder("new/one")), {}), 1) << "the marker alone";
    EXPECT_TRUE(fs::exists(folder("marked") / "data/raw/a/b.mp4"));
}

// A disk that everybody may use
struct SharedDisk {
    // The rights are set after the folder is made, since the umask may take some away when it is
    // created. The temporary folder above it is opened as well, or nobody else could get through
    // to it.
    SharedDisk() {
        fs::permissions(place.path(), fs::perms::all);
        fs::create_directories(path);
        fs::permissions(path, fs::perms::all);
    }
    const test::TemporaryFolder place;
    // Declared after the place it is made from. Links in the temporary path are resolved here,
    // because a chosen folder is compared in its resolved form.
    const fs::path path = fs::canonical(place.path()) / "shared";
};

fs::perms rights(const fs::path& path) { return fs::status(path).permissions(); }

TEST(RecordingDirectories, BelongToThePlayerAlone) {
    if (::getuid() != 0) GTEST_SKIP() << "only root can act as somebody else";
    const SharedDisk disk;
    const auto folder = [&](const char* name) { return disk.path / name / "Tarnivel"; };
    // Makes a folder with a valid marker in the name of whoever is acting at the time, and then
    // opens all of it to everybody. The rights come last so that they cover the marker and the
    // inner part.
    const auto prepare = [&](const char* name, const fs::path& part = {}) {
        fs::create_directories(folder(name) / part);
        replace_file(folder(name) / marker, "tarnivel-managed-recordings-v1\n").value();
        for (const auto& entry : fs::recursive_directory_iterator(disk.path / name))
            fs::permissions(entry.path(), fs::perms::all);
    };
    prepare("opened", "data/raw");
    // The player's own folder, into which the other one puts data/raw below. The marker and the
    // outer folder are the player's, and that alone must not be enough.
    fs::create_directories(disk.path / "entered");
    for (const char* name : {"", "entered"}) fs::permissions(disk.path / name, fs::perms::all);
    prepare("entered");
    {
        // Until the end of this block files are made as another user; after it the process acts as
        // root again.
        const test::OrdinaryUser other;
        prepare("his");
        fs::create_directories(folder("entered") / "data/raw");
    }
    EXPECT_EQ(outcome(prepare_recording_directory(folder("new"))), "ok");
    EXPECT_EQ(outcome(prepare_recording_directory(folder("opened"))), "ok");
    // A folder of the player's that was open to all is accepted, but it is closed to everybody
    // else in doing so.
    for (const char* name : {"new", "opened"}) EXPECT_EQ(rights(folder(name)), fs::perms::owner_all) << name;
    for (const char* name : {"his", "entered"}) {
        EXPECT_EQ(outcome(prepare_recording_directory(folder(name))), "recording_directory_not_managed") << name;
        // Nor does it become the player's for having been his once
        fs::create_directories(folder(name) / "data/raw");
        fs::remove(folder(name) / marker);
        // The folder is passed as one already known, which would allow a lost marker to be
        // replaced. The owner still decides, here and when it is marked again.
        EXPECT_EQ(outcome(prepare_recording_directory(folder(name), {folder(name)})), "recording_directory_not_managed")
            << name;
        EXPECT_EQ(outcome(mark_recording_directory_again(folder(name))), "recording_directory_not_managed") << name;
        EXPECT_FALSE(fs::exists(folder(name) / marker)) << name;
    }
}

struct RecordingSetup : testing::Test {
    // The preferences belong to the process and not to the fixture, so they would reach into the
    // next test.
    ~RecordingSetup() override { set_current_recording_preferences({}); }

    // Goes the whole way of a request: the changes are laid over the usual values, the JSON is
    // checked, and the set-up is saved. It gives "ok" or the message of the step that refused it.
    // The usual values differ from the defaults, so a value that wasn't taken over shows.
    std::string save(std::string_view changes = "{}") {
        const Json usual = Json::object(
            {{"quality", "1080p60"}, {"directory", chosen.string()}, {"autoCleanup", false}, {"maxStorageGiB", 50}});
        const auto request =
            read_recording_setup_request(Json::object({{"preferences", changed(usual, changes)}, {"enabled", true}}));
        if (!request) return request.error().message();
        const auto saved = save_recording_setup(settings, *request);
        return saved ? "ok" : saved.error().message();
    }
    Json stored() const { return *settings.read_setting_value("recordingPreferences"); }

    test::TemporaryFolder place;
    // Code that goes by APPDATA stays inside the temporary folder this way. It comes after place,
    // which it is made from, and before the settings.
    test::Variable data{"APPDATA", (place.path() / "data").string()};
    const fs::path chosen = fs::canonical(place.path()) / "Tarnivel";
    settings::Settings settings{place.path() / "settings.json", settings::SettingsDocument()};
};

TEST_F(RecordingSetup, HoldsEverywhereOnceItIsSaved) {
    // The state without any record: nothing completed, no folder, cleaning up switched on and 20
    // GiB.
    EXPECT_FALSE(load_recording_preferences(settings).value().completed);
    EXPECT_FALSE(resolve_recording_setup(settings).value().raw_root);
    EXPECT_TRUE(auto_cleanup_enabled());
    EXPECT_EQ(recording_storage_quota_bytes(), 20ull << 30);
    const auto before = recording_root_directories();

    ASSERT_EQ(save(R"({"audioEnabled": true, "engine": "obs"})"), "ok");
    // This request says nothing of audio, and the true of the first one stays. Saving the folder
    // twice must not list it twice either.
    ASSERT_EQ(save(R"({"telemetryEnabled": false})"), "ok") << "the same folder again";
    const RecordingPreferences expected{.quality = "1080p60",
                                        .directory = chosen,
                                        .max_storage_gib = 50,
                                        .auto_cleanup = false,
                                        .audio = true,
                                        .telemetry = false,
                                        .completed = true,
                                        .managed_directories = {chosen}};
    EXPECT_EQ(load_recording_preferences(settings).value(), expected);
    EXPECT_EQ(current_recording_preferences(), expected);
    // The request said obs, which is accepted but stored as native.
    EXPECT_EQ(stored()["engine"], Json("native"));
    EXPECT_FALSE(auto_cleanup_enabled());
    EXPECT_EQ(recording_storage_quota_bytes(), 50ull << 30);
    EXPECT_EQ(recording_raw_root().value(), chosen / "data/raw");
    EXPECT_EQ(recording_root_directories().front(), chosen / "data/raw");
    // The chosen folder is added in front and the earlier places stay, so older recordings can
    // still be found.
    EXPECT_THAT(recording_root_directories(), SizeIs(before.size() + 1));

    // The next run reads the same.
    set_current_recording_preferences({});
    ASSERT_TRUE(init_recording_preferences(settings));
    EXPECT_EQ(current_recording_preferences(), expected);

    // A folder whose marker is gone isn't touched; one that is gone comes back for the next recording.
    fs::remove_all(chosen);
    // Asking for the root makes no folder and falls back to the usual place; resolving the set-up
    // for a recording makes it again, and then asking finds it too.
    EXPECT_EQ(recording_raw_root(), usual_recording_root());
    EXPECT_EQ(resolve_recording_setup(settings).value().raw_root, chosen / "data/raw");
    EXPECT_EQ(recording_raw_root().value(), chosen / "data/raw");
}

TEST_F(RecordingSetup, IsRefusedAsAWhole) {
    ASSERT_EQ(save(), "ok");
    const Json before = stored();
    place.write("used/Tarnivel/holiday.mp4", "a");
    const std::string used = Json::object({{"directory", (place.path() / "used/Tarnivel").string()}}).to_text();
    const std::string refused = "recording_directory_or_quota_invalid";
    // The first five fail in the folder, its name or the amount, the others already when the
    // fields are read. The amount may be 1 to 4096, and both ends are tried below.
    const std::pair<std::string, std::string> cases[] = {
        {R"({"maxStorageGiB": 0})", refused},
        {R"({"maxStorageGiB": 4097})", refused},
        {R"({"directory": ""})", "recording_directory_required"},
        {R"({"directory": "/elsewhere"})", refused},
        {used, refused},
        {R"({"quality": "8k"})", "missing or invalid field in preferences"},
        {R"({"engine": "other"})", "missing or invalid field in preferences"},
        {R"({"autoCleanup": null})", "missing or invalid field in preferences"},
        {R"({"sound": true})", "unknown field in preferences"}};
    for (const auto& [changes, expected] : cases) EXPECT_EQ(save(changes), expected) << changes;
    // A refused request leaves the stored record as it was, even where the other fields were good.
    EXPECT_EQ(stored(), before);
    for (const int limit : {1, 4096}) EXPECT_EQ(save(fmt::format(R"({{"maxStorageGiB": {}}})", limit)), "ok");
}

TEST_F(RecordingSetup, ReplacesARecordThatCantBeRead) {
    ASSERT_EQ(save(), "ok");
    const Json good = stored();
    // Each damage is laid over a good record in which telemetry is refused, so that it can be seen
    // what outlives the damage.
    const std::pair<const char*, const char*> cases[] = {
        {R"({"version": 2})", "recording_preferences_invalid"},
        {R"({"maxStorageGiB": null})", "recording_preferences_invalid"},
        {R"({"maxStorageGiB": 4097})", "recording_preferences_invalid"},
        {R"({"directory": "Tarnivel"})", "recording_directory_invalid"},
        {R"({"directory": "/videos"})", "recording_directory_not_managed"}};
    const fs::path next = place.path() / "next/Tarnivel";
    for (const auto& [damage, error] : cases) {
        settings
            .commit_setting_value("recordingPreferences",
                                  changed(changed(good, R"({"telemetryEnabled": false})"), damage))
            .value();
        EXPECT_EQ(init_recording_preferences(settings).error().message(), error) << damage;
        // As long as the record can't be read nothing is cleaned up, though the default without a
        // record would be to do so.
        EXPECT_FALSE(auto_cleanup_enabled()) << damage;
        EXPECT_FALSE(current_recording_preferences().value().completed) << damage;

        ASSERT_EQ(save(Json::object({{"directory", next.string()}}).to_text()), "ok") << damage;
        const RecordingPreferences mended = load_recording_preferences(settings).value();
        // The folder from the damaged record stays in the list beside the new one, so its
        // recordings aren't lost from sight.
        EXPECT_THAT(mended.managed_directories, ElementsAre(chosen, fs::canonical(next))) << damage;
        EXPECT_FALSE(mended.telemetry) << "a refusal is never forgotten";
    }
}

TEST_F(RecordingSetup, KnowsSoManyFoldersAndNoMore) {
    Json folders = Json::array({"relative/Tarnivel", "/a/Tarnivel", "/a/Tarnivel"});
    for (int i = 0; i < 40; ++i) folders.push(fmt::format("/{}/Tarnivel", i));
    ASSERT_EQ(save(), "ok");
    const Json good = stored();
    settings.commit_setting_value("recordingPreferences", changed_at(good, "/managedDirectories", folders)).value();
    // The first 32 entries are the relative path, /a twice and 29 numbered folders. The first is
    // dropped as invalid and /a counts once, which leaves 1 + 29, and the present folder is added.
    EXPECT_THAT(load_recording_preferences(settings).value().managed_directories, SizeIs(1 + 29 + 1))
        << "of the first 32, and the present one";

    folders = Json::array();
    for (int i = 0; i < 32; ++i) folders.push(fmt::format("/{}/Tarnivel", i));
    settings.commit_setting_value("recordingPreferences", changed_at(good, "/managedDirectories", folders)).value();
    // Now all 32 places are taken by valid folders and the chosen one isn't among them, so there
    // is no room to list it.
    EXPECT_EQ(save(), "recording_directory_or_quota_invalid");
}

TEST_F(RecordingSetup, AFolderThatHasLostItsMarkerGetsItAgain) {
    const fs::path own = fs::canonical(place.path()), videos = own / "videos", listed = videos / "Tarnivel";
    // Saves the folder with the usual values and tells whether that went well, for the ways of
    // mending below.
    const auto save_into = [&](const fs::path& folder) {
        return save(Json::object({{"directory", folder.string()}}).to_text()) == "ok";
    };
    ASSERT_TRUE(save_into(listed));
    // Its address is the proof that a folder is managed again, since without the marker the video
    // has none.
    const fs::path video = place.write("videos/Tarnivel/data/raw/a/b.mp4", "a");
    const auto lose = [&] { fs::remove(listed / marker); };
    const auto start = [] { return look_after_recording_directories(), true; };
    // The old path stays valid but now leads through a link to another place, as when a disk is
    // mounted elsewhere. The link stands above the folder and isn't the folder itself, which would
    // be refused.
    const auto move_to_a_new_disk = [&] {
        lose();
        fs::rename(videos, own / "disk");
        fs::create_directory_symlink(own / "disk", videos);
    };
    struct Case {
        const char* name;
        std::function<void()> damage;
        std::function<bool()> mend;
    };
    // The cases build on one another: each mends what it damaged, and the last two rely on the
    // folder having been moved once, so their order matters.
    const Case cases[] = {{"gone at the start", lose, start},
                          {"cut at the start", [&] { fs::resize_file(listed / marker, 30); }, start},
                          {"gone while he changes the set-up", lose, [&] { return save_into(listed); }},
                          {"gone, and named otherwise", lose, [&] { return save_into(listed / ""); }},
                          {"gone before a match", lose, [&] { return bool(resolve_recording_setup(settings)); }},
                          {"on a new disk at the start", move_to_a_new_disk, start},
                          {"on a new disk that he chooses", lose, [&] { return save_into(own / "disk/Tarnivel"); }}};
    for (const auto& [name, damage, mend] : cases) {
        damage();
        EXPECT_THAT(recording_managed_directories(), IsEmpty()) << name << ": a question changes nothing";
        EXPECT_TRUE(mend()) << name;
        EXPECT_TRUE(overlay_url_for_recording_path(video.string())) << name;
    }

    // The listed path now leads to an empty folder, as when the disk isn't plugged in. Nothing may
    // be made there, or recordings would end up on the wrong disk.
    fs::rename(own / "disk", own / "unplugged");
    fs::create_directory(own / "disk");
    look_after_recording_directories();
    EXPECT_TRUE(fs::is_empty(own / "disk"));
}

TEST_F(RecordingSetup, NoOtherFolderIsTakenForOneThatHasLostItsMarker) {
    const auto folder = [&](const char* name) { return fs::canonical(place.path()) / name / "Tarnivel"; };
    const auto save_into = [&](const char* name) {
        return save(Json::object({{"directory", folder(name).string()}}).to_text());
    };
    // Has the inner form of a recording folder but was never saved, so its contents alone must not
    // get it a marker.
    place.write("never listed/Tarnivel/data/raw/a/b.mp4", "a");
    // All three are saved once and therefore listed. Each then loses its marker and is changed so
    // that it can no longer pass for the same folder.
    for (const char* name : {"of holidays", "with a link", "a link"}) {
        ASSERT_EQ(save_into(name), "ok");
        fs::remove(folder(name) / marker);
    }
    place.write("of holidays/Tarnivel/holiday.mp4", "a");
    fs::create_directory_symlink(folder("never listed") / "data", folder("with a link") / "data");
    // Nothing but the marker was in it, so the folder is empty now and can be replaced by a link
    // of the same name.
    fs::remove(folder("a link"));
    fs::create_directory_symlink(folder("never listed"), folder("a link"));
    for (const char* name : {"of holidays", "with a link", "a link"}) {
        // Tried both ways, at the start and by saving again, and neither may write a marker, not
        // even through the link.
        look_after_recording_directories();
        EXPECT_EQ(save_into(name), "recording_directory_or_quota_invalid") << name;
        EXPECT_FALSE(fs::exists(folder(name) / marker)) << name;
    }
    // With this link gone the folder is judged by itself: it was never listed, and the files in it
    // count as somebody else's.
    fs::remove(folder("a link"));
    EXPECT_EQ(save_into("never listed"), "recording_directory_or_quota_invalid");
}

TEST_F(RecordingSetup, PagesReachWhatLiesInTheChosenFolder) {
    ASSERT_EQ(save(), "ok");
    const fs::path video = place.write("Tarnivel/data/raw/a b/c.mp4", "a");
    const std::string address = overlay_url_for_recording_path(video.string()).value_or("");
    const std::string start = "http://tarn-overlay.localhost/recording-managed/", end = "/data/raw/a%20b/c.mp4";
    ASSERT_TRUE(address.starts_with(start) && address.ends_with(end)) << address;
    // Cuts out what stands between the fixed beginning and the path: an id for the folder, which
    // doesn't show pages where it lies.
    const std::string id = address.substr(start.size(), address.size() - start.size() - end.size());
    EXPECT_THAT(id, testing::MatchesRegex("[0-9a-f]{32}"));
    EXPECT_EQ(recording_folder_by_id(id), chosen);

    fs::create_symlink(video, video.parent_path() / "link.mp4");
    // A wrong kind of file, a video outside data/raw, a folder and a link. The link even leads to
    // the good video and is refused nonetheless.
    for (const fs::path& other : {place.write("Tarnivel/data/raw/a.txt", "a"), place.write("Tarnivel/a.mp4", "a"),
                                  video.parent_path(), video.parent_path() / "link.mp4"})
        EXPECT_EQ(overlay_url_for_recording_path(other.string()), std::nullopt) << other;
    // The marker is looked for anew at each question, so the address and the id stop working as
    // soon as it is gone.
    fs::remove(chosen / marker);
    EXPECT_EQ(overlay_url_for_recording_path(video.string()), std::nullopt);
    EXPECT_EQ(recording_folder_by_id(id), std::nullopt);
}

TEST_F(RunningRecorder, RecordsIntoThePlayersFolder) {
    const fs::path chosen = fs::canonical(folder.path()) / "Tarnivel";
    play_on(1);
    EXPECT_EQ(status(), "telemetry_only") << "as long as nothing is set up";
    const RecordingSetupRequest request{
        .quality = "1080p60", .directory = chosen.string(), .max_storage_gib = 20, .audio = false, .enabled = true};
    // Saved while the match is running, and the recording that follows goes to the new folder with
    // video.
    ASSERT_TRUE(save_recording_setup(settings, request));
    play_on(2);
    const auto session = recorder().session();
    // Put back before the first ASSERT, which would leave the test at once and the preferences in
    // place. The session asked for above is checked afterwards.
    set_current_recording_preferences({});
    ASSERT_TRUE(session);
    EXPECT_EQ(session->mode, CollectionMode::video_and_telemetry);
    EXPECT_EQ(session->folder.parent_path(), chosen / "data/raw");
    EXPECT_EQ(session->video.quality, "1080p60");
    EXPECT_FALSE(session->audio);
}

TEST_F(RunningRecorder, LooksAfterThePlayersFolderAtTheStart) {
    const fs::path chosen = fs::canonical(folder.path()) / "Tarnivel";
    ASSERT_TRUE(save_recording_setup(
        settings, {.quality = "1080p60", .directory = chosen.string(), .max_storage_gib = 20, .enabled = true}));
    // Runs also when an ASSERT ends the test early.
    const AtExit forget([] { set_current_recording_preferences({}); });
    fs::create_directories(chosen / "data/raw");
    // The folder stays listed and holds nothing foreign, so starting up may mark it again.
    fs::remove(chosen / marker);
    constexpr int tasks_at_rest = 3;
    runtime.start();
    // The work at the start is done when this many tasks are asleep on the test's clock; looking
    // earlier could miss the marker.
    ASSERT_TRUE(clock.wait_for_sleepers(tasks_at_rest));
    EXPECT_TRUE(has_recording_directory_marker(chosen));
}

TEST_F(RunningRecorder, AMatchIsKeptWithoutTheDiskForItsVideo) {
    const fs::path disk = fs::canonical(folder.path()) / "disk", chosen = disk / "Tarnivel";
    ASSERT_TRUE(save_recording_setup(
        settings, {.quality = "1080p60", .directory = chosen.string(), .max_storage_gib = 20, .enabled = true}));
    const AtExit forget([] { set_current_recording_preferences({}); });
    fs::rename(disk, folder.path() / "unplugged");
    // If the place were merely empty, the folder could be made again and the recording would go
    // there.
    folder.write("disk", "no folder can be made in a file");
    play_on(5);
    const auto session = recorder().session().value();
    // The samples go to the usual place, while the video is given up with a reason that the
    // settings also tell the player.
    EXPECT_EQ(session.folder.parent_path(), usual_recording_root().value());
    EXPECT_EQ(session.video.status + " " + session.video.reason, "unavailable recording_directory_unavailable");
    EXPECT_THAT(samples(session.folder), SizeIs(testing::Ge(2)));
    const auto told = settings::recording_default_on_setting(settings.document()).value();
    EXPECT_EQ(told.disk_notice, settings::RecordingNotice::folder_missing);
    end_match();
    ASSERT_TRUE(tick());
    EXPECT_EQ(manifest(session.folder)["stopReason"], Json("phase-exit"));

    // The file has to go first, because a folder can't be renamed over it.
    fs::remove(disk);
    fs::rename(folder.path() / "unplugged", disk);
    // The folder is looked for again with the new match, so the player has nothing to set up anew.
    begin_match(7002);
    play_on(2);
    EXPECT_EQ(recorder().session().value().folder.parent_path(), chosen / "data/raw");
}

TEST_F(RunningRecorder, WhoeverTakesTheFolderAwayChoosesNothingThatIsWrittenOn) {
    if (::getuid() != 0) GTEST_SKIP() << "only root can act as somebody else";
    const SharedDisk disk;
    // The player's own folder lies beside the shared one and holds a single document, the one
    // thing that may not change.
    const fs::path own = disk.place.path() / "own", chosen = disk.path / "Tarnivel";
    disk.place.write("own/document", "mine");
    ASSERT_TRUE(save_recording_setup(
        settings, {.quality = "1080p60", .directory = chosen.string(), .max_storage_gib = 20, .enabled = true}));
    const AtExit forget([] { set_current_recording_preferences({}); });
    play_on(2);
    const fs::path recording = recorder().session().value().folder;
    ASSERT_EQ(recording.parent_path(), chosen / "data/raw");
    {
        const test::OrdinaryUser other;
        // He may rename a folder that isn't his because the folder above it is open to everybody.
        // Then he builds the same path anew and fills it with links to the player's document,
        // under the names the recorder writes to.
        fs::rename(chosen, disk.path / "taken");
        fs::create_directories(recording);
        for (const std::string_view name :
             {session_files::manifest, session_files::scene_index, session_files::samples, session_files::coach_notes,
              session_files::decision_events, session_files::life, session_files::minimap_track})
            fs::create_symlink(own / "document", recording / name);
        for (const std::string_view name : {session_files::scenes, session_files::scene_frames})
            fs::create_directory_symlink(own, recording / name);
        // Links are left out, since setting rights follows them and would reach the player's own
        // folder.
        for (const auto& entry : fs::recursive_directory_iterator(chosen))
            if (entry.is_directory() && !entry.is_symlink()) fs::permissions(entry.path(), fs::perms::all);
    }
    for (int i = 0; i < 10; ++i) {
        play(game_time += 1);
        // Whether a tick succeeds doesn't matter here, as refusing to write is a good answer. What
        // counts is where nothing was written.
        static_cast<void>(tick());
        runtime.append_runtime_decision_event(Json::object({{"action", "recall"}}));
    }
    end_match();
    static_cast<void>(tick());
    // Side files are written later than the calls above, so they must be through before the
    // document is looked at.
    EXPECT_TRUE(recorder().side_files.wait_until_written(Scope().within(test::patience)));
    EXPECT_EQ(read_file(own / "document").value(), "mine");
    // The document is still alone, so nothing was made through the linked folders either.
    EXPECT_EQ(std::distance(fs::directory_iterator(own), {}), 1);
}

}
}
