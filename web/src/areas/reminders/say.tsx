import { useLayoutEffect, useMemo, useRef, useState } from "preact/hooks";
import { call, type Failure } from "../../shared/call";
import { steadyNow } from "../../shared/clock";
import { hearingTrouble } from "../../shared/hearing_trouble";
import { chosenMicrophone } from "../../shared/microphones";
import { Button, Notice } from "../../shared/parts";
import type { MissingNumber } from "../../shared/reminder_replies";
import { open, useDraft } from "../../shared/router";
import { type Hearing, Talk } from "../../shared/talk";
import { currentLocale, useTexts } from "../../shared/texts";
import { Tip } from "../../shared/tips";
import { NumberWord } from "./condition";
import * as conditionTexts from "./condition_texts";
import { Fields, usualPause } from "./editor";
import type { Rule } from "./reminder_library";
import type { ReminderTalk, Reply } from "./reminder_talk";
import { withNames } from "./fill_ins";
import * as texts from "./say_texts";
import { useWhen } from "./when";

const hurriesFrom = 30; // seconds

const TimeLeft = ({ until }: { until: number }) => {
    const t = useTexts(texts);
    const [now, setNow] = useState(steadyNow);
    useLayoutEffect(() => {
        const timer = setInterval(() => setNow(steadyNow()), 1000);
        return () => clearInterval(timer);
    }, []);
    const left = Math.max(0, Math.ceil((until - now) / 1000));
    return left > hurriesFrom ? null : <small>{t.left(left)}</small>;
};

/** What the program has understood, in words. */
const Understood = ({ rule }: { rule: Rule }) => {
    const t = useTexts(texts);
    const when = useWhen();
    const timing = [
        rule.cooldownSec > 0 && rule.cooldownSec !== usualPause && t.pause(rule.cooldownSec),
        rule.sessionOnly && t.forMatch,
    ];
    return (
        <div class="understood">
            <b>{withNames(rule.text) || rule.name}</b>
            <span>{when(rule)}</span>
            <small>{timing.filter(Boolean).join(" · ")}</small>
        </div>
    );
};

const Preview = ({ talk, reply }: { talk: ReminderTalk; reply: Reply }) => {
    const t = useTexts(texts);
    const { action, rule, notes } = reply.preview!;
    const [edited, edit] = useState<Rule>();
    const canEdit = action === "create" && !edited && !reply.templateTrial;
    return (
        <>
            {edited ? (
                <div class="reminder-editor">
                    <Fields rule={edited} change={edit} />
                </div>
            ) : (
                (rule.branches ?? [rule]).map((each) => <Understood key={each.id} rule={each} />)
            )}
            {!!rule.unsupportedBranches?.length && (
                <>
                    <p>{t.notPart}</p>
                    <ul>
                        {rule.unsupportedBranches.map(({ id, sourceText, reason }) => (
                            <li key={id}>
                                {sourceText} <small>{reason}</small>
                            </li>
                        ))}
                    </ul>
                </>
            )}
            {notes && <small>{[t.notes, ...notes].join(" ")}</small>}
            <menu>
                <Button main disabled={talk.busy} do={() => talk.save(edited)}>
                    {t.actions[reply.templateTrial ? "try" : action]}
                </Button>
                {canEdit && <Button do={() => edit(rule)}>{t.edit}</Button>}
                <Button do={talk.cancel}>{t.cancel}</Button>
                <TimeLeft until={reply.expiresAtMs!} />
            </menu>
        </>
    );
};

const keyOf = ({ conditionIndex, field }: MissingNumber) => `${conditionIndex}.${field}`;

/** Numbers that the player hasn't said: the usual ones are there to choose from. */
const Numbers = ({ talk, missing, rule }: { talk: ReminderTalk; missing: MissingNumber[]; rule: Rule }) => {
    const t = useTexts(texts);
    const { units } = useTexts(conditionTexts);
    const when = useWhen();
    const [values, setValues] = useState(() => Object.fromEntries(missing.map((each) => [keyOf(each), each.suggestions[0] ?? each.min])));
    const conditions = rule.conditions.map((condition, index) => {
        const own = missing.filter(({ conditionIndex }) => conditionIndex === index);
        return { ...condition, ...Object.fromEntries(own.map((each) => [each.field, values[keyOf(each)]])) };
    });
    return (
        <>
            <span>{when({ ...rule, conditions })}</span>
            {missing.map((each) => {
                const key = keyOf(each);
                const set = (value: number) => setValues({ ...values, [key]: value });
                const unit = (units as Record<string, string>)[each.unit] ?? each.unit;
                return (
                    <div key={key} class="missing-number">
                        <NumberWord label={when({ ...rule, conditions })} value={values[key]!} min={each.min} max={each.max} unit={unit} change={set} />
                        {each.suggestions.filter((value) => value !== values[key]).map((value) => (
                            <Button key={value} do={() => set(value)}>
                                {value}
                                {unit}
                            </Button>
                        ))}
                    </div>
                );
            })}
            <menu>
                <Button main disabled={talk.busy} do={() => talk.answer({ values })}>
                    {t.go}
                </Button>
                <Button do={talk.cancel}>{t.cancel}</Button>
            </menu>
        </>
    );
};

