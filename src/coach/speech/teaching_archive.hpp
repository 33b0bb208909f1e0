#pragma once
#include <cstdint>
#include <filesystem>
#include <string>
#include <string_view>
#include "base/core/json.hpp"
#include "base/core/result.hpp"

// All that the coach explained in a match and what became of it: a file for each match of each account, from which the
// player reads it afterwards. Only for players who are signed in and whose account is known.
namespace tarnivel::coach {

// A match of the account that was there when it was taught; while another one is, nothing of it is read or written.
struct TaughtMatch {
    std::int64_t game_id = 0;
    std::string account;  // settings::current_scope_account_key()
};

// Fails with "teaching_account_unavailable".
Result<std::filesystem::path> teaching_archive_path(const TaughtMatch& match);
Json read_teaching_archive(const TaughtMatch& match);  // null where there is none that can be read

// What is explained next, as it was delivered; takes the place of the last one.
Result<> archive_teaching_queue(const TaughtMatch& match, Json queue);
Result<> archive_teaching_supplement(const TaughtMatch& match, const Json& supplement);  // adds its members
Result<> archive_teaching_quest_phases(const TaughtMatch& match, std::string_view phase_id, Json entry);
// What a page reports (teaching_events.hpp). Fails with why the file wasn't written, or the report refused.
Result<> record_teaching_event(const TaughtMatch& match, const Json& report);

// The same for the player to read, as Markdown
std::string render_teaching_timeline(const Json& archive);

}
