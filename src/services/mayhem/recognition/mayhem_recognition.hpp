#pragma once
#include "platform/system/pointer.hpp"
#include "services/bridge/service_context.hpp"
#include "services/diagnostics/text_reading.hpp"
#include "services/mayhem/catalogue/catalog_refresh.hpp"
#include "services/mayhem/fullscreen_notice.hpp"
#include "services/mayhem/recognition/detections.hpp"
#include "services/mayhem/recognition/live_client_gate.hpp"
#include "services/mayhem/session_generation.hpp"

namespace tarnivel::mayhem {

// What the recognition works with, so that a test can bring its own.
struct RecognitionSources {
    backend::Service& service;
    live_client::LiveClientPoll& game;
    TextReaders readers = installed_text_readers();
    std::filesystem::path catalogue_seed;
    std::optional<std::filesystem::path> catalogue_folder;
    std::function<Captured<OfferPicture>(std::string_view window, std::size_t slots, bool own_picture)> take_picture;
};
// The part of the game's window in which that many cards lie: the window's own picture, since our grades lie on it
Captured<OfferPicture> take_offer_picture(std::string_view window, std::size_t slots, bool own_picture);

// Reads the augments that the game offers, for as long as a Mayhem match is being played.
class MayhemRecognition {
public:
    MayhemRecognition(const bridge::ServiceContext& context, RecognitionSources sources);

    void run(const Scope& scope);
    bool tick(const Scope& scope);  // false when there is nothing to watch for

private:
    struct Pass {  // what a reading belongs to
        SessionGeneration session;
        PlatformSnapshot platform;
        bool own_picture = true;
    };
    bool is_wanted() const;
    bool offers_augments() const;
    bool is_current(const Pass& pass);
    void follow_catalogue(const Scope& scope, const PlatformSnapshot& platform);
    void follow_match(const Pass& now);
    void forget_match();
    void leave();
    std::optional<std::string> find_game();
    void read_offer(const std::string& window, const Pass& pass);
    Read<RecognitionOutcome> recognise(const std::string& window, const Pass& pass);
    void take(const RecognitionOutcome& outcome, const Pass& pass, double elapsed_ms);
    void note_failure(const OcrCycleError& error, bool has_picture = false);

    // For support
    diagnostics::OcrWay way_of(bool own_picture) const;
    void record(const RecognitionOutcome& outcome, double elapsed_ms);
    void record(const OcrCycleError& error, bool has_picture);
    void record_display_mode(bool has_screen);
    void discard(const Pass& pass);

    const bridge::ServiceContext context_;
    const RecognitionSources sources_;
    std::shared_ptr<AugmentCatalogStore> catalogue_;
    std::shared_ptr<CatalogRefresh> refresh_;
    Task refreshing_;

    CardReader reader_;
    RecognizerRecovery recovery_;
    RecognitionPolicy policy_;
    CaptureCadence cadence_;
    LiveClientGate gate_;
    OfferPublisher publisher_;
    Throttle rescans_;
    FullscreenBlockDetector fullscreen_;
    bool was_blocked_ = true;  // perhaps, by an earlier run
    std::uint64_t generation_, data_revision_;
    std::optional<bool> own_picture_;  // how the player wants the game to be looked at
    std::string_view backend_;         // of the last picture
    diagnostics::OcrCaptureEvidence capture_;
    PointerReader pointer_;  // once there was an offer
};

}
