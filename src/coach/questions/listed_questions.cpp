#include "coach/questions/listed_questions.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "coach/questions/listed_names.hpp"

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

// What was learned says that nobody here can know it. A phrase knows better where it is about all that he says, as "how
// much armor do I have": "can her black shield block a stun" isn't answered by who can stun. One that is told "surely"
// by its phrases alone is about nothing else, whatever he says beside them.
bool may_overrule(const Json& known, const Json& question, const Said& said) {
    // A strange word beside an item or a deed makes it another one: "silver serpent", "ignore my harpoons".
    const Json& plan = question["plan"];
    const std::size_t most = plan["about"] == Json("describe") || plan["wish"] == Json("kill") ? 0 : 1;
    const bool tells_fact = one_of(plan["family"], {"scoreboard", "next_item", "flash_state"});
    return known["isLesson"] != Json(true) || !tells_fact || question["surely"] == Json(true) ||
           said.count_strange_words(question) <= most;
}

}

Json question_among(const Json& questions, const Said& said, const Json& known, bool is_open) {
    // "Which of my runes helps against towers?"
    if (known["isLesson"] == Json(true) && said.one_of("outside a match")) return {};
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
        const auto add = [&](const Json& name) { return add_named(plan, text_of(name), said); };
        if (!std::ranges::all_of(question["with"].items(), add) || !may_overrule(known, question, said)) continue;
        add_side(plan, question["side"], said);
        return plan;
    }
    return {};
}

}
