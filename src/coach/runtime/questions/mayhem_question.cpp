/*
 * Answers two kinds of question in the Mayhem mode and tells later whether such an answer still
 * holds. For the augment choice it reads the offer on the overlay, sends the overlay an event and
 * waits on a queue in the shared live state; take_mayhem_choice fills that queue from the
 * overlay's reply. For the other question it reads the running match instead. Both ways end in one
 * decision, which is remembered once it has proved speakable. Game key and identity are compared
 * again after the waiting, because either may have changed by then.
 */
#include "coach/runtime/questions/mayhem_question.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/native_texts.hpp"
#include "coach/questions/mayhem_answers.hpp"
#include "coach/runtime/live_state.hpp"
#include "coach/runtime/questions/question_moment.hpp"
#include "coach/runtime/voice_permission_runtime.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/draft_session.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/mayhem/session_generation.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::string_view overlay = "overlay-mayhem";

std::optional<MayhemOffer> shown_offer(const CoachServices& services, std::uint64_t identity, std::string_view locale) {
    const auto window = services.application.window(overlay);
    // A missing or hidden overlay gives no offer, and so does a window whose visibility can't be
    // read.
    if (!window || !window->is_visible().value_or(false)) return {};
    const mayhem::PlatformSnapshot platform = mayhem::mayhem_platform_snapshot(services.bridge);
    const MayhemMoment moment{.identity = identity,
                              .session = mayhem::mayhem_generation_snapshot(services.bridge).count,
                              .platform = platform.revision,
                              .data = platform.data_revision};
    return read_mayhem_offer(bridge::mayhem_overlay_data(services.bridge), moment, locale);
}

// What the overlay says of its cards; none when it doesn't answer in time, or another question came.
std::optional<std::vector<std::size_t>> ask_overlay(const CoachServices& services, GuardedLiveState& live,
                                                    const Scope& scope, std::string_view request_id,
                                                    const MayhemOffer& offer) {
    const auto question = std::make_shared<PendingMayhemQuestion>();
    question->request_id = request_id;
    question->publish_seq = offer.publish_seq;
    question->slots = offer.augments.size();
    // The question is registered before the event goes out, so that a quick reply finds it in
    // take_mayhem_choice. An older question that still waits is closed, which ends its wait.
    if (const auto before = std::exchange(live.lock()->questions.mayhem, question)) before->best.close();
    bridge::emit_to_window(services.application, overlay, "mayhem-choice-question",
                           Json::object({{"requestId", request_id}, {"publishSeq", offer.publish_seq}}));
    // The live state isn't locked during these 300 ms, as take_mayhem_choice needs that lock to
    // deliver the reply.
    auto best = question->best.pop(scope.within(300ms));
    {
        const auto state = live.lock();
        // take_mayhem_choice may have cleared the place already, or a newer question may have
        // taken it; that one must stay registered.
        if (state->questions.mayhem == question) state->questions.mayhem.reset();
    }
    return best && !best->empty() ? std::optional(*std::move(best)) : std::nullopt;
}

struct Sentence {
    std::string text;
    std::optional<std::uint64_t> publish_seq;  // of the offer that it speaks of
};

Sentence augment_sentence(const CoachServices& services, GuardedLiveState& live, const Scope& scope,
                          std::string_view request_id, std::uint64_t identity) {
    const std::string_view locale = question_locale(services);
    // The offer is read again after the wait and must equal the first. If it changed meanwhile,
    // say from publish_seq 7 to 8, the pick would speak of cards that are gone, so the "not rated"
    // text is used, without a sequence number.
    if (const auto offer = shown_offer(services, identity, locale))
        if (const auto best = ask_overlay(services, live, scope, request_id, *offer);
            best && shown_offer(services, identity, locale) == offer)
            return {mayhem_pick_text(*offer, *best, locale), offer->publish_seq};
    return {std::string(native_text(locale, "mayhem.not_rated")), {}};
}

// The role that the voice of this match speaks to, as the last tick knew it
std::optional<std::string> fresh_voice_role(const CompanionVoiceMemory& memory, const MayhemQuestion& question,
                                            std::uint64_t now_ms) {
    constexpr std::uint64_t holds_ms = 3000;
    // With a last tick at 10'000 the role holds up to 12'999 and is gone at 13'000. The tick is
    // compared with now_ms before the subtraction, as the unsigned difference would wrap if the
    // tick were later.
    const bool holds = memory.is_bound && memory.game_id == question.game_key && memory.mayhem.active &&
                       memory.mayhem_generation == question.identity && now_ms >= memory.last_tick_at_ms &&
                       now_ms - memory.last_tick_at_ms < holds_ms;
    return holds ? std::optional(memory.role) : std::nullopt;
}

