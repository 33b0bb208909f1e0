/*
 * Answers a player's question about the running match, asked in free text or by kind. Free text
 * goes to the mayhem answers if it fits them, else to the spoken questions. A named question reads
 * the match, gathers the live context, works out an answer and makes it into a card that can be
 * spoken. Since reading takes time, it checks that the game is still the same before it goes on,
 * and the settings before the answer is remembered. Along the way it notes how long each stage
 * took.
 */
#include "coach/runtime/questions/live_question.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "coach/questions/objectives/objective_verdict.hpp"
#include "coach/questions/own_answers.hpp"
#include "coach/questions/pushes/push_verdict.hpp"
#include "coach/runtime/coach_live_context.hpp"
#include "coach/runtime/live_state.hpp"
#include "coach/runtime/questions/mayhem_question.hpp"
#include "coach/runtime/questions/question_moment.hpp"
#include "coach/runtime/questions/spoken_question.hpp"
#include "coach/runtime/voice_permission_runtime.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/telemetry/consent/invites.hpp"

namespace tarnivel::coach {

namespace {

std::optional<MayhemQuestion> as_mayhem_question(const CoachServices& services, const GuardedLiveState& live,
                                                 std::string_view text) {
    constexpr std::size_t longest = 1200;
    // Text that is too long isn't refused here; it goes on to the spoken questions like any other
    // that doesn't fit.
    if (count_characters(text) > longest) return {};
    const QuestionPhrase phrase = classify_question_phrase(text);
    std::string game_key = bridge::current_game_id_text(services.bridge);
    const MayhemVoice voice = voice_permission_for_game(services, live, game_key);
    // All three are needed: a known phrase, a mayhem voice that applies to this game, and its
    // generation, which the question carries along.
    if (phrase == QuestionPhrase::other || !voice.applies || !voice.generation) return {};
    return MayhemQuestion{phrase, std::move(game_key), *voice.generation};
}

// How long each step took; a clock that is set back counts as no time.
class StageTimes {
public:
    explicit StageTimes(std::uint64_t now_ms) : begun_ms_(now_ms), last_ms_(now_ms) {}
    void mark(std::string_view stage, std::uint64_t now_ms) {
        // A stage runs from the mark before it, the total from the beginning. Begun at 1000 with
        // marks at 1200 and 1250, the stages are 200 and 50 and the total is 250.
        times_.set(stage, ms_since(last_ms_, now_ms));
        last_ms_ = now_ms;
        times_.set("total", ms_since(begun_ms_, now_ms));
    }
    const Json& to_json() const { return times_; }

private:
    std::uint64_t begun_ms_, last_ms_;
    Json times_ = Json::object();
};

// A question that says what it is about: whoever asks it knows the families.
class NamedQuestion {
public:
    NamedQuestion(const CoachServices& services, GuardedLiveState& live, const Json& question)
        : services_(services),
          live_(live),
          moment_(QuestionMoment::now(services)),
          times_(now_ms()),
          locale_(question_locale(services)),
          kind_(text_of(question["kind"])),
          objective_(text_of(question["objective"])),
          lane_(text_of(question["lane"])) {}

    Result<Json> answer(const Scope& scope) {
        if (!are_questions_answered(services_)) return answers_are_off();
        // Being outside a match is an ordinary reply with a reason, while a question without a
        // kind is an error.
        if (moment_.game_key.empty() || !is_playing(bridge::current_gameflow_phase(services_.bridge)))
            return not_answered("not_in_game");
        if (kind_.empty()) return fail(std::string(question_malformed));

        const auto match = read_match_for_question(services_, scope, moment_.game_key);
        mark("liveClientFetch");
        const bool needs_match = one_of(kind_, {"push_wave", "objective_fight", "objective_timer"});
        // A missing live client is borne just for kinds that don't need the match; those get the
        // unsupported answer with the role "UNKNOWN". Any other failure to read ends the question,
        // whatever its kind.
        if (!match && (needs_match || match.error().cause() != no_live_client)) return std::unexpected(match.error());
        std::string role = "UNKNOWN";
        LiveAnswer found = unsupported_question_answer(locale_);
        if (match) {
            const CoachLiveContext context = build_coach_live_context(services_, live_, *match);
            mark("gather");
            found = work_out(context);
            role = match_role_label(context.lcu_cycle.role);
        }
        mark("compute");
        // The match may have changed while it was being read and worked on. An answer about the
        // old one is dropped before anything is remembered.
        if (!moment_.is_same_game(services_)) return fail(std::string(question_stale));
        return commit(found, role);
    }

private:
    std::uint64_t now_ms() const { return services_.bridge.clock().unix_ms_u64(); }
    void mark(std::string_view stage) { times_.mark(stage, now_ms()); }

