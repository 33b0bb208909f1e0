#include "app/lib.hpp"
#include "support/program/page_door.hpp"

// The program as tests start it: with a door to its pages.
int main(int count, char** arguments) {
    using namespace tarnivel;
    return app::run(app::front_end(), count, arguments, [](Application& application) {
        application.managed().manage(std::make_shared<test::PageDoor>(application));
    });
}
