#pragma once
#include <filesystem>
#include <vector>

namespace tarnivel {

// Started as root in another user's home, a program would leave files there that he can't read any more. From here on
// this process, with all that it starts, is that user's. What earlier such starts have left in these folders of his
// home is given to him. To be called before anything else.
void act_as_owner_of_home(const std::vector<std::filesystem::path>& folders);

}
