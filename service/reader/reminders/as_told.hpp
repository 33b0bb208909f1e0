#pragma once
#include <string>
#include <string_view>

namespace tarnivel::reader {

// What a player has written in his own name, as somebody else tells it him: of "remind me I have Zhonya's" he hears
// "You have Zhonya's", of "warn me not to push" "Don't push". What he quotes in his sentence stays as it is.
std::string as_told(std::string text, std::string_view sentence);

}
