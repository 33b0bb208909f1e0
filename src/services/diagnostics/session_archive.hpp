#pragma once
#include <cstdint>
#include <deque>
#include <filesystem>
#include <string>
#include <string_view>
#include "base/core/json.hpp"

// One small file for each run of the program, with what its areas told last. So the last state before a crash is still
// there afterwards. Only few and recent ones are kept.
namespace tarnivel::diagnostics {

class SessionArchive {
public:
    struct Run {
        std::string session_id;
        std::uint64_t started_at_ms = 0;
        std::string_view version, source_commit;
    };
    static Result<SessionArchive> open(const std::filesystem::path& folder, const Run& run);

    struct Moment {
        std::uint64_t unix_ms = 0;
        bool is_final = false;  // the program ends
    };
    Result<> write(const Json& diagnostics, const Moment& moment);

private:
    SessionArchive(std::filesystem::path folder, const Run& run);

    void add_sidecar_history(Json& projected, std::uint64_t now_ms);
    Result<std::string> fitting_text(Json record) const;
    Result<> prune(std::uint64_t now_ms) const;

    std::filesystem::path folder_;
    std::string session_id_;
    Json identity_;  // what every checkpoint of this run says alike
    std::uint64_t written_ = 0;
    std::deque<Json> sidecar_;  // what it told lately, the oldest first
};

// All that is stored, the newest first, for support. Changes nothing.
Json build_session_history(const std::filesystem::path& folder, std::string_view current_session, std::uint64_t now_ms);

// What one run told last; null where it left nothing that can be read.
Json stored_checkpoint(const std::filesystem::path& folder, std::string_view session);

}
