/*
 * Carries out a question to the backend: which of the offered augments to take, and what to show
 * once the answer or an error is there. fetch_augment_choice leads: ask_backend makes the
 * attempts, keep_answer stores a usable answer under the question's key, and deliver publishes it
 * and records the outcome. The screen may change during the request, so epoch, runtime generation
 * and offer are compared again on publishing. Champion details are fetched apart from this and
 * don't touch the kept answers.
 */
#include "services/mayhem/augment_question.hpp"
#include "base/core/log.hpp"
#include "services/mayhem/choice_answer.hpp"

namespace tarnivel::mayhem {

namespace {

constexpr log::Target target{"tarnivel_app_lib::mayhem"};

}

Answered<Json> AugmentAdvice::ask_backend(const Scope& scope, const Question& question) const {
    // Captured by reference below, so the change to the older body happens once at most; a second
    // complaint is then judged like any other answer.
    bool may_switch = question.older_body.has_value();
    return ask_with_retries(
        scope, service_, 2,
        {.endpoint = backend::endpoint::augment_choice,
         .query = {{"server", std::string(question.platform.server())}},
         .body = question.body,
         .limit = 8s,
         .token = backend::Token::if_signed_in},
        [&](Json answer, backend::Question& asked) -> Answered<Json> {
            if (may_switch && needs_v2_compatibility(answer, question.body)) {
                may_switch = false;
                asked.body = question.older_body;
                // Marked as retryable because only then does ask_with_retries go round again. The
                // change uses up one of the two retries, and the older body stays in place for the
                // attempts that follow.
                return std::unexpected(MayhemRequestError{.kind = "v2_compatibility", .retryable = true});
            }
            if (!is_choice_answer(answer)) return std::unexpected(MayhemRequestError{.kind = "choice_schema"});
            return answer;
        });
}

void AugmentAdvice::fetch_augment_choice(const Scope& scope, const Question& question) {
    // Taken before the first attempt, so that the elapsed time includes retries and the pauses
    // between them.
    const TimePoint asked_at = context_.bridge.clock().now();
    const auto answer = ask_backend(scope, question);
    if (scope.stopping()) return;
    // Kept before deliver decides whether the answer is stale, against the slots that were asked
    // about; a stale answer can thus still serve the same offer later.
    if (answer)
        keep_answer(question, question.slots, *answer);
    else if (answer.error().is_news)
        log::warn(target, "mayhem: augment fetch failed after bounded attempts",
                  {{"task_champion_ref", question.hero_key},
                   {"reason", answer.error().kind},
                   {"status", answer.error().status}});
    deliver(question, answer, asked_at);
}

// Also when the offer has gone by now: it may return.
void AugmentAdvice::keep_answer(const Question& question, const OfferSlots& slots, const Json& answer) {
    // An answer from a former runtime generation or data revision must not get in, as it would be
    // served for a match it wasn't made for.
    if (choice_is_actionable(answer, slots) &&
        is_ingame_runtime_current(context_.bridge, question.generation, question.platform.data_revision))
        answers_.lock()->insert_or_assign(question.answer_key, answer);
}

bool AugmentAdvice::is_choice_result_current(const Question& question) const {
    // The atomic and the runtime state are checked first; only a question that passes both needs a
    // new look at the screen.
    if (question.epoch != epoch_ ||
        !is_ingame_runtime_current(context_.bridge, question.generation, question.platform.data_revision))
        return false;
    const Look now = look(question.hero_key, question.generation);
    return now.status == "visible" && now.is_offer() &&
           offer_key(now.hero_key, now.slots, now.slot_count) == question.offer_key;
}

// Meant for a result already found stale: it repeats the first checks of is_choice_result_current,
// and what is left over counts as a changed offer, including a panel that is hidden or has too few
// cards.
std::string_view AugmentAdvice::why_stale(const Question& question) const {
    return question.epoch != epoch_ ||
                   !is_ingame_runtime_current(context_.bridge, question.generation, question.platform.data_revision)
               ? "epoch_refresh_or_runtime_generation_changed"
               : "offer_changed";
}

void AugmentAdvice::deliver(const Question& question, const Answered<Json>& answer, TimePoint asked_at) {
    const bool is_lacking = !answer && answer.error().kind == backend::not_offered;
    const std::string_view reason = is_lacking ? backend::not_offered : "request_failed";
    Look now;
    const Json shown = publish_choice_result(
        context_, {question.platform, [&] { return is_choice_result_current(question); }},
        [&] {
            // The payload is built from a fresh look, not from the question's slots; the look is
            // kept in now because keep_answer needs the same slots below.
            now = look(question.hero_key, question.generation);
            return answer ? answered_payload(context_.bridge, now.seen(), *answer, false)
                          : unanswered_payload(context_.bridge, now.seen(), reason);
        },
        question.request.delivery);
    const auto cards = count_cards(shown["currentAugments"]);
    const bool is_stale = shown.is_null();
    // Recorded before the branches, so that discarded and failed answers appear in the timeline
    // too.
    record_answer(
        question,
        {.outcome = is_stale ? "stale_discard"
                    : answer ? "success"
                             : "no_data",
         .elapsed_ms = std::chrono::duration<double, std::milli>(context_.bridge.clock().now() - asked_at).count(),
         .recommendations = cards.actionable,
         .without_data = cards.without_data,
         .stale_reason = is_stale ? std::optional(why_stale(question)) : std::nullopt});
    if (is_stale) {
        // True only if no newer question has taken over the epoch, which means that the cards or
        // the runtime changed under the newest one.
        asked_in_vain_ = question.epoch == epoch_;
        log::debug(target, "mayhem: discarding stale augment fetch (superseded by newer request)",
                   {{"mayhem_runtime_generation", question.generation}});
    } else if (answer) {
        keep_answer(question, now.slots, *answer);
        recorder_.record_choice(question.observation, *answer, shown["currentAugments"]);
    }
}

void AugmentAdvice::prefetch_champion_detail(const Scope& scope, const Question& question) const {
    auto answer = fetch_static_with_retry(scope, service_,
                                          {.endpoint = backend::endpoint::champion_detail,
                                           .parts = {question.hero_key},
                                           .query = {{"server", std::string(question.platform.server())}}});
    if (!answer || scope.stopping()) return;
    // No epoch or offer is compared here: the detail belongs to the champion, so it stays valid
    // when other cards are offered.
    const auto is_current = [&] {
        return is_ingame_runtime_current(context_.bridge, question.generation, question.platform.data_revision);
    };
    if (!publish_prefetch_result(context_, {question.platform, is_current},
                                 static_prefetch_payload(context_.bridge, question.hero_key, *std::move(answer)),
                                 question.hero_key))
        log::debug(target, "mayhem: discarding stale static pre-fetch",
                   {{"mayhem_runtime_generation", question.generation}});
}

}