    // A named target is optional: without an objective the next one is meant, without a lane the
    // player's own.
    LiveAnswer work_out(const CoachLiveContext& context) const {
        if (kind_ == "objective_timer")
            return answer_objective_timer(context, objective_.empty() ? "next" : objective_, locale_);
        if (kind_ == "push_wave") return answer_push_wave(context, lane_.empty() ? "own" : lane_, locale_);
        if (kind_ == "objective_fight")
            return answer_objective_fight(context, objective_.empty() ? "next" : objective_, locale_, now_ms());
        return unsupported_question_answer(locale_);
    }

    Result<Json> commit(const LiveAnswer& found, const std::string& role) {
        constexpr std::uint64_t starts_within_ms = 5000, holds_ms = 20'000;
        const std::uint64_t now = now_ms();
        // The objective goes before the lane, and the target stays empty if neither was given;
        // "next" and "own" aren't written here.
        const std::string_view target = objective_.empty() ? lane_ : objective_;
        // The time makes the key differ when the same question is asked again later: push_wave for
        // "mid" at 1700 gives "live-question:push_wave:mid:1700".
        const std::string event_key = fmt::format("live-question:{}:{}:{}", kind_, target, now);
        const Json answer = found.to_json();
        // One time serves all three fields: observed at 100'000, the answer has to start before
        // 105'000 and expires at 120'000.
        Json decision = Json::object({{"schemaVersion", "live_question_answer_v1"},
                                      {"eventKey", event_key},
                                      {"gameId", moment_.game_key},
                                      {"role", role},
                                      {"kind", kind_},
                                      {"target", target},
                                      {"text", found.voice_line()},
                                      {"answer", answer},
                                      {"grantsActionPermission", false},
                                      {"observedAtMs", now},
                                      {"startBeforeMs", now + starts_within_ms},
                                      {"expiresAtMs", now + holds_ms}});
        // Without a card the reply says that speech is unavailable but still brings the answer.
        // Nothing is remembered or counted then.
        auto card = speakable_answer(services_, decision);
        if (!card) {
            Json reply = not_answered(speech_unavailable);
            reply.set("answer", answer);
            return reply;
        }
        {
            // The settings are compared under the same lock that stores the answer, as the last
            // step before it. The decision is moved away here, so the card has to be made from it
            // earlier.
            const auto state = live_.lock();
            if (!moment_.has_same_settings(services_)) return fail(std::string(question_stale));
            state->questions.answers.remember(std::move(decision));
        }
        telemetry::observe_question_for_invites(services_, moment_.game_key, event_key);
        mark("entry");
        Json reply = answered(*std::move(card), answer);
        // Set after the last mark, so that "entry" and the final total are in it.
        reply.set("timingsMs", times_.to_json());
        return reply;
    }

    // Has to stay declared before times_, whose initialiser calls now_ms(), and that reads
    // services_.
    const CoachServices& services_;
    GuardedLiveState& live_;
    const QuestionMoment moment_;
    StageTimes times_;
    const std::string_view locale_;
    const std::string kind_, objective_, lane_;
};

}

Result<Json> answer_live_question(const CoachServices& services, GuardedLiveState& live, const Scope& scope,
                                  const Json& request) {
    // Free text goes first: when it is there, a "question" in the same request isn't looked at
    // here.
    if (const auto text = request["rawText"].as_text()) {
        if (const auto mayhem = as_mayhem_question(services, live, *text))
            return answer_mayhem_question(services, live, scope, request, *mayhem);
        return answer_spoken_question(services, live, scope, request);
    }
    return NamedQuestion(services, live, request["question"]).answer(scope);
}

}
