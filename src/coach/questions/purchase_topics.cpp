/*
 * Sorts questions about buying by fixed phrases and writes the result into a JSON plan, which
 * other code turns into an answer. The helpers for a nickname, a hidden item and a category only
 * fill a gap: an item or category that is already text stays. The topic step overwrites instead,
 * and its first matching branch wins, so the order of its branches is part of the meaning. On the
 * price branch it fixes the topic first and then looks for an item hidden in Chinese text.
 */
#include "coach/questions/purchase_topics.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"
#include "base/core/text.hpp"
#include "base/game/sentences/question_sentence.hpp"

namespace tarnivel::coach {

namespace {

using Phrase = std::string_view;

// Latin phrases carry a space at both ends, so that " MR " can't match inside a longer word.
// Chinese ones have none, as nothing separates words there.
constexpr Phrase resistances[] = {"护甲",    "魔抗",     "抗性", "双抗",           "布甲鞋",      "水银鞋",
                                  " ARMOR ", " ARMOUR ", " MR ", " MAGIC RESIST ", " STEELCAPS ", " TABIS "};
constexpr Phrase magic_resist[] = {"魔抗", " MR ", " MAGIC RESIST "};
constexpr Phrase magic_resist_items = "魔抗装备（含魔抗鞋）";
constexpr Phrase their_resistances[] = {"对面魔抗", "对面护甲", "他们魔抗", "他们护甲", "谁出护甲", "谁出魔抗"},
                 they_have[] = {"谁出了", "有人出", " DO THEY HAVE "}, healing[] = {"回血", "回复", " HEAL", "重伤"};
constexpr Phrase armor_items = "护甲装备（含护甲鞋）", armor[] = {"护甲", " ARMOR ", " ARMOUR "};
// Then it is about what to deal, and not about what to withstand.
constexpr Phrase offense[] = {"法穿",           "穿透",          "破甲",       "穿甲",          "还是输出",
                              "还是出输出",     "还是伤害",      " PEN ",      " PENETRATION ", " VOID STAFF ",
                              " LAST WHISPER ", " MORE DAMAGE ", " OR DAMAGE "};
// These words keep a question out of the resistance topic: "berserkers or steelcaps" weighs attack
// speed too.
constexpr Phrase attack_speed[] = {"攻速", " BERSERKERS ", " ZERKERS "};
constexpr Phrase costs[] = {"够",
                            "差多少",
                            "还差",
                            "差几百",
                            "多少钱",
                            "差两百",
                            " AFFORD ",
                            " ENOUGH ",
                            " MORE FOR ",
                            " NEED FOR ",
                            " GOLD FOR ",
                            " GOLD TILL ",
                            " GOLD NEEDED ",
                            " HOW FAR OFF ",
                            " HOW FAR FROM ",
                            " AM I OFF ",
                            "能出",
                            "买得起",
                            "出得起",
                            " MONEY FOR ",
                            " COST ",
                            " COSTS ",
                            " PRICE ",
                            " SHORT ",
                            "能买",
                            "够买",
                            "买了没",
                            " CAN I BUY ",
                            " CAN I GET ",
                            " HOW MUCH GOLD ",
                            " WHEN DO I GET ",
                            " WHEN CAN I GET "};
constexpr Phrase sells[] = {"卖", " SELL ", " SELLING "},
                 elixirs[] = {"合剂", "药剂", "哪个药水", "哪种药水", " ELIXIR ", " ELIXIRS "};
constexpr Phrase price[] = {
    " HOW MUCH IS ", " HOW MUCH ARE ", " HOW MUCH FOR ", " HOW EXPENSIVE ", " HOW MUCH GOLD IS ",
    "多少钱",        "几块钱",         "多少块",         "贵不贵",          "贵吗"};
// These ask for the full price, unless a word from the list of lacks is there too: "多少钱" alone
// does, "还差多少钱" doesn't because of "差".
constexpr Phrase whole_price[] = {" HOW MUCH IS ", " HOW MUCH ARE ", " COST ",          " COSTS ",
                                  " PRICE ",       " HOW MUCH FOR ", " HOW EXPENSIVE ", " HOW MUCH GOLD IS ",
                                  "多少钱",        "几块钱",         "多少块",          "贵不贵",
                                  "贵吗"},
                 lacks[] = {"差",    "还要",   "还需",    "够",      " MORE ",   " NEED ",
                            " OFF ", " TILL ", " UNTIL ", " SHORT ", " ENOUGH ", " AFFORD "};

}

std::string nicknamed_item(const QuestionWords& said) {
    static const Json nicknames = json_resource("game/item_nicknames.json");
    std::string longest, found;
    for (const auto& [item, names] : nicknames.members())
        for (const Json& name : names.items()) {
            // Names are compared byte for byte, so the resource has to hold them in the same case
            // as the question's text.
            const std::string phrase = fmt::format(fmt::runtime(said.is_chinese ? "{}" : " {} "), text_of(name));
            // Length is in bytes: in UTF-8 "大饮魔刀" has 12 and beats "饮魔刀" with 9, in whichever
            // order they come. Of two equally long names the first stays.
            if (phrase.size() <= longest.size() || !said.all.contains(phrase)) continue;
            longest = phrase;
            found = item;
        }
    return found;
}

void add_nicknamed_item(Json& plan, const QuestionWords& said) {
    const Json& known = plan;
    const bool is_purchase =
        known["family"] == Json("next_item") || (known["family"] == Json("not_question") && said.say(costs)) ||
        (known["about"] == Json("farm") && said.say(price));  // "羊刀" has the character by which creeps are counted
    if (!is_purchase || known["item"].is_text()) return;
    if (const std::string item = nicknamed_item(said); !item.empty()) {
        // The reading as creeps was wrong as a whole, so its other fields go too. This happens
        // only once a nickname is found; otherwise the plan stays as it was.
        if (known["about"] == Json("farm")) plan = Json::object();
        plan.set("family", "next_item");
        plan.set("item", item);
    }
}

// Reads the text again from each later character until a reading begins with an item: for "能出中娅"
// the third try starts at "中娅". The first item found this way wins, and without one the plan is
// unchanged.
void add_hidden_item(Json& plan, const Said& question) {
    if (!question.words.is_chinese || std::as_const(plan)["item"].is_text()) return;
    const std::string text =
        sentences::without_choices(sentences::without_champions(question.question, question.sentence));
    // The step is the byte length of one whole character, since cutting inside a UTF-8 sequence
    // would leave broken text to read.
    for (std::string_view rest = text; !rest.empty(); rest.remove_prefix(first_characters(rest, 1).size()))
        if (const auto read = sentences::read_question(rest, {}); !read.empty())
            if (std::string item = sentences::item_called(read.front()); !item.empty())
                return plan.set("item", std::move(item)), void();
}

void add_category(Json& plan, const QuestionWords& said) {
    // Magic resistance goes before armor and holds even beside words of offense. Armor gives way
    // to them: "armor pen" gets no category.
    const bool is_magic = said.say(magic_resist);
    if (!std::as_const(plan)["category"].is_text() && (is_magic || (said.say(armor) && !said.say(offense))))
        plan.set("category", is_magic ? magic_resist_items : armor_items);
}

bool asks_for_price(const Json& plan, const QuestionWords& said) {
    // Gold as a topic is enough by itself, while items need a price word as well. Either way
    // something must be named whose price can be told.
    const bool is_of_price = plan["about"] == Json("gold") || (plan["about"] == Json("items") && said.say(price));
    return is_of_price && (plan["item"].is_text() || plan["category"].is_text());
}

void be_about_price(Json& plan, const QuestionWords& said) {
    plan.set("family", "next_item");
    plan.set("about", "price");
    // "How much is Zhonya's" gets the wish for the whole price; with "more" or "need" in it the
    // question is about the gold still lacking, and no wish is set.
    if (said.say(whole_price) && !said.say(lacks)) plan.set("wish", "price");
}

// Words of cost don't count in a question about a fight against one enemy, where "enough" may mean
// strength; words of price have no such exception. "By when" leads to a price only with an item
// already in the plan.
void add_purchase_topic(Json& plan, const Said& question) {
    const QuestionWords& said = question.words;
    if (said.say(sells) || said.say(elixirs)) {
        // Selling wins where both are named. The family is left as it was read before.
        plan.set("about", said.say(sells) ? "sell" : "elixir");
    } else if (said.say(their_resistances) || (said.say(they_have) && !said.say(healing))) {
        plan.set("family", "scoreboard");
        plan.set("about", "items");
        plan.set("side", "enemy");
        // Armor only where it is named alone; a question that names both, or neither, gets magic
        // resistance.
        plan.set("category", said.say(armor) && !said.say(magic_resist) ? armor_items : magic_resist_items);
        plan.erase("item");  // "do they have much magic resist, do I need Void Staff?"
    } else if ((said.say(costs) && !question.one_of("against one")) || said.say(price) ||
               (question.one_of("by when") && std::as_const(plan)["item"].is_text())) {
        be_about_price(plan, said);
        if (question.one_of("by when")) plan.set("asksWhen", true);
        add_hidden_item(plan, question);
    } else if (said.say(resistances) && !said.say(attack_speed) && !said.say(offense) && question.items().size() < 2) {
        // Two named items make it a choice between them, which is why this branch takes fewer than
        // two.
        plan.set("about", "resistance");
    }
}

}
