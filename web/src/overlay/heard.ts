import { native } from "../shared/native";
import { chosenVoice } from "../shared/sound";
import type { Line, Phase } from "../shared/voice";

const kinds: Partial<Record<Phase, string>> = { started: "playing" };
const reasons: Partial<Record<Phase, string>> = { interrupted: "cancelled", failed: "audio_failed" };

/** Writes into the record of the match when a line was heard, and for how long. */
export const recordHearing = ({ gameId, receiptId, priority }: Line): Line["heard"] => {
    let began = 0;
    return (phase, playbackId) => {
        const atMs = Date.now();
        if (phase === "started") began = atMs;
        const event = {
            event: "voice", source: "reminder",
            kind: kinds[phase] ?? phase,
            reason: reasons[phase],
            eventId: `${playbackId}:${phase}`,
            gameId: Number(gameId),
            playedMs: atMs - began,
            voiceId: chosenVoice,
            receiptId, playbackId, priority, atMs,
        };
        // There is a record only for players who are signed in and whose account is known.
        native.invoke("mainline_teaching_record_event", { event }).catch(() => {});
    };
};
