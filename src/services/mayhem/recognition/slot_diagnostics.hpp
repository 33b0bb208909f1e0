#pragma once
#include "platform/system/pointer.hpp"
#include "services/diagnostics/text_reading.hpp"
#include "services/mayhem/recognition/panel_observation.hpp"

// What support needs to know when cards weren't read: how far each of them came, and what was in the way.
namespace tarnivel::mayhem {

diagnostics::OcrSlotDiagnostics collect_slot_diagnostics(const RecognitionOutcome& outcome,
                                                         const AugmentEntries& entries,
                                                         const std::optional<PointerState>& pointer);

// How near a text comes to any augment's name: 3 for three quarters of the letters, 2 for two fifths, else 1.
unsigned nearest_name_code(std::string_view text, const AugmentEntries& entries);

// Texts that have been the same for a while and name no augment that we know
std::vector<diagnostics::OcrUnknownTitle> unknown_titles(const SlotRecords& records);

}
