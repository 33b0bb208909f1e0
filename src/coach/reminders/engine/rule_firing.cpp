/*
 * Carries out the firing of one rule that holds. fire_rule builds a Fire, and run() leads it
 * through fixed steps: see whether others have said it, start the cooldown, deliver, complete the
 * new notice, and wait for a receipt. The steps share the state of the match and the list of
 * notices, and they tell what a delivery has done by how far a list has grown, so their order
 * matters. A redelivery takes the same path but skips most of the accounting.
 */
#include "coach/reminders/engine/rule_firing.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/condition_kinds.hpp"
#include "coach/jungle/jungle_call.hpp"
#include "coach/reminders/engine/capsule.hpp"
#include "coach/reminders/engine/custom_notices.hpp"
#include "coach/reminders/engine/delivery_limits.hpp"
#include "coach/reminders/engine/notice_record.hpp"
#include "coach/reminders/engine/spoken_lines.hpp"
#include "coach/reminders/engine/state.hpp"
#include "coach/reminders/engine/suppression.hpp"
#include "coach/reminders/packs/official_packs.hpp"
#include "coach/reminders/rules/condition_fields.hpp"
#include "coach/reminders/rules/rule_check.hpp"
#include "coach/reminders/rules/rule_scope.hpp"

namespace tarnivel::coach {

namespace {

// After lines at 0, 45, 90 and 135 s, one at 180 s stays silent although it keeps the gap; there
// is room again once the first is more than 300 s old.
constexpr std::uint64_t teaching_gap_ms = 45'000, teaching_window_ms = 300'000;
constexpr std::size_t most_teaching_lines = 4;

// Lines that a player has taken over from a text about the beginning of a match
bool is_imported_opening_teaching_rule(const Json& rule) {
    // all_of is true for an empty list, so a rule without conditions has to be ruled out
    // separately.
    const auto conditions = rule["conditions"].items();
    return rule["teachingOrigin"].as_text() == "imported" && rule["teachingSubtitle"].is_text() &&
           !conditions.empty() && std::ranges::all_of(conditions, [](const Json& condition) {
               const bool is_own_level = condition_kind(condition) == ConditionKind::stat &&
                                         text_of(condition["metric"]) == "level" &&
                                         text_of(condition["position"]) == "self";
               return is_own_level ||
                      one_of(condition_kind(condition),
                             {ConditionKind::roster, ConditionKind::at_time, ConditionKind::before_time,
                              ConditionKind::cannon_wave, ConditionKind::opening_once, ConditionKind::objective_spawn});
           });
}

template <class T>
std::optional<T> value_of(const ReminderEngineState::Map<T>& memory, const std::string& rule_id) {
    const auto found = memory.find(rule_id);
    return found == memory.end() ? std::nullopt : std::optional(found->second);
}

// A rule that fires, step by step
class Fire {
public:
    // Members are initialised in the order of their declaration: text_ needs rule_, and verdicts_
    // needs state_. A line for a rule without words is dropped here, so that the later steps need
    // to look at text_ alone.
    Fire(FiringPass& pass, const FiringRule& firing)
        : pass_(pass),
          state_(pass.state),
          rule_(firing.rule),
          firing_(firing),
          outcome_(firing.outcome),
          now_(pass.pass.now_ms),
          game_time_(pass.player.game_time),
          text_(has_words(rule_) ? firing.line : std::nullopt),
          verdicts_(state_.voice_verdicts.size()) {}

