#pragma once
#include <string>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "service/reader/questions/question_reader.hpp"
#include "service/reader/reminders/moments.hpp"
#include "service/reader/reminders/reminder_reader.hpp"

// What the program understands of a sentence, on one line
namespace tarnivel::reader {

// The reminder in an answer of read_reminder; null where there is none
inline const Json& reminder_of(const Json& answer) { return answer["spec"]; }

// "PHRASE, PHRASE: TEXT", with what joins them where it isn't "and", and no text where he has said none; "none" for
// what isn't understood
inline std::string reminder_reading(std::string_view said, std::string_view mode = "settings") {
    const Json answer = read_reminder(Json::object({{"text", said}, {"mode", mode}})).value_or(Json());
    const Json& reminder = reminder_of(answer);
    if (reminder["conditions"].items().empty()) return "none";
    std::vector<std::string> phrases;
    for (const Json& phrase : reminder["conditions"].items()) phrases.emplace_back(*phrase.as_text());
    const std::string moment = join(phrases, reminder["operator"] == Json("or") ? " or " : ", ");
    const std::string_view text = *reminder["text"].as_text();
    return text.empty() ? moment : fmt::format("{}: {}", moment, text);
}

// Of such a reading the moment alone: whether he is asked, and what he hears then, is another matter.
inline std::string moment_alone(std::string_view reading) {
    return replace_all(std::string(reading.substr(0, reading.find(": "))), perhaps, "");
}

// The player is Syndra against Ahri; p5 to p9 are the enemies from the top lane to the support.
inline const Json& match_of_questions() {
    static const Json facts = parse_json(R"({"laneOpponent": "p7", "players": [
        {"id": "p0", "side": "ally", "token": "garen", "role": "TOP"},
        {"id": "p1", "side": "ally", "token": "sejuani", "role": "JUNGLE"},
        {"id": "p2", "side": "ally", "token": "syndra", "role": "MID", "self": true},
        {"id": "p3", "side": "ally", "token": "jinx", "role": "ADC"},
        {"id": "p4", "side": "ally", "token": "leona", "role": "SUPPORT"},
        {"id": "p5", "side": "enemy", "token": "darius", "role": "TOP"},
        {"id": "p6", "side": "enemy", "token": "leesin", "role": "JUNGLE"},
        {"id": "p7", "side": "enemy", "token": "ahri", "role": "MID"},
        {"id": "p8", "side": "enemy", "token": "caitlyn", "role": "ADC"},
        {"id": "p9", "side": "enemy", "token": "lux", "role": "SUPPORT"}]})")
                                  .value();
    return facts;
}

// Who plays in the questions that follow, from the top lane to the support: "@ garen sejuani *syndra jinx leona darius
// leesin ahri caitlyn lux", with a star at the player himself
inline Json match_of(std::string_view names) {
    constexpr const char* roles[] = {"TOP", "JUNGLE", "MID", "ADC", "SUPPORT"};
    Json facts = Json::object(), players = Json::array();
    std::size_t place = 0;
    for (std::string_view name : split_white_space(names)) {
        const bool is_self = name.starts_with('*'), is_ally = place < 5;
        if (is_self) {
            name.remove_prefix(1);
            facts.set("laneOpponent", fmt::format("p{}", place + 5));
        }
        players.push(Json::object({{"id", fmt::format("p{}", place)},
                                   {"side", is_ally ? "ally" : "enemy"},
                                   {"token", name},
                                   {"role", roles[place % 5]},
                                   {"self", is_self}}));
        ++place;
    }
    facts.set("players", std::move(players));
    return facts;
}

// "FAMILY OBJECT"; "none" for what no family answers
inline std::string plan_in_words(const Json& plan) {
    std::string told(text_of(plan["family"]));
    if (told == "not_question") return "none";
    for (const char* key : {"objective", "lane", "destination", "targetRef"})
        if (const auto value = plan[key].as_text()) told += fmt::format(" {}", *value);
    return told;
}

}
