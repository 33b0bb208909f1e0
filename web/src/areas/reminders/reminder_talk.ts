import { useLayoutEffect, useState } from "preact/hooks";
import { answerOf } from "../../shared/answer";
import { call } from "../../shared/call";
import { withSteadyEnd } from "../../shared/clock";
import { meaningOf } from "../../shared/errors";
import { useEnd } from "../../shared/hooks";
import { type AskAboutReminders, readSentence, type ReminderReply } from "../../shared/reminder_replies";
import { useTexts } from "../../shared/texts";
import * as libraryTexts from "./library_texts";
import { ownPlan } from "./plans";
import { useAttempts } from "./refusals";
import { type Deck, library, type Rule } from "./reminder_library";

export type Reply = ReminderReply<Rule>;

const ask: AskAboutReminders = <T>(op: string, payload: object) =>
    call<T>("coach_voice_control", { payload: { op, ...payload } }).catch((failure) => answerOf(failure) as T);

/** Nothing comes of these any more. */
const hasEnded = ({ previewId, clarificationId }: Reply) => !previewId && !clarificationId;

/**
 * The talk in which a reminder is made of the player's words: what the program has answered last, and what he can say to
 * it. What is new goes into this plan, or into his own one.
 */
export const useReminderTalk = (deck?: Deck, saved?: () => unknown) => {
    const { ownPlanName } = useTexts(libraryTexts);
    const { attempt, busy, notice } = useAttempts();
    const [reply, setReply] = useState<Reply>();
    const [away, setAway] = useState<string>(); // why the service, which understands more than the program, didn't help
    const [target, setTarget] = useState<string>();

    const talk = (doing: () => Promise<Reply>) =>
        attempt(async () => {
            setAway(undefined);
            // Before anything else: a plan that is switched on later would end what is open then.
            if (!deck && !target) setTarget(await ownPlan(ownPlanName));
            const told = await doing();
            const next = { ...withSteadyEnd(told), pendingDialogue: told.pendingDialogue && withSteadyEnd(told.pendingDialogue) };
            setReply(next);
            if (next.kind === "saved") {
                await library.again(); // what follows must know of it
                await saved?.();
            }
            return next;
        });
    const read = (text: string) => readSentence<Rule>(ask, text, { away: (code = "") => setAway(meaningOf(code)) });
    /** The program knows some sentences itself; the others are read by the service. */
    const orRead = async (text: string, answer: Promise<Reply>) => {
        const first = await answer;
        return first.kind === "parse_needed" || !first.handled ? read(text) : first;
    };

    // What was open when the page was left or drawn anew
    useLayoutEffect(() => {
        void ask<{ pendingPreview?: Reply } | null>("command_state", {}).then(
            (state) => {
                const pending = state?.pendingPreview && withSteadyEnd(state.pendingPreview);
                if (pending) setReply((known) => known ?? pending);
            },
            () => {},
        );
    }, []);
    const isOpen = reply && !hasEnded(reply);
    useEnd(isOpen ? reply.expiresAtMs : undefined, () => setReply({ handled: true, kind: "expired" }));

    return {
        reply, away, busy, notice, isOpen,
        say: (text: string) => talk(() => orRead(text, ask<Reply>("reminders_command", { text }))),
        begin: (op: "reminders_template" | "reminders_recover", keys: object) => talk(() => ask<Reply>(op, keys)),
        answer: (keys: { choiceId: string } | { values: Record<string, number> } | { text: string }) =>
            talk(() => {
                const answered = ask<Reply>("reminders_answer", { clarificationId: reply!.clarificationId, ...keys });
                return "text" in keys ? orRead(keys.text, answered) : answered;
            }),
        save: (edited?: Rule) =>
            talk(() => {
                const { action, rule } = reply!.preview!;
                const isNew = action === "create" && !rule.sessionOnly;
                return ask<Reply>("reminders_confirm", {
                    previewId: reply!.previewId,
                    accept: true,
                    confirmPartial: true, // what isn't part of it stands on the page
                    ...(edited && { editedRule: edited }),
                    ...(isNew && {
                        destinationDeckId: deck?.id ?? target ?? null,
                        expectedLibraryRevision: library.known.value?.library.revision,
                    }),
                });
            }),
        cancel: () =>
            talk(() =>
                reply!.previewId
                    ? ask<Reply>("reminders_confirm", { previewId: reply!.previewId, accept: false })
                    : ask<Reply>("reminders_answer", { clarificationId: reply!.clarificationId, cancel: true }),
            ),
        forget: () => setReply(reply?.pendingDialogue),
    };
};
export type ReminderTalk = ReturnType<typeof useReminderTalk>;
