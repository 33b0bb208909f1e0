import { useLayoutEffect, useRef, useState } from "preact/hooks";
import { useTexts } from "../texts";
import * as texts from "./texts";

export interface Option {
    value: string;
    text: string;
    /** What else finds it. */
    also?: string;
    /** The heading that it stands under, if it differs from that of the one before. */
    group?: string;
}

const searchedFrom = 16;

const ListOfOptions = (props: { options: readonly Option[]; value?: string; choose: (value: string) => void }) => {
    const t = useTexts(texts);
    const [search, setSearch] = useState("");
    const list = useRef<HTMLDivElement>(null);
    const wanted = search.trim().toLowerCase();
    const found = props.options.filter(({ text, also }) => `${text}\n${also ?? ""}`.toLowerCase().includes(wanted));
    useLayoutEffect(() => {
        const { current } = list;
        const first = current!.querySelector<HTMLElement>("input") ?? current!.querySelector<HTMLElement>("[aria-selected=true]");
        (first ?? current!.querySelector("button"))?.focus();
    }, []);
    const walk = (event: KeyboardEvent) => {
        const by = event.key === "ArrowDown" ? 1 : event.key === "ArrowUp" ? -1 : 0;
        if (!by) return;
        event.preventDefault();
        const lines = [...list.current!.querySelectorAll<HTMLElement>("input, button")];
        lines[lines.indexOf(document.activeElement as HTMLElement) + by]?.focus();
    };
    return (
        <div class="one-of-list" role="listbox" ref={list} onKeyDown={walk}>
            {props.options.length >= searchedFrom && (
                <input
                    type="search"
                    class="field"
                    placeholder={t.find}
                    aria-label={t.find}
                    value={search}
                    onInput={(event) => setSearch(event.currentTarget.value)}
                    onKeyDown={(event) => {
                        if (event.key !== "Enter") return;
                        event.preventDefault(); // it would press the button that gets the focus back
                        if (found[0]) props.choose(found[0].value);
                    }}
                />
            )}
            {!found.length && <small>{t.nothingFound}</small>}
            {found.map(({ value, text, group }, index) => (
                <>
                    {group && group !== found[index - 1]?.group && <small>{group}</small>}
                    <button type="button" role="option" aria-selected={value === props.value} onClick={() => props.choose(value)}>
                        {text}
                    </button>
                </>
            ))}
        </div>
    );
};

/** One of several, as a word among others. `text` is for what isn't among the options, or for the button of a list that does something. */
export const OneOf = (props: {
    label: string;
    value?: string;
    text?: string;
    options: readonly Option[];
    change: (value: string) => void;
    /** Looks like a button, not like a word. */
    button?: boolean;
}) => {
    const [open, setOpen] = useState(false);
    const place = useRef<HTMLSpanElement>(null);
    useLayoutEffect(() => {
        if (!open) return;
        const leave = (event: Event) => !place.current!.contains(event.target as Node) && setOpen(false);
        addEventListener("pointerdown", leave);
        addEventListener("focusin", leave);
        return () => {
            removeEventListener("pointerdown", leave);
            removeEventListener("focusin", leave);
        };
    }, [open]);
    const close = () => {
        setOpen(false);
        place.current!.querySelector("button")!.focus();
    };
    const shown = props.text ?? props.options.find(({ value }) => value === props.value)?.text ?? props.value;
    return (
        <span
            class="one-of"
            ref={place}
            onKeyDown={(event) => {
                if (event.key !== "Escape" || !open) return;
                event.preventDefault();
                event.stopPropagation();
                close();
            }}
        >
            <button
                type="button"
                class={props.button ? "button" : "word"}
                aria-haspopup="listbox"
                aria-expanded={open}
                aria-label={props.button ? undefined : `${props.label}: ${shown}`}
                onClick={() => setOpen(!open)}
            >
                {shown}
            </button>
            {open && <ListOfOptions options={props.options} value={props.value} choose={(value) => (close(), props.change(value))} />}
        </span>
    );
};
