/*
 * Reduces the diagnostics to what may go into an archive, by picking what is known instead of
 * striking out what isn't. project_archive_diagnostics goes through the checkpoint sections, and
 * projected_section hands each to the function for its name or, without one, to
 * project_metadata_value. That one and known_part call each other down the tree: the first judges
 * texts, lists and depth, the second the names of members. Nothing is changed in place; the result
 * is built anew, and the functions keep no state between calls.
 */
#include "services/diagnostics/archive_projection.hpp"
#include <algorithm>
#include "base/core/text.hpp"
#include "services/diagnostics/capture_summary.hpp"
#include "services/diagnostics/environment_context.hpp"
#include "services/diagnostics/game_displays.hpp"
#include "services/diagnostics/input_capture.hpp"
#include "services/diagnostics/kept_values.hpp"
#include "services/diagnostics/system_resources.hpp"

namespace tarnivel::diagnostics {

namespace {

// Lists and objects each add one to the depth. Counted from 0, a section's member "attempts" is at
// 1, an attempt in that list at 2 and its "durationMs" at 3. A value at depth 16 is still looked
// at, one at 17 comes back empty. This also bounds the recursion, however deep the input is
// nested.
constexpr int deepest = 16;
// The word is measured in bytes and not in characters, so a text beyond ASCII reaches the limit
// sooner. Both list limits keep the end of a list, not its beginning.
constexpr std::size_t longest_word = 96, longest_list = 128, longest_smooth_mode = 100;

// The same for all sections and at every depth
constexpr std::string_view known_members[] = {"acceptedInWindow",
                                              "acceptedTotal",
                                              "action",
                                              "actionableSlotCount",
                                              "active",
                                              "atLeast16Ms",
                                              "atLeast50Ms",
                                              "atLeast8Ms",
                                              "attemptCount",
                                              "attempts",
                                              "backend",
                                              "backendPreference",
                                              "borderlessRequested",
                                              "borderlessSetResult",
                                              "bridgeContention",
                                              "buckets",
                                              "cacheHit",
                                              "cachedIdentityAvailable",
                                              "capacity",
                                              "capture",
                                              "captureBackend",
                                              "captureEvidence",
                                              "captureItem",
                                              "captureLockWait",
                                              "capturePreference",
                                              "clearedCacheEntries",
                                              "clientSize",
                                              "code",
                                              "configuredOcrEngine",
                                              "contextAgeMs",
                                              "contextAttempts",
                                              "contextResolve",
                                              "core",
                                              "cpuDeltaMs",
                                              "cpuPercentBasis",
                                              "cpuSampleAvailable",
                                              "crashConfirmed",
                                              "credentialsAvailable",
                                              "current",
                                              "currentOfferRevision",
                                              "currentPanelEpisodeSeq",
                                              "currentRefreshGeneration",
                                              "currentRuntimeGeneration",
                                              "degradedSuccess",
                                              "detailSource",
                                              "detectorFallbackUsed",
                                              "deviceCreate",
                                              "diagnosticClass",
                                              "diagnosticSessionId",
                                              "drainFailures",
                                              "drainingOwnedPress",
                                              "droppedDisconnected",
                                              "droppedFull",
                                              "duplicateSuppressed",
                                              "durationMs",
                                              "elapsedMs",
                                              "enqueued",
                                              "event",
                                              "eventSeq",
                                              "evictedEvents",
                                              "exclusiveFullscreen",
                                              "exitCode",
                                              "failureCount",
                                              "failureReasonCode",
                                              "finalBackend",
                                              "firstFailure",
                                              "firstFrameHresult",
                                              "firstOccurredAtUnixMs",
                                              "firstProbeSeq",
                                              "foreground",
                                              "frameAcquire",
                                              "frameClose",
                                              "framePoolCreate",
                                              "frameProcess",
                                              "freshIdentityAvailable",
                                              "fromStatus",
                                              "generation",
                                              "geometry",
                                              "hadStableCards",
                                              "hadVisiblePanel",
                                              "height",
                                              "hookThreadReady",
                                              "hookWorkerReady",
                                              "httpStatus",
                                              "inFlight",
                                              "inputNotifications",
                                              "installCount",
                                              "invalidNotifications",
                                              "invalidateReason",
                                              "invalidated",
                                              "kind",
                                              "kindCode",
                                              "lastBatchMs",
                                              "lastFailure",
                                              "lastFrameHresult",
                                              "lastObservation",
                                              "lastOccurredAtUnixMs",
                                              "lastProbeSeq",
                                              "lastProcessExit",
                                              "lastSlowAtUnixMs",
                                              "lastSlowMs",
                                              "lastSuccess",
                                              "likelyFullscreen",
                                              "loopExited",
                                              "main",
                                              "malformedBatches",
                                              "matchedSlotCount",
                                              "maxBatchMs",
                                              "maxLogRecordBytes",
                                              "maxLogsPerMinute",
                                              "maxMs",
                                              "mayhemRuntimeGeneration",
                                              "media",
                                              "minUpdateIntervalMs",
                                              "minimized",
                                              "mousePackets",
                                              "nativeInvokeOk",
                                              "nextHook",
                                              "noDataCount",
                                              "observationCount",
                                              "observedAtUnixMs",
                                              "observerGeneration",
                                              "observerStatus",
                                              "occurredAtUnixMs",
                                              "ocrElapsedMs",
                                              "offerRevision",
                                              "operation",
                                              "ostrel",
                                              "other",
                                              "outcome",
                                              "overlay-build",
                                              "overlay-economy",
                                              "overlay-lane",
                                              "overlay-lane-confirm",
                                              "overlay-main",
                                              "overlay-mayhem",
                                              "overlay-mayhem-draft",
                                              "overlay-minimap",
                                              "overlay-postgame",
                                              "panelEpisodeSeq",
                                              "panelSlotCount",
                                              "panelStatus",
                                              "peak",
                                              "peakCaptureEvidence",
                                              "peakCaptureTimingAtUnixMs",
                                              "peakCaptureTimingMs",
                                              "peakTotalTimingAtUnixMs",
                                              "peakTotalTimingMs",
                                              "phase",
                                              "pollIntervalMs",
                                              "postgameAttemptCount",
                                              "postgameDetailAuthority",
                                              "postgameErrorCode",
                                              "postgameHttpStatus",
                                              "postgameNativeCallSucceeded",
                                              "postgameStage",
                                              "postgameTier",
                                              "postgameTimelineAuthority",
                                              "previous",
                                              "previousGeneration",
                                              "probeCount",
                                              "probeSeq",
                                              "processCpuMs",
                                              "publishMatched",
                                              "publishSeq",
                                              "publishToRenderElapsedMs",
                                              "publishToRenderReadyMs",
                                              "queryErrorCode",
                                              "queryHresult",
                                              "queuedLogging",
                                              "rateLimited",
                                              "recent",
                                              "recognizedCount",
                                              "recognizedSlotCount",
                                              "recommendationCount",
                                              "refreshGeneration",
                                              "refreshGenerationMatched",
                                              "registrationFailures",
                                              "registrationHresult",
                                              "releaseLogLimiter",
                                              "renderDurationMs",
                                              "renderState",
                                              "renderedSlotCount",
                                              "rendererSurface",
                                              "repeatCount",
                                              "requestSeq",
                                              "resetReason",
                                              "responseVersion",
                                              "routing",
                                              "runtimeGenerationMatched",
                                              "sampleCount",
                                              "sampleIntervalMs",
                                              "sampledAtUnixMs",
                                              "schemaVersion",
                                              "scope",
                                              "sessionCreate",
                                              "sessionStart",
                                              "singleCorePercent",
                                              "slotDiagnostics",
                                              "slotMask",
                                              "slotSource",
                                              "slowestCapture",
                                              "slowestObservation",
                                              "snapshotContention",
                                              "sourceRuntimeGeneration",
                                              "sourceRuntimeGenerationMatched",
                                              "stage",
                                              "staleResultReason",
                                              "started",
                                              "suppressedLogEvents",
                                              "surface",
                                              "surfaces",
                                              "timelineSource",
                                              "timingsMs",
                                              "toStatus",
                                              "total",
                                              "totalTimingMs",
                                              "transient",
                                              "uninstallCount",
                                              "unmatchedSlotCount",
                                              "viewport",
                                              "visible",
                                              "wakeCount",
                                              "wgcCall",
                                              "wgcSession",
                                              "width",
                                              "window",
                                              "windowMode",
                                              "windowStartedAtUnixMs",
                                              "writtenLogEvents"};
// binary_search in known_part needs this order, and a name in the wrong place would stop the build
// here. The order is that of the characters, not of numbers or words: "atLeast50Ms" comes before
// "atLeast8Ms" because '5' is less than '8', and "overlay-lane" before "overlay-lane-confirm"
// because a prefix comes first. A name that is added here is let through in whatever section goes
// through known_part, so it has to be harmless in all of them.
static_assert(std::ranges::is_sorted(known_members));

// Goes through the last items of a list, at most as many as given, in their old order. keep gets
// the new list and one item, and decides itself whether to append something. The cut comes before
// that choice, and nothing older fills the gaps: of 120 entries with a limit of 100 the first 20
// are never looked at, and if keep passes over 30 of the others, 70 remain.
template <class Keep>
Json::Items last_items(const Json& list, std::size_t most, const Keep& keep) {
    const auto all = list.items();
    Json::Items kept;
    kept.reserve(std::min(all.size(), most));
    // last() must not be asked for more items than there are, hence the smaller of the two
    // numbers: 128 of 130 items, but 5 of 5.
    for (const Json& item : all.last(std::min(all.size(), most))) keep(kept, item);
    return kept;
}

// Of what was seen in the places where a choice is offered
Json slot_diagnostics(const Json& source) {
    // Beside each name stands the greatest value that kept_count is given for it. In binary, 7 is
    // the three lowest bits and 63 the six lowest, so a mask has its own bound by its width, while
    // catalogActiveCount may use the whole range of 32 bits.
    constexpr std::pair<std::string_view, std::uint64_t> counts[] = {
        {"fixedTextMask", 7},           {"fixedMatchedMask", 7},
        {"fixedInferenceErrorMask", 7}, {"detectorRescuedMask", 7},
        {"visualHoldMask", 7},          {"cursorOverSlotMask", 7},
        {"unknownNearestMask", 63},     {"catalogActiveCount", std::numeric_limits<std::uint32_t>::max()}};
    // Starts as an object, so a source without one usable member gives an empty object and not an
    // empty value.
    Json kept = Json::object();
    // Leaves a member out when the check gave null for it. The question is for null alone: a flag
    // that is false and a count of 0 say something and stay, so a reader can tell "no" from "not
    // known".
    const auto keep = [&](std::string_view name, Json value) {
        if (!value.is_null()) kept.set(name, std::move(value));
    };
    // Flags and counts are fetched by their fixed names instead of going through the source's
    // members, so whatever else the source holds isn't copied.
    for (const std::string_view name : {"panelGatePassed", "detectorAttempted"}) keep(name, kept_flag(source[name]));
    for (const auto& [name, most] : counts) keep(name, kept_count(source[name], most));
    return kept;
}

// Keeps the members whose names are known, in the order of the source. An unknown name takes all
// below it along, even known names: of {"stage": "x", "foo": {"width": 3}} just "stage" remains.
// depth is that of the object itself, so its values are one deeper.
Json known_part(const Json& object, int depth) {
    Json::Members kept;
    for (const auto& [name, value] : object.members()) {
        // The name must match exactly, upper and lower case included. The check comes before the
        // special case below, which is why "slotDiagnostics" has to be in the list although its
        // value is handled apart.
        if (!std::ranges::binary_search(known_members, std::string_view(name))) continue;
        // slotDiagnostics has names of its own, which known_members doesn't hold; the general way
        // would drop them all. When it isn't an object, the member is left out altogether.
        if (name != "slotDiagnostics")
            kept.push_back({name, project_metadata_value(value, depth + 1)});
        else if (value.is_object())
            kept.push_back({name, slot_diagnostics(value)});
    }
    return Json::object_from(std::move(kept));
}

// Rebuilds the timeline from its "recent" list. The schema version is written here and not taken
// from the input, and other members of the timeline or its entries don't get through.
Json smooth_mode_timeline(const Json& timeline) {
    const auto keep = [](Json::Items& kept, const Json& entry) {
        // Time, flag and source are what makes an entry readable, so one that lacks any of them is
        // dropped as a whole. The source is checked against two fixed words, so no free text comes
        // in by it.
        const Json at = kept_count(entry["observedAtUnixMs"]), enabled = kept_flag(entry["enabled"]),
                   source = kept_word(entry["source"], {"settings", "shortcut"});
        if (at.is_null() || enabled.is_null() || source.is_null()) return;
        const auto game_time = entry["gameTimeSec"].as_f64();
        // The game time is optional, unlike the other three. A negative one or NaN fails the
        // comparison and is written as null, while the entry stays; 0 passes, as the very start of
        // a game.
        kept.push_back(Json::object({{"observedAtUnixMs", at},
                                     {"enabled", enabled},
                                     {"source", source},
                                     {"gameTimeSec", game_time >= 0.0 ? Json(game_time) : Json()}}));
    };
    return Json::object({{"schemaVersion", "smooth_mode_timeline_v1"},
                         {"recent", last_items(timeline["recent"], longest_smooth_mode, keep)}});
}

// Chooses the projection by the name of the section. The sections named here have functions that
// know their shape, and known_members isn't applied to them at this place. A new section without a
// line of its own falls through to the general projection, where names missing from known_members
// vanish without a message, so either this function or that list has to learn of it.
Json projected_section(std::string_view name, const Json& section) {
    if (name == "smoothModeTimeline") return smooth_mode_timeline(section);
    if (name == "systemResources") return compact_system_resources(section);
    if (name == "gameDisplayObservations") return project_game_display_observations(section);
    if (name == "mayhemCaptureDiagnostics") return sanitize_capture_diagnostics(section);
    // These two share a function, which therefore gets the name as well, to tell them apart.
    if (one_of(name, {"proxyContext", "gameflowObservations"})) return compact_environment_section(name, section);
    if (std::ranges::find(input_capture_sections, name) != std::end(input_capture_sections))
        return compact_input_capture_section(name, section);
    // Starts at the default depth, so each section has the full depth to itself.
    return project_metadata_value(section);
}

}

// Depth is asked first, then the kind of value. Texts are checked, lists shortened, objects
// reduced to known names, and what remains (numbers, flags, null) is returned as it came. Numbers
// aren't bounded here, unlike those in slot_diagnostics.
Json project_metadata_value(const Json& value, int depth) {
    if (depth > deepest) return {};
    if (const auto text = value.as_text()) {
        // Short texts made of the signs allowed for a key pass; free text doesn't. The length is
        // asked first, so a long text isn't searched through: 96 bytes may pass, 97 don't.
        const bool is_word = text->size() <= longest_word && !diagnostic_text_has_foreign_char(*text, TextSigns::key);
        // The marker replaces the text but the member or list item stays, so it can be seen that
        // there was something.
        return is_word ? value : Json(omitted);
    }
    // Each item that is looked at gives one item in the result, also when it is too deep and comes
    // back empty. So a list of 50 keeps its length and positions, while one of 130 begins with its
    // third item.
    if (value.is_array())
        return last_items(value, longest_list, [&](Json::Items& kept, const Json& item) {
            kept.push_back(project_metadata_value(item, depth + 1));
        });
    return value.is_object() ? known_part(value, depth) : value;
}

// Goes by the list of sections and not by the input: a section that isn't in the list is left out,
// one that is missing from the input gets no entry, and the result has the order of the list. A
// section that is there goes through its projection even if nothing in it is usable, so its name
// can stand with an empty object.
Json project_archive_diagnostics(const Json& diagnostics) {
    Json projected = Json::object();
    for (const std::string_view name : checkpoint_sections)
        if (const Json* section = diagnostics.find(name)) projected.set(name, projected_section(name, *section));
    return projected;
}

}
