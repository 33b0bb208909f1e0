#include "services/diagnostics/mayhem_delivery.hpp"
#include <gtest/gtest.h>
#include "services/diagnostics/postgame_failures.hpp"

namespace tarnivel::diagnostics {
namespace {

constexpr std::uint64_t start = 1'750'000'000'000;

TEST(MayhemDelivery, CountsAppearancesOfThePanelAndTheirOffers) {
    MayhemDelivery timeline;
    for (const char* status : {"hidden", "visible", "visible", "unknown", "hidden", "visible"})
        timeline.record_mayhem_panel_transition(start, 7, 2, status, 0, 3);
    std::vector<std::string> seen;
    const Json recorded = timeline.snapshot()["recent"];
    for (const Json& event : recorded.items())
        seen.push_back(fmt::format("{} {} {}", *event["fromStatus"].as_text(), *event["toStatus"].as_text(),
                                   *event["panelEpisodeSeq"].as_i64()));
    EXPECT_EQ(seen, (std::vector<std::string>{"unknown hidden 0", "hidden visible 1", "visible hidden 1",
                                              "hidden visible 2"}));

    const auto offer = [&](std::uint64_t generation) {
        const auto delivery =
            timeline.record_mayhem_offer_eligible(start, generation, 2, {.recognised = 3, .matched = 4});
        return std::pair(delivery.panel_episode, delivery.offer_revision);
    };
    EXPECT_EQ(offer(7), std::pair(2ul, 1ul));
    EXPECT_EQ(offer(7), std::pair(2ul, 2ul));
    EXPECT_EQ(offer(8), std::pair(1ul, 1ul)) << "another match";
    EXPECT_EQ(timeline.snapshot()["recent"][6]["unknownSlotCount"], 0);
}

TEST(MayhemDelivery, TellsHowLongAPublicationTookToBeSeen) {
    MayhemDelivery timeline;
    const DeliveryContext offer = timeline.record_mayhem_offer_eligible(start, 7, 2, {});
    const RequestContext request = timeline.record_mayhem_choice_request(start, offer, "v3", false);
    timeline.record_mayhem_recommendation_diagnostic(start, request, {.outcome = "ready", .elapsed_ms = -3.5});
    const MayhemPublication publication = timeline.begin_mayhem_publication(offer, 7, 2);
    timeline.record_mayhem_publish(start + 10, publication, {.render_state = "ready", .panel_status = "visible"});
    const MayhemDelivery::RenderReceipt receipt{
        .runtime_generation = 7, .refresh_generation = 2, .publish_seq = 1, .render_state = "ready", .visible = true};
    for (int i = 0; i < 2; ++i) timeline.record_mayhem_render_ready(start + 60, receipt, 7, 2);
    auto unknown = receipt;
    unknown.publish_seq = 9;
    timeline.record_mayhem_render_ready(start + 60, unknown, 7, 2);

    const Json events = timeline.snapshot()["recent"];
    ASSERT_EQ(events.size(), 6u) << "one word on each publication";
    EXPECT_EQ(events[2]["elapsedMs"], 0.0);
    EXPECT_EQ(events[2]["requestSeq"], 1);
    EXPECT_EQ(events[3]["runtimeGenerationMatched"], true);
    const Json &seen = events[4], &lost = events[5];
    EXPECT_EQ(seen["publishToRenderElapsedMs"], 50);
    EXPECT_EQ(seen["offerRevision"], 1);
    EXPECT_EQ(seen["runtimeGenerationMatched"], true);
    EXPECT_EQ(seen["refreshGenerationMatched"], true);
    EXPECT_EQ(lost["publishMatched"], false);
    EXPECT_TRUE(lost["publishToRenderElapsedMs"].is_null() && lost["panelEpisodeSeq"].is_null());
    EXPECT_EQ(lost["runtimeGenerationMatched"], false);
    EXPECT_EQ(lost["refreshGenerationMatched"], false);
}

TEST(MayhemDelivery, RecordsPlacesOnlyWhenTheyChange) {
    MayhemDelivery timeline;
    const auto count = [&] { return timeline.snapshot()["recent"].size(); };
    const MayhemPublication publication = timeline.begin_mayhem_publication({}, 7, 2);
    const Json geometry = Json::object({{"cards", 3}, {"event", "moved"}});
    for (int i = 0; i < 2; ++i) timeline.record_mayhem_overlay_geometry(start, publication, geometry);
    EXPECT_EQ(count(), 1u);
    EXPECT_EQ(timeline.snapshot()["recent"][0]["event"], "moved");
    for (const char* reason : {"shown", "moved"})
        timeline.record_mayhem_overlay_window(start, Bounds{1, 2, 3, 4}, {}, reason, 1.5);
    EXPECT_EQ(count(), 2u);
    timeline.record_mayhem_panel_transition(start, 7, 2, "visible", 3, 3);
    timeline.record_mayhem_overlay_geometry(start, publication, geometry);
    EXPECT_EQ(count(), 4u) << "the panel appeared anew";
    timeline.record_mayhem_match_reset(start, 8, 2, true, "activated", 5);
    timeline.record_mayhem_overlay_geometry(start, publication, Json::object());
    EXPECT_EQ(count(), 5u) << "of an older match";
    EXPECT_EQ(timeline.snapshot()["recent"][4]["previousGeneration"], 7);

    for (int i = 0; i < 128; ++i) timeline.record_mayhem_manual_refresh(start + 1, 8, std::uint64_t(i), true, false);
    EXPECT_EQ(count(), 128u);
    EXPECT_EQ(timeline.snapshot()["recent"][0]["event"], "mayhem_manual_refresh");
}

TEST(PostgameFailures, KeepsTheLatest) {
    PostgameFailures failures;
    for (int i = 0; i < 25; ++i)
        failures.record_postgame_generation_error(Json::object({{"kind", "postgame_generation_error"}, {"line", i}}));
    for (const Json& other : {Json::object({{"kind", "window_error"}}), Json::object(), Json(1)})
        failures.record_postgame_generation_error(other);
    const Json snapshot = failures.snapshot();
    EXPECT_EQ(snapshot["recent"].size(), 24u);
    EXPECT_EQ(snapshot["recent"][0]["line"], 1);
    EXPECT_EQ(snapshot["lastFailure"]["line"], 24);
}

}
}
