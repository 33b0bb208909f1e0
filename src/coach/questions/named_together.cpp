/*
 * Widens a plan made for one player when the sentence links several. plan_with_all_named collects
 * the linked players' ids and, where the question changes its nature with a group, also rewrites
 * the plan's family or subject. plans_for_each works on the `players` set there and splits the
 * plan again for questions that are answered player by player.
 */
#include "coach/questions/named_together.hpp"
#include <algorithm>
#include <set>
#include "base/core/json_fields.hpp"
#include "base/core/words.hpp"
#include "base/game/sentences/question_sentence.hpp"

namespace tarnivel::coach {

namespace {

// "Protect Corki or go with Volibear"
bool offers_choice(std::string_view between) { return between.contains(" or ") || between.contains("还是"); }

// Links each player found to the one found just before him, by the words between them. In "Corki
// and Rell" the text between trims to "and", so both ids are taken. With `chooses`, a longer
// stretch such as " or go with " links them too.
Json named_together(const Said& said, bool chooses) {
    const Words joining{"and", "&", "+", "n", "or", "/", ",", "，", "、", "跟", "和", "与", "或", "还是", "或者"};
    Json ids = Json::array();
    const Json* last = nullptr;
    const char* last_ends = nullptr;
    for (const auto& word : said.sentence) {
        const Json* player = sentences::player_called(word, said.facts);
        if (!player) continue;
        const std::string between = last ? ascii_lower(std::string_view(last_ends, word.text.begin())) : "";
        // A player called twice in a row, say by name and then by title, isn't linked to himself.
        if (last && player != last && (one_of(trim(between), joining) || (chooses && offers_choice(between)))) {
            // The first link brings in both players; later ones add only the newcomer.
            if (ids.size() == 0) ids.push((*last)["id"]);
            ids.push((*player)["id"]);
        }
        // Moves on even without a link, so the next name is judged by the words right before it.
        last = player;
        last_ends = word.text.end();
    }
    return ids;
}

// A result of size one means that all those named play on the same side. The set holds views into
// facts, which must outlive it.
std::set<std::string_view> sides_of(const Json& ids, const Json& facts) {
    std::set<std::string_view> sides;
    for (const Json& player : facts["players"].items())
        if (std::ranges::find(ids.items(), player["id"]) != ids.items().end()) sides.insert(text_of(player["side"]));
    return sides;
}

bool is_told_of_each(const Json& plan) {
    if (plan["wish"] == Json("first")) return false;  // "Rell or Volibear, who starts?"
    // Only these subjects can be told separately; the rest of the scoreboard questions need one
    // answer about all.
    if (plan["family"] == Json("scoreboard"))
        return one_of(plan["about"],
                      {"items", "kill_score", "farm", "spells", "cooldown", "trait", "damage_kind", "figure"});
    return plan["family"] == Json("whereabouts");
}

}

Json plan_with_all_named(const Said& said, Json plan) {
    const std::string_view family = text_of(std::as_const(plan)["family"]);
    if (!one_of(family, {"scoreboard", "whereabouts", "flash_state"})) return plan;
    const Json& about = std::as_const(plan)["about"];
    if (one_of(about, {"scaling", "spike"})) return plan;  // which has whom it compares
    // "Have they any AP besides Sylas and Morgana?"
    const bool is_about_somebody = plan.contains("targetRef") || plan.contains("allyRef");
    if (one_of(about, {"trait", "damage_kind"}) && !is_about_somebody) return plan;
    // Only a question about the strongest accepts a loose "or", since elsewhere it may join two
    // separate thoughts.
    Json players = named_together(said, about == Json("strongest"));
    if (players.size() == 0) return plan;
    // "Brand and Rumble are both AP, do they have magic resist?"
    const auto side = about == Json("items") ? std::as_const(plan)["side"].as_text() : std::nullopt;
    // When the question is about one side's items but those named are all on the other, they are
    // only its background and the plan stays as it was.
    if (side && !sides_of(players, said.facts).contains(*side)) return plan;
    // `about` refers into the plan, so each branch reads it before changing anything.
    if (about == Json("missing")) {
        plan.set("family", "whereabouts");
        plan.erase("about");
    } else if (const Json mate = std::as_const(plan)["allyRef"];
               about == Json("comparison") && sides_of(players, said.facts) == std::set<std::string_view>{"enemy"} &&
               mate.is_text()) {
        // Two enemies against one ally is a fight rather than a comparison: the ally joins Lucian
        // and Teemo in the list, and the plan is replaced by one about a group fight.
        players.push(mate);  // "can Nilah beat Lucian and Teemo?"
        plan = Json::object({{"family", "fight_assessment"}, {"about", "group"}, {"isOfOthers", true}});
    } else if (about == Json("comparison") && sides_of(players, said.facts).size() == 1) {
        // Players of one side don't fight each other, so comparing them asks who is strongest.
        // With both sides named it stays a comparison.
        plan.set("about", "strongest");
    }
    // Comes after the branches because one of them replaces the whole plan.
    plan.set("players", std::move(players));
    return plan;
}

std::vector<Json> plans_for_each(const Json& plan) {
    std::vector<Json> plans;
    // An empty result tells the caller to answer the plan as a whole.
    if (!is_told_of_each(plan)) return plans;
    for (const Json& id : plan["players"].items()) {
        Json one = plan;
        // Each copy keeps the subject but loses the group and the ally, so `players` of p3 and p7
        // give two plans with targetRef p3 and p7.
        one.erase("players");
        one.erase("allyRef");
        one.set("targetRef", id);
        plans.push_back(std::move(one));
    }
    return plans;
}

}
