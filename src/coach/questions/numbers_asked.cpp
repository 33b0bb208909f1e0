#include "coach/questions/numbers_asked.hpp"
#include <algorithm>
#include <vector>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/core/words.hpp"
#include "base/game/lane_roles.hpp"
#include "coach/questions/abilities_named.hpp"
#include "coach/questions/listed_questions.hpp"
#include "coach/questions/people_asked.hpp"
#include "coach/questions/said_numbers.hpp"

namespace tarnivel::coach {

namespace {

using Phrase = std::string_view;

// "Has she Flash or Ignite?" wants to hear both.
bool names_two_spells(const QuestionWords& said) {
    constexpr Phrase spells[][3] = {
        {" FLASH ", "闪现", "闪"},       {" IGNITE ", "点燃", "引燃"},  {" TP ", " TELEPORT ", "传送"},
        {" HEAL ", "治疗", "治疗术"},    {" EXHAUST ", "虚弱", "虚弱"}, {" CLEANSE ", "净化", "净化"},
        {" BARRIER ", "屏障", "护盾术"}, {" GHOST ", "疾跑", "疾步"},   {" SMITE ", "惩戒", "惩戒"}};
    constexpr Phrase joining[] = {" OR ", " AND ", "还是", "或", "和", "没"};
    return said.say(joining) && std::ranges::count_if(spells, [&](Phrases names) { return said.say(names); }) > 1;
}

// How many go for a great monster, where he says so; 0 where he doesn't
std::size_t party_said(const Said& said) {
    constexpr Phrase alone[] = {" BY MYSELF ", " ON MY OWN ", "我一个人", "我自己打"},
                     two[] = {" TWO OF US ", " 2 OF US ", " US TWO ", "我俩", "咱俩", "我们俩"},
                     // of whomever he speaks: "two of them are dead"
        perhaps_alone[] = {" SOLO ", " ALONE ", "单吃", "单刷"},
                     perhaps_two[] = {" 2 MAN ", " TWO MAN ", " DUO ", "两个人", "2个人"},
                     with_me[] = {" ME AND ", " AND ME ", " AND I ", "我和", "我跟"};
    if (said.words.say(with_me)) {
        const auto mates = std::ranges::count_if(players_named(said),
                                                 [](const Json* player) { return (*player)["side"] == Json("ally"); });
        return mates > 0 ? static_cast<std::size_t>(mates) + 1 : 0;
    }
    const bool is_about_him = !said.words.say(the_enemies);
    return said.words.say(two) || (is_about_him && said.words.say(perhaps_two))       ? 2
           : said.words.say(alone) || (is_about_him && said.words.say(perhaps_alone)) ? 1
                                                                                      : 0;
}

// "Is Corki strong mid game?", "who's better early, Caitlyn or Ezreal?"
void add_stage(Json& plan, const Said& said) {
    const bool says_both = said.one_of("early") && said.one_of("late");  // "is Lillia an early or a late champion?"
    const std::string_view stage = says_both ? "" : said.named("stage");
    const Json about = std::as_const(plan)["about"];  // people are added to the plan before it is read again
    if (about == Json("comparison") && stage.empty()) return;
    const bool has_people = add_people(plan, said);
    plan.erase("isAboutOtherTime");
    if (!stage.empty()) plan.set("stage", stage);
    if (!has_people && stage == "early")
        plan.set("about", "lead");
    else if (about == Json("scaling") && stage.empty() && has_people && said.one_of("any use") && !said.one_of("until"))
        plan.set("about", "comparison");  // "is Veigar useless?" is about now
    else if (says_both && has_people && !plan.contains("players"))
        plan.set("about", "spike");
    else if (about == Json("comparison") || (about == Json("spike") && !stage.empty() && !said.one_of("spike")))
        plan.set("about", "scaling");
}

// "Can Maokai's saplings check Baron?" is neither about Maokai nor about Baron: who names an ability, its traps or pets
// mostly asks how they work. Not so where he wants to know whether it's ready or kills, or what to do about it.
bool asks_how_it_works(const Json& plan, const Said& said) {
    const bool is_of_abilities =
        one_of(plan["family"], {"combat_budget", "mana_budget", "flash_state", "fight_assessment"}) ||
        one_of(plan["about"], {"cooldown", "spells", "level", "trait", "dragons", "next_dragon", "plates"});
    return plan["mayBeLesson"] == Json(true) && !is_of_abilities && said.one_of("thing of an ability") &&
           !said.one_of("wants advice");
}

// "How far is Darius from level 11?"
void add_level_to_reach(Json& plan, const Said& said) {
    const auto level = level_said(said.words);
    if (!level) return;
    plan.set("wish", "until");
    plan.set("level", *level);
    if (said.one_of("by when")) plan.set("asksWhen", true);
    const bool is_his = !players_named(said).empty() || said.one_of("him");
    for (const char* key : {"allyRef", "targetRef"}) plan.erase(key);
    if (Json of_named = plan; is_his && add_people(of_named, said)) plan = std::move(of_named);
}

// "Is their jungler better than ours?", "can Veigar one-shot Ezreal?"
void add_whom_to_compare(Json& plan, const Said& said) {
    const Json& known = plan;
    if (known["about"] == Json("comparison")) {
        const auto people = people_asked_about(said).named;
        const Json* first = people.empty() ? nullptr : people.front();
        const Json* second = people.size() == 2                       ? people.back()
                             : first && said.one_of("ours or theirs") ? counterpart_of(*first, said.facts)
                                                                      : nullptr;
        if (second && (*first)["side"] != (*second)["side"])
            for (const Json* player : {first, second})
                plan.set((*player)["side"] == Json("enemy") ? "targetRef" : "allyRef", (*player)["id"]);
    }
    const bool is_of_others =
        known["targetRef"].is_text() && known["allyRef"].is_text() && known["allyRef"] != own_id(said.facts);
    if (is_of_others && said.one_of("combo")) plan.set("wish", "combo");
    // "Is Volibear ahead of Lillia in levels?"
    if (said.one_of("in levels") && !said.one_of("why")) plan.set("about", "level");
}

// More of what he asks, where it was understood what that is; a plain question has whom it is about already.
void add_details(Json& plan, const Said& said, bool is_plain) {
    constexpr Phrase stands[] = {" STILL ", " HAVE ", " UP ", " DOWN ", " GONE ", " FALLEN ",
                                 "还在",    "在吗",   "没了", "掉了",   "破了",   "在不在"};
    constexpr Phrase better_items[] = {" BETTER ITEMS ", " MORE ITEMS ", "装备更好", "装备好", "装备领先"};
    constexpr Phrase none[] = {" NO ", " WITHOUT ", " LACK ", " LACKS ", "没"};
    const Json& known = plan;
    const std::string about(text_of(known["about"]));
    if (about == "approach" && !known["wish"].is_text()) {
        if (said.one_of("ganks") && said.one_of("avoids"))  // or he ganks himself
            plan.set("wish", "ganks");
        else if (said.one_of("we"))
            plan.set("wish", "team");
    }
    if (about == "farm" && (said.one_of("should") || (said.one_of("would be good") && said.one_of("how high"))))
        plan.set("wish", "goal");
    else if (about == "farm" && !known["targetRef"].is_text() && said.one_of("good or bad") && !said.one_of("than"))
        plan.set("wish", "good");
    else if ((one_of(about, {"kill_score", "level"}) || known["measure"] == Json("wards")) &&
             !known["wish"].is_text() && said.one_of("would be good") && !said.one_of("why"))
        plan.set("wish", "good");
    // "Is 80 cs low for a jungler?" is about himself, whatever role he names.
    if (const auto creeps = creeps_said(said.words); creeps && about == "farm" && said.one_of("good or bad")) {
        for (const char* key : {"targetRef", "allyRef"}) plan.erase(key);
        plan.set("wish", "good");
        plan.set("creeps", *creeps);
    }
    // "Top died again, how often is that?"
    if (about == "kill_score" && said.named("measure") == "deaths" && !add_people(plan, said))
        if (const auto lane = lane_role_codes(lane_named(said.words)); !lane.empty() && !said.one_of("they"))
            if (const Json* mate = friend_in_role(Json(lane.front()), said.facts)) plan.set("allyRef", (*mate)["id"]);
    // "Is Vayne winning her lane?" is about hers.
    if (const auto players = about == "lanes" ? players_named(said) : std::vector<const Json*>(); !players.empty())
        plan.set("targetRef", (*players.front())["id"]);
    else if (about == "lanes" && said.one_of("which"))
        plan.erase("targetRef");
    if (known["trait"] == Json("cc") && said.one_of("who") && said.one_of("most")) plan.set("wish", "most");
    const bool asks_for_tank = about == "strongest" && known["wish"] == Json("tank");
    if (!is_plain && (one_of(about, {"trait", "damage_kind"}) || asks_for_tank) &&
        !one_of(known["wish"], {"enough", "without"}) && add_people(plan, said) && asks_for_tank) {
        plan.set("about", "trait");
        plan.set("trait", "tank");
    }
    if (one_of(about, {"scaling", "spike", "comparison"})) add_stage(plan, said);
    if (about == "level" && known["wish"] != Json("all") && (known["wish"] == Json("until") || said.one_of("until")))
        add_level_to_reach(plan, said);
    if (about == "comparison") add_whom_to_compare(plan, said);
    // "Is Veigar's cage ready?"
    if (about == "cooldown" && !known["slot"].is_text() && !known["spell"].is_text())
        for (const Json& player : said.facts["players"].items())
            if (player["id"] == known["targetRef"] || player["id"] == known["allyRef"]) {
                add_ability_of(plan, said, player);
                if (known["slot"].is_text()) plan.erase("effect");
            }
    // "How many seconds until Volibear is back?" names none.
    constexpr Phrase returns[] = {" BACK ", " ALIVE ", " DEAD ", "回来", "复活", "起来", "活"};
    const bool is_of_ability = known["slot"].is_text() || known["effect"].is_text() || known["spell"].is_text();
    if (about == "cooldown" && known["targetRef"].is_text() && !is_of_ability && said.words.say(returns)) {
        plan.set("family", "whereabouts");
        plan.set("about", "respawn");
    }
    // "How much gold do they have?"
    if (about == "gold" && !known["targetRef"].is_text() && said.one_of("they")) {
        plan.set("about", "lead");
        plan.set("wish", "gold");
    }
    if (about == "towers" && known["lane"].is_text() && !known["tier"].is_text() && said.words.say(stands))
        plan.set("wish", "stands");
    if (about == "items" && known["targetRef"].is_text() && said.words.say(better_items))
        plan.set("about", "comparison");
    const bool is_of_team = one_of(about, {"trait", "damage_kind", "items", "spells"});
    if (about == "trait" && said.one_of("at us")) plan.erase("side");
    if (is_of_team && !known["side"].is_text()) add_side(plan, Json(), said);
    if (known["trait"] == Json("mobile") && said.words.say(none)) plan.set("wish", "without");
}

// What is asked of something near to what was understood. Each of these tells the plan for it, or null.

Json with_both_spells(const Json& known, const Said& said) {
    // "EZ带净化还是治疗", and not "do I heal or cleanse against Ezreal"
    const bool is_of_one = players_named(said).size() == 1 && !said.one_of("i") && !said.one_of("should") &&
                           !said.one_of("how") && !said.one_of("against one");
    const bool may_be_of_one = is_of_one && known["family"] == Json("not_question");
    if ((!one_of(known["family"], {"flash_state", "scoreboard"}) && !may_be_of_one) || !names_two_spells(said.words))
        return {};
    Json plan = known;
    if (may_be_of_one) add_people(plan, said);
    plan.set("family", "scoreboard");
    plan.set("about", "spells");
    plan.erase("spell");
    plan.erase("isDoubtful");
    return plan;
}

// "How much does Rumble's ult do?" is about his, and not about what Rumble takes.
Json of_enemys_damage(const Json& known, const Said& said) {
    constexpr Phrase asks_damage[] = {" HOW MUCH ", " HOW HARD ", " DAMAGE ", " DMG ", "多少", "伤害"};
    const bool is_of_damage = known["family"] == Json("combat_budget") ||
                              (known["family"] == Json("fight_assessment") && said.words.say(asks_damage));
    if (!is_of_damage || said.one_of("i")) return {};
    const auto [enemy, is_whole_combo] = enemys_ability(said);
    if (!enemy) return {};
    Json plan = Json::object({{"family", "fight_assessment"}, {"targetRef", (*enemy)["id"]}});
    is_whole_combo ? plan.set("assassinDamageRecipient", "self") : plan.set("about", "enemys_ability");
    return plan;
}

// "Can Jhin afford Infinity Edge?": what others haven't spent yet nobody sees.
Json of_others_gold(const Json& known, const Said& said) {
    if (known["about"] != Json("price") || known["wish"] == Json("price") || said.one_of("i") ||
        said.one_of("against one"))
        return {};
    const auto players = players_named(said);
    return players.empty() ? Json()
                           : Json::object({{"family", "scoreboard"},
                                           {"about", "figure"},
                                           {"figure", "gold"},
                                           {"targetRef", (*players.front())["id"]}});
}

// What is known of friends' Flash is who took it, and of his own how long it takes.
Json of_friends_flash(const Json& known, const Said& said) {
    const bool is_own = said.one_of("i") && said.one_of("how long") && !said.one_of("who") && !said.one_of("they");
    if (known["family"] == Json("flash_state") && is_own && players_named(said).empty())
        return Json::object({{"family", "scoreboard"}, {"about", "cooldown"}, {"spell", "flash"}});
    const bool is_of_friends = said.one_of("who") && said.one_of("we") && !said.one_of("they");
    return known["family"] == Json("flash_state") && is_of_friends
               ? Json::object({{"family", "scoreboard"}, {"about", "spells"}, {"spell", "flash"}, {"side", "ally"}})
               : Json();
}

// "Do they have Flash bot?", "where did their bot lane go?"
Json of_a_lanes_players(const Json& known, const Said& said) {
    const bool is_of_spells = known["family"] == Json("flash_state") || known["about"] == Json("spells"),
               is_missing = known["about"] == Json("missing"),
               asks_for_place = known["family"] == Json("whereabouts") || is_missing;
    if (!is_of_spells && !asks_for_place && !one_of(known["about"], {"items", "farm", "kill_score", "level"}))
        return {};
    auto players = players_of_lane_named(said);
    // "Who is diving our bot lane?" asks for no friend.
    if (asks_for_place && !players.empty() && (*players.front())["side"] == Json("ally")) players.clear();
    if (players.empty() && is_of_spells && players_named(said).empty())
        players = players_of(lane_named(said.words), said.one_of("we") ? "ally" : "enemy", said.facts);
    if (players.empty()) return {};
    Json plan = is_missing ? Json::object({{"family", "whereabouts"}}) : known;
    for (const char* key : {"targetRef", "allyRef"}) plan.erase(key);
    set_players(plan, players);
    return plan;
}

bool is_duel(const Json& plan) { return plan["family"] == Json("fight_assessment") && !plan["about"].is_text(); }

Json of_late_match(const Json& known, const Said& said) {
    if (!is_duel(known) || !said.one_of("late") || said.one_of("at once")) return {};
    return Json::object({{"family", "scoreboard"},
                         {"about", "scaling"},
                         {"targetRef", known["targetRef"]},
                         {"allyRef", own_id(said.facts)}});
}

constexpr Json (*asked_instead[])(const Json& known, const Said& said) = {
    with_both_spells, of_enemys_damage, of_others_gold, of_friends_flash, of_a_lanes_players, of_late_match};

// Whether he may ask something else than what was understood
bool may_be_else(const Json& known, const Said& said) {
    return one_of(known["family"], {"scoreboard", "not_question", "team_plan", "flash_state"}) ||
           known["isDoubtful"] == Json(true) || (is_duel(known) && said.one_of("why")) ||
           (known["family"] == Json("participation_brief") && said.one_of("does badly") && said.one_of("follows")) ||
           (one_of(known["family"], {"participation_brief", "whereabouts", "gank_risk"}) && friend_who_comes(said));
}

// "Whom do I kill, who has the most gold?"
bool chooses_one(const Json& known, const Said& said) {
    return one_of(known["wish"], {"kill", "protect"}) && !said.one_of("they choose") && !said.one_of("no ultimate") &&
           !said.one_of("asks of a team") && (!said.one_of("one of us") || said.one_of("i"));
}

}

Json plan_with_number(const Said& said, Json plan) {
    const Json& known = plan;
    // "我们AD是不是太穷了" is about somebody, and about no damage.
    const bool is_of_carry =
        known["about"] == Json("damage_kind") && said.one_of("the carry said") && !said.one_of("about kinds");
    if (is_of_carry || asks_how_it_works(plan, said)) plan = Json::object({{"family", "not_question"}});
    for (const auto ask_instead : asked_instead)
        if (Json instead = ask_instead(known, said); !instead.is_null()) return instead;

    if (known["family"] == Json("objective_fight"))
        if (const std::size_t party = party_said(said); party > 0) plan.set("party", party);
    if (known["family"] == Json("objective_timer") && said.one_of("is it needed")) plan.set("wish", "needed");
    // "Do we fight now?", and not "can we win 5v5 now?"
    if (known["family"] == Json("fight_assessment") && known["about"] == Json("group") && said.one_of("at once") &&
        known["players"].empty() && !known.contains("sides"))
        plan.set("wish", "now");

    if (chooses_one(known, said) || known.contains("voiceLine")) return plan;
    const bool is_open = may_be_else(known, said);
    Json plain = question_among(plain_questions()["questions"], said, known, is_open);
    const bool is_plain = !plain.is_null();
    if (!is_plain && !is_open) return plan;
    if (!is_plain) plain = std::move(plan);
    add_details(plain, said, is_plain);
    return plain;
}

}
