import type { Tone } from "../../shared/parts";
import { source, useSource } from "../../shared/source";

export const states = {
    recording: "go",
    telemetry_only: "go",
    idle: "stable",
    waiting_for_match_confirmation: "prepare",
    waiting_for_identity: "prepare",
    telemetry_waiting_for_supported_map: "prepare",
    auth_required: "muted",
    disabled: "muted",
    broken: "danger",
} as const satisfies Record<string, Tone>;
export type RecordingState = keyof typeof states;

interface Payload {
    status: string;
    lastError?: string | null;
    playbackVideo?: { status?: string } | null;
}

// Nothing more of this match is being filmed. A video is "ready" once it has ended, as when its recorder has died.
const lacksVideo = (status = "") => ["unavailable", "unsupported", "failed", "ready"].includes(status);

// The game answers only once the match has loaded.
const stillLoading = "liveclient snapshot fetch failed";

export const stateOf = ({ status: said, lastError, playbackVideo }: Payload): RecordingState | undefined => {
    const status = said === "recording" && lacksVideo(playbackVideo?.status) ? "telemetry_only" : said;
    const known = Object.hasOwn(states, status) ? (status as RecordingState) : undefined;
    const isWanted = known !== "disabled" && known !== "auth_required";
    return isWanted && lastError && lastError !== stillLoading ? "broken" : known;
};

const recording = source<Payload>({ ask: "recording_get_state", event: "tarn:recording-state", brings: "value" });

/** What recording does at this moment; nothing while that isn't known. */
export const useRecordingState = () => useSource(recording, stateOf).value;
