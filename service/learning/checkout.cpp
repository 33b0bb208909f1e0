/*
 * Returns the source folder that the build defines as TN_SOURCE_DIR.
 */
#include "service/learning/checkout.hpp"

namespace tarnivel::reader {

std::filesystem::path checkout() { return TN_SOURCE_DIR; }

}
