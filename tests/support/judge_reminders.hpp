/*
 * Runs the sentences of one file through the reading of reminders and judges each answer against
 * the meaning noted behind its bar. Each line is told through the callback and counted under its
 * verdict, so the counts add up to the number of lines.
 */
#pragma once
#include <future>
#include <map>
#include "support/learned_from.hpp"
#include "support/meant_reminder.hpp"
#include "support/sentences.hpp"

namespace tarnivel {

// How many of the sentences in a file lead to what; each is told on the way.
inline std::map<Understanding, int> judge_reminders(const std::filesystem::path& file,
                                                    const std::function<void(std::string_view told)>& tell) {
    const std::vector<std::string> lines = sentences_in(file);
    std::map<Understanding, int> counts;
    for (const std::string_view line : lines) {
        const std::size_t bar = line.rfind(" | ");
        // A reading that fails becomes an empty answer and is judged too.
        const Json answer =
            read_reminder(Json::object({{"text", line.substr(0, bar)}, {"mode", "settings"}})).value_or(Json());
        const auto understanding = judge_reminder(read_meant_reminder(line.substr(bar + 3)), answer);
        ++counts[understanding];
        tell(fmt::format("{:<8} {}\n         {} {}", name_of(understanding), line,
                         reminder_reading(line.substr(0, bar)), text_of(answer["message"])));
    }
    return counts;
}

}
