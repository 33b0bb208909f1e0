/*
 * Boils one recognition outcome down to small numbers for a support report. Records are grouped by
 * where they came from and whether they matched, and each group becomes a mask with one bit per
 * slot. Text that matched nothing is compared with the catalogue's names to tell how near it came.
 * Unknown titles are gathered separately and rely on the flag that SlotStability sets on records,
 * so its update has to run before.
 */
#include "services/mayhem/recognition/slot_diagnostics.hpp"
#include <algorithm>
#include <numeric>
#include "base/core/json_fields.hpp"
#include "services/mayhem/offer_slots.hpp"

namespace tarnivel::mayhem {

namespace {

// Both sides of a comparison go through here, so that case and spacing don't count as differences.
// Working on characters instead of bytes makes one wrong letter cost one edit in any script.
std::u32string compared_form(std::string_view text) {
    const auto letters = characters(to_lower(strip_whitespace(text)));
    return {letters.begin(), letters.end()};
}

// How many letters have to be changed, added or left out to come from one text to the other.
std::size_t edit_distance(std::u32string_view from, std::u32string_view to) {
    // One row of the usual table is enough: row[j] is the distance from the letters of `from`
    // taken so far to the first j letters of `to`. `diagonal` keeps the previous row's value at j
    // - 1, which has been overwritten by then.
    std::vector<std::size_t> row(to.size() + 1);
    std::iota(row.begin(), row.end(), 0);
    for (std::size_t i = 1; i <= from.size(); ++i) {
        std::size_t diagonal = std::exchange(row[0], i);
        for (std::size_t j = 1; j <= to.size(); ++j) {
            const std::size_t changed = diagonal + (from[i - 1] != to[j - 1]);
            diagonal = row[j];
            row[j] = std::min({changed, row[j] + 1, row[j - 1] + 1});
        }
    }
    return row.back();
}

bool is_unknown(const Json& record) { return record["matchState"].as_text() == "unknown"; }

// A search for text also finds what players write to each other, and that is none of support's business.
bool is_title(const Json& record) {
    constexpr std::size_t longest = 48;
    return record["slotSource"].as_text() == fixed_region_source &&
           count_characters(text_of(record["text"])) <= longest;
}

std::uint8_t mask_of(const SlotSet& slots) { return std::uint8_t(slots.to_ulong()); }

SlotSet slots_under(const std::optional<PointerState>& pointer, const SlotRecords& panel) {
    SlotSet slots;
    if (!pointer) return slots;
    const auto lies_in = [](std::int64_t at, const Json& from, const Json& length) {
        const auto start = from.as_i64(), size = length.as_i64();
        // The far edge is outside: a start of 100 and a size of 50 cover 100 to 149. A missing
        // number or a size of zero contains nothing.
        return start && size && at >= *start && at - *start < *size;
    };
    for (const Json& record : panel) {
        const auto slot = slot_index_of(record);
        const Json& rect = record["rawRect"];
        if (slot && lies_in(pointer->x, rect["x"], rect["width"]) && lies_in(pointer->y, rect["y"], rect["height"]))
            slots.set(*slot);
    }
    return slots;
}

}

unsigned nearest_name_code(std::string_view text, const AugmentEntries& entries) {
    constexpr std::size_t longest = 64;
    const std::u32string wanted = compared_form(text);
    unsigned code = 1;
    if (wanted.empty() || wanted.size() > longest) return code;
    for (const AugmentEntry& entry : entries)
        for (const std::string* name : {&entry.name, &entry.name_en}) {
            const std::u32string known = compared_form(*name);
            const std::size_t most = std::max(wanted.size(), known.size());
            // No more letters can agree than the shorter text has, so below two fifths of the
            // longer one the distance needn't be worked out. This also skips empty names.
            if (std::min(wanted.size(), known.size()) * 5 < most * 2) continue;
            const std::size_t same = most - edit_distance(wanted, known);
            // Ten letters with two edits leave 8, and 32 >= 30 gives 3 at once, as nothing ranks
            // higher. Five edits leave 5: 20 is too few here, but 25 >= 20 below gives 2.
            if (same * 4 >= most * 3) return 3;
            if (same * 5 >= most * 2) code = 2;
        }
    return code;
}

diagnostics::OcrSlotDiagnostics collect_slot_diagnostics(const RecognitionOutcome& outcome,
                                                         const AugmentEntries& entries,
                                                         const std::optional<PointerState>& pointer) {
    SlotSet fixed, matched, rescued;
    unsigned nearest = 0;
    for (const Json& record : outcome.slots) {
        const auto slot = slot_index_of(record);
        if (!slot) continue;
        const bool searched = record["slotSource"].as_text() == detector_fallback_source;
        (searched ? rescued : fixed).set(*slot);
        if (!searched && is_matched(record)) matched.set(*slot);
        // Each slot has two bits, so code 3 on slot 2 becomes 3 << 4 = 48 and four slots fill one
        // byte. Codes start at 1, which leaves 0 for a slot without an unknown record.
        if (is_unknown(record)) nearest |= nearest_name_code(text_of(record["text"]), entries) << (2 * *slot);
    }
    return {.panel_gate_passed = outcome.notes.passed_gate,
            .fixed_text_mask = mask_of(fixed),
            .fixed_matched_mask = mask_of(matched),
            .fixed_inference_error_mask = mask_of(outcome.notes.failed),
            .detector_attempted = outcome.notes.searched,
            .detector_rescued_mask = mask_of(rescued),
            .visual_hold_mask = mask_of(outcome.notes.held),
            .unknown_nearest_mask = std::uint8_t(nearest),
            .cursor_over_slot_mask = mask_of(slots_under(pointer, outcome.panel_slots)),
            .catalog_active_count = entries.size()};
}

std::vector<diagnostics::OcrUnknownTitle> unknown_titles(const SlotRecords& records) {
    std::vector<diagnostics::OcrUnknownTitle> titles;
    for (const Json& record : records)
        if (const auto slot = slot_index_of(record);
            slot && record["unknownTextStable"].as_bool() == true && is_title(record))
            titles.push_back({*slot, std::string(text_of(record["text"]))});
    return titles;
}

}
