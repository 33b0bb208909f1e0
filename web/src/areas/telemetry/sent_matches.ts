import { apiBase, bootstrap } from "../../shared/bootstrap";
import { call } from "../../shared/call";
import { source } from "../../shared/source";

/** What of the player's matches goes to the service, and what he has said to that. */
export interface SentMatches {
    enabled: boolean;
    /** In the "beta" it is on until he switches it off. */
    channel: string;
    uploadedCount: number;
    pendingCount: number;
    /** He may be asked now whether he wants to take part, and after what. */
    inviteEligible: boolean;
    inviteTrigger: string | null;
}

const command = "runtime_game_telemetry";

/** Takes a quarter of a minute while the service is silent. */
export const sentMatches = source<SentMatches>({ ask: command, args: { request: { action: "state" } } });

export const tell = (request: { action: string; [field: string]: unknown }) => call<SentMatches>(command, { request });

/** Matches go only where nobody can read them on their way. */
export const canBeSent = apiBase?.startsWith("https:") === true;

/** In the beta everybody takes part until he says no. */
export const isAskedFirst = bootstrap?.runtime?.buildChannel === "stable" && canBeSent;

/** He has read a review, so that he may be asked. Home does that if the program finds it a good moment. */
export const tellReviewRead = () => {
    if (isAskedFirst) tell({ action: "inviteEvent", trigger: "review_read" }).catch(() => {}); // nobody signed in
};