    void run() {
        if (!outcome_.redelivery) capsule_ = capsule_payload(rule_, outcome_.player, now_);
        // What is said once more was shown the first time.
        const bool shows = !outcome_.redelivery && (!rule_["light"].is_null() || !rule_["sound"].is_null() || capsule_);
        // Nothing to say or to show yet: it may still come.
        if (!text_ && !shows) {
            // The rule leaves here before any cooldown, claim or count is touched.
            state_.last_match.insert_or_assign(firing_.id, false);
            return;
        }
        // Being silenced concerns the voice alone: a light, sound, capsule or caption still goes
        // its way, and the rule steps back only when it has none of them.
        const bool is_silenced = text_ && !outcome_.redelivery && is_said_by_others();
        if (is_silenced && !shows && rule_["showText"].as_bool() != true) return leave_to_others();
        if (!is_silenced && !outcome_.redelivery && claim_pack_moment(state_, firing_, game_time_, now_))
            return leave_to_others();

        // Copies, taken before charge() overwrites the entries; await_receipt() passes them on as
        // the point to which the cooldown can go back.
        previous_fire_ms_ = value_of(state_.last_fire_ms, firing_.id);
        previous_side_ = value_of(state_.last_fire_side, firing_.id);
        charge();
        // deliver() returns nothing, so what it did is read from the growth of these two lists.
        const std::size_t notices = pass_.notices.size(), fires = state_.session_fires.size();
        deliver(is_silenced);
        has_notice_ = pass_.notices.size() > notices;
        complete();
        if (text_ && !outcome_.redelivery && state_.session_fires.size() > fires && rule_takes_receipts(rule_))
            await_receipt();
    }

private:
    bool is_said_by_others() {
        if (covered_by_builtin(state_, firing_, pass_.pass, game_time_)) return true;
        const bool is_delayed = rule_["delaySec"].as_u64().value_or(0) > 0;  // it is asked when its time comes
        return !is_delayed && check_spoken_duplicate(state_, rule_, *text_, line_moment());
    }

    // What it rests on may last for a minute: it isn't tried again in every pass, to be said when the others are over.
    void leave_to_others() {
        if (outcome_.signature) state_.cycle_signatures.insert_or_assign(firing_.id, *outcome_.signature);
        // One of the opening does try again, lest the others weren't heard. Why it is silent is told once.
        if (has_condition(rule_, {ConditionKind::opening_once}) &&
            !state_.value_memory.emplace(firing_.id + ":left-to-others", true).second)
            state_.voice_verdicts.resize(verdicts_);
    }

    LineMoment line_moment() const { return {game_time_, now_, now_}; }
    Firing moment() const { return {now_, game_time_}; }

    // The cooldown starts before the delivery, whether or not a notice comes of it. Jungler calls
    // are the exception: their clock and signature wait for answer_call(), which needs a notice.
    void charge() {
        const Json* call = outcome_.jungle_call;
        // A repeat that rests on a signature keeps the clock of the first fire.
        if (!call && !(outcome_.signature && outcome_.redelivery))
            state_.last_fire_ms.insert_or_assign(firing_.id, now_);
        // cools_down() compares this side with the next sighting. "mid" is stored too, though it
        // isn't a half of the map: it replaces an older half that would otherwise be taken for the
        // last one seen.
        if (const Json& area = outcome_.facts["area"]; !call && !outcome_.signature &&
                                                       has_condition(rule_, {ConditionKind::enemy_jungler_seen}) &&
                                                       one_of(area, {"upper", "lower", "mid"}))
            state_.last_fire_side.insert_or_assign(firing_.id, std::string(text_of(area)));
        if (outcome_.redelivery) return;
        record_pack_merges(state_, firing_, game_time_);
        if (!call && outcome_.signature) state_.cycle_signatures.insert_or_assign(firing_.id, *outcome_.signature);
    }

    void deliver(bool is_silenced) {
        if (outcome_.redelivery) return deliver_again();
        Json silent = notice_presentation(rule_);
        if (!text_) return fire_custom_rule(state_, rule_, silent, "", moment(), pass_.notices);
        if (is_silenced) {
            // Set either way, so that a missing showText becomes a plain false.
            silent.set("showText", rule_["showText"].as_bool() == true);
            return fire_custom_rule(state_, rule_, silent, *text_, moment(), pass_.notices);
        }
        const bool is_spoken = rule_["speak"].as_bool() != false;
        const bool is_teaching = is_spoken && is_imported_opening_teaching_rule(rule_);
        if (is_teaching && !teaching_may_speak()) {
            // The words still go out as a caption, even if the rule doesn't ask for one.
            silent.set("showText", true);
            fire_custom_rule(state_, rule_, silent, *text_, moment(), pass_.notices);
            record_suppression(state_, rule_["id"], *text_, game_time_, "timed_teaching_voice_budget");
            return;
        }
        const std::size_t notices = pass_.notices.size();
        rule_delivery_fields(state_, rule_, *text_, moment(), pass_.notices);
        // A line that gave no notice in this pass isn't remembered, as it would silence similar
        // ones without having been said.
        if (is_spoken && pass_.notices.size() > notices) remember_spoken_line(state_, rule_, *text_, line_moment());
        if (is_teaching) state_.teaching_voice_times.push_back(now_);
    }

