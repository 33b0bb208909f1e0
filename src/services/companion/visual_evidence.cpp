#include "services/companion/visual_evidence.hpp"
#include <algorithm>
#include <set>
#include "base/core/text.hpp"
#include "services/companion/patch_fields.hpp"
#include "services/evidence/visual_source_health.hpp"
#include "services/sidecar/runtime_state.hpp"

namespace tarnivel::companion {

namespace {

constexpr std::string_view evidence_schema = "tarnivel_visual_evidence_v1",
                           health_schema = "tarnivel_visual_evidence_source_health_v1";

std::optional<std::uint64_t> observed_at(const Json& record) {
    return first_of({{record, {"observedAtMs", "observed_at_ms"}}}, [](const Json& value) { return value.as_u64(); });
}

// The records that count, and what they say together
class Gathered {
public:
    bool is_full() const { return records_.size() == most_records; }
    void add(Json record, bool is_usable) {
        const std::string_view status = text_of(std::as_const(record)["availability"]["status"]);
        const bool is_ready = status == "ready" && is_usable;
        any_ready_ |= is_ready;
        any_degraded_ |= status == "degraded";
        any_impaired_ |= status == "degraded" || (status == "ready" && !is_usable);
        sources_.emplace(trim(text_of(std::as_const(record)["source"])));
        records_.push_back(std::move(record));
    }

    std::string_view best_status() const { return any_ready_ ? "ready" : any_degraded_ ? "degraded" : at_worst(); }
    std::string_view worst_status() const { return any_impaired_ ? "degraded" : any_ready_ ? "ready" : at_worst(); }
    const Json::Items& records() const { return records_; }

    Json to_json(std::string_view schema, std::string_view list, std::string_view status, std::uint64_t now_ms) && {
        return Json::object({{"schemaVersion", schema},
                             {"generatedAtMs", now_ms},
                             {"status", status},
                             {"sourceCount", records_.size()},
                             {"sources", Json::Items(sources_.begin(), sources_.end())},
                             {list, std::move(records_)}});
    }

private:
    static constexpr std::size_t most_records = 8;
    std::string_view at_worst() const { return records_.empty() ? "empty" : "unavailable"; }

    Json::Items records_;
    std::set<std::string> sources_;
    bool any_ready_ = false, any_degraded_ = false, any_impaired_ = false;
};

// What was seen before this process was there belongs to another match.
bool shows_this_game(const Json::Items& records, const GameInView& game) {
    return game.key.empty() || std::ranges::all_of(records, [&](const Json& record) {
               return record["facts"].items().empty() ||
                      (game.first_seen_at_ms && observed_at(record).value_or(0) >= *game.first_seen_at_ms);
           });
}

Json source_context(const EvidenceContext& context, const Json::Items& records) {
    const GameInView& game = context.after;
    return Json::object({{"schemaVersion", "tarnivel_companion_visual_evidence_source_context_v1"},
                         {"owner", "game_presence"},
                         {"gameKey", game.key.empty() ? "generic" : game.key},
                         {"gameDetected", !game.key.empty()},
                         {"identityStable", context.before == game && shows_this_game(records, game)},
                         {"presenceUpdatedAtMs", context.presence_updated_at_ms}});
}

// Whether a source works, of any record of it; null when that can't be read.
Json health_of(const Json& record, std::uint64_t now_ms) {
    const Json& availability = record["availability"];
    const std::string_view source = trim(text_of(record["source"])), status = trim(text_of(availability["status"])),
                           own_status = first_nonempty_text(record, {"sourceStatus", "source_status"});
    if (source.empty() || !one_of(status, {"ready", "degraded", "unavailable"})) return {};
    const auto flag = [&](Keys names) {
        return first_of({{availability, names}}, [](const Json& value) { return value.as_bool(); }).value_or(false);
    };
    return evidence::visual_evidence_source_health({
        .source = source,
        .source_status = own_status.empty() ? "unknown" : own_status,
        .status = status,
        .reason = text_of(availability["reason"]),
        .observed_at_ms = observed_at(record),
        .generated_at_ms = now_ms,
        .source_available = flag({"sourceAvailable", "source_available"}),
        .quality_accepted = flag({"qualityAccepted", "quality_accepted"}),
        .usable = flag({"usable"}),
    });
}

bool is_visual_evidence(const Json& record) {
    return first_nonempty_text(record, {"schemaVersion", "schema_version"}) == evidence_schema;
}

}

GameInView game_in_view(const PresenceState& presence) {
    const auto& game = presence.current_process;
    if (!game || game->game_key == "generic") return {};
    const auto known = std::ranges::find_if(presence.processes, [&](const GameProcessRecord& record) {
        return record.process.process_id == game->process_id &&
               ascii_equal(record.process.process_name, game->process_name);
    });
    return {
        .key = game->game_key,
        .process_id = game->process_id,
        .first_seen_at_ms = known == presence.processes.end() ? std::nullopt : std::optional(known->first_seen_at_ms)};
}

Json build_visual_evidence_snapshot(std::uint64_t now_ms, const EvidenceContext& context, Json::Items records) {
    Gathered gathered;
    for (Json& record : records) {
        if (gathered.is_full()) break;
        const Json& read = record;
        if (!is_visual_evidence(read) || trim(text_of(read["source"])).empty()) continue;
        const bool is_usable = read["availability"]["usable"] == Json(true);
        gathered.add(std::move(record), is_usable);
    }
    Json seen_for = source_context(context, gathered.records());
    const std::string_view status = gathered.best_status();
    Json snapshot = std::move(gathered).to_json("tarnivel_companion_visual_evidence_snapshot_v1", "sourceContracts",
                                                status, now_ms);
    snapshot.set("sourceContext", std::move(seen_for));
    snapshot.set("boundaries", Json::object({{"readOnly", true},
                                             {"sourceOwnersRetained", true},
                                             {"rawMediaIncluded", false},
                                             {"taskProgressEligible", false},
                                             {"pollingOwnerAdded", false}}));
    return snapshot;
}

Json build_visual_evidence_health_snapshot(std::uint64_t now_ms, const Json::Items& records) {
    Gathered gathered;
    for (const Json& record : records) {
        if (gathered.is_full()) break;
        Json health = record["schemaVersion"].as_text() == health_schema ? health_of(record, now_ms) : Json();
        if (health.is_null()) continue;
        const Json& availability = std::as_const(health)["availability"];
        const bool is_healthy = std::ranges::all_of(Keys{"sourceAvailable", "qualityAccepted", "usable"},
                                                    [&](auto key) { return availability[key] == Json(true); });
        gathered.add(std::move(health), is_healthy);
    }
    const std::string_view status = gathered.worst_status();
    Json snapshot = std::move(gathered).to_json("tarnivel_companion_visual_evidence_health_snapshot_v1", "sourceHealth",
                                                status, now_ms);
    snapshot.set("boundaries", Json::object({{"readOnly", true},
                                             {"sourceOwnersRetained", true},
                                             {"factsIncluded", false},
                                             {"rawMediaIncluded", false},
                                             {"captureTriggered", false},
                                             {"providerDispatchAllowed", false},
                                             {"pollingOwnerAdded", false}}));
    return snapshot;
}

Json source_health_from_visual_evidence(const Json& evidence, std::uint64_t now_ms) {
    Json health = is_visual_evidence(evidence) ? health_of(evidence, now_ms) : Json();
    if (!health.is_null()) sidecar::copy_observation_identity(health, evidence);
    return health;
}

}
