/*
 * Goes through the 200 newest matches of an account and sorts those it played in into matches with
 * a finished gank profile and matches that still need one. A stored profile is used when its input
 * hash equals the key made from the present match and timeline texts; otherwise the raw blobs are
 * handed back as pending work. JSON is parsed through selections that keep just the members needed
 * here.
 */
#include "services/match_store/gank_profiles.hpp"
#include "base/game/ganks/gank_summary.hpp"
#include "base/game/ganks/match_gank_profile.hpp"
#include "services/settings/account_identity.hpp"

namespace tarnivel::match_store {

namespace {

// Limits how many pairs of blobs one call hands out. A pending match beyond it is left out of the
// result altogether.
constexpr std::size_t most_pending = 50;

// Of a match only what tells where it was played and by whom, whatever its source has wrapped around it
const JsonSelection& place_and_players() {
    static const auto selection = [] {
        const auto whole = JsonSelection::whole();
        const auto player = JsonSelection::each(JsonSelection::members(
            {{"participantId", whole}, {"puuid", whole}, {"player", JsonSelection::members({{"puuid", whole}})}}));
        const auto match = [&](std::vector<JsonSelection::Member> wrapped) {
            std::vector<JsonSelection::Member> members = {
                {"mapId", whole}, {"queueId", whole}, {"participants", player}, {"participantIdentities", player}};
            std::ranges::move(wrapped, std::back_inserter(members));
            return JsonSelection::members(std::move(members));
        };
        const auto with_info = match({{"info", match({})}});
        // The same members are looked for at the top, under "info", under "data" and under "data"
        // then "info". The selection is built on first use and then shared by later calls.
        return match({{"info", match({})}, {"data", with_info}});
    }();
    return *selection;
}

// Of a profile only what is added up
const JsonSelection& own_figures() {
    static const auto selection = [] {
        const auto whole = JsonSelection::whole();
        std::vector<JsonSelection::Member> figures;
        // Whatever adds up the profiles sees these keys and no others, so a further figure has to
        // be listed here too.
        for (const char* key : {"participantId", "position", "gankedDeathsByLane", "ganksSucceededByLane",
                                "earlyGanksSucceeded", "counterGanksSucceeded"})
            figures.push_back({key, whole});
        const auto rows = JsonSelection::each(JsonSelection::members(std::move(figures)));
        return JsonSelection::members({{"schemaVersion", whole}, {"participantRows", rows}});
    }();
    return *selection;
}

// Text that can't be parsed, a match that doesn't qualify and an account that isn't found among
// the players all give an empty result. Both checks see only what place_and_players lets through,
// so a member they come to need must be added there.
std::optional<std::int64_t> participant_of(std::string_view match, std::string_view puuid) {
    const auto known = parse_selected_json(match, place_and_players());
    return known && gank_match_qualifies(*known) ? find_account_participant_id(*known, puuid) : std::nullopt;
}

// Both are empty when the join found no stored profile.
struct StoredProfile {
    std::string input_hash, blob;
};

// Keeps a view of the puuid and a reference to the failures, so both must outlive the list. take()
// moves the result out and is meant to be the last call.
class BundleList {
public:
    BundleList(std::string_view puuid, bool with_pending, const GankProfileFailures& failures)
        : puuid_(puuid), with_pending_(with_pending), failures_(failures) {}

    // The texts are hashed as they are stored, so the timeline of a match that was read before isn't parsed again.
    void add(std::int64_t game_id, std::string match_blob, std::string timeline_blob, const StoredProfile& stored) {
        const auto match = blob_text(match_blob), timeline = blob_text(timeline_blob);
        if (!match || !timeline) return;
        const auto participant = participant_of(*match, puuid_);
        if (!participant) return;
        // Made from both texts, so a change in either one makes the stored profile count as
        // outdated.
        std::string key = gank_profile_cache_key(*match, *timeline);
        // If the key fits but the blob can't be decoded, control falls through to the pending
        // branch, so the profile can be computed anew.
        if (stored.input_hash == key)
            if (auto profile = decode_blob(stored.blob, own_figures())) {
                found_.profiled.push_back({*participant, *std::move(profile)});
                return;
            }
        // A failure is remembered with its key, so a match that failed before is offered again
        // once its match or timeline text has changed.
        if (with_pending_ && found_.pending.size() < most_pending && !failures_.contains({game_id, key}))
            found_.pending.push_back({game_id, std::move(key), std::move(match_blob), std::move(timeline_blob)});
    }
    CanonicalMatchBundles take() { return std::move(found_); }

private:
    std::string_view puuid_;
    bool with_pending_;
    const GankProfileFailures& failures_;
    CanonicalMatchBundles found_;
};

}

// One name serves as consumer and schema version. The join in list_canonical_match_bundles spells
// that name out, so gank_profile_schema and the SQL have to change together, or stored profiles
// are no longer found.
DerivedProduct gank_profile_product(std::string_view cache_key, const Json& profile) {
    const std::string name(gank_profile_schema);
    return {
        .consumer = name, .schema_version = name, .input_hash = std::string(cache_key), .data = encode_blob(profile)};
}

Result<CanonicalMatchBundles> list_canonical_match_bundles(std::string_view account_key, bool with_pending,
                                                           const GankProfileFailures& failures) {
    Database database = TRY(open_match_data_hub());
    BundleList list(settings::puuid_of_account(account_key), with_pending, failures);
    // NULLIF turns a creation time of 0 into NULL, so such a match, like one without an index row,
    // is sorted by cached_at instead of falling to the end.
    TRY(
        database.each("SELECT m.game_id, m.data_blob, t.data_blob, d.data_blob, d.input_hash FROM canonical_matches m "
                      "LEFT JOIN canonical_timelines t USING (account_key, game_id) "
                      "LEFT JOIN match_index i USING (account_key, game_id) "
                      "LEFT JOIN derived_products d ON d.account_key=m.account_key AND d.game_id=m.game_id AND "
                      "d.consumer='gank_profile_v1' AND d.schema_version='gank_profile_v1' WHERE m.account_key=?1 "
                      "ORDER BY COALESCE(NULLIF(i.game_creation,0),m.cached_at) DESC, m.game_id DESC LIMIT 200",
                      {std::string(account_key)}, [&](const SqlRow& row) {
                          // The left join also returns matches without a timeline. They are
                          // skipped here but count toward the 200, so fewer may be looked at.
                          if (auto timeline = row.blob(2))
                              list.add(row.integer(0).value_or(0), row.blob(1).value_or(""), *std::move(timeline),
                                       {row.text(4).value_or(""), row.blob(3).value_or("")});
                          return true;
                      }));
    return list.take();
}

}
