/*
 * Answers a question given in the player's words. The match is read and turned into facts, the
 * service says in a plan what the question is about, and the answer is then worked out here from
 * plan and facts. The members fill up in that order, so gather() has to run before the plan is
 * asked for. The game is compared with the one at the start when the plan has come and again when
 * the answer is made. Decision and plan are remembered near the end, the plan so that the next
 * question can go on from it.
 */
#include "coach/runtime/questions/spoken_question.hpp"
#include <cmath>
#include "base/core/env_flags.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "coach/guidance/decision_records.hpp"
#include "coach/questions/answer_families.hpp"
#include "coach/questions/caption_texts.hpp"
#include "coach/questions/combos/combo_advice.hpp"
#include "coach/questions/combos/combo_answer.hpp"
#include "coach/questions/combos/combo_intent.hpp"
#include "coach/questions/combos/combo_target.hpp"
#include "coach/questions/follow_up.hpp"
#include "coach/questions/match_facts.hpp"
#include "coach/questions/team_lists.hpp"
#include "coach/runtime/advice/mainline_narration.hpp"
#include "coach/runtime/coach_live_context.hpp"
#include "coach/runtime/live_state.hpp"
#include "coach/runtime/questions/plan_exchange.hpp"
#include "coach/runtime/questions/question_moment.hpp"
#include "coach/runtime/status/status_inputs.hpp"
#include "coach/voice/flash/flash_timers.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/lcu_payload.hpp"
#include "services/bridge/team_strategy_context.hpp"
#include "services/telemetry/consent/invites.hpp"

namespace tarnivel::coach {

namespace {

// For the log and the service: how long each step took
class Stages {
public:
    explicit Stages(const Clock& clock) : clock_(clock), begun_(clock.now()) {}

    void read_match() { fetched_ = passed(); }
    // Needs read_match() before it. With the match read at 400 ms, the facts ready at 650 and
    // to_json() called at 2100, the three numbers are 400, 250 and 1450.
    void gathered() { gathered_ = passed() - fetched_; }
    Json to_json() const {
        return Json::object(
            {{"liveClientFetch", fetched_}, {"gather", gathered_}, {"modelAndEntry", passed() - fetched_ - gathered_}});
    }

private:
    std::uint64_t passed() const {
        return static_cast<std::uint64_t>(
            std::chrono::duration_cast<std::chrono::milliseconds>(clock_.now() - begun_).count());
    }
    const Clock& clock_;
    const TimePoint begun_;
    std::uint64_t fetched_ = 0, gathered_ = 0;
};

// Lives for one question. It keeps references and views into the caller's objects, so services,
// live state, scope and request must outlast it.
class SpokenQuestion {
public:
    // Members are set in the order of their declaration, whatever this list says: services_ has to
    // come before deadline_ms_, whose now_ms() uses it. The moment is taken here, before the slow
    // work starts.
    SpokenQuestion(const CoachServices& services, GuardedLiveState& live, const Scope& scope, const Json& request)
        : services_(services),
          live_(live),
          scope_(scope),
          moment_(QuestionMoment::now(services)),
          stages_(scope.clock()),
          deadline_ms_(question_deadline_ms(request, now_ms())),
          text_(trim(text_of(request["rawText"]))),
          request_id_(text_of(request["requestId"])) {}

    Result<Json> answer() {
        constexpr std::size_t longest = 1200;
        if (text_.empty() || count_characters(text_) > longest || !is_live_question_request_id(request_id_))
            return fail(std::string(question_malformed));
        if (!are_questions_answered(services_)) return answers_are_off();
        if (moment_.game_key.empty() || !is_playing(bridge::current_gameflow_phase(services_.bridge)))
            return not_answered("not_in_game");
        // Must come before the lines below: read_at_ms_ and context_, which they use, are set in
        // there.
        TRY(gather());
        last_plan_ = live_.lock()->questions.follow_up.previous(moment_.game_key, read_at_ms_);
        if (are_combos_answered(context_)) last_plan_ = plan_with_combo_target(std::move(last_plan_), context_.match());
        auto request = plan_request();
        if (!request) return not_answered(no_live_client);
        return answer_plan(ask_service(*std::move(request)));
    }

private:
    std::uint64_t now_ms() const { return services_.bridge.clock().unix_ms_u64(); }

    Result<> gather() {
        const auto snapshot = TRY(read_match_for_question(services_, scope_, moment_.game_key));
        stages_.read_match();
        // The time of receipt marks the match from here on, in the id, the facts and the follow-up
        // memory. For game 71 received at 100'000 the snapshot id is 71:100000, which the service
        // has to send back with its plan.
        read_at_ms_ = snapshot->received_at_ms;
        snapshot_id_ = fmt::format("{}:{}", moment_.game_key, read_at_ms_);
        context_ = build_coach_live_context(services_, live_, snapshot);
        facts_ = build_live_match_facts(context_, read_at_ms_, now_ms());
        add_background();
        stages_.gathered();
        return {};
    }

