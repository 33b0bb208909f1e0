/*
 * Tests whether what the player says holds the people, things and circumstances that a listed
 * question takes, and writes what it finds into that question's plan. Control enters at add_named,
 * which looks a test up by its name in a table and hands it the plan and the words said. Many
 * tests pick players from the match's facts and store their ids, under allyRef or targetRef by
 * side, or as a list of several; others only say yes or no. A test may have changed the plan by
 * the time it returns false, so a caller must then drop that plan.
 */
#include "coach/questions/listed_names.hpp"
#include <algorithm>
#include <stdexcept>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/core/words.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/laning.hpp"
#include "base/game/player_champion.hpp"
#include "base/game/sentences/question_sentence.hpp"
#include "coach/questions/people_asked.hpp"
#include "coach/questions/purchase_topics.hpp"
#include "coach/questions/said_numbers.hpp"

namespace tarnivel::coach {

namespace {

using Players = std::vector<const Json*>;

// Null when nobody of that side is among them; of several, the order of the list decides.
const Json* first_of(std::string_view side, const Players& players) {
    const auto found = std::ranges::find_if(players, [&](const Json* one) { return (*one)["side"] == Json(side); });
    return found == players.end() ? nullptr : *found;
}
// Null for none and for several alike: where two are named, it isn't clear who is meant.
const Json* only_one(const Players& players) { return players.size() == 1 ? players.front() : nullptr; }
bool is_on(std::string_view side, const Json* player) { return player && (*player)["side"] == Json(side); }

// The side chooses the key, and whoever isn't an enemy goes to allyRef. One key holds one id, so a
// second player of the same side replaces the first, while an ally and an enemy fit side by side.
// A null player counts as not said, which lets callers pass a lookup in unchecked.
bool add_player(Json& plan, const Json* player) {
    if (!player) return false;
    plan.set(is_on("enemy", player) ? "targetRef" : "allyRef", (*player)["id"]);
    return true;
}

// Keeps the order of the players and may come out empty; add_several is what turns too few into a
// refusal.
Json ids_of(std::string_view side, const Players& players) {
    Json ids = Json::array();
    for (const Json* player : players)
        if (is_on(side, player)) ids.push((*player)["id"]);
    return ids;
}
// With one id or none the plan is left untouched.
bool add_several(Json& plan, Json ids) {
    if (ids.size() < 2) return false;
    plan.set("players", std::move(ids));
    return true;
}

// His own team's, unless he speaks of theirs: "support keeps roaming"
bool add_friend(Json& plan, const Said& said) {
    const auto players = players_named(said, NamedBy::role);
    const Json* mate = players.empty() ? nullptr : players.front();
    // A bare role may have been matched to the enemy who plays it. Unless a champion is named or
    // he says "they", that player only lends his role: an enemy JUNGLE is exchanged for the friend
    // with the role JUNGLE. If there is no such friend, mate is null and the test fails.
    if (mate && players_named(said).empty() && !said.one_of("they")) mate = friend_in_role((*mate)["role"], said.facts);
    return is_on("ally", mate) && add_player(plan, mate);
}
bool add_any_friend(Json& plan, const Said& said) {
    const auto players = players_named(said, NamedBy::role);
    const Json *mate = first_of("ally", players), *only = only_one(players);
    // Only where no ally is among them does a single player lend his role, and here "they" doesn't
    // prevent it, unlike in add_friend. With several enemies, or a champion's name, mate stays
    // null and add_player refuses.
    if (!mate && only && players_named(said).empty()) mate = friend_in_role((*only)["role"], said.facts);
    return add_player(plan, mate);
}

bool add_friend_who_comes(Json& plan, const Said& said) {
    const Json* coming = friend_who_comes(said);
    if (!coming) return false;
    // The friend goes to targetRef, where add_player puts enemies, so the key alone doesn't tell
    // the side. The lane is optional: without one, destination is left out and the test still
    // holds.
    plan.set("targetRef", (*coming)["id"]);
    if (const std::string_view lane = lane_named(said.words); !lane.empty()) plan.set("destination", lane);
    return true;
}

// Where he is, and where their jungler
bool add_friend_in_danger(Json& plan, const Said& said) {
    // Exactly one player may be named, and he must be an ally. The enemy jungler needn't be
    // mentioned, as he comes from the facts, but the test fails if they have none.
    const Json *mate = only_one(players_named(said, NamedBy::role)),
               *jungler = player_in_role("JUNGLE", "enemy", said.facts);
    if (!is_on("ally", mate) || !jungler) return false;
    set_players(plan, {jungler, mate});
    return true;
}

// Between whom he chooses, himself among them
bool add_friends(Json& plan, const Said& said) {
    Json ids = ids_of("ally", players_named(said, NamedBy::role));
    // One ally and "me" give 1 + 1 = 2 ids, enough for add_several. Two allies are enough by
    // themselves, and then he isn't added even if he says "me".
    if (ids.size() == 1 && said.one_of("me")) ids.push(own_id(said.facts));
    return add_several(plan, std::move(ids));
}

// His own id comes first. Either side will do for the other one, so a caller who wants a friend
// has to check that before.
bool add_with_himself(Json& plan, const Json* player, const Said& said) {
    return player && add_several(plan, Json::array({own_id(said.facts), (*player)["id"]}));
}

bool add_opponent(Json& plan, const Said& said) {
    const auto players = players_named(said);
    // Only the first player named counts. If he is an ally, or nobody is named, the target falls
    // back on laneOpponent, and the test fails where the facts hold no text there.
    const bool is_named = !players.empty() && is_on("enemy", players.front());
    if (!is_named && !said.facts["laneOpponent"].is_text()) return false;
    plan.set("targetRef", is_named ? (*players.front())["id"] : said.facts["laneOpponent"]);
    // Tells an enemy he spoke of from one taken from the facts, which targetRef alone can't show.
    plan.set("assassinTargetExplicit", is_named);
    return true;
}
bool add_enemy_laner(Json& plan, const Said& said) {
    const Json* player = only_one(players_named(said));
    // Fails for two names as well as for an ally or the jungler, since is_on is false for null and
    // stops the chain before the role is read.
    return is_on("enemy", player) && (*player)["role"] != Json("JUNGLE") && add_player(plan, player);
}
// Asks nothing of the words: the jungler comes from the facts, and is marked as explicit all the
// same.
bool add_enemy_jungler(Json& plan, const Said& said) {
    if (!add_player(plan, player_in_role("JUNGLE", "enemy", said.facts))) return false;
    plan.set("assassinTargetExplicit", true);
    return true;
}
// Each jungler lands under the key of his side, so one of either side fits into the plan. Holds
// even if the facts have none, and then adds nothing.
bool add_junglers(Json& plan, const Said& said) {
    for (const Json& player : said.facts["players"].items())
        if (player["role"] == Json("JUNGLE")) add_player(plan, &player);
    return true;
}

// "How should Sylas play against Xerath?": the first whom he names, or the friend before the verb, "女警手太长EZ怎么打"
const Json* who_acts(const Said& said) {
    constexpr std::string_view verbs[] = {"怎么", "该", "要怎么", "咋", "能怎么"};
    const Json* first = nullptr;
    for (const auto& word : said.sentence) {
        const Json* player = sentences::player_called(word, said.facts);
        if (!player || !word.as("champion")) continue;
        const std::string_view rest = said.behind(word);
        // An ally with a verb right behind him wins at once over anyone named earlier; an enemy is
        // returned only as the first named. In "女警手太长EZ怎么打", 女警 is kept as first, but the text
        // behind EZ begins with 怎么, so an allied EZ is returned. 怎么办 begins the same way, yet asks
        // what to do about somebody, and has to be ruled out before the verbs are tried.
        if (is_on("ally", player) && !rest.starts_with("怎么办") &&
            std::ranges::any_of(verbs, [&](std::string_view verb) { return rest.starts_with(verb); }))
            return player;
        if (!first) first = player;
    }
    return first;
}
// One of his team and an enemy, by which of them acts
bool add_pair(Json& plan, const Said& said, std::string_view first) {
    const auto players = players_named(said);
    const Json *mate = first_of("ally", players), *enemy = first_of("enemy", players);
    // Both sides must be named, and the one who acts must be on the side asked for. As who_acts
    // gives one player, "ally" and "enemy" can't both hold for the same sentence.
    return mate && enemy && is_on(first, who_acts(said)) && add_player(plan, mate) && add_player(plan, enemy);
}

// Enemies and nobody else
bool add_enemy_alone(Json& plan, const Said& said) {
    const auto players = players_named(said);
    // With no ally among them the front one is an enemy; further enemies are ignored.
    return !players.empty() && !first_of("ally", players) && add_player(plan, players.front());
}
// One of those who play in his lane, while lanes last
bool add_enemy_in_lane(Json& plan, const Said& said) {
    const auto lane_of = [](const Json& role) { return role_lane_word(match_role_named(text_of(role))); };
    const Json* enemy = first_of("enemy", players_named(said));
    // A missing game time is read as laning_ends, which isn't below itself, so without a clock the
    // lanes count as over. His lane is checked before the comparison because two roles without a
    // lane word would compare equal.
    return enemy && said.facts["gameTimeSec"].as_f64().value_or(laning_ends) < laning_ends &&
           lane_of(said.facts["role"]) && lane_of(said.facts["role"]) == lane_of((*enemy)["role"]) &&
           add_player(plan, enemy);
}

bool add_monster(Json& plan, const Said& said) {
    const auto monsters = said.monsters();
    // Two monsters leave open which one is meant, so they fail just as none does.
    if (monsters.size() != 1) return false;
    plan.set("objective", monsters.front());
    return true;
}
bool add_item(Json& plan, const Said& said) {
    const auto items = said.items();
    // A nickname is tried only when no item was recognised; an empty name then means that neither
    // was found.
    const std::string item = items.empty() ? nicknamed_item(said.words) : items.front();
    if (!item.empty()) plan.set("item", item);
    return !item.empty();
}
bool add_spell(Json& plan, const Said& said) {
    // The first spell wins, whatever is said about it; add_spell_that_may_be_ready is the stricter
    // test.
    for (const auto& word : said.sentence)
        if (const auto* spell = word.as("spell")) {
            plan.set("spell", spell->value);
            return true;
        }
    return false;
}
// "Is Ghost up?", "点燃好了吗", and neither "does the dragon heal if we back off" nor "I'd have Flash up"
bool add_spell_that_may_be_ready(Json& plan, const Said& said) {
    // Keep these in lower case: the text around the spell is lowered before it is compared with
    // them.
    constexpr std::string_view asks[] = {"is", "my", "his", "her", "the", "until", "till", "til"},
                               ready[] = {"up",     "ready",  "back",   "off cooldown", "cooldown", "cd",       "down",
                                          "好了吗", "好没",   "好了没", "好了么",       "还有多久", "还要多久", "冷却",
                                          "转好",   "多久好", "多久转", "什么时候好",   "cd多久",   "还有多长"};
    for (const auto& word : said.sentence) {
        const auto* spell = word.as("spell");
        if (!spell) continue;
        const std::string before = ascii_lower(trim(said.before(word))), after = ascii_lower(trim(said.behind(word)));
        const auto words_before = split_white_space(before);
        const bool is_asked = words_before.empty() || !is_ascii(after) || is_one(words_before.back(), asks);
        // The endings are matched as beginnings of the text, so "up yet" passes by "up". A spell
        // that fails doesn't end the search, as a later one may be the one asked about.
        if (!is_asked || std::ranges::none_of(ready, [&](std::string_view end) { return after.starts_with(end); }))
            continue;
        plan.set("spell", spell->value);
        return true;
    }
    return false;
}
bool add_lane(Json& plan, const Said& said) {
    const std::string_view lane = lane_named(said.words);
    if (lane.empty()) return false;
    plan.set("lane", lane);
    return true;
}
bool add_level(Json& plan, const Said& said) {
    // The optional itself tells whether a level was said, so no number has to stand for "none".
    const auto level = level_said(said.words);
    if (level) plan.set("level", *level);
    return level.has_value();
}

// "Who wins mid?" is about those who play there: one against one, or a fight of four.
bool add_fight_in_lane(Json& plan, const Said& said) {
    const std::string_view lane = lane_named(said.words);
    Players players = players_of(lane, "ally", said.facts);
    const Players enemies = players_of(lane, "enemy", said.facts);
    if (enemies.empty()) return false;
    // Fewer friends than enemies in the lane means that the missing one is taken to be the player
    // himself. With 1 enemy and 0 friends it is his own duel; with 1 and 1 it is a duel of others.
    const bool is_his = players.size() < enemies.size();
    if (const Json* enemy = only_one(enemies)) {
        // This replaces the whole plan, as the group below does too, so whatever the question or
        // an earlier name put there is lost. Names that add something have to come after this one.
        if (is_his) plan = Json::object({{"family", "fight_assessment"}, {"assassinTargetExplicit", true}});
        // When the fight isn't his, there are at least as many friends as the one enemy, so
        // front() has somebody to return.
        return add_player(plan, enemy) && (is_his || add_player(plan, players.front()));
    }
    players.insert(players.end(), enemies.begin(), enemies.end());
    plan = Json::object({{"family", "fight_assessment"}, {"about", "group"}, {"isOfOthers", !is_his}});
    set_players(plan, players);
    // With 2 enemies and 1 friend, his own id makes the fourth. With 2 friends the four are
    // complete already, and isOfOthers is true.
    if (is_his) plan.member("players").push(own_id(said.facts));
    return true;
}
// "Should Nocturne ult bot?" is about him and those who play there.
bool add_friend_in_lane(Json& plan, const Said& said) {
    const Json* mate = first_of("ally", players_named(said));
    const std::string_view lane = lane_named(said.words);
    Players players = players_of(lane, "enemy", said.facts);
    if (!mate || players.empty()) return false;
    // The pointers are compared, so a friend who plays in that lane himself is listed once, at the
    // end, and not twice.
    for (const Json* other : players_of(lane, "ally", said.facts))
        if (other != mate) players.push_back(other);
    players.push_back(mate);
    set_players(plan, players);
    return true;
}

// Who plays against him in his lane
Players opponents_in_lane(const Said& said) {
    // Without an entry for himself, or with a role that has no lane word, the list is empty, and
    // those who use it refuse.
    const Json* me = himself(said.facts);
    const auto lane = me ? role_lane_word(match_role_named(text_of((*me)["role"]))) : std::nullopt;
    return lane ? players_of(*lane, "enemy", said.facts) : Players();
}
bool add_enemies_in_my_lane(Json& plan, const Said& said) {
    return add_several(plan, ids_of("enemy", opponents_in_lane(said)));
}
// "Do I call Nocturne to gank?": he, and whoever plays in the player's lane
bool add_friend_in_my_lane(Json& plan, const Said& said) {
    const Json* mate = first_of("ally", players_named(said, NamedBy::role));
    // Where no ally is named, the call is taken to be for his own jungler.
    if (!mate) mate = friend_in_role("JUNGLE", said.facts);
    Players players = opponents_in_lane(said);
    // Only enemies are in the list so far, so this must be checked before the friend is added;
    // afterwards it could never be empty.
    if (!mate || players.empty()) return false;
    players.push_back(mate);
    set_players(plan, players);
    return true;
}

// "After mid tower falls", and not "where do I go mid"
bool add_fallen_tower(Json& plan, const Said& said) {
    // Each row begins with the lane for the plan, followed by eight phrases. A shorter row would
    // still compile and be filled up with empty phrases, so a new phrase needs a wider array and
    // one more in every row.
    constexpr std::string_view towers[][9] = {
        {"top", " TOP TOWER ", " TOP TURRET ", " TOP T1 ", "上塔", "上一塔", "上路塔", "上路一塔", "上外塔"},
        {"mid", " MID TOWER ", " MID TURRET ", " MID T1 ", "中塔", "中一塔", "中路塔", "中路一塔", "中外塔"},
        {"bot", " BOT TOWER ", " BOT TURRET ", " BOT T1 ", "下塔", "下一塔", "下路塔", "下路一塔", "下外塔"}};
    // The first entry is cut off before the search, so that the bare lane isn't looked for as if
    // it were a phrase about its tower.
    for (const auto& lane : towers)
        if (said.words.say(std::span(lane).subspan(1))) {
            plan.set("lane", lane[0]);
            return true;
        }
    return false;
}
// Where he himself doesn't play
bool names_another_lane(const Said& said) {
    // If his own role has no lane word, this is empty and differs from every lane, so any lane he
    // names counts as another one.
    const auto own = role_lane_word(match_role_named(text_of(said.facts["role"])));
    return std::ranges::any_of(lanes_named(said.words), [&](std::string_view lane) { return own != lane; });
}
bool add_lanes(Json& plan, const Said& said) {
    const auto lanes = lanes_named(said.words);
    // One lane is nothing to choose between; add_lane takes that case.
    if (lanes.size() < 2) return false;
    plan.set("lanes", Json(lanes));
    return true;
}

// "Quinn MR?", "大树没魔抗吧"
bool says_no_more(const Said& said) {
    // Chinese is counted by characters, as it has no spaces to split at. "Quinn MR" has 2 words of
    // 3 allowed, and "大树没魔抗吧" has 6 characters, just within the limit.
    constexpr std::size_t most = 3, most_characters = 6;
    const std::string& core = said.words.core;
    return said.words.is_chinese ? count_characters(core) <= most_characters : split_white_space(core).size() <= most;
}
bool names_himself(const Said& said) {
    // Both marks must be on the same word: a champion named beside a separate word for himself
    // isn't enough.
    return std::ranges::any_of(said.sentence, [](const auto& word) { return word.as("champion") && word.as("self"); });
}

// "Which of our ults does Sylas want?", "what ult do I steal?" where he plays Sylas himself
bool asks_for_thief(const Said& said) {
    const Json* me = himself(said.facts);
    // Holds by his own champion even if nobody is named. Both sides of the test compare normalized
    // keys, so the spelling in the facts or in the sentence needn't match exactly.
    return (me && normalize_champion_key(text_of((*me)["token"])) == "sylas") ||
           std::ranges::any_of(said.sentence, [](const auto& word) {
               const auto* champion = word.as("champion");
               return champion && normalize_champion_key(champion->value) == "sylas";
           });
}

// One test and the name by which a question asks for it. As add is a plain function pointer, a
// lambda in the table can't capture anything and has only the plan and the words to work with.
struct Named {
    std::string_view name;
    bool (*add)(Json& plan, const Said& said);
};
// The names are matched exactly, and the first match is used, so they must be unique. None may end
// in "?", which add_named strips off, or be listed among the phrases of plain_questions, which are
// looked up first.
constexpr Named all_named[] = {
    // People, by their champions or as "our jungler"; "any" also by "jungler"
    {"player",
     [](Json& plan, const Said& said) {
         const auto players = players_named(said);
         return !players.empty() && add_player(plan, players.front());
     }},
    {"enemy",
     [](Json& plan, const Said& said) {
         const auto players = players_named(said);
         // Looks at the first player named alone: an enemy named after a friend isn't found here,
         // but is by "enemy by name".
         return !players.empty() && is_on("enemy", players.front()) && add_player(plan, players.front());
     }},
    {"any enemy",
     [](Json& plan, const Said& said) {
         return add_player(plan, first_of("enemy", players_named(said, NamedBy::role)));
     }},
    {"enemy by name",
     [](Json& plan, const Said& said) { return add_player(plan, first_of("enemy", players_named(said))); }},
    {"enemy alone", add_enemy_alone},
    {"enemy in his lane", add_enemy_in_lane},
    {"friend who acts on an enemy", [](Json& plan, const Said& said) { return add_pair(plan, said, "ally"); }},
    {"enemy who acts on a friend", [](Json& plan, const Said& said) { return add_pair(plan, said, "enemy"); }},
    {"enemies", [](Json& plan, const Said& said) { return add_several(plan, ids_of("enemy", players_named(said))); }},
    {"opponent", add_opponent},  // or the one in his own lane
    {"enemy laner", add_enemy_laner},
    {"enemy jungler", add_enemy_jungler},
    {"friend", add_friend},
    {"any friend", add_any_friend},
    {"friend by name",
     [](Json& plan, const Said& said) { return add_player(plan, first_of("ally", players_named(said))); }},
    {"own friend", [](Json& plan, const Said& said) { return add_player(plan, own_friend(said)); }},
    {"friend awaited", [](Json& plan, const Said& said) { return add_player(plan, friend_awaited(said)); }},
    {"friend accompanied", [](Json& plan, const Said& said) { return add_player(plan, friend_accompanied(said)); }},
    {"friend who comes", add_friend_who_comes},
    {"friend in danger", add_friend_in_danger},
    {"friends", add_friends},
    {"several",
     [](Json& plan, const Said& said) {
         const auto players = players_named(said);
         // Friends and enemies count together, so one of each is enough.
         if (players.size() < 2) return false;
         set_players(plan, players);
         return true;
     }},
    {"two friends",
     [](Json& plan, const Said& said) {
         return add_several(plan, ids_of("ally", players_named(said, NamedBy::role)));
     }},
    {"own jungler",
     [](Json& plan, const Said& said) { return add_player(plan, friend_in_role("JUNGLE", said.facts)); }},
    {"own jungler's place",
     [](Json& plan, const Said& said) {
         const Json* mate = friend_in_role("JUNGLE", said.facts);
         // Set by hand because add_player would put a friend under allyRef.
         if (mate) plan.set("targetRef", (*mate)["id"]);
         return mate != nullptr;
     }},
    {"junglers", add_junglers},
    {"people", add_people},
    {"whoever is asked about",
     [](Json& plan, const Said& said) { return asks_about_them(said) && add_people(plan, said); }},
    {"nobody", [](Json&, const Said& said) { return players_named(said).empty(); }},
    {"no enemy", [](Json&, const Said& said) { return !first_of("enemy", players_named(said)); }},
    {"no friend", [](Json&, const Said& said) { return !first_of("ally", players_named(said)); }},
    // Himself
    {"himself",
     [](Json& plan, const Said& said) {
         plan.set("allyRef", own_id(said.facts));
         return true;
     }},
    {"himself by name", [](Json&, const Said& said) { return names_himself(said); }},
    {"thief of ultimates", [](Json&, const Said& said) { return asks_for_thief(said); }},
    {"he and I",
     [](Json& plan, const Said& said) { return add_with_himself(plan, only_one(players_named(said)), said); }},
    {"friend and I",
     [](Json& plan, const Said& said) {
         // Two names give null here, which is_on turns into a refusal.
         const Json* player = only_one(players_named(said));
         return is_on("ally", player) && add_with_himself(plan, player, said);
     }},
    // Things
    {"monster", add_monster},
    {"elder or baron",
     [](Json& plan, const Said& said) {
         // The objective is already in the plan when this fails for another monster.
         return add_monster(plan, said) && one_of(std::as_const(plan)["objective"], {"elder", "baron"});
     }},
    {"destination",
     [](Json& plan, const Said& said) {
         const std::string_view lane = lane_named(said.words);
         if (!lane.empty()) plan.set("destination", lane);
         return !lane.empty();
     }},
    {"a dragon", [](Json&, const Said& said) { return said.monsters() == std::vector<std::string>{"dragon"}; }},
    {"item", add_item},
    {"spell", add_spell},  // a summoner's
    {"spell that may be ready", add_spell_that_may_be_ready},
    {"lane", add_lane},
    {"lanes", add_lanes},  // between which he chooses
    {"another lane", [](Json&, const Said& said) { return names_another_lane(said); }},
    {"fight in a lane", add_fight_in_lane},
    {"friend in a lane", add_friend_in_lane},
    {"friend in my lane", add_friend_in_my_lane},
    {"enemies in my lane", add_enemies_in_my_lane},
    {"fallen tower", add_fallen_tower},
    {"level", add_level},
    {"no more words", [](Json&, const Said& said) { return says_no_more(said); }},
};

}

// Tries the three kinds of name in order: an optional one, one known by its phrases, one from the
// table. True means that the question may still fit, not that something was added.
bool add_named(Json& plan, std::string_view name, const Said& said) {
    if (name.ends_with('?')) {
        // The attempt runs on a copy, so a test that fails halfway leaves no trace. For "monster?"
        // with two monsters named, add_monster refuses, the plan stays as it was, and the answer
        // is still true.
        Json with_it = plan;
        if (add_named(with_it, name.substr(0, name.size() - 1), said)) plan = std::move(with_it);
        return true;
    }
    if (plain_questions()["named"].contains(name)) {  // a "measure", by its phrases there
        const std::string_view named = said.named(name);
        // The name itself serves as the plan's key here.
        if (!named.empty()) plan.set(name, named);
        return !named.empty();
    }
    const auto* found = std::ranges::find(all_named, name, &Named::name);
    // A misspelt name in a question is a mistake in the data, so it throws instead of passing for
    // something he didn't say; a "?" behind it doesn't prevent that.
    if (found == std::end(all_named)) throw std::logic_error("a listed question can't name " + std::string(name));
    return found->add(plan, said);
}

}
