#pragma once
#include "platform/net/loopback_server.hpp"
#include "services/overlays/assets/asset_protocol.hpp"

namespace tarnivel::overlays {

// Video elements play nothing from schemes of our own, so recordings are served over HTTP too: to whoever knows this
// run's secret. The server starts when a page asks where it is.
class RecordingPlayer {
public:
    explicit RecordingPlayer(const AssetSources& sources) : sources_(sources) {}  // which must last as long

    // What stands in the place of "tarn-overlay://localhost/" in the address of a recording
    SchemeResponse address();

private:
    HttpResponse allow(const ServerRequest& request) const;
    std::optional<FileAnswer> serve(const ServerRequest& request) const;

    const AssetSources& sources_;
    std::mutex starting_;
    std::string secret_;
    std::unique_ptr<LoopbackServer> server_;
};

}
