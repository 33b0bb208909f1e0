import type { ComponentChildren } from "preact";
import { useRef, useState } from "preact/hooks";
import { Button, Choice, Choices, Notice, OneOf, Row, Section } from "../../shared/parts";
import { back, useDraft } from "../../shared/router";
import { useTexts } from "../../shared/texts";
import { ConditionWords, NumberWord } from "./condition";
import * as conditionTexts from "./condition_texts";
import { describe, wordsOf } from "./condition_words";
import { firstOf, groups, offered, optionsOf, partsOf } from "./conditions";
import * as texts from "./editor_texts";
import { fillIns, withExamples, withKeys, withNames } from "./fill_ins";
import { useAttempts } from "./refusals";
import { Silence } from "./silence";
import type { Condition, Role, Rule } from "./reminder_library";

const mostConditions = 6;
const longestText = 200;
/** Seconds between two reminders of the same kind, unless the player wants something else. */
export const usualPause = 30;

/** What a reminder says and waits for: its own, or that of one of its situations. */
type Body = Pick<Rule, "text" | "op" | "conditions" | "conditionLogic">;

export const newRule = (text = ""): Rule => ({
    id: crypto.randomUUID(),
    enabled: true,
    text,
    op: "and",
    conditions: [firstOf("at_time")],
    cooldownSec: usualPause,
    delaySec: 0,
});

const Words = ({ body, change }: { body: Body; change: (to: Partial<Body>) => void }) => {
    const t = useTexts(texts);
    const field = useRef<HTMLTextAreaElement>(null);
    const insert = (key: string) => {
        const { selectionStart: from, selectionEnd: to, value } = field.current!;
        change({ text: withKeys(`${value.slice(0, from)}{${key}}${value.slice(to)}`) });
        field.current!.focus();
    };
    const example = withExamples(body.text);
    return (
        <div class="reminder-words">
            <textarea
                ref={field}
                class="field"
                rows={2}
                maxLength={longestText}
                placeholder={t.textHint}
                aria-label={t.text}
                value={withNames(body.text)}
                onInput={(event) => change({ text: withKeys(event.currentTarget.value) })}
            />
            <div>
                <small>{example === body.text ? t.fillInNote : t.example(example)}</small>
                <OneOf button label={t.fillIn} text={t.fillIn} options={fillIns()} change={insert} />
            </div>
        </div>
    );
};

/** Each as it is at first. A search also finds what else can be chosen in a sentence: "dead", "Baron". */
const useOffered = () => {
    const t = useTexts(conditionTexts);
    const sentences = t.sentences as Record<string, string>;
    const option = (form: string) => {
        const slots = partsOf(sentences[form]!).flatMap((part) => ("slot" in part ? part.slot : []));
        const choices = slots.flatMap((slot) => {
            const names = wordsOf(t, slot);
            return optionsOf(form, slot, names).map((value) => names[value]);
        });
        return { value: form, text: describe(t, firstOf(form)), also: choices.join("\n") };
    };
    return groups.flatMap((group) => offered(group).map((form) => ({ ...option(form), group: t.groups[group] })));
};

const When = ({ body, change }: { body: Body; change: (to: Partial<Body>) => void }) => {
    const t = useTexts(texts);
    const options = useOffered();
    const { conditions, conditionLogic, op } = body;
    // A logic of its own counts the conditions by their places.
    const isFixed = !!conditionLogic;
    const set = (index: number, to?: Condition) => change({ conditions: conditions.flatMap((each, at) => (at === index ? (to ?? []) : each)) });
    return (
        <div class="reminder-when">
            {conditions.length > 1 && !isFixed && (
                <Choice label={t.joined} value={op} options={t.joins} change={(next) => change({ op: next })} />
            )}
            <ul>
                {conditions.map((condition, index) => (
                    <li key={index}>
                        <ConditionWords condition={condition} change={(to) => set(index, to)} />
                        {conditions.length > 1 && !isFixed && (
                            <button type="button" class="quiet" aria-label={t.removeCondition} onClick={() => set(index)}>
                                ✕
                            </button>
                        )}
                    </li>
                ))}
            </ul>
            {isFixed ? (
                <small>{t.ownLogic}</small>
            ) : (
                conditions.length < mostConditions && (
                    <OneOf button label={t.addCondition} text={t.addCondition} options={options} change={(form) => change({ conditions: [...conditions, firstOf(form)] })} />
                )
            )}
        </div>
    );
};

const deliveryOf = ({ speak, showText }: Rule) => (speak !== false ? "spoken" : showText ? "shown" : "silent");
const deliveries = {
    spoken: { speak: true, showText: undefined },
    shown: { speak: false, showText: true },
    silent: { speak: false, showText: false },
};

