#pragma once
#include <functional>
#include <map>
#include "service/learning/known.hpp"
#include "service/learning/meant_reminder.hpp"
#include "service/learning/readings.hpp"

namespace tarnivel::reader {

// What comes of the reminders in a file, each of which is told on the way. Their lines have what was meant by them,
// "ward at 6 | 我到6级: ward", or "no_reminder".
inline std::map<std::string_view, int> judge_reminders(const std::filesystem::path& file,
                                                       const std::function<void(std::string_view told)>& tell) {
    std::map<std::string_view, int> counts;
    for (const std::string& line : sentences_in(file)) {
        const std::size_t bar = line.rfind(" | ");
        const std::string_view said = std::string_view(line).substr(0, bar),
                               meaning = std::string_view(line).substr(bar + 3);
        const auto answer = read_reminder(Json::object({{"text", said}, {"mode", "settings"}}));
        const std::string_view verdict =
            meaning != "no_reminder" ? name_of(judge_reminder(read_meant_reminder(meaning), answer.value_or(Json())))
            : !answer                ? "none"
            : reminder_of(*answer).is_null() ? "none, but told"
                                             : "WRONG for none";
        ++counts[verdict];
        tell(fmt::format("{:<8} {}\n         {}  {}", verdict, line, reminder_reading(said),
                         text_of(answer.value_or(Json())["message"])));
    }
    return counts;
}

}
