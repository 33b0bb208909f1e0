/*
 * Puts the backend's plan for a line-up into a stored result and reads the coach's line back out.
 * The plan is written at the top and, if there is a dashboard, in there too, where overview and
 * meta data also take parts of it. Headline and generation are each looked up in the answer itself
 * before its team strategy.
 */
#include "services/draft/lineup_coach.hpp"
#include "base/core/json_fields.hpp"

namespace tarnivel::draft {

namespace {

const Json& generation_of(const Json& answer) {
    const Json& own = answer["strategy_generation"];
    return own.is_object() ? own : answer["team_strategy"]["generation"];
}

// A headline of blanks counts as missing. The win condition is used only if the coach's sentence
// isn't a text.
std::string_view headline_of(const Json& answer) {
    if (const std::string_view own = trim(text_of(answer["headline"])); !own.empty()) return own;
    const Json& strategy = answer["team_strategy"];
    const Json& sentence = strategy["lineup_coach"]["one_sentence"];
    return trim(text_of(sentence.is_text() ? sentence : strategy["win_condition"]));
}

// The strategy is replaced in any case; strategies and generation keep their old values when the
// answer has none.
void add_plan(Json& document, const Json& answer) {
    const Json& strategy = answer["team_strategy"];
    document.set("team_strategy", strategy);
    if (strategy["strategies"].is_object()) document.set("strategies", strategy["strategies"]);
    if (generation_of(answer).is_object()) document.set("strategy_generation", generation_of(answer));
    append_nonempty(document, "headline", headline_of(answer));
}

void add_to_dashboard(Json& dashboard, const Json& answer) {
    add_plan(dashboard, answer);
    const std::string_view headline = headline_of(answer);
    // Overview and meta data are filled in only where they exist; they aren't created for a plan.
    if (!headline.empty() && std::as_const(dashboard)["overview"].is_object())
        for (const char* name : {"summary", "match_identity"}) dashboard.member("overview").set(name, headline);
    const Json& mode = generation_of(answer)["mode"];
    if (mode.is_text() && std::as_const(dashboard)["meta"].is_object())
        dashboard.member("meta").set("strategy_generation_mode", mode);
}

}

// Works on its own copy, so a caller who gets nothing back still has his result as it was.
std::optional<Json> merge_lineup_strategy(Json result, const Json& answer) {
    if (!result.is_object() || !answer["team_strategy"].is_object()) return {};
    add_plan(result, answer);
    if (std::as_const(result)["dashboard"].is_object()) add_to_dashboard(result.member("dashboard"), answer);
    return result;
}

// The top of the result comes before the dashboard. The line is copied, so it doesn't depend on
// the result's lifetime.
std::optional<std::string> lineup_coach_line(const Json& result) {
    for (const char* place : {"/team_strategy/lineup_coach", "/dashboard/team_strategy/lineup_coach"})
        if (const auto line = first_nonempty_text(result.at_pointer(place), {"headline", "one_sentence", "voice"});
            !line.empty())
            return std::string(line);
    return {};
}

}
