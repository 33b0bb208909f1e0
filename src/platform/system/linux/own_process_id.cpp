#include <unistd.h>
#include "platform/system/process_snapshot.hpp"

namespace tarnivel {

std::uint32_t own_process_id() { return static_cast<std::uint32_t>(::getpid()); }

}
