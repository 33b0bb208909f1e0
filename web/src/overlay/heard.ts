import { steadyNow } from "../shared/clock";
import { native } from "../shared/native";
import { chosenVoice } from "../shared/sound";
import type { Line, Phase } from "../shared/voice";

const kinds: Partial<Record<Phase, string>> = { started: "playing" };
const reasons: Partial<Record<Phase, string>> = { interrupted: "cancelled", failed: "audio_failed" };

/** Writes into the record of the match what became of an explanation. */
export const recordTeaching = (gameId: string, event: object) => {
    // There is a record only for players who are signed in and whose account is known.
    native.invoke("mainline_teaching_record_event", { event: { ...event, gameId: Number(gameId) } }).catch(() => {});
};

/** The same when a line was heard, and for how long. */
export const recordHearing = ({ gameId, priority }: Pick<Line, "gameId" | "priority">, about: object) => {
    let began = 0;
    return (phase: Phase, playbackId: string) => {
        const now = steadyNow();
        if (phase === "started") began = now;
        recordTeaching(gameId, {
            ...about,
            event: "voice",
            kind: kinds[phase] ?? phase,
            reason: reasons[phase],
            eventId: `${playbackId}:${phase}`,
            playedMs: now - began,
            atMs: Date.now(),
            voiceId: chosenVoice,
            playbackId, priority,
        });
    };
};
