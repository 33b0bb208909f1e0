import { call } from "../../shared/call";
import { source } from "../../shared/source";
import type { Tracks } from "./clip";

/** A few seconds of a match around a reminder. */
export interface Moment {
    id: string;
    game: string;
    date: number; // of its match, in milliseconds since 1970
    atMs: number; // of the match
    kind: "roam" | "cover" | "review" | "other";
    outcome: { kills: number; assists: number; died: boolean; lane: "top" | "mid" | "bot" | null } | null;
    saved: boolean;
    pending: boolean;
    tracks: number;
    url: string | null;
    start: number;
    end: number;
}

export interface Moments {
    scope: string;
    enabled: boolean;
    recording: boolean;
    limit: number;
    items: Moment[];
}

export interface Waiting {
    scope: string;
    item: Moment;
    pack: Tracks;
}

export const ready = "tarn:reminder-clips-ready";

const request = (action: string, more = {}) => ({ payload: { op: "reminder_moments", action, ...more } });
export const askMoments = <T = Moments>(action: string, more = {}) => call<T>("coach_voice_control", request(action, more));

export const moments = source<Moments>({ ask: "coach_voice_control", args: request("list"), event: ready });
