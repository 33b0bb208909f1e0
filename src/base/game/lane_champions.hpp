#pragma once
#include <string>
#include "base/core/json.hpp"

// Line-ups as requests to the backend name them: champions as plain texts, by role.
namespace tarnivel {

// Of a text, an id or a record that names its champion; empty when it names none.
std::string payload_champion_name(const Json& champion);

// From "TOP" … "SUPPORT" to champion, without roles that nobody plays; null when that leaves none.
Json role_keyed_champions(const Json& line_up);

// The champions in the order of their roles. A list that holds texts already is taken as it is.
Json ordered_role_values(const Json& list, const Json& line_up);

}
