/*
 * Builds one JSON history from the League client's champion masteries and recent matches, and
 * keeps it for the present account. `current` drives it: it drops what belongs to another account,
 * collects a fetch that has finished and starts the next one in the background when the kept
 * history is too old. The task hands its result over through a `Fetched` that it shares with the
 * object and that has its own lock. The other members have none, so calls of `current` must not
 * overlap.
 */
#include "services/draft/local_pool_history.hpp"
#include <algorithm>
#include <map>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/match_queues.hpp"
#include "services/draft/champion_pool.hpp"
#include "services/lcu/client_http.hpp"
#include "services/lcu/concurrent_requests.hpp"
#include "services/lcu/inspector/recent_games.hpp"

namespace tarnivel::draft {

namespace {

// `games_asked` counts games, while the request names the first and last index, so 20 becomes 0 to
// 19.
constexpr std::size_t most_masteries = 40, games_asked = 20;
constexpr Duration fetch_limit = 8s, history_lasts = 300s, retry_after = 60s;

// The span looks into `matches`, which must outlive it. Longer answers are cut to the first 20
// games.
std::span<const Json> games_of(const Json& matches) {
    const auto games = matches["games"]["games"].items();
    return games.first(std::min(games.size(), games_asked));
}

Json best_masteries(const Json& answer) {
    struct Mastery {
        std::int64_t points, champion, level;
    };
    std::vector<Mastery> masteries;
    for (const Json& entry : answer.items())
        if (const auto champion = positive(entry["championId"].as_i64()))
            masteries.push_back(
                {entry["championPoints"].as_i64().value_or(0), *champion, entry["championLevel"].as_i64().value_or(0)});
    // Sorting comes before the cut, so the 40 champions with the most points remain. Equal points
    // go by the lower id, which keeps the order the same from one fetch to the next: 7 stands
    // before 103 when both have 5000.
    std::ranges::sort(masteries, [](const Mastery& a, const Mastery& b) {
        return a.points != b.points ? a.points > b.points : a.champion < b.champion;
    });
    if (masteries.size() > most_masteries) masteries.resize(most_masteries);
    Json list = Json::array();
    for (const Mastery& each : masteries)
        list.push(Json::object({{"championId", each.champion}, {"level", each.level}, {"points", each.points}}));
    return list;
}

// The client tells of its own player's matches with him alone.
Json recent_champions(const Json& matches) {
    struct Record {
        int games = 0, wins = 0;
    };
    // The map sorts by champion id, so this list says nothing of which champion was played last.
    std::map<std::int64_t, Record> champions;
    for (const Json& game : games_of(matches)) {
        const Json& player = game["participants"][0];
        const auto queue = game["queueId"].as_i64();
        const auto champion = positive(player["championId"].as_i64());
        // A game that names no queue still counts here; `recent_champions_by_role` looks such a
        // game up as queue 0 instead.
        if (!champion || (queue && !has_queue(queues_before_swift_play, *queue))) continue;
        Record& record = champions[*champion];
        ++record.games;
        // A missing result counts as a game without a win.
        record.wins += player["stats"]["win"].as_bool() == true ? 1 : 0;
    }
    Json list = Json::array();
    for (const auto& [champion, record] : champions)
        list.push(Json::object({{"championId", champion}, {"games", record.games}, {"wins", record.wins}}));
    return list;
}

// The two position fields go first, and the timeline is read when neither gives a role. The bottom
// lane has two roles, so there the lane is not enough: DUO_SUPPORT and DUO_CARRY decide, and any
// other value gives no role rather than a guess.
std::optional<std::string_view> played_role(const Json& player) {
    for (const char* name : {"teamPosition", "individualPosition"})
        if (const auto role = pool_role_from_position(text_of(player[name]))) return role;
    const Json& timeline = player["timeline"];
    if (!one_of(timeline["lane"], {"BOTTOM", "BOT"})) return pool_role_from_position(text_of(timeline["lane"]));
    if (timeline["role"].as_text() == "DUO_SUPPORT") return "SUPPORT";
    return timeline["role"].as_text() == "DUO_CARRY" ? std::optional<std::string_view>("ADC") : std::nullopt;
}

// A game with a single participant is taken to be the player's even if the puuid isn't found in
// it. The reference points into `game` or to a lasting null, from which neither role nor champion
// can be read, so the caller skips that game.
const Json& player_of(const Json& game, std::string_view puuid) {
    const Json* player = lcu::find_participant(game, puuid);
    if (player) return *player;
    static const Json none;
    return game["participants"].size() == 1 ? game["participants"][0] : none;
}

}

Json build_local_pool_history(const Json& mastery, const Json& matches) {
    Json masteries = best_masteries(mastery), champions = recent_champions(matches);
    // Null is the sign of failure that `fetch_local_pool_history` and `collect` test for, so an
    // object with two empty lists must not take its place.
    if (masteries.empty() && champions.empty()) return {};
    return Json::object(
        {{"source", "lcu_local"}, {"mastery", std::move(masteries)}, {"recentChampions", std::move(champions)}});
}

Json recent_champions_by_role(const Json& matches, std::string_view puuid) {
    Json by_role = Json::object();
    for (const Json& game : games_of(matches)) {
        if (!has_queue(queues_before_swift_play, game["queueId"].as_i64().value_or(0))) continue;
        const Json& player = player_of(game, puuid);
        const auto role = played_role(player);
        const auto champion = positive(player["championId"].as_i64());
        if (role && champion) by_role.member(*role).push(*champion);
    }
    return by_role;
}

Json fetch_local_pool_history(const Scope& scope, lcu::ClientLink& link, const HistoryOwner& owner) {
    // The answers come in the order of the resources listed. A failed one becomes null, and the
    // other can still make a history by itself.
    const auto answers = lcu::lcu_get_all(
        link, scope.within(fetch_limit), owner.client,
        {lcu::resource::champion_mastery(owner.puuid), lcu::resource::matches_of(owner.puuid, 0, games_asked - 1)});
    const Json mastery = answers[0].value_or(Json()), matches = answers[1].value_or(Json());
    Json history = build_local_pool_history(mastery, matches);
    if (!history.is_null()) history.set("_bp_pool_recent", recent_champions_by_role(matches, owner.puuid));
    return history;
}

// The stopped task holds its own pointer to the old `Fetched` and may still write there. Nobody
// reads that one any more, so a late answer cannot reach the next account.
void LocalPoolHistory::forget() {
    task_.request_stop();
    fetching_.reset();
}

void LocalPoolHistory::collect(TimePoint now) {
    if (!fetching_ || !fetching_->lock()->is_done) return;
    Json history = std::move(fetching_->lock()->history);
    fetching_.reset();
    // A fetch that brought nothing also drops the older history and puts the next try off by 60
    // seconds; without that pause each call would start a fetch.
    if (history.is_null()) {
        history_.reset();
        retry_at_ = now + retry_after;
    } else {
        history_ = std::make_shared<const Json>(std::move(history));
        fetched_at_ = now;
    }
}

std::shared_ptr<const Json> LocalPoolHistory::current(const std::optional<HistoryOwner>& owner) {
    const TimePoint now = link_.tasks.clock().now();
    // No owner counts as the account "", so signing out clears the history too. The retry time is
    // reset because the pause was earned by the former account.
    if (const std::string account = owner ? owner->account : ""; account != account_) {
        forget();
        account_ = account;
        history_.reset();
        retry_at_ = {};
    }
    if (!owner) return {};

    // Comes before the check of age, so that a fetch that has just finished is returned by this
    // very call.
    collect(now);
    // An old one holds until the next is there: without any, advice on the present draft would be asked for anew.
    const bool is_fresh = history_ && now - fetched_at_ < history_lasts;
    if (is_fresh || fetching_ || now < retry_at_) return history_;
    // Each fetch gets a new `Fetched`. The task copies the owner but refers to the link, which has
    // to outlive it.
    fetching_ = std::make_shared<Guarded<Fetched>>();
    task_ = link_.tasks.start("played champions", [&link = link_, owner = *owner, result = fetching_](Scope& scope) {
        Json history = fetch_local_pool_history(scope, link, owner);
        *result->lock() = {true, std::move(history)};
    });
    return history_;
}

}