bool is_permitted(const CoachServices& services, const GuardedLiveState& live, std::string_view game_key,
                  std::uint64_t identity) {
    const MayhemVoice voice = voice_permission_for_game(services, live, game_key);
    return voice.applies && voice.generation == identity && bridge::current_game_id_text(services.bridge) == game_key;
}

}

Result<Json> answer_mayhem_question(const CoachServices& services, GuardedLiveState& live, const Scope& scope,
                                    const Json& request, const MayhemQuestion& question) {
    constexpr std::uint64_t holds_ms = 20'000;
    const std::string_view request_id = text_of(request["requestId"]);
    if (!is_live_question_request_id(request_id)) return fail(std::string(question_malformed));
    if (!are_questions_answered(services)) return answers_are_off();
    const auto now_ms = [&] { return services.bridge.clock().unix_ms_u64(); };
    // Fixed before the overlay or the match is waited for, so the waiting uses up the player's
    // time rather than extending it.
    const std::uint64_t deadline = question_deadline_ms(request, now_ms());

    const bool is_about_augments = question.phrase == QuestionPhrase::augment_choice;
    Sentence sentence;
    if (is_about_augments) {
        sentence = augment_sentence(services, live, scope, request_id, question.identity);
    } else {
        const auto match = TRY(read_match_for_question(services, scope, question.game_key));
        if (match->identity.game != question.game_key || match->identity.binding_generation != question.identity)
            return fail(std::string(question_stale));
        sentence.text = mayhem_killer_text(read_live_match(match->document), question_locale(services));
    }

    // Taken anew after the slow part. An answer that is ready exactly at the deadline is already
    // too late.
    const std::uint64_t now = now_ms();
    const auto role = fresh_voice_role(live.lock()->companion, question, now);
    if (now >= deadline || !role || !is_permitted(services, live, question.game_key, question.identity))
        return fail(std::string(question_stale));
    const std::string_view kind = is_about_augments ? "mayhem_augment" : "mayhem_killer";
    Json answer = Json::object({{"kind", kind}, {"voiceLine", sentence.text}, {"caption", sentence.text}});
    Json decision = Json::object({{"schemaVersion", "live_question_answer_v2"},
                                  {"eventKey", fmt::format("live-question:{}", request_id)},
                                  {"gameId", question.game_key},
                                  {"role", *role},
                                  {"kind", kind},
                                  {"text", sentence.text},
                                  {"answer", answer},
                                  {"snapshotId", fmt::format("{}:{}", question.game_key, now)},
                                  {"grantsActionPermission", false},
                                  {"observedAtMs", now},
                                  {"startBeforeMs", deadline},
                                  {"expiresAtMs", now + holds_ms},
                                  {"mayhemIdentityGeneration", question.identity}});
    if (sentence.publish_seq) decision.set("mayhemChoicePublishSeq", *sentence.publish_seq);
    // The card gets a copy of the decision. When it can't be spoken, TRY leaves here and nothing
    // is remembered.
    Json card = TRY(speakable_answer(services, decision));
    live.lock()->questions.answers.remember(std::move(decision));
    return answered(std::move(card), std::move(answer));
}

bool mayhem_answer_holds(const CoachServices& services, const GuardedLiveState& live, const Json& decision) {
    const auto identity = decision["mayhemIdentityGeneration"].as_u64();
    if (!identity || !is_permitted(services, live, text_of(decision["gameId"]), *identity) ||
        !are_questions_answered(services))
        return false;
    const auto seq = decision["mayhemChoicePublishSeq"].as_u64();
    // The killer answer and the "not rated" text carry no sequence number, so they don't depend on
    // the offer in the overlay.
    if (!seq) return true;
    const auto offer = shown_offer(services, *identity, "zh-CN");
    return offer && offer->publish_seq == *seq;
}

bool take_mayhem_choice(GuardedLiveState& live, const Json& reply) {
    const auto state = live.lock();
    auto& question = state->questions.mayhem;
    if (!question || reply["requestId"].as_text() != question->request_id ||
        reply["publishSeq"].as_u64() != question->publish_seq)
        return false;
    // A choice that can't be read leaves the question waiting, so a proper one may still come in
    // time. A good one empties the place as its list is handed over, and a second reply to the
    // same question gets false.
    auto best = read_mayhem_choice(reply, question->slots);
    return best && std::exchange(question, nullptr)->best.offer(*std::move(best));
}

}
