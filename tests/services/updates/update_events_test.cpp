#include "services/updates/update_events.hpp"
#include <gtest/gtest.h>

namespace tarnivel::updates {
namespace {

TEST(UpdateEvents, TellPagesWhatHappens) {
    ComponentManifest manifest{.version = "1.2.0", .published_at = "today", .notes = "better"};
    manifest.archive.size = 9;
    EXPECT_EQ(component_download_status(manifest, "2.4.7", 4), parse_json(R"({
        "type": "downloading", "message": "Downloading runtime component", "updateKind": "component",
        "component": "ostrel", "currentVersion": "2.4.7", "version": "1.2.0", "downloaded": 4, "contentLength": 9,
        "restartRequired": false})"));
    EXPECT_EQ(check_component_update(manifest, "2.4.7"), parse_json(R"({"success": true,
        "status": {"type": "available", "message": "Runtime component update available", "updateKind": "component",
                   "component": "ostrel", "currentVersion": "2.4.7", "version": "1.2.0", "date": "today",
                   "body": "better", "restartRequired": false},
        "update": {"kind": "component", "component": "ostrel", "currentVersion": "2.4.7", "version": "1.2.0",
                   "date": "today", "body": "better"}})"));
    EXPECT_EQ(apply_component_update({"1.2.0", "better", 9}, "2.4.7"), parse_json(R"({"success": true,
        "restartRequired": false,
        "status": {"type": "component-installed", "message": "Runtime component update installed",
                   "updateKind": "component", "component": "ostrel", "currentVersion": "2.4.7", "version": "1.2.0",
                   "body": "better", "downloaded": 9, "contentLength": 9, "restartRequired": false,
                   "activation": "next-runtime-start"},
        "update": {"kind": "component", "component": "ostrel", "currentVersion": "2.4.7", "version": "1.2.0",
                   "body": "better"}})"));
}

}
}
