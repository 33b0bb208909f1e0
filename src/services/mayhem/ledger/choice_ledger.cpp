/*
 * Keeps the offers of Mayhem matches in an SQLite file: choices has a row with a JSON payload for
 * each episode, sightings one for each revision of its cards. A sighting is written to both
 * tables, a choice to the first alone. Later the unconfirmed matches are listed, and the augments
 * of a finished one are used to rewrite its payloads. New evidence resets those conclusions, which
 * makes the match pending again.
 */
#include "services/mayhem/ledger/choice_ledger.hpp"
#include <set>
#include "base/core/log.hpp"
#include "base/store/sqlite.hpp"
#include "platform/system/runtime_env.hpp"
#include "services/mayhem/ledger/offer_evidence.hpp"
#include "services/settings/account_identity.hpp"

namespace tarnivel::mayhem {

namespace {

constexpr log::Target target{"tarnivel_app_lib::mayhem"};
constexpr DatabaseOptions writing{.busy_ms = 100, .wal = false};
// For listing and confirming: where no file exists there is nothing to confirm, so none is
// created.
constexpr DatabaseOptions existing{.create = false, .busy_ms = 100, .wal = false};
constexpr std::size_t most_looked_at = 100, most_pending = 10;

constexpr std::string_view choices_table =
    "CREATE TABLE IF NOT EXISTS choices (account_scope TEXT NOT NULL, game_id INTEGER NOT NULL, session TEXT NOT NULL, "
    "generation INTEGER NOT NULL, episode INTEGER NOT NULL, revision INTEGER NOT NULL, recognized_complete INTEGER NOT "
    "NULL, payload TEXT NOT NULL, PRIMARY KEY(account_scope,game_id,session,episode))";
constexpr std::string_view sightings_table =
    "CREATE TABLE IF NOT EXISTS sightings (account_scope TEXT NOT NULL, game_id INTEGER NOT NULL, session TEXT NOT "
    "NULL, episode INTEGER NOT NULL, revision INTEGER NOT NULL, slot0 INTEGER, slot1 INTEGER, slot2 INTEGER, slot3 "
    "INTEGER, PRIMARY KEY(account_scope,game_id,session,episode,revision))";

// A surer look replaces a less sure one; of equal ones the newer, and of one look the one with more advice.
constexpr std::string_view upsert_choice =
    "INSERT INTO choices(account_scope,game_id,session,generation,episode,revision,recognized_complete,payload) "
    "VALUES(?1,?2,?3,?4,?5,?6,?7,?8) ON CONFLICT(account_scope,game_id,session,episode) DO UPDATE SET "
    "revision=excluded.revision,recognized_complete=excluded.recognized_complete,payload=excluded.payload WHERE "
    "excluded.recognized_complete>=choices.recognized_complete AND (excluded.revision>choices.revision OR "
    "(excluded.revision=choices.revision AND COALESCE(json_extract(excluded.payload,'$.recommendation_count'),0)>CASE "
    "WHEN json_valid(choices.payload) THEN COALESCE(json_extract(choices.payload,'$.recommendation_count'),0) ELSE 0 "
    "END))";
// Touches only rows that have a conclusion to undo, which any of the three fields may show. The
// CASE keeps the JSON functions away from malformed text, on which SQLite would raise an error and
// fail the whole statement.
constexpr std::string_view reset_selections =
    "UPDATE choices SET payload=json_set(payload, '$.selected_augment_id', NULL, '$.selection_status', 'unconfirmed', "
    "'$.match_record_status', 'unknown') WHERE account_scope=?1 AND game_id=?2 AND CASE WHEN json_valid(payload) THEN "
    "json_type(payload)='object' AND (COALESCE(json_extract(payload,'$.selection_status'),'unconfirmed')<>"
    "'unconfirmed' OR json_extract(payload,'$.selected_augment_id') IS NOT NULL OR "
    "COALESCE(json_extract(payload,'$.match_record_status'),'unknown')<>'unknown') ELSE 0 END";
// A payload without a status counts as unconfirmed, and so does one that isn't valid JSON. One
// such row is enough for the match.
constexpr std::string_view has_pending_choice =
    "SELECT EXISTS(SELECT 1 FROM choices WHERE account_scope=?1 AND game_id=?2 AND CASE WHEN json_valid(payload) THEN "
    "COALESCE(json_extract(payload,'$.selection_status'),'unconfirmed')='unconfirmed' ELSE 1 END)";

SqlValue sql(std::optional<std::int64_t> id) { return id ? SqlValue(*id) : SqlValue(); }

// Files of earlier releases know three cards.
Result<> add_fourth_slot(Database& database) {
    // SQLite refuses to add a column that is already there, so this is asked each time.
    if (TRY(has_fourth_slot(database))) return {};
    return database.run_script("ALTER TABLE sightings ADD COLUMN slot3 INTEGER");
}

Result<bool> add_sighting(Database& database, const std::string& scope, const MayhemOfferObservation& seen) {
    TRY(database.run_script(sightings_table));
    TRY(add_fourth_slot(database));
    const auto& [a, b, c, d] = seen.slots;
    // The revision is part of the primary key. The same one seen again is ignored and changes no
    // row, which gives false: it is no new evidence.
    return TRY(
        database.run("INSERT OR IGNORE INTO "
                     "sightings(account_scope,game_id,session,episode,revision,slot0,slot1,slot2,slot3) "
                     "VALUES(?1,?2,?3,?4,?5,?6,?7,?8,?9)",
                     {scope, seen.identity.game_id, seen.session, std::int64_t(seen.episode),
                      std::int64_t(seen.revision), sql(a), sql(b), sql(c), sql(d)}))
    == 1;
}

Result<> check_match(const ChoiceLedger::FinishedMatch& match) {
    // The set is smaller than the list when an augment repeats: 11, 11, 12 leaves two of three,
    // and the match is refused.
    const std::set<std::int64_t> different(match.augments.begin(), match.augments.end());
    if (match.game_id <= 0 || match.augments.empty() || different.size() != match.augments.size() ||
        !std::ranges::all_of(different, is_augment_id))
        return fail("invalid input");
    return {};
}

}

Result<ChoiceLedger> ChoiceLedger::of_this_user() {
    return ChoiceLedger(TRY(app_data_dir()) / "mayhem_choice_history_v1.sqlite3");
}

Result<> ChoiceLedger::store(Kind kind, const MayhemOfferObservation& seen, const Json& payload) const {
    auto stored = write(kind, seen, payload);
    if (stored) return stored;
    // A damaged file would refuse every later offer, too.
    const fs::path kept = TRY(in("putting a damaged file aside", Database::put_damaged_aside(file_)));
    // Nothing was put aside, so the first error stands. Otherwise the offer is tried once more,
    // which begins a new file.
    if (kept.empty()) return stored;
    log::error(target, "mayhem: the offers recorded so far were damaged; they were put aside",
               {{"kept", kept.string()}});
    return write(kind, seen, payload);
}

Result<> ChoiceLedger::write(Kind kind, const MayhemOfferObservation& seen, const Json& payload) const {
    auto database = TRY(Database::open(file_, writing));
    TRY(database.run_script(choices_table));
    const std::string scope = settings::account_scope_hash(seen.identity.match.user_scope, seen.identity.match.account);
    // 1 or 0, since the upsert compares it as a number.
    const std::int64_t complete = payload["completeness"].as_text() == "complete";
    return database.transaction([&]() -> Result<> {
        // Sighting, choice and reset share a transaction, so that new evidence isn't stored beside
        // an old conclusion.
        const bool is_new = kind == Kind::sighting && TRY(add_sighting(database, scope, seen));
        // Changes no row when the stored look is surer: a complete revision 2 stays when a partial
        // revision 3 comes. At the same revision a choice replaces a sighting, whose payload
        // counts 0 recommendations, but not the other way round.
        const auto changed = TRY(database.run(
            upsert_choice, {scope, seen.identity.game_id, seen.session, std::int64_t(seen.identity.activity_generation),
                            std::int64_t(seen.episode), std::int64_t(seen.revision), complete, payload.to_text()}));
        // Resets all offers of the match and not just this one, because reconcile_choices
        // concludes them together.
        if (is_new || changed == 1) TRY(database.run(reset_selections, {scope, seen.identity.game_id}));
        return {};
    });
}

Result<std::vector<std::int64_t>> ChoiceLedger::list_games_with_pending_choices(
    std::string_view account_scope, std::span<const std::int64_t> game_ids) const {
    auto database = TRY(Database::open(file_, existing));
    std::vector<std::int64_t> pending;
    std::set<std::int64_t> looked_at;
    // Repeated and invalid ids use up the 100 as well.
    for (const std::int64_t id : game_ids.first(std::min(game_ids.size(), most_looked_at))) {
        if (id <= 0 || !looked_at.insert(id).second) continue;
        if (TRY(database.value(has_pending_choice, {std::string(account_scope), id})) == SqlValue(std::int64_t(1)))
            pending.push_back(id);
        if (pending.size() == most_pending) break;
    }
    return pending;
}

Result<> ChoiceLedger::reconcile_choices(const FinishedMatch& match) const {
    TRY(check_match(match));
    auto database = TRY(Database::open(file_, existing));
    const std::string scope(match.account_scope);
    return database.transaction([&]() -> Result<> {
        auto offers = TRY(load_choice_entries(database, scope, match.game_id));
        // Gets all offers of the match at once, and changes their payloads in place.
        conclude_choices(offers, match.augments);
        // Only the payload is rewritten. Revision and completeness stay, so a later look is still
        // ranked against what was really seen. A row whose payload isn't an object is left alone.
        for (const OfferEvidence& offer : offers)
            if (offer.payload.is_object())
                TRY(database.run(
                    "UPDATE choices SET payload=?1 WHERE account_scope=?2 AND game_id=?3 AND session=?4 AND episode=?5",
                    {offer.payload.to_text(), scope, match.game_id, offer.session, offer.episode}));
        // Comes last and inside the transaction, so that a change of account during the updates
        // makes it fail instead of being committed.
        if (match.binding_generation != settings::account_binding_generation()) return fail("account changed");
        return {};
    });
}

}
