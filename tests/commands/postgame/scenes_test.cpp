/*
 * Tests how the moments of a match become scenes. scene_metadata names and scores a moment from
 * the events around it. build_scene_manifest picks scenes from the recording, or from the official
 * timeline where there is none. collect_clip_evidence then adds the clips, and scenes_for_service
 * takes out what the service should not get.
 */
#include <gtest/gtest.h>
#include "base/core/json_fields.hpp"
#include "commands/postgame/scenes/clip_evidence.hpp"
#include "commands/postgame/scenes/scene_fields.hpp"
#include "commands/postgame/scenes/scene_manifest.hpp"
#include "commands/postgame/scenes/timeline_scenes.hpp"
#include "support/parsed.hpp"

namespace tarnivel::commands {
namespace {

// The team follows from the first letter of the actor's slot: "A3" is an ally and the rest are
// enemies. The id is made from the time, so two events at one time would share it. Buildings and
// monsters have an empty victim.
Json key_event(double t, const char* type, const char* actor, const char* victim, const char* raw = "{}") {
    return Json::object({{"id", fmt::format("tl_{}", t)},
                         {"t", t},
                         {"type", type},
                         {"actor_slot", actor},
                         {"victim_slot", victim},
                         {"assist_slots", Json::array()},
                         {"team", actor[0] == 'A' ? "ALLY" : "ENEMY"},
                         {"description", "what happened"},
                         {"raw", parsed(raw)}});
}

TEST(SceneMetadata, SaysWhatKindOfSceneItIs) {
    const auto near_it = R"({"position": {"x": 5000, "y": 5000}})";
    // The events are placed so that neighbours matter. A3 dies at 200 and 230 just 900 units
    // apart, but 8900 from the death at 100. The kill at 300 comes 30 s before the baron, and
    // three kills lead up to the dragon at 705, close to it.
    const std::vector<Json> events = {
        key_event(100, "CHAMPION_KILL", "E3", "A3", R"({"shutdownBounty": 700, "position": {"x": 100, "y": 100}})"),
        key_event(200, "CHAMPION_KILL", "E3", "A3", R"({"shutdownBounty": 450, "position": {"x": 9000, "y": 100}})"),
        key_event(230, "CHAMPION_KILL", "E2", "A3", R"({"position": {"x": 9900, "y": 100}})"),
        key_event(300, "CHAMPION_KILL", "A3", "E3"),
        key_event(330, "ELITE_MONSTER_KILL", "A2", "", R"({"monsterType": "BARON_NASHOR"})"),
        key_event(500, "CHAMPION_KILL", "E1", "A1", R"({"shutdownBounty": 500})"),
        key_event(700, "CHAMPION_KILL", "A1", "E1", near_it),
        key_event(702, "CHAMPION_KILL", "A1", "E2", near_it),
        key_event(704, "CHAMPION_KILL", "E1", "A2", near_it),
        key_event(705, "ELITE_MONSTER_KILL", "A2", "",
                  R"({"monsterType": "DRAGON", "position": {"x": 5000, "y": 5100}})"),
        key_event(900, "BUILDING_KILL", "E1", ""),
    };
    const SceneContext context{.events = events, .focus_slot = "A3"};
    // Each row has the time, tag, title, buckets and score. The death at 200 carries a bounty of
    // 450 but counts as a repeated death, while 700 at 100 makes a shutdown. At 1200 nothing is
    // near, which leaves the plain event with no buckets and a score of 0.
    const std::tuple<double, const char*, const char*, const char*, std::uint32_t> cases[] = {
        {100, "shutdown_death", "送出 700g 终结", R"(["turning", "death"])", 260},
        {200, "repeat_death", "同区再阵亡", R"(["death"])", 225},
        {300, "objective_setup", "资源前击杀", R"(["highlight", "objective"])", 235},
        {330, "baron", "男爵争夺", R"(["objective"])", 220},
        {500, "allied_shutdown_death", "队友送出 500g 终结", R"(["turning"])", 250},
        {705, "dragon", "小龙团交锋", R"(["turning", "highlight", "objective"])", 180},
        {1200, "event", "本局交锋", "[]", 0},
    };
    for (const auto& [time, code, title, buckets, score] : cases) {
        const SceneMetadata scene = scene_metadata(context, time, "");
        EXPECT_EQ(scene.fields["tag_code"], code) << time;
        EXPECT_EQ(scene.fields["short_title"], title) << time;
        EXPECT_EQ(scene.fields["filter_buckets"], parsed(buckets)) << time;
        EXPECT_EQ(scene.score, score) << time;
    }
    EXPECT_EQ(scene_metadata(context, 900, "", &events.back()).fields["tag_code"], "structure");
    // The gold difference falls by 1600 between 60 and 120, and the scene at 100 lies in between.
    // Its score rises from 260 to 335, so the swing adds 75.
    const std::vector<Json> gold = {parsed(R"({"t": 60, "diff": 0})"), parsed(R"({"t": 120, "diff": -1600})")};
    const SceneMetadata swing = scene_metadata({.events = events, .focus_slot = "A3", .gold_trend = gold}, 100, "");
    EXPECT_EQ(swing.score, 335u);

    // Two deaths in the same place name each other.
    std::vector<Json> scenes;
    // Runs parallel to the scenes: the entry at an index describes the scene at that index.
    std::vector<SceneMetadata> metadata;
    for (const double time : {200.0, 230.0}) {
        scenes.push_back(Json::object({{"scene_id", fmt::format("s{}", time)}}));
        metadata.push_back(scene_metadata(context, time, "death"));
    }
    attach_scene_metadata(scenes, metadata, "A3");
    EXPECT_EQ(scenes[1]["compare_group"],
              parsed(R"({"kind": "same_area_death", "id": "s200", "other_scene_id": "s200"})"));
}

// The service has its own names for scenes of a fight. The player reads what happened to him.
TEST(SceneManifest, GivesTheServiceNothingThatOnlyPagesRead) {
    Json payload = Json::object();
    payload.member("core").member("match").set("focus_player_slot", "A3");
    Json& timeline = payload.member("core").member("timeline");
    const auto near_it = R"({"position": {"x": 5000, "y": 5000}})";
    // The kill at 600 is no scene, as A3 has no part in it. A3 is the actor at 604 and the victim
    // at 608, and neither at 611, where the part stays empty.
    timeline.push(key_event(600, "CHAMPION_KILL", "E1", "A1", near_it));
    timeline.push(key_event(604, "CHAMPION_KILL", "A3", "E1", near_it));
    timeline.push(key_event(608, "CHAMPION_KILL", "E4", "A3", near_it));
    timeline.push(key_event(611, "BUILDING_KILL", "E4", "", near_it));
    const Json manifest = build_scene_manifest({.game_id = 7, .payload = payload, .recording = {}, .clips = {}});
    std::vector<std::string> told;
    for (const Json& scene : manifest["scenes"].items())
        told.push_back(fmt::format("{} {} {} {}", scene["game_time"].to_text(), text_of(scene["tag_code"]),
                                   scene["priority"].to_text(), text_of(scene["anchor"]["part"])));
    EXPECT_EQ(told, (std::vector<std::string>{"604.0 teamfight 165 actor", "608.0 teamfight 195 victim",
                                              "611.0 teamfight 165 "}));
    const Json uploaded = scenes_for_service(manifest);
    EXPECT_FALSE(uploaded["scenes"][0].contains("anchor") || uploaded["scenes"][0].contains("priority"));
}

// Built to make the scenes compete: k1 and f1 share the time 300, d1 and d2 are 20 s apart, o1
// does not involve the player, and x1 has a start but no game time.
const Json recorded = parsed(R"({"sceneIndexReady": true, "sceneIndex": {"scenes": [
    {"scene_id": "k1", "type": "kill", "game_time": 300, "focus_involved": true, "title": "Kill #1", "score": 5,
     "video_exists": true, "video_url": "x", "video_purpose": "user_playback_only",
     "video_start_game_time": 60, "video_end_game_time": 1800, "video_seek_time": 240},
    {"scene_id": "f1", "type": "teamfight", "game_time": 300, "focus_involved": true, "score": 9},
    {"scene_id": "d1", "type": "objective", "game_time": 1210, "tags": ["dragon"]},
    {"scene_id": "d2", "type": "objective", "game_time": 1230},
    {"scene_id": "o1", "type": "kill", "game_time": 400, "focus_involved": false},
    {"scene_id": "x1", "type": "kill", "game_time": null, "start": 95}]}})");

