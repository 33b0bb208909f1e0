#pragma once
#include "base/core/json_fields.hpp"

// For documents whose readers know a field as "gameTime" or as "game_time"
namespace tarnivel {

std::string snake_case(std::string_view camel);

// Sets a field under both of its names, each from the source's own one, else from the other. Null without either.
void copy_both_spellings(Json& target, const Json& source, std::string_view camel, std::string_view snake);

// An object whose fields also stand under their names in snake_case
Json in_both_spellings(std::initializer_list<Json::Field> fields);

// The field under the first name that is there at all, even over a null
Json present_or(const Json& object, Keys keys, Json otherwise);

// The first that says yes or no: true, false, any integer, or a text that means yes
bool json_flag(const Json& object, Keys keys);

void set_if_missing(Json& object, std::string_view key, const Json& value);
void copy_keys(Json& target, const Json& source, Keys keys);  // those that are there, even over a null

}
