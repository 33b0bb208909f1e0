import type { Rule } from "../areas/reminders/reminder_library";
import { withMoment } from "../areas/reminders/when";
import type { OpenReply } from "./open_reminder";

/** "tarn:companion-command-result": what has come of the player's words. */
export interface CommandResult {
    result: { kind?: string; heardText?: string; message?: string; previewId?: string; clarificationId?: string; appliedRule?: Rule } | null;
    pendingPreview: OpenReply | null;
}
const idOf = ({ previewId, clarificationId }: { previewId?: string; clarificationId?: string }) => previewId ?? clarificationId;

/** What the player reads of it, and the reminder that waits for his answer. */
export const shownOf = ({ result, pendingPreview }: CommandResult, when: (rule: Rule) => string) => {
    // Beside what he has said since, the buttons of an older question would seem to belong to that.
    const open = pendingPreview && idOf(pendingPreview) === idOf(result ?? {}) ? pendingPreview : null;
    const message = result?.message;
    // What has been understood says more than that it should be checked.
    if (result?.kind === "preview" || open?.missing) return { open, text: undefined };
    return { open, text: message && withMoment(message, result?.appliedRule, when) };
};
