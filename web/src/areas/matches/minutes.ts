import { call } from "../../shared/call";
import { sources } from "../../shared/source";

export interface Interval {
    start_ms: number;
    end_ms: number;
}

/** How a player stood at a moment of the match. */
export interface PlayerState {
    /** "self:ahri:3": whose he is, his champion, and his place among the players. */
    player_ref: string;
    champion?: string | null;
    level?: number | null;
    scores?: Partial<Record<"kills" | "deaths" | "assists", number | null>>;
    items?: { item_id: number; count: number }[];
}
/** A great monster or a building that fell shortly before a state. */
export interface Taken {
    event_id: number | null;
    event_name: string;
    event_time_ms: number;
    actor_ref?: string | null;
    taken_by?: "team" | "opponent" | null;
    dragon_type?: string | null;
}
export interface MatchState {
    self_state?: { level?: number | null; current_gold?: number | null; health_ratio?: number | null } | null;
    players?: PlayerState[];
    taken?: Taken[];
}

/** What changed in a minute, and where nothing was recorded. */
export interface Minute extends Interval {
    source_counts?: Partial<Record<string, number>>;
    first_state?: MatchState;
    last_state?: MatchState;
    missing_intervals?: Interval[] | null;
}

export interface Evidence<T> {
    game_time_ms: number;
    data: T;
}

/** An unbroken stretch of the match in its video; all are seconds. */
export interface ShownStretch {
    clockSegments: { startSec: number; endSec: number; mediaStartSec: number; mediaEndSec: number }[];
}

interface Answer<T> {
    evidence: Evidence<T>[];
    coverage: { truncated: boolean };
    /** Codes of what the recordings can't tell. */
    unknowns: string[];
}
export interface Film {
    url: string;
    durationSec: number;
    alignedWindows: ShownStretch[];
}
export interface RecordedMatchVideo {
    /** Null where none was recorded, and after it was cleaned up. */
    wholeRecording: Omit<Film, "alignedWindows"> | null;
    alignedWindows: ShownStretch[];
    /** Of a match that was filmed on after a crash. */
    earlierRecordings?: Film[];
}

/** What was filmed of a match, in its order. */
export const filmsOf = ({ earlierRecordings = [], wholeRecording, alignedWindows }: RecordedMatchVideo): Film[] =>
    wholeRecording ? [...earlierRecordings, { ...wholeRecording, alignedWindows }] : earlierRecordings;

const question = (id: string, kind: string, { start_ms: startMs, end_ms: endMs }: Interval) => ({
    payload: { gameId: Number(id), kind, startMs, endMs },
});
const ask = "client_live_get_history_window";
const retry = ["history_busy", "history_account_changed"];

/** A whole match with its video. */
export const recordedMatch = sources<string, Answer<Minute> & RecordedMatchVideo>((id) => ({
    ask,
    args: question(id, "overview", { start_ms: 0, end_ms: 86_400_000 }),
    event: "tarn:recording-state",
    isNews: (said: { status?: string } | undefined) => said?.status === "idle",
    retry,
}));

/** What the coach decided or said: `event_kind` tells which of the members there are. */
export interface Decision {
    event_kind?: string;
    delivery_status?: string;
    value?: {
        status?: { tone?: string; label?: string };
        /** Of a reminder that rang. */
        ruleId?: string;
        logicalRuleId?: string;
        guidance?: { text?: string };
        questRuntimeState?: { tasks?: { task_id: string; progress?: { completed?: boolean } }[] };
    };
}
export interface Note {
    text?: string;
    message?: string;
    /** The coach thought so, and kept it to himself. */
    displayed?: false;
}

// Of more than can be told at once, each half is asked for by itself.
const all = async <T>(id: string, kind: string, when: Interval): Promise<Evidence<T>[]> => {
    const { evidence, coverage } = await call<Answer<T>>(ask, question(id, kind, when));
    if (!coverage.truncated || when.end_ms - when.start_ms < 2000) return evidence;
    const middle = Math.floor((when.start_ms + when.end_ms) / 2);
    return [...(await all<T>(id, kind, { ...when, end_ms: middle })), ...(await all<T>(id, kind, { ...when, start_ms: middle + 1 }))];
};

// The state before the minute tells what was new when it began, and the one after it what fell in its last seconds.
const besideMs = 6000;

export interface KnownMinute {
    start_ms: number;
    states: Evidence<MatchState>[];
    decisions: Evidence<Decision>[];
    notes: Evidence<Note>[];
}

/** All that is known of one minute, by the match and the minute: "7001 12". */
export const minuteOf = sources<string, KnownMinute>((key) => ({
    ask: async () => {
        const [id = "", minute] = key.split(" ");
        const start_ms = Number(minute) * 60_000;
        const when = { start_ms, end_ms: start_ms + 59_999 };
        const [states, decisions, notes] = await Promise.all([
            all<MatchState>(id, "state_window", { start_ms: Math.max(0, start_ms - besideMs), end_ms: when.end_ms + besideMs }),
            all<Decision>(id, "events", when),
            all<Note>(id, "coach_notes", when),
        ]);
        return { start_ms, states, decisions, notes };
    },
    retry,
}));