TEST(SceneManifest, ChoosesAmongTheRecordedScenes) {
    const Json manifest =
        build_scene_manifest({.game_id = 7, .payload = {}, .recording = recorded, .clips = {}, .in_english = true});
    std::vector<std::string_view> ids;
    for (const Json& scene : manifest["scenes"].items()) ids.push_back(scene_id(scene));
    // At 300 f1 stays with its score of 9 against 5 for k1, and of the two objectives d1 stays,
    // the earlier one and the one tagged as a dragon.
    EXPECT_EQ(ids, (std::vector<std::string_view>{"f1", "d1"}))
        << "one scene a moment, one of two fights for a dragon, and none of others";
    EXPECT_EQ(manifest["recommended_scene_ids"], parsed(R"(["f1", "d1"])"));
    EXPECT_TRUE(fits_recording(manifest, 7, recorded)) << "of the kill at that moment, the fight was kept";
    EXPECT_FALSE(fits_recording(manifest, 8, recorded));

    // Changes a copy, because the other tests read the same recording.
    Json more = recorded;
    more.member("sceneIndex")
        .member("scenes")
        .push(parsed(R"({"scene_id": "k2", "type": "death", "game_time": 1500, "focus_involved": true})"));
    EXPECT_FALSE(fits_recording(manifest, 7, more)) << "a death that it doesn't have";
}

