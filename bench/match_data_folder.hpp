#pragma once
#include "data_folder.hpp"
#include "services/match_store/match_data_hub.hpp"

namespace tarnivel {

// A data folder with a match database, and the connection that the program keeps open.
class MatchDataFolder {
public:
    std::filesystem::path path() const { return folder_.path(); }

private:
    DataFolder folder_;
    Database running_ = match_store::open_match_data_hub().value();
};

}
