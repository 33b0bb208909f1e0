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
    /** Until when it can be confirmed or answered. */
    expiresAtMs?: number;

    /** With "preview". */
    previewId?: string;
    preview?: {
        action: "create" | "update" | "delete";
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

export type AskAboutReminders = <T>(op: string, payload: object) => Promise<T>;

/** Has the service read a sentence. Without it the program does what it can; `away` is told then. */
export const readSentence = async <R>(ask: AskAboutReminders, text: string, from: { source?: "voice" } = {}, away = () => {}) => {
    const begun = await ask<ReminderReply<R>>("reminders_parse_begin", { text, ...from });
    if (begun.kind !== "parse_ticket") return begun;
    const { ticket } = begun;
    const read = await ask<object>("reminders_parse_ask", { ticket }).then(
        (reading) => ({ spec: reading }),
        () => (away(), { parseFailed: true }),
    );
    return ask<ReminderReply<R>>("reminders_parse_preview", { ticket, ...read, ...from });
};