TEST(SceneManifest, OffersAVideoOnlyWhereItShowsTheMoment) {
    Json early = recorded;
    // f1 would otherwise take the place of k1 at a shared moment, and k1 is the scene with the
    // video.
    early.member("sceneIndex").member("scenes").items()[1].set("type", "timeline");
    early.member("sceneIndex").member("scenes").items()[1].set("focus_involved", false);
    // The video ends at 1800, and that second still counts as shown; half a second later the scene
    // has no video, although the file exists.
    for (const auto& [time, state] : {std::pair(1800.0, "video_ready"), std::pair(1800.5, "missing")}) {
        early.member("sceneIndex").member("scenes").items()[0].set("game_time", time);
        const Json manifest = build_scene_manifest({.game_id = 7, .payload = {}, .recording = early, .clips = {}});
        // k1 now has the latest time and the scenes are in order of time, so it is the last.
        EXPECT_EQ(manifest["scenes"].items().back()["asset_state"], state) << time;
    }
}

TEST(SceneManifest, FallsBackToTheOfficialTimeline) {
    Json payload = Json::object();
    payload.member("core").member("match").set("focus_player_slot", "A3");
    Json& timeline = payload.member("core").member("timeline");
    // The kills at 10 and 11.5 are 1.5 s apart and become one scene. The kill at 500 is an ally's
    // and makes none, but the building lost at 900 does, without A3 taking part.
    timeline.push(key_event(10, "CHAMPION_KILL", "A3", "E3"));
    timeline.push(key_event(11.5, "CHAMPION_KILL", "A3", "E2"));
    timeline.push(key_event(500, "CHAMPION_KILL", "A1", "E2"));
    timeline.push(key_event(900, "BUILDING_KILL", "E1", ""));
    const Json manifest = build_scene_manifest({.game_id = 7, .payload = payload, .recording = {}, .clips = {}});
    const Json& scenes = manifest["scenes"];
    ASSERT_EQ(scenes.size(), 2u) << "two kills in a moment are one scene, and what others do is none";
    EXPECT_EQ(scenes[0]["scene_id"], "official_timeline_1");
    // The scene of a kill at 10 s starts at the beginning of the match and not before it.
    EXPECT_EQ(scenes[0]["start"], 0.0);
    EXPECT_EQ(scenes[0]["official_events"][0]["actor_slot"], "A3");
    EXPECT_EQ(scenes[1]["tag_code"], "structure");
    EXPECT_EQ(manifest["sourceCoverage"]["video"], false);
}

TEST(ClipEvidence, GivesScenesTheirClipsAndHidesPathsFromTheService) {
    // The game id is a number here and text in the clips below, and the two still match.
    Json manifest = parsed(R"({"gameId": 123, "sourceCoverage": {}, "scenes": [
        {"scene_id": "a"}, {"scene_id": "b", "video_path": "C:\\Data\\Raw\\Replay\\7\\b.mp4"},
        {"scene_id": "c", "video_path": "/videos/whole.mp4", "video_url": "u", "asset_state": "video_ready"}]})");
    collect_clip_evidence(manifest, parsed(R"({"gameId": "123", "clips": [
        {"sceneId": "a", "status": "completed", "filePath": "/x/data/raw/replay/a1.mp4", "fileUrl": "a1"},
        {"sceneId": "a", "status": "completed", "filePath": "/x/data/raw/replay/a2.mp4", "fileUrl": "a2"},
        {"sceneId": "b", "status": "failed", "frames": [{"path": "/x/data/raw/replay/f.jpg", "t": 1}]},
        {"sceneId": "c", "status": "expired"}]})"));
    const Json& told = manifest;
    // Scene a has two completed clips, and the later one in the list is used.
    EXPECT_EQ(told["scenes"][0]["video_url"], "a2");
    EXPECT_EQ(told["scenes"][0]["asset_state"], "video_ready");
    // The clip of b failed and brought no video, so its state is expired. The clip of c is gone
    // too, but c had a video of its own.
    EXPECT_EQ(told["scenes"][1]["asset_state"], "expired");
    EXPECT_EQ(told["scenes"][2]["asset_state"], "video_ready") << "the match's own video is still there";
    EXPECT_EQ(told["sourceCoverage"], parsed(R"({"replay_clip_manifest": true, "video": true})"));

    // The replay paths of the clips are taken out of the upload, while the path of c, which lies
    // elsewhere, stays.
    const std::string uploaded = scenes_for_service(manifest).to_text();
    EXPECT_FALSE(uploaded.contains("replay/")) << uploaded;
    EXPECT_TRUE(uploaded.contains("/videos/whole.mp4"));
}

}
}
