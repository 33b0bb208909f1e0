#include <cstdlib>
#include "app/lib.hpp"
#include "base/game/training_policy.hpp"
#include "support/program/page_door.hpp"

// The program as tests start it: with a door to its pages.
int main(int count, char** arguments) {
    using namespace tarnivel;
    if (std::getenv("TARNIVEL_TEST_TRAINING")) offer_training_challenges(true);
    return app::run(app::front_end(), count, arguments, [](Application& application) {
        application.managed().manage(std::make_shared<test::PageDoor>(application));
    });
}