    // What else the service should know
    void add_background() {
        // The rank is read from the bridge now; if its connection has changed since the question
        // began, the usual band stands in.
        facts_.set("rankBand", QuestionMoment::now(services_).connection == moment_.connection
                                   ? bridge_rank_band(services_.bridge)
                                   : usual_rank_band);
        // A time that is NaN, infinite or negative is left out.
        if (std::isfinite(context_.game_time) && context_.game_time >= 0) facts_.set("gankTimeSec", context_.game_time);
        if (const auto game_id = parse_i64(moment_.game_key))
            if (auto plan = bridge::team_strategy_for_live_question(services_.bridge, *game_id, facts_))
                facts_.member("matchStatic").set("openingPlan", *std::move(plan));
        // Kept apart from the facts for now. answer_plan() adds it after the service has replied,
        // so the request goes out without it.
        opening_card_ = mainline_opening_card(services_, live_, context_.match(), context_.game_time);
        if (const auto lesson = mainline_native_role_card(services_, live_, context_.match(), context_.game_time))
            facts_.member("matchStatic").set("matchupTeaching", *lesson);
        if (are_combos_answered(context_)) facts_.member("computedCapabilities").set("assassinComboV1", true);
    }

    std::optional<Json> plan_request() const {
        const auto teams = question_teams(bridge::lcu_update_payload(services_.bridge), context_.match(),
                                          bridge::is_current_session_mayhem(services_.bridge));
        // Without the teams no request is made, and answer() gives no_live_client as the reason.
        if (!teams) return {};
        Json request = Json::object({{"requestId", request_id_},
                                     {"snapshotId", snapshot_id_},
                                     {"text", text_},
                                     {"gameId", moment_.game_key},
                                     {"myTeam", teams->own},
                                     {"enemyTeam", teams->enemy},
                                     {"snapshot", facts_},
                                     {"previous", previous_for_service()},
                                     {"planVersion", 2}});
        if (teams->is_practice) request.set("mode", "practice_custom");
        return request;
    }

    // What the player said of a combo stays here; the service only learns that he may go on from one.
    Json previous_for_service() const {
        // A copy is changed, as last_plan_ with its full intent is needed again in
        // plan_about_combo().
        Json previous = last_plan_;
        const Json& intent = last_plan_["_assassinIntent"];
        if (are_combos_answered(context_)) {
            if (intent["comboBrowse"] == Json(true)) previous.set("comboSequenceContext", true);
            if (intent["comboOfferNext"] == Json(true)) previous.set("comboSequenceOffer", true);
        }
        previous.erase("_assassinIntent");
        return previous;
    }

    Json ask_service(Json request) const {
        // With a deadline of 105'000 and the request ready at 102'500, 2500 ms are left for the
        // service.
        const auto left = std::chrono::milliseconds(ms_since(now_ms(), deadline_ms_));
        return request_question_plan(services_, scope_.within(left), std::move(request));
    }

    bool is_current(std::string_view family) const {
        // Another connection spoils an answer of the family gank_risk; the other families go by
        // the game alone.
        return moment_.is_same_game(services_) &&
               (family != "gank_risk" || QuestionMoment::now(services_).connection == moment_.connection);
    }

    Result<Json> answer_plan(const Json& document) {
        if (const auto failure = document["questionFailure"].as_text()) return not_answered(*failure);
        // The plan is reworked for combos where the service gave it target guard version 1.
        // Without that mark its plan is used as it came.
        const bool answers_combos = are_combos_answered(context_),
                   is_target_sure = document["plan"]["assassinTargetGuardVersion"].as_u64() == 1U;
        Json plan = answers_combos && is_target_sure ? plan_about_combo(document["plan"]) : document["plan"];
        const std::string family(text_of(std::as_const(plan)["family"]));
        if (!is_current(family)) return fail(std::string(question_stale));
        if (one_of(family, {"not_question", "service_unavailable"})) return not_answered(family);

        // Read here rather than in gather(), so that the timers are those known after the wait for
        // the service.
        context_.flash_timers = flash_timers_for_game(moment_.game_key, now_ms());
        if (!opening_card_.is_null()) facts_.member("matchStatic").set("duelTeachingMetadata", opening_card_);
        // A schema other than v2 counts as version 1.
        const int version = document["schemaVersion"].as_text() == "live_question_plan_v2" ? 2 : 1;
        const QuestionInputs inputs{.context = context_,
                                    .plan = plan,
                                    .facts = facts_,
                                    .snapshot_id = snapshot_id_,
                                    .locale = question_locale(services_),
                                    .plan_version = version,
                                    .now_ms = now_ms()};
        Json answer = TRY(answer_question(inputs));
        // A sure target gets the combo answer. An unsure one leads to a refusal in the family
        // combat_budget, while other families keep the answer made above.
        if (answers_combos && is_target_sure)
            answer = answer_with_combo(inputs, std::move(answer));
        else if (answers_combos && family == "combat_budget")
            answer = refuse_unsure_target(inputs);
        // Checked a second time, since the game can change while the answer is made.
        if (!is_current(family)) return fail(std::string(question_stale));
        if (auto heard = short_question_text(text_)) answer.set("heardText", *std::move(heard));
        // The next question goes on from this plan, so it is adjusted to the finished answer
        // before commit() remembers it.
        plan = plan_after_advice(std::move(plan), answer);
        return commit(std::move(answer), plan, version, document["trace"].as_bool() == true);
    }