    // The same fire once more: nothing is counted again.
    void deliver_again() {
        // Takes over the fire id of the first time, so that both notices belong to one fire. This
        // has to be read before remember_evidence() replaces the entry.
        const auto before = state_.evidence_fires.find(firing_.id);
        const std::string fire_id = before == state_.evidence_fires.end() ? "" : before->second.fire_id;
        const Json spoken = Json::object({{"speak", true}});
        pass_.notices.push_back(
            custom_phase_notice(state_, {firing_.id, fire_id, text_.value_or(""), now_, now_, spoken}, moment()));
    }

    // Long texts are taught line by line; they leave room for everything else.
    bool teaching_may_speak() {
        std::vector<std::uint64_t>& times = state_.teaching_voice_times;
        // Without now_ > at, the unsigned difference would wrap for a time ahead of the clock, and
        // that entry would be dropped as very old.
        std::erase_if(times, [&](std::uint64_t at) { return now_ > at && now_ - at > teaching_window_ms; });
        // Times are appended as lines fire, so back() is the latest: after one at 100,000 ms the
        // next may come at 145,000.
        return times.size() < most_teaching_lines && (times.empty() || now_ >= times.back() + teaching_gap_ms);
    }

    void complete() {
        if (has_notice_) {
            // The notice gets its source, capsule and call first, because what is remembered below
            // should be its finished form.
            Json& notice = pass_.notices.back();
            add_source(notice);
            if (capsule_) notice.set("capsule", *capsule_);
            if (outcome_.jungle_call) answer_call(notice);
            remember_notice(state_, notice);
            remember_evidence(notice);
        } else if (capsule_ && !state_.delayed_deliveries.empty()) {
            state_.delayed_deliveries.back().delivery.set("capsule", *capsule_);
        }
        const auto topic = rule_topic(rule_);
        const auto logical = rule_["_logicalRuleId"].as_text();
        if (topic && !outcome_.redelivery)
            state_.topic_fires.push_back(
                {std::string(*topic), firing_.id, logical ? std::optional(std::string(*logical)) : std::nullopt, now_});
    }

    void add_source(Json& notice) const {
        const Json& sighted = outcome_.facts["sighting_game_time"];
        if (sighted.is_number() && !is_jungler_watch_rule(rule_)) notice.set("sightingGameTime", sighted);
        if (rule_["_logicalRuleId"].is_text()) {
            notice.set("logicalRuleId", rule_["_logicalRuleId"]);
            notice.set("branchId", rule_["_branchId"]);
        }
        if (!shows_evidence()) return;
        const auto expires = notice["expiresAtMs"].as_u64();
        // The earliest end wins: evidence until 9000 and 7000 and a notice until 8000 give 7000.
        // If no piece of evidence names an end, now_ stands in for it, so facts of unknown age
        // don't keep the notice up.
        std::optional<std::uint64_t> evidence_expires;
        for (const Json& each : outcome_.resource_evidence)
            if (const auto at = each["expiresAtMs"].as_u64())
                evidence_expires = std::min(*at, evidence_expires.value_or(*at));
        const std::uint64_t until = std::min(evidence_expires.value_or(now_), expires.value_or(UINT64_MAX));
        notice.set("resourceEvidence", outcome_.resource_evidence);
        notice.set("expiresAtMs", until);
        notice.set("displayExpiresAtMs", until);
    }

    bool shows_evidence() const {
        return outcome_.shows_evidence && (rule_["_logicalRuleId"].is_text() || rule_.contains("conditionLogic"));
    }

    // Should its source fail before it is heard, it may be said once more.
    void remember_evidence(const Json& notice) {
        constexpr std::uint64_t lasts_ms = 6000;
        const bool joins_all = rule_["op"].as_text() == "and" || rule_.contains("conditionLogic");
        const auto key = notice["eventKey"].as_text(), fire_id = notice["fireId"].as_text();
        // Kept only for spoken rules whose conditions are joined by "and" or by condition logic,
        // with a signature and both keys to find the fire again. A jungler's call is left out.
        if (!shows_evidence() || !text_ || !joins_all || !outcome_.all_level || rule_["speak"].as_bool() == false ||
            outcome_.jungle_call || !outcome_.signature || !key || !fire_id)
            return;
        // The key of the replaced fire has to leave the reverse map first, or it would go on
        // leading to this rule and so to the evidence of another fire.
        if (const auto before = state_.evidence_fires.find(firing_.id); before != state_.evidence_fires.end())
            state_.evidence_fire_keys.erase(before->second.event_key);
        state_.evidence_fires.insert_or_assign(firing_.id, EvidenceFire{.event_key = std::string(*key),
                                                                        .signature = *outcome_.signature,
                                                                        .fire_id = std::string(*fire_id),
                                                                        .until_ms = now_ + lasts_ms,
                                                                        .redelivered = outcome_.redelivery});
        state_.evidence_fire_keys.insert_or_assign(std::string(*key), firing_.id);
    }

