#include "services/rooms/share_room/reference_records.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/numbers.hpp"
#include "base/core/patterns.hpp"
#include "services/rooms/share_room/public_values.hpp"

namespace tarnivel::rooms {

namespace {

// A figure that the service knows to be missing is told as null.
void copy_nulls(Json& record, const Json& source, Keys keys) {
    for (const std::string_view key : keys)
        if (const Json* value = source.find(key); value && value->is_null()) record.set(key, {});
}

void add_provenance(Json& record, const Json& source, Words bases) {
    constexpr std::uint64_t most_samples = 1'000'000'000;
    if (source["sample_count"].as_u64().value_or(most_samples + 1) <= most_samples)
        record.set("sample_count", source["sample_count"]);
    copy_nulls(record, source, {"sample_count"});
    if (one_of(source["reference_basis"], bases)) record.set("reference_basis", source["reference_basis"]);
    if (source["data_context"].is_object()) record.set("data_context", data_context_record(source["data_context"]));
    if (const auto verified = source["scope_verified"].as_bool()) record.set("scope_verified", *verified);
}

struct Metric {
    std::string_view key;
    double most;
    const Pattern* text = nullptr;  // the form of a metric that may be written as a text
};

bool is_metric_text(const Metric& metric, std::string_view text) {
    constexpr std::size_t longest = 32;
    if (!metric.text || text.size() > longest) return false;
    const auto parts = metric.text->match(text);
    return !parts.empty() && parse_f64(parts[1]).value_or(metric.most + 1) <= metric.most;
}

Json metrics_record(const Json& metrics) {
    static const Pattern ratio(R"(^(\d{1,3}(?:\.\d{1,3})?)\s*:\s*1$)"), minutes(R"(^(\d{1,3})'[0-5]\d"?$)");
    static const Metric known[] = {{"matchup_win_rate", 100},
                                   {"lane_kill_rate", 100},
                                   {"kda_score", 100, &ratio},
                                   {"kill_participation", 100},
                                   {"enemy_kill_participation", 100},
                                   {"damage_dealt", 10'000'000},
                                   {"first_tower_time", 86'400, &minutes}};
    Json record = Json::object();
    for (const Metric& metric : known) {
        const Json& value = metrics[metric.key];
        const auto number = value.as_f64();
        copy_nulls(record, metrics, {metric.key});
        if (number && *number >= 0 && *number <= metric.most) record.set(metric.key, *number);
        if (const std::string_view text = trim(text_of(value)); is_metric_text(metric, text))
            record.set(metric.key, text);
    }
    return record;
}

Json historical_reference_record(const Json& reference) {
    Json record = Json::object({{"metrics", metrics_record(reference["metrics"])}});
    add_provenance(record, reference, {"detail_reference", "historical_ranked"});
    return record;
}

Json badge_of(const Json& value) { return one_of(value, {"MVP", "SVP"}) ? value : Json(); }

Json match_impact_record(const Json& impact) {
    constexpr std::string_view version = "tarnivel_match_impact_v1";
    const auto score = read_number(impact["score"]), confidence = read_number(impact["confidence"]);
    if (!score || !confidence || impact["scoreVersion"].as_text() != version) return {};
    return Json::object({{"score", to_tenths(std::clamp(*score, 0.0, 100.0))},
                         {"badge", badge_of(impact["badge"])},
                         {"confidence", to_hundredths(std::clamp(*confidence, 0.0, 1.0))},
                         {"scoreVersion", version}});
}

Json recent_game_entry(const Json& game) {
    const auto count = [&](const char* key) { return std::max<std::int64_t>(lenient_i64(game[key]), 0); };
    Json entry = Json::object({{"win", game["win"].as_bool()},
                               {"kills", count("kills")},
                               {"deaths", count("deaths")},
                               {"assists", count("assists")},
                               {"championId", clamped(game["championId"], last_champion_id)},
                               {"position", lenient_text(game["position"])}});
    set_present(entry, "badge", badge_of(game["badge"].is_text() ? game["badge"] : game["matchImpact"]["badge"]));
    return entry;
}

}

Json data_context_record(const Json& context) {
    static const Pattern file_digest("^[0-9A-Fa-f]{64}$"), web_address("^https?://");
    Json record = Json::object();
    for (const std::string_view key :
         {"patch", "region", "tier_filter", "source", "source_file_sha256", "bundle_id", "file_bundle_id", "profile",
          "ranked_base_revision", "refreshed_at", "observed_at", "metrics_basis", "url"}) {
        const std::string_view text = text_of(context[key]);
        copy_nulls(record, context, {key});
        if (!context[key].is_text() || (key == "source_file_sha256" && !file_digest.is_in(text)) ||
            (key == "url" && !web_address.is_in(text)))
            continue;
        record.set(key, first_characters(text, key == "url" ? 512 : 160));
    }
    return record;
}

Json lane_forecast_entry(const Json& lane) {
    Json entry = public_members(lane, {"id", "role", "my_hero", "enemy_hero", "my_key", "enemy_key", "lkr",
                                       "matchup_wr", "jungle_matchup_score", "lane_state", "risk", "data_available"});
    copy_nulls(entry, lane, {"lkr", "matchup_wr", "jungle_matchup_score", "risk"});
    add_provenance(entry, lane, {"current_ranked", "detail_reference", "historical_ranked"});
    if (const Json& reference = lane["historical_reference"]; reference.is_object())
        entry.set("historical_reference", historical_reference_record(reference));
    return entry;
}

Json recent_game_entries(const Json& games) {
    Json entries = Json::array();
    for (const Json& game : first_items(games, 10)) entries.push(recent_game_entry(game));
    if (!entries.empty()) set_present(entries.item(0), "matchImpact", match_impact_record(games[0]["matchImpact"]));
    return entries;
}

}
