#pragma once
#include <string_view>
#include "base/core/result.hpp"

namespace tarnivel::updates {

// An old installer is as well signed as a new one. What the makers have signed with it names its version: the comment
// of the signature, mostly by the file's name, and the installer's own description. Fails where that isn't the offered
// version; where neither names one, nothing speaks against it.
Result<> check_signed_version(std::string_view installer, std::string_view trusted_comment, std::string_view offered);

}
