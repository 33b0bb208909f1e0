#include "coach/jungle/gank_window.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

Json evaluate_gank_window(GankWindowMemory&, const GankWindowInputs&) {
    return missing<"jungle: ganks and great monsters", Json>();
}

}
