#pragma once
#include <string_view>

namespace tarnivel {

// Of the sources that this program was built from; zeros when that isn't known.
extern const std::string_view program_source_commit;

}
