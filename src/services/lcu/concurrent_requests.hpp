#pragma once
#include <functional>
#include <initializer_list>
#include <string_view>
#include <vector>
#include "services/lcu/client_link.hpp"

namespace tarnivel::lcu {

// Runs the body for each number below the count, all at once; returns when all have ended.
void run_together(TaskPool& tasks, const char* name, std::size_t count, const std::function<void(std::size_t)>& body);

// Asks the client for several things at once; the answers come in the order of the paths.
std::vector<Result<Json>> lcu_get_all(ClientLink& link, const Scope& scope, const LcuConnection& connection,
                                      std::initializer_list<std::string_view> paths);

}
