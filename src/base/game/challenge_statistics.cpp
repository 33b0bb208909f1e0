/*
 * Looks up challenge metrics in participant data and builds a summary of them. The lookups search
 * several places field by field and take the first hit, while the summary settles on one source
 * for everything it reports, so that its paths and authority hold for all of its records. A
 * catalogue from the resources decides which fields are considered and how they are grouped.
 */
#include "base/game/challenge_statistics.hpp"
#include "base/core/resources.hpp"

namespace tarnivel {

namespace {

const Json& catalogue() {
    // Loaded at the first call and shared from then on, so references into it stay valid.
    static const Json document = json_resource("game/challenge_statistics.json");
    return document;
}

// Tries the statistics, then the participant itself, then the challenge places. A value that isn't
// a finite number in the first two doesn't end the search.
std::optional<double> participant_metric(const Json& participant, std::string_view key) {
    if (auto number = json_finite_f64(statistics_of(participant)[key])) return number;
    if (auto number = json_finite_f64(participant[key])) return number;
    // Here the first place that has the key decides; if its value isn't a finite number, later
    // places aren't tried.
    const Json* challenge = find_challenge_value(participant, key);
    return challenge ? json_finite_f64(*challenge) : std::nullopt;
}

// --- The summary ---

struct Source {
    // Points into the JSON given to select_source, which must outlive this. The defaults describe
    // the case without any source.
    const Json* statistics = nullptr;
    std::string_view path;  // what the summary calls it
    std::string_view kind = "challenge_stats_unavailable";
    std::string_view authority = "no_challenge_stats_payload";
    std::string_view reason = "trusted_challenge_stats_missing";
};

Source select_source(const Json& participant, const Json& known_statistics) {
    constexpr std::string_view ours = "tarnivel_normalized_challenge_stats";
    constexpr std::string_view by_us = "official_postgame_aggregate_normalized_by_tarnivel";
    const Json& stats = participant["stats"];
    // In order of preference: the statistics handed in, then the participant's normalised ones,
    // then the raw challenges.
    const Source candidates[] = {
        {&known_statistics, "match_history.challengeStats", ours, by_us,
         "tarnivel_match_history_challenge_stats_present"},
        {&participant["challengeStats"], "participant.challengeStats", ours, by_us,
         "tarnivel_participant_challenge_stats_present"},
        {&stats["challengeStats"], "participant.stats.challengeStats", ours, by_us,
         "tarnivel_participant_stats_challenge_stats_present"},
        {&stats["challenges"], "participant.stats.challenges", "riot_participant_stats_challenges",
         "official_postgame_aggregate_raw_riot", "raw_participant_stats_challenges_present"},
    };
    // An empty object is passed over, so it can't hide a filled one further down.
    for (const Source& candidate : candidates)
        if (candidate.statistics->is_object() && !candidate.statistics->empty()) return candidate;
    return {};
}

// Integers other than 0 are true, so 2 is; text is compared without regard to case or outer
// spaces, so " Yes " is true and "maybe" gives nothing.
std::optional<bool> json_tristate_flag(const Json& value) {
    if (auto flag = value.as_bool()) return flag;
    if (value.is_integer()) return value.as_f64() != 0;
    const std::string text = ascii_lower(json_trimmed_string(value));
    if (one_of(text, {"1", "true", "yes"})) return true;
    if (one_of(text, {"0", "false", "no"})) return false;
    return {};
}

// What the source says about a field of the catalogue; nothing when it says nothing.
std::optional<Json> reported(const Source& source, const Json& field, bool may_be_flag) {
    const std::string_view name = text_of(field["rawField"]);
    const Json* value = source.statistics ? source.statistics->find(name) : nullptr;
    if (!value) return {};
    // Starts from a copy of the catalogue's entry, so its descriptive members reach the summary
    // along with the value.
    Json record = field;
    record.set("rawValue", *value);
    record.set("sourcePath", fmt::format("{}.{}", source.path, name));
    if (const auto number = json_finite_f64(*value)) record.set("numericValue", *number);
    // A plain count of 1 would also read as true, so the flag is stored just where the caller
    // allows it. A flag field holding 1 gets both numericValue and flagValue.
    if (const auto flag = json_tristate_flag(*value); flag && may_be_flag) record.set("flagValue", *flag);
    return record;
}

Json first_non_null_value(JsonValues values) {
    // Only null is skipped; 0, false and empty text count as found.
    for (const Json& value : values)
        if (!value.is_null()) return value;
    return {};
}

// What focus says wins over the participant, and that over its statistics. For the role, both
// teamPosition values are tried before individualPosition.
Json focus_record(std::int64_t game_id, const Json& focus, const Json& participant) {
    const Json& stats = statistics_of(participant);
    const auto id = [&](std::string_view key) {
        return first_non_null_value({focus[key], participant[key], stats[key]});
    };
    return Json::object({
        {"championId", id("championId")},
        {"championKey", first_non_null_value({focus["championKey"], focus["championName"], participant["championName"],
                                              stats["championName"]})},
        {"game", game_id},
        {"participantId", id("participantId")},
        {"role", first_non_null_value({focus["role"], participant["teamPosition"], stats["teamPosition"],
                                       participant["individualPosition"], stats["individualPosition"]})},
    });
}

}

// Falls back to the participant for data that keeps its numbers at the top level. The result
// refers into the argument, so it must not outlive it.
const Json& statistics_of(const Json& participant) {
    const Json& stats = participant["stats"];
    return stats.is_object() ? stats : participant;
}

// The order of the places is the order of preference, and having the key is what counts, whatever
// its value.
const Json* find_challenge_value(const Json& participant, std::string_view key) {
    const Json& stats = statistics_of(participant);
    for (const Json& place :
         JsonValues{participant["challengeStats"], participant["challenge_stats"], stats["challengeStats"],
                    stats["challenge_stats"], stats["challenges"], participant["challenges"]})
        if (const Json* found = place.find(key)) return found;
    return nullptr;
}

// Keys are in order of preference: the first is looked for in all places before the second is
// tried.
std::optional<double> first_participant_metric(const Json& participant, Keys keys) {
    for (std::string_view key : keys)
        if (auto number = participant_metric(participant, key)) return number;
    return {};
}

Json build_challenge_stats(const Json& participant) {
    Json statistics;
    // The entries of "fields" are plain names, unlike the objects in "groups". Names without a
    // finite number are left out rather than set to zero.
    for (const Json& field : catalogue()["fields"].items())
        if (auto number = participant_metric(participant, text_of(field))) statistics.set(text_of(field), *number);
    return statistics;
}

Json challenge_summary(std::int64_t game_id, const Json& focus, const Json& participant, const Json& known_statistics) {
    // Chosen once, so records from different payloads don't mix.
    const Source source = select_source(participant, known_statistics);
    Json groups = Json::array(), context = Json::array();
    std::size_t metric_count = 0;
    for (const Json& group : catalogue()["groups"].items()) {
        Json metrics = Json::array();
        for (const Json& metric : group["metrics"].items())
            if (auto record = reported(source, metric, metric["valueKind"] == "flag")) metrics.push(std::move(*record));
        // Groups for which the source reports nothing don't appear at all.
        if (metrics.empty()) continue;
        // Counted before the metrics are moved away; context fields further down don't add to it.
        metric_count += metrics.size();
        Json found =
            Json::object({{"groupId", group["groupId"]}, {"label", group["label"]}, {"roleFit", group["roleFit"]}});
        found.set("metrics", std::move(metrics));
        groups.push(std::move(found));
    }
    for (const Json& field : catalogue()["contextFields"].items()) {
        // Context fields may carry a flag whatever their kind, and are marked so that they can be
        // told from metrics.
        auto record = reported(source, field, true);
        if (!record) continue;
        record->set("claimPolicy", "context_only");
        context.push(std::move(*record));
    }

    const Json path = source.statistics ? Json(source.path) : Json();
    // A copy, since the catalogue is shared and constant.
    Json missing = catalogue()["missingPolicy"];
    missing.set("challengePayloadPresent", source.statistics != nullptr);
    missing.set("reason", source.reason);
    missing.set("selectedPath", path);
    // Evaluated before both arrays are moved into the result. It can be false although a payload
    // is present, namely when that payload has none of the catalogue's fields.
    const bool available = !groups.empty() || !context.empty();
    return Json::object({
        {"available", available},
        {"claimPolicy", catalogue()["claimPolicy"]},
        {"contextFlags", std::move(context)},
        {"focus", focus_record(game_id, focus, participant)},
        {"groups", std::move(groups)},
        {"metricCount", metric_count},
        {"metricPolicy", catalogue()["metricPolicy"]},
        {"missingPolicy", std::move(missing)},
        {"rawFieldAllowlistCount", catalogue()["fields"].size()},
        {"schemaVersion", "challenge_summary_v1"},
        {"sourceAuthority", source.authority},
        {"sourceKind", source.kind},
        {"sourcePathRoot", path},
    });
}

}
