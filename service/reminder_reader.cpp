/*
 * Turns a player's sentence into a reminder by the forms listed in service/reminders.json.
 * read_reminder tries the sentence forms in their order, and each match yields a condition and a
 * text. read_conditions takes the condition apart, while Conditions gathers one phrase for each
 * part and notes a number that was left out. The tables are loaded on first use and kept, because
 * the forms refer into them.
 */
#include "service/reminder_reader.hpp"
#include <algorithm>
#include <memory>
#include <vector>
#include "base/core/json_fields.hpp"
#include "base/core/patterns.hpp"
#include "base/core/resources.hpp"

namespace tarnivel::service {

namespace {

struct Form {
    Pattern pattern;
    const Json& entry;
};

const Json& table() {
    static const Json read = json_resource("service/reminders.json");
    return read;
}

std::vector<std::unique_ptr<Form>> forms_of(const char* list) {
    std::vector<std::unique_ptr<Form>> forms;
    for (const Json& entry : table()[list].items()) {
        std::string pattern(text_of(entry["form"]));
        // Goes over the groups once, so the text of a group may itself name only groups that come
        // after it.
        for (const auto& [name, group] : table()["groups"].members())
            pattern = replace_all(std::move(pattern), fmt::format("<{}>", name), text_of(group));
        forms.emplace_back(new Form{Pattern("(?i)" + pattern), entry});
    }
    return forms;
}

// Gives back either the table's text or said itself, so the argument has to outlive the view.
std::string_view word_of(const std::string& said) { return table()["words"][said].as_text().value_or(said); }

// A number, a name, or a time in seconds
std::string value_of(std::string_view said) {
    // Where the table has no word for it, "5 min" splits into "5" and "m" and gives "300", and
    // "90s" gives "90". "rumble" splits too, but "ru" is no number, so the name comes back in
    // lower case.
    static const Pattern time("(.+?) ?(s|sec|m)[a-z]*");
    const std::string lower = to_lower(said);
    if (table()["words"].contains(lower)) return std::string(word_of(lower));
    const auto parts = time.match(lower);
    const auto amount = parts.empty() ? std::nullopt : parse_f64(word_of(std::string(parts[1])));
    if (!amount) return lower;
    return fmt::format("{:.0f}", *amount * (parts[2] == "m" ? 60 : 1));
}

struct Conditions {
    Json phrases = Json::array(), missing = Json::array();

    // The first form that matches wins; on false nothing has been added.
    bool add(std::string_view said) {
        static const auto forms = forms_of("conditions");
        for (const auto& form : forms)
            if (const auto groups = form->pattern.match(trim(said)); !groups.empty()) return add(form->entry, groups);
        return false;
    }

private:
    bool add(const Json& entry, const std::vector<std::string_view>& groups) {
        std::string phrase(text_of(entry["phrase"]));
        for (std::size_t i = 1; i < groups.size(); ++i)
            if (!groups[i].empty())
                phrase = replace_all(std::move(phrase), fmt::format("{{{}}}", i), value_of(groups[i]));
        // A group that matched nothing leaves its placeholder standing, say {2}. It becomes
        // {missing_a}, and the next gap of the same reminder {missing_b}. The cut is three
        // characters long, so a placeholder has one digit.
        if (const std::size_t open = phrase.find('{'); open != phrase.npos) {
            static const Json kinds = json_resource("reminders/conditions.json");
            const Json& field = entry["open"][1];
            const Json& limits = kinds[text_of(entry["open"][0])]["numbers"][text_of(field)];
            phrase.replace(open, 3, fmt::format("{{missing_{}}}", static_cast<char>('a' + missing.size())));
            // Counted before the phrase is pushed, conditionIndex is the place that the phrase is
            // about to get.
            missing.push(Json::object({{"conditionIndex", phrases.size()},
                                       {"field", field},
                                       {"unit", limits["unit"]},
                                       {"min", limits["min"]},
                                       {"max", limits["max"]},
                                       {"suggestions", limits["suggestions"]}}));
        }
        phrases.push(std::move(phrase));
        return true;
    }
};

// How the conditions are joined; nothing when one of them can't be read
std::optional<std::string_view> read_conditions(std::string_view said, Conditions& conditions) {
    // The whole goes first, so that a form with "and" or "or" in its own words isn't torn apart.
    if (conditions.add(said)) return "and";
    for (std::string_view joined : {"and", "or"}) {
        const std::string lines = replace_all(std::string(said), fmt::format(" {} ", joined), "\n");
        // Fresh for each joining word, so that parts read before another one failed don't get into
        // the answer.
        Conditions parts;
        if (!lines.contains('\n') ||
            !std::ranges::all_of(split(lines, '\n'), [&](std::string_view line) { return parts.add(line); }))
            continue;
        conditions = std::move(parts);
        return joined;
    }
    return {};
}

}

std::optional<Json> read_reminder(const Json& question) {
    static const auto sentences = forms_of("sentences");
    std::string_view said = trim(text_of(question["text"]));
    while (said.ends_with('.') || said.ends_with('!')) said.remove_suffix(1);
    for (const auto& sentence : sentences) {
        const auto groups = sentence->pattern.match(said);
        if (groups.empty()) continue;
        Conditions conditions;
        const auto logic = read_conditions(groups[*sentence->entry["when"].as_u64()], conditions);
        // A later sentence form may still divide the same sentence in a way that can be read.
        if (!logic) continue;
        std::string text(trim(groups[*sentence->entry["text"].as_u64()]));
        text.front() = ascii_upper(text.substr(0, 1)).front();
        const bool is_open = !conditions.missing.empty();
        // Who plays can't be asked for a number.
        if (is_open && text_of(question["mode"]) == "in_game") return {};
        Json answer = Json::object({{"schemaVersion", "coach_reminder_parse_v2"},
                                    {"kind", is_open ? "clarify" : "composed"},
                                    {"spec", Json::object({{"conditions", std::move(conditions.phrases)},
                                                           {"operator", *logic},
                                                           {"text", text},
                                                           {"sessionOnly", false}})}});
        if (is_open) answer.set("missing", std::move(conditions.missing));
        return answer;
    }
    return {};
}

}
