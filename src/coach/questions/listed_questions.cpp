#include "coach/questions/listed_questions.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/core/words.hpp"
#include "coach/questions/people_asked.hpp"
#include "coach/questions/said_numbers.hpp"

namespace tarnivel::coach {

void add_side(Json& plan, const Json& usual, const Said& said) {
    if (plan.contains("side")) return;
    const bool is_at_us = said.one_of("at us"), is_own = said.one_of("we") && !is_at_us;  // "who can engage on us?"
    if (is_own != (said.one_of("they") || is_at_us))
        plan.set("side", is_own ? "ally" : "enemy");
    else if (usual.is_text())
        plan.set("side", usual);
}

namespace {

// What the question names besides; false where it lacks what has to be there
bool add_named(Json& plan, const Json& wanted, const Said& said) {
    for (const Json& each : wanted.items()) {
        const std::string_view kind = text_of(each);
        if (one_of(kind, {"monster?", "any enemy?", "any friend?", "own jungler?"})) {
            Json with_it = plan;
            if (add_named(with_it, Json::array({kind.substr(0, kind.size() - 1)}), said)) plan = std::move(with_it);
        } else if (one_of(kind, {"measure", "figure", "trait", "stage", "item_effect"})) {
            const std::string_view named = said.named(kind);
            if (named.empty()) return false;
            plan.set(std::string(kind), named);
        } else if (kind == "no more words") {  // "Quinn MR?", "大树没魔抗吧"
            constexpr std::size_t most = 3, most_characters = 6;
            const std::string& core = said.words.core;
            if (said.words.is_chinese ? count_characters(core) > most_characters
                                      : split_white_space(core).size() > most)
                return false;
        } else if (kind == "monster") {
            const auto monsters = said.monsters();
            if (monsters.size() != 1) return false;
            plan.set("objective", monsters.front());
        } else if (kind == "a dragon") {
            if (said.monsters() != std::vector<std::string>{"dragon"}) return false;
        } else if (kind == "nobody") {  // "does our Nilah win late?" is about her, and not about how long to play
            if (!players_named(said).empty()) return false;
        } else if (kind == "friend who comes") {
            const Json* coming = friend_who_comes(said);
            if (!coming) return false;
            plan.set("targetRef", (*coming)["id"]);
            if (const std::string_view lane = lane_named(said.words); !lane.empty()) plan.set("destination", lane);
        } else if (kind == "friend in danger") {  // where he is, and where their jungler
            const auto players = players_named(said, NamedBy::role);
            const Json* jungler = player_in_role(Json("JUNGLE"), "enemy", said.facts);
            if (players.size() != 1 || (*players.front())["side"] != Json("ally") || !jungler) return false;
            set_players(plan, {jungler, players.front()});
        } else if (kind == "friend") {
            const auto players = players_named(said, NamedBy::role);
            const Json* mate = players.empty() ? nullptr : players.front();
            if (mate && players_named(said).empty() && !said.one_of("they"))
                mate = friend_in_role((*mate)["role"], said.facts);
            if (!mate || (*mate)["side"] != Json("ally")) return false;
            plan.set("allyRef", (*mate)["id"]);
        } else if (one_of(kind, {"people", "whoever is asked about"})) {
            if (kind == "whoever is asked about" && !asks_about_them(said)) return false;
            if (!add_people(plan, said)) return false;
        } else if (one_of(kind, {"friend awaited", "friend accompanied", "own friend"})) {
            const Json* mate = kind == "own friend"       ? own_friend(said)
                               : kind == "friend awaited" ? friend_awaited(said)
                                                          : friend_accompanied(said);
            if (!mate) return false;
            plan.set("allyRef", (*mate)["id"]);
        } else if (one_of(kind, {"any friend", "any enemy", "friend by name"})) {  // whomever else he names
            const bool is_friend = kind != "any enemy";
            const auto players = players_named(said, kind == "friend by name" ? NamedBy::side_and_role : NamedBy::role);
            const auto found = std::ranges::find_if(
                players, [&](const Json* one) { return (*one)["side"] == Json(is_friend ? "ally" : "enemy"); });
            const Json* player = found == players.end() ? nullptr : *found;
            // "Support keeps roaming"
            if (!player && kind == "any friend" && players.size() == 1 && players_named(said).empty())
                player = friend_in_role((*players.front())["role"], said.facts);
            if (!player) return false;
            plan.set(is_friend ? "allyRef" : "targetRef", (*player)["id"]);
        } else if (kind == "himself by name") {
            if (std::ranges::none_of(said.sentence,
                                     [](const auto& word) { return word.as("champion") && word.as("self"); }))
                return false;
        } else if (kind == "enemies?") {
            Json ids = Json::array();
            for (const Json* player : players_named(said))
                if ((*player)["side"] == Json("enemy")) ids.push((*player)["id"]);
            if (ids.size() > 1) plan.set("players", std::move(ids));
        } else if (one_of(kind, {"friends?", "two friends"})) {  // between whom he chooses, himself among them
            Json ids = Json::array();
            for (const Json* player : players_named(said, NamedBy::role))
                if ((*player)["side"] == Json("ally")) ids.push((*player)["id"]);
            if (ids.size() == 1 && kind == "friends?" && said.one_of("me")) ids.push(own_id(said.facts));
            if (ids.size() < 2 && kind == "two friends") return false;
            if (ids.size() > 1) plan.set("players", std::move(ids));
        } else if (kind == "item") {
            const auto items = said.items();
            if (items.empty()) return false;
            plan.set("item", items.front());
        } else if (kind == "level?") {
            if (const auto level = level_said(said.words)) plan.set("level", *level);
        } else if (kind == "own jungler") {
            const Json* jungler = friend_in_role("JUNGLE", said.facts);
            if (!jungler) return false;
            plan.set("allyRef", (*jungler)["id"]);
        } else if (kind == "enemy jungler") {
            const Json* jungler = player_in_role("JUNGLE", "enemy", said.facts);
            if (!jungler) return false;
            plan.set("targetRef", (*jungler)["id"]);
            plan.set("assassinTargetExplicit", true);
        } else if (kind == "himself") {
            plan.set("allyRef", own_id(said.facts));
        } else if (one_of(kind, {"he and I", "friend and I"})) {
            const auto players = players_named(said);
            if (players.size() != 1 || (kind == "friend and I" && (*players.front())["side"] != Json("ally")))
                return false;
            plan.set("players", Json::array({own_id(said.facts), (*players.front())["id"]}));
        } else if (kind == "opponent") {
            const auto players = players_named(said);
            const bool is_named = !players.empty() && (*players.front())["side"] == Json("enemy");
            if (!is_named && !said.facts["laneOpponent"].is_text()) return false;
            plan.set("targetRef", is_named ? (*players.front())["id"] : said.facts["laneOpponent"]);
            plan.set("assassinTargetExplicit", is_named);
        } else if (kind == "enemy laner") {
            const auto players = players_named(said);
            if (players.size() != 1 || (*players.front())["side"] != Json("enemy") ||
                (*players.front())["role"] == Json("JUNGLE"))
                return false;
            plan.set("targetRef", (*players.front())["id"]);
        } else if (kind == "junglers") {
            for (const Json& player : said.facts["players"].items())
                if (player["role"] == Json("JUNGLE"))
                    plan.set(player["side"] == Json("enemy") ? "targetRef" : "allyRef", player["id"]);
        } else if (kind.starts_with("lane")) {
            const std::string_view lane = lane_named(said.words);
            if (lane.empty() && kind == "lane!") return false;
            if (!lane.empty()) plan.set("lane", lane);
        } else if (one_of(kind, {"player", "player?", "enemy"})) {
            const auto players = players_named(said);
            const bool is_enemy = !players.empty() && (*players.front())["side"] == Json("enemy");
            if (kind != "player?" && (players.empty() || (kind == "enemy" && !is_enemy))) return false;
            if (!players.empty()) plan.set(is_enemy ? "targetRef" : "allyRef", (*players.front())["id"]);
        } else {
            throw std::logic_error("a listed question can't name " + std::string(kind));
        }
    }
    return true;
}

}

Json question_among(const Json& questions, const Said& said, const Json& known, bool is_open) {
    const std::string_view family = text_of(known["family"]);
    const std::string whole = fmt::format("{} {}", family, text_of(known["about"]));
    const auto is_said = [&](const Json& list) { return said.one_of(text_of(list)); };
    for (const Json& question : questions.items()) {
        const auto families = question["instead_of"].items();
        const bool is_any = (is_open && family != "next_item") || family == "objective_timer";
        const bool fits = families.empty() ? is_open : std::ranges::any_of(families, [&](const Json& one) {
            return text_of(one) == family || text_of(one) == whole || (one == Json("anything") && is_any);
        });
        if (!fits || !std::ranges::all_of(question["says"].items(), is_said) ||
            std::ranges::any_of(question["not"].items(), is_said))
            continue;
        Json plan = question["plan"];
        if (!add_named(plan, question["with"], said)) continue;
        add_side(plan, question["side"], said);
        return plan;
    }
    return {};
}

}
