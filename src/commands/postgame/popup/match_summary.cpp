/*
 * Condenses a match payload and its scene manifest into the small record that a card shows without
 * a review. match_summary finds the player by his slot, looks for an opponent to set beside him,
 * and has best_scenes rank, thin out and reorder the scenes. The helpers hand out references and
 * pointers into the two inputs instead of copies, so both must stay unchanged until the summary is
 * built. Whatever can't be found becomes a null in the result, and without the player the whole
 * result is null.
 */
#include "commands/postgame/popup/match_summary.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/roles.hpp"
#include "commands/postgame/scenes/scene_fields.hpp"

namespace tarnivel::commands {

namespace {

// The first player with the slot wins. An empty slot is turned away beforehand, since it could
// otherwise equal that of a player who has none. The static null gives the returned reference
// something to point at when there is no one.
const Json& player_in_slot(const Json& payload, const Json& slot) {
    static const Json nobody;
    if (text_of(slot).empty()) return nobody;
    const auto players = payload["postgame_authority"]["players"].items();
    const auto found = std::ranges::find_if(players, [&](const Json& each) { return each["slot"] == slot; });
    return found == players.end() ? nobody : *found;
}

// Reviews only trust roles that the match itself tells. To show two players side by side, a likely one is enough, as
// long as it is one.
const Json& opponent_slot(const Json& match) {
    static const Json nobody;
    if (const Json& told = match["lane_opponent"]["slot"]; !text_of(told).empty()) return told;
    const auto players = match["roster"]["players"].items();
    const auto own =
        std::ranges::find(players, match["focus_player_slot"], [](const Json& each) { return each["slot"]; });
    // Without a known role there is nothing to compare: two players of unknown role would pass for
    // opposites merely because both lack one.
    if (own == players.end() || match_role_named(text_of((*own)["role"])) == MatchRole::unknown) return nobody;
    const auto is_opposite = [&](const Json& each) {
        return each["team"] != (*own)["team"] && each["role"] == (*own)["role"];
    };
    // Exactly one player of the other team must have the same role. With two of them, or none, the
    // answer is nobody rather than the first that comes.
    if (std::ranges::count_if(players, is_opposite) != 1) return nobody;
    return (*std::ranges::find_if(players, is_opposite))["slot"];
}

Json figures_of(const Json& player) {
    if (player.is_null()) return {};
    const Json& score = player["scoreboard"];
    return Json::object({{"championId", player["champion_id"]},
                         {"champion", player["champion"]["key"]},
                         {"kills", score["kills"]},
                         {"deaths", score["deaths"]},
                         {"assists", score["assists"]},
                         {"minions", player["economy"]["cs"]},
                         {"gold", player["economy"]["gold_earned"]},
                         {"damage", player["combat"]["damage"]["dealt_to_champions"]}});
}

Json scene_entry(const Json& payload, const Json& scene) {
    // The card shows the other side of the event. If the player is the actor, the champion is
    // looked up by the victim's slot, otherwise by the actor's; a slot that is empty leaves
    // championId null.
    const Json& event = scene["anchor"];
    // Whom the player killed, or who killed him
    const bool is_own = event["actor_slot"] == payload["core"]["match"]["focus_player_slot"];
    return Json::object(
        {{"time", scene_time(scene)},
         {"tag", scene["tag_code"]},
         {"team", event["team"]},
         {"taken", event["taken"]},
         {"part", event["part"]},
         {"swing", scene["sub_metric"]},
         {"championId", player_in_slot(payload, event[is_own ? "victim_slot" : "actor_slot"])["champion_id"]}});
}

// A monster or a building that the player took is marked as well, and would push his kills aside.
bool is_highlight(const Json& scene) {
    return scene["anchor"]["taken"].is_null() &&
           std::ranges::any_of(scene["filter_buckets"].items(), [](const Json& each) { return each == "highlight"; });
}

// What the player did well comes first. Of what happened together, one is enough.
Json best_scenes(const Json& payload, const Json& manifest) {
    constexpr std::size_t most = 3;
    constexpr double apart_seconds = 60;
    std::vector<const Json*> ranked;
    // Scenes without a time are dropped here, and the code below relies on it when it dereferences
    // scene_time without asking.
    for (const Json& scene : manifest["scenes"].items())
        if (scene_time(scene) && scene["highlight_candidate"].as_bool() == true) ranked.push_back(&scene);
    // Sorts downwards by the pair, so a highlight of priority 1 stands before another scene of
    // priority 9. Priority only decides within each group, and equals keep the manifest's order.
    std::ranges::stable_sort(ranked, std::greater(), [](const Json* scene) {
        return std::pair(is_highlight(*scene), (*scene)["priority"].as_i64().value_or(0));
    });
    std::vector<const Json*> chosen;
    const auto is_near = [&](const Json* scene) {
        return std::ranges::any_of(chosen, [&](const Json* other) {
            return std::abs(*scene_time(*scene) - *scene_time(*other)) < apart_seconds;
        });
    };
    // Goes from the best scene down and compares only with those already chosen. With scenes at
    // 100, 140 and 160 seconds in this rank, 140 falls away, being 40 seconds from 100, while 160
    // stays, as exactly 60 is far enough and the dropped scene blocks nothing.
    for (const Json* scene : ranked)
        if (chosen.size() < most && !is_near(scene)) chosen.push_back(scene);
    // Rank has done its work by now; the card gets the scenes in the order in which they happened.
    std::ranges::sort(chosen, {}, [](const Json* scene) { return scene_time(*scene); });
    Json scenes = Json::array();
    for (const Json* scene : chosen) scenes.push(scene_entry(payload, *scene));
    return scenes;
}

}

Json match_summary(const Json& payload, const Json& scene_manifest) {
    const Json& match = payload["core"]["match"];
    Json own = figures_of(player_in_slot(payload, match["focus_player_slot"]));
    if (own.is_null()) return {};
    return Json::object({{"result", match["result"]},
                         {"seconds", match["duration_s"]},
                         {"own", std::move(own)},
                         {"opponent", figures_of(player_in_slot(payload, opponent_slot(match)))},
                         {"scenes", best_scenes(payload, scene_manifest)}});
}

}
