#pragma once
#include <string>
#include "services/settings/settings.hpp"

namespace tarnivel::coach {

// What a request to the backend proves the user with. Fails with "missing_auth_token" when nobody is signed in.
Result<std::string> resolve_backend_bearer_token(const settings::Settings& settings);

}
