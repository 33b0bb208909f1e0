#include "coach/questions/advice_asked.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/core/words.hpp"
#include "base/game/sentences/question_sentence.hpp"
#include "coach/questions/abilities_named.hpp"
#include "coach/questions/listed_questions.hpp"
#include "coach/questions/people_asked.hpp"
#include "coach/questions/purchases.hpp"
#include "coach/questions/said_numbers.hpp"
#include "coach/reminders/rules/item_catalogue.hpp"

namespace tarnivel::coach {

namespace {

std::optional<int> count_to_buy(const Json& item, const Said& said) {
    for (const auto& word : said.sentence)
        if (item.is_text() && sentences::item_called(word) == text_of(item)) return count_said(said.text, word.text);
    return {};
}

// "Mercs or steelcaps for boots?" is about two pairs.
std::vector<std::string> things_to_choose(const Said& said) {
    const std::string plain = std::to_string(plain_boots);
    auto items = said.items();
    const auto is_pair = [&](const std::string& item) {
        return item != plain && item_kind(parse_u64(item).value_or(0)) == "boots";
    };
    if (std::ranges::any_of(items, is_pair)) std::erase(items, plain);
    return items;
}

// "What does Ezreal want next?" is about his items, and no plan has those.
bool is_for_friend(const Json& plan, const Said& said) {
    const auto players = players_named(said);
    return !plan["about"].is_text() && said.one_of("buys") && !players.empty() &&
           (*players.front())["side"] == Json("ally") && !said.one_of("i") && !said.one_of("we");
}

// How many, between which two, and whether against one kind of damage alone
Json with_things_to_buy(Json plan, const Said& said) {
    if (const auto count = count_to_buy(std::as_const(plan)["item"], said);
        count && std::as_const(plan)["about"] == Json("price"))
        plan.set("count", *count);
    if (is_for_friend(plan, said)) {
        plan.set("about", "for_friend");
        plan.set("allyRef", (*players_named(said).front())["id"]);
    }
    const bool is_magic = said.one_of("magic resist"), is_physical = said.one_of("armor");
    if (is_magic != is_physical) plan.set("resists", is_magic ? "magic" : "physical");
    if ((said.one_of("buys first") || said.one_of("when said")) && !std::as_const(plan)["about"].is_text())
        plan.set("wish", "first");
    // "What do I buy after Blade?"
    if (said.one_of("goes on after") && said.one_of("which goods")) plan.erase("item");
    const auto items = things_to_choose(said);
    if (items.size() > 1) plan.set("items", Json(items));
    if (std::as_const(plan)["item"] == Json(std::to_string(plain_boots)) && !items.empty())
        plan.set("item", items.front());
    // "Rumble is fed, do I need magic resist?"
    if (const auto players = players_named(said); players.size() == 1 && (*players.front())["side"] == Json("enemy"))
        plan.set("targetRef", (*players.front())["id"]);
    return plan;
}

}

Json plan_with_advice(const Said& said, Json plan) {
    const Json& known = plan;
    if (known.contains("voiceLine")) return plan;
    const auto options = known["options"].items();  // "grubs or dragon?" has them
    const auto is_monster = [](const Json& option) { return option["family"] == Json("objective_fight"); };
    if (!options.empty() && std::ranges::all_of(options, is_monster)) return plan;
    // What can be told in numbers, and what somebody does, is mostly no advice.
    const std::string family(text_of(known["family"]));
    const bool is_open =
        !one_of(family, {"objective_timer", "flash_state", "mana_budget", "combat_budget", "whereabouts"});
    if (known["family"] == Json("objective_fight") && said.one_of("gives away")) plan.set("wish", "give");
    // "Do I teleport there?" needs no way.
    if (known["family"] == Json("participation_brief") && (said.one_of("teleports") || said.one_of("ults there")))
        plan.set("wish", said.one_of("teleports") ? "teleport" : "ultimate");
    Json advice;
    for (const Json* questions :
         {&worry_questions()["questions"], &decision_questions()["questions"], &map_questions()["questions"],
          &enemy_questions()["questions"], &advice_questions()["questions"], &enemy_questions()["otherwise"],
          &worry_questions()["otherwise"]})
        if (advice.is_null()) advice = question_among(*questions, said, known, is_open);
    if (advice.is_null()) {
        // "How do we win this fight at drake?"
        if (const auto monsters = said.monsters(); known["about"] == Json("win") && monsters.size() == 1)
            plan.set("objective", monsters.front());
        advice = std::move(plan);
    }
    // "How do I trade with Kayle when she has her E?", and with his own opponent where he names nobody
    if (const Json& told = advice; told["about"] == Json("approach")) {
        const Json enemy = told["targetRef"].is_text() ? told["targetRef"] : said.facts["laneOpponent"];
        for (const Json& player : said.facts["players"].items())
            if (player["id"] == enemy) add_ability_of(advice, said, player);
    }
    const bool is_purchase = std::as_const(advice)["family"] == Json("next_item");
    return is_purchase ? with_things_to_buy(std::move(advice), said) : advice;
}

}