    Json plan_about_combo(const Json& plan) const {
        // The plan of the question before goes in beside the player's words, so a follow-up can
        // lean on what was said last.
        Json refined = plan_with_combo_intent(text_, plan, last_plan_);
        remember_combo_target(refined, context_.match());
        return refined;
    }

    Json decision(const Json& answer, const Json& plan, int version) const {
        constexpr std::uint64_t holds_ms = 20'000;
        // One reading of the clock serves both times below: an answer made at 103'000 is observed
        // at 103'000 and expires at 123'000. Its start is bound by the deadline instead, which
        // counts from the question.
        const std::uint64_t now = now_ms();
        return Json::object({{"schemaVersion", "live_question_answer_v2"},
                             {"eventKey", fmt::format("live-question:{}", request_id_)},
                             {"gameId", moment_.game_key},
                             {"role", match_role_label(context_.lcu_cycle.role)},
                             {"kind", plan["family"]},
                             {"target", plan["targetRef"]},
                             {"text", text_of(answer["voiceLine"])},
                             {"answer", answer},
                             {"snapshotId", snapshot_id_},
                             {"planVersion", version},
                             {"capturedAtMs", read_at_ms_},
                             {"grantsActionPermission", false},
                             {"observedAtMs", now},
                             {"startBeforeMs", deadline_ms_},
                             {"expiresAtMs", now + holds_ms}});
    }

    Result<Json> commit(Json answer, const Json& plan, int version, bool wants_receipt) {
        Json made = decision(answer, plan, version);
        // Goes first, because an answer that can't be spoken must leave neither a record nor a
        // memory.
        Json card = TRY(speakable_answer(services_, made));
        // Copied, since the decision is moved away below while the key is still needed.
        const std::string event_key(text_of(std::as_const(made)["eventKey"]));
        if (env_switch_or_on("TARNIVEL_REVIEW_V4_CLIENT_RECORDS"))
            record_runtime_decision_event(services_,
                                          Json::object({{"schemaVersion", "review_client_question_v1"},
                                                        {"kind", "live_question_recorded"},
                                                        {"eventKey", event_key},
                                                        {"gameTimeMs", rounded_i64(context_.game_time * 1000)},
                                                        {"question", text_}}));
        const Json timings = stages_.to_json();
        {
            // Decision and plan are stored under one lock, so others who take it see both or
            // neither. If the visual settings or the smooth mode changed in the meantime, it
            // leaves before storing either.
            const auto state = live_.lock();
            if (!moment_.has_same_settings(services_)) return fail(std::string(question_stale));
            state->questions.answers.remember(std::move(made), wants_receipt, timings);
            state->questions.follow_up.remember(moment_.game_key, read_at_ms_, plan);
        }
        // Reached after the lock is released, and for answers that were stored.
        telemetry::observe_question_for_invites(services_, moment_.game_key, event_key);
        Json reply = answered(std::move(card), std::move(answer));
        reply.set("timingsMs", timings);
        return reply;
    }

    const CoachServices& services_;
    GuardedLiveState& live_;
    const Scope& scope_;
    const QuestionMoment moment_;
    Stages stages_;
    const std::uint64_t deadline_ms_;
    const std::string_view text_, request_id_;

    std::uint64_t read_at_ms_ = 0;
    std::string snapshot_id_;
    CoachLiveContext context_;
    Json facts_, opening_card_;
    Json last_plan_;  // of the question before, which this one may go on from
};

}

Result<Json> answer_spoken_question(const CoachServices& services, GuardedLiveState& live, const Scope& scope,
                                    const Json& request) {
    return SpokenQuestion(services, live, scope, request).answer();
}

}
