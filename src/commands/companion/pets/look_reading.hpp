#pragma once
#include "platform/web_view/application.hpp"

namespace tarnivel::pets {

// Reads a look from a ZIP (Base64) and draws its pictures, whose work and memory nobody can know before. So that is
// done in a process of its own, which is ended when it takes too much of either: then the look is "look_too_large".
Result<Json> read_look(Application& application, const Scope& scope, std::string_view zip);

}
