/*
 * Checks how a reading of the game's cards becomes an evidence record, and how records of several
 * sources are summed up in a snapshot and a health report. The builders make valid input and the
 * cases alter a field or two of it, so the outcome hangs on that change. Time is passed in as a
 * constant, which makes ages exact. The last test damages the same input at random and asks only
 * that the functions still give an answer.
 */
#include "services/companion/visual_evidence.hpp"
#include <gmock/gmock.h>
#include <random>
#include "base/core/json_fields.hpp"
#include "services/companion/mayhem_evidence.hpp"
#include "support/disturbed.hpp"
#include "support/parsed.hpp"

namespace tarnivel::companion {
namespace {

// The literal times in the cases are counted from here: 1766569998500 is 1500 ms earlier, the age
// of a plain panel(), and 1766570000001 is one millisecond ahead.
constexpr std::uint64_t now = 1766570000000;

// The id and key follow from the slot, so slot 2 has 1102 and "Augment_2" and a result can be
// traced back to its card. changes is JSON text laid over the valid card.
Json card(int slot, std::string_view changes = "{}") {
    return changed(Json::object({{"matchState", "matched"},
                                 {"slotIndex", slot},
                                 {"offeredIndex", slot},
                                 {"matchedId", 1100 + slot},
                                 {"matchedKey", fmt::format("Augment_{}", slot)},
                                 {"matchedName", "无休恢复"},
                                 {"confidence", 0.9}}),
                   changes);
}

// The cards come as 2, 0, 1, so a test that finds card 2 last among the facts shows that they are
// put in order of their slots.
Json panel(std::string_view changes = "{}", Json slots = Json::array({card(2), card(0), card(1)})) {
    return changed(Json::object({{"schemaVersion", "mayhem_ocr_detections_v2"},
                                 {"panelStatus", "visible"},
                                 {"slotCount", 3},
                                 {"recognizedCount", 3},
                                 {"slots", std::move(slots)},
                                 {"updatedAt", now - 1500}}),
                   changes);
}

// As a source tells of itself
Json record(std::string_view source, std::string_view status, std::string_view changes = "{}") {
    // Any status but "ready" also gets a reason and loses quality and usability, while the source
    // itself still counts as available.
    const bool is_ready = status == "ready";
    return changed(Json::object({{"schemaVersion", "tarnivel_visual_evidence_v1"},
                                 {"source", source},
                                 {"sourceStatus", "running"},
                                 {"observedAtMs", now},
                                 {"availability", Json::object({{"status", status},
                                                                {"reason", is_ready ? "" : "no_frame"},
                                                                {"sourceAvailable", true},
                                                                {"qualityAccepted", is_ready},
                                                                {"usable", is_ready}})},
                                 {"sourceInstanceId", "run-1"},
                                 {"observationSeq", 12}}),
                   changes);
}

std::string availability(const Json& evidence) {
    const Json& told = evidence["availability"];
    // The reason keeps its JSON form, so a missing one reads null and a text stands in quotes; the
    // status goes through text_of and has none.
    return fmt::format("{} {} {} {}", text_of(told["status"]), told["reason"].to_text(),
                       told["sourceAvailable"].to_text(), evidence["factCount"].to_text());
}

TEST(CompanionEvidence, CardsCountWhenThePanelIsFreshAndMostAreKnown) {
    // An age of 1500 ms still counts and 1501 is stale. A recognizedCount of 4 is no better than
    // one of 2: both are degraded and give no facts. In the last case one of two cards falls short
    // with 0.39.
    const std::pair<Json, const char*> cases[] = {
        {{}, R"(unavailable "ocr_state_unavailable" false 0)"},
        {panel(R"({"schemaVersion": "v1"})"), R"(unavailable "source_schema_mismatch" false 0)"},
        {panel(R"({"updatedAt": null})"), R"(unavailable "source_time_missing" true 0)"},
        {panel(R"({"updatedAt": 1766570000001})"), R"(unavailable "source_time_in_future" true 0)"},
        {panel(), "ready null true 3"},
        {panel(R"({"updatedAt": 1766569998499})"), R"(unavailable "source_observation_stale" true 0)"},
        {panel(R"({"panelStatus": " hidden "})"), R"(unavailable "panel_hidden" true 0)"},
        {panel(R"({"panelStatus": null})"), R"(unavailable "panel_status_invalid" true 0)"},
        {panel(R"({"recognizedCount": 4})"), R"(degraded "insufficient_catalog_matches" true 0)"},
        {panel(R"({"recognizedCount": 2})"), R"(degraded "insufficient_catalog_matches" true 0)"},
        {panel("{}", Json::array({card(0), card(1, R"({"confidence": 0.39})")})),
         R"(degraded "insufficient_catalog_matches" true 0)"},
    };
    for (const auto& [given, expected] : cases)
        EXPECT_EQ(availability(mayhem_ocr_visual_evidence(given, now)), expected) << given.to_text();

    const Json read = mayhem_ocr_visual_evidence(panel(), now);
    // The id carries the time of the reading, not of the call, so asking again later about the
    // same panel gives the same time in it.
    EXPECT_EQ(read["evidenceId"], Json("mayhem_ocr:1766569998500:ready"));
    EXPECT_EQ(read["facts"][2]["factId"], Json("mayhem_ocr:1766569998500:ready:augment_choice:2"));
    EXPECT_EQ(read["facts"][2]["value"]["augmentId"], Json(1102));
    // With no reading there is no time to count from, so the age is null rather than 0.
    const Json none = mayhem_ocr_visual_evidence({}, now);
    EXPECT_EQ(none["sourceFrameId"], Json("mayhem-ocr-unknown"));
    EXPECT_EQ(none["sourceStatus"], Json("unavailable"));
    EXPECT_EQ(none["ageMs"], Json());
}

TEST(CompanionEvidence, ACardThatIsntSureTakesItsPlaceAllTheSame) {
    // The first matched card for a slot holds it, even when its confidence is too low: 0.2
    // followed by a good card 1 gives nothing. A card in state "unknown" holds nothing, so the
    // next card 0 counts. A null slotIndex still gives 1101 by way of offeredIndex, while a card
    // whose two indexes differ, and slot 3, are dropped.
    const std::pair<Json, std::vector<std::int64_t>> cases[] = {
        {Json::array({card(1), card(1, R"({"matchedId": 7})")}), {1101}},
        {Json::array({card(1, R"({"confidence": 0.2})"), card(1)}), {}},
        {Json::array({card(1, R"({"slotIndex": null})"), card(2, R"({"offeredIndex": 0})"), card(3)}), {1101}},
        {Json::array({card(0, R"({"matchState": "unknown"})"), card(0)}), {1100}},
        {Json::array({card(0, R"({"matchedKey": "-x"})"), card(1, R"({"matchedName": "a\nb"})")}), {}},
        {Json::array({1, card(0, R"({"matchedId": 0})")}), {}},
        {"none", {}},
    };
    for (const auto& [slots, expected] : cases) {
        std::vector<std::int64_t> ids;
        for (const MatchedAugment& augment : parse_matched_augment_slots(slots)) ids.push_back(augment.id);
        EXPECT_EQ(ids, expected) << slots.to_text();
    }
}

TEST(CompanionEvidence, OneUsableSourceIsEnoughAndOneImpairedTells) {
    // unsure keeps the status "ready" and differs only in qualityAccepted, which the snapshot
    // passes over and the health report doesn't.
    const Json ready = record("ostrel_sidecar", "ready"), degraded = record("mayhem_ocr", "degraded"),
               away = record("mayhem_ocr", "unavailable"),
               unsure = changed_at(ready, "/availability/qualityAccepted", false);
    // The first text is the snapshot's status, the second the health report's. An unavailable
    // source beside a ready one harms neither, but a degraded one pulls the health down. Numbers,
    // texts and records of another schema don't count as usable.
    const std::tuple<Json::Items, const char*, const char*> cases[] = {
        {{}, "empty", "empty"},
        {{ready, away}, "ready", "ready"},
        {{away, 1, "x", changed(ready, R"({"schemaVersion": "v2"})")}, "unavailable", "unavailable"},
        {{ready, degraded}, "ready", "degraded"},
        {{unsure}, "ready", "degraded"},
    };
    for (const auto& [records, seen, health] : cases) {
        Json::Items healths;
        for (const Json& each : records) healths.push_back(source_health_from_visual_evidence(each, now));
        EXPECT_EQ(build_visual_evidence_snapshot(now, {}, records)["status"], Json(seen)) << Json(records).to_text();
        EXPECT_EQ(build_visual_evidence_health_snapshot(now, healths)["status"], Json(health))
            << Json(records).to_text();
    }
    const Json health = source_health_from_visual_evidence(ready, now + 5);
    EXPECT_EQ(health["ageMs"], Json(5));
    EXPECT_EQ(health["observationSeq"], Json(12));

    // Ten records are cut to eight. The names are listed once each, while the contracts keep all
    // eight, so index 7 is the last.
    const Json many = build_visual_evidence_snapshot(now, {}, Json::Items(10, ready));
    EXPECT_EQ(many["sourceCount"], Json(8));
    EXPECT_EQ(many["sources"], Json::array({"ostrel_sidecar"}));
    EXPECT_EQ(many["sourceContracts"][7], ready);
}

TEST(CompanionEvidence, WhatWasSeenBeforeTheGameIsntOfIt) {
    PresenceState presence(now);
    EXPECT_EQ(game_in_view(presence), GameInView());
    const CompanionGameProcessSnapshot game{
        .process_id = 40, .process_name = "Game.exe", .game_key = "league_of_legends"};
    presence.current_process = game;
    // The name differs in case from the one in current_process. The two still have to be matched,
    // since the time the game was first seen stands only here.
    presence.processes = {{.process = {.process_id = 40, .process_name = "game.EXE"}, .first_seen_at_ms = now}};
    const GameInView seen = game_in_view(presence);

    const auto context = [&](const GameInView& before, std::string_view changes) {
        return build_visual_evidence_snapshot(now, {before, seen, now},
                                              {record("ostrel_sidecar", "ready", changes)})["sourceContext"];
    };
    // The identity is stable when the same process was in view before and after and no facts are
    // older than its first sighting: one millisecond earlier is too old, and facts without a time
    // don't count either. Without facts the time doesn't matter. Process 41 instead of 40 is
    // another run of the same game.
    const std::tuple<GameInView, const char*, bool> cases[] = {
        {seen, R"({"facts": [1]})", true},
        {seen, R"({"facts": [1], "observedAtMs": 1766569999999})", false},
        {seen, R"({"facts": [1], "observedAtMs": null})", false},
        {seen, R"({"facts": [], "observedAtMs": null})", true},
        {GameInView(), "{}", false},
        {GameInView("league_of_legends", 41, now), "{}", false},
    };
    for (const auto& [before, changes, is_stable] : cases)
        EXPECT_EQ(context(before, changes)["identityStable"], Json(is_stable)) << changes;
    EXPECT_EQ(context(seen, "{}")["gameKey"], Json("league_of_legends"));
    EXPECT_EQ(build_visual_evidence_snapshot(now, {}, {})["sourceContext"]["gameKey"], Json("generic"));
}

TEST(CompanionEvidence, StandsWhateverASourceSays) {
    // The seed is fixed and the standard defines this generator exactly, so a failing round comes
    // again on the next run. Each round makes one to three changes to both inputs.
    std::minstd_rand chance(54);
    for (int i = 0; i < 3000; ++i) {
        Json strange = panel(), told = record("ostrel_sidecar", "ready", R"({"facts": [1]})");
        for (auto changes = 1 + chance() % 3; changes > 0; --changes) disturb(strange, chance), disturb(told, chance);
        Json evidence = mayhem_ocr_visual_evidence(strange, now);
        EXPECT_FALSE(mayhem_ocr_source_health(strange, now).is_null());
        // told may be damaged in any way, so no particular result can be expected; the call only
        // has to return.
        static_cast<void>(build_visual_evidence_health_snapshot(now, {told}));
        // The evidence was built by our own function and names its source however bad the panel
        // was, so the list can't be empty even if told is thrown out.
        EXPECT_FALSE(build_visual_evidence_snapshot(now, {}, {std::move(evidence), told})["sources"].empty());
    }
}

}
}
