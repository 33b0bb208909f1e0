/*
 * Checks the summary that summarize_mayhem_ocr makes of a card reading: states, counts and timings
 * stay, while a text that was read is told by its length. Empty records, bare lists and fields of
 * the wrong type must give a summary too.
 */
#include "services/mayhem/ocr_summary.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel::mayhem {
namespace {

TEST(OcrSummary, TellsHowCardsWereReadButNotTheirTexts) {
    const Json summary = summarize_mayhem_ocr(parsed(R"({"panel_status": "visible", "recognizedCount": 2.5,
        "panelSlots": [{}, {}, {}], "captureBackend": "", "environment": {"backend": "wgc_window",
        "detectorFallbackUsed": 1, "totalTimingMs": 12}, "detections": [], "slots": [
        {"slot_index": 1, "text": "一二三四五六七八九十一二", "matchedId": 77, "calibration": {"dx": 2},
         "timings": {"total": 3.5}}, {}, {}, {}]})"));
    EXPECT_EQ(summary["recognizedCount"], 3);
    EXPECT_EQ(summary["panelSlotCount"], 3);
    EXPECT_EQ(summary["panelStatus"], "visible");
    // The empty name counts as missing, so the one under environment is used.
    EXPECT_EQ(summary["captureBackend"], "wgc_window");
    // The number 1 is not taken for true; what isn't a boolean becomes null.
    EXPECT_EQ(summary["detectorFallbackUsed"], nullptr);
    // Four slots went in; the fourth is dropped.
    EXPECT_EQ(summary["slots"].size(), 3u);
    // Counts characters: in UTF-8 these 12 take 36 bytes.
    EXPECT_EQ(summary["slots"][0]["ocrTextLength"], 12);
    EXPECT_EQ(summary["slots"][0]["calibration"]["dx"], 2);
    EXPECT_EQ(summary["slots"][0]["timings"], parsed(R"({"preprocess": null, "inference": null, "decode": null,
                                                          "total": 3.5})"));
    EXPECT_EQ(summary.to_text().find("一"), std::string::npos);
}

TEST(OcrSummary, TakesAnyFormOfTheRecord) {
    EXPECT_EQ(summarize_mayhem_ocr({}), parsed(R"({"schemaVersion": "mayhem_ocr_log_summary_v1", "available": false,
                                                   "diagnosis": "no_cached_detection"})"));
    const Json list = summarize_mayhem_ocr(parsed("[{}, {}, {}, {}]"));
    EXPECT_EQ(list["recognizedCount"], 3);
    EXPECT_EQ(list["panelSlotCount"], 0);
    // Slots that aren't a list give none, and the detections don't stand in for them.
    EXPECT_EQ(summarize_mayhem_ocr(parsed(R"({"slots": 1, "detections": [{}]})"))["slots"].size(), 0u);
    const Json named = summarize_mayhem_ocr(
        Json::object({{"slots", Json::array({Json::object({{"augmentName", std::string(100, 'a')}})})}}));
    // Of 100 letters 80 are kept, and the mark shows the cut.
    EXPECT_EQ(named["slots"][0]["matchedName"], std::string(80, 'a') + "…");
}

}
}
