#include "service/reader/reminders/moments.hpp"
#include "base/core/text.hpp"
#include "base/game/condition_kinds.hpp"
#include "service/reader/language/documents.hpp"

namespace tarnivel::reader {

const Json& reminder_table() {
    static const Json read = json_document("reminders.json");
    return read;
}

std::string in_doubt(std::string_view phrase) {
    return phrase.starts_with(perhaps) ? std::string(phrase) : fmt::format("{}{}", perhaps, phrase);
}

void leave_open(Conditions& conditions, std::string& phrase, std::string_view open) {
    const auto kind_and_field = split(open, ' ');
    const Json& limits = condition_catalog()[kind_and_field[0]]["numbers"][kind_and_field[1]];
    phrase = replace_all(std::move(phrase), "{?}",
                         fmt::format("{{missing_{}}}", static_cast<char>('a' + conditions.missing.size())));
    conditions.missing.push(Json::object({{"conditionIndex", conditions.phrases.size()},
                                          {"field", kind_and_field[1]},
                                          {"unit", limits["unit"]},
                                          {"min", limits["min"]},
                                          {"max", limits["max"]},
                                          {"suggestions", limits["suggestions"]}}));
}

}