const Question = ({ talk, reply }: { talk: ReminderTalk; reply: Reply }) => {
    const t = useTexts(texts);
    const [text, write] = useState("");
    if (reply.missing?.length) return <Numbers key={reply.clarificationId} talk={talk} missing={reply.missing} rule={reply.pendingRule!} />;
    const answer = () => text.trim() && talk.answer({ text });
    return (
        <menu>
            {reply.choices?.length ? (
                reply.choices.map(({ id, label }) => (
                    <Button key={id} disabled={talk.busy} do={() => talk.answer({ choiceId: id })}>
                        {label}
                    </Button>
                ))
            ) : (
                <>
                    <input
                        class="field"
                        aria-label={t.answer}
                        maxLength={1200}
                        value={text}
                        onInput={(event) => write(event.currentTarget.value)}
                        onKeyDown={(event) => event.key === "Enter" && void answer()}
                    />
                    <Button main disabled={talk.busy || !text.trim()} do={answer}>
                        {t.answer}
                    </Button>
                </>
            )}
            <Button do={talk.cancel}>{t.cancel}</Button>
        </menu>
    );
};

/** What the program has answered, and what can be said to that. `write` opens the editor for what it can't read. */
export const Dialogue = ({ talk, write }: { talk: ReminderTalk; write?: () => void }) => {
    const t = useTexts(texts);
    const { reply, away, notice } = talk;
    if (!reply || reply.kind === "cancelled") return notice ?? null; // which he has just done himself
    const isDone = reply.kind === "saved" || reply.kind === "unchanged";
    const message = reply.kind === "expired" && !reply.message ? t.expired : reply.message || t.notUnderstood;
    const why = away === "signedOut" ? t.troubles.auth_required : t.away;
    if (!talk.isOpen)
        return (
            <>
                {notice}
                <Notice
                    tone={isDone ? "info" : "warning"}
                    text={away && !isDone ? `${message} ${why}` : message}
                    action={isDone || !write ? undefined : { text: t.write, do: write }}
                    dismiss={talk.forget}
                />
            </>
        );
    return (
        <div class="reminder-talk">
            {notice}
            {reply.preview ? (
                <Preview key={reply.previewId} talk={talk} reply={reply} />
            ) : (
                <>
                    <p>{message}</p>
                    <Question key={reply.clarificationId} talk={talk} reply={reply} />
                </>
            )}
        </div>
    );
};

/** Writes down what the player says. During a match the overlay has the microphone. */
const Microphone = ({ take }: { take: (text: string) => void }) => {
    const t = useTexts(texts);
    const [hearing, show] = useState<Hearing>(null);
    const [trouble, setTrouble] = useState<string>();
    const latest = useRef(take);
    latest.current = take;
    const language = () => (currentLocale() === "en-US" ? "en" : "zh");
    const talk = useMemo(() => {
        const talk: Talk = new Talk({
            ask: <T,>(command: string, args: object) =>
                call<T>(command, args as Record<string, unknown>).catch((failure) => {
                    // Nobody holds a key here: what didn't begin is over, and he reads why.
                    if (command === "companion_voice_capture_start") void talk.hold({ down: false, reason: "released" });
                    throw failure;
                }),
            take: async ({ text }) => (latest.current(text), true),
            now: steadyNow,
            listens: () => false,
            microphone: chosenMicrophone,
            sleep: (ms) => new Promise((resolve) => setTimeout(resolve, ms)),
            fail: ({ code }) => setTrouble(code),
            language, show,
        });
        return talk;
    }, []);
    useLayoutEffect(() => () => void talk.hold({ down: false, reason: "left" }), []);
    const wordsFor = (code: string) => (t.troubles as Partial<Record<string, string>>)[hearingTrouble(code)] ?? t.notHeard;
    const press = async () => {
        setTrouble(undefined);
        if (hearing) return talk.hold({ down: false, reason: "released" });
        const { state } = await call<{ state: string }>("companion_local_asr_get_status", { language: language() });
        if (state !== "ready") return open("/settings/voice-input");
        return talk.hold({ down: true, reason: "pressed" });
    };
    return (
        <>
            <Button disabled={hearing === "reads"} do={() => press().catch(({ code }: Failure) => setTrouble(code))}>
                {hearing ? t.stop : t.speak}
            </Button>
            {trouble !== undefined && <Notice tone="warning" text={wordsFor(trouble)} dismiss={() => setTrouble(undefined)} />}
        </>
    );
};

/** Makes a reminder of one sentence. */
export const Say = ({ talk, plan, inMatch }: { talk: ReminderTalk; plan?: string; inMatch: boolean }) => {
    const t = useTexts(texts);
    const { text, write, done } = useDraft("reminder sentence");
    const { kind } = talk.reply ?? {};
    const say = () => text.trim() && talk.say(text);
    useLayoutEffect(() => {
        if (kind !== "saved") return;
        write("");
        done();
    }, [kind]);
    return (
        <div class="say-reminder">
            <Tip name="reminders" text={t.tip} />
            <label>
                {t.ask}
                <textarea
                    class="field"
                    rows={2}
                    maxLength={1200}
                    placeholder={t.example}
                    value={text}
                    onInput={(event) => write(event.currentTarget.value)}
                    onKeyDown={(event) => event.key === "Enter" && !event.shiftKey && (event.preventDefault(), void say())}
                />
            </label>
            <menu>
                <Button main={!talk.isOpen} disabled={talk.busy || !text.trim()} do={say}>
                    {talk.busy ? t.reading : t.make}
                </Button>
                {!inMatch && <Microphone take={write} />}
            </menu>
            <Dialogue talk={talk} write={() => open(`/reminders?${plan ? `plan=${plan}&` : ""}edit=new&text=${encodeURIComponent(text.slice(0, 200))}`)} />
        </div>
    );
};
