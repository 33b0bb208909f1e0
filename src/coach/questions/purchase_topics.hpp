#pragma once
#include "base/core/json.hpp"
#include "coach/questions/said.hpp"

namespace tarnivel::coach {

// An item by a name that only players use; the longest counts: "大饮魔刀" isn't "饮魔刀". Empty for none.
std::string nicknamed_item(const QuestionWords& said);
// The same for a purchase
void add_nicknamed_item(Json& plan, const QuestionWords& said);
// Chinese has no borders between words: in "能出中娅" the item hides behind what was read before it.
void add_hidden_item(Json& plan, const Said& question);
// "Has any of them bought magic resist?"
void add_category(Json& plan, const QuestionWords& said);

// "How much gold am I off Zhonya's?", "how much is Zhonya's?"
bool asks_for_price(const Json& plan, const QuestionWords& said);
// What an item costs, or what of it he lacks
void be_about_price(Json& plan, const QuestionWords& said);

// What he wants to know where he asks what to buy: a price, what to sell, whether against magic or attack damage, or
// what they have against his
void add_purchase_topic(Json& plan, const Said& question);

}
