import type { Rule } from "../areas/reminders/reminder_library";
import { withMoment } from "../areas/reminders/when";
import { useTexts } from "../shared/texts";
import type { Said } from "./chat_box";
import type { OpenReply } from "./open_reminder";
import * as texts from "./texts";

/** "tarn:companion-command-result": what has come of the player's words. */
export interface CommandResult {
    result: { kind?: string; heardText?: string; message?: string; clarificationId?: string; appliedRule?: Rule } | null;
    pendingPreview: OpenReply | null;
}

/** What the player reads of it, and the reminder that waits for his answer. */
export const shownOf = ({ result, pendingPreview }: CommandResult, when: (rule: Rule) => string) => {
    // Beside what he has said since, the buttons of an older question would seem to belong to that. A preview says what
    // it is about.
    const isAsked = pendingPreview?.preview || pendingPreview?.clarificationId === result?.clarificationId;
    const open = pendingPreview && isAsked ? pendingPreview : null;
    const message = result?.message;
    // What has been understood says more than that it should be checked.
    if (result?.kind === "preview" || open?.missing) return { open, text: undefined };
    return { open, text: message && withMoment(message, result?.appliedRule, when) };
};

/**
 * What stands above a reminder that waits: the words of which it was made, whatever he has said since, and that another
 * one has made room for it, with which its message begins.
 */
export const saidFor = ({ preview, heardText, message }: OpenReply, last?: Said): Said => {
    const { replaced } = useTexts(texts);
    return { own: preview?.sourceText ?? heardText ?? last?.own, text: message?.startsWith(replaced) ? replaced : undefined };
};
