#include "services/recording/storage/maintenance.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::recording {

Json automatic_maintenance_options() { return missing<"recording: clean-up of old recordings", Json>(); }
Json run_storage_maintenance(const Json&, std::string_view) {
    return missing<"recording: clean-up of old recordings", Json>();
}

}
