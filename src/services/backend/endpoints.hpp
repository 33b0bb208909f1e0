#pragma once
#include <cstddef>
#include <string_view>

// Everything that the program asks of the service. When, and what must be in the answers, stands in docs/service.md: a
// test compares the two, and finds who asks for something that isn't here.
namespace tarnivel::backend {

struct Endpoint {
    std::string_view name;  // as the log calls it
    std::string_view method;
    std::string_view path;          // what stands in braces differs from question to question
    std::size_t longest_answer;     // bytes: no page and no memory has to bear more than fits such an answer
    bool also_without_api = false;  // older services have it without "/api": those are asked after the present ones
};

// The error in the answer of a service that doesn't have what it is asked for: {"error": "not_offered"}, with the
// status 404. Any other 404 only says that this address has nothing.
inline constexpr std::string_view not_offered = "not_offered";

namespace endpoint {

// What fits a few values, a card with its texts, a plan for a match, which pages hear again and again, a document about
// many champions, and the texts of all
inline constexpr std::size_t small = 16 << 10, card = 128 << 10, plan = 256 << 10, document = 1 << 20,
                             catalogue = 4 << 20;

// Who signs in: first for a token, then whose it is.
inline constexpr Endpoint sign_in{"sign-in", "POST", "/api/auth/login", small};
inline constexpr Endpoint google_sign_in{"sign-in with Google", "POST", "/api/auth/google", small};
inline constexpr Endpoint user_check{"user check", "GET", "/api/users/me", small};

// The coach in a match
inline constexpr Endpoint mainline{"mainline update", "POST", "/api/coach/mainline", plan};
inline constexpr Endpoint teaching{"mainline teaching", "POST", "/api/coach/mainline/teaching", plan};
inline constexpr Endpoint supplement{"mainline supplement", "POST", "/api/coach/mainline/supplement", small};
inline constexpr Endpoint lesson_books{"teaching books", "GET", "/api/coach/mainline/teaching/books", catalogue};
inline constexpr Endpoint quest_plan{"quest plan", "POST", "/api/coach/quest-plan", plan};
inline constexpr Endpoint realtime_tip{"realtime tip", "POST", "/api/coach/realtime-tip", card, true};
inline constexpr Endpoint strategic_tip{"strategic tip", "POST", "/api/coach/strategic-tip", card, true};
inline constexpr Endpoint prepare_tips{"strategic tip prewarm", "POST", "/api/coach/strategic-tip/prepare", card};
inline constexpr Endpoint tip_events{"strategic tip event", "POST", "/api/coach/strategic-tip/events", small};
inline constexpr Endpoint tip_capabilities{"strategic tip capabilities", "GET", "/api/coach/strategic-tip/capabilities",
                                           small};
inline constexpr Endpoint teamfight_profile{"teamfight profile", "POST", "/api/coach/teamfight-profile", card};
inline constexpr Endpoint teamfight_taskbar{"teamfight taskbar", "POST", "/api/coach/teamfight-taskbar", card};
inline constexpr Endpoint feature_policy{"feature policy", "GET", "/api/ai-feature-policy", small};
inline constexpr Endpoint rune_reference{"rune reference", "POST", "/api/champions/rune-reference", small};
inline constexpr Endpoint item_prices{"item prices", "GET", "/api/coach/item-prices", card};
inline constexpr Endpoint question_plan{"question plan", "POST", "/api/coach/live-question", card};
inline constexpr Endpoint question_receipt{"question receipt", "POST", "/api/coach/live-question/receipt", small};
inline constexpr Endpoint reminder_parse{"reminder parse", "POST", "/api/coach/reminder-parse", document};
inline constexpr Endpoint build_plan{"build plan", "POST", "/api/coach/build-plan", document};

// Draft and pool
inline constexpr Endpoint draft_advice{"draft advice", "POST", "/api/algo/realtime", document, true};
inline constexpr Endpoint draft_analysis{"draft analysis", "POST", "/api/analyze", document, true};
inline constexpr Endpoint lineup_strategy{"line-up strategy", "POST", "/api/algo/lineup-strategy", document, true};
inline constexpr Endpoint pool_preview{"pool preview", "POST", "/bp/pool-preview", document};
inline constexpr Endpoint pool_health{"pool health", "POST", "/bp/pool-health", document};
inline constexpr Endpoint pool_explanation{"pool explanation", "POST", "/bp/pool-health/explain", document};
inline constexpr Endpoint ranked_build{"ranked build", "GET", "/api/champions/ranked/by-hero/{champion}", document};

// Reviews of finished matches. A long one is asked after at its own address until it's there, and brings its match
// along.
inline constexpr std::size_t review_size = 32 << 20;
inline constexpr Endpoint review{"review", "POST", "/api/review/analyze", review_size, true};
inline constexpr Endpoint review_offer{"whether it reviews matches", "GET", "/api/review/analyze", small};
inline constexpr Endpoint review_result{"review that takes longer", "POST", "/api/review/execution", review_size, true};
inline constexpr Endpoint review_rating{"review's rating", "GET", "/api/users/me/review-rating", small};
inline constexpr Endpoint rate_review{"rating of a review", "PUT", "/api/users/me/review-rating", small};
inline constexpr Endpoint client_events{"report of a review", "POST", "/api/client/events", small};

// Invitations that a player fulfils by finishing a match
inline constexpr Endpoint pending_invite{"pending invitation", "GET", "/api/invites/pending", small};
inline constexpr Endpoint completed_match{"match for an invitation", "POST", "/api/invites/completed-match", small};
inline constexpr Endpoint match_evidence{"evidence of a match", "POST", "/api/invites/match-evidence", small};

// Where the players' own region keeps its matches: may also be asked of addresses that a developer names
inline constexpr Endpoint league_servers{"servers of regions", "GET", "/api/runtime/sgp/league-servers", document};

// Matches that players allow to be sent: services/telemetry
inline constexpr std::size_t list_of_packages = 256 << 10;
inline constexpr Endpoint telemetry_capabilities{"telemetry capabilities", "GET", "/api/game-telemetry/capabilities",
                                                 list_of_packages};
inline constexpr Endpoint telemetry_package{"telemetry package", "POST", "/api/game-telemetry", list_of_packages};
inline constexpr Endpoint telemetry_oversized{"telemetry too large", "POST", "/api/game-telemetry/oversized",
                                              list_of_packages};
inline constexpr Endpoint telemetry_mine{"telemetry packages", "GET", "/api/game-telemetry/mine", list_of_packages};
inline constexpr Endpoint telemetry_deletion{"telemetry deletion", "DELETE", "/api/game-telemetry/mine",
                                             list_of_packages};
inline constexpr Endpoint telemetry_revocation{"telemetry revocation", "POST", "/api/game-telemetry/revoke",
                                               list_of_packages};

// Rooms in which others see what the player shares: services/rooms
inline constexpr Endpoint client_manifest{"capabilities for rooms", "GET", "/api/client/manifest", document};
inline constexpr Endpoint phone_room{"phone room", "POST", "/api/coach-rooms", small};
inline constexpr Endpoint phone_content{"content of the phone room", "PUT", "/api/coach-rooms/{room}/snapshot", small};
inline constexpr Endpoint phone_room_end{"end of the phone room", "DELETE", "/api/coach-rooms/{room}", small};
inline constexpr Endpoint draft_room{"draft room", "POST", "/api/share-rooms/bp", small};
inline constexpr Endpoint draft_content{"content of the draft room", "POST", "/api/share-rooms/bp/{room}/snapshot",
                                        small};
inline constexpr Endpoint draft_room_end{"end of the draft room", "DELETE", "/api/share-rooms/bp/{room}", small};
inline constexpr Endpoint voice_room{"voice room", "POST", "/api/voice-rooms", small};
inline constexpr Endpoint voice_room_end{"end of the voice room", "DELETE", "/api/voice-rooms/{room}", small};
inline constexpr Endpoint voice_room_link{"link of the voice room", "POST", "/api/voice-rooms/{room}/{change}", small};
inline constexpr Endpoint voice_room_heartbeat{"voice room's heartbeat", "POST", "/api/voice-rooms/{room}/heartbeat",
                                               small};
inline constexpr Endpoint voice_room_message{"line for the voice room", "POST", "/api/voice-rooms/{room}/messages",
                                             small};
inline constexpr Endpoint blocked_terms{"words that rooms don't take", "GET", "/api/voice-rooms/blocked-terms",
                                        document};
inline constexpr Endpoint speech_status{"whether speech is read", "GET", "/api/asr/status", small};
inline constexpr Endpoint speech{"speech", "POST", "/api/asr", small};

// What ranked matches tell of how the player does
inline constexpr Endpoint growth_wanted{"growth", "GET", "/api/users/me/growth_observations", small};
inline constexpr Endpoint growth_observations{"growth in a match", "PUT", "/api/users/me/growth_observations", small};

// The mode "Mayhem"
inline constexpr Endpoint greeting{"greeting", "HEAD", "", small};  // so that the next question finds a connection
inline constexpr Endpoint augment_choice{"augment choice", "POST", "/api/aram/overlay/choice", document};
inline constexpr Endpoint champion_detail{"champion detail", "GET", "/api/aram/champions/{champion}/full", catalogue};
inline constexpr Endpoint champion_grades{"champion grades", "POST", "/api/aram/recommend/heroes", document};
inline constexpr Endpoint catalogue_version{"augment catalogue's version", "GET", "/api/aram/cache/manifest", card};
inline constexpr Endpoint augment_catalogue{"augment catalogue", "GET", "/api/aram/augments/catalog", catalogue};

}

}
