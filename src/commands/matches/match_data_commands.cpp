#include "commands/matches/match_data_commands.hpp"
#include "base/game/match_fields.hpp"
#include "services/match_store/match_data_start.hpp"
#include "services/match_store/match_index.hpp"
#include "services/match_store/match_overview.hpp"
#include "services/match_store/replay_retention.hpp"
#include "services/match_store/source_snapshots.hpp"
#include "services/recording/recording.hpp"
#include "services/settings/account_identity.hpp"

namespace tarnivel::commands {

namespace {

Result<Json> run_retention(const Scope& scope) {
    TRY(match_store::initialize_match_data_hub(scope));
    Json snapshots = TRY(match_store::prune_source_snapshots());
    Json replays = TRY(match_store::run_replay_artifact_retention());
    Json recordings = recording::run_recording_retention(
        Json::object({{"retentionDays", 30}, {"maxBytes", 20ll << 30}, {"includeTelemetry", true}}));
    return Json::object({{"success", true},
                         {"schemaVersion", "match_data_retention_v1"},
                         {"officialSnapshots", std::move(snapshots)},
                         {"replayArtifacts", std::move(replays)},
                         {"recordingArtifacts", std::move(recordings)},
                         {"protectedOutcomesRemoved", 0}});
}

Json empty_bundle(std::string_view account_key, std::int64_t game_id) {
    return Json::object({{"schemaVersion", match_store::match_overview_schema},
                         {"accountKey", account_key},
                         {"gameId", game_id},
                         {"primarySource", "unavailable"},
                         {"sources", Json::array()},
                         {"coverage", Json::object({{"match", 0.0},
                                                    {"timeline", 0.0},
                                                    {"officialMatchAvailable", false},
                                                    {"officialTimelineAvailable", false}})},
                         {"conflicts", Json::array()},
                         {"cachedAt", nullptr},
                         {"data", nullptr}});
}

Result<Json> evidence_bundle(const Scope& scope, const Json& request) {
    TRY(match_store::initialize_match_data_hub(scope));
    const std::int64_t game_id = match_store::json_record_game_id(request);
    if (game_id < 1) return fail("match evidence bundle requires gameId");
    const std::string account = settings::current_account_key();
    const std::string_view asked = json_trimmed_string(first_present_key(request, {"accountKey", "account_key"}));
    if (!asked.empty() && asked != account) return fail("requested account does not match active Riot account");
    return TRY(match_store::read_match_overview(account, game_id))
    .value_or(empty_bundle(account, game_id));
}

}

void add_match_data_commands(CommandRegistry& registry) {
    registry.add("match_data_storage_status",
                 [](CommandCall& call) { return match_store::initialize_match_data_hub(call.scope); });
    registry.add("match_data_run_retention", [](CommandCall& call) { return run_retention(call.scope); });
    registry.add("match_data_get_evidence_bundle",
                 [](CommandCall& call) { return evidence_bundle(call.scope, call["payload"]); });
}

}
