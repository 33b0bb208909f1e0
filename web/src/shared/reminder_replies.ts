import type { Failure } from "./call";

// What the program says to words about reminders, typed or spoken, and how a sentence is read that it can't read itself.

export interface MissingNumber {
    conditionIndex: number;
    field: string;
    unit: string;
    min: number;
    max: number;
    suggestions: number[];
}

/** `Rule` is what the page knows of a reminder. `message` is in the player's language. */
export interface ReminderReply<Rule = object> {
    /** False for words about something else. */
    handled: boolean;
    kind?:
        | "preview"
        | "clarify"
        | "saved"
        | "cancelled"
        | "unchanged"
        | "expired"
        | "conflict"
        | "unsupported"
        | "empty"
        | "not_reminder"
        | "parse_needed"
        | "parse_ticket"
        | "parse_pending";
    message?: string;
    /** The words that it answers. */
    heardText?: string;
    /** Until when it can be confirmed or answered. */
    expiresAtMs?: number;

    /** What still waits for his answer beside this one. */
    pendingDialogue?: ReminderReply<Rule>;

    /** With "preview". */
    previewId?: string;
    /** It is for this match alone, and isn't saved. */
    templateTrial?: boolean;
    preview?: {
        action: "create" | "update" | "delete";
        /** The sentence that it was made of. */
        sourceText?: string;
        rule: Rule & { unsupportedBranches?: { id: string; sourceText: string; reason: string }[] };
        requiresTimingConfirmation?: boolean;
        notes?: string[];
    };
    /** With "clarify", where an answer is waited for. */
    clarificationId?: string;
    choices?: { id: string; label: string }[];
    missing?: MissingNumber[];
    pendingRule?: Rule;

    /** With "parse_ticket": what "reminders_parse_ask" reads. */
    ticket?: string;
}

/** Nobody knows yet what comes of it. */
export const isBeingRead = ({ kind }: { kind?: string }) => kind === "parse_needed" || kind === "parse_ticket";

export type AskAboutReminders = <T>(op: string, payload: object) => Promise<T>;

interface Reading {
    source?: "voice";
    /** What he says next then takes its place, whatever it is. */
    overheard?: boolean;
    /** Nobody knows whether it is about a reminder: what the service doesn't read is left alone. */
    isDoubtful?: boolean;
    /** Told when the service didn't help, with the code of the reason where there is one. */
    away?: (code?: string) => void;
}

/** Has the service read a sentence. Without it the program does what it can. */
export const readSentence = async <R>(ask: AskAboutReminders, text: string, { source, overheard, isDoubtful, away }: Reading = {}) => {
    const begun = await ask<ReminderReply<R>>("reminders_parse_begin", { text, source, overheard });
    if (begun.kind !== "parse_ticket") return begun;
    const { ticket } = begun;
    let trouble: string | undefined;
    const spec = await ask<object>("reminders_parse_ask", { ticket }).catch(({ code }: Failure) => void (trouble = code));
    if (!spec) away?.(trouble);
    if (!spec && isDoubtful) return { handled: false } as ReminderReply<R>;
    return ask<ReminderReply<R>>("reminders_parse_preview", { ticket, source, ...(spec ? { spec } : { parseFailed: true }) });
};
