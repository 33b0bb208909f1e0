#include "commands/postgame/request/upload_payload.hpp"
#include <algorithm>
#include "base/core/env_flags.hpp"
#include "base/core/native_texts.hpp"
#include "base/game/match_fields.hpp"
#include "base/game/timeline/match_timeline.hpp"
#include "commands/postgame/payload/minimap_budget.hpp"
#include "commands/postgame/payload/native_build.hpp"
#include "commands/postgame/payload/payload_checks.hpp"
#include "commands/postgame/payload/recording_supplements.hpp"
#include "commands/postgame/records/client_records.hpp"
#include "commands/postgame/records/position_evidence.hpp"
#include "commands/postgame/records/timeline_records.hpp"
#include "commands/postgame/scenes/scene_manifest.hpp"
#include "services/recording/lookup/recorded_samples.hpp"
#include "services/recording/match_state/review_samples.hpp"
#include "services/settings/account_identity.hpp"

namespace tarnivel::commands {

namespace {

constexpr const char* samples_key = "match_state_samples_v1";
constexpr const char* manifest_key = "postgame_scene_manifest_v1";

std::size_t minimap_budget() { return env_switch_or_on("TARNIVEL_LARGE_UPLOADS_ENABLED") ? 12 << 20 : 3 << 20; }

bool is_settlement_only(const Json& payload) { return payload["core"]["quality"]["settlement_only"].as_bool() == true; }

// The object at the place, to be changed; none where there is no object.
Json* object_at(Json& root, std::initializer_list<std::string_view> path) {
    const Json* known = &root;
    for (const std::string_view key : path) known = &(*known)[key];
    if (!known->is_object()) return nullptr;
    Json* found = &root;
    for (const std::string_view key : path) found = &found->member(key);
    return found;
}

void erase_keys(Json* object, Keys keys) {
    if (object)
        for (const std::string_view key : keys) object->erase(key);
}

void thin_scene_minimaps(Json& manifest) {
    if (!std::as_const(manifest)["scenes"].is_array()) return;
    for (Json& scene : manifest.member("scenes").items()) {
        const auto start = std::as_const(scene)["start"].as_f64(), end = std::as_const(scene)["end"].as_f64();
        Json* minimap = object_at(scene, {"minimap_summary", "user_perspective_minimap"});
        if (minimap && start && end) *minimap = minimap_of_window(*minimap, *start, *end);
    }
}

Json manifest_of(const Json& payload, std::int64_t game_id) {
    const Json& own = payload[manifest_key];
    return own.is_object()
               ? own
               : Json::object({{"schemaVersion", manifest_key}, {"gameId", game_id}, {"scenes", Json::array()}});
}

// A page has kept the payload for long, or put it together by itself.
void renew_recorded_evidence(const bridge::ServiceContext& context, Json& payload, std::int64_t game_id) {
    const std::vector<Json> samples = recording::live_client_samples_for_game(game_id, most_live_samples);
    attach_coach_context(payload, context.bridge);
    attach_coordinate_evidence(payload, game_id, samples);
    thin_minimap_timeline(payload, minimap_budget());
    Json manifest = manifest_of(payload, game_id);
    thin_scene_minimaps(manifest);
    attach_decision_context(payload, game_id, manifest, samples);
    attach_evidence_bundle(payload, game_id, manifest);
    payload.set(manifest_key, scenes_for_service(std::move(manifest)));
}

// Of each five minutes the last moment before they are over
Json gold_milestones(const Json& trend) {
    constexpr int marks = 5, mark_seconds = 300, closest = 60;
    Json milestones = Json::array();
    for (int mark = mark_seconds; mark <= marks * mark_seconds; mark += mark_seconds) {
        const Json* last = nullptr;
        for (const Json& sample : trend.items())
            if (const auto time = sample["t"].as_f64(); time && *time > mark - closest && *time <= mark) last = &sample;
        if (last) milestones.push(*last);
    }
    return milestones;
}

void drop_detailed_trends(Json& payload) {
    Json milestones = gold_milestones(std::as_const(payload)["postgame_gold_trend"]);
    if (!std::as_const(milestones).empty()) payload.set("postgame_gold_milestones", std::move(milestones));
    erase_keys(&payload, {"postgame_gold_trend", "postgame_win_trend"});
    if (!std::as_const(payload)["core"]["timeline"].is_array()) return;
    for (Json& event : payload.member("core").member("timeline").items())
        if (Json* raw = object_at(event, {"raw"})) raw->erase("position");
}

}

bool payload_matches_request(const ReviewRequestContext& request, const Json& payload) {
    const Json& binding = payload["focusIdentityBindingV1"];
    const auto is_absent_or = [](const Json& object, const char* key, auto test) {
        const Json* value = object.find(key);
        return !value || test(*value);
    };
    const auto is_account = [&](const Json& value) { return value.as_text() == request.account(); };
    const auto is_game = [&](const Json& value) { return timeline_json_int(value) == request.game_id(); };
    bool names_game = true;
    for (const Json* place : {&payload["core"]["match"], &payload["meta"], &payload})
        for (const char* key : {"game_id", "gameId"}) names_game &= is_absent_or(*place, key, is_game);
    return names_game && request.is_for(payload_game_id(payload), json_trimmed_string(binding["puuid"])) &&
           binding["bound"].as_bool() == true && json_trimmed_string(binding["bindingReason"]) == "puuid_exact" &&
           is_absent_or(payload, "accountKey", is_account) && is_absent_or(binding, "accountKey", is_account);
}

void prepare_payload_for_review(const bridge::ServiceContext& context, Json& payload, const UploadPurpose& purpose) {
    payload.erase(samples_key);
    if (is_settlement_only(payload)) {
        clear_position_candidates(payload);
        take_minimap_backfills(payload);
        return;
    }
    if (!purpose.is_own) renew_recorded_evidence(context, payload, purpose.game_id);
    const MatchRecordings recordings(purpose.game_id);
    if (purpose.is_deep)
        attach_client_records(payload, recordings);
    else
        clear_client_records(payload);
    attach_position_candidates(payload, recordings, purpose.is_deep);
}

bool fit_payload_to_budget(Json& payload, std::int64_t game_id, std::size_t budget) {
    std::size_t size = 0;
    const auto fits = [&] { return (size = fit_minimap_timeline(payload, budget)) <= budget; };
    payload.erase(samples_key);
    drop_detailed_trends(payload);
    if (is_settlement_only(payload)) return fits();
    thin_minimap_timeline(payload, std::min(budget, minimap_budget()));
    if (Json* manifest = object_at(payload, {manifest_key})) {
        manifest->erase("trend");
        thin_scene_minimaps(*manifest);
    }
    if (!fits()) {
        clear_client_records(payload);
        if (!fits()) {
            const Json* timeline = coach_timeline_of(payload);
            if (!timeline || !timeline->contains("positionCandidatesV1")) return false;
            clear_position_candidates(payload);
            omit_position_candidates(payload, "payload_budget");
            if (!fits()) return false;
        }
    }
    recording::add_match_state_samples(payload, game_id, budget - size);
    return true;
}

Json payload_too_large_failure(std::string_view locale) {
    return Json::object({{"success", false},
                         {"status", 413},
                         {"error_code", "POSTGAME_PAYLOAD_TOO_LARGE"},
                         {"error", native_text(locale, "review.too_large")}});
}

Json prepare_upload_payload(Json payload, std::string_view account, std::size_t budget, std::int64_t now_ms) {
    const std::int64_t game_id = payload_game_id(payload);
    if (game_id < 1) return Json::object({{"success", false}, {"error", "invalid_postgame_payload"}});
    if (json_trimmed_string(std::as_const(payload)["accountKey"]) != account) return account_binding_changed_result();
    take_native_build_stamp(payload, {.game_id = game_id, .account = account, .now_ms = now_ms});
    if (!is_settlement_only(payload)) attach_position_candidates(payload, MatchRecordings(game_id), true);
    take_minimap_backfills(payload);
    if (!fit_payload_to_budget(payload, game_id, budget)) return payload_too_large_failure("zh-CN");
    return Json::object({{"success", true}, {"payload", std::move(payload)}});
}

}