const How = ({ rule, change }: { rule: Rule; change: (to: Partial<Rule>) => void }) => {
    const t = useTexts(texts);
    const delivery = deliveryOf(rule);
    const roles = rule.roles ?? [];
    const turn = (role: Role, on: boolean) => {
        const next = on ? [...roles, role] : roles.filter((each) => each !== role);
        change({ roles: next.length ? next : undefined });
    };
    const light = (color: "none" | "red" | "yellow" | "green") => change({ light: color === "none" ? undefined : { ...rule.light, color } });
    const sound = (next: "none" | NonNullable<Rule["sound"]>) => change({ sound: next === "none" ? undefined : next });
    return (
        <>
            <Row group label={t.delivery} note={t.deliveryNotes[delivery]}>
                <Choice label={t.delivery} value={delivery} options={t.deliveries} change={(next) => change(deliveries[next])} />
            </Row>
            <Row group label={t.sound}>
                <Choice label={t.sound} value={rule.sound ?? "none"} options={t.sounds} change={sound} />
            </Row>
            <Row group label={t.light}>
                <Choice label={t.light} value={rule.light?.color ?? "none"} options={t.lights} change={light} />
            </Row>
            <Row group label={t.pause} note={t.pauseNote}>
                <NumberWord label={t.pause} value={rule.cooldownSec} min={0} max={3600} unit={t.seconds} change={(cooldownSec) => change({ cooldownSec })} />
            </Row>
            <Row group label={t.delay}>
                <NumberWord label={t.delay} value={rule.delaySec ?? 0} min={0} max={600} unit={t.seconds} change={(delaySec) => change({ delaySec })} />
            </Row>
            <Row group label={t.most} note={t.mostNote}>
                <Choice
                    label={t.most}
                    value={rule.maxPerGame ? "some" : "any"}
                    options={t.mosts}
                    change={(next) => change({ maxPerGame: next === "some" ? 1 : undefined })}
                />
                {rule.maxPerGame && (
                    <NumberWord label={t.most} value={rule.maxPerGame} min={1} max={20} unit={t.times} change={(maxPerGame) => change({ maxPerGame })} />
                )}
            </Row>
            <Row group label={t.roles} note={t.rolesNote}>
                <Choices label={t.roles} options={t.roleNames} chosen={(role) => roles.includes(role)} change={turn} />
            </Row>
        </>
    );
};

// Members that are undefined would come back as null.
const clean = <T extends object>(record: T) => JSON.parse(JSON.stringify(record)) as T;

/** All that can be chosen for a reminder. */
export const Fields = ({ rule, change }: { rule: Rule; change: (to: Rule) => void }) => {
    const t = useTexts(texts);
    const set = (to: Partial<Rule>) => change(clean({ ...rule, ...to }));
    const setBranch = (index: number, to: Partial<Body>) =>
        set({ branches: rule.branches!.map((branch, at) => (at === index ? { ...branch, ...to } : branch)) });
    return (
        <>
            <input
                class="field"
                maxLength={120}
                placeholder={t.nameHint}
                aria-label={t.name}
                value={rule.name ?? ""}
                onInput={(event) => set({ name: event.currentTarget.value || undefined })}
            />
            {rule.branches ? (
                rule.branches.map((branch, index) => (
                    <Section key={branch.id} title={t.situation(index + 1)}>
                        <Words body={branch} change={(to) => setBranch(index, to)} />
                        <When body={branch} change={(to) => setBranch(index, to)} />
                    </Section>
                ))
            ) : (
                <>
                    <Section title={t.text}>
                        <Words body={rule} change={set} />
                    </Section>
                    <Section title={t.when}>
                        <When body={rule} change={set} />
                        <Silence rule={rule} />
                    </Section>
                    <Section title={t.how}>
                        <How rule={rule} change={set} />
                    </Section>
                </>
            )}
        </>
    );
};

/** What the player has written of a reminder waits for him under this name until he saves it. */
export const draftOf = (ruleId: string) => `reminder ${ruleId}`;

/** Writes a reminder. `save` is told what has become of it; `children` stand below and see it as it is now. */
export const Editor = (props: {
    rule: Rule;
    /** Made by `draftOf`. */
    draft: string;
    save: (rule: Rule) => Promise<unknown>;
    leave?: () => unknown;
    children?: (draft: Rule) => ComponentChildren;
}) => {
    const { rule, save } = props;
    const t = useTexts(texts);
    const { text, write, isChanged, done } = useDraft(props.draft, JSON.stringify(rule));
    const [hasWaited] = useState(isChanged);
    const { attempt, busy, notice } = useAttempts();
    const draft = JSON.parse(text) as Rule;
    const leave = () => {
        done();
        if (props.leave) props.leave();
        else back("/reminders");
    };
    const finish = () => attempt(() => save(draft).then(leave));
    return (
        <form class="reminder-editor" onSubmit={(event) => event.preventDefault()}>
            {notice}
            {hasWaited && isChanged && <Notice tone="warning" text={t.notSaved} />}
            <Fields rule={draft} change={(to) => write(JSON.stringify(to))} />
            {props.children?.(draft)}
            <menu>
                <Button main disabled={busy} do={finish}>
                    {t.save}
                </Button>
                <Button do={leave}>{t.cancel}</Button>
                {isChanged && <small>{t.notSaved}</small>}
            </menu>
        </form>
    );
};
