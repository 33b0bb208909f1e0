#pragma once
#include "platform/system/runtime_env.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::test {

// A data folder of the test's own, in which the match database lies.
class MatchDataFolder {
public:
    std::filesystem::path path() const { return app_data_dir().value(); }

private:
    TemporaryFolder roaming_;
    Variable appdata_{"APPDATA", roaming_.path().string()};
};

}
