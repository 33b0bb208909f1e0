/*
 * Links the names above enemies' heads to champions and decides how long such a link counts. A
 * roster of names is built from the game's snapshot, nameplates still worth reading are selected,
 * and a recognition made elsewhere comes back with the key of its frame. It is applied only to
 * that same frame while it is recent, and only to heroes where no other evidence contradicts it.
 * What is written into a hero carries its frame, match and times, so that a later reader can check
 * them again instead of relying on the writer.
 */
#include "services/sidecar/nameplates.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/core/words.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/player_champion.hpp"
#include "services/evidence/surely_seen.hpp"
#include "services/sidecar/level_identity.hpp"
#include "services/sidecar/observation_values.hpp"

namespace tarnivel::sidecar {

namespace {

// Written into each record and demanded again when it is read, so a change makes existing records
// void.
constexpr std::string_view method = "official_visible_name_v1";
// Limits both the age of a frame and the distance between its capture and the observation of the
// match.
constexpr std::uint64_t recognition_holds_ms = 1500;
constexpr std::size_t longest_name = 40, shortest_name = 2, shortest_ascii_name = 3;

// What stands above a head in place of the name while something happens to the champion
constexpr std::string_view status_words[] = {
    "rooted", "stunned", "silenced", "recalling", "suppressed", "channeling", "压制",     "眩晕",     "禁锢",    "沉默",
    "击飞",   "嘲讽",    "恐惧",     "魅惑",      "减速",       "回城",       "正在引导", "不可阻挡", "无法选取"};

// Keeps the players' order and length, empty keys included, because the roster pairs both lists by
// index.
std::vector<std::string> champion_keys(std::span<const Json> players) {
    std::vector<std::string> keys;
    for (const Json& player : players) keys.push_back(ascii_lower(champion_name_of_player(player)));
    return keys;
}

std::ptrdiff_t entries_with_key(const Json& level_roster, std::string_view key) {
    return std::ranges::count(level_roster.items(), key,
                              [](const Json& entry) { return text_of(entry["championKey"]); });
}

// A recognised name counts only when nothing else that is known speaks against it.
bool is_plausible(const Json& document, std::span<const Json> roster, const NameplateRecognition& recognition,
                  const Json& hero, std::string_view champion, std::uint64_t now_ms) {
    // If two heroes were recognised as the same champion, neither counts.
    const auto names_him = [&](const auto& entry) { return entry.second == champion; };
    if (std::ranges::count_if(recognition.champion_by_hero_id, names_him) != 1 || hero["team"].as_text() != "enemy" ||
        !lies_between(hero["hp_ratio"], 0, 1) || !lies_between(hero["confidence"], evidence::surely_seen, 1))
        return false;

    // The hero's own level may confirm the name or say nothing. Any other hero breaks it by
    // sharing his id or by being that champion according to his level: "ahri" read above one head
    // is refused while the level points to "ahri" at another. The comparison is by address, so
    // `hero` must be an element of this document's list, not a copy.
    for (const Json& other : document["heroes"].items()) {
        const std::string_view by_level = bound_level_identity_champion(document, other, now_ms);
        if (&other == &hero ? !by_level.empty() && by_level != champion
                            : by_level == champion || other["id"] == hero["id"])
            return false;
    }
    // The champion must also be an enemy who is known to be alive; a missing `isDead` isn't
    // enough. A level that can't be read is no objection, but one that differs from the roster's
    // is.
    const auto player =
        std::ranges::find(roster, champion, [](const Json& entry) { return text_of(entry["championKey"]); });
    const auto level = read_hero_level(hero);
    return player != roster.end() && (*player)["team"].as_text() == "enemy" && (*player)["isDead"].as_bool() == false &&
           (!level || (*player)["level"].as_u64() == level);
}

}

// Lengths count characters, not bytes, and the minimum depends on the script: "ab" is too short,
// while two Chinese characters suffice. Status words are compared after trimming and lowering, so
// " Stunned " is refused as well.
std::optional<std::string> normalize_nameplate_name(std::string_view text) {
    std::string name = to_lower(trim(text));
    const std::size_t length = count_characters(name);
    if (length > longest_name || length < (is_ascii(name) ? shortest_ascii_name : shortest_name) ||
        std::ranges::find(status_words, name) != std::end(status_words))
        return {};
    return name;
}

std::optional<NameplateLevelRoster> nameplate_level_roster(const Json& snapshot, const Json& context) {
    const auto players = snapshot_all_players(snapshot);
    const Json& levels = context["levelRoster"];
    const auto context_id = context["contextId"].as_text(), game_id = context["gameId"].as_text();
    // Both lists must be complete. With a player missing, a name could look unique although
    // someone else bears it too.
    if (players.size() != 2 * team_size || levels.size() != 2 * team_size || !context_id || !game_id) return {};

    NameplateLevelRoster roster{std::string(*context_id), std::string(*game_id)};
    const std::vector<std::string> keys = champion_keys(players);
    for (std::size_t i = 0; i < players.size(); ++i) {
        // The key must be unique among the players and occur exactly once in the level roster,
        // otherwise the name couldn't be tied to one entry there.
        const bool is_known =
            !keys[i].empty() && std::ranges::count(keys, keys[i]) == 1 && entries_with_key(levels, keys[i]) == 1;
        const Json& player = players[i];
        const std::string_view riot_id = text_of(player["riotId"]);
        // A player is entered under each form that may be shown; for "Fox#123" that includes
        // "fox", and without a "#" the whole id is used. Equal forms of one player merge in the
        // set, while two players with the same name leave two champions in it, which makes the
        // lookup refuse that name.
        for (std::string_view shown : {text_of(player["riotIdGameName"]), text_of(player["summonerName"]),
                                       riot_id.substr(0, riot_id.find('#')), text_of(player["championName"])})
            if (const auto name = normalize_nameplate_name(shown))
                roster.names[*name].insert(is_known ? std::optional(keys[i]) : std::nullopt);
    }
    return roster;
}

// The order is part of the contract: the reader takes the context from place 4 and the game from
// place 5.
Json nameplate_frame_key(const Json& document) {
    const Json& match = document["matchContext"];
    return Json::array({document["sourceInstanceId"], document["sourceGeneration"], document["frame_id"],
                        document["capturedAtMs"], match["contextId"], match["gameId"]});
}

Json pending_enemy_nameplates(const Json& document, const Json& nameplates, std::uint64_t now_ms) {
    Json pending = Json::array();
    for (const Json& nameplate : nameplates.items()) {
        // Worth reading is a nameplate whose id belongs to an enemy in the frame whom his level
        // doesn't already identify.
        const bool is_pending = std::ranges::any_of(document["heroes"].items(), [&](const Json& hero) {
            return hero["id"] == nameplate["id"] && hero["team"].as_text() == "enemy" &&
                   bound_level_identity_champion(document, hero, now_ms).empty();
        });
        if (is_pending) pending.push(nameplate);
    }
    return pending.empty() ? Json() : pending;
}

// A recognition without champions doesn't match even its own frame, since it has nothing to apply.
bool nameplate_recognition_matches_frame(const NameplateRecognition& recognition, const Json& document,
                                         std::uint64_t now_ms) {
    return document["degraded"].as_bool() != true &&
           is_recent(document["capturedAtMs"], now_ms, recognition_holds_ms) &&
           !recognition.champion_by_hero_id.empty() && recognition.frame_key == nameplate_frame_key(document);
}

void enemy_nameplate_states(Json& document, const Json& context, const NameplateRecognition& recognition,
                            std::uint64_t now_ms) {
    if (!nameplate_recognition_matches_frame(recognition, document, now_ms)) return;
    // The match's data must fit this frame as well; without that alignment no hero is changed.
    const auto roster = check_official_alignment(document, context, now_ms, recognition_holds_ms);
    if (!roster) return;
    // Iterates over the document's own heroes by reference, which both the writing and the address
    // comparison in `is_plausible` need.
    for (Json& hero : document.member("heroes").items()) {
        const auto recognised = recognition.champion_by_hero_id.find(text_of(hero["id"]));
        if (recognised == recognition.champion_by_hero_id.end() ||
            !is_plausible(document, *roster, recognition, hero, recognised->second, now_ms))
            continue;
        // Frame and capture time come from the document, but the observation time and the match's
        // ids from the context. The reader later compares these ids with the document's own
        // `matchContext`.
        hero.set("nameplate_identity", Json::object({{"method", method},
                                                     {"champion", recognised->second},
                                                     {"heroId", hero["id"]},
                                                     {"team", "enemy"},
                                                     {"sourceFrameId", document["frame_id"]},
                                                     {"capturedAtMs", document["capturedAtMs"]},
                                                     {"observedAtMs", context["observedAtMs"]},
                                                     {"contextId", context["contextId"]},
                                                     {"gameId", context["gameId"]}}));
    }
}

// A record moved to another hero or left over in a later frame stops counting, as its ids no
// longer agree. The observation may lie before or after the capture by up to 1500 ms: 10,000 and
// 11,400 pass, 10,000 and 11,600 don't. It must not lie after `now_ms`, though.
std::string_view bound_nameplate_identity_champion(const Json& document, const Json& hero, std::uint64_t now_ms) {
    const Json &identity = hero["nameplate_identity"], &match = document["matchContext"];
    const auto captured = identity["capturedAtMs"].as_u64(), observed = identity["observedAtMs"].as_u64();
    const bool counts = captured && observed && identity["method"].as_text() == method &&
                        identity["sourceFrameId"] == document["frame_id"] && identity["heroId"] == hero["id"] &&
                        identity["capturedAtMs"] == document["capturedAtMs"] && hero["team"].as_text() == "enemy" &&
                        identity["team"].as_text() == "enemy" && identity["contextId"] == match["contextId"] &&
                        identity["gameId"] == match["gameId"] && document["degraded"].as_bool() != true &&
                        is_recent(identity["capturedAtMs"], now_ms, recognition_holds_ms) && now_ms >= *observed &&
                        ms_apart(*captured, *observed) <= recognition_holds_ms;
    return counts ? text_of(identity["champion"]) : "";
}

}
