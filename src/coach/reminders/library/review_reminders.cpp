/*
 * Makes the record that a reminder saved from a review has started in a later match. Notices and
 * sounds each find their rule among the enabled ones in the playback, then share started_record,
 * which looks for the review source by logical id. Whatever doesn't fit gives null instead of an
 * error.
 */
#include "coach/reminders/library/review_reminders.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "coach/reminders/library/session_progress.hpp"

namespace tarnivel::coach {

namespace {

// The pointer leads into `rules`, so it holds only while that list lives unchanged.
template <class Test>
const Json* first_rule_on(const Json& rules, Test test) {
    const auto found = std::ranges::find_if(
        rules.items(), [&](const Json& rule) { return rule["enabled"].as_bool() == true && test(rule); });
    return found == rules.items().end() ? nullptr : &*found;
}

// Null for a rule that comes from no review, or from one of this very match
Json started_record(const ReviewPlayback& playback, std::string_view rule_id, std::string_view start,
                    std::string_view output) {
    const auto source = std::ranges::find(playback.sources, rule_id, &ReviewSource::rule_id);
    if (source == playback.sources.end() || source->game_id == playback.game_id) return {};
    // With the time 5000, receipt "r1" and fire "f1" the startId is "5000:r1:f1".
    return Json::object({{"schemaVersion", "review_reminder_started_v1"},
                         {"ruleId", rule_id},
                         {"sourceGameId", source->game_id},
                         {"fireId", playback.fire_id},
                         {"startId", fmt::format("{}:{}:{}", playback.now_ms, start, playback.fire_id)},
                         {"outputMode", output},
                         {"gameTime", playback.game_time},
                         {"clockBasis", "sample_extrapolation_unverified"},
                         {"hearingVerified", false}});
}

}

Json review_notice_started_record(const ReviewPlayback& playback, const Json& card, const Json& receipt) {
    const Json& notice = notice_decision(card);
    const auto rule_id = notice["ruleId"].as_text(), version = notice["ruleVersion"].as_text();
    const std::string_view receipt_id = text_of(receipt["receiptId"]);
    // The receipt must tell of a start in this very match, and the notice must belong to this very
    // firing.
    if (playback.game_id.empty() || receipt["gameId"].as_text() != playback.game_id ||
        text_of(receipt["phase"]) != "started" || notice["fireId"].as_text() != playback.fire_id || !rule_id ||
        !version || receipt_id.empty())
        return {};
    // The rule's whole text serves as its version, so a rule that was edited after the notice was
    // made no longer matches.
    const Json* rule = first_rule_on(playback.rules, [&](const Json& each) {
        return each["id"].as_text() == rule_id && each.to_text() == *version;
    });
    if (!rule) return {};
    // A rule without a logical id goes by its own. A notice may leave the logical id out, but one
    // that names another is dropped.
    const std::string_view logical_id = (*rule)["_logicalRuleId"].as_text().value_or(*rule_id);
    if (const auto named = notice["logicalRuleId"].as_text(); named && named != logical_id) return {};
    const Json& mode = receipt["playbackMode"];
    // A mode that isn't listed still gives a record, marked "unknown".
    return started_record(playback, logical_id, receipt_id,
                          one_of(mode, {"caption_only", "audio", "sound"}) ? text_of(mode) : "unknown");
}

Json review_sound_started_record(const ReviewPlayback& playback, std::string_view rule_id, std::string_view sound) {
    if (playback.fire_id.empty() || rule_id.empty() || playback.game_id.empty() || sound.empty()) return {};
    // Either id will do, but the sound must match as well, which tells apart branches that share a
    // logical id and differ in sound.
    const Json* rule = first_rule_on(playback.rules, [&](const Json& each) {
        return (each["id"].as_text() == rule_id || each["_logicalRuleId"].as_text() == rule_id) &&
               each["sound"].as_text() == sound;
    });
    if (!rule) return {};
    return started_record(playback, (*rule)["_logicalRuleId"].as_text().value_or(rule_id),
                          "sound:" + std::string(sound), "sound");
}

}
