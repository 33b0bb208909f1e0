/*
 * Gives a recording a short id made by hashing, and picks the sources for a kind of question in
 * the order of research_sources.
 */
#include "services/recording/research/research_source.hpp"
#include "base/core/hashing.hpp"

namespace tarnivel::recording {

std::string RecordedSession::id(const ResearchRequest& request) const {
    constexpr std::size_t length = 24;
    // Account and game are hashed along with the folder, so one folder has different ids for
    // different accounts.
    return sha256_hex(fmt::format("{}:{}:{}", request.account, request.game_id, folder.string())).substr(0, length);
}

std::vector<const ResearchSource*> sources_for(std::string_view kind) {
    constexpr std::pair<std::string_view, ResearchSource::Kind> answers[] = {
        {"state_window", ResearchSource::Kind::sample},
        {"events", ResearchSource::Kind::decision},
        {"coach_notes", ResearchSource::Kind::note}};
    std::vector<const ResearchSource*> found;
    for (const ResearchSource& source : research_sources)
        for (const auto& [name, wanted] : answers)
            if (source.kind == wanted && (kind == name || kind == "overview")) found.push_back(&source);
    // Stays empty for a kind that isn't listed, "visual_overview" included.
    return found;
}

}
