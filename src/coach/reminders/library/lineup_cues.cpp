/*
 * Holds the entry points for the line-up's cues. Each hands over to missing under one shared label
 * and neither reads its arguments nor touches the state; those with a result pass on what missing
 * returns for that type.
 */
#include "coach/reminders/library/lineup_cues.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

std::vector<SpokenLineupCue> run_lineup_cues(LineupCueState&, const TickView&, const std::vector<Json>&, const Json&,
                                             bool, const VoiceInterrupts&) {
    return missing<"reminders: cues about the line-up", std::vector<SpokenLineupCue>>();
}

void register_lineup_cue_event_key(LineupCueState&, std::string_view, const Json&) {
    missing<"reminders: cues about the line-up">();
}

bool lineup_cue_receipt(const LineupCueState&, const Json&, std::uint64_t, bool) {
    return missing<"reminders: cues about the line-up", bool>();
}

void lineup_cues_observe_decisions(LineupCueState&, const Json&, std::string_view, std::uint64_t) {
    missing<"reminders: cues about the line-up">();
}

}
