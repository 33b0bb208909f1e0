/*
 * Compares device numbers with the root folder's; a path that can't be examined counts as on the
 * system volume.
 */
#include "platform/system/volumes.hpp"
#include <sys/stat.h>

namespace tarnivel {

bool is_on_system_volume(const std::filesystem::path& path) {
    struct stat own {
    }, system{};
    return ::stat(path.c_str(), &own) != 0 || ::stat("/", &system) != 0 || own.st_dev == system.st_dev;
}

}
