import type { zh } from "./texts";

// What the program knows of the League client, as far as this page shows it.
export interface Diagnostic {
    status?: string;
    currentSummoner?: { gameName?: string; tagLine?: string; displayName?: string } | null;
}

export interface ConnectionState {
    mood: "waiting" | "partial" | "ready";
    title: string;
    note: string;
    /** For the window's bar. */
    short: string;
    /** What the player can do about it, and where. */
    action?: { text: string; address: string };
}

const playerName = ({ currentSummoner }: Diagnostic): string => {
    const { gameName, tagLine, displayName } = currentSummoner ?? {};
    return gameName ? gameName + (tagLine ? ` #${tagLine}` : "") : (displayName ?? "");
};

const states = {
    account_not_ready: "noAccount",
    transport_unavailable: "noAnswer",
    ambiguous_client: "several",
    selection_required: "gone",
    not_detected: "waiting",
    waiting: "waiting",
} as const;

export const connectionState = (diagnostic: Diagnostic | null, t: typeof zh): ConnectionState => {
    const status = diagnostic?.status ?? "";
    if (status === "ready") {
        const name = playerName(diagnostic!);
        return { mood: "ready", title: name || t.connected, note: t.connectedNote, short: name || t.connectedShort };
    }
    const state = Object.hasOwn(states, status) ? states[status as keyof typeof states] : "unknown";
    const mood = state === "waiting" || state === "unknown" ? "waiting" : "partial";
    const action = state === "several" || state === "gone" ? { text: t.choose, address: "/settings/client" } : undefined;
    return { mood, title: t[state], note: t[`${state}Note`], short: t[`${state}Short`], action };
};

/** Comes before all that the League client could need: without a player the coach says nothing. */
export const signedOut = (t: typeof zh): ConnectionState => ({
    mood: "partial",
    title: t.signedOut,
    note: t.signedOutNote,
    short: "",
    action: { text: t.signIn, address: "/settings/account" },
});
