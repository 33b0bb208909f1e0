#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/json.hpp"

// While a match loads, the coach says in a few words what the two line-ups are about. That is a paragraph before those
// of the lesson, or a lesson of its own, and is told once in a match.
namespace tarnivel::coach {

struct LineupDelivery {
    struct Handed {
        std::int64_t game_id = 0;
        std::string text;
    };
    std::optional<Handed> pending_lineup;               // what a lesson holds, and for which match
    std::optional<std::int64_t> lineup_spoken_game_id;  // whose overview has been begun
    Json last_narration_record;                         // what was told last, of any paragraph: mainline_narration_v1
};

// The lesson with this text as its first paragraph; without a lesson, one that has nothing else.
Json add_lineup_overview_paragraph(Json teaching_queue, std::string_view text);

bool lineup_pending_matches(const LineupDelivery& delivery, std::int64_t game_id, const Json& paragraph);

// Whether the page may have this part of the overview: only who has begun it may go on.
bool lineup_part_continues(const LineupDelivery& delivery, std::int64_t game_id, std::uint64_t part_index,
                           const Json& request, const Json& paragraph);

}
