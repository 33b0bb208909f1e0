#include "app/lib.hpp"

int main(int count, char** arguments) { return tarnivel::app::run(count, arguments); }
