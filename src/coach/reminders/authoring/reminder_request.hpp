#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"

// What a player has asked for so far, while a reminder is made of it: each condition still in his words.
namespace tarnivel::coach {

struct LocalReminderRequest {
    std::string_view action = "create";                     // or "update", "delete"
    std::optional<std::string> target_name, chosen_target;  // the rule that is meant: as he calls it, or its id
    std::vector<std::string> conditions;
    std::optional<std::string_view> logic = "and";  // or "or"; none while nobody knows whether all or any must hold
    std::string text;
    std::optional<std::string> name;
    std::optional<std::uint64_t> cooldown, delay;  // seconds
    std::optional<bool> speak;
    bool session_only = false;
    Json light, capsule, more;  // as the rule has them, where there are any; `more` holds further members of it

    std::map<std::string_view, std::string> issues;  // what can't stay as it was said, by setting
};

inline constexpr std::size_t longest_reminder_text = 200, longest_reminder_name = 120, most_reminder_conditions = 6;

// What a question about the request asks for
struct MissingSlot {
    enum class Kind : std::uint8_t { text, condition_logic, condition, target, other } kind = Kind::other;
    std::size_t condition = 0;            // its place
    std::vector<std::string> candidates;  // the ids of the rules that may be meant
};
std::string_view slot_name(const MissingSlot& slot);  // as the service knows it

// "我到六级提醒我检查位置；冷却两分钟". Nothing for a sentence that doesn't ask for a reminder, or in another language.
std::optional<LocalReminderRequest> parse_local_request(std::string_view sentence);

// 'Change "Recall" to remind me to fight at 6': what it becomes is read by the service, whose answer this makes a
// change of that reminder. All others stay as they are.
void change_named_reminder(LocalReminderRequest& answer, std::string_view sentence);

// Both leave the request alone when they don't apply.
bool apply_edit_command(LocalReminderRequest& request, std::string_view sentence);  // "内容改为…", "冷却改为…"
bool apply_missing_answer(LocalReminderRequest& request, const MissingSlot& slot, std::string_view answer);

// Whether a sentence has a command of that kind somewhere
bool has_edit_command(std::string_view sentence);

}
