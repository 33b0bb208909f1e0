/*
 * Follows the augment cards that screen reading finds in a game and keeps the overlay in step with
 * them. Each pass for a known champion takes one Look, then shows either the offer or a waiting
 * state. An offer's cards appear without grades first, then with a known answer or one asked for
 * in a background task. in_flight_ is the key of what was begun and published_ of what is done; an
 * equal published_ with nothing in flight means nothing new to publish. Raising epoch_ marks
 * earlier questions as outdated.
 */
#include "services/mayhem/augment_advice.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "services/bridge/champion_catalog.hpp"
#include "services/bridge/draft_session.hpp"
#include "services/mayhem/augment_question.hpp"
#include "services/mayhem/choice_answer.hpp"

namespace tarnivel::mayhem {

namespace {

constexpr log::Target target{"tarnivel_app_lib::mayhem"};
// How long an overlay outlives a panel that can't be read: 800 ms after its last update, or 1,500
// ms after a refresh was requested.
constexpr std::uint64_t miss_lasts_ms = 800, refresh_lasts_ms = 1'500;
constexpr Duration unresolved_pause = 1s, warm_for = 20s;

std::string hero_key_of(const bridge::BridgeState& state, const Json& draft) {
    // The draft's own name for the champion wins, and the id is looked up only when that is blank.
    // The result is empty when neither leads to one, which ends the pass.
    const std::string_view named = text_of(draft["championRef"]);
    if (!trim(named).empty()) return std::string(named);
    const auto id = positive(draft["localPlayerChampionId"].as_i64());
    const auto champion = id ? bridge::champion_entry_for_id(state, *id) : std::nullopt;
    return champion ? champion->key : "";
}

// Unknown items give "null", unlike a known but empty list, so the keys built from this tell the
// two apart.
std::string items_text(const std::optional<MayhemRuntimeContext>& context) {
    return context && context->item_ids ? Json(*context->item_ids).to_text() : "null";
}

bool shows_augments_of(const Json& shown, std::string_view hero_key) {
    const std::string_view shown_hero = text_of(shown["champion"]["key"]);
    return shown["presentation"].as_text() == augments_presentation && !shown["currentAugments"].items().empty() &&
           (shown_hero.empty() || ascii_equal(shown_hero, hero_key)) && positive(shown["updatedAt"].as_i64());
}

// The game's cards can be judged: from here on their way to the player is followed.
diagnostics::DeliveryContext record_offer(bridge::BridgeState& state, std::uint64_t generation, std::uint64_t revision,
                                          const Json& panel, const OfferSlots& slots) {
    diagnostics::MayhemDelivery::Offer offer{.recognised = slots.size(), .slot_source = slots.front().source()};
    for (const MayhemOfferSlot& slot : slots) {
        offer.matched += slot.is_identified();
        // One bit for each slot: cards at 0 and 2 give 1 + 4 = 5. The mask has eight bits, so
        // higher indexes are left out.
        if (slot.index < 8) offer.slot_mask |= std::uint8_t(1U << slot.index);
        if (slot.source() != slots.front().source()) offer.slot_source = "mixed";
    }
    for (const char* place :
         {"/totalTimingMs", "/timings/total", "/environment/totalTimingMs", "/runtime/totalTimingMs"})
        if (!offer.ocr_elapsed_ms) offer.ocr_elapsed_ms = panel.at_pointer(place).as_f64();
    const std::uint64_t now = state.clock().unix_ms_u64();
    return state.area<diagnostics::MayhemDelivery>().lock()->record_mayhem_offer_eligible(now, generation, revision,
                                                                                          offer);
}

diagnostics::RequestContext record_request(bridge::BridgeState& state, const diagnostics::DeliveryContext& offer,
                                           bool by_ids, bool is_known) {
    const std::uint64_t now = state.clock().unix_ms_u64();
    return state.area<diagnostics::MayhemDelivery>().lock()->record_mayhem_choice_request(
        now, offer, by_ids ? "v3" : "v2", is_known);
}

std::uint64_t age_ms(std::uint64_t now, const Json& then) {
    // A missing time counts as 0 and so as very old. A time ahead of the clock gives age 0, where
    // the unsigned subtraction would wrap: now 1000 and then 1200 make 0, not a huge age.
    const std::uint64_t at = then.as_u64().value_or(0);
    return now > at ? now - at : 0;
}

}

AugmentAdvice::AugmentAdvice(const bridge::ServiceContext& context, backend::Service& service)
    : context_(context),
      service_(service),
      recorder_(context),
      choice_(context.tasks, "Mayhem augments"),
      detail_(context.tasks, "Mayhem champion") {}

// The answers stay, but both keys are cleared, so the next pass publishes again and can serve a
// known answer without asking.
void AugmentAdvice::stop_and_keep() {
    choice_.abort();
    detail_.abort();
    places_.clear();
    unresolved_asked_at_.reset();
    published_.clear();
    in_flight_.clear();
    champion_.clear();
}

std::size_t AugmentAdvice::forget() {
    stop_and_keep();
    ++epoch_;
    const auto answers = answers_.lock();
    const std::size_t count = answers->size();
    answers->clear();
    return count;
}

void AugmentAdvice::enter_champ_select() {
    choice_.abort_and_clear(published_);
    detail_.abort_and_clear(champion_);
}

// The panel is adjusted for its age first, and the slots, their count and the status are all read
// from that one panel, so a pass doesn't mix two readings.
AugmentAdvice::Look AugmentAdvice::look(std::string_view hero_key, std::uint64_t generation) const {
    Look now{.hero_key = std::string(hero_key),
             .generation = generation,
             .platform = mayhem_platform_snapshot(context_.bridge),
             .panel = apply_panel_staleness(current_mayhem_ocr_panel(context_.bridge),
                                            context_.bridge.clock().unix_ms_u64())};
    now.slot_count = mayhem_offer_slot_count(now.panel);
    now.slots = recognised_offer_slots(now.panel);
    now.status = panel_status(now.panel);
    return now;
}

void AugmentAdvice::run_mayhem_ingame_pass(const Json& draft, std::uint64_t generation) {
    // The flag is read and reset in one step. Without published_ the same offer no longer looks
    // finished, so it is asked about again.
    if (asked_in_vain_.exchange(false)) published_.clear();
    const std::string hero_key = hero_key_of(context_.bridge, draft);
    if (hero_key.empty()) return;
    const Look now = look(hero_key, generation);
    const auto observation = recorder_.observe_offer(now.status.empty() ? now.is_offer() : now.status == "visible",
                                                     now.slot_count, now.slots);
    recorder_.record_sighting(observation);
    note_panel(now);
    if (now.is_offer()) return show_offer(now, observation);

    choice_.detach_and_clear(published_);
    show_waiting(now);
}

void AugmentAdvice::note_panel(const Look& now) const {
    const Json& places = now.panel["panelSlots"];
    // Without a list of slots the larger count stands in: 2 recognised and 3 preserved cards make
    // 3.
    const std::size_t total =
        places.is_array() ? places.size() : std::max(now.slots.size(), preserved_panel_slots(now.panel).size());
    const std::string_view seen = now.status, status = one_of(seen, {"visible", "hidden"}) ? seen : "unknown";
    const std::uint64_t time = context_.bridge.clock().unix_ms_u64();
    context_.bridge.area<diagnostics::MayhemDelivery>().lock()->record_mayhem_panel_transition(
        time, now.generation, now.platform.data_revision, status, now.slots.size(), total);
}

void AugmentAdvice::settle() { published_ = std::exchange(in_flight_, {}); }

// A panel that can't be read for a moment doesn't take away what the player is reading.
bool AugmentAdvice::keeps_overlay(const Look& now) {
    const Json shown = bridge::mayhem_overlay_data(context_.bridge);
    // A panel known to be hidden never keeps the overlay; one known to be visible keeps this
    // champion's augments whatever their age.
    if (now.status == "hidden" || !shows_augments_of(shown, now.hero_key)) return false;
    if (now.status == "visible") return true;
    const std::uint64_t time = context_.bridge.clock().unix_ms_u64();
    const Json& runtime = shown["runtime"];
    // With an unknown status, an overlay updated 700 ms ago stays; at 900 ms it stays only while a
    // refresh is marked that was requested within the last 1,500 ms.
    return age_ms(time, shown["updatedAt"]) <= miss_lasts_ms ||
           (runtime["refreshing"].as_bool() == true && positive(runtime["refreshRequestedAt"].as_i64()) &&
            age_ms(time, runtime["refreshRequestedAt"]) <= refresh_lasts_ms);
}

void AugmentAdvice::show_waiting(const Look& now) {
    if (now.status == "visible") {
        warm_backend_connection();
        const OfferSlots cards = preserved_panel_slots(now.panel);
        if (!cards.empty()) return show_cards_being_read(now, cards);
    }
    const std::string_view label = now.status == "hidden" ? "waiting_hidden" : "waiting";
    std::string key = fmt::format("{}|{}", label, offer_signature(now.hero_key, now.slots));
    // Cards that were only begun are on the screen already.
    if ((key == published_ && in_flight_.empty()) || keeps_overlay(now)) {
        // An offer that was only begun loses its key here, so it is recorded and published anew if
        // it comes back.
        in_flight_.clear();
        return;
    }
    in_flight_ = std::move(key);
    show_hidden(now);
}

// Until the backend has answered, unless it has said that it can't.
Json AugmentAdvice::cards_without_grades(const Look& now, const Json& shown) const {
    return service_.lacks(backend::endpoint::augment_choice)
               ? unanswered_payload(context_.bridge, now.seen(), backend::not_offered)
               : ocr_waiting_payload(context_.bridge, now.seen(), shown);
}

void AugmentAdvice::show_cards_being_read(const Look& now, const OfferSlots& panel_cards) {
    const OfferSlots cards = display_slots(now.panel, now.slots);
    // The prefix differs from that of an offer's key, so once the same cards become an offer,
    // show_offer doesn't take it for finished.
    std::string key = "waiting_visible|" + offer_signature(now.hero_key, cards);
    in_flight_.clear();
    if (key == published_) {
        refresh_ocr_detections(context_, cards, now.panel, places_);
        return;
    }
    publish_mayhem_overlay(context_, [&](const Json& shown) { return cards_without_grades(now, shown); });
    published_ = std::move(key);
    log::debug(target, "mayhem: keeping augment overlay visible while OCR text stabilizes",
               {{"panel_cards", panel_cards.size()}});
}

void AugmentAdvice::show_hidden(const Look& now) {
    ++epoch_;  // what is still being asked isn't wanted any more
    publish_mayhem_overlay(context_, [&](Json shown) {
        return hidden_payload(context_.bridge, now.hero_key, std::move(shown), now.status == "hidden");
    });
    // The details are fetched once per champion, however often the overlay is hidden, until
    // champion_ is cleared or another takes its place.
    if (champion_ != now.hero_key) {
        champion_ = now.hero_key;
        Question question{.hero_key = now.hero_key, .generation = now.generation, .platform = now.platform};
        // The question owns copies of what it needs, as now may be gone when the task runs.
        detail_.start(champion_, [this, question = std::move(question)](const Scope& scope) {
            prefetch_champion_detail(scope, question);
        });
    }
    settle();
}

void AugmentAdvice::show_offer(const Look& now, const std::optional<MayhemOfferObservation>& observation) {
    const auto context = current_runtime_context(context_);
    const std::string signature = offer_signature(now.hero_key, now.slots), items = items_text(context);
    // Slot count and items are in the key, so buying an item makes the same cards a new question.
    const std::string key = fmt::format("choice|{}|slots:{}|items:{}", signature, now.slot_count, items);
    const OfferSlots cards = display_slots(now.panel, now.slots);
    if (key == published_ && in_flight_.empty()) {
        refresh_ocr_detections(context_, cards, now.panel, places_);
        return;
    }
    // Runs once for each new offer: later passes that find its key in in_flight_ go on to the
    // answer without recording or publishing it again.
    if (key != in_flight_) {
        offer_ = record_offer(context_.bridge, now.generation, now.platform.data_revision, now.panel, now.slots);
        publish_mayhem_overlay(
            context_, [&](const Json& shown) { return cards_without_grades(now, shown); }, offer_);
        in_flight_ = key;
    }
    choice_.detach();
    places_ = slot_rects_json(cards);

    const bool all_have_ids =
        std::ranges::all_of(now.slots, [](const MayhemOfferSlot& slot) { return slot.augment_id.has_value(); });
    Json older = choice_request_body_v2(now.hero_key, now.slots, context);
    // answer_key holds the server, data revision and generation, so an answer isn't reused after a
    // change of any of them; offer_key names the task in ask().
    Question question{
        .hero_key = now.hero_key,
        .offer_key = offer_key(now.hero_key, now.slots, now.slot_count),
        .answer_key = fmt::format("{}:{}:{}:{}|items:{}", now.platform.server(), now.platform.data_revision,
                                  now.generation, signature, items),
        .generation = now.generation,
        .platform = now.platform,
        .slots = now.slots,
        .observation = observation,
    };
    question.body = all_have_ids ? choice_request_body_v3(now.hero_key, "v3", now.slots, context) : std::move(older);
    // older was moved into the body only when a card lacks its id, so here it is still whole.
    // Whether older_body is set is also what ask() records as a question by ids.
    if (all_have_ids) question.older_body = std::move(older);
    if (!serve_known_answer(now, question)) ask(now, std::move(question));
}

void AugmentAdvice::record_answer(const Question& question,
                                  const diagnostics::MayhemDelivery::Response& response) const {
    const std::uint64_t now = context_.bridge.clock().unix_ms_u64();
    context_.bridge.area<diagnostics::MayhemDelivery>().lock()->record_mayhem_recommendation_diagnostic(
        now, question.request, response);
}

// True means that nothing is left to ask in this pass, even when the answer no longer counted and
// wasn't shown.
bool AugmentAdvice::serve_known_answer(const Look& now, Question& question) {
    Json answer;
    {
        const auto answers = answers_.lock();
        const auto known = answers->find(question.answer_key);
        if (known == answers->end()) return false;
        answer = known->second;
    }
    const auto is_current = [&] {
        return is_ingame_runtime_current(context_.bridge, now.generation, now.platform.data_revision);
    };
    ++epoch_;  // an earlier question's answer would replace this one
    question.request = record_request(context_.bridge, offer_, is_choice_v3(answer), true);
    const Json shown = publish_choice_result(
        context_, {now.platform, is_current},
        [&] { return answered_payload(context_.bridge, now.seen(), answer, true); }, offer_);
    if (shown.is_null()) {  // it doesn't count any more: the next pass asks
        record_answer(question,
                      {.outcome = "stale_discard", .cache_hit = true, .stale_reason = "runtime_generation_changed"});
        // Without settle() the key stays in in_flight_, so the next pass doesn't take the offer
        // for finished.
        return true;
    }
    const auto cards = count_cards(shown["currentAugments"]);
    record_answer(question, {.outcome = "success",
                             .cache_hit = true,
                             .recommendations = cards.actionable,
                             .without_data = cards.without_data});
    recorder_.record_choice(question.observation, answer, shown["currentAugments"]);
    settle();
    return true;
}

void AugmentAdvice::ask(const Look& now, Question question) {
    const TimePoint time = context_.bridge.clock().now();
    // Within the pause nothing is asked and in_flight_ stays, so a later pass with the same cards
    // tries again: asked at 0 s, held back at 0.4 s, asked once more from 1 s on.
    if (!std::ranges::all_of(now.slots, &MayhemOfferSlot::is_identified)) {
        // Its text still changes with each look, and every text would be another question.
        if (unresolved_asked_at_ && time - *unresolved_asked_at_ < unresolved_pause) return;
        unresolved_asked_at_ = time;
    }
    question.epoch = ++epoch_;
    question.request = record_request(context_.bridge, offer_, question.older_body.has_value(), false);
    // From here the offer counts as finished, so later passes with the same key only refresh its
    // places instead of asking again while the task runs.
    settle();
    std::string key = question.offer_key;
    choice_.start(std::move(key), [this, question = std::move(question)](const Scope& scope) {
        fetch_augment_choice(scope, question);
    });
}

void AugmentAdvice::warm_backend_connection() {
    const TimePoint now = context_.bridge.clock().now();
    if (warmed_at_ && now - *warmed_at_ < warm_for) return;
    // Set before the call and whatever comes of it, so a failed greeting isn't repeated within 20
    // seconds either.
    warmed_at_ = now;
    context_.tasks.start("Mayhem backend", [this](const Scope& scope) {
        // The reply doesn't matter; the call is there to have the connection ready for a question.
        static_cast<void>(service_.ask_once(
            scope, {.endpoint = backend::endpoint::greeting, .limit = 5s, .token = backend::Token::none}));
    });
}

}
