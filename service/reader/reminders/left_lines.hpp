#pragma once
#include <optional>
#include <string>
#include <string_view>

namespace tarnivel::reader {

// "Praise me", "骂我两句": he leaves it to the program what to say.
struct LeftLine {
    std::string_view asked;  // where he says so
    std::string text;        // empty where what is said of such a moment anyway is as good: "You only have 40 CS"
    bool is_scolding = false;
};
std::optional<LeftLine> line_left_to_program(std::string_view sentence, std::string_view kind);

}
