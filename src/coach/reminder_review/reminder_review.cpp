/*
 * Builds the report on a finished match: the scenes of the official evidence, how many frames show
 * the minimap, and what followed the recommended reminders that were spoken. For each spoken
 * reminder the frames are run through an Aftermath, which gathers allied deaths and the end of the
 * match over the next 20 seconds. What the recording can't settle is given as null, so that zero
 * and false remain real findings. The recommended rule is sent along switched off, and no backtest
 * is run for it.
 */
#include "coach/reminder_review/reminder_review.hpp"
#include <algorithm>
#include <map>
#include <set>
#include "base/core/env_flags.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/live_match.hpp"
#include "coach/reminder_review/minimap_frames.hpp"
#include "coach/reminders/phrases/situation_phrases.hpp"

namespace tarnivel::coach {

namespace {

// push_exit_rule writes this as the rule's origin and followups looks for it, so both must use the
// same value.
constexpr std::string_view recommended = "postgame_recommendation";
constexpr bool recommends = false;  // until it is known that such a reminder helps

// The game's clock as it was guessed when a line began isn't sure enough to judge what followed it.
bool trusts_client_records() { return env_switch_or_on("TARNIVEL_REVIEW_V4_CLIENT_RECORDS"); }

// To leave the enemy's base before its defenders are back
Json push_exit_rule() {
    Json conditions = Json::array();
    for (const char* phrase : {"我存活", "我在对面高地", "我方活着的人比对方多至少1人", "敌方任意一人10秒内复活"}) {
        // The respawn parser is asked first, and the situation parser only for a phrase in which
        // it finds nothing.
        auto condition = parse_respawn_phrase(phrase);
        if (!condition) condition = parse_situation_phrase(phrase);
        if (condition) conditions.push(*std::move(condition));
    }
    return Json::object({{"id", "postgame-push-exit"},
                         {"name", "对面快复活时留意撤离"},
                         {"text", "对面快复活了，拆不完就撤"},
                         {"enabled", recommends},
                         {"cooldownSec", 30},
                         {"delaySec", 0},
                         {"op", "and"},
                         {"conditions", std::move(conditions)},
                         {"origin", recommended}});
}

// Who died and how the match ended in the 20 seconds after a moment
class Aftermath {
public:
    explicit Aftermath(double from) : from_(from) {}

    void add(const ReviewFrame& frame) {
        // Every frame tells all that has happened until then.
        if (frame.game_time <= from_ || seen_until_ >= from_ + length) return;
        // Frames up to the moment were skipped above, and so are those after the 20 seconds have
        // been seen in full. From 600 on, a frame at 622 that tells events is the last one read.
        const LiveMatch match = read_live_match(frame.snapshot);
        // Without the own team no victim can be called an ally, and the frame must not count as
        // seen either.
        if (match.own_team == Team::unknown) return;
        // The start is excluded and the end included: from 600, a death at 600 is left out and one
        // at 620 counts. Events may lie at most 0.01 seconds past the frame that tells them.
        for (const LiveEvent& event : match.events)
            if (event.time > from_ && event.time <= std::min(from_ + length, frame.game_time + 0.01)) add(event, match);
        // A frame without a list of events mustn't extend the seen time, or its silence would pass
        // for "nobody died".
        if (match.tells_events) seen_until_ = std::max(seen_until_, frame.game_time);
    }

    Json json(bool is_complete) const {
        // Only a complete match, watched to the end of the 20 seconds, allows a statement that
        // something did not happen. With the client records switch on, that is never given.
        const bool is_seen = is_complete && !trusts_client_records() && seen_until_ >= from_ + length;
        // An exact number needs every victim's side to be known. One sure allied death and one
        // doubtful one give null here, 1 as confirmed and null for lostTwo, whereas two sure
        // deaths make lostTwo true whatever else is missing.
        const Json count = is_seen && doubtful_.empty() ? Json(dead_.size()) : Json();
        const Json lost_two = dead_.size() >= 2 ? Json(true) : is_seen && doubtful_.empty() ? Json(false) : Json();
        // False covers two cases: the match was lost, or it was watched throughout and didn't end
        // within the 20 seconds. An end with an unreadable result gives null.
        const Json victory = end_ ? Json(end_->second) : is_seen ? Json(false) : Json();
        return Json::object({{"alliedDeaths", count},
                             {"confirmedAlliedDeaths", dead_.size()},
                             {"lostTwo", lost_two},
                             {"ownVictory", victory}});
    }

private:
    static constexpr double length = 20;

    void add(const LiveEvent& event, const LiveMatch& match) {
        // Later frames repeat the same event, so only an earlier end replaces the one already
        // held.
        if (event.kind == LiveEvent::Kind::game_end && (!end_ || event.time < end_->first)) {
            const std::string result = ascii_lower(text_of((*event.record)["Result"]));
            const bool is_lost = result == "lose" || result == "loss";
            end_ = {event.time, result == "win" ? std::optional(true) : is_lost ? std::optional(false) : std::nullopt};
        }
        if (event.kind != LiveEvent::Kind::champion_kill) return;
        // Sets absorb the repeats from frame to frame. An ally counts once, by place, even if he
        // dies twice within the 20 seconds; this needs places that stay the same throughout the
        // recording. Enemy deaths are ignored.
        const LivePlayer* victim = match.at(event.victim);
        if (victim && match.is_ally(*victim))
            dead_.insert(victim->place);
        else if (!victim || !match.is_enemy(*victim))
            doubtful_.emplace(event.time, event.victim_name);
    }

