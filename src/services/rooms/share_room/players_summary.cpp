/*
 * Makes the player cards, slots per side and totals that friends may see from the inspector's
 * document. PlayersSummary settles once, from phase and queue, whether allies must be hidden, and
 * both the cards and the totals follow that decision. add_side fills players_ through card, and
 * counts may then read it, so the sides have to be built before the totals. Numbers from the
 * document are held within fixed bounds.
 */
#include "services/rooms/share_room/players_summary.hpp"
#include <algorithm>
#include "base/core/patterns.hpp"
#include "base/game/match_queues.hpp"
#include "services/rooms/share_room/public_values.hpp"
#include "services/rooms/share_room/reference_records.hpp"

namespace tarnivel::rooms {

namespace {

// Limits for the recent figures, for the totals and for one side's slots and indexes.
constexpr std::int64_t games_looked_at = 10, most_players = 10, players_of_a_side = 5;

Json ranked_queue_entries(const Json& ranked) {
    Json entries = Json::array();
    for (const Json& queue : first_items(ranked, 2)) {
        Json entry = Json::object();
        // The texts are set even when nothing is known, so an entry keeps the same members.
        for (const char* key : {"queueType", "tier", "division"}) entry.set(key, lenient_text(queue[key]));
        // Negative numbers become 0.
        for (const char* key : {"leaguePoints", "wins", "losses"})
            entry.set(key, std::max<std::int64_t>(lenient_i64(queue[key]), 0));
        entries.push(std::move(entry));
    }
    return entries;
}

// What he plays most comes first.
Json most_played(const Json& list, std::string_view name, Json (*name_of)(const Json&)) {
    Json::Items entries;
    for (const Json& played : first_items(list, 20)) {
        // Bounded before the wins, which may not exceed the games: 14 games with 12 wins are shown
        // as 10 and 10.
        const std::int64_t games = clamped(played["games"], games_looked_at);
        Json value = name_of(played[name]);
        // Drops entries without games, and those whose champion id is 0 or whose position isn't
        // known.
        if (games == 0 || !json_is_present(value) || value == Json(0)) continue;
        entries.push_back(
            Json::object({{name, std::move(value)}, {"games", games}, {"wins", clamped(played["wins"], games)}}));
    }
    // Equal numbers of games are ordered by value, so the order doesn't depend on the source.
    // name_of gives one kind of value for a whole list, text for positions and numbers for
    // champions, which keeps the comparison consistent.
    std::ranges::stable_sort(entries, [&](const Json& a, const Json& b) {
        if (a["games"] != b["games"]) return a["games"].as_i64() > b["games"].as_i64();
        return a[name].is_text() ? text_of(a[name]) < text_of(b[name]) : a[name].as_i64() < b[name].as_i64();
    });
    return entries;
}

Json aggregate_record(const Json& aggregate) {
    // An unknown rate is shown as 0, while an unknown streak below stays null.
    const auto figure = [&](const char* key) {
        Json value = public_value(aggregate[key]);
        return value.is_null() ? Json(0) : value;
    };
    return Json::object({{"sampleSize", clamped(aggregate["sampleSize"], games_looked_at)},
                         {"wins", clamped(aggregate["wins"], games_looked_at)},
                         {"losses", clamped(aggregate["losses"], games_looked_at)},
                         {"winRate", figure("winRate")},
                         {"kda", figure("kda")},
                         {"streak", public_value(aggregate["streak"])},
                         {"champions", most_played(aggregate["champions"], "championId",
                                                   [](const Json& id) { return Json(clamped(id, last_champion_id)); })},
                         {"positions", most_played(aggregate["positions"], "position",
                                                   [](const Json& position) { return Json(draft_role(position)); })}});
}

// Builds one summary and is then used up, since build moves the collected cards out.
class PlayersSummary {
public:
    // hides_allies_ is computed from phase_ and queue_, so those two have to be declared before
    // it: members are initialized in the order of their declaration.
    explicit PlayersSummary(const Json& inspector)
        : inspector_(inspector),
          phase_(lenient_text(inspector["queryStage"]["phase"])),
          queue_(lenient_i64(inspector["queryStage"]["queueId"])),
          hides_allies_(phase_ == "champ-select" && queue_ == ranked_solo_queue) {}

