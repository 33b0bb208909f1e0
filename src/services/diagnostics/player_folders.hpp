#pragma once
#include <set>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace tarnivel::diagnostics {

// Paths tell whose machine this is: by the player's home, by folders that he has named himself, and by his account's
// name, which the system gives to his drives as well ("/media/lena/disk").
class PlayerFolders {
public:
    PlayerFolders();

    void add_chosen(std::string_view folder);  // one where he wanted something to be
    void learn(std::string_view text);         // the names of accounts in its paths

    std::string hidden_in(std::string_view text) const;

private:
    void add(std::string_view folder, std::string_view name);
    void add_account(std::string_view name);

    std::vector<std::pair<std::string, std::string_view>> folders_;  // in lower case, and what stands for them
    std::set<std::string, std::less<>> accounts_;                    // in lower case
};

}
