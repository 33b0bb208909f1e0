/*
 * Answers what to buy, sell or save for. A question about a certain kind of item, a sale or a
 * price is tried first, and whatever that leaves open is answered from the purchase plan. If he
 * names an item which that plan isn't aiming at, the item is weighed and the plan's advice is
 * added as the situation. Without a usable plan the answer is pieced together from an item he has
 * begun and the price of the one he named.
 */
#include "coach/questions/purchases.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/core/text.hpp"
#include "coach/questions/answer_phrases.hpp"
#include "coach/questions/families/answer_forms.hpp"
#include "coach/questions/families/families.hpp"
#include "coach/questions/scoreboard/pace.hpp"
#include "coach/questions/scoreboard/score_question.hpp"
#include "coach/questions/strategy/purchase_advice.hpp"
#include "coach/questions/strategy/shopping_advice.hpp"
#include "coach/reminders/rules/item_catalogue.hpp"

namespace tarnivel::coach::families {

namespace {

// What he asks about is weighed, and not merely followed by what comes next.
std::optional<LiveAnswer> answer_thing_to_buy(const QuestionInputs& in) {
    const std::string_view about = text_of(in.plan["about"]);
    const ScoreQuestion question{in.context, in.facts, in.plan, in.locale};
    const LiveMatch& match = in.context.match();
    // "Shadowflame or Void Staff first?" wants one of the two, whatever else can be said of them.
    if (one_of(about, {"penetration", "resistance"}) && in.plan["items"].size() == 2)
        if (auto one = strategy::weigh_item(question)) return one;
    if (about == "resistance") return strategy::resistance(question);
    if (about == "resist_or_damage") return strategy::resist_or_damage(question);
    // Two named items were weighed above. If that gave nothing, the test on the size skips this
    // line too, and the question ends at the empty result below, so that answer_purchase takes
    // over. For "resistance" the general advice follows instead.
    if (about == "penetration" && in.plan["items"].size() < 2) return strategy::penetration(question);
    if (about == "anti_heal") return strategy::anti_heal(question);
    if (about == "tenacity") return strategy::tenacity(question);
    if (about == "describe") return strategy::describe_item(question);
    if (about == "giving") return strategy::items_giving(question);
    if (about == "anti_heal_who") return strategy::who_buys_anti_heal(question);
    if (about == "for_friend") return strategy::for_friend(question);
    if (about == "potion") return strategy::potions(question);
    if (about == "control_ward") return strategy::control_ward(question);
    if (about == "boots") return strategy::boots(question);
    if (about == "support_upgrade") return strategy::support_upgrade(question);
    const auto item = parse_u64(text_of(in.plan["item"]));
    // A sale price needs both a readable item number and the wish for it. With one of them missing
    // he hears what to sell.
    if (about == "sell")
        return item && in.plan["wish"] == Json("price") ? answer_sale_price(match, *item, in.locale)
                                                        : answer_selling(match, in.locale);
    if (about == "elixir") return answer_elixir(match, in.locale);
    if (!item || about != "price") return {};
    const std::uint64_t count = in.plan["count"].as_u64().value_or(1);
    LiveAnswer price = answer_item_price(match, {*item, count, in.plan["wish"] == Json("price")}, in.locale);
    // The time to earn the rest is added for a single item he must still save for, and when he
    // asked for it. Other stances, larger counts and plain price questions get the price alone.
    if (price.stance != "save" || count > 1 || in.plan["asksWhen"] != Json(true)) return price;
    // Unknown gold counts as none, which gives the longest wait. With 1100 still to pay and 350.4
    // gold in hand, 750 remain to be earned.
    return scores::with_time_to_earn(question, rest_of_price(match, *item) - rounded_i64(match.own.gold.value_or(0)),
                                     std::move(price));
}

}

Result<Json> answer_purchase(const QuestionInputs& in) {
    if (auto weighed = answer_thing_to_buy(in)) return written(*std::move(weighed), "next_item");
    LiveAnswer answer = answer_next_item(in.purchase, in.locale);
    // An item number that can't be read leaves this empty, and the branches on a named item are
    // then passed over.
    const auto item = parse_u64(text_of(in.plan["item"]));
    // Who names something that isn't due wants to know whether it is any good.
    const bool is_due =
        item && item_display_name(*item, in.locale == "en-US") == in.purchase["target"]["name"].as_text();
    // The item and the target are compared by display name, so the name has to be made in the
    // language the purchase plan was written in. A due item isn't weighed, as the plan's own
    // answer speaks of it.
    if (auto weighed =
            item && !is_due ? strategy::weigh_item({in.context, in.facts, in.plan, in.locale}) : std::nullopt) {
        // He hears the verdict on his item and, as the situation, what the plan would have him
        // buy. An unknown plan leaves the situation as weigh_item wrote it.
        if (answer.stance != "unknown") weighed->situation = answer.conclusion;
        return written(*weighed, "next_item");
    }
    if (answer.stance != "unknown") return written(answer, "next_item");
    // Without a plan he can still finish what he has begun, and hear what he has already or what it costs.
    if (auto begun = strategy::finish_begun_item({in.context, in.facts, in.plan, in.locale}))
        answer = *std::move(begun);
    // The named item goes along as the situation of an otherwise poor answer. If he owns it
    // already, that is the whole answer, except for plain boots: who names those is asking which
    // boots to get.
    if (item) {
        const LiveAnswer price = answer_item_price(in.context.match(), {*item}, in.locale);
        const bool asks_which = *item == plain_boots;
        if (price.stance == "complete" && !asks_which) return written(price, "next_item");
        // A price that has no situation is trimmed to a piece that fits into the answer. Otherwise
        // its spoken part and its situation are joined, with a space in English alone.
        answer.situation = price.situation.empty() ? trim_sentence_piece(price.spoken, in.locale).value_or("")
                                                   : price.spoken + (in.locale == "en-US" ? " " : "") + price.situation;
    }
    return written(answer, "next_item");
}

}
