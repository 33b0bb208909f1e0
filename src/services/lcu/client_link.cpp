#include "services/lcu/client_link.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::lcu {

void start_lcu_detector(const bridge::ServiceContext&) { missing<"lcu: detector">(); }
void refresh_sgp_config(const bridge::ServiceContext&) { missing<"lcu: match history servers">(); }

}
