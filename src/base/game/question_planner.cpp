#include "base/game/question_planner.hpp"
#include <algorithm>
#include <optional>
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"
#include "base/game/champion_aliases.hpp"

namespace tarnivel {

namespace {

bool is_letter(std::string_view text, std::size_t at) {
    return at < text.size() && is_ascii_letter(static_cast<unsigned char>(text[at]));
}

// Chinese has no gaps between its words; an English word must stand alone.
bool says(std::string_view text, std::string_view word) {
    const bool stands_alone = is_ascii_letter(static_cast<unsigned char>(word.front()));
    for (std::size_t at = text.find(word); at != text.npos; at = text.find(word, at + 1))
        if (!stands_alone || ((at == 0 || !is_letter(text, at - 1)) && !is_letter(text, at + word.size()))) return true;
    return false;
}

// The longest of the words that the text says: "大龙" holds "龙", which is another one.
std::size_t length_said(std::string_view text, const Json& words) {
    std::size_t longest = 0;
    for (const Json& word : words.items())
        if (says(text, text_of(word))) longest = std::max(longest, text_of(word).size());
    return longest;
}

std::optional<std::string> name_said(std::string_view text, const Json& names) {
    std::optional<std::string> found;
    std::size_t longest = 0;
    for (const auto& [name, words] : names.members())
        if (const std::size_t length = length_said(text, words); length > longest) {
            longest = length;
            found = name;
        }
    return found;
}

// By his champion, else by his role
std::optional<std::string> enemy_named(std::string_view text, const Json& facts, const Json& table) {
    std::optional<std::string> found;
    std::size_t longest = 0;
    for (const Json& player : facts["players"].items()) {
        if (player["side"].as_text() != "enemy") continue;
        std::size_t length = length_said(text, table["roles"][text_of(player["role"])]);
        for (const std::string& alias : champion_aliases(text_of(player["token"])))
            if (says(text, to_lower(alias))) length = std::max(length, 100 + alias.size());
        if (length > longest) {
            longest = length;
            found = text_of(player["id"]);
        }
    }
    return found;
}

// Whom the player means: an enemy that he names, else his own opponent, where that one is "him" or goes without saying.
// The coach wants to know which, as a follow-up may be about the enemy of the question before.
bool add_enemy(Json& plan, std::string_view text, const Json& facts, const Json& table, bool goes_without_saying) {
    const auto named = enemy_named(text, facts, table);
    const Json& opponent = facts["laneOpponent"];
    if (!named && (!opponent.is_text() || (!goes_without_saying && length_said(text, table["words"]["him"]) == 0)))
        return false;
    plan.set("targetRef", named ? Json(*named) : opponent);
    plan.set("assassinTargetExplicit", named.has_value());
    return true;
}

}

Json plan_question(std::string_view words, const Json& match_facts) {
    static const Json table = json_resource("service/questions.json");
    const std::string text = to_lower(words);
    for (const Json& candidate : table["plans"].items()) {
        Json plan = Json::object({{"family", candidate["family"]}});
        const auto fits = [&](const Json& part) {
            const std::string_view key = text_of(part);
            if (key == "enemy" || key == "opponent")
                return add_enemy(plan, text, match_facts, table, key == "opponent");
            if (!table["names"].contains(key)) return length_said(text, table["words"][key]) > 0;
            auto name = name_said(text, table["names"][key]);
            if (name) plan.set(key, *name);
            return name.has_value();
        };
        if (!std::ranges::all_of(candidate["says"].items(), fits)) continue;
        for (const Json& part : candidate["may_say"].items()) fits(part);
        return plan;
    }
    return Json::object({{"family", "not_question"}});
}

}
