/*
 * Decides which offers on the screen go to the ledger, and writes them in background tasks.
 * observe_offer numbers what it is shown: an episode is one offer, a revision a change in its
 * recognised cards. Its result comes back through record_sighting or record_choice, which build
 * the payload; record then makes sure that the offer is still shown, marks the revision and starts
 * the task. state_ guards numbers and marks, while writing_ lets one task write at a time. A
 * failed write takes its mark back and begins a pause.
 */
#include "services/mayhem/ledger/choice_recorder.hpp"
#include <algorithm>
#include <set>
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "base/core/numbers.hpp"
#include "platform/system/process_snapshot.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/mayhem/ledger/choice_ledger.hpp"
#include "services/mayhem/ledger/offer_evidence.hpp"
#include "services/mayhem/session_generation.hpp"
#include "services/settings/account_identity.hpp"
#include "services/settings/runtime_auth.hpp"

namespace tarnivel::mayhem {

namespace {

constexpr log::Target target{"tarnivel_app_lib::mayhem"};
constexpr std::uint64_t retry_pause_ms = 5000;  // offers are looked at many times a second

OfferedAugments offer_slots_from_cards(const OfferSlots& cards, std::uint64_t slot_count) {
    OfferedAugments slots;
    // Cards are placed by their own index, not by their order. An id that can't be an augment's
    // leaves its slot empty, like a card not yet read.
    for (const MayhemOfferSlot& card : cards)
        if (card.index < slot_count)
            slots[card.index] = card.augment_id && is_augment_id(*card.augment_id) ? card.augment_id : std::nullopt;
    return slots;
}

// An unread card contradicts nothing. Seen 11, none, 12 and now 11, 13, none may be the same
// offer; seen 11, 14, 12 can't be.
bool contradicts(const OfferedAugments& seen, const OfferedAugments& now) {
    for (std::size_t i = 0; i < now.size(); ++i)
        if (seen[i] && now[i] && seen[i] != now[i]) return true;
    return false;
}

std::optional<std::int64_t> recommendation_augment_id(const Json& entry) {
    // An id of 0 or more decides alone; augment_id is asked only when it is missing or negative.
    if (const auto id = entry["id"].as_i64(); id && *id >= 0) return positive(id);
    return positive(entry["augment_id"].as_i64());
}

// With with_data, entries marked no_data are passed over: they may still describe a card, but are
// no advice about it.
const Json* entry_for(std::span<const Json> entries, std::int64_t id, bool with_data) {
    const auto found = std::ranges::find_if(entries, [&](const Json& entry) {
        return recommendation_augment_id(entry) == id && !(with_data && entry["no_data"].as_bool() == true);
    });
    return found == entries.end() ? nullptr : &*found;
}

Json grade(const Json& value) { return one_of(value, {"A", "B", "C", "D", "E", "S"}) ? value : Json(); }

// Both bounds must hold, so NaN becomes null like any number outside them.
Json percentage(const Json& value) {
    const auto number = value.as_f64();
    return number && *number >= 0 && *number <= 100 ? value : Json();
}

Json resource_version(const Json& value) {
    const std::string_view text = text_of(value);
    const bool plain = std::ranges::all_of(text, [](char c) {
        return is_ascii_digit(char32_t(c)) || is_ascii_letter(char32_t(c)) || std::string_view("-_.:").contains(c);
    });
    return !text.empty() && text.size() <= 128 && plain ? value : Json();
}

Json payload_of(const MayhemOfferObservation& seen, std::span<const Json> current_augments) {
    const Json nothing;
    std::set<std::int64_t> distinct;
    Json cards = Json::array();
    for (std::size_t i = 0; i < seen.slot_count; ++i) {
        const auto& id = seen.slots[i];
        const Json* entry = id ? entry_for(current_augments, *id, false) : nullptr;
        const Json& advice = entry ? *entry : nothing;
        if (id) distinct.insert(*id);
        cards.push(Json::object({{"slot", i},
                                 {"augment_id", id},
                                 {"grade", grade(advice["grade"])},
                                 {"score", percentage(advice["score"])},
                                 {"win_rate", percentage(advice["win_rate"])}}));
    }
    // Complete takes as many different ids as there are slots: 11, 12, 12 in three slots are two,
    // so partial. This matters to the ledger, where a partial look can't replace a complete one.
    return Json::object({{"schema_version", "mayhem_choice_observation_v1"},
                         {"slot_count", seen.slot_count},
                         {"completeness", distinct.size() == seen.slot_count ? "complete" : "partial"},
                         {"recommendation_count", 0},
                         {"cards", std::move(cards)},
                         {"resource_version", nullptr},
                         {"selected_augment_id", nullptr},
                         {"selection_status", "unconfirmed"}});
}

}

std::optional<MayhemLedgerIdentity> MayhemChoiceRecorder::current_ledger_identity() const {
    bridge::BridgeState& state = context_.bridge;
    const auto game_id = bridge::current_game_id(state);
    if (!settings::is_runtime_authenticated(context_.settings) || !bridge::is_current_session_mayhem(state) ||
        !is_playing(bridge::current_gameflow_phase(state)) || !positive(game_id))
        return {};
    MayhemLedgerIdentity identity{.match = live_client::live_match_identity_key(state),
                                  .data_revision = mayhem_platform_snapshot(state).data_revision,
                                  .game_id = *game_id};
    const SessionGeneration generation = mayhem_generation_snapshot(state);
    identity.activity_generation = generation.count;
    const bool has_owner =
        identity.match.user_scope != settings::guest_scope && identity.match.account != settings::unbound_account;
    // The match key and the game id are obtained separately. Unless both name the same game, an
    // offer could be filed under the wrong match.
    if (!has_owner || !generation.active || identity.match.game != std::to_string(*game_id)) return {};
    return identity;
}

std::optional<MayhemOfferObservation> MayhemChoiceRecorder::observe_offer(bool visible, std::uint64_t slot_count,
                                                                          const OfferSlots& cards) {
    const OfferedAugments slots = offer_slots_from_cards(cards, slot_count);
    // Asked before state_ is locked, so that the lock isn't held during these lookups.
    const auto identity = current_ledger_identity();
    const auto state = state_.lock();
    // A new identity, or the same one coming back after none, starts the counts again. The session
    // is part of the ledger's key, so its new name keeps the restarted episodes apart from the
    // rows of earlier ones.
    if (identity && state->identity != identity) {
        *state = State{.identity = identity};
        state->last.identity = *identity;
        state->last.session = fmt::format("{}-{}", own_process_id(), context_.bridge.clock().unix_ms());
    }
    state->identity = identity;
    if (!identity || !visible) {
        // The next visible look begins a new episode, even with the same cards.
        state->offer_active = false;
        return {};
    }

    MayhemOfferObservation& last = state->last;
    // Compared with the last id known for each slot, not with the last look alone. A card that
    // reads 11, then nothing, then 11 stays in its episode; 11, then nothing, then 13 begins
    // another.
    if (!state->offer_active || slot_count != last.slot_count || contradicts(state->episode_slots, slots)) {
        ++last.episode;
        last.slot_count = slot_count;
        last.slots = state->episode_slots = {};
        state->recorded = {};
    }
    state->offer_active = true;
    // Revisions aren't set back by a new episode, so the marks in recorded can be compared with
    // them. A card that is lost raises the revision just like one newly read.
    if (slots != last.slots) {
        ++last.revision;
        last.slots = slots;
    }
    for (std::size_t i = 0; i < slots.size(); ++i)
        if (slots[i]) state->episode_slots[i] = slots[i];
    return last;
}

// Only the latest observation may be recorded, and each kind has its own mark, so a sighting
// doesn't keep the choice of the same revision from being stored.
bool MayhemChoiceRecorder::State::is_pending(Kind kind, const MayhemOfferObservation& observation,
                                             std::uint64_t now_ms) const {
    return offer_active && identity && last == observation && recorded[kind] < observation.revision &&
           !pause_lasts(retry_at_ms, now_ms, retry_pause_ms);
}

// The observation may be older than the screen by the time its advice has come. So the panel is
// read again, and must still give the same match, slot count and cards.
bool MayhemChoiceRecorder::is_still_shown(const MayhemOfferObservation& observation) const {
    const Json panel = apply_panel_staleness(current_mayhem_ocr_panel(context_.bridge), now_ms());
    const std::uint64_t slot_count = mayhem_offer_slot_count(panel);
    return current_ledger_identity() == observation.identity && panel_status(panel) != "hidden" &&
           slot_count == observation.slot_count &&
           offer_slots_from_cards(recognised_offer_slots(panel), slot_count) == observation.slots;
}

void MayhemChoiceRecorder::record_sighting(const std::optional<MayhemOfferObservation>& observation) {
    // The lock ends with this condition, so record can take it again below.
    if (!observation || !state_.lock()->is_pending(sighting, *observation, now_ms())) return;
    if (std::ranges::any_of(observation->slots, [](const auto& id) { return id.has_value(); }))
        record(sighting, *observation, payload_of(*observation, {}));
}

void MayhemChoiceRecorder::record_choice(const std::optional<MayhemOfferObservation>& observation, const Json& answer,
                                         const Json& current_augments) {
    if (!observation) return;
    const Json* recommendations = answer.find("recommendations");
    // An answer that has recommendations is judged by them alone, even if they are empty.
    const auto entries = (recommendations ? *recommendations : answer["card_footer_blocks"]).items();
    const auto advised = std::ranges::count_if(
        observation->slots, [&](const auto& id) { return id && entry_for(entries, *id, true) != nullptr; });
    // Without advice on any of the offered cards this isn't a choice worth storing; the sighting
    // already tells what was offered.
    if (advised == 0) return;
    Json payload = payload_of(*observation, current_augments.items());
    payload.set("recommendation_count", advised);
    payload.set("resource_version", resource_version(answer["resource_version"]));
    record(choice, *observation, std::move(payload));
}

void MayhemChoiceRecorder::record(Kind kind, const MayhemOfferObservation& observation, Json payload) {
    if (!is_still_shown(observation)) return;
    {
        const auto state = state_.lock();
        // Asked under the same lock that sets the mark, so two callers can't both start a task for
        // one revision.
        if (!state->is_pending(kind, observation, now_ms())) return;
        state->recorded[kind] = observation.revision;
    }
    // The task uses this recorder, which must outlive it, but has its own copies of observation
    // and payload.
    context_.tasks.start("Mayhem ledger", [this, kind, observation, payload = std::move(payload)](const Scope&) {
        write(kind, observation, payload);
    });
}

void MayhemChoiceRecorder::write(Kind kind, const MayhemOfferObservation& observation, const Json& payload) {
    // The ledger waits just a moment for a busy file, so tasks writing side by side could fail
    // each other.
    const std::lock_guard one_at_a_time(writing_);
    const bool is_sighting = kind == sighting;
    const auto stored = [&]() -> Result<> {
        const ChoiceLedger ledger = TRY(ChoiceLedger::of_this_user());
        return ledger.store(is_sighting ? ChoiceLedger::Kind::sighting : ChoiceLedger::Kind::choice, observation,
                            payload);
    }();
    if (stored) return;
    log::warn(target,
              is_sighting ? "mayhem: local sighting record unavailable" : "mayhem: local choice record unavailable",
              {{"err", stored.error().text()}});
    const auto state = state_.lock();
    // The pause holds for both kinds.
    state->retry_at_ms = now_ms() + retry_pause_ms;
    // The mark is taken back only while this is still the latest look. Otherwise it may already
    // stand for a newer revision, which would then be written twice.
    if (state->identity == observation.identity && state->last.episode == observation.episode &&
        state->last.revision == observation.revision)
        state->recorded[kind] = 0;
}

}
