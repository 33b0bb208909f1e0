/*
 * Checks how the coach's decisions are gathered into a bundle of evidence: a bounded catalog of
 * single items and a bounded list of episodes that refer to them by id. Decisions become samples,
 * runs of samples about one objective become sequences, and scenes from the manifest become
 * windows holding the decisions that fall inside. Without decisions the bundle falls back on the
 * timeline in the summary. The finished episodes are then linked to the scenes of a postgame
 * payload. Decisions are timed in milliseconds, scenes in seconds.
 */
#include "services/recording/evidence_bundle/evidence_bundle.hpp"
#include <gmock/gmock.h>
#include "base/core/json_fields.hpp"
#include "services/recording/evidence_bundle/episode_selection.hpp"
#include "services/recording/evidence_bundle/episodes.hpp"
#include "services/recording/evidence_bundle/evidence_catalog.hpp"
#include "services/recording/evidence_bundle/runtime_samples.hpp"
#include "support/disturbed.hpp"
#include "support/parsed.hpp"

namespace tarnivel::recording {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using testing::SizeIs;

// As the coach writes them, the time in milliseconds
Json decision(int time_ms, const char* objective, const char* kind = "status_decision") {
    // The event id is made from the time, so tests can name a decision by its moment. The
    // riotIdGameName is there to prove that it is removed.
    return Json::object({{"schemaVersion", "runtime_decision_event_v1"},
                         {"eventId", fmt::format("e{}", time_ms)},
                         {"eventKind", kind},
                         {"gameTime", time_ms},
                         {"sequenceNo", time_ms},
                         {"resourceDecision", Json::object({{"objective", objective}, {"decision", "prepare"}})},
                         {"status", Json::object({{"tone", "go"}, {"riotIdGameName", "Secret"}})}});
}

// The inputs of one build. A test fills in what it needs and leaves the rest empty, and may change
// a field and build again.
struct Bundle {
    Json build() const { return build_evidence_bundle({7001, manifest, context, events, summary}); }
    Json manifest, context, summary;
    Json::Items events;
};

TEST(EvidenceBundle, HoldsWhatTheCoachDecidedAroundAScene) {
    Bundle bundle;
    for (const int time : {600'000, 605'000, 660'000}) bundle.events.push_back(decision(time, "dragon"));
    // The window from 590 s to 610 s takes in the decisions at 600 s and 605 s but not the one at
    // 660 s.
    bundle.manifest = parsed(R"({"scenes": [{"scene_id": "s1", "type": "objective", "start": 590, "end": 610}]})");
    bundle.context = parsed(R"({"available": true, "contexts": [{"context_id": "decision_context:s1"}]})");
    const Json built = bundle.build();
    EXPECT_THAT(built.to_text(), Not(HasSubstr("Secret")));
    EXPECT_THAT(built["evidenceCatalog"].items(), SizeIs(3));
    EXPECT_EQ(built["evidenceCatalog"][0]["game_time_ms"], Json(600'000));
    ASSERT_THAT(built["episodes"].items(), SizeIs(2));
    const Json& scene = built["episodes"][0];
    EXPECT_EQ(scene["evidence_refs"], parsed(R"(["e600000", "e605000"])")) << "the scene refers to its decisions";
    EXPECT_EQ(scene["decision_context_ref"], Json("decision_context:s1"));
    // The second episode is the dragon sequence, named after its objective and its start.
    EXPECT_EQ(built["episodes"][1]["episode_id"], Json("resource:dragon:600000:1"));
    EXPECT_TRUE(built["reason"].is_null());

    // Scenes are matched under either spelling of the id key. One without an episode must stay
    // exactly as it was.
    Json payload = parsed(R"({"scenes": [{"sceneId": "s1"}, {"scene_id": "s2"}]})");
    postgame_evidence_episodes(payload, built);
    EXPECT_EQ(std::as_const(payload)["scenes"][0]["evidence_episode_id"], Json("scene:s1"));
    EXPECT_EQ(std::as_const(payload)["scenes"][0]["decision_evidence_available"], Json(true));
    EXPECT_EQ(std::as_const(payload)["scenes"][1], parsed(R"({"scene_id": "s2"})"));
}

TEST(EvidenceBundle, SaysThatItFellBack) {
    Bundle bundle;
    // When both spellings of the time are present, game_time_ms wins, so the id below says 7000.
    // The entry without a time sorts first.
    bundle.summary = parsed(R"({"timeline": [{"game_time_ms": 7000, "gameTimeMs": 9000}, {"sampleBundleId": "b7"}]})");
    const Json built = bundle.build();
    EXPECT_EQ(built["coverage"]["fallbackUsed"], Json(true));
    EXPECT_EQ(built["evidenceCatalog"][1]["evidence_id"], Json("sampled_runtime:7000:1"));
    EXPECT_EQ(built["evidenceCatalog"][0]["source"]["ref"], Json("recording.live_client_samples/b7"));
    bundle.summary = {};
    EXPECT_EQ(bundle.build()["reason"], Json("no_runtime_decision_or_sampled_authority_evidence"));
    // One event more than the catalog's 320 places, so exactly one is counted as omitted.
    for (int i = 0; i < 321; ++i) bundle.events.push_back(decision(i * 1000, "", "other"));
    EXPECT_EQ(bundle.build()["coverage"]["omittedEventCount"], Json(1));
    EXPECT_THAT(bundle.build()["evidenceCatalog"].items(), SizeIs(320));
}

// Writes each episode as "objective start-end" in whole seconds, to keep the expectations short.
std::vector<std::string> spans(const Json::Items& episodes) {
    std::vector<std::string> found;
    for (const Json& episode : episodes)
        found.push_back(fmt::format("{} {}-{}", text_of(episode["objective"]),
                                    episode["start_game_time_ms"].as_u64().value() / 1000,
                                    episode["end_game_time_ms"].as_u64().value() / 1000));
    return found;
}

TEST(EvidenceEpisodes, ACallLastsUntilItIsTakenBack) {
    const auto sequences = [](std::initializer_list<std::tuple<int, const char*, const char*>> told) {
        Json::Items samples;
        for (const auto& [time, objective, kind] : told)
            samples.push_back(runtime_decision_sample(decision(time * 1000, objective, kind), samples.size()));
        return spans(resource_decision_sequences(samples));
    };
    const char *said = "status_decision", *cleared = "status_cleared";
    // A pause of 90 s, from 150 to 240, still belongs to the same call; 91 s, from 240 to 331,
    // starts a new one.
    EXPECT_THAT(sequences({{100, "dragon", said}, {150, "dragon", said}, {240, "dragon", said}, {331, "dragon", said}}),
                ElementsAre("dragon 100-240", "dragon 331-331"));
    // A call for something else ends the first one, so the dragon at 210 s starts afresh though
    // only 20 s have passed. Capitals in the objective make no difference.
    EXPECT_THAT(sequences({{190, "Dragon", said}, {200, "baron", said}, {210, "dragon", said}}),
                ElementsAre("dragon 190-190", "baron 200-200", "dragon 210-210"));
    // The clearing itself is the end of the call, at 250 s. A second clearing adds nothing, and
    // the same objective afterwards is a new call.
    EXPECT_THAT(sequences({{240, "dragon", said}, {250, "", cleared}, {251, "", cleared}, {260, "dragon", said}}),
                ElementsAre("dragon 240-250", "dragon 260-260"));
}

TEST(EvidenceEpisodes, WhoCameFirstIsOnlyToldWhenItIsSure) {
    const auto order = [](int allies_at, int enemies_at, double x = 9866) {
        Json::Items samples;
        for (const auto& [time, team] : {std::pair(allies_at, "ally"), {enemies_at, "enemy"}}) {
            Json event = decision(time, "elder_dragon");
            // The default x puts the players at the objective; with 5000 they are too far off to
            // count as arrived.
            const Json player = Json::object({{"team", team}, {"game_coord", Json::object({{"x", x}, {"y", 4414}})}});
            event.set("positionSnapshot", Json::array({player, player}));
            event.set("timeQuality", Json::object({{"uncertaintyMs", 1000}}));
            samples.push_back(runtime_decision_sample(event, samples.size()));
        }
        return std::string(text_of(resource_decision_sequences(samples)[0]["observed_arrival_order"]["order"]));
    };
    // Both times may be off by 1000 ms, together 2000. A lead of 2500 ms is therefore sure and one
    // of 1500 ms is not.
    EXPECT_EQ(order(120'000, 122'500), "ally_first");
    EXPECT_EQ(order(120'000, 121'500), "simultaneous_or_uncertain");
    // The ally's later event is handed over first here, so the order must come from the times and
    // not from the list.
    EXPECT_EQ(order(122'500, 120'000), "enemy_first");
    EXPECT_EQ(order(120'000, 122'500, 5000), "unknown") << "nobody was seen there";
}

// Exact totals are pinned, so a changed weight shows here even where the ranking of episodes would
// stay the same.
TEST(EvidenceEpisodes, AreWorthWhatTheyShow) {
    EXPECT_EQ(
        episode_priority_score(parsed(R"({"episode_type": "scene_context_window", "evidence_refs": [1, 2, 3, 4, 5],
        "decision_context_ref": "x", "focus_involved": true, "source_score": 0.5, "source_rank": 1, "end_game_time_ms": 9})"),
                               9),
        135u);
    EXPECT_EQ(
        episode_priority_score(parsed(R"({"episode_type": "resource_decision_sequence", "evidence_refs": [1, 2, 3],
        "state_transitions": [1, 2, 3, 4], "observed_arrival_order": {"order": "ally_first"}, "end_game_time_ms": 500000})"),
                               1'000'000),
        89u);
}

TEST(EvidenceEpisodes, EveryKindIsRepresented) {
    Json::Items episodes;
    for (int i = 0; i < 30; ++i)
        episodes.push_back(Json::object({{"episode_type", "teamfight_surface_sequence"},
                                         {"start_game_time_ms", i * 60'000},
                                         {"end_game_time_ms", i * 60'000 + 1}}));
    // Starting at 5 ms, the only scene window falls between the teamfights at 0 and 60'000, so it
    // is found at index 1 of the selection. It has no end time.
    episodes.push_back(Json::object({{"episode_type", "scene_context_window"}, {"start_game_time_ms", 5}}));
    const Json::Items selected = select_evidence_episodes(episodes);
    ASSERT_THAT(selected, SizeIs(24));
    // An episode keeps every reason that chose it, not just the first. As the only one of its type
    // it is both the latest and the earliest of its kind.
    EXPECT_EQ(
        selected[1]["selection"]["reasons"],
        parsed(
            R"(["type_high_value", "type_latest", "type_earliest_context", "phase_coverage_early", "type_priority_fill"])"));
    EXPECT_EQ(selected[23]["selection"]["reasons"][0], Json("latest_match_episode"));
}

TEST(EvidenceCatalog, TakesSomeOfEachKind) {
    Json::Items samples;
    for (int i = 0; i < 400; ++i)
        samples.push_back(Json::object({{"evidence_id", std::to_string(i)}, {"game_time_ms", i}}));
    const Json::Items kept = bound_evidence_catalog(samples, {});
    ASSERT_THAT(kept, SizeIs(320));
    // Of 400 samples 320 are kept. Ids 0 to 315 fill the front, and four places remain for later
    // ones, among them 319 and 399. This fits sixteen picks spread evenly, 399 / 15 = 26.6 apart
    // (12 * 26.6 is 319.2), with the rest filled from the start.
    EXPECT_EQ(kept[315]["evidence_id"], Json("315"));
    EXPECT_EQ(kept[316]["evidence_id"], Json("319"));
    EXPECT_EQ(kept[319]["evidence_id"], Json("399"));
    Json references = Json::array();
    for (int i = 100; i < 400; ++i) references.push(std::to_string(i));
    // The 300 ids that an episode refers to all come first in the choice, which leaves 20 places
    // for samples before 100. In time order "100" therefore stands at index 20.
    const Json::Items referred = bound_evidence_catalog(samples, {Json::object({{"evidence_refs", references}})});
    EXPECT_EQ(referred[319]["evidence_id"], Json("399"));
    EXPECT_EQ(referred[20]["evidence_id"], Json("100"));
}

TEST(EvidenceBundle, AnythingCanBeRead) {
    std::minstd_rand chance(3);
    for (int i = 0; i < 2000; ++i) {
        Json events =
            Json::array({decision(1000, "dragon"), decision(2000, "baron"), decision(3000, "", "status_cleared")});
        Bundle bundle;
        bundle.manifest = parsed(R"({"scenes": [{"scene_id": "s1", "start": 0, "end": 10, "score": 0.5}]})");
        for (int changes = 0; changes < 4; ++changes) disturb(events, chance);
        disturb(bundle.manifest, chance);
        // Taken after the disturbing, so the build sees whatever is left of the list. As above,
        // the test asks only that nothing crashes or throws, and the payload is the same disturbed
        // manifest.
        bundle.events = events.take_items();
        Json payload = bundle.manifest;
        postgame_evidence_episodes(payload, bundle.build());
    }
}

}
}
