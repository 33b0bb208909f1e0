#include "services/diagnostics/capture_summary.hpp"
#include <algorithm>
#include "services/diagnostics/kept_values.hpp"
#include "services/diagnostics/overlay_visibility.hpp"
#include "services/diagnostics/reported_windows.hpp"

namespace tarnivel::diagnostics {

namespace {

constexpr std::uint64_t most_calls = 1'000'000'000;

Json calls(const Json& value) { return kept_count(value, most_calls); }
Json milliseconds(const Json& value) { return kept_number(value, 1e12); }

// Only the last or first so many are looked at; those that say nothing then leave a gap.
template <class Summary>
Json kept_entries(std::span<const Json> entries, Summary summary) {
    Json kept = Json::array();
    for (const Json& entry : entries)
        if (Json summed = summary(entry); !summed.is_null()) kept.push(std::move(summed));
    return kept;
}
std::span<const Json> first(const Json& list, std::size_t most) {
    return list.items().first(std::min(list.items().size(), most));
}

// A text is kept if it can't say more than it should.
template <class Test>
Json text_or_omitted(const Json& value, Test is_harmless) {
    const auto text = value.as_text();
    return value.is_null() || (text && is_harmless(*text)) ? value : Json(omitted);
}

bool is_version(std::string_view text) {
    return text.size() <= 32 && std::ranges::all_of(text, [](char c) { return is_ascii_digit(c) || c == '.'; });
}
bool is_result_code(std::string_view text) {
    const auto is_hex = [](char c) { return std::string_view("0123456789abcdefABCDEF").contains(c); };
    return text == "dda_error" ||
           (text.size() == 10 && text.starts_with("0x") && std::ranges::all_of(text.substr(2), is_hex));
}

Json capture_facts(const Json& raw) {
    Json facts = Json::object();
    for (const char* key : {"isBorderRequiredPresent", "minUpdateIntervalPresent"}) facts.set(key, kept_flag(raw[key]));
    for (const char* key : {"ddaCreateCount", "ddaRebuildCount"}) facts.set(key, kept_count(raw[key]));
    for (const char* key : {"borderSetterResult", "intervalSetterResult", "overlayExclusionResult"})
        facts.set(key, kept_word_or_omitted(raw[key], {"applied", "failed"}));
    for (const char* key :
         {"borderSetterHresult", "intervalSetterHresult", "overlayExclusionHresult", "ddaLastHresult"})
        facts.set(key, text_or_omitted(raw[key], is_result_code));
    facts.set("windowsVersion", text_or_omitted(raw["windowsVersion"], is_version));
    facts.set("adapterDescription", text_or_omitted(raw["adapterDescription"], [](std::string_view text) {
                  return text.empty() || is_device_name(text);
              }));
    facts.set("borderlessAccess",
              kept_word_or_omitted(raw["borderlessAccess"], {"", "allowed", "denied", "unavailable"}));
    facts.set("captureRoute",
              kept_word_or_omitted(raw["captureRoute"], {"wgc_borderless", "dda_roi", "gdi_roi", "unavailable"}));
    facts.set("routeReason",
              kept_word_or_omitted(raw["routeReason"],
                                   {"wgc_supported", "borderless_access_denied", "border_property_missing",
                                    "interval_property_missing", "border_setter_failed", "interval_setter_failed",
                                    "overlay_exclusion_failed", "dda_unavailable", "dda_access_lost"}));
    return facts;
}

Json backend_minute(const Json& raw) {
    Json name =
        kept_word(raw["backend"], {"wgc_window", "dda_roi", "bitblt_client_dc", "bitblt_screen_dc", "print_window"});
    if (name.is_null()) return {};
    Json kept = Json::object({{"backend", std::move(name)}});
    for (const char* key : {"count", "captured", "failed", "blackFrames"}) kept.set(key, calls(raw[key]));
    for (const char* key : {"totalMs", "maxMs"}) kept.set(key, milliseconds(raw[key]));
    return kept;
}

Json detector_minute(const Json& raw) {
    Json kept = Json::object({{"reason", kept_word(raw["reason"], {"idle", "panel_miss", "weak_slot"})},
                              {"count", calls(raw["count"])},
                              {"totalMs", milliseconds(raw["totalMs"])},
                              {"maxMs", milliseconds(raw["maxMs"])}});
    const auto members = std::as_const(kept).members();
    return std::ranges::any_of(members, [](const Json::Member& member) { return member.value.is_null(); })
               ? Json()
               : std::move(kept);
}

Json capture_minute(const Json& raw) {
    if (!raw["minuteStartUnixMs"].as_u64()) return {};
    return Json::object({{"minuteStartUnixMs", raw["minuteStartUnixMs"]},
                         {"backends", kept_entries(first(raw["backends"], 5), backend_minute)},
                         {"detector", kept_entries(first(raw["detector"], 3), detector_minute)},
                         {"ddaAcquired", kept_count(raw["ddaAcquired"])},
                         {"ddaNoFrame", kept_count(raw["ddaNoFrame"])}});
}

Json overlay_window(const Json& raw) {
    const std::string_view label = reported_overlay(raw["label"].as_text().value_or(""));
    if (label.empty()) return {};
    return Json::object(
        {{"label", label},
         {"minutes", kept_entries(first(raw["minutes"], 5), [](const Json& minute) {
              Json kept = Json::object();
              for (const char* key : {"minuteStartUnixMs", "show", "hide", "topmost", "mouseIgnored", "placement"})
                  kept.set(key, minute[key].as_u64().value_or(0));
              return kept;
          })}});
}

Json gate(const Json& raw) {
    return Json::object({{"status", kept_word_or_omitted(raw["status"], {"idle", "waiting", "ready", "timeout"})},
                         {"waitedMs", kept_count(raw["waitedMs"])},
                         {"liveClientGateTimeout", kept_flag(raw["liveClientGateTimeout"])}});
}

}

Json sanitize_capture_diagnostics(const Json& raw) {
    constexpr std::size_t most_minutes = 60, most_windows = 9;
    const auto minutes = raw["captureMinutes"].items();
    return Json::object(
        {{"schemaVersion", "mayhem_capture_diagnostics_v1"},
         {"capture", capture_facts(raw["capture"])},
         {"captureMinutes", kept_entries(minutes.last(std::min(minutes.size(), most_minutes)), capture_minute)},
         {"overlayVisibilityMinutes", sanitize_overlay_visibility_minutes(raw["overlayVisibilityMinutes"])},
         {"liveClientGate", gate(raw["liveClientGate"])},
         {"overlayNativeCalls",
          Json::object({{"schemaVersion", "overlay_native_calls_v1"},
                        {"windows",
                         kept_entries(first(raw["overlayNativeCalls"]["windows"], most_windows), overlay_window)}})}});
}

}
