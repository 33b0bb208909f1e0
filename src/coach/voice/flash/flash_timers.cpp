#include "coach/voice/flash/flash_timers.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

Json refresh_flash_timers(const TickView&) { return missing<"voice: timers of Flash", Json>(); }

Json flash_timers_for_game(std::string_view) { return missing<"voice: timers of Flash", Json>(); }

bool store_flash_rune_references(std::string_view, const Json&, const Json&) {
    return missing<"voice: timers of Flash", bool>();
}

}
