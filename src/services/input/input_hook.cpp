#include "services/input/input_hook.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::input {

void start_input_hook(const bridge::ServiceContext&) { missing<"input: keyboard hook">(); }

}
