#pragma once
#include <cstdlib>
#include <filesystem>
#include <optional>
#include <string>
#include "services/match_store/match_data_start.hpp"

namespace tarnivel {

// A data folder with a match database, and the connection that the program keeps open.
class MatchDataFolder {
public:
    MatchDataFolder() {
        setenv("APPDATA", folder_.c_str(), 1);
        running_ = match_store::begin_match_data().value();
    }
    ~MatchDataFolder() {
        running_.reset();
        std::filesystem::remove_all(folder_);
    }

private:
    std::string folder_ = [] {
        std::string name = std::filesystem::temp_directory_path() / "match-data-bench-XXXXXX";
        return std::string(mkdtemp(name.data()));
    }();
    std::optional<Database> running_;
};

}