    const double from_;
    // The latest game time up to which events are known.
    double seen_until_ = 0;
    std::set<std::size_t> dead_;                         // allies, by their places
    std::set<std::pair<double, std::string>> doubtful_;  // deaths of whom nobody can say whose they were
    // When the match ended and whether it was won; the inner value is empty if the result can't be
    // read.
    std::optional<std::pair<double, std::optional<bool>>> end_;
};

Json start_record(const ReviewedMatch& match, const Json& start) {
    Json record = Json::object({{"startId", start["startId"]}, {"gameTime", nullptr}, {"outcome", nullptr}});
    // With the switch on, the time and outcome stay null and the record says why. A start without
    // a numeric time keeps both null too, but without that mark.
    if (trusts_client_records()) {
        record.set("clockUnverified", true);
    } else if (const auto time = start["gameTime"].as_f64()) {
        record.set("gameTime", *time);
        record.set("outcome", outcome_of_moment(match, *time));
    }
    return record;
}

// How the recommended reminders did that the player has taken over
Json followups(const ReviewedMatch& match, std::vector<Json> rules) {
    // Keyed by startId, so a start recorded twice counts once and the first is kept. The pointers
    // lead into match.reminder_starts.
    std::map<std::string_view, const Json*> starts;
    for (const Json& start : match.reminder_starts)
        if (start["validated"].as_bool() == true && text_of(start["rule"]["origin"]) == recommended &&
            start["startId"].is_text())
            starts.emplace(text_of(start["startId"]), &start);
    for (const auto& [id, start] : starts) {
        // A rule that is no longer in the list is taken from the copy stored with its start, so
        // its starts are still summarised. `rules` was passed by value, so the caller's list
        // doesn't change.
        const Json& rule = (*start)["rule"];
        if (std::ranges::none_of(rules, [&](const Json& known) { return known["id"] == rule["id"]; }))
            rules.push_back(rule);
    }
    Json summaries = Json::array();
    for (const Json& rule : rules) {
        if (text_of(rule["origin"]) != recommended) continue;
        Json heard = Json::array();
        // Of five starts with two spoken and one shown as a caption, the remaining two are
        // reported as unknown output.
        std::size_t shown = 0, all = 0;
        for (const auto& [id, start] : starts) {
            if ((*start)["ruleId"] != rule["id"]) continue;
            ++all;
            shown += text_of((*start)["outputMode"]) == "caption_only";
            if (text_of((*start)["outputMode"]) == "audio") heard.push(start_record(match, *start));
        }
        // Taken before `heard` is moved into the summary.
        const std::size_t spoken = heard.size();
        summaries.push(Json::object({{"ruleId", rule["id"]},
                                     {"text", rule["text"]},
                                     {"startedCount", spoken},
                                     {"captionOnlyCount", shown},
                                     {"unknownOutputCount", all - shown - spoken},
                                     {"starts", std::move(heard)},
                                     {"hearingVerified", false}}));
    }
    return summaries;
}

}

// Frames are added in the order of the recording, which Aftermath needs because it stops once it
// has seen enough. An incomplete match can still confirm deaths, but not their absence.
Json outcome_of_moment(const ReviewedMatch& match, double game_time) {
    Aftermath aftermath(game_time);
    for (const ReviewFrame& frame : match.frames) aftermath.add(frame);
    return aftermath.json(match.complete);
}

Json build_reminder_review(const ReviewedMatch& match, std::string_view account, const OfficialRecord& record,
                           const std::vector<Json>& rules) {
    const Json evidence = build_official_evidence(match, account, record);
    const auto sights = std::ranges::count_if(match.frames, shows_minimap);
    // A rule that is off never fires, so there is nothing to play again.
    static_assert(!recommends);
    // No reason is given if a single frame shows the minimap. Otherwise it separates a match
    // without frames from one whose frames lack the map.
    const Json reason = sights ? Json() : Json(match.frames.empty() ? "no_recording" : "recording_inputs_unavailable");
    // `backtest` is an empty list where a replay would have been possible and null where it
    // wouldn't, in step with backtestAvailable.
    return Json::object({{"schemaVersion", "coach_reminder_postgame_v1"},
                         {"gameId", match.game_id},
                         {"complete", match.complete},
                         {"visualFrames", sights},
                         {"sceneCount", evidence["candidates"].size()},
                         {"scenes", evidence["candidates"]},
                         {"occurrences", evidence["occurrences"]},
                         {"officialDetection", evidence},
                         {"researchMode", false},
                         {"featureEnabled", recommends},
                         {"sourceRows", match.rows},
                         {"skippedModeRows", match.useless_rows},
                         {"officialOnlyFrames", 0},
                         {"backtest", sights ? Json::array() : Json()},
                         {"backtestAvailable", sights > 0},
                         {"backtestUnavailableReason", reason},
                         {"rule", push_exit_rule()},
                         {"followups", followups(match, rules)}});
}

}
