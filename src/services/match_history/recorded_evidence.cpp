#include "services/match_history/recorded_evidence.hpp"
#include "base/core/async.hpp"

namespace tarnivel::match_history {

namespace {

Guarded<RecordedEvidenceReader>& evidence_reader() {
    static Guarded<RecordedEvidenceReader> reader;
    return reader;
}

}

void set_recorded_evidence_reader(RecordedEvidenceReader reader) { *evidence_reader().lock() = std::move(reader); }

std::optional<match_store::CanonicalRecord> read_official_evidence_for_game(std::int64_t game_id,
                                                                            std::string_view account_key,
                                                                            std::string_view kind) {
    const RecordedEvidenceReader read = evidence_reader().copy();
    return read ? read(game_id, account_key, kind) : std::nullopt;
}

}
