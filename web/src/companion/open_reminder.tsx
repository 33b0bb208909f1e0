import { useState } from "preact/hooks";
import * as conditionTexts from "../areas/reminders/condition_texts";
import { withNames } from "../areas/reminders/fill_ins";
import type { Condition, Rule } from "../areas/reminders/reminder_library";
import { useWhen } from "../areas/reminders/when";
import { Button } from "../shared/parts/button";
import type { MissingNumber, ReminderReply } from "../shared/reminder_replies";
import { useTexts } from "../shared/texts";
import * as texts from "./texts";

/** A reminder that isn't made yet: it waits to be saved, or for an answer. */
export type OpenReply = ReminderReply<Rule> & { expiresAtMs: number };

/** Sends an answer, as the main window's talk about reminders does. */
export type Answer = (op: "reminders_confirm" | "reminders_answer", keys: object) => unknown;

/** Saves what the player sees. */
export const save = ({ previewId }: OpenReply, answer: Answer) =>
    answer("reminders_confirm", { previewId, accept: true, confirmPartial: true });

const keyOf = ({ conditionIndex, field }: MissingNumber) => `${conditionIndex}.${field}`;
const withNumber = (conditions: Condition[], { conditionIndex, field }: MissingNumber, value: number) =>
    conditions.map((condition, index) => (index === conditionIndex ? { ...condition, [field]: value } : condition));

/** Numbers that the player hasn't said, one after the other. */
const Numbers = ({ reply, answer }: { reply: OpenReply; answer: Answer }) => {
    const t = useTexts(texts);
    const { units } = useTexts(conditionTexts);
    const when = useWhen();
    const [values, setValues] = useState<Record<string, number>>({});
    const open = reply.missing!.find((each) => !(keyOf(each) in values));
    if (!open) return null;
    const { suggestions } = open;
    if (!suggestions.length) return <p class="scrolls">{t.writeNumber}</p>;
    const rule = reply.pendingRule!;
    const choose = (value: number) => {
        const chosen = { ...values, [keyOf(open)]: value };
        setValues(chosen);
        const isDone = reply.missing!.every((each) => keyOf(each) in chosen);
        if (isDone) void answer("reminders_answer", { clarificationId: reply.clarificationId, values: chosen });
    };
    const asked = { ...rule, conditions: [withNumber(rule.conditions, open, suggestions[0]!)[open.conditionIndex]!] };
    return (
        <>
            <p class="scrolls">
                {t.chooseNumber}
                <span>{when(asked)}</span>
            </p>
            <div class="decision">
                {suggestions.map((value) => (
                    <Button key={value} do={() => choose(value)}>
                        {value}
                        {(units as Record<string, string>)[open.unit] ?? open.unit}
                    </Button>
                ))}
            </div>
        </>
    );
};

export const OpenReminder = ({ reply, answer }: { reply: OpenReply; answer: Answer }) => {
    const t = useTexts(texts);
    const when = useWhen();
    const { preview, previewId, clarificationId, choices, missing } = reply;
    if (preview)
        return (
            <>
                <p class="scrolls">
                    <b>{withNames(preview.rule.text) || preview.rule.name}</b>
                    {(preview.rule.branches ?? [preview.rule]).map((each) => (
                        <span key={each.id}>{when(each)}</span>
                    ))}
                </p>
                <div class="decision">
                    <Button do={() => answer("reminders_confirm", { previewId, accept: false })}>{t.no}</Button>
                    <Button main do={() => save(reply, answer)}>
                        {t.does[reply.templateTrial ? "try" : preview.action]}
                    </Button>
                </div>
            </>
        );
    if (missing?.length) return <Numbers key={clarificationId} reply={reply} answer={answer} />;
    return choices?.length ? (
        <div class="decision choices">
            <Button do={() => answer("reminders_answer", { clarificationId, cancel: true })}>{t.no}</Button>
            {choices.map(({ id, label }) => (
                <Button key={id} do={() => answer("reminders_answer", { clarificationId, choiceId: id })}>
                    {label}
                </Button>
            ))}
        </div>
    ) : null;
};
