import type { ComponentChildren } from "preact";
import { createContext } from "preact";
import { useContext } from "preact/hooks";
import { inOtherLanguage, useTexts } from "../texts";
import * as texts from "./texts";

/** What the player searches the settings for, in small letters; empty while he doesn't. */
export const SearchContext = createContext("");
/** The name of the group that rows stand in. */
export const GroupContext = createContext("");

const matches = (search: string, ...said: (string | undefined)[]) =>
    !search || said.some((text) => text && `${text}\n${inOtherLanguage(text)}`.toLowerCase().includes(search));

/**
 * A setting. While the player searches, it shows only if its label, its note or its group has the word, in either
 * language. A click on the label is one on the control; a control of several buttons (`group`) is no part of its label.
 */
export const Row = (props: { label: string; note?: string; failed?: boolean; group?: boolean; children: ComponentChildren }) => {
    const t = useTexts(texts);
    const search = useContext(SearchContext);
    const group = useContext(GroupContext);
    if (!matches(search, props.label, props.note, group)) return null;
    const Tag = props.group ? "div" : "label";
    return (
        <Tag class="row">
            <span>
                {props.label}
                {props.failed ? <small class="failed">{t.notSaved}</small> : props.note && <small>{props.note}</small>}
            </span>
            {props.children}
        </Tag>
    );
};

export const Switch = (props: { on: boolean; change: (on: boolean) => void }) => (
    <input type="checkbox" role="switch" class="switch" checked={props.on} onChange={(event) => props.change(event.currentTarget.checked)} />
);

export const Choice = <T extends string>(props: { label: string; value: T; options: Record<T, string>; change: (value: T) => void }) => (
    <div class="choice" role="radiogroup" aria-label={props.label}>
        {(Object.entries(props.options) as [T, string][]).map(([value, text]) => (
            <button type="button" role="radio" aria-checked={value === props.value} onClick={() => props.change(value)}>
                {text}
            </button>
        ))}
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
