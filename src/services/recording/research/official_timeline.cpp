/*
 * Adds the states of one player from the official match timeline to the answer of a research
 * query. merge_official_timeline loads match and timeline from the store,
 * official_timeline_evidence checks that they belong to the request's game and account, and
 * OfficialStates turns the frames into evidence items. add_items then merges these under the
 * query's limit. A failure on the way leaves the evidence already in the answer in place and is
 * told as a source and an unknown. Status and unknowns are settled last, because both paths add to
 * them.
 */
#include "services/recording/research/official_timeline.hpp"
#include <algorithm>
#include <cmath>
#include <map>
#include <set>
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"
#include "services/match_store/canonical_matches.hpp"
#include "services/recording/documents/record_time.hpp"
#include "services/recording/research/recorded_evidence.hpp"
#include "services/settings/account_identity.hpp"

namespace tarnivel::recording {

namespace {

// Takes both forms of a document, with its content under "info" or at the top.
const Json& info_of(const Json& document) { return document["info"].is_object() ? document["info"] : document; }

// Also of a float without a fraction, as the match history service writes numbers
std::optional<std::uint64_t> whole_number(const Json& value) {
    // 2^53 - 1, up to which a double holds each whole number exactly.
    constexpr double largest = 9007199254740991;
    if (const auto number = u64_or_digits(value)) return number;
    const auto real = value.as_f64();
    // So 3.0 gives 3, while 3.5, a negative number or one beyond the bound gives nothing. NaN
    // fails the comparisons too.
    const bool is_whole = real && *real >= 0 && *real <= largest && *real == std::floor(*real);
    return is_whole ? std::optional(static_cast<std::uint64_t>(*real)) : std::nullopt;
}

// The champion is null where the match doesn't name it.
struct OfficialPlayer {
    std::uint64_t id = 0;
    Json champion;
};

// Finds the account's participant in two steps: from puuid to id, then back from the id to be sure
// that nobody else has it. An entry without a puuid is no contradiction, so a participant 4 that
// names none is accepted when an identity ties 4 to the account; one that names another player is
// refused.
Result<OfficialPlayer> find_player(const Json& match, std::string_view puuid) {
    constexpr const char* ambiguous = "official_timeline:participant_identity_ambiguous";
    if (!match["participants"].is_array()) return fail("official_timeline:participant_identity_missing");
    const auto participants = match["participants"].items(), identities = match["participantIdentities"].items();
    // A set, since the participants and the identities may both name the player; the same id from
    // both counts once.
    std::set<std::uint64_t> ids;
    const auto note = [&](const Json& entry, const Json& named) {
        if (named.as_text() == puuid)
            if (const auto id = whole_number(entry["participantId"])) ids.insert(*id);
    };
    for (const Json& entry : participants) note(entry, entry["puuid"]);
    for (const Json& entry : identities) note(entry, entry["player"]["puuid"]);
    // No id at all ends here too, as does a player found under two ids.
    if (ids.size() != 1) return fail(ambiguous);
    const std::uint64_t id = *ids.begin();
    if (id < 1 || id > 10) return fail("official_timeline:participant_id_invalid");

    const auto is_his = [&](const Json& entry) { return whole_number(entry["participantId"]) == id; };
    const auto is_others = [&](const Json& named) { return named.is_text() && named.as_text() != puuid; };
    const auto own = std::ranges::find_if(participants, is_his);
    // The count is tested first, so that own is known to point at an entry when it is read.
    if (std::ranges::count_if(participants, is_his) != 1 || is_others((*own)["puuid"])) return fail(ambiguous);
    for (const Json& entry : identities)
        if (is_his(entry) && is_others(entry["player"]["puuid"])) return fail(ambiguous);
    return OfficialPlayer{id, whole_number((*own)["championId"])};
}

// Each part is kept only if it is plausible by itself, and both are refused if the current health
// is above the full. 450 of 600 gives a ratio of 0.75.
Json health_of(const Json& stats) {
    constexpr double most = 100'000;
    const auto amount = [&](const char* key) {
        const auto value = stats[key].as_f64();
        return value && *value >= 0 && *value <= most ? value : std::nullopt;
    };
    const auto current = amount("health");
    auto full = amount("healthMax");
    // A full health of 0 counts as unknown, which also keeps the ratio from dividing by zero. The
    // current amount may still be told alone.
    if (full == 0) full.reset();
    Json health = Json::object();
    if (current && full && *current > *full) return health;
    if (current) health.set("current", *current);
    if (full) health.set("max", *full);
    if (current && full) health.set("ratio", *current / *full);
    return health;
}

// What of a state can be true
Json plausible_state(const Json& state) {
    // The source's key, the name in the evidence and the greatest value accepted. A value above it
    // is left out without spoiling the rest: a level of 31 vanishes while the gold stays.
    constexpr std::tuple<const char*, const char*, std::uint64_t> counters[] = {
        {"currentGold", "current_gold", 100'000},
        {"totalGold", "total_gold", 1'000'000},
        {"level", "level", 30},
        {"xp", "xp", 1'000'000},
        {"minionsKilled", "minions_killed", 100'000},
        {"jungleMinionsKilled", "jungle_minions_killed", 100'000}};
    constexpr std::uint64_t map_size = 16'000;
    Json kept = Json::object();
    for (const auto& [key, name, most] : counters)
        if (const auto value = whole_number(state[key]); value && *value <= most) kept.set(name, *value);
    if (Json health = health_of(state["championStats"]); !std::as_const(health).empty())
        kept.set("health", std::move(health));
    // A position needs both coordinates within the map; one alone is dropped.
    const auto x = whole_number(state["position"]["x"]), y = whole_number(state["position"]["y"]);
    if (x && y && *x <= map_size && *y <= map_size) kept.set("position", Json::object({{"x", *x}, {"y", *y}}));
    return kept;
}

// Collects one state for each time and the reasons why frames were passed over. It keeps
// references to the request and the player, so both must outlive it. Call take for each frame and
// finish once at the end, as finish moves the evidence out.
class OfficialStates {
public:
    OfficialStates(const ResearchRequest& request, const OfficialPlayer& player) : request_(request), player_(player) {}

    void take(const Json& frame) {
        const auto time = whole_number(frame["timestamp"]);
        if (!time) return count("invalid_timestamp");
        // Both ends of the window belong to it.
        if (*time < request_.query.start_ms || *time > request_.query.end_ms) return count("outside_window");
        // The frame's states are keyed by the participant's id as text, so participant 4 is under
        // "4".
        const Json* told = frame["participantFrames"].find(std::to_string(player_.id));
        if (!told) return count("participant_state_missing");
        // The state may repeat its id. One that differs from its key can't be attributed, but a
        // state without an id is accepted.
        if (const Json* id = told->find("participantId"); id && whole_number(*id) != player_.id)
            return count("participant_id_mismatch");
        Json state = plausible_state(*told);
        // This must come before the fixed fields below, which would make any state look filled.
        if (std::as_const(state).empty()) return count("state_fields_missing");
        state.set("participant_id", player_.id);
        if (!player_.champion.is_null()) state.set("champion_id", player_.champion);
        state.set("epistemic_scope", "official_postgame");
        state.set("coverage_semantics", "sparse_participant_state_only");
        // The state is copied in, so that it can still be compared and moved below when the time
        // is already taken.
        const auto [found, is_new] = states_.try_emplace(*time, state);
        if (is_new) return;
        // Equal states at one time are merely counted, while differing ones condemn the time, as
        // nothing tells which is right. States A, B, B at 60000 give one conflict and one
        // duplicate, and finish then leaves 60000 out.
        if (found->second == state)
            count("duplicate_state");
        else
            conflicts_.insert(*time);
        found->second = std::move(state);
    }

    // The map yields the items in order of time, and add_items relies on that when it keeps only
    // the first ones. The record count is of all frames read, also of those that gave no item.
    OfficialTimelineEvidence finish(std::size_t frames) {
        if (!conflicts_.empty()) evidence_.reason_counts.set("same_time_conflict", conflicts_.size());
        for (auto& [time, state] : states_)
            if (!conflicts_.contains(time)) evidence_.items.push_back(item(time, std::move(state)));
        if (evidence_.items.empty()) evidence_.reason_counts.set("no_usable_states_in_window", 1);
        evidence_.record_count = frames;
        return std::move(evidence_);
    }

private:
    void count(const char* reason) {
        Json& counted = evidence_.reason_counts.member(reason);
        counted = counted.as_u64().value_or(0) + 1;
    }

    // The reference is derived from account, game, time and state, so the same state gets the same
    // reference in each query, and a changed state gets another.
    Json item(std::uint64_t time, Json state) const {
        constexpr std::size_t length = 32;
        const std::string proof =
            sha256_hex(Json::array({request_.account, request_.game_id, time, state}).to_text()).substr(0, length);
        return Json::object(
            {{"evidence_ref", "official:participant:" + proof},
             {"kind", "official_participant_state"},
             {"game_time_ms", time},
             {"source_time_ms", time},
             {"time_quality", "official_timeline_timestamp"},
             {"source", "official_timeline"},
             {"data", Json::object({{"kind", "official_participant_state"}, {"value", std::move(state)}})}});
    }

    const ResearchRequest& request_;
    const OfficialPlayer& player_;
    OfficialTimelineEvidence evidence_;
    std::map<std::uint64_t, Json> states_;
    std::set<std::uint64_t> conflicts_;
};

// A store that can't be read and a document that isn't there are different failures, so each
// result is tested twice: for the error, then for the empty value.
Result<OfficialTimelineEvidence> read_official_evidence(const ResearchRequest& request) {
    const auto match = match_store::read_canonical_match(request.account, request.game_id);
    if (!match) return fail("official_timeline:repository_unavailable");
    if (!*match) return fail("official_timeline:detail_missing");
    const auto timeline = match_store::read_canonical_timeline(request.account, request.game_id);
    if (!timeline) return fail("official_timeline:repository_unavailable");
    if (!*timeline) return fail("official_timeline:source_missing");
    return official_timeline_evidence(request, (*match)->document, (*timeline)->document);
}

// What is said of the source in the answer
Json account_of(const Json::Items& items, Json reason_counts) {
    // Bounds only the intervals listed; "matched" still counts all items. Each interval begins and
    // ends at the same time, since a frame tells of an instant and not of a stretch.
    constexpr std::size_t most_intervals = 512;
    Json intervals = Json::array();
    for (const Json& item : std::span(items).first(std::min(items.size(), most_intervals)))
        intervals.push(Json::object({{"start_ms", item["source_time_ms"]}, {"end_ms", item["source_time_ms"]}}));
    return Json::object({{"source", "official_timeline"},
                         {"binding", "canonical_account_puuid_exact"},
                         {"availability", "available"},
                         {"file_registered", nullptr},
                         {"file_exists", nullptr},
                         {"matched", items.size()},
                         {"reason_counts", std::move(reason_counts)},
                         {"intervals", std::move(intervals)},
                         {"coverage_semantics", "sparse_participant_state_only"}});
}

// The prefix goes because the source is named beside the reason. The unknowns keep the failure
// with its prefix.
Json account_of_failure(std::string_view failure) {
    constexpr std::string_view prefix = "official_timeline:";
    if (failure.starts_with(prefix)) failure.remove_prefix(prefix.size());
    return Json::object({{"source", "official_timeline"},
                         {"availability", "rejected_or_missing"},
                         {"file_registered", nullptr},
                         {"file_exists", nullptr},
                         {"matched", 0},
                         {"reason_counts", Json::object({{failure, 1}})}});
}

// Fills the room that the evidence already there leaves under the limit. With a limit of 512, 500
// items shown and 40 found, 12 are taken, 28 are counted as omitted and the total grows by 40.
void add_items(Json& result, OfficialTimelineEvidence evidence, std::size_t limit, std::set<std::string>& unknowns) {
    Json::Items shown = result.member("evidence").take_items();
    // The inner min keeps the unsigned subtraction from wrapping around when more is shown than
    // the limit allows.
    const std::size_t found = evidence.items.size(), room = limit - std::min(limit, shown.size()),
                      taken = std::min(room, found);
    if (taken < found) evidence.reason_counts.set("limit_omitted", found - taken);
    // Must precede the move of the items below, because the intervals are read from them.
    Json account = account_of(evidence.items, std::move(evidence.reason_counts));
    account.set("record_count", evidence.record_count);
    account.set("retained", taken);
    std::move(evidence.items.begin(), evidence.items.begin() + static_cast<std::ptrdiff_t>(taken),
              std::back_inserter(shown));
    // Being stable, the sort leaves evidence from before ahead of official items of the same time.
    std::ranges::stable_sort(shown, {},
                             [](const Json& item) { return u64_or_digits(item["game_time_ms"]).value_or(0); });
    const std::size_t returned = shown.size();
    result.set("evidence", std::move(shown));

    Json& coverage = result.member("coverage");
    const std::uint64_t total = u64_or_digits(std::as_const(coverage)["total_matched"]).value_or(0) + found;
    coverage.set("total_matched", total);
    coverage.set("returned", returned);
    // The total includes what was left out earlier, so an answer can be truncated even if all
    // official items fitted.
    coverage.set("truncated", total > returned);
    coverage.member("sources").push(std::move(account));
    if (found > 0) unknowns.insert("official_timeline:sparse_state_not_continuous_or_player_visible");
    if (total > returned) unknowns.insert("query_limit_reached_narrow_time_range");
}

}

// Checks in order of what they rest on: the game, the account, the player, then the frames. The
// first failure ends it, and no partial evidence is returned.
Result<OfficialTimelineEvidence> official_timeline_evidence(const ResearchRequest& request, const Json& match,
                                                            const Json& timeline) {
    constexpr std::size_t most_frames = 100'000;
    // The game's id may stand at the top, under "info" or in both places. Each one present must
    // match, and an unreadable one counts as a mismatch; an absent one is accepted.
    for (const Json* document : {&match, &timeline, &info_of(match), &info_of(timeline)})
        if (const Json* game = document->find("gameId");
            game && whole_number(*game) != static_cast<std::uint64_t>(request.game_id))
            return fail("official_timeline:game_mismatch");
    const std::string_view puuid = settings::puuid_of_account(request.account);
    if (puuid.empty() || request.account == settings::unbound_account) return fail("official_timeline:account_unbound");
    const OfficialPlayer player = TRY(find_player(info_of(match), puuid));
    const Json& frames = info_of(timeline)["frames"];
    if (!frames.is_array()) return fail("official_timeline:frames_missing");
    if (frames.size() > most_frames) return fail("official_timeline:source_too_large");
    OfficialStates states(request, player);
    for (const Json& frame : frames.items()) states.take(frame);
    return states.finish(frames.size());
}

// Changes the answer in place. The unknowns are taken into a set first, which removes duplicates
// and gives them a fixed order when they are written back.
void merge_official_timeline(Json& result, const ResearchRequest& request) {
    constexpr std::size_t usual_limit = 512;
    std::set<std::string> unknowns;
    for (const Json& unknown : std::as_const(result)["unknowns"].items()) unknowns.emplace(text_of(unknown));
    if (auto evidence = read_official_evidence(request)) {
        add_items(result, *std::move(evidence), request.query.limit.value_or(usual_limit), unknowns);
    } else {
        const std::string failure(evidence.error().cause());
        result.member("coverage").member("sources").push(account_of_failure(failure));
        unknowns.insert(failure);
    }
    const bool has_evidence = !std::as_const(result)["evidence"].empty();
    // Must happen before the status is chosen, or this outdated unknown alone would turn
    // "available" into "partial". Official items bring an unknown of their own, so an answer that
    // holds them is "partial".
    if (has_evidence) unknowns.erase("no_records_in_requested_window");
    result.set("status", !has_evidence ? "unavailable" : unknowns.empty() ? "available" : "partial");
    result.set("unknowns", Json::Items(unknowns.begin(), unknowns.end()));
    // Comes last, when the official source's reasons are among the sources.
    aggregate_reason_counts(result);
}

}
