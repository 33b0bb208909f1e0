/*
 * Offers the display's capture ways behind the CaptureWays interface and keeps one session for
 * windows' own pictures.
 */
#pragma once
#include "platform/capture/capture_ways.hpp"
#include "platform/capture/own_picture_session.hpp"

namespace tarnivel {

// The ways of the display that this program runs on
class DisplayWays : public CaptureWays {
public:
    explicit DisplayWays(Clock& clock) : session_(clock) {}

    bool has_own_pictures() override;
    Captured<BgrFrame> capture(std::string_view way, const CaptureTarget& target, const ClientRegion& region,
                               CaptureReport& report) override;
    // Hands out the member itself, so the reference must not outlive this object.
    OwnPictureSession& session() { return session_; }

private:
    Captured<BgrFrame> capture_client(const CaptureTarget& target, const ClientRegion& region);

    OwnPictureSession session_;
};

}
