#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <vector>
#include "base/core/json.hpp"
#include "base/core/text.hpp"

// A task lists the ways in which it is completed: {id, label, points, confidence, …}.
namespace tarnivel::coach {

const Json& task_completion_methods(const Json& task);  // the list itself; null where there is none

// Null when the task has no such method.
const Json& find_completion_method(const Json& task, std::string_view method_id);
bool has_task_completion_method(const Json& task, std::string_view method_id);
std::optional<std::string_view> first_task_method(const Json& task, Words method_ids);  // that the task has

// What a method demands of a moment; empty where it demands nothing.
std::vector<std::string> method_target_roles(const Json& method);  // "TOP" …
std::vector<std::string> method_target_lanes(const Json& method);  // "top" …
std::optional<double> completion_method_min_game_time(const Json& method);

// What an event by this method is worth: as the task says, else as is usual for the method.
std::optional<std::int64_t> method_score_points(const Json& task, std::string_view method_id);
// How sure it is, in lower case; empty for the usual.
std::string method_confidence_label(const Json& task, std::string_view method_id);

std::vector<std::string> completion_method_texts(const Json& methods);  // "+5 …"

// What the context of a bound task takes over. Elements of another kind are left out.
std::optional<Json> completion_method_entry(const Json& method);  // {id, label, scorePoints}
std::optional<Json> json_string_value(const Json& reason);

}
