#pragma once
#include <initializer_list>
#include <string_view>
#include <vector>
#include "services/lcu/client_link.hpp"

namespace tarnivel::lcu {

// Asks the client for several things at once; the answers come in the order of the paths.
std::vector<Result<Json>> lcu_get_all(ClientLink& link, const Scope& scope, const LcuConnection& connection,
                                      std::initializer_list<std::string_view> paths);

}
