#include "services/match_store/match_data_start.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::match_store {

Result<Json> initialize_match_data_hub() { return missing<"match store: database">(); }

}