    // A call is for the next seconds only.
    void answer_call(Json& notice) {
        constexpr std::uint64_t lives_ms = 10'000, urgent_ms = 2500, usual_ms = 3000;
        const Json& call = *outcome_.jungle_call;
        // What charge() left open for calls is done here, now that there is a notice to carry the
        // call.
        state_.last_fire_ms.insert_or_assign(firing_.id, now_);
        if (outcome_.signature) state_.cycle_signatures.insert_or_assign(firing_.id, *outcome_.signature);
        // The second branch that answers the same call in one pass finds the key taken, so the
        // call is recorded once. A rule without a key records it on its own.
        const auto key = call_release_key(firing_);
        if (!key || pass_.answered_calls.insert(*key).second)
            record_spoken_jungle_call(state_.jungle_calls, call, now_);

        // A call without a time counts as seen now, and one without an end as over when it was
        // seen.
        const std::uint64_t observed = call["observedAtMs"].as_u64().value_or(now_);
        const std::uint64_t call_expires = call["expiresAtMs"].as_u64().value_or(observed);
        const std::uint64_t until =
            std::min(observed + lives_ms, notice["expiresAtMs"].as_u64().value_or(call_expires));
        const bool is_urgent = is_pressing_jungle_call(text_of(call["call"]));
        // A call that had to wait may have used up its seconds since it was seen, so they are
        // counted from now. A usual call seen at 50,000 ms must start before 53,000, or before
        // 52,000 if it expires then.
        const std::uint64_t from = firing_.has_waited ? now_ : observed;
        notice.set("jungleCall", call);
        notice.set("expiresAtMs", until);
        notice.set("displayExpiresAtMs", until);
        notice.set("startBeforeMs", std::min(from + (is_urgent ? urgent_ms : usual_ms), call_expires));
    }

    // It is paid for now, and settled when it is known whether the player has heard it.
    void await_receipt() {
        // The deadline includes the delay, as no receipt can come before the line does: a delay of
        // 5 s adds 5000 ms. If there is a notice, its own expiry takes precedence.
        PendingFire pending{.rule_id = firing_.id,
                            .rule_text = firing_.version,
                            .fired_ms = now_,
                            .previous_fire_ms = previous_fire_ms_,
                            .previous_side = previous_side_,
                            .cooldown_ms = rule_cooldown_ms(rule_),
                            .until_ms = now_ + rule_["delaySec"].as_u64().value_or(0) * 1000 + receipts_take_ms};
        if (has_notice_) {
            const Json& notice = pass_.notices.back();
            pending.until_ms = notice["expiresAtMs"].as_u64().value_or(pending.until_ms);
            pending.event_key = text_of(notice["eventKey"]);
        }
        // run() has seen the list grow during deliver(), so it isn't empty and its last entry
        // belongs to this fire.
        const Json& fired = state_.session_fires.back();
        register_pending_fire(state_, std::string(text_of(fired["fireId"])), std::move(pending));
    }

    FiringPass& pass_;
    ReminderEngineState& state_;
    const Json& rule_;
    const FiringRule& firing_;
    const RuleOutcome& outcome_;
    const std::uint64_t now_;
    const double game_time_;
    const std::optional<std::string> text_;  // none: it only shows something
    // leave_to_others() cuts the list back to this length, which removes the verdicts added for
    // this rule and leaves the earlier ones.
    const std::size_t verdicts_;             // on the rules before it
    std::optional<Json> capsule_;
    std::optional<std::uint64_t> previous_fire_ms_;
    std::optional<std::string> previous_side_;
    bool has_notice_ = false;
};

}

void fire_rule(FiringPass& pass, const FiringRule& firing) { Fire(pass, firing).run(); }

}
