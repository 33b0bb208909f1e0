/*
 * Reads a match's recorded offers from the choices table and weighs whether each one is known in
 * full. load_choice_entries turns rows into OfferEvidence, read_cards fills in the cards, and
 * weigh_sightings then withdraws certainty where the sightings table disagrees. conclude_choices
 * works afterwards on the same vector: it compares the offers with the augments held at the end
 * and writes its verdict into their payloads. The complete flag ties the steps together. After
 * read_cards has set it, later steps can clear it but not set it again.
 */
#include "services/mayhem/ledger/offer_evidence.hpp"
#include <algorithm>
#include <map>

namespace tarnivel::mayhem {

namespace {

constexpr std::size_t most_rows = 512;

Result<bool> holds(Database& database, std::string_view question, std::initializer_list<SqlValue> values = {}) {
    return TRY(database.value(question, values))
    == SqlValue(std::int64_t(1));
}

// A payload without slot_count counts as three cards. One with an unreadable or odd count is still
// read as three, but can't be complete.
void read_cards(OfferEvidence& offer, bool recognised) {
    const Json* count = offer.payload.find("slot_count");
    const std::uint64_t said = count ? count->as_u64().value_or(0) : 3;
    const bool valid = said == 3 || said == 4;
    const std::uint64_t slots = valid ? said : 3;
    const Json& cards = offer.payload["cards"];
    std::size_t distinct = 0;
    for (const Json& card : cards.items()) {
        const auto slot = card["slot"].as_u64();
        const auto id = card["augment_id"].as_i64();
        if (!slot || *slot >= slots || !id || !is_augment_id(*id)) continue;
        auto& place = offer.cards[*slot];
        // A second card for a place already filled replaces the card there but adds nothing to the
        // count, and neither does an augment seen in another place. Three cards holding 7, 7 and 9
        // give two distinct ones, so the offer stays incomplete.
        if (!place) distinct += offer.offered.insert(*id).second;
        place = id;
    }
    offer.complete = recognised && valid && offer.payload["completeness"].as_text() == "complete" &&
                     cards.size() == slots && distinct == slots;
}

// A look that saw another card there takes away the certainty.
Result<> compare_sightings(Database& database, const std::string& scope, std::int64_t game_id, std::string_view query,
                           OfferEvidence& offer) {
    std::size_t rows = 0;
    return database.each(query, {scope, game_id, offer.session, offer.episode}, [&](const SqlRow& row) {
        // The query fetches one row more than the limit, so row 513 means that some looks may have
        // gone uncompared.
        if (++rows > most_rows) offer.complete = false;
        // An empty slot in a look proves nothing and is passed over. A look that names a card
        // where the choice has none does count as a contradiction.
        for (int i = 0; i < 4; ++i)
            if (const auto id = row.integer(i); id && id != offer.cards[std::size_t(i)]) offer.complete = false;
        return offer.complete;
    });
}

Result<> weigh_sightings(Database& database, const std::string& scope, std::int64_t game_id,
                         std::vector<OfferEvidence>& offers) {
    if (!TRY(holds(database, "SELECT EXISTS(SELECT 1 FROM sqlite_master WHERE type='table' AND name='sightings')")))
        return {};
    // A look whose episode has no choice row means that an offer of this match is absent from the
    // list. It could have held any of the final augments, so every offer loses its certainty, not
    // just one.
    if (TRY(holds(database,
                  "SELECT EXISTS(SELECT 1 FROM sightings s WHERE s.account_scope=?1 AND s.game_id=?2 AND NOT "
                  "EXISTS(SELECT 1 FROM choices c WHERE c.account_scope=s.account_scope AND c.game_id=s.game_id AND "
                  "c.session=s.session AND c.episode=s.episode))",
                  {scope, game_id})))
        for (OfferEvidence& offer : offers) offer.complete = false;
    // A table without the slot3 column gets NULL in its place, so that each row has four columns
    // for compare_sightings.
    const std::string query = fmt::format(
        "SELECT slot0,slot1,slot2,{} FROM sightings WHERE account_scope=?1 AND game_id=?2 AND session=?3 "
        "AND episode=?4 LIMIT {}",
        TRY(has_fourth_slot(database)) ? "slot3" : "NULL", most_rows + 1);
    for (OfferEvidence& offer : offers) TRY(compare_sightings(database, scope, game_id, query, offer));
    return {};
}

}

Result<bool> has_fourth_slot(Database& database) {
    return holds(database, "SELECT EXISTS(SELECT 1 FROM pragma_table_info('sightings') WHERE name='slot3')");
}

Result<std::vector<OfferEvidence>> load_choice_entries(Database& database, const std::string& account_scope,
                                                       std::int64_t game_id) {
    std::vector<OfferEvidence> offers;
    // The limit is most_rows + 1, so that a match with too many offers is refused below instead of
    // being cut short unnoticed. An unreadable payload still yields an entry; with no cards it is
    // incomplete, and that holds back conclusions for the whole match.
    TRY(
        database.each("SELECT session,episode,recognized_complete,payload FROM choices WHERE account_scope=?1 AND "
                      "game_id=?2 LIMIT 513",
                      {account_scope, game_id}, [&](const SqlRow& row) {
                          OfferEvidence& offer = offers.emplace_back();
                          offer.session = row.text(0).value_or("");
                          offer.episode = row.integer(1).value_or(0);
                          offer.payload = parse_json(row.text(3).value_or("")).value_or(Json());
                          read_cards(offer, row.integer(2) == 1);
                          return true;
                      }));
    if (offers.size() > most_rows) return fail("a match with too many offers");
    TRY(weigh_sightings(database, account_scope, game_id, offers));
    return offers;
}

// Works by elimination, so it needs the offers of the whole match at once. With offers {1,2,3} and
// {4,5,6} and final augments 2 and 5, each offer has one candidate, and both are confirmed. With
// {1,2,3} and {2,5,6}, augment 2 could come from either, so neither is confirmed.
void conclude_choices(std::vector<OfferEvidence>& offers, std::span<const std::int64_t> final_augments) {
    std::map<std::int64_t, int> times_offered;
    for (const std::int64_t id : final_augments)
        times_offered[id] =
            int(std::ranges::count_if(offers, [&](const OfferEvidence& offer) { return offer.offered.contains(id); }));
    const bool all_complete = std::ranges::all_of(offers, &OfferEvidence::complete);
    // An offer that nobody saw may have held the same augments.
    const bool some_unseen = std::ranges::any_of(times_offered, [](const auto& each) { return each.second == 0; });

    std::size_t confirmed = 0;
    std::vector<std::optional<std::int64_t>> taken;
    for (const OfferEvidence& offer : offers) {
        std::vector<std::int64_t> possible;
        // set_intersection needs both ranges sorted, which the two sets guarantee; the set also
        // drops repeated final augments.
        std::ranges::set_intersection(offer.offered, std::set(final_augments.begin(), final_augments.end()),
                                      std::back_inserter(possible));
        const bool sure = all_complete && !some_unseen && possible.size() == 1 && times_offered[possible.front()] == 1;
        taken.push_back(sure ? std::optional(possible.front()) : std::nullopt);
        confirmed += sure;
    }

    const std::string_view status = !all_complete || some_unseen         ? "incomplete"
                                    : confirmed == final_augments.size() ? "complete"
                                                                         : "unknown";
    // The status depends on the number confirmed in the whole match, so the payloads are written
    // in a second pass. taken has one entry per offer, in the same order.
    for (std::size_t i = 0; i < offers.size(); ++i) {
        if (!offers[i].payload.is_object()) continue;
        offers[i].payload.set("selected_augment_id", taken[i]);
        offers[i].payload.set("selection_status", taken[i] ? "confirmed" : "unknown");
        offers[i].payload.set("match_record_status", status);
    }
}

}