    Json build() {
        if (phase_ == "in-game") return {};
        // Both sides come first, as a side effect of listing the slots is that players_ is filled.
        Json teams = Json::object({{"ally", add_side("ally")}, {"enemy", add_side("enemy")}});
        // Has to be taken before players_ is moved into the result, or the recount would find no
        // cards.
        Json summary = counts();
        return Json::object({{"players", std::move(players_)},
                             {"queryStage", Json::object({{"active", is_yes(inspector_["queryStage"]["active"])},
                                                          {"phase", phase_},
                                                          {"queueId", queue_}})},
                             {"summary", std::move(summary)},
                             {"teams", std::move(teams)}});
    }

private:
    Json add_side(std::string_view side) {
        static const Pattern slot_name(R"((ally|enemy)-\d+)");
        Json slots = Json::array();
        for (const Json& slot : first_items(inspector_["teams"][side], players_of_a_side)) {
            const std::string_view key = text_of(slot);
            // A slot must have the form of a slot name and belong to the side being read:
            // "enemy-2" in the ally list is passed over.
            if (!slot_name.matches(key) || !key.starts_with(side)) continue;
            // The slot is listed even if no player record exists for it; only the card is then
            // missing.
            slots.push(slot);
            if (const Json& player = inspector_["players"][key]; player.is_object())
                players_.set(key, card(key, side, player));
        }
        return slots;
    }

    Json card(std::string_view slot, std::string_view side, const Json& player) const {
        std::string status = lenient_text(player["status"]), reason = lenient_text(player["visibilityReason"]);
        // Only these words are passed on; an unknown or empty status becomes "unavailable".
        if (!one_of(status, {"visible", "loaded", "partial", "hidden"})) status = "unavailable";
        const bool is_self = is_yes(player["isSelf"]);
        // The player himself stays visible. An ally who is hidden already keeps the reason that
        // the document gives.
        if (hides_allies_ && side == "ally" && !is_self && status != "hidden") {
            status = "hidden";
            reason = "queue_hidden";
        }
        Json card = Json::object({{"slotId", slot},
                                  {"side", side},
                                  {"index", clamped(player["index"], players_of_a_side - 1)},
                                  {"status", status},
                                  {"isSelf", is_self},
                                  {"championId", clamped(player["championId"], last_champion_id)},
                                  {"assignedPosition", lenient_text(player["assignedPosition"])},
                                  {"visibilityReason", reason}});
        // A hidden card still has its champion and position, but no name, ranks or games. This
        // test has to use the status as changed above, not the player's own.
        if (status != "hidden") add_details(card, player);
        return card;
    }

    // Takes only the two parts of the name from the identity, so other members of it don't reach
    // the card.
    static void add_details(Json& card, const Json& player) {
        if (const Json& identity = player["identity"]; identity.is_object())
            card.set("identity", Json::object({{"gameName", lenient_text(identity["gameName"])},
                                               {"tagLine", lenient_text(identity["tagLine"])}}));
        card.set("ranked", ranked_queue_entries(player["ranked"]));
        card.set("recentGames", recent_game_entries(player["recentGames"]));
        if (player["aggregate"].is_object()) card.set("aggregate", aggregate_record(player["aggregate"]));
    }

    Json counts() const {
        const Json& told = inspector_["summary"];
        const auto count = [&](const char* name, Words statuses) {
            // The document's totals don't know of allies hidden here, so the cards are counted
            // instead. If five allies are loaded and one is the player, the cards give 1 loaded
            // and 4 hidden, where the document would say 5 loaded.
            if (!hides_allies_) return clamped(told[name], most_players);
            return static_cast<std::int64_t>(std::ranges::count_if(
                players_.members(), [&](const auto& player) { return one_of(player.value["status"], statuses); }));
        };
        return Json::object({{"totalPlayers", clamped(told["totalPlayers"], most_players)},
                             {"allyCount", clamped(told["allyCount"], players_of_a_side)},
                             {"enemyCount", clamped(told["enemyCount"], players_of_a_side)},
                             {"lastUpdatedAt", std::max<std::int64_t>(lenient_i64(told["lastUpdatedAt"]), 0)},
                             {"queryablePlayers", count("queryablePlayers", {"visible", "loaded", "partial"})},
                             {"hiddenPlayers", count("hiddenPlayers", {"hidden"})},
                             {"loadedPlayers", count("loadedPlayers", {"loaded"})},
                             {"partialPlayers", count("partialPlayers", {"partial"})}});
    }

    // Only borrowed: the document must live as long as this object.
    const Json& inspector_;
    const std::string phase_;
    const std::int64_t queue_;
    const bool hides_allies_;
    // Cards by slot name, filled by add_side.
    Json players_ = Json::object();
};

}

Json build_share_players_summary(const Json& inspector) { return PlayersSummary(inspector).build(); }

}
