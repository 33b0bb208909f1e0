#pragma once
#include <filesystem>
#include <string>
#include "base/core/json.hpp"

namespace tarnivel::recording {

// Keeps one recording's candidates for icons on the minimap. Once its file is full, every second frame goes, and from
// then on only every second one is kept. It writes only what it has made itself.
class MinimapCandidateWriter {
public:
    static constexpr std::uintmax_t usual_budget = 5'000'000;
    MinimapCandidateWriter(std::string session_id, const std::filesystem::path& session_folder,
                           std::uintmax_t byte_budget = usual_budget);

    const std::string& session_id() const { return session_id_; }
    std::uint64_t cursor() const { return cursor_; }  // the last frame that was looked at

    // Frames are counted anew for each run of the sidecar. False when those of this answer must be asked for again.
    bool follow_source(const Json& answer);
    // Takes the new frames of an answer, in their order. One that can't be written is asked for again.
    void take(Json answer, std::uint64_t session_started_at_ms, std::uint64_t now_ms);

    Result<> append(Json frame, std::uint64_t dropped);

private:
    bool is_kept(std::uint64_t number) const { return (number - 1) % stride_ == 0; }
    Result<> write(std::string_view line);
    Result<> thin_out();

    const std::string session_id_;
    const std::filesystem::path path_;
    const std::uintmax_t byte_budget_;
    std::string source_key_;
    std::uint64_t cursor_ = 0, source_epoch_ = 0;
    std::uint64_t frame_counter_ = 0, stride_ = 1;
    std::uintmax_t bytes_written_ = 0;
    bool owned_ = false;  // the file is its own
};

}
