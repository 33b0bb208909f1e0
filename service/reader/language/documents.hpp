#pragma once
#include "base/core/json.hpp"

namespace tarnivel::reader {

// What lies in service/resources, by its name there. Asking for what isn't there is a defect.
std::string_view document(std::string_view name);
Json json_document(std::string_view name);

}
