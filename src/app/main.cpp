/*
 * Runs the application on the pages of front_end() and passes its exit code on.
 */
#include "app/lib.hpp"

int main(int count, char** arguments) { return tarnivel::app::run(tarnivel::app::front_end(), count, arguments); }
