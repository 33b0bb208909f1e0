#pragma once
#include "base/core/resources.hpp"

namespace tarnivel {

extern const EmbeddedResource service_documents[];  // what lies in service/resources

}
