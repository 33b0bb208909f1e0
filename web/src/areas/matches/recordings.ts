import { source } from "../../shared/source";
import { type Match, usePlayers } from "./matches";

/** What the match list has of a match of which something was recorded, and what there is to see of it. */
export interface RecordedMatch extends Match {
    recordingAvailable: boolean;
    telemetryOnly: boolean;
    /** No room on the disk: from the start, or later. */
    videoUnavailableReason?: "insufficient_disk_space" | "stopped_low_disk_space";
}

/** A recording is there once it has ended, and has its match once that is in the list. */
const whenRecorded = {
    event: ["tarn:recording-state", "tarn:local-matches-updated"],
    isNews: (said: { status?: string } | undefined) => !said?.status || said.status === "idle",
};

const recorded = source<{ matches: RecordedMatch[] }>({
    ask: "postgame_get_recorded_matches",
    ...whenRecorded,
    retry: ["review_local_worker_busy", "review_user_binding_changed"],
});

/** By the matches' ids. Empty until they are known. */
export const useRecordedMatches = (): ReadonlyMap<number, RecordedMatch> =>
    new Map(usePlayers(recorded).value?.matches.map((match) => [match.gameId, match]));

export interface History {
    /** The latest first. */
    matches: { id: string; startedAt: number | null }[];
    /** There are older ones. */
    limited: boolean;
}
export const history = source<History>({
    ask: "client_live_get_history",
    ...whenRecorded,
    retry: ["history_busy", "history_account_changed"],
});
