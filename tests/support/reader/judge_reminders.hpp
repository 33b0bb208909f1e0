/*
 * Has the program read the reminder in each line, judges the answer by what the line says was
 * meant, and counts the verdicts. A line with a kind is judged by the meaning derived from its
 * example, another by the meaning it spells out.
 */
#pragma once
#include <functional>
#include <map>
#include "support/reader/known.hpp"
#include "support/reader/meant_reminder.hpp"
#include "support/reader/readings.hpp"

namespace tarnivel::reader {

// What comes of the reminders in a file, each of which is told on the way. Their lines have what was meant by them,
// "ward at 6 | 我到6级: ward", or their kind, "{ward} at 6 | level".
inline std::map<std::string_view, int> judge_reminders(const std::filesystem::path& file,
                                                       const std::function<void(std::string_view told)>& tell) {
    // The keys are views, so a verdict has to be text that outlives the map, as literals do.
    std::map<std::string_view, int> counts;
    for (const std::string& line : sentences_in(file)) {
        // The last bar counts, so a sentence may have bars of its own; the 3 skips " | ". Each
        // line needs one.
        const std::string_view meaning = std::string_view(line).substr(line.rfind(" | ") + 3);
        const bool has_kind =
            line.contains('{') || meaning == "no_reminder" || reminder_table()["kinds"].contains(meaning);
        const ReminderExample example = has_kind ? read_reminder_example(line) : ReminderExample{};
        // Examples of joined kinds are neither counted nor told.
        if (example.kind.contains('+')) continue;
        const std::string said = has_kind ? example.text : line.substr(0, line.rfind(" | "));
        const auto answer = read_reminder(Json::object({{"text", said}, {"mode", "settings"}}));
        const bool is_none = example.kind == "no_reminder";
        // Where no reminder was meant, an answer without one is still kept apart from no answer at
        // all.
        const std::string_view verdict =
            is_none ? (!answer                          ? "none"
                       : reminder_of(*answer).is_null() ? "none, but told"
                                                        : "WRONG for none")
                    : name_of(judge_reminder(has_kind ? meant_by(example) : read_meant_reminder(meaning),
                                             answer.value_or(Json())));
        ++counts[verdict];
        tell(fmt::format("{:<8} {}\n         {} {}", verdict, line, reminder_reading(said),
                         text_of(answer.value_or(Json())["message"])));
    }
    return counts;
}

}
