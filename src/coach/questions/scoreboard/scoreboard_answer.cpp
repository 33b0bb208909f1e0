#include "coach/questions/scoreboard/scoreboard_answer.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/champion_identity.hpp"
#include "coach/questions/known_answers.hpp"
#include "coach/questions/match_facts.hpp"
#include "coach/questions/mayhem_answers.hpp"
#include "coach/questions/scoreboard/match_clocks.hpp"
#include "coach/questions/scoreboard/player_scores.hpp"
#include "coach/questions/scoreboard/team_scores.hpp"

namespace tarnivel::coach {

namespace {

LiveAnswer who_is_dead(const ScoreQuestion& question) {
    return answer_dead(question.facts, question.is_about_own_team() ? "ally" : "enemy",
                       question.plan["wish"] == Json("alive"), question.locale);
}

LiveAnswer killer(const ScoreQuestion& question) {
    std::string line = mayhem_killer_text(question.match(), question.locale);
    for (const std::string_view stop : {"。", "."})
        if (line.ends_with(stop)) line.resize(line.size() - stop.size());
    return plain_answer("scoreboard", "killer", std::move(line), question.locale);
}

// What the game shows on the screen alone
LiveAnswer camps(const ScoreQuestion& question) { return question.say("score.camps"); }
LiveAnswer health(const ScoreQuestion& question) { return question.say("score.health"); }
LiveAnswer losing(const ScoreQuestion& question) { return question.say("score.losing"); }
LiveAnswer winning(const ScoreQuestion& question) { return question.say("score.winning"); }

struct Topic {
    std::string_view name;
    LiveAnswer (*answer)(const ScoreQuestion&);
    bool is_of_rift = false;  // there is none of it on other maps
};
constexpr Topic topics[] = {
    {"lead", scores::lead},
    {"kills", scores::kills},
    {"dragons", scores::dragons, true},
    {"next_dragon", scores::next_dragon, true},
    {"towers", scores::towers},
    {"grubs", scores::grubs, true},
    {"strongest", scores::strongest},
    {"weakest", scores::weakest},
    {"lanes", scores::lanes, true},
    {"missing", scores::missing, true},
    {"dead", who_is_dead},
    {"killer", killer},
    {"level", scores::level},
    {"kill_score", scores::kill_score},
    {"farm", scores::farm},
    {"gold", scores::gold},
    {"comparison", scores::comparison},
    {"items", scores::items},
    {"spells", scores::spells},
    {"clock", scores::clock},
    {"respawn", scores::own_respawn},
    {"inhibitors", scores::inhibitors},
    {"buffs", scores::buffs, true},
    {"cooldown", scores::cooldown},
    {"camps", camps, true},
    {"health", health},
    {"losing", losing},
    {"winning", winning},
    {"plates", scores::plates, true},
    {"next_tower", scores::next_tower, true},
};

}

const LivePlayer* ScoreQuestion::player(const Json& id) const { return player_with_id(match(), text_of(id)); }

std::vector<const LivePlayer*> ScoreQuestion::named_together() const {
    std::vector<const LivePlayer*> found;
    for (const Json& id : plan["players"].items())
        if (const LivePlayer* one = player(id)) found.push_back(one);
    return found;
}

std::string ScoreQuestion::name_of(const LivePlayer& player) const {
    return everyday_champion_name(
        player.champion_name.empty() ? std::string_view(player.champion) : player.champion_name, locale);
}

std::string ScoreQuestion::list(const std::vector<std::string>& entries) const {
    return join(entries, native_text(locale, "known.flash.between"));
}

LiveAnswer answer_scoreboard(const ScoreQuestion& question) {
    const auto* topic = std::ranges::find(topics, text_of(question.plan["about"]), &Topic::name);
    if (topic == std::end(topics)) return question.say("score.unknown");
    const bool is_rift = question.match().map.value_or(GameMap::rift) == GameMap::rift;
    return topic->is_of_rift && !is_rift ? question.say("answer.other_map") : topic->answer(question);
}

}
