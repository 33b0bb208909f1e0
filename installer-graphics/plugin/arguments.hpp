#pragma once
#include <string>
#include "windows/windows.hpp"

namespace tarnivel::installer {

// How the installer hands over arguments: each in memory of its own, from malloc(), with its text right behind the
// link.
struct Argument {
    Argument* next;
    char16_t text[1];  // and on, to a zero
};

// Takes them off the installer's stack, from the top down.
class Arguments {
public:
    explicit Arguments(Argument** top) : top_(top) {}
    std::string text();     // empty when there is none left
    int number();           // 0 for what doesn't begin with one
    WindowHandle window();  // in decimal, octal or hexadecimal, as C writes them

private:
    Argument** top_;
};

}
