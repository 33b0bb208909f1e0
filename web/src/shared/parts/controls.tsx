import type { ComponentChildren } from "preact";
import { createContext } from "preact";
import { useContext, useState } from "preact/hooks";
import { Failure } from "../call";
import { whyNotSaved, wordsFor } from "../errors";
import { inOtherLanguage, useTexts } from "../texts";
import { type Action, Button } from "./button";
import * as texts from "./texts";

/**
 * What the player searches the settings for, in small letters; empty while he doesn't. `meant` are labels, in Chinese, that
 * players call so.
 */
export const SearchContext = createContext<{ search: string; meant: readonly string[] }>({ search: "", meant: [] });
/** The name of the group that rows stand in. */
export const GroupContext = createContext("");

const matches = ({ search, meant }: { search: string; meant: readonly string[] }, ...said: (string | undefined)[]) =>
    !search ||
    said.some((text = "") => [text, inOtherLanguage(text)].some((each) => each.toLowerCase().includes(search) || meant.includes(each)));

/**
 * A setting. While the player searches, it shows only if its label, its note or its group has the word, in either
 * language. A click on the label is one on the control; a control of several buttons (`group`) is no part of its label.
 * `failed` is why the setting wasn't saved, or says it; `done` stands in the note's place. A `tall` control is below the label.
 */
export const Row = (props: {
    label: string;
    note?: string;
    done?: string;
    failed?: Failure | string | false;
    group?: boolean;
    tall?: boolean;
    children: ComponentChildren;
}) => {
    const t = useTexts(texts);
    const search = useContext(SearchContext);
    const group = useContext(GroupContext);
    if (!matches(search, props.label, props.note, group)) return null;
    const note = props.done ?? props.note;
    const Tag = props.group ? "div" : "label";
    return (
        <Tag class={props.tall ? "row tall" : "row"}>
            <span>
                {props.label}
                {props.failed ? (
                    <small class="failed">{props.failed instanceof Failure ? whyNotSaved(props.failed, t.notSaved) : props.failed}</small>
                ) : (
                    note && <small>{note}</small>
                )}
            </span>
            {props.children}
        </Tag>
    );
};

/**
 * Something that the player does once. `do` gives the sentence that says what has come of it, or nothing if he changed
 * his mind; `errors` are the row's own sentences for codes.
 */
export const ActionRow = (props: {
    label: string;
    note?: string;
    action: { text: string; do: () => Promise<string | undefined> };
    errors?: Partial<Record<string, string>>;
}) => {
    const [busy, setBusy] = useState(false);
    const [outcome, setOutcome] = useState<string | Failure>();
    const begin = () => {
        setBusy(true);
        props.action
            .do()
            .then((done) => done && setOutcome(done), setOutcome)
            .finally(() => setBusy(false));
    };
    const told = typeof outcome === "object" ? { failed: wordsFor(outcome, props.errors) } : { done: outcome };
    return (
        <Row group label={props.label} note={props.note} {...told}>
            <Button disabled={busy} do={begin}>
                {props.action.text}
            </Button>
        </Row>
    );
};

/** `label` is for one that isn't alone in its row. */
export const Switch = (props: { on: boolean; label?: string; change: (on: boolean) => void }) => (
    <input
        type="checkbox"
        role="switch"
        class="switch"
        aria-label={props.label}
        checked={props.on}
        onChange={(event) => props.change(event.currentTarget.checked)}
    />
);

export const Choice = <T extends string>(props: { label: string; value?: T; options: Record<T, string>; change: (value: T) => void }) => (
    <div class="choice" role="radiogroup" aria-label={props.label}>
        {(Object.entries(props.options) as [T, string][]).map(([value, text]) => (
            <button type="button" role="radio" aria-checked={value === props.value} onClick={() => props.change(value)}>
                {text}
            </button>
        ))}
    </div>
);

/** One of several that need a line each, with a note on each and what can be done with it. Below, what adds another one. */
export const LongChoice = (props: {
    label: string;
    value: string;
    options: readonly { value: string; text: string; note?: string; picture?: ComponentChildren; actions?: readonly (Action & { busy?: boolean })[] }[];
    change: (value: string) => void;
    other?: Action;
}) => (
    <div class="long-choice" role="radiogroup" aria-label={props.label}>
        {props.options.map(({ value, text, note, picture, actions }) => (
            <div key={value}>
                <button type="button" role="radio" aria-checked={value === props.value} onClick={() => props.change(value)}>
                    {picture}
                    <span>{text}</span>
                    {note && <small>{note}</small>}
                </button>
                {actions?.map((action) => (
                    <button type="button" class="quiet" aria-label={`${action.text}: ${text}`} disabled={action.busy} onClick={() => void action.do()}>
                        {action.text}
                    </button>
                ))}
            </div>
        ))}
        {props.other && <Button do={props.other.do}>{props.other.text}</Button>}
    </div>
);

/** Any number of the options. */
export const Choices = <T extends string>(props: {
    label: string;
    options: Record<T, string>;
    chosen: (value: T) => boolean;
    change: (value: T, on: boolean) => void;
}) => (
    <div class="choice" role="group" aria-label={props.label}>
        {(Object.entries(props.options) as [T, string][]).map(([value, text]) => (
            <button type="button" aria-pressed={props.chosen(value)} onClick={() => props.change(value, !props.chosen(value))}>
                {text}
            </button>
        ))}
    </div>
);

/** Reports the value when the player lets go of it. */
export const Slider = (props: { value: number; change: (value: number) => void }) => (
    <input
        type="range"
        class="slider"
        min="0"
        max="100"
        value={props.value}
        ref={(input) => input?.style.setProperty("--filled", `${props.value}%`)}
        onInput={({ currentTarget }) => currentTarget.style.setProperty("--filled", `${currentTarget.value}%`)}
        onChange={(event) => props.change(event.currentTarget.valueAsNumber)}
    />
);

export const Stepper = (props: { value: number; step: number; from: number; to: number; change: (value: number) => void }) => {
    const t = useTexts(texts);
    const button = (by: number, name: string, sign: string) => (
        <button
            type="button"
            aria-label={name}
            disabled={props.value + by < props.from || props.value + by > props.to}
            onClick={() => props.change(props.value + by)}
        >
            {sign}
        </button>
    );
    return (
        <div class="stepper">
            {button(-props.step, t.smaller, "−")}
            <output>{props.value}%</output>
            {button(props.step, t.larger, "+")}
        </div>
    );
};
